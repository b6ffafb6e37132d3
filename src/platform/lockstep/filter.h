// The entities that have certain components, made by Frame::Filter.
#pragma once

#include <bit>
#include <cstddef>
#include <span>
#include <utility>

#include "platform/lockstep/storage.h"
#include "platform/lockstep/type_index.h"

namespace game::lockstep {

// Component types that the entities must lack: frame.Filter<CustomHit>(Without<CustomHitApplied>()).
template <class... T>
struct Without {};

// One entity with its components, to be taken apart by `auto [entity, unit, squad]`.
template <class... T>
struct Match;
template <class A>
struct Match<A> {
  EntityRef entity;
  A& a;
};
template <class A, class B>
struct Match<A, B> {
  EntityRef entity;
  A& a;
  B& b;
};
template <class A, class B, class C>
struct Match<A, B, C> {
  EntityRef entity;
  A& a;
  B& b;
  C& c;
};
template <class A, class B, class C, class D>
struct Match<A, B, C, D> {
  EntityRef entity;
  A& a;
  B& b;
  C& c;
  D& d;
};
template <class A, class B, class C, class D, class E>
struct Match<A, B, C, D, E> {
  EntityRef entity;
  A& a;
  B& b;
  C& c;
  D& d;
  E& e;
};
template <class A, class B, class C, class D, class E, class F>
struct Match<A, B, C, D, E, F> {
  EntityRef entity;
  A& a;
  B& b;
  C& c;
  D& d;
  E& e;
  F& f;
};

template <class Excluded, class... T>
class Filter;

template <class... Excluded, class... T>
class Filter<Without<Excluded...>, T...> {
 public:
  // `ids` are the numbers that the battle gave the component types.
  Filter(const detail::Storage& storage, const std::uint32_t* ids)
      : _types{ids[detail::kTypeIndex<std::remove_const_t<T>>]...},
        _without{ids[detail::kTypeIndex<Excluded>]..., 0},
        _walk(storage, _types, std::span(_without, sizeof...(Excluded))) {}

  // Goes through the entities a word of 64 at a time. Keeps all it needs by itself, so that it can live in registers.
  class Iterator {
   public:
    explicit Iterator(const Filter& filter)
        : _filter(filter), _changes(filter._walk.Changes()), _memory(filter._walk.Memory()) {
      Seek(~std::uint64_t{0});
    }
    Match<T...> operator*() const { return Current(std::index_sequence_for<T...>()); }
    Iterator& operator++() {
      const auto visited = std::exchange(_bits, _bits & (_bits - 1));
      if (_changes != _knownChanges || (_bits == 0 && !StepToNextWord())) [[unlikely]]
        Seek(visited ^ -visited);  // the bits above its lowest one
      return *this;
    }
    bool operator!=(std::nullptr_t) const { return _hasMore; }

   private:
    // The short way, where entities lie close and nothing has changed since the walk began.
    bool StepToNextWord() {
      _bits = _filter._walk.CertainMatches(_first + 64);
      if (_bits == 0) return false;
      _first += 64;
      _versions += 64;
      for (auto& slots : _slots) slots += 64;
      return true;
    }
    [[gnu::always_inline]] void Seek(std::uint64_t open) {
      const auto& walk = _filter._walk;
      const auto [first, bits] = walk.Next(_first, open);
      _first = first;
      _bits = bits;
      _hasMore = bits != 0;
      _knownChanges = _changes;
      _versions = walk.Versions() + first;
      for (std::size_t i = 0; i < sizeof...(T); ++i) _slots[i] = walk.Slots(_filter._types[i]) + first;
    }
    template <std::size_t... I>
    Match<T...> Current(std::index_sequence<I...>) const {
      const auto bit = static_cast<std::size_t>(std::countr_zero(_bits));
      return {{static_cast<std::int32_t>(_first + bit), _versions[bit]},
              *reinterpret_cast<T*>(_memory + _slots[I][bit])...};
    }

    const Filter& _filter;
    const std::uint32_t& _changes;
    std::byte* const _memory;
    std::uint32_t _knownChanges;
    bool _hasMore;
    std::size_t _first = 0;  // the index of the word's first entity
    std::uint64_t _bits;     // the lowest one is the current entity
    const std::int32_t* _versions;
    const detail::Offset* _slots[sizeof...(T)];
  };
  Iterator begin() const { return Iterator(*this); }
  std::nullptr_t end() const { return nullptr; }

 private:
  const std::uint32_t _types[sizeof...(T)];
  const std::uint32_t _without[sizeof...(Excluded) + 1];
  const detail::Walk _walk;
};

}  // namespace game::lockstep
