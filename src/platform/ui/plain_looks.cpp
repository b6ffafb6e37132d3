/*
 * Furnishes interface components with a simple appearance: the Make functions set colours and
 * texts, build the child objects a control needs and hand these over to it. SetPlainLooks
 * registers them by component type, along with Arrange, which gives a view a background and a
 * flowing layout. The helpers in the plain namespace do the common work; they leave an existing
 * graphic as it is and reuse an existing layout element, so they can be applied to objects that
 * are already partly furnished.
 */
#include "platform/ui/plain_looks.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <memory>
#include <string>

#include "platform/scene/plain_template.h"
#include "platform/scene/template.h"
#include "platform/ui/canvas.h"
#include "platform/ui/dropdown.h"
#include "platform/ui/image.h"
#include "platform/ui/input_field.h"
#include "platform/ui/label.h"
#include "platform/ui/layout.h"
#include "platform/ui/scroll_view.h"
#include "platform/ui/slider.h"
#include "platform/ui/toggle.h"

namespace game {
namespace {

using namespace plain;

constexpr Color kWindow{0.13f, 0.17f, 0.22f, 0.95f};
constexpr Color kPanel{0.18f, 0.23f, 0.29f};
constexpr float kHeight = 68;
constexpr float kFontSize = 30;

// "_acceptButton" -> "Accept button", "URLOpener" -> "URL opener"
std::string CaptionOf(const GameObject& object) {
  const auto& name = object.Name();
  const auto isUpper = [&](std::size_t i) { return std::isupper(static_cast<unsigned char>(name[i])) != 0; };
  const auto isLower = [&](std::size_t i) { return std::islower(static_cast<unsigned char>(name[i])) != 0; };
  std::string caption;
  // A capital begins a new word when it follows something other than a capital or comes before a
  // small letter. In "URLOpener" the R and L do neither, while the O stands before a "p" and so
  // gets a space. Looking back is possible because the caption is no longer empty by then.
  for (std::size_t i = 0; i < name.size(); ++i) {
    const auto letter = static_cast<unsigned char>(name[i]);
    if (letter == '_') continue;
    if (caption.empty()) {
      caption += static_cast<char>(std::toupper(letter));
    } else if (isUpper(i) && (!isUpper(i - 1) || isLower(i + 1))) {  // a text ends with a zero
      // A name may have spaces of its own: "Big Box" becomes "Big box" with a single one.
      if (caption.back() != ' ') caption += ' ';
      // The first letter of an abbreviation stays a capital: "myURL" gives "My URL".
      caption += static_cast<char>(isUpper(i + 1) ? letter : std::tolower(letter));
    } else {
      caption += name[i];
    }
  }
  return caption;
}

std::shared_ptr<Sprite> MakeRoundSprite() {
  constexpr int kRadius = 12;
  // Two radii and a middle of two pixels, 26 in all. The borders of 12 keep the corners in shape
  // while the middle is stretched.
  constexpr int kSize = 2 * kRadius + 2;
  const auto texture = New<Texture>("Round", kSize, kSize);
  const auto pixels = texture->Edit();
  for (int y = 0; y < kSize; ++y) {
    for (int x = 0; x < kSize; ++x) {
      // How far a pixel lies outside the middle, along one axis: 0 for pixels 12 and 13, and 12
      // for pixel 0.
      const auto beyond = [](int at) {
        return std::max(std::abs(static_cast<float>(at) - (kSize - 1) / 2.0f) - 0.5f, 0.0f);
      };
      // Falls from 1 to 0 across one pixel at the rim, for a smooth edge. At (3, 4) the distance
      // is about 12.04, which leaves 0.46 and an alpha of 117; at (0, 0) it is about 17, and
      // nothing remains.
      const auto inside = std::clamp(kRadius + 0.5f - std::hypot(beyond(x), beyond(y)), 0.0f, 1.0f);
      pixels[texture->IndexOf(x, y)].a = static_cast<std::uint8_t>(std::lround(inside * 255));
    }
  }
  return New<Sprite>("Round", texture, Padding{kRadius, kRadius, kRadius, kRadius});
}

// What another component on the same object has brought stays.
template <class T>
Ref<T> Require(GameObject& object) {
  const auto found = object.GetComponent<T>();
  return found ? found : object.AddComponent<T>();
}

void SetPrint(Label& label) {
  label.SetColor(kText);
  label.SetFontSize(kFontSize);
}

Ref<Label> AddCaption(const GameObject& object, const std::string& text) {
  const auto label = AddPart<Label>(object, "Text");
  label->SetText(text);
  SetPrint(*label);
  label->SetWraps(false);
  label->SetAlignment(HorizontalAlignment::Center, VerticalAlignment::Middle);
  return label;
}

void MakeLabel(GameObject& object) {
  const auto label = object.GetComponent<Label>();
  label->SetText(CaptionOf(object));
  SetPrint(*label);
}

void MakePicture(GameObject& object) {
  object.GetComponent<Graphic>()->SetColor(kText);  // on any ground, and hardly tinting a sprite
  SetRoom(object, kHeight, kHeight);
}

void MakeButton(GameObject& object) { AddCaptionedBox(object); }

void MakeToggle(GameObject& object) {
  const auto group = object.AddComponent<HorizontalLayoutGroup>();
  group->SetSpacing(12);
  group->SetAlignment(HorizontalAlignment::Left, VerticalAlignment::Middle);
  const auto box = AddPart<Image>(object, "Box");
  box->SetColor(kControl);
  SetRound(box);
  SetRoom(*box->GetGameObject(), 44, 44);
  // A child of the box and not of the row, so the layout group arranges just the box and the
  // caption.
  const auto mark = AddPart<Image>(*box->GetGameObject(), "Mark");
  mark->SetColor(kAccent);
  mark->GetRect()->SetSizeDelta({22, 22});
  const auto toggle = object.GetComponent<Toggle>();
  toggle->SetTargetGraphic(box);
  toggle->SetMark(mark);
  AddCaption(object, CaptionOf(object));
}

Ref<RectTransform> AddHandle(const GameObject& track, Vector2 size) {
  const auto handle = AddPart<Image>(track, "Handle");
  handle->SetColor(kText);
  SetRound(handle);
  handle->GetRect()->SetSizeDelta(size);
  return handle->GetRect();
}

void MakeSlider(GameObject& object) {
  if (!object.GetComponent<Graphic>()) object.AddComponent<Image>()->SetAlpha(0);  // can be grabbed anywhere
  SetRoom(object, 320, kHeight);
  const auto track = AddPart<Image>(object, "Track");
  track->SetColor(kControl);
  SetRound(track);
  // Anchored to both ends at half the height, so the track follows the width of the object.
  track->GetRect()->SetAnchors({0, 0.5f}, {1, 0.5f});
  // Shorter than the object by 32, the width of the handle: 320 leaves 288, which gives the handle
  // room at both ends.
  track->GetRect()->SetSizeDelta({-32, 10});
  const auto fill = AddPart<Image>(*track->GetGameObject(), "Fill");
  fill->SetColor(kAccent);
  SetRound(fill);
  fill->GetRect()->Fill();
  const auto slider = object.GetComponent<Slider>();
  slider->SetFill(fill->GetRect());
  slider->SetHandle(AddHandle(*track->GetGameObject(), {32, 32}));
}

void MakeScrollbar(GameObject& object) {
  AddBox(object, kDark);
  SetRoom(object, 320, 16);
  const auto handle = AddHandle(object, {});
  handle->Fill();
  object.GetComponent<Scrollbar>()->SetHandle(handle);
}

void MakeScrollView(GameObject& object) {
  AddBox(object, kDark);
  SetRoom(object, 640, 320);
  // Hides the rows that reach beyond the view.
  object.AddComponent<RectMask>();
  const auto content = AddPart<VerticalLayoutGroup>(object, "Content");
  content->SetPadding({12, 12, 12, 12});
  content->SetSpacing(8);
  content->GetGameObject()->AddComponent<ContentSizeFitter>()->SetFit(Axis::Vertical,
                                                                      ContentSizeFitter::Fit::Preferred);
  // Pivot and anchors both lie on the upper edge, so when the fitter changes the height for more
  // rows, the content grows downwards and its top stays in place.
  content->GetRect()->SetPivot({0.5f, 1});
  content->GetRect()->SetAnchors({0, 1}, {1, 1});
  content->GetRect()->SetOffsets({}, {});
  const auto view = object.GetComponent<ScrollView>();
  view->SetContent(content->GetRect());
  view->SetHorizontal(false);
}

void MakeDropdown(GameObject& object) {
  // The caption made here is handed to the dropdown below as its label.
  const auto label = AddCaptionedBox(object);
  Require<LayoutElement>(object)->Set(Axis::Horizontal, {240, -1, -1});  // also without a choice
  Require<LayoutElement>(object)->Set(Axis::Vertical, {kHeight, -1, -1});
  const auto list = AddPart<VerticalLayoutGroup>(object, "List");
  AddBox(*list->GetGameObject(), kDark);
  list->SetExpands(true, false);
  // The object arranges its children in a row, for the sake of the caption. The list must stay out
  // of that, or it would be squeezed in beside the text.
  list->GetGameObject()->AddComponent<LayoutElement>()->SetIgnoresLayout(true);
  list->GetGameObject()->AddComponent<ContentSizeFitter>()->SetFit(Axis::Vertical, ContentSizeFitter::Fit::Preferred);
  // The list's upper edge hangs on the lower edge of the object: it has the same width and grows
  // downwards with its entries.
  list->GetRect()->SetPivot({0.5f, 1});
  list->GetRect()->SetAnchors({0, 0}, {1, 0});
  list->GetRect()->SetOffsets({}, {});
  // One entry is built in full, as a button with a caption, and passed to the dropdown together
  // with the list.
  const auto entry = AddPart<Button>(*list->GetGameObject(), "Entry");
  MakeButton(*entry->GetGameObject());
  object.GetComponent<Dropdown>()->SetParts(label, list->GetRect(), entry);
}

void MakeInputField(GameObject& object) {
  AddBox(object, kDark);
  SetRoom(object, 440, kHeight);
  // Placeholder and text are made alike and fill the same area, 20 in from the left and the right,
  // so that one stands exactly where the other would.
  const auto add = [&](const char* name) {
    const auto label = AddPart<Label>(object, name);
    SetPrint(*label);
    label->SetWraps(false);
    label->SetAlignment(HorizontalAlignment::Left, VerticalAlignment::Middle);
    label->GetRect()->Fill();
    label->GetRect()->SetOffsets({20, 0}, {-20, 0});
    return label;
  };
  const auto placeholder = add("Placeholder");
  placeholder->SetText(CaptionOf(object));
  placeholder->SetAlpha(0.5f);
  const auto label = add("Text");
  // A child of the text, so it shares the text's space and the same inset.
  const auto caret = AddPart<Image>(*label->GetGameObject(), "Caret");
  caret->SetColor(kAccent);
  caret->GetRect()->SetSizeDelta({3, 36});
  object.GetComponent<InputField>()->SetParts(label, placeholder, caret);
}

// A view shows what it has in rows: over the whole screen when it is a window, otherwise as a panel.
void Arrange(GameObject& object) {
  // An object that already has a layout keeps it, and gets no background here either.
  if (object.GetComponent<LayoutGroup>()) return;
  // A canvas gets the window's colour on a plain image, with square corners; anything else gets a
  // rounded panel. In both cases an existing graphic stays as the background.
  if (!object.GetComponent<Canvas>())
    AddBox(object, kPanel);
  else if (!object.GetComponent<Graphic>())
    object.AddComponent<Image>()->SetColor(kWindow);
  const auto group = object.AddComponent<FlowLayoutGroup>();
  group->SetPadding({20, 20, 20, 20});
  group->SetSpacing({16, 16});
  group->SetAlignment(HorizontalAlignment::Center, VerticalAlignment::Middle);
}

}  // namespace

void SetPlainLooks() {
  PlainLooks::Set(Type::Of<Label>(), &MakeLabel);
  // MakePicture reaches its component through Graphic, so one function serves these three types.
  PlainLooks::Set(Type::Of<Graphic>(), &MakePicture);
  PlainLooks::Set(Type::Of<Image>(), &MakePicture);
  PlainLooks::Set(Type::Of<RawImage>(), &MakePicture);
  PlainLooks::Set(Type::Of<Button>(), &MakeButton);
  PlainLooks::Set(Type::Of<Toggle>(), &MakeToggle);
  PlainLooks::Set(Type::Of<Slider>(), &MakeSlider);
  PlainLooks::Set(Type::Of<Scrollbar>(), &MakeScrollbar);
  PlainLooks::Set(Type::Of<ScrollView>(), &MakeScrollView);
  PlainLooks::Set(Type::Of<Dropdown>(), &MakeDropdown);
  PlainLooks::Set(Type::Of<InputField>(), &MakeInputField);
  PlainLooks::SetArrange(&Arrange);
}

namespace plain {

void SetRound(Ref<Image> image) {
  // Made at the first call and then shared by all rounded images. The static pointer owns it until
  // the program ends, while the images are handed just the raw one.
  static const auto round = MakeRoundSprite();
  image->SetSprite(round.get());
  image->SetType(ImageType::Sliced);
}

void AddBox(GameObject& object, const Color& color) {
  // Whatever graphic is there keeps its colour and shape, and the given colour is ignored.
  if (object.GetComponent<Graphic>()) return;
  const auto image = object.AddComponent<Image>();
  image->SetColor(color);
  SetRound(image);
}

Ref<Label> AddCaptionedBox(GameObject& object) {
  AddBox(object, kControl);
  const auto group = object.AddComponent<HorizontalLayoutGroup>();
  group->SetPadding({28, 28, 16, 16});
  group->SetSpacing(12);
  // The caption takes all the room within the padding. As that is equal on opposite sides, its
  // centred text ends up in the middle of the box.
  group->SetExpands(true, true);
  return AddCaption(object, CaptionOf(object));
}

void SetRoom(GameObject& object, float width, float height) {
  // An element that is already there is changed and no second one is added.
  const auto element = Require<LayoutElement>(object);
  element->Set(Axis::Horizontal, {-1, width, -1});
  element->Set(Axis::Vertical, {-1, height, -1});
}

}  // namespace plain

}  // namespace game
