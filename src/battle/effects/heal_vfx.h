#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "battle/effects/vfx.h"
#include "platform/core/event.h"
#include "platform/graphics/texture.h"
#include "simulation/squads/unit_type.h"

namespace game::effects {

struct HealVfxUnitTypeItem {
  simulation::UnitType _unitType{};
  Vector3 _scale;
  void Visit(Fields& fields);
};

struct HealVfxItem {
  std::string _id;  // of a unit's card
  Vector3 _scale;
  void Visit(Fields& fields);
};

// The glow over what is being healed or repaired. It fades before it goes back to the pool.
class HealVFX final : public AutoReleasePlayablePoolVFX {
 public:
  Event<> IsEnding;  // it fades from now on: whoever holds it lets go

  void SetScale(simulation::UnitType type, std::string_view id);  // the id goes before the type
  void SetBuildingScale() { Scale(_buildScale); }

  void Init() override;
  void Activate() override;
  void Deactivate() override { _state = State::InPool; }
  void Release() override;  // begins the fade, once for each hand-out

  void Visit(Fields& fields) override;

 private:
  enum class State : std::uint8_t { InPool, Shown, Fading };

  void Scale(const Vector3& scale);
  Task<> Fade();

  std::vector<HealVfxUnitTypeItem> _scalesByUnitType;
  std::vector<HealVfxItem> _scalesById;
  Vector3 _buildScale{1, 1, 1};
  float _fadeDelay = 1;

  State _state = State::InPool;
  int _handOuts = 0;
  std::vector<std::optional<Color32>> _fadeColors;  // for each system
};

}  // namespace game::effects
