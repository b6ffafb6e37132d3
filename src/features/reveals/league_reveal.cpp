// The lobby's popup for a league that the player has reached for the first time.
#include <algorithm>

#include "features/reveals/reveal_screen.h"
#include "framework/feature_flags/feature_flags.h"
#include "framework/feature_flags/feature_names.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "meta/rules/card_collection.h"
#include "meta/server/meta_server.h"
#include "meta/server/profile_observer.h"
#include "platform/localisation/localisation.h"
#include "platform/tasks/frame_loop.h"
#include "platform/tasks/latest_load.h"
#include "protomodel/cards/card.proto.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "services/integrations/achievements_checker.h"
#include "telemetry/analytics/zell_analytics.h"
#include "ui/items/rarity_views.h"
#include "ui/items/reward_card.h"
#include "ui/routes/feature_control.h"
#include "ui/routes/progress_states.h"
#include "ui/states/window_state.h"
#include "ui/visual/visual_config.h"
#include "ui/widgets/show_when_loaded.h"
#include "ui/windows/ui_service.h"

namespace game::reveals {
namespace {

using ShardsEntry = LeagueResource::LootboxShardsEntry;

const LoggerOf<class NewLeagueUIWindow> s_log;

// Worked out anew from the profile and the config on each call. It may be negative, so test it
// before using it as an index.
int LeagueIndex() { return MetaServer::Profile()->LeagueIdx(*MetaServer::Config()); }

// The index isn't checked here and must lie within the config's leagues. Looks are matched to
// leagues by this id and not by their position.
std::string LeagueId(int leagueIndex) { return MetaServer::Config()->leagues[leagueIndex]->id; }

LeagueResource* LookOf(int leagueIndex) {
  return VisualConfigProvider::LeagueResourcesConfig().TryGet(LeagueId(leagueIndex));
}

// A league without a look is an error where its shards are shown.
const LeagueResource* ShardsOf(int leagueIndex) {
  const auto* const look = LookOf(leagueIndex);
  if (!look) s_log.Error("There is no {0} matching id '{1}'", "LeagueResource", LeagueId(leagueIndex));
  return look;
}

// NewLeagueState reports through this interface, so it needs to know nothing of who listens.
class INewLeagueCollectedObserver : public virtual Object {
 public:
  Event<int> OnNewLeagueCollected;  // the league's index

  void NewLeagueCollected(int leagueIndex) { OnNewLeagueCollected.Raise(leagueIndex); }
};

class NewLeagueCollectedObserver final : public Implements<INewLeagueCollectedObserver> {
 public:
  explicit NewLeagueCollectedObserver(std::shared_ptr<AchievementsChecker> achievements)
      : _achievements(std::move(achievements)) {
    // The observer listens to its own event, so the achievements are told in the same way as any
    // other subscriber.
    OnNewLeagueCollected.Subscribe(this, &NewLeagueCollectedObserver::CheckAchievements);
  }

 private:
  void CheckAchievements(int) { _achievements->OnNewLeagueCollected(); }

  const std::shared_ptr<AchievementsChecker> _achievements;
};

// A rise of either bound is enough. Negative old bounds count as 0: from -1/-1 to 0/0 nothing has
// risen, but to 0/1 it has. From 3-4 to 2-5 counts as well, because the upper bound grew.
bool HasRisen(const ShardsEntry& now, const ShardsEntry& before) {
  return now.Min > std::max(before.Min, 0) || now.Max > std::max(before.Max, 0);
}

// How many shards of one rarity a lootbox held in the league before, and holds now.
class ShardsRewardsWidget final : public Component {
 public:
  void Apply(const ShardsEntry& now, const ShardsEntry& before) {
    _rarityText->SetText(
        Translate(VisualConfigProvider::RarityResourcesConfig().GetRaritySettings(now.Rarity).localizationKey));
    _rarityView->Setup(now.Rarity);
    // The "current" label takes the range of the league before, and the "new" label that of the
    // league just reached. Swapped, they would show the rise backwards.
    _labelAmountCurrent->SetText(RangeText(before));
    _labelAmountNew->SetText(RangeText(now));
  }
  void AnimateFadeIn() { _animator->SetTrigger("FadeIn"); }
  // Rebinding puts the animator back to its starting state, so a row that has faded in once can do
  // so again.
  void ResetAnimator() { _animator->Rebind(); }

