/*
 * Plays one player's dealings with the backend by calling its answers directly, and keeps books on
 * them. The constructor registers the answers that Ask and LogIn look up later. Calls, gifts and
 * the passing of time are framed by two looks at the player's goods, and Note enters the
 * difference under a purpose.
 */
#include "tools/economy/account.h"

#include "backend/catch_up.h"
#include "backend/rewards.h"
#include "backend/starting_player.h"
#include "meta/rules/in_game_events_ops.h"
#include "net/calls/event_calls.h"
#include "platform/core/guid.h"
#include "protomodel/clock.h"

namespace game::economy {

// The lambda uses this very object and _player refers into _players, so an Account can't be
// copied, and the members have to be declared in this order.
Account::Account()
    : _config(LoadGameContent()),
      _players(std::filesystem::temp_directory_path() / "game_economy"),  // where nothing is kept
      _answers(_players, [this](Profile& profile) { UpdateFunds(_config, profile); }),
      _player(_players.All()[NewGuid()]) {
  MoveSeasons(_config, protomodel::DeviceNow());
  _player.profile = StartingPlayer(GameContentFolder(), "recruit").CreateProfile(_config);
  _player.id = _player.profile.Id();
  _player.isDeleted = true;  // so that nobody writes it into a file
  AddMatchAnswers(_config, _answers);
  AddCollectionAnswers(_config, _answers);
  AddSkillAnswers(_config, _answers);
  AddJokerAnswers(_config, _answers);
  AddShopAnswers(_config, _answers);
  AddFundAnswers(_config, _answers);
  AddQuestAnswers(_config, _answers);
  AddPassAnswers(_config, _answers);
  AddEventAnswers(_config, _players, _answers);
}

void Account::LogIn() {
  MoveSeasons(_config, protomodel::DeviceNow());
  auto& info = _player.profile.info.Set();
  // Has to be taken before lastSeen moves on to the present.
  info.previousSession = _player.lastSeen;
  ++info.sessionCounter;
  _player.lastSeen = protomodel::DeviceNow();
  CatchUpWithTime();
  protomodel::rpc::UpdateEventsCollectionRequest request;
  for (auto& event : InGameEventsOps::GenerateEvents(TriggerType::OnLogin, {}, _player.profile, _config))
    request.newEvents[event.id] = event;
  (*_answers.Find(RpcMethod::UpdateEventsCollection))(_player, protomodel::Serialize(request));
  CatchUpWithTime();  // what the new events feature
}

void Account::Give(const std::string& purpose, const std::string& items) {
  const auto before = GoodsOf(_player.profile, _config);
  Grant(items, _config, _player.profile);
  Note(purpose, before);
}

void Account::CatchUpWithTime() {
  const auto before = GoodsOf(_player.profile, _config);
  _player.isDeleted = false;  // or he would have no place on any leaderboard
  CatchUp(_config, _players.All(), _player);
  _player.isDeleted = true;
  Note("each day", before);
}

void Account::Note(const std::string& purpose, const Goods& before) {
  // Only the net change is seen: 100 before and 70 after is a cost of 30, even if the call has
  // taken 50 and given 20 back.
  for (const auto& [good, change] : GoodsOf(_player.profile, _config) - before)
    (change > 0 ? _gains : _costs)[good][purpose] += std::abs(change);
}

}  // namespace game::economy
