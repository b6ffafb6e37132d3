// The minimap: the whole map from above, mirrored so that the player's own side is below.
#pragma once

#include <array>
#include <vector>

#include "battle/minimap/ui_minimap_item.h"
#include "battle/widgets/flipper.h"
#include "platform/ui/graphic.h"

namespace game::simulation {
struct EventOnBuildingCreated;
struct EventOnCoverCreated;
struct EventOnGameStateChanged;
struct EventOnResourcePackagePointCreated;
struct EventOnSquadCreated;
}  // namespace game::simulation

namespace game::minimap {

// Outlines the ground that the camera sees. Its rectangle covers the map's picture.
class UiMinimapCameraFrustum final : public Graphic {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnLateFrame() override;
  void BuildMesh(UIMesh& mesh) override;

 private:
  float _lineWidth = 2;
  float _fillAlpha = 0.1f;

  std::array<Vector2, 4> _corners{};  // as fractions of the map
};

// It is built when the fight begins, and anew after a resync.
class UIMinimapWidget final : public Component {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  enum class Layer : std::uint8_t { CapturePoints, Packages, Buildings, Squads };  // the last is on top

  void OnGameStateChanged(const simulation::EventOnGameStateChanged& event);
  void OnResynced(Session& game);
  void OnGameDestroyed(Session& /*game*/) { CleanUp(); }
  void Initialize(const Session& game);
  void CleanUp();

  void OnSquadCreated(const simulation::EventOnSquadCreated& event);
  void OnBuildingCreated(const simulation::EventOnBuildingCreated& event);
  void OnCoverCreated(const simulation::EventOnCoverCreated& event);
  void OnPackageCreated(const simulation::EventOnResourcePackagePointCreated& event);
  void AddSquad(const Session& game, EntityRef entity);
  void AddBuilding(const Session& game, EntityRef entity);
  void AddCover(const Session& game, EntityRef entity);
  void AddPackage(const Session& game, EntityRef entity);

  bool Lacks(EntityRef entity) const;
  template <class Item>
  Ref<Item> GetOrCreateItem(Ref<Item> original, Layer layer);

  Ref<widgets::UIFlipper> _rotateObject;
  Ref<UiMinimapItem> _itemTemplate;
  Ref<UiCapturePointMapItem> _capturePointMapItem;
  Ref<UIResourcePackagePointMinimapItem> _resourcePackagePointMinimapItem;
  Ref<Image> _background;
  std::array<Ref<RectTransform>, 4> _layers;

  std::vector<Ref<UIMinimapItemBase>> _items;  // inactive ones are used again
  MapFrame _map;
  bool _initialized = false;
};

// Makes the components of this folder known to templates.
void RegisterMinimapClasses();

}  // namespace game::minimap
