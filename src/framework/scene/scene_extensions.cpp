/*
 * Helpers that switch, name, find and destroy objects in the scene tree. The searches and paths
 * walk the tree through Transform, upwards for GetPath and downwards for the finders; the
 * overloads of GetPath for objects and components lead to the one for transforms.
 */
#include "framework/scene/scene_extensions.h"

#include <algorithm>
#include <bit>

#include "platform/core/text.h"

namespace game {

const TagName TagName::Untagged{"Untagged"}, TagName::Ground{"Ground"}, TagName::Unit{"Unit"},
    TagName::Environment{"Environment"}, TagName::Building{"Building"}, TagName::Cover{"Cover"},
    TagName::CapturePoint{"CapturePoint"};

void SetActiveFast(Ref<SceneObject> object, bool active, const ActivityCallback& callback) {
  const auto gameObject = object->GetGameObject();
  // Compares the object's own switch, so a child hidden only by its parent counts as active and
  // isn't called back for.
  if (gameObject->IsActive() == active) return;
  gameObject->SetActive(active);
  if (callback) callback();
}

std::string GetPath(Ref<Transform> transform, std::string_view subpath) {
  std::string path;
  for (auto above = transform; above; above = above->Parent()) path.insert(0, above->Name() + "/");
  if (!IsBlank(subpath)) path += subpath;
  return path;
}

std::string GetPath(Ref<GameObject> object) { return object ? GetPath(object->GetTransform()) : ""; }

std::string GetPath(Ref<Component> component) {
  return component ? GetPath(component->GetTransform(), ClassNameOf(*component)) : "";
}

Ref<Transform> FindChildByRecursion(Ref<Transform> parent, std::string_view name) {
  if (!parent) return {};
  // Asks the direct look-up first, so a match here wins over deeper ones; only then is each child
  // searched to its full depth.
  if (const auto child = parent->Find(name)) return child;
  for (const auto& child : parent->Children())
    if (const auto found = FindChildByRecursion(child, name)) return found;
  return {};
}

std::vector<Ref<Transform>> FindChildrenByRecursion(Ref<Transform> parent, std::string_view name) {
  const auto children = parent->Children();
  std::vector<Ref<Transform>> found;
  std::ranges::copy_if(children, std::back_inserter(found),
                       [name](const auto& child) { return child->Name().find(name) != std::string::npos; });
  for (const auto& child : children) {
    const auto below = FindChildrenByRecursion(child, name);
    found.insert(found.end(), below.begin(), below.end());
  }
  return found;
}

void DestroyChildren(Ref<Transform> parent, int skip, int tail) {
  // The end is fixed before the loop, which relies on Destroy not shifting the remaining children
  // meanwhile. With 4 children, skip 1 and tail 1, it is 3, and children 1 and 2 go. Negative
  // counts are taken as 0.
  const auto end = parent->ChildCount() - std::max(tail, 0);
  for (int i = std::max(skip, 0); i < end; ++i) Destroy(parent->GetChild(i)->GetGameObject());
}

void SetScale(Ref<Transform> transform, float scale) { transform->SetLocalScale({scale, scale, scale}); }

// For 0b1100 it gives 2. Zero needs its own case, since countr_zero would return 32.
int GetLayerFromMask(std::uint32_t mask) { return mask ? std::countr_zero(mask) : -1; }

bool detail::HoldsWords(std::string_view name, std::string_view words) {
  const auto text = ToLower(name);
  const auto all = ToLower(words);
  // The parts are views into all, which must therefore outlive the loop. Without words the answer
  // is true, and the empty part between two spaces is found in any name.
  for (std::string_view rest = all; !rest.empty();)
    if (text.find(TakePart(rest, ' ')) == std::string::npos) return false;
  return true;
}

}  // namespace game
