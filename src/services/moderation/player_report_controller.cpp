/*
 * Sends reports about other players and remembers when each succeeded, which the cooldown is
 * reckoned from. It also registers the services of moderation with the container.
 */
#include "services/moderation/player_report_controller.h"

#include <unicode/uchar.h>

#include "framework/time/time_service.h"
#include "meta/server/meta_server.h"
#include "platform/core/container.h"
#include "protomodel/config/config.h"
#include "protomodel/rpc/rpc.proto.h"
#include "services/moderation/code_points.h"
#include "services/moderation/delayed_nickname_checker.h"
#include "services/moderation/profanity_checker.h"

namespace game {

bool PlayerReportController::IsOnCooldown(const std::string& playerId) const {
  const auto report = _reportedPlayers->find(playerId);
  const std::chrono::minutes cooldown(MetaServer::Config()->common.OrEmpty().playerReportCooldownMinutes);
  // The comparison is strict: with a cooldown of 30 minutes, a report from 12:00 blocks until just
  // before 12:30. The test against end() has to come first, as there is no time to read otherwise.
  return report != _reportedPlayers->end() && _timeService->GetCurrentUtcTime() < report->second + cooldown;
}

void PlayerReportController::SendReport(std::string playerId, ReportTypes types, const std::string& comment,
                                        std::function<void()> onReported) {
  auto letters = ToCodePoints(comment);
  // Filters code points instead of bytes, so letters of any script stay whole: "Cheater!!! 100%"
  // becomes "Cheater 100".
  std::erase_if(letters, [](UChar32 letter) { return !u_isalnum(letter) && !u_isUWhiteSpace(letter); });
  Send(std::move(playerId), std::move(types), FromCodePoints(letters), std::move(onReported)).Forget();
}

Task<> PlayerReportController::Send(std::string playerId, ReportTypes types, std::string comment,
                                    std::function<void()> onReported) {
  // The id is copied, not moved, because it is needed again after the answer.
  const auto result = co_await MetaServer::SendPlayerReport(playerId, std::move(types), std::move(comment));
  // Only a success starts the cooldown, so a refused report can be repeated at once. The time is
  // stored before the callback, which can therefore already ask IsOnCooldown.
  if (result == protomodel::rpc::SendPlayerReportResponse::Result::Success)
    (*_reportedPlayers)[playerId] = _timeService->GetCurrentUtcTime();
  if (onReported) onReported();
}

// The bus and the checker must be singletons: DelayedNicknameChecker has to hear the events of the
// very checker whose list it extends.
void RegisterModeration(ContainerBuilder& builder) {
  builder.Register<PlayerReportController>(Lifetime::Singleton).AsImplementedInterfaces();
  builder.Register<ProfanityListUpdatedEvent>(Lifetime::Singleton);
  builder.Register<ProfanityEventBus>(Lifetime::Singleton);
  builder.Register<ProfanityChecker>(Lifetime::Singleton);
  builder.Register<DelayedNicknameChecker>(Lifetime::Singleton);
}

}  // namespace game
