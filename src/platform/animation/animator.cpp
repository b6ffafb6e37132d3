/*
 * Plays states made of poses and timed method calls, one state per layer at a time. Setters and
 * triggers just queue requests; Update first moves the running tracks on and then hands the
 * requests to Take, which finds the fitting state, enters it and shows its first moment. Advance
 * carries a track through its poses, its timed events, the methods due at its end and the state
 * that follows. Validate has to come first, because it builds the tracks that the rest looks up.
 * Called methods may rebind the animator at any point, so the loops compare `_rebinds` with the
 * count they started with and stop when it differs.
 */
#include "platform/animation/animator.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "platform/core/call_safely.h"
#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/tasks/frame_loop.h"

namespace game {
namespace {

constexpr float kUsualGlide = 0.2f;        // seconds, where neither the pose nor its state has a time
constexpr std::size_t kUsualRequests = 8;  // in one frame

template <class Values>
auto* ValueIn(Values& values, AnimationId id) {
  const auto found = std::ranges::find(values, id, [](const auto& one) { return one.first; });
  return found == values.end() ? nullptr : &found->second;
}

// Overwriting a known id keeps one entry per id, so the first match in ValueIn is also the only
// one.
void Store(std::vector<std::pair<AnimationId, float>>& values, AnimationId id, float value) {
  if (auto* const known = ValueIn(values, id))
    *known = value;
  else
    values.emplace_back(id, value);
}

template <class Map>
bool HasKey(const Map& map, AnimationId id) {
  return std::ranges::any_of(map, [id](const auto& one) { return AnimationId(one.first) == id; });
}

// The comparison is exact, and a state without conditions holds for whatever values there are.
template <class ValueOf>
bool Holds(const AnimatorState& state, ValueOf valueOf) {
  return std::ranges::all_of(state.when, [&](const auto& one) { return valueOf(one.first) == one.second.number; });
}

}  // namespace

// Soldiers and vehicles call these in every fight, so the lists are kept for the next call.
template <class Function>
void AnimationEvents::ForEachOf(const SceneObject& object, Function function) {
  static std::vector<AnimationEvents> s_spare;
  AnimationEvents events;
  // The list is taken out of the spares while in use, so a called method that gets here again
  // works on another one.
  if (!s_spare.empty()) {
    events = std::move(s_spare.back());
    s_spare.pop_back();
  }
  // Everything is collected before the first call, so what the called methods add to the object
  // has no part in this round.
  object.ForEachComponent<IAnimationListener>([&](IAnimationListener& one) { one.VisitAnimation(events); });
  for (const auto& event : events._all) function(event);
  events._all.clear();
  s_spare.push_back(std::move(events));
}

void AnimationEvents::Call(const SceneObject& object, std::string_view method) {
  ForEachOf(object, [method](const Entry& event) {
    if (event.method == method) CallSafely(event.call);
  });
}

// Causes match by id and value together: {"isShowing", true} answers to a change to 1 but not to
// 0, nor to a trigger of that name. Methods listed without a cause never match here.
void AnimationEvents::Call(const SceneObject& object, const AnimationCause& cause,
                           const std::vector<std::string_view>& except) {
  ForEachOf(object, [&](const Entry& event) {
    if (event.cause == cause && std::ranges::find(except, event.method) == except.end()) CallSafely(event.call);
  });
}

void BoundMethod::Visit(Fields& fields) {
  fields("target", target, "");
  fields("method", method);
}

void BoundMethod::Call() const {
  if (target) AnimationEvents::Call(*target, method);
}

ParameterValue ParameterValue::Parse(std::string_view text) {
  if (text == "true" || text == "false") return {text == "true" ? 1.0f : 0.0f};
  ParameterValue value;
  // The number has to reach to the end of the text, so "0.5x" is refused.
  if (std::from_chars(text.begin(), text.end(), value.number).ptr != text.end())
    throw FormatException(Format("Expected true, false or a number, but found {0}.", text));
  return value;
}

std::string ToString(ParameterValue value) { return Format("{0}", value.number); }

void AnimatorState::Visit(Fields& fields) {
  fields("on", on);
  fields("when", when);
  fields("layer", layer);
  fields("length", length);
  fields("loops", loops);
  fields("next", next);
  fields("events", events);
  fields("poses", poses, "0");
}

void Animator::Visit(Fields& fields) {
  fields("states", _states);
  fields("start", _start);
  fields("parameters", _firstValues);
  fields("layers", _firstWeights);
  fields("skipsWhen", _skipsWhen);
  fields("speed", _speed);
  fields("keepsState", _keepsState);
}

void Animator::Validate() {
  const auto require = [this](const std::string& state) {
    if (!state.empty() && !_states.contains(state))
      throw FormatException(Format("{0}: The animator has no state {1}.", Name(), state));
  };
  // One track exists even without any states, because Take falls back on the first one.
  _tracks.assign(1, Track{""});
  // Layers shared by several states get one track. From here on the list keeps its size, so a
  // Track reference stays valid through a rebind, though its contents are reset.
  for (const auto& [name, state] : _states)
    if (!FindTrack(AnimationId(state.layer))) _tracks.push_back({AnimationId(state.layer)});
  Rebind();
  require(_start);
  for (const auto& [name, state] : _states) require(state.next);
}

// Triggers count as well: a state's `on`, or its name where `on` is empty.
bool Animator::HasParameter(AnimationId parameter) const {
  return HasKey(_firstValues, parameter) || std::ranges::any_of(_states, [parameter](const NamedState& one) {
           const auto& [name, state] = one;
           return AnimationId(state.on.empty() ? name : state.on) == parameter || HasKey(state.when, parameter);
         });
}

float Animator::GetFloat(AnimationId parameter) const {
  const auto* const value = ValueIn(_parameters, parameter);
  return value ? *value : 0;
}

void Animator::SetFloat(AnimationId parameter, float value) { Store(_parameters, parameter, value); }

void Animator::SetInteger(AnimationId parameter, int value) {
  // An unchanged value makes no request. A parameter that was never set reads as 0, so setting it
  // to false does nothing, while 0 to 1 and back to 0 in one frame makes two requests, taken in
  // that order.
  if (GetInteger(parameter) == value) return;
  SetFloat(parameter, static_cast<float>(value));
  _requests.push_back({{parameter, value}});
}

void Animator::SetTrigger(AnimationId trigger) { _requests.push_back({trigger}); }

void Animator::ResetTrigger(AnimationId trigger) {
  // A bare id equals only a cause without a value, so changes of a parameter with the same name
  // stay queued, as do calls of Play.
  std::erase_if(_requests, [trigger](const Request& one) { return one.cause == trigger && !one.playsFrom; });
}

void Animator::Play(AnimationId state, float normalizedTime) { _requests.push_back({state, normalizedTime}); }

AnimationId Animator::State(AnimationId layer) const {
  const auto* const track = FindTrack(layer);
  return track ? track->id : AnimationId();
}

float Animator::NormalizedTime(AnimationId layer) const {
  const auto* const track = FindTrack(layer);
  // A state without length counts as finished, which also avoids dividing by zero.
  return !track || track->hasEnded || track->length <= 0 ? 1 : track->time / track->length;
}

bool Animator::IsPlaying() const { return !_requests.empty() || !std::ranges::all_of(_tracks, &Track::hasEnded); }

void Animator::AddBehaviour(AnimationId state, std::shared_ptr<AnimatorBehaviour> behaviour) {
  _behaviours.emplace_back(state, std::move(behaviour));
}

float Animator::LayerWeight(AnimationId layer) const {
  const auto* const weight = ValueIn(_weights, layer);
  return weight ? *weight : 0;
}

void Animator::SetLayerWeight(AnimationId layer, float weight) { Store(_weights, layer, weight); }

void Animator::Rebind() {
  // Counted first, so that an update further up the call stack notices and leaves the fresh tracks
  // alone.
  ++_rebinds;
  _hasBegun = false;
  _requests.clear();
  _parameters.clear();
  _weights.clear();
  for (const auto& [name, value] : _firstValues) SetFloat(AnimationId(name), value.number);
  for (const auto& [name, weight] : _firstWeights) SetLayerWeight(AnimationId(name), weight);
  for (auto& track : _tracks) track = {track.layer};
  // Old looks are restored before Begin, whose poses then start new entries in the emptied list.
  for (auto& object : std::exchange(_posed, {})) object.Restore();
  if (IsActiveAndEnabled()) Begin();
}

void Animator::OnEnable() {
  // An animator that kept its state while inactive goes on from there.
  if (!_hasBegun) Begin();
}

void Animator::OnDisable() {
  // Disabling just the component, with its object still active, leaves the state as it is.
  if (!_keepsState && !GetGameObject()->IsActiveInHierarchy()) Rebind();
}

void Animator::OnFrame() { Update(GameTime::Delta()); }

// Shows the look of the beginning without calling any methods.
void Animator::Begin() {
  // Set before anything is entered, because a behaviour that calls Update from there would
  // otherwise begin a second time.
  _hasBegun = true;
  _requests.reserve(kUsualRequests);
  const auto firstValue = [this](const std::string& name) {
    const auto found = _firstValues.find(name);
    return found == _firstValues.end() ? 0 : found->second.number;
  };
  for (const auto& [name, state] : _states) {
    // Only states reached by parameters qualify; those with a trigger or without conditions wait
    // to be asked for.
    if (!state.on.empty() || state.when.empty() || !Holds(state, firstValue)) continue;
    auto& track = TrackOf(AnimationId(state.layer));
    Load(track, AnimationId(name), &state);
    // With the time at the end, ShowPoses gives the final look at once. Marked as ended, the track
    // is passed over by Advance, so its events aren't called. A looping state runs on from 0
    // instead.
    if (!state.loops) track.time = track.length;
    track.hasEnded = !state.loops;
    ShowPoses(track);
  }
  // This comes last, so the start state replaces whatever the loop above put on its layer, and it
  // plays from its beginning.
  if (const auto start = _states.find(_start); start != _states.end()) {
    auto& track = TrackOf(AnimationId(start->second.layer));
    Enter(track, AnimationId(_start), &start->second);
    ShowPoses(track);
  }
}

void Animator::Update(float seconds) {
  if (!_hasBegun) Begin();
  const auto rebinds = _rebinds;
  for (auto& track : _tracks) {
    ForEachBehaviour(track.id, [this](AnimatorBehaviour& one) { one.OnStateUpdate(*this); });
    Advance(track, seconds * _speed);
  }
  if (_requests.empty() || rebinds != _rebinds) return;
  // Requests made by behaviours or events earlier in this update are still taken now. Those made
  // while Take runs go to the new list and wait for the next update. Tracks have already advanced,
  // so a state entered here starts without losing this frame's time.
  auto requests = std::exchange(_requests, {});
  for (const auto& request : requests)
    if (rebinds == _rebinds) Take(request);
  requests.clear();
  if (_requests.empty()) _requests.swap(requests);  // keeps the list's memory
}

void Animator::Take(const Request& request) {
  const auto& cause = request.cause;
  const auto* const named = StateFor(request);
  if (!named) {
    // A name that the template doesn't know interrupts none of its states, unless a behaviour waits for it.
    if (!cause.value && (_states.empty() || ValueIn(_behaviours, cause.id))) Enter(_tracks.front(), cause.id, nullptr);
    return AnimationEvents::Call(*this, cause);
  }
  const auto& [name, state] = *named;
  auto& track = TrackOf(AnimationId(state.layer));
  // A further parameter that leads to the state already running doesn't restart it; its methods
  // join those due at the end, or are called now if the end has passed. Triggers and Play do
  // restart it.
  if (cause.value && track.state == &state) {
    if (track.hasEnded) return AnimationEvents::Call(*this, cause);
    return track.causes.push_back(cause);
  }
  Enter(track, AnimationId(name), &state);
  // Added after Enter, because loading clears the causes.
  track.causes.push_back(cause);
  // Played from 0.5, a state of 0.4 seconds starts at 0.2, and events before 0.2 are left out.
  // Advancing by 0 then shows the poses and calls what is due at that very moment.
  track.time = track.eventsFrom = track.length * request.playsFrom.value_or(0);
  Advance(track, 0);
}

const Animator::NamedState* Animator::Named(AnimationId id) const {
  const auto found = std::ranges::find(_states, id, [](const NamedState& one) { return AnimationId(one.first); });
  return found == _states.end() ? nullptr : &*found;
}

const Animator::NamedState* Animator::StateFor(const Request& request) const {
  const auto& cause = request.cause;
  if (request.playsFrom) return Named(cause.id);
  // The parameter may have changed once more since this request.
  const auto valueOf = [&](const std::string& name) {
    // Set to 1 and then 2 in one frame, the first request is still judged with 1, while other
    // parameters count with their current values.
    return cause.value && AnimationId(name) == cause.id ? *cause.value : GetFloat(AnimationId(name));
  };
  const NamedState* best = nullptr;
  for (const auto& one : _states) {
    const auto& [name, state] = one;
    // A state with `on` answers to that trigger alone: neither its own name as a trigger nor a
    // change of its parameters leads to it.
    const bool answers = cause.value ? state.on.empty() && HasKey(state.when, cause.id)
                                     : AnimationId(state.on.empty() ? name : state.on) == cause.id;
    // Among states with equally many conditions the first by name stays.
    if (answers && Holds(state, valueOf) && (!best || state.when.size() > best->second.when.size())) best = &one;
  }
  return best;
}

const Animator::Track* Animator::FindTrack(AnimationId layer) const {
  const auto found = std::ranges::find(_tracks, layer, &Track::layer);
  return found == _tracks.end() ? nullptr : &*found;
}

// The layer has to be that of a state in `_states`, since a missing track isn't checked for.
Animator::Track& Animator::TrackOf(AnimationId layer) { return *std::ranges::find(_tracks, layer, &Track::layer); }

void Animator::Load(Track& track, AnimationId id, const AnimatorState* state) {
  auto former = std::exchange(track, {track.layer, id, state});
  former.glides.clear();
  former.causes.clear();
  track.glides.swap(former.glides);  // their memory is reused
  track.causes.swap(former.causes);
  if (!state) return;
  // Reached only with a state, so a track that hasn't ended always has one; Advance relies on
  // this.
  track.hasEnded = false;
  for (const auto& pose : state->poses) {
    const auto siblings = pose.target && pose.stagger > 0 ? pose.target->GetTransform()->SiblingIndex() : 0;
    // Without a time of its own, a glide fills the rest of the state: length 0.3 and delay 0.1
    // give 0.2 seconds. With stagger 0.05, the sibling at index 2 then begins at 0.1 + 0.1 = 0.2
    // and ends at 0.4, which stretches the track to 0.4.
    const auto usual = !pose.Glides() ? 0 : state->length ? *state->length - pose.delay : kUsualGlide;
    const auto& glide = track.glides.emplace_back(
        Glide{pose.delay + pose.stagger * static_cast<float>(siblings), pose.time.value_or(usual)});
    track.length = std::max(track.length, glide.begin + glide.time);
  }
  for (const auto& [method, time] : state->events) track.length = std::max(track.length, time);
  // The state's length is a minimum: later poses and events extend it.
  track.length = std::max(track.length, state->length.value_or(0));

  // Objects take their first look at once, also where the change to the next one waits. This goes backwards, because
  // the first of several poses of one object counts.
  for (auto pose = state->poses.rbegin(); pose != state->poses.rend(); ++pose)
    if (pose->target) Posed(pose->target).Set(pose->from);
}

void Animator::Enter(Track& track, AnimationId id, const AnimatorState* state) {
  // Leaving is reported before the track changes and entering after it, so State gives the old id
  // in the one and the new id in the other.
  ForEachBehaviour(track.id, [this](AnimatorBehaviour& one) { one.OnStateExit(*this); });
  Load(track, id, state);
  ForEachBehaviour(id, [this](AnimatorBehaviour& one) { one.OnStateEnter(*this); });
}

// The methods that this calls may rebind the animator; then the track is no longer this one.
void Animator::Advance(Track& track, float seconds) {
  const auto rebinds = _rebinds;
  // The limit on steps ends the round when states without length follow each other in a circle.
  for (std::size_t steps = 0; !track.hasEnded && steps <= _states.size(); ++steps) {
    const auto& state = *track.state;
    const bool skips = !state.loops && !_skipsWhen.empty() && GetBool(AnimationId(_skipsWhen));
    // Jumping to the end still passes through everything below, so final poses are shown and
    // outstanding events are called.
    track.time = skips ? track.length : track.time + seconds;
    const auto beyond = track.time - track.length;
    track.hasEnded = beyond >= 0;
    ShowPoses(track);
    if (rebinds == _rebinds) CallEvents(track);
    if (rebinds == _rebinds && track.hasEnded) CallUntimedEvents(track);
    if (rebinds != _rebinds || !track.hasEnded) return;

    // Time left over goes to what follows: at 0.25 of 0.3 seconds, a step of 0.1 starts the next
    // state at 0.05.
    seconds = beyond;
    if (state.loops && track.length > 0) {
      // Whole rounds are dropped: 1.0 beyond a length of 0.4 leaves 0.2. Load in place of Enter
      // means that behaviours hear nothing of a new round.
      seconds = std::fmod(beyond, track.length);
      Load(track, track.id, &state);
    } else if (const auto next = _states.find(state.next); next != _states.end()) {
      Enter(track, AnimationId(state.next), &next->second);
    }
  }
}

void Animator::ShowPoses(Track& track) {
  const auto rebinds = _rebinds;
  for (std::size_t i = 0; i < track.glides.size() && rebinds == _rebinds; ++i) {
    const auto& pose = track.state->poses[i];
    auto& glide = track.glides[i];
    if (glide.isDone || track.time < glide.begin || !pose.target) continue;
    const bool begins = !glide.before;
    // Taken when the glide begins rather than when the state loads, so it starts from what earlier
    // poses have made of the object.
    if (begins) glide.before = Posed(pose.target).Values();
    const bool ends = glide.isDone = track.time >= glide.begin + glide.time;
    // The end is set to exactly 1, and a glide without time ends as it begins, so the division
    // never meets a zero.
    Posed(pose.target).Set(pose.At(ends ? 1 : (track.time - glide.begin) / glide.time, *glide.before));
    // Activation comes at the beginning and deactivation at the end, so the object is visible
    // while it glides.
    if (!pose.active || !(*pose.active ? begins : ends)) continue;
    if (pose.target == GetGameObject())
      pose.target->SetActive(*pose.active);  // not to be undone by the rebinding that follows from it
    else
      Posed(pose.target).SetActive(*pose.active);
  }
}

void Animator::CallEvents(Track& track) {
  using Event = std::pair<float, std::string_view>;
  const auto& events = track.state->events;
  const auto until = track.time;
  // The next search starts just above this time, so an event at exactly this time isn't called
  // twice. Moving the mark before the calls also covers methods that update the animator
  // themselves.
  const auto from = std::exchange(track.eventsFrom, std::nextafter(until, HUGE_VALF));
  const auto rebinds = _rebinds;
  // The map is sorted by method, but calls go by time and then by name. Each round picks the
  // smallest event after the last one, which needs no sorted copy.
  for (std::optional<Event> last; rebinds == _rebinds;) {
    std::optional<Event> next;
    for (const auto& [method, time] : events) {
      const Event event(time, method);
      if (time >= from && time <= until && (!last || event > *last) && (!next || event < *next)) next = event;
    }
    if (!next) return;
    last = next;
    Call(next->second);
  }
}

// Calls the events for which neither this state nor one that follows it has a time.
void Animator::CallUntimedEvents(Track& track) {
  if (track.causes.empty()) return;
  auto timed = std::exchange(_timed, {});
  timed.clear();
  const auto* state = track.state;
  // The limit on steps ends the walk where states follow each other in a circle. A method with a
  // time further along the chain is left to that state.
  for (std::size_t steps = 0; state && steps < _states.size(); ++steps) {
    for (const auto& [method, time] : state->events) timed.push_back(method);
    const auto next = _states.find(state->next);
    state = next == _states.end() ? nullptr : &next->second;
  }
  const auto rebinds = _rebinds;
  // Taken out first, because a called method may add causes to this track; if it did, those are
  // kept and the old list is dropped.
  auto causes = std::exchange(track.causes, {});
  for (const auto& cause : causes) AnimationEvents::Call(*this, cause, timed);
  causes.clear();
  if (rebinds == _rebinds && track.causes.empty()) track.causes.swap(causes);  // keeps the list's memory
  _timed = std::move(timed);
}

PosedObject& Animator::Posed(Ref<GameObject> object) {
  const auto found = std::ranges::find(_posed, object, &PosedObject::Target);
  // A new entry may move the others, so the reference holds only until the next call with another
  // object.
  return found == _posed.end() ? _posed.emplace_back(object) : *found;
}

template <class Function>
void Animator::ForEachBehaviour(AnimationId state, Function function) {
  if (_behaviours.empty()) return;
  // The copy lets a behaviour add others meanwhile, and its shared pointers keep each one alive
  // during its call.
  for (const auto& one : std::vector(_behaviours))
    if (one.first == state) CallSafely([&] { function(*one.second); });
}

}  // namespace game
