/*
 * Looks for faults that a player would notice on the screen and returns them as lines of text,
 * each with the path of its object where there is one. CheckScreen tries one screen shape after
 * another and has CheckScreenAsItIs settle the layout, pick the canvas and run a Check. That walks
 * down the tree with a Place, which carries what an object inherits from those above, and compares
 * the texts with each other at the end. Positions are in pixels of the screen; limits in canvas
 * units or millimetres are converted to them, except in CheckGroup, which stays in local units.
 */
#include "platform/screen_check/screen_check.h"

#include <algorithm>
#include <cmath>
#include <regex>
#include <set>

#include "platform/core/fields.h"
#include "platform/core/format.h"
#include "platform/device/stand_in_phone.h"
#include "platform/localisation/localisation.h"
#include "platform/scene/template_gaps.h"
#include "platform/text/font.h"
#include "platform/ui/canvas.h"
#include "platform/ui/finger_aim.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "platform/ui/picture.h"
#include "platform/ui/screen.h"
#include "platform/ui/scroll_view.h"
#include "platform/ui/selectable.h"

namespace game {
namespace {

// In units of the canvas.
constexpr float kSlack = 2;
constexpr float kSmallestText = 18;
constexpr float kSmallestControl = 56;

// In millimetres, for fingers and eyes on a phone.
constexpr float kMillimetresPerInch = 25.4f;
constexpr float kFinger = kFingerWidth * kMillimetresPerInch;
// In square millimetres: 10 by 4.2 is just enough, 8 by 5 is too little.
constexpr float kSmallestRoom = 6 * 7;  // what is wider may be lower
constexpr float kSmallestLetter = 1.15f;
constexpr float kCapital = 0.7f;  // parts of a text's size

// Pixels on a phone's shape, where it counts; otherwise 0.
float Millimetre() {
  const auto screen = Screen::Size();
  // Only shapes wider than 2:1 count: 2400x1080 does, as 2400 is more than 2160, but 1920x1080
  // doesn't. With 0 as the result, the limits in millimetres become 0 and no size falls below
  // them.
  const bool isPhone = StandInPhone::IsInUse() && screen.x > 2 * screen.y;
  return isPhone ? screen.x / (StandInPhone::kWidth * kMillimetresPerInch) : 0;
}

// An upright rectangle of the screen, in pixels.
struct Area {
  // Without limits, so that an intersection with it changes nothing. A Place begins like this,
  // before any mask.
  Vector2 min{-HUGE_VALF, -HUGE_VALF};
  Vector2 max{HUGE_VALF, HUGE_VALF};

  static Area Safe() { return {Screen::SafeArea().Min(), Screen::SafeArea().Max()}; }
  static Area Of(const RectTransform& rect) { return Of(rect, rect.LocalRect()); }
  static Area Of(const RectTransform& rect, const Rect& local) {
    // Two opposite corners are enough for an upright rectangle. The minimum and maximum put them
    // in order again if it is mirrored.
    const auto a = rect.LocalToWorld().TransformPoint({local.x, local.y, 0});
    const auto b = rect.LocalToWorld().TransformPoint({local.Max().x, local.Max().y, 0});
    return {{std::min(a.x, b.x), std::min(a.y, b.y)}, {std::max(a.x, b.x), std::max(a.y, b.y)}};
  }

