/*
 * Keeps the side banners in step with the profile, the config and the clock, and lets several of
 * them share one place. The rotator is a coroutine that fades one banner in, holds it and fades it
 * out, and asks LastActiveState to learn which banners take part. The banners with a timer read
 * the profile again when they are enabled and then at every tenth frame. The offer's cooldown
 * stands apart from them and lives in the stored preferences.
 */
#include "features/lobby/main_menu/menu_banners.h"

#include <algorithm>

#include "features/lobby/main_menu/main_menu_battle.h"
#include "framework/localisation/localized_time.h"
#include "framework/locators/global_services.h"
#include "meta/rules/daily_rewards_ops.h"
#include "meta/server/meta_server.h"
#include "platform/animation/tween.h"
#include "platform/localisation/localisation.h"
#include "platform/storage/player_keys.h"
#include "platform/storage/player_prefs.h"
#include "platform/tasks/combine.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/canvas.h"
#include "platform/ui/label.h"
#include "protomodel/clock.h"
#include "protomodel/config/config.h"
#include "protomodel/dailyrewards/dailyRewards.proto.h"
#include "protomodel/player/inventory/horn_of_plenty.proto.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "services/guidance/tutorial_facade.h"
#include "ui/widgets/progress_bars.h"

namespace game::lobby {
namespace {

using namespace std::chrono_literals;

constexpr auto kOfferShownKey = "LobbyOfferShownTimestamp";

// The frame count is common to all callers, so the timers refresh in the same frame; at 60 frames
// a second that is six times a second.
bool IsTimeForTimers() { return GameTime::FrameCount() % 10 == 0; }

bool AreDailyRewardsOver() {
  // A missing keeper and a negative timestamp count as over too. UpdateTimer relies on this when
  // it reads the keeper after the check.
  const auto keeper = MetaServer::Profile()->dailyRewardsKeeper.Hold();
  return !keeper || keeper->generationTimestamp < 0 ||
         keeper->lastCollectedDay >= std::ssize(MetaServer::Config()->dailyRewardByDays);
}

Task<> Fade(Ref<CanvasGroup> group, float alpha, float seconds, CancellationToken token) {
  // A banner without a group is switched on and off without a fade.
  if (!group) co_return;
  const auto fade = FadeTo(group, alpha, seconds);
  co_await WaitUntil([&] { return !fade.IsActive(); }, token);
}

}  // namespace

void BannerRotator::Initialize(const CancellationToken& token) {
  // The flag is set before anything else, since the window calls this again with later updates: a
  // second pass would hide the banner on show and start a second loop.
  if (std::exchange(_isSetUp, true)) return;
  for (const auto& banner : _banners) {
    if (!banner) continue;
    // Each banner starts transparent and inactive, so that its first fade in ShowOnce begins at
    // zero.
    if (const auto group = banner->GetCanvasGroup()) group->SetAlpha(0);
    banner->GetGameObject()->SetActive(false);
  }
  Rotate(token).Forget();
}

Task<> BannerRotator::Rotate(CancellationToken token) {
  // The index only grows and is wrapped at its use: with three banners, 0, 1, 2, 3 give the first,
  // second, third and first again. An empty list ends the task at once.
  for (std::size_t index = 0; !_banners.empty(); ++index) {
    const auto banner = _banners[index % _banners.size()];
    // A banner that is null or not active costs one frame. Without that wait the loop would never
    // yield while no banner is active.
    if (banner && banner->LastActiveState())
      co_await ShowOnce(banner, token);
    else
      co_await NextFrame(token);
  }
}

Task<> BannerRotator::ShowOnce(Ref<FeatureControlledUIElementBase> banner, CancellationToken token) {
  banner->GetGameObject()->SetActive(true);
  co_await Fade(banner->GetCanvasGroup(), 1, _fadeInTime, token);
  co_await DelaySeconds(_waitTime, token);
  // After its time the banner stays until it has a rival or is no longer active itself. Its own
  // state needs the separate test, because with one other banner active HasSeveralActive is false.
  co_await WaitUntil([&] { return token.IsCancelled() || !banner->LastActiveState() || HasSeveralActive(); });
  // The wait above got no token and merely ends on cancellation, so this throw is what keeps the
  // fade and the next turn from starting.
  token.ThrowIfCancelled();
  co_await Fade(banner->GetCanvasGroup(), 0, _fadeOutTime, token);
  banner->GetGameObject()->SetActive(false);
}

bool BannerRotator::HasSeveralActive() const {
  // The banner on show is counted as well, hence more than one.
  return std::ranges::count_if(_banners, [](const auto& banner) { return banner && banner->LastActiveState(); }) > 1;
}

void BannerRotator::Visit(Fields& fields) {
  fields("_banners", _banners);
  fields("_fadeInTime", _fadeInTime);
  fields("_fadeOutTime", _fadeOutTime);
  fields("_waitTime", _waitTime);
}

bool DailyRewardsMenuBanner::LastActiveState() const {
  // The rotator and the window's count of active banners both go by this, so a banner whose
  // rewards are over takes no turn and no place.
  return ControlledFeaturesUIElement::LastActiveState() && !AreDailyRewardsOver();
}

void DailyRewardsMenuBanner::OnWake() {
  ControlledFeaturesUIElement::OnWake();
  GetComponent<UIButton>()->Clicked.PassTo(this, OnShowSDailyRewardsClick);
}

void DailyRewardsMenuBanner::OnLateFrame() {
  if (IsTimeForTimers()) UpdateTimer();
}

void DailyRewardsMenuBanner::UpdateTimer() {
  if (AreDailyRewardsOver()) return GetGameObject()->SetActive(false);
  const auto left = DailyRewardsOps::GetLeftTime(*MetaServer::Profile()->dailyRewardsKeeper);
  // At zero or less the reward is waiting: the text asks to take it and the badge shows 1 in place
  // of the countdown.
  _timerText->SetText(left > 0s ? GetLocalizedHoursMinutesTime(left) : Translate("DailyQuests/TAKE_REWARD"));
  _badge->SetValue(left > 0s ? 0 : 1);
}

void DailyRewardsMenuBanner::Visit(Fields& fields) {
  ControlledFeaturesUIElement::Visit(fields);
  fields("_timerText", _timerText);
  fields("_badge", _badge);
}

// The flag is false until CheckFeature has its answer, so the banner stays hidden until then.
bool GoToBootcampBanner::LastActiveState() const { return _isFeatureEnabled && HasChaptersLeft(); }

void GoToBootcampBanner::OnWake() {
  _button->Clicked.PassTo(this, Clicked);
  CheckFeature().Forget();
}

Task<> GoToBootcampBanner::CheckFeature() {
  const auto status =
      co_await WithCancellation(GlobalServices::Get<INewTutorialFacade>()->GetNewTutorialRunStatus(), DestroyToken());
  _isFeatureEnabled = status.IsNewFtueEnabled || status.IsBootcampEnabled;
  UpdateView();
}

void GoToBootcampBanner::Visit(Fields& fields) {
  fields("_button", _button, ".");
  fields("_canvasGroup", _canvasGroup, ".");
}

void RearSupportMenuBanner::OnWake() { _button->Clicked.PassTo(this, OnOpenRearSupportClicked); }

void RearSupportMenuBanner::OnLateFrame() {
  if (IsTimeForTimers()) UpdateProgress();
}

void RearSupportMenuBanner::UpdateProgress() {
  const auto profile = MetaServer::Profile();
  const auto config = MetaServer::Config();
  // Until both are there the banner keeps the look it has.
  if (!profile || !config) return;
  const auto& inventory = profile->inventory.OrEmpty();
  if (!inventory.hornOfPlenty) return GetGameObject()->SetActive(false);
  const float filling = inventory.GetHornOfPlentyProgress(*config);
  const bool isFull = filling >= 1;
  _progress->GetGameObject()->SetActive(!isFull);
  _fullState->SetActive(isFull);
  // A full horn needs no countdown, and its bar is hidden by now, so the bar's value is left as it
  // was.
  if (isFull) return _timerText->SetText(Translate("RearSupport/FILLED_BANNER"));
  _progress->SetValueImmediate(filling);
  const auto fullAt = protomodel::EndOf(inventory.hornOfPlenty->refreshed,
                                        config->common.OrEmpty().hornOfPlentyFillingMinutes * protomodel::kMinute);
  // The difference is taken as milliseconds, so the synchronized clock and the end of the filling
  // have to be counted in these.
  _timerText->SetText(GetLocalizedHoursMinutesTime(std::chrono::milliseconds(fullAt - protomodel::SynchronizedNow())));
}

void RearSupportMenuBanner::Visit(Fields& fields) {
  fields("_progress", _progress);
  fields("_fullState", _fullState);
  fields("_timerText", _timerText);
  fields("_button", _button, ".");
}

bool OfferCooldownHandler::IsUnderCooldown(const protomodel::config::Config& config) {
  // The key is made for the player, so players who share a device have separate cooldowns. With
  // nothing stored there is no cooldown.
  const auto shown = PlayerPrefs::GetString(KeyOfPlayer(kOfferShownKey));
  // The last moment still counts: with a cooldown of 1000 and an offer shown at 5000, 6000 is
  // under it and 6001 isn't.
  return !shown.empty() &&
         config.common.OrEmpty().lobbyOfferCooldown >= protomodel::SynchronizedNow() - std::stoll(shown);
}

void OfferCooldownHandler::SaveTimestamp() {
  PlayerPrefs::SetString(KeyOfPlayer(kOfferShownKey), std::to_string(protomodel::SynchronizedNow()));
}

}  // namespace game::lobby
