// Operations on lists beyond the standard algorithms. GetRandom is in platform/core/random.h.
#pragma once

#include <algorithm>
#include <initializer_list>
#include <iterator>
#include <ranges>
#include <type_traits>
#include <vector>

#include "platform/core/errors.h"
#include "platform/core/random.h"

namespace game {

template <class T>
void ResizeIfBigger(std::vector<T>& list, int newSize) {
  if (newSize < 0) throw ArgumentOutOfRangeException("newSize");
  if (std::ssize(list) > newSize) list.erase(list.begin() + newSize, list.end());
}

// Takes one equal element out of the list for each of the others.
template <class T>
void Except(std::vector<T>& set, const std::vector<T>& other) {
  if (&set == &other) return set.clear();
  for (const auto& element : other)
    if (const auto found = std::ranges::find(set, element); found != set.end()) set.erase(found);
}

// The elements that aren't among those named, each once, in the order in which they first come.
template <std::ranges::input_range Sequence, class T = std::ranges::range_value_t<Sequence>>
[[nodiscard]] std::vector<T> Except(Sequence&& sequence, std::initializer_list<std::type_identity_t<T>> elements) {
  std::vector<T> rest;
  for (const auto& element : sequence)
    if (!std::ranges::count(elements, element) && !std::ranges::count(rest, element)) rest.push_back(element);
  return rest;
}

// The elements in an order of chance.
template <std::ranges::input_range Sequence>
auto Shuffled(Sequence&& sequence) {
  std::vector<std::ranges::range_value_t<Sequence>> all;
  std::ranges::copy(sequence, std::back_inserter(all));
  std::ranges::shuffle(all, Random());
  return all;
}

// The keys of a dictionary, a frame's for example, in its order.
template <class Dictionary>
auto ToArray(const Dictionary& dictionary) {
  const auto keyOf = [](const auto& entry) {
    const auto& [key, value] = entry;
    return key;
  };
  std::vector<decltype(keyOf(*dictionary.begin()))> keys;
  for (const auto& entry : dictionary) keys.push_back(keyOf(entry));
  return keys;
}

// Sets every entry of a frame's dictionary in a message's map. Other keys of the map stay.
template <class DictionaryRef, class Frame, class Map>
void ConvertToMapField(DictionaryRef dictionary, const Frame& frame, Map& mapField) {
  for (const auto& [key, value] : frame.Resolve(dictionary)) mapField[key] = value;
}

}  // namespace game
