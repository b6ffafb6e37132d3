/*
 * Keeps the subscribed passes in one list sorted by event, and picks a pass's meshes by layer,
 * transparency and shader tag.
 */
#include "platform/world/render_pass.h"

#include <algorithm>

#include "platform/world/mesh_renderer.h"

namespace game {
namespace {

std::vector<const RenderPass*> s_passes;

}  // namespace

bool RenderPass::Takes(int layer, const Material& material) const {
  const auto& shader = material.Shader();
  return (layers & Layers::MaskOf(layer)) && takesTransparent != WorldShaders::IsOpaque(shader) &&
         std::ranges::any_of(shaderTags, [&](const auto& tag) { return tag == "DefaultUnlit" || tag == shader; });
}

Subscription RenderPass::Enqueue() const {
  // Inserting at the upper bound keeps passes with the same event in the order they were enqueued.
  s_passes.insert(std::ranges::upper_bound(s_passes, event, {}, &RenderPass::event), this);
  return Subscription([this] { std::erase(s_passes, this); });
}

std::span<const RenderPass* const> RenderPass::All() { return s_passes; }

}  // namespace game
