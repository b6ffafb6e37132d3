/*
 * Evaluates conditions written as text and groups of conditions given as functions. The parser
 * keeps operators and operands on two stacks and joins them into a tree as binding strength
 * allows; the evaluator then walks the tree from the right and asks the comparator about literals.
 * `MultiPredicate` instead holds functions in a shared list, from which subscriptions remove their
 * own.
 */
#include "framework/utils/bool_expression.h"

#include <algorithm>
#include <deque>
#include <vector>

#include "platform/core/errors.h"
#include "platform/core/text.h"

namespace game {
namespace {

struct Node {
  char operation = 0;  // 0 for a literal
  std::string_view literal;
  const Node* right = nullptr;
  const Node* left = nullptr;  // null for "!"
};

class Parser {
 public:
  const Node& Parse(std::string_view text) {
    while (!text.empty()) {
      // A token is one operator or the whole run up to the next: "us|ca" splits into "us", "|" and
      // "ca". The minimum of 1 takes an operator that stands in front.
      const auto length = std::max<std::size_t>(std::min(text.find_first_of("()|&!"), text.size()), 1);
      Read(text.substr(0, length));
      text.remove_prefix(length);
    }
    while (!_operators.empty()) Apply();
    return TakeOperand();  // the last complete expression; what may stand before it doesn't count
  }

 private:
  void Read(std::string_view token) {
    switch (const char symbol = token.front()) {
      case '(':
      // Both stand before their operand, so nothing that waits on the stack can be applied yet.
      case '!': _operators.push_back(symbol); break;
      case ')':
        while (!_operators.empty() && _operators.back() != '(') Apply();
        if (_operators.empty()) Fail();
        _operators.pop_back();
        break;
      case '|':
      case '&':
        while (!_operators.empty() && Binding(_operators.back()) >= Binding(symbol)) Apply();
        // Operators that bind as tightly have been applied by now, so "a&b&c" groups as "(a&b)&c".
        _operators.push_back(symbol);
        break;
      default: AddOperand({.literal = token});
    }
  }

  // The place in the text is the strength. "(" is the weakest, so no operator is applied across
  // it.
  static std::size_t Binding(char symbol) { return std::string_view("(|&!").find(symbol); }

  void Apply() {
    Node node{.operation = _operators.back()};
    // Reached when the text ends with a parenthesis still open.
    if (node.operation == '(') Fail();
    _operators.pop_back();
    // The right operand was pushed last, so it has to be taken first.
    node.right = &TakeOperand();
    if (node.operation != '!') node.left = &TakeOperand();
    AddOperand(node);
  }

  void AddOperand(const Node& node) { _operands.push_back(&_nodes.emplace_back(node)); }

  const Node& TakeOperand() {
    if (_operands.empty()) Fail();
    const auto& node = *_operands.back();
    _operands.pop_back();
    return node;
  }

  [[noreturn]] static void Fail() { throw FormatException("The expression is malformed."); }

  // Nodes point at one another, and a deque leaves its elements in place as it grows at the end.
  std::deque<Node> _nodes;
  std::vector<const Node*> _operands;
  std::vector<char> _operators;
};

}  // namespace

bool BoolExpressionEvaluator::Evaluate(std::string_view expression, std::string_view value,
                                       const Comparator& comparator) {
  const std::function<bool(const Node&)> holds = [&](const Node& node) {
    switch (node.operation) {
      case '!': return !holds(*node.right);
      case '&': return holds(*node.right) && holds(*node.left);
      case '|': return holds(*node.right) || holds(*node.left);
      default: return comparator(node.literal, value);
    }
  };
  // Owns the nodes, so it must outlive the walk. An empty expression leaves no operand and raises
  // the exception.
  Parser parser;
  return holds(parser.Parse(Trimmed(expression)));
}

Subscription MultiPredicate::Add(std::function<bool()> condition) {
  const auto added = _conditions->insert(_conditions->end(), std::move(condition));
  // The iterator stays valid while other conditions come and go, and the weak pointer lets a
  // subscription outlive the predicate.
  return Subscription([added, conditions = std::weak_ptr(_conditions)] {
    if (const auto alive = conditions.lock()) alive->erase(added);
  });
}

bool MultiPredicate::Invoke() const {
  const auto holding = std::ranges::count_if(*_conditions, [](const auto& condition) { return condition(); });
  if (_operation == Operation::Or && !_conditions->empty()) return holding > 0;
  // With no conditions this compares 0 with 0 and holds, for either operation.
  return holding == std::ssize(*_conditions);
}

}  // namespace game
