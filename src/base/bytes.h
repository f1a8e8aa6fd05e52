// Bytes from outside and to outside. ByteView reads numbers of either byte order and knows its real end; ByteWriter
// appends them and patches lengths afterwards. Nothing else reads stored bytes.
#pragma once

#include <bit>
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <optional>
#include <span>
#include <type_traits>
#include <vector>

#include "base/error.h"

namespace zel {

enum class ByteOrder : uint8_t { Little, Big };

template <class T>
concept Scalar = std::is_arithmetic_v<T> && !std::same_as<T, bool>;

namespace detail {
template <Scalar T>
T InOrder(T value, ByteOrder order) {
  static_assert(std::endian::native == std::endian::little);
  if constexpr (sizeof(T) == 1) {
    return value;
  } else {
    if (order == ByteOrder::Little) return value;
    using Bits = std::conditional_t<sizeof(T) == 2, uint16_t, std::conditional_t<sizeof(T) == 4, uint32_t, uint64_t>>;
    auto bits = std::bit_cast<Bits>(value);
    if constexpr (sizeof(T) == 2) bits = __builtin_bswap16(bits);
    if constexpr (sizeof(T) == 4) bits = __builtin_bswap32(bits);
    if constexpr (sizeof(T) == 8) bits = __builtin_bswap64(bits);
    return std::bit_cast<T>(bits);
  }
}
}  // namespace detail

// Reads a number from memory that is known to hold it.
template <Scalar T>
T LoadAs(const void* from, ByteOrder order = ByteOrder::Little) {
  T value;
  std::memcpy(&value, from, sizeof value);
  return detail::InOrder(value, order);
}

template <Scalar T>
void StoreAs(void* to, T value, ByteOrder order = ByteOrder::Little) {
  value = detail::InOrder(value, order);
  std::memcpy(to, &value, sizeof value);
}

class ByteView {
 public:
  constexpr ByteView() = default;
  ByteView(const void* data, size_t size, ByteOrder order = ByteOrder::Little)
      : data_(static_cast<const uint8_t*>(data)), size_(data ? size : 0), order_(order) {}
  ByteView(std::span<const uint8_t> bytes, ByteOrder order = ByteOrder::Little)
      : ByteView(bytes.data(), bytes.size(), order) {}
  ByteView(const std::vector<uint8_t>& bytes, ByteOrder order = ByteOrder::Little)
      : ByteView(bytes.data(), bytes.size(), order) {}

  const uint8_t* data() const { return data_; }
  size_t size() const { return size_; }
  bool empty() const { return size_ == 0; }
  ByteOrder order() const { return order_; }
  std::span<const uint8_t> span() const { return {data_, size_}; }
  ByteView WithOrder(ByteOrder order) const { return {data_, size_, order}; }

  bool Holds(uint64_t offset, uint64_t count) const { return offset <= size_ && count <= size_ - offset; }

  // The number at `offset`, or nothing where the bytes end before it.
  template <Scalar T>
  std::optional<T> TryGet(uint64_t offset) const {
    if (!Holds(offset, sizeof(T))) return std::nullopt;
    return LoadAs<T>(data_ + offset, order_);
  }
  // The number at `offset`, or `otherwise` where the bytes end before it.
  template <Scalar T>
  T GetOr(uint64_t offset, T otherwise) const {
    return Holds(offset, sizeof(T)) ? LoadAs<T>(data_ + offset, order_) : otherwise;
  }
  // The number at `offset`; reading past the end throws 39.
  template <Scalar T>
  T Get(uint64_t offset) const {
    if (!Holds(offset, sizeof(T))) throw CZelException(kZelError_ReadPastEnd);
    return LoadAs<T>(data_ + offset, order_);
  }

  // At most `count` bytes from `offset` on; fewer, or none, where the bytes end before that.
  ByteView Part(uint64_t offset, uint64_t count = UINT64_MAX) const {
    if (offset >= size_) return {nullptr, 0, order_};
    const uint64_t rest = size_ - offset;
    return {data_ + offset, static_cast<size_t>(count < rest ? count : rest), order_};
  }

 private:
  const uint8_t* data_ = nullptr;
  size_t size_ = 0;
  ByteOrder order_ = ByteOrder::Little;
};

class ByteWriter {
 public:
  explicit ByteWriter(ByteOrder order = ByteOrder::Little) : order_(order) {}

  template <Scalar T>
  ByteWriter& Put(T value) {
    const size_t at = bytes_.size();
    bytes_.resize(at + sizeof(T));
    StoreAs<T>(bytes_.data() + at, value, order_);
    return *this;
  }
  ByteWriter& PutBytes(const void* data, size_t size) {
    const auto* from = static_cast<const uint8_t*>(data);
    bytes_.insert(bytes_.end(), from, from + size);
    return *this;
  }
  ByteWriter& PutBytes(std::span<const uint8_t> bytes) { return PutBytes(bytes.data(), bytes.size()); }
  ByteWriter& PutText(const char* text) { return PutBytes(text, std::strlen(text)); }
  ByteWriter& PutZeros(size_t count) {
    bytes_.resize(bytes_.size() + count);
    return *this;
  }
  // Writes over a place that was left open, such as a length that is known only now.
  template <Scalar T>
  void Patch(size_t offset, T value) {
    if (offset > bytes_.size() || bytes_.size() - offset < sizeof(T)) throw CZelException(kZelError_IndexOutOfRange);
    StoreAs<T>(bytes_.data() + offset, value, order_);
  }

  size_t size() const { return bytes_.size(); }
  const std::vector<uint8_t>& bytes() const { return bytes_; }
  std::vector<uint8_t> Take() { return std::move(bytes_); }

 private:
  std::vector<uint8_t> bytes_;
  ByteOrder order_;
};

// A named place in a stored record. Reads answer 0 and writes do nothing where the record ends before the place.
template <Scalar T, size_t Offset>
struct Field {
  static constexpr size_t kOffset = Offset;
  static T Read(ByteView record) { return record.GetOr<T>(Offset, T{}); }
  static bool Write(std::span<uint8_t> record, T value, ByteOrder order = ByteOrder::Little) {
    if (record.size() < Offset + sizeof(T)) return false;
    StoreAs<T>(record.data() + Offset, value, order);
    return true;
  }
};

}  // namespace zel
