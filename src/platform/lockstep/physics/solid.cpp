/*
 * Tests spheres and turned boxes against points, lines and each other in fixed point. Comparisons
 * are made on raw 64-bit products, without rounding these back to `FP`; the constructors keep
 * coordinates small enough for that. Most box tests first bring their input into the box's own
 * frame, where its sides follow the axes. For lines, `IsEntered` decides whether there is an entry
 * and `EntryOf` then finds it, so the second is meant for lines that passed the first.
 */
#include "platform/lockstep/physics/solid.h"

namespace game::lockstep {
namespace {

constexpr std::array kAxes{&FPVector3::x, &FPVector3::y, &FPVector3::z};
constexpr std::array kAxesOfWorld{FPVector3::Right(), FPVector3::Up(), FPVector3::Forward()};

constexpr std::int64_t Magnitude(FP value) { return Abs(value).raw; }

// Products that keep all places.
constexpr std::int64_t RawProduct(FP a, FP b) { return a.raw * b.raw; }
// Values have 16 fractional bits, their products 32. A coordinate of 8192 is 2^29 raw, so a
// product is at most 2^58 and the sum of three stays below 2^60.
constexpr std::int64_t DotProduct(FPVector3 a, FPVector3 b) {
  return RawProduct(a.x, b.x) + RawProduct(a.y, b.y) + RawProduct(a.z, b.z);
}
// Adds half a place before the shift, which rounds to the nearest: 0x18000, one and a half places,
// becomes 2.
constexpr FP Rounded(std::int64_t product) { return FP::FromRaw((product + 0x8000) >> 16); }

constexpr bool IsWithin(FPVector3 v, FP limit) { return FPBounds3{{}, {limit, limit, limit}}.Contains(v); }

}  // namespace

// A start outside the world gives a line without length, which enters nothing. A way that is too
// long is halved until each axis is within 8192: 10000 becomes 5000. At least 4096 remains on the
// longest axis, enough to leave the world from any start in it.
Line::Line(FPVector3 from, FPVector3 to) : start(from), way(to - from) {
  if (!IsWithin(start, kWorldLimit)) start = way = {};
  while (!IsWithin(way, kWorldLimit * 4)) way = way / 2;
  // The root of a number with 32 fractional bits has 16, so it is already a raw length.
  length = FP::FromRaw(IntegerSqrt(static_cast<std::uint64_t>(DotProduct(way, way))));
}

FPVector3 Line::At(FP distance) const {
  if (length == 0) return start;
  // Multiplies before it divides, so that no places are lost on the way.
  const auto part = [&](FP along) { return FP::FromRaw(RawProduct(along, distance) / length.raw); };
  return start + FPVector3{part(way.x), part(way.y), part(way.z)};
}

Solid::Solid(const Shape3D& shape, FPVector3 position, FPQuaternion rotation)
    : _center(position + rotation * shape.position),
      _half(shape.extents / 2),
      _axes(kAxesOfWorld),
      _isSphere(shape.type == ShapeType::Sphere) {
  // The shape's own turn is applied before that of its carrier. Turns that do nothing are skipped,
  // so the axes stay exactly those of the world and the aligned shortcuts apply; a sphere's axes
  // are left alone and qualify too.
  if (_isSphere)
    _half = {shape.radius, shape.radius, shape.radius};
  else
    for (const auto& turn : {shape.rotation, rotation})
      if (turn != FPQuaternion())
        for (auto& axis : _axes) axis = turn * axis;
  _isAligned = _axes == kAxesOfWorld;
  _isValid =
      (_isSphere || shape.type == ShapeType::Box) && IsWithin(_center, kWorldLimit) && IsWithin(_half, kWorldLimit);
}

FPVector3 Solid::ToLocal(FPVector3 direction) const {
  if (_isAligned) return direction;
  return {Rounded(DotProduct(_axes[0], direction)), Rounded(DotProduct(_axes[1], direction)),
          Rounded(DotProduct(_axes[2], direction))};
}

FPVector3 Solid::ToWorld(FPVector3 direction) const {
  if (_isAligned) return direction;
  return _axes[0] * direction.x + _axes[1] * direction.y + _axes[2] * direction.z;
}

FPBounds2 Solid::GroundBounds() const {
  if (_isAligned) return {_center.XZ(), _half.XZ()};
  // A box's reach along a world axis is the sum of its half sides, each weighted by its share in
  // that axis: half sides of 1 turned 45 degrees about y reach 1.414. The epsilons make up for
  // rounding, since bounds that are too small would hide the box from the grid.
  FPVector2 extents{FP::kEpsilon, FP::kEpsilon};
  for (std::size_t i = 0; i < 3; ++i)
    extents += FPVector2{Abs(_axes[i].x), Abs(_axes[i].z)} * (_half.*kAxes[i] + FP::kEpsilon);
  return {_center.XZ(), extents};
}

bool Solid::Contains(FPVector3 point) const {
  const auto local = ToLocal(point - _center);
  if (_isSphere) return DotProduct(local, local) <= RawProduct(_half.x, _half.x);
  return Abs(local.x) <= _half.x && Abs(local.y) <= _half.y && Abs(local.z) <= _half.z;
}

FPVector3 Solid::ClosestPoint(FPVector3 point) const {
  // A point inside a sphere is returned as it is; this also keeps the center, which has no
  // direction to normalize, out of the second branch.
  const auto way = point - _center;
  if (_isSphere) return Contains(point) ? point : _center + way.Normalized() * _half.x;
  const auto local = ToLocal(way);
  return _center + ToWorld({Clamp(local.x, -_half.x, _half.x), Clamp(local.y, -_half.y, _half.y),
                            Clamp(local.z, -_half.z, _half.z)});
}

bool Solid::IsEntered(const Line& line) const {
  const auto start = ToLocal(line.start - _center);
  const auto way = ToLocal(line.way);

  // The line and the box are apart when they are along one of the box's axes, or across the line and one of them. The
  // middle of the line counts twice, to stay whole.
  const auto middle = start * 2 + way;
  // With a half side of 1, a start at -5 and a way of 3, the middle counts as -7 and the reach as
  // 2 + 3. The line is apart, as it ends at -2.
  for (const auto axis : kAxes)
    if (Abs(middle.*axis) > _half.*axis * 2 + Abs(way.*axis)) return false;
  for (std::size_t i = 0; i < 3; ++i) {
    const auto a = kAxes[i];
    const auto b = kAxes[(i + 1) % 3];
    const auto distance = RawProduct(middle.*a, way.*b) - RawProduct(middle.*b, way.*a);
    const auto reach = 2 * (RawProduct(_half.*a, Abs(way.*b)) + RawProduct(_half.*b, Abs(way.*a)));
    if (distance > reach || distance < -reach) return false;
  }
  // The line now touches the box, or the cube around a sphere. A start inside or on the surface is
  // no entry, and a line can cut a corner of the cube without meeting the sphere.
  if (Contains(line.start)) return false;
  return !_isSphere || SphereEntry(line) >= 0;
}

// The distance along the line, or -1.
FP Solid::SphereEntry(const Line& line) const {
  const auto start = line.start - _center;
  // How far along the line the center lies. Since callers rule out a start inside, a negative
  // value means that the line leads away. With the center 5 ahead and 0.6 aside and a radius of 1,
  // the square below is 0.64, its root 0.8 and the entry 4.2.
  const auto nearest = FP::FromRaw(-DotProduct(start, line.way) / Max(line.length, FP::kEpsilon).raw);
  if (nearest < 0) return -1;
  const auto offset = line.At(nearest) - _center;
  const auto square = RawProduct(_half.x, _half.x) - DotProduct(offset, offset);
  if (square < 0) return -1;
  const auto entry = nearest - FP::FromRaw(IntegerSqrt(static_cast<std::uint64_t>(square)));
  // An entry that falls slightly below 0 is raised to 0, so that it isn't taken for a miss.
  return entry <= line.length ? Max(entry, 0) : FP(-1);
}

// For a box, the entry is on the last of the face planes that the line has to cross. From (-3, -2,
// 0) along (4, 3, 0), length 5, with half sides of 1, it reaches x = -1 after 2.5 and y = -1 after
// 1.67, so it enters at 2.5 through the x face. `IsEntered` must hold: it ensures that the way
// isn't 0 on an axis where the start is outside.
Entry Solid::EntryOf(const Line& line) const {
  if (_isSphere) {
    const auto distance = SphereEntry(line);
    return {distance, (line.At(distance) - _center).Normalized()};
  }
  const auto start = ToLocal(line.start - _center);
  const auto way = ToLocal(line.way);
  Entry entry{0, FPVector3::Up()};
  for (std::size_t i = 0; i < 3; ++i) {
    const auto outside = Abs(start.*kAxes[i]) - _half.*kAxes[i];
    if (outside <= 0) continue;
    const auto distance = FP::FromRaw(RawProduct(outside, line.length) / Magnitude(way.*kAxes[i]));
    // With `>=`, a face reached at distance 0 still replaces the initial upward normal. The normal
    // points to the side on which the start lies.
    if (distance >= entry.distance) entry = {distance, start.*kAxes[i] < 0 ? -_axes[i] : _axes[i]};
  }
  entry.distance = Min(entry.distance, line.length);
  return entry;
}

bool Solid::Overlaps(const Solid& other) const {
  // A sphere overlaps a solid whose closest point is within its radius, touching included. A box
  // that meets a sphere hands the question over to it.
  if (_isSphere) {
    const auto way = other.ClosestPoint(_center) - _center;
    return DotProduct(way, way) <= RawProduct(_half.x, _half.x);
  }
  return other._isSphere ? other.Overlaps(*this) : BoxesOverlap(other);
}

// Looks for an axis along which the boxes are apart: one of their six, or one across two of them.
bool Solid::BoxesOverlap(const Solid& other) const {
  // The whole test runs in this box's frame, so its own axes are simply the coordinates.
  const auto way = ToLocal(other._center - _center);
  const auto at = [](const FPVector3& v, std::size_t i) { return (v.*kAxes[i % 3]).raw; };
  std::int64_t turn[3][3];  // the other's axes in this box
  std::int64_t size[3][3];  // a little more than their magnitudes, for axes that are nearly parallel
  for (std::size_t i = 0; i < 3; ++i)
    for (std::size_t j = 0; j < 3; ++j) {
      turn[i][j] = Rounded(DotProduct(_axes[i], other._axes[j])).raw;
      size[i][j] = Magnitude(FP::FromRaw(turn[i][j])) + 2;
    }
  const auto apart = [](std::int64_t distance, std::int64_t reach) { return distance > reach || distance < -reach; };

  // This box's axes: the other's half sides are weighted by their share in each. A half side alone
  // has 16 fractional bits and is shifted to match the 32 of the products. Aligned boxes with half
  // sides of 1 and centers 2.5 apart exceed the reach of 2 and are apart.
  for (std::size_t i = 0; i < 3; ++i) {
    std::int64_t reach = at(_half, i) << 16;
    for (std::size_t j = 0; j < 3; ++j) reach += at(other._half, j) * size[i][j];
    if (apart(at(way, i) * 65536, reach)) return false;
  }
  // The other's axes, with the way between the centers projected through a column of `turn`.
  for (std::size_t j = 0; j < 3; ++j) {
    std::int64_t distance = 0;
    std::int64_t reach = at(other._half, j) << 16;
    for (std::size_t i = 0; i < 3; ++i) {
      distance += at(way, i) * turn[i][j];
      reach += at(_half, i) * size[i][j];
    }
    if (apart(distance, reach)) return false;
  }
  // The axes across one side of each box. Sides i and j are perpendicular to such an axis and add
  // nothing to the reach, so only the other two of each box are counted.
  for (std::size_t i = 0; i < 3; ++i)
    for (std::size_t j = 0; j < 3; ++j) {
      const auto i1 = (i + 1) % 3;
      const auto i2 = (i + 2) % 3;
      const auto j1 = (j + 1) % 3;
      const auto j2 = (j + 2) % 3;
      const auto distance = at(way, i2) * turn[i1][j] - at(way, i1) * turn[i2][j];
      const auto reach = at(_half, i1) * size[i2][j] + at(_half, i2) * size[i1][j] + at(other._half, j1) * size[i][j2] +
                         at(other._half, j2) * size[i][j1];
      if (apart(distance, reach)) return false;
    }
  // Two boxes that none of these 15 axes separates have a point in common.
  return true;
}

}  // namespace game::lockstep
