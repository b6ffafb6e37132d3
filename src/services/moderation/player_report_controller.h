#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "meta/server/of_player.h"
#include "platform/core/date_time.h"
#include "platform/tasks/task.h"
#include "protomodel/common/common.proto.h"

namespace game {

class ContainerBuilder;
class ITimeService;

class IPlayerReportController : public virtual Object {
 public:
  using ReportTypes = std::vector<protomodel::common::PlayerReportType>;

  // Whether the player has been reported in this run, less than the configured cooldown ago.
  virtual bool IsOnCooldown(const std::string& playerId) const = 0;
  // The callback is called whatever the backend answers. Only letters, digits and spaces of the comment are sent.
  virtual void SendReport(std::string playerId, ReportTypes types, const std::string& comment,
                          std::function<void()> onReported = nullptr) = 0;
};

class PlayerReportController final : public Implements<IPlayerReportController> {
 public:
  explicit PlayerReportController(std::shared_ptr<ITimeService> timeService) : _timeService(std::move(timeService)) {}

  bool IsOnCooldown(const std::string& playerId) const override;
  void SendReport(std::string playerId, ReportTypes types, const std::string& comment,
                  std::function<void()> onReported) override;

 private:
  Task<> Send(std::string playerId, ReportTypes types, std::string comment, std::function<void()> onReported);

  const std::shared_ptr<ITimeService> _timeService;
  OfPlayer<std::map<std::string, DateTime>> _reportedPlayers;
};

// Player reports and the checks of names.
void RegisterModeration(ContainerBuilder& builder);

}  // namespace game
