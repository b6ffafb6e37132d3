// The technical metric that tells why an online start has failed, and what followed.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "platform/core/fields.h"

namespace game::online {

enum class ConnectionIssueType : std::uint8_t {
  None,
  NotConnectToRoom,
  NotAllPlayersConnectedToRoom,
  NotInRoomState,
  LoadedPlayersLessThen2,
  NotAllPlayersLoaded,
  ActiveRunnerIsEmpty,
  BattleDidntStartInTimeout,
  MatchNotFound,
  RoomIsNull,
};

enum class ConnectionIssueNextStepType : std::uint8_t { LocalGameWithBots, ReturnBackToHangar };

// A default event reads as None with the consequence LocalGameWithBots, since both enums start at
// their first value; whoever reports an issue must set both.
struct BattleConnectionIssueEvent {
  ConnectionIssueType TypeOfConnectionIssue{};
  ConnectionIssueNextStepType Consequence{};
  std::optional<std::string> DebugInformation;
  std::string Name = "battleConnectionIssue";

  // The keys are given as strings, so renaming a member leaves the reported names as they are. The
  // event's own name is visited like any other field.
  void Visit(Fields& fields) {
    fields("name", Name);
    fields("typeOfConnectionIssue", TypeOfConnectionIssue);
    fields("consequence", Consequence);
    fields("debugInformation", DebugInformation);
  }
};

}  // namespace game::online
