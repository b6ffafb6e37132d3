/*
 * Turns a failure into a popup. The severity picks a set of translation keys, the payload turns
 * them into finished texts, and RunSomethingWentWrong hands it to a controller that fills the
 * view, shows it, reports the severity and waits for the end. Callers may change a payload before
 * it is run, which is how other texts and a higher sorting order get in. The view is shared, so it
 * remembers the highest order asked of it.
 */
#include "ui/popups/something_went_wrong.h"

#include <algorithm>

#include "framework/locators/global_services.h"
#include "meta/server/operations/results.h"
#include "platform/core/fields.h"
#include "platform/localisation/localisation.h"
#include "ui/popups/loading_screen.h"
#include "ui/windows/register_screen.h"
#include "ui/windows/ui_service.h"

namespace game {
namespace {

// Keys for the translation, not finished texts. The views point at string literals, which live as
// long as the program. A key left out of a row would be empty; it would not fall back to the usual
// one.
struct Terms {
  std::string_view title;
  std::string_view text;
  std::string_view button;
};

// Serves each severity without a row in kOwnTerms, such as JokerPurchaseFailed or
// NonBlockingNotification.
constexpr Terms kUsual{"PopupsMessages/HEADER_SOMETHING_WENT_WRONG", "PopupsMessages/MESSAGE_ADVERTISEMENT_NOT_FOUND",
                       "Settings/NOT_ENOUGH_RAM_ACCEPT"};
// The three 2v2 severities look the same to the player, but stay apart in the analytics event.
constexpr Terms kNoTeam{"Social/SOCIAL_ERROR_TEAM_IS_NOT_AVAILABLE_TITLE", "Social/SOCIAL_ERROR_TEAM_IS_NOT_AVAILABLE",
                        "Common/CONFIRM_COMMON"};

// The search stops at the first match, so a second row for the same severity would have no effect.
// Otherwise the order of the rows doesn't matter.
constexpr std::pair<SomethingWentWrongSeverity, Terms> kOwnTerms[] = {
    {SomethingWentWrongSeverity::TournamentsCannotFindOpponent,
     {"BattlesManager/COMMUNITY_TOURNAMENTS_FAILED_TO_FIND_OPPONENT_TITLE",
      "BattlesManager/COMMUNITY_TOURNAMENTS_FAILED_TO_FIND_OPPONENT_BODY",
      "BattlesManager/COMMUNITY_TOURNAMENTS_FAILED_TO_FIND_OPPONENT_BUTTON"}},
    {SomethingWentWrongSeverity::RankedMatchesCannotFindOpponent,
     {"BattlesManager/RANKED_MODE_FAILED_TO_FIND_OPPONENT_TITLE",
      "BattlesManager/RANKED_MODE_FAILED_FAILED_TO_FIND_OPPONENT_BODY",
      "BattlesManager/RANKED_MODE_FAILED_FAILED_TO_FIND_OPPONENT_BUTTON"}},
    {SomethingWentWrongSeverity::DeniedPlayerInTeam,
     {"PopupsMessages/HEADER_DENIED_PLAYER_IN_TEAM", "PopupsMessages/MESSAGE_DENIED_PLAYER_IN_TEAM",
      "UnitInfoScreen/UNDERSTAND_BUTTON"}},
    {SomethingWentWrongSeverity::GameplayDisconnect,
     {"PopupsMessages/UNHANDLED_ERROR_TITLE", "PopupsMessages/PLUGIN_DISCONNECT_ERROR_TEXT",
      "UnitInfoScreen/UNDERSTAND_BUTTON"}},
    {SomethingWentWrongSeverity::RemoteAssetsLoadingFail,
     {"PopupsMessages/REMOTE_ASSETS_DOWNLOAD_ERROR_TITLE", "PopupsMessages/REMOTE_ASSETS_DOWNLOAD_ERROR_BODY",
      "PopupsMessages/REMOTE_ASSETS_DOWNLOAD_ERROR_BUTTON"}},
    {SomethingWentWrongSeverity::NotEnoughMastery,
     {"UnitInfoScreen/MASTERY_NOT_ENOUGH_POINTS_TITLE", "UnitInfoScreen/MASTERY_NOT_ENOUGH_POINTS_DESC",
      "UnitInfoScreen/MASTERY_NOT_ENOUGH_POINTS_BUTTON"}},
    {SomethingWentWrongSeverity::NotEnoughRatingFor2v2ForCanTeamUp, kNoTeam},
    {SomethingWentWrongSeverity::NotEnoughRatingFor2v2ForIncomingInvite, kNoTeam},
    {SomethingWentWrongSeverity::NotEnoughRatingFor2v2ForAddToGroup, kNoTeam},
    {SomethingWentWrongSeverity::WrongCodeLinkCode,
     {"CrossPlatformLogin/BAD_CODE_LINK_TITLE", "CrossPlatformLogin/BAD_CODE_LINK_DESCRIPTION",
      "Common/CONFIRM_COMMON"}},
    {SomethingWentWrongSeverity::HostKickedYouFromCustomMatch,
     {"CustomMatches/YOU_WAS_KICKED_BY_HOST_TITLE", "CustomMatches/YOU_WAS_KICKED_BY_HOST_DESCRIPTION",
      "UnitInfoScreen/UNDERSTAND_BUTTON"}},
    {SomethingWentWrongSeverity::CustomMatchCreateRoomFailed,
     {"PopupsMessages/HEADER_SOMETHING_WENT_WRONG", "CustomMatches/CREATE_ROOM_FAILED_DESCRIPTION",
      "UnitInfoScreen/UNDERSTAND_BUTTON"}},
    {SomethingWentWrongSeverity::CustomMatchJoinRoomFailed,
     {"PopupsMessages/HEADER_SOMETHING_WENT_WRONG", "CustomMatches/JOIN_ROOM_FAILED_DESCRIPTION",
      "UnitInfoScreen/UNDERSTAND_BUTTON"}},
    {SomethingWentWrongSeverity::NoAvaialbleSlotsToInviteToCustomMatches,
     {"CustomMatches/NO_AVAILABLE_SLOTS_TO_INVITE_FRIEND", "CustomMatches/NO_AVAILABLE_SLOTS_TO_INVITE_FRIEND",
      "UnitInfoScreen/UNDERSTAND_BUTTON"}},
};

// The reference points into constants of this file, so it stays valid. DeniedPlayerInTeam gets its
// own row, while TakeWeeklyQuestRewardFail runs to the end of the table and gets kUsual.
const Terms& TermsOf(SomethingWentWrongSeverity severity) {
  const auto* const found =
      std::ranges::find(kOwnTerms, severity, &std::pair<SomethingWentWrongSeverity, Terms>::first);
  return found == std::end(kOwnTerms) ? kUsual : found->second;
}

}  // namespace

SomethingWentWrongPayload::SomethingWentWrongPayload(SomethingWentWrongSeverity severity, std::string_view reason)
    : Severity(severity) {
  // Translated once, here: the payload holds finished strings, and a later change of language
  // doesn't reach them.
  const auto& terms = TermsOf(severity);
  Title = Translate(terms.title);
  // Only the text takes the reason; the title and the button are the same whatever it is.
  Text = TranslateWith(terms.text, reason);
  ButtonText = Translate(terms.button);
}

// This severity has no row, so the popup says the usual words, while the analytics event still
// carries NonBlockingNotification.
SomethingWentWrongPayload SomethingWentWrongPayload::DefaultNonBlocking() {
  return SomethingWentWrongPayload(SomethingWentWrongSeverity::NonBlockingNotification);
}

SomethingWentWrongPayload SomethingWentWrongPayload::CommunityTournamentNotFindOpponent() {
  return SomethingWentWrongPayload(SomethingWentWrongSeverity::TournamentsCannotFindOpponent);
}

SomethingWentWrongPayload SomethingWentWrongPayload::CustomMatchNotAllPlayersConnected() {
  // Borrows the title, the button and the severity of a failed join, and replaces only the text.
  // In the analytics event the two cases can't be told apart.
  SomethingWentWrongPayload payload(SomethingWentWrongSeverity::CustomMatchJoinRoomFailed);
  payload.Text = Translate("CustomMatches/NOT_ALL_PLAYERS_CONNECTED");
  return payload;
}

SomethingWentWrongPayload SomethingWentWrongPayload::AboveLoadingScreen() const {
  // A copy, so that the payload it is called on keeps its own order.
  auto payload = *this;
  // If the loading screen has order 100, the popup asks for 101. The order is read at this moment
  // and doesn't follow later changes. When no loading screen is found, the override stays as it
  // was.
  if (const auto loadingScreen = UIServiceCritical::Get<LoadingScreenMainUIWindowCritical>())
    payload.SortingOrderOverride = loadingScreen->SortingOrder() + 1;
  return payload;
}

// These keys are spelled apart from the members, so renaming a member leaves the event's field
// names alone.
void SomethingWentWrongAnalyticsEvent::Visit(Fields& fields) {
  fields("name", Name);
  fields("severity", Severity);
}

// Accepting does the same as closing: each button goes to OnBackClick, and no answer is passed on.
// A widget without an accept button can still be closed by the others.
void UIWidgetPopupSomethingWentWrong::OnAwake() {
  for (const auto& button : _closeButtons)
    button->Clicked.Subscribe(this, &UIWidgetPopupSomethingWentWrong::OnBackClick);
  if (_acceptButton) _acceptButton->Clicked.Subscribe(this, &UIWidgetPopupSomethingWentWrong::OnBackClick);
}

void UIWidgetPopupSomethingWentWrong::InitText(const std::string& title, const std::string& text,
                                               const std::string& buttonText) {
  _title->SetText(title);
  _text->SetText(text);
  _buttonText->SetText(buttonText);
}

std::optional<int> UIWidgetPopupSomethingWentWrong::HighestOrder(std::optional<int> wanted) {
  // An empty optional compares less than any number. After 101, a wish for 50 or an empty one
  // still gives 101; as long as nobody has asked for an order, the result is empty. Nothing here
  // lowers it again, so it lasts as long as the view.
  return _highestOrder = std::max(_highestOrder, wanted);
}

void UIWidgetPopupSomethingWentWrong::Visit(Fields& fields) {
  UIWindow::Visit(fields);
  fields("_closeButtons", _closeButtons);
  fields("_acceptButton", _acceptButton);
  fields("_title", _title);
  fields("_text", _text);
  fields("_buttonText", _buttonText, "_acceptButton/");
}

Task<> SomethingWentWrongController::OnStart(SomethingWentWrongPayload payload, ResourcesPtr resources,
                                             ChildrenPtr /*children*/, CancellationToken token) {
  const auto view = co_await _somethingWentWrongLoader->Load(resources, token, {});
  // Filled before it is shown. If the view is already open for another popup, its texts are
  // replaced at this point.
  view->InitText(payload.Title, payload.Text, payload.ButtonText);
  // The order goes through the view and not straight from the payload: a second popup without an
  // override would otherwise take the shared view back below the loading screen.
  co_await ShowPopup(view, {}, view->HighestOrder(payload.SortingOrderOverride), resources, token);
  // Sent only after loading and showing have finished, so a popup that throws on the way there
  // isn't reported.
  _analyticTechStream->Send(SomethingWentWrongAnalyticsEvent{.Severity = payload.Severity});
}

Task<EmptyPayloadType> SomethingWentWrongController::Execute(ResourcesPtr /*resources*/, ChildrenPtr /*children*/,
                                                             CancellationToken token) {
  // Keeps the controller running until the popup is to end. The result is empty, as there is no
  // choice to report.
  co_await WaitForEnd(std::move(token));
  co_return EmptyPayloadType();
}

// The task lasts until the controller has been run and disposed of, which is why awaiting it means
// waiting for the popup to close. The runner and the resolver come from GlobalServices, so both
// have to be there before a failure is told.
Task<> RunSomethingWentWrong(SomethingWentWrongPayload payload) {
  return GlobalServices::Get<IStateRunner>()->RunControllerToDispose(
      GoTo<SomethingWentWrongController>(GlobalServices::Get<Resolver>(), std::move(payload)));
}

void TellOfFailure(SomethingWentWrongSeverity severity) {
  // Not awaited: the caller goes on at once, with the popup still to come.
  RunSomethingWentWrong(SomethingWentWrongPayload(severity)).Forget();
}

void TellOfFailure(Verdict verdict, SomethingWentWrongSeverity severity) {
  SomethingWentWrongPayload payload(severity);
  // Only these two verdicts replace the title and the text; with another one the severity's words
  // stay. The button and the severity are kept in each case: Answered with NotEnoughMastery shows
  // the refusal above the mastery button, and the event carries NotEnoughMastery.
  if (verdict == Verdict::Answered) {
    payload.Title = Translate("PopupsMessages/REFUSED_TITLE");
    payload.Text = Translate("PopupsMessages/REFUSED_TEXT");
  } else if (verdict == Verdict::Unknown) {
    payload.Title = Translate("PopupsMessages/UNANSWERED_TITLE");
    payload.Text = Translate("PopupsMessages/UNANSWERED_TEXT");
  }
  RunSomethingWentWrong(std::move(payload)).Forget();
}

void RegisterSomethingWentWrong(ContainerBuilder& builder) {
  RegisterScreen<SomethingWentWrongController, UIWidgetPopupSomethingWentWrong, UIWidgetPopupSomethingWentWrong>(
      builder);
}

}  // namespace game
