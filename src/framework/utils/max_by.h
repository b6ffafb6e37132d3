#pragma once

#include <functional>
#include <iterator>
#include <ranges>
#include <utility>

namespace game {

// The first of the elements with the greatest key; an empty value when there are none. Each key is computed once.
template <std::ranges::forward_range Source, class KeySelector>
std::ranges::range_value_t<Source> MaxBy(const Source& source, KeySelector keySelector) {
  auto max = std::ranges::begin(source);
  const auto end = std::ranges::end(source);
  if (max == end) return {};
  auto maxKey = std::invoke(keySelector, *max);
  for (auto next = std::next(max); next != end; ++next) {
    auto key = std::invoke(keySelector, *next);
    if (!(maxKey < key)) continue;
    max = next;
    maxKey = std::move(key);
  }
  return *max;
}

}  // namespace game
