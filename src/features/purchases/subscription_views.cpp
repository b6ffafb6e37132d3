/*
 * Keeps parts of a screen in step with a subscription: objects shown or hidden, text colours, the
 * time left and the switch for the status's visibility. Status changes come from the observer's
 * event, new end times and other profile changes through FollowProfile. Handlers are set in
 * OnWake, and OnEnable paints from the present state, so a component doesn't depend on having
 * heard earlier events.
 */
#include "features/purchases/subscription_views.h"

#include <chrono>
#include <cmath>

#include "framework/localisation/localized_time.h"
#include "framework/locators/global_services.h"
#include "meta/server/follow_profile.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "protomodel/clock.h"
#include "protomodel/player/profile.h"
#include "protomodel/subscription/subscription.proto.h"
#include "ui/visual/visual_config.h"
#include "ui/widgets/switcher.h"
#include "ui/windows/ui_service.h"

namespace game::purchases {
namespace {

constexpr float kDay = 86'400;
constexpr float kMinute = 60;

bool IsOwnSubscriptionActive() { return GlobalServices::Get<SubscriptionObserver>()->IsSubscriptionActive(); }

// The explicit std::function names the event's type, so generic lambdas can be passed too.
template <class Listener, class Handler>
void HearStatus(Listener* listener, Handler handler) {
  UIService::Subscribe<SubscriptionStatusChanged>(listener,
                                                  std::function<void(const SubscriptionStatusChanged&)>(handler));
}

}  // namespace

void SubscriptionDependantObjectActivator::OnWake() {
  const auto refresh = [this] {
    // _disableUpdate stops only these two sources; Init and OnEnable still refresh.
    if (!_disableUpdate) RefreshView();
  };
  HearStatus(this, [refresh](const auto&) { refresh(); });
  _onProfile = FollowProfile(this, refresh);
}

void SubscriptionDependantObjectActivator::Init(bool forcedValue) {
  _forcedValue = forcedValue;
  RefreshView();
}

bool SubscriptionDependantObjectActivator::GetProfileSubscriptionValue(const protomodel::player::IProfile& profile) {
  // The flag is true only when the ids differ, so the wish to hide counts for another player's
  // profile and not for the player's own.
  return profile.GetSubscriptionStatus(protomodel::SynchronizedNow(), profile.Id() != MetaServer::Profile()->Id());
}

void SubscriptionDependantObjectActivator::RefreshView() {
  const auto own = MetaServer::ProfileThatAvailableAfterInitialize();
  // Without the player's own profile nothing is switched, not even by a forced value, which is
  // kept for the next refresh.
  if (!own) return;
  // Once Init has given a value, it wins over the player's own profile in later refreshes.
  const bool isActive = _forcedValue ? *_forcedValue : GetProfileSubscriptionValue(*own);
  for (const auto& item : _items) item.target->SetActive(item.whenActive == isActive);
}

void SubscriptionDependantObjectActivator::Item::Visit(Fields& fields) {
  fields("whenActive", whenActive);
  fields("target", target);
}

void SubscriptionDependantObjectActivator::Visit(Fields& fields) {
  fields("_items", _items);
  fields("_disableUpdate", _disableUpdate);
}

void SubscriptionRewardTextColor::OnWake() {
  HearStatus(this, [this](const auto&) { RefreshView(); });
}

void SubscriptionRewardTextColor::RefreshView() {
  const auto& look = VisualConfigProvider::CommonVisualConfig();
  _text->SetColor(IsOwnSubscriptionActive() ? look.SubscriptionRewardColor : look.NoSubscriptionRewardColor);
}

void SubscriptionSlotColorText::OnWake() {
  HearStatus(this, [this](const SubscriptionStatusChanged& event) { UpdateTextColor(event.Status); });
}

void SubscriptionSlotColorText::OnEnable() { UpdateTextColor(IsOwnSubscriptionActive()); }
void SubscriptionSlotColorText::UpdateTextColor(bool status) {
  for (const auto& text : _text) text->SetColor(status ? _colorActive : _colorInactive);
}

void SubscriptionSlotColorText::Visit(Fields& fields) {
  fields("_colorActive", _colorActive);
  fields("_colorInactive", _colorInactive);
  fields("_text", _text);
}

void SubscriptionTimePlate::OnWake() {
  // Creates the timer before OnLateFrame reads it, as the optional starts empty.
  SetUpdatingEachDay(true);
  _onProfile = FollowProfile(this, [this] {
    const auto profile = MetaServer::Profile();
    // UpdateText stores the end it has seen, so profile changes that leave it alone neither touch
    // the text nor restart the timer.
    if (!profile->subscription || profile->subscription->endTime == _subscriptionEndTime) return;
    UpdateText();
    _timer->Reset();
  });
}

void SubscriptionTimePlate::SetUpdatingEachDay(bool eachDay) {
  // The same period keeps the running timer, as a new one would start its wait afresh.
  if (_timer && eachDay == _isUpdatingEachDay) return;
  _isUpdatingEachDay = eachDay;
  _timer.emplace(eachDay ? kDay : kMinute);
}

void SubscriptionTimePlate::UpdateText() {
  const auto profile = MetaServer::ProfileThatAvailableAfterInitialize();
  if (!profile || !profile->subscription) return;
  const auto now = protomodel::SynchronizedNow();
  _subscriptionEndTime = profile->subscription->endTime;
  if (!profile->GetSubscriptionStatus(now, false)) return;
  const std::chrono::milliseconds left(_subscriptionEndTime - now);
  // 60 hours make 2.5 days, shown as 2, since nearbyint takes the even neighbour in the default
  // rounding mode; 30 hours make 1.25, shown as 1. At exactly 24 hours the time is written out
  // instead, and the timer goes by the minute.
  const double days = std::chrono::duration<double, std::ratio<86'400>>(left).count();
  SetUpdatingEachDay(days > 1);
  _timeLeft->SetText(days > 1 ? TranslateWith(_term, static_cast<int>(std::nearbyint(days))) : GetLocalizedTime(left));
}

void SubscriptionTimePlate::OnLateFrame() {
  if (_timer->Expired()) UpdateText();
}

void SubscriptionTimePlate::Visit(Fields& fields) {
  fields("_timeLeft", _timeLeft);
  fields("_term", _term);
}

void SubscriptionVisibilitySettingsSwitch::OnWake() {
  _button->Clicked.Subscribe(this, &SubscriptionVisibilitySettingsSwitch::Switch);
}

void SubscriptionVisibilitySettingsSwitch::OnEnable() {
  _switcher->SetState(!MetaServer::Profile()->clientInfo.OrEmpty().privateSubscriptionStatus);
}

void SubscriptionVisibilitySettingsSwitch::Switch() {
  _switcher->SetState(!_switcher->State());
  // Read after the flip: a switch that has just been turned on stores false, the inverse that
  // OnEnable turns back.
  MetaServer::ModifyClientInfo([&](auto& info) { info.privateSubscriptionStatus = !_switcher->State(); });
}

void SubscriptionVisibilitySettingsSwitch::Visit(Fields& fields) {
  fields("_button", _button, ".");
  fields("_switcher", _switcher);
}

}  // namespace game::purchases