  // Areas that don't meet give a negative side: 0 to 10 and 15 to 20 become 15 to 10, which is -5.
  // The comparison of texts relies on that.
  Area operator&(const Area& other) const {
    return {{std::max(min.x, other.min.x), std::max(min.y, other.min.y)},
            {std::min(max.x, other.max.x), std::min(max.y, other.max.y)}};
  }
  float ShorterSide() const { return std::min(max.x - min.x, max.y - min.y); }
  bool IsIn(const Area& other, float slack) const {
    return min.x > other.min.x - slack && min.y > other.min.y - slack && max.x < other.max.x + slack &&
           max.y < other.max.y + slack;
  }
};

// Asks only about the object itself. What is below a hidden one is left out because
// ForEachShownChild doesn't pass it on.
bool IsHidden(const RectTransform& rect) {
  const auto& parts = rect.GetParts();
  return !rect.GetGameObject()->IsActive() || (parts.canvas && !parts.canvas->IsEnabled()) ||
         (parts.group && parts.group->Alpha() == 0) || rect.LocalScale().x == 0 || rect.LocalScale().y == 0;
}

template <class Function>
void ForEachShownChild(const RectTransform& rect, Function function) {
  // Goes over the live list of children, so the function mustn't change the tree. A child without
  // a RectTransform is passed over with all below it.
  for (auto* const child : rect.ChildList())
    if (const auto inner = child->As<RectTransform>(); inner && !IsHidden(*inner)) function(*inner);
}

bool ShowsAnything(const RectTransform& rect) {
  bool shows = std::ranges::any_of(rect.GetParts().graphics, [](const Graphic* one) { return one->Alpha() > 0; });
  ForEachShownChild(rect, [&](const RectTransform& child) { shows = shows || ShowsAnything(child); });
  return shows;
}

Ref<GameObject> UppermostCanvas() {
  const Canvas* top = nullptr;
  for (const auto* const canvas : Canvas::All()) {
    if (!canvas->IsActiveAndEnabled() || !canvas->IsRoot() || IsHidden(*canvas->GetRect())) continue;
    // Of canvases with the same order the later in the list wins. The walk through the canvas
    // comes last, as it costs the most.
    if ((!top || canvas->SortingOrder() >= top->SortingOrder()) && ShowsAnything(*canvas->GetRect())) top = canvas;
  }
  return top ? top->GetGameObject() : nullptr;
}

// A term, a place for a value, or a tag that wasn't understood.
bool IsRaw(const std::string& text) {
  // Finds "{0}", "Shop/BUY_NOW", "SHOP_TITLE" and "<color=". A text such as "12/40" passes, since
  // letters have to stand before the slash. Static, because building the expression is slow.
  static const std::regex raw(R"(\{[^}]*\}|^[A-Za-z]+/[A-Z][A-Z0-9_]+$|^[A-Z]+(_[A-Z0-9]+)+$|</?[a-z]+[=> ])");
  // Each alternative needs one of these four characters, so a text without them is spared the slow
  // search.
  return text.find_first_of("{/_<") != std::string::npos && std::regex_search(text, raw);
}

class FontFinder final : public Fields {
 public:
  Ref<Font> Found;

 private:
  void Field(const char* /*name*/, void* value, const FieldType& type) override {
    // The type is recognised by the address of its description, and only then is the cast right.
    // With several fonts the last one counts.
    if (&type == &FieldTypeOf<Ref<Font>>()) Found = *static_cast<Ref<Font>*>(value);
  }
};

// How high its capitals are when its lines have this height.
float CapitalOf(Label& label, float line) {
  FontFinder font;
  label.Visit(font);
  // The line height divided by the font's ascent less descent gives the text's size. A line of 24
  // with 1.2 makes 20, and capitals of 14. Without a font the line height is taken as the size.
  return kCapital * line / (font.Found ? font.Found->Ascent() - font.Found->Descent() : 1);
}

// One walk through a window.
class Check {
 public:
  explicit Check(float unit) : _unit(unit), _slack(kSlack * unit), _millimetre(Millimetre()) {}

  std::vector<std::string> Run(RectTransform& top) {
    Visit(top, {top.Name()});
    // Each pair is compared once, and the fault goes to the text that the walk met later. They
    // have to overlap by more than the slack in both directions, so mere touching is no fault.
    for (auto a = _texts.begin(); a != _texts.end(); ++a)
      for (auto b = a + 1; b != _texts.end(); ++b)
        if ((a->ink & b->ink).ShorterSide() > _slack) Report(b->path, "its text lies over " + a->path);
    // Empties the list, so a Check is good for one Run.
    return std::move(_faults);
  }

 private:
  // Passed by value, so what one branch of the tree sets doesn't reach its siblings.
  struct Place {
    std::string path;
    Area clip;
    // Below a scroll view things may lie out of sight, as they can be scrolled into view.
    bool scrolls = false;
    // Set by the tag "Loose" for an object and all below it, which frees them from the rules about
    // placing and size on a phone.
    bool isLoose = false;
  };
  struct ShownText {
    std::string path;
    Area ink;
  };

  void Report(const std::string& path, const std::string& what) { _faults.push_back(Format("{0}: {1}", path, what)); }

