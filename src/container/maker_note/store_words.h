// Tables that say which element of a maker-note value becomes which property, and what walks them.
#pragma once

#include <span>

#include "container/store.h"
#include "property/looksets.h"

namespace zel {

// How a 16-bit element is stored.
enum class Form : uint8_t { Word, Signed, IsOne, NotZero, Real, SignedReal, SignedTenths };

struct WordRule {
  static constexpr uint32_t kAlways = 0x10000;

  uint16_t element;
  ZelPropertyID property;
  Form form;
  uint32_t leftOut = kAlways;  // the element with which the camera says that it recorded nothing
};

constexpr bool FormsFit(std::span<const WordRule> rules) {
  for (const WordRule& rule : rules) {
    const size_t index = PropertyTypeIndex(rule.property);  // an index: sanitizers refuse to compare pointers here
    if (index == std::size(kPropertyTypes)) return false;
    const auto [id, type, bytes] = kPropertyTypes[index];
    const bool integer = HoldsValueType<uint32_t>(type, bytes) || HoldsValueType<uint16_t>(type, bytes) ||
                         HoldsValueType<int16_t>(type, bytes);
    if (!(rule.form >= Form::Real ? HoldsValueType<double>(type, bytes) : integer)) return false;
  }
  return true;
}

inline void StoreWords(CZelPropertyContainer& data, ByteView words, std::span<const WordRule> rules) {
  for (const WordRule& rule : rules) {
    const auto word = words.TryGet<uint16_t>(2 * size_t{rule.element});
    if (!word || *word == rule.leftOut) continue;
    const auto number = static_cast<int16_t>(*word);
    const auto real = [&](double value) { StoreBytes(data, rule.property, &value, sizeof value); };
    // Properties of 16 bits keep the lower half.
    const auto integer = [&](int32_t value) { StoreBytes(data, rule.property, &value, sizeof value); };
    switch (rule.form) {
      case Form::Word:
        integer(*word);
        break;
      case Form::Signed:
        integer(number);
        break;
      case Form::IsOne:
        integer(*word == 1);
        break;
      case Form::NotZero:
        integer(*word != 0);
        break;
      case Form::Real:
        real(*word);
        break;
      case Form::SignedReal:
        real(number);
        break;
      case Form::SignedTenths:
        real(number / 10.0);
        break;
    }
  }
}

}  // namespace zel
