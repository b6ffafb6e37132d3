#pragma once

#include <memory>
#include <span>
#include <string>
#include <vector>

#include "battle/land/season.h"
#include "platform/scene/component.h"
#include "platform/tasks/task.h"

namespace game {
class Material;
class Texture;
}  // namespace game

namespace game::land {

struct LandLayout;
struct Prop;

// Puts a map's land under its object: ground, water, bridges, trees and fences, and the colliders that rays find the
// ground by. What is only seen is made in the background, and only if there is a renderer.
//
//   "Land": { "MapLand": { "map": "Coastlane" } }
//
// With a "scenario" the ground is worn where that has its houses and flags, not where the map has them. It is the
// present season there, unless a "season" is named.
class MapLand final : public Component {
 public:
  struct Sights;  // all that the eye needs, which any thread can make

  MapLand() = default;
  // A cut-out is the preview of a map: it ends just beyond the edge, shows houses, flags and headquarters too, has no
  // colliders, and is complete when it has woken.
  explicit MapLand(std::string map, std::string season = {}, std::shared_ptr<Sights> cutOut = nullptr)
      : _map(std::move(map)),
        _seasonName(std::move(season)),
        _isCutOut(cutOut != nullptr),
        _prepared(std::move(cutOut)) {}

  static std::shared_ptr<Sights> PrepareCutOut(const std::string& map, const std::string& season);

  // The object for the collider with that index in the map of the battle; null outside a battle.
  static Ref<GameObject> ColliderObject(int index);

  // The model as the season of the battle's map covers it.
  static std::string Covered(const std::string& model);

  bool IsPainted() const { return _picture != nullptr; }

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnFrame() override;
  void OnDestroy() override;

 private:
  static Sights Prepare(const LandLayout& land, float reach, bool isCutOut);
  Task<> PrepareAndShow(std::shared_ptr<const LandLayout> land);
  void Show(const LandLayout& land, Sights sights);
  void AddObstacles(const LandLayout& land);
  void AddScenery(std::span<const Prop> props);
  void AddObject(const Prop& prop, Ref<Transform> parent);
  void ChoosePicture();

  std::string _map;
  std::string _scenario;
  std::string _seasonName;  // empty for the present one
  bool _isCutOut = false;
  std::shared_ptr<Sights> _prepared;  // of a cut-out, if they were made beforehand

  float _reach = 0;
  Season _season;
  std::vector<Ref<GameObject>> _obstacles;
  std::vector<Ref<Transform>> _sails;
  std::shared_ptr<Texture> _picture;
  std::shared_ptr<Texture> _shadedPicture;
  std::shared_ptr<Material> _ground;
  std::shared_ptr<Material> _water;
};

// Covers the model of a view as the season of the battle's map does.
class SeasonalModel final : public Component {
 protected:
  void OnWake() override;
};

// Lets templates name MapLand, and sprites at "map:NAME", the cut-out, and "minimap:NAME". Both show the present
// season; "map:NAME+Winter" shows that one.
void RegisterLandClasses();

}  // namespace game::land
