#include "platform/ui/pointer.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "platform/core/call_safely.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/pending_click.h"
#include "platform/ui/picture.h"
#include "platform/ui/pointer_turn.h"
#include "platform/ui/screen.h"

namespace game {
namespace {

using namespace std::chrono_literals;

constexpr float kDragDistance = 10;  // pixels that a finger may tremble
constexpr auto kLongestPauseInDoubleClick = 300ms;
constexpr auto kLongestPauseInSlowOne = 500ms;
// Of the screen's height: as near as a finger comes down again, and as far as it may come on the same control.
constexpr float kSamePlace = 0.05f;
constexpr float kSameControl = 0.2f;

// The state of a button between its press and its release.
struct Press {
  bool isPressed = false;
  bool isDragging = false;
  Vector2 position;
  Ref<GameObject> down;   // the object that was told of the press
  Ref<GameObject> click;  // the object that would get the click
  Vector2 clickPlace;     // and where it was
  Ref<GameObject> drag;
};

struct Click {
  Ref<GameObject> object;
  Vector2 place;  // of the object
  Vector2 position;
  GameTime::Duration time{};
};

struct Pointer {
  Vector2 position;
  bool isThere = false;
  std::array<Press, 3> presses;
  std::vector<Ref<GameObject>> hovered;  // from the inside out
  std::uint64_t seenVersion = 0;
};

struct Pointers {
  std::array<Pointer, PointerTurn::kPointers> all;
  std::size_t turn = 0;
  std::optional<Click> lastClick;  // unless something else has been pressed since
  Ref<GameObject> selected;
  bool isConfined = false;
};

Pointers& ThePointers() {
  static auto& pointers = *new Pointers;  // never destroyed: components may end with the program
  return pointers;
}

Pointer& ThePointer() { return ThePointers().all[ThePointers().turn]; }

template <class Handler>
bool Handles(Ref<GameObject> object) {
  const auto components = object->GetComponents<Component>();
  return std::ranges::any_of(components,
                             [](const auto& one) { return one->IsActiveAndEnabled() && one->template As<Handler>(); });
}

// The object itself or the nearest one above it that handles this; null when none does.
template <class Handler>
Ref<GameObject> HandlerFrom(Ref<GameObject> object) {
  for (auto at = object ? object->GetTransform() : nullptr; at; at = at->Parent())
    if (Handles<Handler>(at->GetGameObject())) return at->GetGameObject();
  return nullptr;
}

template <class Handler, class... Arguments>
void Tell(Ref<GameObject> object, void (Handler::*method)(Arguments...), std::type_identity_t<Arguments>... arguments) {
  if (!object) return;
  // What is hidden under the pointer hears that it is left: its tooltip would stay.
  constexpr bool kMayBeHidden = std::is_same_v<Handler, IPointerExitHandler>;
  for (const auto& component : object->GetComponents<Component>()) {
    // One before it may have changed that.
    if (!component || !(kMayBeHidden ? component->IsEnabled() : component->IsActiveAndEnabled())) continue;
    if (const auto handler = component->As<Handler>()) CallSafely([&] { (handler.Get()->*method)(arguments...); });
  }
}

PointerEvent NewEvent(Ref<GameObject> target) {
  PointerEvent event;
  event.Position = ThePointer().position;
  event.Target = target;
  return event;
}

PointerEvent NewEvent(Ref<GameObject> target, PointerButton button) {
  auto event = NewEvent(target);
  const auto& press = ThePointer().presses[static_cast<std::size_t>(button)];
  event.Button = button;
  event.PressPosition = press.position;
  event.IsDragging = press.isDragging;
  return event;
}

Ref<GameObject> UppermostAt(Vector2 position) {
  const auto objects = UIPicture::ObjectsAt(position);
  return objects.empty() ? nullptr : objects.front();
}

Ref<GameObject> Uppermost() { return ThePointer().isThere ? UppermostAt(ThePointer().position) : nullptr; }

Vector2 PlaceOf(Ref<GameObject> object) {
  const auto place = object ? object->GetTransform()->Position() : Vector3();
  return {place.x, place.y};
}

// Or on what stands below it in the tree.
bool IsOn(const GameObject& object, Ref<GameObject> pressed) {
  return pressed && (pressed.Get() == &object || pressed->GetTransform()->IsBelow(object.GetTransform()));
}

// What has moved since it was at that place takes the position along, as the battle's plates do while the view moves.
bool IsUppermost(Ref<GameObject> object, Vector2 place, Vector2 position) {
  return object && HandlerFrom<IPointerClickHandler>(UppermostAt(position + PlaceOf(object) - place)) == object;
}

// The second half of a double click means what the first has met, which may have moved. Whatever has come there since,
// such as the window that it has opened, or what lay below the one that it has closed, nobody has seen yet. Only where
// one control hides and the next one beside it appears, they may be one thing in several states.
bool IsMeantForWhatHasGone(Ref<GameObject> pressed) {
  const auto& last = ThePointers().lastClick;
  if (!last) return false;
  const auto now = HandlerFrom<IPointerClickHandler>(UppermostAt(last->position));
  const bool isOpposite = now && Handles<IOppositeControl>(now);
  const auto longestPause = isOpposite ? kLongestPauseInSlowOne : kLongestPauseInDoubleClick;
  if (GameTime::SinceStart() - last->time > longestPause) return false;
  if (pressed ? pressed == last->object : IsUppermost(last->object, last->place, last->position)) return false;
  const bool isItsNextState = now && !isOpposite && last->object && !last->object->IsActiveInHierarchy() &&
                              now->GetTransform()->Parent() == last->object->GetTransform()->Parent();
  if ((now && now == last->object) || isItsNextState) return false;
  const float farthest = now && now == pressed ? kSameControl : kSamePlace;
  return Length(ThePointer().position - last->position) <= farthest * Screen::Size().y;
}

// Calls the handlers whose objects or children the pointer has left or entered.
void Hover(Ref<GameObject> target) {
  std::vector<Ref<GameObject>> now;
  for (auto at = target ? target->GetTransform() : nullptr; at; at = at->Parent()) now.push_back(at->GetGameObject());
  const auto before = std::exchange(ThePointer().hovered, now);
  const auto isMissing = [](const auto& all, const auto& one) { return std::ranges::find(all, one) == all.end(); };
  auto event = NewEvent(target);
  for (const auto& object : before)
    if (isMissing(now, object)) Tell(object, &IPointerExitHandler::OnPointerExit, event);
  for (const auto& object : now)
    if (isMissing(before, object)) Tell(object, &IPointerEnterHandler::OnPointerEnter, event);
}

void Drag(Press& press, PointerEvent& event) {
  if (!press.isDragging) {
    if (Length(event.Position - press.position) < kDragDistance) return;
    press.isDragging = event.IsDragging = true;
    Tell(press.drag, &IBeginDragHandler::OnBeginDrag, event);
    if (press.down != press.drag) {  // a list is dragged by its buttons, which then aren't pressed any more
      Tell(std::exchange(press.down, nullptr), &IPointerUpHandler::OnPointerUp, event);
      press.click = nullptr;
    }
  }
  Tell(press.drag, &IDragHandler::OnDrag, event);
}

// What one finger drags, such as a list or a stick, hears no second one.
bool IsDraggedByOther(Ref<GameObject> object) {
  const auto& all = ThePointers().all;
  return object && std::ranges::any_of(all, [&](const Pointer& pointer) {
           return &pointer != &ThePointer() && std::ranges::count(pointer.presses, object, &Press::drag) > 0;
         });
}

}  // namespace

bool HasPendingClick(const GameObject& object) {
  const auto isOn = [&](const Press& press) { return IsOn(object, press.click); };
  return std::ranges::any_of(ThePointers().all,
                             [&](const Pointer& pointer) { return std::ranges::any_of(pointer.presses, isOn); });
}

PointerTurn::PointerTurn(std::size_t pointer) : _before(std::exchange(ThePointers().turn, pointer)) {}
PointerTurn::~PointerTurn() { ThePointers().turn = _before; }

void PointerInput::Move(Vector2 position) {
  auto& pointer = ThePointer();
  const auto delta = pointer.isThere ? position - pointer.position : Vector2();
  pointer.position = position;
  pointer.isThere = true;
  const auto target = UIPicture::LastSeenAt(position);  // Refresh tells what has changed since
  Hover(target);
  for (const auto button : {PointerButton::Primary, PointerButton::Secondary, PointerButton::Middle}) {
    auto& press = pointer.presses[static_cast<std::size_t>(button)];
    if (!press.isPressed || !press.drag || delta == Vector2()) continue;
    auto event = NewEvent(target, button);
    event.Delta = delta;
    Drag(press, event);
  }
}

void PointerInput::Press(PointerButton button) {
  const auto target = Uppermost();
  Hover(target);
  auto& press = ThePointer().presses[static_cast<std::size_t>(button)];
  press = {.isPressed = true, .position = ThePointer().position, .drag = HandlerFrom<IDragHandler>(target)};
  if (const auto click = HandlerFrom<IPointerClickHandler>(target); !IsMeantForWhatHasGone(click)) {
    ThePointers().lastClick.reset();
    press.down = HandlerFrom<IPointerDownHandler>(target);
    press.click = click;
    press.clickPlace = PlaceOf(click);
    Select(HandlerFrom<ISelectHandler>(target));
  }
  if (IsDraggedByOther(press.drag)) {
    if (press.down == press.drag) press.down = nullptr;
    press.drag = nullptr;
  }
  auto event = NewEvent(target, button);
  Tell(press.down, &IPointerDownHandler::OnPointerDown, event);
  Tell(press.drag, &IPotentialDragHandler::OnPotentialDrag, event);
}

void PointerInput::Release(PointerButton button) {
  auto& current = ThePointer().presses[static_cast<std::size_t>(button)];
  if (!current.isPressed) return;
  const auto target = Uppermost();
  auto event = NewEvent(target, button);
  const auto press = std::exchange(current, {});
  Tell(press.down, &IPointerUpHandler::OnPointerUp, event);
  if (ThePointer().isThere && IsUppermost(press.click, press.clickPlace, event.Position)) {
    ThePointers().lastClick = Click{press.click, PlaceOf(press.click), event.Position, GameTime::SinceStart()};
    Tell(press.click, &IPointerClickHandler::OnPointerClick, event);
  }
  if (press.isDragging) Tell(press.drag, &IEndDragHandler::OnEndDrag, event);
}

void PointerInput::Scroll(Vector2 delta) {
  const auto target = Uppermost();
  auto event = NewEvent(target);
  event.ScrollDelta = delta;
  Tell(HandlerFrom<IScrollHandler>(target), &IScrollHandler::OnScroll, event);
}

void PointerInput::Leave() {
  ThePointer().isThere = false;
  Hover(nullptr);
}

Vector2 PointerInput::Position() { return ThePointer().position; }

bool PointerInput::IsPressed(PointerButton button) {
  return ThePointer().presses[static_cast<std::size_t>(button)].isPressed;
}

void PointerInput::ForgetPress(Ref<GameObject> object) {
  const auto forget = [&](Ref<GameObject>& pressed) {
    if (IsOn(*object, pressed)) pressed = nullptr;
  };
  for (auto& pointer : ThePointers().all)
    for (auto& press : pointer.presses) forget(press.click);
  if (auto& last = ThePointers().lastClick) forget(last->object);
}

bool PointerInput::IsRestOfDoubleClick() {
  return IsMeantForWhatHasGone(HandlerFrom<IPointerClickHandler>(Uppermost()));
}

void PointerInput::EndDoubleClick() { ThePointers().lastClick.reset(); }

Ref<GameObject> PointerInput::Selected() { return ThePointers().selected; }

void PointerInput::Select(Ref<GameObject> object) {
  const auto before = std::exchange(ThePointers().selected, object);
  if (before == object) return;
  Tell(before, &IDeselectHandler::OnDeselect);
  Tell(object, &ISelectHandler::OnSelect);
}

bool PointerInput::IsConfined() { return ThePointers().isConfined; }
void PointerInput::SetConfined(bool isConfined) { ThePointers().isConfined = isConfined; }

void PointerInput::Refresh() {
  for (std::size_t i = 0; i < ThePointers().all.size(); ++i) {
    const PointerTurn turn(i);
    auto& pointer = ThePointer();
    if (pointer.isThere && std::exchange(pointer.seenVersion, UIPicture::Version()) != UIPicture::Version())
      Hover(UIPicture::LastSeenAt(pointer.position));
  }
}

void EventTrigger::Clear() {
  for (auto* const event : {&Enters, &Exits, &Downs, &Ups, &Clicks}) event->Clear();
}

}  // namespace game
