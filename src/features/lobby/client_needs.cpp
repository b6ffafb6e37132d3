#include "features/lobby/client_needs.h"

#include <algorithm>

#include "battle/contracts/battle_mode_provider.h"
#include "features/lobby/main_menu/meta_main_ui_window.h"
#include "framework/locators/battle_services.h"
#include "meta/needs/checkable_needs.h"
#include "meta/server/meta_server.h"
#include "platform/core/id_hash.h"
#include "platform/lockstep/math/floating.h"
#include "platform/scene/scenes.h"
#include "protomodel/player/profile.h"
#include "services/guidance/tutorial_controller.h"
#include "services/scenes/scene_names.h"
#include "services/settings/settings_controller.h"
#include "simulation/scenario/need_checker.h"
#include "ui/guidance/need_value_source.h"
#include "ui/windows/ui_object.h"
#include "ui/windows/ui_service.h"

namespace game::lobby {
namespace {

using simulation::Need;
using simulation::NeedType;

// --- The tutorial

bool CheckTutorialPassed(const Need& need, const NeedParam*) {
  return TutorialController::IsCompleted(need.tutorialId, true) != need.isNot;
}

bool CheckAllTutorialsCompleted(const Need& need, const NeedParam*) {
  return TutorialController::IsAllTutorialsCompleted() != need.isNot;
}

template <bool (TutorialController::*IsEnabled)() const>
bool CheckTutorialFlag(const Need& need, const NeedParam*) {
  const auto tutorial = TutorialController::Instance();
  return (tutorial && (*tutorial.*IsEnabled)()) != need.isNot;
}

bool CheckTimeSinceLastStep(const Need& need, const NeedParam*) {
  const auto tutorial = TutorialController::Instance();
  if (!tutorial) return false;
  const auto passed = GameTime::RealSinceStart() - tutorial->LastStepPassedSimulationTime;
  const auto milliseconds = std::chrono::duration_cast<std::chrono::milliseconds>(passed).count();
  return CompareFPValue(need, lockstep::FP::FromRaw((milliseconds << 16) / 1000));
}

bool CheckCheckpointPassed(const Need& need, const NeedParam* param) {
  if (param) return (IdHash(need.stringValue) == param->value) != need.isNot;
  const auto tutorial = TutorialController::Instance();
  const bool isSaved =
      std::ranges::count(MetaServer::Profile()->clientInfo.OrEmpty().passedTutorialCheckpoints, need.stringValue) > 0;
  return (isSaved || (tutorial && tutorial->HasTutorialCheckpoint(need.stringValue))) != need.isNot;
}

bool CheckIsChapterBattle(const Need& need, const NeedParam*) {
  std::shared_ptr<battle::IBattleModeProvider> mode;
  return (BattleServices::TryGet(mode) && mode->IsTutorialBattle() && !mode->IsSoftTutorial) != need.isNot;
}

// --- The interface

bool CheckTapMode(const Need& need, const NeedParam*) {
  return ((static_cast<int>(SettingsController::TapModeType()) & need.tapMode) == need.tapMode) != need.isNot;
}

bool CheckUIElementActive(const Need& need, const NeedParam* param) {
  if (param && param->value == need.elementId) return param->value2 == 1;
  const auto element = UIService::TryGetUIObject(UIElementId{need.elementId});
  return (element && element->GetGameObject()->IsActiveInHierarchy()) != need.isNot;
}

bool CheckLobbyLoaded(const Need& need, const NeedParam* param) {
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

// --- Scenes, which needs name by their place in this list

constexpr std::string_view kScenesByIndex[] = {SceneName::Init, SceneName::UnitsShow, SceneName::Lootbox};

Ref<GameObject> LoadedScene(int index) {
  return index >= 0 && index < std::ssize(kScenesByIndex) ? Scenes::Find(kScenesByIndex[index]) : nullptr;
}

bool IsSceneActive(const Need& need, const NeedParam*) {
  return (LoadedScene(need.value) == Scenes::Active()) != need.isNot;
}

bool IsSceneLoaded(const Need& need, const NeedParam*) {
  return static_cast<bool>(LoadedScene(need.value)) != need.isNot;
}

}  // namespace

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
  });
}

}  // namespace game::lobby
