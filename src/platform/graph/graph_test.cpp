/*
 * Writes small graphs as JSON into a temporary folder, loads and starts them, steps through frames
 * and compares the outcome. The nodes defined here push texts into s_said, which the tests empty
 * with TakeSaid, while errors handed to UnobservedErrors land in the fixture's _errors. Run calls
 * Load and then starts a graph. The last test calls Load alone, since its mistakes have to show
 * before anything starts.
 */
#include "platform/graph/graph.h"

#include <gmock/gmock.h>

#include "platform/assets/assets.h"
#include "platform/core/unobserved_errors.h"
#include "platform/scene/scenes.h"
#include "platform/storage/files.h"
#include "platform/testing/frames.h"
#include "platform/testing/temporary_folder.h"

namespace game::graph {
namespace {

using ::testing::ElementsAre;
using ::testing::HasSubstr;
using ::testing::IsEmpty;

// Lies outside the fixture, as nodes are made from the data by class name and are handed no
// fixture. It therefore outlives a test.
std::vector<std::string> s_said;

// Leaves the list empty, so an expectation sees just what was said since the last call.
std::vector<std::string> TakeSaid() { return std::exchange(s_said, {}); }

class Say final : public FlowNode {
 public:
  void Visit(Fields& fields) override {
    fields("Text", _text);
    fields("Said", _said);
  }
  // Nodes that no flow has reached get this call too, so the number of "end" texts is the number
  // of Say nodes that ended.
  void OnEnd() override { s_said.push_back("end"); }

 protected:
  void Run() override {
    s_said.push_back(_text.Get());
    // The added mark tells a value read through the port from the text itself: "one" is read as
    // "one!".
    _said.Set(_text.Get() + "!");
  }

 private:
  Input<std::string> _text;
  Output<std::string> _said;
};

class Twice final : public WaitingNode {
 public:
  void Visit(Fields& fields) override { fields("What", _what); }

 protected:
  Task<> Run(CancellationToken token) override {
    // The second run begins once the first has ended. Both get the same token, so one cancellation
    // covers whichever is under way.
    co_await GetGraph().RunBranch(_what, token);
    co_await GetGraph().RunBranch(_what, token);
  }

 private:
  Branch _what;
};

class Fail final : public FlowNode {
 protected:
  void Run() override { throw InvalidOperationException("broken"); }
};

class Called final : public EventNode {
 public:
  void Visit(Fields& fields) override { fields("Name", _name); }
  void Listen() override {
    // The handler holds this, so the subscription is kept for StopListening to end it while the
    // node still exists.
    _call = GraphEvents::Listen(_name, [this](const std::any&) { StartFlow(); });
  }
  void StopListening() override { _call.End(); }

 private:
  std::string _name;
  Subscription _call;
};

Event<> s_bell;

class Rung final : public EventNode {
 public:
  void Listen() override { s_bell.Subscribe(this, &Rung::StartFlow); }
  void StopListening() override { s_bell.Unsubscribe(this, &Rung::StartFlow); }
};

class PlaceName final : public ValueNode {
 public:
  void Visit(Fields& fields) override {
    fields("Of", _of);
    fields("Name", _name);
  }

 private:
  Ref<GameObject> _of;
  // The function runs at each read and so gives the object's name at that moment.
  Output<std::string> _name{[this] { return _of->Name(); }};
};

class GraphTest : public ::testing::Test {
 protected:
  GraphTest() {
    RegisterGraphClasses();
    // Happens again for each test, which does no harm: registering a known name replaces its
    // entry.
    ClassesOf<Node>::Register<Say, Twice, Fail, Called, Rung, PlaceName>();
    Assets::UseFolder(_folder.Path());
    UnobservedErrors::SetHandler([this](const auto& error) { _errors.push_back(MessageOf(error)); });
  }
  // The graph goes before the texts are dropped, so that nothing its nodes say on the way out is
  // left for the next test. The handler holds this and has to be gone before _errors is.
  ~GraphTest() override {
    _graph = nullptr;
    TakeSaid();
    Scenes::Clear();
    UnobservedErrors::SetHandler(nullptr);
  }