  void Visit(Fields& fields) override {
    fields("_rarityText", _rarityText);
    fields("_rarityView", _rarityView, "_rarityText");
    fields("_labelAmountCurrent", _labelAmountCurrent);
    fields("_labelAmountNew", _labelAmountNew);
    fields("_animator", _animator, ".");
  }

 private:
  // A negative bound stands for no known amount. So -1/-1 gives "--", 3/3 gives "3" and 2/5 gives
  // "2-5".
  static std::string RangeText(const ShardsEntry& entry) {
    if (entry.Min < 0 || entry.Max < 0) return "--";
    return entry.Min == entry.Max ? std::to_string(entry.Min) : Format("{0}-{1}", entry.Min, entry.Max);
  }

  Ref<Label> _rarityText;
  Ref<UIRarityView> _rarityView;
  Ref<Label> _labelAmountCurrent;
  Ref<Label> _labelAmountNew;
  Ref<Animator> _animator;
};

// A row for each rarity of which lootboxes hold more in the new league. Without any the table isn't seen.
class ShardsRewardsTable final : public Component {
 public:
  // Rows are filled from the top without gaps, in the order of the new entries. If only the second
  // and the fourth rarity have risen, they take the first and the second row.
  void Initialize(const std::vector<ShardsEntry>& now, const std::vector<ShardsEntry>& before) {
    for (const auto& row : _rows) SetVisible(row, false);
    auto row = _rows.begin();
    for (const auto& entry : now) {
      const auto found = std::ranges::find(before, entry.Rarity, &ShardsEntry::Rarity);
      // A rarity that the league before didn't list gets -1 for both bounds. HasRisen then
      // measures from 0, and the row shows "--" as the old amount.
      const auto old = found == before.end() ? ShardsEntry{.Min = -1, .Max = -1} : *found;
      // Entries that remain when all rows are taken are passed over, which keeps the iterator
      // valid for the lines below.
      if (row == _rows.end() || !HasRisen(entry, old)) continue;
      SetVisible(*row, true);
      (*row)->ResetAnimator();
      (*row++)->Apply(entry, old);
    }
    SetVisible(this, row != _rows.begin());
  }
  // The new amounts follow one another.
  void TryAnimate() { Animate(_animation.Begin(DestroyToken())).Forget(); }

  void Visit(Fields& fields) override {
    fields("_rows", _rows);
    fields("_animationCommonDelay", _animationCommonDelay);
    fields("_animationItemDelay", _animationItemDelay);
  }

 private:
  // Stops a running sequence when the table is turned off, so that it doesn't go on triggering
  // rows out of sight.
  void OnDisable() override { _animation.Cancel(); }
  // With the default delays and three visible rows, the fades start after about 0.5, 0.8 and 1.1
  // seconds. Hidden rows are skipped without a wait.
  Task<> Animate(CancellationToken token) {
    co_await DelaySeconds(_animationCommonDelay, token);
    for (const auto& row : _rows) {
      if (!row->IsActiveAndEnabled()) continue;
      row->AnimateFadeIn();
      co_await DelaySeconds(_animationItemDelay, token);
    }
  }

  std::vector<Ref<ShardsRewardsWidget>> _rows;
  float _animationCommonDelay = 0.5f;
  float _animationItemDelay = 0.3f;
  LatestLoad _animation;
};

// InitData fills the window, OnShow starts its animation, and the event at the end of that
// animation starts the fades of the shards table. ResetWindow clears up after hiding, so that the
// window can be filled again.
class NewLeagueUIWindow final : public LightUIWindow<NewLeagueUIWindow>, public Implements<IAnimationListener> {
 public:
  Event<> OnContinueClick;

