#include "battle/plates/plate_spacing.h"

#include <algorithm>
#include <cmath>

#include "platform/ui/rect_transform.h"

namespace game::plates {
namespace {

// In heights of a plate, the speeds per second.
constexpr float kPushSpeed = 5;
constexpr float kLeaveSpeed = 30;
constexpr float kReturnSpeed = 1;
constexpr float kFarthest = 4;  // squads that wait at one rally point are many

void Push(SpacedPlate& plate, float way) {
  if (plate.isFixed) return;
  const float farthest = plate.place.height * kFarthest;
  plate.shift = std::clamp(plate.shift + way, -farthest, farthest);
}

}  // namespace

Rect PlaceOf(const RectTransform& rect) {
  const auto corners = rect.WorldCorners();
  const auto size = corners[2] - corners[0];
  return {corners[0].x, corners[0].y, size.x, size.y};
}

void MoveApart(std::span<SpacedPlate> plates, float seconds) {
  for (auto& plate : plates) {
    const float way = std::min(std::abs(plate.shift), plate.place.height * kReturnSpeed * seconds);
    plate.shift -= std::copysign(way, plate.shift);
  }
  for (std::size_t i = 0; i < plates.size(); ++i)
    for (std::size_t j = i + 1; j < plates.size(); ++j) {
      auto &a = plates[i], &b = plates[j];
      if (a.isFixed && b.isFixed) continue;
      if (a.place.x + a.place.width <= b.place.x || b.place.x + b.place.width <= a.place.x) continue;
      const float height = (a.place.height + b.place.height) / 2;
      const float apart = b.place.Center().y - a.place.Center().y;
      const float drawnApart = apart + b.shift - a.shift;
      // Neighbours keep the order in which they met, unless the squads have clearly changed places.
      const float order = std::abs(apart) > height / 2 ? apart : drawnApart;
      const float overlap = height - (order < 0 ? -drawnApart : drawnApart);
      if (overlap <= 0) continue;
      const float speed = a.isCover || b.isCover ? kLeaveSpeed : kPushSpeed;
      const float fastest = std::min(a.place.height, b.place.height) * speed * seconds;
      const float way = std::copysign(std::min(a.isFixed || b.isFixed ? overlap : overlap / 2, fastest), order);
      Push(a, -way);
      Push(b, way);
    }
}

}  // namespace game::plates
