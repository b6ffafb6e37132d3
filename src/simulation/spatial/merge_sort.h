// A sort that brings every device to the same order, also of elements that are equal: these end up in the reverse of
// the order in which they were.
#pragma once

#include <algorithm>
#include <span>

namespace game::simulation {

// For short runs: it merges in place, and asks for no memory.
template <class T, class Less>
void MergeSort(std::span<T> all, const Less& isLess) {
  if (all.size() < 2) return;
  const auto half = all.size() / 2;
  MergeSort(all.first(half), isLess);
  MergeSort(all.subspan(half), isLess);

  auto right = all.subspan(half).begin();
  for (auto left = all.begin(); left != right && right != all.end(); ++left) {
    if (isLess(*left, *right)) continue;
    std::rotate(left, right, right + 1);
    ++right;
  }
}

}  // namespace game::simulation
