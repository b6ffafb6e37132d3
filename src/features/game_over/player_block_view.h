// The participants of a battle, each with portrait, name, rating and one social action.
#pragma once

#include <functional>
#include <map>
#include <string>
#include <vector>

#include "features/game_over/result_widgets.h"
#include "features/game_over/social_action_views.h"

namespace protomodel::cards {
enum class Nation : std::int32_t;
}

namespace game {
class PlayerPortraitController;
class WinStreakView;
}  // namespace game

namespace game::game_over {

struct PlayerBlockViewModel {
  std::string Id;
  std::string PlayerName;
  protomodel::cards::Nation Nation{};
  int AvatarHash = 0;
  int FrameHash = 0;
  int Rating = 0;
  int WinStreak = 0;
  bool IsSubscriptionActive = false;
  std::function<void(const std::string& id)> OnOpenProfileAction;
  std::function<void(SocialActionType, const std::string& id)> OnClickSocialAction;  // without it there is no button
};

class PlayerBlockView final : public Component {
 public:
  void SetUp(const PlayerBlockViewModel& model);
  Ref<SocialActionView> SocialAction() const { return _socialActionView; }
  void Visit(Fields& fields) override;

 private:
  Ref<PlayerPortraitController> _portrait;
  Ref<PlayerInfoBlock> _infoBlock;
  Ref<Image> _nationIcon;
  Ref<Label> _ratingText;
  Ref<WinStreakView> _winStreak;
  Ref<SocialActionView> _socialActionView;
  Subscription _onSocialAction;
};

using PlayerBlocksById = std::map<std::string, Ref<PlayerBlockView>>;

// Both teams. Players beyond a team's blocks aren't shown, nor are blocks beyond its players.
class PlayerBlocksView final : public Component {
 public:
  PlayerBlocksById FillPlayerBlocks(const std::vector<PlayerBlockViewModel>& allies,
                                    const std::vector<PlayerBlockViewModel>& enemies);
  void Visit(Fields& fields) override;

 private:
  std::vector<Ref<PlayerBlockView>> _alliesBlocks;
  std::vector<Ref<PlayerBlockView>> _enemyBlocks;
};

}  // namespace game::game_over
