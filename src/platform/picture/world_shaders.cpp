/*
 * Puts together the GLSL text of the world's programs from shared pieces. WorldSources::Of sets
 * one head, with the version, uniforms and functions for light, fog, shadow and time, before the
 * two bodies that BodiesOf picks. Within a body the pieces stand in order of use, since GLSL wants
 * names declared first. ProgramOf chooses a program by a material's shader name, and MovesByItself
 * tells which ones time alone keeps changing. Nothing is kept between calls.
 */
#include "platform/picture/world_shaders.h"

#include <utility>

#include "platform/world/mesh_renderer.h"

namespace game {
namespace {

// Turned relies on integers running over: time counts 4096 a second and the rate is scaled by
// 2^20, so a whole turn is 2^32 and drops out. At a rate of 0.25 one second gives 4096 * 262144 =
// 2^30, which is 0.25; three seconds wrap to -0.25, the same place on the circle as 0.75. So the
// result belongs in sin, fract or whatever else repeats after a whole turn. Seen is 0 outside the
// fog's area unless fogStrength lifts it, and Sunny is 1 without a shadow map.
constexpr std::string_view kCommon = R"(
uniform mat4 toScreen;
uniform mat4 toSun;
uniform mat4 place;
uniform vec3 eye;
uniform vec3 ahead;  // where the camera looks, on the ground
uniform vec3 sun;
uniform vec4 sunColor;
uniform vec4 fogArea;  // its corner, and the inverse of its size
uniform vec4 tint;
uniform float fogStrength;
uniform float shadowOffset;
uniform int time;  // in 4096ths of a second, and starts anew when it has run over
uniform sampler2D picture;
uniform sampler2D fog;
uniform sampler2DShadow shadows;

const vec3 kSun = vec3(0.94, 0.80, 0.56);
const vec3 kSky = vec3(0.42, 0.50, 0.64);
const vec3 kBounce = vec3(0.46, 0.44, 0.40);

// Light adds up as it is and is shown by its root. What faces the camera gets a little more.
vec3 Ambient(vec3 n) { return mix(kBounce, kSky, n.y * 0.5 + 0.5) * (1.0 - 0.3 * dot(n, ahead)); }
vec3 Sunlit(vec3 n) { return Ambient(n) + kSun * sunColor.rgb * max(dot(n, sun), 0.0); }

float Seen(vec3 p) {
  vec2 at = (p.xz - fogArea.xy) * fogArea.zw;
  float seen = textureLod(fog, at + 0.5 / vec2(textureSize(fog, 0)), 0.0).r * float(at == clamp(at, 0.0, 1.0));
  return mix(1.0, seen, fogStrength);
}

vec3 Fogged(vec3 c, float seen) { return mix(mix(c, vec3(dot(c, vec3(0.33))), 0.35) * vec3(0.53, 0.59, 0.70), c, seen); }

vec3 FromSun(vec3 p) { return (toSun * vec4(p, 1)).xyz * 0.5 + 0.5; }

float Sunny(vec3 p) {
#ifdef SHADOW_MAP
  float d = 0.7 / float(textureSize(shadows, 0).x);
  p.z = min(p.z, 1.0);
  return 0.25 * (texture(shadows, p + vec3(d, 0.4 * d, 0)) + texture(shadows, p + vec3(-0.4 * d, d, 0)) +
                 texture(shadows, p - vec3(d, 0.4 * d, 0)) + texture(shadows, p - vec3(-0.4 * d, d, 0)));
#else
  return 1.0;
#endif
}

// Only what rises may be asked of smoothstep.
float Fading(float from, float to, float x) { return 1.0 - smoothstep(from, to, x); }

float Chance(vec2 p) { return fract(sin(dot(p, vec2(127.1, 311.7))) * 43758.547); }

// How far something has come that turns so often a second, without its whole turns. The product runs over as the time
// does: nothing ever jumps or loses its precision.
float Turned(float rate) { return float(time * int(round(rate * 1048576.0))) / 4294967296.0; }
const float kTurn = 6.2831853;
float Phase(float speed) { return kTurn * Turned(speed / kTurn); }
)";

// The attributes mean different things to different programs. Lit meshes keep the slide's share,
// the coat's shade and the letter's number in uv0; precipitation keeps its random seed in uv0.xy,
// its rank against _Amount in uv0.z and the square's corner in normal.xy.
constexpr std::string_view kMesh = R"(
in vec4 vertex;
in vec3 normal;
in vec4 colour;
in vec3 uv0;
)";

