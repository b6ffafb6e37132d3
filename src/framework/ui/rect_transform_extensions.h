// Operations of views on rectangles and layouts.
#pragma once

#include "platform/ui/layout.h"

namespace game {

// Null when it doesn't stand on a rectangle.
Ref<RectTransform> GetRectTransform(Ref<Component> element);

// Returns the size of the box around the rectangle's corners, in world units.
Vector2 GetSize(Ref<RectTransform> rect);
// With the anchors as they are.
void SetWidth(Ref<RectTransform> source, float width);
// In pixels, as if the canvas that it stands in filled the screen.
Rect GetScreenRect(Ref<RectTransform> rect);

// At the end of the frame.
void MarkLayoutForRebuild(Ref<RectTransform> rect);
void MarkLayoutForRebuild(Ref<UIBehaviour> element);
void ForceRebuildLayoutImmediate(Ref<RectTransform> rect);
void ForceRebuildLayoutImmediate(Ref<UIBehaviour> element);

// Every active layout on the component's object and below it, children before their parents.
void MarkLayoutForRebuildRecursively(Ref<Component> component);
void ForceRebuildLayoutImmediateRecursively(Ref<Component> component);
// One a frame, for as long as the component is there.
void MarkLayoutForRebuildRecursivelyWithCoroutine(Ref<Component> component);

}  // namespace game
