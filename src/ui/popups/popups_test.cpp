/*
 * Plays the popups through as a player would, with clicks, the Escape key and frames that pass,
 * and checks what ends them, which actions run and in what order. Most tests start a controller
 * with Run, let frames go by until its window is open, act on the window and wait with Finish. The
 * last test goes through the looks instead: it paints popups and critical windows in two languages
 * and expects the screen check to find nothing.
 */
#include "ui/popups/popups.h"

#include <gmock/gmock.h>

#include "features/login/social_login.h"
#include "framework/state_machine/state_runner.h"
#include "framework/testing/fake_clock.h"
#include "platform/localisation/localisation.h"
#include "platform/testing/frames.h"
#include "ui/popups/confirmation.h"
#include "ui/popups/critical_popups.h"
#include "ui/popups/loading_screen.h"
#include "ui/popups/popup_message.h"
#include "ui/popups/something_went_wrong.h"
#include "ui/popups/vertical_buttons.h"
#include "ui/testing/test_interface.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using ::testing::ElementsAre;
using ::testing::IsEmpty;

// Adds to the interface fixture what these popups need from the container, with a fake time
// service in place of the real one.
class PopupsTest : public InterfaceTest {
 protected:
  PopupsTest()
      : InterfaceTest([](ContainerBuilder& builder) {
          login::RegisterSocialLogin(builder);  // The loading screen holds the first sign-in.
          builder.RegisterInstance<ITimeService>(New<FakeTimeService>());
        }) {}

  // Opens a popup, cancels its owner's token without touching the popup, and expects both the task
  // and the window to be gone. Ten frames of 50 ms give the window half a second to open, and
  // again to close.
  template <class TController, class TWindow>
  void ExpectToGoWithItsOwner(typename TController::Payload payload) {
    CancellationTokenSource leaving;
    const auto popup = Run<TController>(std::move(payload), leaving.Token());
    Frames(10, 50ms);
    EXPECT_TRUE(Find<TWindow>());
    leaving.Cancel();
    Frames(10, 50ms);
    EXPECT_TRUE(popup.IsDone());
    EXPECT_FALSE(Find<TWindow>());
  }
};

// A window that fails while it is being shown. It throws one frame late, so ShowPopup has already
// counted the popup, subscribed to the close event and begun to wait.
class TornWindow final : public Component, public Implements<IPopupWindow> {
 public:
  bool IsUsedInState() const override { return false; }
  void SetUsedInState(bool) override {}
  void SetSortingOrder(int) override {}
  Task<> ShowView(CancellationToken, bool) override {
    co_await NextFrame();
    throw InvalidOperationException("The window can't be shown.");
  }
  Task<> HideView(CancellationToken, bool) override { return CompletedTask(); }
};

// Doesn't call HidePopup anywhere, so its subscriptions can go just by way of the resources they
// are attached to.
class TornPopup final : public PopupController, public Implements<IStateController<>> {
 public:
  Task<> OnStart(EmptyPayloadType, ResourcesPtr resources, ChildrenPtr, CancellationToken token) override {
    return ShowPopup(GameObject::Create("Torn")->AddComponent<TornWindow>(), {}, {}, resources, token);
  }
  Task<InstructionPtr> Execute(ResourcesPtr, ChildrenPtr, CancellationToken token) override {
    return WaitForEnd(std::move(token));
  }
};

// If the failed popup kept its subscriptions, its hold on the close key could outlast it. The
// message below must still get the key, and get it once.
TEST_F(PopupsTest, APopupThatCannotBeShownLeavesTheCloseKeyToTheScreenBelow) {
  int closes = 0;
  const auto screen = Run<PopupMessageController>({.ContentText = "Below", .OnCloseAction = [&] { ++closes; }});
  Frames(10, 50ms);
  const auto runner = ControllersTreeBootstrap::Create(std::shared_ptr<IStateController<>>(New<TornPopup>()));
  const auto popup = RunToDispose(runner, {}, {});
  // Enough for the one frame that the window waits before it throws.
  Frames(3, 50ms);
  // The failure has to come out of the task and not be swallowed on the way.
  EXPECT_TRUE(popup.Error());
  Escape();
  EXPECT_EQ(closes, 1);
  Finish(screen);
}