// Placed takes w = 1 for points and w = 0 for directions, which the instance's position mustn't
// move. A uv7.r of 0.5 means no slide. A uv0.z of 0 means no letter; other vertices stay only if
// their number is uv7.g * 255. With 3 chosen, those of letter 4 all fall on the instance's origin,
// where their triangles have no area.
constexpr std::string_view kInstance = R"(
in vec4 uv1;  // the rows of its place
in vec4 uv2;
in vec4 uv3;
in vec4 uv4;  // team and damage
in vec4 uv5;  // tint and pulse
in vec4 uv6;  // coat
in vec4 uv7;  // slide and letter

vec3 Placed(vec4 v) { return vec3(dot(uv1, v), dot(uv2, v), dot(uv3, v)); }

vec3 Position() {
  bool isOtherLetter = uv0.z > 0.5 && abs(uv0.z - uv7.g * 255.0) > 0.5;
  return Placed(isOtherLetter ? vec4(0, 0, 0, 1) : vertex + vec4(0, 0, uv0.x * (uv7.r - 0.5), 0));
}
)";

// Makes the colour both in sun and in shade, fog included, so that the fragments need only mix the
// two by the shadow. A uv0.y above 0 lets the coat in, one below 0 keeps the tint off. Damage
// follows these so that it darkens them too, and the pulse comes last, adding 0 to 0.32 times
// uv5.a. The shadow is looked up a little along the normal, which keeps a surface from shading
// itself.
constexpr std::string_view kLitVertices = R"(
out vec3 lit;
out vec3 shaded;
out vec3 fromSun;

void main() {
  vec3 p = Position();
  vec3 n = normalize(Placed(vec4(normal, 0)));
  vec3 c = mix(colour.rgb, uv6.rgb * uv0.y, uv0.y > 0.0 ? uv6.a : 0.0);
  c *= mix(vec3(1), uv4.rgb, colour.a) * (uv0.y < 0.0 ? vec3(1) : uv5.rgb);
  c = mix(c, vec3(0.13, 0.115, 0.1) + 0.14 * c.g, uv4.a * 0.92);
  c += uv5.a * (0.16 + 0.16 * sin(Phase(7.0)));
  float seen = Seen(p);
  lit = Fogged(c * sqrt(Sunlit(n)), seen);
  shaded = Fogged(c * sqrt(Ambient(n)), seen);
  fromSun = FromSun(p + n * shadowOffset);
  gl_Position = toScreen * vec4(p, 1);
}
)";

constexpr std::string_view kLitFragments = R"(
in vec3 lit;
in vec3 shaded;
in vec3 fromSun;
void main() { result = vec4(mix(shaded, lit, Sunny(fromSun)), 1); }
)";

// Shares Position() with the lit meshes, so slid parts and hidden letters cast shadows that fit.
// It projects by toScreen, which therefore has to hold the sun's view while the shadow map is
// drawn.
constexpr std::string_view kCasterVertices = "void main() { gl_Position = toScreen * vec4(Position(), 1); }";
constexpr std::string_view kCasterFragments = "void main() { result = vec4(0); }";

constexpr std::string_view kLandVertices = R"(
out vec4 lit;  // and how much of it is seen
out vec2 uv;
out vec3 fromSun;

void main() {
  vec4 p = place * vertex;
  uv = uv0.xy;
  lit = vec4(sqrt(Sunlit(normalize(mat3(place) * normal))) * 0.96, Seen(p.xyz));
  fromSun = FromSun(p.xyz);
  gl_Position = toScreen * p;
}
)";

constexpr std::string_view kLand = R"(
in vec4 lit;
in vec2 uv;
in vec3 fromSun;
vec4 Shown(vec3 c, float shade) { return vec4(Fogged(c * mix(sqrt(kSky) * shade, lit.rgb, Sunny(fromSun)), lit.a), 1); }
)";

constexpr std::string_view kGroundFragments = "void main() { result = Shown(texture(picture, uv).rgb, 0.9); }";

