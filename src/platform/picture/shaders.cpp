/*
 * Puts together the GLSL text of the interface's two shader stages as plain strings; nothing here
 * compiles or caches them. The vertex source is the same for every material, while the fragment
 * source is joined from the version, the material's keywords, the shared declarations and one body
 * with its main(). The stages meet by name: what the vertex shader writes as tint, uv, place and
 * layerUv is what the fragment bodies read.
 */
#include "platform/picture/shaders.h"

#include <map>
#include <string_view>

#include "platform/graphics/material.h"

namespace game {
namespace {

// GLSL accepts #version only ahead of everything but white space and comments, so both sources
// start with it. The line break ends the directive before the next piece is appended.
constexpr std::string_view kVersion = "#version 330\n";

// The outs must keep the names and types that kFragments declares as ins, or the two stages don't
// link. Of the three uv sets, the image body uses the second for its mask and the third for its
// layer.
constexpr std::string_view kVertices = R"(
in vec4 vertex;
in vec4 colour;
in vec2 uv0;
in vec2 uv1;
in vec2 uv2;
uniform mat4 projection;
out vec4 tint;
out vec2 uv;
out vec2 place;
out vec2 layerUv;

void main() {
  gl_Position = projection * vertex;
  tint = colour;
  uv = uv0;
  place = uv1;
  layerUv = uv2;
}
)";

// Stands ahead of each body, which therefore declares only its own uniforms and must not repeat
// these.
constexpr std::string_view kFragments = R"(
in vec4 tint;
in vec2 uv;
in vec2 place;    // in the element's own space
in vec2 layerUv;
uniform sampler2D picture;
out vec4 result;
)";

// The bias is added to the mipmap level the GPU works out: 1.6 becomes 1.0.
constexpr std::string_view kPlain = R"(
void main() { result = tint * texture(picture, uv, -0.6); }  // a finer mipmap keeps small icons sharp
)";

// An image with a colour that needn't multiply, a second picture over it that may run across, and a mask.
constexpr std::string_view kImage = R"(
uniform float _ColorBlendFactor;
uniform sampler2D _Layer;
uniform vec4 _LayerColor;
uniform float _LayerFill;  // how far the layer's own colours give way to the plain one
uniform float _LayerBlendFactor;
uniform float _Velocity;   // in widths a second
uniform float _Interval;   // seconds between two runs
uniform float _RandomOffset;
uniform float _AlphaBalance;  // how far the layer is seen outside of the image
uniform float _Cos;
uniform float _Sin;
uniform float _GlobalTime;
uniform sampler2D _Mask;
uniform int _InvertMask;
uniform mat4 _localToMaskUv;

#if defined(_COLORBLENDOP_LINEARDODGE)
#define BLEND_COLOR(under, over) (under + over)
#elif defined(_COLORBLENDOP_NORMAL)
#define BLEND_COLOR(under, over) (over)
#else
#define BLEND_COLOR(under, over) (under * over)
#endif

#if defined(_LAYERBLENDOP_LINEARDODGE)
#define BLEND_LAYER(under, over) (under + over)
#elif defined(_LAYERBLENDOP_NORMAL)
#define BLEND_LAYER(under, over) (over)
#else
#define BLEND_LAYER(under, over) (under * over)
#endif

float IsInside(vec2 at) { return float(at == clamp(at, 0.0, 1.0)); }

vec4 Layer() {
  vec2 at = layerUv - 0.5;
  at = vec2(at.x * _Cos + at.y * _Sin, at.y * _Cos - at.x * _Sin) + 0.5;
  if (_Velocity != 0.0) {
    float run = 2.0 / abs(_Velocity);
    float time = mod(_GlobalTime + _RandomOffset * (run + _Interval), run + _Interval);
    at.x += sign(_Velocity) * (1.0 - 2.0 * min(time / run, 1.0));
  }
  vec4 texel = texture(_Layer, at);
  return vec4(mix(texel.rgb, vec3(1.0), _LayerFill), texel.a * IsInside(at)) * _LayerColor;
}

void main() {
  vec4 texel = texture(picture, uv);
  result = vec4(mix(texel.rgb, BLEND_COLOR(texel.rgb, tint.rgb), _ColorBlendFactor), texel.a * tint.a);
#ifdef ANIM_LAYER
  vec4 layer = Layer();
  result.rgb = mix(result.rgb, BLEND_LAYER(result.rgb, layer.rgb), layer.a * _LayerBlendFactor);
  result.a = mix(result.a, max(result.a, layer.a * tint.a), _AlphaBalance);
#endif
#ifdef MASKABLE
  vec2 at = (_localToMaskUv * vec4(place, 0.0, 1.0)).xy;
  float mask = texture(_Mask, vec2(at.x, 1.0 - at.y)).a * IsInside(at);
  result.a *= _InvertMask == 0 ? mask : 1.0 - mask;
#endif
}
)";

// The sum of what lies around, less of it the farther away.
constexpr std::string_view kBlur = R"(
uniform vec4 colorTint;
uniform float radius;
uniform float resolution;
uniform float hstep;
uniform float vstep;

void main() {
  const int kSteps = 4;
  vec2 pace = radius / max(resolution, 1.0) / float(kSteps) * vec2(hstep, vstep);
  vec4 sum = vec4(0.0);
  float weights = 0.0;
  for (int x = -kSteps; x <= kSteps; ++x) {
    for (int y = -kSteps; y <= kSteps; ++y) {
      float weight = exp(-float(x * x + y * y) / 8.0);
      sum += weight * texture(picture, uv + vec2(x, y) * pace);
      weights += weight;
    }
  }
  result = sum / weights * colorTint * tint;
}
)";

}  // namespace

std::string Shaders::ForVertices() { return std::string(kVersion).append(kVertices); }

std::string Shaders::ForFragments(const Material* material) {
  // Found by the exact name, case included. The views point at literals, which outlive the map.
  static const std::map<std::string_view, std::string_view> all{{"DurUR/ui_image", kImage}, {"Blur", kBlur}};
  std::string source(kVersion);
  // A keyword such as MASKABLE becomes "#define MASKABLE" with no value, so bodies must test it
  // with #ifdef or defined(). The definitions have to come before the body, whose #if lines choose
  // the blending.
  if (material)
    for (const auto& keyword : material->Keywords()) source += "#define " + keyword + "\n";
  // Without a material this is end() too, so one test below covers both cases.
  const auto found = material ? all.find(material->Shader()) : all.end();
  return source.append(kFragments).append(found == all.end() ? kPlain : found->second);
}

}  // namespace game