// How the player ends a popup, and what becomes of it.
TEST_F(PopupsTest, QuestionsWaitForTheirAnswer) {
  std::vector<std::string> log;
  // Logs at once, while the one below logs again three frames later. The position of "done" shows
  // whether the popup waits for its action.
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
    // Accepting doesn't run the close action. Cancelling does, but after its own action is
    // through: cancel, done, close.
    std::vector<std::string> expected;
  } cases[] = {
      {"AcceptGreen", true, {"accept", "done"}},
      {"Cancel", true, {"cancel", "done", "close"}},
      {"BackgroundButton", true, {"close"}},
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
    Frames(10, 50ms);
    const auto window = Find<ConfirmPopupUIWindow>();
    // The order from the payload has to hold after the window is fully shown, not just at its
    // start.
    EXPECT_EQ(window->SortingOrder(), 700);
    if (!one.isBackgroundOn) Click(window, "BackgroundButton");
    // The second tap comes without a frame in between. Were it taken, the log would hold an entry
    // twice.
    for (int taps = 0; taps < 2; ++taps)  // the second one comes too early
      if (one.element.empty())
        Escape();
      else
        Click(window, one.element);
    EXPECT_EQ(Finish(answer), StateMachineInstruction::GoBack);
    // Compares the log and empties it for the next case in one step.
    EXPECT_EQ(std::exchange(log, {}), one.expected);
    EXPECT_FALSE(Find<ConfirmPopupUIWindow>());
    // Nothing is open any more. An action that still ran here would turn up in the log of the next
    // case.
    Escape();
  }
}

// A failed action must leave the question open and its button usable, so that the player can try
// again.
TEST_F(PopupsTest, QuestionsStayWhenTheirActionFails) {
  int tries = 0;
  const auto answer = Run<ConfirmationState>({.AcceptButton = {"",
                                                               [&]() -> Task<> {
                                                                 // Not a coroutine: the first try throws out of the
                                                                 // call itself, not into a returned task, and the
                                                                 // popup has to cope with that too.
                                                                 if (++tries == 1)
                                                                   throw InvalidOperationException("Not now.");
                                                                 return CompletedTask();
                                                               },
                                                               ButtonStyle::Green}});
  Frames(10, 50ms);
  const auto window = Find<ConfirmPopupUIWindow>();
  // The payload has no cancel button, so the template's one stays hidden.
  EXPECT_FALSE(IsShown(window, "Cancel"));
  Click(window, "AcceptGreen");
  Frames(10, 50ms);
  // Half a second is ample for a window to close, so it is open because the action failed.
  EXPECT_FALSE(answer.IsDone());
  Click(window, "AcceptGreen");
  Finish(answer);
  // One failed try and one that worked: the second click did reach the action.
  EXPECT_EQ(tries, 2);
}

// Each case expects exactly the texts of one look. The panel drops the header and the button text
// that it is given, and "Click to continue" isn't in the payload but comes with the template.
TEST_F(PopupsTest, MessagesShowWhatTheirStyleHas) {
  const struct {
    PopupStyle style;
    std::string button;
    std::vector<std::string> expected;
  } cases[] = {
      {PopupStyle::Window, "Got it", {"Header", "Text", "Got it"}},
      {PopupStyle::Window, "", {"Header", "Text"}},
      {PopupStyle::Panel, "Got it", {"Text", "Click to continue"}},
  };
  for (const auto& one : cases) {
    int closes = 0;
    const auto message = Run<PopupMessageController>({"Header", "Text", one.button, one.style, [&] { ++closes; }});
    Frames(10, 50ms);
    const auto window = Find<PopupMessageUIWindow>();
    std::vector<std::string> texts;
    // Texts of the look that is switched off must not appear here, although the message was
    // written to them as well.
    for (const auto& label : window->GetComponentsInChildren<Label>()) texts.push_back(label->GetText());
    EXPECT_EQ(texts, one.expected);
    Click(window, "BackgroundButton");
    // The popup is closing already after the click, so this second close must not run the action
    // again.
    Escape();
    Finish(message);
    EXPECT_EQ(closes, 1);
  }
}

// One press of the key may end one message, not both. The count of open ones goes 2, 1, 0, and the
// last press finds nothing to close.
TEST_F(PopupsTest, TheCloseKeyClosesOneMessageAfterTheOther) {
  const Task<InstructionPtr> messages[] = {Run<PopupMessageController>({.ContentText = "First"}),
                                           Run<PopupMessageController>({.ContentText = "Second"})};
  for (const int left : {2, 1, 0}) {
    // A full second, so that the closing message is gone and the other can take the key.
    Frames(20, 50ms);
    EXPECT_EQ(std::ranges::count_if(messages, [](const auto& message) { return !message.IsDone(); }), left);
    Escape();
  }
}

