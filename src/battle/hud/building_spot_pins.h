// Pins, one of which floats over each free site of the player's team. A tap on it opens the menu of what may be built
// there.
#pragma once

#include <functional>
#include <vector>

#include "battle/contracts/plate.h"
#include "framework/pools/local_pool.h"
#include "platform/animation/tween.h"
#include "platform/ui/pointer.h"
#include "simulation/buildings/construction_type.h"

namespace game {
class UIButton;
class UIObject;
struct BattleDoubleStateButtonSelected;
struct BuildingSpecializationUIVisibilityChanged;
}  // namespace game

namespace game::battle {
struct BuildingSelectionChangedEvent;
struct SquadSelectionChangedEvent;
}  // namespace game::battle

namespace game::plates {
class UIBuildingConstructionWidget;
}

namespace game::simulation {
struct BuildingData;
}

namespace game::views {
class BuildingSpotView;
}

namespace game::widgets {
class UIBattlePriceView;
}

namespace game::hud {

class BuildingSpotPins;
class UIBuildingPinState;

class UIBuildingSpot final : public Component, public Implements<battle::IPlate> {
 public:
  void Init(Ref<views::BuildingSpotView> view, Ref<BuildingSpotPins> pins);
  Ref<views::BuildingSpotView> View() const { return _view; }
  bool Answers(PointerButton button) const override { return button == PointerButton::Primary; }

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnLateFrame() override;

 private:
  void SetOffered(bool isOffered);
  void ShowBuilding();
  void OnTap();

  Ref<UIObject> _uiObject;
  Ref<UIButton> _button;
  Ref<CanvasGroup> _canvasGroup;
  float _fadeTime = 0.25f;  // seconds
  Ref<UIBuildingPinState> _face;

  Ref<views::BuildingSpotView> _view;
  Ref<BuildingSpotPins> _pins;
  bool _isOffered = false;
  Tween _fade;
};

// A face for a pin that shows one building with its price.
class UIBuildingPinState final : public Component {
 public:
  void Init(const simulation::BuildingData& buildingData, int cost, std::function<void()> onClick);

  void Visit(Fields& fields) override;

 private:
  Ref<UIButton> _button;
  Ref<Image> _icon;
  Ref<widgets::UIBattlePriceView> _price;
  Subscription _onClick;
};

// The pool of pins, and the one menu that they share. The menu closes as soon as the player does something else.
class BuildingSpotPins final : public BaseLocalPool<UIBuildingSpot> {
 public:
  void Add(views::BuildingSpotView& spot);
  void Remove(views::BuildingSpotView& spot);

  bool MayOffer() const;
  void OpenMenu(UIBuildingSpot& pin, simulation::ConstructionType type);

  void Visit(Fields& fields) override;

 protected:
  void OnAwaked() override;

 private:
  void CloseMenu();
  template <class UIEvent>
  void OnDistraction(const UIEvent& /*event*/) {
    CloseMenu();
  }
  void OnSquadsSelected(const battle::SquadSelectionChangedEvent& event);
  void OnBuildingSelected(const battle::BuildingSelectionChangedEvent& event);
  void OnButtonSelected(const BattleDoubleStateButtonSelected& event);
  void OnSpecializationShown(const BuildingSpecializationUIVisibilityChanged& event);

  Ref<plates::UIBuildingConstructionWidget> _constructionWidget;

  std::vector<Ref<UIBuildingSpot>> _pins;
  Ref<UIBuildingSpot> _pinOwner;  // which has opened the menu
  bool _specWidgetVisible = false;
};

}  // namespace game::hud
