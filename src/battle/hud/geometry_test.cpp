/*
 * Checks, with tables of cases, when a circle touches an aimed rectangle and which radial menu
 * element a direction picks.
 */
#include <gtest/gtest.h>

#include "battle/hud/radial_menu.h"
#include "battle/hud/skill_aiming.h"

namespace game::hud {
namespace {

TEST(AimedRectangle, IsBlockedByACircleThatReachesItsOutline) {
  // It covers x from -2 to 2, and y from 0 to 10.
  const AimedRectangle rectangle{.start = {0, 0}, .direction = {0, 0.01f}, .width = 4, .length = 10};
  // The side lies 2 away from {4, 5}, and the far corner {2, 10} lies 5 away from {5, 14}, so
  // radii just above and below give opposite answers.
  const struct {
    const char* place;
    Vector2 center;
    float radius;
    bool touches;
  } cases[] = {
      {"over a side", {4, 5}, 2.1f, true},        {"beside a side", {4, 5}, 1.9f, false},
      {"over a far corner", {5, 14}, 5.1f, true}, {"short of a far corner", {5, 14}, 4.9f, false},
      {"behind the start", {0, -6}, 5, false},    {"around all of it", {0, 5}, 50, true},
      {"without a radius", {2, 5}, 0, false},
  };
  for (const auto& one : cases) EXPECT_EQ(rectangle.OutlineTouches(one.center, one.radius), one.touches) << one.place;
}

TEST(UIRadialMenu, ElementsRunClockwiseFromTheTop) {
  // Four elements take 90 degrees each. Without an offset the first is centred on the top; an
  // offset of 45 makes it start there, so {-0.01, 1} falls to the last.
  const struct {
    Vector2 direction;
    float offset;
    std::size_t index;
  } cases[] = {{{0, 1}, 0, 0},     {{1, 0}, 0, 1},      {{0, -1}, 0, 2},      {{-1, 0}, 0, 3},
               {{-0.9f, 1}, 0, 0}, {{0.01f, 1}, 45, 0}, {{-0.01f, 1}, 45, 3}, {{1, -0.01f}, 45, 1}};
  for (const auto& one : cases)
    EXPECT_EQ(UIRadialMenu::IndexAt(one.direction, 4, one.offset), one.index)
        << one.direction.x << ", " << one.direction.y;
}

}  // namespace
}  // namespace game::hud
