/*
 * Turns the JSON of flows into nodes, lists and connections. Read takes the flows one by one;
 * ReadList makes a list's steps, ReadNode makes a node and fills its fields, and ReadReference
 * leads back to ReadList for branches and, through ReadInput, to ReadNode for nested values. Links
 * written with "from" are collected on the way and connected at the end, so they may point
 * forward. The members _list and _index hold the step being read and must be put back after each
 * nested read. The result is moved out, so a reader serves one Read.
 */
#include "platform/graph/graph_reader.h"

#include <cctype>
#include <nlohmann/json.hpp>

#include "platform/core/format.h"
#include "platform/core/json_document.h"
#include "platform/core/text.h"
#include "platform/scene/component_classes.h"
#include "platform/scene/field_binding.h"
#include "platform/scene/scenes.h"

namespace game::graph::detail {
namespace {

using Json = nlohmann::ordered_json;

constexpr std::string_view kAsset = "asset:";

// The node's class, and its settings beside the names that belong to the graph.
std::pair<std::string, const Json*> ClassIn(const Json& json) {
  // It is static because the caller gets a pointer to it. In the other case the pointer leads into
  // the document, which has to outlive its use.
  static const Json nothing = Json::object();
  if (json.is_string()) return {json.get<std::string>(), &nothing};
  if (!json.is_object()) throw FormatException("A node is written as its class with its settings.");
  const Json* settings = nullptr;
  std::string name;
  // From {"id": "a", "GoTo": "both.0"} this takes the class GoTo and the setting "both.0".
  for (const auto& [key, value] : json.items()) {
    if (key == "id" || key == "port") continue;
    if (settings) throw FormatException(Format("A node has one class, not {0} and {1}.", name, key));
    name = key;
    settings = &value;
  }
  if (!settings) throw FormatException("A node has no class.");
  return {name, settings};
}

std::string TextAt(const Json& json, const char* name) {
  // A missing name is no error and gives an empty text; only a value of another kind is refused.
  if (!json.is_object() || !json.contains(name)) return "";
  const auto& text = json.at(name);
  if (!text.is_string()) throw FormatException(Format("Expected a text as \"{0}\".", name));
  return text.get<std::string>();
}

// Of "node.port"; a node alone has no port.
std::pair<std::string, std::string> Split(std::string_view target) {
  // TakePart removes the node's name from the front of the target, so what remains afterwards is
  // the port. "both.0" gives "both" and "0".
  std::string node(TakePart(target, '.'));
  return {std::move(node), std::string(target)};
}

// Uses a node's own Visit to look for an output instead of filling fields. In a node with the
// fields A, B and Result it passes over the two inputs and finds Result, with or without that
// name.
class OutputFinder final : public Fields {
 public:
  explicit OutputFinder(std::string name) : _name(std::move(name)) {}
  const OutputPort* found = nullptr;  // the first one when it has no name

