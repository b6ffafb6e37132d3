// The window in which the season's pass is bought, by itself or as part of an offer.
#include <algorithm>
#include <array>
#include <chrono>

#include "features/battle_pass/battle_pass.h"
#include "features/battle_pass/battle_pass_progress.h"
#include "features/purchases/sales.h"
#include "framework/controllers_tree/controller_registration.h"
#include "framework/feature_flags/feature_names.h"
#include "framework/localisation/localized_time.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "framework/time/time_service.h"
#include "framework/utils/display_text.h"
#include "meta/items/item_parser.h"
#include "meta/rules/battle_pass_ops.h"
#include "meta/rules/item_effects.h"
#include "meta/server/follow_profile.h"
#include "meta/server/meta_server.h"
#include "meta/server/profile_observer.h"
#include "platform/localisation/localisation.h"
#include "platform/scene/component_classes.h"
#include "platform/storage/player_keys.h"
#include "platform/storage/player_prefs.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/config/config.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "protomodel/shop/offer_config.h"
#include "protomodel/shop/offers.proto.h"
#include "telemetry/analytics/zell_analytics.h"
#include "ui/items/item_picture.h"
#include "ui/items/product_price_view.h"
#include "ui/items/tooltip_extensions.h"
#include "ui/routes/card_states.h"
#include "ui/routes/progress_states.h"
#include "ui/routes/purchases.h"
#include "ui/states/popup_state.h"
#include "ui/states/window_state.h"
#include "ui/visual/item_looks.h"
#include "ui/visual/visual_config.h"
#include "ui/windows/light_window.h"

namespace game::battle_pass {
namespace {

using Season = BattlePassOps::Season;

// Sells the season's pass in up to three kinds and carries a purchase through to its previews.
// CanShow fixes the season and the offer, Prepare fills the window from them, and OptionOf turns a
// kind into product, discount and rewards, both for display and again on a click. Clicks travel
// from the option's button through BuyClicked to BuyBattlePass with the kind attached. A profile
// listener refreshes the goods, and a check on each frame ends the state once season, offer or
// purchase is over. Prepare needs CanShow to have run, since it reads _season unchecked.
constexpr auto kLatestBattlePassShownKey = "LatestBattlePassShown";
// How long CloseWhenOver waits after a failed purchase for the notice to come up before it may
// close the window.
constexpr std::chrono::seconds kLongestWayOfNotice{1};

class BuyBattlePassState;
const LoggerOf<BuyBattlePassState> s_log;

// The values 0, 1 and 2 also serve as indices into an offer's composition, so a reordering here
// would sell the wrong part.
enum class PassType : std::uint8_t { Normal, Advanced, Superb };

// The levels that come with a purchase end at the top.
int LevelsOf(const Season& season) {
  const auto profile = MetaServer::Profile();
  const auto left = static_cast<int>(season.blocks.size()) - profile->battlePass.OrEmpty().level;
  // With 50 blocks and advLevels 10, a player at level 20 gets 10, at level 45 gets 5 and at level
  // 50 gets 0. The inner max keeps the upper bound from falling below the lower one, which
  // std::clamp doesn't allow.
  return std::clamp(left, 0, std::max(season.advLevels, 0));
}

// A kind of the pass, with its price.
struct PassOption {
  std::string productId;  // empty when the season doesn't have it
  std::string rewards;    // that come with it, to be shown
  // Points into the season given to OptionOf, so it may be read only while that season is alive.
  // The strings beside it are copies.
  const std::vector<protomodel::Part<Season::Description>>* description = nullptr;
  int discount = 0;
  ItemData item;
};

// Fills in what the season itself sells, then lets an offer replace product, discount and item. An
// empty productId in the result tells Configure to hide the kind.
PassOption OptionOf(PassType type, const Season& season, const std::string& offerId) {
  PassOption option{.item = {.ItemId = season.id}};
  switch (type) {
    case PassType::Normal:
      option.productId = season.productId;
      option.description = &season.defaultDescriptionRows;
      break;
    case PassType::Advanced:
      // At the top level there is nothing to add, so this kind stays without a product and
      // disappears, under an offer too. Superb is still sold there.
      if (LevelsOf(season) > 0) option.productId = season.advProductId;
      option.rewards = season.advancedRewards;
      option.description = &season.extendedDescriptionRows;
      break;
    case PassType::Superb:
      option.productId = season.superbProductId;
      option.rewards = season.SuperbAdvVisualReward;
      option.description = &season.superbDescriptionRows;
      break;
  }
  // A kind that the season lacks ends here as well, so an offer can't bring it back.
  if (offerId.empty() || option.productId.empty()) return option;

  // An offer lists its parts in the order of the kinds of pass.
  const auto config = MetaServer::Config();
  const auto& offer = config->offers.Get(offerId);
  const auto index = static_cast<std::size_t>(type);
  // An offer with two parts has none at index 2: Superb then comes back without a product and is
  // hidden.
  if (!offer || index >= offer->composition.size()) return {.description = option.description};
  const std::string subOfferId = offer->composition[index];
  const auto& subOffer = config->subOffers.Get(subOfferId).OrEmpty();
  // Rewards and description stay those of the season; the offer changes only what is charged and
  // what is ordered.
  option.productId = subOffer.productId;
  option.discount = subOffer.discount;
  option.item = {.ItemId = subOfferId, .OfferId = offerId};
  return option;
}

// One item that comes with a kind of pass.
class BattlePassPremiumSaleReward final : public Component {
 public:
  void SetData(std::shared_ptr<const Item> item) {
    // Has to come before the move below, which empties the parameter. A null item hides the cell
    // and leaves its old content in place.
    GetGameObject()->SetActive(item != nullptr);
    _item = std::move(item);
    if (!_item) return;
    _portrait->Init(_item, -1).Forget();
    _amount->SetText(ToShortString(_item->Amount));
    const auto rarity = VisualConfigUtils::GetRarity(*_item);
    _rarityBackground->SetSprite(
        VisualConfigProvider::RarityResourcesConfig().GetRaritySettings(rarity).battlePassItemBack);
    _newMarker->SetActive(IsNew(*_item));
  }
  void Visit(Fields& fields) override {
    fields("_portrait", _portrait);
    fields("_amount", _amount);
    fields("_rarityBackground", _rarityBackground);
    fields("_newMarker", _newMarker);
    fields("_tooltipButton", _tooltipButton, ".");
  }

