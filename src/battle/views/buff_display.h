// Shows the timed buffs of a unit, building or point: one effect for each type of effect that they carry.
#pragma once

#include <vector>

#include "battle/views/blitzkrieg_effect.h"
#include "simulation/buffs/effect.h"

namespace game::simulation {
struct Buff;
}

namespace game::views {

class EffectsDisplayConfig {
 public:
  // Null when nothing shows that form of the effect. Of several entries the last one counts.
  Ref<BlitzkriegVFXPoolObject> TryGetSettings(simulation::EffectType effectType, bool isPositive) const;

  void Visit(Fields& fields);

 private:
  struct EffectDisplaySettings {
    simulation::EffectType effectType{};
    bool isPositive = false;
    Ref<BlitzkriegVFXPoolObject> vfxPoolObject;
    void Visit(Fields& fields);
  };

  std::vector<EffectDisplaySettings> _settings;
};

// Buffs from the skills of cards aren't shown.
class BuffDisplayComponent final : public Component {
 public:
  void Init(lockstep::EntityRef entity);
  void UnInit();
  void Process(const lockstep::Frame& frame, bool isVisible);

  void Visit(Fields& fields) override;

 private:
  struct VfxData {
    simulation::EffectType type;
    Ref<BlitzkriegVFXPoolObject> vfx;
    bool isCarried;  // by a buff of this frame
  };

  void Show(const simulation::Effect& effect, bool isVisible);

  Ref<EffectsDisplayConfig> _config;

  lockstep::EntityRef _entityRef;
  std::vector<VfxData> _effects;
};

}  // namespace game::views
