/*
 * Puts the registrations of the feature's parts, from the battle manager to the loading screen,
 * behind one call on the container builder. A new part has to be added to RegisterTeamHub, or this
 * call won't register it.
 */
#include "features/team_hub/team_hub.h"

#include "features/team_hub/hub/start_handlers.h"
#include "features/team_hub/hub/team_hub_state.h"
#include "features/team_hub/loading/battle_loading_screen_widget.h"
#include "features/team_hub/maps/map_selection_popup.h"
#include "features/team_hub/modes/battle_manager_state.h"
#include "features/team_hub/modes/start_preparations.h"
#include "features/team_hub/ranked_popups.h"
#include "platform/core/container.h"

namespace game::team_hub {

void RegisterTeamHub(ContainerBuilder& builder) {
  RegisterBattleManager(builder);
  RegisterStartPreparations(builder);
  RegisterRankedPopups(builder);
  RegisterMapSelection(builder);
  RegisterTeamHubState(builder);
  RegisterStartHandlers(builder);
  RegisterBattleLoadingScreen(builder);
}

}  // namespace game::team_hub