  void InitData() {
    const int index = LeagueIndex();
    // Leaves before anything is read, because the steps below index the league list with this
    // number.
    if (index < 0) return s_log.Error("Invalid league index in model");
    ApplyShardsRewards(index);
    // The units come from the config and not from the look, so they are shown even for a league
    // without a look.
    ApplyUnitRewards(index);
    if (auto* const look = LookOf(index))
      ApplyAppearance(*look);
    else
      s_log.Information("There is no {0} matching id {1}", "League", LeagueId(index));
  }

  void ResetWindow() {
    _animator->Rebind();
    // ApplyUnitRewards counts the pool's active cards to decide which container to show. Cards
    // left over from an earlier showing would appear again and be counted too.
    _unitRewardPool->ReleaseAllActive();
  }

  // Escape doesn't close the window, so the player leaves by the continue button. The skip button
  // only sets a trigger on the animator.
  bool CanCloseByEsc() const override { return false; }
  void VisitAnimation(AnimationEvents& events) override {
    events("OnAppearAnimationFinishes", [this] { _shardsRewardsTable->TryAnimate(); }, {"Shown", true});
  }
  void Visit(Fields& fields) override {
    UIWindow::Visit(fields);
    fields("_iconImage", _iconImage);
    fields("_nameLabel", _nameLabel);
    fields("_continueButton", _continueButton);
    fields("_skipButton", _skipButton);
    fields("_animator", _animator, ".");
    fields("_shardsRewardsTable", _shardsRewardsTable);
    fields("_unitRewardPool", _unitRewardPool);
    fields("_noUnitsContainer", _noUnitsContainer);
    fields("_someUnitsContainer", _someUnitsContainer);
  }

 private:
  void OnAwake() override {
    _continueButton->Clicked.PassTo(this, OnContinueClick);
    _skipButton->Clicked.Subscribe(this, &NewLeagueUIWindow::Skip);
  }
  // An animator forgets what it is told while its window is off.
  Task<> OnShow() override {
    _animator->SetBool("Shown", true);
    return CompletedTask();
  }
  void Skip() { _animator->SetTrigger("Skip"); }

  void ApplyShardsRewards(int leagueIndex) {
    const auto* const look = ShardsOf(leagueIndex);
    // Nothing comes before the first league, so an empty list stands in below and every positive
    // amount counts as risen. In a later league a missing earlier look ends the method instead,
    // since a comparison with nothing would pass off old amounts as new. If the league's own look
    // is missing, the earlier one isn't even sought, and one error is logged rather than two.
    const auto* const previous = look && leagueIndex > 0 ? ShardsOf(leagueIndex - 1) : nullptr;
    if (!look || (!previous && leagueIndex > 0)) return;
    _shardsRewardsTable->Initialize(look->LootboxShards,
                                    previous ? previous->LootboxShards : std::vector<ShardsEntry>());
  }

  void ApplyUnitRewards(int leagueIndex) {
    const auto config = MetaServer::Config();
    // While this flag is off, buildings are left out of the reveal even where the league's config
    // lists them.
    const bool showsBuildings = GlobalServices::Get<IFeatureFlags>()->IsActive(FeatureNames::featureBuildingCards);
    for (const std::string cardId : config->leagues[leagueIndex]->cardIds) {
      const auto& unit = config->cards.Get(cardId);  // null where this version doesn't know its kind
      if (!unit || (!showsBuildings && CardCollection::IsBuilding(*unit))) continue;
      // A pooled card may have served before, so its visibility, item, footer and text are all set
      // again here.
      const auto card = _unitRewardPool->GetOrCreate(_someUnitsContainer);
      SetVisible(card, true);
      card->Initialize(std::make_shared<CardShardItem>(cardId, 1), true, false);
      card->SetupFooterLayout(nullptr, UICardFooterGroup::Types::TextOnly);
      card->TryUpdateText(
          Translate(VisualConfigProvider::NationResourcesConfig().GetResource(unit->nation).nameLocKey));
    }
    // Decided after the loop, by the cards really made. A league whose cards were all skipped
    // above shows the container for no units, just like one that lists none.
    SetVisible(_someUnitsContainer, _unitRewardPool->ActiveObjectsCount() > 0);
    SetVisible(_noUnitsContainer, _unitRewardPool->ActiveObjectsCount() == 0);
  }

