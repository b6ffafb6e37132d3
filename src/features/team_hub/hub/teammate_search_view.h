#pragma once

#include <string>

#include "features/team_hub/hub/player_slots.h"
#include "platform/scene/component.h"
#include "platform/scene/game_object.h"
#include "platform/scene/ref.h"
#include "platform/tasks/task.h"
#include "platform/ui/label.h"
#include "ui/routes/social.h"
#include "ui/widgets/button.h"

namespace game::team_hub {

// Helps a player without a team to find a partner: a player who is recommended to him, and the way to his friends.
class TeammateSearchView final : public Component {
 public:
  void Refresh();
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void UpdateOnlineFriends();
  Task<> OpenFriendsWindowAsync();
  Task<> OnTeamUpClicked();

  Ref<GameObject> _recommendation;
  Ref<RecommendedPlayerView> _recommendedPlayerView;
  Ref<UIButton> _teamUpButton;
  Ref<UIButton> _teamUpButtonLocked;  // for a player with another version of the game
  Ref<UIButton> _inviteFriendButton;
  Ref<UIButton> _friendsButton;
  Ref<GameObject> _friendOnline;
  Ref<Label> _friendOnlineText;
  std::string _onlineLocalization = "Social/SOCIAL_ONLINE_LABEL";

  RecommendedPlayer _recommended;
  Subscription _onStatuses, _onProfiles;
};

}  // namespace game::team_hub
