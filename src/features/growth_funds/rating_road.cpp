// The rating road's window: the road itself, the growth funds and the leagues.
#include "features/growth_funds/rating_road.h"

#include <algorithm>

#include "features/growth_funds/fund_offers.h"
#include "features/growth_funds/fund_panels.h"
#include "features/growth_funds/leagues_page.h"
#include "features/growth_funds/providers/growth_fund_provider.h"
#include "features/growth_funds/road_steps.h"
#include "framework/controllers_tree/controller_registration.h"
#include "framework/logging/log_manager.h"
#include "framework/time/time_service.h"
#include "meta/config/growth_fund_reward.h"
#include "meta/items/item_parser.h"
#include "meta/rules/league_ops.h"
#include "meta/rules/nation_progress.h"
#include "meta/server/follow_profile.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "platform/scene/component_classes.h"
#include "protomodel/cards/nation_name.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "telemetry/analytics/zell_analytics.h"
#include "ui/routes/card_states.h"
#include "ui/routes/progress_states.h"
#include "ui/routes/purchases.h"
#include "ui/states/window_state.h"
#include "ui/windows/light_window.h"
#include "ui/windows/ui_input_controller.h"

namespace game::growth_funds {
namespace {

// Declared ahead because the logger is typed by the class, which is defined only further down.
class RatingRewardState;
const LoggerOf<RatingRewardState> s_log;

// The window holds the pages and tabs and has hardly any logic of its own. RatingRewardState fills
// them through the public references, which Visit binds by name, so a renamed field needs the same
// name in the layout.
class RatingRewardUIWindow final : public LightUIWindow<RatingRewardUIWindow>,
                                   public Implements<IUIWindowInputSwitchTab> {
 public:
  // Raised before each showing, so that the state can lock the tabs and choose a page before the
  // player sees anything.
  Event<> Opening;

  void SwitchTab() override { _tabGroup->SwitchNextTab(); }
  Ref<TabGroup> Tabs() const { return _tabGroup; }

  Ref<UIGloryRoadPanel> GloryRoadPanel;
  Ref<UINationsFundPanel> NationsFundPanel;
  Ref<UISkillsFundPanel> SkillFundPanel;
  Ref<UIMasteryFundPanel> MasteryFundPanel;
  Ref<TabToggle> GlobalTab;
  Ref<TabToggle> NationsTab;
  Ref<TabToggle> SkillsTab;
  Ref<TabToggle> MasteryTab;
  Ref<TabToggle> LeaguesTab;

  void Visit(Fields& fields) override {
    UIWindow::Visit(fields);
    fields("_tabGroup", _tabGroup);
    fields("GloryRoadPanel", GloryRoadPanel);
    fields("NationsFundPanel", NationsFundPanel);
    fields("SkillFundPanel", SkillFundPanel);
    fields("MasteryFundPanel", MasteryFundPanel);
    fields("GlobalTab", GlobalTab);
    fields("NationsTab", NationsTab);
    fields("SkillsTab", SkillsTab);
    fields("MasteryTab", MasteryTab);
    fields("LeaguesTab", LeaguesTab);
  }

 protected:
  // The leagues are a page of the road, to which they lead back.
  void OnBackClick() override {
    // The leagues page has no Opened handler in the state, so going back is a plain switch to the
    // road's panel, and the window stays open.
    if (LeaguesTab->IsOn()) return _tabGroup->SwitchTab<UIGloryRoadPanel>();
    LightUIWindow::OnBackClick();
  }
  Task<> OnBeforeShow() override {
    Opening.Raise();
    return CompletedTask();
  }

 private:
  Ref<TabGroup> _tabGroup;
};

// Keeps what is shown in two fields, the page and the nation, and builds each page's model anew
// from the present profile and configuration. A handler therefore only has to change those fields
// and call ShowPage. Taken rewards and purchases come back through the profile and not through the
// code that asked for them.
class RatingRewardState final : public WindowState<RatingRewardUIWindow, IRatingRewardState> {
 public:
  RatingRewardState(std::shared_ptr<Resolver> resolver, std::shared_ptr<ITimeService> time,
                    std::shared_ptr<IGrowthFundProvider> funds, std::shared_ptr<IGrowthFundRewardsProvider> rewards,
                    std::vector<std::shared_ptr<GrowthFundFeaturePrioritization>> offers,
                    std::shared_ptr<IIAPPurchaser> purchaser)
      : WindowState(std::move(resolver)),
        _time(std::move(time)),
        _funds(std::move(funds)),
        _rewards(std::move(rewards)),
        _offers(std::move(offers)),
        _purchaser(std::move(purchaser)) {}

