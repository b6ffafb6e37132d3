// Handlers of the hub's start button, one for each battle mode.
#pragma once

#include <memory>
#include <string>

#include "framework/state_machine/state_machine.h"
#include "platform/core/container.h"
#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/core/object.h"
#include "platform/logging/logger.h"
#include "protomodel/lobby/lobby.proto.h"
#include "protomodel/requests/requests.proto.h"

namespace game::team_hub {

struct StartBattlePayload {
  std::shared_ptr<protomodel::lobby::Lobby> Lobby;  // null without a team
};

// Makes its mode's last checks and launches the battle. The hub takes the same handler through its whole life at every
// start, and follows any result but None.
class IStartBattleHandler : public Implements<IStateController<StartBattlePayload>> {
 public:
  virtual protomodel::requests::BattleMode BattleMode() const = 0;
};

bool IsTeamReady(const protomodel::lobby::Lobby& lobby, const std::string& butFor = {});  // the id of a member

// Tells objects apart in the log.
inline std::size_t IdentityOf(const void* object) { return std::hash<const void*>()(object) % 1'000'000; }

// Writes the lines of one start, each with the object and operation that it comes from.
class StartLog {
 public:
  StartLog(const LoggerBase& logger, std::string_view className, const void* object, std::string_view operation)
      : _logger(logger), _prefix(Format("[BattleStart] [{0} {1}] {2}", className, IdentityOf(object), operation)) {}

  template <class... T>
  void Step(std::string_view text, const T&... arguments) const {
    _logger.Information("{0} - {1}", _prefix, Format(text, arguments...));
  }
  void Warning(std::string_view text) const { _logger.Warning("{0} - {1}", _prefix, text); }
  void Error(const std::exception_ptr& error, std::string_view text) const {
    if (!IsCausedByCancellation(error)) _logger.Error(error, "{0} - {1}", _prefix, text);
  }

 private:
  const LoggerBase& _logger;
  const std::string _prefix;
};

void RegisterStartHandlers(ContainerBuilder& builder);

}  // namespace game::team_hub
