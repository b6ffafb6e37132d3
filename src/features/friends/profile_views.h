// Views of a player's profile.
#pragma once

#include <cstdint>
#include <vector>

#include "framework/pools/local_pool.h"
#include "meta/events/meta_events.h"

namespace game {
class ImageView;
class Label;
class NamedParameterView;
class NationRatingView;
class PlayerNameController;
class PlayerPortraitController;
class UIButton;
class UILeagueIcon;
}  // namespace game

namespace game::friends {

class ProfileStatisticsController final : public Component {
 public:
  void SetUp(const protomodel::player::Profile& profile);
  void Visit(Fields& fields) override;

 private:
  Ref<NamedParameterView> _rating;
  Ref<NamedParameterView> _rank;
  Ref<NamedParameterView> _battlesPlayed;
  Ref<NamedParameterView> _totalVictories;
  Ref<NamedParameterView> _winRate;
  Ref<UILeagueIcon> _leagueIcon;
};

class NationStatisticsController final : public Component {
 public:
  void SetUp(protomodel::cards::Nation nation, int rating);
  void Visit(Fields& fields) override;

 private:
  Ref<NationRatingView> _nationRatingView;
};

class NationStatisticsControllerLocalPool final : public BaseLocalPool<NationStatisticsController> {};

// The ratings of the nations that are open in the game, as far as the player has them.
class NationsRatingController final : public Component {
 public:
  void SetUp(const protomodel::player::Profile& profile);
  void Visit(Fields& fields) override;

 private:
  Ref<NationStatisticsControllerLocalPool> _nationStatisticsPool;
  Ref<Transform> _statisticsContainer;
  std::vector<Ref<NationStatisticsController>> _statisticsControllers;
};

// The own profile, which it keeps up to date.
class UIPlayerProfileWidget final : public Component {
 public:
  void SetUp(const protomodel::player::Profile& profile);
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void ChangeName();
  void ChangePortrait();
  void CopyId();

  Ref<PlayerNameController> _playerNameController;
  Ref<PlayerPortraitController> _playerPortraitController;
  Ref<ProfileStatisticsController> _profileStatisticsController;
  Ref<NationsRatingController> _nationsRatingController;
  Ref<UIButton> _changeNameButton;
  Ref<UIButton> _changePortraitButton;
  Ref<Label> _tagText;
  Ref<UIButton> _copyIDButton;
  Ref<Label> _onlineStatus;
  Subscription _onProfile;
};

// Copies a player's tag, and says so.
void CopyTag(const std::string& tag);

}  // namespace game::friends
