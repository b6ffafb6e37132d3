// The players in the hub.
#pragma once

#include <memory>
#include <string>

#include "features/team_hub/loading/deck_views.h"
#include "features/team_hub/player_view_base.h"
#include "platform/core/event.h"
#include "platform/scene/component.h"
#include "platform/scene/game_object.h"
#include "platform/scene/ref.h"
#include "platform/tasks/task.h"
#include "protomodel/lobbymember/lobbymember.proto.h"
#include "protomodel/player/profile.h"
#include "protomodel/player/profile_preview.h"
#include "protomodel/requests/requests.proto.h"
#include "ui/widgets/button.h"

namespace game::team_hub {

using protomodel::lobbymember::LobbyMemberStatus;

class TeamHubPlayerView final : public PlayerViewBase {
 public:
  // Ends when the deck's pictures are there.
  Task<> SetUp(protomodel::requests::BattleMode battleMode, std::shared_ptr<protomodel::player::Profile> profile,
               bool isPartyLeader);
  void SetStatus(LobbyMemberStatus readiness);
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  Task<> OpenProfile();

  std::string _readyLocalization = "Social/STATUS_READY";
  std::string _inTeamLocalization = "Social/STATUS_IN_TEAM";
  std::string _editingDeckLocalization = "Social/SOCIAL_STATUS_EDITING_DECK";
  Ref<UIButton> _openProfileButton;

  // These may be null.
  Ref<VersusScreenUnitContainer> _unitsView;
  Ref<GameObject> _hostFlag;
  Ref<GameObject> _statusContainer;

  std::shared_ptr<protomodel::player::Profile> _profile;
};

class RecommendedPlayerView final : public PlayerViewBase {
 public:
  void SetUp(const protomodel::player::ProfilePreview& profile, bool isFriend);
};

class EditDeckButton final : public Component {
 public:
  Event<>& Clicked() { return _button->Clicked; }
  void SetAvailable(bool isAvailable);  // Changes only its face: it can be clicked with either.
  void Visit(Fields& fields) override;

 private:
  Ref<UIButton> _button;
  Ref<GameObject> _availableState;
  Ref<GameObject> _unavailableState;
};

}  // namespace game::team_hub
