// Makes the nodes of a graph from its data. Internal to graphs.
#pragma once

#include <map>
#include <memory>
#include <nlohmann/json_fwd.hpp>
#include <string>
#include <utility>
#include <vector>

#include "platform/graph/node.h"
#include "platform/scene/template_reader.h"

namespace game::graph::detail {

struct FlowStep {
  std::shared_ptr<Node> node;
  std::string name;  // its place in the list and its class, for messages
};

// A list of nodes, and where a flow goes on behind it.
struct FlowList {
  std::string name;
  std::vector<FlowStep> steps;
  const FlowList* above = nullptr;  // null for a whole flow
  std::size_t place = 0;            // of the node above that holds it

  std::string NameOf(std::size_t index) const;  // with all that it lies in
};

struct FlowPlace {
  const FlowList* list = nullptr;
  std::size_t index = 0;
};

struct GraphNodes {
  std::vector<std::shared_ptr<Node>> all;  // in the order of the data
  std::vector<std::unique_ptr<FlowList>> lists;
  std::map<std::string, FlowPlace> places;  // of the nodes with an id that flows can reach

  // Raises a FormatException for an unknown node or entrance.
  std::pair<FlowPlace, std::string> Find(const std::string& target) const;  // "ID" or "ID.PORT"
};

class GraphReader {
 public:
  using Json = nlohmann::ordered_json;

  // Without a place objects of the scene stay empty: that checks everything else.
  GraphReader(Graph* graph, const AssetFinder& assets, Ref<Transform> place)
      : _graph(graph), _assets(assets), _place(place) {}

  GraphNodes Read(const Json& flows);

 private:
  struct Link {
    InputPort* input;
    std::string source;  // "ID.PORT"
    std::string node;    // that wants the value
  };

  const FlowList& ReadList(const Json& json, std::string name, const FlowList* above, std::size_t place);
  std::shared_ptr<Node> ReadNode(const Json& json, bool isValue);
  void ReadReference(const Json& json, void* field, const FieldType& type);
  void ReadInput(const Json& json, InputPort& input);
  void ReadObject(const Json& json, void* field, const FieldType& type) const;
  AnyRef FindObject(std::string_view path, const ComponentClass& wanted) const;
  void Connect(const Link& link) const;

  Graph* const _graph;
  const AssetFinder& _assets;
  const Ref<Transform> _place;
  GraphNodes _nodes;
  std::map<std::string, Node*> _named;
  std::vector<Link> _links;
  // The place of the node that is being read; the list is null for a value node.
  const FlowList* _list = nullptr;
  std::size_t _index = 0;
};

}  // namespace game::graph::detail
