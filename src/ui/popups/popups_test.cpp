#include "ui/popups/popups.h"

#include <gmock/gmock.h>

#include "ui/popups/confirmation.h"
#include "ui/popups/critical_popups.h"
#include "ui/popups/loading_screen.h"
#include "ui/popups/popup_message.h"
#include "ui/popups/something_went_wrong.h"
#include "ui/popups/vertical_buttons.h"
#include "ui/testing/test_interface.h"

namespace game {
namespace {

using ::testing::ElementsAre;
using ::testing::IsEmpty;

class PopupsTest : public InterfaceTest {};

// How the player ends a popup, and what becomes of it.
TEST_F(PopupsTest, QuestionsWaitForTheirAnswer) {
  std::vector<std::string> log;
  const auto note = [&log](const char* what) { return [&log, what] { log.push_back(what); }; };
  const auto act = [&log](const char* what) {
    return [&log, what]() -> Task<> {
      log.push_back(what);
      co_await DelayFrames(3);
      log.push_back("done");
    };
  };
  const struct {
    std::string element;  // escape when there is none
    bool isBackgroundOn;
    std::vector<std::string> expected;
  } cases[] = {
      {"Panel/Buttons/AcceptGreen", true, {"accept", "done"}},
      {"Panel/Buttons/Cancel", true, {"cancel", "done", "close"}},
      {"Background", true, {"cancel", "done", "close"}},
      {"", true, {"close"}},
      {"", false, {"close"}},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.element);
    const auto answer = Run<ConfirmationState>({.TitleText = "Sure?",
                                                .AcceptButton = {"Yes", act("accept"), ButtonStyle::Green},
                                                .CancelButton = {"No", act("cancel")},
                                                .OnCloseAction = note("close"),
                                                .SortingOrder = 700,
                                                .DisableBackgroundCloseAction = !one.isBackgroundOn});
    Frames(10);
    const auto window = Find<ConfirmPopupUIWindow>();
    EXPECT_EQ(window->SortingOrder(), 700);
    if (!one.isBackgroundOn) Click(window, "Background");
    for (int taps = 0; taps < 2; ++taps)  // the second one comes too early
      if (one.element.empty())
        Escape();
      else
        Click(window, one.element);
    EXPECT_EQ(Finish(answer), StateMachineInstruction::GoBack);
    EXPECT_EQ(std::exchange(log, {}), one.expected);
    EXPECT_FALSE(Find<ConfirmPopupUIWindow>());
    Escape();
  }

