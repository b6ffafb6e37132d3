#include "startup/stand_ins.h"

#include "framework/controllers_tree/controller_registration.h"
#include "platform/assets/assets.h"
#include "platform/device/application.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/label.h"
#include "ui/popups/loading_screen.h"

namespace game {
namespace {

Task<InstructionPtr> ShowEmptyScreen(ResourcesPtr resources, CancellationToken token) {
  const auto screen = co_await Assets::Instantiate("Screens/EmptyScreen");
  resources->Attach([screen] { Destroy(screen); });
  UIServiceCritical::Hide<LoadingScreenMainUIWindowCritical>(true).Forget();
  co_await WaitUntil([] { return false; }, token);
  co_return StateMachineInstruction::Exit;
}

}  // namespace

Task<InstructionPtr> RootBattleState::Execute(ResourcesPtr resources, ChildrenPtr, CancellationToken token) {
  return ShowEmptyScreen(std::move(resources), std::move(token));
}

void EmptyScreen::OnWake() { _version->SetText("Version " + Application::Version()); }

void RegisterStandIns(ContainerBuilder& builder) {
  RegisterController<RootBattleState>(builder);
}

}  // namespace game
