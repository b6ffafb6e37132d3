/*
 * Finds the pictures for a squad's card: its type icon from the server's config, and its portrait
 * from the skin or the squad's own resource.
 */
#include "battle/widgets/card_icons.h"

#include "framework/logging/log_manager.h"
#include "meta/server/meta_server.h"
#include "platform/logging/logger.h"
#include "platform/ui/image.h"
#include "ui/visual/visual_config.h"

namespace game::widgets {
namespace {

const LoggerOf<SquadResource> s_log;

}  // namespace

void ShowCardType(Ref<Image> image, const std::string& cardId) {
  const auto config = MetaServer::Config();
  const auto* const card = config->cards.Find(cardId);
  // Set in both cases, so an image hidden for an unknown card comes back when it is reused for a
  // known one.
  image->SetEnabled(card != nullptr);
  if (!card) return s_log.Error("Card {0} not found in CardsConfig", cardId);
  image->SetSprite(VisualConfigProvider::CardTypeResourcesConfig().GetCardTypeInfo(card->OrEmpty().type).icon);
}

Task<Ref<Sprite>> LoadPortrait(const std::string& cardId, const std::string& skinId, SquadResource* look,
                               PortraitShape shape) {
  const bool isCircle = shape == PortraitShape::Circle;
  // A skin wins even when look is null, as look is read only without one.
  if (auto* const skin =
          VisualConfigProvider::CustomizationCardVisualConfig().TryGetCustomizationItemConfigContainer(cardId, skinId))
    return isCircle ? skin->LoadUnitIconCircleSpriteAsync(cardId, SideColour::Own)
                    : skin->LoadUnitIconSpriteAsync(cardId, SideColour::Own);
  // Callers get a finished task with an empty sprite, not an error.
  if (!look) return FromResult(Ref<Sprite>());
  return isCircle ? look->LoadSmallCirclePortrait(SideColour::Own) : look->LoadSquadPortrait(SideColour::Own);
}

}  // namespace game::widgets
