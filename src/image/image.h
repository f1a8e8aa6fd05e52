// CZelImage, the engine's picture in memory: up to four planes of samples and what is known about them.
// Every step, server and host works with it. The fields are open: the code that learns a value sets it.
// What makes a picture answers it, never null, and throws; what changes one in place answers a result code or nothing.
#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "ZelCore.h"
#include "base/plane.h"
#include "base/plane_memory.h"
#include "core/path.h"

// Where an 8-bit sample comes from a 16-bit one, it is the high byte; the other way the low byte becomes 0.
class CZelImage final : public CZelObject {
 public:
  using Ref = zel::ZelRef<CZelImage>;

  // ---- layout; changed as a whole by ConvertPixelOrder and Read only ----
  uint32_t width = 0, height = 0;
  uint32_t allocatedWidth = 0, allocatedHeight = 0;  // what the buffers are made for, never less than the size
  uint32_t rowBytes = 0;                             // from one row to the next, in every plane
  uint32_t allocatedRowBytes = 0;
  uint32_t colorModel = 0;     // ZelColorModel
  uint32_t pixelOrder = 0;     // ZelPixelOrder
  uint32_t bitsPerSample = 8;  // 8 or 16
  uint32_t channels = 0;
  uint32_t planeSize = 0, allocatedPlaneSize = 0;  // bytes
  uint32_t planeCount = 0;                         // channels when planar, else 1
  tagZelFRect validRect{};                         // the meaningful area, in pixels
  std::array<uint8_t*, 4> planes{};                // where each plane's pixels start; null when absent

  // ---- carried along by CopyAttributes ----
  int32_t imageSource = -1;                 // kZelImageSrc of the request that made the picture
  uint32_t processedProcType = 0xFFFFFFFF;  // the last processing step; see SetProcessedProcType
  uint32_t colorSpace = 1;                  // 1 sRGB, 2 Adobe RGB, others as the colour code says
  uint32_t attributeWord = 2;               // kZelPropertyImageAttributeWord
  uint32_t processSequenceType = 0;         // kZelProcessSequenceType of the request
  uint32_t processLevel = 0;                // kZelProcessLV of the request
  uint32_t processRatio = 1;                // kZelProcessRatio; 0 for a scale that is no plain ratio
  double scale = 1.0;                       // linear size against the full picture
  struct DevelopRecord {                    // what the request asked for
    tagZelSize sourceSize;
    tagZelFRect requestedRect;
    double outputWidth, outputHeight;
    double firstPreviewLevel[6];
  } develop{};
  uint32_t ktoDone = 0;             // 1 once the automatic tone of the shot is in the pixels
  uint32_t imageKind = 0;           // 0 main, 1 and 2 decoded, 4 stage, 3 and 5 to 7 auxiliary; found by array look-ups
  uint32_t automaticEncoding = 0;   // non-zero: Write packs one-channel planes
  uint32_t attachedPropertyID = 0;  // under this id the picture hands out and takes its first plane
  uint32_t hdrMode = 0;             // kZelPropertyHDRMode
  uint32_t hdrSubMode = 0;          // kZelPropertyRunHDRSubMode
  uint32_t hdrPeakCode = 0;         // kZelPropertyHDRPeakCode

  // ---- stay with this picture ----
  double totalRotation = 0;                     // kZelPropertyTotalRotation
  uint32_t geometryWord = 0;                    // kZelPropertyImageGeometryWord
  tagZelRect geometryRect{};                    // kZelPropertyImageGeometryRect
  std::array<uint32_t, 33> processingRecord{};  // kZelPropertyRunProcessingRecord; of map images word 0 is 4096 and
                                                // words 3 to 5 hold offset, gain and scale times 1000
  uint32_t packedSize = 0;                      // bytes of the packed planes, set by Write and Read
  std::array<uint8_t, 8028> information{};
  uint32_t workingCopy = 0;  // 1: a step of this run made the picture, so the next one may change it in place
  CZelPath sourcePath;       // kZelPropertyImageFilePath

  // A picture without planes, to be filled by Read.
  CZelImage();

