// CZelRecipe, the development settings of one picture: what a host edits, copies from picture to picture and stores.
// Its stored form is written in recipe_format.cpp, its ids in core/property_table.inc.
#pragma once

#include <memory>
#include <span>

#include "property/property_container.h"

class ZelCurveOnSliders;

class CZelRecipe : public CZelPropertyContainer {
 public:
  // Settings that only RAW files have are left out for a file that is none.
  enum class IDs { All, WithoutRawOnly };

  // All ids without a value; marked as modified.
  explicit CZelRecipe(IDs ids = IDs::All);

  // With all ids, whatever this one holds, and without the option word.
  zel::ZelRef<CZelObject> Clone() const override;
  ZelError Write(CZelStream& stream) override;
  // Properties that the stream does not mention keep what they are. Wrong signature or version: 6.
  ZelError Read(CZelStream& stream) override;

  // Copies groups of settings into another recipe; see CopyListedPropertiesTo.
  ZelError GetGroupRecipe(CZelNumberArray& groups, CZelObject& recipe) override;
  // 7 also for a property that was never set.
  ZelError GetPropertyState(ZelPropertyID id, uint32_t* state) override;
  ZelError IsPropertyDefaultValue(ZelPropertyID id, uint32_t* isDefault) override;
  ZelError SetImageType(uint32_t fileKind) override;

  // Takes over every setting that `other` holds, also those it set back; null resets all. Settings of a RAW file do not
  // go into those of another file and back: 81, nothing changed.
  ZelError MergeFrom(const CZelRecipe* other);
  // The same after forgetting all settings of this one; a refused call changes nothing.
  ZelError ReplaceWith(const CZelRecipe* other);
  void ResetRawOnlyProperties();

  uint32_t fileKind() const { return fileKind_; }
  void SetFileKind(uint32_t kind) { fileKind_ = kind; }
  // Camera model; stored with the recipe.
  uint32_t modelID() const { return modelID_; }
  void SetModelID(uint32_t id) { modelID_ = id; }
  // Set by Read for an HDR recipe in the older form, which the image server converts.
  bool needsConversion() const { return needsConversion_; }
  void SetNeedsConversion(bool needs) { needsConversion_ = needs; }

  // The drawn tone curve from which its sliders move; neither copied nor stored.
  std::shared_ptr<ZelCurveOnSliders> curveOnSliders;
  uint32_t pasteAttribute = 0;  // a number that the host keeps here

 private:
  uint32_t fileKind_ = kZelFileKind_Unknown;
  uint32_t modelID_ = 0;
  bool needsConversion_ = false;
};

// The settings as the camera made them. Each one it holds counts as captured.
class CZelAtCaptureRecipe : public CZelRecipe {
 public:
  using CZelRecipe::CZelRecipe;
  ZelError GetValueMark(ZelPropertyID id, uint32_t* word) override;
};

namespace zel {

// The id under which recipes hold what a host knows by another one.
constexpr ZelPropertyID HeldAs(ZelPropertyID id) {
  return id == kZelPropertyTrimRect ? kZelPropertyGeometryRecord : id;
}

// Appends the ids of a group (1 to 20) and always the HDR mode, which travels with every group. 7 for an unknown group.
ZelError ZelGetGroupPropertyIds(uint32_t group, std::vector<ZelPropertyID>& ids);

// Copies the properties of these groups; unknown groups are skipped. `source` may be a recipe or a view of several.
ZelError CopyListedPropertiesTo(ICZelPropertyContainer& source, std::span<const uint32_t> groups,
                                CZelPropertyContainer& destination);

// Whether both hold the same: state, size and content of one property, of the listed ones, or of all that `a` holds but
// the listed ones.
bool ZelComparePropertyInContainers(CZelPropertyContainer& a, CZelPropertyContainer& b, ZelPropertyID id);
bool ZelIsSameRecipeWithComparisonArrayImpl(CZelPropertyContainer& a, CZelPropertyContainer& b,
                                            std::span<const ZelPropertyID> compared);
bool ZelIsSameRecipeWithNonComparisonArrayImpl(CZelPropertyContainer& a, CZelPropertyContainer& b,
                                               std::span<const ZelPropertyID> leftOut);

}  // namespace zel
