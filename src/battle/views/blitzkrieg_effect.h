// The look of a unit while its general's speed-and-power skill is active.
#pragma once

#include <string>
#include <vector>

#include "framework/pools/game_object_pool.h"
#include "platform/lockstep/values.h"

namespace game {
class MeshRenderer;
}
namespace game::lockstep {
class Frame;
}

namespace game::views {

// The root of a pooled effect that lasts until its holder gives it back.
class BlitzkriegVFXPoolObject final : public PoolGameObject {};

// Makes a unit's meshes pulse, also those of a skin that comes later.
class ShinySwitcher final : public Component {
 public:
  void SetActive(bool isActive);

 protected:
  void OnWake() override;

 private:
  void OnSkinApplied(const std::string& key, Ref<GameObject> skin);
  void FillRenderers();
  void ApplyEffect() const;

  std::vector<Ref<MeshRenderer>> _renderers;
  bool _active = false;
};

class BlitzkriegEffect final : public Component {
 public:
  void Init();
  void UnInit();
  void UpdateEffect(const lockstep::Frame& frame, lockstep::PlayerRef owner, bool isDetected);

  void Visit(Fields& fields) override;

 private:
  Ref<BlitzkriegVFXPoolObject> _templateContent;

  Ref<ShinySwitcher> _shiny;
  Ref<BlitzkriegVFXPoolObject> _vfxContent;
  bool _logSent = false;
};

}  // namespace game::views
