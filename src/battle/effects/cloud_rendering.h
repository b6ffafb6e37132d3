// Clouds: the values of their material, and the pass that draws them.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "platform/scene/component.h"
#include "platform/world/render_pass.h"

namespace game::effects {

// Writes its values into the material when it starts.
class CloudConfig final : public Component {
 public:
  Ref<Material> cloudMaterial;
  Ref<Texture> cloudMask;
  float cloudSpeed = 0;
  Color outsideColor;
  Color insideColor;

  void Visit(Fields& fields) override;

 protected:
  void OnFirstFrame() override;
};

enum class RenderQueueTypeClouds : std::uint8_t { Opaque, Transparent };

struct FilterSettings {
  effects::RenderQueueTypeClouds RenderQueueTypeClouds{};
  game::LayerMask LayerMask = 0;
  std::vector<std::string> PassNames;
  void Visit(Fields& fields);
};

struct StencilSettings {
  bool overrideStencilState = false;
  RenderPass::Stencil state;
  void Visit(Fields& fields);
};

struct CustomCameraSettings {
  bool overrideCamera = false;
  bool restoreCamera = true;
  Vector4 offset;
  float cameraFieldOfView = 40;
  void Visit(Fields& fields);
};

struct CloudObjectSettings {
  std::string passTag = "DrawObjectsFeature";
  int Event = RenderPass::kAfterOpaques;
  FilterSettings filterSettings;
  Ref<Material> overrideMaterial;
  bool overrideDepthState = false;
  CompareFunction depthCompareFunction = CompareFunction::LessEqual;
  bool enableWrite = true;
  StencilSettings stencilSettings;
  CustomCameraSettings cameraSettings;
  void Visit(Fields& fields);
};

// Adds the clouds' pass to every camera while it is enabled.
class CloudRendering final : public Component {
 public:
  CloudObjectSettings settings;

  void Create();  // builds the pass from the settings
  const RenderPass& CloudsRenderingPass() const { return _cloudsRenderingPass; }

  void Visit(Fields& fields) override;

 protected:
  void OnEnable() override;
  void OnDisable() override { _enqueued = {}; }

 private:
  RenderPass _cloudsRenderingPass;
  Subscription _enqueued;
};

}  // namespace game::effects
