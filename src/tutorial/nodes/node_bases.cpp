/*
 * Lays the groundwork that the tutorial's nodes share. A window node loads the overlay through its
 * hold, acts on it if it came, and lets it go when the graph ends. The free functions wait for a
 * trigger, send a command to the running battle and look up a squad by its tag. Registration
 * starts with the triggers and goes on to the groups of nodes.
 */
#include "tutorial/nodes/node_bases.h"

#include "battle/views/view_helpers.h"
#include "framework/assets/view_loader.h"
#include "framework/locators/global_services.h"
#include "platform/lockstep/session.h"
#include "platform/tasks/frame_loop.h"
#include "simulation/scenario/tags.h"
#include "simulation/squads/squad.h"
#include "tutorial/triggers/battle_triggers.h"

namespace game::tutorial {

Task<Ref<ITutorialWindow>> WindowHold::Load(CancellationToken token) {
  const auto resources = New<ControllerResources>();
  // If loading throws, this goes out of scope and disposes of the resources.
  Subscription hold([resources] { resources->Dispose(); });
  const auto window =
      co_await GlobalServices::Get<ISharedViewLoader<ITutorialWindow>>()->Load(resources, std::move(token), nullptr);
  _resources = std::move(hold);  // only now, so that the overlay doesn't go when it is held already
  co_return window;
}

Task<> WindowNode::Run(CancellationToken token) {
  if (const auto window = co_await _window.Load(token)) co_await ActOnWindow(window, token);
}

Task<> WaitForTrigger(std::shared_ptr<GameTrigger> trigger, CancellationToken token) {
  // Shared, because the callback and the wait below both hold it, and either may outlive the
  // other.
  const auto hasFired = std::make_shared<bool>(false);
  trigger->AddCallbackHandler([hasFired](const std::any&) { *hasFired = true; });
  GameTriggersManager::Subscribe(trigger);
  const Subscription end([trigger] { GameTriggersManager::Unsubscribe(*trigger); });
  co_await WaitUntil([hasFired] { return *hasFired; }, token);
}

void SendToBattle(const lockstep::Command& command) {
  if (auto* const game = views::RunningGame()) game->SendCommand(command);
}

lockstep::EntityRef FindSquad(const std::string& tag) {
  // An empty tag finds nothing, without a look at the frame.
  if (const auto* const frame = tag.empty() ? nullptr : VerifiedFrame())
    for (auto [entity, squad, own] : frame->Filter<simulation::Squad, simulation::TutorialStringTag>())
      if (own.tag == tag) return entity;
  return {};
}

void RegisterNodes() {
  RegisterTriggers();
  RegisterEventNodes();
  RegisterGeneralNodes();
  RegisterWindowNodes();
  RegisterHudNodes();
  RegisterBattleNodes();
  RegisterSceneNodes();
  RegisterBlockerNodes();
}

}  // namespace game::tutorial
