/*
 * Answers the needs that depend on the state of the client: the tutorial, settings, windows,
 * scenes and what is selected in a battle. RegisterClientNeeds gives the need checker a table that
 * leads from a need type to its check. A check gets the need and a NeedParam, which is null when
 * no event came with the question; several checks answer from the event if there is one and look
 * at the live state otherwise. Most of them invert their result through isNot, but some return
 * false outright when the thing they look at is missing.
 */
#include "features/lobby/client_needs.h"

#include <algorithm>

#include "battle/contracts/battle_input.h"
#include "battle/contracts/battle_mode_provider.h"
#include "battle/views/building_view.h"
#include "battle/views/squad_view.h"
#include "features/lobby/main_menu/meta_main_ui_window.h"
#include "framework/locators/find_service.h"
#include "meta/needs/checkable_needs.h"
#include "meta/server/meta_server.h"
#include "platform/core/id_hash.h"
#include "platform/lockstep/math/floating.h"
#include "platform/lockstep_view/entity_view.h"
#include "platform/scene/scenes.h"
#include "protomodel/player/profile.h"
#include "services/guidance/tutorial_controller.h"
#include "services/scenes/scene_names.h"
#include "services/settings/settings_controller.h"
#include "simulation/combat/entity_filter_checker.h"
#include "simulation/scenario/need_checker.h"
#include "simulation/squads/squad_data.h"
#include "simulation/squads/squad_lookup.h"
#include "simulation/squads/unit.h"
#include "ui/guidance/need_value_source.h"
#include "ui/windows/ui_object.h"
#include "ui/windows/ui_service.h"

