#include "platform/picture/window.h"

#include <SDL.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <csignal>
#include <cstdlib>
#include <optional>
#include <span>
#include <thread>
#include <utility>
#include <vector>

#include "platform/core/call_safely.h"
#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/core/text.h"
#include "platform/device/application.h"
#include "platform/device/clipboard.h"
#include "platform/device/display.h"
#include "platform/device/monitor.h"
#include "platform/device/stand_in_phone.h"
#include "platform/input/cursor.h"
#include "platform/input/key_letters.h"
#include "platform/input/mouse.h"
#include "platform/input/touches.h"
#include "platform/logging/console.h"
#include "platform/picture/keyboard_layout.h"
#include "platform/picture/renderer.h"
#include "platform/scene/scenes.h"
#include "platform/storage/player_prefs.h"
#include "platform/ui/input_field.h"
#include "platform/ui/keyboard.h"
#include "platform/ui/pointer.h"
#include "platform/ui/screen.h"

#include <SDL_syswm.h>  // last: it brings macros like None
#include <X11/Xatom.h>
#include <X11/extensions/scrnsaver.h>
#undef None

namespace game {
namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

void Check(bool isFine) {
  if (!isFine) throw InvalidOperationException(SDL_GetError());
}

// Both count them by their places, but for the last eight.
Key KeyOf(SDL_Scancode code) {
  constexpr int kDistance = SDL_SCANCODE_LCTRL - static_cast<int>(Key::LeftCtrl);
  if (code >= SDL_SCANCODE_LCTRL && code <= SDL_SCANCODE_RGUI) return static_cast<Key>(code - kDistance);
  return code <= SDL_SCANCODE_KP_PERIOD ? static_cast<Key>(code) : Key::None;
}

std::optional<EditKey> EditKeyOf(SDL_Keycode code) {
  switch (code) {
    case SDLK_BACKSPACE: return EditKey::Backspace;
    case SDLK_DELETE: return EditKey::Delete;
    case SDLK_LEFT: return EditKey::Left;
    case SDLK_RIGHT: return EditKey::Right;
    case SDLK_HOME: return EditKey::Home;
    case SDLK_END: return EditKey::End;
    case SDLK_RETURN:
    case SDLK_KP_ENTER: return EditKey::Submit;
    default: return std::nullopt;
  }
}

std::optional<PointerButton> ButtonOf(int number) {
  switch (number) {
    case SDL_BUTTON_LEFT: return PointerButton::Primary;
    case SDL_BUTTON_RIGHT: return PointerButton::Secondary;
    case SDL_BUTTON_MIDDLE: return PointerButton::Middle;
    default: return std::nullopt;
  }
}

// Where the layout has no Latin letters, V is the key that has it on a US keyboard.
bool IsPaste(const SDL_Keysym& key) {
  const bool isV = key.sym == SDLK_v || (key.scancode == SDL_SCANCODE_V && key.sym > SDLK_DELETE);
  return (isV && (key.mod & KMOD_CTRL)) || (key.sym == SDLK_INSERT && (key.mod & KMOD_SHIFT));
}

// A field has one line. The white space around a code is often copied with it.
void Paste() {
  const std::unique_ptr<char, decltype(&SDL_free)> copied(SDL_GetClipboardText(), &SDL_free);
  auto text = Trimmed(copied.get());
  TextInput::Type(Trimmed(TakePart(text, '\n')));
}

// What an input method had begun in the last field it types when the next one is edited.
void SetTextInput(bool isWanted) {
  if (isWanted == (SDL_IsTextInputActive() == SDL_TRUE)) return;
  if (!isWanted) return SDL_StopTextInput();
  SDL_StartTextInput();
  SDL_PumpEvents();
  SDL_FlushEvent(SDL_TEXTINPUT);
}

void HandleKeyDown(const SDL_KeyboardEvent& event) {
  const auto key = KeyOf(event.keysym.scancode);
  if (TextInput::IsWanted() && key != Key::Escape) {
    // Letters that aren't Latin come in spite of Ctrl. With Alt it is the AltGr of a remote desktop.
    if ((event.keysym.mod & KMOD_CTRL) && !(event.keysym.mod & KMOD_ALT)) SDL_FlushEvent(SDL_TEXTINPUT);
    if (IsPaste(event.keysym)) return Paste();
    if (const auto edit = EditKeyOf(event.keysym.sym)) TextInput::Press(*edit);
  } else {
    Keyboard::Press(key);
  }
}

void HandleButton(const SDL_MouseButtonEvent& event) {
  const auto button = ButtonOf(event.button);
  if (!button) return;
  event.type == SDL_MOUSEBUTTONDOWN ? Mouse::Press(*button) : Mouse::Release(*button);
}

// On a desktop one finger at a time holds the mouse's left button. SDL could do that too, but it presses where the
// pointer was before when the window manager looks at the touch first, as most do to raise the window.
void HandleFingerAsMouse(const SDL_TouchFingerEvent& event, Vector2 position) {
  static SDL_FingerID s_holder = 0;
  const bool isHeld = Mouse::IsPressed(PointerButton::Primary);
  if (event.type == SDL_FINGERDOWN) {
    if (isHeld) return;
    s_holder = event.fingerId;
    Mouse::Move(position);
    Mouse::Press();
  } else if (isHeld && event.fingerId == s_holder) {
    Mouse::Move(position);
    if (event.type != SDL_FINGERUP) return;
    Mouse::Release();
    Mouse::Leave();
  }
}

void HandleFinger(const SDL_TouchFingerEvent& event) {
  const Vector2 position{event.x * Screen::Size().x, (1 - event.y) * Screen::Size().y};
  if (Mouse::IsPresent()) return HandleFingerAsMouse(event, position);
  if (event.type == SDL_FINGERDOWN) return Touches::Press(event.fingerId, position);
  Touches::Move(event.fingerId, position);
  if (event.type == SDL_FINGERUP) Touches::Release(event.fingerId);
}

bool IsButton(const SDL_Event& event) { return event.type == SDL_MOUSEBUTTONDOWN || event.type == SDL_MOUSEBUTTONUP; }

std::optional<Vector2> s_leftFor;        // where on the desktop the pointer was when it had just left the window
std::optional<Resolution> s_newDesktop;  // all monitors together, when they have just changed
bool s_isKeyboardTaken = false;  // by the desktop, for a menu or a question above the game, of which SDL doesn't tell
bool s_isCovered = false;        // by other windows. Where the desktop composes its picture, X doesn't tell

// SDL stamps an event when a frame collects it, and misses that a touch has taken the pointer along. X tells beforehand
// when and where the button really moved.
int StampEvent(void* isExposed, SDL_Event* event) {
  static std::optional<XButtonEvent> s_button;
  if (event->type == SDL_SYSWMEVENT) {
    const auto& original = event->syswm.msg->msg.x11.event;
    if (original.type == Expose) *static_cast<bool*>(isExposed) = true;
    if (original.type == Expose || original.type == VisibilityNotify)
      s_isCovered = original.type == VisibilityNotify && original.xvisibility.state == VisibilityFullyObscured;
    if (original.type == ButtonPress || original.type == ButtonRelease) s_button = original.xbutton;
    if (original.type == LeaveNotify && original.xcrossing.mode == NotifyNormal)
      s_leftFor = {static_cast<float>(original.xcrossing.x_root), static_cast<float>(original.xcrossing.y_root)};
    if (original.type == FocusIn || original.type == FocusOut)
      s_isKeyboardTaken = original.type == FocusOut && original.xfocus.mode == NotifyGrab;
    if (original.type == ConfigureNotify && original.xconfigure.window == DefaultRootWindow(original.xany.display))
      s_newDesktop = {original.xconfigure.width, original.xconfigure.height};
    PassOnLayout(&original);
    return 0;
  }
  if (!s_button || !IsButton(*event)) return 1;
  event->button.timestamp = static_cast<Uint32>(s_button->time);
  event->button.x = s_button->x;
  event->button.y = s_button->y;
  s_button.reset();
  return 1;
}

// Only the last of several moves in a row is handled, because every move costs a hit test.
bool IsOvertaken(const SDL_Event& event) {
  SDL_Event next;
  return event.type == SDL_MOUSEMOTION && SDL_PeepEvents(&next, 1, SDL_PEEKEVENT, SDL_FIRSTEVENT, SDL_LASTEVENT) == 1 &&
         next.type == SDL_MOUSEMOTION;
}

// What a key types itself comes right behind it, and is a single sign where an input method is at work.
bool IsTypedBy(const std::vector<SDL_Event>& keys, const SDL_Event& event) {
  return event.type == SDL_TEXTINPUT && event.text.text[1] == 0 && !keys.empty() && keys.back().type == SDL_KEYDOWN;
}

// A letter to nobody yet that takes no file along.
bool IsLetter(std::string_view url) {
  constexpr std::string_view kBeginning = "mailto:?";
  if (!url.starts_with(kBeginning)) return false;
  for (auto fields = url.substr(kBeginning.size()); !fields.empty();) {
    const auto field = TakePart(fields, '&');
    if (!field.starts_with("subject=") && !field.starts_with("body=")) return false;
  }
  return true;
}

// Links come from settings and from the backend, where they may be another player's.
void OpenLink(const std::string& url) {
  const bool isPage = url.starts_with("https://") || url.starts_with("http://");
  if (!(isPage || IsLetter(url)) || SDL_OpenURL(url.c_str()) != 0) Console::Warning("Can't open {0}", url);
}

// Those of the display that the window is on, from the largest to the smallest. Its rate stays as it is.
void ListResolutions(SDL_Window* window) {
  const int display = SDL_GetWindowDisplayIndex(window);
  SDL_DisplayMode own;
  if (SDL_GetDesktopDisplayMode(display, &own) != 0) return;
  std::vector<Resolution> all;
  for (int i = 0; i < SDL_GetNumDisplayModes(display); ++i) {
    SDL_DisplayMode mode;
    if (SDL_GetDisplayMode(display, i, &mode) != 0) continue;
    if (const Resolution one{mode.w, mode.h, own.refresh_rate}; std::ranges::count(all, one) == 0) all.push_back(one);
  }
  if (!all.empty()) Display::SetResolutions(all, {own.w, own.h, own.refresh_rate});
}

// What the window manager has put around the window, together on both sides.
Resolution FrameOf(SDL_Window* window) {
  int top = 0;
  int left = 0;
  int bottom = 0;
  int right = 0;
  SDL_GetWindowBordersSize(window, &top, &left, &bottom, &right);
  return {left + right, top + bottom};
}

// With its frame it is no larger than the display, which may be another one than when the size was chosen.
void SetSize(SDL_Window* window, int width, int height) {
  const auto frame = FrameOf(window);
  if (SDL_Rect room; SDL_GetDisplayUsableBounds(SDL_GetWindowDisplayIndex(window), &room) == 0) {
    width = std::min(width, room.w - frame.width);
    height = std::min(height, room.h - frame.height);
  }
  SDL_SetWindowSize(window, width, height);
}

// Without one nobody does what SDL asks for.
bool HasWindowManager(SDL_Window* window) {
  SDL_SysWMinfo system;
  SDL_VERSION(&system.version);
  if (!SDL_GetWindowWMInfo(window, &system)) return true;
  auto* const display = system.info.x11.display;
  Atom type = 0;
  int format = 0;
  unsigned long count = 0;
  unsigned long rest = 0;
  unsigned char* manager = nullptr;
  XGetWindowProperty(display, DefaultRootWindow(display), XInternAtom(display, "_NET_SUPPORTING_WM_CHECK", False), 0, 1,
                     False, XA_WINDOW, &type, &format, &count, &rest, &manager);
  if (manager) XFree(manager);
  return count > 0;
}

// Only while the player is in the game. On a desktop without a service for it SDL tells X, and never takes that back.
void KeepScreenAwake(SDL_Window* window, bool isInGame) {
  if (isInGame) return SDL_DisableScreenSaver();
  SDL_EnableScreenSaver();
  SDL_SysWMinfo system;
  SDL_VERSION(&system.version);
  if (SDL_GetWindowWMInfo(window, &system)) XScreenSaverSuspend(system.info.x11.display, False);
}

// SDL hears of monitors that come and go, but not of what the desktop makes of the others then.
void HearOfDesktop(::Display* display) {
  XWindowAttributes desktop;
  XGetWindowAttributes(display, DefaultRootWindow(display), &desktop);
  XSelectInput(display, desktop.root, desktop.your_event_mask | StructureNotifyMask);
}

// On the desktop, from its top left.
Rect PlaceOf(SDL_Window* window) {
  SDL_Rect place;
  SDL_GetWindowPosition(window, &place.x, &place.y);
  SDL_GetWindowSize(window, &place.w, &place.h);
  return {static_cast<float>(place.x), static_cast<float>(place.y), static_cast<float>(place.w),
          static_cast<float>(place.h)};
}

bool Holds(const Resolution& desktop, const Rect& place) {
  return place.x >= 0 && place.y >= 0 && place.Max().x <= static_cast<float>(desktop.width) &&
         place.Max().y <= static_cast<float>(desktop.height);
}

void FillDisplay(SDL_Window* window) {
  SDL_Rect room;
  if (SDL_GetDisplayBounds(SDL_GetWindowDisplayIndex(window), &room) != 0) return;
  SDL_SetWindowPosition(window, room.x, room.y);
  SDL_SetWindowSize(window, room.w, room.h);
}

// Another resolution is only the picture's. The display keeps its mode: a change could fail beside a second one, and
// would outlast a game that crashes.
float PictureScale(int height) {
  const auto picture = Display::PictureResolution();
  if (picture == Display::CurrentResolution() || height == 0) return 1;
  return static_cast<float>(picture.height) / static_cast<float>(height);
}

std::shared_ptr<SDL_Surface> SurfaceOf(int width, int height, std::span<const Color32> pixels) {
  constexpr int kDepth = 32;
  return {SDL_CreateRGBSurfaceWithFormatFrom(const_cast<Color32*>(pixels.data()), width, height, kDepth,
                                             width * static_cast<int>(sizeof(Color32)), SDL_PIXELFORMAT_RGBA32),
          &SDL_FreeSurface};
}

constexpr auto kWidthKey = "ScreenWidth";
constexpr auto kHeightKey = "ScreenHeight";
constexpr auto kModeKey = "ScreenMode";
constexpr auto kVSyncKey = "VSync";

constexpr auto kShortGrab = 3s;
constexpr auto kUndrawnFrame = Clock::duration(1s) / 60;

DisplaySettings LoadDisplay() {
  const int mode = PlayerPrefs::GetInt(kModeKey, static_cast<int>(FullScreenMode::Windowed));
  return {PlayerPrefs::GetInt(kWidthKey), PlayerPrefs::GetInt(kHeightKey),
          static_cast<FullScreenMode>(std::clamp(mode, 0, static_cast<int>(FullScreenMode::Windowed))),
          PlayerPrefs::GetInt(kVSyncKey, 1) != 0};
}

void SaveDisplay(const DisplaySettings& settings) {
  PlayerPrefs::SetInt(kWidthKey, settings.width);
  PlayerPrefs::SetInt(kHeightKey, settings.height);
  PlayerPrefs::SetInt(kModeKey, static_cast<int>(settings.mode));
  PlayerPrefs::SetInt(kVSyncKey, settings.hasVSync);
  PlayerPrefs::Save();
}

bool HasXServer() {
  const bool isThere = SDL_VideoInit("x11") == 0;
  if (isThere) SDL_VideoQuit();
  return isThere;
}

}  // namespace

