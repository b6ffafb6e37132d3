// Ribbons: through given points, and behind what moves.
#pragma once

#include <vector>

#include "platform/world/gradient.h"
#include "platform/world/object_renderer.h"

namespace game {

class RibbonRenderer : public ObjectRenderer {
 public:
  float StartWidth = 0.2f;
  float EndWidth = -1;  // below 0: the same as at the start
  float WidthMultiplier = 1;
  Gradient Colors;      // from the start to the end
  bool IsFlat = false;  // lies on the ground in place of facing the camera
  float Glow = 0;       // from 0, which covers what is behind, to 1, which only adds light
  // The length of a dash and its gap; 0 for a solid line. The x offset of "_Texture0" moves the dashes.
  float DashLength = 0;

  void Visit(Fields& fields) override;

 protected:
  struct Point {
    Vector3 position;
    float part = 0;  // of the way from the start to the end
  };
  bool DrawRibbon(WorldPicture& picture, std::span<const Point> points, bool isClosed) const;
};

class LineRenderer final : public RibbonRenderer {
 public:
  std::vector<Vector3> Positions;
  bool UsesWorldSpace = true;
  bool IsLoop = false;

  void Visit(Fields& fields) override;

 protected:
  bool Draw(WorldPicture& picture) override;
};

// Starts at its object and ends where that was `Time` seconds ago. Switching it off clears it.
class TrailRenderer final : public RibbonRenderer {
 public:
  float Time = 1;
  float MinVertexDistance = 0.5f;
  bool IsEmitting = true;
  bool AutoDestructs = false;  // destroys its object once no point is left

  int PositionCount() const { return static_cast<int>(_points.size()); }
  void Clear();

  void Visit(Fields& fields) override;

 protected:
  void OnLateFrame() override;
  void OnDisable() override;
  bool Draw(WorldPicture& picture) override;

 private:
  struct Dropped {
    Vector3 position;
    double time = 0;
  };
  std::vector<Dropped> _points;  // the oldest first
  Vector3 _lastPosition;
  bool _hasLastPosition = false;
};

}  // namespace game
