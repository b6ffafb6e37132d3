// Sells a growth fund with what it would give at once.
#include <algorithm>

#include "features/growth_funds/providers/growth_fund_provider.h"
#include "features/growth_funds/rating_road.h"
#include "framework/controllers_tree/controller_registration.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "meta/items/item_parser.h"
#include "meta/server/follow_profile.h"
#include "meta/server/meta_server.h"
#include "platform/core/errors.h"
#include "platform/localisation/localisation.h"
#include "platform/scene/component_classes.h"
#include "protomodel/config/config.h"
#include "protomodel/leagues/league.proto.h"
#include "protomodel/player/profile.h"
#include "telemetry/analytics/zell_analytics.h"
#include "ui/items/product_price_view.h"
#include "ui/items/reward_card.h"
#include "ui/routes/progress_states.h"
#include "ui/routes/purchases.h"
#include "ui/states/window_state.h"
#include "ui/visual/item_looks.h"
#include "ui/widgets/show_when_loaded.h"
#include "ui/windows/light_window.h"

namespace game::growth_funds {
namespace {

// Declared early so that the logger can be named after the state and still be used by the view
// above it.
class GrowthFundPopupState;
const LoggerOf<GrowthFundPopupState> s_log;

// What the state hands to the view. The texts are already translated, so the view needs neither
// the configuration nor the profile.
struct GrowthFundPopupModel {
  std::string fundId;
  std::string title;
  std::string description;
  std::string banner;  // an address
  std::string profit;  // empty for none
  std::string productId;
  Items rewards;
  // Stays false for the road's own fund, which has no page of details.
  bool hasDetails = false;
};

// Passes clicks on and draws what it is given; the decisions are the state's. SetModel can run
// again while the window is open, so it sets each element's visibility both ways.
class GrowthFundPopupView final : public LightUIWindow<GrowthFundPopupView> {
 public:
  Event<> OnGoToDetails;
  AsyncEvent<> OnPurchase;

  void SetModel(const GrowthFundPopupModel& model) {
    _title->SetText(model.title);
    _description->SetText(model.description);
    _profitText->SetText(model.profit);
    SetVisible(_profit, !model.profit.empty());
    _price->Show(model.productId);
    SetVisible(_detailsButton, model.hasDetails);
    SetVisible(_noRewards, model.rewards.empty());
    // The prefab's slots are fixed in number. With four slots and two rewards, the first two are
    // filled and the others hidden; rewards beyond the last slot aren't shown.
    for (std::size_t i = 0; i < _rewards.size(); ++i) {
      SetVisible(_rewards[i], i < model.rewards.size());
      if (i < model.rewards.size()) _rewards[i]->Initialize(model.rewards[i], true, false);
    }
    ShowWhenLoaded(_bannerImage, LoadBanner(model.banner, model.fundId)).Forget();
  }
  void Visit(Fields& fields) override {
    UIWindow::Visit(fields);
    fields("_title", _title);
    fields("_description", _description);
    fields("_profit", _profit);
    fields("_profitText", _profitText, "_profit/");
    fields("_bannerImage", _bannerImage);
    fields("_rewards", _rewards);
    fields("_noRewards", _noRewards);
    fields("_detailsButton", _detailsButton);
    fields("_purchaseButton", _purchaseButton);
    fields("_price", _price, "_purchaseButton/");
  }

 protected:
  void OnAwake() override {
    _detailsButton->Clicked.PassTo(this, OnGoToDetails);
    // Passed on as an asynchronous event, since the state's handler returns the task of the whole
    // purchase.
    _purchaseButton->ClickedAsync.PassTo(this, OnPurchase);
  }

 private:
  // Takes its strings by value, because the load goes on after SetModel has returned and the
  // state's model is gone.
  Task<Ref<Sprite>> LoadBanner(std::string address, std::string fundId) {
    Ref<Sprite> banner;
    try {
      // An empty address skips the load and ends in the warning below with a null sprite.
      if (!address.empty()) banner = co_await _assets.Get()->LoadAsync<Sprite>(address, DestroyToken());
    } catch (...) {
      // Nobody awaits this task to handle an error, so any failure is logged here and becomes a
      // null sprite. Cancellation, as when the window is destroyed during the load, counts as a
      // warning only.
      const auto error = std::current_exception();
      if (IsCausedByCancellation(error))
        s_log.Warning("Loading banner was canceled for growth fund: {0}", fundId);
      else
        s_log.Error(error, "Error loading banner for growth fund: {0}", fundId);
    }
    if (!banner) s_log.Warning("Failed to load banner for growth fund: {0}", fundId);
    co_return banner;
  }

