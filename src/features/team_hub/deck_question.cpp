#include "features/team_hub/deck_question.h"

#include "meta/rules/deck_collection.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "ui/popups/confirmation.h"

namespace game::team_hub {

bool IsDeckFinished() {
  return !DeckCollection::LacksConqueror(MetaServer::Profile()->inventory.OrEmpty(), *MetaServer::Config());
}

Task<bool> AskToFinishDeck(CancellationToken asker) {
  return Ask({.TitleText = Translate("TroopsManagment/NO_CONQUEROR_TITLE"),
              .ContentText = Translate("TroopsManagment/NO_CONQUEROR_DESC"),
              .AcceptButton = {Translate("BattlesManager/BTN_GO_TO_TROOPS_MANAGEMENT")}},
             std::move(asker));
}

}  // namespace game::team_hub
