// The versus screen: everybody who takes part in the battle, with his deck.
#pragma once

#include <string>

#include "battle/content/battle_mode.h"
#include "battle/content/room_player_profile.h"
#include "battle/contracts/battle_profile_holder.h"
#include "features/team_hub/loading/stage_views.h"
#include "features/team_hub/player_view_base.h"
#include "platform/animation/animator.h"
#include "platform/scene/game_object.h"
#include "platform/scene/ref.h"
#include "platform/tasks/task.h"
#include "ui/screens/screen_events.h"

namespace game::team_hub {

// Says that its player is loading until the launch reports him ready.
class VersusScreenPlayerInfoView final : public PlayerViewBase {
 public:
  void Setup(const battle::IBattleProfileData& profile);
  void Visit(Fields& fields) override;

 private:
  void OnLoadingStatusChanged(const ProfileLoadingStatusChangedEvent& event);

  Ref<GameObject> _ratingGo;
  std::string _readyLocalization;
  std::string _loadingLocalization = "LoadingScreen/LOADING";
  std::string _profileId;
};

class OpponentsView final : public ScreenStageView {
 public:
  // Two against two has the player's team in the upper row; otherwise the list's order decides.
  Task<> Setup(battle::BattleMode battleMode, const battle::BattleProfiles& profiles, int playerIndex);
  void AnimateShow(float duration) override;
  void AnimateHide(float /*duration*/) override { SetupShown(); }
  void Visit(Fields& fields) override;

 private:
  Ref<VersusScreenPlayerInfoView> _upFirst;
  Ref<VersusScreenPlayerInfoView> _upSecond;
  Ref<VersusScreenPlayerInfoView> _downFirst;
  Ref<VersusScreenPlayerInfoView> _downSecond;
  Ref<Animator> _animator;  // may be null
  bool _is2X2 = false;
};

}  // namespace game::team_hub
