#pragma once

#include <algorithm>
#include <functional>
#include <vector>

namespace game {

// Sorts a short list by a key. Elements with equal keys keep their order.
template <class T, class KeyOf>
void StableSortBy(std::vector<T>& list, KeyOf keyOf) {
  for (auto next = list.begin(); next != list.end(); ++next)
    std::rotate(std::ranges::upper_bound(list.begin(), next, std::invoke(keyOf, *next), {}, keyOf), next, next + 1);
}

}  // namespace game
