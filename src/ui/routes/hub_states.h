// The states in which a battle is chosen and prepared, as other screens know them.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "framework/state_machine/state_machine.h"

namespace protomodel::requests {
enum class BattleMode : std::int32_t;
}

namespace game {

struct BattleManagerStatePayload {
  enum class Tab : std::uint8_t { Battles, Bootcamp };

  bool OpenSpecificTab = false;  // otherwise the state chooses
  Tab SelectedTab = Tab::Battles;

  static BattleManagerStatePayload On(Tab tab) { return {true, tab}; }
};

struct TeamHubPayload {
  protomodel::requests::BattleMode BattleMode{};  // A team has its own.
  bool IsForTeam = false;                         // Without it the hub doesn't open.
};

struct CustomMatchPayload {
  protomodel::requests::BattleMode BattleMode{};
  std::string RoomId;  // empty for a new room
};

class IBattleManagerState : public Implements<IStateController<BattleManagerStatePayload>> {};
class ITeamHubState : public Implements<IStateController<TeamHubPayload>> {};
class ICustomMatchSelectModeController : public Implements<IStateController<>> {};  // the result None changes no screen
class ICustomMatchesHubState : public Implements<IStateController<CustomMatchPayload>> {};

// Runs beside the lobby's state machine, and takes the player to a hub when he accepts an invitation.
class IHubOpenDecorator : public Implements<IStateMachineDecorator> {};

}  // namespace game
