// The popup for every failure that has no screen of its own.
//
//   TellOfFailure(SomethingWentWrongSeverity::JokerPurchaseFailed);
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "framework/assets/view_loader.h"
#include "framework/controllers_tree/controller.h"
#include "framework/http/analytic_tech_stream.h"
#include "framework/state_machine/state_runner.h"
#include "platform/ui/label.h"
#include "ui/popups/popup.h"
#include "ui/windows/light_window.h"

namespace game {

enum class Verdict : std::uint8_t;  // meta/server/operations/results.h

// Every failure that players are told of. Metrics carry the names, two of them with slips that evaluations rely on.
enum class SomethingWentWrongSeverity : std::int32_t {
  ForceToRestart,
  GameplayDisconnect,
  RemoteAssetsLoadingFail,
  TournamentsCannotFindOpponent,
  WrongCodeLinkCode,
  NotEnoughMastery,
  NotEnoughRatingFor2v2ForIncomingInvite,
  NotEnoughRatingFor2v2ForCanTeamUp,
  NotEnoughRatingFor2v2ForAddToGroup,
  DeniedPlayerInTeam,
  ProcessPurchaseResultFailed,
  ProcessPurchaseResultFailedGrowthFund,
  AdConfigNotExist,
  FailedResultOfShowingAds,
  TakeBattlePassRewardFailed,
  TakeAllBattlePassRewardFailed,
  FailToRefreshBattlePass,
  BuyBattlePassLevelFailed,
  TakeWeeklyQuestRewardFail,
  BattlePassPurchaseFailed,
  CollectDailyRewardFailed,
  TakeAllSprintsRewardsFailed,
  JokerPurchaseFailed,
  JokerExchangeFailed,
  EmptyTheHornOfPlentyFailed,
  WasShowedWithoutInit,
  NonBlockingNotification,
  RankedMatchesCannotFindOpponent,
  HostKickedYouFromCustomMatch,
  CustomMatchCreateRoomFailed,
  CustomMatchJoinRoomFailed,
  NoAvaialbleSlotsToInviteToCustomMatches,
};

// The popup's texts for a failure, in the player's language.
struct SomethingWentWrongPayload {
  // The reason is a part of some texts.
  explicit SomethingWentWrongPayload(SomethingWentWrongSeverity severity, std::string_view reason = {});
  // Payloads that aren't named after their severity.
  static SomethingWentWrongPayload DefaultNonBlocking();
  static SomethingWentWrongPayload CommunityTournamentNotFindOpponent();
  static SomethingWentWrongPayload CustomMatchNotAllPlayersConnected();

  // For a popup that mustn't wait under the main loading screen, or under what opens when that goes.
  SomethingWentWrongPayload AboveLoadingScreen() const;

  SomethingWentWrongSeverity Severity;
  std::string Title;
  std::string Text;
  std::string ButtonText;
  std::optional<int> SortingOrderOverride;
};

struct SomethingWentWrongAnalyticsEvent {
  std::string Name = "somethingWentWrongPopupShow";
  SomethingWentWrongSeverity Severity{};
  void Visit(Fields& fields);
};

class UIWidgetPopupSomethingWentWrong final : public RawLightUIWindow<UIWidgetPopupSomethingWentWrong>,
                                              public Implements<IPopupWindow> {
 public:
  void InitText(const std::string& title, const std::string& text, const std::string& buttonText);
  void SetSortingOrder(int sortingOrder) override { UIWindow::SetSortingOrder(sortingOrder); }
  // The highest that any of the popups wants: one that waits above the loading screen stays there.
  std::optional<int> HighestOrder(std::optional<int> wanted);
  bool RunOutOfUiServiceHistory() const override { return true; }
  void Visit(Fields& fields) override;

 protected:
  void OnAwake() override;

 private:
  std::vector<Ref<Button>> _closeButtons;
  Ref<Button> _acceptButton;  // may be left out
  Ref<Label> _title;
  Ref<Label> _text;
  Ref<Label> _buttonText;
  std::optional<int> _highestOrder;
};

// Popups that run at the same time share one view: it says the last one's texts, and one press closes all.
class SomethingWentWrongController final : public PopupController,
                                           public Implements<IControllerWithPayload<SomethingWentWrongPayload>> {
 public:
  SomethingWentWrongController(
      std::shared_ptr<ISharedViewLoader<UIWidgetPopupSomethingWentWrong>> somethingWentWrongLoader,
      std::shared_ptr<IAnalyticTechStream> analyticTechStream)
      : _somethingWentWrongLoader(std::move(somethingWentWrongLoader)),
        _analyticTechStream(std::move(analyticTechStream)) {}

  Task<> OnStart(SomethingWentWrongPayload payload, ResourcesPtr resources, ChildrenPtr children,
                 CancellationToken token) override;
  Task<EmptyPayloadType> Execute(ResourcesPtr resources, ChildrenPtr children, CancellationToken token) override;
  Task<> OnStop(CancellationToken token) override { return HidePopup(std::move(token)); }

 private:
  const std::shared_ptr<ISharedViewLoader<UIWidgetPopupSomethingWentWrong>> _somethingWentWrongLoader;
  const std::shared_ptr<IAnalyticTechStream> _analyticTechStream;
};

// Tells the player of a failure, in the words that belong to it.
void TellOfFailure(SomethingWentWrongSeverity severity);
// Says in a plain sentence why what the player has pressed hasn't happened, or that its outcome is unknown. AwaitAnswer
// calls it after each operation that has failed.
void TellOfFailure(Verdict verdict,
                   SomethingWentWrongSeverity severity = SomethingWentWrongSeverity::NonBlockingNotification);

// For those who have words of their own, or who wait until the player has closed the popup.
Task<> RunSomethingWentWrong(SomethingWentWrongPayload payload);
void RegisterSomethingWentWrong(ContainerBuilder& builder);

}  // namespace game
