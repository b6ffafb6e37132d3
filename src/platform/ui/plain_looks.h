#pragma once

#include <string>

#include "platform/scene/template.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"

namespace game {

// How the interface looks in default templates; see platform/scene/plain_template.h. Every control works, and
// everything is named after the field that it is for.
void SetPlainLooks();

// Parts of which the looks of further controls can be made.
namespace plain {

inline constexpr Color kDark{0.08f, 0.1f, 0.13f};
inline constexpr Color kControl{0.25f, 0.31f, 0.38f};
inline constexpr Color kAccent{0.95f, 0.75f, 0.3f};
inline constexpr Color kText{0.9f, 0.93f, 0.96f};

void SetRound(Ref<Image> image);                              // with round corners
void AddBox(GameObject& object, const Color& color);          // round, too
Ref<Label> AddCaptionedBox(GameObject& object);               // as large as the object's name, which is its text
void SetRoom(GameObject& object, float width, float height);  // that it wants in a layout

template <class T>
Ref<T> AddPart(const GameObject& object, const std::string& name) {
  const auto part = NewTemplate(name);
  part->GetTransform()->SetParent(object.GetTransform(), Placement::Local);
  return part->AddComponent<T>();
}

}  // namespace plain

}  // namespace game
