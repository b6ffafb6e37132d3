// Which of the elements that tutorials can point at the player sees.
#pragma once

namespace game {

class UIObject;

// It is active, and neither it nor anything around it has faded away: some controls stay active for their next time.
bool IsSeen(const UIObject& element);

}  // namespace game
