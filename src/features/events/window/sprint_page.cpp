/*
 * Draws the page of a sprint event as a row of reward steps and lets the player collect them. Fill
 * looks up the sprint by the event's id, StepsOf merges free and premium rewards into one sorted
 * list, and each step gets an item from the pool. The state of a reward is not stored: StateOf
 * works it out from the event for the drawing, for a click and for the collect button. Collecting
 * goes to the meta server and a successful answer to the rewards display, while pass, leaderboard
 * and ad requests go to the page's actions.
 */
#include "features/events/window/sprint_page.h"

#include <algorithm>

#include "framework/feature_flags/feature_flags.h"
#include "framework/feature_flags/feature_names.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "framework/services/platform_utils.h"
#include "framework/utils/display_text.h"
#include "framework/utils/stable_sort.h"
#include "meta/rules/lists.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/events/sprint.proto.h"
#include "services/ads/ads_manager.h"
#include "ui/items/item_facts.h"
#include "ui/items/tooltip_extensions.h"
#include "ui/popups/await_answer.h"
#include "ui/routes/reward_states.h"

namespace game::events {
namespace {

using protomodel::events::SprintConfig;
using Step = SprintEventProgressItem::Step;

const LoggerOf<SprintEventProgressItem> s_itemLog;
const LoggerOf<SprintEventSubScreen> s_log;

// Both tracks in one row.
std::vector<Step> StepsOf(const SprintConfig& sprint) {
  std::vector<Step> steps;
  // Free rewards go in first and the sort is stable, so at equal points the free reward stands
  // before the premium one.
  for (const bool isPremium : {false, true})
    for (const auto& [points, reward] : isPremium ? sprint.premiumRewards : sprint.rewards)
      steps.push_back({points, isPremium, reward->reward});
  StableSortBy(steps, &Step::Points);
  // Each bar starts where the step before it ends, and the first starts at 0. Free rewards at 10
  // and 20 with a premium one at 10 give the order 10 free, 10 premium, 20 free, with previous
  // points 0, 10 and 10. This needs the sorted order.
  for (std::size_t i = 1; i < steps.size(); ++i) steps[i].PreviousPoints = steps[i - 1].Points;
  if (!steps.empty()) steps.back().IsLast = true;
  return steps;
}

void Reveal(Items items, ObtainSource source) {
  GlobalServices::Get<IRewardsDisplayer>()->Show(
      {.addedItems = std::move(items), .sourceWidget = Type::Of<SprintEventSubScreen>(), .obtainSource = source}, true);
}

}  // namespace

// A collected reward stays Taken whatever the points or the pass say, so the lists are checked
// first. A premium reward that is reached without the pass is NotTaken, the same as one that is
// still ahead.
SprintRewardState SprintEventProgressItem::StateOf(const InGameEvent& event, const Step& step) {
  if (IsListed(step.Points, step.IsPremium ? event.collectedPremiumRewards : event.collectedRewards))
    return SprintRewardState::Taken;
  const bool isReady = event.progress >= step.Points && (!step.IsPremium || event.isPremium);
  return isReady ? SprintRewardState::ReadyToTake : SprintRewardState::NotTaken;
}

void SprintEventProgressItem::Initialize(EventPtr event, Step step, std::function<Task<>()> onBuyEventPass) {
  // Only the first item of the reward appears on the card. It is looked up before the step is
  // moved into the field below.
  _item = FirstItemOf(step.Reward);
  GetGameObject()->SetActive(_item != nullptr);
  // The return comes before the fields are assigned, so a hidden item from the pool still holds
  // the event and step of its former use.
  if (!_item) return s_itemLog.Error("Has no items in reward of sprint event {0}, {1} points.", event->id, step.Points);
  _event = std::move(event);
  _step = std::move(step);
  _onBuyEventPass = std::move(onBuyEventPass);

  const auto state = StateOf(*_event, _step);
  _card->Initialize(_item);
  // The card shows its own tooltip just for free rewards that can't be collected now. A ready
  // reward is collected by the click, and a premium one gets the tooltip from ShowBuyEventPass, so
  // the card must not add a second.
  _card->clickShowsTooltip = !_step.IsPremium && state != SprintRewardState::ReadyToTake;
  _cardFade->SetAlpha(state == SprintRewardState::Taken ? 0.45f : 1);
  SetVisible(_readyToTake, state == SprintRewardState::ReadyToTake);
  SetVisible(_taken, state == SprintRewardState::Taken);
  SetVisible(_premium, _step.IsPremium);
  SetVisible(_locked, _step.IsPremium && !_event->isPremium);
  ShowProgress();
}

void SprintEventProgressItem::ShowProgress() {
  // The bar covers the stretch between the previous step and this one. With steps at 10 and 30 and
  // a progress of 15, way is 20 and done is 5, so a quarter is filled. A progress of 50 gives 2,
  // which is clamped to 1. Two rewards at the same points give a way of 0; the division is then
  // skipped and the bar is either full or empty.
  const int way = _step.Points - _step.PreviousPoints;
  const int done = _event->progress - _step.PreviousPoints;
  _progress->SetFillAmount(way > 0 ? std::clamp(static_cast<float>(done) / static_cast<float>(way), 0.f, 1.f)
                                   : static_cast<float>(done >= 0));
  const bool isReached = _event->progress >= _step.Points;
  SetVisible(_reached, isReached);
  _targetPoints->SetText(ToShortString(_step.Points));
  // The plate with the current points belongs to the bar that the progress has entered but not
  // finished. If the progress equals a step exactly, neither that bar nor the next one shows it.
  SetVisible(_currentPointsPlate, done > 0 && !isReached);
  _currentPoints->SetText(ToShortString(_event->progress));
  SetVisible(_tailObject, _step.IsLast);
  // The comparison is strict: reaching the step exactly leaves the tail unfilled, and one point
  // more fills it.
  SetVisible(_tailFillObject, _event->progress > _step.Points);
  _tailHandleText->SetText(ToShortString(_event->progress));
}

// The state is worked out anew at the click, because the event may have changed since the item was
// drawn. A free reward that isn't ready does nothing here, as its card handles the tooltip.
Task<> SprintEventProgressItem::OnCardClicked() {
  if (StateOf(*_event, _step) == SprintRewardState::ReadyToTake) return CollectReward();
  if (_step.IsPremium) ShowBuyEventPass();
  return CompletedTask();
}

void SprintEventProgressItem::ShowBuyEventPass() {
  TooltipExtensions::ItemExtras extras;
  if (_event->isPremium) {
    extras.warnText = Translate("Events/PREMIUM_REWARD");
  } else {
    extras.requireText = Translate("Events/NEEDS_PASS");
    // The callback is copied into the lambda, so the tooltip doesn't depend on this item, which
    // may go back to the pool or take another step meanwhile. The click handler can't wait, hence
    // the task is started and forgotten.
    extras.onShowDetailsClicked = [buy = _onBuyEventPass] {
      TooltipExtensions::HideTooltips();
      buy().Forget();
    };
  }
  TooltipExtensions::ShowTooltip(*_item, GetTransform()->Position(), std::move(extras));
}

// Nothing is redrawn here after the answer. The item shows its new state when Initialize is called
// again.
Task<> SprintEventProgressItem::CollectReward() {
  const auto taken = co_await AwaitAnswer(
      [this] { return MetaServer::TakeSprintReward(_event->id, _step.Points, _step.Points, _step.IsPremium); });
  if (taken.result) Reveal(taken.items, ObtainSource::DailyQuest);
}

void SprintEventProgressItem::Visit(Fields& fields) {
  fields("_card", _card);
  fields("_cardFade", _cardFade);
  fields("_readyToTake", _readyToTake);
  fields("_taken", _taken);
  fields("_premium", _premium);
  fields("_locked", _locked);
  fields("_progress", _progress);
  fields("_reached", _reached);
  fields("_targetPoints", _targetPoints);
  fields("_currentPoints", _currentPoints);
  fields("_currentPointsPlate", _currentPointsPlate);
  fields("_tailObject", _tailObject);
  fields("_tailFillObject", _tailFillObject);
  fields("_tailHandleText", _tailHandleText);
}

void SprintEventWatchAdsButton::OnWake() {
  _button->ClickedAsync.PassTo(this, Clicked);
  // Ads may become available before Initialize has given an id, and then there is nothing to look
  // up. The flag that comes with the event is ignored, since ShowAvailability asks about this ad's
  // own type.
  _onAvailability = GlobalServices::Get<IAdsManager>()->AvailabilityUpdated.Subscribe([this](bool) {
    if (!_adId.empty()) ShowAvailability();
  });
}

void SprintEventWatchAdsButton::Initialize(int score, std::string adId) {
  // The id has to be stored before ShowAvailability runs, which reads it from the field.
  _adId = std::move(adId);
  _score->SetText(TranslateWith("Events/EVENT_AD_PLACEMENT_POINTS", score));
  ShowAvailability();
}

void SprintEventWatchAdsButton::ShowAvailability() {
  // An id without an entry in the config counts as an ad that isn't available. The button and the
  // replacement state are switched by the same flag, so exactly one of them is visible.
  const auto ad = MetaServer::Config()->ads.Get(_adId).Hold();
  const bool isAvailable = ad && GlobalServices::Get<IAdsManager>()->IsAdAvailable(ad->adsType);
  SetVisible(_button, isAvailable);
  SetVisible(_adsNotAvailableState, !isAvailable);
}

void SprintEventWatchAdsButton::Visit(Fields& fields) {
  fields("_button", _button);
  fields("_score", _score);
  fields("_adsNotAvailableState", _adsNotAvailableState);
}

void SprintEventSubScreen::OnWake() {
  _collectReadyRewards->ClickedAsync.Subscribe(this, &SprintEventSubScreen::CollectReadyRewards);
  _rulesButton->ClickedAsync.Subscribe(this, &SprintEventSubScreen::ShowRules);
  _buyEventPassButtonView->Clicked.Subscribe(this, &SprintEventSubScreen::BuyEventPass);
  _watchAdsButton->Clicked.Subscribe(this, &SprintEventSubScreen::WatchAds);
  _leaderboardPlaceAndRewardsView->GoToLeaderboard.Subscribe(this, &SprintEventSubScreen::GoToLeaderboard);
  _leaderboardPlaceAndRewardsView->ShowRewards.Subscribe(this, &SprintEventSubScreen::ShowRewards);
}

// The event's id is also the key of its sprint config. Without that config the method logs an
// error and returns before touching the views, so the texts and rewards of this event don't
// appear.
void SprintEventSubScreen::Fill(bool isUpdate) {
  const auto& event = *Model().InGameEvent;
  const auto& eventConfig = *Model().InGameEventConfig;
  const auto sprint = MetaServer::Config()->sprintEvents.Get(event.id).Hold();
  if (!sprint) return s_log.Error("Event {0} is not sprint.", event.id);

  _title->SetText(Translate(eventConfig.subScreenTitle));
  _description->SetText(Translate(eventConfig.subScreenDescription, true));
  _pointsDescription->SetText(Translate(eventConfig.subScreenPointsDescription, true));
  _pointsCollected->SetText(TranslateWith("Events/POINTS_COLLECTED", ToShortString(event.progress)));
  _timer->SetTime(event.TimeRemaining());
  _image->Show(eventConfig.subScreenImage, Context().assets);
  SetVisible(_buyEventPassButtonView, Model().BuyEventPassButtonModel.HasEventPass);
  _buyEventPassButtonView->Init(Model().BuyEventPassButtonModel);
  TryInitLeaderboardMode();
  InitializeProgressItems(*sprint, isUpdate);
  InitializeAdsWatchButton(*sprint);
}

void SprintEventSubScreen::TryInitLeaderboardMode() {
  const bool hasLeaderboard = Model().HasLeaderboard;
  SetVisible(_leaderboardPlaceAndRewardsView, hasLeaderboard);
  SetVisible(_rulesButton, hasLeaderboard);
  if (!hasLeaderboard) return;
  _leaderboardPlaceAndRewardsView->Init(Model().LeaderboardPlaceModel);
  SetVisible(_placeChangedNotificator, Actions().WasPlaceChanged(*Model().InGameEvent));
  SetVisible(_newLeaderboardNotificator, Actions().IsLeaderboardNew(*Model().InGameEvent));
}

// Rows are appended to _progressItems without emptying it first, so those of an earlier fill must
// have been released through Clear.
void SprintEventSubScreen::InitializeProgressItems(const SprintConfig& sprint, bool isUpdate) {
  const auto& event = Model().InGameEvent;
  const auto steps = StepsOf(sprint);
  // A tooltip can keep this callback after the page has lost its model, so the model is checked
  // when the callback runs.
  const auto buyEventPass = [this] { return HasModel() ? BuyEventPass() : CompletedTask(); };
  bool isAnyReady = false;
  for (const auto& step : steps) {
    _progressItems.push_back(_progressItemPool->GetOrCreate(_progressItemsScrollRect->Content()));
    _progressItems.back()->Initialize(event, step, buyEventPass);
    // One ready reward is enough to enable the collect button, and the same StateOf decides it as
    // in the items, so both agree.
    isAnyReady |= SprintEventProgressItem::StateOf(*event, step) == SprintRewardState::ReadyToTake;
  }
  _collectReadyRewards->SetInteractable(isAnyReady);
  // The threshold itself still counts as short: at 5, five steps stay fixed and six can be
  // scrolled.
  const bool isLong = std::ssize(steps) > _scrollItemsThreshold;
  _progressItemsScrollRect->SetHorizontal(isLong);
  // Another event's row may have been scrolled, and a short one can't be scrolled back.
  if (!isUpdate || !isLong) _progressItemsScrollRect->Content()->SetAnchoredPosition({});
  // An update leaves a long row where the player has scrolled it; only a newly opened event moves
  // to the next step of interest.
  if (!isUpdate) {
    // What only the pass would open stays behind whoever goes on without it.
    const auto next = std::ranges::find_if(steps, [&](const Step& step) {
      // The first step that is ahead or ready to take wins. With a progress of 20 and no pass, a
      // taken free 10, a premium 10 and an untaken free 20 give index 2. If no step matches, the
      // index equals the number of steps, which ScrollTo turns into the far end.
      return event->progress < step.Points ||
             SprintEventProgressItem::StateOf(*event, step) == SprintRewardState::ReadyToTake;
    });
    ScrollTo(static_cast<std::size_t>(next - steps.begin())).Forget();
  }
  TryProposePass(steps);
}

// The row has its length only when it has been seen for a frame.
Task<> SprintEventSubScreen::ScrollTo(std::size_t index) {
  const auto scrolling = _scrolling.Begin(DestroyToken());
  co_await DelayFrames(2);
  // The rows may have been cleared while the frames passed, so the check comes after the wait. It
  // also keeps the row count below from being zero.
  if (scrolling.IsCancelled() || _progressItems.empty()) co_return;
  const auto& list = *_progressItemsScrollRect;
  // The normalized position runs over the part that doesn't fit, not over the whole row. With a
  // content of 1000, a viewport of 400 and ten rows, index 3 starts at 300 and gives 300 / 600 =
  // 0.5. Index 8 would give 1.33 and is cut to 1. Without a spare part there is nothing to scroll
  // and no division.
  const float spare = list.Content()->Size().x - list.Viewport()->Size().x;
  const float start = list.Content()->Size().x * static_cast<float>(index) / static_cast<float>(_progressItems.size());
  if (spare > 0) _progressItemsScrollRect->SetHorizontalNormalizedPosition(std::min(start / spare, 1.f));
}

// The player is offered the pass once for each premium reward that he has reached without it.
void SprintEventSubScreen::TryProposePass(const std::vector<Step>& steps) {
  const auto& pass = Model().BuyEventPassButtonModel;
  const auto& event = *Model().InGameEvent;
  if (!pass.HasEventPass || pass.IsEventPassPurchased) return;
  // Any number of such rewards leads to a single proposal. The true in the call below tells it
  // apart from a press of the buy button, which passes false.
  if (std::ranges::any_of(steps, [&](const Step& step) {
        return step.IsPremium && event.progress >= step.Points &&
               !PremiumEventPassBuyProposalSaver::IsRewardWatched(event, step.Points);
      }))
    Actions().OnBuyEventPass(event.id, true).Forget();
}

void SprintEventSubScreen::InitializeAdsWatchButton(const SprintConfig& sprint) {
  // The conditions run from the cheapest on, and the button is initialized only when all three
  // hold, so a sprint without an ad id never gives it an empty one.
  const bool hasAds = !sprint.adId.empty() && GlobalServices::Get<IPlatformUtils>()->IsMobile() &&
                      GlobalServices::Get<IFeatureFlags>()->IsActive(FeatureNames::featureAdditionalAdsPlacements);
  SetVisible(_watchAdsButton, hasAds);
  if (hasAds) _watchAdsButton->Initialize(sprint.pointsForAd, sprint.adId);
}

void SprintEventSubScreen::OnLateFrame() {
  // Late frames can come while the page has no model, and reading the event would then fail. The
  // remaining time is taken from the event each frame.
  if (HasModel()) _timer->UpdateTimer(GameTime::Delta(), Model().InGameEvent->TimeRemaining());
}

Task<> SprintEventSubScreen::CollectReadyRewards() {
  // The event is held in a local for the whole coroutine, because the page may get another model
  // before the answer arrives. The lambda may refer to it, since the local lives in the
  // coroutine's frame during the wait.
  const auto event = Model().InGameEvent;
  const auto taken = co_await AwaitAnswer([&] { return MetaServer::TakeAllSprintRewards(event->id, event->progress); },
                                          SomethingWentWrongSeverity::TakeAllSprintsRewardsFailed);
  if (taken.result) Reveal(taken.items, ObtainSource::Donate);
}

void SprintEventSubScreen::Visit(Fields& fields) {
  EventPage::Visit(fields);
  fields("_title", _title);
  fields("_description", _description);
  fields("_pointsDescription", _pointsDescription);
  fields("_pointsCollected", _pointsCollected);
  fields("_timer", _timer);
  fields("_image", _image);
  fields("_progressItemPool", _progressItemPool);
  fields("_progressItemsScrollRect", _progressItemsScrollRect);
  fields("_scrollItemsThreshold", _scrollItemsThreshold);
  fields("_collectReadyRewards", _collectReadyRewards);
  fields("_buyEventPassButtonView", _buyEventPassButtonView);
  fields("_leaderboardPlaceAndRewardsView", _leaderboardPlaceAndRewardsView);
  fields("_rulesButton", _rulesButton);
  fields("_placeChangedNotificator", _placeChangedNotificator);
  fields("_newLeaderboardNotificator", _newLeaderboardNotificator);
  fields("_watchAdsButton", _watchAdsButton);
}

}  // namespace game::events