 protected:
  void OnWake() override { _tooltipButton->Clicked.Subscribe(this, &BattlePassPremiumSaleReward::ShowTooltip); }

 private:
  // A card or general is new if the observer says so or the inventory lacks it. A skin always
  // counts as new, because Configure has already dropped those in the profile. Other kinds of item
  // never get the marker.
  static bool IsNew(const Item& item) {
    const auto profile = MetaServer::Profile();
    const auto& inventory = profile->inventory.OrEmpty();
    if (item.As<CardShardItem>()) return ProfileObserver::IsNewCard(item.Id) || !inventory.cards.Find(item.Id);
    if (item.As<GeneralItem>()) return ProfileObserver::IsNewGeneral(item.Id) || !inventory.generals.Find(item.Id);
    return item.As<UnitSkinItem>() != nullptr;
  }
  void ShowTooltip() { TooltipExtensions::ShowTooltip(*_item, GetTransform()->Position(), {}); }

  Ref<MetaItemImage> _portrait;
  Ref<Label> _amount;
  Ref<Image> _rarityBackground;
  Ref<GameObject> _newMarker;
  Ref<UIButton> _tooltipButton;
  std::shared_ptr<const Item> _item;
};

class BuyBattlePassItem final : public Component {
 public:
  // The option doesn't know its own kind; the state adds it when it listens.
  AsyncEvent<> BuyClicked;