  void Visit(RectTransform& rect, Place place) {
    const auto& parts = rect.GetParts();
    place.isLoose = place.isLoose || rect.GetGameObject()->Tag == "Loose";
    CheckTemplate(rect, place);
    for (auto* const graphic : parts.graphics) {
      if (const auto label = graphic->As<Label>()) CheckText(*label, place);
      if (const auto image = graphic->As<Image>()) CheckImage(*image, place);
    }
    // A control that can't be used at present needs no room for a finger.
    if (const auto control = rect.GetComponent<Selectable>();
        control && control->IsEnabled() && control->CanInteract() && !place.isLoose)
      CheckControl(rect, place);
    // The content of a scroll view may be larger than the view, so the view isn't measured as a
    // group.
    const bool scrolls = static_cast<bool>(rect.GetComponent<ScrollView>());
    if (parts.layout && !place.isLoose && !scrolls) CheckGroup(rect, place);

    // Comes after the object's own checks: its mask and its scrolling concern only what is below
    // it.
    if (parts.mask) place.clip = place.clip & Area::Of(rect);
    place.scrolls = place.scrolls || scrolls;
    ForEachShownChild(rect, [&](RectTransform& child) {
      auto inner = place;
      inner.path += "/" + child.Name();
      Visit(child, std::move(inner));
    });
  }

  void CheckTemplate(const RectTransform& rect, const Place& place) {
    const auto gaps = rect.GetComponent<TemplateGaps>();
    if (!gaps) return;
    if (gaps->IsPlain) Report(place.path, "is a plain template");
    for (const auto& field : gaps->EmptyFields) Report(place.path, Format("the field {0} is empty", field));
  }

  void CheckImage(const Image& image, const Place& place) {
    // A rectangle of plain colour may do without a picture. One that would keep a picture's
    // proportions, or still has the default colour, is taken to lack one.
    const bool wantsSprite = image.PreservesAspect() || image.GetColor() == Color();
    if (!image.HasLook() && image.Alpha() > 0 && wantsSprite) Report(place.path, "has no picture");
  }

  void CheckText(Label& label, const Place& place) {
    // Has to come before the return below, since an empty text has no mesh.
    if (label.GetText().empty() && !label.Sample().empty()) Report(place.path, "nobody has written its text");
    if (label.Mesh().Vertices.empty() || label.Alpha() == 0) return;
    std::string shown;
    float size = 0;
    for (const auto& one : label.Characters()) {
      // The patterns for raw text are plain ASCII, so a question mark can stand for anything else.
      shown += one.character < 128 ? static_cast<char>(one.character) : '?';
      size = std::max(size, one.place.height);
    }
    if (IsRaw(shown)) Report(place.path, Format("shows the raw text \"{0}\"", shown));
    if (size < kSmallestText) Report(place.path, "its text is too small");
    // The size is in the label's own units, and the scale turns it into pixels. When a millimetre
    // is 0 no letter is smaller than the limit, so the division below isn't reached.
    if (const float letter = CapitalOf(label, size) * label.GetRect()->LossyScale().y;
        !place.isLoose && letter < kSmallestLetter * _millimetre)
      Report(place.path, Format("its letters are {0:F1} mm high on a phone", letter / _millimetre));
    const auto ink = Area::Of(*label.GetRect(), label.MeshBounds());
    // Measured against the label's own rectangle, with twice the usual slack: 4 units of the
    // canvas on each side.
    if (!ink.IsIn(Area::Of(*label.GetRect()), 2 * _slack)) Report(place.path, "its text doesn't fit");
    if (place.isLoose) return;
    if (!place.scrolls && !ink.IsIn(Area::Safe() & place.clip, _slack))
      Report(place.path, "its text is cut or off the screen");
    // Cut to what the masks show, so that a text scrolled out of sight can't lie over another.
    _texts.push_back({place.path, ink & place.clip});
  }

  void CheckControl(RectTransform& rect, const Place& place) {
    const auto area = Area::Of(rect);
    // Whatever fills the safe area would be reported as covered by the popup in front of it.
    if (Area::Safe().IsIn(area, 1)) return;  // the ground behind a popup
    // The one pixel allows for rounding.
    if (area.ShorterSide() < kSmallestControl * _unit - 1) Report(place.path, "is too small to hit");
    if (place.scrolls) return;
    if (!area.IsIn(Area::Safe(), _slack)) return Report(place.path, "is off the screen");
    // The first hit at the middle is the one that gets the touch. A child of the control counts as
    // the control, as its label or icon often lies on top.
    const auto hit = UIPicture::ObjectsAt((area.min + area.max) * 0.5f);
    if (hit.empty())
      Report(place.path, "can't be hit");
    else if (hit[0] != rect.GetGameObject() && !hit[0]->GetTransform()->IsBelow(&rect))
      Report(place.path, "is covered by " + hit[0]->Name());
    else if (area.ShorterSide() < kFinger * _millimetre)
      CheckForFingers(rect, area, place);
  }

