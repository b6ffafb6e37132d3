#include "tools/films/film_scene.h"

#include <algorithm>

namespace game::films {

void Actor::Visit(Fields& fields) {
  fields("card", card);
  fields("player", player);
  fields("at", at);
  fields("facing", facing);
  fields("health", health);
}

void Order::Visit(Fields& fields) {
  fields("time", time);
  fields("does", does);
  fields("squad", squad);
  fields("other", other);
  fields("to", to);
}

void Place::Visit(Fields& fields) {
  fields("time", time);
  fields("at", at);
  fields("distance", distance);
  fields("pitch", pitch);
  fields("yaw", yaw);
  fields("fieldOfView", fieldOfView);
  fields("cut", isCut);
}

void FilmScene::Visit(Fields& fields) {
  fields("map", map);
  fields("before", before);
  fields("seconds", seconds);
  fields("allSeen", isAllSeen);
  fields("flags", hasFlags);
  fields("squads", squads);
  fields("orders", orders);
  fields("camera", camera);
}

Place FilmScene::CameraAt(float time) const {
  const auto next = std::ranges::find_if(camera, [&](const Place& one) { return one.time > time; });
  if (next == camera.begin()) return camera.front();
  const auto& from = *std::prev(next);
  if (next == camera.end() || next->isCut) return from;
  const auto& to = *next;
  const auto part = (time - from.time) / (to.time - from.time);
  const auto eased = part * part * (3 - 2 * part);
  const auto mix = [&](auto a, auto b) { return a + (b - a) * eased; };
  return {time,
          mix(from.at, to.at),
          mix(from.distance, to.distance),
          mix(from.pitch, to.pitch),
          mix(from.yaw, to.yaw),
          mix(from.fieldOfView, to.fieldOfView)};
}

}  // namespace game::films
