/*
 * Ties the members of a scene to the keys of its JSON and works out where the camera stands at a
 * given moment. The keys belong to the scene format, so renaming one means changing the files in
 * scenes/ too. CameraAt keeps nothing between calls and asks its caller where a followed squad is.
 */
#include "tools/films/film_scene.h"

#include <algorithm>

namespace game::films {

void Actor::Visit(Fields& fields) {
  fields("card", card);
  fields("player", player);
  fields("at", at);
  fields("facing", facing);
  fields("health", health);
  fields("strength", strength);
}

void Order::Visit(Fields& fields) {
  fields("time", time);
  fields("does", does);
  fields("squad", squad);
  fields("other", other);
  fields("to", to);
  fields("facing", facing);
}

void Place::Visit(Fields& fields) {
  fields("time", time);
  fields("follow", follow);
  fields("at", at);
  fields("distance", distance);
  fields("pitch", pitch);
  fields("yaw", yaw);
  fields("fieldOfView", fieldOfView);
  fields("speed", speed);
  fields("cut", isCut);
}

void FilmScene::Visit(Fields& fields) {
  fields("map", map);
  fields("generals", generals);
  fields("before", before);
  fields("seconds", seconds);
  fields("size", size);
  fields("look", look);
  fields("sky", sky);
  fields("allSeen", isAllSeen);
  fields("flagsOf", flagsOf);
  fields("squads", squads);
  fields("orders", orders);
  fields("camera", camera);
}

Place FilmScene::CameraAt(float time, const std::function<Vector3(int squad)>& whereIs) const {
  const auto onMap = [&](Place place) {
    if (place.follow >= 0) place.at = place.at + whereIs(place.follow);
    return place;
  };
  if (camera.empty()) return {};
  // The places must be in order of time. With places at 0 and 3 and a cut at 3, the time 3 already
  // shows the cut.
  const auto next = std::ranges::find_if(camera, [&](const Place& one) { return one.time > time; });
  if (next == camera.begin()) return onMap(camera.front());
  const auto from = onMap(*std::prev(next));
  if (next == camera.end() || next->isCut) return from;
  auto place = onMap(*next);
  // Never divides by zero, since from.time <= time < place.time.
  const auto part = (time - from.time) / (place.time - from.time);
  // Slow at both ends: after a quarter of the time it has gone 0.16 of the way.
  const auto eased = part * part * (3 - 2 * part);
  const auto mix = [&](auto Place::* field) { place.*field = from.*field + (place.*field - from.*field) * eased; };
  mix(&Place::at);
  mix(&Place::distance);
  mix(&Place::pitch);
  // Mixed as a plain number: from 350 to 10 it turns back by 340 degrees.
  mix(&Place::yaw);
  mix(&Place::fieldOfView);
  mix(&Place::speed);
  return place;
}

}  // namespace game::films
