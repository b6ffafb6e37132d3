// The backend's calls as rows of tables: what a call asks with, what it is answered with, and what both sides may count
// on. The tables stand beside this file, one for each family of calls.
//
//   constexpr auto SetNation = Call<SetNationResponse, &SetNationRequest::nation>(RpcMethod::SetNation);
//
//   const auto request = calls::SetNation.Request(calls::SetNation.Message(Nation::Japan));
#pragma once

#include <cstdint>
#include <utility>

#include "net/transport/rpc_client.h"
#include "platform/core/guid.h"

namespace game {

namespace detail {
template <class Message, class Value>
Message MessageOf(Value Message::*);
template <class Message, class Value>
Value ValueOf(Value Message::*);
}  // namespace detail

// The type of the value that a message's field takes.
template <auto Field>
using FieldValue = decltype(detail::ValueOf(Field));

// The fields are those that callers set, in the order of their arguments.
template <class RequestMessage, class ResponseMessage, auto... Fields>
struct ServiceCall {
  RpcMethod method;
  int retries = 0;              // while there is no response
  bool isRefusalFinal = false;  // what the backend has refused isn't asked again
  bool takesProfile = true;     // the one in a response becomes the player's own
  bool takesRefusals = true;    // their profile, too
  bool hasKey = true;

  // The same call with other rules.
  constexpr ServiceCall Retried(int times = 5) const {
    auto call = *this;
    call.retries = times;
    return call;
  }
  constexpr ServiceCall UntilCancelled() const { return Retried(kUntilAnswered); }
  constexpr ServiceCall UntilAnswered() const {
    auto call = UntilCancelled();
    call.isRefusalFinal = true;
    return call;
  }
  constexpr ServiceCall WithoutProfile() const {
    auto call = *this;
    call.takesProfile = false;
    return call;
  }
  constexpr ServiceCall WithProfileOfSuccess() const {
    auto call = *this;
    call.takesRefusals = false;
    return call;
  }
  constexpr ServiceCall WithoutKey() const {
    auto call = *this;
    call.hasKey = false;
    return call;
  }

  // A message has an idempotence key of its own, by which the backend knows its repetitions.
  RequestMessage Message(FieldValue<Fields>... values) const {
    RequestMessage message;
    ((message.*Fields = std::move(values)), ...);
    if constexpr (requires { message.idempotenceKey; })
      if (hasKey) message.idempotenceKey = NewGuid();
    return message;
  }
  RpcRequest Request(const RequestMessage& message, CancellationToken token = {}) const {
    return {method,
            protomodel::Any::Pack(message),
            MessageReader::Of<ResponseMessage>(),
            {.token = std::move(token), .repeats = Repeats(), .isRefusalFinal = isRefusalFinal}};
  }

 private:
  // Without a key the backend carries each repetition out, which only suits what reads or sets one value. The websocket
  // repeats such a call all the same.
  constexpr int Repeats() const {
    if constexpr (requires(RequestMessage message) { message.idempotenceKey; })
      if (hasKey) return retries == kUntilAnswered ? kUntilAnswered : 3;
    return 0;
  }
};

// A row. The class of the request follows from its fields, or is named when callers set none.
template <class Response, auto First, auto... Fields>
constexpr ServiceCall<decltype(detail::MessageOf(First)), Response, First, Fields...> Call(RpcMethod method) {
  return {method};
}
template <class Response, class Request>
constexpr ServiceCall<Request, Response> Call(RpcMethod method) {
  return {method};
}

}  // namespace game
