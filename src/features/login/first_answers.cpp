/*
 * Presses the buttons of the first start, so that a run without a player gets past its questions.
 * One look goes over the buttons of the scenes each frame, and Initialize ends as soon as the
 * settings have a language.
 */
#include "features/login/first_answers.h"

#include <algorithm>

#include "platform/core/container.h"
#include "platform/scene/scenes.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/pointer.h"
#include "protomodel/player/profile.h"
#include "services/app/end_to_end_tests.h"
#include "services/settings/settings_controller.h"
#include "ui/widgets/button.h"

namespace game::login {
namespace {

constexpr std::string_view kAnswers[] = {"SkipIntroButton", "AcceptTermsButton", "NewUserButton",
                                         "ContinueButton",  "GuestLogin",        "GuestConfirm"};

class FirstAnswers final : public Implements<IEndToEndTestsInitialization> {
 public:
  // The questions come before the settings.
  Task<> Initialize() override {
    // A button that is still there in the next frame is pressed again, and one that appears later
    // is found then, so the order of the screens needn't be known here.
    while (SettingsController::Language() == protomodel::player::Language::Undefined) {
      for (const auto& button : Scenes::FindComponents<Button>())
        if (std::ranges::count(kAnswers, button->Name()) > 0) Press(*button->GetGameObject());
      co_await NextFrame();
    }
  }

 private:
  static void Press(GameObject& button) {
    // The handlers get the click directly, without a position on the screen.
    PointerEvent click;
    for (const auto& handler : button.GetComponents<IPointerClickHandler>()) handler->OnPointerClick(click);
  }
};

}  // namespace

void RegisterFirstAnswers(ContainerBuilder& builder) {
  builder.Register<FirstAnswers>(Lifetime::Singleton).As<IEndToEndTestsInitialization>();
}

}  // namespace game::login
