// The tags of TIFF and Exif blocks by their usual names, and those that only our cameras write by what they tell.
#pragma once

#include <cstdint>

namespace zel::tag {

// Numbers for finding entries in TIFF directories and Exif blocks, 16 bits wide because a TIFF
// entry stores its tag in two bytes. They are not in order of number: SubIfds, 330, stands before
// PrimaryChromaticities, 319. TIFF wants the entries of a directory in ascending order, so a
// writer has to sort by value.
inline constexpr uint16_t NewSubfileType = 254, ImageWidth = 256, ImageLength = 257, BitsPerSample = 258;
inline constexpr uint16_t PhotometricInterpretation = 262, Make = 271, Model = 272, StripOffsets = 273;
inline constexpr uint16_t Orientation = 274, StripByteCounts = 279, XResolution = 282, YResolution = 283;
inline constexpr uint16_t ResolutionUnit = 296, Software = 305, DateTime = 306, Artist = 315, SubIfds = 330;
inline constexpr uint16_t PrimaryChromaticities = 319, SampleFormat = 339, JpegOffset = 513, JpegSize = 514;
inline constexpr uint16_t Copyright = 33432, ExifIfd = 34665, IccProfile = 34675, GpsIfd = 34853;
inline constexpr uint16_t FilterPattern = 50656, RawSlices = 50752, RawDecodeMode = 50885;
inline constexpr uint16_t ReducedValidArea = 50908, ColourTable403A = 50909;

inline constexpr uint16_t ExposureTime = 0x829A, FNumber = 0x829D, IsoSpeedRatings = 0x8827;
inline constexpr uint16_t RecommendedExposureIndex = 0x8832, DateTimeOriginal = 0x9003, FocalLength = 0x920A;
inline constexpr uint16_t MakerNote = 0x927C, SubSecond = 0x9291, BodySerialNumber = 0xA431, LensModel = 0xA434;
inline constexpr uint16_t ColorSpace = 0xA001, PixelWidth = 0xA002, PixelHeight = 0xA003, InteroperabilityIfd = 0xA005;

}  // namespace zel::tag
