/*
 * Loads graphs, checks them and runs their flows as coroutines. GraphAsset::Load parses the
 * document and reads it on trial until the assets it needs are loaded. Graph::Start reads the
 * flows again, this time for a real place, into a State, whose event nodes start flows;
 * State::Flow then carries each from node to node by the Exit that a node returns. GoToState ends
 * one State and enters another. The list of running graphs and the event listeners are static and
 * have no lock, so calls have to come from one thread.
 */
#include "platform/graph/graph.h"

#include <algorithm>
#include <list>
#include <nlohmann/json.hpp>

#include "platform/assets/assets.h"
#include "platform/core/format.h"
#include "platform/core/json_document.h"
#include "platform/graph/built_in_nodes.h"
#include "platform/graph/graph_reader.h"
#include "platform/scene/component_classes.h"
#include "platform/tasks/frame_loop.h"

namespace game::graph {
namespace {

using Json = nlohmann::ordered_json;

// More of them mean that a flow, or the graph, runs in a circle. Each state begins within the one before.
constexpr int kMostStepsInAFrame = 10000;
constexpr int kMostStatesInAFrame = 100;

// These pointers own nothing. Start adds one after its call to End has removed an older entry, and
// the destructor calls End too, so no graph is listed twice or after its death.
std::vector<Graph*> s_running;

// Functions can't be compared, so each handler sits behind a pointer by which it is found again
// and removed.
std::map<std::string, std::vector<std::shared_ptr<GraphEvents::Handler>>>& Listeners() {
  static std::map<std::string, std::vector<std::shared_ptr<GraphEvents::Handler>>> all;
  return all;
}

const Json& FlowsIn(const Json& document) {
  if (const auto flows = document.find("flows"); document.is_object() && flows != document.end()) return *flows;
  throw FormatException("A graph has flows or states.");
}

// A graph without states is visited once, with an empty name. The document keeps the order in
// which it was written, which is what makes the first state the one to begin with.
void ForEachState(const Json& document, const std::function<void(const std::string&, const Json&)>& visit) {
  if (!document.contains("states")) return visit("", FlowsIn(document));
  const auto& states = document.at("states");
  if (states.empty()) throw FormatException("There are no states.");
  for (const auto& [name, flows] : states.items()) visit(name, flows);
}

void RequireTarget(const IJump& jump, const detail::GraphNodes& nodes, const Json& document) {
  // Find is called only for the exception that it throws when the node or its entrance is missing.
  if (!jump.Node().empty()) nodes.Find(jump.Node());
  if (!jump.State().empty() && !(document.contains("states") && document.at("states").contains(jump.State())))
    throw FormatException(Format("There is no state \"{0}\".", jump.State()));
}

// What is wrong in a graph is told with its address.
template <class Function>
auto WithAddress(const std::string& address, Function read) {
  try {
    return read();
  } catch (const FormatException& error) {
    throw FormatException(Format("The graph {0}: {1}", address, error.Message()));
  }
}

}  // namespace

// One state of a running graph, or all of a graph that has none.
class Graph::State final : public Object {
 public:
  // Every state that is entered reads its flows anew, so its nodes carry nothing over from an
  // earlier visit. Assets come from those that the GraphAsset has already loaded.
  State(Graph& graph, const Json& flows) : _address(graph.Address()) {
    const AssetFinder assets = [&graph](Type type, const std::string& address) {
      return graph._asset->Find(type, address);
    };
    _nodes = detail::GraphReader(&graph, assets, graph._place).Read(flows);
  }

  // All nodes have started before the first event listens, and events that listen last have a
  // second pass to themselves. Listening may start a flow at once, and that flow may leave the
  // state, so cancellation is checked before each event.
  void Start() {
    for (const auto& node : _nodes.all) node->OnStart();
    for (const bool last : {false, true})
      for (const auto& node : _nodes.all)
        if (auto* const event = dynamic_cast<EventNode*>(node.get());
            event && event->ListensLast() == last && !_end.IsCancelled())
          event->Listen();
  }

