// Nodes that wait for game triggers and graph events, and those that join flows.
#include <algorithm>
#include <charconv>
#include <vector>

#include "platform/tasks/frame_loop.h"
#include "services/guidance/tutorial_controller.h"
#include "tutorial/nodes/node_bases.h"
#include "tutorial/triggers/battle_triggers.h"
#include "tutorial/ui/mission_hub_element.h"

namespace game::tutorial {
namespace {

// Triggers for lasting conditions answer for themselves; for the others the check they make on
// start is used.
bool IsSoAlready(GameTrigger& trigger) {
  const auto* const lasting = dynamic_cast<const ILastingTrigger*>(&trigger);
  return lasting ? lasting->IsSoAlready() : trigger.CheckOnStart();
}

// Once things stand as the trigger asks, flows pass straight through, whenever that came about. Until then the guidance
// is renewed again and again: the player may have closed or deselected what it speaks of.
class WaitGameTriggerNode : public WaitingNode {
 public:
  void Visit(Fields& fields) override {
    fields("Trigger", _trigger);
    fields("Meanwhile", _meanwhile);
  }

 protected:
  Task<> Run(CancellationToken token) override {
    // Once passed, the node stays open for later flows, since nothing here clears the flag.
    if (_processed) co_return;
    if (!_trigger) throw ArgumentException("The node has no trigger.", "type");
    // Checked before waiting, because a condition that already holds may raise no further event,
    // and the flow would then wait for one.
    _processed = IsSoAlready(*_trigger.Get());
    if (_processed) co_return;
    // Made from the flow's token, so the guidance stops when the flow is cancelled, and it can
    // also be stopped alone when the wait is over.
    CancellationTokenSource guidance(token);
    const Subscription end([&guidance] { guidance.Cancel(); });  // It may wait for a control to point at.
    // Not awaited, so the guidance runs beside the wait and a slow branch cannot delay the
    // trigger.
    Guide(guidance.Token()).Forget();
    co_await WaitForTrigger(_trigger.Get(), token);
    _processed = true;
  }

 private:
  // Runs the branch at once, then again after a pause, until the trigger has come or the token is
  // cancelled. The pause starts when the branch is done: a branch of 2 seconds begins anew every
  // 2.5 seconds.
  Task<> Guide(CancellationToken token) {
    constexpr float kInterval = 0.5f;  // seconds
    while (!_processed) {
      co_await GetGraph().RunBranch(_meanwhile, token);
      co_await DelaySeconds(kInterval, token);
    }
  }

  graph::Part<GameTrigger> _trigger;
  Branch _meanwhile;
  bool _processed = false;
};

// Whether things stand as the trigger would wait for.
class HasGameTriggerHappened final : public ValueNode {
 public:
  void Visit(Fields& fields) override {
    fields("Trigger", _trigger);
    fields("Result", _result);
  }

 private:
  graph::Part<GameTrigger> _trigger;
  // A missing trigger counts as not happened, whereas the waiting node throws for it.
  Output<bool> _result{[this] { return _trigger && IsSoAlready(*_trigger.Get()); }};
};

// Waits for a click on one element and can darken the screen around it meanwhile. Run and Darken
// proceed side by side, and _processed tells each whether the click has come.
class WaitButtonClickedGameTriggerNode final : public WaitingNode {
 public:
  void Visit(Fields& fields) override {
    fields("ElementId", _trigger->ElementId);
    fields("Enable Cut Out", _enableCutOut);
  }
  // If the graph ends before the click, the cut-out is still up and is removed here; after a click
  // Run has done that already. The hold on the window is released in both cases.
  void OnEnd() override {
    if (_shown && !_processed) _shown->DisableIrisShot();
    _window.Release();
  }

 protected:
  Task<> Run(CancellationToken token) override {
    if (_processed) co_return;
    // Loading the window may take a while, so it is not awaited and a click counts from the start.
    if (_enableCutOut.Get()) Darken(token).Forget();
    co_await WaitForTrigger(_trigger, token);
    _processed = true;
    if (_shown) _shown->DisableIrisShot();
  }

