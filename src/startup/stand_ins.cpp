/*
 * Gives the client a minimal lobby. The state runs the scene loader, puts up an empty screen that
 * shows the version, hides the loading screen and then waits for the first request to change
 * state, which becomes its result.
 */
#include "startup/stand_ins.h"

#include "framework/controllers_tree/controller_registration.h"
#include "framework/locators/global_services.h"
#include "platform/assets/assets.h"
#include "platform/device/application.h"
#include "platform/tasks/combine.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/label.h"
#include "services/scenes/scene_loader.h"
#include "ui/popups/loading_screen.h"
#include "ui/routes/legacy_state_switcher.h"

namespace game {

Task<InstructionPtr> RootLobbyState::Execute(ResourcesPtr resources, ChildrenPtr, CancellationToken token) {
  co_await SceneLoader::Instance().Execute();
  const auto screen = co_await Assets::Instantiate("Screens/EmptyScreen");
  // Ties the screen to the state's resources, so it goes when they are released, also after a
  // cancellation.
  resources->Attach([screen] { Destroy(screen); });
  UIServiceCritical::Hide<LoadingScreenMainUIWindowCritical>(true).Forget();
  // Declared before the subscription, whose handler holds a reference to it. Locals end in reverse
  // order, so the handler is gone first.
  TaskCompletionSource<InstructionPtr> next;
  const auto requests = GlobalServices::Get<ILegacyStateSwitcherObserver>()->OnStateRequested.Subscribe(
      [&next](const InstructionPtr& request) { next.TrySetResult(request->NestedInstruction()); });
  co_return co_await WithCancellation(next.Task(), token);
}

void EmptyScreen::OnWake() { _version->SetText("Version " + Application::Version()); }

void RegisterStandIns(ContainerBuilder& builder) { RegisterController<RootLobbyState>(builder); }

}  // namespace game
