/*
 * Sends team signals and decides which of the arriving ones are raised to listeners. Online,
 * sending broadcasts to the room, and what arrives from there has to be well formed, come from a
 * player of the own team in a running simulation, and keep within the sender's allowance. The
 * local service has no room, so it raises both events itself, with the player as the owner.
 */
#include "battle/signals/team_signalization_service.h"

#include <cmath>

#include "battle/contracts/notification_config.h"
#include "battle/contracts/owner_type.h"
#include "battle/contracts/rts_game.h"
#include "framework/locators/global_services.h"
#include "platform/lockstep/session.h"
#include "platform/tasks/frame_loop.h"

namespace game::signals {
namespace {

using battle::SignalEventData;

SignalEventData MakeSignal(SignalType signalType, Vector2 position, lockstep::EntityRef entity) {
  return {signalType, {position.x, position.y}, {entity.index, entity.version}};
}

// The type may be any number and the coordinates NaN or infinite, as a peer sent them. A new type
// with a value outside this range would be dropped until the range is widened.
bool IsWellFormed(const SignalEventData& signal) {
  return signal.signalType >= SignalType::Attack && signal.signalType <= SignalType::Attention &&
         std::isfinite(signal.position._x) && std::isfinite(signal.position._y);
}

lockstep::PlayerRef FirstPlayerOf(const lockstep::Frame& frame, std::int32_t actor) {
  // Actor 0 finds nobody, so that a player whose actor is 0 isn't taken for the sender. The caller
  // drops a signal when the result is empty.
  for (std::int32_t index = 0; index < frame.PlayerCount(); ++index)
    if (const lockstep::PlayerRef player(index); actor != 0 && frame.ActorOf(player) == actor) return player;
  return {};
}

}  // namespace

TeamSignalizationService::TeamSignalizationService(std::shared_ptr<ISignalRoom> room) : _room(std::move(room)) {
  _room->Arrivals.Subscribe(this, &TeamSignalizationService::OnArrival);
}

void TeamSignalizationService::SendSignal(SignalType signalType, Vector2 position, lockstep::EntityRef entityRef) {
  _room->Broadcast(MakeSignal(signalType, position, entityRef));
  OnSignalSent.Raise(signalType);
}

void TeamSignalizationService::OnArrival(std::int32_t actor, const SignalEventData& signal) {
  std::shared_ptr<battle::IRTSGame> battle;
  if (!IsWellFormed(signal) || !BattleServices::TryGet(battle) || !battle->SimGame()) return;
  const auto& frame = battle->SimGame()->VerifiedFrame();
  const auto sender = FirstPlayerOf(frame, actor);
  if (!sender) return;
  const auto owner = battle::GetOwnerType(frame, sender, battle->Player());
  // IsFlood also records the arrival, so it is asked last: a signal that was refused for another
  // reason uses up none of the allowance.
  if (IsOwnTeam(owner) && !IsFlood(actor)) OnSignalReceived.Raise(signal, owner);
}

// A sound client counts in windows that follow each other, so that nearly twice as many may come within one's length.
bool TeamSignalizationService::IsFlood(std::int32_t actor) {
  const auto& limits = GlobalServices::Get<battle::INotificationConfigProvider>()->Config().Antispam;
  // A count of zero or less switches the limit off.
  if (limits.MessageCount <= 0) return false;
  auto& latest = _latest[actor];
  const auto now = GameTime::Now();
  while (!latest.empty() && now - latest.front() > limits.SecondsLimit) latest.pop_front();
  // With a MessageCount of 3 and a SecondsLimit of 10, six signals pass within ten seconds and the
  // seventh is refused. A refused one isn't recorded, so going on sending doesn't prolong the
  // block.
  if (static_cast<int>(latest.size()) >= 2 * limits.MessageCount) return true;
  latest.push_back(now);
  return false;
}

void LocalTeamSignalizationService::SendSignal(SignalType signalType, Vector2 position, lockstep::EntityRef entityRef) {
  OnSignalSent.Raise(signalType);
  OnSignalReceived.Raise(MakeSignal(signalType, position, entityRef), battle::OwnerType::Player);
}

}  // namespace game::signals
