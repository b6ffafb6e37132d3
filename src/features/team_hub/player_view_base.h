#pragma once

#include <string>

#include "platform/scene/component.h"
#include "platform/scene/game_object.h"
#include "platform/scene/ref.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "protomodel/cards/common.proto.h"
#include "ui/items/tooltip_extensions.h"
#include "ui/profile/player_portrait_controller.h"

namespace game::team_hub {

// Who a player is and how he stands: what the hub's slots and the versus screen have in common.
class PlayerViewBase : public Component {
 public:
  void Visit(Fields& fields) override;

 protected:
  struct Identity {
    std::string id;
    std::string name;
    std::string iconId;
    std::string frameId;
    int rating = 0;
    bool hasSubscription = false;
  };

  void ShowIdentity(const Identity& player);
  void ShowNation(protomodel::cards::Nation nation);
  void ShowStatus(const std::string& term, bool isReady);

 private:
  Ref<PlayerNameController> _name;
  Ref<PlayerPortraitController> _portrait;
  Ref<Label> _rating;
  Ref<SimpleTooltipActivator> _ratingTooltipBody;
  Ref<Label> _statusText;
  Ref<GameObject> _statusReadyGlow;
  Ref<Image> _ratingIcon;   // may be null
  Ref<Image> _nationImage;  // may be null
};

}  // namespace game::team_hub
