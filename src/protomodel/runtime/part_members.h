// The members of Part<T> that are compiled once, with its message, and not wherever a part is used.
#pragma once

#include <atomic>

#include "protomodel/runtime/part.h"

namespace protomodel {

template <class T>
struct Part<T>::Counted {
  [[no_unique_address]] T message;  // the count may lie in its padding
  std::atomic<std::uint32_t> owners = 1;

  template <class... Source>
  explicit Counted(Source&&... source) : message(std::forward<Source>(source)...) {}

  void Release() {
    if (owners == 1 || --owners == 0) delete this;
  }
};

template <class T>
Part<T>::Part(T message) : _address(reinterpret_cast<std::uintptr_t>(new Counted(std::move(message)))) {}

template <class T>
Part<T>::Part(std::shared_ptr<T> held)
    : _address(held ? reinterpret_cast<std::uintptr_t>(new std::shared_ptr<T>(std::move(held))) + kHeld : 0) {}

template <class T>
T& Part<T>::Set() {
  if (!*this) _address = reinterpret_cast<std::uintptr_t>(new Counted());
  return *Get();
}

template <class T>
std::shared_ptr<T> Part<T>::Hold() const {
  if (!*this) return nullptr;
  if (_address & kHeld) return *AsHeld();
  ++AsCounted()->owners;
  return {Get(), [counted = AsCounted()](T*) { counted->Release(); }};
}

template <class T>
std::uintptr_t Part<T>::Copy() const {
  return reinterpret_cast<std::uintptr_t>(new Counted(std::as_const(*Get())));
}

template <class T>
void Part<T>::Release() {
  if (_address & kHeld)
    delete AsHeld();
  else
    AsCounted()->Release();
}

}  // namespace protomodel
