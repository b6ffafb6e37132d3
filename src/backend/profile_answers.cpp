/*
 * Answers the calls about profiles: renaming, avatars and frames, and looking up other players.
 * Changes go straight into the profile of the calling player. Both lookups end in Show, which
 * gives the caller his own profile whole and that of anybody else through PublicPartOf. The
 * handlers keep config and players by reference, so both must outlive the answers they are added
 * to.
 */
#include <algorithm>

#include "backend/answers.h"
#include "backend/leaderboards.h"
#include "meta/rules/customizations.h"
#include "net/calls/profile_calls.h"
#include "protomodel/customization/customization.proto.h"
#include "protomodel/player/inventory/inventory.h"

namespace game {
namespace {

using namespace protomodel::rpc;
using protomodel::customization::AppearanceCollection;

AppearanceCollection& Avatars(Player& player) { return player.profile.customization.Set().avatars.Set(); }
AppearanceCollection& Frames(Player& player) { return player.profile.customization.Set().frames.Set(); }

bool MarkAsOld(const std::vector<protomodel::String>& ids, AppearanceCollection& appearances) {
  // The result is true for an empty list too, and says nothing about ids that the collection may
  // lack.
  for (const auto& id : ids) Customizations::MarkCustomizationAsOld(id, appearances);
  return true;
}

// What players may know of each other. Goods, letters, purchases, tasks and settings are nobody else's business.
Profile PublicPartOf(const Profile& profile, const Profile& asking) {
  // It starts empty and takes over only what is listed, so a new field of Profile stays hidden
  // until somebody adds it here.
  Profile shown;
  shown.info = profile.info;
  auto& info = shown.info.Set();
  // Within info and inventory it is the other way round: they are taken whole and then blanked, so
  // a new private field in them needs a line of its own.
  info.previousSession = info.lastPurchaseTime = 0;
  info.sessionCounter = info.loginDaysInRow = 0;
  info.loginDaysLastMonth.clear();
  shown.inventory = profile.inventory;
  auto& inventory = shown.inventory.Set();
  inventory.hornOfPlenty = {};
  inventory.jokers = inventory.masteryJokers = {};
  inventory.temporarySkill = {};
  shown.customization = profile.customization;
  shown.rating = profile.rating;
  shown.ratingTotalMax = profile.ratingTotalMax;
  shown.highestLeague = profile.highestLeague;
  shown.leagues = profile.leagues;
  shown.leagues.Set().growthFund = {};
  shown.clientInfo.Set().privateSubscriptionStatus = profile.clientInfo.OrEmpty().privateSubscriptionStatus;
  // Reads the status from the copy, so it must be set first. A private subscription is left out,
  // though the status itself is shown.
  if (!shown.clientInfo->privateSubscriptionStatus) shown.subscription = profile.subscription;
  const auto& known = profile.gameInfo.OrEmpty();
  auto& battles = shown.gameInfo.Set();
  battles.battlesStarted = known.battlesStarted;
  battles.battlesWon = known.battlesWon;
  battles.battlesLost = known.battlesLost;
  battles.battleStatistics = known.battleStatistics;
  // Of all friendships only the one with the asking player is shown, so he doesn't learn who else
  // is a friend.
  if (const auto friendship = known.friends.Get(asking.Id())) battles.friends[asking.Id()] = friendship;
  return shown;
}

FindPlayerResponse::Result Show(const Player* player, const Player& asking, FindPlayerResponse& response) {
  // A deleted player gets the same answer as an id that nobody has.
  if (!player || player->isDeleted) return FindPlayerResponse::Result::NotFound;
  // Compares addresses, so the caller gets his whole profile only if the lookup found the very
  // object that he is.
  response.profile = player == &asking ? player->profile : PublicPartOf(player->profile, asking.profile);
  response.profile->info.Set().modified = Preview(*player).modified;
  return FindPlayerResponse::Result::Success;
}

}  // namespace

void AddProfileAnswers(const Config& config, Players& players, Answers& answers) {
  answers.On(calls::ChangeNickname, [&config](Player& player, const auto& request, const auto&) {
    return NicknameChanger::ChangeNickname(request.newNickname, player.profile, config);
  });
  answers.On(calls::ResetNickname, [](Player& player, const auto&...) {
    // A tag of "AB12CD" makes "PlayerAB12". A tag of fewer than four characters is used whole.
    player.profile.SetName("Player" + std::string(player.profile.Tag()).substr(0, 4));
    return true;
  });
  answers.On(calls::ChangeProfileAvatar, [](Player& player, const auto& request, const auto&) {
    return Customizations::ChangeCustomization(request.avatarId, Avatars(player));
  });
  answers.On(calls::ChangeProfileFrame, [](Player& player, const auto& request, const auto&) {
    return Customizations::ChangeCustomization(request.frameId, Frames(player));
  });
  answers.On(calls::MarkProfileAvatarsAsOld, [](Player& player, const auto& request, const auto&) {
    return MarkAsOld(request.avatarIds, Avatars(player));
  });
  answers.On(calls::MarkProfileFramesAsOld, [](Player& player, const auto& request, const auto&) {
    return MarkAsOld(request.frameIds, Frames(player));
  });

  answers.On(calls::FindPlayerProfileById, [&players](const Player& player, const auto& request, auto& response) {
    // A rival comes first: when there is one for the id, the players aren't searched at all.
    if (auto rival = RivalProfile(request.id, player.profile)) {
      response.profile = std::move(*rival);
      return FindPlayerResponse::Result::Success;
    }
    return Show(players.Find(request.id), player, response);
  });
  answers.On(calls::FindPlayerProfileByTag, [&players](const Player& player, const auto& request, auto& response) {
    // Goes through the players one by one and stops at the first equal tag, so the cost grows with
    // their number.
    const auto found =
        std::ranges::find(players.All(), request.id, [](const auto& other) { return other.second.profile.Tag(); });
    return Show(found != players.All().end() ? &found->second : nullptr, player, response);
  });
  answers.On(calls::SendPlayerReport, [](const auto&...) { return true; });
  answers.On(calls::GetWordsBlacklist, [](const auto&...) { return true; });
}

}  // namespace game
