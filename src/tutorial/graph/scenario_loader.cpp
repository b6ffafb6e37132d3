/*
 * Starts the battle of a tutorial scenario or the graph of a mission, and registers the tutorial's
 * parts. For a scenario, control goes from the map's settings to the battle launcher, then waits
 * for the graphs to load, and ends with the event that sets them going. A mission launches no
 * battle here: its flow graph gets an object of its own once the mission hub is ready.
 */
#include <algorithm>

#include "battle/launch/map_launch_settings.h"
#include "battle/launch/new_tutorial_battle_launcher.h"
#include "battle/views/view_helpers.h"
#include "platform/assets/asset_types.h"
#include "platform/core/container.h"
#include "platform/scene/component_classes.h"
#include "platform/scene/scenes.h"
#include "platform/tasks/frame_loop.h"
#include "services/guidance/tutorial_controller.h"
#include "services/guidance/tutorial_facade.h"
#include "services/guidance/tutorials_config.h"
#include "tutorial/bootcamp/bootcamp_widget.h"
#include "tutorial/graph/graph_hosts.h"
#include "tutorial/graph/meta_tutorial_controller.h"
#include "tutorial/graph/registration.h"
#include "tutorial/nodes/node_bases.h"
#include "tutorial/steps/step_runner.h"
#include "tutorial/triggers/battle_triggers.h"
#include "tutorial/ui/info_panels.h"
#include "tutorial/ui/mission_hub_element.h"
#include "tutorial/ui/tutorial_ui_steps.h"
#include "tutorial/ui/tutorial_window.h"

namespace game::tutorial {
namespace {

class TutorialLoadingHelper final : public Implements<ITutorialScenarioLoader> {
 public:
  explicit TutorialLoadingHelper(std::shared_ptr<launch::INewTutorialBattleLauncher> launcher)
      : _launcher(std::move(launcher)) {}

  Task<> LoadScenario(Ref<TutorialScenario> scenario, int index, bool isSoftTutorial) override {
    const auto settings = Assets::Load<launch::MapLaunchSettings>(scenario->Settings);
    const auto map = co_await settings;
    // Subscribed before the launch, or the launcher's event could pass unheard. The local variable
    // holds the subscription, so it ends with this coroutine and a later launch does not create
    // the activators twice.
    const auto activators = _launcher->OnTutorialLoaded.Subscribe(
        [] { GameObject::Create("TriggerActivators")->AddComponent<AllTriggerActivators>(); });
    co_await _launcher->StartAlternativeTutorial({.MapSettings = *map,
                                                  .TutorialBattleId = scenario->BattleId,
                                                  .ScenarioNumber = index,
                                                  .IsSoftTutorial = isSoftTutorial,
                                                  .ChapterName = scenario->ChapterName});
    if (!views::RunningGame()) co_return;  // the launch was refused, and has led back to the lobby

    // A graph that is still loading would miss the event raised below, so no runner in the scenes
    // may be loading any more. If there are no runners, the condition holds at once.
    co_await WaitUntil([] {
      return std::ranges::none_of(Scenes::FindComponents<graph::GraphRunner>(),
                                  [](const auto& runner) { return runner->IsLoading(); });
    });
    graph::GraphEvents::Raise("StartTutorial");
    // This data is optional, and is activated only after the graphs have had their event.
    if (scenario->OldTutorialStartData)
      TutorialController::Instance()->ActivateTutorial(scenario->OldTutorialStartData, true);
  }

  Task<> LoadMission(std::string graph) override {
    // Awaited before the graph's object exists, so the graph cannot begin while the hub is still
    // being set up.
    co_await MissionHub::Instance()->Init();
    const auto host = GameObject::Create("MissionController")->AddComponent<FlowGraphHost>();
    // The empty token means that nobody cancels this load. A graph with states is refused by
    // FlowGraphHost with an error in the log, and the mission's object then stays without a
    // running graph.
    co_await host->StartGraph(std::move(graph), {});
  }

 private:
  const std::shared_ptr<launch::INewTutorialBattleLauncher> _launcher;
};

}  // namespace

void RegisterTutorial(ContainerBuilder& builder) {
  graph::RegisterGraphClasses();
  RegisterNodes();
  RegisterInfoPanels();
  RegisterTutorialSteps();
  RegisterTutorialWindow(builder);
  RegisterBootcamp(builder);
  RegisterSteps(builder);
  ComponentClasses::Register<TutorialScenarioCleaner>();
  AssetTypes::Register<launch::MapLaunchSettings>();
  builder.Register<TutorialLoadingHelper>(Lifetime::Singleton).AsImplementedInterfaces();
  // A single instance matters here: the current tutorial, its host and its listeners are fields of
  // the controller, and a second one would not know what the first is running.
  builder.Register<MetaTutorialController>(Lifetime::Singleton).AsImplementedInterfaces();
}

}  // namespace game::tutorial