 private:
  // Only connects the handlers. The first page is drawn once the window raises Opening.
  Task<> Prepare(RatingRewardPayload payload) override {
    _payload = std::move(payload);
    // An empty id means the road itself everywhere in this class. Left as it is, the shop's name
    // would be looked up among the growth funds by OpenFirstPage.
    if (_payload.growthFundId == kRoadFundId) _payload.growthFundId.clear();
    // The tabs come first: OpenFirstPage asks the toggles whether they are locked, and it is
    // RefreshTabs that sets this.
    Listen(Window->Opening, [this] {
      RefreshTabs();
      OpenFirstPage();
    });
    for (const Ref<GrowFundPanelBase> page :
         {Ref<GrowFundPanelBase>(Window->GloryRoadPanel), Ref<GrowFundPanelBase>(Window->NationsFundPanel),
          Ref<GrowFundPanelBase>(Window->SkillFundPanel), Ref<GrowFundPanelBase>(Window->MasteryFundPanel)})
      Listen(page->Opened, [this, page] {
        // The page has to be known before ShowPage, which draws whatever _page points to, and the
        // model has to be there before the panel can go to its current step.
        _page = page;
        ShowPage();
        page->ShowCurrentStep();
        ReportFund();
      });
    // The nation is stored first, because both the page and the report derive the fund's id from
    // it.
    Hold(Window->NationsFundPanel->NationChanged.Subscribe([this](Nation nation) {
      _nation = nation;
      ShowPage();
      ReportFund();
    }));
    Listen(Window->NationsFundPanel->NationInfoClicked,
           [this] { RunChild(GoTo<INationInfoState>(Services, _nation)).Forget(); });
    // The one way by which a changed profile reaches the tabs and the page, also after a reward
    // was taken or a fund was bought.
    Hold(FollowProfile(this, [this] { Refresh(); }));
    return CompletedTask();
  }

  void OnShown() override {
    // Whoever opens the window may forbid the offer. The check stands before TakeOfferOfRoad, so
    // that no offer is taken that wouldn't be shown.
    if (!_payload.canShowGrowthFundPopup) return;
    if (auto fundId = TakeOfferOfRoad(_offers, *_time)) OfferFund(std::move(*fundId)).Forget();
  }

  // Chooses the page from the payload. It runs at each opening of the window, and again when the
  // fund's popup leads on to its page.
  void OpenFirstPage() {
    std::string tab = "Global";
    const auto& rewardId = _payload.rewardId;
    const auto& fundId = _payload.growthFundId;
    // A reward's id outweighs a fund's: with both given the type is None, and the road opens at
    // that reward. An empty fund id is never looked up.
    const auto type = fundId.empty() || !rewardId.empty() ? GrowthFundType::None : _funds->GetTypeForGrowthFund(fundId);
    if (type == GrowthFundType::Nation && !Window->NationsTab->IsLocked()) {
      // Set before the switch, since the page's Opened handler draws and reports the fund of this
      // nation.
      _nation = _funds->GetNationForGrowthFund(fundId);
      Window->Tabs()->SwitchTab<UINationsFundPanel>();
      tab = Format("Nation {0}", protomodel::cards::NationName(_nation));
    } else if (type == GrowthFundType::Skill && !Window->SkillsTab->IsLocked()) {
      Window->Tabs()->SwitchTab<UISkillsFundPanel>();
      tab = "Skills";
    } else if (type == GrowthFundType::Mastery && !Window->MasteryTab->IsLocked()) {
      Window->Tabs()->SwitchTab<UIMasteryFundPanel>();
      tab = "Mastery";
    } else {
      // Also in place of a locked page: the one that an earlier visit has left still belongs to its state.
      Window->Tabs()->SwitchTab<UIGloryRoadPanel>();
      // The window is shown again when the one that led here has closed, and each time the road begins anew.
      if (!rewardId.empty()) Window->GloryRoadPanel->ScrollToStep(MetaServer::Config()->GetRatingRewardIndex(rewardId));
    }
    // If a locked page was replaced by the road, the tab is reported as "Global" but the id is
    // still the fund's that was asked for. Without a fund it is the reward's id, which may be
    // empty.
    ZellAnalytics::ShowWindowWithTab("RatingRewardUIWindow", tab, type == GrowthFundType::None ? rewardId : fundId,
                                     "uiWindow");
  }

