// A pass of its own for some of the meshes that aren't lit: at another moment of the frame, or with other states.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "platform/core/subscription.h"
#include "platform/graphics/material.h"
#include "platform/world/layers.h"

namespace game {

enum class CompareFunction : std::uint8_t { Never, Less, Equal, LessEqual, Greater, NotEqual, GreaterEqual, Always };
enum class StencilOperation : std::uint8_t { Keep, Zero, Replace, Increment, Decrement, Invert };

struct RenderPass {
  // Moments of a frame. Any number between them may be named.
  static constexpr int kBeforePrePasses = 150;
  static constexpr int kAfterOpaques = 300;
  static constexpr int kAfterTransparents = 500;

  struct Depth {
    CompareFunction compare = CompareFunction::LessEqual;
    bool writes = true;
  };
  struct Stencil {
    int reference = 0;
    CompareFunction compare = CompareFunction::Always;
    StencilOperation onPass = StencilOperation::Keep;
    StencilOperation onFail = StencilOperation::Keep;
    StencilOperation onDepthFail = StencilOperation::Keep;
  };
  struct Lens {
    float fieldOfView = 40;
    Vector3 offset;          // moves the world, along the camera's axes
    bool isRestored = true;  // otherwise what is drawn after the pass is seen through it too
  };

  std::string name;
  int event = kAfterOpaques;

  // It takes the meshes on these layers that are transparent, or those that aren't, if their shader has one of the
  // tags. Every shader of the world has the tag "DefaultUnlit" and its own name.
  LayerMask layers = 0;
  bool takesTransparent = false;
  std::vector<std::string> shaderTags;

  Ref<Material> overrideMaterial;
  std::optional<Depth> depth;
  std::optional<Stencil> stencil;
  std::optional<Lens> lens;

  bool Takes(int layer, const Material& material) const;

  // Every camera runs the pass for as long as the subscription lives, which the pass must outlive.
  Subscription Enqueue() const;
  static std::span<const RenderPass* const> All();  // by their events
};

}  // namespace game