  void ApplyAppearance(LeagueResource& look) {
    _nameLabel->SetText(Translate(look.NameLoc));
    // The icon isn't waited for, so InitData can finish before the picture has arrived.
    ShowWhenLoaded(_iconImage, look.LoadIconAsync()).Forget();
  }

  Ref<Image> _iconImage;
  Ref<Label> _nameLabel;
  Ref<UIButton> _continueButton;
  Ref<UIButton> _skipButton;
  Ref<Animator> _animator;
  Ref<ShardsRewardsTable> _shardsRewardsTable;
  Ref<UIRewardCardPool> _unitRewardPool;
  Ref<GameObject> _noUnitsContainer;
  Ref<Transform> _someUnitsContainer;
};

class NewLeagueState final
    : public WindowState<NewLeagueUIWindow, IStateController<>, IOnDemandController<InstructionPtr>> {
 public:
  NewLeagueState(std::shared_ptr<Resolver> resolver, std::shared_ptr<INewLeagueCollectedObserver> observer)
      : WindowState(std::move(resolver)), _observer(std::move(observer)) {}

  // A lost battle may have led back before the menu came to tell of the league. Then it waits until the player returns.
  bool ShouldControllerRun() override {
    const int previous = ProfileObserver::PreviousLeagueIdx();
    // A negative previous index means that there is no earlier league to compare with. From 3 to 4
    // the popup is due. From 4 to 4, or from 4 down to 3, it isn't.
    return previous >= 0 && LeagueIndex() > previous;
  }
  InstructionPtr GetDefaultResult() override { return StateMachineInstruction::GoBack; }

 private:
  Task<> Prepare(EmptyPayloadType) override {
    // Clears the mark that ShouldControllerRun tests, so that the same rise isn't announced a
    // second time.
    ProfileObserver::ForgetPreviousLeague();
    Window->InitData();
    Listen(Window->OnContinueClick, [this] { End(GoTo<IRatingRewardState>(Services, RatingRewardPayload())); });
    // The number is the index into the config's list, which starts at 0: the fifth league is
    // reported as "reachLeague4".
    ZellAnalytics::EngagementEvent(Format("reachLeague{0}", LeagueIndex()));
    _observer->NewLeagueCollected(LeagueIndex());
    return CompletedTask();
  }
  bool CoversScene() const override { return false; }
  Task<> Hide() override {
    co_await WindowState::Hide();
    // The reset waits until the window is hidden, or the player would see the cards vanish and the
    // animation jump back. The window may be gone by the end of that wait, hence the check.
    if (Window) Window->ResetWindow();
  }

  const std::shared_ptr<INewLeagueCollectedObserver> _observer;
};

class NewLeaguePrioritization final : public Implements<IPrioritizingFeature> {
 public:
  explicit NewLeaguePrioritization(std::shared_ptr<Resolver> resolver) : _resolver(std::move(resolver)) {}

  std::string FeatureName() const override { return FeatureNames::newLeague; }
  // The state is registered as transient, so the one resolved here serves only to answer the
  // question. Its answer rests on the profile and not on its own fields, so it holds for any other
  // instance too. Null means that there is nothing to open.
  InstructionPtr TryGetStateMachineInstruction() override {
    return _resolver->Resolve<NewLeagueState>()->ShouldControllerRun() ? GoTo<NewLeagueState>(_resolver) : nullptr;
  }

 private:
  const std::shared_ptr<Resolver> _resolver;
};

}  // namespace

void RegisterLeagueReveal(ContainerBuilder& builder) {
  ComponentClasses::Register<NewLeagueUIWindow, ShardsRewardsWidget, ShardsRewardsTable>();
  // As a singleton it subscribes to itself once, in its constructor, and every transient
  // NewLeagueState raises the event of this same instance.
  builder.Register<NewLeagueCollectedObserver>(Lifetime::Singleton).AsImplementedInterfaces();
  builder.Register<NewLeagueState>(Lifetime::Transient);
  builder.Register<NewLeaguePrioritization>(Lifetime::Singleton).AsImplementedInterfaces();
}

}  // namespace game::reveals