  // Called when a page opens or the nation changes, but not from Refresh, so a new profile doesn't
  // count as another view. The road gives an empty id and isn't reported here.
  void ReportFund() const {
    if (const auto id = FundOfPage(); !id.empty()) ZellAnalytics::ShowWindow("RatingRewardUIWindow", id, "uiWindow");
  }

  // Empty for the road itself.
  std::string FundOfPage() const {
    // These ids are keys: ShowFund looks them up both in the configuration and in the profile, so
    // they have to agree with the two.
    if (_page == Window->MasteryFundPanel) return "MasteryFund";
    if (_page == Window->SkillFundPanel) return "SkillsFund";
    return _page == Window->NationsFundPanel ? GrowthFundRewardExt::ToGrowthFundId(_nation) : "";
  }

  void Refresh() {
    // A change that comes while the window isn't open can be dropped, because the next Opening
    // refreshes the tabs and draws a page.
    if (!IsOpen()) return;
    RefreshTabs();
    ShowPage();
  }

  void RefreshTabs() {
    // The badge adds up the rewards waiting in all funds of a kind. With 3 in one nation's fund, 2
    // in another's and a third fund locked it shows 5. A locked kind shows 0 without asking for
    // its funds.
    const auto show = [this](const Ref<TabToggle>& tab, GrowthFundType type) {
      const bool isLocked = _funds->IsFundLocked(type);
      tab->SetLocked(isLocked);
      int waiting = 0;
      if (!isLocked)
        for (const auto& fund : _funds->GetGrowthFundsByType(type)) waiting += WaitingIn(fund.config->id);
      if (tab->Notificator()) tab->Notificator()->SetValue(waiting);
    };
    show(Window->NationsTab, GrowthFundType::Nation);
    show(Window->SkillsTab, GrowthFundType::Skill);
    show(Window->MasteryTab, GrowthFundType::Mastery);
    // The road has no lock, and its rewards are counted by the league rules instead of the funds'
    // provider.
    if (const auto badge = Window->GlobalTab->Notificator())
      badge->SetValue(LeagueOps::GetAllRatingRewardsAmount(*MetaServer::Profile(), *MetaServer::Config()));
  }

  // False leaves out premium rewards of a fund that wasn't bought, so the badge counts only what
  // can be taken now.
  int WaitingIn(const std::string& fundId) const {
    return _funds->IsFundLocked(fundId) ? 0
                                        : static_cast<int>(_rewards->GetAllReadyToTakeRewards(fundId, false).size());
  }

  // Draws the page that was opened last. The road has a model of its own, the other pages all go
  // through ShowFund.
  void ShowPage() {
    // A new profile may arrive before any page has opened.
    if (!_page) return;
    if (_page == Window->GloryRoadPanel) return Window->GloryRoadPanel->ShowRoad(RatingRoad());
    if (_page == Window->NationsFundPanel) {
      // Has to run before the tabs are shown and before FundOfPage is asked, as it may change the
      // nation that both use.
      LeaveLockedNation();
      Window->NationsFundPanel->ShowTabs(_nation, std::bind_front(&RatingRewardState::TabOf, this));
    }
    ShowFund(*_page, FundOfPage());
  }

  bool IsOpenFor(Nation nation) const { return !_funds->IsFundLocked(GrowthFundRewardExt::ToGrowthFundId(nation)); }

  // A release may switch off the one that is shown, or the one that is shown first.
  void LeaveLockedNation() {
    // Takes the first open nation in the order of the configuration. If none is open the nation
    // stays as it was.
    if (IsOpenFor(_nation)) return;
    const auto& nations = MetaServer::Config()->common.OrEmpty().nationsEnabled;
    const auto open = std::ranges::find_if(nations, [this](Nation nation) { return IsOpenFor(nation); });
    if (open != nations.end()) _nation = *open;
  }

