/*
 * Draws the game's picture into an X window through OGRE: the world first, then the interface's
 * quads over it in the order of their ranges. Draw() first reduces what would be shown to a
 * fingerprint and leaves the window alone if that has not changed; otherwise the picture goes
 * straight to the window, or through a texture if the sizes differ. Textures are copied to the
 * card when a drawing first needs them and again when their version has moved on. What was learned
 * while copying them later decides whether the world is hidden and need not be drawn.
 */
#include "platform/picture/renderer.h"

#include <algorithm>
#include <cstddef>
#include <span>

#include "platform/core/errors.h"
#include "platform/logging/console.h"
#include "platform/picture/card.h"
#include "platform/picture/card_meshes.h"
#include "platform/picture/fingerprint.h"
#include "platform/picture/shaders.h"
#include "platform/picture/world_renderer.h"
#include "platform/ui/picture.h"
#include "platform/ui/screen.h"
#include "platform/world/camera.h"

namespace game {
namespace {

const Ogre::String kGroup = Ogre::RGN_DEFAULT;
// Units 1 to 3 of a pass with a material; unit 0 is for the texture of the range being drawn.
constexpr std::size_t kTexturesOfMaterials = 3;

// The library's exceptions may not outlive it.
template <class Function>
auto Translated(Function function) {
  try {
    return function();
  } catch (const Ogre::Exception& error) {
    throw InvalidOperationException(error.getDescription());
  }
}

// A color mask of 0 would write nothing, so such a range can be left out. No material, or one
// without the property, counts as seen.
bool IsSeen(const Material* material) {
  static const PropertyId kColorMask("_ColorMask");
  return !material || !material->Values().contains(kColorMask) || material->Get<int>(kColorMask) != 0;
}

// Whether every pixel of the screen lies in the quad, and only its texture may let something through.
bool FillsScreen(std::span<const UIVertex> quad) {
  const auto size = Screen::Size();
  // Half a pixel of slack on each edge: on a screen 1280 by 720, a vertex at (0.3, 719.6) still
  // reaches the corner (0, 720), because 0.3 <= 0.5 and 719.6 >= 719.5.
  const auto reaches = [](float at, float edge) { return edge == 0 ? at <= 0.5f : at >= edge - 0.5f; };
  const Vector2 corners[] = {{0, 0}, {0, size.y}, size, {size.x, 0}};
  return std::ranges::all_of(corners, [&](Vector2 corner) {
    return std::ranges::any_of(quad, [&](const UIVertex& vertex) {
      return vertex.color.a == 255 && reaches(vertex.position.x, corner.x) && reaches(vertex.position.y, corner.y);
    });
  });
}

// Such a material changes the picture with no change of version or value, so a fingerprint could
// not tell its frames apart.
bool MovesByItself(const Material& material) {
  static const PropertyId kVelocity("_Velocity");
  return material.HasKeyword("ANIM_LAYER") && material.Get<float>(kVelocity) != 0;
}

}  // namespace

// Owns the library's log manager and passes warnings on to the console. It has to exist before the
// root, which would otherwise make a manager of its own; hence _log is declared before _root. The
// log it creates is the default one and writes no file.
struct Renderer::Log : Ogre::LogListener {
  Log() { manager.createLog("", true, false, true)->addListener(this); }
  void messageLogged(const Ogre::String& message, Ogre::LogMessageLevel level, bool /*maskDebug*/,
                     const Ogre::String& /*logName*/, bool& /*skipThisMessage*/) override {
    // Programs are validated before their textures have units, and some drivers say so.
    if (level >= Ogre::LML_WARNING && message.find("GLSL validation result") == message.npos)
      Console::Warning("{0}", message);
  }

