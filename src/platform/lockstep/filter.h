// The entities that have certain components, made by Frame::Filter.
#pragma once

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

  class Iterator {
   public:
    explicit Iterator(Filter& filter) : _filter(filter), _more(filter._walk.Next()) {}
    Match<T...> operator*() const { return _filter.Current(std::index_sequence_for<T...>()); }
    Iterator& operator++() {
      _more = _filter._walk.Next();
      return *this;
    }
    bool operator!=(std::nullptr_t) const { return _more; }

   private:
    Filter& _filter;
    bool _more;
  };
  Iterator begin() { return Iterator(*this); }
  std::nullptr_t end() const { return nullptr; }

 private:
  template <std::size_t... I>
  Match<T...> Current(std::index_sequence<I...>) const {
    return {_walk.Entity(), *static_cast<T*>(_walk.Component(_types[I]))...};
  }

  const std::uint32_t _types[sizeof...(T)];
  const std::uint32_t _without[sizeof...(Excluded) + 1];
  detail::Walk _walk;
};

}  // namespace game::lockstep
