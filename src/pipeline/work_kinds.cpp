/*
 * Looks up what a sequence type asks of a develop in a constant table, after folding the fast
 * previews into one type and with a fallback for types that have no row.
 */
#include "pipeline/work_kinds.h"

#include "camera/request_names.h"

namespace zel {
namespace {

// Short names for the table, so that each cell reads as one word.
constexpr Levels None{Levels::None}, All{Levels::All}, First{Levels::First}, Later{Levels::Later},
    Unstaged{Levels::Unstaged};

constexpr struct {
  uint32_t sequence;
  // The cells fill the members of WorkKind by position, so the columns must keep their order.
  // CopyStamp, for example, judges lighting at the first level only and shows its picture at the
  // later ones.
  WorkKind kind;
} kKinds[] = {
    // clang-format off
    //                                        source decodes lighting finished retouched shown
    {kZelProcessSequenceType_Normal,         {true,  true,   All,     All,     Unstaged, All}},
    {kZelProcessSequenceType_FastPreview,    {true,  true,   All,     Later,   Later,    Later}},
    {kZelProcessSequenceType_LensPreview,    {true,  false,  All,     None,    None,     None}},
    {kZelProcessSequenceType_CopyStamp,      {true,  false,  First,   None,    None,     Later}},
    {kZelProcessSequenceType_PartAdjustment, {true,  false,  First,   Later,   None,     Later}},
    {kZelProcessSequenceType_ExpComposite,   {true,  true,   First,   First,   First,    Later}},
    {kZelProcessSequenceType_HDRComposite,   {true,  true,   First,   First,   Later,    Later}},
    {kZelProcessSequenceType_RGBHistogram,   {false, true,   All,     First,   None,     None}},
    {kZelProcessSequenceType_RAWHistogram,   {false, true,   All,     None,    None,     None}},
    {kZelProcessSequenceType_Decode,         {false, false,  None,    None,    None,     None}},
    {kZelProcessSequenceType_CVX,            {false, false,  None,    None,    None,     None}},
    // clang-format on
};

}  // namespace

WorkKind WorkKindOf(uint32_t sequence) {
  // Several sequence types can count as fast previews; they share one row.
  if (ZelIsFastPreviewSequence(sequence)) sequence = kZelProcessSequenceType_FastPreview;
  for (const auto& row : kKinds)
    if (row.sequence == sequence) return row.kind;
  // A type without a row still passes the lighting steps at each level, but neither starts from
  // the source nor decodes by itself.
  return {false, false, All, None, None, None};
}

}  // namespace zel
