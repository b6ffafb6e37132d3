/*
 * Runs the player's own profile window, the popup that changes his nickname and the popup that
 * reports a player. Each change of the typed name passes through UpdateState, which picks the
 * button and the error to show. Confirming checks the name and the price again, offers a refill if
 * the currency falls short, and then checks for bad words before it asks the server. In the report
 * popup the checkboxes raise events that switch the send button, and Send reads the ticked reasons
 * from them once more.
 */
#include "features/friends/player_profile_ui_window.h"

#include <algorithm>

#include "features/friends/profile_views.h"
#include "framework/locators/global_services.h"
#include "framework/scene/view_extensions.h"
#include "framework/utils/display_text.h"
#include "meta/rules/customizations.h"
#include "meta/server/follow_profile.h"
#include "meta/server/meta_server.h"
#include "platform/core/text.h"
#include "platform/localisation/localisation.h"
#include "platform/ui/input_field.h"
#include "platform/ui/label.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "services/moderation/player_report_controller.h"
#include "services/moderation/profanity_checker.h"
#include "telemetry/analytics/zell_analytics.h"
#include "ui/popups/waiting_screen.h"
#include "ui/routes/purchases.h"
#include "ui/screens/window_buttons.h"
#include "ui/windows/ui_service.h"

namespace game::friends {
namespace {

using protomodel::common::CurrencyId;

constexpr auto kCurrency = CurrencyId::Tokens;
constexpr int kCommentLimit = 80;

// A config without nickname settings yields empty ones, so callers need no null check.
const protomodel::config::NicknameSettingsConfig& Settings() {
  return MetaServer::Config()->nicknameSettings.OrEmpty();
}

// Compares the changes used with those granted: with 1 granted, 0 used makes the next change free,
// and 1 used makes it cost the price. Profiles without these parts count with the empty values.
bool IsChangeFree() {
  const auto profile = MetaServer::Profile();
  return profile->gameInfo.OrEmpty().usedFreeNameChangesCount < profile->info.OrEmpty().freeNameChangesAmount;
}

bool CanPayForChange() { return MetaServer::Profile()->IsEnoughCurrency(kCurrency, Settings().nameChangePrice); }

// The length is counted in UTF-16 units, so a character outside the basic plane, such as most
// emoji, counts as two. Both bounds are allowed lengths themselves.
bool HasGoodLength(const std::string& text) {
  const auto length = Utf16Length(text);
  return length >= Settings().nameLengthMin && length <= Settings().nameLengthMax;
}

}  // namespace

Task<> PlayerProfileUIWindow::OnBeforeShow() {
  _profileWidget->SetUp(*MetaServer::Profile());
  return CompletedTask();
}

void PlayerProfileUIWindow::Visit(Fields& fields) {
  UIWindow::Visit(fields);
  fields("_profileWidget", _profileWidget);
}

void PopupChangeNickname::OnAwake() {
  using Self = PopupChangeNickname;
  _profanityChecker = GlobalServices::Get<ProfanityChecker>();
  _confirmAvailable->Clicked.Subscribe(this, &Self::Confirm);
  _confirmAvailableMoney->Clicked.Subscribe(this, &Self::Confirm);
  _cancel->Clicked.Subscribe(this, &Self::InvokeBackButton);
  _inputField->ValueChanged.Subscribe(this, &Self::UpdateState);
  _inputField->Submitted.Subscribe(this, &Self::OnSubmitted);
  // The field gets the same upper bound that HasGoodLength checks.
  _inputField->SetCharacterLimit(Settings().nameLengthMax);
  // A new profile can change the balance, the free changes or the name itself, so the text already
  // typed is judged again. The call after it sets the first state, before anything is typed.
  _onProfile = FollowProfile(this, [this] { UpdateStateOfInput(); });
  UpdateStateOfInput();
}

Task<> PopupChangeNickname::OnShow() {
  _inputField->Focus();
  return CompletedTask();
}

void PopupChangeNickname::UpdateStateOfInput() { UpdateState(_inputField->GetText()); }

void PopupChangeNickname::UpdateState(const std::string& typed) {
  const auto text = NicknameChanger::VisibleLetters(typed);
  if (text != typed) _inputField->SetText(text);  // a name has no invisible letters, so they disappear at once
  // An empty field and the player's present name both count as not new: they can't be confirmed,
  // but they aren't shown as an error either.
  const bool isNew = !text.empty() && MetaServer::Profile()->Name() != text;
  const bool canConfirm = isNew && HasGoodLength(text);
  const bool isFree = IsChangeFree();
  const bool canPay = CanPayForChange();
  // Exactly one of the three is visible. The paid button stays available when the balance is too
  // low, because confirming then leads to the refill. With a good new name, no free change left, a
  // price of 100 and a balance of 40, the paid button is shown, the price has _notEnoughColor, and
  // the error is NotEnoughMoney.
  SetVisible(_confirmAvailable, canConfirm && isFree);
  SetVisible(_confirmAvailableMoney, canConfirm && !isFree);
  SetVisible(_confirmUnavailable, !canConfirm);
  SetText(_changePrice, Settings().nameChangePrice);
  _changePrice->SetColor(canPay ? _enoughColor : _notEnoughColor);
  // The first reason that applies wins, so a name of a bad length never shows the message about
  // money.
  if (!isNew) return UpdateError(ErrorReason::None);
  if (!canConfirm) return UpdateError(ErrorReason::BadLength);
  // A refused name shows its reason again whenever it is back in the field, while another name
  // starts without it. Before the first refusal the stored name is empty, and an empty text has
  // already returned above.
  if (text == _refusal.first) return UpdateError(_refusal.second);
  UpdateError(isFree || canPay ? ErrorReason::None : ErrorReason::NotEnoughMoney);
}

void PopupChangeNickname::UpdateError(ErrorReason reason) {
  // The value of ErrorReason is the index here, so a new reason needs its text at the same
  // position. None has an empty entry only to keep the others in place.
  static constexpr const char* kTerms[] = {
      "",
      "ProfileWidget/CHANGE_NICKNAME_NOT_ENOUGH_MONEY",
      "ProfileWidget/CHANGE_NICKNAME_BAD_LENGTH",
      "ProfileWidget/CHANGE_NICKNAME_BAD_WORD",
      "ProfileWidget/CHANGE_NICKNAME_SERVER_ERROR",
  };
  SetVisible(_error, reason != ErrorReason::None);
  if (reason == ErrorReason::None) return;
  const auto& settings = Settings();  // one of the texts names the lengths
  _error->SetText(
      TranslateWith(kTerms[static_cast<std::size_t>(reason)], settings.nameLengthMin, settings.nameLengthMax));
}

Task<> PopupChangeNickname::ConfirmAsync() {
  // The turn lives in this coroutine's frame, so it lasts through the refill and the whole of
  // TryChangeName. A second tap or submit in that time returns below.
  const auto turn = _change.TryEnter();
  const auto text = _inputField->GetText();
  // Submitting from the field gets here whichever button is visible, so the conditions of
  // UpdateState are checked again. The text is read once, before the waits, so the name that was
  // confirmed is the one that is sent.
  if (!turn || !HasGoodLength(text) || MetaServer::Profile()->Name() == text) co_return;
  if (!IsChangeFree() && !CanPayForChange()) {
    // A player in a team at the hub gets the popup that denies it in place of the refill.
    if (UIServiceUtils::IsPlayerInTeamAtHub()) co_return UIServiceUtils::OpenDeniedPlayerInTeamPopup().Forget();
    const auto refill = GlobalServices::Get<ICurrencyRefillService>();
    if (!CanPay(co_await refill->CheckAndRefill(kCurrency, Settings().nameChangePrice, true))) co_return;
  }
  co_await TryChangeName(text);
}

// The answer brings a profile, and with it another look at what was typed.
void PopupChangeNickname::Refuse(std::string name, ErrorReason reason) {
  _refusal = {std::move(name), reason};
  UpdateError(reason);
}

Task<> PopupChangeNickname::TryChangeName(std::string text) {
  // Checked before the waiting screen opens, so a bad word costs no request for the change.
  if (!_profanityChecker->IsGoodWord(text)) co_return Refuse(text, ErrorReason::BadWord);
  // Read before the request, because success can use up the last free change. With 1 granted and 0
  // used, the change is free, but asking afterwards would find 1 used and report it as paid.
  const bool wasFree = IsChangeFree();
  // Kept in a variable for its lifetime: the screen goes when it is destroyed, on refusal as well
  // as on success.
  const auto waiting = co_await UIWaitingScreen::ShowWithDisposableHide();
  const auto change = co_await MetaServer::ChangeProfileName(text);
  // Without an answer the name may be the new one all the same.
  if (change != rpc::ChangeNicknameResponse::Result::Success && MetaServer::Profile()->Name() != text)
    co_return Refuse(text, ErrorReason::ServerError);
  // Only a paid change is reported as spending.
  if (!wasFree)
    ZellAnalytics::ItemSpent({ToString(kCurrency), Settings().nameChangePrice, ItemSpendItemType::currency},
                             NonItemGainType::ChangeNickname);
  co_await UIService::CloseWindow<PopupChangeNickname>(true);
}

void PopupChangeNickname::Visit(Fields& fields) {
  UIWindow::Visit(fields);
  fields("_confirmAvailable", _confirmAvailable);
  fields("_confirmAvailableMoney", _confirmAvailableMoney);
  fields("_changePrice", _changePrice);
  fields("_confirmUnavailable", _confirmUnavailable);
  fields("_cancel", _cancel);
  fields("_inputField", _inputField);
  fields("_error", _error);
  fields("_enoughColor", _enoughColor);
  fields("_notEnoughColor", _notEnoughColor);
}

void CheckboxUIElement::OnWake() {
  _button->Clicked.Subscribe(this, &CheckboxUIElement::OnClick);
  SetVisible(_checker, _isCheck);
}

// Raises the event even if the value stays the same. PopupPlayerReport relies on this when it
// clears its checkboxes, as that is what resets its send button.
void CheckboxUIElement::SetCheck(bool check) {
  _isCheck = check;
  SetVisible(_checker, check);
  ValueChanged.Raise(check);
}

void CheckboxUIElement::Visit(Fields& fields) {
  fields("_checker", _checker);
  fields("_button", _button, ".");
}

Task<> PopupPlayerReport::Open(std::string playerId, std::function<void()> onReported) {
  const auto popup = co_await UIService::OpenWindow<PopupPlayerReport>(true);
  // The id and the callback are set once the window is open, so nothing that runs during its
  // opening may depend on them.
  popup->_playerId = std::move(playerId);
  popup->_onReported = std::move(onReported);
}

void PopupPlayerReport::OnAwake() {
  for (const auto& checker : _checkers)
    checker.checkboxUIElement->ValueChanged.Subscribe(this, &PopupPlayerReport::OnValueChanged);
  _inputField->SetCharacterLimit(kCommentLimit);
  _sendButtonActive->Clicked.Subscribe(this, &PopupPlayerReport::Send);
}

Task<> PopupPlayerReport::OnBeforeShow() {
  // Clears what an earlier report left behind. Each call also raises ValueChanged, and after the
  // last one no reason is ticked, so the send button ends up inactive.
  for (const auto& checker : _checkers) checker.checkboxUIElement->SetCheck(false);
  _inputField->SetText("");
  return CompletedTask();
}

// The reasons come in the order of _checkers, whatever the order they were ticked in.
std::vector<protomodel::common::PlayerReportType> PopupPlayerReport::CheckedTypes() const {
  std::vector<protomodel::common::PlayerReportType> types;
  for (const auto& [type, checkbox] : _checkers)
    if (checkbox->IsCheck()) types.push_back(type);
  return types;
}

void PopupPlayerReport::ShowSendButton(bool isActive) {
  SetVisible(_sendButtonActive, isActive);
  SetVisible(_sendButtonInactive, !isActive);
}

void PopupPlayerReport::Send() {
  const auto types = CheckedTypes();
  if (types.empty()) return;
  // Switched off at once, so the button can't be tapped again while the window closes.
  ShowSendButton(false);
  GlobalServices::Get<IPlayerReportController>()->SendReport(_playerId, types, _inputField->GetText(), _onReported);
  UIService::CloseWindow<PopupPlayerReport>(true).Forget();
  // The reasons go to analytics as one string: two of them are joined as "first,second".
  std::vector<std::string> names;
  for (const auto type : types) names.push_back(ToString(type));
  ZellAnalytics::ShowWindow("PopupPlayerReport", Join(names, ","), _playerId);
}

void PopupPlayerReport::ReportChecker::Visit(Fields& fields) {
  fields("reportType", reportType);
  fields("checkboxUIElement", checkboxUIElement);
}

void PopupPlayerReport::Visit(Fields& fields) {
  UIWindow::Visit(fields);
  fields("_checkers", _checkers);
  fields("_inputField", _inputField);
  fields("_sendButtonActive", _sendButtonActive);
  fields("_sendButtonInactive", _sendButtonInactive);
}

}  // namespace game::friends
