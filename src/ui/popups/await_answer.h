// Waits for the backend after a press that takes, buys or changes something: the interface is covered until the answer
// comes, and the player is told of a failure.
//
//   const auto [isTaken, items] = co_await AwaitAnswer([=] { return MetaServer::TakeDailyQuestReward(id); });
//   if (!isTaken) co_return;
//
// A window's state that also reveals what the player has gained calls its own Collect. Other calls that say whether
// they have worked can be waited for in the same way: an ad that the player watches, for example.
#pragma once

#include <type_traits>
#include <utility>

#include "meta/server/operations/results.h"
#include "ui/popups/something_went_wrong.h"
#include "ui/popups/waiting_screen.h"

namespace game {

template <class Call>
std::invoke_result_t<Call&> AwaitAnswer(
    Call call, SomethingWentWrongSeverity failure = SomethingWentWrongSeverity::NonBlockingNotification) {
  auto waiting = co_await UIWaitingScreen::ShowWithDisposableHide();
  auto answer = co_await call();
  waiting.Dispose();
  if (!HasWorked(answer)) {
    if constexpr (requires { answer.verdict; })
      TellOfFailure(answer.verdict, failure);
    else if constexpr (requires { answer.result.verdict; })
      TellOfFailure(answer.result.verdict, failure);
    else
      TellOfFailure(failure);
  }
  co_return answer;
}

}  // namespace game
