/*
 * Keeps local lists of friends, invitations and recommended players in line with the server. A
 * callback on every frame starts a full refresh when one is due: friends and invitations load
 * first, then the recommendations are filtered against them. In between, server events and answers
 * to invitations edit the same lists, and a lighter request updates only the statuses. Both kinds
 * of request write _lastUpdate, so either one puts off the next full refresh.
 */
#include "features/friends/friends_list_cacher.h"

#include <algorithm>
#include <tuple>

#include "features/friends/friends_recommendation_system.h"
#include "framework/logging/log_manager.h"
#include "framework/time/time_service.h"
#include "framework/utils/stable_sort.h"
#include "meta/server/meta_server.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "ui/screens/screen_events.h"

namespace game::friends {
namespace {

using protomodel::player::PlayerStatus;
using Preview = FriendsListCacher::Preview;

const LoggerOf<FriendsListCacher> s_log;
// The comparison is strict: after an update at 12:00:00 nothing is due at 12:01:00 exactly, only
// later.
constexpr std::chrono::seconds kUpdateCooldown{60};

// Lower sorts first. Offline has no case of its own, so it gets 5 and comes behind friends who are
// busy or playing.
int Weight(PlayerStatus status) {
  switch (status) {
    case PlayerStatus::Online: return 1;
    case PlayerStatus::InHub: return 2;
    case PlayerStatus::Searching: return 3;
    case PlayerStatus::Play_1x1:
    case PlayerStatus::Play_2x2:
    case PlayerStatus::Play_Training:
    case PlayerStatus::Busy: return 4;
    default: return 5;
  }
}

std::string_view IdOf(const Preview& preview) { return preview->id; }
std::string_view IdOfFriend(const FriendsListCacher::Friend& one) { return one.profile->id; }

void SortByStatus(std::vector<FriendsListCacher::Friend>& friends) {
  // The id breaks ties. This sort isn't stable, so without it friends of equal weight could change
  // places from one refresh to the next.
  std::ranges::sort(friends, {}, [](const auto& one) { return std::tuple(Weight(one.status), IdOfFriend(one)); });
}

// Removes the preview with this id and hands it over, or returns null and leaves the list alone.
// The pointer is copied before erase makes the iterator invalid.
Preview Take(std::vector<Preview>& previews, const std::string& id) {
  const auto found = std::ranges::find(previews, id, IdOf);
  if (found == previews.end()) return nullptr;
  auto preview = *found;
  previews.erase(found);
  return preview;
}

template <class Previews>
std::vector<Preview> ListOf(const Previews& previews) {
  std::vector<Preview> list;
  for (const auto& [id, preview] : previews)
    if (preview) list.push_back(preview.Hold());
  return list;
}

}  // namespace

FriendsListCacher::FriendsListCacher(std::shared_ptr<FriendsRecommendationSystem> recommendations,
                                     std::shared_ptr<ITimeService> timeService,
                                     std::shared_ptr<Dispatcher<IUIControllerEvent>> uiEvents)
    : _recommendations(std::move(recommendations)),
      _timeService(std::move(timeService)),
      _uiEvents(std::move(uiEvents)) {}

void FriendsListCacher::Initialize() {
  MetaServer::Subscribe<FriendAddedInfo>(this, &FriendsListCacher::OnFriendAdded);
  MetaServer::Subscribe<FriendRemovedInfo>(this, &FriendsListCacher::OnFriendRemoved);
  MetaServer::Subscribe<AuthenticatedEvent>(this, &FriendsListCacher::OnAuthenticated);
  _uiEvents->Subscribe<FriendInviteClickedInfo>(this, &FriendsListCacher::OnInviteClicked);
  _frames = FrameLoop::AddListener(FramePhase::Update, [this] { RefreshWhenDue(); });
}

void FriendsListCacher::RefreshWhenDue() {
  // DateTime::min() means due at once. A running refresh hasn't stamped _lastUpdate yet, and one
  // refused for lack of authentication doesn't stamp it, so RefreshFriends may be called on many
  // frames in a row and its early returns have to absorb that.
  if (_lastUpdate == DateTime::min() || _timeService->GetCurrentUtcTime() - _lastUpdate > kUpdateCooldown)
    RefreshFriends().Forget();
}

Task<> FriendsListCacher::RefreshFriends() {
  if (_refresh && !_refresh.IsDone()) return _refresh;
  if (!MetaServer::IsAuthenticated()) return CompletedTask();
  return _refresh = Refresh();
}

Task<> FriendsListCacher::Refresh() {
  const Subscription stamp([this] { _lastUpdate = _timeService->GetCurrentUtcTime(); });  // also when it fails
  // Invitations must be loaded before the recommendations, which are checked against _incoming and
  // _outgoing. The connection may be lost during the wait, hence the second check.
  co_await GetFullFriendsInfo();
  if (!MetaServer::IsAuthenticated()) co_return;
  co_await GetFriendRecommendations();
  s_log.Information("Friends list refreshed");
  FriendProfilesUpdated.Raise();
}

// Without an answer the lists stay as they are.
Task<> FriendsListCacher::GetFullFriendsInfo() {
  const auto answer = co_await MetaServer::GetFullFriendsInfo();
  if (answer.verdict != Verdict::Answered) co_return;
  _friends.clear();
  for (const auto& [id, entry] : answer.friends)
    if (entry && entry->profile) _friends.push_back({entry->profile.Hold(), entry->status});
  SortByStatus(_friends);
  _outgoing = ListOf(answer.outcomingInvitesProfiles);
  _incoming = ListOf(answer.incomingInvitesProfiles);
  if (std::ranges::any_of(_friends, [this](const Friend& one) { return IsFriendNew(one.profile->id); }))
    _hasNewFriends = true;
}

Task<> FriendsListCacher::GetFriendRecommendations() {
  auto ids = _recommendations->GetSortedRecommendations();
  // Drops people who are already friends or have an invitation pending in either direction, and
  // takes them out of the recommendation system as well.
  std::erase_if(ids, [this](const std::string& id) {
    const bool isKnown = MetaServer::Profile()->gameInfo.OrEmpty().friends.Find(id) ||
                         std::ranges::count(_incoming, id, IdOf) || std::ranges::count(_outgoing, id, IdOf);
    if (isKnown) _recommendations->RemoveFriendsRecommendation(id);
    return isKnown;
  });
  if (ids.empty()) co_return _recommended.clear();

  const auto answer = co_await MetaServer::GetPlayersProfilePreviews(ids);
  // No answer keeps the earlier recommendations, whereas an answer other than Success leaves the
  // list empty.
  if (answer.verdict != Verdict::Answered) co_return;
  _recommended.clear();
  if (answer.result == rpc::GetPlayerProfilePreviewsResponse::Result::Success)
    ChooseRecommendations(answer, ids.size());
}

void FriendsListCacher::ChooseRecommendations(const rpc::GetPlayerProfilePreviewsResponse& answer, std::size_t limit) {
  for (const auto& [id, status] : answer.statuses) _recommendedStatuses.Set(id, status);
  std::vector<std::pair<int, Preview>> found;
  // The map still holds statuses from earlier answers, so the profiles in this answer decide who
  // is considered. Somebody with a profile but no known status is left out.
  for (const auto& [id, status] : _recommendedStatuses)
    if (const auto& preview = answer.profiles.Get(id)) found.emplace_back(Weight(status), preview.Hold());
  // Busy, Online and InHub weigh 4, 1 and 2 and come out as Online, InHub, Busy. Equal weights
  // keep the order of the map.
  StableSortBy(found, &std::pair<int, Preview>::first);

  const auto& settings = MetaServer::Config()->common.OrEmpty().invitationSettings.OrEmpty();
  // The setting is raised to 0 before the cast, since a negative number would become a huge
  // size_t. With 8 requested ids, a setting of 5 gives 5, 20 gives 8 and -1 gives 0.
  limit = std::min(limit, static_cast<std::size_t>(std::max(settings.friendsRecommendationsLimit, 0)));
  for (auto& [weight, preview] : found)
    if (_recommended.size() < limit) _recommended.push_back(std::move(preview));
}

Task<> FriendsListCacher::UpdatePlayerStatuses() {
  // Stamped before the request, so the full refresh is put off at once and not only when the
  // answer arrives.
  _lastUpdate = _timeService->GetCurrentUtcTime();
  std::vector<std::string> ids;
  for (const auto& one : _friends) ids.emplace_back(IdOfFriend(one));
  for (const auto& preview : _recommended) ids.emplace_back(IdOf(preview));
  const auto answer = co_await MetaServer::GetPlayersStatuses(std::move(ids));
  if (answer.result == rpc::GetPlayersStatusesResponse::Result::Failed)
    co_return s_log.Warning("Failed to update player statuses");
  for (auto& one : _friends) one.status = answer.statuses.Get(IdOfFriend(one));
  for (const auto& preview : _recommended) _recommendedStatuses.Set(IdOf(preview), answer.statuses.Get(IdOf(preview)));
  FriendsStatusUpdated.Raise();
}

// A friend whom the player can play with comes before one who would have to update.
RecommendedPlayer FriendsListCacher::GetRecommendedPlayer() {
  const auto own = MetaServer::Profile();
  const auto isSame = [&](const Preview& preview) { return preview->IsSimEquals(*own); };
  const bool hasSame = std::ranges::any_of(_friends, isSame, &Friend::profile);
  auto friends = _friends;  // which may have changed since they were sorted
  SortByStatus(friends);
  for (const auto& [profile, status] : friends)
    if (status == PlayerStatus::Online && (!hasSame || isSame(profile))) return {profile, true};
  if (_recommended.empty()) return {};
  // Without a suitable friend, the first recommended player who passes isSame is taken, or else
  // the first in the list. The flag in the result is true for a friend and false for a
  // recommendation.
  const auto found = std::ranges::find_if(_recommended, isSame);
  return {found == _recommended.end() ? _recommended.front() : *found, false};
}

int FriendsListCacher::OnlineFriendsCount() {
  return static_cast<int>(std::ranges::count(_friends, PlayerStatus::Online, &Friend::status));
}

PlayerStatus FriendsListCacher::GetRecommendedStatus(const std::string& id) const {
  return _recommendedStatuses.Get(id);
}

bool FriendsListCacher::IsFriendNew(const std::string& id) const {
  return std::ranges::count(MetaServer::Profile()->clientInfo.OrEmpty().shownFriends, id) == 0;
}

Preview FriendsListCacher::TryApplyIncomingInvite(const std::string& id) {
  auto preview = Take(_incoming, id);
  if (preview) {
    s_log.Information("removed invite of playerId: {0}", id);
    // Offline holds only until UpdatePlayerStatuses brings the current status. AddFriend gets its
    // own copy of the pointer, so preview can still be returned.
    AddFriend(preview, PlayerStatus::Offline);
  }
  _hasNewFriends = true;
  UpdatePlayerStatuses().Forget();
  return preview;
}

Preview FriendsListCacher::TryRemoveIncomingInvite(const std::string& id) { return Take(_incoming, id); }

void FriendsListCacher::RemoveDeclineRecommendationProfile(const std::string& id) { Take(_recommended, id); }

// A refresh may have brought him already, and both may have invited each other.
void FriendsListCacher::AddFriend(Preview profile, PlayerStatus status) {
  Take(_incoming, profile->id);
  Take(_outgoing, profile->id);
  // A friend already listed is overwritten in place, so that he doesn't appear twice. A new one
  // goes to the end, out of order until the next full refresh sorts the list.
  const auto known = std::ranges::find(_friends, profile->id, IdOfFriend);
  if (known == _friends.end())
    _friends.push_back({std::move(profile), status});
  else
    *known = {std::move(profile), status};
}

// Changes during a lost connection weren't reported.
void FriendsListCacher::OnAuthenticated(const AuthenticatedEvent& event) {
  // Makes a refresh due on the next frame, for the same player too. Only a different player
  // empties the lists; after a mere reconnect the old ones stay until the answer comes.
  _lastUpdate = DateTime::min();
  if (!_player.IsReplacedBy(*event.profile)) return;
  _friends.clear();
  for (auto* const previews : {&_incoming, &_outgoing, &_recommended}) previews->clear();
  _hasNewFriends = false;
  _recommendations->Initialize();
  FriendsListChanged.Raise();
}

void FriendsListCacher::OnFriendAdded(const FriendAddedInfo& event) {
  const auto profile = std::dynamic_pointer_cast<const protomodel::player::ProfilePreview>(event.friendPreview);
  if (!profile) return;
  AddFriend(profile, PlayerStatus::Online);
  if (IsFriendNew(profile->id)) _hasNewFriends = true;
  FriendsListChanged.Raise();
}

void FriendsListCacher::OnFriendRemoved(const FriendRemovedInfo& event) {
  std::erase_if(_friends, [&](const Friend& one) { return IdOfFriend(one) == event.friendId; });
  FriendsListChanged.Raise();
}

void FriendsListCacher::OnInviteClicked(const FriendInviteClickedInfo& event) {
  if (event.isClickedInFriendsHub || !event.profile) return;
  // The invitation goes whether it was accepted or declined. Only an accepted one adds a friend,
  // who counts as Online until the statuses are fetched.
  Take(_incoming, event.profile->Id());
  if (const auto profile = std::dynamic_pointer_cast<const protomodel::player::ProfilePreview>(event.profile);
      profile && event.isAccepted) {
    AddFriend(profile, PlayerStatus::Online);
    _hasNewFriends = true;
    UpdatePlayerStatuses().Forget();
  }
  FriendsListChanged.Raise();
}

}  // namespace game::friends