  // Called back by the panel for its nations' tabs. A locked nation has no badge number, whatever
  // its fund holds.
  UINationsFundPanel::NationTab TabOf(Nation nation) const {
    const bool isOpen = IsOpenFor(nation);
    return {isOpen, isOpen ? WaitingIn(GrowthFundRewardExt::ToGrowthFundId(nation)) : 0};
  }

  // The road itself

  RoadModel RatingRoad() {
    const auto profile = MetaServer::Profile();
    const auto config = MetaServer::Config();
    const int rating = profile->RatingTotalCurrent();
    const auto league = profile->League(*config);
    const auto& fund = profile->leagues.OrEmpty().growthFund.OrEmpty();
    // A negative index, when there is no such reward, becomes the first step.
    const int firstUnclaimed = std::max(config->GetFirstUnclaimedRewardIndex(*profile), 0);
    // Counts the road's own rewards and those of its fund together. With 5 ready, 3 of them the
    // road's own, the model gets 2 as the fund's, while the first ready step is set as soon as
    // either kind has one.
    const int ready = LeagueOps::GetAllRatingRewardsAmount(*profile, *config);
    // The empty id passed to the two actions stands for the road's own fund. Its purchase goes
    // through the popup, whereas the pages of the growth funds buy at once with BuyFund.
    return {
        .title = league ? Translate(league->name) : "",
        .description = Translate("NewGrowthFund/ROAD_TEXT"),
        .progress = Format("{0} / {1}", rating, LeagueOps::GetRatingGoal(rating, *config)),
        .icon = "Icons/Rating.svg",
        .stepCount = static_cast<int>(config->ratingRewards.size()),
        .currentStep = firstUnclaimed,
        .getStep = std::bind_front(&RatingRewardState::RatingStep, this),
        .isBought = fund.activated,
        .canBeBought = IsRoadFundOffered(),
        .productId = config->growthFund.OrEmpty().productId,
        .readyRewards = ready - LeagueOps::GetRewardsAmount(*profile, *config),  // those of the fund
        .takenTogetherFrom = 3,
        .firstReadyStep = ready > 0 ? std::optional(firstUnclaimed) : std::nullopt,
        .onBuy = [this] { return OfferFund(""); },
        .onTakeAll = [this] { return TakeAllRewards(""); },
    };
  }

  // StepOfRoad delivers the data, and the actions are added here because they need the window and
  // the state. They hold copies of the id and text, since the step is handed on to the panel.
  RoadStepModel RatingStep(int index) {
    auto step = StepOfRoad(*MetaServer::Profile(), *MetaServer::Config(), index);
    step.basic.onTake = [this, id = step.id, text = step.basic.text] { return TakeRoadReward(id, text); };
    // The road's premium rewards use the call of the growth funds, with an empty fund id and
    // without the premium flag. Only the steps of a growth fund send that flag as true.
    step.premium.onTake = [this, id = step.id, text = step.premium.text] {
      return TakeFundReward("", id, text, false);
    };
    step.onLeagueClicked = [this, id = step.leagueId] { Window->Tabs()->SwitchTab<UILeagueInfoPanel>({id}); };
    return step;
  }

  // The growth funds

