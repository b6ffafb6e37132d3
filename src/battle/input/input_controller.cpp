/*
 * Sets up a battle's input on waking, offers it as battle services and turns tap events into
 * commands or tap processing, depending on the input state. The parts share one InputComponents,
 * which exists from OnWake on, so the accessors must not be used earlier. Squads and groups
 * outlast a resync: KeepSquads stores their entities, OnResynced takes that store, and SelectAgain
 * finds the views a frame later. OnDestroy withdraws the services and ends the subscriptions.
 */
#include "battle/input/input_controller.h"

#include <utility>

#include "battle/contracts/battle_objects_container.h"
#include "battle/input/selection_listeners.h"
#include "battle/input/standalone_input_controller.h"
#include "battle/input/tap_processors.h"
#include "battle/input/touch_controller.h"
#include "battle/views/pooled_entity_view_updater.h"
#include "battle/views/squad_view.h"
#include "framework/locators/find_service.h"
#include "framework/locators/global_services.h"
#include "platform/assets/asset_types.h"
#include "platform/lockstep_view/session_runner.h"
#include "platform/scene/component_classes.h"
#include "platform/scene/game_object.h"
#include "platform/tasks/frame_loop.h"
#include "platform/world/collider.h"
#include "ui/input/input_actions.h"

namespace game::input {

std::shared_ptr<InputController> InputController::Find() { return FindService<InputController>(); }

bool InputController::IsFieldBusy() const { return _touchController->IsFieldBusy(); }

void InputController::Visit(Fields& fields) {
  fields("_standaloneInputControllerConfig", _standaloneInputControllerConfig);
}

void InputController::OnWake() {
  // Bus() dereferences this pointer, so it has to be set before anything asks for the bus.
  _dispatcher = GlobalServices::Get<battle::InputEventBus>();
  Subscribe<battle::SingleTapEvent>(this, &InputController::OnSingleTap);
  Subscribe<battle::DoubleTapEvent>(this, &InputController::OnDoubleTap);
  _components.emplace(*_dispatcher, *componentsBlocker, BattleServices::Get<battle::BattleObjectsContainer>());
  Subscribe<battle::SquadSelectionChangedEvent>(this, &InputController::OnSelectionChanged);
  lockstep::SessionRunner::Events()->resynced.Subscribe(this, &InputController::OnResynced);
  _touchController = New<TouchController>(*_dispatcher, *componentsBlocker);
  _squadsSelectionController = New<SquadsSelectionController>(*_components);

  BattleServices::Register(SharedOf(this));
  BattleServices::Register<IBattleInput>(SharedOf(this));
  BattleServices::Register(_components->actions);
  BattleServices::Register(componentsBlocker);
  BattleServices::Register<InputsBlocker>(componentsBlocker);
  // Without the standalone controller its pointer stays null, and OnDestroy tests that before it
  // withdraws the two services registered below.
  if (!StandaloneInputController::IsEnabled()) return;
  _standaloneInputController = New<StandaloneInputController>(*_components, GlobalServices::Get<InputActions>(),
                                                              *_standaloneInputControllerConfig);
  BattleServices::Register(_standaloneInputController);
  BattleServices::Register<battle::IDesktopInput>(_standaloneInputController);
}

// The services may be those of the next battle already.
void InputController::OnDestroy() {
  if (Find().get() == this) {
    BattleServices::Unregister<InputController>();
    BattleServices::Unregister<IBattleInput>();
    BattleServices::Unregister<battle::CurrentActions>();
    BattleServices::Unregister<InputComponentsBlocker>();
    BattleServices::Unregister<InputsBlocker>();
    if (_standaloneInputController) {
      BattleServices::Unregister<StandaloneInputController>();
      BattleServices::Unregister<battle::IDesktopInput>();
    }
  }
  if (_standaloneInputController) _standaloneInputController->Dispose();
  _touchController = nullptr;
  UnsubscribeListener(_squadsSelectionController.get());
  UnsubscribeListener(this);
}

void InputController::KeepSquads() {
  // The first snapshot stays until OnResynced takes it; a second call before that must not
  // overwrite it.
  if (_kept) return;  // The battle hasn't gone on since.
  const auto entitiesOf = [](const std::vector<SquadRef>& squads) {
    std::vector<lockstep::EntityRef> entities;
    // Empty references are skipped. Entities are kept instead of views because SelectAgain looks
    // the views up anew.
    for (const auto squad : squads)
      if (squad) entities.push_back(squad->Entity());
    return entities;
  };
  _kept = {.selected = entitiesOf(SelectedSquads())};
  // Empty groups are stored as well, since the position in this list is the group's number later.
  for (const auto& group : Groups()) _kept->groups.push_back(entitiesOf(group.Squads()));
}

void InputController::OnResynced(lockstep::Session& /*game*/) {
  // The exchange empties _kept at once, so the next KeepSquads takes a fresh snapshot. The
  // coroutine gets its own copy, as it runs on after this call has returned.
  if (_kept) SelectAgain(*std::exchange(_kept, std::nullopt)).Forget();
}

// By the next frame the HUD knows the new views, too.
Task<> InputController::SelectAgain(KeptSquads squads) {
  co_await NextFrame(DestroyToken());
  const auto views = FindService<views::PooledEntityViewUpdater>();
  if (!views) co_return;
  const auto forEach = [&](const std::vector<lockstep::EntityRef>& entities, const auto& action) {
    for (const auto entity : entities)
      if (const auto squad = views->GetView<views::SquadView>(entity)) action(squad);
  };
  for (int index = 0; const auto& group : squads.groups) {
    forEach(group, [&](SquadRef squad) { _components->groupDispatcher.AddToGroup(index, {&squad, 1}); });
    // The index also advances past a group whose squads are gone, so the third group comes back as
    // the third.
    ++index;
  }
  // If something has been selected during the frame of waiting, that selection stands.
  if (SelectedSquads().empty())
    forEach(squads.selected, [&](SquadRef squad) { _components->selector.Select(squad, true, true, true); });
}

// The event comes with every squad that dies, also with an enemy's.
void InputController::OnSelectionChanged(const battle::SquadSelectionChangedEvent& event) {
  // Stores the new list and compares it with the old one. After {A, B}, another {A, B} tells the
  // actions nothing, while {A} does.
  if (std::exchange(_lastSelection, event.views) != event.views) _components->actions->OnSelectionChanged();
}

void InputController::OnSingleTap(const battle::SingleTapEvent& event) {
  // The first two states need just the point on the ground. The other two look at what was hit, so
  // the event must carry a collider there.
  switch (CurrentState()) {
    case InputState::ChoosingArea: return ExecuteCommand(AttackOnAreaInputCommand{event.point});
    case InputState::SettingRallyPoint: return ExecuteCommand(PlaceRallyPointInputCommand{event.point});
    case InputState::Default:
    case InputState::RectSquadsSelection:
      return TapProcessors(*_components)
          .ProcessSingleTap({event.hitCollider, event.point}, event.hitCollider->GetGameObject()->Tag);
  }
}

void InputController::OnDoubleTap(const battle::DoubleTapEvent& event) {
  // The input state isn't consulted here, unlike with a single tap.
  TapProcessors(*_components)
      .ProcessDoubleTap({event.hitCollider, event.point}, event.hitCollider->GetGameObject()->Tag);
}

void RegisterInputClasses() {
  ComponentClasses::Register<InputController, ForbiddedInputListener, SelectFreshUnitRecruit>();
  AssetTypes::Register<StandaloneInputControllerConfig>();
}

}  // namespace game::input