void Window::ShowFailure(const std::string& title, const std::string& text) {
  for (const int signal : {SIGINT, SIGTERM}) std::signal(signal, SIG_DFL);  // Nobody else listens while this waits.
  SDL_ShowSimpleMessageBox(SDL_MESSAGEBOX_ERROR, title.c_str(), text.c_str(), nullptr);
}

std::unique_ptr<Window> Window::Open(const std::string& title, int width, int height) {
  try {
    return std::unique_ptr<Window>(new Window(title, width, height, false));
  } catch (const Exception& error) {
    const bool hasXServer = HasXServer();
    if (hasXServer || std::getenv("WAYLAND_DISPLAY")) {
      const auto need = hasXServer ? "OpenGL 3.3 and a working graphics driver" : "Xwayland";
      ShowFailure(title, Format("The game can't draw. It needs {0}.\n\n{1}", need, error.what()));
      throw;
    }
    Console::Warning("The game runs without a window: {0}", error.what());
    return nullptr;
  }
}

std::unique_ptr<Window> Window::OpenHidden() { return std::unique_ptr<Window>(new Window("", 16, 16, true)); }

Window::Window(const std::string& title, int width, int height, bool isHidden) : _isHidden(isHidden) {
  if (!isHidden) _links = Application::UrlOpenings().Subscribe(OpenLink);
  _copies = Clipboard::Copies().Subscribe([](const std::string& text) { SDL_SetClipboardText(text.c_str()); });
  SDL_SetHint(SDL_HINT_IME_SUPPORT_EXTENDED_TEXT, "1");  // Long drafts would come in pieces.
  SDL_SetHint(SDL_HINT_TOUCH_MOUSE_EVENTS, "0");
  SDL_SetHint(SDL_HINT_VIDEO_ALLOW_SCREENSAVER, "1");  // until the window has the focus
  Check(SDL_VideoInit("x11") == 0);                    // what the renderer can draw on
  _system = {this, [](void*) { SDL_VideoQuit(); }};
  SDL_SetEventFilter(&StampEvent, &_isExposed);
  s_isCovered = false;
  SDL_EventState(SDL_SYSWMEVENT, SDL_ENABLE);
  if (SDL_Rect room; SDL_GetDisplayUsableBounds(0, &room) == 0) {
    // On screens with more pixels than most it takes as much of the room.
    const auto scale = std::max(1.0f, std::min(static_cast<float>(room.w) / 1920, static_cast<float>(room.h) / 1080));
    width = std::min(static_cast<int>(scale * static_cast<float>(width)), room.w);
    height = std::min(static_cast<int>(scale * static_cast<float>(height)), room.h);
  }
  const auto flags = SDL_WINDOW_ALLOW_HIGHDPI | (isHidden ? SDL_WINDOW_HIDDEN : SDL_WINDOW_RESIZABLE);
  constexpr int kAnywhere = SDL_WINDOWPOS_UNDEFINED;
  _window = {SDL_CreateWindow(title.c_str(), kAnywhere, kAnywhere, width, height, flags), &SDL_DestroyWindow};
  Check(_window != nullptr);
  SDL_SysWMinfo system;
  SDL_VERSION(&system.version);
  Check(SDL_GetWindowWMInfo(_window.get(), &system));
  _renderer = std::make_unique<Renderer>(system.info.x11.window, width, height);
  if (!isHidden) {
    XSelectInput(system.info.x11.display, _renderer->Canvas(),
                 ExposureMask | VisibilityChangeMask);  // SDL knows only the window around it
    HearOfLayouts(system.info.x11.display);
    HearOfDesktop(system.info.x11.display);
    SetLetters([display = system.info.x11.display](Key key) { return LetterOn(key, display); });
    ListResolutions(_window.get());
    Display::Change(LoadDisplay());
    FollowDisplay();
    FitScreen();
    _display = Display::Changes().Subscribe([this] {
      SaveDisplay(Display::Current());
      FollowDisplay();
    });
  }
  Screen::SetCapture([this] { return _renderer->Capture(); });
}

