// The three numbered groups of squads. They announce no changes: the HUD reads them when it draws.
#pragma once

#include <span>
#include <vector>

#include "battle/input/selector.h"

namespace game::input {

class Group {
 public:
  const std::vector<SquadRef>& Squads() const { return _squads; }
  int Count() const { return static_cast<int>(_squads.size()); }
  bool Contains(SquadRef squad) const;
  bool IsSelected() const;  // it has squads, and all of them are selected

  int Add(std::span<const SquadRef> squads);  // returns how many were new
  // The dead leave too. Returns by how many the group has shrunk.
  int Remove(std::span<const SquadRef> squads);
  void Clear() { _squads.clear(); }

 private:
  std::vector<SquadRef> _squads;
};

// A squad is in one group at most. An index outside the groups raises an error.
class GroupDispatcher {
 public:
  static constexpr int kGroupsCount = 3;
  static constexpr int kNoGroup = -1;

  explicit GroupDispatcher(battle::InputEventBus& dispatcher);
  GroupDispatcher(const GroupDispatcher&) = delete;

  const std::vector<Group>& Groups() const { return _groups; }

  bool IsGroupSelected() const { return _selectedGroupIdx != kNoGroup; }
  void SelectGroup(int index) { _selectedGroupIdx = index; }

  int AddToGroup(int groupIdx, std::span<const SquadRef> squads);  // returns how many were new to it
  int AddToSelectedGroup(std::span<const SquadRef> squads) { return AddToGroup(_selectedGroupIdx, squads); }
  int RemoveFromGroup(int groupIdx, std::span<const SquadRef> squads) { return At(groupIdx).Remove(squads); }
  void ClearGroup(int groupIdx) { At(groupIdx).Clear(); }
  void OnDeath(SquadRef squad);

 private:
  Group& At(int groupIdx);

  std::vector<Group> _groups{kGroupsCount};
  int _selectedGroupIdx = kNoGroup;
};

}  // namespace game::input
