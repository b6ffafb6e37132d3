// Supply packages in the HUD: a plate over each, and the gain when the player collects one.
#pragma once

#include "battle/plates/economy_elements.h"
#include "battle/plates/shields_panel.h"
#include "battle/plates/ui_base_shield_item.h"
#include "battle/views/resource_package_point_view.h"

namespace game::simulation {
struct EventOnResourcePackagePointCollected;
}

namespace game::hud {

// While a squad that can capture is selected, a tap sends the selection to the package.
class UIDropSupplyCostItem final : public plates::UIBaseShieldItem<views::ResourcePackagePointView> {
 public:
  void Init(lockstep::Session& game, const lockstep::Frame& frame, Ref<views::ResourcePackagePointView> view) override;

  void Visit(Fields& fields) override;

 private:
  void OnLateFrame() override;
  void OnSingleTap() override;

  std::vector<Ref<Label>> _countTexts;
  Ref<GameObject> _nonActiveState;
};

class UIDropSupplyCostItemPool final : public BaseLocalPool<UIDropSupplyCostItem> {};

class UIDropSupplyCostPanel final : public plates::ShieldsPanel<UIDropSupplyCostItem> {
 public:
  void OnEntityCreated(lockstep::Session& game, views::ResourcePackagePointView& view);

  void Visit(Fields& fields) override;

 private:
  Ref<UIDropSupplyCostItemPool> _pool;
};

class UIResourcesReceivedWidget final : public Component {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void OnPackageCollected(const simulation::EventOnResourcePackagePointCollected& event);
  void OnPlayerDefeated(const simulation::EventOnPlayerDefeated& event);
  void Release(Ref<plates::UIResourceReceived> effect);

  Ref<plates::UIResourceReceived> _uiResourceReceivedTemplate;
  std::vector<Ref<plates::UIResourceReceived>> _effects;
};

}  // namespace game::hud
