/*
 * Shows the name and icon of one league and opens that league's rewards from a button. Initialize
 * turns a position in the configuration into a league id, which ShowLeagues later uses as the
 * target.
 */
#include "features/unit_info/locked_state_view.h"

#include <algorithm>

#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "meta/server/meta_server.h"
#include "protomodel/config/config.h"
#include "protomodel/leagues/league.proto.h"
#include "ui/routes/legacy_state_switcher.h"
#include "ui/screens/window_buttons.h"
#include "ui/visual/visual_config.h"

namespace game::unit_info {
namespace {

const LoggerOf<InfoScreenLockedStateView> s_log;

}  // namespace

void InfoScreenLockedStateView::Visit(Fields& fields) {
  fields("_image", _image);
  fields("_name", _name);
  fields("_showLeagues", _showLeagues);
}

void InfoScreenLockedStateView::Initialize(int currentIndex) {
  const auto config = MetaServer::Config();
  if (currentIndex < 0 || currentIndex >= std::ssize(config->leagues)) {
    s_log.Error("Fail initialize: there is no league {0}", currentIndex);
    return;
  }
  _leagueId = config->leagues[static_cast<std::size_t>(currentIndex)]->id;
  auto* const look = VisualConfigProvider::LeagueResourcesConfig().TryGet(_leagueId);
  // The id is already stored here, so a league without a look keeps the former name and icon while
  // the button leads to the new league.
  if (!look) return;
  _name->SetTerm(look->NameLoc);
  _image->SetSprite(look->LoadIcon());
}

Task<> InfoScreenLockedStateView::ShowLeagues() {
  if (UIServiceUtils::IsPlayerInTeamAtHub()) co_return co_await UIServiceUtils::OpenDeniedPlayerInTeamPopup();
  const auto config = MetaServer::Config();
  const auto& steps = config->ratingRewards;
  const auto first = std::ranges::find_if(steps, [this](const auto& step) { return step->leagueId == _leagueId; });
  // Stays empty when no reward step belongs to the league. The state is opened all the same, with
  // the league id alone.
  std::string firstId;
  if (first != steps.end()) firstId = (*first)->id;
  GlobalServices::Get<ILegacyStateSwitcher>()->GoToLeagueRewardsState(false, firstId, _leagueId);
}

}  // namespace game::unit_info
