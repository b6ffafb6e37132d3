// The settings of the battle camera. Times are in seconds, distances in the world's units.
#pragma once

#include "platform/scene/math.h"

namespace game::camera {

struct HomeCameraControllerConfig {
  float DefaultZoomNormalized = 0.8f;
  float LookAtInertiaTime = 0.4f;
  float DragInertiaTime = 0.4f;

  float MouseZoomSpeed = 1;      // the distance of one step of the wheel
  float KeyboardZoomFactor = 1;  // the steps that a held zoom key makes in a sixtieth of a second
  float MouseZoomTime = 0.01f;
  float TouchZoomFactor = 0.1f;  // the distance of one pixel of a pinch
  float InertiaZoomFactor = 0.2f;
  float ZoomBouncingSpeed = 2.5f;
  // The hard range of the zoom, and inside it the range in which it comes to rest.
  float MaxZoomDistance = 0;
  float MinZoomDistance = 0;
  float MaxZoomBouncedDistance = 0;
  float MinZoomBouncedDistance = 0;

  Vector2 EdgeTolerance{0.01f, 0.01f};  // the band in which the mouse pans, as a part of the screen
  // The player's settings multiply these. Keys and edges pan by so much in a sixtieth of a second.
  float EdgeMoveSpeed = 4;
  float MouseMoveSpeed = 4;
  float KeyboardMoveSpeed = 4;

  void Visit(Fields& fields);
};

struct HomeCameraControllerConfigContainer {
  HomeCameraControllerConfig MobileConfig;
  HomeCameraControllerConfig StandaloneConfig;

  void Visit(Fields& fields);
};

}  // namespace game::camera
