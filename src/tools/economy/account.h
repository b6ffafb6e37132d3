// An account of the stand-in backend, which answers without a network and without waiting.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <utility>

#include "backend/answers.h"
#include "backend/game_content.h"
#include "net/calls/service_call.h"
#include "tools/economy/goods.h"

namespace game::economy {

// All of it happens at the moment at which the clock of the calling thread has been stopped.
class Account {
 public:
  Account();
  Account(const Account&) = delete;

  // As for somebody who comes back after a while.
  void LogIn();

  // What the call brings and costs is noted under the purpose.
  template <class Request, class Response, auto... Fields>
  Response Ask(const std::string& purpose, const ServiceCall<Request, Response, Fields...>& call,
               FieldValue<Fields>... values) {
    const auto before = GoodsOf(_player.profile, _config);
    const auto answer =
        (*_answers.Find(call.method))(_player, protomodel::Serialize(call.Message(std::move(values)...)));
    Note(purpose, before);
    return *answer.template Unpack<Response>();
  }

  // For money, which costs the player no goods.
  void Give(const std::string& purpose, const std::string& items);

  Config& Rules() { return _config; }
  Profile& Own() { return _player.profile; }  // Calls replace its parts.

  // Amounts by good and purpose.
  using Flows = std::map<std::string, std::map<std::string, std::int64_t>>;
  const Flows& Gains() const { return _gains; }
  const Flows& Costs() const { return _costs; }

 private:
  void CatchUpWithTime();
  void Note(const std::string& purpose, const Goods& before);

  Config _config;
  Players _players;
  Answers _answers;
  Player& _player;
  Flows _gains;
  Flows _costs;
};

}  // namespace game::economy