Window::~Window() {
  Screen::SetCapture(nullptr);
  SetLetters(nullptr);
  SDL_SetWindowMouseRect(_window.get(), nullptr);  // SDL looks for what holds the pointer after it has freed it.
  if (!_isHidden) CallSafely([this] { KeepSize(); });
  // On a display that is elsewhere, as over ssh, the last picture can come when the renderer has closed its own window.
  // X would end the program for that.
  auto* const handler = XSetErrorHandler([](::Display*, XErrorEvent*) { return 0; });
  _renderer = nullptr;
  XSetErrorHandler(handler);
}

// The next window opens as the player has left this one.
void Window::KeepSize() const {
  const auto flags = SDL_GetWindowFlags(_window.get());
  if (Display::IsFullScreen() || (flags & SDL_WINDOW_MINIMIZED)) return;
  auto settings = Display::Current();
  settings.mode = flags & SDL_WINDOW_MAXIMIZED ? FullScreenMode::MaximizedWindow : FullScreenMode::Windowed;
  if (settings.mode == FullScreenMode::Windowed) SDL_GetWindowSize(_window.get(), &settings.width, &settings.height);
  SaveDisplay(settings);
}

void Window::SetIcon(const Texture::Picture& picture) {
  SDL_SetWindowIcon(_window.get(), SurfaceOf(picture.width, picture.height, picture.pixels).get());
}

