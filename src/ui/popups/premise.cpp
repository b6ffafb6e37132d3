/*
 * Polls a condition once per update and cancels a token when it first fails, for good even if it
 * would hold again later.
 */
#include "ui/popups/premise.h"

#include <utility>

#include "platform/tasks/frame_loop.h"

namespace game {

Premise::Premise(std::function<bool()> holds, const CancellationToken& asker)
    : _holds(std::move(holds)),
      _end(std::make_shared<CancellationTokenSource>(asker)),
      _onFrame(FrameLoop::AddListener(FramePhase::Update, [holds = _holds, end = _end] {
        if (!end->IsCancelled() && !holds()) end->Cancel();
      })) {}

}  // namespace game