// Time enters only within sines, so the wrap of Phase can't be seen. wave lies between -1 and 1,
// and crests above 0.88 glint: at wave = 1 and full alpha the colour gains 0.012 + 0.13 = 0.142.
// Where alpha is 0 the picture stays still.
constexpr std::string_view kWaterFragments = R"(
void main() {
  vec2 p = uv * 280.0;
  float wave = sin(p.y * 3.1 + sin(p.x * 0.55 - Phase(1.0)) * 1.6) *
               sin(p.x * 0.8 + sin(p.y * 1.3) * 2.5 - Phase(1.3));
  vec4 c = texture(picture, uv);  // its alpha says how freely the water moves
  result = Shown(c.rgb + c.a * (0.012 * wave + 0.13 * smoothstep(0.88, 0.96, wave)), 1.05);
}
)";

// w travels in inPicture.z and is divided by in the fragments; a quotient made here would be
// interpolated wrongly across triangles seen in perspective.
constexpr std::string_view kShadowCatcherVertices = R"(
out vec3 fromSun;
out vec3 inPicture;

void main() {
  vec4 p = place * vertex;
  fromSun = FromSun(p.xyz);
  gl_Position = toScreen * p;
  inPicture = gl_Position.xyw;
}
)";

// The shadow fades towards the picture's edges, which would cut it off.
constexpr std::string_view kShadowCatcherFragments = R"(
in vec3 fromSun;
in vec3 inPicture;

void main() {
  vec2 fromMiddle = abs(inPicture.xy / inPicture.z);
  float fading = 1.0 - smoothstep(0.7, 0.98, max(fromMiddle.x, fromMiddle.y));
  result = vec4(0, 0, 0, 0.35 * (1.0 - Sunny(fromSun)) * fading);
}
)";

// At a mesh height of 0 bend moves nothing, so the foot stays put. The mesh's own u goes along
// untiled because progress sweeps the whole length, however often the picture repeats.
constexpr std::string_view kUnlitVertices = R"(
uniform vec4 tiling;  // scale and offset
uniform vec4 bend;
out vec4 color;
out vec3 uv;  // and the mesh's own u
out vec3 world;

void main() {
  world = (place * vertex).xyz + bend.xyz * clamp(vertex.y, 0.0, 1.0);
  color = colour * tint;
  vec2 tiled = uv0.xy * tiling.xy + tiling.zw;
  uv = vec3(tiled.x, 1.0 - tiled.y, uv0.x);
  gl_Position = toScreen * vec4(world, 1);
}
)";

// A negative progress turns the sweep off. Otherwise, for u from 0 to 1, nothing shows at progress
// 0 or 1. At 0.5 the value is 1 - u: u = 0.6 gives 0.4 and shows in full, while both ends are
// clear. A glow of 1 writes no alpha, so the colour is purely added to what lies behind.
constexpr std::string_view kUnlitFragments = R"(
uniform float progress;
uniform float glow;
in vec4 color;
in vec3 uv;

void main() {
  vec4 c = color * texture(picture, uv.xy);
  if (progress >= 0.0) c.a *= smoothstep(0.0, 0.05, progress * 2.0 - uv.z) * Fading(0.4, 1.0, progress * 2.0 - uv.z);
  result = vec4(c.rgb * c.a, c.a * (1.0 - glow));
}
)";

// The drift may wrap by kPeriod unseen only because everything repeats over it. It is 100 turns
// long and the factors on p have at most two decimals, so each sine moves by whole turns: 2.7 *
// 0.7 = 1.89 makes 189. The picture moves by 63 repeats. New factors have to keep to this.
constexpr std::string_view kCloudsFragments = R"(
uniform float Vector1_19C15575;  // speed
uniform vec4 Color_38846C5D;     // outside
uniform vec4 Color_EF5926A0;     // inside
uniform vec4 _tintFogColor;
uniform float _rgbFogMultiplier;
in vec4 color;
in vec3 world;

const float kPeriod = 100.0 * kTurn;  // after which both hills and picture repeat

float Hills(vec2 p) { return sin(p.x + 1.7 * sin(p.y * 0.8)) * sin(p.y * 1.1 + 1.3 * sin(p.x * 0.7)); }

void main() {
  vec2 p = world.xz * 0.06 + kPeriod * Turned(Vector1_19C15575 / kPeriod);
  float thickness = color.a * (1.15 + 0.35 * Hills(p) + 0.15 * Hills(p * 2.7)) * texture(picture, p * 63.0 / kPeriod).r;
  vec4 c = mix(Color_38846C5D, Color_EF5926A0, smoothstep(0.35, 1.0, thickness));
  c.rgb = mix(c.rgb, _tintFogColor.rgb, _rgbFogMultiplier);
  c.a *= smoothstep(0.1, 0.7, thickness);
  result = vec4(c.rgb * c.a, c.a);
}
)";

