// Answers of the stand-in backend to players who are logged in. Each family of calls has a source file of its own, in
// the order of the client's tables.
#pragma once

#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>

#include "backend/players.h"
#include "net/calls/service_call.h"
#include "platform/core/errors.h"

namespace game {

class Answers {
 public:
  // The consequences of a change, which have to be in the answer too.
  using Settle = std::function<void(Profile& profile)>;
  Answers(const Players& players, Settle settle) : _players(players), _settle(std::move(settle)) {}

  // Answers a call with a function of the player, the request and the response, which it fills in. It returns the
  // response's result, or whether the call succeeds; when it doesn't, the profile stays as it was. The profile is saved
  // and put into the response by itself. A repeated request does nothing: it is told what the first one did, and how
  // the player's profile and team are now.
  template <class Request, class Response, auto... Fields, class Function>
  void On(const ServiceCall<Request, Response, Fields...>& call, Function answer) {
    Add(call, std::move(answer), true);
  }
  // The same for a question, which changes nothing and is answered anew each time.
  template <class Request, class Response, auto... Fields, class Function>
  void Tell(const ServiceCall<Request, Response, Fields...>& call, Function answer) {
    Add(call, std::move(answer), false);
  }

  // Says no to all requests, with an empty response.
  template <class... Calls>
  void Refuse(const Calls&... calls) {
    (On(calls, [](const auto&...) { return false; }), ...);
  }

  // Null when nothing answers the method.
  using Handler = std::function<protomodel::Any(Player& player, std::string_view request)>;
  const Handler* Find(RpcMethod method) const;

 private:
  template <class Request, class Response, auto... Fields, class Function>
  void Add(const ServiceCall<Request, Response, Fields...>& call, Function answer, bool isRemembered);

  template <class Request>
  static std::string KeyOf(const Request& request) {
    std::string key;
    if constexpr (requires { request.idempotenceKey; }) key = request.idempotenceKey;
    if (key.size() > kLongestName) throw FormatException("The call's key is too long.");
    return key;
  }
  template <class Response>
  static void AddProfile(const Profile& profile, bool isOwn, Response& response) {
    if constexpr (requires { response.profile; })
      if (isOwn || !response.profile) response.profile = profile;
  }

  // Null when no call with the key has been answered.
  static const AnsweredCall* FindAnswer(std::string_view key, const Player& player);

  // The change of a profile by a call. It is undone unless the call succeeds and the account can be saved.
  class Change {
   public:
    Change(Player& player, const Players& players)
        : _player(player), _players(players), _before(player.profile), _ticketBefore(player.ticket) {}
    Change(const Change&) = delete;
    ~Change();
    void End(bool isSuccess, const Settle& settle, AnsweredCall answer);

   private:
    Player& _player;
    const Players& _players;
    Profile _before;
    std::string _ticketBefore;
    bool _isKept = false;
  };

  const Players& _players;
  const Settle _settle;
  std::map<RpcMethod, Handler> _handlers;
};

// Sends an event to a player who is there.
using Push = std::function<void(const Player& player, RpcMethod method, const protomodel::Any& event)>;

// Whether a search has ended without the player's knowledge. What a line carries last before it is known to be broken
// never arrives.
bool MayHaveMissedMatch(const Player& player);
// His team as he may know it, or none. It goes on searching until he has heard of the match: his client would take any
// other status for a search that has been given up.
protomodel::Part<protomodel::lobby::Lobby> TeamOf(const Player& player);
// A team has two members, so it is over as soon as one of them leaves. Without a team nothing happens.
void DissolveTeam(const Player& player, Players& players, const Push& push);
// The player looks for no battle any more, nor does his team, whose other member is told.
void CancelSearch(Player& player, Players& players, const Push& push);
// A team waits for a member whose line is broken, but no longer than its leader does: whoever came back later would be
// sent to the battle alone.
void EndOverdueSearches(const Config& config, Players& players, const Push& push);

// The activity of a player who is there, for his friends: whether he fights, until his client tells that he is back.
protomodel::player::PlayerStatus ActivityOf(const Player& player);
// A rated battle that the player has left for good counts as if he had surrendered. Others are forgotten, and so are
// those that the relay has ended for everybody. Returns whether the profile has changed.
bool LoseLeftMatch(const Config& config, Player& player);

void AddMatchAnswers(const Config& config, Answers& answers);
void AddCollectionAnswers(const Config& config, Answers& answers);
void AddSkillAnswers(const Config& config, Answers& answers);
void AddJokerAnswers(const Config& config, Answers& answers);
void AddShopAnswers(const Config& config, Answers& answers);
void AddFundAnswers(const Config& config, Answers& answers);
void AddQuestAnswers(const Config& config, Answers& answers);
void AddPassAnswers(const Config& config, Answers& answers);
void AddEventAnswers(const Config& config, Players& players, Answers& answers);
void AddProfileAnswers(const Config& config, Players& players, Answers& answers);
// Whether the network of another company knows the token for the account's.
using IsNetworkToken = std::function<bool(const protomodel::social::SocialNetwork& network)>;
void AddAccountAnswers(Players& players, const IsNetworkToken& isNetworkToken, Answers& answers);
void AddFriendAnswers(const Config& config, Players& players, const Push& push, Answers& answers);
void AddTeamAnswers(const Config& config, Players& players, const Push& push, Answers& answers);

template <class Request, class Response, auto... Fields, class Function>
void Answers::Add(const ServiceCall<Request, Response, Fields...>& call, Function answer, bool isRemembered) {
  _handlers[call.method] = [&players = _players, settle = _settle, answer, isRemembered,
                            isOwnProfile = call.takesProfile](Player& player, std::string_view bytes) {
    const auto request = protomodel::Parse<Request>(bytes);
    const auto key = isRemembered ? KeyOf(request) : "";
    Response response;
    if (const auto* const former = FindAnswer(key, player)) {
      response = protomodel::Parse<Response>(former->response);
      if constexpr (requires { response.lobby; }) response.lobby = TeamOf(player);
    } else {
      Change change(player, players);
      const auto outcome = answer(player, request, response);
      bool isSuccess{};
      if constexpr (requires { response.result; }) {
        using Result = decltype(response.result);
        if constexpr (std::is_same_v<decltype(outcome), const bool>)
          response.result = outcome ? Result::Success : Result{};
        else
          response.result = outcome;
        isSuccess = response.result == Result::Success;
      } else {
        isSuccess = outcome;
      }
      constexpr bool kHoldsSecret = requires { response.secret; };  // another account's, which isn't noted here
      change.End(isSuccess, settle, {key, key.empty() ? "" : protomodel::Serialize(response), !kHoldsSecret});
    }
    AddProfile(player.profile, isOwnProfile, response);
    return protomodel::Any::Pack(response);
  };
}

}  // namespace game
