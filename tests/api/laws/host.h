// A host with one opened photo. It knows the C interface only, and notes every call so that a broken law can tell how
// it came about.
#pragma once

#include "tests/api/laws/settings.h"
#include "tests/api/opened_photo.h"

namespace zel::test::laws {

// What a request answered: a code, or the valid area of a picture.
struct Picture {
  ZelError error = kZelError_None;
  int32_t width = 0, height = 0;
  uint32_t colorSpace = 0;
  std::vector<uint16_t> samples;  // red, green and blue side by side

  explicit operator bool() const { return error == kZelError_None; }
  // From 0 to 255; places outside show the edge.
  double At(int32_t x, int32_t y, int32_t channel) const {
    return samples.at(static_cast<size_t>((ClampIndex(y, height) * width + ClampIndex(x, width)) * 3 + channel)) /
           257.0;
  }
  static Picture Of(ZelHandle image);
};
// Byte for byte. Without two pictures the test fails, also one that expects them to differ.
testing::AssertionResult AreSame(const Picture& a, const Picture& b);

class Host {
 public:
  explicit Host(const Photo& photo) : photo(photo), opened_(photo.bytes, photo.fileName) {
    if (photo.Has(kRetouched)) Retouch();
  }

  ZelHandle server() const { return opened_.server; }
  // Whatever else a test does with server() it tells here.
  ZelError Note(const std::string& call, ZelError answer);
  const std::string& calls() const { return calls_; }

  // With what it needs, and switched on.
  ZelError Write(const Setting& setting, const Value& value);
  ZelError WriteNeeds(const Setting& setting);
  // Gives this photo every setting that the other one answers.
  void TakeSettingsOf(Host& other);
  // Only a way back to the shot takes it off a retouched photo.
  void DropRetouching();
  void Reopen();
  // The photo as its file is now.
  Photo Saved() const {
    return {photo.name, photo.fileName, photo.traits, photo.size, opened_.folder.Read(photo.fileName)};
  }

  tagZelSize Size(kZelImageSrc source = kZelImageSrc_FullView);
  // `info`: the settings of the request, where a test has some of its own.
  Picture Develop(const Request& request = {}, ZelHandle info = nullptr);

  const Photo& photo;

 private:
  void Retouch();
  ZelError Write(ZelPropertyID id, const Value& value, bool switchOn = false);
  Picture DevelopInLevels(const Request& request, tagZelRect rect, tagZelSize size, ZelHandle info);

  OpenedPhoto opened_;
  std::string calls_;
};

}  // namespace zel::test::laws
