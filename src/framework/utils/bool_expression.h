// Conditions that are put together while the client runs: from a text, or from the conditions of several services.
#pragma once

#include <cstdint>
#include <functional>
#include <list>
#include <memory>
#include <string_view>

#include "platform/core/subscription.h"

namespace game {

class BoolExpressionEvaluator {
 public:
  using Comparator = std::function<bool(std::string_view literal, std::string_view value)>;

  // Evaluates texts such as "!(us|ca)&eu": "!" binds tighter than "&", and that tighter than "|". Each literal is true
  // when the comparator says so; white space around operators belongs to the literals. The right-hand side comes first,
  // and the left-hand side is asked only when it still matters. Raises a FormatException for a malformed expression.
  static bool Evaluate(std::string_view expression, std::string_view value, const Comparator& comparator);
};

// Holds when all of its conditions do, or any of them, and when it has none.
class MultiPredicate {
 public:
  enum class Operation : std::uint8_t { And, Or };
  explicit MultiPredicate(Operation operation) : _operation(operation) {}

  // The condition counts for as long as the returned subscription lives.
  Subscription Add(std::function<bool()> condition);

  // Asks every condition, in their order.
  bool Invoke() const;

 private:
  using Conditions = std::list<std::function<bool()>>;

  Operation _operation;
  std::shared_ptr<Conditions> _conditions = std::make_shared<Conditions>();
};

}  // namespace game