  Ogre::LogManager manager;
};

// The name must be free in the group, or the library throws. Only a usage with automatic mipmaps
// gets the full chain of them.
Renderer::CardTexture::CardTexture(const std::string& name, int width, int height, int usage)
    : texture(Ogre::TextureManager::getSingleton().createManual(
          name, kGroup, Ogre::TEX_TYPE_2D, static_cast<Ogre::uint>(width), static_cast<Ogre::uint>(height),
          usage & Ogre::TU_AUTOMIPMAP ? static_cast<int>(Ogre::MIP_UNLIMITED) : 0, Ogre::PF_BYTE_RGBA, usage)),
      size(static_cast<float>(width), static_cast<float>(height)) {}

// Removing it from the manager frees the name for the next texture; the pixels last until the last
// pointer to them is gone.
Renderer::CardTexture::~CardTexture() { Ogre::TextureManager::getSingleton().remove(texture); }

// The instance id serves as a name that no other copy has. The version stays 0 until Upload() has
// sent the pixels.
Renderer::Copy::Copy(Texture& original)
    : original(&original),
      card(std::to_string(original.GetInstanceId()), original.Width(), original.Height(),
           original.UsesMipmaps ? Ogre::TU_DEFAULT : Ogre::TU_DYNAMIC_WRITE_ONLY) {}

// The empty names keep the library from reading plugin or configuration files, so the render
// system is loaded and chosen by hand.
Renderer::Renderer(unsigned long window, int width, int height) : _log(std::make_unique<Log>()), _root("", "", "") {
  Translated([&] {
    _root.loadPlugin(OGRE_PLUGINS "/RenderSystem_GL3Plus");
    _root.setRenderSystem(_root.getAvailableRenderers().front());
    _root.initialise(false);
    const Ogre::NameValuePairList options{{"parentWindowHandle", std::to_string(window)}, {"vsync", "true"}};
    try {
      _window = _root.createRenderWindow("Window", static_cast<unsigned>(width), static_cast<unsigned>(height), false,
                                         &options);
    } catch (const Ogre::Exception&) {
      _root.getRenderSystem()->detachRenderTarget("Window");  // or the library crashes as it ends
      throw;
    }
    _scene = _root.createSceneManager();
    _camera = _scene->createCamera("Camera");
    _scene->getRootSceneNode()->createChildSceneNode()->attachObject(_camera);
    // Draw() asks a target for its viewport 0, so every target needs one before it is drawn to, as
    // do the textures in DrawWindow() and Capture().
    _window->addViewport(_camera);

    using Layout = std::initializer_list<CardQuads::Element>;
    _plain =
        std::make_unique<CardQuads>(Layout{{offsetof(UIVertex, position), Ogre::VET_FLOAT2, Ogre::VES_POSITION},
                                           {offsetof(UIVertex, uv), Ogre::VET_FLOAT2, Ogre::VES_TEXTURE_COORDINATES},
                                           {offsetof(UIVertex, color), Ogre::VET_UBYTE4_NORM, Ogre::VES_DIFFUSE}});
    // A layered vertex is a whole UIVertex with a UILayers right behind it, which is why the
    // offsets of uv1 and uv2 start at sizeof(UIVertex).
    _layered = std::make_unique<CardQuads>(
        Layout{{offsetof(UIVertex, position), Ogre::VET_FLOAT2, Ogre::VES_POSITION},
               {offsetof(UIVertex, color), Ogre::VET_UBYTE4_NORM, Ogre::VES_DIFFUSE},
               {offsetof(UIVertex, uv), Ogre::VET_FLOAT2, Ogre::VES_TEXTURE_COORDINATES, 0},
               {sizeof(UIVertex) + offsetof(UILayers, uv1), Ogre::VET_FLOAT2, Ogre::VES_TEXTURE_COORDINATES, 1},
               {sizeof(UIVertex) + offsetof(UILayers, uv2), Ogre::VET_FLOAT2, Ogre::VES_TEXTURE_COORDINATES, 2}});
    // PassFor() refers to this program by name, so it has to exist before the first pass is made.
    // DrawInterface() renders with identity world and view matrices, which leaves just its
    // projection in this constant.
    MakeProgram("Vertices", Ogre::GPT_VERTEX_PROGRAM, Shaders::ForVertices())
        ->getDefaultParameters()
        ->setNamedAutoConstant("projection", Ogre::GpuProgramParameters::ACT_WORLDVIEWPROJ_MATRIX);
    _world = std::make_unique<WorldRenderer>(*_scene, *_camera, [this](Texture& texture) { return Upload(texture); });
  });
  // Comes last, when nothing can fail any more: if the constructor threw, the destructor would not
  // run, and the handler would keep a dangling pointer.
  Camera::SetCapture([this](Camera& camera) { Translated([&] { _world->Capture(camera); }); });
}

Renderer::~Renderer() { Camera::SetCapture(nullptr); }

int Renderer::WorldDrawCount() const { return _world->DrawCount(); }

void Renderer::Resize(int width, int height) {
  _windowSize = {static_cast<float>(width), static_cast<float>(height)};
  Translated([&] {
    _window->resize(static_cast<unsigned>(width), static_cast<unsigned>(height));
    _window->windowMovedOrResized();  // now it knows
  });
}

unsigned long Renderer::Canvas() const {
  unsigned long canvas = 0;
  _window->getCustomAttribute("WINDOW", &canvas);
  return canvas;
}

void Renderer::SetVSync(bool hasVSync) {
  Translated([&] { _window->setVSyncEnabled(hasVSync); });
}

bool Renderer::Draw() {
  // SDL tells of a new size before the window manager has given it, and the library then finds the old one.
  if (_windowSize != Vector2{static_cast<float>(_window->getWidth()), static_cast<float>(_window->getHeight())}) {
    Resize(static_cast<int>(_windowSize.x), static_cast<int>(_windowSize.y));
    // The fingerprint knows nothing of the window's size, so an unchanged frame would otherwise be
    // skipped. Until the sizes agree, each call tries again and draws.
    DrawAnew();
  }
  const auto* const camera = VisibleCamera();
  const auto fingerprint = TakeFingerprint(camera);
  // After a change of the interface, the first frame yields 0 and is drawn, the second yields some
  // value that differs from 0 and is drawn too, and the third can be skipped if nothing else
  // changes.
  if (std::exchange(_fingerprint, fingerprint) == fingerprint && fingerprint != 0) {
    _world->Skip();
    return false;
  }
  Translated([&] {
    DrawWindow(camera);
    _window->swapBuffers();
  });
  return true;
}

// With a screen of 1280 by 720 in a window of 1920 by 1080, the picture is drawn at 1280 by 720
// into a texture, which is then copied over the whole window. The texture is kept between frames
// until the screen's size changes or fits the window.
void Renderer::DrawWindow(const Camera* camera) {
  const auto size = Screen::Size();
  if (size == _windowSize) {
    _stretched = nullptr;
    return Draw(*_window, camera);
  }
  const auto width = static_cast<int>(size.x);
  const auto height = static_cast<int>(size.y);
  if (!_stretched || _stretched->size != size) {
    _stretched = nullptr;  // before there is another one of its name
    _stretched = std::make_unique<CardTexture>("Stretched", width, height, Ogre::TU_RENDERTARGET);
    _stretched->texture->getBuffer()->getRenderTarget()->addViewport(_camera);
  }
  Draw(*_stretched->texture->getBuffer()->getRenderTarget(), camera);
  _world->Copy(_stretched->texture, *_window);
}

std::size_t Renderer::TakeFingerprint(const Camera* camera) {
  // The new vertices are not on the card yet; UploadVertices() sends them and brings _version up
  // to date while drawing.
  if (_version != UIPicture::Version()) return 0;
  Fingerprint frame;
  // Capture() may upload new vertices between two frames. With the version included, the window
  // still gets them.
  frame.Add(_version);
  for (const auto& range : UIPicture::Ranges()) {
    const auto* const material = range.material.Get();
    if (material && MovesByItself(*material)) return 0;
    frame.AddTexture(range.texture.Get());
    frame.AddMaterial(material);
  }
  return _world->AddTo(frame, camera) ? frame.Value() : 0;
}

const Camera* Renderer::VisibleCamera() const {
  const bool isHidden = std::ranges::any_of(UIPicture::Ranges(), [this](const UIPicture::Range& range) {
    // Relies on what the last Upload() found out, so a texture not yet copied hides nothing, and
    // the world is drawn for that frame.
    const auto copy = _copies.find(range.texture.Id());
    if (range.IsLayered() || copy == _copies.end() || !copy->second.isOpaque) return false;
    // Goes quad by quad: a range from 8 to 16 tests vertices 8 to 11, then 12 to 15, and ends at
    // 16 if neither fills the screen.
    auto first = range.first;
    while (first < range.end && !FillsScreen(std::span(UIPicture::Vertices()).subspan(first, 4))) first += 4;
    return first < range.end;
  });
  return isHidden ? nullptr : Camera::Main().Get();
}

// Draws the picture again into a texture of its own and reads that back, so neither the window nor
// its fingerprint is touched. The texture goes at the end of the call, which frees its name for
// the next one.
std::shared_ptr<Texture> Renderer::Capture() {
  return Translated([&] {
    const auto width = static_cast<int>(Screen::Size().x);
    const auto height = static_cast<int>(Screen::Size().y);
    const CardTexture card("Capture", width, height, Ogre::TU_RENDERTARGET);
    auto& target = *card.texture->getBuffer()->getRenderTarget();
    target.addViewport(_camera);
    Draw(target, VisibleCamera());
    auto picture = New<Texture>("Screen", width, height);
    const auto box = BoxOf(width, height, picture->Edit().data());
    target.copyContentsToMemory(box, box);
    return picture;
  });
}

void Renderer::Draw(Ogre::RenderTarget& target, const Camera* camera) {
  // Frames are not run by the library's own loop, so its listeners have to be told of start and
  // end by hand.
  _root._fireFrameStarted();
  if (!_world->DrawFrame(target, camera)) target.update(false);  // which clears it
  UploadVertices();
  DrawInterface(target.getViewport(0));
  // Drops the copies of textures that no longer exist, or their memory on the card would never be
  // given back.
  std::erase_if(_copies, [](const auto& one) { return !one.second.original; });
  _root._fireFrameEnded();
}

void Renderer::DrawInterface(Ogre::Viewport* viewport) {
  auto& system = *_root.getRenderSystem();
  const auto size = Screen::Size();
  // Maps pixels to the range from -1 to 1 with the origin at the bottom left: at 1280 by 720,
  // (640, 720) becomes (0, 1).
  const Ogre::Matrix4 projection(2 / size.x, 0, 0, -1, 0, 2 / size.y, 0, -1, 0, 0, 1, 0, 0, 0, 0, 1);
  bool isPlainPassSet = false;
  for (const auto& range : UIPicture::Ranges()) {
    auto* const texture = range.texture.Get();
    const auto* const material = range.material.Get();
    if (!texture || !IsSeen(material)) continue;  // a texture may have gone since
    // Ranges count vertices, CardQuads counts quads: 8 to 16 becomes 2 to 4.
    auto operation = (range.IsLayered() ? *_layered : *_plain).Range(range.first / 4, range.end / 4);
    auto& pass = PassFor(material);
    auto& unit = *pass.getTextureUnitState(0);
    unit.setTexture(Upload(*texture));
    // True only if the last range drawn had no material and this one has none either. For plain,
    // plain, material, plain, only the second takes the short way; the others set the whole pass.
    if (std::exchange(isPlainPassSet, !material) && !material) {  // only the texture is another one
      system._setTextureUnitSettings(0, unit);
      system._render(operation);
    } else {
      _scene->manualRender(&operation, &pass, viewport, Ogre::Affine3::IDENTITY, Ogre::Affine3::IDENTITY, projection);
    }
  }
}

void Renderer::UploadVertices() {
  if (std::exchange(_version, UIPicture::Version()) == UIPicture::Version()) return;
  _plain->Set(std::span(UIPicture::Vertices()));
  _layered->Set(std::span(UIPicture::LayeredVertices()));
}

Ogre::TexturePtr Renderer::Upload(Texture& texture) {
  // What the world renderer has drawn into is on the card already and is used directly, without a
  // copy.
  if (auto drawn = _world->DrawnInto(texture)) return drawn;
  auto& copy = _copies.try_emplace(texture.GetInstanceId(), texture).first->second;
  if (const auto before = std::exchange(copy.version, texture.Version()); before != texture.Version()) {
    const auto changed = texture.TakeChangedRows();
    // A new copy needs all rows, a known one just the changed ones: rows 10 to 14 of a texture 256
    // wide are sent as a box of 256 by 4, read from the first pixel of row 10.
    const auto [first, end] = before == 0 ? std::pair(0, texture.Height()) : changed;
    copy.card.texture->getBuffer()->blitFromMemory(
        BoxOf(texture.Width(), end - first, &texture.Pixels()[texture.IndexOf(0, first)]),
        Ogre::Box(0, static_cast<Ogre::uint32>(first), static_cast<Ogre::uint32>(texture.Width()),
                  static_cast<Ogre::uint32>(end)));
    // Looks at all pixels, since rows that have not changed may still be translucent.
    copy.isOpaque = std::ranges::all_of(texture.Pixels(), [](Color32 pixel) { return pixel.a == 255; });
  }
  return copy.card.texture;
}

// Materials with the same shader and keywords share one pass, which holds the values of the last
// one asked for. Render with it before asking for the next.
Ogre::Pass& Renderer::PassFor(const Material* material) {
  std::string name = material ? material->Shader() : "";
  if (material)
    for (const auto& keyword : material->Keywords()) name += " " + keyword;
  auto& look = _looks[name];
  if (!look) {
    MakeProgram(name + " fragments", Ogre::GPT_FRAGMENT_PROGRAM, Shaders::ForFragments(material));
    look = Ogre::MaterialManager::getSingleton().create("Interface " + name, kGroup);
    auto& pass = *look->getTechnique(0)->getPass(0);
    // Without depth, the order of the ranges alone decides what covers what.
    pass.setDepthCheckEnabled(false);
    pass.setDepthWriteEnabled(false);
    pass.setCullingMode(Ogre::CULL_NONE);
    // Alpha adds up as coverage: 0.5 over 0.5 gives 0.5 + 0.5 * 0.5 = 0.75. With the colors'
    // factors it would drop to 0.5.
    pass.setSeparateSceneBlending(Ogre::SBF_SOURCE_ALPHA, Ogre::SBF_ONE_MINUS_SOURCE_ALPHA, Ogre::SBF_ONE,
                                  Ogre::SBF_ONE_MINUS_SOURCE_ALPHA);
    pass.setVertexProgram("Vertices");
    pass.setFragmentProgram(name + " fragments");
    // SetValues() sets every value of a material by name, also those that the shader does not
    // declare, which would otherwise throw.
    pass.getFragmentProgramParameters()->setIgnoreMissingParams(true);
    for (std::size_t i = 0; i < 1 + (material ? kTexturesOfMaterials : 0); ++i) {
      auto* const unit = pass.createTextureUnitState();
      unit->setTextureAddressingMode(Ogre::TAM_CLAMP);
      unit->setTextureFiltering(Ogre::TFO_TRILINEAR);
      // White fills the units until a range or a material sets its own texture.
      unit->setTexture(Upload(*Texture::White()));
    }
    look->load();
  }
  auto& pass = *look->getTechnique(0)->getPass(0);
  if (material) SetValues(pass, *material);
  return pass;
}

void Renderer::SetValues(Ogre::Pass& pass, const Material& material) {
  auto& parameters = *pass.getFragmentProgramParameters();
  parameters.copyConstantsFrom(*pass.getFragmentProgram()->getDefaultParameters());  // another material has set others
  unsigned short unit = 0;
  // Globals come first so that a material's own value of the same name replaces them. If both are
  // textures, the global one takes unit 1 and the own one unit 2, and the constant ends up at 2.
  for (const auto* const values : {&Material::Globals(), &material.Values()}) {
    for (const auto& [property, value] : *values) {
      std::visit(SetConstant{parameters, property.Name()}, value);
      const auto* const texture = std::get_if<Ref<Texture>>(&value);
      // Empty textures take no unit, and once three are in use, further ones are left out, globals
      // included in the count.
      if (!texture || !*texture || unit == kTexturesOfMaterials) continue;
      pass.getTextureUnitState(++unit)->setTexture(Upload(**texture));
      parameters.setNamedConstant(property.Name(), static_cast<int>(unit));
    }
  }
}

}  // namespace game