void Window::ShowCursor() {
  const auto picture = Cursor::Picture();
  if (std::exchange(_cursorPicture, picture) == picture) return;
  std::shared_ptr<SDL_Cursor> cursor;
  if (picture) {
    const auto surface = SurfaceOf(picture->Width(), picture->Height(), picture->Pixels());
    cursor = {SDL_CreateColorCursor(surface.get(), 0, 0), &SDL_FreeCursor};
  }
  SDL_SetCursor(cursor ? cursor.get() : SDL_GetDefaultCursor());
  _cursor = std::move(cursor);
}

bool Window::HandleEvents() {
  ShowCursor();
  ConfinePointer();
  FollowFields();
  // An input method ends its draft before it lets a key pass, but SDL tells of the key first.
  std::vector<SDL_Event> keys;
  for (SDL_Event event; SDL_PollEvent(&event);) {
    const bool isOfKey = event.type == SDL_KEYDOWN || event.type == SDL_KEYUP || IsTypedBy(keys, event);
    if (_isDrafting && isOfKey)
      keys.push_back(event);
    else if (!IsOvertaken(event))
      CallSafely([&] { Handle(event); });
  }
  for (const auto& event : keys) CallSafely([&] { Handle(event); });
  if (std::exchange(_isExposed, false)) _renderer->DrawAnew();
  MakeRoomForFrame();
  return !_isClosed;
}

