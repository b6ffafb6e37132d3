#pragma once

#include <functional>
#include <memory>
#include <type_traits>
#include <vector>

#include "features/lobby/custom_popup/custom_popup_banner.h"
#include "features/lobby/main_menu/menu_buttons.h"
#include "platform/tasks/frame_loop.h"
#include "platform/tasks/one_at_a_time.h"
#include "ui/windows/light_window.h"

namespace game {
class FeatureControlledUIElementBase;
struct OfferWrappedData;
}  // namespace game
namespace game::events {
class EventMainMenuButton;
class GachaMainMenuButton;
class LeaderboardLobbyStatusView;
struct LeaderboardLobbyStatusModel;
}  // namespace game::events

namespace game::shop {
class SpecialOfferBanner;
}

namespace game::lobby {

class BannerRotator;
class DailyRewardsMenuBanner;
class GoToBootcampBanner;
class MainMenu;
class MetaWidget;
class RearSupportMenuBanner;

// The main menu's window. It turns every click into an event of its own, and keeps its widgets up to date with the
// profile.
class MetaMainUIWindow final : public LightUIWindow<MetaMainUIWindow> {
 public:
  Event<const OfferWrappedData&> OnShowOfferClick;
  Event<> OnShowSubscriptionClick;
  Event<> OnShowDailyRewardsClick;
  Event<> OnOpenShopClick;
  Event<> OnTicketsClick;  // the balances in the header
  Event<> OnCoinsClick;
  Event<> OnTokensClick;
  Event<> OnOpenDrawClick;
  Event<> OnShowBattlePassClick;
  Event<> OnOpenGachaEventWindowClick;
  Event<> OnOpenSprintWindowClick;
  Event<const std::string&> OnLeaderboardStatusClick;       // with the event's id
  Event<const std::string&> OnOpenRatingRewardWindowClick;  // with the fund whose tab opens
  Event<> OpenNewbieMarathonClick;
  Event<> OpenSettingsClick;
  Event<> OnOpenRearSupportClick;
  Event<> GoToBootcampClick;
  Event<> OnBattleClick;
  Event<> OnTroopsClick;
  Event<> OnGameHubClick;
  Event<> OnProfileClick;
  Event<> OnFriendsClick;
  Event<const CustomPopupConfigPtr&> OnCustomPopupBannerClick;

  void Initialize(std::shared_ptr<IAssetProvider> assetProvider, std::function<AdvertisedPopup()> getCustomPopup,
                  bool showsTroopsTutorial);
  // The menu's state listens only a moment after the screen above has gone. This repeats a click that came before.
  void RepeatMissedClick();
  void UpdateView();
  // The player's place in the season; nullopt hides the block and the header's button.
  void ShowLeaderboardStatus(const std::optional<events::LeaderboardLobbyStatusModel>& model);
  void ActivateEventButtonOrangeFlag(bool isActive);

  void Visit(Fields& fields) override;

 protected:
  void OnAwake() override;

 private:
  // A widget's click, and the window's event to which it is passed.
  struct Connection {
    Event<>* signal;
    Event<>* event;
  };

  std::vector<Connection> Connections();
  template <class... Arguments>
  void Pass(const Event<Arguments...>& event, std::type_identity_t<Arguments>... arguments);
  void UpdateWidgets();

  Ref<MetaWidget> _metaWidget;
  Ref<MainMenu> _mainMenu;
  Ref<UIButton> _subscriptionButton;
  Ref<DailyRewardsMenuBanner> _dailyRewardsBanner;
  Ref<UIButton> _shopButton;
  Ref<UIButton> _headerTickets;
  Ref<UIButton> _headerCoins;
  Ref<UIButton> _headerTokens;
  Ref<DrawMainMenuButton> _drawButton;
  Ref<UIButton> _battlePassButton;
  Ref<events::EventMainMenuButton> _eventsButton;
  Ref<events::GachaMainMenuButton> _gachaButton;
  Ref<events::LeaderboardLobbyStatusView> _leaderboardStatus;
  Ref<UIButton> _leaderboardButton;
  Ref<RoadToGloryMainMenuButton> _ratingRoadButton;
  Ref<TroopsButtonView> _troopsButton;
  Ref<UIButton> _newbieMarathonButton;
  Ref<UIButton> _settingsButton;
  Ref<UIButton> _gameHubButton;
  Ref<RearSupportMenuBanner> _rearSupportBanner;
  Ref<GoToBootcampBanner> _bootcampBanner;
  Ref<CustomPopupBanner> _customPopupBanner;
  Ref<shop::SpecialOfferBanner> _offersBanner;
  std::vector<Ref<BannerRotator>> _rotators;
  std::vector<Ref<FeatureControlledUIElementBase>> _featureElements;

  std::shared_ptr<IAssetProvider> _assetProvider;
  std::function<AdvertisedPopup()> _getCustomPopup;  // null until Initialize
  std::vector<Subscription> _clicks;
  std::function<void()> _missedClick;
  GameTime::Duration _lastClick{};
  OneAtATime _update;
  bool _isStale = false;
  Subscription _onProfile;
};

}  // namespace game::lobby
