// The plate over every building, with its faces and its bars of construction.
#pragma once

#include "battle/plates/selectable_shield_item.h"
#include "battle/plates/shields_panel.h"
#include "battle/views/building_view.h"
#include "framework/assets/asset_references.h"
#include "platform/tasks/latest_load.h"

namespace game {
class Image;
class Label;
class ProgressBar;
struct BuildingSpecializationUIVisibilityChanged;
}  // namespace game

namespace game::simulation {
struct EventOnDamage;
}

namespace game::views {
class CapturePointView;
}

namespace game::plates {

class UIBuildingConstructionWidget;
class UIHealthBar;
class UiRankPanelText;
class UIShieldShortName;

// Shows how far a building's construction has come. Where it has an icon, that gives way to the progress.
class UIBuildingUpgradeBar : public Component {
 public:
  void Init(Ref<views::BuildingView> view);  // null unbinds it

  void Visit(Fields& fields) override;

 protected:
  // Says whether anything is in progress.
  virtual bool ShowProgress(const views::BuildingView& view) = 0;

  void OnLateFrame() final;

 private:
  void LoadIcon();

  bool _isSelected = false;  // takes the icon's selected variant
  Ref<Image> _specializationIcon;
  AssetReferenceSpriteAdapter _defaultIconRef;

  Ref<views::BuildingView> _view;
  const simulation::BuildingData* _iconData = nullptr;
};

// Construction and upgrades.
class UIBuildingUpgradeBarHQ : public UIBuildingUpgradeBar {
 public:
  void Visit(Fields& fields) override;

 protected:
  bool ShowProgress(const views::BuildingView& view) override;

 private:
  Ref<ProgressBar> _progressBarBuild;
  Ref<CanvasGroup> _canvasGroupBuild;
};

// Shows rebuilding as well.
class UIBuildingUpgradeBarPlayer final : public UIBuildingUpgradeBarHQ {
 public:
  void Visit(Fields& fields) override;

 private:
  bool ShowProgress(const views::BuildingView& view) override;

  Ref<ProgressBar> _progressBarSpec;
  Ref<CanvasGroup> _canvasGroupSpec;
};

// Only a mark while it is being built.
class UIBuildingUpgradeBarEnemy final : public UIBuildingUpgradeBar {
 public:
  void Visit(Fields& fields) override;

 private:
  bool ShowProgress(const views::BuildingView& view) override;

  Ref<CanvasGroup> _canvasGroupBuild;
};

// One face of a building's plate.
class UIBuildingShieldState : public Component {
 public:
  void Init(const Frame& frame, Ref<views::BuildingView> view);
  void CleanUp();

  void Visit(Fields& fields) override;

 protected:
  virtual void UpdateInternal() {}

  void OnEnable() final { OnLateFrame(); }
  void OnLateFrame() final;

  Ref<views::BuildingView> _view;

 private:
  void ShowBuilding(const Frame& frame);
  void UpdateResourceCounter(const Frame& frame);

  Ref<UIBuildingUpgradeBar> _updateBar;
  Ref<UIHealthBar> _healthBar;
  Ref<UIShieldShortName> _name;
  Ref<Label> _resourcePerSec;  // hidden for a building without income
  Ref<Label> _level;

  const simulation::BuildingData* _shownBuilding = nullptr;
  Ref<views::CapturePointView> _relatedCapturePoint;
  bool _updateBuildingSpot = false;
  float _resourceIncome = 0;
};

// The player's selected building can be called off, or become another one.
class UIBuildingShieldStatePlayerSelected final : public UIBuildingShieldState {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void UpdateInternal() override;

 private:
  bool IsInProgress() const { return !_view->IsBuilt() || _view->IsReconstructing(); }
  Ref<UIBuildingConstructionWidget> Menu() const;
  void Cancel();
  void Change();

  Ref<UIButton> _cancelSpecButton;
  Ref<UIButton> _changeSpecButton;
};

class UIBuildingShieldItem final : public SelectableShieldItem<views::BuildingView, UIBuildingShieldState> {
 public:
  void Init(Session& game, const Frame& frame, Ref<views::BuildingView> view) override;
  void CleanUp() override;

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnLateFrame() override;
  void OnSingleTap() override;

 private:
  void OnDamage(const simulation::EventOnDamage& event);
  void OnSpecializeWidget(const BuildingSpecializationUIVisibilityChanged& event);

  Ref<UiRankPanelText> _criticalShotText;

  bool _specWidgetVisible = false;
  LatestLoad _criticalShot;
  views::EntityEvents _events{this};
};

class UIBuildingShieldItemPool final : public BaseLocalPool<UIBuildingShieldItem> {};

class UIBuildingShieldsPanel : public ShieldsPanel<UIBuildingShieldItem> {
 public:
  void OnEntityViewCreated(Session& game, views::BuildingView& view);
  Ref<UIBuildingConstructionWidget> ConstructionWidget() const { return _constructionWidget; }

  void Visit(Fields& fields) override;

 private:
  PoolsByOwner<UIBuildingShieldItemPool> _pools;
  Ref<UIBuildingConstructionWidget> _constructionWidget;
};

class UIHQShieldsPanel final : public UIBuildingShieldsPanel {};
class UIPillboxShieldsPanel final : public UIBuildingShieldsPanel {};
class UIWatchtowerShieldsPanel final : public UIBuildingShieldsPanel {};

}  // namespace game::plates