// The shell stands 0.03 off the surface so that it doesn't fight the mesh beneath for depth. rim
// is 0 where the surface faces the eye and 1 at the outline.
constexpr std::string_view kOverlayVertices = R"(
uniform float progress;
out vec4 color;

void main() {
  vec3 n = normalize(mat3(place) * normal);
  vec3 p = (place * vertex).xyz + n * 0.03;
  float rim = 1.0 - abs(dot(n, normalize(eye - p)));
  color = tint * tint.a * (0.5 + 0.4 * rim + 0.2 * sin(p.y * 2.0 - progress * 14.0));
  gl_Position = toScreen * vec4(p, 1);
}
)";

constexpr std::string_view kOverlayFragments = R"(
in vec4 color;
void main() { result = vec4(color.rgb, color.a * 0.5); }
)";

// Each point of the flat mesh falls through its cell again and again, and is unfolded into a drop or a flake.
constexpr std::string_view kPrecipitationVertices = R"(
uniform float _GridSize;
uniform float _Amount;
uniform float _FallSpeed;
uniform float _MaxTravelDistance;
uniform vec4 _Color;
uniform vec4 _ColorVariation;
uniform vec4 _FlutterFrequency;
uniform vec4 _FlutterSpeed;
uniform vec4 _FlutterMagnitude;
uniform vec4 _CameraRange;
uniform vec4 _SizeRange;
uniform mat4 _WindRotationMatrix;
out vec4 color;
out vec2 corner;

void main() {
  float first = Chance(uv0.xy);
  float second = Chance(uv0.yx + 3.0);
  vec3 fall = mat3(_WindRotationMatrix) * vec3(0, -1, 0);
  float fallen = fract(first + Turned(_FallSpeed * (0.85 + 0.3 * second)));
  vec3 p = place[3].xyz + (vertex.xyz + vec3(second, 0, first) * 0.1) * _GridSize;
  p += fall * (fallen - 0.5) * _MaxTravelDistance;
  vec2 flutter = vec2(Phase(_FlutterSpeed.x), Phase(_FlutterSpeed.y));
  p.xz += sin(p.y * _FlutterFrequency.xy + flutter + first * 40.0) * _FlutterMagnitude.xy;

  color = _Color * mix(vec4(1), _ColorVariation, second);
  color.a *= float(uv0.z < _Amount) * Fading(_CameraRange.x, _CameraRange.x + _CameraRange.y, distance(p, eye));
  float size = mix(_SizeRange.x, _SizeRange.y, first) * float(color.a > 0.0);
  vec3 across = normalize(cross(eye - p, fall));
#ifdef RAIN
  p += (across * normal.x * 0.02 + fall * normal.y) * size;
#else
  p += (across * normal.x + normalize(cross(eye - p, across)) * normal.y) * size;
#endif
  corner = normal.xy;
  gl_Position = toScreen * vec4(p, 1);
}
)";

// corner runs from -1 to 1 across the square. The fade ends at a length of 1, so the square's own
// corners, at about 1.41, don't show.
constexpr std::string_view kPrecipitationFragments = R"(
in vec4 color;
in vec2 corner;

void main() {
  vec4 c = color * texture(picture, corner * 0.5 + 0.5);
  c.a *= Fading(0.4, 1.0, length(corner));
  result = vec4(c.rgb * c.a, c.a);
}
)";

constexpr std::string_view kSpriteVertices = R"(
in vec4 vertex;
in vec4 colour;
in vec2 uv0;
out vec4 color;
out vec2 uv;

void main() {
  color = colour;
  uv = uv0;
  gl_Position = toScreen * vertex;
}
)";

// The vertex says which part of the band's way it stands at, and on which side.
constexpr std::string_view kBandVertices = R"(
out vec4 color;
out vec2 uv;

void main() {
  float angle = mix(uv2.y, uv3.y, vertex.x) * 6.2831853;
  vec4 spoke = vec4(sin(angle), 0, cos(angle), 0);
  vec3 outwards = Placed(spoke);  // nothing in a ring that is scaled to nothing
  vec3 p = Placed(spoke + vec4(0, 0, 0, 1)) + outwards / max(length(outwards), 0.0001) * uv1.y * vertex.y;
  color = uv4;
  uv = uv0.xy;
  gl_Position = toScreen * vec4(p, 1);
}
)";

