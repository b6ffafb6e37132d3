#include "platform/input/touches.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "platform/core/call_safely.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/picture.h"
#include "platform/ui/pointer.h"
#include "platform/ui/rect_transform.h"
#include "platform/ui/screen.h"
#include "platform/ui/selectable.h"

namespace game {
namespace {

using namespace std::chrono_literals;

constexpr auto kLongestTap = 300ms;
constexpr auto kLongestPauseInDoubleTap = 300ms;
constexpr float kLongestTapMove = 0.15f;       // inches
constexpr float kWidestGapInDoubleTap = 0.5f;  // inches
constexpr float kFinger = 0.28f;               // inches: the smallest control that it hits for certain

// A finger as the window has told of it, ahead of what the game has seen.
struct Contact {
  FingerId id = 0;
  std::shared_ptr<Finger> finger;
  Vector2 position;
  Vector2 aim;                              // from there to the control that is meant
  std::optional<GameTime::Duration> start;  // absent until a frame has seen a touch that came without a time
  GameTime::Duration end{};
  bool isPointer = false;  // of the interface
  bool hasStrayed = false;
  bool isReleased = false;
};

struct LastTap {
  Vector2 position;
  GameTime::Duration time{};
  int count = 0;
};

void Update();

struct State {
  std::vector<Contact> contacts;
  std::vector<std::shared_ptr<Finger>> fingers;
  LastTap lastTap;
  std::optional<GameTime::Duration> time;
  float dpi = 96;
  bool isMultiTouch = true;
  bool isMouseAFinger = false;