// Barriers hold the pointer, no grab: with one the desktop couldn't lock its screen, nor show anything above the game.
// In a Wayland session they hold nothing, and there a grab is in nobody's way.
// A pointer that is elsewhere isn't dragged in to the edge. A window from under which a monitor was taken lets it go
// until it has been moved, because the player needs its title bar.
void Window::ConfinePointer() {
  const bool isWanted = PointerInput::IsConfined() && !s_isKeyboardTaken;
  const bool isConfined = isWanted && Mouse::IsInWindow();
  if (std::getenv("WAYLAND_DISPLAY")) return SDL_SetWindowMouseGrab(_window.get(), isConfined ? SDL_TRUE : SDL_FALSE);
  const auto place = PlaceOf(_window.get());
  const auto leftFor = std::exchange(s_leftFor, {});
  if (isWanted && leftFor && !place.Contains(*leftFor) && place == _pointerHold && !s_newDesktop) FetchPointer();
  const bool hasFocus = SDL_GetWindowFlags(_window.get()) & SDL_WINDOW_INPUT_FOCUS;
  const bool isHeld = std::ranges::any_of(
      std::array{PointerButton::Primary, PointerButton::Secondary, PointerButton::Middle}, Mouse::IsPressed);
  const bool isNeeded = isHeld || (isWanted && Clock::now() - _fetched < kShortGrab);
  if (s_isKeyboardTaken || !hasFocus || !isNeeded) SDL_SetWindowMouseGrab(_window.get(), SDL_FALSE);
  if (std::exchange(_place, place) != place) _isCutOff = false;
  if (const auto desktop = std::exchange(s_newDesktop, {})) _isCutOff = !Holds(*desktop, place);
  const auto hold = isConfined && !_isCutOff ? place : Rect();
  if (std::exchange(_pointerHold, hold) == hold) return;
  const SDL_Rect room{0, 0, static_cast<int>(hold.width), static_cast<int>(hold.height)};
  SDL_SetWindowMouseRect(_window.get(), room.w > 0 ? &room : nullptr);
}

