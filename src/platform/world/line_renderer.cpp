/*
 * Draws ribbons as chains of quads. LineRenderer and TrailRenderer each turn their own data into
 * points with a part from 0 to 1, and DrawRibbon makes a rung at each point, joins neighbouring
 * rungs and cuts the pieces into dashes. A trail gathers its points in OnLateFrame, which also
 * drops the old ones, while its Draw only reads them. Both Draw methods refill a static buffer
 * shared by all objects of their class, so they mustn't run on two threads at once.
 */
#include "platform/world/line_renderer.h"

#include "platform/scene/game_object.h"
#include "platform/tasks/frame_loop.h"
#include "platform/world/ground_mark.h"
#include "platform/world/world_picture.h"

namespace game {
namespace {

const PropertyId kTexture0("_Texture0");

constexpr float kDashPart = 0.6f;

// One cut across a ribbon.
struct Rung {
  Vector3 middle;
  // From the middle to one edge, so half the ribbon's width.
  Vector3 side;
  Color color;
};

Rung Between(const Rung& a, const Rung& b, float part) {
  return {Lerp(a.middle, b.middle, part), Lerp(a.side, b.side, part), Lerp(a.color, b.color, part)};
}

}  // namespace

void RibbonRenderer::Visit(Fields& fields) {
  ObjectRenderer::Visit(fields);
  fields("startWidth", StartWidth);
  fields("endWidth", EndWidth);
  fields("widthMultiplier", WidthMultiplier);
  fields("colors", Colors);
  fields("flat", IsFlat);
  fields("glow", Glow);
  fields("dashLength", DashLength);
}

bool RibbonRenderer::DrawRibbon(WorldPicture& picture, std::span<const Point> points, bool isClosed) const {
  const auto count = points.size();
  if (count < 2) return false;
  const auto tint = IsFlat ? GroundMark::ReadableOnGround(Tint()) : Tint();
  const auto rungAt = [&](std::size_t i) {
    const auto& [position, part] = points[i % count];
    // An open ribbon has no neighbour beyond its ends, so the end point stands in for it. The max
    // comes before the subtraction because an unsigned 0 - 1 would wrap.
    const auto& before = points[isClosed ? (i + count - 1) % count : std::max<std::size_t>(i, 1) - 1].position;
    const auto& after = points[isClosed ? (i + 1) % count : std::min(i + 1, count - 1)].position;
    // The sum of both unit directions halves the corner. The pieces on either side share this one
    // rung, so no gap opens between them.
    const auto along = DirectionOf(after - position) + DirectionOf(position - before);
    const auto width =
        Lerp(StartWidth, EndWidth < 0 ? StartWidth : EndWidth, part) * WidthMultiplier * kWidthWithSoftSides;
    return Rung{position, DirectionOf(Cross(IsFlat ? kVectorUp : picture.Eye() - position, along)) * (width / 2),
                tint * Colors.Evaluate(part)};
  };
  const auto add = [&](const Rung& a, const Rung& b) {
    const WorldPicture::Quad quad{{a.middle - a.side, b.middle - b.side, b.middle + b.side, a.middle + a.side},
                                  WorldSprite::Line,
                                  SpriteColor(a.color, Glow),
                                  SpriteColor(b.color, Glow)};
    IsFlat ? picture.AddMark(quad, SortingOrder) : picture.AddSprite(quad, SortingOrder);
  };

  const auto material = SharedMaterial();
  // Kept from 0 to 1, so that the cast to int below rounds down to the dash already under way.
  auto dashes = material ? Repeat(material->TextureOffset(kTexture0).x, 1) : 0;  // how many lie before this piece
  bool isSeen = false;
  auto from = rungAt(0);
  // A closed ribbon has one more piece, from the last point back to the first, which rungAt finds
  // by the remainder.
  for (std::size_t i = 1; i < count + (isClosed ? 1 : 0); ++i) {
    const auto to = rungAt(i);
    const auto length = Distance(from.middle, to.middle);
    const auto end = dashes + (DashLength > 0 ? length / DashLength : 0);
    if (picture.Sees(from.middle, length + Length(from.side))) {
      isSeen = true;
      if (DashLength <= 0) add(from, to);
      // With a DashLength of 2, a piece 3 long that starts at 0.5 ends at 2. Dash 1 then covers 1
      // to 1.6, which is 0.33 to 0.73 of the piece.
      for (auto dash = static_cast<int>(dashes); DashLength > 0 && static_cast<float>(dash) < end; ++dash) {
        const auto first = InverseLerp(dashes, end, static_cast<float>(dash));
        const auto last = InverseLerp(dashes, end, static_cast<float>(dash) + kDashPart);
        if (first < last) add(Between(from, to, first), Between(from, to, last));
      }
    }
    // Counted for unseen pieces too; otherwise the dashes would jump whenever a piece came into
    // view.
    dashes = end;
    from = to;
  }
  return isSeen;
}

void LineRenderer::Visit(Fields& fields) {
  RibbonRenderer::Visit(fields);
  fields("positions", Positions);
  fields("worldSpace", UsesWorldSpace);
  fields("loop", IsLoop);
}

bool LineRenderer::Draw(WorldPicture& picture) {
  static std::vector<Point> points;
  points.clear();
  const auto place = UsesWorldSpace ? Matrix4() : GetTransform()->LocalToWorld();
  // Parts go by index, not by length: 5 positions get 0, 0.25, 0.5, 0.75 and 1.
  const auto last = static_cast<float>(Positions.size()) - 1;
  for (const auto& position : Positions)
    points.push_back({place.TransformPoint(position), InverseLerp(0, last, static_cast<float>(points.size()))});
  return DrawRibbon(picture, points, IsLoop);
}

void TrailRenderer::Clear() {
  _points.clear();
  // Lets the next emitting frame drop a point at once, however little the object has moved.
  _hasLastPosition = false;
}

void TrailRenderer::Visit(Fields& fields) {
  RibbonRenderer::Visit(fields);
  fields("time", Time);
  fields("minVertexDistance", MinVertexDistance);
  fields("emitting", IsEmitting);
  fields("autoDestruct", AutoDestructs);
}

void TrailRenderer::OnLateFrame() {
  const auto now = GameTime::Now();
  const auto position = GetTransform()->Position();
  std::erase_if(_points, [&](const Dropped& point) { return now - point.time >= Time; });
  if (IsEmitting && (!_hasLastPosition || Distance(position, _lastPosition) >= MinVertexDistance)) {
    _points.push_back({position, now});
    _lastPosition = position;
    _hasLastPosition = true;
  }
  // Comes after the drop above, so that an emitting trail isn't destroyed in its first frame for
  // having no points yet.
  if (AutoDestructs && _points.empty()) Destroy(GetGameObject());
}

void TrailRenderer::OnDisable() {
  RibbonRenderer::OnDisable();
  Clear();
}

bool TrailRenderer::Draw(WorldPicture& picture) {
  static std::vector<Point> points;
  points.clear();
  const auto now = GameTime::Now();
  // Subtracts as doubles and narrows only the small difference, which keeps short ages exact when
  // the clock is large.
  const auto ageOf = [&](const Dropped& point) { return InverseLerp(0, Time, static_cast<float>(now - point.time)); };
  // Ties the ribbon to the object between two drops. The points follow from the newest back, since
  // the ribbon starts at the object.
  if (IsEmitting && !_points.empty()) points.push_back({GetTransform()->Position(), ageOf(_points.back())});
  for (auto point = _points.rbegin(); point != _points.rend(); ++point)
    points.push_back({point->position, ageOf(*point)});
  return DrawRibbon(picture, points, false);
}

}  // namespace game
