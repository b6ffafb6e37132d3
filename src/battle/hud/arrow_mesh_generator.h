// The mesh of the flat arrow that shows a skill's rectangular zone. It lies in the plane z = 0 and points along x.
#pragma once

#include <map>
#include <memory>

#include "platform/core/container.h"

namespace game {
class Mesh;
}

namespace game::hud {

struct ArrowMeshGeneratorPayload {
  float StemLength = 0;
  float StemWidth = 0;
  float TipLength = 0;
  float TipWidth = 0;

  auto operator<=>(const ArrowMeshGeneratorPayload&) const = default;
};

class IArrowMeshGenerator : public virtual Object {
 public:
  virtual std::shared_ptr<Mesh> GenerateMesh(const ArrowMeshGeneratorPayload& payload) = 0;  // one for equal payloads
};

class ArrowMeshGenerator final : public Implements<IArrowMeshGenerator, IDisposable> {
 public:
  std::shared_ptr<Mesh> GenerateMesh(const ArrowMeshGeneratorPayload& payload) override;
  void Dispose() override;

 private:
  std::map<ArrowMeshGeneratorPayload, std::shared_ptr<Mesh>> _cache;
};

}  // namespace game::hud
