/*
 * Decides where a pooled instance hangs and whether it is active when it is made, handed out and
 * taken back. The pool calls CreateInstance once for an instance, then ProcessBeforeGet and
 * ProcessBeforeReturn in turn for each use. The strategies keep no state of their own: they change
 * only the instance's parent, its active flag or its canvas.
 */
#include "framework/pools/pool_strategies.h"

#include "platform/scene/template.h"
#include "platform/ui/canvas.h"

namespace game {
namespace {

void MoveTo(Ref<GameObject> instance, Ref<Transform> parent) {
  const auto transform = instance->GetTransform();
  // An instance that Get has just made already hangs under the requested parent, so nothing is
  // left to move.
  if (transform->Parent() != parent) transform->SetParent(parent, Placement::Local);
}

}  // namespace

Ref<Component> DefaultPoolStrategy::CreateInstance(Ref<Component> prefab, Ref<Transform> root) {
  const auto instance = Instantiate(prefab, root);
  // The moves leave this flag alone, so the copy of an inactive template would otherwise stay
  // hidden under any parent.
  instance->GetGameObject()->SetActive(true);
  return instance;
}

void DefaultPoolStrategy::ProcessBeforeGet(Ref<GameObject> instance, Ref<Transform> parent) {
  MoveTo(instance, parent);
}

void DefaultPoolStrategy::ProcessBeforeReturn(Ref<GameObject> instance, Ref<Transform> root) { MoveTo(instance, root); }

Ref<Component> DisableCanvasOnCreationPoolStrategy::CreateInstance(Ref<Component> prefab, Ref<Transform> root) {
  const auto instance = Instantiate(prefab, root);
  instance->GetComponent<Canvas>()->SetEnabled(false);
  return instance;
}

Ref<Component> DisableOnStartStrategy::CreateInstance(Ref<Component> prefab, Ref<Transform> root) {
  return Instantiate(prefab, root);
}

void DisableOnStartStrategy::ProcessBeforeGet(Ref<GameObject> instance, Ref<Transform> parent) {
  MoveTo(instance, parent);
  instance->SetActive(false);
}

void DisableOnStartStrategy::ProcessBeforeReturn(Ref<GameObject> instance, Ref<Transform> root) {
  instance->SetActive(false);
  MoveTo(instance, root);
}

void KeepParentStrategy::ProcessBeforeGet(Ref<GameObject> instance, Ref<Transform> parent) {
  MoveTo(instance, parent);
  instance->SetActive(true);
}

void KeepParentStrategy::ProcessBeforeReturn(Ref<GameObject> instance, Ref<Transform>) { instance->SetActive(false); }

}  // namespace game
