// A set of properties: ids, each with a state, two marks and at most one value. Recipes, parse data and process data
// are such sets; the combined recipe shows several of them as one. Whoever reads or writes a setting comes through
// here.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <type_traits>
#include <vector>

#include "core/object.h"
#include "core/property_types.h"
#include "property/value.h"

// One setting. One mark tells where its value comes from, the other where its state (on or off) does.
struct CZelProperty {
  static constexpr uint32_t kNeverSet = 0xFFFFFFFF;
  static constexpr uint32_t kCaptured = 1;           // as shot; both marks 1 mean "the default value"
  static constexpr uint32_t kRevertedToCapture = 2;  // set back to the value as shot, which another layer holds
  static constexpr uint32_t kRevertedToSaved = 3;    // set back to the value that the file holds

  ZelPropertyID id = 0;
  uint32_t state = 1;
  uint32_t valueMark = kNeverSet;
  uint32_t stateMark = kNeverSet;
  CZelAnyValue value;

  static bool IsReverted(uint32_t mark) { return mark == kRevertedToCapture || mark == kRevertedToSaved; }
  bool WasNeverSet() const { return valueMark == kNeverSet && stateMark == kNeverSet; }
};

class CZelPropertyContainer;

// What every set of properties can be asked. The answers given here are those of a set without the operation.
class ICZelPropertyContainer : public CZelObject {
 public:
  using CZelObject::CZelObject;

  ZelError GetPropertySize(ZelPropertyID id, uint32_t index, uint32_t* valueType, uint32_t* size) override;
  ZelError GetPropertyData(ZelPropertyID id, uint32_t index, uint32_t size, void* data) override;
  ZelError SetPropertyData(ZelPropertyID id, uint32_t index, uint32_t size, const void* data) override;
  ZelError HasPropertyData(ZelPropertyID id, uint32_t* has) override;
  ZelError GetPropertyState(ZelPropertyID id, uint32_t* state) override;
  ZelError SetPropertyState(ZelPropertyID id, uint32_t state) override;
  ZelError IsPropertyDefaultValue(ZelPropertyID id, uint32_t* isDefault) override;
  ZelError GetPropertyObjectCopy(ZelPropertyID id, uint32_t index, zel::ZelRef<CZelObject>& object) override;

  virtual bool HasValue(ZelPropertyID id);
  // The value's bytes, or the object of an object value, without a reference; null when there is none. Good until the
  // property is written, or the set gains or loses a property. Not for writing: see EditValue.
  virtual const void* GetValuePointer(ZelPropertyID id);
  virtual ZelError GetValueMark(ZelPropertyID id, uint32_t* valueMark);
  virtual ZelError GetStateMark(ZelPropertyID id, uint32_t* stateMark);
  virtual ZelError CopyPropertyTo(CZelPropertyContainer& destination, ZelPropertyID id);

  // For a value that not every set has a place for: passes over a set that lacks the id, throws any other failure.
  template <class T>
  void SetIfHeld(zel::Property<T> property, const std::type_identity_t<T>& value) {
    zel::IfHeld(Set(property, value));
  }
  template <class Id, class T>
  requires(!std::is_class_v<Id>) void SetIfHeld(Id id, const T& value) {
    static_assert(std::is_trivially_copyable_v<T> && !std::is_pointer_v<T>);
    zel::IfHeld(SetPropertyData(id, 0, sizeof value, &value));
  }
  void SetObjectIfHeld(ZelPropertyID id, const CZelObject* object) { zel::IfHeld(SetPropertyData(id, 0, 0, object)); }
  void SetStateIfHeld(ZelPropertyID id, uint32_t state) { zel::IfHeld(SetPropertyState(id, state)); }
  void CopyIfHeld(CZelPropertyContainer& destination, ZelPropertyID id) {
    zel::IfHeld(CopyPropertyTo(destination, id));
  }
  // The object that an object-valued property holds, when it is a T. Without a reference; not for changing.
  template <class T>
  T* GetObject(ZelPropertyID id) {
    if (zel::ZelGetPropertyValueType(id & 0x00FFFFFF) != CZelAnyValue::kObject) return nullptr;
    return zel::As<T>(static_cast<CZelObject*>(const_cast<void*>(GetValuePointer(id))));
  }
};

// What SetPropertyValue changes beside the value; words that are left out keep what they are.
struct ZelStateWords {
  std::optional<uint32_t> state, valueMark, stateMark;
};

class CZelPropertyContainer : public ICZelPropertyContainer {
 public:
  explicit CZelPropertyContainer(ZelObjectType type = kZelObjectType_PropertyContainer)
      : ICZelPropertyContainer(type) {}

  // A plain set registers no ids, so the clone of one is empty; the classes built on it do better.
  zel::ZelRef<CZelObject> Clone() const override;