  void ShowFund(GrowFundPanelBase& panel, const std::string& id) {
    // Both halves are held while the model is built from them.
    const auto config = MetaServer::Config()->growthFunds.Get(id).Hold();
    const auto state = MetaServer::Profile()->growthFunds.Get(id).Hold();
    // A fund needs its configuration and its state. If one is missing, the panel still gets a
    // model, one that offers no purchase, so it doesn't go on showing the fund before it.
    if (!config || !state) {
      if (&panel == Window->NationsFundPanel.Get())
        s_log.Error(config ? "No growth fund config by nations {0}" : "Failed to find growth fund config by nation {0}",
                    _nation);
      else
        s_log.Error("Growth fund {0} isn't in the profile or the configuration", id);
      return panel.ShowRoad({.canBeBought = false});
    }
    int reached = 0;
    // Counts the reached steps, which is also the index of the next one when the steps are ordered
    // by points. With steps at 10, 20 and 30 points and a progress of 20, two are reached and
    // index 2, the step at 30, is current. At 35 all three are reached, and the limit below keeps
    // it at 2.
    for (const auto& [key, reward] : config->rewards) reached += reward->points <= state->progress;
    // The actions keep their own copy of the id, so they stay with this fund even if another
    // nation has been chosen since.
    panel.ShowRoad({
        .title = Translate(config->titleLoc),
        .description = Translate(config->popupDescriptionLoc),
        .progress = ProgressText(*config, *state),
        .icon = config->iconAddress,
        .banner = config->viewBannerAddress,
        .stepCount = static_cast<int>(config->rewards.size()),
        .currentStep = std::min(reached, static_cast<int>(config->rewards.size()) - 1),
        .getStep = [this, id](int index) { return FundStep(id, index); },
        .isBought = state->isPremium,
        .productId = config->productId,
        .readyRewards = static_cast<int>(_rewards->GetAllReadyToTakeRewards(id, false).size()),
        .onBuy = [this, id] { return BuyFund(id); },
        .onTakeAll = [this, id] { return TakeAllRewards(id); },
    });
  }

  // Nations grow by experience, all others by what the fund counts.
  std::string ProgressText(const protomodel::growthfund::GrowthFundConfig& config,
                           const protomodel::growthfund::GrowthFund& state) const {
    // The larger of the two is the target, so it never falls below the progress: 30 with the next
    // reward at 50 gives 30 and 50, but 70 with a next value of 0 gives 70 and 70.
    if (config.type != GrowthFundType::Nation)
      return TranslateWith("NewGrowthFund/NEXT_REWARD", state.progress,
                           std::max(_rewards->GetNextRewardPoints(config.id), state.progress));
    // Reads the experience of the nation on show and not one from the configuration, so this may
    // be called only for the fund that belongs to _nation. A target of 0 means there is no further
    // level.
    const auto progress = NationProgress::Of(MetaServer::Profile()->ExperienceByNation(_nation), *MetaServer::Config());
    return progress.target > 0 ? TranslateWith("NewGrowthFund/NATIONS_PROGRESS", progress.current, progress.target)
                               : Translate("Battlepass/MAX_LEVEL");
  }

  RoadStepModel FundStep(const std::string& fundId, int index) {
    auto step = StepOfFund(*MetaServer::Profile(), *MetaServer::Config(), fundId, _nation, index);
    // Makes the action for one of the two tracks. The outer lambda may refer to the locals, but
    // the one it returns outlives this method and so copies what it needs.
    const auto take = [&](const std::string& text, bool isPremium) {
      return [this, fundId, id = step.id, text, isPremium] { return TakeFundReward(fundId, id, text, isPremium); };
    };
    step.basic.onTake = take(step.basic.text, false);
    step.premium.onTake = take(step.premium.text, true);
    return step;
  }

  Task<> BuyFund(std::string id) {
    // Held until the coroutine ends, on every way out. A second click during a purchase finds the
    // turn taken and does nothing.
    const auto turn = _purchase.TryEnter();
    if (!turn) co_return;
    const auto config = MetaServer::Config()->growthFunds.Get(id).Hold();
    if (!config) co_return s_log.Error("[OnBuyGrowthFundClicked] current config is null");
    const std::string productId = config->productId;
    // Without a product there is nothing to ask the store for, so this ends before the purchaser
    // is called.
    if (productId.empty())
      co_return s_log.Error("[OnBuyGrowthFundClicked] growth fund config with id {0} doesn't have productId", id);
    // The purchaser tells the player how it went, and the new profile changes the page.
    co_await _purchaser->Purchase({.ItemId = std::string(GrowthFundItem::GrowthFundPrefix) + id}, productId,
                                  UntilStop());
  }

  // Taking rewards

