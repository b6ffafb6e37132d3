/*
 * Shows a contest mode either as running, with its ticket price and the time left, or as a
 * countdown to its next start. RefreshState chooses between the two when the view is enabled, when
 * the profile changes and when a countdown runs out. Its choice reaches Tick through _activeTimer
 * and _currentTimerText, which ShowCountdown sets together. Tick rewrites that text four times a
 * second until the view is disabled.
 */
#include "features/team_hub/modes/active_contest_match_view.h"

#include <algorithm>

#include "framework/localisation/localized_time.h"
#include "framework/locators/global_services.h"
#include "framework/scene/scene_extensions.h"
#include "framework/scene/view_extensions.h"
#include "framework/time/time_service.h"
#include "meta/events/meta_events.h"
#include "meta/server/follow_profile.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/clock.h"
#include "protomodel/events/contest_match_model.h"
#include "protomodel/events/contest_match_provider.h"
#include "services/ads/ads_manager.h"

namespace game::team_hub {
namespace {

constexpr float kRefreshTimerDelay = 0.25f;  // seconds

}  // namespace

void ActiveContestMatchView::Visit(Fields& fields) {
  fields("_contestMode", _contestMode);
  fields("_enoughTicketsColor", _enoughTicketsColor);
  fields("_notEnoughTicketsColor", _notEnoughTicketsColor);
  fields("_eventPriceText", _eventPriceText);
  fields("_ticketImage", _ticketImage);
  fields("_adsPlacement", _adsPlacement);
  fields("_activeItems", _activeItems);
  fields("_activeTimerText", _activeTimerText);
  fields("_notStartedItems", _notStartedItems);
  fields("_notStartedTimerText", _notStartedTimerText);
}

void ActiveContestMatchView::OnEnable() {
  RefreshState();
  Tick(DisableToken()).Forget();
  _onProfile = FollowProfile(this, [this] { RefreshState(); });
}

void ActiveContestMatchView::RefreshState() {
  const auto contests = GlobalServices::Get<protomodel::events::IContestMatchProvider>();
  if (const auto ready = contests->TryFindReadyToPlayContest(_contestMode)) return ShowRunning(*ready);

  // After the last window of a contest there is nothing to wait for, though it may go on for days.
  const auto now = protomodel::SynchronizedNow();
  // The earliest start among the contests wins, provided it lies ahead and before its own
  // contest's end. At 1000, starts at 5000 and 3000 give 3000. With none left the value stays
  // empty.
  std::optional<std::int64_t> next;
  for (const auto& contest : contests->GetContests(_contestMode)) {
    const auto start = contest->TryGetNextPlayableTime(now);
    if (start && now < *start && *start < contest->endTime) next = std::min(*start, next.value_or(*start));
  }
  ShowCountdown(false, next);
}

void ActiveContestMatchView::ShowRunning(const protomodel::events::ContestConfig& contest) {
  // Must come first, because ShowCountdown hides the ad offer that the lines below may show again.
  ShowCountdown(true, contest.GetPlayableEndTimeMilli());
  const auto terms =
      GlobalServices::Get<protomodel::events::IContestMatchModelProvider>()->GetContestMatchModel(_contestMode);
  const bool hasTickets = terms->IsEnoughTicketsForPlay();
  // An ad is offered if tickets are short, a video is available and the contest's terms allow
  // playing for it.
  SetVisible(_adsPlacement, !hasTickets && GlobalServices::Get<IAdsManager>()->IsAdAvailable(AdsType::RewardedVideo) &&
                                terms->CanPlayForAds());
  SetText(_eventPriceText, terms->MatchTicketsPrice());
  _eventPriceText->SetColor(hasTickets ? _enoughTicketsColor : _notEnoughTicketsColor);
  _ticketImage->SetColor(hasTickets ? _enoughTicketsColor : _notEnoughTicketsColor);
}

// Without a running contest or a time, both groups are hidden, and the empty timer leaves Tick
// with nothing to write.
void ActiveContestMatchView::ShowCountdown(bool isRunning, std::optional<std::int64_t> time) {
  SetActiveFast(_activeItems, isRunning);
  SetActiveFast(_notStartedItems, !isRunning && time);
  SetVisible(_adsPlacement, false);
  _currentTimerText = isRunning ? _activeTimerText : _notStartedTimerText;
  _activeTimer = time;
}

Task<> ActiveContestMatchView::Tick(CancellationToken token) {
  for (;;) {
    if (_activeTimer) {
      const auto left = GetRemainTime(*GlobalServices::Get<ITimeService>(), *_activeTimer);
      // The last second already counts as over, so the text never runs down to zero.
      if (left > std::chrono::seconds(1)) {
        _currentTimerText->SetText(GetLocalizedTime(left));
      } else {
        // Cleared before the refresh, which may set a new time that a later reset would wipe out.
        // If the refresh brings back the same time, the next round tries again.
        _activeTimer.reset();
        RefreshState();
      }
    }
    co_await DelaySeconds(kRefreshTimerDelay, token);
  }
}

}  // namespace game::team_hub
