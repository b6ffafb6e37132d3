// What operations answer.
#pragma once

#include <cstdint>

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

struct Purchased {
  PurchaseResult result = PurchaseResult::Failed;
  Items items;
  bool isTest = false;      // the store took no money
  bool isAnswered = false;  // otherwise nobody knows what became of it: the receipt is still needed
};

// What was gained, and how the operation went: whether it succeeded, or the backend's own result.
template <class Result>
struct Rewards {
  Result result{};
  Items items;
};

}  // namespace game
