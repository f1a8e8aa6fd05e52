/*
 * Forwards colour-matching calls to one of two loaded modules, which the selector chooses. Loading
 * fills one table of function pointers per module; the VCM functions then go through Call, which
 * picks the table, appends the selector as the last argument and handles a missing function and
 * lack of memory in one place. Opening and initialising also stamp the interface version into the
 * caller's record. The tables have no lock, so loading and unloading must not overlap with calls.
 */
#include "platform/colourmatching/colour_matching_module.h"

#include <new>
#include "os/module_table.h"

namespace zel {
namespace {

VcmTable tables[2];  // written by start and stop only

struct Build {
  VcmTable& table;
  uint32_t version;  // of the interface; the module finds it in the records
};

// Any selector but 0 means the first table. Table and version are chosen together, so that a
// record never names the interface of the other module.
Build Choose(uint32_t selector) { return selector ? Build{tables[0], 0x3020000} : Build{tables[1], 0x3010000}; }

int32_t LoadColourMatchingModuleFile(std::u16string_view name, VcmTable& table) {
  const std::u16string& folder = os::OwnFolder();
  if (folder.empty()) return -1;
  auto module = os::Module::Load(folder + std::u16string(name));
  if (!module || !os::FillTable(module, kVcmFunctionNames, table)) return -1;
  // The table now points into the module's code, so the module has to stay loaded after this local
  // object is gone.
  module.Keep();
  return 0;
}

template <class Entry, class... Args>
uint32_t Call(uint32_t selector, Entry entry, Args... args) {
  // Entry is a pointer to a member of VcmTable, so VCMTerminate(0) calls tables[1].Terminate(0).
  // An empty entry gives kVcmNoModule, and the caller's output handles stay untouched.
  const auto function = Choose(selector).table.*entry;
  const uint32_t answer = function ? function(args..., selector) : uint32_t{kVcmNoModule};
  // Callers pass over profiles that do not work; lack of memory must not look like one.
  if (answer == kVcmNoMemory) throw std::bad_alloc();
  return answer;
}

}  // namespace

int32_t LoadColourMatchingModule() {
  // The second module is tried only when the first one loaded.
  const int32_t failed = LoadColourMatchingModuleFile(u"Vcm32P.so", tables[0]);
  return failed ? failed : LoadColourMatchingModuleFile(u"Vcm32P316.so", tables[1]);
}

void UnloadColourMatchingModule() {
  for (VcmTable& table : tables) table = {};
}

uint32_t VCMInitialize(VcmInitRecord* record, uint32_t selector) {
  // Checked here because the version is written into the record before the module sees it.
  if (!record) return kVcmNullRecord;
  record->version = Choose(selector).version;
  return Call(selector, &VcmTable::Initialize, record);
}

uint32_t VCMTerminate(uint32_t selector) { return Call(selector, &VcmTable::Terminate); }

uint32_t VCMOpenProfile(VcmOpenRecord* record, VcmProfileHandle* profile, uint32_t one, uint32_t selector) {
  if (!record) return kVcmNullRecord;
  // Overwrites whatever version the caller had put in.
  record->version = Choose(selector).version;
  return Call(selector, &VcmTable::OpenProfile, record, profile, one);
}

uint32_t VCMCloseProfile(VcmProfileHandle profile, uint32_t selector) {
  return Call(selector, &VcmTable::CloseProfile, profile);
}

uint32_t VCMGetMappingFromProfile(VcmProfileHandle profile, uint32_t use, uint32_t rendering, VcmMappingHandle* mapping,
                                  uint32_t selector) {
  return Call(selector, &VcmTable::GetMappingFromProfile, profile, use, rendering, mapping);
}

uint32_t VCMDisposeMapping(VcmMappingHandle mapping, uint32_t selector) {
  return Call(selector, &VcmTable::DisposeMapping, mapping);
}

uint32_t VCMCreateXform(const VcmMappingHandle* mappings, uint32_t count, VcmTransformHandle* transform, uint64_t zero1,
                        uint64_t zero2, uint32_t format, uint32_t selector) {
  return Call(selector, &VcmTable::CreateXform, mappings, count, transform, zero1, zero2, format);
}

uint32_t VCMCreateColorMatchingXform(const VcmOpenRecord* source, const VcmOpenRecord* destination, uint32_t zero,
                                     VcmTransformHandle* transform, uint64_t zero64, uint32_t zero32, uint32_t format,
                                     uint16_t rendering, uint32_t selector) {
  // Both records are const and go on with the version they already hold; unlike VCMOpenProfile,
  // nothing is stamped here.
  return Call(selector, &VcmTable::CreateColorMatchingXform, source, destination, zero, transform, zero64, zero32,
              format, rendering);
}

uint32_t VCMEnableCache(VcmTransformHandle transform, uint32_t mode, uint32_t selector) {
  return Call(selector, &VcmTable::EnableCache, transform, mode);
}

uint32_t VCMMatchPixmap(VcmTransformHandle transform, const VcmPixmap* source, const VcmPixmap* destination,
                        uint64_t zero1, uint64_t zero2, uint32_t selector) {
  return Call(selector, &VcmTable::MatchPixmap, transform, source, destination, zero1, zero2);
}

uint32_t VCMDisableCache(VcmTransformHandle transform, uint32_t selector) {
  return Call(selector, &VcmTable::DisableCache, transform);
}

uint32_t VCMDisposeXform(VcmTransformHandle transform, uint32_t selector) {
  return Call(selector, &VcmTable::DisposeXform, transform);
}

}  // namespace zel
