// The menu of what may be built on a site, or of what the building there may become.
#pragma once

#include <string>
#include <vector>

#include "framework/pools/local_pool.h"
#include "platform/core/event.h"
#include "platform/tasks/task.h"
#include "simulation/buildings/construction_type.h"

namespace game {
class Animator;
class ControlledFeaturesUIElement;
class Image;
class Label;
class RectTransform;
class UIButton;
class UIObject;
struct MissClicked;
}  // namespace game

namespace game::simulation {
struct BuildingData;
struct EventOnBuildingReconstructionStarted;
}  // namespace game::simulation

namespace game::views {
class BuildingSpotView;
}

namespace game::widgets {
class UILongTap;
class UILongTapInfo;
}  // namespace game::widgets

namespace game::plates {

// One of a slot's three faces.
class UIBuildingConstructionWidgetSlotState : public Component {
 public:
  // False for a building without a look.
  bool TryInit(const simulation::BuildingData& buildingData, Ref<widgets::UILongTapInfo> longTapInfo);
  bool WasHeld() const;  // a hold asks for the explanation, and isn't followed by its click
  bool IsHeld() const;

  void Visit(Fields& fields) override;

 private:
  Ref<Image> _icon;
  Ref<Label> _cost;
  Ref<Label> _callSign;
  Ref<GameObject> _specializationTypeContainer;
  Ref<Image> _specializationTypeIcon;
  Ref<widgets::UILongTap> _longTap;
  std::vector<Ref<ControlledFeaturesUIElement>> _controlledFeaturesElements;
};

class ClickableUIBuildingConstructionWidgetSlotState final : public UIBuildingConstructionWidgetSlotState {
 public:
  Event<>& Clicked() const;

  void Visit(Fields& fields) override;

 private:
  Ref<UIButton> _button;
};

// One choice: affordable, too dear, or standing there already.
class UIBuildingConstructionWidgetSlot final : public Component {
 public:
  void Init(Ref<views::BuildingSpotView> spotView, const simulation::BuildingData& buildingData,
            Ref<widgets::UILongTapInfo> longTapInfo);
  Ref<UIObject> ActiveUIObject() const { return _uiObject; }

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnLateFrame() override;

 private:
  void Construct();

  Ref<ClickableUIBuildingConstructionWidgetSlotState> _available;
  Ref<ClickableUIBuildingConstructionWidgetSlotState> _unavailable;
  Ref<UIBuildingConstructionWidgetSlotState> _gained;
  Ref<UIObject> _uiObject;

  Ref<views::BuildingSpotView> _spotView;
  int _buildingIdHashcode = 0;
  int _cost = 0;
};

class UIBuildingWidgetConstructionSlotPool final : public BaseLocalPool<UIBuildingConstructionWidgetSlot> {};

// It is open while its object is active.
class UIBuildingConstructionWidget final : public Component {
 public:
  void Show(Ref<views::BuildingSpotView> spotView, simulation::ConstructionType constructionType);
  void Hide();
  bool IsOpen() const { return GetGameObject()->IsActive(); }
  const std::vector<Ref<UIBuildingConstructionWidgetSlot>>& GetSlots() const { return _slots; }

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnLateFrame() override;

 private:
  struct AnimationSettings {
    int MinCards = 0;
    std::string Clip;  // a state of the animator
    void Visit(Fields& fields);
  };

  void Fill(const std::vector<const simulation::BuildingData*>& choices);
  void Place() const;
  void OnMissClicked(const MissClicked& /*event*/) { Hide(); }
  void OnReconstructionStarted(const simulation::EventOnBuildingReconstructionStarted& event);

  Ref<UIBuildingWidgetConstructionSlotPool> _pool;
  Ref<RectTransform> _container;
  Ref<widgets::UILongTapInfo> _longTapInfo;
  Vector2 _offset{0, 30};
  Ref<RectTransform> _area;  // of the screen, that other widgets leave free
  Ref<Animator> _animation;
  std::vector<AnimationSettings> _clipsByMinCards;

  std::vector<Ref<UIBuildingConstructionWidgetSlot>> _slots;
  Ref<views::BuildingSpotView> _buildingSpotView;
  Subscription _action;
};

}  // namespace game::plates