// No barrier stops a pointer that comes as a place and not as a move, as from a remote desktop. A grab brings it back.
// It soon ends, to be in nobody's way, and comes again when the pointer pushes on. A button that is held keeps it, or
// the desktop would get the release. Whoever has taken the focus may have taken the pointer along, and SDL would wait
// for one who has a grab already.
void Window::FetchPointer() {
  SDL_SysWMinfo system;
  SDL_VERSION(&system.version);
  if (!SDL_GetWindowWMInfo(_window.get(), &system)) return;
  auto* const display = system.info.x11.display;
  const auto window = system.info.x11.window;
  ::Window focused = 0;
  int next = 0;
  XGetInputFocus(display, &focused, &next);
  if (focused != window ||
      XGrabPointer(display, window, True, 0, GrabModeAsync, GrabModeAsync, window, 0, CurrentTime) != GrabSuccess)
    return;
  SDL_SetWindowMouseGrab(_window.get(), SDL_TRUE);
  _fetched = Clock::now();
}

// An input method shows the characters to choose from beside the caret.
void Window::FollowFields() {
  const auto caret = TextInput::CaretPlace();
  SetTextInput(caret.has_value());
  _isDrafting &= caret.has_value();
  if (!caret) return;
  const auto size = PlaceOf(_window.get());
  const Vector2 scale{size.width / Screen::Size().x, size.height / Screen::Size().y};
  const Rect place{caret->x * scale.x, size.height - caret->Max().y * scale.y, caret->width * scale.x,
                   caret->height * scale.y};
  if (std::exchange(_caret, place) == place) return;
  const SDL_Rect rect{static_cast<int>(place.x), static_cast<int>(place.y), static_cast<int>(place.width),
                      static_cast<int>(place.height)};
  SDL_SetTextInputRect(&rect);
}

