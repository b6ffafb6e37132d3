// Interfaces of views for the pool, the input and the HUD, which don't know their classes.
#pragma once

#include <string>

#include "platform/core/object.h"
#include "platform/lockstep/values.h"
#include "platform/scene/ref.h"

namespace game::sound {
class VoicePackage;
}

namespace game::views {

// A view that goes back to the pool after its entity and then serves another one. Binding must restore all its state.
class IPooledView : public virtual Object {};

class ISelectableView : public virtual Object {
 public:
  virtual bool IsSelected() const = 0;
  // A fresh selection is made by the game rather than the player, and isn't confirmed by a voice.
  virtual bool TrySelect(bool freshSelection) = 0;
  virtual bool TryDeselect() = 0;
};

class IPlayerBelongingView : public virtual Object {
 public:
  virtual lockstep::PlayerRef GetPlayerNumber() const = 0;
  virtual bool IsOwnedByTeam() const = 0;  // by the local player or an ally
};

class IAliveView : public virtual Object {
 public:
  virtual bool IsAlive() const = 0;
  virtual float GetHealthPercentage() const = 0;  // from 0 to 1
  virtual std::string GetHealthStringValue() const = 0;
};

class IVoicePackageProvider : public virtual Object {
 public:
  virtual Ref<sound::VoicePackage> VoicePackage() const = 0;
};

// A component beside a prop's view that is told once when the prop dies.
class IAfterDeathProcessorView : public virtual Object {
 public:
  virtual void OnAfterDeathProcess() = 0;
};

}  // namespace game::views
