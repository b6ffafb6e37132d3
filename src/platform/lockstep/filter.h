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

  // Keeps all it needs by itself, so that it can live in registers.
  class Iterator {
   public:
    explicit Iterator(const Filter& filter) : _filter(filter), _changes(filter._walk.Changes()) {
      Look();
      ++*this;
    }
    Match<T...> operator*() const { return Current(std::index_sequence_for<T...>()); }
    Iterator& operator++() {
      const auto& walk = _filter._walk;
      do {
        while (_bits == 0) {
          if (++_word >= walk.WordCount()) {
            _index = -1;
            return *this;
          }
          _bits = walk.Word(_word);
        }
        _index = _word * 64 + std::countr_zero(_bits);
        _bits &= _bits - 1;
      } while (walk.Changes() != _changes && !LookAgain());
      return *this;
    }
    bool operator!=(std::nullptr_t) const { return _index >= 0; }

   private:
    void Look() {
      const auto& walk = _filter._walk;
      _memory = walk.Memory();
      _versions = walk.Versions();
      for (std::size_t i = 0; i < sizeof...(T); ++i) _slots[i] = walk.Slots(_filter._types[i]);
    }
    // From the first change on, each entity is looked at again.
    bool LookAgain() {
      _changes = _filter._walk.Changes() - 1;
      Look();
      return _filter._walk.StillMatches(_index);
    }
    template <std::size_t... I>
    Match<T...> Current(std::index_sequence<I...>) const {
      return {{_index, _versions[_index]}, *reinterpret_cast<T*>(_memory + _slots[I][_index])...};
    }

    const Filter& _filter;
    std::uint32_t _changes;
    std::uint64_t _bits = 0;
    std::int32_t _word = -1;
    std::int32_t _index = 0;
    std::byte* _memory = nullptr;
    const std::int32_t* _versions = nullptr;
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