  // Every node cleans up after itself, also when another one fails.
  void End() {
    if (_end.IsCancelled()) return;
    // Cancelling comes first, so the flows' token is already cancelled while the nodes are cleaned
    // up, and a second call returns above.
    _end.Cancel();
    for (const auto& node : _nodes.all) {
      try {
        if (auto* const event = dynamic_cast<EventNode*>(node.get())) {
          event->_behind = nullptr;  // An event that is being raised may still reach it.
          event->StopListening();
        }
        node->OnEnd();
      } catch (...) {
        Report(ClassNameOf(*node), std::current_exception());
      }
    }
  }

  // If `limit` is given, the flow ends with that list.
  Task<> Flow(detail::FlowPlace place, CancellationToken token, const detail::FlowList* limit = nullptr) {
    // Waiting reads this entry. An iterator into a list stays valid while other flows come and go.
    const auto flow = _flows.insert(_flows.end(), place);
    std::string port;
    auto frame = GameTime::FrameCount();
    int steps = 0;
    try {
      while (!token.IsCancelled() && FindStep(place, limit)) {
        *flow = place;
        const auto now = GameTime::FrameCount();
        // The count begins again when a wait has led into another frame. Within one frame 10000
        // steps pass and the next one throws, which stops two GoTo nodes that lead to each other
        // from hanging the game.
        if (std::exchange(frame, now) != now) steps = 0;
        if (++steps > kMostStepsInAFrame) throw InvalidOperationException("The flow runs in a circle without a wait.");
        const auto node = place.list->steps[place.index].node;
        // The port belongs to the jump that set it, so it is handed over once and the nodes that
        // follow get an empty one.
        const auto exit = co_await node->Enter(std::exchange(port, {}), token);
        switch (exit.kind) {
          case Exit::Kind::Behind: ++place.index; break;
          // A place without a list makes FindStep return false, which ends the flow.
          case Exit::Kind::Nowhere: place = {}; break;
          case Exit::Kind::Into: place = exit.list ? detail::FlowPlace{exit.list, 0} : Behind(place); break;
          // A target "both.0" gives the place of the node "both" and the port "0" for its Enter.
          case Exit::Kind::Node: std::tie(place, port) = _nodes.Find(exit.node); break;
        }
      }
    } catch (const OperationCancelledException&) {
    } catch (...) {
      // Once the token is cancelled, errors are no longer reported. Otherwise an error ends this
      // flow alone, and the others go on.
      if (!token.IsCancelled()) Report(place.list->NameOf(place.index), std::current_exception());
    }
    _flows.erase(flow);
  }

  std::vector<std::string> Waiting() const {
    std::vector<std::string> names;
    for (const auto& place : _flows)
      if (place.list && place.index < place.list->steps.size())
        names.push_back(Format("{0}: {1}", _address, place.list->NameOf(place.index)));
    return names;
  }
  CancellationToken Token() const { return _end.Token(); }

 private:
  static detail::FlowPlace Behind(detail::FlowPlace place) { return {place.list, place.index + 1}; }

  // At the end of a branch the flow goes on behind the node that holds it.
  static bool FindStep(detail::FlowPlace& place, const detail::FlowList* limit) {
    // If a branch of one node hangs on step 2 of a flow, index 1 in the branch is past its end and
    // becomes index 3 in the flow. When that is past the end too, the search climbs further. At
    // the limit it stops, so RunBranch doesn't continue in the list above.
    while (place.list && place.index >= place.list->steps.size())
      place = place.list->above && place.list != limit ? Behind({place.list->above, place.list->place})
                                                       : detail::FlowPlace();
    return place.list != nullptr;
  }

