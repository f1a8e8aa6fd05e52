// Whole pages from the system, for blocks so large that page faults decide their speed.
#pragma once

#include <cstdint>

namespace zel::os {

inline constexpr uint64_t kHugePage = uint64_t{2} << 20;

// Cleared memory that starts at a multiple of kHugePage. `size` must be such a multiple too. Null when there is none.
void* MapPages(uint64_t size) noexcept;
void UnmapPages(void* start, uint64_t size) noexcept;
// The block stays usable, but what it holds may be gone: the system takes its pages when it needs memory.
void OfferPages(void* start, uint64_t size) noexcept;

// The memory of the machine in bytes.
uint64_t PhysicalMemory() noexcept;

}  // namespace zel::os
