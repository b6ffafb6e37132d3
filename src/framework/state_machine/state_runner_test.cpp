/*
 * Runs two kinds of popup through a state runner under a real root controller and checks the order
 * in which they execute and are disposed. The popups write to one shared log, which each test
 * clears first. Time moves only when a test runs frames, so what happens between two frames is
 * fixed.
 */
#include "framework/state_machine/state_runner.h"

#include <gmock/gmock.h>

#include "framework/controllers_tree/controllers_tree.h"
#include "framework/state_machine/state_machine.h"
#include "platform/tasks/frame_loop.h"
#include "platform/testing/frames.h"

namespace game {
namespace {

using ::testing::ElementsAre;

std::vector<std::string> s_log;

// Answers with a state to go to, which must not be followed.
class AnsweringPopup final : public Implements<IStateController<bool>> {
 public:
  Task<> OnStart(bool fails, ResourcesPtr, ChildrenPtr, CancellationToken) override {
    _fails = fails;
    return CompletedTask();
  }
  Task<InstructionPtr> Execute(ResourcesPtr, ChildrenPtr, CancellationToken token) override {
    // A token cancelled during this wait ends the method here, so such a popup logs its disposal
    // but no execution.
    co_await NextFrame(token);
    s_log.emplace_back("execute");
    if (_fails) throw Exception("torn");
    co_return Next();
  }
  Task<> OnDispose(CancellationToken) override {
    s_log.emplace_back("dispose");
    return CompletedTask();
  }
  static InstructionPtr Next(bool fails = false) {
    return StateMachineInstruction::GoTo<AnsweringPopup>([] { return New<AnsweringPopup>(); }, fails);
  }

 private:
  bool _fails = false;
};

// Has another popup on top, which takes a moment to close.
class CoveredPopup final : public Implements<IStateController<bool>> {
 public:
  explicit CoveredPopup(bool isTop = false) : _isTop(isTop) {}

  Task<> OnStart(bool, ResourcesPtr, ChildrenPtr children, CancellationToken token) override {
    // The flag stops the recursion: the lower popup creates one with true, and that one creates
    // none.
    if (!_isTop)
      RunToDispose(children->Create<CoveredPopup>([] { return New<CoveredPopup>(true); }), false, token).Forget();
    return CompletedTask();
  }
  Task<InstructionPtr> Execute(ResourcesPtr, ChildrenPtr, CancellationToken token) override {
    co_await WaitUntil([token] { return token.IsCancelled(); });
    // Waits without the token, which is already cancelled here. The extra frame makes the top
    // popup finish later than the lower one, so the order of disposal shows whether the runner
    // waited for it.
    if (_isTop) co_await NextFrame();
    co_return StateMachineInstruction::GoBack;
  }
  Task<> OnDispose(CancellationToken) override {
    s_log.emplace_back(_isTop ? "dispose top" : "dispose below");
    return CompletedTask();
  }

 private:
  const bool _isTop;
};

// Only the asker's token is cancelled before the log is checked. The root's token stays live until
// then, so the popups can't have ended because the program did.
TEST(StateRunnerTest, WhatLiesOnAStateEndsBeforeItAlsoWhenOnlyItsAskerIsGone) {
  s_log.clear();
  const std::shared_ptr<IStateRunner> requests = New<StateRunner>();
  CancellationTokenSource end;
  const auto root =
      ControllersTreeBootstrap::Create<EmptyPayloadType, EmptyPayloadType>(New<StateRunnerController>(requests));
  const auto run = RunToDispose(root, {}, end.Token());
  CancellationTokenSource asker;
  const auto popup = requests->RunControllerToDispose(
      StateMachineInstruction::GoTo<CoveredPopup>([] { return New<CoveredPopup>(); }, false), asker.Token());
  Frames(2, {});
  asker.Cancel();
  Frames(5, {});
  // Raises the task's error if there is one, so this also checks that cancelling by the asker
  // isn't reported as a failure.
  popup.Result();
  EXPECT_THAT(s_log, ElementsAre("dispose top", "dispose below"));
  end.Cancel();
  Frames(2, {});
  run.Result();
}

TEST(StateRunnerTest, RunsStatesWhileTheRootIsThere) {
  s_log.clear();
  const std::shared_ptr<IStateRunner> requests = New<StateRunner>();
  EXPECT_THROW(requests->RunControllerToDispose(AnsweringPopup::Next()).Result(), InvalidOperationException);

  CancellationTokenSource end;
  const auto root =
      ControllersTreeBootstrap::Create<EmptyPayloadType, EmptyPayloadType>(New<StateRunnerController>(requests));
  const auto run = RunToDispose(root, {}, end.Token());
  const auto popup = requests->RunControllerToDispose(AnsweringPopup::Next());
  const auto torn = requests->RunControllerToDispose(AnsweringPopup::Next(true));
  // Leads to no state, so it fails before anything is created and adds nothing to the log.
  const auto nowhere = requests->RunControllerToDispose(StateMachineInstruction::GoBack);
  CancellationTokenSource asker;
  const auto unanswered = requests->RunControllerToDispose(AnsweringPopup::Next(), asker.Token());
  asker.Cancel();
  Frames(2, {});
  popup.Result();
  unanswered.Result();
  EXPECT_TRUE(IsError<InvalidCastException>(nowhere.Error()));
  EXPECT_TRUE(IsError<ControllerException>(torn.Error()));
  // The first two pairs come from the popup that answers and the one that throws, which is
  // disposed all the same. The last entry is from the cancelled popup, which never got to execute.
  EXPECT_THAT(s_log, ElementsAre("execute", "dispose", "execute", "dispose", "dispose"));

  end.Cancel();
  // Lets the controller notice the cancellation and drop its subscription, after which a request
  // fails as it did before the root ran.
  FrameLoop::RunFrame({});
  run.Result();
  EXPECT_THROW(requests->RunControllerToDispose(AnsweringPopup::Next()).Result(), InvalidOperationException);
}

}  // namespace
}  // namespace game