 private:
  Task<> Darken(CancellationToken token) {
    _shown = co_await _window.Load(token);
    // The click may have come while the window was loading. Without this check the cut-out would
    // appear after Run had already finished with it.
    if (_shown && !_processed) co_await _shown->EnableIrisShot(_trigger->ElementId, token);
  }

  const std::shared_ptr<ButtonClickedTrigger> _trigger = New<ButtonClickedTrigger>();
  Input<bool> _enableCutOut;
  WindowHold _window;
  Ref<ITutorialWindow> _shown;
  bool _processed = false;
};

// Starts a flow each time its trigger fires, or only the first time if so set, and passes on the
// event's data.
class GameTriggerEvent final : public EventNode {
 public:
  void Visit(Fields& fields) override {
    fields("Trigger", _trigger);
    fields("_handleOnlyOnce", _handleOnlyOnce);
    fields("TriggerData", _triggerData);
  }
  void Listen() override {
    if (!_trigger) throw ArgumentException("The node has no trigger.", "type");
    _trigger->AddCallbackHandler([this](const std::any& event) {
      // The data has to be set before the flow starts, as the nodes in it may read this output.
      _triggerData.Set(event);
      // Listening stops before the flow starts, so that an event raised by the flow itself cannot
      // start it again.
      if (_handleOnlyOnce) StopListening();
      StartFlow();
    });
    GameTriggersManager::Subscribe(_trigger.Get());
  }
  void StopListening() override {
    if (_trigger) GameTriggersManager::Unsubscribe(*_trigger.Get());
  }

 private:
  graph::Part<GameTrigger> _trigger;
  bool _handleOnlyOnce = false;
  Output<std::any> _triggerData;
};

// Hears of an event of all graphs. Each class gives its name.
class NamedEventNode : public EventNode {
 public:
  void Listen() override {
    // Take runs before the flow, so a derived class has its outputs filled when the first node
    // reads them.
    _event = GraphEvents::Listen(EventName(), [this](const std::any& argument) {
      Take(argument);
      StartFlow();
    });
  }
  void StopListening() override { _event.End(); }

 protected:
  virtual const char* EventName() const = 0;
  virtual void Take(const std::any&) {}

 private:
  Subscription _event;
};

class StartTutorialEvent final : public NamedEventNode {
  const char* EventName() const override { return "StartTutorial"; }
};
class NextTutorialStepEvent final : public NamedEventNode {
  const char* EventName() const override { return "NextTutorialStepEvent"; }
};
class MetaTutorialFinishedEvent final : public NamedEventNode {
  const char* EventName() const override { return "MetaTutorialFinishedEvent"; }
};
class MissionFinishedEvent final : public NamedEventNode {
 public:
  void Visit(Fields& fields) override { fields("Result", _result); }

 protected:
  const char* EventName() const override { return "MissionFinishedEvent"; }
  void Take(const std::any& argument) override {
    // An argument of another type gives a null result, and the flow starts all the same.
    const auto* const mission = std::any_cast<Ref<MissionData>>(&argument);
    _result.Set(mission ? *mission : nullptr);
  }

 private:
  Output<Ref<MissionData>> _result;
};

class TutorialCompletedEvent final : public EventNode {
 public:
  void Visit(Fields& fields) override {
    fields("_tutorialId", _tutorialId);
    fields("Result", _result);
  }
  void Listen() override {
    // Without a controller there is nothing to subscribe to, and this event does not start a flow.
    if (const auto controller = TutorialController::Instance())
      _completion = controller->TutorialCompleted.Subscribe([this](simulation::TutorialId id) {
        // The controller reports every completed tutorial, so the others are filtered out by id.
        if (id == _tutorialId) StartFlow();
      });
  }
  void StopListening() override { _completion.End(); }