  // Measured in the way in which fingers find it.
  void CheckForFingers(RectTransform& rect, const Area& area, const Place& place) {
    const auto middle = (area.min + area.max) * 0.5f;
    // Walks from the middle in 18 steps, at most half a finger's width, and stops before the first
    // point that belongs to something else. With 12 steps free to the right and 18 to the left,
    // the width is 30/36 of a finger. Dividing by the millimetre works because CheckControl comes
    // here only for a side below a limit that is 0 without a phone.
    const auto room = [&](Vector2 way) {
      constexpr int kSteps = 18;
      const float step = kFinger * _millimetre / 2 / kSteps;
      int steps = 0;
      while (steps < kSteps && IsMeant(rect, middle + way * (step * static_cast<float>(steps + 1)))) ++steps;
      return step * static_cast<float>(steps) / _millimetre;
    };
    const float width = room({1, 0}) + room({-1, 0});
    const float height = room({0, 1}) + room({0, -1});
    if (width * height < kSmallestRoom)
      Report(place.path, Format("has {0:F1} x {1:F1} mm for a finger", width, height));
  }

  bool IsMeant(RectTransform& rect, Vector2 finger) const {
    const auto hit = UIPicture::LastSeenAt(finger + AimOfFinger(finger, kFinger * _millimetre));
    return hit && (hit == rect.GetGameObject() || hit->GetTransform()->IsBelow(&rect));
  }

  // By the children's sizes before any scaling, which an animation may have given them.
  void CheckGroup(const RectTransform& rect, const Place& place) {
    // Both rectangles are in the group's own units, so the slack here is kSlack and not its value
    // in pixels.
    const Area room{rect.LocalRect().Min(), rect.LocalRect().Max()};
    ForEachShownChild(rect, [&](const RectTransform& child) {
      if (const auto* const element = child.GetParts().element; element && element->IgnoresLayout()) return;
      const Vector2 at{child.LocalPosition().x, child.LocalPosition().y};
      if (!Area{at + child.LocalRect().Min(), at + child.LocalRect().Max()}.IsIn(room, kSlack))
        Report(place.path, "is too small for " + child.Name());
    });
  }

  const float _unit;  // in pixels
  const float _slack;
  const float _millimetre;
  std::vector<std::string> _faults;
  std::vector<ShownText> _texts;
};

void Settle() {
  // The layout goes first, since the picture, which answers what lies under a finger, has to be
  // made from the new sizes.
  Layout::RebuildMarked();
  UIPicture::Update();
}

}  // namespace

// Leaves the notch free on both sides: 2400 wide with a notch of 100 gives a safe area from 100 to
// 2300.
void ScreenShape::Apply() const { Screen::SetSize(size, {notch, 0, size.x - 2 * notch, size.y}); }

std::vector<std::string> CheckScreenAsItIs(Ref<GameObject> top) {
  Settle();
  if (!top) top = UppermostCanvas();
  const auto canvas = top ? top->GetComponentInParent<Canvas>() : nullptr;
  // Returned as a fault, so that a missing screen doesn't pass for a faultless one.
  if (!canvas) return {"Nothing is shown."};
  auto faults = Check(canvas->ScaleFactor()).Run(*top->GetComponent<RectTransform>());
  for (const auto& term : Localisation::TakeUnknownTerms()) faults.push_back(Format("The term {0} has no text.", term));
  return faults;
}

std::vector<std::string> CheckScreen(Ref<GameObject> top) {
  const auto size = Screen::Size();
  const auto safeArea = Screen::SafeArea();
  std::vector<std::string> faults;
  // A fault found in several shapes is listed once, with the first shape that shows it. Texts with
  // measures in them differ, so "1.0 mm" and "1.1 mm" are both listed.
  std::set<std::string> known;
  for (const auto& shape : kScreenShapes) {
    shape.Apply();
    for (const auto& fault : CheckScreenAsItIs(top))
      if (known.insert(fault).second) faults.push_back(Format("{0} ({1}x{2})", fault, shape.size.x, shape.size.y));
  }
  // Puts back the size from before and lays out again, so that the caller finds the screen in its
  // former shape.
  Screen::SetSize(size, safeArea);
  Settle();
  return faults;
}

}  // namespace game