// Two actions of the default style and one for ads: the third takes a button of its own style, so
// the third default button stays hidden.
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
  Frames(10, 50ms);
  const auto window = Find<VerticalButtonsWindow>();
  EXPECT_FALSE(IsShown(window, "Choice3"));
  Click(window, "Choice2");
  Finish(popup);
  // The close action comes before the chosen one, the other way round than with a cancelled
  // question.
  EXPECT_EQ(chosen, "closed b");
}

// Leaving the screen is not an answer: the popups go, but none of the close actions may run.
TEST_F(PopupsTest, NobodyHasToAnswerOnceTheScreenBelowIsLeft) {
  int answers = 0;
  const auto answer = [&] { ++answers; };
  ExpectToGoWithItsOwner<ConfirmationState, ConfirmPopupUIWindow>({.OnCloseAction = answer});
  ExpectToGoWithItsOwner<PopupMessageController, PopupMessageUIWindow>({.OnCloseAction = answer});
  ExpectToGoWithItsOwner<VerticalButtonsController, VerticalButtonsWindow>({.OnCloseAction = answer});
  // Its payload is a ready-made one without the counter, so just its going is checked.
  ExpectToGoWithItsOwner<SomethingWentWrongController, UIWidgetPopupSomethingWentWrong>(
      SomethingWentWrongPayload::DefaultNonBlocking());
  EXPECT_EQ(answers, 0);
}

TEST_F(PopupsTest, FailuresAreToldAndReported) {
  const auto popup = Run<SomethingWentWrongController>(
      SomethingWentWrongPayload(SomethingWentWrongSeverity::CustomMatchJoinRoomFailed, "it is full"));
  Frames(10, 50ms);
  const auto window = Find<UIWidgetPopupSomethingWentWrong>();
  // The sentence belongs to the severity, and the detail from the payload is put after it.
  EXPECT_EQ(TextAt(window, "TextText"), "The room couldn't be joined: it is full");
  Click(window, "AcceptButton");
  Finish(popup);
  // Exactly one event, so a popup shown once isn't reported twice.
  EXPECT_THAT(_services->Resolve<TechStream>()->sent, ElementsAre("somethingWentWrongPopupShow"));
}

// Whoever doesn't know whether he has paid looks before he pays again.
TEST_F(PopupsTest, AnUnknownOutcomeIsNotTakenForARefusal) {
  CancellationTokenSource end;
  // Stays up through both rounds, and the token ends it after them.
  const auto runner = Run<StateRunnerController>({}, end.Token());
  for (const auto& [verdict, title] :
       {std::pair(Verdict::Answered, "Not possible now"), {Verdict::Unknown, "No answer"}}) {
    // Gives no popup task to wait for, so the window is looked up and its closing is left to the
    // frames below.
    TellOfFailure(verdict);
    Frames(10, 50ms);
    const auto window = Find<UIWidgetPopupSomethingWentWrong>();
    EXPECT_EQ(TextAt(window, "TitleText"), title);
    Click(window, "AcceptButton");
    Frames(10, 50ms);
  }
  end.Cancel();
  Frames(2, 50ms);
}

// They share one view. The first one may be what the loading screen waits for.
TEST_F(PopupsTest, OneFailureAfterAnotherIsSeenWhereTheFirstWas) {
  // Opens one more failure and lets two frames pass, without waiting for it to end.
  const auto tell = [this](std::optional<int> order) {
    auto payload = SomethingWentWrongPayload::DefaultNonBlocking();
    payload.SortingOrderOverride = order;
    const auto popup = Run<SomethingWentWrongController>(std::move(payload));
    Frames(2, 50ms);
    return popup;
  };
  const auto first = tell(700);
  const auto second = tell({});
  // The second asked for no order, so it must leave the 700 of the first in place. Otherwise it
  // could drop behind the screen that waits.
  EXPECT_EQ(Find<UIWidgetPopupSomethingWentWrong>()->SortingOrder(), 700);
  Escape();
  Frames(1, 50ms);
  const auto third = tell({});  // while the second is still closing
  Frames(20, 50ms);
  // Both listened to the same window, so a single Escape has ended the two of them.
  EXPECT_TRUE(first.IsDone() && second.IsDone());
  // The window now belongs to the third, and the hiding that was under way must not take it along.
  EXPECT_TRUE(Find<UIWidgetPopupSomethingWentWrong>());
  Escape();
  Frames(20, 50ms);
  EXPECT_TRUE(third.IsDone());
  EXPECT_FALSE(Find<UIWidgetPopupSomethingWentWrong>());
}

