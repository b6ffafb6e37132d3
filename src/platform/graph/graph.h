// Graphs: what tutorials and missions do, as data.
//
//   {"flows": [["StartTutorialEvent",
//     {"SpawnUnit": {"_tag": "rifles"}},
//     {"If": {"Condition": {"IsPCNode": {}}, "True": [{"ShowStandaloneHint": {"HintTextTerm": "Tutorial/MOVE"}}]}},
//     {"WaitGameTriggerNode": {"Trigger": {"SquadInZoneTrigger": {"Tag": "rifles", "TargetObject": "/Zones/Ford"}}}},
//     {"GoTo": "both.0"}]]}
//
// Each flow begins with an event and passes its nodes one after another. A node is its class with its settings; "id"
// beside the class names it for GoTo and for {"from": "ID.PORT"}, which takes a value from it. A value node may also
// stand where its value is wanted, and the only setting may stand for all. Objects are paths in the scene where the
// graph runs, assets their addresses.
//
// A graph may have states instead, each with its own flows: {"states": {"Menu": [...], "Shop": [...]}}. It begins in
// the first one, and GoToState leaves one for another.
#pragma once

#include <any>
#include <cstdint>
#include <functional>
#include <memory>
#include <nlohmann/json_fwd.hpp>
#include <string>
#include <tuple>
#include <vector>

#include "platform/assets/asset_operation.h"
#include "platform/core/subscription.h"
#include "platform/graph/node.h"
#include "platform/scene/game_object.h"

namespace game::graph {

// A graph's file with all that it needs.
class GraphAsset final : public Object {
 public:
  // Finds unknown classes, fields, ports and assets: each is a FormatException that names its place.
  static Task<std::shared_ptr<const GraphAsset>> Load(std::string address);

  GraphAsset(std::string address, std::unique_ptr<const nlohmann::ordered_json> document);
  ~GraphAsset() override;

  const std::string& Address() const { return _address; }
  const nlohmann::ordered_json& Document() const { return *_document; }
  bool HasStates() const;
  AnyRef Find(Type type, const std::string& address) const;  // one of the assets that it needs

 private:
  // Makes all nodes once, without a scene. False when that has found assets that aren't loaded yet.
  bool Check();

  const std::string _address;
  const std::unique_ptr<const nlohmann::ordered_json> _document;
  std::vector<std::tuple<Type, std::string, AssetOperation>> _needs;
};

// One run of a graph. A failing node ends its flow, and is reported.
class Graph final : public Object {
 public:
  // Paths begin at the place, or with a "/" at the top of any scene.
  Graph(std::shared_ptr<const GraphAsset> asset, Ref<Transform> place);
  ~Graph() override;

  void Start();
  void End();
  bool IsRunning() const { return _state != nullptr; }
  const std::string& Address() const { return _asset->Address(); }

  void GoToState(const std::string& name);
  void StartFlow(const Branch& branch);  // beside those that run
  // Ends with the branch, and doesn't go on behind it. The token has to be cancelled with the state's.
  Task<> RunBranch(const Branch& branch, CancellationToken token);
  void StartFlow(const detail::FlowList& list, std::size_t index);
  CancellationToken Token() const;  // ends with the state

  // The nodes at which flows stand now, to find out why a graph doesn't go on.
  std::vector<std::string> Waiting() const;
  static const std::vector<Graph*>& Running();

 private:
  class State;
  void Enter(const nlohmann::ordered_json& flows);

  const std::shared_ptr<const GraphAsset> _asset;
  const Ref<Transform> _place;
  std::shared_ptr<State> _state;
  std::int64_t _lastChange = 0;  // the frame of it
  int _changes = 0;              // of the state in that frame
};

// Events that every running graph can hear, by their names.
class GraphEvents {
 public:
  using Handler = std::function<void(const std::any& argument)>;
  static Subscription Listen(const std::string& name, Handler handler);
  static void Raise(const std::string& name, const std::any& argument = {});
};

// Runs a graph for as long as its object lives. In a template it names the graph, which is loaded when the object
// wakes.
class GraphRunner final : public Component {
 public:
  void Run(std::shared_ptr<const GraphAsset> asset);  // in place of the one before
  bool IsLoading() const { return _isLoading; }

  void Visit(Fields& fields) override { fields("graph", _address); }

 protected:
  void OnWake() override;
  void OnDestroy() override;

 private:
  Task<> LoadAndRun();

  std::string _address;
  std::shared_ptr<Graph> _graph;
  bool _isLoading = false;
};

}  // namespace game::graph
