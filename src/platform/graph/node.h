// Nodes, of which graphs are made. A graph makes its nodes anew at each start, so they may remember what has happened.
//
//   class MutesMusic final : public FlowNode {
//    public:
//     void Visit(Fields& fields) override { fields("Seconds", _seconds); }
//
//    protected:
//     void Run() override { MusicPlayer::Mute(_seconds.Get()); }
//
//    private:
//     Input<float> _seconds{1};
//   };
//   ClassesOf<Node>::Register<MutesMusic>();
#pragma once

#include <string>
#include <string_view>

#include "platform/core/cancellation.h"
#include "platform/core/object.h"
#include "platform/graph/ports.h"
#include "platform/tasks/task.h"

namespace game::graph {

class Graph;

// Where a flow goes on when it has passed a node.
struct Exit {
  enum class Kind : std::uint8_t { Behind, Nowhere, Into, Node };

  static Exit Behind() { return {}; }
  static Exit Nowhere() { return {Kind::Nowhere}; }
  static Exit Into(const Branch& branch) { return {Kind::Into, branch._list}; }
  static Exit To(std::string node) { return {Kind::Node, nullptr, std::move(node)}; }

  Kind kind = Kind::Behind;
  const detail::FlowList* list = nullptr;
  std::string node = {};
};

class Node : public virtual Object {
 public:
  enum class Kind : std::uint8_t { Flow, Value, Event };
  virtual Kind GetKind() const { return Kind::Flow; }

  virtual void Visit(Fields&) {}
  // Called on every node, whether a flow ever comes to it or not. The graph's waits are cancelled before the end.
  virtual void OnStart() {}
  virtual void OnEnd() {}

  // What a flow does here. It comes by the node's own entrance, which has no name, or by one that a GoTo names.
  virtual Task<Exit> Enter(std::string port, CancellationToken token);
  virtual bool HasEntrance(std::string_view port) const { return port.empty(); }

 protected:
  Graph& GetGraph() const { return *_graph; }

 private:
  friend class detail::GraphReader;
  Graph* _graph = nullptr;
};

// Acts at once.
class FlowNode : public Node {
 public:
  Task<Exit> Enter(std::string port, CancellationToken token) final;

 protected:
  virtual void Run() = 0;
};

// Keeps the flow until its task has ended.
class WaitingNode : public Node {
 public:
  Task<Exit> Enter(std::string port, CancellationToken token) final;

 protected:
  virtual Task<> Run(CancellationToken token) = 0;
};

// Only gives values.
class ValueNode : public Node {
 public:
  Kind GetKind() const final { return Kind::Value; }
};

// Stands at the beginning of a list of nodes, and starts a flow through it whenever its event arrives.
class EventNode : public Node {
 public:
  Kind GetKind() const final { return Kind::Event; }
  virtual void Listen() = 0;
  virtual void StopListening() {}
  virtual bool ListensLast() const { return false; }

 protected:
  void StartFlow();

 private:
  friend class detail::GraphReader;
  friend class Graph;
  const detail::FlowList* _behind = nullptr;  // null once its state has ended
};

// Start, If, Less, Delay, WaitUntil, GoTo and GoToState.
void RegisterGraphClasses();

}  // namespace game::graph
