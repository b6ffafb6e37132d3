/*
 * Drives a sentry's state machine by hand and compares the words that its actions write with the
 * expected ones. The rules load the machine, its actions and its values from JSON; the fixture
 * puts them on an entity, and the cases mix updates, events and a change of the blackboard. All
 * actions write into one shared string, which has to be emptied before each case.
 */
#include <gmock/gmock.h>

#include "platform/core/errors.h"
#include "platform/core/fields.h"
#include "platform/lockstep/behaviour/state_machine.h"
#include "platform/lockstep/simulation.h"

namespace game::lockstep {
namespace {

std::string s_written;

// Writes a word and may raise an event, as real actions do.
struct Say : AIAction {
  std::string text;
  AIParam<std::string> event;
  void Update(Frame& frame, EntityRef entity) const override {
    s_written += s_written.empty() ? text : " " + text;
    // The word comes before the event, so it stands ahead of whatever the event leads to. An empty
    // name must not be raised, since it would match the transitions that wait for no event.
    if (const auto name = event.Resolve(frame, entity); !name.empty()) StateMachine::Trigger(frame, entity, name);
  }
  void Visit(Fields& fields) {
    fields("text", text);
    fields("event", event);
  }
};

struct IsSet : AIDecision {
  AIParam<bool> value;
  bool Decide(Frame& frame, EntityRef entity) const override { return value.Resolve(frame, entity); }
  void Visit(Fields& fields) { fields("value", value); }
};

class BehaviourRules : public Rules {
 public:
  BehaviourRules() {
    components.Add<Blackboard, StateMachineAgent>();
    const auto database = std::make_shared<AssetDatabase>();
    database->AddType<StateMachine>("StateMachine");
    database->AddType<AIValues>("AIValues");
    database->AddType<Say>("Say");
    database->AddType<IsSet>("IsSet");
    // Each path is also the word that its action writes, so the machine's lists read like the
    // expected output.
    for (const std::string word : {"+Guard", "Guard", "-Guard", "+Stand", "Stand", "-Stand", "+Look", "Look", "-Look",
                                   "+Fight", "-Fight", "+Aim", "Aim", "-Aim", "Late"})
      database->Load(word, R"({"type": "Say", "text": ")" + word + "\"}");
    database->Load("Shout", R"({"type": "Say", "text": "Shout", "event": {"value": "Alarm"}})");
    database->Load("IsLoud", R"({"type": "IsSet", "value": {"blackboard": "Loud"}})");
    database->Load("MayFight", R"({"type": "IsSet", "value": {"config": "MayFight"}})");
    database->Load("Config", R"({"type": "AIValues", "values": {"MayFight": true}})");
    database->Load("Memory", R"({"type": "AIValues", "values": {"Loud": false, "Place": "1, 2.5, -3", "Count": 7}})");
    // In paths, Guard is 0 and holds Stand, Choose, Circle and Look as 0 to 3; Fight is 1 and
    // holds Aim as 0 and Shoot as 1. Choose and Circle have no actions, Circle leads to itself,
    // and no state is called Nowhere.
    database->Load("Sentry", R"({"type": "StateMachine", "states": [
      {"name": "Guard", "onEnter": ["+Guard"], "onUpdate": ["Guard"], "onExit": ["-Guard"],
       "transitions": [{"event": "Alarm", "if": [{"decision": "MayFight"}], "target": "Fight"}],
       "states": [
         {"name": "Stand", "onEnter": ["+Stand"], "onUpdate": ["Stand"], "onExit": ["-Stand"],
          "transitions": [{"event": "Noise", "target": "Look"}, {"event": "Nonsense", "target": "Nowhere"},
                          {"event": "Doubt", "target": "Choose"}, {"after": 1.5, "target": "Look"}]},
         {"name": "Choose",
          "transitions": [{"if": [{"decision": "IsLoud"}], "target": "Look"}, {"target": "Circle"}]},
         {"name": "Circle", "transitions": [{"target": "Circle"}]},
         {"name": "Look", "onEnter": ["+Look"], "onUpdate": ["Look"], "onExit": ["-Look"],
          "transitions": [{"if": [{"decision": "IsLoud", "not": true}], "target": "Stand"}]}]},
      {"name": "Fight", "onEnter": ["+Fight"], "onExit": ["-Fight"],
       "transitions": [{"event": "Alarm", "target": "Fight"}, {"event": "Calm", "target": "Guard"}],
       "states": [
         {"name": "Aim", "onEnter": ["+Aim"], "onUpdate": ["Aim"], "onExit": ["-Aim"],
          "transitions": [{"event": "Ready", "target": "Shoot"}]},
         {"name": "Shoot", "onUpdate": ["Shout", "Late"]}]}]})");
    assets = database;
  }
  Systems CreateSystems(const BattleSetup&) const override { return {}; }
  std::unique_ptr<BattleSetup> ReadSetup(std::span<const std::uint8_t>) const override {
    return std::make_unique<BattleSetup>();
  }
  std::unique_ptr<PlayerSetup> ReadPlayer(const Frame&, PlayerRef, std::span<const std::uint8_t>) const override {
    return nullptr;
  }
};

class BehaviourTest : public ::testing::Test {
 protected:
  BehaviourTest() { Reset(); }

  void Reset() {
    entity = frame.Create();
    frame.Set(entity, Blackboard::From(frame, AssetRef<AIValues>::Parse("Memory")));
    frame.Set(entity, StateMachineAgent{.config = AssetRef<AIValues>::Parse("Config")});
    // Needs the agent set above, whose config it keeps. It runs no action, so the words cleared
    // next are those of the case before.
    StateMachine::SetUp(frame, entity, AssetRef<StateMachine>::Parse("Sentry"));
    s_written.clear();
  }

