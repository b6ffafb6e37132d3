// Tells whether a frame would look like the one before. Only for this folder's files.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <ranges>
#include <string_view>
#include <type_traits>

#include "platform/graphics/material.h"

namespace game {

class Fingerprint {
 public:
  std::size_t Value() const { return _value; }

  // Plain values without gaps, one or a list of them.
  template <class T>
  void Add(const T& value) {
    if constexpr (std::ranges::contiguous_range<const T>) {
      AddBytes(std::ranges::data(value), std::ranges::size(value) * sizeof(std::ranges::range_value_t<const T>));
    } else {
      static_assert(std::is_trivially_copyable_v<T>);
      AddBytes(&value, sizeof value);
    }
  }
  void AddTexture(const Texture* texture) {
    Add(texture ? texture->GetInstanceId() : 0);
    if (texture) Add(texture->Version());
  }
  void AddMaterial(const Material* material) {
    Add(material ? material->GetInstanceId() : 0);
    if (!material) return;
    Add(material->Version());
    for (const auto& [property, value] : material->Values())
      if (const auto* const texture = std::get_if<Ref<Texture>>(&value)) AddTexture(texture->Get());
  }

 private:
  void AddBytes(const void* data, std::size_t size) {
    _value = _value * 31 + std::hash<std::string_view>()({static_cast<const char*>(data), size});
  }

  std::size_t _value = 0;
};

}  // namespace game
