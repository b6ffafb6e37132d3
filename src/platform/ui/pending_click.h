#pragma once

namespace game {

class GameObject;

// Whether somebody has pressed the object, or what stands below it in the tree, and his click may still follow. What
// takes its place meanwhile won't get that.
bool HasPendingClick(const GameObject& object);

}  // namespace game
