/*
 * Tests run states through the controllers tree against fake views and compare the order of what
 * happened. Fake states and the fake view push words into one shared log, which the tests empty
 * with std::exchange or check to be empty, since entries left behind would leak into the next
 * check. Time moves by explicit frames, so a test decides whether something happens before, during
 * or after a show or hide of three frames. The last test builds real window services and a state
 * machine, and ends its states by hand to watch the background come and go.
 */
#include <gmock/gmock.h>

#include "framework/controllers_tree/controllers_tree.h"
#include "framework/locators/global_services.h"
#include "framework/runners/controller_runner_decorators.h"
#include "platform/scene/component_classes.h"
#include "platform/scene/scenes.h"
#include "platform/storage/files.h"
#include "platform/tasks/frame_loop.h"
#include "platform/testing/frames.h"
#include "platform/testing/temporary_folder.h"
#include "platform/ui/ui_classes.h"
#include "ui/states/background.h"
#include "ui/states/basic_view_state.h"
#include "ui/windows/ui_service.h"
#include "ui/windows/window_animation.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using ::testing::ElementsAre;
using ::testing::IsEmpty;

std::vector<std::string> s_log;

// Stands in for a window whose showing and hiding take time. Each logs a word at once and another
// after three frames, so the log tells work that was begun from work that was finished.
class RoomView final : public Component, public Implements<IUISystem> {
 public:
  bool IsUsedInState() const override { return isUsed; }
  void SetUsedInState(bool used) override { isUsed = used; }
  Task<> ShowView(CancellationToken, bool) override {
    s_log.push_back("show");
    co_await DelayFrames(3);
    // Thrown after the delay, so the failure comes while the state is already listening, and
    // "shown" is not logged.
    if (fails) throw InvalidOperationException("The view can't be shown.");
    s_log.push_back("shown");
  }
  Task<> HideView(CancellationToken, bool) override {
    s_log.push_back("hide");
    co_await DelayFrames(3);
    s_log.push_back("hidden");
  }
  bool isUsed = false;
  bool fails = false;
};

// Gives out the same view at every load, ready at once, so a state can be filled and shown without
// a frame passing and the test can reach the view it uses.
class RoomLoader final : public Implements<ISharedViewLoader<RoomView>> {
 public:
  Task<> Prewarm(ResourcesPtr, CancellationToken) override { return CompletedTask(); }
  Task<Ref<RoomView>> Load(ResourcesPtr, CancellationToken, Ref<Transform>) override { return FromResult(view); }
  Ref<RoomView> view = GameObject::Create("Room")->AddComponent<RoomView>();
};

class Container final : public Implements<IUIContainer> {
 public:
  Ref<Transform> GetTransform() const override { return {}; }
};

// Logs its steps in the same log as the view, which makes the order between state and view
// checkable.
class RoomState final : public BasicViewState<RoomView, int> {
 public:
  using BasicViewState::BasicViewState;

 protected:
  Task<> SetInitialViewState(int payload, Ref<RoomView>, CancellationToken) override {
    s_log.push_back("fill " + std::to_string(payload));
    return CompletedTask();
  }
  void SubscribeOnInput(Ref<RoomView>) override { s_log.push_back("listen"); }
  void UnsubscribeOnInput(Ref<RoomView>) override { s_log.push_back("leave"); }
};

// Runs one state from start to stop, then a second on the same view with a token cancelled
// beforehand. The first must listen before the view is shown and leave before it is hidden; the
// second must leave no trace in the log.
TEST(BasicViewStateTest, ListensOnlyWhileItRuns) {
  const auto loader = New<RoomLoader>();
  const auto run = [&](CancellationToken token) {
    using Contract = IStateController<int>;
    const auto runner =
        ControllersTreeBootstrap::Create(std::shared_ptr<Contract>(New<RoomState>(loader, New<Container>())));
    auto running = game::Run(runner, 7, std::move(token));
    return std::pair(runner, running);
  };
  const auto [runner, running] = run({});
  // No frame has run yet, so the log ends with "show". The exchange also empties it for the next
  // comparison.
  EXPECT_THAT(std::exchange(s_log, {}), ElementsAre("fill 7", "listen", "show"));
  EXPECT_TRUE(loader->view->isUsed);
  Frames(5, 50ms);
  // Raised twice, as by a double click: the second must neither fail nor change the result.
  for (int i = 0; i < 2; ++i) loader->view->OnCloseClick.Raise();
  EXPECT_EQ(running.Result(), StateMachineInstruction::GoBack);
  const auto stopping = runner->Stop({});
  // Stopping waits for the view to hide, which takes three frames; the five below are enough to
  // finish it.
  EXPECT_FALSE(stopping.IsDone());
  Frames(5, 50ms);
  EXPECT_THAT(std::exchange(s_log, {}), ElementsAre("shown", "leave", "hide", "hidden"));
  runner->Dispose({}).Forget();

  CancellationTokenSource early;
  // Cancelled before the run begins, so filling, listening and showing must all be skipped.
  early.Cancel();
  const auto [cancelled, never] = run(early.Token());
  EXPECT_TRUE(IsCausedByCancellation(never.Error()));
  EXPECT_THAT(s_log, IsEmpty());
  TryRunThroughLifecycleToDispose(cancelled, {}).Forget();
  // The view is shared by both runs, so this covers the release by the first and the second's not
  // keeping it.
  EXPECT_FALSE(loader->view->isUsed);
  Scenes::Clear();
}

