// Results of operations. A call that pays, gives or changes something has three ends: it has worked, it was refused, or
// nobody knows, because no answer has come. AwaitAnswer (ui/popups/await_answer.h) shows the player that the game
// waits, which may take a lost line and its next login, and tells him of a failure.
#pragma once

#include <cstdint>
#include <string>
#include <type_traits>

#include "meta/items/item.h"
#include "protomodel/rpc/rpc.proto.h"

namespace game {

namespace rpc = protomodel::rpc;

enum class PurchaseResult : std::uint8_t {
  Failed,
  Success,
  Canceled,
  AlreadyApplied,
  Pending,
  Exhausted,
  FailedToValidate,
};

// Whether the backend has answered. Whichever it is, the player's profile is the present one when an operation ends.
enum class Verdict : std::uint8_t {
  Answered,  // with yes or no, as the result says
  Dropped,   // it was in trouble, and nothing has happened
  Unknown,   // it may have happened: only the profile can tell
};

// An operation's result, and what it stands on. It passes for the result itself, which is a failure without an answer.
template <class Result>
struct Outcome {
  Outcome(Result result_ = {}, Verdict verdict_ = {}) : result(result_), verdict(verdict_) {}  // NOLINT: a result too
  operator Result() const { return result; }                                                   // NOLINT

  Result result;
  Verdict verdict;
};

template <class Result>
std::string ToString(const Outcome<Result>& outcome) {
  return ToString(outcome.result);
}

// The same for whole responses.
template <class Response>
struct Answered : Response {
  Verdict verdict{};
};

// Whether an operation has done what it was asked for.
template <class Result>
bool HasWorked(const Result& result) {
  if constexpr (requires { result.result; })
    return HasWorked(result.result);
  else if constexpr (std::is_enum_v<Result>)
    return result == Result::Success;
  else
    return static_cast<bool>(result);
}

struct Purchased {
  PurchaseResult result = PurchaseResult::Failed;
  Items items;
  bool isTest = false;                 // the store took no money
  Verdict verdict = Verdict::Unknown;  // without an answer the receipt is still needed
};

// The gain of an operation, and how it went: whether it succeeded, or the backend's own result.
template <class Result>
struct Rewards {
  Outcome<Result> result;
  Items items;
};

}  // namespace game
