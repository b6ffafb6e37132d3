// The screen of one nation: how far the player has come with it, and what its buildings can do.
#include <algorithm>

#include "features/collection/nation/building_group.h"
#include "features/collection/nation/nation.h"
#include "features/collection/nation/nation_info_button.h"
#include "features/collection/nation/nation_rewards.h"
#include "framework/feature_flags/feature_flags.h"
#include "framework/feature_flags/feature_names.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "meta/rules/card_collection.h"
#include "meta/rules/lists.h"
#include "meta/rules/nation_progress.h"
#include "meta/server/follow_profile.h"
#include "meta/server/meta_server.h"
#include "platform/animation/tween.h"
#include "platform/localisation/localisation.h"
#include "platform/scene/component_classes.h"
#include "platform/scene/template.h"
#include "platform/tasks/combine.h"
#include "protomodel/cards/deck.proto.h"
#include "protomodel/config/config.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "protomodel/progress/progress.proto.h"
#include "simulation/buildings/construction_type.h"
#include "ui/items/reward_card.h"
#include "ui/routes/card_states.h"
#include "ui/routes/progress_states.h"
#include "ui/states/overlay_state.h"
#include "ui/visual/visual_config.h"
#include "ui/widgets/progress_bars.h"
#include "ui/widgets/show_when_loaded.h"
#include "ui/windows/register_screen.h"

namespace game::collection {
namespace {

using protomodel::cards::Nation;
using simulation::ConstructionType;

// Naming the class here also declares it, so the logger can stand before the view's definition.
const LoggerOf<class NationInfoView> s_log;

// Initialize comes first, once for an opening, and hides the buildings. ShowProgress then fills in
// what depends on the profile and may be called again whenever that changes.
class INationInfoView : public Implements<IUISystem> {
 public:
  virtual void Initialize(Nation nation) = 0;
  virtual void ShowProgress(Nation nation, NationInfoButtonModel buttonModel) = 0;
};

// The nation's buildings in the deck, towers behind bunkers.
std::vector<std::string> BuildingsInDeck(Nation nation) {
  const auto config = MetaServer::Config();
  // The inventory is held for the whole walk, since the deck is looked up in it. The result has
  // its own copies of the ids.
  const auto inventory = MetaServer::Profile()->inventory.Hold();
  const auto deck = inventory ? inventory->GetCurrentNationDeck(nation) : nullptr;
  std::vector<std::string> found;
  // Without an inventory or a deck the list is empty, and ShowBuildings is left with the two
  // buildings that need no card.
  if (!deck) return found;
  // The outer loop over the types makes the order, and within a type the inventory's order counts,
  // not the deck's. Owned cards a (Infrastructure), b (Fortification) and c (Infrastructure), all
  // in the deck, come out as b, a, c.
  for (const auto type : {protomodel::cards::CardType::Fortification, protomodel::cards::CardType::Infrastructure})
    for (const auto& [id, owned] : inventory->cards)
      if (const auto& card = config->cards.Get(id);
          card && card->type == type && card->nation == nation && IsListed(id, deck->buildingIds))
        found.push_back(id);
  return found;
}

// The window keeps its building groups between updates and only adds to them. Texts and the
// progress bar change at once, while the buildings wait for their pictures.
class NationInfoView final : public RawLightUIWindow<NationInfoView>, public Implements<INationInfoView> {
 public:
  bool RunOutOfUiServiceHistory() const override { return true; }

  void Initialize(Nation nation) override {
    if (auto* const look = VisualConfigProvider::NationResourcesConfig().TryGetResource(nation)) {
      _titleText->SetText(Translate(look->nameLocKey));
      // The portrait loads on its own, so nothing else on the screen waits for it.
      ShowWhenLoaded(_generalAvatar, look->NationInfoForegroundRef.LoadAsync(), _generalAvatarFadeInSeconds).Forget();
    } else {
      s_log.Error("Unable to find visual settings for nation: {0}", nation);
    }
    const auto& experience = MetaServer::Config()->experienceSettings.OrEmpty();
    _descriptionText->SetText(
        TranslateWith("Nations/INFO_DESCRIPTION", experience.cardSubLevelUpExp, experience.cardLevelUpExp));
    // A fade still running would write its own alpha over the 0 set next.
    Tween::KillAll(_buildingsFadeGroup);
    _buildingsFadeGroup->SetAlpha(0);  // The buildings come with the progress.
  }

