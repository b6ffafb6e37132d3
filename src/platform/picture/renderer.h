// The picture as the graphics card draws it: the battle, and the interface over it. Only for this folder's files.
#pragma once

#include <Ogre.h>

#include <cstdint>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "platform/graphics/material.h"
#include "platform/graphics/texture.h"
#include "platform/ui/mesh.h"

namespace game {

class Camera;
class CardQuads;
class WorldRenderer;

class Renderer {
 public:
  // Fills an X window of that size.
  Renderer(unsigned long window, int width, int height);
  ~Renderer();

  // The window. Where the screen has another size, its picture is stretched to fill the window.
  void Resize(int width, int height);
  void SetVSync(bool hasVSync);
  // Draws and waits for the screen, unless that shows the same already. Returns whether it has.
  bool Draw();
  unsigned long Canvas() const;          // the X window inside that one, on which it draws
  void DrawAnew() { _fingerprint = 0; }  // the next time, because the window has lost what it showed
  std::shared_ptr<Texture> Capture();    // of the screen's size, as of the frame that was made last
  int WorldDrawCount() const;            // of that frame

 private:
  // A texture on the card, for as long as this lives.
  struct CardTexture {
    CardTexture(const std::string& name, int width, int height, int usage);
    CardTexture(const CardTexture&) = delete;
    ~CardTexture();
    Ogre::TexturePtr texture;
    const Vector2 size;
  };
  struct Copy {
    explicit Copy(Texture& original);
    Ref<Texture> original;
    CardTexture card;
    std::uint32_t version = 0;
    bool isOpaque = false;
  };

  void DrawWindow(const Camera* camera);
  const Camera* VisibleCamera() const;                // the main one; null while the interface hides all that it sees
  std::size_t TakeFingerprint(const Camera* camera);  // 0 for a frame that has to be drawn in any case
  void Draw(Ogre::RenderTarget& target, const Camera* camera);
  void DrawInterface(Ogre::Viewport* viewport);
  void UploadVertices();
  Ogre::TexturePtr Upload(Texture& texture);
  Ogre::Pass& PassFor(const Material* material);
  void SetValues(Ogre::Pass& pass, const Material& material);

  struct Log;
  std::unique_ptr<Log> _log;
  Ogre::Root _root;
  Ogre::RenderWindow* _window = nullptr;
  Ogre::SceneManager* _scene = nullptr;  // stays empty: the library draws only through one
  Ogre::Camera* _camera = nullptr;

  std::unique_ptr<CardQuads> _plain;
  std::unique_ptr<CardQuads> _layered;
  std::uint64_t _version = 0;    // of the interface's picture
  std::size_t _fingerprint = 0;  // of the frame on the screen
  std::unordered_map<InstanceId, Copy> _copies;
  std::unordered_map<std::string, Ogre::MaterialPtr> _looks;  // by shader and keywords
  std::unique_ptr<WorldRenderer> _world;
  Vector2 _windowSize;
  std::unique_ptr<CardTexture> _stretched;  // the screen's picture, while the window has another size
};

}  // namespace game
