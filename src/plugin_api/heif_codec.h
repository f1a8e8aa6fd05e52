/* The table of the module "ZelHeif.so", which codes and decodes the pictures of HEIF files. The engine loads it at the
   first picture that needs it. Plain C: nothing but this header is shared. */
#pragma once

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

#define ZEL_HEIF_CODEC_VERSION 1u

typedef struct ZelHeifCodecPlane {
  const uint16_t* samples;
  uint64_t rowBytes;
  uint32_t width;
  uint32_t height;
} ZelHeifCodecPlane;

/* Luma and two colour differences; without colour the last two are empty. */
typedef struct ZelHeifCodecPicture {
  uint32_t width;
  uint32_t height;
  uint32_t bits;
  uint32_t chroma; /* 0 none, 1 4:2:0, 2 4:2:2, 3 4:4:4 */
  uint32_t fullRange;
  uint16_t primaries;
  uint16_t transfer;
  uint16_t matrix;
  uint16_t reserved;
  ZelHeifCodecPlane planes[3];
} ZelHeifCodecPicture;

/* A block of metadata that belongs to the main picture. */
typedef struct ZelHeifCodecItem {
  const char* type;        /* four characters; "Exif" blocks begin with their TIFF header */
  const char* contentType; /* of "mime" items, else null */
  const void* data;
  uint64_t size;
} ZelHeifCodecItem;

/* Both are called at most once; what they get is gone when they return. */
typedef void (*ZelHeifTakePicture)(void* context, const ZelHeifCodecPicture* picture);
typedef void (*ZelHeifTakeFile)(void* context, const void* data, uint64_t size);

typedef struct ZelHeifCodec {
  uint32_t version;
  uint32_t reserved;
  /* Decodes one HEVC picture: its configuration record and its coded data as the file holds them. The samples come as
     they were coded; nothing about colours is told or changed. 1 for success, 3 for lack of memory. */
  uint32_t (*Decode)(const void* configuration, uint64_t configurationSize, const void* data, uint64_t size,
                     ZelHeifTakePicture take, void* context);
  /* Makes a whole file: the first picture is the main one, the others belong to it as smaller versions. */
  uint32_t (*Encode)(const ZelHeifCodecPicture* pictures, uint32_t pictureCount, const ZelHeifCodecItem* items,
                     uint32_t itemCount, ZelHeifTakeFile take, void* context);
} ZelHeifCodec;

typedef const ZelHeifCodec* (*ZelGetHeifCodecFunction)(void);

#ifdef __cplusplus
}
#endif
