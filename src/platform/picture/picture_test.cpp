/*
 * Tests the window and its drawing on a real X display: how things look, when a frame is left out,
 * and how events of SDL and X reach the game. Pictures are read back through Screen::Capture or
 * from X itself, and events are pushed into SDL's queue for HandleEvents to take. StillWindow
 * holds a small scene whose Draw says whether it drew. The fixture opens preferences in a
 * temporary folder and clears scenes and pointer afterwards, but other settings of the process
 * stay, so tests put back what they change there.
 */
#include <SDL.h>
#include <gmock/gmock.h>

#include <chrono>
#include <cstdlib>
#include <thread>
#include <utility>

#include "platform/core/errors.h"
#include "platform/core/fields.h"
#include "platform/device/application.h"
#include "platform/device/display.h"
#include "platform/input/mouse.h"
#include "platform/input/touches.h"
#include "platform/picture/window.h"
#include "platform/scene/component_classes.h"
#include "platform/scene/plain_template.h"
#include "platform/scene/scenes.h"
#include "platform/scene/template.h"
#include "platform/storage/player_prefs.h"
#include "platform/tasks/frame_loop.h"
#include "platform/testing/frames.h"
#include "platform/testing/painter.h"
#include "platform/testing/temporary_folder.h"
#include "platform/ui/canvas.h"
#include "platform/ui/dropdown.h"
#include "platform/ui/image.h"
#include "platform/ui/input_field.h"
#include "platform/ui/keyboard.h"
#include "platform/ui/pointer.h"
#include "platform/ui/scroll_view.h"
#include "platform/ui/slider.h"
#include "platform/ui/toggle.h"
#include "platform/ui/ui_classes.h"
#include "platform/world/camera.h"
#include "platform/world/mesh_renderer.h"

#include <SDL_syswm.h>  // last: it brings macros like None
#include <X11/Xatom.h>
#include <X11/Xutil.h>
#undef None

namespace {
SDL_Point s_inputPlace;  // that input methods are told
}
// This has the name and signature of SDL's own function, so the program's calls come here and the
// place can be read by a test. Only the corner is kept, not the size.
extern "C" void SDL_SetTextInputRect(const SDL_Rect* place) { s_inputPlace = {place->x, place->y}; }

namespace game {

// GoogleTest finds this by the color's namespace, so it has to stand in game itself. The plus
// signs print bytes as numbers rather than as characters; alpha is left out.
void PrintTo(const Color32& color, std::ostream* out) { *out << +color.r << " " << +color.g << " " << +color.b; }

namespace {

using ::testing::ElementsAre;

// One field for each kind of control. Visit gives their names and types, and the fixture registers
// the class so that a plain template can be made for it.
class Controls final : public Component {
 public:
  Ref<Label> _name;
  Ref<Button> _acceptButton;
  Ref<Toggle> _music;
  Ref<Slider> _volume;
  Ref<Dropdown> _language;
  Ref<InputField> _nickname;
  void Visit(Fields& fields) override {
    fields("_name", _name);
    fields("_acceptButton", _acceptButton);
    fields("_music", _music);
    fields("_volume", _volume);
    fields("_language", _language);
    fields("_nickname", _nickname);
  }
};

// Its vertices say where they stand.
class Tile final : public Graphic {
 public:
  std::shared_ptr<Texture> picture = New<Texture>("tile", 2, 2, Color32{100, 150, 200});

 protected:
  void BuildMesh(UIMesh& mesh) override {
    mesh.AddQuad(picture.get(), GetRect()->LocalRect(), {0, 0, 1, 1}, Color32::From(GetColor()));
    // Each vertex needs its own layer, in the same order. uv1 carries the vertex's place, from
    // which a material's _localToMaskUv can reckon where the mask lies.
    for (const auto& vertex : mesh.Vertices) mesh.Layers.push_back({.uv1 = vertex.position});
  }
};

class PictureTest : public ::testing::Test {
 protected:
  // The preferences are opened first, in the temporary folder, so that a test neither reads nor
  // changes those of the player. Classes must be registered before a template names them.
  PictureTest() {
    PlayerPrefs::Open(_folder.Path() / "preferences.json");
    RegisterUIClasses();
    ComponentClasses::Register<Controls>();
  }
  ~PictureTest() override {
    // The pointer's state outlives a test, so a button or place left over would reach the next
    // one.
    PointerInput::Leave();
    Scenes::Clear();
  }

