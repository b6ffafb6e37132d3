// The battle on which a film is shot.
#pragma once

#include <limits>
#include <string>
#include <vector>

#include "battle/views/testing/watched_battle.h"
#include "platform/world/camera.h"
#include "tools/films/film_scene.h"

namespace game::films {

class FilmSet {
 public:
  // The nation is the player's: "usa" or "germany". The scene is ready for its first picture.
  FilmSet(FilmScene scene, std::string nation);

  const FilmScene& Scene() const { return _scene; }
  float Time() const { return _time; }
  void Run();  // until the next picture

  static constexpr int kRate = 30;  // pictures a second

 private:
  void Clear();
  lockstep::EntityRef Add(const Actor& actor);
  void Give(const Order& order);
  template <class C>
  void Send(int squad, C command);
  void UseSkill(const Order& order);
  lockstep::EntityRef NearestCover(const Vector3& place) const;
  Vector3 WhereIs(int squad);
  void PlaceCamera(const Place& place);
  void TellOfFights();

  const FilmScene _scene;
  const std::string _nation;
  views::WatchedBattle _battle;
  Ref<Camera> _camera;
  std::vector<lockstep::EntityRef> _squads;
  std::vector<Vector3> _places;  // where they were last
  std::vector<lockstep::FP> _fired;
  float _time = 0;
  float _lastOrders = std::numeric_limits<float>::lowest();  // when they were given
};

}  // namespace game::films