  Ref<Label> _title;
  Ref<Label> _description;
  Ref<GameObject> _profit;
  Ref<Label> _profitText;
  Ref<Image> _bannerImage;
  std::vector<Ref<UIRewardCard>> _rewards;
  Ref<GameObject> _noRewards;
  Ref<UIButton> _detailsButton;
  Ref<UIButton> _purchaseButton;
  Ref<ProductPriceView> _price;
  OwnAssets _assets;
};

// What the road's own fund would pay at once.
Items RoadRewards() {
  const auto config = MetaServer::Config();
  Items rewards;
  // Counts each reward whose points the player's ratingTotalMax has reached: with a maximum of
  // 500, those at 100 and 500 are included and one at 600 is not.
  for (const auto& reward : config->ratingRewards)
    if (reward->points <= MetaServer::Profile()->ratingTotalMax)
      std::ranges::move(ItemParser::Parse(reward->growthFundReward, *config), std::back_inserter(rewards));
  // Several rewards may hold the same item, which should take up one slot of the popup rather than
  // several.
  return ItemParser::MergeItems(rewards, *config);
}

// Sells either one configured fund or the road's own, for which the id in the payload is empty;
// nearly each step below branches on that. Prepare shows the fund, Follow keeps it up to date with
// the profile, and Purchase decides where to go after a payment.
class GrowthFundPopupState final : public WindowState<GrowthFundPopupView, IGrowthFundPopupState> {
 public:
  GrowthFundPopupState(std::shared_ptr<Resolver> resolver, std::shared_ptr<IGrowthFundRewardsProvider> rewards,
                       std::shared_ptr<IIAPPurchaser> purchaser)
      : WindowState(std::move(resolver)), _rewards(std::move(rewards)), _purchaser(std::move(purchaser)) {}

 private:
  bool CoversScene() const override { return false; }

  Task<> Prepare(GrowthFundPopupPayload payload) override {
    s_log.Information("Growth fund popup controller started: {0}", payload.growthFundId);
    _payload = std::move(payload);
    // Tested before the window is filled, since MakeModel would read a missing fund as an empty
    // one.
    if (!CanBeSold()) {
      End(StateMachineInstruction::GoBack);
      return CompletedTask();
    }
    ShowFund();
    Listen(Window->OnGoToDetails, [this] { GoToRoad(); });
    Listen(Window->OnPurchase, [this] { return Purchase(); });
    // A purchase changes the profile before its own result has been handled. Following that change
    // would end the state while Purchase is still waiting to do so, hence changes are left out as
    // long as it is busy.
    Hold(FollowProfile(this, [this] {
      if (!_purchase.IsBusy()) Follow();
    }));
    ZellAnalytics::ShowWindow("GrowthFundPopupView", _payload.growthFundId, "uiWindow");
    return CompletedTask();
  }

  void ShowFund() {
    const auto model = MakeModel();
    // Kept together with the price on display, so that Purchase buys the product which the player
    // was shown.
    _productId = model.productId;
    Window->SetModel(model);
  }

  // A payment may have settled late, and a login may have brought another configuration.
  void Follow() {
    // The profile may still change after the state has ended.
    if (!IsOpen()) return;
    // Comes before CanBeSold, which doesn't look at whether the fund is already paid for.
    if (IsBought()) return GoToRoad();
    if (!CanBeSold()) return End(StateMachineInstruction::GoBack);
    ShowFund();
  }

  // The road's own fund passes without a check. Any other needs both a configuration and an entry
  // in the profile; that entry, here called owned, doesn't mean that the premium part is bought,
  // which IsBought tells.
  bool CanBeSold() const {
    const auto& id = _payload.growthFundId;
    if (id.empty()) return true;
    const bool isConfigured = MetaServer::Config()->growthFunds.Find(id) != nullptr;
    const bool isOwned = MetaServer::Profile()->growthFunds.Find(id) != nullptr;
    if (!isConfigured)
      s_log.Warning("Failed to find growth fund config with id: {0}", id);
    else if (!isOwned)
      s_log.Warning("Failed to get premium rewards for growth fund: {0}", id);
    return isConfigured && isOwned;
  }