// A new window has no frame yet, and neither has one that comes back from full screen.
void Window::MakeRoomForFrame() {
  constexpr auto kWithoutFrame = SDL_WINDOW_FULLSCREEN | SDL_WINDOW_MAXIMIZED | SDL_WINDOW_MINIMIZED;
  auto* const window = _window.get();
  if (!_awaitsFrame || Display::IsFullScreen() || (SDL_GetWindowFlags(window) & kWithoutFrame) ||
      FrameOf(window) == Resolution{})
    return;
  _awaitsFrame = false;
  int width = 0;
  int height = 0;
  SDL_GetWindowSize(window, &width, &height);
  SetSize(window, width, height);
}

void Window::Handle(const SDL_Event& event) {
  const auto move = [this](int x, int y) {
    int width = 0;
    int height = 0;
    SDL_GetWindowSize(_window.get(), &width, &height);
    const auto size = Screen::Size();
    Mouse::Move({(static_cast<float>(x) + 0.5f) * size.x / static_cast<float>(width),
                 size.y - (static_cast<float>(y) + 0.5f) * size.y / static_cast<float>(height)});
  };
  Touches::SetTime(IsButton(event) ? std::optional(std::chrono::milliseconds(event.common.timestamp)) : std::nullopt);
  switch (event.type) {
    case SDL_MOUSEMOTION: move(event.motion.x, event.motion.y); break;
    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP:
      move(event.button.x, event.button.y);
      HandleButton(event.button);
      break;
    case SDL_MOUSEWHEEL: Mouse::Scroll({event.wheel.preciseX, event.wheel.preciseY}); break;
    case SDL_FINGERDOWN:
    case SDL_FINGERMOTION:
    case SDL_FINGERUP: HandleFinger(event.tfinger); break;
    case SDL_KEYDOWN: HandleKeyDown(event.key); break;
    case SDL_KEYUP: Keyboard::Release(KeyOf(event.key.keysym.scancode)); break;
    case SDL_TEXTINPUT: TextInput::Type(event.text.text); break;
    case SDL_TEXTEDITING:
      _isDrafting = event.edit.text[0] != 0;
      TextInput::Draft(event.edit.text);
      break;
    case SDL_TEXTEDITING_EXT:
      _isDrafting = true;
      TextInput::Draft(event.editExt.text);
      SDL_free(event.editExt.text);
      break;
    case SDL_KEYMAPCHANGED: LetterChanges().Raise(); break;
    case SDL_WINDOWEVENT: HandleChange(event.window.event); break;
    case SDL_QUIT: _isClosed = true; break;
    default: break;
  }
}

