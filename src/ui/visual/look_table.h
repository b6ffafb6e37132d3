// Tables in which the parts of the visual configuration find their records.
#pragma once

#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/core/id_hash.h"

namespace game {

// Looks by the ids of the game's configuration. In data they are the members of one object.
template <class Look>
using LooksById = std::map<std::string, Look, std::less<>>;

// Returns null when the id has no look.
template <class Look>
Look* FindLook(LooksById<Look>& looks, std::string_view id) {
  const auto found = looks.find(id);
  return found == looks.end() ? nullptr : &found->second;
}

// Searches a list whose records hold their key. When two records have the same key, the later one counts.
template <class Look, class Key>
Look* FindLook(std::vector<Look>& looks, Key Look::* field, const Key& key) {
  for (auto look = looks.rbegin(); look != looks.rend(); ++look)
    if ((*look).*field == key) return &*look;
  return nullptr;
}

// For tables that must be complete: raises a KeyNotFoundException when the look is null.
template <class Look, class Key>
Look& RequireLook(Look* look, std::string_view kind, const Key& key) {
  if (!look) throw KeyNotFoundException(Format("The {0} {1} has no look.", kind, key));
  return *look;
}

// Finds looks by the hashes of their ids, which is all that a battle knows of a squad, a building or a skill.
template <class Look>
class LooksByHash {
 public:
  using Entry = LooksById<Look>::value_type;

  // The looks must outlive this index.
  void Build(LooksById<Look>& looks) {
    _entries.clear();
    for (auto& entry : looks) _entries[IdHash(entry.first)] = &entry;
  }
  Entry* FindEntry(int idHash) const {
    const auto found = _entries.find(idHash);
    return found == _entries.end() ? nullptr : found->second;
  }
  Look* Find(int idHash) const {
    auto* const entry = FindEntry(idHash);
    return entry ? &entry->second : nullptr;
  }

 private:
  std::unordered_map<int, Entry*> _entries;
};

}  // namespace game