 private:
  void Field(const char* name, void* value, const FieldType& type) override {
    const bool isOutput = type.kind == FieldKind::Reference && type.reference.handle == Type::Of<OutputPort>();
    if (isOutput && !found && (_name.empty() || _name == name)) found = static_cast<const OutputPort*>(value);
  }
  const std::string _name;
};

const OutputPort& OutputOf(Node& node, const std::string& port) {
  OutputFinder finder(port);
  node.Visit(finder);
  if (!finder.found) throw FormatException(Format("{0} gives no value {1}.", ClassNameOf(node), port));
  return *finder.found;
}

// Says where an error is.
template <class Function>
void InNode(const std::string& name, Function read) {
  // Nested calls each put their name in front, so a message reads like "flow 1: 2. If: 1. GoTo:
  // ...".
  try {
    read();
  } catch (const FormatException& error) {
    throw FormatException(Format("{0}: {1}", name, error.Message()));
  }
}

void RequireFit(const InputPort& input, const OutputPort& output) {
  if (!input.Accepts(output.ValueType()))
    throw FormatException(Format("A {0} doesn't fit there.", output.ValueType().Name()));
}

}  // namespace

std::pair<FlowPlace, std::string> GraphNodes::Find(const std::string& target) const {
  const auto [id, port] = Split(target);
  // Only steps of flows are listed here. The id of a nested value is known for reading from it,
  // but a jump to it fails.
  const auto found = places.find(id);
  if (found == places.end()) throw FormatException(Format("There is no node \"{0}\" to go to.", id));
  const auto& node = *found->second.list->steps[found->second.index].node;
  if (!node.HasEntrance(port)) throw FormatException(Format("{0} has no entrance \"{1}\".", ClassNameOf(node), port));
  return {found->second, port};
}

std::string FlowList::NameOf(std::size_t index) const {
  // A branch has no name of its own and takes that of the step which holds it, up to the flow:
  // "flow 1, 2. If, 1. Delay".
  return Format("{0}, {1}", above ? above->NameOf(place) : name, steps[index].name);
}

GraphNodes GraphReader::Read(const Json& flows) {
  if (!flows.is_array()) throw FormatException("Flows are a list of lists.");
  for (std::size_t i = 0; i < flows.size(); ++i) {
    const auto name = Format("flow {0}", i + 1);
    InNode(name, [&] {
      const auto& list = ReadList(flows[i], name, nullptr, 0);
      auto* const event = list.steps.empty() ? nullptr : dynamic_cast<EventNode*>(list.steps[0].node.get());
      if (!event) throw FormatException("It doesn't begin with an event.");
      event->_behind = &list;
    });
  }
  // By now every node has been made, so a link can find its source wherever that stands in the
  // flows.
  for (const auto& link : _links) InNode(link.node, [&] { Connect(link); });
  return std::move(_nodes);
}

const FlowList& GraphReader::ReadList(const Json& json, std::string name, const FlowList* above, std::size_t place) {
  if (!json.is_array()) throw FormatException("A list of nodes is wanted.");
  // Each list has its own allocation, so its address holds while more lists are added and when the
  // result is moved. Events, branches and places all point to lists.
  auto& list = *_nodes.lists.emplace_back(std::make_unique<FlowList>());
  list.name = std::move(name);
  list.above = above;
  list.place = place;
  for (const auto& step : json) {
    // Branches refer to the step that holds them, so it has its place before it is read.
    const auto index = list.steps.size();
    list.steps.push_back({nullptr, Format("{0}. {1}", index + 1, ClassIn(step).first)});
    InNode(list.steps[index].name, [&] {
      // While the node's fields are read, these two tell a branch which step holds it and give a
      // link its name for errors. A branch reads its own steps in between, so the outer values are
      // put back.
      const auto outer = std::pair(std::exchange(_list, &list), std::exchange(_index, index));
      const auto node = ReadNode(step, false);
      std::tie(_list, _index) = outer;
      if (node->GetKind() == Node::Kind::Event && (index > 0 || above))
        throw FormatException("An event begins a flow.");
      list.steps[index].node = node;
      if (const auto id = TextAt(step, "id"); !id.empty()) _nodes.places[id] = {&list, index};
    });
  }
  return list;
}

std::shared_ptr<Node> GraphReader::ReadNode(const Json& json, bool isValue) {
  const auto [className, settings] = ClassIn(json);
  const auto node = ClassesOf<Node>::Make(className);
  if ((node->GetKind() == Node::Kind::Value) != isValue)
    throw FormatException(isValue ? "No value comes from there." : "No flow can pass there.");
  node->_graph = _graph;
  _nodes.all.push_back(node);
  // Ids are unique within one read, values included. Each state is read by its own reader, so two
  // states may use the same id.
  if (const auto id = TextAt(json, "id"); !id.empty() && !_named.emplace(id, node.get()).second)
    throw FormatException(Format("There are two nodes \"{0}\".", id));
  // A bare setting is wrapped, so that {"GoTo": "both.0"} is read like a list with that one
  // setting. Lists and objects pass as they are.
  ReadFields(settings->is_structured() ? *settings : Json::array({*settings}), node.get(), FieldsOfAny<Node>(),
             [this](const Json& value, void* field, const FieldType& type) { ReadReference(value, field, type); });
  return node;
}

void GraphReader::ReadReference(const Json& json, void* field, const FieldType& type) {
  const auto handle = type.reference.handle;
  const auto read = [this](const Json& value, void* inner, const FieldType& innerType) {
    ReadReference(value, inner, innerType);
  };
  if (handle == Type::Of<InputPort>()) {
    ReadInput(json, *static_cast<InputPort*>(field));
  } else if (handle == Type::Of<Branch>()) {
    // ReadInput clears the list while it reads a value's node, because a flow never passes there
    // and a branch would have no step to return to.
    if (!_list) throw FormatException("A value has no branches.");
    static_cast<Branch*>(field)->_list = &ReadList(json, "", _list, _index);
  } else if (handle == Type::Of<PartPort>()) {
    const auto [className, settings] = ClassIn(json);
    // The part is made by its class name and its fields are read with the same function, so ports
    // inside it work as they do in a node.
    const auto [part, fields] = static_cast<PartPort*>(field)->Make(className);
    ReadFields(*settings, part, *fields, read);
  } else if (handle == Type::Of<OutputPort>()) {
    throw FormatException("That value comes from the node itself.");
  } else {
    ReadObject(json, field, type);
  }
}

void GraphReader::ReadInput(const Json& json, InputPort& input) {
  if (json.is_object() && json.contains("from")) {
    // The source may not have been read yet, so only its name is kept. The link's own place is
    // noted now, because the current step will have changed by the time it is connected.
    _links.push_back({&input, TextAt(json, "from"), _list ? _list->NameOf(_index) : "a value"});
  } else if (json.is_object() && !json.empty() && ClassesOf<Node>::Has(ClassIn(json).first)) {
    const auto outerList = std::exchange(_list, nullptr);
    const auto node = ReadNode(json, true);
    _list = outerList;
    // Without a "port" beside the class, the node's first output is taken.
    const auto& output = OutputOf(*node, TextAt(json, "port"));
    RequireFit(input, output);
    input.Connect(output);
  } else {
    // A single value is read as the field of a record would be, references included.
    ReadFields(json, input.Constant(), input.ConstantType(),
               [this](const Json& value, void* field, const FieldType& type) { ReadReference(value, field, type); });
  }
}

void GraphReader::ReadObject(const Json& json, void* field, const FieldType& type) const {
  const auto* const wanted = ComponentClasses::Find(type.reference.target);
  const auto* const path = json.is_string() ? &json.get_ref<const std::string&>() : nullptr;
  if (!wanted || !path || path->starts_with(kAsset)) return ReadAssetReference(json, field, type, _assets);
  // While a graph is only being checked there is no scene to search, so a wrong path shows up when
  // the state is read for a run.
  if (!_place) return;
  const auto part = FindObject(*path, *wanted);
  if (!part) throw FormatException(Format("There is no {0} at \"{1}\".", wanted->type.Name(), *path));
  *static_cast<AnyRef*>(field) = part;
}

AnyRef GraphReader::FindObject(std::string_view path, const ComponentClass& wanted) const {
  if (!path.starts_with('/')) return game::detail::FindByPath(*_place, path, wanted);
  AnyRef part;
  // A path such as "/Zones/Ford" is tried as "Zones/Ford" from the top of each scene, and the
  // first scene that has a match wins.
  for (const auto& scene : Scenes::All())
    if (!part) part = game::detail::FindByPath(*scene->GetTransform(), path.substr(1), wanted);
  return part;
}

void GraphReader::Connect(const Link& link) const {
  const auto [id, port] = Split(link.source);
  const auto source = _named.find(id);
  if (source == _named.end()) throw FormatException(Format("There is no node \"{0}\" to read from.", id));
  // A source that is only an id has an empty port and so gives the node's first output. The types
  // are compared here just as they are for a nested value.
  const auto& output = OutputOf(*source->second, port);
  RequireFit(*link.input, output);
  link.input->Connect(output);
}

}  // namespace game::graph::detail
