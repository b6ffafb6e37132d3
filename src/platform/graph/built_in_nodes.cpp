/*
 * Defines the nodes for starting, branching, comparing, waiting and jumping, and registers them so
 * that the graph reader can make them by class name. Visit names the fields that a graph's
 * settings fill. A flow then calls Enter, whose Exit says where it goes on, while value nodes are
 * never entered and only compute when an input asks them.
 */
#include "platform/graph/built_in_nodes.h"

#include "platform/graph/graph.h"
#include "platform/tasks/frame_loop.h"

namespace game::graph {
namespace {

// Its flows begin when the graph starts, after all other events are subscribed.
class Start final : public EventNode {
 public:
  bool ListensLast() const override { return true; }
  void Listen() override { StartFlow(); }
};

class If final : public Node {
 public:
  void Visit(Fields& fields) override {
    fields("Condition", _condition);
    fields("True", _true);
    fields("False", _false);
  }
  // The condition is read once, on entry. When the chosen branch was left out, the flow goes on
  // behind this node, as it also does at the end of a branch.
  Task<Exit> Enter(std::string, CancellationToken) override { co_return Exit::Into(_condition.Get() ? _true : _false); }

 private:
  Input<bool> _condition;
  Branch _true;
  Branch _false;
};

class Less final : public ValueNode {
 public:
  void Visit(Fields& fields) override {
    fields("A", _a);
    fields("B", _b);
    fields("Result", _result);
  }

 private:
  Input<double> _a;
  Input<double> _b;
  // The comparison runs whenever the result is asked for, so a waiting node connected to it sees
  // changes of A and B.
  Output<bool> _result{[this] { return _a.Get() < _b.Get(); }};
};

// In game time.
class Delay final : public WaitingNode {
 public:
  void Visit(Fields& fields) override { fields("Seconds", _seconds); }

 protected:
  // The seconds are read once, when the wait begins.
  Task<> Run(CancellationToken token) override { co_await DelaySeconds(_seconds.Get(), token); }

 private:
  Input<float> _seconds;
};

class WaitUntil final : public WaitingNode {
 public:
  void Visit(Fields& fields) override { fields("Condition", _condition); }

 protected:
  Task<> Run(CancellationToken token) override {
    // The prefix is needed because the class has the same name as the function. The condition is
    // passed as a function, so that it can be read again during the wait.
    co_await game::WaitUntil([this] { return _condition.Get(); }, token);
  }

 private:
  Input<bool> _condition;
};

class GoTo final : public graph::Node, public Implements<IJump> {
 public:
  void Visit(Fields& fields) override { fields("Target", _target); }
  std::string Node() const override { return _target; }
  Task<Exit> Enter(std::string, CancellationToken) override { return FromResult(Exit::To(_target)); }

 private:
  std::string _target;
};

class GoToState final : public graph::Node, public Implements<IJump> {
 public:
  void Visit(Fields& fields) override { fields("Target", _target); }
  std::string State() const override { return _target; }
  Task<Exit> Enter(std::string, CancellationToken) override {
    // This ends the state to which the current flow belongs and enters the next one before it
    // returns. The old flow therefore has nowhere to go.
    GetGraph().GoToState(_target);
    co_return Exit::Nowhere();
  }

 private:
  std::string _target;
};

}  // namespace

void RegisterBuiltInNodes() { ClassesOf<Node>::Register<Start, If, Less, Delay, WaitUntil, GoTo, GoToState>(); }

}  // namespace game::graph
