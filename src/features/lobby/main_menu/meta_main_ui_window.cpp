/*
 * Joins the menu's widgets to the window's own events and keeps the widgets up to date with the
 * profile and the language. Clicks run through Pass, which raises the event at once or, where
 * nobody listens yet, keeps the click for RepeatMissedClick. Updates run through UpdateView, which
 * has no effect before Initialize and folds nested requests into further rounds of UpdateWidgets.
 * Many widgets are optional and are skipped where they are null.
 */
#include "features/lobby/main_menu/meta_main_ui_window.h"

#include <chrono>
#include <tuple>
#include <utility>

#include "features/events/leaderboards/leaderboard_page.h"
#include "features/events/window/menu_buttons.h"
#include "features/lobby/main_menu/main_menu.h"
#include "features/lobby/main_menu/main_menu_battle.h"
#include "features/lobby/main_menu/menu_banners.h"
#include "features/shop/special_offers.h"
#include "framework/feature_flags/feature_flags.h"
#include "framework/locators/global_services.h"
#include "framework/scene/view_extensions.h"
#include "meta/server/follow_profile.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"

namespace game::lobby {
namespace {

using namespace std::chrono_literals;

constexpr int kMostBannersAtOnce = 3;
constexpr auto kDoubleClick = 500ms;  // the second of two clicks isn't meant for the time after the first one's screen
constexpr auto kLongestWait = 1s;     // afterwards the player has seen that his click was lost

}  // namespace

std::vector<MetaMainUIWindow::Connection> MetaMainUIWindow::Connections() {
  std::vector<Connection> all;
  // This takes signals without arguments; those that carry one are subscribed in OnAwake one by
  // one. A widget that is null leaves no entry.
  const auto connect = [&](auto widget, auto signal, Event<>& event) {
    // The entry holds addresses, so that OnAwake subscribes to the widget's own signal and raises
    // the window's own event, not copies of them.
    if (widget) all.push_back({&(*widget.*signal), &event});
  };
  connect(_mainMenu, &MainMenu::OnProfileClick, OnProfileClick);
  connect(_mainMenu, &MainMenu::OnFriendsClick, OnFriendsClick);
  connect(_subscriptionButton, &UIButton::Clicked, OnShowSubscriptionClick);
  connect(_gameHubButton, &UIButton::Clicked, OnGameHubClick);
  connect(_dailyRewardsBanner, &DailyRewardsMenuBanner::OnShowSDailyRewardsClick, OnShowDailyRewardsClick);
  connect(_shopButton, &UIButton::Clicked, OnOpenShopClick);
  connect(_headerTickets, &UIButton::Clicked, OnTicketsClick);
  connect(_headerCoins, &UIButton::Clicked, OnCoinsClick);
  connect(_headerTokens, &UIButton::Clicked, OnTokensClick);
  connect(_drawButton, &DrawMainMenuButton::OnClick, OnOpenDrawClick);
  connect(_battlePassButton, &UIButton::Clicked, OnShowBattlePassClick);
  connect(_gachaButton, &events::GachaMainMenuButton::OnOpenGachaWindow, OnOpenGachaEventWindowClick);
  connect(_eventsButton, &events::EventMainMenuButton::OnOpenSprintEventWindow, OnOpenSprintWindowClick);
  connect(_newbieMarathonButton, &UIButton::Clicked, OpenNewbieMarathonClick);
  connect(_settingsButton, &UIButton::Clicked, OpenSettingsClick);
  connect(_rearSupportBanner, &RearSupportMenuBanner::OnOpenRearSupportClicked, OnOpenRearSupportClick);
  connect(_bootcampBanner, &GoToBootcampBanner::Clicked, GoToBootcampClick);
  connect(_metaWidget, &MetaWidget::OnBattleClick, OnBattleClick);
  return all;
}

void MetaMainUIWindow::OnAwake() {
  _onProfile = FollowProfile(this, [this] { UpdateView(); });
  // Texts are translated at the moment they are set, so a change of language needs a full update
  // too.
  Localisation::LanguageChanges().Subscribe(this, &MetaMainUIWindow::UpdateView);
  // The list is a temporary that ends with the loop. The handler therefore takes the event's
  // address by value, which stays good as the event belongs to the window.
  for (const auto& [signal, event] : Connections())
    _clicks.push_back(signal->Subscribe([this, event] { Pass(*event); }));
  if (_ratingRoadButton)
    _clicks.push_back(_ratingRoadButton->OnOpenWindow.Subscribe(
        [this](const std::string& fundId) { Pass(OnOpenRatingRewardWindowClick, fundId); }));
  if (_customPopupBanner)
    _clicks.push_back(_customPopupBanner->OnClick.Subscribe(
        [this](const CustomPopupConfigPtr& config) { Pass(OnCustomPopupBannerClick, config); }));
  if (_leaderboardStatus)
    _clicks.push_back(_leaderboardStatus->GoToLeaderboard.Subscribe(
        [this](const std::string& eventId) { Pass(OnLeaderboardStatusClick, eventId); }));
  // The plain button has no event id to give, so its click goes by way of the status widget and
  // needs both of them.
  if (_leaderboardButton && _leaderboardStatus)
    _clicks.push_back(_leaderboardButton->Clicked.Subscribe([this] { _leaderboardStatus->RaiseClick(); }));
  if (_offersBanner)
    _clicks.push_back(_offersBanner->OnShowOfferClick.Subscribe(
        [this](const OfferWrappedData& offer) { Pass(OnShowOfferClick, offer); }));
  SetVisible(_gameHubButton, GlobalServices::Get<IFeatureFlags>()->IsActive("feature_aghanim_lobbyBadge_enabled"));
}

// The types are deduced from the event alone, because type_identity_t takes the values out of the
// deduction; a value then converts to what the event expects.
template <class... Arguments>
void MetaMainUIWindow::Pass(const Event<Arguments...>& event, std::type_identity_t<Arguments>... arguments) {
  const auto now = GameTime::SinceStart();
  // The time is renewed by each click, also by one that is delivered or dropped. If a click at
  // 10.0 s is delivered and its screen takes the handlers away, clicks at 10.3 and 10.6 are both
  // dropped, as each is 0.3 s after the one before. One at 11.2 would be kept.
  const auto last = std::exchange(_lastClick, now);
  if (event.HasHandlers()) return event.Raise(arguments...);
  if (now - last < kDoubleClick) return;
  // The arguments are copied, since the references may no longer be valid when the click is
  // repeated. The event is held by reference and has to live until then. One click is kept at
  // most: a newer one takes its place.
  _missedClick = [&event, arguments = std::tuple<std::decay_t<Arguments>...>(arguments...)] {
    std::apply([&event](const auto&... each) { event.Raise(each...); }, arguments);
  };
}

void MetaMainUIWindow::RepeatMissedClick() {
  // The click is taken out before its age is checked, so it runs at most once and one that is too
  // old is gone for good.
  const auto click = std::exchange(_missedClick, nullptr);
  // The age is measured from the last click of any kind. The event is raised directly and not
  // through Pass, so the handlers have to be attached before this call; the click isn't kept a
  // second time.
  if (click && GameTime::SinceStart() - _lastClick < kLongestWait) click();
}

void MetaMainUIWindow::Initialize(std::shared_ptr<IAssetProvider> assetProvider,
                                  std::function<AdvertisedPopup()> getCustomPopup, bool showsTroopsTutorial) {
  if (_troopsButton) _troopsButton->Init({[this] { Pass(OnTroopsClick); }, showsTroopsTutorial});
  if (_offersBanner) _offersBanner->Initialize(assetProvider);
  if (_customPopupBanner) _customPopupBanner->Initialize(assetProvider);
  // The provider is moved last, after the banners have had it; earlier they would get an empty
  // pointer.
  _assetProvider = std::move(assetProvider);
  // This is what opens UpdateView. Nothing is updated here, so the widgets are filled by the next
  // update.
  _getCustomPopup = std::move(getCustomPopup);
}

// A change of the profile during an update, which a widget may cause itself, leads to one more.
void MetaMainUIWindow::UpdateView() {
  // The profile or the language may change before Initialize, when UpdateWidgets would have no
  // function to call for the custom popup.
  if (!_getCustomPopup) return;
  _isStale = true;
  // A nested call can't enter and just leaves the flag set, which the outer loop then sees. The
  // flag is cleared before each round, so a change in the midst of one brings another, and several
  // changes in one round bring no more than one.
  if (const auto turn = _update.TryEnter())
    while (std::exchange(_isStale, false)) UpdateWidgets();
}

void MetaMainUIWindow::ShowLeaderboardStatus(const std::optional<events::LeaderboardLobbyStatusModel>& model) {
  if (_leaderboardStatus) _leaderboardStatus->Init(model);
  // Without a model the button goes, while the status widget is still told, so that it can react
  // to the absence.
  SetVisible(_leaderboardButton, model.has_value());
}

void MetaMainUIWindow::ActivateEventButtonOrangeFlag(bool isActive) {
  if (_eventsButton) _eventsButton->ActivateOrangeFlag(isActive);
}

void MetaMainUIWindow::UpdateWidgets() {
  const auto profile = MetaServer::Profile();
  _mainMenu->UpdateView(*profile);
  // The friends' data are fetched without waiting, so the rest of the update doesn't depend on
  // them.
  _mainMenu->UpdateFriendsButtonDataAndView().Forget();
  if (_drawButton) _drawButton->UpdateView();
  if (_ratingRoadButton) _ratingRoadButton->UpdateView(*profile);
  if (_eventsButton) _eventsButton->UpdateDataAndView(*profile);
  if (_gachaButton) _gachaButton->UpdateDataAndView(*profile, _assetProvider);
  int activeCount = 0;
  for (const auto& element : _featureElements) {
    // Each element is updated before it is counted, so the count belongs to the present profile.
    // An active one adds 1.
    element->UpdateView();
    activeCount += element->LastActiveState();
  }
  if (_metaWidget) _metaWidget->UpdateNotificationSign();
  if (_customPopupBanner) _customPopupBanner->UpdateView(_getCustomPopup());
  if (_offersBanner) _offersBanner->UpdateView().Forget();
  // Three active banners fit side by side and a fourth starts the rotation. It isn't stopped here
  // if the count falls again: the rotators go on until the window is destroyed, and repeated calls
  // do nothing.
  if (activeCount > kMostBannersAtOnce)
    for (const auto& rotator : _rotators) rotator->Initialize(DestroyToken());
}

void MetaMainUIWindow::Visit(Fields& fields) {
  UIWindow::Visit(fields);
  fields("_metaWidget", _metaWidget);
  fields("_mainMenu", _mainMenu);
  fields("_subscriptionButton", _subscriptionButton);
  fields("_dailyRewardsBanner", _dailyRewardsBanner);
  fields("_shopButton", _shopButton);
  fields("_headerTickets", _headerTickets);
  fields("_headerCoins", _headerCoins);
  fields("_headerTokens", _headerTokens);
  fields("_drawButton", _drawButton);
  fields("_battlePassButton", _battlePassButton);
  fields("_eventsButton", _eventsButton);
  fields("_gachaButton", _gachaButton);
  fields("_leaderboardStatus", _leaderboardStatus);
  fields("_leaderboardButton", _leaderboardButton);
  fields("_ratingRoadButton", _ratingRoadButton);
  fields("_troopsButton", _troopsButton);
  fields("_newbieMarathonButton", _newbieMarathonButton);
  fields("_settingsButton", _settingsButton);
  fields("_gameHubButton", _gameHubButton);
  fields("_rearSupportBanner", _rearSupportBanner);
  fields("_bootcampBanner", _bootcampBanner);
  fields("_customPopupBanner", _customPopupBanner);
  fields("_offersBanner", _offersBanner);
  fields("_rotators", _rotators);
  fields("_featureElements", _featureElements);
}

}  // namespace game::lobby
