/*
 * Works out which area of the sensor data the picture covers at a RAW size code, and writes that
 * into the photo's parse data. Both the size queries and the update start from the recorded full
 * area, not from the current one, so repeated changes do not add up. Callers scale trimming and
 * retouching only after the update, since they read the new size from the parse data.
 */
#include "imageserver/edits/file_at_raw_size.h"

#include <algorithm>
#include <array>
#include <cstring>

#include "base/fpoint.h"
#include "base/levels.h"
#include "camera/raw_levels.h"
#include "container/maker_note/tilt_shift.h"
#include "imageserver/rules/file_rules.h"
#include "imageserver/rules/retouch_settings.h"
#include "property/image_area_record.h"

namespace zel {
namespace {

// The picture at this size. For smaller ones the decoder moves the data, so that they begin with the first green cell
// beside a red one: places count from there.
ZelImageAreaRecord AreaAt(uint32_t code, ZelImageAreaRecord area, uint32_t pattern) {
  const bool isFull = ZelGetRawSizeScale256(code) == ZelGetRawSizeScale256(kFullRawSize);  // also for unknown codes
  if (isFull) return area;
  const CfaPhase phase = GetCfaPhase(pattern);
  // The origin moves back by the phase before scaling: x = 5 with a red column phase of 1 gives 4.
  // The clamp keeps an origin of 0 from turning negative.
  const tagZelRect full{std::max(area.x - static_cast<int32_t>(phase.column), 0),
                        std::max(area.y - static_cast<int32_t>(phase.row), 0), static_cast<int32_t>(area.validWidth),
                        static_cast<int32_t>(area.validHeight)};
  tagZelRect scaled;
  ZelScaleRectByRawSize(scaled, full, code);
  area.x = scaled.x;
  area.y = scaled.y;
  area.validWidth = static_cast<uint32_t>(scaled.width);
  area.validHeight = static_cast<uint32_t>(scaled.height);
  return area;
}

}  // namespace

tagZelSize SizeAtRawSize(const PhotoState& photo, uint32_t code) {
  // Without reduced sizes the code is ignored, so every code gives the same size.
  if (!SupportsReducedRawSizes(photo.facts)) return ZelHistorySizeOf(photo.parse.get());
  const ZelImageAreaRecord area =
      AreaAt(code, photo.parse->Require(prop::FullImageArea), photo.parse->GetOr(prop::ColorFilterPattern, 0));
  return {area.validWidth, area.validHeight};
}

bool IsSizeOfPhoto(const PhotoState& photo, const tagZelSize& size) {
  return std::ranges::any_of(std::array{kFullRawSize, 2u, 3u},
                             [&](uint32_t code) { return IsSameIntPair(SizeAtRawSize(photo, code), size); });
}

ZelError DescribeFileAtRawSize(PhotoState& photo, uint32_t code) {
  CZelParseData& parse = *photo.parse;
  ZelImageAreaRecord full{};
  if (parse.Get(prop::FullImageArea, &full) != kZelError_None) return kZelError_DataMissing;
  const ZelImageAreaRecord area = AreaAt(code, full, parse.GetOr(prop::ColorFilterPattern, 0));
  if (const ZelError error = parse.Set(prop::ImageArea, area); error != kZelError_None) return error;

  uint64_t pitch = parse.GetOr(prop::RecordedPixelPitch, 0);  // grows, as fewer pixels share the sensor
  // The product is 64 bits wide. With widths 6000 and 3000, a pitch of 400 becomes 800; a zero
  // width leaves it as recorded.
  if (full.validWidth != 0 && area.validWidth != 0) pitch = full.validWidth * pitch / area.validWidth;
  parse.SetIfHeld(prop::PixelPitch, static_cast<uint32_t>(std::min<uint64_t>(pitch, UINT32_MAX)));

  ZelCalcTiltShiftGeometry(parse);
  // Codes 2 and 3 become 1 and 2, all others 0.
  parse.SetIfHeld(prop::RawSizeIndex, code == 2 || code == 3 ? code - 1 : 0);
  // Always from the offsets as recorded: rescaled ones would shrink with every change.
  if (photo.facts.recordedLensOffsets) {
    if (void* offsets = parse.EditValue(kZelPropertyLensCorrectionOffsets))
      std::memcpy(offsets, photo.facts.recordedLensOffsets->data(), sizeof *photo.facts.recordedLensOffsets);
    ZelRescaleLensOffsets(parse, ZelGetRawSizeScale(code));
  }
  photo.kept.shrinkImage = nullptr;
  // Set only on success: after an early return the former code still stands, and
  // ApplyRawSizeChange compares with it.
  photo.facts.rawSizeCode = code;
  return kZelError_None;
}

}  // namespace zel
