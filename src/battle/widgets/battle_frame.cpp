/*
 * Gives the HUD's elements their view of the running battle and small helpers for writing what
 * they see. LocalBattle::Find gathers session, verified frame and first local player, and
 * FindFought narrows that to a battle in its fighting state. State and Setup then read the
 * player's data from that frame.
 */
#include "battle/widgets/battle_frame.h"

#include <cmath>

#include "battle/widgets/battle_price_view.h"
#include "battle/widgets/flipper.h"
#include "battle/widgets/long_tap.h"
#include "platform/core/format.h"
#include "platform/scene/component_classes.h"
#include "platform/ui/image.h"
#include "simulation/economy/resource_system.h"
#include "simulation/model/runtime_player.h"

namespace game::widgets {
namespace {

constexpr float kSmallestFillStep = 0.01f;

// Minutes wrap at 60: 3665 seconds give 61 % 60 = 1 minute and 5 seconds.
std::string FormatTime(std::string_view format, int seconds) {
  seconds = std::max(seconds, 0);
  return Format(format, seconds / 60 % 60, seconds % 60);
}

}  // namespace

std::optional<LocalBattle> LocalBattle::Find() {
  auto* const game = RunningGame();
  if (!game || game->LocalPlayers().empty()) return std::nullopt;
  return LocalBattle{*game, game->VerifiedFrame(), game->LocalPlayers().front()};
}

std::optional<LocalBattle> LocalBattle::FindFought() {
  const auto battle = Find();
  return battle && views::IsInBattleState(battle->frame) ? battle : std::nullopt;
}

const simulation::PlayerState* LocalBattle::State() const { return simulation::TryGetPlayerState(frame, player); }

const simulation::RuntimePlayer* LocalBattle::Setup() const {
  return frame.PlayerData<simulation::RuntimePlayer>(player);
}

// The first call is due, since an empty _round equals no number. With a period of 10, going from
// tick 9 to 12 changes the round from 0 to 1, so a skipped tick 10 isn't missed.
bool EveryNthTick::IsDue(const lockstep::Frame& frame, int period) {
  const int round = frame.Number() / period;
  return std::exchange(_round, round) != round;
}

// Rounding up keeps a countdown at 1 while 0.2 seconds are left.
int WholeSecondsUp(lockstep::FP seconds) { return Ceiling(seconds).ToInt(); }

std::string FormatMinutes(int seconds) { return FormatTime("{0}:{1:D2}", seconds); }

std::string FormatPaddedMinutes(int seconds) { return FormatTime("{0:D2}:{1:D2}", seconds); }

void SetFill(Ref<Image> image, float amount) {
  if (std::abs(image->FillAmount() - amount) > kSmallestFillStep) image->SetFillAmount(amount);
}

void RegisterBattleWidgetClasses() {
  ComponentClasses::Register<UIBattlePriceView, UILongTap, UILongTapEffect, UILongTapInfo, UIFlipper>();
}

}  // namespace game::widgets
