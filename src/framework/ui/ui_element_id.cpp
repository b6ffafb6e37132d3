/*
 * Builds a table of `UIElementId` values and names at compile time and hands out a view of it,
 * which stays valid because the table is static.
 */
#include "framework/ui/ui_element_id.h"

#include <array>
#include <utility>

namespace game {
namespace {

template <std::size_t... I>
constexpr std::array<Enumerator, sizeof...(I)> ListAll(std::index_sequence<I...> /*values*/) {
  constexpr auto kNames = detail::EnumeratorNames<UIElementId, static_cast<UIElementId>(I)...>();
  return {Enumerator{I, kNames[I]}...};
}

// Counts from zero to this enumerator; one with a higher value would be left out.
constexpr auto kCount = static_cast<std::size_t>(UIElementId::DrawSubscreen_EventsListBlock) + 1;

}  // namespace

std::span<const Enumerator> EnumeratorsOf(UIElementId) {
  static constexpr auto kAll = ListAll(std::make_index_sequence<kCount>());
  return kAll;
}

}  // namespace game
