/*
 * Composes what a camera sees into one shared picture and draws it with Ogre: shadow map first,
 * then opaque things, marks, see-through surfaces and the remaining quads, with extra render
 * passes in between. Drawing follows a fixed order of calls: Begin picks and clears a target, Look
 * sets the matrix, Use fills a program's constants, and Render sends the geometry. At high quality
 * the picture goes to a canvas of its own and is copied from there to the target; otherwise it is
 * drawn straight into the target. Programs, canvases and meshes on the card are made on first need
 * and kept in maps, and DrawFrame clears out stale meshes and canvases before it draws.
 */
#include "platform/picture/world_renderer.h"

#include <algorithm>
#include <climits>
#include <cstddef>
#include <ranges>

#include "platform/core/format.h"
#include "platform/device/device.h"
#include "platform/picture/card.h"
#include "platform/scene/game_object.h"
#include "platform/tasks/frame_loop.h"
#include "platform/world/mesh_renderer.h"

namespace game {
namespace {

constexpr int kShadowMapSize = 2048;
constexpr int kSmallShadowMapSize = 1024;
constexpr int kSamples = 4;
constexpr int kIdleFrames = 300;              // after which an unused canvas is given up
constexpr float kTexelOfFineShadows = 0.04f;  // larger ones don't tell fine meshes from coarse ones

// The texture units of every program.
enum Unit : unsigned short { kPictureUnit, kFogUnit, kShadowUnit };

constexpr std::initializer_list<CardQuads::Element> kSpriteLayout{
    {offsetof(SpriteVertex, position), Ogre::VET_FLOAT3, Ogre::VES_POSITION},
    {offsetof(SpriteVertex, uv), Ogre::VET_FLOAT2, Ogre::VES_TEXTURE_COORDINATES},
    {offsetof(SpriteVertex, color), Ogre::VET_UBYTE4_NORM, Ogre::VES_DIFFUSE}};

const PropertyId kMainTex("_MainTex");
const PropertyId kTexture0("_Texture0");
const PropertyId kCloudMask("Texture2D_60C53BE6");
const PropertyId kVerticalGradient("_VerticalGradient");
const PropertyId kColor("_Color");
const PropertyId kFade("_Fade");
const PropertyId kProgress("_Progress");
const PropertyId kGlow("_Glow");
const PropertyId kPosition("_Position");

// Textures have their first row at the top, so matrices of our own have to turn the picture over.
Matrix4 UpsideDown(const Matrix4& toScreen) { return Matrix4::FromPlacement({}, {}, {1, -1, 1}) * toScreen; }

constexpr const char* kSoftware[] = {"llvmpipe", "softpipe", "SwiftShader"};  // programs in place of a card

// Programs tell their version, too, and a virtual machine's card whatever draws for it: "virgl (llvmpipe (LLVM 15))".
std::string NameOfCard(const Ogre::RenderSystem& system) {
  auto name = system.getCapabilities()->getDeviceName();
  // The first match replaces the whole name, so that "virgl (llvmpipe (LLVM 15))" becomes
  // "llvmpipe" and IsSoftware can compare whole names.
  for (const std::string program : kSoftware)
    if (name.find(program) != std::string::npos) return program;
  return name;
}

bool IsSoftware(const std::string& card) { return std::ranges::find(kSoftware, card) != std::end(kSoftware); }

// These programs write depth and replace what is behind them. The others, except Copy, blend with
// it.
bool IsOpaque(WorldProgram program) {
  return program == WorldProgram::Lit || program == WorldProgram::Caster || program == WorldProgram::Ground ||
         program == WorldProgram::Water;
}

template <class T>
void Set(Ogre::Pass& pass, const std::string& name, const T& value) {
  // Each constant goes to both halves of the program, whichever of them uses it. A half without it
  // takes no harm, because PassOf lets both ignore missing names.
  SetConstant{*pass.getVertexProgramParameters(), name}(value);
  SetConstant{*pass.getFragmentProgramParameters(), name}(value);
}

void SetAll(Ogre::Pass& pass, const std::map<PropertyId, PropertyValue>& values) {
  for (const auto& [property, value] : values)
    std::visit([&, &name = property.Name()](const auto& one) { Set(pass, name, one); }, value);
}

PropertyId TextureNameOf(const Material& material) {
  // The first of these that the material has wins, in this order. The fallback is returned even if
  // the material lacks that as well.
  for (const auto name : {kTexture0, kCloudMask, kVerticalGradient})
    if (material.Find(name)) return name;
  return kMainTex;
}

Ogre::CompareFunction ToOgre(CompareFunction compare) {
  static constexpr Ogre::CompareFunction kAll[] = {
      Ogre::CMPF_ALWAYS_FAIL, Ogre::CMPF_LESS,      Ogre::CMPF_EQUAL,         Ogre::CMPF_LESS_EQUAL,
      Ogre::CMPF_GREATER,     Ogre::CMPF_NOT_EQUAL, Ogre::CMPF_GREATER_EQUAL, Ogre::CMPF_ALWAYS_PASS};
  // The value is the index, so the table's order has to match the enumeration's. The remainder
  // keeps a number beyond it inside the table: 8 becomes 0, which always fails.
  return kAll[static_cast<std::size_t>(compare) % std::size(kAll)];
}

Ogre::StencilOperation ToOgre(StencilOperation operation) {
  static constexpr Ogre::StencilOperation kAll[] = {Ogre::SOP_KEEP,      Ogre::SOP_ZERO,      Ogre::SOP_REPLACE,
                                                    Ogre::SOP_INCREMENT, Ogre::SOP_DECREMENT, Ogre::SOP_INVERT};
  return kAll[static_cast<std::size_t>(operation) % std::size(kAll)];
}

// The first pass that takes the surface owns it, and only that one draws it in DrawPasses. With
// null, it is left to DrawSurfaces.
const RenderPass* OwnPassOf(const WorldPicture::Surface& surface) {
  for (const auto* const pass : RenderPass::All())
    if (pass->Takes(surface.renderer->GetGameObject()->Layer, *surface.material)) return pass;
  return nullptr;
}

// As the program for bands wants it: x goes along it and y across.
std::shared_ptr<Mesh> MakeBand() {
  // The 64 pieces share their 65 cuts, at x from 0 to 1 in steps of 1/64, so that the band has
  // enough corners to bend. Along the band, the picture is read at half the sprite's height; only
  // the side changes its u.
  constexpr int kPieces = 64;
  const auto uv = SpriteSheet::UvOf(WorldSprite::Line);
  Geometry band;
  const auto corner = [&](int cut, float side) {
    return MeshVertex{.position = {static_cast<float>(cut) / kPieces, side, 0},
                      .uv = {side < 0 ? uv.x : uv.Max().x, uv.y + uv.height / 2, 0}};
  };
  for (int i = 0; i < kPieces; ++i) band.AddQuad(corner(i, -1), corner(i + 1, -1), corner(i + 1, 1), corner(i, 1));
  return New<Mesh>("Band", std::move(band));
}

// The box around all that throws a shadow, along the axes that the rotation leads to.
std::optional<Bounds> CastersOf(const WorldPicture& picture, const Quaternion& toSun) {
  // Stays empty when nothing throws a shadow. Otherwise it starts as the first instance's box,
  // since one that started at the origin would take in that place as well.
  std::optional<Bounds> all;
  for (const auto& batch : picture.Batches()) {
    if (!batch.castsShadow) continue;
    const auto [center, extents] = batch.mesh->GetBounds();
    for (const auto& [rows, look] : batch.instances) {
      // Each row holds three factors and a shift, so this gives one coordinate of the mesh's
      // centre in the world.
      const auto placed = [&](const float* row) { return Dot({row[0], row[1], row[2]}, center) + row[3]; };
      // The length of a column is the instance's scale along that axis of the mesh, whatever its
      // rotation.
      const auto reach = [&](int axis) { return Length(Vector3{rows[0][axis], rows[1][axis], rows[2][axis]}); };
      // Uses the radius of the sphere around the mesh's box, so the result is the same however the
      // instance is turned. Extents of (1, 2, 2) at scale 1 give 3 on each axis. That is larger
      // than need be, but no corner can stick out.
      const Bounds one{toSun * Vector3{placed(rows[0]), placed(rows[1]), placed(rows[2])},
                       kVectorOne * Length(Scaled(extents, {reach(0), reach(1), reach(2)}))};
      if (!all) all = one;
      all->Encapsulate(one);
    }
  }
  return all;
}

}  // namespace

WorldRenderer::Canvas::Canvas(Ogre::Camera& standIn, int width, int height, Ogre::PixelFormat format, int samples) {
  // The library refuses two textures of the same name, so each canvas gets a number that is not
  // used again.
  static int count = 0;
  _texture = Ogre::TextureManager::getSingleton().createManual(
      Format("Canvas {0}", ++count), Ogre::RGN_DEFAULT, Ogre::TEX_TYPE_2D, static_cast<Ogre::uint>(width),
      static_cast<Ogre::uint>(height), 0, format, Ogre::TU_RENDERTARGET, nullptr, false,
      static_cast<Ogre::uint>(samples));
  Target().addViewport(&standIn);
}

WorldRenderer::Canvas::~Canvas() {
  // The manager gives up its hold on the texture here, but whoever still has a pointer keeps it
  // alive. That is why Copy puts another picture into its unit when it is done.
  Target().removeAllViewports();
  Ogre::TextureManager::getSingleton().remove(_texture);
}

WorldRenderer::WorldRenderer(Ogre::SceneManager& scene, Ogre::Camera& standIn, Uploader upload)
    : _scene(scene),
      _system(*Ogre::Root::getSingleton().getRenderSystem()),
      _standIn(standIn),
      _upload(std::move(upload)),
      _quads(kSpriteLayout),
      _wholeScreen(kSpriteLayout),
      _band(MakeBand()) {
  Device::SetGraphicsCard(NameOfCard(_system));
  // Has to follow the line above, which tells Device the shortened name that IsSoftware knows.
  WorldSettings::Recommend(IsSoftware(Device::GraphicsCard()) ? WorldQuality::Low : WorldQuality::High);
  // Covers the screen from -1 to 1. The v of the lower corners is 1 and that of the upper ones 0,
  // as a picture's first row is at the top.
  const std::array<SpriteVertex, 4> corners{
      {{{-1, -1, 0}, {0, 1}, {}}, {{-1, 1, 0}, {0, 0}, {}}, {{1, 1, 0}, {1, 0}, {}}, {{1, -1, 0}, {1, 1}, {}}}};
  _wholeScreen.Set(std::span<const SpriteVertex>(corners));
  // Otherwise _samples stays 0, and the canvases for smooth drawing have a single sample per
  // pixel.
  if (CanDrawOn(Ogre::PF_BYTE_RGBA, kSamples)) _samples = kSamples;
  _canCastShadows = CanDrawOn(Ogre::PF_DEPTH16, 0);
}

WorldRenderer::~WorldRenderer() {
  // The library's manager holds these materials as well, so emptying the map alone would leave
  // their units clinging to the shadow maps and pictures.
  for (const auto& [key, program] : _programs) program->getTechnique(0)->getPass(0)->removeAllTextureUnitStates();
}

// Some drivers have fewer samples, and the library then finds no depth for them. Others draw no depth without colours.
bool WorldRenderer::CanDrawOn(Ogre::PixelFormat format, int samples) {
  try {
    const Canvas smallest(_standIn, 1, 1, format, samples);
    // Making the texture is not enough of a test: only turning to it makes the library look for a
    // depth buffer and put the whole together, which is where it throws.
    _system._setViewport(smallest.Target().getViewport(0));
    return true;
  } catch (const Ogre::Exception&) {
    return false;
  }
}

bool WorldRenderer::DrawFrame(Ogre::RenderTarget& target, const Camera* main) {
  _drawCount = 0;
  // The copies on the card go with their meshes, and the canvases below with the textures that
  // they stand for.
  std::erase_if(_meshes, [](const auto& one) { return one.second.IsOrphan(); });
  std::erase_if(_drawnTextures, [](const auto& one) { return !one.second.original; });
  ForgetCanvases({static_cast<int>(target.getWidth()), static_cast<int>(target.getHeight())});

  for (const auto* const camera : Camera::All())
    if (camera->TargetTexture()) DrawTexture(*camera);
  // Cameras with a texture have been drawn by now, even when there is no main one.
  if (!main) return false;
  if (WorldSettings::Quality() == WorldQuality::High)
    DrawSmoothly(*main, target);
  else
    Draw(*main, WorldSettings::Quality(), target);
  MakeNextProgram();
  return true;
}

// A window whose edge is dragged has another size in each frame. The library keeps the depth of all of them.
void WorldRenderer::ForgetCanvases(std::pair<int, int> size) {
  const auto former = std::exchange(_size, size);
  // When the main picture goes from 1280 by 720 to 1281 by 720, the canvas of the former size goes
  // at once. Any other goes when it has been idle for more than 300 frames: last used in frame
  // 100, it is dropped in frame 401.
  const auto isOver = [&](const auto& one) {
    return (one.first == former && former != size) || GameTime::FrameCount() - one.second.lastUse > kIdleFrames;
  };
  if (std::erase_if(_smoothCanvases, isOver) == 0) return;
  _system._cleanupDepthBuffers(false);
  _system._setViewport(nullptr);  // The library has turned to the other canvases, and believes it is where it was.
}

// Has to take in whatever can change the picture, or a changed frame would pass for the same one.
// Each early false means that the frame has to be drawn in any case, so what was added until then
// doesn't matter.
bool WorldRenderer::AddTo(Fingerprint& frame, const Camera* main) {
  for (const auto* const camera : Camera::All()) {
    if (!camera->TargetTexture() && camera != main) continue;
    if (!RenderPass::All().empty()) return false;
    // Has to be the quality that DrawFrame will choose for this camera, because Draw takes over a
    // picture that is marked as composed without looking at its quality.
    Compose(*camera, camera->TargetTexture() ? WorldQuality::High : WorldSettings::Quality());
    _composed = camera;
    frame.AddTexture(camera->TargetTexture().Get());
    frame.Add(camera->Projection() * camera->WorldToCamera());
    frame.Add(camera->Background);
    frame.Add(_picture.Quality());
    frame.Add(_picture.Sun());
    frame.Add(_picture.SunColor());
    frame.Add(_picture.Vertices());
    for (const auto& marks : _picture.MarksByOrder()) frame.Add(marks.bands);
    frame.AddTexture(_picture.GetFog().texture.Get());
    frame.Add(_picture.GetFog().strength);
    for (const auto& batch : _picture.Batches()) {
      if (std::ranges::any_of(batch.instances, [](const auto& one) { return one.look.tint.a > 0; })) return false;
      frame.Add(batch.mesh.Id());
      // The id stays the same when a mesh is edited, so its version has to go in too.
      frame.Add(batch.mesh->Version());
      frame.Add(batch.instances);
    }
    for (const auto& surface : _picture.Surfaces()) {
      if (MovesByItself(ProgramOf(surface.material->Shader()))) return false;
      frame.Add(surface.mesh->GetInstanceId());
      frame.Add(surface.mesh->Version());
      frame.AddMaterial(surface.material);
      frame.Add(surface.place);
      frame.Add(surface.tint);
      // The same fallbacks as in DrawSurface, so that the fingerprint tells what will be drawn.
      frame.Add(surface.renderer->Number(kProgress, -1));
      frame.Add(surface.renderer->Number(kGlow, 0));
    }
  }
  return true;
}

void WorldRenderer::Capture(const Camera& camera) {
  // The camera must have a texture. Its picture is drawn anew and then read back from the card
  // into the texture's own pixels.
  auto& texture = *camera.TargetTexture();
  DrawTexture(camera).GetTexture()->getBuffer()->blitToMemory(
      BoxOf(texture.Width(), texture.Height(), texture.Edit().data()));
}

// Makes one of those that nothing has needed yet. Compiling takes long, and several at once would hold up the frame
// that first needs them.
void WorldRenderer::MakeNextProgram() {
  // Goes by the order of the enumeration and stops short of Copy. An empty range draws nothing,
  // yet makes the library set the new pass. It counts as a draw, and at most one is made in each
  // call.
  for (auto program = WorldProgram::Lit; program < WorldProgram::Copy;
       program = static_cast<WorldProgram>(static_cast<int>(program) + 1))
    if (!_programs.contains({program, _picture.Quality()})) return Render(_wholeScreen.Range(0, 0), Use(program));
}

Ogre::TexturePtr WorldRenderer::DrawnInto(const Texture& texture) const {
  const auto found = _drawnTextures.find(texture.GetInstanceId());
  return found == _drawnTextures.end() ? nullptr : found->second.GetTexture();
}

WorldRenderer::Canvas& WorldRenderer::DrawTexture(const Camera& camera) {
  const auto texture = camera.TargetTexture();
  // Made once for each texture and found again by its id, so the size is the one that the texture
  // had the first time.
  auto& canvas =
      _drawnTextures.try_emplace(texture.Id(), _standIn, texture->Width(), texture->Height(), Ogre::PF_BYTE_RGBA)
          .first->second;
  canvas.original = texture;
  DrawSmoothly(camera, canvas.Target());
  return canvas;
}

void WorldRenderer::DrawSmoothly(const Camera& camera, Ogre::RenderTarget& target) {
  const auto width = static_cast<int>(target.getWidth());
  const auto height = static_cast<int>(target.getHeight());
  // Cameras whose targets have the same size share a canvas. They can, because each picture is
  // copied out before the next one is drawn.
  auto& canvas =
      _smoothCanvases.try_emplace({width, height}, _standIn, width, height, Ogre::PF_BYTE_RGBA, _samples).first->second;
  canvas.lastUse = GameTime::FrameCount();
  Draw(camera, WorldQuality::High, canvas.Target());
  canvas.Target().swapBuffers();  // resolves the samples, if there are any
  Copy(canvas.GetTexture(), target);
}

void WorldRenderer::Copy(const Ogre::TexturePtr& picture, Ogre::RenderTarget& target) {
  Begin(target, {0, 0, 0, 0});
  Look({});
  auto& pass = Use(WorldProgram::Copy);
  // Has to come after Use, which puts a white picture into this unit, and before Render, which
  // hands the pass to the library.
  pass.getTextureUnitState(kPictureUnit)->setTexture(picture);
  Render(_wholeScreen.Range(0, 1), pass);
  pass.getTextureUnitState(kPictureUnit)->setTexture(_upload(*Texture::White()));  // lets the picture go in its time
}

void WorldRenderer::Compose(const Camera& camera, WorldQuality quality) {
  // Where no depth can be drawn, everything is composed at low quality. So the rest of the code
  // asks the picture for its quality and not the settings, and without shadows it never looks for
  // a shadow map.
  _picture.Compose(camera, _canCastShadows ? quality : WorldQuality::Low);
}

void WorldRenderer::Draw(const Camera& camera, WorldQuality quality, Ogre::RenderTarget& target) {
  // Takes the mark away in any case, so that a picture from AddTo serves for one drawing at most,
  // and only for its own camera.
  if (std::exchange(_composed, nullptr) != &camera) Compose(camera, quality);
  // The view's direction along the ground: (0, -0.8, 0.6) becomes (0, 0, 1).
  _ahead = Normalized(Scaled(camera.GetTransform()->Forward(), {1, 0, 1}));
  // The shadow map and the picture both draw these instances, so they have to be in place before
  // either.
  for (const auto& batch : _picture.Batches())
    if (!batch.instances.empty()) CopyOf(*batch.mesh).SetInstances(batch.instances);
  _quads.Set(_picture.Vertices());
  // Comes before Begin, as it turns to another target. It also sets _toSun and _shadowTexel, which
  // Use passes on to the programs that follow.
  if (_picture.Quality() != WorldQuality::Low) DrawShadowMap();

  Begin(target, camera.Background);
  Look(camera.Projection() * camera.WorldToCamera());
  DrawPasses(camera, INT_MIN, RenderPass::kAfterOpaques);
  // Before the ground, much of which they hide.
  DrawBatches(WorldProgram::Lit, _picture.Quality() == WorldQuality::Low);
  DrawSurfaces(true);
  DrawPasses(camera, RenderPass::kAfterOpaques, RenderPass::kAfterTransparents);
  const auto markCount = DrawMarks();
  DrawSurfaces(false);
  // Four vertices make a quad, and the marks come first. With 20 vertices and 3 marks, this draws
  // quads 3 and 4.
  DrawQuads(markCount, _picture.Vertices().size() / 4);
  DrawPasses(camera, RenderPass::kAfterTransparents, INT_MAX);
}

// Its size goes in steps and its place by whole texels, so that shadows don't crawl when the camera moves.
void WorldRenderer::DrawShadowMap() {
  const int size = _picture.Quality() == WorldQuality::High ? kShadowMapSize : kSmallShadowMapSize;
  const auto& map = _shadowMaps.try_emplace(_picture.Quality(), _standIn, size, size, Ogre::PF_DEPTH16).first->second;
  const auto turn = LookRotation(-_picture.Sun()).Inverse();
  const auto [center, extents] = CastersOf(_picture, turn).value_or(Bounds());
  // Rounds up to the next quarter power of two, with a little room to spare: 10 becomes 11.2 and
  // then 11.31, and 11 becomes 13.45. Adding 1 keeps the result at 1 or more, so nothing is
  // divided by zero when no shadow is thrown.
  const auto stepped = [](float half) { return std::exp2(std::ceil(std::log2(half * 1.02f + 1) * 4) / 4); };
  const Vector3 scale{1 / stepped(extents.x), 1 / stepped(extents.y), 1 / stepped(extents.z + 10)};
  // The map reaches from -1 to 1, so a unit has half its texels: 1024 for a size of 2048.
  const auto texels = static_cast<float>(size) / 2;
  const auto snapped = [texels](float at) { return std::round(at * texels) / texels; };
  const auto middle = Scaled(center, scale);
  // Only x and y are snapped, since z is depth and moves no texel.
  const auto toSun = Matrix4::FromPlacement({-snapped(middle.x), -snapped(middle.y), -middle.z}, {}, scale) *
                     Matrix4::FromPlacement({}, turn, kVectorOne);
  // For reading the map. When it is drawn, Look below turns the plain matrix as its target needs.
  _toSun = UpsideDown(toSun);
  // The larger half of the box divided by the texels in it: 11.31 over 1024 is about 0.011. At the
  // large size, 38.05 still counts as fine, and the next step, 45.25, as coarse.
  _shadowTexel = 1 / std::min(scale.x, scale.y) / texels;

  Begin(map.Target(), {});
  Look(toSun);
  DrawBatches(WorldProgram::Caster, _shadowTexel > kTexelOfFineShadows);
}

void WorldRenderer::DrawBatches(WorldProgram program, bool isCoarse) {
  auto& pass = Use(program);
  for (const auto& batch : _picture.Batches())
    if (!batch.instances.empty() && (batch.castsShadow || program != WorldProgram::Caster))
      Render(CopyOf(*batch.mesh).Instanced(isCoarse), pass);
}

// What is opaque goes from front to back, so that no hidden pixel is shaded.
void WorldRenderer::DrawSurfaces(bool areOpaque) {
  const auto surfaces = _picture.Surfaces();
  const WorldPicture::Surface* last = nullptr;
  for (std::size_t i = 0; i < surfaces.size(); ++i) {
    // The list is walked from its end for opaque surfaces and from its start for the others, which
    // have to blend over what lies behind them.
    const auto& surface = surfaces[areOpaque ? surfaces.size() - 1 - i : i];
    if (WorldShaders::IsOpaque(surface.material->Shader()) != areOpaque || OwnPassOf(surface)) continue;
    // With the same material and place, DrawSurface would set the same constants again, so the
    // pass stays as it is. That works only for opaque ones, as the others also have a tint and
    // numbers of their own. Nothing in this loop may call Use in between.
    if (areOpaque && last && last->material == surface.material && last->place == surface.place)
      Render(OnceOf(surface), *_passInUse);  // another tile of the same land
    else
      DrawSurface(surface, nullptr);
    last = &surface;
  }
}

void WorldRenderer::DrawPasses(const Camera& camera, int fromEvent, int untilEvent) {
  for (const auto* const pass : RenderPass::All()) {
    // The start is included and the end is not, so Draw can call this with adjoining ranges and no
    // pass is drawn twice.
    if (pass->event < fromEvent || pass->event >= untilEvent) continue;
    if (const auto& lens = pass->lens)
      Look(camera.Projection(lens->fieldOfView) * Matrix4::FromPlacement(lens->offset, {}, kVectorOne) *
           camera.WorldToCamera());
    if (const auto& stencil = pass->stencil) {
      _system.setStencilCheckEnabled(true);
      _system.setStencilBufferParams(ToOgre(stencil->compare), static_cast<Ogre::uint32>(stencil->reference), ~0u, ~0u,
                                     ToOgre(stencil->onFail), ToOgre(stencil->onDepthFail), ToOgre(stencil->onPass));
    }
    for (const auto& surface : _picture.Surfaces())
      if (OwnPassOf(surface) == pass) DrawSurface(surface, pass);
    _system.setStencilCheckEnabled(false);
    // A lens that isn't restored stays in force for whatever is drawn next, until something calls
    // Look again.
    if (pass->lens && pass->lens->isRestored) Look(camera.Projection() * camera.WorldToCamera());
  }
}

void WorldRenderer::DrawSurface(const WorldPicture::Surface& surface, const RenderPass* renderPass) {
  // A pass can replace the material, but place, tint, progress and glow still come from the
  // surface and its renderer.
  const auto& material = renderPass && renderPass->overrideMaterial ? *renderPass->overrideMaterial : *surface.material;
  const auto program = ProgramOf(material.Shader());
  const auto textureName = TextureNameOf(material);
  auto& pass = Use(program, material.Get<Ref<Texture>>(textureName));
  Set(pass, "place", surface.place);

  if (program == WorldProgram::Overlay) {
    const auto color = material.Get<Color>(kColor);
    // Fading scales the colour's own alpha: 0.5 at a fade of 0.5 gives 0.25.
    Set(pass, "tint", WithAlpha(color, color.a * Clamp01(material.Get<float>(kFade))));
    Set(pass, "progress", material.Get<float>(kProgress));
  } else if (!IsOpaque(program)) {
    const auto scale = material.TextureScale(textureName);
    const auto offset = material.TextureOffset(textureName);
    Set(pass, "tint", surface.tint);
    // Only the fraction of the offset counts where a picture repeats: 2.25 becomes 0.25. This
    // keeps the numbers small, and so exact, however long a picture has been scrolling.
    Set(pass, "tiling", Vector4{scale.x, scale.y, Repeat(offset.x, 1), Repeat(offset.y, 1)});
    Set(pass, "bend", material.Get<Vector4>(kPosition));
    Set(pass, "progress", surface.renderer->Number(kProgress, -1));
    Set(pass, "glow", surface.renderer->Number(kGlow, 0));
    // The later value wins, so the material's own go last, over the globals and over what is set
    // above.
    SetAll(pass, Material::Globals());
    SetAll(pass, material.Values());
  }
  // Surfaces with the same program share one pass, so the depth has to be set for each of them, or
  // it would keep what the one before had asked for.
  const auto depth =
      renderPass && renderPass->depth ? *renderPass->depth : RenderPass::Depth{.writes = IsOpaque(program)};
  pass.setDepthFunction(ToOgre(depth.compare));
  pass.setDepthWriteEnabled(depth.writes);
  Render(OnceOf(surface), pass);
}

Ogre::RenderOperation WorldRenderer::OnceOf(const WorldPicture::Surface& surface) {
  return CopyOf(*surface.mesh).Once(_picture.Quality() == WorldQuality::Low);
}

// Returns how many of the quads are marks.
std::size_t WorldRenderer::DrawMarks() {
  // Quads are gathered until an order has bands, which must lie over its quads and under those of
  // later orders. With 2 quads, then 3 and a band, then 1, it draws quads 0 to 4, the band, and
  // quad 5, and returns 6.
  std::size_t first = 0;
  std::size_t end = 0;
  for (const auto& [order, quads, bands] : _picture.MarksByOrder()) {
    end += quads.size() / 4;
    if (bands.empty()) continue;
    DrawQuads(std::exchange(first, end), end);
    auto& band = CopyOf(*_band);
    band.SetInstances(bands);
    Render(band.Instanced(false), Use(WorldProgram::Band, SpriteSheet::Picture()));
  }
  DrawQuads(first, end);
  return end;
}

void WorldRenderer::DrawQuads(std::size_t first, std::size_t end) {
  // An empty range leaves the pass alone too.
  if (first < end) Render(_quads.Range(first, end), Use(WorldProgram::Sprite, SpriteSheet::Picture()));
}

void WorldRenderer::Begin(Ogre::RenderTarget& target, const Color& background) {
  _viewport = target.getViewport(0);
  _system._setViewport(_viewport);
  const auto [r, g, b, a] = background;
  // Colours are multiplied by their alpha, as the blending in PassOf expects: (1, 0.5, 0) at 0.5
  // is cleared to (0.5, 0.25, 0, 0.5).
  _system.clearFrameBuffer(Ogre::FBT_COLOUR | Ogre::FBT_DEPTH | Ogre::FBT_STENCIL,
                           Ogre::ColourValue(r * a, g * a, b * a, a));
}

void WorldRenderer::Look(const Matrix4& toScreen) {
  // Needs the viewport that Begin has set. Programs get the matrix with the next Use, not at once.
  _toScreen = _viewport->getTarget()->requiresTextureFlipping() ? UpsideDown(toScreen) : toScreen;
}

// Gives the program all that holds for the whole picture.
Ogre::Pass& WorldRenderer::Use(WorldProgram program, Ref<Texture> picture) {
  auto& pass = PassOf(program);
  const auto& fog = _picture.GetFog();
  // An area without a size counts as no fog, which also keeps the division below from being one by
  // zero.
  const bool hasFog = fog.texture && fog.area.width > 0 && fog.area.height > 0;
  pass.getTextureUnitState(kPictureUnit)->setTexture(_upload(picture ? *picture : *Texture::White()));
  pass.getTextureUnitState(kFogUnit)->setTexture(_upload(hasFog ? *fog.texture : *Texture::White()));
  Set(pass, "fogArea", hasFog ? Vector4{fog.area.x, fog.area.y, 1 / fog.area.width, 1 / fog.area.height} : Vector4());
  Set(pass, "fogStrength", hasFog ? fog.strength : 0.0f);
  Set(pass, "toScreen", _toScreen);
  Set(pass, "toSun", _toSun);
  Set(pass, "eye", _picture.Eye());
  Set(pass, "ahead", _ahead);
  Set(pass, "sun", _picture.Sun());
  Set(pass, "sunColor", _picture.SunColor());
  Set(pass, "shadowOffset", _shadowTexel * 1.5f);
  // Whole steps of 1/4096 stay exact however long the game runs, where a float would grow coarse.
  // The detour by 64 bits lets the number wrap round when it no longer fits an int, instead of
  // being undefined.
  Set(pass, "time", static_cast<int>(static_cast<std::int64_t>(GameTime::Now() * 4096)));
  // Makes the next Render set the pass again, even if it is the same one, as its constants and
  // pictures have changed.
  _passInUse = nullptr;
  return pass;
}

Ogre::Pass& WorldRenderer::PassOf(WorldProgram program) {
  // Each quality has programs of its own, because the sources and the shadow map differ. The name
  // below contains both parts, as the library wants it to be unique.
  auto& material = _programs[{program, _picture.Quality()}];
  if (material) return *material->getTechnique(0)->getPass(0);

  const bool readsShadows =
      _picture.Quality() != WorldQuality::Low && program != WorldProgram::Caster && program != WorldProgram::Copy;
  const auto name = Format("World {0} {1}", ToString(program), ToString(_picture.Quality()));
  const auto sources = WorldSources::Of(program, readsShadows);
  material = Ogre::MaterialManager::getSingleton().create(name, Ogre::RGN_DEFAULT);
  auto& pass = *material->getTechnique(0)->getPass(0);
  pass.setVertexProgram(MakeProgram(name + " vertices", Ogre::GPT_VERTEX_PROGRAM, sources.vertices)->getName());
  pass.setFragmentProgram(MakeProgram(name + " fragments", Ogre::GPT_FRAGMENT_PROGRAM, sources.fragments)->getName());
  // Has to come before the first Set, which writes every constant to both programs.
  pass.getVertexProgramParameters()->setIgnoreMissingParams(true);
  pass.getFragmentProgramParameters()->setIgnoreMissingParams(true);

  const bool isClosed = IsOpaque(program) || program == WorldProgram::Overlay;
  pass.setCullingMode(isClosed ? Ogre::CULL_ANTICLOCKWISE : Ogre::CULL_NONE);  // the scene's axes are left-handed
  pass.setDepthWriteEnabled(IsOpaque(program));
  pass.setDepthCheckEnabled(program != WorldProgram::Copy);
  // Negative numbers push the depth away from the sun, so that a lit surface doesn't throw a
  // shadow on itself through rounding.
  if (program == WorldProgram::Caster) pass.setDepthBias(-2, -1.5f);
  if (!IsOpaque(program) && program != WorldProgram::Copy)
    pass.setSceneBlending(Ogre::SBF_ONE, Ogre::SBF_ONE_MINUS_SOURCE_ALPHA);

  const bool repeats = program == WorldProgram::Unlit || program == WorldProgram::Clouds;
  // Units are numbered as they are created, so this order has to be that of Unit. The shadow unit
  // comes last, and leaving it out doesn't shift the others.
  for (const auto index : {kPictureUnit, kFogUnit, kShadowUnit}) {
    if (index == kShadowUnit && !readsShadows) continue;
    auto* const unit = pass.createTextureUnitState();
    unit->setTextureAddressingMode(index == kPictureUnit && repeats ? Ogre::TAM_WRAP : Ogre::TAM_CLAMP);
    unit->setTextureFiltering(Ogre::FO_LINEAR, Ogre::FO_LINEAR, Ogre::FO_NONE);
    // The map must exist by now, or at() throws. It does, because Draw makes the shadow map of
    // this quality before it uses a program that reads one.
    unit->setTexture(index == kShadowUnit ? _shadowMaps.at(_picture.Quality()).GetTexture()
                                          : _upload(*Texture::White()));
    if (index != kShadowUnit) continue;
    // The card compares the depths itself and returns how much of the spot is lit, not the depth
    // that is stored.
    unit->setTextureCompareEnabled(true);
    unit->setTextureCompareFunction(Ogre::CMPF_LESS_EQUAL);
  }
  Set(pass, "picture", int{kPictureUnit});
  Set(pass, "fog", int{kFogUnit});
  Set(pass, "shadows", int{kShadowUnit});
  material->load();
  return pass;
}

// Only the first draw after Use sets the pass.
void WorldRenderer::Render(const Ogre::RenderOperation& operation, Ogre::Pass& pass) {
  ++_drawCount;
  // Constants that change after this reach the card only after another Use, as they are bound only
  // here.
  if (std::exchange(_passInUse, &pass) != &pass) {
    _scene._setPass(&pass);
    _system.bindGpuProgramParameters(Ogre::GPT_VERTEX_PROGRAM, pass.getVertexProgramParameters(), Ogre::GPV_ALL);
    _system.bindGpuProgramParameters(Ogre::GPT_FRAGMENT_PROGRAM, pass.getFragmentProgramParameters(), Ogre::GPV_ALL);
  }
  _system._render(operation);
}

// Copies the mesh to the card the first time it is asked for and finds it by its id from then on.
// The entry lasts until DrawFrame finds it orphaned.
CardMesh& WorldRenderer::CopyOf(Mesh& mesh) { return _meshes.try_emplace(mesh.GetInstanceId(), mesh).first->second; }

}  // namespace game
