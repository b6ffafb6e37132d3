// The shop's section of growth funds. Each of its slots leads to the fund's page.
#include <algorithm>

#include "features/growth_funds/providers/growth_fund_provider.h"
#include "features/growth_funds/rating_road.h"
#include "features/shop/shop_group_view.h"
#include "framework/assets/asset_provider.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/utils/stable_sort.h"
#include "meta/rules/league_ops.h"
#include "meta/rules/nation_progress.h"
#include "meta/server/follow_profile.h"
#include "meta/server/meta_server.h"
#include "platform/core/errors.h"
#include "platform/core/text.h"
#include "platform/localisation/localisation.h"
#include "platform/scene/component_classes.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "ui/routes/legacy_state_switcher.h"
#include "ui/routes/progress_states.h"

namespace game::growth_funds {
namespace {

using protomodel::config::Config;
using protomodel::player::Profile;

class GrowthFundGroupView;
const LoggerOf<GrowthFundGroupView> s_log;

struct GrowthFundShopSlotModel {
  std::string GrowthFundId;
  std::string Background;  // its address
  std::string Title;
  bool PremiumActivated = false;
  int RewardsAmount = 0;  // waiting to be taken
  std::int64_t CurrentProgress = 0;
  std::int64_t TargetProgress = 0;  // 0 when all steps are reached
};

// The rating road takes part as a fund of its own under kRoadFundId. Its premium flag comes from
// the leagues' part of the profile, not from growthFunds, and its progress is the current rating,
// so the bar can fall again.
GrowthFundShopSlotModel CreateGlobalFundModel(const Config& config, const Profile& profile) {
  const int rating = profile.RatingTotalCurrent();
  return {.GrowthFundId = kRoadFundId,
          .Background = "Art/TokenPile.svg",
          .Title = Translate("NewGrowthFund/GLOBAL"),
          .PremiumActivated = profile.leagues.OrEmpty().growthFund.OrEmpty().activated,
          .RewardsAmount = LeagueOps::GetAllRatingRewardsAmount(profile, config),
          .CurrentProgress = rating,
          .TargetProgress = LeagueOps::GetRatingGoal(rating, config)};
}

// Open funds alone have a slot. Those of the nations show the experience within the nation's level.
std::vector<GrowthFundShopSlotModel> CreateModels() {
  const auto config = MetaServer::Config();
  const auto profile = MetaServer::Profile();
  const auto funds = GlobalServices::Get<IGrowthFundProvider>();
  const auto rewards = GlobalServices::Get<IGrowthFundRewardsProvider>();
  std::vector<GrowthFundShopSlotModel> models;
  // These checks only log. The slots are made from the provider's lists further down, and nothing
  // is taken out here.
  if (profile->growthFunds.empty()) s_log.Warning("No growth funds found in profile");
  for (const auto& [id, state] : profile->growthFunds) {
    if (config->growthFunds.Find(id)) continue;
    s_log.Warning("Growth fund config not found for id: {0}", id);
    s_log.Warning("Failed to create model for growth fund with id: {0}", id);
  }
  if (!config->ratingRewards.empty()) models.push_back(CreateGlobalFundModel(*config, *profile));
  for (const auto type : {GrowthFundType::Nation, GrowthFundType::Skill, GrowthFundType::Mastery}) {
    auto owned = funds->GetGrowthFundsByType(type);
    // A fund without a state has to go before the loop below, which reads the state without a
    // check.
    std::erase_if(owned, [&](const auto& fund) {
      if (fund.state && !funds->IsFundLocked(fund.config->id)) return false;
      s_log.Warning("Failed to create model for growth fund with id: {0}", fund.config->id);
      return true;
    });
    // Funds of one type are grouped by nation; within a nation the provider's order stays.
    StableSortBy(owned, [&](const auto& fund) { return funds->GetNationForGrowthFund(fund.config->id); });
    for (const auto& [fund, state] : owned) {
      const auto nation = funds->GetNationForGrowthFund(fund->id);
      const bool isNations = nation != Nation::NoNation;
      // Worked out for each fund but used only for those with a nation; the others take the fund's
      // own progress and target.
      const auto progress = NationProgress::Of(profile->ExperienceByNation(nation), *config);
      models.push_back({.GrowthFundId = fund->id,
                        .Background = fund->shopBannerImage,
                        .Title = Translate(fund->shopBannerTitle),
                        .PremiumActivated = state->isPremium,
                        .RewardsAmount = static_cast<int>(rewards->GetAllReadyToTakeRewards(fund->id, false).size()),
                        .CurrentProgress = isNations ? progress.current : state->progress,
                        .TargetProgress = isNations ? progress.target : funds->GetTargetProgressValue(fund->id)});
    }
  }
  return models;
}

// One fund in the shop. Slots are pooled, so Init may run many times on one object and has to set
// whatever a former fund left: texts, fill, colours, buttons and picture. The clicks are
// subscribed in OnWake and look up the fund when they happen.
class GrowthFundShopSlot final : public Component {
 public:
  Event<const std::string&> OnGoToFund;

