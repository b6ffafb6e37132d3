#pragma once

#include "platform/lockstep/values.h"
#include "platform/scene/component.h"
#include "simulation/buffs/effect.h"

namespace game::effects {

// The marker over a squad that shows one effect of its buffs.
class EffectView : public Component {
 public:
  virtual void Toggle(bool value) = 0;
  virtual void Init(lockstep::EntityRef value) = 0;  // once, with the squad
  virtual bool IsShowing() const = 0;

 protected:
  lockstep::EntityRef _squadEntity;
};

struct EffectItem {
  simulation::EffectType EffectType{};
  Ref<effects::EffectView> EffectView;

  void Visit(Fields& fields) {
    fields("EffectType", EffectType);
    fields("EffectView", EffectView);
  }
};

}  // namespace game::effects
