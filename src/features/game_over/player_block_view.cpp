/*
 * Fills the blocks of both teams and returns them by player id, so that a later change can find
 * the block of one player. FillPlayerBlocks pairs blocks with models by their position, and SetUp
 * spreads one model over the parts of its block.
 */
#include "features/game_over/player_block_view.h"

#include "framework/scene/view_extensions.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "ui/profile/player_portrait_controller.h"
#include "ui/profile/player_views.h"
#include "ui/visual/visual_config.h"

namespace game::game_over {

void PlayerBlockView::SetUp(const PlayerBlockViewModel& model) {
  _infoBlock->SetUp(model.PlayerName, model.Nation);
  _nationIcon->SetSprite(VisualConfigProvider::NationResourcesConfig().GetResource(model.Nation).SocialHubIcon);
  _portrait->SetUpUnchangeable(model.AvatarHash, model.FrameHash, model.Id, model.OnOpenProfileAction).Forget();
  _portrait->SetSubscriptionStatus(model.IsSubscriptionActive);
  _ratingText->SetText(std::to_string(model.Rating));
  _winStreak->SetUp(model.WinStreak);

  // The handler is empty for the local player. The button must then be hidden, as the subscription
  // below is made regardless and a click would have nothing to call.
  SetVisible(_socialActionView, model.OnClickSocialAction != nullptr);
  _onSocialAction = _socialActionView->Clicked.Subscribe(
      [id = model.Id, onClick = model.OnClickSocialAction](SocialActionType type) { onClick(type, id); });
}

void PlayerBlockView::Visit(Fields& fields) {
  fields("_portrait", _portrait);
  fields("_infoBlock", _infoBlock);
  fields("_nationIcon", _nationIcon);
  fields("_ratingText", _ratingText);
  fields("_winStreak", _winStreak);
  fields("_socialActionView", _socialActionView);
}

PlayerBlocksById PlayerBlocksView::FillPlayerBlocks(const std::vector<PlayerBlockViewModel>& allies,
                                                    const std::vector<PlayerBlockViewModel>& enemies) {
  PlayerBlocksById filled;
  const auto fill = [&](const auto& blocks, const auto& models) {
    // Walks the blocks and not the models. With three blocks and two models the third block is
    // hidden and two ids are returned; with more models than blocks the surplus gets neither a
    // block nor an entry.
    for (std::size_t i = 0; i < blocks.size(); ++i) {
      SetVisible(blocks[i], i < models.size());
      if (i >= models.size()) continue;
      blocks[i]->SetUp(models[i]);
      filled[models[i].Id] = blocks[i];
    }
  };
  fill(_alliesBlocks, allies);
  fill(_enemyBlocks, enemies);
  return filled;
}

void PlayerBlocksView::Visit(Fields& fields) {
  fields("_alliesBlocks", _alliesBlocks);
  fields("_enemyBlocks", _enemyBlocks);
}

}  // namespace game::game_over