constexpr std::string_view kSpriteFragments = R"(
in vec4 color;
in vec2 uv;
void main() { result = color * texture(picture, uv); }
)";

// The interface blends colours that aren't multiplied by their alpha, so this divides. Added light gets an alpha.
constexpr std::string_view kCopyFragments = R"(
in vec2 uv;

void main() {
  vec4 c = texture(picture, uv);
  c.a = max(c.a, max(c.r, max(c.g, c.b)));
  result = vec4(c.rgb / max(c.a, 0.001), c.a);
}
)";

std::string Joined(std::initializer_list<std::string_view> parts) {
  std::string all;
  for (const auto part : parts) all += part;
  return all;
}

WorldSources BodiesOf(WorldProgram program) {
  const auto land = Joined({kMesh, kLandVertices});
  const auto unlit = Joined({kMesh, kUnlitVertices});
  switch (program) {
    case WorldProgram::Lit: return {Joined({kMesh, kInstance, kLitVertices}), Joined({kLitFragments})};
    case WorldProgram::Caster: return {Joined({kMesh, kInstance, kCasterVertices}), Joined({kCasterFragments})};
    case WorldProgram::Ground: return {land, Joined({kLand, kGroundFragments})};
    case WorldProgram::Water: return {land, Joined({kLand, kWaterFragments})};
    case WorldProgram::ShadowCatcher:
      return {Joined({kMesh, kShadowCatcherVertices}), Joined({kShadowCatcherFragments})};
    case WorldProgram::Unlit: return {unlit, Joined({kUnlitFragments})};
    case WorldProgram::Clouds: return {unlit, Joined({kCloudsFragments})};
    case WorldProgram::Overlay: return {Joined({kMesh, kOverlayVertices}), Joined({kOverlayFragments})};
    case WorldProgram::Rain:
      // RAIN has to be defined before the body that tests it. It stretches the square along the
      // fall, while snow turns it towards the eye.
      return {Joined({"#define RAIN\n", kMesh, kPrecipitationVertices}), Joined({kPrecipitationFragments})};
    case WorldProgram::Snow: return {Joined({kMesh, kPrecipitationVertices}), Joined({kPrecipitationFragments})};
    case WorldProgram::Sprite: return {Joined({kSpriteVertices}), Joined({kSpriteFragments})};
    // A ring's spokes have y = 0, so the y of uv1, uv2 and uv3 adds nothing in Placed. Bands use
    // these free places for their width and their two end angles, counted in turns.
    case WorldProgram::Band: return {Joined({kMesh, kInstance, kBandVertices}), Joined({kSpriteFragments})};
    // Added light of (0.2, 0.1, 0) with alpha 0 gets alpha 0.2 and is written as (1, 0.5, 0),
    // which blends back to the same light.
    case WorldProgram::Copy: return {Joined({kSpriteVertices}), Joined({kCopyFragments})};
  }
  return {};
}

}  // namespace

WorldSources WorldSources::Of(WorldProgram program, bool hasShadowMap) {
  // GLSL wants #version before all other code, and SHADOW_MAP has to be set before the common part
  // tests it.
  const auto head = Joined({"#version 330\n", hasShadowMap ? "#define SHADOW_MAP\n" : "", kCommon});
  const auto bodies = BodiesOf(program);
  return {head + bodies.vertices, head + "out vec4 result;\n" + bodies.fragments};
}

WorldProgram ProgramOf(std::string_view shader) {
  static constexpr std::pair<std::string_view, WorldProgram> kPrograms[] = {
      {WorldShaders::kGround, WorldProgram::Ground},
      {WorldShaders::kWater, WorldProgram::Water},
      {WorldShaders::kShadowCatcher, WorldProgram::ShadowCatcher},
      {WorldShaders::kOverlay, WorldProgram::Overlay},
      {WorldShaders::kClouds, WorldProgram::Clouds},
      {WorldShaders::kRain, WorldProgram::Rain},
      {WorldShaders::kSnow, WorldProgram::Snow},
  };
  for (const auto& [name, program] : kPrograms)
    if (name == shader) return program;
  // A name that isn't in the table is drawn unlit rather than refused.
  return WorldProgram::Unlit;
}

// Overlay isn't among these because its wave follows the progress it is given, not time.
bool MovesByItself(WorldProgram program) {
  return program == WorldProgram::Water || program == WorldProgram::Clouds || program == WorldProgram::Rain ||
         program == WorldProgram::Snow;
}

}  // namespace game