 private:
  // As a member it exists before the constructor's body opens the preferences in it, and goes only
  // after the destructor's body has cleared the scenes.
  const TemporaryFolder _folder;
};

// Rings around the middle, on a ground that grows lighter.
std::shared_ptr<Texture> MakeRings() {
  auto texture = New<Texture>("rings", 48, 48);
  const auto pixels = texture->Edit();
  for (int y = 0; y < 48; ++y)
    for (int x = 0; x < 48; ++x) {
      // The middle of 48 pixels lies between 23 and 24, hence 23.5.
      const auto distance = std::hypot(static_cast<float>(x) - 23.5f, static_cast<float>(y) - 23.5f);
      // From 90 in row 0 to 231 in row 47, which still fits a byte.
      const auto light = static_cast<std::uint8_t>(90 + 3 * y);
      // Rings are five pixels wide: a distance of 3 gives 0 and the ground, 7 gives 1 and yellow,
      // 12 gives 2 and the ground again.
      pixels[texture->IndexOf(x, y)] =
          static_cast<int>(distance) / 5 % 2 ? Color32{230, 180, 60} : Color32{light, 110, 140};
    }
  return texture;
}

// Draws one interface twice, by the window's renderer and by the test's Painter, and counts the
// pixels in which the two disagree. The scene brings together text in several scripts, turned
// masks, faint groups and the ways in which an image can fill its place.
TEST_F(PictureTest, LooksAsTheInterfaceSays) {
  const auto window = Window::OpenHidden();
  const auto rings = MakeRings();
  // A border of 16 on each side cuts the 48 pixels into nine equal pieces, which the sliced and
  // tiled images need.
  const auto sprite = New<Sprite>("rings", rings, Padding{16, 16, 16, 16});
  const auto top = Instantiate(LoadTemplate("Sample", R"({
    "Canvas": { "referenceResolution": [1280, 720] },
    "children": {
      "Ground": { "Image": { "color": [0.13, 0.17, 0.22, 1] },
                  "RectTransform": { "anchorMin": [0, 0], "anchorMax": [1, 1], "sizeDelta": [0, 0] } },
      "Title": { "position": [0, 300], "RectTransform": { "sizeDelta": [1200, 70] },
                 "Label": { "fontSize": 40, "text": "Größe <color=#FFCC00>Привет</color> <b>你好</b> مرحبا <i>fin</i>",
                            "horizontalAlignment": "Center" } },
      "Turned": { "position": [-430, 90], "rotation": [0, 0, 15], "RectMask": {},
                  "RectTransform": { "sizeDelta": [240, 150] }, "children": {
                    "Picture": { "Image": {}, "RectTransform": { "sizeDelta": [340, 110] } },
                    "Text": { "Label": { "text": "Cut off on both sides", "wraps": false, "horizontalAlignment": "Center" },
                              "RectTransform": { "sizeDelta": [340, 40] } } } },
      "Faint": { "position": [-130, 90], "CanvasGroup": { "alpha": 0.5 }, "children": {
                  "Low": { "Image": { "color": [1, 0.3, 0.2, 1] } },
                  "High": { "position": [40, 30], "Image": { "color": [0.2, 0.9, 0.4, 0.7] } } } },
      "Sliced": { "position": [110, 90], "Image": { "type": "Sliced" }, "RectTransform": { "sizeDelta": [180, 120] } },
      "Tiled": { "position": [310, 90], "Image": { "type": "Tiled" }, "RectTransform": { "sizeDelta": [160, 120] } },
      "Radial": { "position": [500, 90], "RectTransform": { "sizeDelta": [130, 130] },
                  "Image": { "type": "Filled", "fillMethod": "Radial360", "fillAmount": 0.7 } } } })"));
  // The template names no sprite, so the images get theirs here, by their paths below the top.
  for (const auto* const path : {"Turned/Picture", "Sliced", "Tiled", "Radial"})
    top->GetTransform()->Find(path)->GetComponent<Image>()->SetSprite(sprite.get());
  const auto controls = Instantiate(MakePlainTemplate("Controls", Type::Of<Controls>()), top->GetTransform());
  const auto rect = controls->GetTransform()->As<RectTransform>();
  rect->SetAnchors({0.5f, 0.5f}, {0.5f, 0.5f});
  rect->SetSizeDelta({1100, 200});
  rect->SetAnchoredPosition({0, -160});

  // The first size is the canvas's reference resolution; the second is upright, so the canvas must
  // scale by another shape.
  for (const Vector2 size : {Vector2{1280, 720}, {390, 844}}) {
    Screen::SetSize(size);
    Frames(1);
    const auto drawn = Screen::Capture();
    const Painter painted(Color32{0, 0, 0});
    const auto name = std::to_string(drawn->Width()) + ".png";
    const auto folder = Application::PersistentDataFolder() / "pictures";
    painted.Save(folder / ("painted_" + name));
    // Both pictures are saved before they are compared, so they can be looked at when the test
    // fails.
    std::ofstream(folder / ("drawn_" + name), std::ios::binary) << drawn->ToPng();
    int different = 0;
    for (int y = 0; y < drawn->Height(); ++y)
      for (int x = 0; x < drawn->Width(); ++x) {
        // Captured rows count from below and painted ones from above, so y = 0 is read from the
        // last row of the capture.
        const auto a = drawn->Pixels()[drawn->IndexOf(x, drawn->Height() - 1 - y)];
        const auto b = painted.At(x, y);
        // A pixel counts once if its worst channel is off by more than 4; alpha isn't compared.
        different += std::max({std::abs(a.r - b.r), std::abs(a.g - b.g), std::abs(a.b - b.b)}) > 4;
      }
    // At 1280 by 720 fewer than 1280 of 921600 pixels may differ, which leaves room for edges but
    // not for a missing thing.
    EXPECT_LT(different, drawn->Width()) << "of " << folder / name;  // of turned edges
  }
}

// Walks one tile through changes of its material and compares a pixel in each half of the screen
// after each.
TEST_F(PictureTest, MaterialsDecideHowThingsLook) {
  const auto window = Window::OpenHidden();
  Screen::SetSize({64, 64});
  const auto tile = GameObject::Create("canvas")->AddComponent<Canvas>()->GetGameObject()->AddComponent<Tile>();
  // With the screen's own size as reference, one unit of the interface is one pixel, and the tile
  // reaches from -32 to 32.
  tile->GetCanvas()->SetReferenceResolution({64, 64});
  tile->SetColor({0.5f, 1, 0.2f});
  const auto material = New<Material>("DurUR/ui_image");
  const auto set = [&](const char* name, const PropertyValue& value) { material->Set(PropertyId(name), value); };
  const auto red = New<Texture>("red", 1, 1, Color32{255, 0, 0});
  // The tile's picture times its colour: 100 * 0.5, 150 * 1 and 200 * 0.2.
  const Color32 plain{50, 150, 40};
  const Color32 nothing{0, 0, 0};
  // Steps share one material and one tile, so each starts from what those before it have left, and
  // their order matters. Adding colours, for example, gives 100 + 128 = 228, 150 + 255 held at
  // 255, and 200 + 51 = 251.
  const struct {
    std::string what;
    std::function<void()> change;
    Color32 left, right;
  } steps[] = {
      {"none", [] {}, plain, plain},
      {"as without a material",
       [&] {
         set("_ColorBlendFactor", 1.0f);
         // The blend factor is set, but no keyword is on that would use it, so nothing may change
         // yet.
         tile->SetMaterial(material.get());
       },
       plain, plain},
      {"colours added",
       [&] { material->SetKeyword("_COLORBLENDOP_LINEARDODGE", true); },
       {228, 255, 251},
       {228, 255, 251}},
      {"half of a plain colour",
       [&] {
         // The old way of blending goes off before the new one comes on. Half of each then gives
         // (100 + 127.5) / 2, about 114, and likewise 203 and 126.
         material->SetKeyword("_COLORBLENDOP_LINEARDODGE", false);
         material->SetKeyword("_COLORBLENDOP_NORMAL", true);
         set("_ColorBlendFactor", 0.5f);
       },
       {114, 203, 126},
       {114, 203, 126}},
      {"its right half",
       [&] {
         set("_ColorBlendFactor", 0.0f);
         // With the factor at 0 the picture keeps its own colours. The matrix takes x / 32 and y /
         // 64 + 0.5, so x from 0 to 32 becomes 0 to 1 and lies on the mask, while the left half
         // falls below 0 and outside it.
         material->SetKeyword("MASKABLE", true);
         set("_Mask", Texture::White());
         set("_localToMaskUv", Matrix4{{{1 / 32.0f, 0, 0, 0}, {0, 1 / 64.0f, 0, 0}, {0, 0, 1, 0}, {0, 0.5f, 0, 1}}});
       },
       nothing,
       {100, 150, 200}},
      {"all but this", [&] { set("_InvertMask", 1); }, {100, 150, 200}, nothing},
      {"another picture over it",
       [&] {
         // The mask is still inverted from the step before, so the red layer shows on the left and
         // the right stays empty.
         for (const auto* const keyword : {"ANIM_LAYER", "_LAYERBLENDOP_NORMAL"}) material->SetKeyword(keyword, true);
         set("_Layer", Ref<Texture>(red.get()));
         set("_LayerColor", Color());
         set("_LayerBlendFactor", 1.0f);
         set("_Cos", 1.0f);
       },
       {255, 0, 0},
       nothing},
      {"not to be seen", [&] { set("_ColorMask", 0); }, nothing, nothing},
      {"without a material again", [&] { tile->SetMaterial(nullptr); }, plain, plain},
      {"with other pixels",
       [&] { std::ranges::fill(tile->picture->Edit(), Color32{200, 0, 0}); },
       {100, 0, 0},
       {100, 0, 0}},
  };
  for (const auto& step : steps) {
    step.change();
    // The change has to go through a frame before the capture can show it.
    Frames(1);
    const auto picture = Screen::Capture();
    const auto expect = [&](int x, Color32 expected) {
      const auto at = picture->Pixels()[picture->IndexOf(x, 32)];
      // Less than 3 in each channel leaves room for rounding.
      EXPECT_TRUE(std::abs(at.r - expected.r) < 3 && std::abs(at.g - expected.g) < 3 && std::abs(at.b - expected.b) < 3)
          << step.what << ", " << x << ": " << testing::PrintToString(at);
    };
    // 16 and 48 are the middles of the two halves, far from the mask's edge.
    expect(16, step.left);
    expect(48, step.right);
  }
}

// A window with a thing in the world and a picture in the interface.
struct StillWindow {
  // Members are made in this order and destroyed in reverse, so the window is there before the
  // scene's objects and goes last. It may be null, so tests check it before they go on.
  const std::unique_ptr<Window> window = Window::Open("Still", 320, 200);
  const Ref<Tile> tile = GameObject::Create("canvas")->AddComponent<Canvas>()->GetGameObject()->AddComponent<Tile>();
  const Ref<Camera> camera = GameObject::Create("camera")->AddComponent<Camera>();
  const Ref<MeshRenderer> box = GameObject::Create("box")->AddComponent<MeshRenderer>();
  const std::shared_ptr<Material> material = New<Material>("Lit");

