/*
 * Sorts the maps of a battle mode and fills the list entries that show them.
 * MapElementBase::Initialize stores the id, mode and callback, sets the selection mark and hands
 * the configuration to InitializeInternal for the derived entry's own contents. MapElement then
 * finds the map's look, works out from the server's profile and configuration which lock state
 * applies, and asks for the picture. A click travels from MapSelectionButton to Select, which
 * stores the pick and calls the callback. The entry keeps no selection flag: IsSelected compares
 * its id with the stored pick each time.
 */
#include "features/team_hub/maps/map_element.h"

#include <algorithm>
#include <cstdint>
#include <optional>

#include "battle/launch/runtime_config_map_utils.h"
#include "framework/locators/global_services.h"
#include "framework/scene/view_extensions.h"
#include "framework/utils/stable_sort.h"
#include "meta/rules/map_selection.h"
#include "meta/server/meta_server.h"
#include "platform/core/format.h"
#include "platform/localisation/localisation.h"
#include "platform/logging/console.h"
#include "protomodel/leagues/league.proto.h"
#include "protomodel/player/inventory/inventory.h"
#include "ui/routes/custom_match_room_model.h"
#include "ui/routes/legacy_state_switcher.h"
#include "ui/routes/progress_states.h"
#include "ui/screens/window_buttons.h"
#include "ui/visual/map_looks.h"
#include "ui/visual/visual_config.h"

