// Icons of squads' cards in the HUD.
#pragma once

#include <string>

#include "platform/scene/ref.h"
#include "platform/tasks/task.h"

namespace game {
class Image;
class Sprite;
class SquadResource;
}  // namespace game

namespace game::widgets {

// Hides the image for a card that the game doesn't know.
void ShowCardType(Ref<Image> image, const std::string& cardId);

enum class PortraitShape : std::uint8_t { Square, Circle };

// The skin's portrait, or the squad's own when the card has no such skin, in the colour of the player's side. Both may
// be missing.
Task<Ref<Sprite>> LoadPortrait(const std::string& cardId, const std::string& skinId, SquadResource* look,
                               PortraitShape shape);

}  // namespace game::widgets
