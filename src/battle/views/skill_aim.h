// The round marker that shows where a skill or a landing will strike.
#pragma once

#include "battle/contracts/skill_aim.h"
#include "framework/pools/local_pool.h"

namespace game {
class ObjectRenderer;
}

namespace game::views {

class SkillAim final : public Component, public battle::ISkillAim {
 public:
  void SetColor(const Color& color) override;
  // Position and rotation are set in world space, but the scale is relative to the parent.
  void SetPosition(const Vector3& position) override { GetTransform()->SetPosition(position); }
  void SetRotation(const Quaternion& rotation) override { GetTransform()->SetRotation(rotation); }
  void SetLocalScale(const Vector3& scale) override { GetTransform()->SetLocalScale(scale); }
  // True only if the marker's active state differed from the value.
  bool TrySetActive(bool value) override;

 protected:
  void Validate() override;

 private:
  // Filled by Validate; while it is empty, SetColor has no effect.
  std::vector<Ref<ObjectRenderer>> _renderers;
};

// Adds nothing to its base but a distinct type.
class SkillAimPool final : public BaseLocalPool<SkillAim> {};

}  // namespace game::views
