/*
 * The C interface between the engine and its colour-matching modules, Vcm32P.so and Vcm32P316.so: twelve functions,
 * found by name, and the records that pass through them. Every function answers 0 for success.
 *
 * One conversion: open the profiles, make a transform (of two profiles, or of a chain of mappings), match the pixels
 * in place, dispose of everything again.
 */
#ifndef ZEL_PLATFORM_VCM_H
#define ZEL_PLATFORM_VCM_H

#include <stddef.h>
#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

enum {
  kVcmNoMemory = 3,      /* the same call may succeed another time */
  kVcmNoModule = 1200,   /* a call although the module is not loaded */
  kVcmNullRecord = 1100, /* a call without its record */
};

typedef struct VcmInitRecord {
  uint32_t version;
  uint32_t reserved[10];
} VcmInitRecord;

/* The profile's size is the first word of its bytes: whoever opens one has compared it with the real size. */
typedef struct VcmOpenRecord {
  uint32_t word0; /* 0x2000000 */
  uint32_t word4; /* 4 */
  uint32_t word8[2];
  const void* profile;
  uint8_t bytes24[248];
  uint32_t version;
  uint8_t bytes276[76];
} VcmOpenRecord;

/* Pixels that are matched in place. Channels may lie anywhere; pixel k lies in row k / (rowBytes / step). */
typedef struct VcmPixmap {
  uint16_t word0;    /* 1 */
  uint16_t channels; /* 3 */
  void* samples[4];
  uint32_t pixels;
  uint16_t bits[4];
  uint16_t step; /* bytes from one pixel to the next */
  uint16_t word54;
  uint32_t rowBytes;
  uint8_t bytes60[36];
} VcmPixmap;

typedef struct VcmProfile* VcmProfileHandle;
typedef struct VcmMapping* VcmMappingHandle;
typedef struct VcmTransform* VcmTransformHandle;

enum { kVcmUse_Source = 2, kVcmUse_Destination = 3, kVcmUse_Simulation = 4 };
enum { kVcmRendering_Perceptual = 1, kVcmRendering_Relative = 2 };

/* In the order in which the module's functions are looked up. The selector tells the two modules apart: anything but 0
   is Vcm32P, 0 is Vcm32P316. */
typedef struct VcmTable {
  uint32_t (*CloseProfile)(VcmProfileHandle profile, uint32_t selector);
  uint32_t (*CreateColorMatchingXform)(const VcmOpenRecord* source, const VcmOpenRecord* destination, uint32_t zero,
                                       VcmTransformHandle* transform, uint64_t zero64, uint32_t zero32, uint32_t format,
                                       uint16_t rendering, uint32_t selector);
  uint32_t (*DisableCache)(VcmTransformHandle transform, uint32_t selector);
  uint32_t (*DisposeXform)(VcmTransformHandle transform, uint32_t selector);
  uint32_t (*EnableCache)(VcmTransformHandle transform, uint32_t mode, uint32_t selector);
  uint32_t (*Initialize)(VcmInitRecord* record, uint32_t selector);
  uint32_t (*MatchPixmap)(VcmTransformHandle transform, const VcmPixmap* source, const VcmPixmap* destination,
                          uint64_t zero1, uint64_t zero2, uint32_t selector);
  uint32_t (*OpenProfile)(VcmOpenRecord* record, VcmProfileHandle* profile, uint32_t one, uint32_t selector);
  uint32_t (*Terminate)(uint32_t selector);
  uint32_t (*CreateXform)(const VcmMappingHandle* mappings, uint32_t count, VcmTransformHandle* transform,
                          uint64_t zero1, uint64_t zero2, uint32_t format, uint32_t selector);
  uint32_t (*DisposeMapping)(VcmMappingHandle mapping, uint32_t selector);
  uint32_t (*GetMappingFromProfile)(VcmProfileHandle profile, uint32_t use, uint32_t rendering,
                                    VcmMappingHandle* mapping, uint32_t selector);
} VcmTable;

#ifdef __cplusplus
} /* extern "C" */

static_assert(sizeof(VcmInitRecord) == 44);
static_assert(sizeof(VcmOpenRecord) == 352 && offsetof(VcmOpenRecord, profile) == 16 &&
              offsetof(VcmOpenRecord, version) == 272);
static_assert(sizeof(VcmPixmap) == 96 && offsetof(VcmPixmap, samples) == 8 && offsetof(VcmPixmap, pixels) == 40 &&
              offsetof(VcmPixmap, step) == 52 && offsetof(VcmPixmap, rowBytes) == 56);

/* The names of the twelve functions, in the order of VcmTable. */
inline constexpr const char* kVcmFunctionNames[] = {"VCMCloseProfile",   "VCMCreateColorMatchingXform",
                                                    "VCMDisableCache",   "VCMDisposeXform",
                                                    "VCMEnableCache",    "VCMInitialize",
                                                    "VCMMatchPixmap",    "VCMOpenProfile",
                                                    "VCMTerminate",      "VCMCreateXform",
                                                    "VCMDisposeMapping", "VCMGetMappingFromProfile"};
static_assert(sizeof(VcmTable) == sizeof(kVcmFunctionNames));
#endif
#endif