  // ---- making pictures; CZelException 3 when memory runs out or the size is beyond what a plane can hold ----
  // aligned: rows start at multiples of 16 bytes and of a pixel. Planes are zero.
  static Ref Create(tagZelSize size, uint32_t colorModel, uint32_t pixelOrder, bool aligned, uint32_t bitsPerSample,
                    std::optional<tagZelSize> allocated = {});
  // The same with planes that hold anything, for code that fills them all.
  static Ref CreateUncleared(tagZelSize size, uint32_t colorModel, uint32_t pixelOrder, bool aligned,
                             uint32_t bitsPerSample, std::optional<tagZelSize> allocated = {});
  // Size and attributes of source, planes that hold anything.
  static Ref CreateLike(const CZelImage& source, uint32_t colorModel, uint32_t pixelOrder, bool aligned,
                        uint32_t bitsPerSample, std::optional<tagZelSize> allocated = {});
  // The pixels of `source` under attributes of its own, without copying them. Nobody may change them through either
  // picture while both live; workingCopy is 0, so the steps do not.
  static Ref CreateView(CZelImage& source);
  bool IsView() const { return static_cast<bool>(viewed_); }
  static Ref CreateNull();                  // no planes, scale 100
  static Ref CreateDummy(tagZelSize size);  // planar RGB with 8 bits in grey stripes

  // ---- attributes ----
  // The valid rectangle follows only when both sizes are equal; workingCopy never does.
  void CopyAttributes(const CZelImage& source);
  void SetValidRect(double x, double y, double width, double height);  // cut to the picture
  void SetValidRect(const tagZelRect& rect);                           // width and height count as unsigned
  void SetProcessedProcType(uint32_t type);                            // 2 leaves the value as it is
  uint32_t ValidX() const { return zel::ToInt<uint32_t>(validRect.x); }
  uint32_t ValidY() const { return zel::ToInt<uint32_t>(validRect.y); }
  uint32_t ValidWidth() const { return zel::ToInt<uint32_t>(validRect.width); }
  uint32_t ValidHeight() const { return zel::ToInt<uint32_t>(validRect.height); }

  // ---- pixels ----
  bool IsPlanar() const { return pixelOrder == kZelPixelOrder_Planar; }
  uint32_t GetBytesPerPixel() const { return bitsPerSample / 8 * (IsPlanar() ? 1 : channels); }
  uint32_t SamplesPerRow() const { return width * (IsPlanar() ? 1 : channels); }
  uint64_t GetMemorySize() const { return 8444 + uint64_t{planeCount} * allocatedPlaneSize; }
  bool HasPaddedRows() const { return rowBytes != width * GetBytesPerPixel(); }
  void ClearPlanes();
  // Start of channel n (0 to 3) in stored order; null when the picture has none. Step by GetBytesPerPixel.
  uint8_t* GetPlanePointer(uint32_t channel) const;
  // Start of a colour: 6 red, 7 green, 8 blue, 9 the fourth channel or the first of model 4, 10 and 11 its others.
  uint8_t* GetChannelPointerByCode(uint32_t code) const;
  // Everything that lies in planes[n]: SamplesPerRow() wide, so an interleaved row counts every sample.
  template <class T>
  zel::Plane<T> Samples(uint32_t plane) const {
    return {reinterpret_cast<T*>(planes[plane]), rowBytes, static_cast<int32_t>(SamplesPerRow()),
            static_cast<int32_t>(height)};
  }

  // ---- copies (image_copies.cpp) ----
  Ref Duplicate() const;
  Ref CreateConverted8Bit() const;   // of a picture with 16 bits
  Ref CreateConverted16Bit() const;  // of a picture with 8 bits
  Ref CreateCompactCopy() const;     // rows without padding
  Ref CreateValidRectImage() const;  // the valid rectangle alone
  // rect counts from the valid rectangle (wholeImage: from the picture) and is cut to it. The result has up to the
  // margins around it and the rectangle as its valid one. evenSides keeps the colour filter's phase of model 1.
  Ref CreatePartialImage(tagZelRect& rect, int32_t marginX, int32_t marginY, bool aligned, bool wholeImage,
                         bool evenSides) const;
  struct Margins {
    int32_t left, right, top, bottom;
  };
  Ref CreateMirrorBorderedImage(Margins& margins) const;  // edges are not repeated

