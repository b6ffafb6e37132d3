/*
 * Runs lists of configured method calls when something happens: a particle system stops, an
 * animation event fires, an animator changes state, or a component starts, ends or is switched.
 * For animator states, StateActionComponent attaches a proxy to each state on waking, and the
 * proxy calls back into the component by action name, at once or after a delay.
 */
#include "battle/effects/effect_events.h"

#include <algorithm>

#include "platform/core/format.h"
#include "platform/tasks/frame_loop.h"
#include "platform/world/particle_system.h"

namespace game::effects {
namespace {

void Invoke(const ConfiguredEvent& event) {
  for (const auto& method : event) method.Call();
}

// The component is looked up at each change of state. Without one, or with an empty name, nothing
// happens, so a state may configure just its entry or its exit.
void DoBeside(const Animator& animator, const std::string& action, float delay) {
  const auto actions = animator.GetComponent<StateActionComponent>();
  if (actions && !action.empty()) actions->Do(action, delay);
}

}  // namespace

void ParticleSystemPlayer::Play() {
  // The configured calls run before the particles start.
  Invoke(_onPlay);
  _particleSystem->Play();
}

void ParticleSystemPlayer::Visit(Fields& fields) {
  fields("_particleSystem", _particleSystem);
  fields("_onPlay", _onPlay);
}

void ParticleSystemPlayer::VisitAnimation(AnimationEvents& events) {
  events("Play", [this] { Play(); });
}

void ParticleSystemStopCallbackComponent::Visit(Fields& fields) { fields("_onStop", _onStop); }

void ParticleSystemStopCallbackComponent::OnWake() {
  if (const auto system = GetComponent<ParticleSystem>())
    _stopped = system->Stopped.Subscribe([this] { Invoke(_onStop); });
}

void AnimationEventPlayer::EventByIndex::Visit(Fields& fields) {
  fields("index", index);
  fields("boundEvent", boundEvent);
}

void AnimationEventPlayer::PlayEvent(int index) {
  if (const auto found = _eventsByIndex.find(index); found != _eventsByIndex.end()) Invoke(*found->second.event);
}

void AnimationEventPlayer::Visit(Fields& fields) { fields("_events", _events); }

void AnimationEventPlayer::VisitAnimation(AnimationEvents& events) {
  // Reads the table that OnWake fills, so no method is offered before then.
  for (const auto& [index, known] : _eventsByIndex) events(known.method, [this, index] { PlayEvent(index); });
}

void AnimationEventPlayer::OnWake() {
  // The table points into _events, which must not change afterwards. Index 3 becomes "PlayEvent
  // 3"; a second event with index 3 throws.
  for (const auto& [index, event] : _events)
    if (!_eventsByIndex.emplace(index, Known{Format("PlayEvent {0}", index), &event}).second)
      throw DuplicateKeyException(Format("{0} has two events with the index {1}.", Name(), index));
}

void StateActions::Visit(Fields& fields) {
  fields("eventOnEnter", eventOnEnter);
  fields("onEnterDelay", onEnterDelay);
  fields("eventOnExit", eventOnExit);
  fields("onExitDelay", onExitDelay);
}

void StateActionProxy::OnStateEnter(Animator& animator) {
  DoBeside(animator, _actions.eventOnEnter, _actions.onEnterDelay);
}

void StateActionProxy::OnStateExit(Animator& animator) {
  DoBeside(animator, _actions.eventOnExit, _actions.onExitDelay);
}

void StateActionComponent::NamedEvent::Visit(Fields& fields) {
  fields("name", name);
  fields("actions", actions);
}

void StateActionComponent::Do(const std::string& name) {
  // An unknown name is ignored.
  if (const auto found = std::ranges::find(events, name, &NamedEvent::name); found != events.end())
    Invoke(found->actions);
}

void StateActionComponent::Do(const std::string& action, float delay) {
  // A delay of zero or less acts within this call. Otherwise nobody waits for the task.
  if (delay > 0)
    DoLater(action, delay).Forget();
  else
    Do(action);
}

void StateActionComponent::Visit(Fields& fields) {
  fields("events", events);
  fields("states", _states);
}

void StateActionComponent::OnWake() {
  // Needs an Animator beside it as soon as there is one state. Each proxy gets its own copy of the
  // actions.
  for (const auto& [state, actions] : _states)
    GetComponent<Animator>()->AddBehaviour(AnimationId(state), New<StateActionProxy>(actions));
}

// The name is taken by value because the caller's string may be gone when the delay ends. The
// token ties the wait to this component's life.
Task<> StateActionComponent::DoLater(std::string action, float delay) {
  co_await DelaySeconds(delay, DestroyToken());
  Do(action);
}

void ActOnStateChange::Visit(Fields& fields) {
  fields("onStart", onStart);
  fields("onDestroy", onDestroy);
  fields("onEnable", onEnable);
  fields("onDisable", onDisable);
}

// Runs on the first frame, not on waking.
void ActOnStateChange::OnFirstFrame() { Invoke(onStart); }
void ActOnStateChange::OnEnable() { Invoke(onEnable); }
void ActOnStateChange::OnDisable() { Invoke(onDisable); }
void ActOnStateChange::OnDestroy() { Invoke(onDestroy); }

}  // namespace game::effects
