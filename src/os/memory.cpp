/*
 * Maps anonymous memory with one huge page to spare and cuts off both ends, so that the rest
 * starts at a multiple of kHugePage and is given back by start and size alone.
 */
#include "os/memory.h"

#include <sys/mman.h>
#include <unistd.h>

namespace zel::os {

void* MapPages(uint64_t size) noexcept {
  const uint64_t rawSize = size + kHugePage;
  void* raw = ::mmap(nullptr, rawSize, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
  if (raw == MAP_FAILED) return nullptr;
  const auto begin = reinterpret_cast<uintptr_t>(raw);
  // Rounds up: a mapping at 3 MiB starts at 4 MiB, so 1 MiB goes in front and 1 MiB behind.
  const uintptr_t start = (begin + kHugePage - 1) / kHugePage * kHugePage;
  if (start > begin) ::munmap(raw, start - begin);
  if (const uint64_t rest = begin + rawSize - (start + size); rest > 0) {
    ::munmap(reinterpret_cast<void*>(start + size), rest);
  }
  auto* pages = reinterpret_cast<void*>(start);
  ::madvise(pages, size, MADV_HUGEPAGE);
  return pages;
}

void UnmapPages(void* start, uint64_t size) noexcept { ::munmap(start, size); }
void OfferPages(void* start, uint64_t size) noexcept { ::madvise(start, size, MADV_FREE); }

uint64_t PhysicalMemory() noexcept {
  return static_cast<uint64_t>(::sysconf(_SC_PHYS_PAGES)) * static_cast<uint64_t>(::sysconf(_SC_PAGESIZE));
}

}  // namespace zel::os