  Task<> TakeRoadReward(std::string rewardId, std::string reward) {
    // The call is only wrapped here and runs inside Collect, hence the captured copy of the id. A
    // failure is logged, but the answer is passed on all the same.
    return Take(
        [rewardId]() -> Task<Rewards<bool>> {
          auto taken = co_await MetaServer::CollectRatingReward(rewardId);
          if (!taken.result)
            s_log.Error("[TakeRatingRewardController::TakeReward] failed to collect rating reward: {0}", rewardId);
          co_return taken;
        },
        reward);
  }
  // Serves the growth funds and, with an empty fund id, the premium track of the road.
  Task<> TakeFundReward(std::string fundId, std::string rewardId, std::string reward, bool isPremium) {
    return Take(
        [fundId, rewardId, isPremium]() -> Task<Rewards<rpc::CollectGrowthFundRewardResponse::Result>> {
          auto taken = co_await MetaServer::CollectGrowthFundReward(fundId, rewardId, isPremium);
          if (!HasWorked(taken))
            s_log.Error(
                "[TakeRatingRewardController::TakeGrowthFundReward] failed to collect growth fund rating reward: {0}. "
                "{1}",
                rewardId, taken.result);
          co_return taken;
        },
        reward);
  }
  Task<> TakeAllRewards(std::string fundId) {
    return Take(
        [fundId]() -> Task<Rewards<rpc::CollectAllGrowthFundRewardsResponse::Result>> {
          auto taken = co_await MetaServer::CollectAllGrowthFundRewards(fundId);
          // Merged before the answer leaves the lambda, so that both the analytics and Collect get
          // the merged list.
          taken.items = ItemParser::MergeItems(taken.items, *MetaServer::Config());
          co_return taken;
        },
        "");
  }

  // The common end of all three ways to take rewards. It puts the analytics between the server's
  // answer and Collect, and keeps the answer's own type, since each call has a different result.
  template <class Call>
  Task<> Take(Call take, std::string reward) {
    co_await Collect(
        [take]() -> std::invoke_result_t<const Call&> {
          auto taken = co_await take();
          ZellAnalytics::ItemGain(
              ItemGainedEvent().Setup(taken.items, ItemSource{ItemGainedEvent::SourceType::GrowthFund}));
          co_return taken;
        },
        {.reward = std::move(reward), .obtainSource = ObtainSource::Rating});
  }

  // The road's own without an id. The popup may lead to the fund's page.
  Task<> OfferFund(std::string fundId) {
    // Lives in this coroutine's frame until the popup has ended, which is why the callback may
    // write to it by reference.
    bool leadsOn = false;
    co_await RunChild(
        GoTo<IGrowthFundPopupState>(Services, {.growthFundId = fundId, .onGoToFund = [&leadsOn] { leadsOn = true; }}));
    // The road's own fund has no page to go to, and the window may have closed while the popup was
    // open.
    if (!leadsOn || fundId.empty() || !IsOpen()) co_return;
    // The whole payload is replaced, because a reward id left in it would make OpenFirstPage
    // choose the road again.
    _payload = {.growthFundId = std::move(fundId)};
    OpenFirstPage();
  }

  const std::shared_ptr<ITimeService> _time;
  const std::shared_ptr<IGrowthFundProvider> _funds;
  const std::shared_ptr<IGrowthFundRewardsProvider> _rewards;
  const std::vector<std::shared_ptr<GrowthFundFeaturePrioritization>> _offers;
  const std::shared_ptr<IIAPPurchaser> _purchaser;
  // Kept after Prepare, since OpenFirstPage reads it at each opening.
  RatingRewardPayload _payload;
  // Null until the first page opens. The leagues page doesn't set it, so behind that page it still
  // names the one before.
  Ref<GrowFundPanelBase> _page;
  Nation _nation = Nation::USA;  // whose fund is shown
  // Shared by all funds: while one is being bought, no other can be.
  OneAtATime _purchase;
};

}  // namespace

// Registers the window with its pages and their parts, and the state that drives them.
void RegisterRatingRoad(ContainerBuilder& builder) {
  ComponentClasses::Register<RatingRewardUIWindow, RoadStep, RoadStepPool, UIGloryRoadPanel, UINationsFundPanel,
                             UISkillsFundPanel, UIMasteryFundPanel, UILeagueInfoPanel, UILeagueInfoItem,
                             UILeagueInfoItemPool, UIUnitsGroup, UILeagueUnit, UIUnlockedUnitsGroup,
                             UIUnlockedUnitIcon>();
  RegisterController<RatingRewardState>(builder);
}

}  // namespace game::growth_funds
