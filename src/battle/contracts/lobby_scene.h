#pragma once

#include <string>

#include "platform/core/object.h"

namespace game::battle {

// Names the hangar behind the lobby, which gives way to battles. It is a global service.
class ILobbyScene : public virtual Object {
 public:
  virtual std::string HangarScene() const = 0;
  virtual void SetHangar() = 0;  // chooses it again, by the events that are running
};

}  // namespace game::battle
