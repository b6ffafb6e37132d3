// The entries of a map.
#pragma once

#include <array>
#include <cstddef>
#include <iterator>
#include <memory>
#include <utility>
#include <vector>

namespace protomodel::detail {

// A list that grows by a few elements at a time: it has next to no room to spare, and growing moves no element.
template <class T>
class ChunkedList {
  static constexpr std::size_t kChunk = 4;
  using Chunk = std::array<T, kChunk>;

 public:
  template <class Element>
  class Iterator {
   public:
    using iterator_category = std::bidirectional_iterator_tag;
    using value_type = T;
    using difference_type = std::ptrdiff_t;

    Iterator() = default;
    Iterator(const ChunkedList& list, std::size_t at) : _list(&list), _at(at) {}

    // The list is held as const for both kinds of iterator, and Element decides what the caller
    // may change. begin() and end() give an Iterator<T> only for a list that isn't const.
    Element& operator*() const { return const_cast<Element&>((*_list)[_at]); }
    Element* operator->() const { return &**this; }
    Iterator& operator++() { return ++_at, *this; }
    Iterator& operator--() { return --_at, *this; }
    Iterator operator++(int) { return {*_list, _at++}; }
    Iterator operator--(int) { return {*_list, _at--}; }
    bool operator==(const Iterator&) const = default;

   private:
    // A list and a position rather than an address: an iterator stays usable when Add grows the
    // list, but after RemoveAt it may stand on a different element.
    const ChunkedList* _list = nullptr;
    std::size_t _at = 0;
  };

  ChunkedList() = default;
  ChunkedList(const ChunkedList& other) : _size(other._size) {
    _chunks.reserve(other._chunks.size());
    for (const auto& chunk : other._chunks) _chunks.push_back(std::make_unique<Chunk>(*chunk));
  }
  // The other list loses its chunks, so its size must become 0 too, or its next Add would reach
  // for a chunk that is gone.
  ChunkedList(ChunkedList&& other) noexcept : _chunks(std::move(other._chunks)), _size(std::exchange(other._size, 0)) {}
  // The parameter is already a copy or a moved list, so a copy that fails leaves this list as it
  // was.
  ChunkedList& operator=(ChunkedList other) noexcept {
    std::swap(_chunks, other._chunks);
    std::swap(_size, other._size);
    return *this;
  }
  ~ChunkedList() = default;

  std::size_t size() const { return _size; }
  Iterator<T> begin() { return {*this, 0}; }
  Iterator<T> end() { return {*this, _size}; }
  Iterator<const T> begin() const { return {*this, 0}; }
  Iterator<const T> end() const { return {*this, _size}; }
  // Index 6 is element 2 of chunk 1. The index isn't checked.
  T& operator[](std::size_t at) { return (*_chunks[at / kChunk])[at % kChunk]; }
  const T& operator[](std::size_t at) const { return (*_chunks[at / kChunk])[at % kChunk]; }

  // An empty element at the end.
  T& Add() {
    // With 4 elements in one chunk the fifth needs a new chunk. The vector may move its pointers,
    // but the chunks stay put, so references to elements hold.
    if (_size == _chunks.size() * kChunk) _chunks.push_back(std::make_unique<Chunk>());
    return (*this)[_size++];
  }

  // Needs at < size(). Removing 1 of 4 elements moves 2 to 1 and 3 to 2, then resets place 3, so
  // that Add finds it empty. Chunks are kept for later use.
  void RemoveAt(std::size_t at) {
    for (--_size; at < _size; ++at) (*this)[at] = std::move((*this)[at + 1]);
    (*this)[_size] = T();
  }

 private:
  std::vector<std::unique_ptr<Chunk>> _chunks;
  std::size_t _size = 0;
};

}  // namespace protomodel::detail