  void ShowProgress(Nation nation, NationInfoButtonModel buttonModel) override {
    ShowExperience(nation);
    ShowNextRewards(nation);
    _nationInfoButton->Init(std::move(buttonModel));
    // The rest of the progress is on screen by now and doesn't wait for the buildings.
    ShowBuildings(nation).Forget();
  }

  void Visit(Fields& fields) override {
    UIWindow::Visit(fields);
    fields("_generalAvatar", _generalAvatar);
    fields("_generalAvatarFadeInSeconds", _generalAvatarFadeInSeconds);
    fields("_titleText", _titleText);
    fields("_levelText", _levelText);
    fields("_experienceText", _experienceText);
    fields("_descriptionText", _descriptionText);
    fields("_experienceProgressBar", _experienceProgressBar);
    fields("_nationInfoButton", _nationInfoButton);
    fields("_nextLevelRewardsGroup", _nextLevelRewardsGroup);
    fields("_nextLevelRewards", _nextLevelRewards);
    fields("_buildingContainer", _buildingContainer);
    fields("_buildingsFadeGroup", _buildingsFadeGroup, "_buildingContainer");
    fields("_buildingsFadeGroupFadeTimeSeconds", _buildingsFadeGroupFadeTimeSeconds);
    fields("_buildingGroup", _buildingGroup, "_buildingContainer/");
  }

 private:
  void ShowExperience(Nation nation) {
    const auto progress = NationProgress::Of(MetaServer::Profile()->ExperienceByNation(nation), *MetaServer::Config());
    _levelText->SetText(TranslateWith("Nations/TOOLTIP_NATION_LEVEL_TITLE", std::max(progress.level, 1)));
    // A target of 0 leaves nothing to count towards, so the text with the two amounts is hidden.
    SetVisible(_experienceText, progress.target > 0);
    _experienceText->SetText(TranslateWith("Nations/EXP_PARAMETRIZED", progress.current, progress.target));
    _experienceProgressBar->SetValueImmediate(progress.Part());
  }

  void ShowNextRewards(Nation nation) {
    const auto rewards = NextNationRewards(nation);
    SetVisible(_nextLevelRewardsGroup, !rewards.empty());
    // The loop runs over the cards of the scene, not over the rewards. With four cards and two
    // rewards, cards 0 and 1 are filled and 2 and 3 hidden; rewards beyond the last card aren't
    // shown.
    for (std::size_t i = 0; i < _nextLevelRewards.size(); ++i) {
      SetVisible(_nextLevelRewards[i], i < rewards.size());
      if (i < rewards.size()) _nextLevelRewards[i]->Initialize(rewards[i], true, false);
    }
  }

  // The buildings appear together, when all their pictures are there.
  Task<> ShowBuildings(Nation nation) {
    // A profile change can start this again while an earlier run still waits for pictures, so each
    // run has a load of its own to ask about later.
    const auto load = _buildingsLoad.Begin(DestroyToken());
    const auto cards = BuildingsInDeck(nation);
    // The group from the scene is both the first one shown and the template for the others.
    if (_groups.empty()) _groups.push_back(_buildingGroup);
    // The 2 stands for the headquarters and its fortification, which need no card. Three cards
    // make five groups. If one card is left later, the last two groups are hidden and kept for
    // reuse.
    while (_groups.size() < cards.size() + 2)
      _groups.push_back(Instantiate(_buildingGroup, _buildingContainer->GetTransform()));
    for (std::size_t i = 0; i < _groups.size(); ++i) SetVisible(_groups[i], i < cards.size() + 2);
    std::vector<Task<>> pictures;
    pictures.push_back(_groups[0]->Initialize(nation, ConstructionType::Headquarters));
    pictures.push_back(_groups[1]->Initialize(nation, ConstructionType::HQFortification));
    // Cards begin behind the two fixed groups, so card 0 goes to group 2.
    for (std::size_t i = 0; i < cards.size(); ++i) pictures.push_back(_groups[i + 2]->Initialize(nation, cards[i]));
    const auto all = WhenAll(std::move(pictures));
    co_await all.Ended();
    // A cancelled run must not fade in groups that another run may be filling.
    if (load.IsCancelled()) co_return;
    // After a later profile change the alpha is normally 1 already, as only Initialize sets it
    // back to 0.
    FadeTo(_buildingsFadeGroup, 1, _buildingsFadeGroupFadeTimeSeconds);
    co_await all;  // A picture that is missing is told, but hides nothing.
  }

