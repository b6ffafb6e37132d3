#include "platform/animation/animator.h"

#include "platform/core/call_safely.h"
#include "platform/scene/game_object.h"

namespace game {

std::vector<AnimationEvents::Entry> AnimationEvents::Of(const SceneObject& object) {
  AnimationEvents events;
  for (const auto& listener : object.GetComponents<IAnimationListener>()) listener->VisitAnimation(events);
  return std::move(events._all);
}

void AnimationEvents::Call(const SceneObject& object, std::string_view method) {
  for (const auto& event : Of(object))
    if (event.method == method) CallSafely(event.call);
}

void AnimationEvents::Call(const SceneObject& object, const AnimationCause& cause) {
  for (const auto& event : Of(object))
    if (event.cause == cause) CallSafely(event.call);
}

void BoundMethod::Visit(Fields& fields) {
  fields("target", target);
  fields("method", method);
}

void BoundMethod::Call() const {
  if (target) AnimationEvents::Call(*target, method);
}

float Animator::GetFloat(AnimationId parameter) const {
  const auto found = _parameters.find(parameter.Value());
  return found == _parameters.end() ? 0 : found->second;
}

void Animator::SetFloat(AnimationId parameter, float value) {
  if (GetFloat(parameter) == value) return;
  _parameters[parameter.Value()] = value;
  _causes.emplace_back(parameter, value);
}

void Animator::Play(AnimationId state) { _causes.emplace_back(state); }
void Animator::ResetTrigger(AnimationId trigger) { std::erase(_causes, AnimationCause(trigger)); }

void Animator::AddBehaviour(AnimationId state, std::shared_ptr<AnimatorBehaviour> behaviour) {
  _behaviours.emplace_back(state, std::move(behaviour));
}

void Animator::Rebind() {
  _parameters.clear();
  _causes.clear();
  _state = {};
}

template <class Function>
void Animator::ForEachBehaviour(Function function) {
  for (const auto& [state, behaviour] : std::vector(_behaviours))
    if (state == _state) CallSafely([&] { function(*behaviour); });
}

void Animator::Enter(AnimationId state) {
  ForEachBehaviour([this](AnimatorBehaviour& one) { one.OnStateExit(*this); });
  _state = state;
  ForEachBehaviour([this](AnimatorBehaviour& one) { one.OnStateEnter(*this); });
}

void Animator::OnFrame() {
  ForEachBehaviour([this](AnimatorBehaviour& one) { one.OnStateUpdate(*this); });
  if (_causes.empty()) return;
  for (const auto& cause : std::exchange(_causes, {})) {
    if (!cause.value) Enter(cause.id);
    AnimationEvents::Call(*this, cause);
  }
}

}  // namespace game
