// The ring on the ground that shows how far a weapon, a healer or a skill reaches.
#pragma once

#include <vector>

#include "framework/pools/game_object_pool.h"
#include "platform/lockstep/values.h"

namespace game {
class LineRenderer;
class Material;
}  // namespace game
namespace game::lockstep {
class Frame;
}
namespace game::simulation {
struct BuffZoneData;
}

namespace game::views {

enum class UnitRangeType : std::uint8_t { Fire, Heal, Skill };

// A closed line in the plane of its object's x and y axes.
class UnitRadiusDynamicRenderer final : public PoolGameObject {
 public:
  bool HasRadius() const { return _radius > 0; }
  void SetRadius(float value);
  void SetMaterial(Ref<Material> material);
  void UpdateRenderer();

  // The last vertex repeats the first.
  static void GenerateVertices(int points, float radius, std::vector<Vector3>& vertices);

  void Visit(Fields& fields) override;

 private:
  int _points = 0;
  float _radius = 0;
  float _lineWidth = 1;
  Ref<LineRenderer> _lineRenderer;
};

class UnitFireRange final : public Component {
 public:
  bool HasRadius() const;                                      // whether its template can show one at all
  void UpdateSettings(float radius, UnitRangeType rangeType);  // a new type shows when it is shown again
  void SetActive(bool value);

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnDestroy() override;

 private:
  struct UnitFireRangeMaterial {
    UnitRangeType type{};
    Ref<Material> material;
    void Visit(Fields& fields);
  };

  Ref<UnitRadiusDynamicRenderer> _radiusRendererProto;
  std::vector<UnitFireRangeMaterial> _materials;

  Ref<UnitRadiusDynamicRenderer> _radiusRenderer;
  float _radius = 0;
  UnitRangeType _rangeType = UnitRangeType::Fire;
};

// The range of the entity's main weapon; 0 when it has none.
float GetMainFireRange(const lockstep::Frame& frame, lockstep::EntityRef entity);
// The entity's buff zone, if that heals or repairs.
const simulation::BuffZoneData* FindHealZone(const lockstep::Frame& frame, lockstep::EntityRef entity);

}  // namespace game::views
