// A sort that brings every device to the same order, also of elements that are equal: these end up in the reverse of
// the order in which they were.
#pragma once

#include <algorithm>
#include <span>
#include <vector>

namespace game::simulation {

template <class T, class Less>
void MergeSort(std::span<T> all, const Less& isLess) {
  if (all.size() < 2) return;
  const auto left = all.first(all.size() / 2);
  const auto right = all.subspan(left.size());
  MergeSort(left, isLess);
  MergeSort(right, isLess);

  std::vector<T> merged;
  merged.reserve(all.size());
  for (std::size_t i = 0, j = 0; i + j < all.size();) {
    const bool takeLeft = j == right.size() || (i < left.size() && isLess(left[i], right[j]));
    merged.push_back(takeLeft ? left[i++] : right[j++]);
  }
  std::ranges::copy(merged, all.begin());
}

}  // namespace game::simulation