  const std::string& GrowthFundId() const { return _model.GrowthFundId; }

  void Init(GrowthFundShopSlotModel model, std::shared_ptr<IAssetProvider> assets) {
    _model = std::move(model);
    const bool hasRewards = _model.RewardsAmount > 0;
    const float progress = static_cast<float>(_model.CurrentProgress);
    _title->SetText(_model.Title);
    _premiumActivated->SetActive(_model.PremiumActivated);
    // A target of 0 means no further step, so the bar is full and there is no division by 0.
    // Otherwise 30 of 120 fills 0.25.
    _sliderForeground->SetFillAmount(
        _model.TargetProgress > 0 ? std::clamp(progress / static_cast<float>(_model.TargetProgress), 0.f, 1.f) : 1);
    _sliderForeground->SetColor(hasRewards ? _hasRewardsColor : _noRewardsColor);
    _progressText->SetText(_model.TargetProgress > 0
                               ? TranslateWith(_progressFormatTerm, _model.CurrentProgress, _model.TargetProgress)
                               : Translate("Battlepass/MAX_LEVEL"));
    for (const auto& text : _rewardAmountTexts) text->SetText(TranslateWith(_rewardsFormatTerm, _model.RewardsAmount));
    const auto collect = _model.PremiumActivated ? _premiumCollectRewardButton : _nonPremiumCollectRewardButton;
    const auto show = _model.PremiumActivated ? _premiumShowButton : _nonPremiumShowButton;
    const auto shown = hasRewards ? collect : show;
    // Premium and waiting rewards pick one of the four buttons, and the others are switched off:
    // premium with 3 rewards shows _premiumCollectRewardButton, without rewards
    // _premiumShowButton.
    for (const auto& button : Buttons()) button->GetGameObject()->SetActive(button == shown);
    ShowBackground(std::move(assets)).Forget();
  }

  void Visit(Fields& fields) override {
    fields("_background", _background);
    fields("_title", _title);
    fields("_progressText", _progressText);
    fields("_premiumActivated", _premiumActivated);
    fields("_sliderForeground", _sliderForeground);
    fields("_rewardAmountTexts", _rewardAmountTexts);
    fields("_nonPremiumShowButton", _nonPremiumShowButton);
    fields("_premiumShowButton", _premiumShowButton);
    fields("_nonPremiumCollectRewardButton", _nonPremiumCollectRewardButton);
    fields("_premiumCollectRewardButton", _premiumCollectRewardButton);
    fields("_hasRewardsColor", _hasRewardsColor);
    fields("_noRewardsColor", _noRewardsColor);
    fields("_progressFormatTerm", _progressFormatTerm);
    fields("_rewardsFormatTerm", _rewardsFormatTerm);
  }

 protected:
  void OnWake() override {
    // The id is read at the click, not captured here, so a reused slot opens the fund it shows
    // now.
    for (const auto& button : Buttons())
      _clicks.push_back(button->Clicked.Subscribe([this] { OnGoToFund.Raise(_model.GrowthFundId); }));
  }

 private:
  // Clicks and visibility both go through this list; a button left out of it would neither react
  // nor be hidden.
  std::vector<Ref<UIButton>> Buttons() const {
    return {_nonPremiumShowButton, _premiumShowButton, _nonPremiumCollectRewardButton, _premiumCollectRewardButton};
  }

  // Slots are used again: a late picture may belong to another fund. A fund without a picture isn't shown.
  Task<> ShowBackground(std::shared_ptr<IAssetProvider> assets) {
    // A copy, because Init may replace _model while the picture loads; the comparison after the
    // wait needs the address this load began with.
    const std::string address = _model.Background;
    const auto token = DestroyToken();
    // Stays null when loading fails, which leads to the hiding at the end.
    Ref<Sprite> sprite;
    try {
      sprite = co_await assets->LoadAsync<Sprite>(address, token);
    } catch (...) {
      const auto error = std::current_exception();
      // A cancelled load is no error, and the slot may be gone by now, so the fields aren't
      // touched.
      if (token.IsCancelled() || IsCausedByCancellation(error)) co_return;
      s_log.Error(error, "Error loading sprite from address: {0}", address);
    }
    // The token covers a destroyed slot, the address a reused one. Two funds with the same picture
    // pass the test, as either load brings the right sprite.
    if (token.IsCancelled() || address != _model.Background) co_return;
    _background->SetSprite(sprite);
    if (!sprite) GetGameObject()->SetActive(false);
  }

