// What every C++ host wants around the C interface: codes as exceptions, handles that release themselves, and the few
// calls that open, develop and write a photo. The examples use this and ZelCore.h, and nothing else of the engine.
#pragma once

#include <cctype>
#include <cstdio>
#include <filesystem>
#include <stdexcept>
#include <string>
#include <system_error>
#include <utility>

#include "ZelCore.h"

namespace host {

// The codes that a user can do something about; ZelCore.h tells all of them.
inline const char* MeaningOf(ZelError error) {
  switch (error) {
    case kZelError_NotSupported:
      return "not possible with this photo";
    case kZelError_OutOfMemory:
      return "not enough memory";
    case kZelError_DataMissing:
    case kZelError_FileNotRead:
    case kZelError_ReadPastEnd:
    case kZelError_NotAnImage:
      return "cannot be read as a photo";
    case kZelError_FileNotFound:
      return "no such file";
    case kZelError_AccessDenied:
      return "no permission";
    case kZelError_DiskFull:
      return "the disk is full";
    case kZelError_SharingViolation:
      return "the file is open elsewhere";
    case kZelError_OpenFailed:
      return "cannot be opened";
    case kZelError_NotCompatible:
      return "does not fit the other photos";
    default:
      return "failed";
  }
}

struct Failure : std::runtime_error {
  Failure(const std::string& what, ZelError error)
      : runtime_error(what + ": " + MeaningOf(error) + " (error " + std::to_string(error) + ")"), code(error) {}
  ZelError code;
};

inline void Check(const std::string& what, ZelError error) {
  if (error != kZelError_None) throw Failure(what, error);
}

// Owns one reference to an object of the engine, or none.
class Object {
 public:
  Object() = default;
  Object(Object&& other) noexcept : handle_(std::exchange(other.handle_, nullptr)) {}
  Object& operator=(Object other) noexcept { return std::swap(handle_, other.handle_), *this; }
  ~Object() {
    if (handle_) ZelRelease(handle_);
  }

  operator ZelHandle() const { return handle_; }
  // For a function to put its result into; what was held before is given back.
  ZelHandle* Out() { return *this = {}, &handle_; }

 private:
  ZelHandle handle_ = nullptr;
};

template <class T>
T Get(const std::string& what, ZelHandle object, ZelPropertyID id) {
  T value{};
  Check(what, ZelGetPropertyData(object, id, 0, sizeof value, &value));
  return value;
}

// T has to be the type that ZelCore.h names for the property.
template <class T>
void Set(const std::string& what, ZelHandle object, ZelPropertyID id, const T& value) {
  Check(what, ZelSetPropertyData(object, id, 0, sizeof value, &value));
}

inline Object Open(const std::string& path) {
  Object stream, photo;
  Check(path, ZelCreateFileStreamA(path.c_str(), kZelFileCreation_OpenExisting, kZelFileAccess_Read, stream.Out()));
  Check(path, ZelOpen(stream));  // tells a missing file; the engine would open it later
  Check(path, ZelCreateImageServer(stream, photo.Out()));
  Get<tagZelSize>(path, photo, kZelPropertyTrimmedSize);  // the first question reads the file
  return photo;
}

// By default all of the photo, at its full size.
inline Object Develop(ZelHandle photo, tagZelRect rect = {}, tagZelSize size = {}, ZelHandle request = nullptr) {
  Object picture;
  Check("developing", ZelProcessImageEx(photo, kZelImageSrc_FullView, kZelProcessSequenceType_Normal, kZelProcessLV_All,
                                        rect, size, request, picture.Out()));
  return picture;
}

// Writing a picture over its photo would lose what the camera took, and settings that are saved would count twice.
inline void KeepPhoto(const std::filesystem::path& photo, const std::filesystem::path& output) {
  std::error_code missing;
  if (std::filesystem::equivalent(photo, output, missing))
    throw std::runtime_error(output.string() + ": this is the photo itself; write the picture beside it");
}

inline ZelEncodeFormat FormatOf(const std::filesystem::path& path) {
  std::string kind = path.extension().string();
  for (char& letter : kind) letter = static_cast<char>(std::tolower(static_cast<unsigned char>(letter)));
  if (kind == ".jpg" || kind == ".jpeg") return kZelEncodeFormat_JPEG;
  if (kind == ".tif" || kind == ".tiff") return kZelEncodeFormat_TIFF;
  throw std::runtime_error(path.string() + ": pictures are written as .jpg or .tif");
}

inline void Write(ZelHandle picture, const std::filesystem::path& path) {
  // HEIF files and RAW files in HDR mode give HDR pictures, which these formats cannot hold. Photos in Adobe RGB give
  // such pictures, but other programs take the files for sRGB.
  Check(path.string(), ZelConvertImageHDRProcessMode(picture, 0));
  Check(path.string(), ZelConvertImageColorSpace(picture, kZelColorSpace_sRGB));
  if (ZelEncodeImage(picture, nullptr, FormatOf(path), 7, path.u16string().c_str()) != kZelError_None)
    throw std::runtime_error(path.string() + ": cannot be written");
  ZelImageDetail detail = {};
  Check(path.string(), ZelGetImageDetailInformation(picture, &detail));
  std::printf("%s: written, %u x %u pixels\n", path.c_str(), detail.validWidth, detail.validHeight);
}

// Runs `work` between the start and the end of the engine, so that its objects are gone in time. Answers for main.
template <class Work>
int WithEngine(const char* program, Work work) {
  const auto fail = [program](const char* why) {
    std::fflush(stdout);
    std::fprintf(stderr, "%s: %s\n", program, why);
    return 1;
  };
  if (ZelInitializeSDK() != kZelError_None)
    return fail("the engine does not start; do its modules and profiles lie beside it?");
  int result = 0;
  try {
    work();
  } catch (const std::exception& failure) {
    result = fail(failure.what());
  }
  return ZelTerminateSDK() == kZelError_None ? result : fail("the engine does not end");
}

}  // namespace host