  StillWindow() {
    if (window) SDL_SetWindowPosition(SDL_GetWindowFromID(1), 0, 0);  // Other programs' windows open in the middle.
    Geometry square;
    // The corners run in the same order as in the quads that are made of points.
    square.AddQuad({{-1, -1, 9}}, {{-1, 1, 9}}, {{1, 1, 9}}, {{1, -1, 9}});
    box->SetMesh(New<Mesh>("square", square));
    box->SetSharedMaterial(material.get());
  }
  // Changes nothing but the world, so that a drawn frame can only come from there.
  void Move() const {
    box->GetTransform()->SetLocalPosition(box->GetTransform()->LocalPosition() + kVectorRight * 0.1f);
  }
  bool IsDrawn() const {
    // Events first, then the game's frame, then drawing, so a change made just before the call is
    // seen in the same round.
    window->HandleEvents();
    Frames(1);
    return window->Draw();
  }
  // The display's own news about the window may come late.
  bool ComesToRest() const {
    // Three rounds in a row without drawing count as rest. A drawn one starts the count again, and
    // after 200 rounds it gives up and returns false.
    int still = 0;
    for (int i = 0; i < 200 && still < 3; ++i) still = IsDrawn() ? 0 : still + 1;
    return still == 3;
  }
};

// Every change must be drawn in the very next round, and then drawing must stop again, so that the
// next change starts from rest.
TEST_F(PictureTest, WhatStandsStillIsNotDrawnAgain) {
  const StillWindow still;
  ASSERT_TRUE(still.window);
  // The first entry changes nothing, since the first frame of a new window has to be drawn anyway.
  const std::pair<const char*, std::function<void()>> changes[] = {
      {"the beginning", [] {}},
      {"a colour of the interface", [&] { still.tile->SetColor({1, 0, 0, 0.5f}); }},
      {"pixels of the interface", [&] { std::ranges::fill(still.tile->picture->Edit(), Color32{200, 0, 0}); }},
      {"the camera", [&] { still.camera->FieldOfView = 40; }},
      {"a thing in the world", [&] { still.Move(); }},
      {"an uncovered window",
       [] {
         // Nothing in the scene differs here; the window has to be drawn because the display may
         // have lost what it showed.
         SDL_Event event{.type = SDL_WINDOWEVENT};
         event.window.event = SDL_WINDOWEVENT_EXPOSED;
         SDL_PushEvent(&event);
       }},
  };
  for (const auto& [what, change] : changes) {
    change();
    EXPECT_TRUE(still.IsDrawn()) << what;
    EXPECT_TRUE(still.ComesToRest()) << what;
  }
}

TEST_F(PictureTest, WhatAnotherWindowCoversIsNotDrawn) {
  const StillWindow still;
  ASSERT_TRUE(still.window);
  // A connection of its own makes the cover another program's window for the display. Closing it
  // at the end takes the cover away, too.
  const std::unique_ptr<::Display, int (*)(::Display*)> server(XOpenDisplay(nullptr), &XCloseDisplay);
  // As large as the still window, which has been moved to the same corner, so it hides all of it.
  const auto cover = XCreateSimpleWindow(server.get(), DefaultRootWindow(server.get()), 0, 0, 320, 200, 0, 0, 0);
  XMapWindow(server.get(), cover);
  for (const bool isCovered : {true, false, true}) {
    // Ten pixels to the right are enough to lay a strip of the window open.
    XMoveWindow(server.get(), cover, isCovered ? 0 : 10, 0);
    // Waits until the display has carried out the move; otherwise the window could be tested
    // before it.
    XSync(server.get(), False);
    ASSERT_TRUE(still.ComesToRest());
    // The colour is another one in each pass, so there is always something new that an open window
    // must draw.
    still.tile->SetColor({isCovered ? 1.0f : 0.0f, 0, 0});
    EXPECT_EQ(still.IsDrawn(), !isCovered);
  }
}

// Each step changes what covers the world, waits for rest and then moves only the box. Whether
// that is drawn tells whether the world counts as visible.
TEST_F(PictureTest, TheWorldBehindAnOpaqueInterfaceIsNotDrawn) {
  const StillWindow still;
  ASSERT_TRUE(still.window);
  const std::tuple<const char*, std::function<void()>, bool> steps[] = {
      {"an opaque picture", [] {}, false},
      {"a faint one", [&] { still.tile->SetAlpha(0.9f); }, true},
      {"one with a clear pixel",
       [&] {
         // One clear pixel of the four is enough for the world to show through, so it must be
         // drawn.
         still.tile->SetAlpha(1);
         still.tile->picture->Edit()[0].a = 0;
       },
       true},
      {"one that is opaque again", [&] { still.tile->picture->Edit()[0].a = 255; }, false},
      {"one that leaves an edge free",
       [&] {
         const auto below = GameObject::Create("below", still.tile->GetTransform())->AddComponent<Tile>();
         below->GetRect()->SetAnchors({0, 0}, {1, 1});
         // Stretched to its parent but 20 narrower, the new tile leaves 10 free on either side.
         // The old tile is switched off, or it would still cover them.
         below->GetRect()->SetSizeDelta({-20, 0});
         still.tile->SetEnabled(false);
       },
       true},
      {"one that shows the world",
       [&] {
         still.tile->SetEnabled(true);
         // The tile covers the screen again, but this second camera puts the world into a texture,
         // so a move must still be drawn.
         GameObject::Create("other camera")->AddComponent<Camera>()->RenderToTexture(16, 16);
       },
       true},
  };
  for (const auto& [what, change, isSeen] : steps) {
    change();
    ASSERT_TRUE(still.ComesToRest()) << what;
    still.Move();
    EXPECT_EQ(still.IsDrawn(), isSeen) << what;
  }
}

// Whether the screen itself comes to show the color in the window's middle.
bool Shows(SDL_Window* window, unsigned long color) {
  SDL_SysWMinfo system;
  SDL_VERSION(&system.version);
  int width = 0;
  int height = 0;
  SDL_GetWindowSize(window, &width, &height);
  // 200 tries with 10 milliseconds between them wait about two seconds at most.
  for (int i = 0; SDL_GetWindowWMInfo(window, &system) && i < 200; ++i) {
    auto* const image =
        XGetImage(system.info.x11.display, system.info.x11.window, width / 2, height / 2, 1, 1, AllPlanes, ZPixmap);
    // The lowest 24 bits are red, green and blue, as in 0xff0000 for red; what lies above them is
    // cut off.
    const auto shown = XGetPixel(image, 0, 0) & 0xffffff;
    XDestroyImage(image);
    if (shown == color) return true;
    std::this_thread::sleep_for(std::chrono::milliseconds(10));  // drivers may take a moment
  }
  return false;
}

// Reads the window's pixel from X rather than from a capture, so a frame that was drawn but never
// reached the screen fails, too.
TEST_F(PictureTest, TheWindowIsDrawnWhileOldPhotographsAreForgotten) {
  const StillWindow still;
  ASSERT_TRUE(still.window);
  still.tile->GetRect()->SetAnchors({0, 0}, {1, 1});  // hides the world
  still.tile->GetRect()->SetSizeDelta({0, 0});
  // White pixels let the tile's colour through unchanged, so red shows as exactly 0xff0000.
  std::ranges::fill(still.tile->picture->Edit(), Color32{255, 255, 255});
  const auto isShown = [&](const Color& color, unsigned long pixel) {
    still.tile->SetColor(color);
    return still.IsDrawn() && Shows(SDL_GetWindowFromID(1), pixel);
  };
  for (const int size : {32, 64}) {
    const auto camera = GameObject::Create("photographer")->AddComponent<Camera>();
    camera->RenderToTexture(size, size);
    camera->Capture();
    // The camera is gone before the window is drawn, while what it photographed may still be kept.
    Destroy(camera->GetGameObject());
    EXPECT_TRUE(isShown({1, 0, 0}, 0xff0000));
    // Many frames pass without the window being drawn, time enough for old photographs to be given
    // up.
    Frames(200);
  }
  // The window has shown red until now, so only a new frame can bring blue.
  EXPECT_TRUE(isShown({0, 0, 1}, 0x0000ff));
}

// Window managers put it around a window a moment after that has left full screen.
void PutFrameAround(SDL_Window* window, long width, long top, long bottom) {
  SDL_SysWMinfo system;
  SDL_VERSION(&system.version);
  ASSERT_TRUE(SDL_GetWindowWMInfo(window, &system));
  const auto [display, place] = std::pair(system.info.x11.display, system.info.x11.window);
  // The property lists left, right, top and bottom. Xlib takes values of 32 bits as longs, even
  // where a long has 64.
  const long sizes[] = {width, width, top, bottom};
  XChangeProperty(display, place, XInternAtom(display, "_NET_FRAME_EXTENTS", False), XA_CARDINAL, 32, PropModeReplace,
                  reinterpret_cast<const unsigned char*>(sizes), 4);
  // The display must have the property before the window handles its next events.
  XSync(display, False);
}

TEST_F(PictureTest, OnlyWhereNobodySitsIsThereNoWindow) {
  // Kept, because the tests that follow need the display again.
  const std::string display = std::getenv("DISPLAY");
  for (const auto* const variable : {"DISPLAY", "WAYLAND_DISPLAY"}) unsetenv(variable);
  // With neither variable there is no screen, and a missing window is a normal result rather than
  // an error.
  EXPECT_FALSE(Window::Open("Test", 400, 300));
  // Here a screen exists but no X display can be reached, so a player would wait for a window in
  // vain; that has to be an error.
  setenv("WAYLAND_DISPLAY", "without-an-x-server", /*replace=*/1);
  EXPECT_THROW(Window::Open("Test", 400, 300), InvalidOperationException);
  unsetenv("WAYLAND_DISPLAY");
  setenv("DISPLAY", display.c_str(), /*replace=*/1);
}

// The window goes to full screen and back at the display's own size, so with a frame around it, it
// would no longer fit.
TEST_F(PictureTest, AWindowBackFromFullScreenLeavesRoomForItsFrame) {
  const auto window = Window::Open("Test", 400, 300);
  ASSERT_TRUE(window);
  const auto [width, height, rate] = Display::CurrentResolution();
  for (const auto mode : {FullScreenMode::FullScreenWindow, FullScreenMode::Windowed}) {
    Display::Change({.width = width, .height = height, .mode = mode});
    window->HandleEvents();
  }
  // Left and right take 2 each, top and bottom 30 and 4, so the game is left with 4 less in width
  // and 34 less in height.
  PutFrameAround(SDL_GetWindowFromID(1), 2, 30, 4);
  window->HandleEvents();
  // A change of size comes back as an event of its own, hence the second call.
  window->HandleEvents();
  EXPECT_EQ(Screen::Size(), (Vector2{static_cast<float>(width - 4), static_cast<float>(height - 34)}));
}

// There is none here.
TEST_F(PictureTest, FullScreenNeedsNoWindowManager) {
  const StillWindow still;
  ASSERT_TRUE(still.window);
  still.tile->GetRect()->SetAnchors({0, 0}, {1, 1});
  still.tile->GetRect()->SetSizeDelta({0, 0});
  std::ranges::fill(still.tile->picture->Edit(), Color32{255, 255, 255});
  const auto [width, height, rate] = Display::CurrentResolution();
  // The way back asks for another size, so a window that stayed in full screen would be noticed.
  const std::tuple<FullScreenMode, int, int> modes[] = {{FullScreenMode::FullScreenWindow, width, height},
                                                        {FullScreenMode::Windowed, 400, 300}};
  for (const auto& [mode, shownWidth, shownHeight] : modes) {
    Display::Change({.width = shownWidth, .height = shownHeight, .mode = mode});
    ASSERT_TRUE(still.ComesToRest());
    EXPECT_TRUE(Shows(SDL_GetWindowFromID(1), 0xffffff));
    SDL_SysWMinfo system;
    SDL_VERSION(&system.version);
    ASSERT_TRUE(SDL_GetWindowWMInfo(SDL_GetWindowFromID(1), &system));
    XWindowAttributes place;
    // X is asked for the real size, which could differ from what SDL believes.
    XGetWindowAttributes(system.info.x11.display, system.info.x11.window, &place);
    EXPECT_EQ(std::pair(place.width, place.height), std::pair(shownWidth, shownHeight));
  }
}

TEST_F(PictureTest, TheDesktopsMenuCanBeReachedFromABattle) {
  const auto window = Window::Open("Test", 400, 300);
  ASSERT_TRUE(window);
  PointerInput::SetConfined(true);
  // Wraps a focus event of X in one of SDL and tells whether the window holds the pointer
  // afterwards. The SDL event only points at the original, so it is handled before the lambda
  // ends.
  const auto isHeldAfter = [&](int type, int mode) {
    Mouse::Move({200, 150});  // Another program's window may have opened under it.
    SDL_SysWMmsg original{};
    original.msg.x11.event.xfocus = {.type = type, .mode = mode};
    SDL_Event event{.syswm = {.type = SDL_SYSWMEVENT, .msg = &original}};
    SDL_PushEvent(&event);
    window->HandleEvents();
    return SDL_GetWindowMouseRect(SDL_GetWindowFromID(1)) != nullptr;
  };
  EXPECT_TRUE(isHeldAfter(FocusIn, NotifyNormal));
  // A desktop's menu grabs the keyboard, which X reports as lost focus with this mode. The pointer
  // must be let go then, and held again once the grab ends.
  EXPECT_FALSE(isHeldAfter(FocusOut, NotifyGrab));
  EXPECT_TRUE(isHeldAfter(FocusIn, NotifyUngrab));
  // The setting outlives the window and would hold the pointer in later tests.
  PointerInput::SetConfined(false);
}

TEST_F(PictureTest, WhatIsCopiedCanBePastedIntoAField) {
  const auto window = Window::Open("Test", 400, 300);
  ASSERT_TRUE(window);
  // Copied text often brings more than the code itself; of the space, the line breaks and the
  // second line nothing may get into the field.
  SDL_SetClipboardText(" GCSUPH\r\nValid for 15m\n");
  // The letter that the V key types in a Russian layout. Pasting therefore has to go by the key's
  // place, as the symbol isn't a v.
  constexpr SDL_Keycode kRussianV = 0x43c;
  for (const auto letter : {SDL_Keycode(SDLK_v), kRussianV}) {
    const auto field = Instantiate(LoadTemplate("Field", R"({ "Graphic": {}, "InputField": { "characterLimit": 9 } })"))
                           ->GetComponent<InputField>();
    field->Focus();
    SDL_Event event{.key = {.type = SDL_KEYDOWN}};
    event.key.keysym = {.scancode = SDL_SCANCODE_V, .sym = letter, .mod = KMOD_LCTRL};
    SDL_PushEvent(&event);
    if (letter == kRussianV) {
      // Such a layout may also send the letter as text, which must not be added behind what was
      // pasted.
      event = {.text = {.type = SDL_TEXTINPUT, .text = "м"}};
      SDL_PushEvent(&event);
    }
    window->HandleEvents();
    EXPECT_EQ(field->GetText(), "GCSUPH");
  }
}

TEST_F(PictureTest, CtrlTypesNothingButAltGrDoes) {
  const auto window = Window::Open("Test", 400, 300);
  ASSERT_TRUE(window);
  const auto field =
      Instantiate(LoadTemplate("Field", R"({ "Graphic": {}, "InputField": {} })"))->GetComponent<InputField>();
  field->Focus();
  // Takes what opening and focusing have brought before the events of the test come.
  window->HandleEvents();
  // Ctrl alone makes a shortcut, so its letter is dropped. The right Alt key types a sign, also
  // when Ctrl is reported along with it, so the other two arrive.
  for (const auto& [modifiers, letter] :
       {std::pair<int, const char*>{KMOD_LCTRL, "ф"}, {KMOD_RALT, "€"}, {KMOD_LCTRL | KMOD_RALT, "ł"}}) {
    SDL_Event event{.key = {.type = SDL_KEYDOWN}};
    event.key.keysym = {.scancode = SDL_SCANCODE_A, .mod = static_cast<Uint16>(modifiers)};
    SDL_PushEvent(&event);
    event = {.text = {.type = SDL_TEXTINPUT}};
    SDL_strlcpy(event.text.text, letter, sizeof event.text.text);
    SDL_PushEvent(&event);
    window->HandleEvents();
  }
  EXPECT_EQ(field->GetText(), "€ł");
}

// An input method may hold a letter that is still being composed when the next key is pressed. SDL
// then reports the key first and the finished letter after it, yet the letter belongs in front.
TEST_F(PictureTest, AKeyThatEndsALetterComesBehindIt) {
  const auto window = Window::Open("Test", 400, 300);
  ASSERT_TRUE(window);
  const auto field =
      Instantiate(LoadTemplate("Field", R"({ "Graphic": {}, "InputField": {} })"))->GetComponent<InputField>();
  std::string submitted;
  const auto onSubmit = field->Submitted.Subscribe([&](const std::string& text) { submitted = text; });
  field->Focus();
  window->HandleEvents();
  const auto push = [](Uint32 type, const char* text) {
    SDL_Event event{.text = {.type = type}};
    SDL_strlcpy(event.text.text, text, sizeof event.text.text);
    if (type == SDL_TEXTEDITING) SDL_strlcpy(event.edit.text, text, sizeof event.edit.text);
    SDL_PushEvent(&event);
  };
  for (const auto key : {SDLK_1, SDLK_RETURN}) {
    push(SDL_TEXTEDITING, "글");
    // Handled by itself, so that the letter is already being composed when the key arrives.
    window->HandleEvents();
    SDL_Event event{.key = {.type = SDL_KEYDOWN}};
    event.key.keysym.sym = key;
    SDL_PushEvent(&event);
    if (key == SDLK_1) push(SDL_TEXTINPUT, "1");
    // The first round leaves the letter and then the 1. In the second the letter has to come
    // before Return takes effect, or the submitted text would lack it.
    push(SDL_TEXTINPUT, "글");
    push(SDL_TEXTEDITING, "");
    window->HandleEvents();
  }
  EXPECT_EQ(submitted, "글1글");
}

TEST_F(PictureTest, InputMethodsKnowWhereTheCaretIs) {
  const auto window = Window::Open("Test", 400, 300);
  ASSERT_TRUE(window);
  const auto field = Instantiate(LoadTemplate("Canvas", R"({ "Canvas": {}, "children": {
    "Field": { "Graphic": {}, "InputField": { "label": "Text", "caret": "Caret" }, "children": {
      "Text": { "Label": { "fontSize": 60 }, "RectTransform": { "sizeDelta": [900, 80] } },
      "Caret": { "Graphic": {} } } } } })"))
                         ->GetTransform()
                         ->Find("Field")
                         ->GetComponent<InputField>();
  field->Focus();
  // Returns how far the place that input methods are told has moved. Three rounds let a change get
  // through layout and drawing to the next report.
  const auto change = [&] {
    const auto before = s_inputPlace;
    for (int i = 0; i < 3; ++i) {
      window->HandleEvents();
      Frames(1);
    }
    return std::pair(s_inputPlace.x - before.x, s_inputPlace.y - before.y);
  };
  // The first place is told here and its change ignored, so that the later ones start from a
  // settled caret.
  change();
  TextInput::Type("name");
  const auto [typed, line] = change();
  EXPECT_GT(typed, 10);
  EXPECT_EQ(line, 0);
  field->GetRect()->SetAnchors({0.75f, 0.25f}, {0.75f, 0.25f});
  // A quarter of 400 to the right is 100. A quarter of 300 down is 75, which is positive because
  // the window counts from above.
  EXPECT_EQ(change(), std::pair(100, 75));
  Screen::SetSize({800, 600});  // as when the player has chosen another resolution
  // Input methods need the place in the window, which keeps its size when only the game's
  // resolution changes.
  EXPECT_EQ(change(), std::pair(0, 0));
}

TEST_F(PictureTest, WindowsTellWhatHappens) {
  auto window = Window::Open("Test", 400, 300);
  ASSERT_TRUE(window);
  EXPECT_TRUE(SDL_IsScreenSaverEnabled());  // The focus may stay elsewhere.
  EXPECT_TRUE(window->HandleEvents());
  std::vector<std::string> log;
  const auto hear = [&](auto& event, const std::string& what) {
    return event.Subscribe(
        [&log, what](auto value) { log.push_back(what + " " + std::to_string(static_cast<int>(value))); });
  };
  // The subscriptions are held to the end of the test, so the log hears everything that is handled
  // below.
  const Subscription subscriptions[] = {hear(Application::Focuses(), "focus"), hear(Application::Pauses(), "pause"),
                                        hear(Keyboard::Presses(), "key"), hear(Keyboard::Releases(), "release")};
  const auto push = [](Uint32 type, auto change) {
    SDL_Event event{};
    event.type = type;
    change(event);
    SDL_PushEvent(&event);
  };
  const auto key = [&](Uint32 type, SDL_Scancode code) {
    push(type, [code](SDL_Event& event) { event.key.keysym.scancode = code; });
  };
  const auto change = [&](SDL_WindowEventID what) {
    push(SDL_WINDOWEVENT, [what](SDL_Event& event) { event.window.event = what; });
  };
  key(SDL_KEYDOWN, SDL_SCANCODE_ESCAPE);
  // A key that is held down repeats, but the log must show only one press.
  key(SDL_KEYDOWN, SDL_SCANCODE_ESCAPE);
  key(SDL_KEYUP, SDL_SCANCODE_ESCAPE);
  key(SDL_KEYDOWN, SDL_SCANCODE_RCTRL);
  // The window was never minimized, so this must not be heard as a pause that ends.
  change(SDL_WINDOWEVENT_RESTORED);
  change(SDL_WINDOWEVENT_MINIMIZED);
  change(SDL_WINDOWEVENT_FOCUS_LOST);
  for (const int x : {10, 99}) push(SDL_MOUSEMOTION, [x](SDL_Event& event) { event.motion.x = x; });
  push(SDL_MOUSEBUTTONDOWN, [](SDL_Event& event) {
    event.button.button = SDL_BUTTON_RIGHT;
    event.button.x = 99;
  });
  EXPECT_TRUE(window->HandleEvents());
  const auto text = [](const char* what, Key one) { return what + std::to_string(static_cast<int>(one)); };
  // The order is that of the events; the right Ctrl key has no release, since none was sent.
  EXPECT_THAT(log, ElementsAre(text("key ", Key::Escape), text("release ", Key::Escape), text("key ", Key::RightCtrl),
                               "pause 1", "focus 0"));
  // While the window lacks the focus, the screen saver may run; it is held off only once the focus
  // is back.
  EXPECT_TRUE(SDL_IsScreenSaverEnabled());
  change(SDL_WINDOWEVENT_FOCUS_GAINED);
  window->HandleEvents();
  EXPECT_FALSE(SDL_IsScreenSaverEnabled());
  // Points are the middles of pixels and count from below: x is 99 + 0.5 and y is 300 - 0 - 0.5.
  EXPECT_EQ(PointerInput::Position(), (Vector2{99.5f, 299.5f}));
  EXPECT_TRUE(PointerInput::IsPressed(PointerButton::Secondary));

  // On a phone a touch is a finger, and on a desktop it holds the left button, whatever other fingers do.
  const auto finger = [&](Uint32 type, SDL_FingerID id, float place) {
    push(type, [=](SDL_Event& event) {
      // Places of fingers are fractions of the window, so 0.25 is x = 100 and 75 from above, which
      // is 225 from below.
      event.tfinger.fingerId = id;
      event.tfinger.x = event.tfinger.y = place;
    });
    window->HandleEvents();
  };
  int fingers = 0;
  const auto downs = Touches::FingerDowns().Subscribe([&](Finger&) { ++fingers; });
  for (const bool isPhone : {true, false}) {
    Touches::SetMouseIsAFinger(isPhone);
    finger(SDL_FINGERDOWN, 7, 0.25f);
    finger(SDL_FINGERDOWN, 8, 0.5f);
    finger(SDL_FINGERUP, 8, 0.5f);
    // The pointer stays with the first finger, although a second one has come and gone elsewhere.
    EXPECT_EQ(PointerInput::Position(), (Vector2{100, 225}));
    EXPECT_TRUE(PointerInput::IsPressed());
    EXPECT_EQ(Mouse::IsPressed(PointerButton::Primary), !isPhone);
    finger(SDL_FINGERUP, 7, 0.25f);
    EXPECT_FALSE(PointerInput::IsPressed());
    // Counts both fingers on a phone and none on a desktop, and sets the count back to 0 for the
    // next pass.
    EXPECT_EQ(std::exchange(fingers, 0), isPhone ? 2 : 0);
  }

  // The touch has taken the pointer along, which SDL doesn't know.
  SDL_SysWMmsg original{};
  // X's own event carries the true place, while the SDL event after it has none. The pointer must
  // go to 42 + 0.5 and 300 - 99 - 0.5.
  original.msg.x11.event.xbutton = {.type = ButtonPress, .x = 42, .y = 99};
  push(SDL_SYSWMEVENT, [&](SDL_Event& event) { event.syswm.msg = &original; });
  push(SDL_MOUSEBUTTONDOWN, [](SDL_Event& event) { event.button.button = SDL_BUTTON_LEFT; });
  window->HandleEvents();
  EXPECT_EQ(PointerInput::Position(), (Vector2{42.5f, 200.5f}));

  Display::Change({.width = 3000, .height = 2000});  // as it was chosen on a larger display
  window->HandleEvents();
  EXPECT_LE(Screen::Size().x, Display::CurrentResolution().width);
  EXPECT_LE(Screen::Size().y, Display::CurrentResolution().height);

  // Stands for the player pulling at the window's edge. The change of settings that follows must
  // not bring back an earlier size.
  SDL_SetWindowSize(SDL_GetWindowFromID(1), 500, 200);
  window->HandleEvents();
  auto settings = Display::Current();
  settings.hasVSync = !settings.hasVSync;
  Display::Change(settings);
  window->HandleEvents();
  EXPECT_EQ(Screen::Size(), (Vector2{500, 200}));
  window->Draw();
  push(SDL_QUIT, [](SDL_Event&) {});
  // A request to quit is told by false; the calls before have returned true.
  EXPECT_FALSE(window->HandleEvents());

  // The old window must be gone before another is opened, or the two would exist side by side.
  window = nullptr;
  window = Window::Open("Test", 400, 300);
  EXPECT_EQ(Screen::Size(), (Vector2{500, 200}));  // as the player has left it
}

}  // namespace
}  // namespace game
