// The blackboard of units' behaviour: memory and settings, as values by name.
#pragma once

#include <map>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>

#include "platform/lockstep/asset.h"
#include "platform/lockstep/collections.h"
#include "platform/lockstep/math/vectors.h"

namespace game::lockstep {

class Frame;

// A truth, number, enumerator or vector; its readers know which. Written as true, 2.5 or "1, 0, -3".
class AIValue {
 public:
  constexpr AIValue() = default;
  template <class T>
  constexpr AIValue(const T& value) {  // NOLINT: values are given as they are
    if constexpr (std::is_same_v<T, FPVector3>)
      _numbers = value;
    else if constexpr (std::is_same_v<T, FPVector2>)
      _numbers = {value.x, value.y, 0};
    else if constexpr (std::is_enum_v<T>)
      _numbers.x = static_cast<std::int32_t>(value);
    else
      _numbers.x = value;
  }
  static AIValue Parse(std::string_view text);

  template <class T>
  constexpr T As() const {
    if constexpr (std::is_same_v<T, FPVector3>)
      return _numbers;
    else if constexpr (std::is_same_v<T, FPVector2>)
      return {_numbers.x, _numbers.y};
    else if constexpr (std::is_same_v<T, FP>)
      return _numbers.x;
    else if constexpr (std::is_same_v<T, bool>)
      return _numbers.x != 0;
    else
      return static_cast<T>(_numbers.x.ToInt());
  }

 private:
  FPVector3 _numbers;
};

std::string ToString(const AIValue& value);

// Configuration of behaviour, and the first values of blackboards.
class AIValues : public Asset {
 public:
  // Units look names up in every tick; most are told apart by their length.
  struct ShorterFirst {
    using is_transparent = void;
    bool operator()(std::string_view a, std::string_view b) const {
      return a.size() != b.size() ? a.size() < b.size() : a < b;
    }
  };
  std::map<std::string, AIValue, ShorterFirst> values;

  void Visit(Fields& fields);
};

// The memory of one unit.
struct Blackboard {
  DictionaryRef<std::uint64_t, AIValue> entries;  // by a hash of their names

  static Blackboard From(Frame& frame, AssetRef<AIValues> initial);

  // A name that the blackboard lacks reads as zero, and is logged once.
  template <class T>
  static T Get(Frame& frame, EntityRef entity, std::string_view key) {
    return Find(frame, entity, key).As<T>();
  }
  static void Set(Frame& frame, EntityRef entity, std::string_view key, const AIValue& value);

  void Visit(Fields& fields);

 private:
  static AIValue Find(Frame& frame, EntityRef entity, std::string_view key);
};

// A value that the game finds out for a unit.
class AIFunction : public Asset {
 public:
  virtual AIValue Evaluate(Frame& frame, EntityRef entity) const = 0;
};

// A value that data chooses: a constant, or one from the unit's blackboard or configuration, or from a function.
template <class T>
struct AIParam {
  T value{};
  std::string blackboard;  // a name in the blackboard, or empty
  std::string config;
  AssetRef<AIFunction> function;  // not for enumerators

  AIParam() = default;
  AIParam(T constant) : value(std::move(constant)) {}  // NOLINT: a constant is a parameter

  T Resolve(Frame& frame, EntityRef entity) const;

  template <class AnyFields>
  void Visit(AnyFields& fields) {
    fields("value", value);
    if constexpr (std::is_same_v<T, std::string>) return;
    fields("blackboard", blackboard);
    fields("config", config);
    if constexpr (!std::is_enum_v<T>) fields("function", function);
  }
};

// From the configuration of the unit's state machine; zero, and logged once, where it lacks the name.
AIValue FindConfigValue(Frame& frame, EntityRef entity, std::string_view key);
// Zero, and logged, where there is no such function.
AIValue Evaluate(Frame& frame, EntityRef entity, AssetRef<AIFunction> function);

template <class T>
T AIParam<T>::Resolve(Frame& frame, EntityRef entity) const {
  if constexpr (!std::is_same_v<T, std::string>) {
    if (!blackboard.empty()) return Blackboard::Get<T>(frame, entity, blackboard);
    if (!config.empty()) return FindConfigValue(frame, entity, config).template As<T>();
    if (function) return Evaluate(frame, entity, function).template As<T>();
  }
  return value;
}

}  // namespace game::lockstep
