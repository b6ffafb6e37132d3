#pragma once

#include <memory>
#include <optional>

#include "platform/core/subscription.h"

namespace game {

// Refuses an action while another one runs, a second purchase during the first for example:
//
//   const auto turn = _purchase.TryEnter();
//   if (!turn) co_return;
//
// The turn ends with its scope, also when the action fails. For actions that should wait in line, see AsyncLock.
class OneAtATime {
 public:
  [[nodiscard]] std::optional<Subscription> TryEnter() {
    if (std::exchange(*_isBusy, true)) return std::nullopt;
    return Subscription([isBusy = _isBusy] { *isBusy = false; });
  }
  bool IsBusy() const { return *_isBusy; }

 private:
  const std::shared_ptr<bool> _isBusy = std::make_shared<bool>(false);
};

}  // namespace game
