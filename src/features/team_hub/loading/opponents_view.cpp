/*
 * Seats the players of a battle in up to four places and follows their loading. OpponentsView
 * picks a profile for each place; Seat hides an empty place, or fills in the player's identity and
 * starts loading his deck. The joined task ends when the decks of all seated players are set up.
 * After that, each place listens for the event that reports its own player ready. Setup also
 * stores the mode that AnimateShow needs to choose its trigger.
 */
#include "features/team_hub/loading/opponents_view.h"

#include "battle/contracts/battle_mode_provider.h"
#include "features/team_hub/loading/deck_views.h"
#include "framework/locators/battle_services.h"
#include "framework/scene/view_extensions.h"
#include "meta/server/meta_server.h"
#include "platform/tasks/combine.h"
#include "protomodel/clock.h"
#include "ui/windows/ui_service.h"

namespace game::team_hub {
namespace {

using Player = const battle::IBattleProfileData*;

Player PlayerAt(const battle::BattleProfiles& profiles, int index) {
  // An index outside the list, such as -1, gives null instead of a read out of bounds.
  return index >= 0 && index < std::ssize(profiles) ? profiles[static_cast<std::size_t>(index)].get() : nullptr;
}

// Takes the first match in list order. Passing null as skipped leaves nobody out.
Player GetTeammateProfile(const battle::BattleProfiles& profiles, int teamIdx, Player skipped) {
  for (const auto& profile : profiles)
    if (profile->teamIdx == teamIdx && profile.get() != skipped) return profile.get();
  return nullptr;
}

// A place without a player is hidden.
Task<> Seat(Ref<VersusScreenPlayerInfoView> place, Player player, Player own) {
  SetVisible(place, player != nullptr);
  if (!player) return CompletedTask();
  place->Setup(*player);
  // If the viewer isn't among the profiles, everybody gets the Own colour.
  const auto colour = own && own->teamIdx != player->teamIdx ? SideColour::Enemy : SideColour::Own;
  return place->GetComponentInChildren<VersusScreenUnitContainer>(true)->Setup(*player, colour);
}

}  // namespace

void VersusScreenPlayerInfoView::Visit(Fields& fields) {
  PlayerViewBase::Visit(fields);
  fields("_ratingGo", _ratingGo);
  fields("_readyLocalization", _readyLocalization);
  fields("_loadingLocalization", _loadingLocalization);
}

void VersusScreenPlayerInfoView::Setup(const battle::IBattleProfileData& profile) {
  // The id has to be set before subscribing, because the handler compares events with it.
  _profileId = profile.id;
  ShowIdentity({profile.id, profile.name, profile.iconId, profile.frameId, profile.rating,
                profile.SubscriptionActive(*MetaServer::Profile(), protomodel::SynchronizedNow())});
  ShowNation(profile.nation);
  ShowStatus(_loadingLocalization, false);
  const auto running = BattleServices::Get<battle::IBattleModeProvider>();
  // The rating is hidden only for training; with no running battle mode it stays visible.
  SetVisible(_ratingGo, !running || !running->IsTraining);

  // A player may have finished loading before the stage is shown.
  UIService::UnsubscribeListener(this);
  UIService::Subscribe<ProfileLoadingStatusChangedEvent>(this, &VersusScreenPlayerInfoView::OnLoadingStatusChanged);
}

void VersusScreenPlayerInfoView::OnLoadingStatusChanged(const ProfileLoadingStatusChangedEvent& event) {
  // Only a ready event counts, so a place doesn't go back to its loading text until Setup runs
  // again.
  if (event.isReady && event.profileId == _profileId) ShowStatus(_readyLocalization, true);
}

void OpponentsView::Visit(Fields& fields) {
  fields("_upFirst", _upFirst);
  fields("_upSecond", _upSecond);
  fields("_downFirst", _downFirst);
  fields("_downSecond", _downSecond);
  fields("_animator", _animator, "");
}

Task<> OpponentsView::Setup(battle::BattleMode battleMode, const battle::BattleProfiles& profiles, int playerIndex) {
  _is2X2 = battle::BattleModeExtension::Is2X2(battleMode);
  const auto* const own = PlayerAt(profiles, playerIndex);
  // Here places follow the list, not the viewer: with playerIndex 1 and two different teams,
  // profile 0 sits above in the Enemy colour and the viewer below in Own.
  if (!_is2X2 || !own)
    return WhenAll(Seat(_upFirst, PlayerAt(profiles, 0), own), Seat(_upSecond, nullptr, own),
                   Seat(_downSecond, PlayerAt(profiles, 1), own), Seat(_downFirst, nullptr, own));

  // Teams are numbered 1 and 2: 1 % 2 + 1 gives 2, and 2 % 2 + 1 gives 1.
  const int otherTeam = own->teamIdx % 2 + 1;
  // The first enemy found is then skipped in the search for the second. If there is none, both
  // lower places are hidden.
  const auto* const enemy = GetTeammateProfile(profiles, otherTeam, nullptr);
  return WhenAll(Seat(_upFirst, own, own), Seat(_upSecond, GetTeammateProfile(profiles, own->teamIdx, own), own),
                 Seat(_downSecond, enemy, own), Seat(_downFirst, GetTeammateProfile(profiles, otherTeam, enemy), own));
}

void OpponentsView::AnimateShow(float /*duration*/) {
  // The group becomes opaque at once, since the animator does the showing; the duration is unused.
  SetupShown();
  if (_animator) _animator->SetTrigger(_is2X2 ? "team_mode" : "single_mode");
}

}  // namespace game::team_hub
