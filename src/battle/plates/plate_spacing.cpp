#include "battle/plates/plate_spacing.h"

#include <algorithm>
#include <cmath>

#include "platform/ui/rect_transform.h"

namespace game::plates {
namespace {

// Distances are in heights of a plate, and speeds in heights a second.
constexpr float kPushSpeed = 5;
constexpr float kLeaveSpeed = 30;
constexpr float kReturnSpeed = 1;
constexpr Vector2 kFarthest = {1.5f, 4};  // room for the many squads that wait at one rally point

void Push(SpacedPlate& plate, Vector2 way) {
  if (plate.isFixed) return;
  const auto farthest = kFarthest * plate.place.height;
  plate.shift.x = std::clamp(plate.shift.x + way.x, -farthest.x, farthest.x);
  plate.shift.y = std::clamp(plate.shift.y + way.y, -farthest.y, farthest.y);
}

// How two neighbours lie along an axis. They keep the order in which they met, unless the squads have clearly changed
// places.
struct Neighbours {
  float overlap = 0;
  float order = 0;  // negative when the second one comes first

  Neighbours(float size, float apart, float drawnApart) {
    order = std::abs(apart) > size / 2 ? apart : drawnApart;
    overlap = size - (order < 0 ? -drawnApart : drawnApart);
  }
};

}  // namespace

Rect PlaceOf(const RectTransform& rect) {
  const auto corners = rect.WorldCorners();
  const auto size = corners[2] - corners[0];
  return {corners[0].x, corners[0].y, size.x, size.y};
}

void MoveApart(std::span<SpacedPlate> plates, float seconds) {
  for (auto& plate : plates) {
    if (plate.shift == Vector2()) continue;
    const float distance = Length(plate.shift);
    plate.shift = plate.shift * (1 - std::min(1.0f, plate.place.height * kReturnSpeed * seconds / distance));
  }
  for (std::size_t i = 0; i < plates.size(); ++i)
    for (std::size_t j = i + 1; j < plates.size(); ++j) {
      auto &a = plates[i], &b = plates[j];
      const float width = (a.place.width + b.place.width) / 2;
      const auto apart = b.place.Center() - a.place.Center();
      const auto drawnApart = apart + b.shift - a.shift;
      if (std::abs(drawnApart.x) >= width || (a.isFixed && b.isFixed)) continue;
      const Neighbours across(width, apart.x, drawnApart.x);
      const Neighbours upwards((a.place.height + b.place.height) / 2, apart.y, drawnApart.y);
      if (upwards.overlap <= 0) continue;
      const bool isLeaving = a.isCover || b.isCover;
      const bool isSideways = !isLeaving && across.overlap < upwards.overlap;
      const auto& [overlap, order] = isSideways ? across : upwards;
      const float speed = isLeaving ? kLeaveSpeed : kPushSpeed;
      const float fastest = std::min(a.place.height, b.place.height) * speed * seconds;
      const float way = std::copysign(std::min(a.isFixed || b.isFixed ? overlap : overlap / 2, fastest), order);
      const auto push = isSideways ? Vector2{way, 0} : Vector2{0, way};
      Push(a, push * -1);
      Push(b, push);
    }
}

}  // namespace game::plates