  Ref<Image> _background;
  Ref<Label> _title;
  Ref<Label> _progressText;
  Ref<GameObject> _premiumActivated;
  Ref<Image> _sliderForeground;
  std::vector<Ref<Label>> _rewardAmountTexts;
  Ref<UIButton> _nonPremiumShowButton;
  Ref<UIButton> _premiumShowButton;
  Ref<UIButton> _nonPremiumCollectRewardButton;
  Ref<UIButton> _premiumCollectRewardButton;
  Color _hasRewardsColor{0, 1, 0, 1};
  Color _noRewardsColor{1, 235 / 255.f, 4 / 255.f, 1};
  std::string _progressFormatTerm = "NewGrowthFund/NEXT_REWARD";
  std::string _rewardsFormatTerm = "TroopsManagment/REWARDS_WITH_AMOUNT";

  GrowthFundShopSlotModel _model;
  std::vector<Subscription> _clicks;
};

class GrowthFundShopSlotPool final : public BaseLocalPool<GrowthFundShopSlot> {};

// Shows a slot for each model and the sum of the waiting rewards. OnShow fills the list and then
// hands Refresh to FollowProfile; a refresh gives the slots back and builds the list anew, so a
// slot's fund may change with it.
class GrowthFundGroupView final : public shop::ShopGroupView {
 public:
  ShopGroup Group() const override { return ShopGroup::GrowthFund; }

  Ref<RectTransform> GetItemRectTransform(const std::string& id) const override {
    // Ids are compared without regard to case. A fund without a slot gives a null reference, which
    // the caller has to expect.
    const auto slot =
        std::ranges::find_if(_slots, [&](const auto& one) { return EqualIgnoringCase(one.slot->GrowthFundId(), id); });
    return slot == _slots.end() ? Ref<RectTransform>() : slot->slot->template GetComponent<RectTransform>();
  }

  Task<> OnShow(const shop::ShopModel& model) override {
    // Has to come before Refresh, which passes the assets on to the slots.
    _assets = model.assets;
    Refresh();
    _onProfile = FollowProfile(this, [this] { Refresh(); });
    return CompletedTask();
  }
  void Unsubscribe() override { _onProfile.End(); }

  void Visit(Fields& fields) override {
    fields("_notificator", _notificator);
    fields("_itemPool", _itemPool);
    fields("_list", _list);
  }

 private:
  // The subscription stands beside its slot so that both leave _slots together.
  struct Shown {
    Ref<GrowthFundShopSlot> slot;
    Subscription click;
  };

  void Refresh() {
    // The exchange empties _slots before the slots are released, so an exception further down
    // leaves only new ones in it.
    for (const auto& shown : std::exchange(_slots, {})) _itemPool->Release(shown.slot);
    int rewards = 0;
    try {
      for (const auto& fund : CreateModels()) {
        const auto slot = _itemPool->GetOrCreate(_list);
        // Listed before Init: if Init throws, the slot is still known and the next refresh can
        // release it.
        _slots.push_back({slot, slot->OnGoToFund.Subscribe([](const std::string& fundId) { GoToFund(fundId); })});
        slot->Init(fund, _assets);
        rewards += fund.RewardsAmount;
      }
    } catch (...) {
      // What was built up to the exception stays, and the sum counts only the funds that got
      // through Init.
      s_log.Error(std::current_exception(), "Error refreshing growth fund group view");
    }
    _notificator->SetValue(rewards);
    // Without a slot the whole section disappears; a later refresh with funds brings it back.
    GetGameObject()->SetActive(!_slots.empty());
  }

  static void GoToFund(const std::string& fundId) {
    GlobalServices::Get<ILegacyStateSwitcher>()->GoToState(
        GoTo<IRatingRewardState>(GlobalServices::Get<Resolver>(), {.growthFundId = fundId}));
  }

  Ref<UINumericNotificator> _notificator;  // the rewards that wait in all funds
  Ref<GrowthFundShopSlotPool> _itemPool;
  Ref<Transform> _list;
  std::vector<Shown> _slots;
  std::shared_ptr<IAssetProvider> _assets;
  Subscription _onProfile;
};

}  // namespace

// The classes live in the unnamed namespace above, so they can only be registered from here.
void RegisterShopGroup() {
  ComponentClasses::Register<GrowthFundShopSlot, GrowthFundShopSlotPool, GrowthFundGroupView>();
}

}  // namespace game::growth_funds
