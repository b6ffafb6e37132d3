/*
 * Drags a turntable by mouse and by finger at several frame rates, and checks that it ends at
 * about the same angle. Then it moves the mouse while the rotator is disabled and expects no turn.
 */
#include <gtest/gtest.h>

#include <algorithm>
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
  // In a fifth of a second, or in a frame that takes longer.
  const auto turn = [&](int framesPerSecond, const auto& moveTo, const auto& letGo) {
    const auto table = Instantiate(original);
    const auto rotator = table->GetComponent<HangarRotator>();
    rotator->Init(true);
    const auto frame = std::chrono::nanoseconds(std::chrono::seconds(1)) / framesPerSecond;
    moveTo(0.0f);
    rotator->SetHeld(true);
    // 0.2 seconds make 6, 12 and 48 frames at 30, 60 and 240 a second; 4 / 5 rounds down to 0, so
    // that rate gets one frame.
    const int count = std::max(framesPerSecond / 5, 1);
    for (int i = 1; i <= count; ++i) {
      // The integer division holds the pointer still between reports: at 240, i = 1 gives 0 and i
      // = 2 gives 2.4 pixels.
      moveTo(60.0f / 25 * static_cast<float>(i * 25 / count));  // They tell of their way every 8 ms.
      if (i == count) {
        // Let go before the last frame runs, so the way since the frame before must still count.
        rotator->SetHeld(false);
        letGo();
      }
      Frames(1, frame);
    }
    Frames(2 * framesPerSecond, frame);
    return DeltaAngle(0, table->GetTransform()->LocalAngles().y);
  };
  for (const int framesPerSecond : {4, 30, 60, 240}) {
    EXPECT_NEAR(turn(framesPerSecond, [](float x) { Mouse::Move({x, 9}); }, [] {}), -33, 2) << framesPerSecond;
    const auto byFinger = turn(
        framesPerSecond, [](float x) { x == 0 ? Touches::Press(0, {x, 9}) : Touches::Move(0, {x, 9}); },
        [] { Touches::Release(0); });
    // At 4 frames a second the finger's whole way lands in one frame, so its speed is known too
    // coarsely for the narrow range.
    EXPECT_NEAR(byFinger, -82, framesPerSecond < 30 ? 30 : 8) << framesPerSecond;
  }

  // What the mouse does while the turntable is off doesn't count later either.
  const auto table = Instantiate(original);
  const auto rotator = table->GetComponent<HangarRotator>();
  rotator->Init(true);
  for (const bool isHeldOn : {false, true}) {
    Mouse::Move({0, 9});
    rotator->SetEnabled(false);
    rotator->SetHeld(true);
    Mouse::Move({60, 9});
    rotator->SetHeld(isHeldOn);
    Frames(2);
    rotator->SetEnabled(true);
    Frames(2);
    EXPECT_EQ(table->GetTransform()->LocalAngles().y, 0) << "held on: " << isHeldOn;
  }
  Destroy(original);
  Scenes::Clear();
}

}  // namespace
}  // namespace game::hangar