void Window::HandleChange(int change) {
  _renderer->DrawAnew();
  const auto focus = [this](bool hasFocus) {
    KeepScreenAwake(_window.get(), hasFocus);
    Application::Focuses().Raise(hasFocus);
    Scenes::TellFocus(hasFocus);
  };
  const auto pause = [this](bool isPaused) {
    if (std::exchange(_isPaused, isPaused) == isPaused) return;
    Application::Pauses().Raise(isPaused);
    Scenes::TellPause(isPaused);
  };
  switch (change) {
    case SDL_WINDOWEVENT_DISPLAY_CHANGED:
      ListResolutions(_window.get());
      FitScreen();
      break;
    case SDL_WINDOWEVENT_SIZE_CHANGED: FitScreen(); break;
    case SDL_WINDOWEVENT_LEAVE: Mouse::Leave(); break;
    case SDL_WINDOWEVENT_FOCUS_GAINED:
      pause(false);  // not every window manager tells of the return from the task bar
      focus(true);
      break;
    case SDL_WINDOWEVENT_FOCUS_LOST: focus(false); break;
    case SDL_WINDOWEVENT_MINIMIZED: pause(true); break;
    case SDL_WINDOWEVENT_RESTORED: pause(false); break;
    default: break;
  }
}

void Window::FitScreen() {
  int width = 0;
  int height = 0;
  SDL_GetWindowSizeInPixels(_window.get(), &width, &height);  // more than the window's size where pixels are small
  _renderer->Resize(width, height);
  const float scale = PictureScale(height);
  Screen::SetSize({std::round(static_cast<float>(width) * scale), std::round(static_cast<float>(height) * scale)});
  if (float dpi = 0; StandInPhone::IsInUse())
    Touches::SetDpi(Screen::Size().x / StandInPhone::kWidth);
  else if (SDL_GetDisplayDPI(SDL_GetWindowDisplayIndex(_window.get()), &dpi, nullptr, nullptr) == 0 && dpi > 0)
    Touches::SetDpi(dpi * scale);
  if (SDL_DisplayMode mode;
      SDL_GetCurrentDisplayMode(SDL_GetWindowDisplayIndex(_window.get()), &mode) == 0 && mode.refresh_rate > 0)
    Monitor::SetRefreshRate(mode.refresh_rate);
}

void Window::FollowDisplay() {
  const auto& settings = Display::Current();
  auto* const window = _window.get();
  _renderer->SetVSync(settings.hasVSync);
  const auto before = std::exchange(_followed, settings);
  if (before.width == settings.width && before.height == settings.height && before.mode == settings.mode)
    return;  // The player may have given the window another size since.
  if (HasWindowManager(window))
    SDL_SetWindowFullscreen(window, Display::IsFullScreen() ? SDL_WINDOW_FULLSCREEN_DESKTOP : 0);
  else if (Display::IsFullScreen())
    FillDisplay(window);
  if (!Display::IsFullScreen() && settings.width > 0) SetSize(window, settings.width, settings.height);
  _awaitsFrame = true;
  if (settings.mode == FullScreenMode::MaximizedWindow) SDL_MaximizeWindow(window);
  FitScreen();
}

bool Window::Draw() {
  const bool isSeen = !s_isCovered && !(SDL_GetWindowFlags(_window.get()) & (SDL_WINDOW_HIDDEN | SDL_WINDOW_MINIMIZED));
  const bool isDrawn = isSeen && _renderer->Draw();
  const auto shortest = isDrawn ? ShortestFrame() : std::max(ShortestFrame(), kUndrawnFrame);
  _drawn = std::max(_drawn + shortest, Clock::now());  // Waking takes a moment, which must not add up.
  std::this_thread::sleep_until(_drawn);               // where no screen sets the pace
  return isDrawn;
}

// Without a target frame rate it is a little less than the screen's frame.
std::chrono::nanoseconds Window::ShortestFrame() const {
  if (const int rate = Application::TargetFrameRate(); rate > 0) return std::chrono::nanoseconds(1s) / rate;
  if (!Display::Current().hasVSync) return {};
  SDL_DisplayMode mode{};
  SDL_GetCurrentDisplayMode(SDL_GetWindowDisplayIndex(_window.get()), &mode);
  return 900ms / (mode.refresh_rate > 0 ? mode.refresh_rate : 60);
}

}  // namespace game
