// Draws what cameras see. Only for this folder's files.
#pragma once

#include <Ogre.h>

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <unordered_map>
#include <utility>

#include "platform/picture/card_meshes.h"
#include "platform/picture/fingerprint.h"
#include "platform/picture/world_shaders.h"
#include "platform/world/render_pass.h"

namespace game {

class WorldRenderer {
 public:
  using Uploader = std::function<Ogre::TexturePtr(Texture&)>;

  // The library's camera only stands in where its viewports need one.
  WorldRenderer(Ogre::SceneManager& scene, Ogre::Camera& standIn, Uploader upload);
  ~WorldRenderer();

  // Draws the cameras that have a texture, then the main camera into the target. Returns false when that is null and
  // the target is left alone.
  bool DrawFrame(Ogre::RenderTarget& target, const Camera* main);
  // Adds all that DrawFrame would show. Returns false when that moves by itself. Either DrawFrame or Skip follows at
  // once.
  bool AddTo(Fingerprint& frame, const Camera* main);
  void Skip() { _composed = nullptr; }
  void Capture(const Camera& camera);
  // Fills the target with the picture, whatever the size of either.
  void Copy(const Ogre::TexturePtr& picture, Ogre::RenderTarget& target);
  Ogre::TexturePtr DrawnInto(const Texture& texture) const;  // null unless a camera has drawn into it

  int DrawCount() const { return _drawCount; }  // of the last frame

 private:
  // A texture that can be drawn into, for as long as this lives.
  class Canvas {
   public:
    Canvas(Ogre::Camera& standIn, int width, int height, Ogre::PixelFormat format, int samples = 0);
    Canvas(const Canvas&) = delete;
    ~Canvas();

    const Ogre::TexturePtr& GetTexture() const { return _texture; }
    Ogre::RenderTarget& Target() const { return *_texture->getBuffer()->getRenderTarget(); }

    Ref<Texture> original;     // that it stands for, if any
    std::int64_t lastUse = 0;  // the frame

   private:
    Ogre::TexturePtr _texture;
  };

  void ForgetCanvases(std::pair<int, int> size);
  bool CanDrawOn(Ogre::PixelFormat format, int samples);
  Canvas& DrawTexture(const Camera& camera);
  void DrawSmoothly(const Camera& camera, Ogre::RenderTarget& target);
  void Compose(const Camera& camera, WorldQuality quality);
  void Draw(const Camera& camera, WorldQuality quality, Ogre::RenderTarget& target);
  void DrawShadowMap();
  void DrawBatches(WorldProgram program, bool isCoarse);
  void DrawSurfaces(bool areOpaque);
  void DrawPasses(const Camera& camera, int fromEvent, int untilEvent);
  void DrawSurface(const WorldPicture::Surface& surface, const RenderPass* renderPass);
  std::size_t DrawMarks();
  void DrawQuads(std::size_t first, std::size_t end);

  void Begin(Ogre::RenderTarget& target, const Color& background);
  void Look(const Matrix4& toScreen);
  Ogre::Pass& Use(WorldProgram program, Ref<Texture> picture = {});
  Ogre::Pass& PassOf(WorldProgram program);
  void MakeNextProgram();
  void Render(const Ogre::RenderOperation& operation, Ogre::Pass& pass);
  Ogre::RenderOperation OnceOf(const WorldPicture::Surface& surface);
  CardMesh& CopyOf(Mesh& mesh);

  Ogre::SceneManager& _scene;
  Ogre::RenderSystem& _system;
  Ogre::Camera& _standIn;
  const Uploader _upload;

  WorldPicture _picture;
  const Camera* _composed = nullptr;  // whose picture that is, while nothing can have changed since
  std::unordered_map<InstanceId, CardMesh> _meshes;
  CardQuads _quads;
  CardQuads _wholeScreen;
  const std::shared_ptr<Mesh> _band;
  std::map<std::pair<WorldProgram, WorldQuality>, Ogre::MaterialPtr> _programs;
  std::map<WorldQuality, Canvas> _shadowMaps;
  std::map<std::pair<int, int>, Canvas> _smoothCanvases;  // by their size
  std::unordered_map<InstanceId, Canvas> _drawnTextures;

  int _samples = 0;  // of a pixel that is drawn smoothly
  bool _canCastShadows = false;
  Ogre::Viewport* _viewport = nullptr;
  Ogre::Pass* _passInUse = nullptr;
  Matrix4 _toScreen;
  Matrix4 _toSun;
  Vector3 _ahead;
  float _shadowTexel = 0;  // in metres
  int _drawCount = 0;
  std::pair<int, int> _size;  // of the main camera's picture
};

}  // namespace game
