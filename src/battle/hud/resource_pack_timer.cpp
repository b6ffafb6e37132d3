/*
 * Drives a countdown text and a bar from the battle's clock. OnLateFrame goes on only when the
 * whole second has changed; it then hides the component if no drop is due, takes over a new wait
 * from the schedule, and has Show draw the elapsed seconds.
 */
#include "battle/hud/resource_pack_timer.h"

#include "battle/hud/hud_helpers.h"
#include "framework/scene/view_extensions.h"
#include "platform/localisation/localisation.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "simulation/economy/resource_package.h"
#include "simulation/flow/globals.h"

namespace game::hud {
namespace {

int SecondOf(const lockstep::Frame& frame) { return frame.Globals<simulation::Globals>().timestampSeconds.ToInt(); }

}  // namespace

void ResourcePackTimer::Visit(Fields& fields) {
  fields("_timerText", _timerText);
  fields("_timerDescText", _timerDescText);
  fields("_progressBar", _progressBar, "");
  fields("_invertProgressBar", _invertProgressBar);
}

void ResourcePackTimer::SetCustomTime(int customSeconds) {
  _customTimer = true;
  const auto battle = LocalBattle::Find();
  if (!battle) return;
  _start = SecondOf(battle->frame);
  _interval = customSeconds;
  // No second equals -1, so the next OnLateFrame draws the new wait even within a second already
  // shown.
  _shownSecond = -1;
}

void ResourcePackTimer::Hide() { SetVisible(this, false); }

void ResourcePackTimer::OnLateFrame() {
  using Schedule = simulation::ResourcePackagePointsManager;
  const auto battle = LocalBattle::FindFought();
  if (!battle) return;
  const int now = SecondOf(battle->frame);
  if (std::exchange(_shownSecond, now) == now) return;

  const auto* const schedule = battle->frame.Get<Schedule>(battle->frame.Singleton<Schedule>());
  if (schedule ? schedule->nextSpawnTimestampSeconds == std::numeric_limits<std::int32_t>::max() : !_customTimer)
    return Hide();
  // The old wait's end becomes the new start. With _start 60 and _interval 30, a next drop at 150
  // gives _start 90 and _interval 60.
  if (!_customTimer && schedule->nextSpawnTimestampSeconds != _start + _interval) {
    _start += _interval;
    _interval = schedule->nextSpawnTimestampSeconds - _start;
  }
  Show(now - _start);
}

// With 15 of 60 seconds elapsed the progress is 0.25, an inverted bar is filled to 0.75, and 45
// seconds remain.
void ResourcePackTimer::Show(int elapsed) {
  const float progress = InverseLerp(0, static_cast<float>(_interval), static_cast<float>(elapsed));
  if (_progressBar) _progressBar->SetFillAmount(_invertProgressBar ? 1 - progress : progress);
  const auto countdown = widgets::FormatPaddedMinutes(_interval - elapsed);
  _timerText->SetText(countdown);
  _timerDescText->SetText(
      Format("{0} <color=white><b>{1}</b></color>", Translate("WidgetTooltips/AIRDROP_DESCRIPTION"), countdown));
}

}  // namespace game::hud