  std::string log;
  // Members are built in this order: the callback writes to the log above, and the frame below is
  // made from the simulation.
  Simulation simulation{std::make_shared<BehaviourRules>(),
                        {.playerCount = 1},
                        [this](Severity, const std::string& text) { log += text + "\n"; }};
  Frame frame{simulation};
  EntityRef entity;
};

TEST_F(BehaviourTest, RunsActionsInUpdatesOnly) {
  const std::string begin = "+Guard +Stand Guard Stand";
  // With Noise, Alarm and Calm the path goes from {0, 0} to {0, 3}, {1, 0} and back to {0, 0}
  // between two updates. Guard was left on the way, so it is exited and entered again although the
  // path is the same as before. Look and Fight were never entered and write nothing.
  const struct {
    std::vector<std::string> events;  // "" is an update
    std::string written;
  } cases[] = {
      {{"", ""}, begin + " Guard Stand"},
      {{"", "", "", "", ""}, begin + " Guard Stand Guard Stand Guard Stand -Stand +Look Guard Look"},  // in time
      {{"", "Noise", "Silence"}, begin},                        // nothing before the next update
      {{"", "Noise", ""}, begin + " -Stand +Look Guard Look"},  // the outer state goes on
      {{"", "Noise", "", ""}, begin + " -Stand +Look Guard Look -Look +Stand Guard Stand"},
      {{"", "Loud", "Noise", "", ""}, begin + " -Stand +Look Guard Look Guard Look"},
      {{"", "Alarm", ""}, begin + " -Stand -Guard +Fight +Aim Aim"},            // from the outer state to an inner one
      {{"", "Noise", "Alarm", "Calm", ""}, begin + " -Stand -Guard " + begin},  // passed through, never entered
      {{"", "Loud", "Doubt", ""}, begin + " -Stand +Look Guard Look"},          // by way of a state without actions
      {{"", "Doubt", ""}, begin + " -Stand Guard"},                             // which may lead nowhere
      {{"Alarm", "", "Alarm", ""}, "+Fight +Aim Aim -Aim -Fight +Fight +Aim Aim"},  // into itself: begins anew
      {{"Alarm", "Ready", "", ""}, "+Fight Shout -Fight +Fight +Aim Aim"},  // its own event, and no late actions
  };
  for (const auto& [events, written] : cases) {
    Reset();
    for (const auto& event : events) {
      // At half a second each, the first four updates compare times of 0, 0.5, 1 and 1.5 with the
      // wait of 1.5 in Stand. So the fourth sets out for Look, and the fifth runs the actions of
      // the move.
      if (event.empty())
        StateMachine::Update(frame, entity, 0.5_fp);
      else if (event == "Loud")
        Blackboard::Set(frame, entity, "Loud", true);
      else
        StateMachine::Trigger(frame, entity, event);
    }
    EXPECT_EQ(s_written, written) << ::testing::PrintToString(events);
  }
  EXPECT_EQ(log, "");
}

TEST_F(BehaviourTest, MeasuresTheTimeInAState) {
  const auto time = [&] { return frame.Get<StateMachineAgent>(entity)->time; };
  // The third update compares a time of 1 with the wait of 1.5 and adds its own half second
  // afterwards, so the unit is still in Stand.
  for (int i = 0; i < 3; ++i) StateMachine::Update(frame, entity, 0.5_fp);
  EXPECT_EQ(time(), 1.5_fp);
  StateMachine::Trigger(frame, entity, "Noise");
  EXPECT_EQ(time(), 0);
}

TEST_F(BehaviourTest, KeepsValuesByName) {
  EXPECT_EQ(Blackboard::Get<FPVector3>(frame, entity, "Place"), (FPVector3{1, 2.5_fp, -3}));
  EXPECT_EQ(Blackboard::Get<int>(frame, entity, "Count"), 7);
  Blackboard::Set(frame, entity, "Place", FPVector2{4, 5});
  EXPECT_EQ(Blackboard::Get<FPVector2>(frame, entity, "Place"), (FPVector2{4, 5}));
  EXPECT_EQ(log, "");

  // A missing name reads as zero, and is logged once.
  EXPECT_FALSE(Blackboard::Get<bool>(frame, entity, "Missing"));
  // The first read has stored a zero under this name, so the second one finds it.
  EXPECT_FALSE(Blackboard::Get<bool>(frame, entity, "Missing"));
  EXPECT_EQ(log, "The blackboard of " + ToString(entity) + " lacks \"Missing\".\n");
  log.clear();
  // The blackboard holds an entry for "Missing" by now, but the configuration notes its misses
  // under another key, so the first one is still logged.
  for (int i = 0; i < 2; ++i) EXPECT_FALSE(FindConfigValue(frame, entity, "Missing").As<bool>());
  EXPECT_EQ(log, "The behaviour configuration of " + ToString(entity) + " lacks \"Missing\".\n");
  // After the comma only an empty text is left, which is no number.
  EXPECT_THROW(AIValue::Parse("1, "), FormatException);
  // Works without an update, as SetUp has already made Stand the current state.
  StateMachine::Trigger(frame, entity, "Nonsense");
  EXPECT_THAT(log, ::testing::HasSubstr("has no state \"Nowhere\""));
  // Without a blackboard the value is zero as well, and nothing is stored or logged.
  EXPECT_FALSE(Blackboard::Get<bool>(frame, {}, "Loud"));
}

}  // namespace
}  // namespace game::lockstep