  // ---- samples in place; 16-bit pictures only (sample_operations.cpp) ----
  void MirrorOutsideValidRect();  // planar pictures; edges are repeated
  void ShiftSamplesLeft(uint32_t bits);
  void ClampSamples(int32_t maximum, int32_t minimum);

  // ---- the operations of every object ----
  zel::ZelRef<CZelObject> Clone() const override { return Duplicate(); }
  ZelError Write(CZelStream& stream) override;  // serialise.cpp
  ZelError Read(CZelStream& stream) override;   // a picture that could not be read is left without planes
  ZelError GetPropertySize(ZelPropertyID id, uint32_t index, uint32_t* valueType, uint32_t* size) override;
  ZelError GetPropertyData(ZelPropertyID id, uint32_t index, uint32_t size, void* data) override;
  ZelError SetPropertyData(ZelPropertyID id, uint32_t index, uint32_t size, const void* data) override;

  // ---- other sizes and directions (resize.cpp, rotate.cpp) ----
  // Scales the whole picture so that its valid rectangle gets the size. method: see resample.h; -1 nearest pixel.
  Ref CreateResizedImage(tagZelSize size, uint32_t method) const;
  // rect of the picture (relative: of its valid rectangle) at another size. mode 0 reduces, 1 enlarges.
  static constexpr uint32_t kAutomaticMode = 0xFFFFFFFF;  // finds out
  // widen: an 8-bit planar picture gives one with 16 bits.
  Ref CreatePartialImageWithResize(tagZelRect& rect, tagZelSize size, uint32_t mode, bool relative,
                                   bool widen = false) const;
  // The valid rectangle turned clockwise by both angles, in degrees.
  ZelError CreateRotatedImage(int32_t quarterTurns, double angle, tagZelSize* size, Ref* image) const;

  // ---- layouts and output (pixel_layout.cpp, output.cpp, warning_color.cpp) ----
  // channelOrder: 0 keep, 1 red first, 2 blue first. On failure nothing has changed.
  ZelError ConvertPixelOrder(uint32_t pixelOrder, uint32_t channelOrder);
  // The valid rectangle as rows of rowLength bytes in a ZelImageType.
  ZelError OutputToStream(uint32_t imageType, uint32_t rowLength, CZelStream* stream) const;
  // `rows` of those rows from `first` on, into memory; for writers that take a picture piece by piece.
  ZelError OutputRows(uint32_t imageType, uint32_t rowLength, uint32_t first, uint32_t rows, uint8_t* to) const;
  struct Warning {
    bool enabled = false;
    uint32_t bits = 0, threshold = 0;
    const ZelWarningColor* color = nullptr;
  };
  // Paints pixels that are as dark as the shadow threshold or as bright as the highlight threshold.
  ZelError ApplyWarningColor(const Warning& shadow, const Warning& highlight);

 private:
  struct StoredValue {  // a property that is one of the fields above
    void* place = nullptr;
    uint32_t bytes = 0, valueType = 0;
    bool tellsSize = false, allowsNull = false;
  };
  StoredValue FindStoredValue(ZelPropertyID id);
  void SetLayout(tagZelSize size, uint32_t colorModel, uint32_t pixelOrder, bool aligned, uint32_t bitsPerSample,
                 std::optional<tagZelSize> allocated);
  void AllocatePlanes(bool cleared);  // for the layout that is set
  void DropPlanes();                  // leaves a null picture with its attributes
  Ref CreateSameLayout(uint32_t bits, bool compact) const;

  std::array<zel::PlaneBuffer<uint8_t>, 4> buffers_;
  zel::ZelRef<CZelObject> viewed_;  // owns the planes of a view
};

// Channels of a colour model; any other code counts as one channel.
constexpr uint32_t ZelCountChannels(uint32_t colorModel) {
  return colorModel >= 2 && colorModel <= 4 ? 3 : colorModel == 5 ? 4 : 1;
}
// Bytes from row to row. In 64 bits, because a stored width may be anything.
uint64_t ZelCalcImageRowBytes(uint32_t width, uint32_t bits, uint32_t channels, uint32_t pixelOrder, bool aligned);
