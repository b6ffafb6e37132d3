// The icons on the minimap. Each follows one entity, and shows only what the local player's team knows.
#pragma once

#include "battle/views/entity_events.h"
#include "framework/assets/asset_references.h"
#include "platform/ui/rect_transform.h"

namespace game {
class Image;
class Label;
}  // namespace game

namespace game::simulation {
struct BuildingData;
struct CapturePoint;
struct Cover;
struct EventOnSquadAppeared;
struct Squad;
}  // namespace game::simulation

namespace game::views {
class GameplayObjectView;
}

namespace game::minimap {

using lockstep::EntityRef;
using lockstep::Frame;
using lockstep::Session;

struct MapFrame {
  Bounds bounds;
  Vector2 mirror{1, 1};  // the scale that brings the player's own side to the bottom
};

// It is active from Activate until its entity has gone.
class UIMinimapItemBase : public UIBehaviour {
 public:
  bool IsActive() const { return static_cast<bool>(_entityRef); }
  EntityRef Entity() const { return _entityRef; }
  bool IsVisible() const;
  void Deactivate();

  void Visit(Fields& fields) override;

 protected:
  virtual bool IsSeen(const Session& /*game*/) { return true; }  // asked a few times a second
  virtual void Refresh(const Session& /*game*/) {}               // in every frame while it is seen

  void Follow(const Session& game, EntityRef entity, const MapFrame& map, const Vector3& shift = {});
  void UpdatePosition(const Session& game, const Vector3& shift = {}) const;
  void StandUpright() const;
  void SetupIcon(Task<Ref<Sprite>> sprite);
  lockstep::PlayerRef Owner(const Session& game) const;
  template <class E>
  void OnGone(const E& /*event*/) {
    Deactivate();
  }

  void OnLateFrame() final;

  Ref<Image> _icon;
  Ref<CanvasGroup> _canvasGroup;
  EntityRef _entityRef;
  Ref<views::GameplayObjectView> _entityView;  // may be null
  views::EntityEvents _events{this};

 private:
  void UpdateVisibility(const Session& game);

  MapFrame _map;
  float _visibilityUpdateTimer = 0;
};

// A squad, a building or a cover.
class UiMinimapItem final : public UIMinimapItemBase {
 public:
  void Activate(const Session& game, EntityRef entity, const MapFrame& map, const simulation::Squad& squad);
  void Activate(const Session& game, EntityRef entity, const MapFrame& map, const simulation::BuildingData& data);
  void Activate(const Session& game, EntityRef entity, const MapFrame& map, const simulation::Cover& cover);

  void Visit(Fields& fields) override;

 private:
  enum class Kind : std::uint8_t { Squad, Headquarters, Building, Cover };

  bool IsSeen(const Session& game) override;
  void Refresh(const Session& game) override;
  void ShowSquadIcon(const Frame& frame, const simulation::Squad& squad);
  void OnSquadAppeared(const simulation::EventOnSquadAppeared& event);
  void UpdateRotation(const Frame& frame) const;
  Color CurrentColor(const Session& game) const;

  Vector2 _watchTowerIconShift;  // on the ground, so that it doesn't hide its point
  Ref<Sprite> _paratrooperIcon;
  float _uncontrollableSquadItemScale = 0.75f;

  Kind _kind = Kind::Squad;
  bool _isLanding = false;
  AssetReferenceSpriteAdapter _coverIcon;
};

class UiCapturePointMapItem final : public UIMinimapItemBase {
 public:
  void Activate(const Session& game, EntityRef entity, const MapFrame& map, const simulation::CapturePoint& point);

  void Visit(Fields& fields) override;

 private:
  void Refresh(const Session& game) override;

  Ref<Sprite> _strategicIcon;
  Ref<Sprite> _supplyIcon;
  Ref<Label> _letter;
  Color _strategyPointNeutralColor;

  bool _isStrategyPoint = false;
};

class UIResourcePackagePointMinimapItem final : public UIMinimapItemBase {
 public:
  void Activate(const Session& game, EntityRef entity, const MapFrame& map) { Follow(game, entity, map); }

 private:
  bool IsSeen(const Session& game) override;
};

}  // namespace game::minimap
