#pragma once

#include <algorithm>
#include <functional>
#include <ranges>

namespace game {

// Sorts a short list by a key. Elements with equal keys keep their order. The standard library that the client is built
// with has std::ranges::stable_sort ask for its memory in a deprecated way, which clang refuses.
template <std::ranges::random_access_range List, class KeyOf, class Less = std::ranges::less>
void StableSortBy(List& list, KeyOf keyOf, Less isBefore = {}) {
  for (auto next = list.begin(); next != list.end(); ++next)
    std::rotate(std::ranges::upper_bound(list.begin(), next, std::invoke(keyOf, *next), isBefore, keyOf), next,
                next + 1);
}

}  // namespace game