 private:
  simulation::TutorialId _tutorialId{};
  Output<simulation::TutorialId> _result{[this] { return _tutorialId; }};
  Subscription _completion;
};

// Once, when the object comes into view.
class ObjectOnScreenEvent final : public EventNode {
 public:
  void Visit(Fields& fields) override { fields("ObjectForDetection", _object); }
  void Listen() override {
    // The window that can judge visibility is loaded in the background. Until it is there, the
    // listener below finds _shown empty and simply tries again on the next frame.
    LoadWindow().Forget();
    _frames = FrameLoop::AddListener(FramePhase::Update, [this] {
      if (_isTriggered || !_shown || !_object || !_shown->IsObjectOnScreen(_object)) return;
      // Set before the flow starts and never cleared, so the event stays a single one even if
      // listening begins again.
      _isTriggered = true;
      StartFlow();
    });
  }
  void StopListening() override { _frames.End(); }
  void OnEnd() override { _window.Release(); }

 private:
  Task<> LoadWindow() { _shown = co_await _window.Load(GetGraph().Token()); }

  Ref<GameObject> _object;
  WindowHold _window;
  Ref<ITutorialWindow> _shown;
  Subscription _frames;
  bool _isTriggered = false;
};

// Lets flows go on once each of its numbered entrances has been used, and from then on always.
class WhenAll final : public Node {
 public:
  void Visit(Fields& fields) override { fields("InputControl", _inputControl); }
  // All entrances begin as unused. The limits match those in HasEntrance, so every numbered port
  // accepted there has a place in this list.
  void OnStart() override { _hasCome.resize(static_cast<std::size_t>(std::clamp(_inputControl, 1, 10))); }

  bool HasEntrance(std::string_view port) const override {
    // With 3 set, the ports "0", "1" and "2" exist, while "3" and "x" do not. The unnumbered
    // entrance is accepted too.
    return port.empty() || port == "enter" || Number(port) < std::clamp(_inputControl, 1, 10);
  }
  Task<Exit> Enter(std::string port, CancellationToken) override {
    // The unnumbered entrance marks nothing, as its number is out of range; a flow through it only
    // passes if the node is already open.
    if (const auto number = Number(port); number < std::ssize(_hasCome))
      _hasCome[static_cast<std::size_t>(number)] = true;
    // With two entrances, a flow through "0" stops here, and so does a second one through "0". The
    // first through "1" goes on, and so does each one after it, because marks are not cleared.
    const bool isOpen = std::ranges::count(_hasCome, false) == 0;
    co_return isOpen ? Exit::Behind() : Exit::Nowhere();
  }

 private:
  // The whole text must be a number that is not negative. An empty port, "2a" or "-1" gives 1000,
  // which lies above the limit of 10 and so fails every range check.
  static int Number(std::string_view port) {
    int number = 0;
    const auto [end, error] = std::from_chars(port.data(), port.data() + port.size(), number);
    return error == std::errc() && end == port.data() + port.size() && number >= 0 ? number : 1000;
  }

  int _inputControl = 2;
  std::vector<bool> _hasCome;
};

// Passes on flows that come through "Event", all of them or only the first. The plain entrance is
// accepted but leads nowhere.
class WhenAny final : public Node {
 public:
  void Visit(Fields& fields) override { fields("_once", _once); }
  bool HasEntrance(std::string_view port) const override { return port.empty() || port == "enter" || port == "Event"; }
  Task<Exit> Enter(std::string port, CancellationToken) override {
    const bool goesOn = port == "Event" && !(_once && _alreadyFinished);
    // Stays true after the first flow passed on, so with _once set the later ones end here.
    _alreadyFinished = _alreadyFinished || goesOn;
    co_return goesOn ? Exit::Behind() : Exit::Nowhere();
  }

 private:
  bool _once = false;
  bool _alreadyFinished = false;
};

}  // namespace

void RegisterEventNodes() {
  ClassesOf<Node>::Register<WaitGameTriggerNode, HasGameTriggerHappened, WaitButtonClickedGameTriggerNode,
                            GameTriggerEvent, StartTutorialEvent, NextTutorialStepEvent, MetaTutorialFinishedEvent,
                            MissionFinishedEvent, TutorialCompletedEvent, ObjectOnScreenEvent, WhenAll, WhenAny>();
}

}  // namespace game::tutorial