  Ref<Image> _generalAvatar;
  float _generalAvatarFadeInSeconds = 0.5f;
  Ref<Label> _titleText;
  Ref<Label> _levelText;
  Ref<Label> _experienceText;
  Ref<Label> _descriptionText;
  Ref<ProgressBar> _experienceProgressBar;
  Ref<NationInfoButtonView> _nationInfoButton;
  Ref<GameObject> _nextLevelRewardsGroup;
  // Their number limits how many rewards can be seen.
  std::vector<Ref<UIRewardCard>> _nextLevelRewards;
  Ref<RectTransform> _buildingContainer;
  Ref<CanvasGroup> _buildingsFadeGroup;
  float _buildingsFadeGroupFadeTimeSeconds = 0.5f;
  Ref<NationInfoBuildingGroup> _buildingGroup;  // the first of the groups
  // Index 0 is the headquarters, 1 its fortification, and the deck's cards follow from 2 on.
  std::vector<Ref<NationInfoBuildingGroup>> _groups;
  LatestLoad _buildingsLoad;
};

// Opens the window only while its feature flag is on, and connects it to the profile and to the
// rating reward screen. The window itself knows nothing of where its button leads.
class NationInfoState final : public OverlayState<INationInfoView, INationInfoState> {
 public:
  NationInfoState(std::shared_ptr<Resolver> resolver, std::shared_ptr<IFeatureFlags> flags)
      : OverlayState(std::move(resolver)), _flags(std::move(flags)) {}

 private:
  bool CanShow(const Nation& /*nation*/) override {
    return _flags->IsActive(FeatureNames::featureNationInfoWindowEnabled);
  }
  Task<> Prepare(Nation nation) override {
    // This has to come before ShowProgress, because it makes the buildings transparent and
    // ShowProgress starts the load that fades them in.
    Window->Initialize(nation);
    ShowProgress(nation);
    // From here on, profile changes run ShowProgress again, but not Initialize, so the buildings
    // aren't hidden again in between.
    Hold(FollowProfile(this, [this, nation] { ShowProgress(nation); }));
    return CompletedTask();
  }
  void ShowProgress(Nation nation) {
    // Level and reward count are read afresh at each call, so the button follows rewards that have
    // been taken. The callback has its own copy of the nation, since it's called long after this
    // returns.
    Window->ShowProgress(nation, {[this, nation] { GoToRatingReward(nation); },
                                  MetaServer::Profile()->LevelByNation(nation), ReadyNationRewards(nation)});
  }

  void GoToRatingReward(Nation nation) {
    // The fund is looked up at the click, not when the button was set up.
    End(GoTo<IRatingRewardState>(Services, {.growthFundId = FirstNationFund(nation)}));
  }

  const std::shared_ptr<IFeatureFlags> _flags;
};

}  // namespace

void RegisterNation(ContainerBuilder& builder) {
  ComponentClasses::Register<NationInfoButtonView, NationInfoBuildingGroup, NationInfoBuildingParameter>();
  RegisterScreen<NationInfoState, NationInfoView, INationInfoView>(builder);
}

}  // namespace game::collection
