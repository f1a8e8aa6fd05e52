// A lossless code for one-channel planes in memory and in streams: differences to a neighbour, one fixed table of
// codes, four bands of rows that are coded side by side.
#pragma once

#include <cstdint>

#include "ZelCore.h"
#include "base/plane_memory.h"

struct ZelPackedPlane {
  zel::PlaneBuffer<uint8_t> bytes;
  uint64_t size = 0;
};

// Packs a plane with 8 bits, or one of colour model 1 with 16. Throws 7 for others and 5 when a sample has no code
// (a 16-bit difference of -32768).
ZelPackedPlane ZelPackImagePlanes(const uint8_t* plane, tagZelSize size, uint32_t rowBytes, uint32_t bits,
                                  uint32_t colorModel, uint32_t imageKind);

// Unpacks a block that describes exactly this layout; else 96. Never reads past the block: one that ends early is 5.
ZelError ZelUnpackImagePlanes(const uint8_t* block, uint64_t blockSize, tagZelSize size, uint32_t rowBytes,
                              uint32_t bits, uint32_t colorModel, uint32_t imageKind, uint64_t planeSize,
                              uint8_t* plane);

struct ZelUnpackedPlane {
  zel::PlaneBuffer<uint8_t> plane;  // rowBytes * size.height bytes
  tagZelSize size;
  uint32_t rowBytes, bits, colorModel, imageKind;
};
// Unpacks a block into a plane of its own.
ZelUnpackedPlane ZelUnpackImagePlanesAlloc(const uint8_t* block, uint64_t blockSize);