  Event<Finger&> downs;
  Event<Finger&> updates;
  Event<Finger&> ups;
  Subscription frameStart = FrameLoop::AddListener(FramePhase::Update, &Update);
};

State& Now() {
  static auto& state = *new State;  // never destroyed: components may end with the program
  return state;
}

Contact* FindHeld(FingerId id) {
  auto& contacts = Now().contacts;
  const auto found = std::ranges::find_if(contacts, [id](const auto& one) { return one.id == id && !one.isReleased; });
  return found == contacts.end() ? nullptr : &*found;
}

// The uppermost element at this point, if it belongs to a control. Controls that reach beyond the screen end there.
Ref<RectTransform> ControlAt(Vector2 point) {
  const auto size = Screen::Size();
  if (point.x < 0 || point.y < 0 || point.x > size.x || point.y > size.y) return nullptr;
  const auto element = UIPicture::LastSeenAt(point);
  for (auto at = element ? element->GetTransform() : nullptr; at; at = at->Parent())
    if (at->GetComponent<IPointerClickHandler>() || at->GetComponent<Selectable>())
      return element->GetComponent<RectTransform>();
  return nullptr;
}

// A finger that has just missed a small control, and touches no other one, means it all the same.
Vector2 AimFrom(Vector2 point) {
  if (ControlAt(point)) return {};
  const float reach = kFinger * Now().dpi / 2;
  for (const float distance : {reach / 2, reach})
    for (const auto way :
         {Vector2{0, 1}, {1, 0}, {0, -1}, {-1, 0}, {0.7f, 0.7f}, {0.7f, -0.7f}, {-0.7f, -0.7f}, {-0.7f, 0.7f}}) {
      const auto control = ControlAt(point + way * distance);
      if (!control) continue;
      const auto corners = control->WorldCorners();
      const auto toMiddle = (corners[0] + corners[2]) * 0.5f - Vector3{point.x, point.y, 0};
      const auto half = (corners[2] - corners[0]) * 0.5f;
      if (std::abs(toMiddle.x) <= std::max(half.x, reach) && std::abs(toMiddle.y) <= std::max(half.y, reach))
        return way * distance;
    }
  return {};
}

void JudgeRelease(const Contact& contact) {
  auto& finger = *contact.finger;
  const bool isShort = contact.end - *contact.start <= kLongestTap;
  finger.Tap = isShort && !contact.hasStrayed;
  finger.Swipe = isShort && contact.hasStrayed;

  const auto& last = Now().lastTap;
  const bool followsTap = *contact.start - last.time <= kLongestPauseInDoubleTap &&
                          Length(contact.position - last.position) <= kWidestGapInDoubleTap * Now().dpi;
  if (finger.Tap) finger.TapCount = followsTap ? last.count + 1 : 1;
  Now().lastTap = {contact.position, contact.end, finger.TapCount};
}

void Advance(Contact& contact) {
  auto& finger = *contact.finger;
  finger.Down = !finger.Set;
  if (finger.Down) {
    finger.Set = true;
    if (!contact.start) contact.start = GameTime::RealSinceStart();
    return;
  }
  finger.ScreenDelta = contact.position - std::exchange(finger.ScreenPosition, contact.position);
  if (!contact.isReleased) return;
  finger.Set = false;
  finger.Up = true;
  JudgeRelease(contact);
}

void Update() {
  auto& state = Now();
  std::erase_if(state.contacts, [](const Contact& contact) { return contact.finger->Up; });
  state.fingers.clear();
  // A finger that came after another had left waits until that one is out of the list: they were never down together.
  bool hasOneLeft = false;
  for (auto& contact : state.contacts) {
    if (hasOneLeft && !contact.finger->Set && contact.isPointer) break;
    Advance(contact);
    state.fingers.push_back(contact.finger);
    hasOneLeft |= contact.isReleased;
  }
  for (const auto& finger : state.fingers) {
    if (finger->Down) CallSafely([&] { state.downs.Raise(*finger); });
    CallSafely([&] { state.updates.Raise(*finger); });
  }
  for (const auto& finger : state.fingers)
    if (finger->Up) CallSafely([&] { state.ups.Raise(*finger); });
}

}  // namespace

bool Finger::IsOverGui() const { return Touches::IsOverGui(ScreenPosition); }

const std::vector<std::shared_ptr<Finger>>& Touches::Fingers() { return Now().fingers; }

Event<Finger&>& Touches::FingerDowns() { return Now().downs; }
Event<Finger&>& Touches::FingerUpdates() { return Now().updates; }
Event<Finger&>& Touches::FingerUps() { return Now().ups; }

bool Touches::IsOverGui(Vector2 screenPoint) { return !UIPicture::ObjectsAt(screenPoint).empty(); }

bool Touches::IsMultiTouch() { return Now().isMultiTouch; }
void Touches::SetMultiTouch(bool isMultiTouch) { Now().isMultiTouch = isMultiTouch; }
bool Touches::IsMouseAFinger() { return Now().isMouseAFinger; }
void Touches::SetMouseIsAFinger(bool isFinger) { Now().isMouseAFinger = isFinger; }
float Touches::Dpi() { return Now().dpi; }
void Touches::SetDpi(float dpi) { Now().dpi = dpi; }
void Touches::SetTime(std::optional<std::chrono::milliseconds> time) { Now().time = time; }

void Touches::Press(FingerId id, Vector2 position) {
  const bool isFirst = std::ranges::all_of(Now().contacts, &Contact::isReleased);
  if (FindHeld(id) || !(isFirst || IsMultiTouch())) return;
  const auto finger = std::make_shared<Finger>();
  finger->ScreenPosition = finger->StartScreenPosition = position;
  const auto aim = isFirst ? AimFrom(position) : Vector2();
  finger->StartObjects = UIPicture::ObjectsAt(position + aim);
  finger->StartedOverGui = !finger->StartObjects.empty();
  Now().contacts.push_back(
      {.id = id, .finger = finger, .position = position, .aim = aim, .start = Now().time, .isPointer = isFirst});
  if (!isFirst) return;
  PointerInput::Move(position + aim);
  PointerInput::Press();
}

void Touches::Move(FingerId id, Vector2 position) {
  auto* const contact = FindHeld(id);
  if (!contact) return;
  contact->position = position;
  contact->hasStrayed |= Length(position - contact->finger->StartScreenPosition) > kLongestTapMove * Dpi();
  if (contact->isPointer) PointerInput::Move(position + contact->aim);
}

void Touches::Release(FingerId id) {
  auto* const contact = FindHeld(id);
  if (!contact) return;
  contact->isReleased = true;
  // The frame that comes next began to collect touches when the last one started: the finger left then at the earliest.
  contact->end = Now().time.value_or(GameTime::RealSinceStart());
  if (!contact->isPointer) return;
  PointerInput::Release();
  PointerInput::Leave();
}

}  // namespace game