  // Runs again on the same object whenever the profile changes, so it has to set or hide every
  // cell and line, not only those in use.
  void Configure(const PassOption& option, const Season& season) {
    GetGameObject()->SetActive(!option.productId.empty());
    if (option.productId.empty()) return;
    _price->Show(option.productId, option.discount);
    const int levels = LevelsOf(season);
    auto rewards = ItemParser::Parse(option.rewards, *MetaServer::Config());
    // A level reward is made anew with the number that can still be gained: where 10 are
    // configured but 5 are left, 5 is shown.
    for (auto& reward : rewards)
      if (reward->As<BattlePassLevelItem>())
        reward = ItemParser::TryParseToken(reward->Id, *MetaServer::Config(), levels);
    std::erase_if(rewards, [&](const auto& reward) {  // A season that comes back has the coat of its first time.
      // The second test matters for Superb at the top level, which would otherwise show a reward
      // of no levels.
      return HasInProfile(*reward, *MetaServer::Profile(), *MetaServer::Config()) ||
             (levels == 0 && reward->template As<BattlePassLevelItem>());
    });
    // With 6 cells and 4 rewards the last two cells get null and hide. Rewards beyond the last
    // cell are not shown.
    for (std::size_t i = 0; i < _rewardsPreview.size(); ++i)
      _rewardsPreview[i]->SetData(i < rewards.size() ? rewards[i] : nullptr);
    for (std::size_t i = 0; i < _descriptionLines.size(); ++i) {
      // The size test has to stay first, as it guards the access by index. A level row without
      // levels leaves its line hidden, and the later rows keep their places.
      const bool isUsed = i < option.description->size() && !((*option.description)[i]->isLevelTerm && levels == 0);
      SetVisible(_descriptionLines[i], isUsed);
      if (!isUsed) continue;
      const auto& row = *(*option.description)[i];
      _descriptionLines[i]->GetComponentInChildren<Label>(true)->SetText(
          row.isLevelTerm ? TranslateWith(row.term, levels) : Translate(row.term));
    }
  }
  void SetBack(Ref<Sprite> back) {
    _backImage->GetGameObject()->SetActive(static_cast<bool>(back));
    if (back) _backImage->SetSprite(back);
  }
  void Visit(Fields& fields) override {
    fields("_price", _price);
    fields("_buyButton", _buyButton);
    fields("_rewardsPreview", _rewardsPreview);
    fields("_descriptionLines", _descriptionLines);
    fields("_backImage", _backImage);
  }

 protected:
  void OnWake() override { _buyButton->ClickedAsync.PassTo(this, BuyClicked); }

 private:
  Ref<ProductPriceView> _price;
  Ref<UIButton> _buyButton;
  std::vector<Ref<BattlePassPremiumSaleReward>> _rewardsPreview;
  std::vector<Ref<GameObject>> _descriptionLines;
  Ref<Image> _backImage;
};

class BuyBattlePassUIWindow final : public LightUIWindow<BuyBattlePassUIWindow> {
 public:
  // In the order of PassType: SetSeason and Prepare both derive the kind from the position.
  const std::array<Ref<BuyBattlePassItem>, 3> Options() const {
    return {_normalOption, _advancedOption, _superbOption};
  }
  void SetSeason(const Season& season, const std::string& offerId) {
    for (int type = 0; const auto& option : Options())
      option->Configure(OptionOf(static_cast<PassType>(type++), season, offerId), season);
    _bpName->SetText(Translate(NameTermOf(season)));
  }
  // A missing picture for the window leaves the one it already has, whereas a missing back for
  // Superb hides that image.
  void SetArt(Ref<Sprite> art, Ref<Sprite> superbBack) {
    if (art) _backImage->SetSprite(art);
    _superbOption->SetBack(superbBack);
  }
  void UpdateTimerText(const std::string& text) { _timer->SetText(text); }
  void Visit(Fields& fields) override {
    UIWindow::Visit(fields);
    fields("_timer", _timer);
    fields("_bpName", _bpName);
    fields("_backImage", _backImage);
    fields("_normalOption", _normalOption);
    fields("_advancedOption", _advancedOption);
    fields("_superbOption", _superbOption);
  }

