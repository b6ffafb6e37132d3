/*
 * Plays an ad, then holds until the payment is seen, the token is cancelled or the longest wait is
 * over. The whole sequence is one task, which runs inside AwaitAnswer.
 */
#include "ui/popups/watch_ad.h"

#include <chrono>
#include <utility>

#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "meta/server/meta_server.h"
#include "platform/tasks/frame_loop.h"
#include "ui/popups/await_answer.h"

namespace game {
namespace {

constexpr std::chrono::seconds kLongestPayment{10};

const LoggerOf<IAdsManager> s_log;

}  // namespace

Task<bool> WatchAd(WatchAdParams ad, CancellationToken token, std::function<bool()> isPaid) {
  const auto before = MetaServer::Profile();  // The backend may be faster than the player.
  // The capture by reference holds because this coroutine's frame, with its copy of the old
  // profile, outlives the awaited task.
  if (!isPaid) isPaid = [&] { return MetaServer::Profile() != before; };
  const auto watch = [&]() -> Task<bool> {
    const bool isWatched = co_await GlobalServices::Get<IAdsManager>()->Show(ad);
    s_log.Information("WatchAds result {0}", isWatched);
    if (!isWatched) co_return false;
    co_await WaitUntil([&] { return isPaid() || token.IsCancelled(); }, kLongestPayment);
    // The wait can end for three reasons, so the payment is checked again to tell success from the
    // other two.
    if (!isPaid())
      s_log.Warning("Operation was canceled due to {0} cancellation",
                    token.IsCancelled() ? "_executionToken" : "timeoutTokenSource");
    // A payment that hasn't come costs only a warning: the ad was watched, and that is what the
    // result tells.
    co_return true;
  };
  co_return co_await AwaitAnswer(watch, SomethingWentWrongSeverity::FailedResultOfShowingAds);
}

}  // namespace game
