// The plates that only tell: where a vehicle's armour was pierced, and what a supply point yields.
#pragma once

#include <vector>

#include "battle/plates/shields_panel.h"
#include "battle/views/capture_point_view.h"
#include "battle/views/gameplay_object_view.h"

namespace game {
class Label;
struct BuildingSpecializationUIVisibilityChanged;
}  // namespace game

namespace game::simulation {
struct EventOnDamage;
}

namespace game::views {
class BuildingSpotView;
}

namespace game::plates {

class DamagedEffect;

// It is switched off, and costs nothing, until its vehicle is first pierced. The hits of one moment are added up.
class UIBattleDamageInfoItem final : public UIBaseShieldItem<views::GameplayObjectView> {
 public:
  void Init(Session& game, const Frame& frame, Ref<views::GameplayObjectView> view) override;
  void CleanUp() override;

  void Visit(Fields& fields) override;

 protected:
  void OnLateFrame() override;

 private:
  void OnDamage(const simulation::EventOnDamage& event);
  void HideMarkers() const;

  Ref<GameObject> _piercedSide;
  Ref<GameObject> _piercedTop;
  float _piercedThreshold = 0;
  Ref<DamagedEffect> _damage;

  views::EntityEvents _events{this};
};

class UIBattleDamageInfoWidgetPool final : public BaseLocalPool<UIBattleDamageInfoItem> {};

class UIBattleDamageInfoPanel final : public ShieldsPanel<UIBattleDamageInfoItem> {
 public:
  void OnEntityCreated(Session& game, views::GameplayObjectView& view);  // only vehicles have anything to show

  void Visit(Fields& fields) override;

 private:
  Ref<UIBattleDamageInfoWidgetPool> _damageInfoPool;
};

// It steps aside for a watchtower, whose own plate includes the point's income.
class UIResourcePointShieldItem final : public UIBaseShieldItem<views::CapturePointView> {
 public:
  void Init(Session& game, const Frame& frame, Ref<views::CapturePointView> view) override;

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnLateFrame() override;

 private:
  void FindBuildingSpots();
  void UpdateState() const;
  bool IsWatchtowerBuilt() const;
  void OnSpecializeWidget(const BuildingSpecializationUIVisibilityChanged& event);

  Ref<GameObject> _neutral, _player, _enemy;
  std::vector<Ref<Label>> _text;

  std::vector<Ref<views::BuildingSpotView>> _dependentConstructionPoints;
  bool _specWidgetVisible = false;
  bool _updateBuildingSpots = false;
};

class UIResourcePointShieldItemPool final : public BaseLocalPool<UIResourcePointShieldItem> {};

class UIResourcePointShieldsPanel final : public ShieldsPanel<UIResourcePointShieldItem> {
 public:
  void OnEntityViewCreated(Session& game, views::CapturePointView& view);  // a point without income gets no plate

  void Visit(Fields& fields) override;

 private:
  Ref<UIResourcePointShieldItemPool> _pool;
};

}  // namespace game::plates
