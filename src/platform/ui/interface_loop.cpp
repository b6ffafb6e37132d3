/*
 * Ties the interface to the frame loop and the screen. EndFrame keeps a strict order: layouts
 * settle before the picture is made from them, and the pointer comes last to meet the new picture.
 */
#include "platform/ui/interface_loop.h"

#include <vector>

#include "platform/core/subscription.h"
#include "platform/tasks/frame_loop.h"
#include "platform/text/glyph_atlas.h"
#include "platform/ui/canvas.h"
#include "platform/ui/graphic.h"
#include "platform/ui/layout.h"
#include "platform/ui/picture.h"
#include "platform/ui/pointer.h"
#include "platform/ui/screen.h"

namespace game {
namespace {

void EndFrame() {
  Graphic::StepFades();
  Layout::RebuildMarked();
  UIPicture::Update();
  PointerInput::Refresh();
}

// Letters have the size that the screen needs.
void FitScreen() {
  GlyphAtlas::Clear();
  for (auto* const canvas : Canvas::All()) {
    canvas->GetRect()->Arrange();
    // Inactive ones too: their meshes still point into the cleared atlas.
    for (const auto& graphic : canvas->GetComponentsInChildren<Graphic>(true)) graphic->SetVerticesDirty();
  }
}

}  // namespace

void StartInterfaceLoop() {
  // A static is set up once, so further calls add no listeners; it is never deleted, so the
  // subscriptions last.
  static const auto& subscriptions = *new std::vector<Subscription>([] {
    std::vector<Subscription> all;
    all.push_back(FrameLoop::AddListener(FramePhase::Last, &EndFrame));  // what was destroyed has left by now
    all.push_back(Screen::Changed().Subscribe(&FitScreen));
    return all;
  }());
  static_cast<void>(subscriptions);
}

}  // namespace game
