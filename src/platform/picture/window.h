// The window in which players see and use the game:
//
//   const auto window = Window::Open("Game", 1280, 720);
//   while (window->HandleEvents()) {
//     FrameLoop::RunFrame(elapsed);
//     window->Draw();
//   }
//
// While there is one, Screen::Capture takes pictures. What players and the system do comes to Screen, Mouse, Touches,
// Keyboard, TextInput, Application and Scenes.
#pragma once

#include <chrono>
#include <memory>
#include <string>

#include "platform/core/subscription.h"
#include "platform/device/display.h"
#include "platform/graphics/texture.h"
#include "platform/scene/math.h"
#include "platform/scene/ref.h"

struct SDL_Cursor;
struct SDL_Window;
union SDL_Event;

namespace game {

class Renderer;

class Window {
 public:
  // Null where there is no display, which the console says. Tells the player and throws where none can be drawn on.
  static std::unique_ptr<Window> Open(const std::string& title, int width, int height);
  // Only for pictures, of whatever size the screen is set to.
  static std::unique_ptr<Window> OpenHidden();
  // In the system's own box, until the player closes it. Whoever has clicked the game's icon sees no console.
  static void ShowFailure(const std::string& title, const std::string& text);
  ~Window();

  void SetIcon(const Texture::Picture& picture);
  // False once the player has closed it.
  bool HandleEvents();
  // Shows the frame, and waits until it is time for the next one. Returns false when there was nothing new to draw.
  bool Draw();

 private:
  Window(const std::string& title, int width, int height, bool isHidden);
  void Handle(const SDL_Event& event);
  void HandleChange(int change);
  void FitScreen();
  void FollowDisplay();
  void ConfinePointer();
  void FetchPointer();
  void FollowFields();
  void MakeRoomForFrame();
  void KeepSize() const;
  void ShowCursor();
  std::chrono::nanoseconds ShortestFrame() const;

  const bool _isHidden;
  Subscription _links;
  Subscription _copies;
  Subscription _display;
  std::shared_ptr<void> _system;
  std::shared_ptr<SDL_Window> _window;
  std::shared_ptr<SDL_Cursor> _cursor;
  Ref<Texture> _cursorPicture;
  std::unique_ptr<Renderer> _renderer;
  DisplaySettings _followed;                       // by the window, when they last changed
  Rect _place;                                     // on the desktop, from its top left
  Rect _pointerHold;                               // the place that the pointer may not leave; without a size it may
  std::chrono::steady_clock::time_point _fetched;  // when the pointer had left it all the same
  Rect _caret;                                     // of the field that was edited last, from the window's top left
  std::chrono::steady_clock::time_point _drawn;
  bool _awaitsFrame = true;
  bool _isDrafting = false;  // an input method has begun a letter that it may still change
  bool _isCutOff = false;    // by the edge of the desktop, since that has changed
  bool _isPaused = false;
  bool _isClosed = false;
  bool _isExposed = false;  // and has lost what it showed, as when a monitor comes or goes
};

}  // namespace game
