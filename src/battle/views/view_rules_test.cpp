/*
 * Pins down numeric rules of views with tables of inputs and expected results: range rings, fog,
 * colour texts, clusters of squads, track offsets and the angle of a trailer. Most cases call the
 * rule directly; the trailer needs a template, a scene and simulated frames.
 */
#include <gmock/gmock.h>

#include "battle/views/fog_of_war.h"
#include "battle/views/game_appearance.h"
#include "battle/views/tracks.h"
#include "battle/views/trailer_behavior.h"
#include "battle/views/unit_fire_range.h"
#include "battle/views/unit_path.h"
#include "platform/core/json.h"
#include "platform/scene/component_classes.h"
#include "platform/scene/scenes.h"
#include "platform/scene/space_math.h"
#include "platform/scene/template.h"
#include "platform/testing/frames.h"

namespace game::views {
namespace {

using ::testing::ElementsAre;
using ::testing::FloatNear;
using ::testing::Pointwise;

// Nine points are 360 / 9 = 40 degrees apart. Four stand at 0 to 120, four more are the same
// turned by 180, and the last repeats the first to close the line. With eight, the closing point
// takes the place of the one at 315.
TEST(RangeRingTest, ClosesAndMirrorsAnOddNumberOfPoints) {
  const std::pair<int, std::vector<float>> cases[] = {{8, {0, 45, 90, 135, 180, 225, 270, 0}},
                                                      {9, {0, 40, 80, 120, 180, 220, 260, 300, 0}}};
  for (const auto& [points, expected] : cases) {
    std::vector<Vector3> vertices;
    UnitRadiusDynamicRenderer::GenerateVertices(points, 2, vertices);
    std::vector<float> angles;
    for (const auto& vertex : vertices) {
      EXPECT_NEAR(Length(vertex), 2, 1e-5);
      // atan2 answers from -180 to 180, so 225 degrees would come out as -135 without Repeat.
      angles.push_back(Repeat(std::atan2(vertex.y, vertex.x) / kRadiansPerDegree, 360));
    }
    EXPECT_THAT(angles, Pointwise(FloatNear(0.01f), expected));
  }
}

// Sight fades over the last 15 metres of a radius: 20 metres from a source of 25 it is (25 - 20) /
// 15 * 255 = 85. Where sources overlap the stronger one counts, so 85 and 136 give 136.
TEST(FogTest, HasASoftEdgeThatDoesNotAddUp) {
  // One row of texels, ten metres apart from x = -40 on.
  const std::pair<std::vector<ConstructFowJob::Source>, std::vector<int>> cases[] = {
      {{}, {0, 0, 0, 0, 0, 0, 0, 0}},
      {{{{0, 0}, 25}}, {0, 0, 85, 255, 255, 255, 85, 0}},
      {{{{0, 0}, 6}}, {0, 0, 0, 0, 102, 0, 0, 0}},
      {{{{0, 20}, 25}}, {0, 0, 0, 44, 85, 44, 0, 0}},
      {{{{-30, 0}, 25}, {{10, 0}, 28}}, {255, 255, 255, 136, 255, 255, 255, 136}},
      {{{{-60, 0}, 25}, {{200, 0}, 25}}, {85, 0, 0, 0, 0, 0, 0, 0}},
  };
  for (const auto& [sources, expected] : cases) {
    std::vector<Color32> texels(8);
    ConstructFowJob{{-40, 0, 80, 10}, 8, 1, texels, sources}.Execute(0);
    std::vector<int> sight;
    for (const auto texel : texels) sight.push_back(texel.r);
    EXPECT_EQ(sight, expected);
  }
}

// 0.5 * 255 = 127.5 becomes 7F and 0.999 * 255 = 254.7 becomes FE; rounding would give 80 and FF.
TEST(ResourceColorsTest, AreCutOffToHexadecimalDigits) {
  const auto scheme = FromJson<BattleResourceColorScheme>(R"({"_resourceColor": {"r": 1, "g": 0.5, "b": 0},
      "_resourceColorUnavailable": {"r": 0.05, "g": 0.999, "b": 0}, "_resourceTextSpriteName": "ammo"})");
  EXPECT_EQ(scheme.GetColorTextTemplate(true), "<color=#FF7F00>{0}</color>");
  EXPECT_EQ(scheme.GetColorTextTemplate(false), "<color=#0CFE00>{0}</color>");
  EXPECT_EQ(scheme.SpriteText(), R"(<sprite name="ammo" color=#FF7F00>)");
}

// The result holds the last index of each cluster: squads 0 and 1 are 0.4 apart and leave 1, squad
// 2 stands alone. A distance of 0.75 already separates. One object serves all calls, so earlier
// results must not linger.
TEST(ClusterizationTest, SquadsAtOnePlaceShareALine) {
  Clusterization clusters(1);
  EXPECT_THAT(clusters.GenerateClusters(std::vector<Vector3>{{0, 0, 0}, {0.4f, 0, 0}, {10, 0, 0}}), ElementsAre(1, 2));
  EXPECT_THAT(clusters.GenerateClusters(std::vector<Vector3>{{0, 0, 0}, {0, 0, 0.75f}}), ElementsAre(0, 1));
  EXPECT_THAT(clusters.GenerateClusters({}), ElementsAre());
}

TEST(TracksTest, RunTogetherWhenDrivingAndAgainstEachOtherOnTheSpot) {
  const std::pair<Drive, Vector2> cases[] = {
      {{.speed = 1, .rotationSpeed = 1}, {0.75f, 0.75f}},
      {{.speed = 1, .isReversing = true}, {0.25f, 0.25f}},
      {{.rotationSpeed = 1}, {0.625f, 0.375f}},
      {{}, {0.5f, 0.5f}},
  };
  for (const auto& [drive, expected] : cases) {
    Tracks tracks;
    // Brings both offsets to 0.5, from where full speed adds or takes 2 * 0.125 = 0.25. Turning on
    // the spot moves each track half as far, and in opposite directions.
    tracks.Update({.speed = 1}, 0.25f);
    tracks.Update(drive, 0.125f);
    EXPECT_EQ(tracks.Offsets(), expected);
  }
}

TEST(TrailerTest, LagsInATurnStraightensAheadAndJackknifesInReverse) {
  // The template names the component by its class, which must be known before loading.
  ComponentClasses::Register<TrailerBehavior>();
  const auto original =
      LoadTemplate("Truck", R"({"children": {"Trailer": {"TrailerBehavior": {"targetObject": ".."}}}})");
  // The angles must agree at every frame rate, within 0.2 degrees.
  for (const int framesPerSecond : {10, 60, 240}) {
    const auto truck = Instantiate(original)->GetTransform();
    const auto drive = [&](float seconds, float speed, float turn) {
      const auto frame = 1 / static_cast<float>(framesPerSecond);
      // Rounded, because a quotient just below a whole number would lose a frame if cut off.
      for (auto left = std::lround(seconds / frame); left > 0; --left) {
        truck->SetAngles({0, truck->Angles().y + turn * frame, 0});
        truck->SetPosition(truck->Position() + truck->Forward() * (speed * frame));
        Frames(1, std::chrono::nanoseconds(std::chrono::seconds(1)) / framesPerSecond);
      }
      // Makes 330 degrees -30, so that the side of the lag shows.
      return DeltaAngle(0, truck->GetChild(0)->LocalAngles().y);
    };
    // Each call goes on from the pose the last one left, so the order matters. Standing still
    // keeps the angle, driving ahead reduces it and reversing folds the trailer further.
    EXPECT_NEAR(drive(0.5f, 0, 50), -30, 0.2) << framesPerSecond;
    EXPECT_NEAR(drive(0.5f, 0, 0), -30, 0.2) << framesPerSecond;
    EXPECT_NEAR(drive(0.2f, 3.1f, 0), -20, 0.2) << framesPerSecond;
    EXPECT_NEAR(drive(0.2f, -3.1f, 0), -26, 0.2) << framesPerSecond;
    EXPECT_NEAR(drive(3, -3.1f, 0), -60, 0.2) << framesPerSecond;
  }
  Destroy(original);
  Scenes::Clear();
}

}  // namespace
}  // namespace game::views