// Is still filling its view when it is given up.
class SlowState final : public BasicViewState<RoomView> {
 public:
  using BasicViewState::BasicViewState;
  using BasicViewState::LifecycleCancellationToken;

 protected:
  // Takes two frames, which leaves the test time to cancel in the middle of the filling.
  Task<> SetInitialViewState(Ref<RoomView>, CancellationToken) override { co_await DelayFrames(2); }
  void SubscribeOnInput(Ref<RoomView>) override { s_log.push_back("listen"); }
  void UnsubscribeOnInput(Ref<RoomView>) override { s_log.push_back("leave"); }
};

// Cancels a state while its view is being filled. Its run must end as cancelled, it must neither
// listen nor show, and its own lifecycle token must be cancelled once it is disposed.
TEST(BasicViewStateTest, OneThatNeverStartsEndsItsOwnWork) {
  // Kept under its own type, because the token read at the end is exposed by SlowState and not by
  // the interface.
  const auto state = New<SlowState>(New<RoomLoader>(), New<Container>());
  const auto runner = ControllersTreeBootstrap::Create(std::shared_ptr<IStateController<>>(state));
  CancellationTokenSource leaving;
  const auto running = game::Run(runner, {}, leaving.Token());
  leaving.Cancel();
  // Three frames outlast the filling of two, so the empty log also proves that nothing goes on
  // after the filling is done.
  Frames(3, 50ms);
  EXPECT_TRUE(IsCausedByCancellation(running.Error()));
  TryRunThroughLifecycleToDispose(runner, {}).Forget();
  EXPECT_TRUE(state->LifecycleCancellationToken().IsCancelled());
  EXPECT_THAT(s_log, IsEmpty());
  Scenes::Clear();
}

class PatientState final : public BasicViewState<RoomView, int> {
 public:
  using BasicViewState::BasicViewState;

 protected:
  Task<> SetInitialViewState(int, Ref<RoomView>, CancellationToken) override { return CompletedTask(); }
  void SubscribeOnInput(Ref<RoomView>) override { s_log.push_back("listen"); }
  void UnsubscribeOnInput(Ref<RoomView>) override { s_log.push_back("leave"); }
  // Hands the view's own task to the caller, so an exception from showing becomes a failure of the
  // state. RoomState keeps the inherited way, where the test expects the same exception to end in
  // GoBack.
  Task<> ShowView(CancellationToken token) override { return View->ShowView(std::move(token), true); }
};

// Otherwise the player would wait before a view that is invisible, or that is never taken away.
TEST(BasicViewStateTest, OneWhoseViewCannotBeShownEnds) {
  const auto loader = New<RoomLoader>();
  loader->view->fails = true;
  const auto run = [&](std::shared_ptr<IStateController<int>> state) {
    const auto runner = ControllersTreeBootstrap::Create(std::move(state));
    const auto running = game::Run(runner, 7, {});
    // Ten frames are more than the three after which showing throws, so the run must be done by
    // then without any click.
    Frames(10, 50ms);
    EXPECT_TRUE(running.IsDone());
    TryRunThroughLifecycleToDispose(runner, {}).Forget();
    // Gives the hiding that stop or dispose begins its three frames, so that "hidden" is in the
    // log before it is compared.
    Frames(5, 50ms);
    return running;
  };
  EXPECT_EQ(run(New<RoomState>(loader, New<Container>())).Result(), StateMachineInstruction::GoBack);
  // "shown" is missing, yet the view is still left and hidden: cleaning up must not depend on a
  // show that succeeded.
  EXPECT_THAT(std::exchange(s_log, {}), ElementsAre("fill 7", "listen", "show", "leave", "hide", "hidden"));
  EXPECT_TRUE(run(New<PatientState>(loader, New<Container>())).Error());
  // There is no "fill" here because PatientState fills its view without logging.
  EXPECT_THAT(std::exchange(s_log, {}), ElementsAre("listen", "show", "leave", "hide", "hidden"));
  Scenes::Clear();
}

// Ends when the test sets its source. The source is held by plain pointer and must outlive the
// state.
class PlainState : public Implements<IStateController<>> {
 public:
  explicit PlainState(TaskCompletionSource<InstructionPtr>* end) : _end(end) {}
  Task<InstructionPtr> Execute(ResourcesPtr, ChildrenPtr, CancellationToken) override { return _end->Task(); }

