#include <gtest/gtest.h>

#include <chrono>

#include "features/hangar/hangar_stage.h"
#include "platform/input/mouse.h"
#include "platform/input/touches.h"
#include "platform/scene/component_classes.h"
#include "platform/scene/scenes.h"
#include "platform/scene/template.h"
#include "platform/testing/frames.h"
#include "platform/world/camera.h"

namespace game::hangar {
namespace {

TEST(HangarTest, ADragTurnsTheModelAsFarAtAnyFrameRate) {
  ComponentClasses::Register<Camera, HangarRotator>();
  const auto original = LoadTemplate("Turntable", R"({"HangarRotator": {"_camera": "Eye", "_inertia": 0.05},
    "children": {"Eye": {"Camera": {}}}})");
  const auto turn = [&](int framesPerSecond, const auto& moveTo) {
    const auto table = Instantiate(original);
    const auto rotator = table->GetComponent<HangarRotator>();
    rotator->Init(true);
    const auto frame = std::chrono::nanoseconds(std::chrono::seconds(1)) / framesPerSecond;
    moveTo(0.0f);
    Frames(2, frame);
    rotator->canRotate = true;
    const int count = framesPerSecond / 5;
    for (int i = 1; i <= count; ++i) {
      moveTo(60.0f / 25 * static_cast<float>(i * 125 / framesPerSecond));  // They tell of their way every 8 ms.
      Frames(1, frame);
    }
    rotator->canRotate = false;
    Frames(2 * framesPerSecond, frame);
    return DeltaAngle(0, table->GetTransform()->LocalAngles().y);
  };
  for (const int framesPerSecond : {30, 60, 240}) {
    EXPECT_NEAR(turn(framesPerSecond, [](float x) { Mouse::Move({x, 9}); }), -33, 2) << framesPerSecond;
    Touches::Press(0, {0, 9});
    EXPECT_NEAR(turn(framesPerSecond, [](float x) { Touches::Move(0, {x, 9}); }), -82, 4) << framesPerSecond;
    Touches::Release(0);
    Frames(2);
  }
  Destroy(original);
  Scenes::Clear();
}

}  // namespace
}  // namespace game::hangar
