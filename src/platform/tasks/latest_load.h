#pragma once

#include <utility>

#include "platform/core/cancellation.h"

namespace game {

// Lets only the latest of overlapping loads, animations and the like take effect:
//
//   const auto load = _iconLoad.Begin(DestroyToken());
//   const auto icon = co_await look.LoadIconAsync();
//   if (!load.IsCancelled()) _icon->SetSprite(icon);
class LatestLoad {
 public:
  // Cancels the one before. The new one is cancelled with the owner's token too.
  CancellationToken Begin(const CancellationToken& owner = {}) {
    std::exchange(_latest, CancellationTokenSource(owner)).Cancel();
    return _latest.Token();
  }
  void Cancel() { _latest.Cancel(); }

 private:
  CancellationTokenSource _latest;
};

}  // namespace game
