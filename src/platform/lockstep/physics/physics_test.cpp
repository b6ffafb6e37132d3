/*
 * Checks solids, the collision world and queued queries, mostly by comparing them with a slower
 * way to the same answer: sampled points for lines, repeated projection for overlaps, and one
 * world per collider for the grid. The inputs are random but come from a fixed seed, so a failure
 * repeats, and many checks print the round in which it occurred. The remaining tests use small
 * scenes whose results can be worked out by hand.
 */
#include <gmock/gmock.h>

#include "platform/core/errors.h"
#include "platform/lockstep/math/random.h"
#include "platform/lockstep/physics/queries.h"

namespace game::lockstep {
namespace {

using ::testing::ElementsAre;

// Random inputs for one test. Each test makes its own, so the draws of one don't shift those of
// another; within a test, adding or moving a draw changes all that follow.
class Draws {
 public:
  FP Number(FP min, FP max) { return _random.Next(min, max); }
  bool Coin() { return _random.Next(0, 2) == 0; }
  FPVector3 Vector(FP size) {
    FPVector3 v;
    for (auto* const part : {&v.x, &v.y, &v.z}) *part = Number(-size, size);
    return v;
  }
  FPQuaternion Rotation() {
    // The angles are drawn even if the coin discards them, so a rotation uses the same number of
    // draws either way. The unrotated cases matter, because `Solid` has shortcuts for them.
    const auto angles = Vector(180);
    return Coin() ? FPQuaternion() : FPQuaternion::Euler(angles);
  }
  Shape3D Shape() {
    // Size and radius are both drawn before the choice, again to keep the number of draws
    // constant. The least sizes, 0.2 and 0.3, leave something over when a test shrinks the shape
    // by 0.02.
    const auto size = Vector(2);
    const auto radius = Number(0.3_fp, 2);
    if (Coin()) return Shape3D::Sphere(radius);
    return Shape3D::Box({Abs(size.x) + 0.2_fp, Abs(size.y) + 0.2_fp, Abs(size.z) + 0.2_fp});
  }