 private:
  Ref<Label> _timer;
  Ref<Label> _bpName;
  Ref<Image> _backImage;
  Ref<BuyBattlePassItem> _normalOption;
  Ref<BuyBattlePassItem> _advancedOption;
  Ref<BuyBattlePassItem> _superbOption;
};

class BuyBattlePassState
    : public WindowState<BuyBattlePassUIWindow, IBuyBattlePassState, IOnDemandController<InstructionPtr>> {
 public:
  BuyBattlePassState(std::shared_ptr<Resolver> resolver, std::shared_ptr<ITimeService> time,
                     std::shared_ptr<IAssetProvider> assets, std::shared_ptr<IIAPPurchaser> purchaser)
      : WindowState(std::move(resolver)),
        _time(std::move(time)),
        _assets(std::move(assets)),
        _purchaser(std::move(purchaser)) {}

  InstructionPtr GetDefaultResult() override { return StateMachineInstruction::GoBack; }
  bool ShouldControllerRun() override {
    const auto profile = MetaServer::Profile();
    const auto& pass = profile->battlePass.OrEmpty();
    return !pass.purchased && BattlePassOps::IsActive(*MetaServer::Config(), pass.id);
  }

 private:
  // A login may have come since the way here began, and the lobby shows several offers in a row.
  bool CanShow(const BuyBattlePassPayload& payload) override {
    _season = SeasonOfPlayer();
    // Has to be set before IsOfferOn, which reads it.
    _offerId = payload.offerId;
    return _season && IsOfferOn();
  }
  Task<> Prepare(BuyBattlePassPayload payload) override {
    // Any opening of the window counts, whatever led to it, and so uses up the offer at launch for
    // this season.
    PlayerPrefs::SetString(KeyOfPlayer(kLatestBattlePassShownKey), _season->id);
    Window->SetSeason(*_season, _offerId);
    // Each listener captures its own number by value. As it passes only the kind, it stays right
    // when the season is replaced later.
    for (int type = 0; const auto& option : Window->Options())
      Listen(option->BuyClicked, [this, type = static_cast<PassType>(type++)] { return BuyBattlePass(type); });
    for (const auto& productId : {_season->productId, _season->advProductId})
      ZellAnalytics::ShowBattlePass(_offerId.empty() ? std::string(_season->id) : _offerId, productId,
                                    "fullScreenPopUp", payload.source, payload.navigationType);
    // Placed before the pictures are awaited, so that a profile that changes during the loading
    // still reaches the window.
    Hold(FollowProfile(this, [this] { FollowSeason(); }));
    ShowTimer();
    // The pictures load one after the other, and neither is set until both loads have ended.
    const auto art = co_await Load(_season->buyWindowSprite);
    Window->SetArt(art, co_await Load(_season->superbItemBackSprite));
  }
  // A login may bring other goods for the same money, and levels gained on another device leave fewer to be bought.
  void FollowSeason() {
    const auto season = SeasonOfPlayer();
    const bool isBought = MetaServer::Profile()->battlePass.OrEmpty().purchased;  // The window is about to close.
    // A different season is not taken over: the old one stays in _season, so that CloseWhenOver
    // finds the ids unequal and ends the state.
    if (!season || season->id != _season->id || isBought) return;
    _season = season;
    Window->SetSeason(*_season, _offerId);
  }
  // A picture that can't be loaded doesn't keep the player from buying.
  Task<Ref<Sprite>> Load(std::string address) {
    // The address is held by value because FollowSeason may replace the season while the picture
    // loads.
    return VisualConfigUtils::LoadAddressedSprite(_assets, std::move(address), UntilStop());
  }
  void OnShown() override {
    // Time alone can end a season or an offer, without any change of the profile, hence a check on
    // every frame.
    Hold(FrameLoop::AddListener(FramePhase::Components, [this] {
      ShowTimer();
      CloseWhenOver();
    }));
  }

  void ShowTimer() {
    const auto left = GetRemainTime(*_time, _season->endTime);
    // A running purchase can keep the window open past the end of the season; the countdown then
    // stands at zero instead of going negative.
    Window->UpdateTimerText(TranslateWith("Battlepass/TIME_LEFT", GetCountdown(std::max(left, TimeSpan()))));
  }

  // A purchase that runs ends the state by itself, but for one that fails: the notice that tells why would be hidden by
  // the window below this one.
  void CloseWhenOver() {
    // False until a purchase fails, as _noticeAppears starts at zero. After a failure at 12.4 s it
    // holds the window until 13.4 s.
    const bool isNoticeDue = GameTime::SinceStart() < _noticeAppears;
    // Once the notice is up, this window is no longer the top one, so closing waits until the
    // player has dismissed it.
    if (_purchase.IsBusy() || isNoticeDue || UIService::TryGetTopWindow() != Window) return;
    const auto profile = MetaServer::Profile();
    const auto& pass = profile->battlePass.OrEmpty();
    const bool isOver = pass.id != _season->id || !BattlePassOps::IsActive(*MetaServer::Config(), _season->id);
    // The last test covers a pass that was bought elsewhere, such as on another device.
    if (_hasFailed || isOver || !IsOfferOn() || pass.purchased) End(StateMachineInstruction::GoBack);
  }
  bool IsOfferOn() const { return _offerId.empty() || purchases::IsStillOffered(_offerId); }

  Task<> BuyBattlePass(PassType type) {
    // A second click during a purchase gets no turn and is dropped. The turn is kept to the end of
    // the method, so CloseWhenOver also holds still while the child states run.
    const auto turn = _purchase.TryEnter();
    if (!turn || !IsOpen()) co_return;
    if (!BattlePassOps::IsActive(*MetaServer::Config(), _season->id))
      co_return s_log.Error("Unable to purchase battle pass: pass is not active");
    // Worked out afresh from the current season and kept as a copy, because FollowSeason may
    // replace _season during the purchase while the rewards are still needed after it.
    const auto option = OptionOf(type, *_season, _offerId);
    const auto [result, next] = co_await _purchaser->Purchase(option.item, option.productId, UntilStop());
    if (result == PurchaseResult::Failed || result == PurchaseResult::Canceled) {
      // The state stays open here and leaves the closing to CloseWhenOver. The flag is never
      // reset, so the window goes as soon as the notice is gone.
      _hasFailed = true;
      _noticeAppears = GameTime::SinceStart() + kLongestWayOfNotice;
      co_return;
    }
    // Any other result skips the previews but still ends the state.
    if (result == PurchaseResult::Success) {
      // Awaited first, so that the skins are previewed only after this state has finished.
      if (next) co_await RunChild(next);
      if (type == PassType::Superb) co_await PreviewSkins(option.rewards);
    }
    End(StateMachineInstruction::GoBack);
  }

  // Not a coroutine: the reference to the rewards is read in full before the method returns.
  // Without skins it finishes at once and opens nothing.
  Task<> PreviewSkins(const std::string& rewards) {
    std::vector<CustomizationPreviewPayload::Reward> skins;
    for (const auto& item : ItemParser::Parse(rewards, *MetaServer::Config()))
      if (item->As<UnitSkinItem>()) skins.push_back({item->Id, std::nullopt});
    if (skins.empty()) return CompletedTask();
    return RunChild(GoTo<ICustomizationPreviewState>(Services, {std::move(skins)}));
  }

  const std::shared_ptr<ITimeService> _time;
  const std::shared_ptr<IAssetProvider> _assets;
  const std::shared_ptr<IIAPPurchaser> _purchaser;
  std::shared_ptr<const Season> _season;
  std::string _offerId;
  OneAtATime _purchase;
  bool _hasFailed = false;
  GameTime::Duration _noticeAppears{};  // at the latest, after a failed purchase
};

// The lobby offers each season's pass once.
class BuyBattlePassOnStartState final : public BuyBattlePassState {
 public:
  using BuyBattlePassState::BuyBattlePassState;

  bool ShouldControllerRun() override {
    // The base test has to come first, since the second one reads battlePass without OrEmpty. With
    // "s7" stored, season "s7" isn't offered again, but "s8" is.
    return BuyBattlePassState::ShouldControllerRun() &&
           PlayerPrefs::GetString(KeyOfPlayer(kLatestBattlePassShownKey)) != MetaServer::Profile()->battlePass->id;
  }
};

using BuyBattlePassFeaturePrioritization = OnDemandFeature<BuyBattlePassOnStartState>;

}  // namespace

void RegisterBattlePassPurchase(ContainerBuilder& builder) {
  ComponentClasses::Register<BuyBattlePassUIWindow, BuyBattlePassItem, BattlePassPremiumSaleReward>();
  RegisterController<BuyBattlePassState>(builder);
  // Each run needs a new object, as fields such as _hasFailed are not reset between showings.
  builder.Register<BuyBattlePassOnStartState>(Lifetime::Transient);
  builder
      .Register<BuyBattlePassFeaturePrioritization>(Lifetime::Singleton, FeatureNames::battlePass,
                                                    BuyBattlePassPayload{.source = "gameLaunch"})
      .AsImplementedInterfaces();
}

}  // namespace game::battle_pass
