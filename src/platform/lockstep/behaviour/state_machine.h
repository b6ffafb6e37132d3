// Behaviour as data: states within states, each with what a unit does there and what leads it elsewhere.
//
//   {"type": "StateMachine", "states": [
//     {"name": "Idle", "onUpdate": ["AI/LookAround"],
//      "transitions": [{"event": "TargetFound", "target": "Attack"}]},
//     {"name": "Attack", "onEnter": ["AI/Aim"], "onUpdate": ["AI/Shoot"],
//      "transitions": [{"if": [{"decision": "AI/HasTarget", "not": true}], "target": "Idle"}]}]}
//
// Actions and decisions are shared by all units and keep nothing for themselves: what must last lies in components and
// in the unit's blackboard.
#pragma once

#include <array>
#include <string>
#include <string_view>
#include <vector>

#include "platform/lockstep/behaviour/blackboard.h"

namespace game::lockstep {

class AIAction : public Asset {
 public:
  virtual void Update(Frame& frame, EntityRef entity) const = 0;
};

class AIDecision : public Asset {
 public:
  virtual bool Decide(Frame& frame, EntityRef entity) const = 0;
};

class StateMachine;

struct StateMachineAgent {
  // The places of nested states among their siblings, outermost first, up to a -1.
  using Path = std::array<std::int16_t, 4>;
  static constexpr Path kNowhere{-1, -1, -1, -1};

  AssetRef<AIValues> config;
  AssetRef<StateMachine> root;
  FP time;  // seconds in the current state
  Path current = kNowhere;
  Path entered = kNowhere;  // the states whose actions have last run
  std::int32_t kept = 0;    // how many of these, from the outermost one on, haven't been left since
  std::int32_t reserved = 0;

  void Visit(Fields& fields);
};

class StateMachine : public Asset {
 public:
  struct Condition {
    AssetRef<AIDecision> decision;
    bool isNegated = false;
    void Visit(Fields& fields);
  };
  // Taken when its event comes or, without one, after an update, if all conditions hold. A state without actions only
  // leads on: it doesn't wait for an update.
  struct Transition {
    std::string event;
    std::vector<Condition> conditions;
    FP after;            // not before so many seconds in the current state
    std::string target;  // a state's name; of its inner states the first ones follow
    void Visit(Fields& fields);
  };
  struct State {
    std::string name;
    std::vector<AssetRef<AIAction>> onEnter, onUpdate, onExit;
    std::vector<Transition> transitions;  // those of inner states come first
    std::vector<State> states;
    void Visit(Fields& fields);
  };
  std::vector<State> states;  // it begins in the first one

  // The entity needs a StateMachineAgent. Without one, or without a machine, nothing happens.
  static void SetUp(Frame& frame, EntityRef entity, AssetRef<StateMachine> root);

  // Runs the actions: first those of states that were left and entered since the last time, then those of the current
  // states, outer ones first. Once an action has led elsewhere, the others of the update are left out.
  static void Update(Frame& frame, EntityRef entity, FP deltaTime);

  // May change the state at once, but runs no action: events can be raised anywhere, also by actions. An event that no
  // transition waits for is dropped.
  static void Trigger(Frame& frame, EntityRef entity, std::string_view event);

  void Visit(Fields& fields);
};

}  // namespace game::lockstep