namespace game::lobby {
namespace {

using simulation::Need;
using simulation::NeedType;

// The tutorial

bool CheckTutorialPassed(const Need& need, const NeedParam*) {
  // Comparing with isNot inverts the answer: a completed tutorial gives true when isNot is false,
  // and false when it is true. Other checks here use the same form.
  return TutorialController::IsCompleted(need.tutorialId, true) != need.isNot;
}

bool CheckAllTutorialsCompleted(const Need& need, const NeedParam*) {
  return TutorialController::IsAllTutorialsCompleted() != need.isNot;
}

// The flag to read is a template argument, so that each instantiation has the plain signature that
// the table in RegisterClientNeeds takes.
template <bool (TutorialController::*IsEnabled)() const>
bool CheckTutorialFlag(const Need& need, const NeedParam*) {
  const auto tutorial = TutorialController::Instance();
  // Without a controller the flag counts as off, so a need with isNot set holds then.
  return (tutorial && (*tutorial.*IsEnabled)()) != need.isNot;
}

bool CheckTimeSinceLastStep(const Need& need, const NeedParam*) {
  const auto tutorial = TutorialController::Instance();
  // Without a controller there is no last step to count from, so the need fails whatever isNot
  // says.
  if (!tutorial) return false;
  const auto passed = GameTime::SinceStart() - tutorial->LastStepPassedSimulationTime;
  const auto milliseconds = std::chrono::duration_cast<std::chrono::milliseconds>(passed).count();
  // The raw value has 16 fractional bits. Shifting before the division keeps the parts of a
  // second: 1500 ms give 98304000 / 1000 = 98304, which is 1.5 s. Dividing first would leave 1 s.
  return CompareFPValue(need, lockstep::FP::FromRaw((milliseconds << 16) / 1000));
}

bool CheckCheckpointPassed(const Need& need, const NeedParam* param) {
  // The event carries the checkpoint as a hash, so the need's name is hashed for the comparison.
  // The profile isn't consulted in this case.
  if (param) return (IdHash(need.stringValue) == param->value) != need.isNot;
  const auto tutorial = TutorialController::Instance();
  const bool isSaved =
      std::ranges::count(MetaServer::Profile()->clientInfo.OrEmpty().passedTutorialCheckpoints, need.stringValue) > 0;
  // Either source is enough: a checkpoint that the controller knows counts even if the profile
  // doesn't list it.
  return (isSaved || (tutorial && tutorial->HasTutorialCheckpoint(need.stringValue))) != need.isNot;
}

bool CheckIsChapterBattle(const Need& need, const NeedParam*) {
  const auto mode = FindService<battle::IBattleModeProvider>();
  return (mode && mode->IsTutorialBattle() && !mode->IsSoftTutorial) != need.isNot;
}

// The interface

bool CheckTapMode(const Need& need, const NeedParam*) {
  // All bits of need.tapMode have to be set in the setting. For a need of 3, a setting of 1 gives
  // 1 and fails, while 3 passes. A need of 0 matches every setting.
  return ((static_cast<int>(SettingsController::TapModeType()) & need.tapMode) == need.tapMode) != need.isNot;
}

bool CheckUIElementActive(const Need& need, const NeedParam* param) {
  // Only an event about this very element answers at once. One about another element falls through
  // to the state of the object itself.
  if (param && param->value == need.elementId) return param->value2 == 1;
  const auto element = UIService::TryGetUIObject(UIElementId{need.elementId});
  return (element && element->GetGameObject()->IsActiveInHierarchy()) != need.isNot;
}

bool CheckLobbyLoaded(const Need& need, const NeedParam* param) {
  // The arrival of an event is enough, whatever it holds. The window is looked up only without
  // one.
  return (param || UIService::TryGetLoadedWindow<MetaMainUIWindow>()) != need.isNot;
}

// Compares what the event says or, without one, what the window shows. The need doesn't hold while that isn't loaded.
bool CheckWindowValue(std::string_view windowClass, int wanted, const Need& need, const NeedParam* param) {
  if (param) return (param->value == wanted) != need.isNot;
  const auto window = UIService::TryGetLoadedWindow(ClassReference(windowClass).Get());
  const auto source = window ? window->GetComponentInChildren<INeedValueSource>(true) : nullptr;
  return source && (source->NeedValue() == wanted) != need.isNot;
}

bool CheckShopGroupSelected(const Need& need, const NeedParam* param) {
  return CheckWindowValue("ShopUIWindow", need.shopGroup, need, param);
}

bool CheckLootboxRewardState(const Need& need, const NeedParam* param) {
  return CheckWindowValue("LootboxRewardUIWindow", need.showingState, need, param);
}

// Scenes, which needs name by their place in this list

constexpr std::string_view kScenesByIndex[] = {SceneName::Init, SceneName::UnitsShow, SceneName::Lootbox};

// The index comes from the data of a need, so a value outside the list has to end in null and not
// in a read past the array: 2 gives Lootbox, while -1 and 3 give null.
Ref<GameObject> LoadedScene(int index) {
  return index >= 0 && index < std::ssize(kScenesByIndex) ? Scenes::Find(kScenesByIndex[index]) : nullptr;
}

bool IsSceneActive(const Need& need, const NeedParam*) {
  return (LoadedScene(need.value) == Scenes::Active()) != need.isNot;
}

bool IsSceneLoaded(const Need& need, const NeedParam*) {
  return static_cast<bool>(LoadedScene(need.value)) != need.isNot;
}

// What the player has selected in a battle

bool CheckUnitsSelected(const Need& need, const NeedParam* param) {
  // Answers from the event alone, so param must not be null here.
  const auto squad = param->entityView ? param->entityView->As<views::SquadView>() : nullptr;
  return squad && squad->Conf() && squad->Conf()->Id() == need.squadData.id;
}

bool CheckBuildingSelected(const Need& need, const NeedParam* param) {
  // A null view is no match, so this can run over the views of an event and the current selection
  // alike.
  const auto isIt = [&](Ref<lockstep::EntityView> view) { return view && view->AssetGuid() == need.view; };
  if (param) return isIt(param->entityView) || std::ranges::any_of(param->entityViews, isIt);
  const auto input = FindService<battle::IBattleInput>();
  return input && isIt(input->SelectedBuilding());
}

bool CheckSquadSelected(const Need& need, const NeedParam* param) {
  const auto battle = LocalBattle::Current();
  if (!battle) return false;
  const auto& frame = battle->frame;
  const bool hasUnitType = need.unitType != simulation::UnitType::NoType;
  const auto passesFilters = [&](lockstep::EntityRef squad) {
    // A need without filters accepts every squad.
    return need.entityFiltersOr.empty() || CheckFilters(frame, squad, need.entityFiltersOr);
  };
  if (param) {
    const auto* const card = frame.Get<simulation::MetaInfo>(param->entityRef);
    // A wanted unit type is compared with the value of the event, and the card then plays no part.
    // Without one the card decides, and a squad that has no MetaInfo passes.
    const bool matches =
        hasUnitType ? MatchesUnitType(need, param->value) : !card || MatchesCard(need, card->idHashcode);
    return battle->IsMeant(need, param->playerRef) && matches && passesFilters(param->entityRef);
  }
  const auto input = FindService<battle::IBattleInput>();
  // Without an event there is just the selection in this client's input to look at, so the need
  // has to be about myPlayer. One fitting squad is enough.
  return need.myPlayer && input && std::ranges::any_of(input->SelectedSquads(), [&](Ref<views::SquadView> view) {
           const auto squad = view ? view->Entity() : lockstep::EntityRef();
           const auto* const data = simulation::SquadDataOf(frame, squad);
           const auto* const card = frame.Get<simulation::MetaInfo>(squad);
           const bool hasCard = !need.metaConnector.IsNone();
           // Has to come before the match below, which dereferences both pointers.
           if (!data || (hasCard && !card)) return false;
           // With both a card and a unit type in the need, either one will do. With a card alone
           // the second part is false, so the card must match. With neither it is true, and the
           // filters decide.
           const bool matches = (hasCard && MatchesCard(need, card->idHashcode)) ||
                                (hasUnitType ? data->UnitType == need.unitType : !hasCard);
           return matches && passesFilters(squad);
         });
}

}  // namespace

// The checks above are local to this file and reached only through this table, so a new one needs
// its own row here.
void RegisterClientNeeds() {
  EngineNeedChecker::Register({
      {NeedType::TutorialPassed, &CheckTutorialPassed},
      {NeedType::AllTutorialsCompleted, &CheckAllTutorialsCompleted},
      {NeedType::IsNewTutorialEnabled, &CheckTutorialFlag<&TutorialController::IsNewTutorialEnabled>},
      {NeedType::IsNewMetaTutorialEnabled, &CheckTutorialFlag<&TutorialController::IsNewMetaTutorialEnabled>},
      {NeedType::SimulationTimePassedSinceLastTutorialStep, &CheckTimeSinceLastStep},
      {NeedType::TutorialCheckpointPassed, &CheckCheckpointPassed},
      {NeedType::IsChapterBattle, &CheckIsChapterBattle},
      {NeedType::TapModeChecker, &CheckTapMode},
      {NeedType::UIElementActive, &CheckUIElementActive},
      {NeedType::LobbyLoaded, &CheckLobbyLoaded},
      {NeedType::ShopGroupSelected, &CheckShopGroupSelected},
      {NeedType::LootboxRewardWidgetStateChanged, &CheckLootboxRewardState},
      // These two are crossed on purpose: authored needs rely on it.
      {NeedType::SceneLoaded, &IsSceneActive},
      {NeedType::SceneActive, &IsSceneLoaded},
      {.needType = NeedType::UnitsSelected, .Check = &CheckUnitsSelected, .IsInstantNeed = true},
      {NeedType::BuildingSelected, &CheckBuildingSelected},
      {NeedType::SquadSelected, &CheckSquadSelected},
  });
}

}  // namespace game::lobby