 private:
  Random _random{5};
};

// Moves the surface outward by `by`, or inward if it is negative. Extents are full lengths, so
// they change by twice as much: a side of 2 grown by 0.02 becomes 2.04. Radius and extents both
// change, whichever of them the type uses.
Shape3D Grown(Shape3D shape, FP by) {
  shape.radius += by;
  shape.extents += FPVector3{by, by, by} * 2;
  return shape;
}

// Compared with looking at many points of the line. What lies within a hair's breadth may count either way.
TEST(SolidTest, LinesEnterWhereTheirPointsDo) {
  Draws draws;
  int entered = 0;
  for (int i = 0; i < 3000; ++i) {
    const auto shape = draws.Shape();
    const auto position = draws.Vector(3);
    const auto rotation = draws.Rotation();
    const auto from = draws.Vector(5);
    const auto to = draws.Vector(5);
    const Solid solid(shape, position, rotation);
    const Solid smaller(Grown(shape, -0.02_fp), position, rotation);
    const Solid larger(Grown(shape, 0.02_fp), position, rotation);
    const Line line(from, to);
    // A line that starts inside doesn't enter. A start between `solid` and `larger` is too close
    // to call and is passed over.
    if (larger.Contains(from)) {
      if (solid.Contains(from)) {
        EXPECT_FALSE(solid.IsEntered(line));
      }
      continue;
    }
    FP first = -1;
    bool touchesLarger = false;
    // Both ends lie within 5 on each axis, so the line is at most 17.4 long and its samples are
    // less than 0.018 apart. If it touches the solid, some sample is within 0.009 of that point
    // and so inside `larger`, which is 0.02 bigger. No sample there therefore proves a miss, and a
    // sample inside `smaller` proves a hit.
    for (int step = 0; step <= 1000; ++step) {
      const auto point = from + (to - from) * step / 1000;
      touchesLarger |= larger.Contains(point);
      if (first < 0 && smaller.Contains(point)) first = Distance(from, point);
    }
    if (first >= 0) {
      ASSERT_TRUE(solid.IsEntered(line)) << i;
    }
    if (!touchesLarger) {
      ASSERT_FALSE(solid.IsEntered(line)) << i;
    }
    if (!solid.IsEntered(line)) continue;
    ++entered;
    const auto entry = solid.EntryOf(line);
    const auto point = line.At(entry.distance);
    // The two checks together put the point on the surface. The first holds for points inside as
    // well, since these are their own closest points; the second fails for a point deep inside or
    // a normal that faces inward.
    ASSERT_LT(Distance(solid.ClosestPoint(point), point), 0.01_fp) << i;
    ASSERT_FALSE(solid.Contains(point + entry.normal * 0.01_fp)) << i;
    if (first >= 0) {
      // The entry can't come later than a sample that is already inside.
      ASSERT_LE(entry.distance, first + 0.01_fp) << i;
    }
  }
  // Guards against a test that passes because hardly any line hits.
  EXPECT_GT(entered, 200);
}

// Compared with looking for a common point: stepping from one solid to the other and back comes to one, if there is
// any.
TEST(SolidTest, SolidsOverlapWhereTheyShareAPoint) {
  Draws draws;
  for (int i = 0; i < 1000; ++i) {
    const auto shape = draws.Shape();
    const auto position = draws.Vector(2);
    const auto rotation = draws.Rotation();
    const Solid a(shape, position, rotation);
    const Solid larger(Grown(shape, 0.01_fp), position, rotation);
    const Solid b{draws.Shape(), draws.Vector(2), draws.Rotation()};  // braces: drawn in this order
    auto inA = a.Center();
    auto inB = b.Center();
    // Going to the closest point of each convex solid in turn approaches the shortest gap between
    // them, or a common point. The steps are limited and rounded, so gaps from 0.005 to 0.02 are
    // left undecided below.
    for (int step = 0; step < 2000; ++step) {
      inB = b.ClosestPoint(inA);
      inA = a.ClosestPoint(inB);
    }
    const auto gap = Distance(inA, inB);
    if (gap < 0.005_fp) {
      ASSERT_TRUE(larger.Overlaps(b)) << i;
    }
    if (gap > 0.02_fp) {
      ASSERT_FALSE(a.Overlaps(b)) << i;
    }
    // Two boxes are compared in the frame of the one that is asked, so the two directions
    // calculate with different numbers and might round to different answers.
    ASSERT_EQ(a.Overlaps(b), b.Overlaps(a)) << i;
  }
}

// A world finds with its grid what it finds when it has but one collider at a time.
TEST(CollisionWorldTest, FindsEveryColliderOnce) {
  Draws draws;
  struct Collider {
    Shape3D shape;
    FPVector3 position;
  };
  std::vector<Collider> colliders;
  for (int i = 0; i < 300; ++i) {
    const auto shape = draws.Shape();
    const auto position = draws.Vector(40);
    // Heights are pressed into 2 units either way, so that many colliders reach the plane y = 0 in
    // which the lines run.
    colliders.push_back({shape, {position.x, position.y / 20, position.z}});
  }
  const auto addTo = [&](CollisionWorld& world, std::size_t i) {
    // The entity's index is the collider's place in the list, which lets hits from different
    // worlds be matched.
    world.AddEntity({static_cast<std::int32_t>(i), 1}, colliders[i].shape, colliders[i].position, {}, 0, false);
  };
  CollisionWorld all;
  std::vector<CollisionWorld> each(colliders.size());
  for (std::size_t i = 0; i < colliders.size(); ++i) {
    addTo(all, i);
    addTo(each[i], i);
    each[i].BuildEntities();
  }
  all.BuildEntities();

  // Sorted, because `expected` is gathered world by world and `found` may come in another order.
  // Duplicates are kept, so a collider reported twice makes the comparison fail.
  const auto indicesOf = [](const std::vector<Hit>& hits) {
    std::vector<std::int32_t> indices;
    for (const auto& hit : hits) indices.push_back(hit.entity.index);
    std::sort(indices.begin(), indices.end());
    return indices;
  };
  for (int i = 0; i < 500; ++i) {
    // Some lines run along the axes, on the borders of cells, and far out.
    auto from = draws.Vector(60);
    auto to = draws.Vector(60);
    from.y = to.y = 0;
    // Integer division snaps to multiples of 4, the width of the finest cells: 13.7 becomes 12.
    // Both ends get the same z, so the line runs along x.
    if (i % 4 == 0) from = {FP(from.x.ToInt() / 4 * 4), 0, to.z = FP(from.z.ToInt() / 4 * 4)};
    // Up to 1.8 million units on an axis, far more than the 8192 to which `Line` shortens its way.
    if (i % 50 == 0) to = to * 30'000;
    std::vector<Hit> found, expected;
    all.LineCastAll(from, to, {}, found);
    for (const auto& world : each) world.LineCastAll(from, to, {}, expected);
    ASSERT_EQ(indicesOf(found), indicesOf(expected)) << i;

    // The three kinds of line query must agree: the nearest hit is no farther than any of the
    // expected ones, and a line is free exactly when nothing is expected.
    Hit nearest;
    ASSERT_EQ(all.LineCast(from, to, {}, nearest), !expected.empty());
    for (const auto& hit : expected) ASSERT_LE(nearest.distance, hit.distance);
    ASSERT_EQ(all.IsLineFree(from, to, {}), expected.empty());

    // The queries append to the list they are given, as the loop over `each` relies on, so both
    // lists are emptied by hand.
    found.clear();
    expected.clear();
    const auto shape = draws.Shape();
    all.Overlap(shape, from, {}, {}, found);
    for (const auto& world : each) world.Overlap(shape, from, {}, {}, expected);
    ASSERT_EQ(indicesOf(found), indicesOf(expected)) << i;
  }
}

TEST(CollisionWorldTest, FiltersWhatIsHit) {
  const auto box = Shape3D::Box({1, 1, 1});
  const StaticCollider statics[] = {{.layer = 0, .shape = box, .position = {5, 0, 0}},
                                    {.layer = 4, .isTrigger = true, .shape = box, .position = {10, 0, 0}}};
  CollisionWorld world(statics);
  const EntityRef unit{7, 1};
  const EntityRef zone{8, 1};
  world.AddEntity(unit, box, {15, 0, 0}, {}, 14, false);
  world.AddEntity(zone, Shape3D::Sphere(3), {15, 0, 0}, {}, 0, true);
  world.BuildEntities();

  // Bit n of `layers` admits layer n. Names are compared in order, and that isn't the order of
  // distance: statics come first, then entities as they were added, though the line enters the
  // zone at 12 and the unit only at 14.
  const struct {
    ColliderFilter filter;
    std::vector<std::string> hits;
  } cases[] = {
      {{}, {"static 0", "static 1", "entity 7", "entity 8"}},
      {{.triggers = false}, {"static 0", "entity 7"}},
      {{.layers = 1}, {"static 0", "entity 8"}},
      {{.layers = 1U << 4 | 1U << 14}, {"static 1", "entity 7"}},
      {{.statics = false}, {"entity 7", "entity 8"}},
      {{.entities = false, .triggers = false}, {"static 0"}},
  };
  for (const auto& [filter, expected] : cases) {
    std::vector<Hit> hits;
    world.LineCastAll({0, 0, 0}, {20, 0, 0}, filter, hits);
    std::vector<std::string> names;
    for (const auto& hit : hits)
      names.push_back(hit.entity ? "entity " + std::to_string(hit.entity.index)
                                 : "static " + std::to_string(hit.staticCollider));
    EXPECT_EQ(names, expected);
  }
  // The unit, from 14 to 16, is the only solid thing on the first line, and it is left out by the
  // last argument. The second line also crosses static 0.
  EXPECT_TRUE(world.IsLineFree({12, 0, 0}, {20, 0, 0}, {.triggers = false}, unit));
  EXPECT_FALSE(world.IsLineFree({0, 0, 0}, {20, 0, 0}, {.triggers = false}, unit));

  std::vector<TriggerContact> contacts;
  world.FindContacts(contacts);
  // The static trigger ends at 11 and the unit begins at 14, so only the zone has a contact.
  EXPECT_THAT(contacts, ElementsAre(TriggerContact{zone, unit}));
}

TEST(QueuedQueriesTest, AnswersBelongToTheTickOfTheQuestion) {
  CollisionWorld world;
  world.AddEntity({7, 1}, Shape3D::Box({1, 1, 1}), {5, 0, 0}, {}, 0, false);
  world.AddEntity({8, 1}, Shape3D::Box({1, 1, 1}), {9, 0, 0}, {}, 0, false);
  world.BuildEntities();
  QueuedQueries queries;
  const auto all = queries.AddLineCast({0, 0, 0}, {20, 0, 0}, {});
  const auto missing = queries.AddLineCast({0, 5, 0}, {20, 5, 0}, {});
  // Cast from the far end, so the box at 9 is met first, on its face at x = 10 whose normal points
  // back along the line.
  const auto nearest = queries.AddLineCast({20, 0, 0}, {0, 0, 0}, {}, QueuedQueries::Hits::Nearest);
  // The sphere reaches x = 5. The first box begins at 4, which is its closest point; the second
  // begins at 8 and is missed.
  const auto around = queries.AddOverlap(Shape3D::Sphere(2), {3, 0, 0}, {}, {});
  queries.Answer(world);
  EXPECT_EQ(queries.HitsOf(all).size(), 2);
  EXPECT_EQ(queries.HitsOf(missing).size(), 0);
  ASSERT_EQ(queries.HitsOf(nearest).size(), 1);
  EXPECT_EQ(queries.HitsOf(nearest)[0].point, (FPVector3{10, 0, 0}));
  EXPECT_EQ(queries.HitsOf(nearest)[0].normal, (FPVector3{1, 0, 0}));
  ASSERT_EQ(queries.HitsOf(around).size(), 1);
  EXPECT_EQ(queries.HitsOf(around)[0].point, (FPVector3{4, 0, 0}));
  // Nothing was asked since the last call, so no number is valid after this one.
  queries.Answer(world);
  EXPECT_THROW(queries.HitsOf(all), IndexOutOfRangeException);
}

}  // namespace
}  // namespace game::lockstep