  // An exception_ptr shows its content only when it is rethrown. Anything not derived from
  // std::exception would leave this function.
  static std::string MessageOf(const std::exception_ptr& error) {
    try {
      std::rethrow_exception(error);
    } catch (const std::exception& known) {
      return known.what();
    }
  }

  void Load(const std::string& text) {
    // The count starts anew with each test's fixture, so the first graph is Graph1, as the
    // expected messages have it. A load that fails uses up its number too.
    const auto name = "Graph" + std::to_string(++_count);
    ReplaceFile(_folder.Path() / (name + ".json"), text);
    Assets::UseFolder(_folder.Path());
    _asset = Finish(GraphAsset::Load(name));
  }
  void Run(const std::string& text) {
    Load(text);
    // The path "/Here" in the first test finds this object.
    _graph = New<Graph>(_asset, GameObject::Create("Here")->GetTransform());
    _graph->Start();
  }

  TemporaryFolder _folder;
  int _count = 0;
  std::shared_ptr<const GraphAsset> _asset;
  std::shared_ptr<Graph> _graph;
  std::vector<std::string> _errors;
};

TEST_F(GraphTest, AFlowWaitsBranchesAndGoesOnBehind) {
  Run(R"({"flows": [["Start", {"Say": "one", "id": "first"},
    {"If": {"Condition": {"Less": [1, 2]}, "True": [{"Delay": 1}, {"Say": [{"from": "first.Said"}]}], "False": [{"Say": "no"}]}},
    {"Say": [{"PlaceName": "/Here"}]}]]})");
  EXPECT_THAT(TakeSaid(), ElementsAre("one"));
  // The place names the whole way down: If is third in the flow, after Start and Say, and Delay is
  // first in its branch.
  EXPECT_THAT(_graph->Waiting(), ElementsAre("Graph1: flow 1, 3. If, 1. Delay"));
  Frames(2, std::chrono::seconds(1));
  EXPECT_THAT(TakeSaid(), ElementsAre("one!", "Here"));
  EXPECT_THAT(_graph->Waiting(), IsEmpty());
}

TEST_F(GraphTest, ANodeRunsABranchWithoutWhatIsBehindIt) {
  // The end of the If's inner list leads on to "in", but the end of the outer branch leads back to
  // Twice. Otherwise "behind" would come after the first "in".
  Run(R"({"flows": [["Start", {"Twice": [[{"If": [{"Less": [1, 2]}, [{"Delay": 1}]]}, {"Say": "in"}]]}, {"Say": "behind"}]]})");
  Frames(4, std::chrono::seconds(1));
  EXPECT_THAT(TakeSaid(), ElementsAre("in", "in", "behind"));
}

TEST_F(GraphTest, TheEndReachesEveryNodeAndNoFlowGoesOn) {
  Run(R"({"flows": [["Start", {"Delay": 1}, {"Say": "late"}], [{"Called": "again"}, {"Say": "called"}]]})");
  GraphEvents::Raise("again");
  GraphEvents::Raise("again");
  EXPECT_THAT(TakeSaid(), ElementsAre("called", "called"));
  _graph->End();
  GraphEvents::Raise("again");
  Frames(3, std::chrono::seconds(1));
  // One "end" comes from each of the two Say nodes, though no flow had reached the first. The
  // cancelled Delay never lets "late" through.
  EXPECT_THAT(TakeSaid(), ElementsAre("end", "end"));
  _graph->Start();  // with new nodes
  Frames(3, std::chrono::seconds(1));
  EXPECT_THAT(TakeSaid(), ElementsAre("late"));
}