class PopupsInEachLanguage : public PopupsTest, public ::testing::WithParamInterface<const char*> {
 protected:
  // The language is shared by the whole program, so the destructor puts English back for the tests
  // that follow.
  PopupsInEachLanguage() { Localisation::SetLanguage(GetParam()); }
  ~PopupsInEachLanguage() override { Localisation::SetLanguage("English"); }
};

// The language is the name of the run, so a failure tells which one it was.
INSTANTIATE_TEST_SUITE_P(, PopupsInEachLanguage, ::testing::Values("English", "German"),
                         [](auto run) { return run.param; });

// Long texts and long words show where a layout overflows, so the texts here are longer than the
// usual notice.
TEST_P(PopupsInEachLanguage, PassTheScreenCheck) {
  const std::string title = "The room has been closed";
  const std::string text =
      "The host has left the room, so the match can't begin. You can look for another one, or open a room of your own "
      "and invite your friends.";
  // Waits a second for the animations to end, since a picture taken halfway would depend on the
  // timing.
  const auto look = [](const std::string& name) {
    Frames(20, 50ms);
    Paint(name);
    EXPECT_THAT(CheckScreen(), IsEmpty()) << name;
  };
  const auto lookAndClose = [&](const std::string& name, const auto& popup) {
    look(name);
    // A point close to the corner, where the background is hit and not the popup's own panel.
    // Every popup given to this helper has to close by it.
    PointerInput::Move({5, 5});
    PointerInput::Press();
    PointerInput::Release();
    Finish(popup);
  };
  lookAndClose("Message", Run<PopupMessageController>({title, text, "Got it", PopupStyle::Window}));
  lookAndClose("Banner", Run<PopupMessageController>({title, text, "", PopupStyle::Panel}));
  lookAndClose("Question", Run<ConfirmationState>(ConfirmationStatePayload::AbandonCustomMatch({})));
  // Grows to at least 5000 characters, far more than fits, so the question has to cope with a text
  // longer than the screen.
  std::string letter;
  while (letter.size() < 5000) letter += text + " ";
  lookAndClose("Letter",
               Run<ConfirmationState>({.TitleText = title, .ContentText = letter, .AcceptButton = {"Close"}}));
  lookAndClose("Choices", Run<VerticalButtonsController>({title, text, {{"Show profile"}, {"Invite to a team"}}}));
  lookAndClose("Failure",
               Run<SomethingWentWrongController>(SomethingWentWrongPayload::CustomMatchNotAllPlayersConnected()));

  // These are made straight from their assets, with no controller to fill them, so the ones that
  // need content get it by hand below.
  for (const std::string name :
       {"MaintenancePopup", "UpdateRequiredPopup", "ConcurrentAccessPopup", "FailedStartPopup", "NotEnoughRAMPopup",
        "WidgetPopupInfo", "PayForPurchaseUIWindow", "LoadingScreenMainUIWindowCritical", "UIWaitingServerWidget"}) {
    const auto window = Finish(Assets::Instantiate<UIWindowCritical>("Windows/" + name));
    // The cast is empty for the other windows, so each of these blocks acts on its own kind alone.
    if (const auto popup = window->As<MaintenancePopup>()) popup->Setup(DateTime(2h));
    if (const auto popup = window->As<FailedStartPopup>())
      popup->Explain(
          "Start-up has failed at the step \"settings\": Can't write preferences.json: No space left on device.");
    if (const auto popup = window->As<WidgetPopupInfo>()) popup->InitText(title, text, "Got it");
    // A source that stands still at one half: 0.1 + 0.9 * 0.5 puts the bar at 55%, so the picture
    // is the same in every run.
    if (const auto screen = window->As<LoadingScreenMainUIWindowCritical>())
      screen->Logic()->SetLoading([] { return 0.5f; }, 0.1f, 1);
    Finish(window->Show(true));
    look(name);
    // Has to go before the next window comes, or the check would see both at once.
    Destroy(window->GetGameObject());
  }
}

}  // namespace
}  // namespace game