  // An id that the set does not hold answers 7, one without a value 13.
  ZelError GetPropertySize(ZelPropertyID id, uint32_t index, uint32_t* valueType, uint32_t* size) override;
  ZelError GetPropertyData(ZelPropertyID id, uint32_t index, uint32_t size, void* data) override;
  ZelError SetPropertyData(ZelPropertyID id, uint32_t index, uint32_t size, const void* data) override;
  ZelError HasPropertyData(ZelPropertyID id, uint32_t* has) override;
  ZelError GetPropertyState(ZelPropertyID id, uint32_t* state) override;
  ZelError SetPropertyState(ZelPropertyID id, uint32_t state) override;
  ZelError IsPropertyDefaultValue(ZelPropertyID id, uint32_t* isDefault) override;
  ZelError GetPropertyObjectCopy(ZelPropertyID id, uint32_t index, zel::ZelRef<CZelObject>& object) override;
  bool HasValue(ZelPropertyID id) override;
  const void* GetValuePointer(ZelPropertyID id) override;
  ZelError GetValueMark(ZelPropertyID id, uint32_t* valueMark) override;
  ZelError GetStateMark(ZelPropertyID id, uint32_t* stateMark) override;
  // Copies value and state words; 7 when either side lacks the id, 13 (with the words copied) when there is no value.
  ZelError CopyPropertyTo(CZelPropertyContainer& destination, ZelPropertyID id) override;

  // Writes the value as the camera's and switches it on: it counts as the default value. What SetPropertyData and
  // SetIfHeld write counts as an edit, and its state stays.
  ZelError SetDefaultPropertyData(ZelPropertyID id, uint32_t index, uint32_t size, const void* data);
  template <class T>
  void SetDefaultIfHeld(zel::Property<T> property, const std::type_identity_t<T>& value) {
    zel::IfHeld(SetDefaultPropertyData(property.id, 0, sizeof value, &value));
  }
  // Null data leaves the value and changes only the words.
  ZelError SetPropertyValue(ZelPropertyID id, const ZelStateWords& words, uint64_t size, const void* data);
  // Changes a record: it has its full length afterwards, and its state words stay.
  template <class T>
  ZelError WriteRecord(zel::Property<T> property, const std::type_identity_t<T>& record) {
    return SetPropertyValue(property.id, {}, sizeof record, &record);
  }
  template <class Id, class T>
  requires(!std::is_class_v<Id>) ZelError WriteRecord(Id id, const T& record) {
    static_assert(std::is_trivially_copyable_v<T> && !std::is_pointer_v<T>);
    return SetPropertyValue(id, {}, sizeof record, &record);
  }
  // Stores a value that exists already, without copying it. The caller answers for its type.
  ZelError AdoptPropertyValue(ZelPropertyID id, const ZelStateWords& words, CZelAnyValue value);

  // The value for changing in place: its bytes, or the object of an object value. Neither state words nor the modified
  // flag change. Null where there is no value.
  void* EditValue(ZelPropertyID id);
  // The object of an object value, for a host that may change it; null where there is none.
  zel::ZelRef<CZelObject> LendObject(ZelPropertyID id);
  // As GetValuePointer, but null for a property that was set back.
  const void* GetUnrevertedValuePointer(ZelPropertyID id);

  uint32_t GetPropertyCount() const { return static_cast<uint32_t>(properties_.size()); }
  ZelError GetPropertyIDAt(uint32_t index, ZelPropertyID* id) const;
  std::vector<ZelPropertyID> GetIDsWithValue() const;
  std::vector<ZelPropertyID> GetIDsWithoutValue() const;
  // Those with a value and those that were set back.
  std::vector<ZelPropertyID> GetEditedIDs() const;

  // The values 2 and 3 (set back) also mark the set as modified.
  ZelError SetValueMark(ZelPropertyID id, uint32_t valueMark);
  ZelError SetStateMark(ZelPropertyID id, uint32_t stateMark);
  // Drops the value and forgets that the property was ever set; its state stays.
  ZelError ResetProperty(ZelPropertyID id);
  void ResetIfHeld(ZelPropertyID id) { zel::IfHeld(ResetProperty(id)); }
  void ResetAll();
  bool Exists(ZelPropertyID id) const { return FindProperty(id) != nullptr; }

  // Copies every property that `destination` also has.
  void CopyAllTo(CZelPropertyContainer& destination) const;
  // Adds a copy of every property to `destination`.
  void CloneInto(CZelPropertyContainer& destination) const;

  void AddProperty(ZelPropertyID id);
  void AddProperties(std::span<const ZelPropertyID> ids);
  void RemoveProperty(ZelPropertyID id);
  void RemoveWhatIsMissingIn(const CZelPropertyContainer& other);
  void RemoveAllProperties() { properties_.clear(); }
  void RemoveAllPropertiesExcept(ZelPropertyID id);

  bool IsModified() const { return modified_; }
  void SetModified(bool modified) { modified_ = modified; }

  // Sorts by id; lookups are searches by halves from then on, until AddProperty.
  void BuildIndex();
  bool IsIndexed() const { return indexed_; }
  const std::vector<CZelProperty>& properties() const { return properties_; }
  const CZelProperty* FindProperty(ZelPropertyID id) const;

 private:
  CZelProperty* FindForWriting(ZelPropertyID id) { return const_cast<CZelProperty*>(FindProperty(id)); }
  static ZelError CopyProperty(const CZelProperty& from, CZelProperty& to);
  void ApplyWords(CZelProperty& property, const ZelStateWords& words, bool hadValue);

  std::vector<CZelProperty> properties_;
  bool modified_ = false;
  bool indexed_ = false;
};
