// The entries of the list of maps.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "features/team_hub/maps/map_preview.h"
#include "framework/pools/local_pool.h"
#include "platform/core/event.h"
#include "platform/scene/component.h"
#include "platform/scene/game_object.h"
#include "platform/scene/math.h"
#include "platform/scene/ref.h"
#include "platform/tasks/task.h"
#include "platform/ui/label.h"
#include "protomodel/config/config.h"
#include "protomodel/maps/map.proto.h"
#include "protomodel/player/profile.h"
#include "protomodel/requests/requests.proto.h"
#include "ui/widgets/button.h"

namespace game::team_hub {

using protomodel::maps::MapConfig;
using protomodel::requests::BattleMode;

// The configuration's maps for a mode: the player's own in the order in which he won them, then the others by the
// rating that unlocks them. Training also uses the maps of one against one.
std::vector<std::shared_ptr<const MapConfig>> MapsOf(BattleMode mode, const protomodel::player::Profile& profile,
                                                     const protomodel::config::Config& config);

class MapSelectionButton final : public Component {
 public:
  Event<>& OnClick() { return _deselected->Clicked; }
  void SetSelected(bool isSelected);
  void Visit(Fields& fields) override;

 private:
  Ref<UIButton> _deselected;
  Ref<GameObject> _selected;
};

// Leads to a reward on the rating road.
class GoToLeagueRewardButton : public Component {
 public:
  void Initialize(std::string rewardId);
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void ShowReward();

  Ref<UIButton> _showLeagues;
  std::string _rewardId;
};

class NeededRatingForReward final : public GoToLeagueRewardButton {
 public:
  void Initialize(std::string rewardId, int points);
  void Visit(Fields& fields) override;

 private:
  Ref<Label> _ratingText;
};

enum class ModeFlagEnum : std::uint8_t { Available, Unavailable, None };

// A small mark that tells at a glance whether something can be played.
class ModeFlagElement final : public Component {
 public:
  void SetState(ModeFlagEnum state);
  void Visit(Fields& fields) override;

 private:
  Ref<GameObject> _availableState;
  Ref<GameObject> _unavailableState;
};

class MapElementBase : public Component {
 public:
  using OnSelected = std::function<void(const std::string& mapId)>;

  // The random map has no configuration. A pick is stored under the mode before it is reported.
  Task<> Initialize(std::shared_ptr<const MapConfig> map, BattleMode battleMode, OnSelected onSelected);
  const std::string& MapId() const { return _mapId; }
  bool IsSelected() const;
  void SetSelected(bool isSelected) { _selectButton->SetSelected(isSelected); }
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  virtual Task<> InitializeInternal(std::shared_ptr<const MapConfig> /*map*/) { return CompletedTask(); }

  Ref<MapSelectionButton> _selectButton;

 private:
  void Select();

  OnSelected _onSelected;
  BattleMode _battleMode{};
  std::string _mapId;
};

class RandomMapElement final : public MapElementBase {};

class MapElement final : public MapElementBase {
 public:
  void Visit(Fields& fields) override;

 private:
  Task<> InitializeInternal(std::shared_ptr<const MapConfig> map) override;
  void ShowLock();

  Ref<Label> _title;
  Ref<NeededRatingForReward> _neededRatingForReward;
  Ref<Label> _neededRating;  // in a room, which the way to the reward would close
  Ref<GoToLeagueRewardButton> _goToLeagueRewardButton;
  Ref<GameObject> _notAvailable;
  Ref<ModeFlagElement> _modeFlag;
  Ref<MapPreview> _mapPreviewContainer;
  Color _disabledColor;
  Color _enabledColor;
};

class MapElementLocalPool final : public BaseLocalPool<MapElement> {};

}  // namespace game::team_hub
