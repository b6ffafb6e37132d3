// The lootbox in its scene.
#pragma once

#include <string>
#include <vector>

#include "platform/assets/asset_reference.h"
#include "ui/items/lootbox_item.h"

namespace game::reveals {

// Stands at the top of each lootbox's template.
class Lootbox final : public Component {
 public:
  Ref<Animator> GetAnimator() const { return _animator; }
  void HideVfx() { _vfxHolder->SetActive(false); }
  void Visit(Fields& fields) override;

 private:
  Ref<Animator> _animator;
  Ref<GameObject> _vfxHolder;
};

// Sounds the events "Fall" and "Open" of the animator beside it.
class LootBoxAnimationsEvents final : public Component, public Implements<IAnimationListener> {
 public:
  void VisitAnimation(AnimationEvents& events) override;
  void Visit(Fields& fields) override;

 private:
  LootBoxSoundEvent _fallSoundEvent = LootBoxSoundEvent::FallSmall;
  LootBoxSoundEvent _openSoundEvent = LootBoxSoundEvent::OpenSmall;
  Ref<LootBoxSounds> _sound;
};

// Loads the lootbox of a level, and plays its opening. Without a lootbox the rest of the opening plays all the same.
class LootBoxModel final : public Component {
 public:
  Task<> SetLevel(int value);  // The first level counts. One outside the list is taken as the nearest.
  Task<> PlayAnimation(bool instant);
  void Visit(Fields& fields) override;

 protected:
  void OnDisable() override { Destroy(_activeLootbox ? _activeLootbox->GetGameObject() : nullptr); }

 private:
  std::string _lootboxAnimStateName;
  std::vector<AssetReference<Lootbox>> _lootboxesRefs;  // from level 1 on
  Ref<Animator> _timeline;                              // Its state of the same name moves everything around the box.
  Ref<Lootbox> _activeLootbox;
  bool _isLoaded = false;
};

}  // namespace game::reveals