  void Report(const std::string& node, const std::exception_ptr& error) const {
    UnobservedErrors::Report(
        std::make_exception_ptr(Exception(Format("The graph {0} has failed at {1}.", _address, node), error)));
  }

  const std::string _address;
  detail::GraphNodes _nodes;
  std::list<detail::FlowPlace> _flows;
  CancellationTokenSource _end;
};

GraphAsset::GraphAsset(std::string address, std::unique_ptr<const Json> document)
    : _address(std::move(address)), _document(std::move(document)) {}

// It is defined here because the header only declares the JSON type, and deleting the document
// needs the full one.
GraphAsset::~GraphAsset() = default;

Task<std::shared_ptr<const GraphAsset>> GraphAsset::Load(std::string address) {
  const auto text = Assets::Load<TextAsset>(address);
  const auto content = co_await text;
  auto document = WithAddress(address, [&] { return std::make_unique<const Json>(ParseJson(content->Content())); });
  const auto asset = New<GraphAsset>(address, std::move(document));
  // A check that meets new assets returns false, they are awaited, and the document is read again.
  // With two assets the first check records both and the second finds nothing new; without assets
  // one check is enough.
  while (!asset->Check())
    for (const auto& need : std::vector(asset->_needs)) co_await std::get<AssetOperation>(need);
  co_return asset;
}

bool GraphAsset::Check() {
  const auto known = _needs.size();
  // This finder only records what is asked for and starts loading it. The nodes made here get an
  // empty reference and are thrown away.
  const AssetFinder assets = [this](Type type, const std::string& address) {
    const auto found = std::ranges::any_of(_needs, [&](const auto& need) {
      return std::get<Type>(need) == type && std::get<std::string>(need) == address;
    });
    if (!found) _needs.emplace_back(type, address, Assets::Load(AssetTypes::Get(type), address));
    return AnyRef();
  };
  WithAddress(_address, [&] {
    ForEachState(*_document, [&](const std::string&, const Json& flows) {
      // Without a graph and a place, paths to objects in a scene aren't looked up. Jumps are
      // checked after the whole read, since they may lead to nodes further down.
      const auto nodes = detail::GraphReader(nullptr, assets, nullptr).Read(flows);
      for (const auto& node : nodes.all)
        if (const auto* const jump = dynamic_cast<const IJump*>(node.get())) RequireTarget(*jump, nodes, *_document);
    });
  });
  return _needs.size() == known;
}

bool GraphAsset::HasStates() const { return _document->contains("states"); }

// The handle gives the object at an address, whatever its class: its own type parameter doesn't matter here.
AnyRef GraphAsset::Find(Type type, const std::string& address) const {
  for (const auto& [ownType, ownAddress, operation] : _needs)
    if (ownType == type && ownAddress == address) return AssetHandle<GameObject>(operation).Result();
  return {};
}

Graph::Graph(std::shared_ptr<const GraphAsset> asset, Ref<Transform> place) : _asset(std::move(asset)), _place(place) {}

Graph::~Graph() { End(); }

void Graph::Start() {
  End();
  s_running.push_back(this);
  const auto& document = _asset->Document();
  if (_asset->HasStates())
    Enter(document.at("states").front());
  else
    Enter(FlowsIn(document));
}

void Graph::End() {
  std::erase(s_running, this);
  // The member is emptied before the state ends, so a call to End from a node's clean-up finds
  // nothing left to do.
  if (const auto state = std::exchange(_state, nullptr)) state->End();
}

void Graph::GoToState(const std::string& name) {
  const auto& states = _asset->Document().at("states");
  const auto found = states.find(name);
  // An unknown name throws before anything has changed, so the current state goes on.
  if (found == states.end()) throw KeyNotFoundException(Format("There is no state {0}.", name));
  const auto now = GameTime::FrameCount();
  // The count starts again in a new frame. In the same frame the hundredth change is still allowed
  // and the next one throws, also before the current state ends.
  if (std::exchange(_lastChange, now) != now) _changes = 0;
  if (++_changes > kMostStatesInAFrame) throw InvalidOperationException("The states run in a circle without a wait.");
  if (const auto state = std::exchange(_state, nullptr)) state->End();
  Enter(*found);
}

void Graph::Enter(const Json& flows) {
  // The local pointer keeps the state alive during Start, where a node may already call GoToState
  // and replace the member. If reading fails, the member isn't set.
  const auto state = New<State>(*this, flows);
  _state = state;
  state->Start();
}

void Graph::StartFlow(const detail::FlowList& list, std::size_t index) {
  if (_state) _state->Flow({&list, index}, Token()).Forget();
}

void Graph::StartFlow(const Branch& branch) {
  if (const auto* const list = Exit::Into(branch).list) StartFlow(*list, 0);
}

Task<> Graph::RunBranch(const Branch& branch, CancellationToken token) {
  const auto* const list = Exit::Into(branch).list;
  // The list is passed twice, as the place to begin and as the limit at which the flow ends.
  // Without a state or a list the task is complete at once.
  return _state && list ? _state->Flow({list, 0}, std::move(token), list) : CompletedTask();
}

CancellationToken Graph::Token() const { return _state ? _state->Token() : CancellationToken(); }

std::vector<std::string> Graph::Waiting() const { return _state ? _state->Waiting() : std::vector<std::string>(); }

const std::vector<Graph*>& Graph::Running() { return s_running; }

Subscription GraphEvents::Listen(const std::string& name, Handler handler) {
  const auto entry = std::make_shared<Handler>(std::move(handler));
  Listeners()[name].push_back(entry);
  return Subscription([name, entry] { std::erase(Listeners()[name], entry); });
}

void GraphEvents::Raise(const std::string& name, const std::any& argument) {
  const auto found = Listeners().find(name);
  if (found == Listeners().end()) return;
  // The copy lets handlers subscribe and unsubscribe during the call. One that is removed
  // meanwhile is skipped by the count, and one that is added hears only the next event.
  for (const auto& handler : std::vector(found->second))
    if (std::ranges::count(Listeners()[name], handler) > 0) (*handler)(argument);
}

void GraphRunner::Run(std::shared_ptr<const GraphAsset> asset) {
  if (_graph) _graph->End();
  _graph = New<Graph>(std::move(asset), GetTransform());
  _graph->Start();
}

void GraphRunner::OnWake() {
  if (!_address.empty()) LoadAndRun().Forget();
}

Task<> GraphRunner::LoadAndRun() {
  // The token is taken before the wait, because the object may be destroyed while the graph loads,
  // and then the graph must not run.
  const auto token = DestroyToken();
  _isLoading = true;
  const Subscription end([this] { _isLoading = false; });
  auto asset = co_await GraphAsset::Load(_address);
  if (!token.IsCancelled()) Run(std::move(asset));
}

void GraphRunner::OnDestroy() {
  if (_graph) _graph->End();
}

Task<Exit> Node::Enter(std::string, CancellationToken) {
  throw InvalidOperationException(ClassNameOf(*this) + " has no entrance.");
}

Task<Exit> FlowNode::Enter(std::string, CancellationToken) {
  Run();
  co_return Exit::Behind();
}

Task<Exit> WaitingNode::Enter(std::string, CancellationToken token) {
  co_await Run(std::move(token));
  co_return Exit::Behind();
}

void EventNode::StartFlow() {
  // The event itself is step 0 of its list, so the flow begins at 1. The reader sets the list, and
  // the end of the state clears it, after which nothing starts.
  if (_behind) GetGraph().StartFlow(*_behind, 1);
}

// This has to run before a graph is loaded, because the reader makes nodes by their registered
// names.
void RegisterGraphClasses() {
  ComponentClasses::Register<GraphRunner>();
  RegisterBuiltInNodes();
}

}  // namespace game::graph
