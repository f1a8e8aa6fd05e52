/*
 * The C interface between the engine and the module that decodes the pictures of OR3 files. The module exports
 * CreateObject; everything else is reached through tables of functions. Entries that the engine never calls may be
 * null. Functions answer 0 or a code; pictures decode in several threads at once, each with a handle of its own.
 */
#ifndef ZEL_PLATFORM_ORX_MODULE_H
#define ZEL_PLATFORM_ORX_MODULE_H

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

enum {
  kOrx_None = 0,
  kOrx_NoHandle = 0x80000001,
  kOrx_OutOfMemory = 0x80000003,
  kOrx_OutputTooSmall = 0x80000004,
  kOrx_NotLoaded = 0x80000005,
  kOrx_BadData = 0x80000006,
  kOrx_NotSupported = 0x80000008
};

/* The fields of the picture's header in the file, one word each. */
typedef struct OrxRecord {
  uint32_t version, width, height, tileWidth, tileHeight;
  uint32_t bitsPerSample;
  uint32_t partCount; /* parts that decode independently */
  uint32_t others[9];
} OrxRecord;

typedef struct OrxPicture OrxPicture;

/* A picture is opened, gets its input, is prepared; then its parts decode, then its rows can be read. */
typedef struct OrxInterface {
  void (*unused1)(void);
  uint32_t (*Open)(const OrxRecord* record, OrxPicture** picture);
  /* A row has `units` units for each part, each of as many bytes as a sample needs. */
  uint32_t (*GetInformation)(OrxPicture* picture, uint32_t zero, uint32_t* units, uint32_t* rows);
  void (*unused4)(void);
  uint32_t (*SetInput)(OrxPicture* picture, const void* data, uint64_t bytes);
  uint32_t (*Prepare)(OrxPicture* picture, uint32_t zero);
  uint32_t (*DecodePart)(OrxPicture* picture, uint32_t part);
  void (*unused8)(void);
  uint32_t (*ReadRows)(OrxPicture* picture, uint32_t first, uint32_t count, void* output, uint64_t bytes);
  uint32_t (*Close)(OrxPicture* picture);
} OrxInterface;

typedef struct OrxDecoder OrxDecoder;
struct OrxDecoder {
  const struct OrxDecoderFunctions {
    void (*unused1)(void);
    const OrxInterface* (*GetInterface)(OrxDecoder* decoder);
  } * functions;
};

typedef struct OrxObjectTable {
  uint32_t (*Create)(OrxDecoder** decoder);
  void (*Destroy)(OrxDecoder* decoder);
} OrxObjectTable;

typedef uint32_t OrxCreateObject(OrxObjectTable* table);

#ifdef __cplusplus
}
#endif
#endif
