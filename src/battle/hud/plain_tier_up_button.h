#pragma once

#include <vector>

#include "platform/scene/component.h"

namespace game {
class Image;
class UIButton;
class UIObject;
}  // namespace game

namespace game::widgets {
class UIBattlePriceView;
struct LocalBattle;
}  // namespace game::widgets

namespace game::hud {

// A tier-up button that needs no panel and no second tap: it reads its state from the battle in every frame.
class UITierUpButton final : public Component {
 public:
  enum class State : std::uint8_t { None, Locked, Unavailable, Available, Unlocking, Unlocked };

  void Init(int tier);
  State GetState() const;
  float GetProgress() const;

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnEnable() override;
  void OnFrame() override;

 private:
  void Upgrade();
  void Cancel();

  Ref<UIObject> _uiObject;
  Ref<UIButton> _upgradeButton;
  Ref<UIButton> _cancelButton;
  Ref<GameObject> _available;
  Ref<GameObject> _unavailable;
  Ref<GameObject> _locked;
  std::vector<Ref<GameObject>> _cancel;
  std::vector<Ref<GameObject>> _lockedObjects;
  std::vector<Ref<widgets::UIBattlePriceView>> _price;
  Ref<Image> _progress;
  Ref<Image> _generalProgressBar;

  int _tier = 0;
};

}  // namespace game::hud
