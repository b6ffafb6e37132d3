/*
 * Connects a popup's reward toggles and web link buttons to the model that its opener supplies.
 * Init sets each toggle from the list of rewards already collected and hands the collecting
 * callback down to it. A click then runs that callback and looks in the profile to see whether the
 * reward has arrived. The link buttons work apart from this and need no model.
 */
#include "features/lobby/popups/subscribe_for_update_ui_window.h"

#include <algorithm>

#include "meta/server/meta_server.h"
#include "platform/device/application.h"
#include "platform/localisation/localisation.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "ui/items/currency_views.h"
#include "ui/items/item_facts.h"
#include "ui/widgets/web_links.h"

namespace game::lobby {

void UIOneTimeReward::OnEnable() {
  const auto config = MetaServer::Config();
  const auto reward = FirstItemOf(config->oneTimeRewards.Get(_toggleButton->Param()).OrEmpty().reward);
  // With no item configured for this id there is nothing to collect, so the click handler isn't
  // attached either.
  if (!reward) return;
  // A reward of another kind leaves the currency view as it is, but can still be collected.
  if (const auto* const money = reward->As<CurrencyItem>())
    _currencyItem->Set(money->currencyId, static_cast<double>(money->Amount));
  _toggleButton->OnToggleButtonClickEvent.Subscribe(this, &UIOneTimeReward::OnToggleButtonClickEvent);
}

void UIOneTimeReward::OnDisable() {
  _toggleButton->OnToggleButtonClickEvent.Unsubscribe(this, &UIOneTimeReward::OnToggleButtonClickEvent);
}

Task<> UIOneTimeReward::OnToggleButtonClickEvent(Ref<UIToggleButton> button) {
  if (!button->IsSelected()) co_return;
  // Switched off before the wait, so that a second click meanwhile fails the check above and
  // doesn't collect twice.
  button->Toggle(false);
  // Taken before the wait, because the button may be gone after it.
  const auto rewardId = button->Param();
  co_await _onCollectReward(rewardId);
  const auto profile = MetaServer::Profile();
  // If the profile still lacks the id, the collection didn't succeed, and the toggle goes back on
  // for another try.
  if (button && std::ranges::count(profile->collectedOneTimeRewards, rewardId) == 0) button->Toggle(true);
}

void UIOneTimeReward::Visit(Fields& fields) {
  fields("_currencyItem", _currencyItem);
  fields("_toggleButton", _toggleButton, ".");
}

void UIPopupSubscribeForUpdatesWidget::Init(const SubscribeForUpdateModel& model) {
  for (const auto& reward : _uiOneTimeReward) {
    // With only "a" collected, the toggle for "a" goes off and the one for "b" goes on.
    reward->Toggle()->Toggle(std::ranges::count(model.CollectedRewards, reward->Toggle()->Param()) == 0);
    reward->Init(model.OnCollectReward);
  }
}

void UIPopupSubscribeForUpdatesWidget::OnWake() {
  OpenOnClick(_discordButton, _companyWebLinks->discordUrl);
  OpenOnClick(_fbButton, _companyWebLinks->facebookUrl);
  OpenOnClick(_tiktokButton, _companyWebLinks->tiktokUrl);
  OpenOnClick(_instagramButton, _companyWebLinks->instagramUrl);
  OpenOnClick(_youtubeButton, _companyWebLinks->youtubeUrl);
}

void UIPopupSubscribeForUpdatesWidget::OpenOnClick(Ref<Button> button, const std::string& linkTerm) {
  // The term is copied into the handler and translated only at the click, so the address follows
  // the language in use then.
  _clicks.push_back(button->Clicked.Subscribe([linkTerm] { Application::OpenUrl(Translate(linkTerm)); }));
}

void UIPopupSubscribeForUpdatesWidget::Visit(Fields& fields) {
  fields("_companyWebLinks", _companyWebLinks);
  fields("_uiOneTimeReward", _uiOneTimeReward);
  fields("_discordButton", _discordButton);
  fields("_fbButton", _fbButton);
  fields("_tiktokButton", _tiktokButton);
  fields("_instagramButton", _instagramButton);
  fields("_youtubeButton", _youtubeButton);
}

void SubscribeForUpdateUIWindow::Visit(Fields& fields) {
  UIWindow::Visit(fields);
  fields("_widget", _widget, ".");
}

}  // namespace game::lobby