 private:
  TaskCompletionSource<InstructionPtr>* _end;
};
// Differs from its base by the marker alone, so any difference in the background comes from that
// marker.
class DimmedState final : public PlainState, public UseBackgroundAttribute {
  using PlainState::PlainState;
};

// Makes an animated entrance last two frames, so that a state can end before the background has
// fully come.
class SlowEntrance final : public UIWindowAnimationBase {
  Task<> PlayShowAnimationInternal(bool isAnimated, CancellationToken) override {
    if (isAnimated) co_await DelayFrames(2);
  }
};

// Walks a state machine through six states, plain, dimmed, dimmed, plain, dimmed, plain, and
// checks the background after the changes. It must stay between two dimmed states and go even when
// its state ends during the entrance.
TEST(BackgroundTest, ComesAndGoesWithTheStatesThatWantIt) {
  RegisterUIClasses();
  RegisterWindowClasses();
  // The content file written below names this class, so it is registered before the window is
  // loaded.
  ComponentClasses::Register<SlowEntrance>();
  TemporaryFolder folder;
  ReplaceFile(folder.Path() / "UIBlackBackground.json",
              R"({"UIBlackBackground": {"_back": "Area"}, "SlowEntrance": {},
                  "children": {"Area": {"UIBackButton": {}}}})");
  Assets::UseFolder(folder.Path());
  ContainerBuilder builder;
  RegisterControllersTreePackage(builder);
  RegisterWindows(builder);
  builder.Register<BackgroundAtCustomPlaceController>(Lifetime::Transient);
  builder.Register<BackgroundStateMachineDecorator>(Lifetime::Transient);
  const auto services = builder.Build();
  const auto container = services->Resolve<IUIContainer>()->GetTransform();
  const auto service =
      New<UIService>(container, nullptr, services->Resolve<Dispatcher<IUIControllerEvent>>(), [] { return 5; });
  service->InitWindows({{ClassReference("UIBlackBackground"), AssetReferenceUIWindow("UIBlackBackground"), {}}})
      .Forget();
  while (!UIService::TryGetLoadedWindow<UIBlackBackground>()) Frames(1, 50ms);
  Frames(1, 50ms);
  const auto background = UIService::TryGetLoadedWindow<UIBlackBackground>();

  // One source for each state, numbered 0 to 5. They are declared before the machine and so
  // destroyed after it, as the states point into this array.
  TaskCompletionSource<InstructionPtr> ends[6];
  // The pointer argument is null and serves to pick the state's type. The number is copied into
  // the factory, which can run after this call has returned.
  const auto to = [&](auto* state, int number) {
    using State = std::remove_pointer_t<decltype(state)>;
    return StateMachineInstruction::GoTo<State>([&ends, number] { return New<State>(&ends[number]); }, {});
  };
  const auto machine = ControllersTreeBootstrap::Create(
      std::shared_ptr<IStateController<StateMachinePayload>>(services->Resolve<StateMachineController>()),
      New<CustomControllerSettings>(services));
  const auto running =
      RunToDispose(machine,
                   StateMachinePayload(to(static_cast<PlainState*>(nullptr), 0),
                                       [&](const ChildrenPtr& children) {
                                         return std::vector<RunnerOf<IStateMachineDecorator>>{
                                             children->Create<IStateMachineDecorator>(
                                                 [&] { return services->Resolve<BackgroundStateMachineDecorator>(); })};
                                       }),
                   {});
  Frames(3, 50ms);
  EXPECT_FALSE(background->Shown());
  ends[0].TrySetResult(to(static_cast<DimmedState*>(nullptr), 1));
  Frames(3, 50ms);
  EXPECT_TRUE(background->Shown());
  EXPECT_EQ(background->SortingOrder(), 11);
  ends[1].TrySetResult(to(static_cast<DimmedState*>(nullptr), 2));
  Frames(3, 50ms);
  EXPECT_TRUE(background->Shown());
  ends[2].TrySetResult(to(static_cast<PlainState*>(nullptr), 3));
  Frames(3, 50ms);
  EXPECT_FALSE(background->Shown());
  // Both results are set with no frame between them, so state 4 gives way to state 5 before a
  // two-frame entrance can end.
  ends[3].TrySetResult(to(static_cast<DimmedState*>(nullptr), 4));
  ends[4].TrySetResult(to(static_cast<PlainState*>(nullptr), 5));  // while the background is still coming
  Frames(3, 50ms);
  EXPECT_FALSE(background->Shown());
  ends[5].TrySetResult(StateMachineInstruction::Exit);
  Frames(3, 50ms);
  EXPECT_TRUE(running.IsDone());
  Scenes::Clear();
}

}  // namespace
}  // namespace game
