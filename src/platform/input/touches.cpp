#include "platform/input/touches.h"

#include <algorithm>
#include <utility>

#include "platform/core/call_safely.h"
#include "platform/scene/game_object.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/finger_aim.h"
#include "platform/ui/picture.h"
#include "platform/ui/pointer.h"
#include "platform/ui/pointer_turn.h"

namespace game {
namespace {

using namespace std::chrono_literals;

constexpr auto kLongestTap = 300ms;
constexpr auto kLongestPauseInDoubleTap = 300ms;
constexpr float kLongestTapMove = 0.15f;       // inches
constexpr float kRoll = 0.06f;                 // inches by which a finger moves as it presses and lifts
constexpr float kWidestGapInDoubleTap = 0.5f;  // inches

// A finger as the window has told of it, ahead of what the game has seen.
struct Contact {
  FingerId id = 0;
  std::shared_ptr<Finger> finger;
  Vector2 position;
  Vector2 aim;                              // from there to the control that is meant
  std::optional<GameTime::Duration> start;  // absent until a frame has seen a touch that came without a time
  GameTime::Duration end{};
  std::size_t pointer = 0;    // of the interface
  bool followsOther = false;  // it came after another one had left
  bool isMoving = false;      // farther than a finger rolls
  bool isReleased = false;
  bool isOver = false;  // and needs no frame any more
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

// The first one that no finger on the screen has, if there is any.
std::size_t FreePointer() {
  std::size_t pointer = 0;
  const auto isTaken = [&](const Contact& contact) { return !contact.isReleased && contact.pointer == pointer; };
  while (std::ranges::any_of(Now().contacts, isTaken)) ++pointer;
  return pointer;
}

void JudgeRelease(const Contact& contact) {
  auto& finger = *contact.finger;
  const bool isShort = contact.end - *contact.start <= kLongestTap;
  finger.Tap = isShort && !finger.HasStrayed;
  finger.Swipe = isShort && finger.HasStrayed;

  const auto& last = Now().lastTap;
  const bool followsTap = *contact.start - last.time <= kLongestPauseInDoubleTap &&
                          Length(contact.position - last.position) <= kWidestGapInDoubleTap * Now().dpi;
  if (finger.Tap) finger.TapCount = followsTap ? last.count + 1 : 1;
  Now().lastTap = {contact.position, contact.end, finger.TapCount};
}

void Follow(const Contact& contact) {
  auto& finger = *contact.finger;
  finger.Down = false;
  finger.ScreenDelta = contact.position - std::exchange(finger.ScreenPosition, contact.position);
  if (!contact.isReleased) return;
  finger.Set = false;
  finger.Up = true;
}

// In the next frame the tap's order would go to a squad that the other thumb chooses on the interface until then.
void TellOfTap(const Contact& contact) {
  auto& finger = *contact.finger;
  if (!finger.Set) {
    finger.Down = finger.Set = true;
    CallSafely([&] { Now().downs.Raise(finger); });
    CallSafely([&] { Now().updates.Raise(finger); });
  }
  Follow(contact);
  CallSafely([&] { Now().ups.Raise(finger); });
}

void Advance(Contact& contact) {
  auto& finger = *contact.finger;
  if (finger.Set) {
    Follow(contact);
  } else if (!finger.Up) {
    finger.Down = finger.Set = true;
    if (!contact.start) contact.start = GameTime::SinceStart();
  }
  contact.isOver = finger.Up;
}

void Update() {
  auto& state = Now();
  std::erase_if(state.contacts, &Contact::isOver);
  state.fingers.clear();
  // A finger that came after another had left waits until that one is out of the list: they were never down together.
  bool hasOneLeft = false;
  std::vector<std::shared_ptr<Finger>> news;  // not of taps whose end has been told
  for (auto& contact : state.contacts) {
    if (hasOneLeft && !contact.finger->Set && contact.followsOther) break;
    if (!contact.finger->Up) news.push_back(contact.finger);
    Advance(contact);
    state.fingers.push_back(contact.finger);
    hasOneLeft |= contact.isReleased;
  }
  for (const auto& finger : news) {
    if (finger->Down) CallSafely([&] { state.downs.Raise(*finger); });
    CallSafely([&] { state.updates.Raise(*finger); });
  }
  for (const auto& finger : news)
    if (finger->Up) CallSafely([&] { state.ups.Raise(*finger); });
}

}  // namespace

bool Finger::IsOverGui() const { return Touches::IsOverGui(ScreenPosition); }

bool Finger::HasTouched(const GameObject& object) const {
  const auto touched = StartObjects.empty() ? nullptr : StartObjects.front();
  return touched && (touched.Get() == &object || touched->GetTransform()->IsBelow(object.GetTransform()));
}

const std::vector<std::shared_ptr<Finger>>& Touches::Fingers() { return Now().fingers; }

std::shared_ptr<Finger> Touches::Newest() { return Now().contacts.empty() ? nullptr : Now().contacts.back().finger; }

Event<Finger&>& Touches::FingerDowns() { return Now().downs; }
Event<Finger&>& Touches::FingerUpdates() { return Now().updates; }
Event<Finger&>& Touches::FingerUps() { return Now().ups; }

bool Touches::IsOverGui(Vector2 screenPoint) { return !UIPicture::ObjectsAt(screenPoint).empty(); }

bool Touches::IsMultiTouch() { return Now().isMultiTouch; }
void Touches::SetMultiTouch(bool isMultiTouch) { Now().isMultiTouch = isMultiTouch; }
bool Touches::IsMouseAFinger() { return Now().isMouseAFinger; }
void Touches::SetMouseIsAFinger(bool isFinger) { Now().isMouseAFinger = isFinger; }
float Touches::Dpi() { return Now().dpi; }
float Touches::Roll() { return kRoll * Now().dpi; }
void Touches::SetDpi(float dpi) { Now().dpi = dpi; }
void Touches::SetTime(std::optional<std::chrono::milliseconds> time) { Now().time = time; }

void Touches::Press(FingerId id, Vector2 position) {
  const auto& contacts = Now().contacts;
  const auto pointer = FreePointer();
  const bool isAlone = std::ranges::all_of(contacts, &Contact::isReleased);
  if (FindHeld(id) || !(isAlone || IsMultiTouch()) || pointer == PointerTurn::kPointers) return;
  const auto finger = std::make_shared<Finger>();
  finger->ScreenPosition = finger->StartScreenPosition = position;
  const auto aim = AimOfFinger(position, kFingerWidth * Now().dpi);
  finger->StartObjects = UIPicture::ObjectsAt(position + aim);
  finger->StartedOverGui = !finger->StartObjects.empty();
  Now().contacts.push_back({.id = id,
                            .finger = finger,
                            .position = position,
                            .aim = aim,
                            .start = Now().time,
                            .pointer = pointer,
                            .followsOther = std::ranges::any_of(contacts, &Contact::isReleased)});
  const PointerTurn turn(pointer);
  PointerInput::Move(position + aim);
  finger->Expired = PointerInput::IsRestOfDoubleClick();
  PointerInput::Press();
}

void Touches::Move(FingerId id, Vector2 position) {
  auto* const contact = FindHeld(id);
  if (!contact) return;
  contact->position = position;
  const float way = Length(position - contact->finger->StartScreenPosition);
  contact->finger->HasStrayed |= way > kLongestTapMove * Dpi();
  // A finger that only rolls would drag the list below it, and press nothing.
  contact->isMoving |= way > Roll();
  if (!contact->isMoving) return;
  const PointerTurn turn(contact->pointer);
  PointerInput::Move(position + contact->aim);
}

void Touches::Release(FingerId id) {
  auto* const contact = FindHeld(id);
  if (!contact) return;
  contact->isReleased = true;
  // The frame that comes next began to collect touches when the last one started: the finger left then at the earliest.
  contact->end = Now().time.value_or(GameTime::SinceStart());
  if (!contact->start) contact->start = contact->end;
  JudgeRelease(*contact);
  contact->isOver = contact->finger->Tap && !contact->finger->Set;

  const auto over = *contact;  // Whoever hears of it may change the list.
  const PointerTurn turn(over.pointer);
  if (over.finger->Expired) PointerInput::Leave();  // What is released outside of everything clicks nothing.
  PointerInput::Release();
  PointerInput::Leave();
  if (over.finger->Tap) TellOfTap(over);
}

void Touches::Cancel(FingerId id) {
  if (const auto* const contact = FindHeld(id)) contact->finger->Expired = true;
  Release(id);
}

}  // namespace game