  bool IsBought() const {
    const auto profile = MetaServer::Profile();
    // The road's own fund keeps its state with the leagues, the others in their own entries. A
    // missing entry reads as not bought.
    return _payload.growthFundId.empty() ? profile->leagues.OrEmpty().growthFund.OrEmpty().activated
                                         : profile->growthFunds.Get(_payload.growthFundId).OrEmpty().isPremium;
  }

  GrowthFundPopupModel MakeModel() const {
    const auto config = MetaServer::Config();
    if (_payload.growthFundId.empty()) {
      // A bonus of 20 gives a text with that number; 0 gives an empty one, at which the view hides
      // the whole profit block.
      const int bonus = config->growthFund.OrEmpty().discount;
      return {.fundId = kRoadFundId,
              .title = Translate("NewGrowthFund/ROAD_FUND_TITLE"),
              .description = Translate("NewGrowthFund/ROAD_FUND_DESC"),
              .banner = "Art/TokenPile.svg",
              .profit = bonus > 0 ? TranslateWith("NewGrowthFund/ROAD_FUND_BONUS", bonus) : "",
              .productId = config->growthFund.OrEmpty().productId,
              .rewards = RoadRewards()};
    }
    // Relies on CanBeSold having been asked first: a fund that isn't configured would give empty
    // texts and no product here.
    const auto& fund = config->growthFunds.Get(_payload.growthFundId).OrEmpty();
    return {
        .fundId = _payload.growthFundId,
        .title = Translate(fund.titleLoc),
        .description = Translate(fund.popupDescriptionLoc),
        .banner = fund.popupBannerAddress,
        .profit = TranslateWith("NewGrowthFund/PROFIT_PERCENT_WITH_VALUE", fund.profitPercent),
        .productId = fund.productId,
        .rewards = ItemParser::MergeItems(_rewards->GetReadyToTakePremiumRewards(_payload.growthFundId, true), *config),
        .hasDetails = true};
  }

  void GoToRoad() {
    // Without a callback from whoever opened the popup, the road is opened as the next state, at
    // this fund.
    if (!_payload.onGoToFund) return End(GoTo<IRatingRewardState>(Services, {.growthFundId = _payload.growthFundId}));
    // The opener shows the fund itself, so the popup only has to go back to it.
    _payload.onGoToFund();
    End(StateMachineInstruction::GoBack);
  }

  // The purchaser tells the player of failures and of payments that wait.
  Task<> Purchase() {
    // Lets a second click do nothing, and marks the state as busy for the profile's listener until
    // this task ends.
    const auto turn = _purchase.TryEnter();
    if (!turn) co_return;
    // A login may have brought another configuration.
    if (!_payload.growthFundId.empty() && !MetaServer::Config()->growthFunds.Find(_payload.growthFundId))
      co_return s_log.Error("[OnPurchaseClicked] current config is null");
    // The road's own fund gets no check of its configuration above, but one without a product
    // stops here like any other.
    if (_productId.empty())
      co_return s_log.Error("[OnPurchaseClicked] growth fund config with id {0} doesn't have productId",
                            _payload.growthFundId);
    // The item's id tells what is being bought: a fixed one for the road's own fund, and for
    // others the prefix followed by the fund's id.
    const std::string itemId = _payload.growthFundId.empty()
                                   ? std::string(GrowthFundItem::GrowthFundId)
                                   : std::string(GrowthFundItem::GrowthFundPrefix) + _payload.growthFundId;
    const auto response = co_await _purchaser->Purchase({.ItemId = itemId}, _productId, UntilStop());
    // The road's own fund has no page that tells more: the popup waits for another try, at the present price.
    if (_payload.growthFundId.empty() && response.Result != PurchaseResult::Success) co_return Follow();
    // Reached by any result for a configured fund, but only by success for the road's own. A
    // cancelled payment closes the popup, while failed and waiting ones lead to the fund's page
    // just as success does.
    if (response.Result == PurchaseResult::Canceled)
      End(StateMachineInstruction::GoBack);
    else
      GoToRoad();
  }

  const std::shared_ptr<IGrowthFundRewardsProvider> _rewards;
  const std::shared_ptr<IIAPPurchaser> _purchaser;
  // An empty growthFundId stands for the road's own fund.
  GrowthFundPopupPayload _payload;
  // The product whose price is shown now; renewed by each ShowFund.
  std::string _productId;
  OneAtATime _purchase;
};

}  // namespace

void RegisterGrowthFundPopup(ContainerBuilder& builder) {
  ComponentClasses::Register<GrowthFundPopupView>();
  RegisterController<GrowthFundPopupState>(builder);
}

}  // namespace game::growth_funds
