/*
 * Merges field by field, with the last saved state as the common base that shows which side has
 * changed what. An overload of AddEdits chosen by the field's type settles the fields that this
 * device has edited.
 */
#include "meta/server/merge_edits.h"

#include <algorithm>
#include <concepts>
#include <string_view>
#include <utility>
#include <vector>

#include "meta/rules/lists.h"
#include "protomodel/player/profile.h"

namespace game {
namespace {

using protomodel::player::ClientInfo;

template <class T>
void AddEdits(const T&, const T&, T&) {}
template <std::integral T>
void AddEdits(const T& saved, const T& others, T& own) {
  // With 5 saved, 7 from the others and 6 here, the result is 7. If the others still have 5, the
  // own value stays even when it is lower.
  if (others != saved) own = std::max(own, others);
}
template <class T>
void AddEdits(const std::vector<T>& saved, const std::vector<T>& others, std::vector<T>& own) {
  auto all = others;
  // Drops what this device has removed. Saved {a, b}, others {a, b, d} and own {b, c} give {b, d},
  // and then c is added.
  std::erase_if(all, [&](const T& value) { return IsListed(value, saved) && !IsListed(value, own); });
  for (const auto& value : own)
    if (!IsListed(value, saved)) AddOnce(value, all);
  own = std::move(all);
}
template <class K, class V>
void AddEdits(const protomodel::Map<K, V>& saved, const protomodel::Map<K, V>& others, protomodel::Map<K, V>& own) {
  auto all = others;
  for (const auto& [key, value] : saved)
    if (!own.Find(key)) all.Remove(key);
  // Only entries that are new or changed here override the others' values.
  for (const auto& [key, value] : own)
    if (const auto* const former = saved.Find(key); !former || *former != value) all.Set(key, value);
  own = std::move(all);
}

}  // namespace

void MergeEdits(const ClientInfo& saved, const ClientInfo& others, ClientInfo& own) {
  ClientInfo::VisitFields([&](int, std::string_view name, auto field) {
    ClientInfo former, edited;  // with this field alone
    former.*field = saved.*field;
    edited.*field = own.*field;
    if (edited != former)
      AddEdits(saved.*field, others.*field, own.*field);
    else if (name != "platform")
      own.*field = others.*field;
  });
  own.unknownFields = others.unknownFields;  // of a later version on the other device
}

}  // namespace game
