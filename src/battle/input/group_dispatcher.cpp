/*
 * Keeps squads in numbered groups, with a squad in one group at most. Edits by index go through
 * At, which checks the index before a Group changes its own vector. The constructor hands out a
 * pointer to the groups themselves, so a reader that keeps it sees later edits without another
 * event.
 */
#include "battle/input/group_dispatcher.h"

#include <algorithm>
#include <ranges>

#include "battle/input/raise.h"
#include "battle/views/squad_view.h"

namespace game::input {

bool Group::Contains(SquadRef squad) const { return std::ranges::count(_squads, squad) > 0; }

bool Group::IsSelected() const {
  return !_squads.empty() && std::ranges::all_of(_squads, [](SquadRef squad) { return squad && squad->IsSelected(); });
}

int Group::Add(std::span<const SquadRef> squads) {
  const int before = Count();
  // Contains also sees what this loop has just added, so a repeated squad goes in once. New squads
  // land in reverse: {a, b} is stored as b, a.
  for (const auto squad : squads | std::views::reverse)
    if (!Contains(squad)) _squads.push_back(squad);
  return Count() - before;
}

int Group::Remove(std::span<const SquadRef> squads) {
  const auto leaves = [&](SquadRef squad) { return !squad || !squad->IsAlive() || std::ranges::count(squads, squad); };
  return static_cast<int>(std::erase_if(_squads, leaves));
}

GroupDispatcher::GroupDispatcher(battle::InputEventBus& dispatcher) {
  Raise<battle::GroupsUpdatedEvent>(dispatcher, [this](auto& event) { event.groups = &_groups; });
}

int GroupDispatcher::AddToGroup(int groupIdx, std::span<const SquadRef> squads) {
  auto& chosen = At(groupIdx);
  const int added = chosen.Add(squads);
  // If nothing was new, the squads were already here and so in no other group.
  for (auto& group : _groups)
    if (added > 0 && &group != &chosen) group.Remove(squads);
  return added;
}

void GroupDispatcher::OnDeath(SquadRef squad) {
  for (auto& group : _groups)
    if (group.Contains(squad)) group.Remove({&squad, 1});
}

Group& GroupDispatcher::At(int groupIdx) {
  // kNoGroup is -1, so AddToSelectedGroup ends here while no group is selected.
  if (groupIdx < 0 || groupIdx >= kGroupsCount) throw ArgumentOutOfRangeException("groupIdx");
  return _groups[static_cast<std::size_t>(groupIdx)];
}

}  // namespace game::input
