// The settings that the laws are tried with, and the few cases in which a law does not hold. Both lists stand in
// settings.cpp: a new setting is one more row there.
#pragma once

#include <cstring>
#include <string>
#include <type_traits>

#include "tests/api/laws/photos.h"

namespace zel::test::laws {

// The bytes of a property, and how they read in the list of calls.
struct Value {
  std::vector<uint8_t> bytes;
  std::string text;

  Value() = default;
  Value(uint32_t number) : Value(number, std::to_string(number)) {}
  Value(double number) : Value(number, std::to_string(number)) {}
  template <class Record>
  Value(const Record& record, std::string text) : bytes(sizeof record), text(std::move(text)) {
    static_assert(std::is_trivially_copyable_v<Record>);
    std::memcpy(bytes.data(), &record, sizeof record);
  }
};

struct Setting {
  const char* name;
  ZelPropertyID id;
  uint32_t photos;            // the traits that a photo needs for it
  std::vector<Value> values;  // the first is a strong one: it must show
  // What must be set before it shows.
  std::vector<std::pair<ZelPropertyID, Value>> needs = {};
  bool switched = false;  // it counts only while its state is 1
};
// In the order in which a host would write them: those that bring others along come first.
const std::vector<Setting>& Settings();

// One way to ask for a picture.
struct Request {
  // From Preview on in two levels.
  enum class Road {
    Normal,
    FastDemosaic,
    FineDemosaic,
    Preview,
    HalfPreview,
    PrintPreview,
    HalfPrintPreview,
    ExposureComposite,
    HdrComposite
  };
  Road road = Road::Normal;
  uint32_t divisor = 1;  // of both sides
  tagZelRect part{};     // empty: the whole picture
  kZelImageSrc source = kZelImageSrc_FullView;
  bool firstOfPart = false;  // the first level of a preview holds no more than the part
};

// ExactPart: a part is still compared with the whole, but as loosely as at smaller sizes.
enum class Law { Part, ExactPart, Turning, Reducing, Combining, Silence };
// Whether the law leaves this setting out, for this photo and request.
bool IsExempt(Law law, ZelPropertyID setting, const Photo& photo, const Request& request);

}  // namespace zel::test::laws
