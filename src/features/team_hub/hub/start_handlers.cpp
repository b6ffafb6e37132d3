#include "features/team_hub/hub/start_handlers.h"

#include <algorithm>
#include <cstdint>

#include "battle/content/battle_mode.h"
#include "battle/launch/battle_mode_launcher.h"
#include "features/team_hub/modes/start_preparations.h"
#include "features/team_hub/ranked_popups.h"
#include "framework/controllers_tree/controller_registration.h"
#include "framework/locators/battle_services.h"
#include "framework/logging/log_manager.h"
#include "framework/state_machine/instruction.h"
#include "framework/ui/ui_element_id.h"
#include "meta/needs/need_event_sender.h"
#include "meta/needs/need_param.h"
#include "meta/rules/check.h"
#include "meta/server/meta_server.h"
#include "platform/core/cancellation.h"
#include "platform/tasks/task.h"
#include "protomodel/events/contest_config.h"
#include "protomodel/events/contest_match_provider.h"
#include "protomodel/lobbymember/lobbymember.proto.h"
#include "services/guidance/game_triggers.h"

namespace game::team_hub {
namespace {

using Mode = protomodel::requests::BattleMode;
using protomodel::events::IContestMatchProvider;
using protomodel::lobby::Lobby;

const LoggerOf<IStartBattleHandler> s_log;

Task<> ReportSearching() {
  const auto status = protomodel::player::PlayerStatus::Searching;
  if (co_await MetaServer::ChangePlayerStatus(status) == rpc::ChangePlayerStatusResponse::Result::Failed)
    s_log.Warning("[BattleModeActionService::UpdateOnlineStatus] failed to update online status to {0}", status);
}

template <Mode kMode>
class StartHandler : public Implements<IStartBattleHandler> {
 public:
  Mode BattleMode() const final { return kMode; }
  Task<InstructionPtr> Execute(ResourcesPtr, ChildrenPtr, CancellationToken) override {
    return FromResult(StateMachineInstruction::None);
  }

 protected:
  struct Terms {
    std::string gameMode;
    std::shared_ptr<Lobby> lobby;
    bool isAdsWatched = false;
  };

  static Task<> Launch(Terms terms) {
    return New<launch::BattleModeLauncher>(static_cast<battle::BattleMode>(kMode), terms.gameMode)
        ->Start(MetaServer::Profile(), MetaServer::Config(), terms.lobby, terms.isAdsWatched);
  }
};

class Start1V1Handler final : public StartHandler<Mode::PvpMode1X1> {
 public:
  Task<> OnStart(StartBattlePayload, ResourcesPtr, ChildrenPtr, CancellationToken) override {
    const StartLog log(s_log, "Start1V1Handler", this, "OnStart");
    log.Step("Starting battle");
    ReportSearching().Forget();
    log.Step("Status updated to Searching");
    ReportButtonClick(UIElementId::BattlesManager_PvpModeButton);
    log.Step("Events fired");
    try {
      log.Step("Creating BattleModeLauncher for mode {0}", BattleMode());
      const auto launcher = New<launch::BattleModeLauncher>(battle::BattleMode::PvpMode1X1);
      log.Step("BattleModeLauncher created, instance: {0}", IdentityOf(launcher.get()));
      log.Step("Starting BattleModeLauncher");
      co_await launcher->Start(MetaServer::Profile(), MetaServer::Config());
      log.Step("BattleModeLauncher.Start called");
    } catch (...) {
      log.Error(std::current_exception(), "Exception creating/starting BattleModeLauncher");
    }
  }
};

class Start2V2Handler final : public StartHandler<Mode::PvpMode2X2> {
 public:
  Task<> OnStart(StartBattlePayload payload, ResourcesPtr, ChildrenPtr, CancellationToken) override {
    if (payload.Lobby && !co_await IsTeamStillReady()) co_return;
    const Terms terms{.lobby = payload.Lobby};
    co_await Launch(terms);
    if (!payload.Lobby || payload.Lobby->members.size() <= 1) ReportSearching().Forget();
  }

 private:
  static Task<bool> IsTeamStillReady() {
    const auto answer = co_await MetaServer::GetLobbyInfo();
    if (answer.result != rpc::GetLobbyInfoResponse::Result::Success) {
      s_log.Error("Failed to get lobby info");
      co_return false;
    }
    if (IsTeamReady(answer.lobby.OrEmpty())) co_return true;
    s_log.Warning("[StartMatchmaking] One of the member changed it status. Canceled 2v2 starting");
    co_return false;
  }
};

class StartCommunityTournamentsHandler final : public StartHandler<Mode::CommunityTournaments> {
 public:
  Task<> OnStart(StartBattlePayload, ResourcesPtr, ChildrenPtr, CancellationToken) override { return Launch({}); }
};

class StartRankedMatchHandler final : public StartHandler<Mode::RankedMatches> {
 public:
  StartRankedMatchHandler(std::shared_ptr<Resolver> resolver, std::shared_ptr<RankedEntry> entry)
      : _resolver(std::move(resolver)), _entry(std::move(entry)) {}

  Task<InstructionPtr> Execute(ResourcesPtr, ChildrenPtr children, CancellationToken token) override {
    if (const auto refusal = co_await _entry->Check(children, _resolver, token)) co_return refusal;
    const Terms terms{.isAdsWatched = _entry->IsPaidByAd()};
    co_await Launch(terms);
    // A search that leads to no battle costs no ticket, and so it doesn't use up the ad either.
    if (BattleServices::GetBattleCancellationToken().CanBeCancelled()) *_entry->adsWatchedForPlay = false;
    co_return StateMachineInstruction::None;
  }

 private:
  const std::shared_ptr<Resolver> _resolver;
  const std::shared_ptr<RankedEntry> _entry;
};

class StartTrainingHandler final : public StartHandler<Mode::AiMode1X1> {
 public:
  Task<> OnStart(StartBattlePayload, ResourcesPtr, ChildrenPtr, CancellationToken) override {
    if (TryShowFirstTrainingHint()) return CompletedTask();
    NeedEventSender::SendNeedEvent(
        simulation::NeedType::ButtonClicked,
        NeedParam{.value = static_cast<std::int32_t>(UIElementId::BattlesManager_PvpModeButton)});
    return Launch({});
  }
};

class StartWhatIfHandler final : public StartHandler<Mode::WhatIf> {
 public:
  explicit StartWhatIfHandler(std::shared_ptr<IContestMatchProvider> contests) : _contests(std::move(contests)) {}

  Task<> OnStart(StartBattlePayload, ResourcesPtr, ChildrenPtr, CancellationToken) override {
    const auto contest = _contests->TryFindReadyToPlayContest(protomodel::events::ContestMode::WhatIf);
    return contest ? Launch({.gameMode = contest->presetId}) : CompletedTask();
  }

 private:
  const std::shared_ptr<IContestMatchProvider> _contests;
};

}  // namespace

bool IsTeamReady(const Lobby& lobby, const std::string& butFor) {
  return std::ranges::all_of(lobby.members, [&](const auto& member) {
    return member->id == butFor || member->status == protomodel::lobbymember::LobbyMemberStatus::Ready;
  });
}

void RegisterStartHandlers(ContainerBuilder& builder) {
  RegisterController<Start1V1Handler>(builder);
  RegisterController<Start2V2Handler>(builder);
  RegisterController<StartCommunityTournamentsHandler>(builder);
  RegisterController<StartRankedMatchHandler>(builder);
  RegisterController<StartTrainingHandler>(builder);
  RegisterController<StartWhatIfHandler>(builder);
}

}  // namespace game::team_hub