  CancellationTokenSource leaving;
  const auto left = Run<ConfirmationState>({.OnCloseAction = note("close")}, leaving.Token());
  Frames(10);
  leaving.Cancel();
  Frames(10);
  EXPECT_TRUE(IsCausedByCancellation(left.Error()));
  EXPECT_THAT(log, IsEmpty());
}

TEST_F(PopupsTest, QuestionsStayWhenTheirActionFails) {
  int tries = 0;
  const auto answer = Run<ConfirmationState>({.AcceptButton = {"",
                                                               [&]() -> Task<> {
                                                                 if (++tries == 1)
                                                                   throw InvalidOperationException("Not now.");
                                                                 return CompletedTask();
                                                               },
                                                               ButtonStyle::Green}});
  Frames(10);
  const auto window = Find<ConfirmPopupUIWindow>();
  EXPECT_FALSE(window->GetTransform()->Find("Panel/Buttons/Cancel")->GetGameObject()->IsActive());
  Click(window, "Panel/Buttons/AcceptGreen");
  Frames(10);
  EXPECT_FALSE(answer.IsDone());
  Click(window, "Panel/Buttons/AcceptGreen");
  Finish(answer);
  EXPECT_EQ(tries, 2);
}

TEST_F(PopupsTest, MessagesShowWhatTheirStyleHas) {
  const struct {
    PopupStyle style;
    std::string button;
    std::vector<std::string> expected;
  } cases[] = {
      {PopupStyle::Window, "Got it", {"Header", "Text", "Got it"}},
      {PopupStyle::Window, "", {"Header", "Text"}},
      {PopupStyle::Panel, "Got it", {"Text"}},
  };
  for (const auto& one : cases) {
    int closes = 0;
    const auto message = Run<PopupMessageController>({"Header", "Text", one.button, one.style, [&] { ++closes; }});
    Frames(10);
    const auto window = Find<PopupMessageUIWindow>();
    std::vector<std::string> texts;
    for (const auto& label : window->GetComponentsInChildren<Label>()) texts.push_back(label->GetText());
    EXPECT_EQ(texts, one.expected);
    Click(window, "Background");
    Escape();
    Finish(message);
    EXPECT_EQ(closes, 1);
  }
}

TEST_F(PopupsTest, ActionsTakeTheButtonsOfTheirStyle) {
  std::string chosen;
  const auto action = [&](const char* name, ButtonStyle style = ButtonStyle::Default) {
    return ButtonConfig{name,
                        [&chosen, name] {
                          chosen += name;
                          return CompletedTask();
                        },
                        style};
  };
  const auto popup =
      Run<VerticalButtonsController>({.Buttons = {action("a"), action("b"), action("c", ButtonStyle::Ads)},
                                      .OnCloseAction = [&] { chosen += "closed "; }});
  Frames(10);
  const auto window = Find<VerticalButtonsWindow>();
  EXPECT_FALSE(window->GetTransform()->Find("Panel/Third")->GetGameObject()->IsActive());
  Click(window, "Panel/Second");
  Finish(popup);
  EXPECT_EQ(chosen, "closed b");

  // It goes with whoever has opened it.
  CancellationTokenSource leaving;
  const auto runner = Create<VerticalButtonsController>();
  const auto left = RunToDispose(runner, {.Buttons = {action("a")}}, leaving.Token());
  Frames(10);
  leaving.Cancel();
  Frames(1);
  EXPECT_TRUE(left.IsDone());
  Finish(TryRunThroughLifecycleToDispose(runner, {}));
  EXPECT_FALSE(Find<VerticalButtonsWindow>());
}

TEST_F(PopupsTest, FailuresAreToldAndReported) {
  const auto popup = Run<SomethingWentWrongController>(
      SomethingWentWrongPayload(SomethingWentWrongSeverity::CustomMatchJoinRoomFailed, "it is full"));
  Frames(10);
  const auto window = Find<UIWidgetPopupSomethingWentWrong>();
  EXPECT_EQ(window->GetTransform()->Find("Panel/Text")->GetComponent<Label>()->GetText(),
            "The room couldn't be joined: it is full");
  Click(window, "Panel/Accept");
  Finish(popup);
  EXPECT_THAT(_services->Resolve<TechStream>()->sent, ElementsAre("somethingWentWrongPopupShow"));
}

TEST_F(PopupsTest, TextsHaveTheirRoom) {
  for (const auto& size : {Vector2{1334, 750}, {1920, 1080}, {1024, 768}, {390, 844}}) {
    Screen::SetSize(size);
    const auto look = [&](Ref<Component> window) {
      Frames(20);
      Paint(Format("{0} {1}", window->Name(), static_cast<int>(size.x)));
      std::vector<Rect> places;
      for (const auto& label : window->GetComponentsInChildren<Label>()) {
        const auto& rect = *label->GetRect();
        EXPECT_LE(label->PreferredHeight(rect.Size().x), rect.Size().y + 1) << label->GetText();
        const auto corners = rect.WorldCorners();
        const Rect place{corners[0].x, corners[0].y, corners[2].x - corners[0].x, corners[2].y - corners[0].y};
        EXPECT_TRUE((Rect{0, 0, size.x, size.y}.Contains(place.Min()))) << label->GetText();
        EXPECT_GE(label->FontSize() * window->GetComponent<Canvas>()->ScaleFactor(), 8) << label->GetText();
        for (const auto& other : places)
          EXPECT_FALSE(place.x < other.x + other.width && other.x < place.x + place.width &&
                       place.y < other.y + other.height && other.y < place.y + place.height)
              << label->GetText();
        if (!label->GetText().empty()) places.push_back(place);
      }
    };
    const auto message = Run<PopupMessageController>(
        {.HeaderText = "Room closed",
         .ContentText = "The host has left the room, so the match can't begin. You can look for another one, or open a "
                        "room of your own and invite your friends.",
         .ButtonText = "Got it"});
    look(Find<PopupMessageUIWindow>());
    Escape();
    Finish(message);
    const auto question = Run<ConfirmationState>(ConfirmationStatePayload::AbandonCustomMatch({}));
    look(Find<ConfirmPopupUIWindow>());
    Escape();
    Finish(question);
    for (const auto* const name :
         {"MaintenancePopup", "UpdateRequiredPopup", "ConcurrentAccessPopup", "NotEnoughRAMPopup",
          "PayForPurchaseUIWindow", "LoadingScreenMainUIWindowCritical"}) {
      const auto window = Finish(Assets::Instantiate<UIWindowCritical>(std::string("Windows/") + name));
      if (const auto screen = window->GetComponent<LoadingScreenMainUIWindowCritical>()) {
        screen->Logic()->SetProgressVisualsVisibility(true);
        screen->Logic()->SetLoading([] { return 0.5f; }, 0.1f, 1);
      }
      Finish(window->Show(true));
      look(window);
      Destroy(window->GetGameObject());
    }
  }
}

}  // namespace
}  // namespace game