TEST_F(GraphTest, AStateEndsWhenItIsLeft) {
  Run(R"({"states": {
    "Menu": [["Start", {"Delay": 1}, {"GoToState": "Shop"}, {"Say": "never"}], ["Start", {"Delay": 5}, {"Say": "never"}]],
    "Shop": [["Start", {"Say": "shop"}]]}})");
  // Twelve seconds outlast the Delay of 5, so a flow of Menu that survived the change would say
  // "never". Both Say nodes of Menu end before Shop begins.
  Frames(12, std::chrono::seconds(1));
  EXPECT_THAT(TakeSaid(), ElementsAre("end", "end", "shop"));
}

// Whoever raises an event may still reach those who have just stopped listening.
TEST_F(GraphTest, AnEventOfALeftStateStartsNothing) {
  Run(R"({"states": {
    "Menu": [["Rung", {"GoToState": "Shop"}], ["Rung", {"Say": "late"}], ["Start", {"Delay": 5}]],
    "Shop": [["Start", {"Delay": 1}]]}})");
  s_bell.Raise();
  // The first Rung has left Menu during the raise, so the second must not say "late". The "end" is
  // that of its Say.
  EXPECT_THAT(TakeSaid(), ElementsAre("end"));
}

TEST_F(GraphTest, StatesThatLeadToEachOtherWithoutAWaitAreReported) {
  Run(R"({"states": {"Menu": [["Start", {"GoToState": "Shop"}]], "Shop": [["Start", {"GoToState": "Menu"}]]}})");
  EXPECT_EQ(_errors.size(), 1u);
}

TEST_F(GraphTest, AFailureEndsItsFlowOnlyAndSaysWhereItWas) {
  Run(R"({"flows": [["Start", "Fail", {"Say": "never"}], ["Start", {"Say": "other"}],
                    ["Start", {"Say": "", "id": "round"}, {"GoTo": "round"}]]})");
  EXPECT_THAT(_errors, ElementsAre("The graph Graph1 has failed at flow 1, 2. Fail.",
                                   "The graph Graph1 has failed at flow 3, 2. Say."));
  // The third flow adds a text at each round until it is stopped, so just the first text is
  // compared. It shows that the second flow ran despite the failure in the first.
  EXPECT_EQ(TakeSaid().front(), "other");
}

TEST_F(GraphTest, MistakesAreFoundWhenTheFileIsLoaded) {
  // Order matters: each case loads one graph, so the ninth is Graph9 and the eleventh Graph11. A
  // case put in before them shifts those numbers.
  const std::pair<const char*, const char*> cases[] = {
      {R"([["Start", "Nonsense"]])", "flow 1: 2. Nonsense: There is no Node Nonsense."},
      {R"([["Start", {"Say": {"Txt": "x"}}]])", "There is no field Txt."},
      {R"([["Start", {"GoTo": "nowhere"}]])", "There is no node \"nowhere\" to go to."},
      {R"([["Start", {"Say": "x", "id": "a"}, {"GoTo": "a.5"}]])", "Say has no entrance \"5\"."},
      {R"([["Start", {"Say": [{"from": "a.Said"}]}]])", "There is no node \"a\" to read from."},
      {R"([["Start", {"Say": [{"Less": [1, 2]}]}]])", "doesn't fit there"},
      {R"([[{"Say": "x"}]])", "flow 1: It doesn't begin with an event."},
      {R"([["Start", {"GoToState": "Shop"}]])", "There is no state \"Shop\"."},
      {R"([["Start",, "Say"]])", "The graph Graph9: [json.exception"},
      {R"([["Start", {"Say": "x", "id": 5}]])", "flow 1: 2. Say: Expected a text as \"id\"."},
      {R"([], "states": {})", "The graph Graph11: There are no states."}};
  for (const auto& [flows, message] : cases) {
    try {
      // The text is pasted in as the value of "flows", which lets the last case close its list and
      // add "states" beside it.
      Load(std::string(R"({"flows": )") + flows + "}");
      ADD_FAILURE() << flows;
    } catch (const Exception& error) {
      EXPECT_THAT(error.Message(), HasSubstr(message));
    }
  }
}

}  // namespace
}  // namespace game::graph
