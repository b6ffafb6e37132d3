/*
 * Fills the graphs window from the match in the payload and reports each tab the player selects to
 * analytics.
 */
#include "features/game_over/graphs_state.h"

#include "features/game_over/game_over_analytics_handler.h"
#include "meta/server/meta_server.h"
#include "protomodel/player/profile.h"
#include "ui/widgets/toggle_buttons.h"

namespace game::game_over {

Task<> GameOverGraphsState::Prepare(GameOverGraphsStatePayload payload) {
  const auto model = GameOverGraphUtils::MakeModel(*payload.Match, MetaServer::Profile()->Id(), payload.LocalPlayerRef);
  Window->Initialize(model);
  Listen(Window->Tabs().onTabSwitched, [this](const std::string& tab, bool isSelected) {
    if (isSelected) _analytics->SendGameOverGraphsShow(tab);
  });
  // Comes after Listen, so that a tab switch raised during Init already reaches the handler above.
  Window->Tabs().Init();
  return CompletedTask();
}

}  // namespace game::game_over