namespace game::team_hub {
namespace {

using protomodel::config::Config;
using protomodel::leagues::RatingReward;
using protomodel::player::Profile;

// The first reward that names the map wins, and null means that no rating reward gives it. The
// pointer leads into the configuration, so it must not outlive it.
const RatingReward* RewardOf(const std::string& mapId, const Config& config) {
  for (const auto& reward : config.ratingRewards)
    if (reward->reward == mapId) return &*reward;
  return nullptr;
}

// Answers two questions at once: whether the map is owned, and at which place for sorting. Place 0
// is a valid answer, so test for a value and not for a number above zero.
std::optional<std::int64_t> PlaceInInventory(const std::string& mapId, const Profile& profile) {
  const auto& owned = profile.inventory.OrEmpty().maps;
  const auto found = std::find(owned.begin(), owned.end(), mapId);
  return found == owned.end() ? std::nullopt : std::optional<std::int64_t>(found - owned.begin());
}

// With a RatingTotalMax of 120 and a reward at 300 points this gives "120/300".
std::string ProgressTo(int points) { return Format("{0}/{1}", MetaServer::Profile()->RatingTotalMax(), points); }

}  // namespace

std::vector<std::shared_ptr<const MapConfig>> MapsOf(BattleMode mode, const Profile& profile, const Config& config) {
  std::vector<std::shared_ptr<const MapConfig>> maps;
  for (const auto& [id, map] : config.maps)
    if (map->battleMode == mode || (mode == BattleMode::AiMode1X1 && map->battleMode == BattleMode::PvpMode1X1))
      maps.push_back(map.Hold());

  // The order of these names is the order of the list, because pairs compare the group first and
  // the number second. Places 0 and 1 and rewards at 500 and 300 points give {Owned, 0}, {Owned,
  // 1}, {Reward, 300}, {Reward, 500}.
  enum class Group : std::uint8_t { Owned, Reward, Unobtainable };
  StableSortBy(maps, [&](const auto& map) -> std::pair<Group, std::int64_t> {
    // Ownership is tested before the reward, so a reward already won stays among the player's own
    // maps.
    if (const auto place = PlaceInInventory(map->id, profile)) return {Group::Owned, *place};
    if (const auto* const reward = RewardOf(map->id, config)) return {Group::Reward, reward->points};
    // These maps share one key, and the stable sort leaves them in the order in which the
    // configuration lists them.
    return {Group::Unobtainable, 0};
  });
  return maps;
}

void MapSelectionButton::Visit(Fields& fields) {
  fields("_deselected", _deselected);
  fields("_selected", _selected);
}

// OnClick is the event of the deselected button, so hiding that button also takes away the means
// to pick the same map again.
void MapSelectionButton::SetSelected(bool isSelected) {
  SetVisible(_deselected, !isSelected);
  SetVisible(_selected, isSelected);
}

void GoToLeagueRewardButton::Visit(Fields& fields) { fields("_showLeagues", _showLeagues, "."); }

// The id is read at the click and not here, so an entry that is filled again needs no new
// subscription.
void GoToLeagueRewardButton::OnWake() { _showLeagues->Clicked.Subscribe(this, &GoToLeagueRewardButton::ShowReward); }

void GoToLeagueRewardButton::Initialize(std::string rewardId) { _rewardId = std::move(rewardId); }

void GoToLeagueRewardButton::ShowReward() {
  if (UIServiceUtils::IsPlayerInTeamAtHub()) return UIServiceUtils::OpenDeniedPlayerInTeamPopup().Forget();
  GlobalServices::Get<ILegacyStateSwitcher>()->GoToLeagueRewardsState(false, _rewardId, "");
}

void NeededRatingForReward::Visit(Fields& fields) {
  GoToLeagueRewardButton::Visit(fields);
  fields("_ratingText", _ratingText);
}

// Hides the base method and doesn't override it: a call through a GoToLeagueRewardButton reference
// would set the id but leave the old text.
void NeededRatingForReward::Initialize(std::string rewardId, int points) {
  GoToLeagueRewardButton::Initialize(std::move(rewardId));
  _ratingText->SetText(ProgressTo(points));
}

void ModeFlagElement::Visit(Fields& fields) {
  fields("_availableState", _availableState);
  fields("_unavailableState", _unavailableState);
}

// None hides the whole mark, while the other two states show one half each.
void ModeFlagElement::SetState(ModeFlagEnum state) {
  SetVisible(this, state != ModeFlagEnum::None);
  SetVisible(_availableState, state == ModeFlagEnum::Available);
  SetVisible(_unavailableState, state == ModeFlagEnum::Unavailable);
}

void MapElementBase::Visit(Fields& fields) { fields("_selectButton", _selectButton); }

void MapElementBase::OnWake() { _selectButton->OnClick().Subscribe(this, &MapElementBase::Select); }

Task<> MapElementBase::Initialize(std::shared_ptr<const MapConfig> map, BattleMode battleMode, OnSelected onSelected) {
  _onSelected = std::move(onSelected);
  _battleMode = battleMode;
  _mapId = map ? std::string(map->id) : "";
  // The id and the mode must be set by now, since IsSelected reads both. InitializeInternal relies
  // on the id too.
  SetSelected(IsSelected());
  return InitializeInternal(std::move(map));
}

bool MapElementBase::IsSelected() const {
  return _mapId == launch::RuntimeConfigMapUtils::GetSelectedMapId(_battleMode);
}

// The entry doesn't move the mark itself. Whoever passed the callback has to do so, as
// MapSelectionPopup::OnPicked does for the whole list.
void MapElementBase::Select() {
  MapSelectionExt::SetSelectedMapId(_mapId, _battleMode);
  if (_onSelected) _onSelected(_mapId);
}

void MapElement::Visit(Fields& fields) {
  MapElementBase::Visit(fields);
  fields("_title", _title);
  fields("_neededRatingForReward", _neededRatingForReward);
  fields("_neededRating", _neededRating);
  fields("_goToLeagueRewardButton", _goToLeagueRewardButton);
  fields("_notAvailable", _notAvailable);
  fields("_modeFlag", _modeFlag);
  fields("_mapPreviewContainer", _mapPreviewContainer);
  fields("_disabledColor", _disabledColor);
  fields("_enabledColor", _enabledColor);
}

// Needs a map, unlike the base method, which accepts null. A map without a look is logged and
// hidden, and its finished task lets the rest of the list go on.
Task<> MapElement::InitializeInternal(std::shared_ptr<const MapConfig> map) {
  const auto* const look = VisualConfigProvider::MapResourcesConfig().TryGetResource(map->sceneName);
  if (!look) {
    Console::Error("No visual resource for id {0}", MapId());
    SetVisible(this, false);
    return CompletedTask();
  }
  _title->SetText(Translate(look->nameLocKey));
  ShowLock();
  return _mapPreviewContainer->Show(look);
}

// An owned map gets the select button. A reward outside a room gets the progress button below its
// rating and the collect button from it on; in a room it gets a plain label instead. A map that is
// neither is marked as not available.
void MapElement::ShowLock() {
  const auto profile = MetaServer::Profile();
  const auto config = MetaServer::Config();
  const bool isOwned = PlaceInInventory(MapId(), *profile).has_value();
  // Stays null for an owned map, so each later test of the reward also means that the map isn't
  // owned.
  const auto* const reward = isOwned ? nullptr : RewardOf(MapId(), *config);
  // Reaching the points exactly is enough: 300 opens a reward at 300, 299 doesn't.
  const bool isReached = reward && profile->RatingTotalMax() >= reward->points;
  const bool isInRoom = !GlobalServices::Get<CustomMatchRoomModel>()->IsModelEmpty();

  _title->SetColor(isOwned ? _enabledColor : _disabledColor);
  SetVisible(_selectButton, isOwned);
  SetVisible(_neededRatingForReward, reward && !isReached && !isInRoom);
  SetVisible(_goToLeagueRewardButton, isReached && !isInRoom);
  SetVisible(_neededRating, reward && isInRoom);
  SetVisible(_notAvailable, !isOwned && !reward);
  _modeFlag->SetState(isOwned ? ModeFlagEnum::Available : reward ? ModeFlagEnum::Unavailable : ModeFlagEnum::None);
  if (!reward) return;
  _neededRating->SetText(isReached ? Translate("Hub/COLLECT_ON_RATING_ROAD") : ProgressTo(reward->points));
  _neededRatingForReward->Initialize(reward->id, reward->points);
  _goToLeagueRewardButton->Initialize(reward->id);
}

}  // namespace game::team_hub
