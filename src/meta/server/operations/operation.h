// Requests and answers, as the operations of the meta-game write them:
//
//   const auto answer = co_await Ask(calls::SetNation, nation);
//   if (answer.IsRefused()) s_log.Error("Unable to process nation setting: {0}", answer->result);
//   RaiseProfileChanged();
//   co_return answer.Success();
#pragma once

#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "framework/logging/log_manager.h"
#include "meta/server/meta_server.h"
#include "net/calls/service_call.h"

namespace game {

class RemoteServer;  // all operations log under its name

// Those of the player who has logged in. Before that they raise an InvalidOperationException.
std::shared_ptr<protomodel::player::Profile> CurrentProfile();
std::shared_ptr<protomodel::config::Config> CurrentConfig();

// The items that the backend has written as tokens, one each.
Items ParseTokens(const std::vector<protomodel::String>& tokens);

Verdict VerdictOf(const RpcResult<void>& result);

// The backend's answer. Where the call's row says so, its profile has become the player's.
template <class Response>
struct Answer {
  std::shared_ptr<Response> response;  // null when there was no answer
  Verdict verdict{};

  explicit operator bool() const { return response != nullptr; }
  Response* operator->() const { return response.get(); }

  bool IsSuccess() const {
    if constexpr (requires { response->result; })
      return response && response->result == decltype(response->result)::Success;
    else
      return response != nullptr;
  }
  bool IsRefused() const { return response && !IsSuccess(); }

  // What operations answer. Without a response the result is 0, a failure.
  Outcome<bool> Success() const { return {IsSuccess(), verdict}; }
  auto Result() const { return Outcome(response ? response->result : decltype(response->result){}, verdict); }

  // Those of a success.
  game::Items Items() const { return IsSuccess() ? ParseTokens(response->addedItems) : game::Items(); }

  // The response itself, or the other one without an answer.
  Answered<Response> ResponseOr(Response other = {}) const {
    return {response ? std::move(*response) : std::move(other), verdict};
  }
};

// A call on its way, to be awaited at once.
template <class Response>
class Asked {
 public:
  explicit Asked(Task<RpcResult<void>> sending) : _sending(std::move(sending)) {}

  auto operator co_await() && {
    using Wait = Task<RpcResult<void>>::Wait;
    struct TypedWait : Wait {
      using Wait::Wait;
      Answer<Response> await_resume() {
        const auto result = Wait::await_resume();
        return {std::static_pointer_cast<Response>(result.response), VerdictOf(result)};
      }
    };
    return TypedWait(std::move(_sending));
  }

 private:
  Task<RpcResult<void>> _sending;
};

// The profile in a response, if there is one.
using ProfileOf = std::shared_ptr<protomodel::player::Profile> (*)(const std::shared_ptr<void>& response);

template <class Response>
std::shared_ptr<protomodel::player::Profile> GetProfileOf(const std::shared_ptr<void>& response) {
  if constexpr (requires(Response typed) { typed.profile; })
    return std::static_pointer_cast<Response>(response)->profile.Hold();
  return nullptr;
}

template <class Response>
std::shared_ptr<protomodel::player::Profile> GetProfileOfSuccess(const std::shared_ptr<void>& response) {
  const Answer<Response> answer{std::static_pointer_cast<Response>(response)};
  return answer.IsSuccess() ? GetProfileOf<Response>(response) : nullptr;
}

// Null for calls whose profile isn't the player's own.
Task<RpcResult<void>> Send(RpcRequest request, int retries, ProfileOf profileOf);

// Makes the call with a message, or with the caller's values.
template <class Request, class Response, auto... Fields>
Asked<Response> AskWith(const ServiceCall<Request, Response, Fields...>& call, const Request& message,
                        CancellationToken token = {}) {
  auto request = call.Request(message, std::move(token));
  const auto profileOf = call.takesRefusals ? &GetProfileOf<Response> : &GetProfileOfSuccess<Response>;
  return Asked<Response>(Send(std::move(request), call.retries, call.takesProfile ? profileOf : nullptr));
}
template <class Request, class Response, auto... Fields>
Asked<Response> Ask(const ServiceCall<Request, Response, Fields...>& call, FieldValue<Fields>... values) {
  return AskWith(call, call.Message(std::move(values)...));
}

// Events that most operations raise. Without a profile or items nothing is raised.
void RaiseProfileChanged();
void RaiseItemsGained(const Items& items, ItemSource source);

// The end of an operation that brings items, which are announced.
template <class Response>
Rewards<bool> TakeRewards(const Answer<Response>& answer, ItemSource source) {
  Rewards<bool> rewards{answer.Success(), answer.Items()};
  RaiseProfileChanged();
  RaiseItemsGained(rewards.items, std::move(source));
  return rewards;
}

// The end of a purchase. The results of all purchases go by the same names.
template <class Response>
Purchased ToPurchased(const Answer<Response>& answer) {
  if (!answer) return {.verdict = answer.verdict};
  Purchased purchased{.result = ParseEnum<PurchaseResult>(ToString(answer->result)).value_or(PurchaseResult::Failed),
                      .isTest = answer->test,
                      .verdict = answer.verdict};
  if constexpr (requires { answer->addedItems; }) purchased.items = answer.Items();
  return purchased;
}

}  // namespace game
