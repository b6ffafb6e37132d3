/*
 * Writes the clouds' look into their material and turns stored settings into a render pass.
 * CloudConfig does its part once, on its first frame. CloudRendering rebuilds the pass each time
 * it is enabled and holds the subscription that keeps it enqueued until it is disabled. Settings
 * changed in between reach the pass only through another call of Create.
 */
#include "battle/effects/cloud_rendering.h"

#include <algorithm>

namespace game::effects {

void CloudConfig::Visit(Fields& fields) {
  fields("cloudMaterial", cloudMaterial);
  fields("cloudMask", cloudMask);
  fields("cloudSpeed", cloudSpeed);
  fields("outsideColor", outsideColor);
  fields("insideColor", insideColor);
}

void CloudConfig::OnFirstFrame() {
  if (!cloudMaterial) return;
  // The names are the shader's own and must match it exactly. The values are written once, so
  // later changes to the fields don't reach the material.
  cloudMaterial->Set(PropertyId("Texture2D_60C53BE6"), cloudMask);
  cloudMaterial->Set(PropertyId("Vector1_19C15575"), cloudSpeed);
  cloudMaterial->Set(PropertyId("Color_38846C5D"), outsideColor);
  cloudMaterial->Set(PropertyId("Color_EF5926A0"), insideColor);
}

void FilterSettings::Visit(Fields& fields) {
  fields("RenderQueueTypeClouds", RenderQueueTypeClouds);
  fields("LayerMask", LayerMask);
  fields("PassNames", PassNames);
}

void StencilSettings::Visit(Fields& fields) {
  fields("overrideStencilState", overrideStencilState);
  // The parts of the state are stored beside the flag, not as a nested record.
  fields("stencilReference", state.reference);
  fields("stencilCompareFunction", state.compare);
  fields("passOperation", state.onPass);
  fields("failOperation", state.onFail);
  fields("zFailOperation", state.onDepthFail);
}

void CustomCameraSettings::Visit(Fields& fields) {
  fields("overrideCamera", overrideCamera);
  fields("restoreCamera", restoreCamera);
  fields("offset", offset);
  fields("cameraFieldOfView", cameraFieldOfView);
}

void CloudObjectSettings::Visit(Fields& fields) {
  fields("passTag", passTag);
  fields("Event", Event);
  fields("filterSettings", filterSettings);
  fields("overrideMaterial", overrideMaterial);
  fields("overrideDepthState", overrideDepthState);
  fields("depthCompareFunction", depthCompareFunction);
  fields("enableWrite", enableWrite);
  fields("stencilSettings", stencilSettings);
  fields("cameraSettings", cameraSettings);
}

void CloudRendering::Create() {
  // An earlier event is raised to kBeforePrePasses, in the settings themselves; a later one stays
  // as it is.
  settings.Event = std::max(settings.Event, RenderPass::kBeforePrePasses);
  const auto& filter = settings.filterSettings;
  auto& pass = _cloudsRenderingPass;
  // Replaces the whole pass, so overrides from an earlier Create don't linger when their flags are
  // now off.
  pass = {.name = settings.passTag,
          .event = settings.Event,
          .layers = filter.LayerMask,
          .takesTransparent = filter.RenderQueueTypeClouds == RenderQueueTypeClouds::Transparent,
          .shaderTags = filter.PassNames,
          .overrideMaterial = settings.overrideMaterial};
  if (pass.shaderTags.empty()) pass.shaderTags = {"DefaultUnlit", "ForwardPass", "ForwardPassOnly", "LightForwardPass"};
  if (settings.overrideDepthState) pass.depth = {settings.depthCompareFunction, settings.enableWrite};
  if (settings.stencilSettings.overrideStencilState) pass.stencil = settings.stencilSettings.state;
  // Only x, y and z of the offset are used.
  if (const auto& lens = settings.cameraSettings; lens.overrideCamera)
    pass.lens = {lens.cameraFieldOfView, {lens.offset.x, lens.offset.y, lens.offset.z}, lens.restoreCamera};
}

void CloudRendering::Visit(Fields& fields) { fields("settings", settings); }

void CloudRendering::OnEnable() {
  // The pass has to be built before it is enqueued.
  Create();
  _enqueued = _cloudsRenderingPass.Enqueue();
}

}  // namespace game::effects
