// Game triggers wait for one class of event, a click on some button for example, and call their handlers when one with
// the right parameters arrives. Screens and battles fire the events; tutorials own the triggers.
//
//   GameTriggersManager::Fire(NewUnitWindowClosed());
//   ReportButtonClick(UIElementId::MainMenu_BattleBtn);
#pragma once

#include <any>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <typeindex>
#include <vector>

#include "framework/ui/ui_element_id.h"
#include "platform/core/object.h"

namespace game {

class Fields;

struct ButtonClicked {
  UIElementId ElementId{};
};
struct RetreatedCommandExecutionStarted {};
struct NewUnitWindowClosed {};
struct DrawRewardCollected {};

enum class ShowingState : std::uint8_t { None, NewReward, WaitingUser, AllRewards };
struct LootboxRewardsStateChanged {
  ShowingState State = ShowingState::None;
};

// The click of every control that a tutorial can wait for: it sends the need event, then fires the trigger.
void ReportButtonClick(UIElementId elementId);

class GameTrigger : public virtual Object {
 public:
  explicit GameTrigger(std::type_index eventType) : _eventType(eventType) {}

  bool InvertResult = false;
  virtual void Visit(Fields& fields);  // what data says about the trigger

  std::type_index EventType() const { return _eventType; }
  void AddCallbackHandler(std::function<void(const std::any&)> handler) { _handlers.push_back(std::move(handler)); }

  // Whether the event matches; then the handlers have been called.
  virtual bool CheckEvent(const std::any& event);
  // An event that describes how things stand when the trigger is subscribed; it may be empty.
  virtual std::any GenerateEventOnStart() { return {}; }
  bool CheckOnStart() { return CheckEvent(GenerateEventOnStart()); }

 protected:
  void CallHandlers(const std::any& event) const;

 private:
  const std::type_index _eventType;
  std::vector<std::function<void(const std::any&)>> _handlers;
};

// A trigger for events of the class T, which looks at their parameters.
template <class T>
class GameTriggerOf : public GameTrigger {
 public:
  GameTriggerOf() : GameTrigger(typeid(T)) {}

  // Called after the untyped handlers.
  void AddTypedCallbackHandler(std::function<void(const T&)> handler) { _typedHandlers.push_back(std::move(handler)); }

  bool CheckEvent(const std::any& event) final {
    const auto* const typed = std::any_cast<T>(&event);
    if (!typed || CheckEventParameters(*typed) == InvertResult) return false;
    CallHandlers(event);
    for (const auto& handler : std::vector(_typedHandlers)) handler(*typed);
    return true;
  }
  std::any GenerateEventOnStart() final {
    auto event = GenerateTypedEventOnStart();
    return event ? std::any(std::move(*event)) : std::any();
  }

 protected:
  virtual bool CheckEventParameters(const T&) { return true; }
  virtual std::optional<T> GenerateTypedEventOnStart() { return std::nullopt; }

 private:
  std::vector<std::function<void(const T&)>> _typedHandlers;
};

// Holds triggers weakly. Handlers may subscribe, unsubscribe and fire while an event is dispatched.
class GameTriggersManager {
 public:
  // A trigger whose start event matches has called its handlers, and isn't registered.
  static void Subscribe(const std::shared_ptr<GameTrigger>& trigger);
  static void Unsubscribe(const GameTrigger& trigger);  // takes back one subscription

  // Reaches the triggers of exactly this class. Without any it costs one look-up.
  template <class T>
  static void Fire(const T& event) {
    if (HasTriggers(typeid(T))) Dispatch(event);
  }

 private:
  static bool HasTriggers(std::type_index eventType);
  static void Dispatch(const std::any& event);
};

}  // namespace game
