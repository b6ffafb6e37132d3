// What a question takes for granted: that an offer is still sold at the price that it names, for example. When that is
// over, the question goes, and so does the bank that has been opened to pay for it:
//
//   const Premise isSold([=] { return IsStillOffered(*offer); });
//   if (!CanPay(co_await refill->CheckAndRefill(currency, price, true, isSold.UntilOver()))) co_return;
//
// It is looked at in each frame, because many things end with their time, and not with a new profile.
#pragma once

#include <functional>
#include <memory>

#include "platform/core/cancellation.h"
#include "platform/core/subscription.h"

namespace game {

class Premise final {
 public:
  explicit Premise(std::function<bool()> holds, const CancellationToken& asker = {});

  // Cancelled with the asker, too.
  CancellationToken UntilOver() const { return _end->Token(); }
  // To be asked before anything is paid: an answer may have ended it in this very frame.
  bool Holds() const { return !_end->IsCancelled() && _holds(); }

 private:
  std::function<bool()> _holds;
  std::shared_ptr<CancellationTokenSource> _end;
  Subscription _onFrame;
};

}  // namespace game
