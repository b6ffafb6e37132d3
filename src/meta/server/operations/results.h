// What operations answer. A call that pays, gives or changes something has three ends:
//
//   const auto [isTaken, items] = co_await MetaServer::CollectRatingReward(id);
//   waiting.Dispose();
//   if (!isTaken) co_return TellOfFailure(isTaken.verdict);  // ui/popups/something_went_wrong.h
//   co_await Reveal(items);
//
// Until then the player sees that the game waits: it may take a lost line and its next login.
#pragma once

#include <cstdint>
#include <string>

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

struct Purchased {
  PurchaseResult result = PurchaseResult::Failed;
  Items items;
  bool isTest = false;                 // the store took no money
  Verdict verdict = Verdict::Unknown;  // without an answer the receipt is still needed
};

// What was gained, and how the operation went: whether it succeeded, or the backend's own result.
template <class Result>
struct Rewards {
  Outcome<Result> result;
  Items items;
};

}  // namespace game
