/*
 * Holds the screen's size, its safe area and the function that captures it, all shared by the
 * whole program, and tells subscribers when the size or the area changes.
 */
#include "platform/ui/screen.h"

#include <utility>

namespace game {
namespace {

Vector2 s_size{1920, 1080};
Rect s_safeArea{0, 0, 1920, 1080};
std::function<std::shared_ptr<Texture>()> s_capture;

}  // namespace

Vector2 Screen::Size() { return s_size; }
Rect Screen::SafeArea() { return s_safeArea; }

std::shared_ptr<Texture> Screen::Capture() {
  if (s_capture) return s_capture();
  // Until a function is set, callers get a texture of the screen's size.
  return New<Texture>("Screen", static_cast<int>(s_size.x), static_cast<int>(s_size.y), Color32{0, 0, 0});
}

void Screen::SetCapture(std::function<std::shared_ptr<Texture>()> capture) { s_capture = std::move(capture); }

void Screen::SetSize(Vector2 size) { SetSize(size, {0, 0, size.x, size.y}); }

void Screen::SetSize(Vector2 size, const Rect& safeArea) {
  if (size == s_size && safeArea == s_safeArea) return;
  s_size = size;
  s_safeArea = safeArea;
  // Raised after both are stored, since listeners such as SafeAreaController read them back.
  Changed().Raise();
}

Event<>& Screen::Changed() {
  static Event<> changed;
  return changed;
}

}  // namespace game
