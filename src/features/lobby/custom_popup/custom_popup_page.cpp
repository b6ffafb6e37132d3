/*
 * Builds a page of a custom popup from its config and keeps its texts in the current language.
 * SetUp sets the texts, loads the background and the buttons together, and then starts the scroll
 * setup, which goes on by itself until the page is visible. Each button hands its own config to
 * the action that SetUp was given, so the caller decides what a click does. The leaderboard page
 * fills its rewards and timer first and then goes through the same SetUp.
 */
#include "features/lobby/custom_popup/custom_popup_page.h"

#include <algorithm>
#include <map>

#include "features/events/leaderboards/leaderboard_models.h"
#include "features/purchases/plates.h"
#include "framework/assets/asset_provider.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "platform/ui/scroll_view.h"
#include "protomodel/events/in_game_event.h"
#include "protomodel/player/profile.h"

namespace game::lobby {
namespace {

using protomodel::custompopup::CustomPopupColorType;

const LoggerOf<CustomPopupPage> s_log;

}  // namespace

void CustomPopupButton::OnWake() {
  _button->Clicked.Subscribe(this, &CustomPopupButton::OnClick);
  // The label holds a finished translation, so a change of language has to translate the term in
  // _config again.
  Localisation::LanguageChanges().Subscribe(this, &CustomPopupButton::ShowText);
}

void CustomPopupButton::Setup(const CustomPopupButtonConfig& config, ButtonAction action) {
  _config = config;
  _action = std::move(action);
  _effectContainer->SetActive(config.showEffect);
  ShowText();
}

void CustomPopupButton::ShowText() { _text->SetText(Translate(_config.text)); }

void CustomPopupButton::OnClick() {
  // The action is empty until Setup has run, and calling an empty std::function throws.
  if (_action) _action(_config);
}

void CustomPopupButton::Visit(Fields& fields) {
  fields("_text", _text);
  fields("_button", _button, ".");
  fields("_effectContainer", _effectContainer);
}

void CustomPopupPage::OnWake() { Localisation::LanguageChanges().Subscribe(this, &CustomPopupPage::ShowTexts); }

Task<> CustomPopupPage::SetUp(CustomPopupPageConfig pageConfig, ButtonAction onButtonClicked,
                              std::shared_ptr<IAssetProvider> assetProvider, CancellationToken token) {
  _id = pageConfig.id;
  // The terms are kept untranslated because ShowTexts needs them again at each change of language,
  // when pageConfig is gone.
  _titleTerm = pageConfig.title;
  _descriptionTerm = pageConfig.description;
  ShowTexts();
  co_await WhenAll(LoadAndSetBackground(pageConfig.image, assetProvider, token),
                   LoadAndSetButtons(pageConfig, onButtonClicked, token));
  // Not awaited, because it waits for the page to become visible and SetUp has to be able to
  // finish before that. It therefore runs on the token of the page's own lifetime.
  SetUpScrollRect(DestroyToken()).Forget();
}

void CustomPopupPage::ShowTexts() {
  _title->SetText(Translate(_titleTerm));
  _description->SetText(Translate(_descriptionTerm));
}

Task<> CustomPopupPage::LoadAndSetBackground(std::string address, std::shared_ptr<IAssetProvider> assetProvider,
                                             CancellationToken token) {
  _background->SetColor({1, 1, 1, 0});  // The template's own picture only serves previews.
  if (address.empty()) co_return;
  try {
    _background->SetSprite(co_await assetProvider->LoadAsync<Sprite>(address, token));
    // Made opaque only once the sprite is in place. After a failed load the background stays
    // transparent.
    _background->SetColor({1, 1, 1, 1});
  } catch (...) {
    // The exception ends here, so a missing picture doesn't make the WhenAll in SetUp fail.
    if (!token.IsCancelled())
      s_log.Error("Failed to load image {0} page. Error: {1}", address, std::current_exception());
  }
}

Task<> CustomPopupPage::LoadAndSetButtons(CustomPopupPageConfig pageConfig, ButtonAction onButtonClicked,
                                          CancellationToken token) {
  // The map sorts the buttons by index: 2, 0, 1 become 0, 1, 2. It holds only pointers, which stay
  // valid across the awaits because the coroutine owns pageConfig by value.
  std::map<int, const CustomPopupButtonConfig*> byIndex;
  for (const auto& [index, config] : pageConfig.buttons) byIndex[index] = &config.OrEmpty();
  for (const auto& [index, config] : byIndex) {
    const auto& look = config->color == CustomPopupColorType::Accept   ? _buttonAgreeRef
                       : config->color == CustomPopupColorType::Reject ? _buttonRejectRef
                                                                       : _buttonDefaultRef;
    // Awaited one by one, so that the buttons enter the layout in the order of the map. Started
    // together, they could arrive in another order.
    const auto object = co_await WithCancellation(look.Instantiate(_buttonsLayout), token);
    if (const auto button = object->GetComponent<CustomPopupButton>()) {
      button->Setup(*config, onButtonClicked);
    } else {
      s_log.Error("Wrong button for the color {0}", config->color);
      Destroy(object);
    }
  }
}

// The page has its size only once its window is shown.
Task<> CustomPopupPage::SetUpScrollRect(CancellationToken token) {
  // Cancellation ends the wait too; otherwise a page that is destroyed before it was ever shown
  // would leave it waiting.
  co_await WaitUntil([&] { return token.IsCancelled() || GetGameObject()->IsActiveInHierarchy(); });
  co_await NextFrame(token);
  _scrollRect->SetVerticalNormalizedPosition(1);
  // Scrolls only if the content doesn't fit: with a viewport of 400, a content of 650 scrolls and
  // one of 300 doesn't.
  _scrollRect->SetVertical(_scrollRect->Viewport()->LocalRect().height < _scrollRect->Content()->LocalRect().height);
}

void CustomPopupPage::Visit(Fields& fields) {
  fields("_buttonDefaultRef", _buttonDefaultRef);
  fields("_buttonAgreeRef", _buttonAgreeRef);
  fields("_buttonRejectRef", _buttonRejectRef);
  fields("_background", _background);
  fields("_title", _title);
  fields("_description", _description);
  fields("_buttonsLayout", _buttonsLayout);
  fields("_scrollRect", _scrollRect);
}

// Not a coroutine: the leaderboard's part is done at once, before the base page's task is
// returned. The context is the id of the event, and it has to be read before pageConfig is moved.
Task<> CustomPopupLeaderboardPage::SetUp(CustomPopupPageConfig pageConfig, ButtonAction onButtonClicked,
                                         std::shared_ptr<IAssetProvider> assetProvider, CancellationToken token) {
  _rewardsListView->Init(
      GlobalServices::Get<events::LeaderboardModelCreator>()->CreatePreviewRewards(pageConfig.context));
  const auto profile = MetaServer::Profile();
  const auto& active = profile->eventsCollection.OrEmpty().activeEvents;
  const auto event = std::ranges::find_if(active, [&](const auto& each) { return each->id == pageConfig.context; });
  // Shared ownership keeps the event readable in OnFrame even if it leaves the profile.
  if (event != active.end()) _inGameEvent = event->Hold();
  // Without an active event of this id there is no time to show, and OnFrame then leaves the plate
  // alone.
  _timerPlate->GetGameObject()->SetActive(_inGameEvent != nullptr);
  if (_inGameEvent) _timerPlate->SetTime(_inGameEvent->TimeRemaining());
  return CustomPopupPage::SetUp(std::move(pageConfig), std::move(onButtonClicked), std::move(assetProvider),
                                std::move(token));
}

void CustomPopupLeaderboardPage::OnFrame() {
  if (_inGameEvent) _timerPlate->UpdateTimer(GameTime::Delta(), _inGameEvent->TimeRemaining());
}

void CustomPopupLeaderboardPage::Visit(Fields& fields) {
  CustomPopupPage::Visit(fields);
  fields("_timerPlate", _timerPlate);
  fields("_rewardsListView", _rewardsListView);
}

}  // namespace game::lobby
