#include "startup/connection.h"

#include <chrono>

#include "battle/views/view_helpers.h"
#include "framework/locators/global_services.h"
#include "framework/scene/view_extensions.h"
#include "framework/time/time_service.h"
#include "net/auth/keyring.h"
#include "net/service/service_manager.h"
#include "net/transport/maintenance_end.h"
#include "platform/localisation/localisation.h"
#include "platform/localisation/localized_text.h"
#include "platform/lockstep/session.h"
#include "platform/scene/scenes.h"
#include "platform/tasks/frame_loop.h"
#include "services/scenes/scene_names.h"
#include "simulation/flow/avatars.h"
#include "simulation/flow/globals.h"
#include "simulation/flow/players.h"
#include "startup/startup_sequence.h"
#include "telemetry/metrics/loading_funnel.h"
#include "ui/popups/critical_popups.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using protomodel::rpc::RpcErrorType;

constexpr auto kPauseAfterRefusal = 5s;
// A client that is too old stays so. Only a backend that goes back to an earlier version lets it in again.
constexpr auto kPauseForUpdate = 5min;
constexpr auto kLongestWayOfCall = 5s;  // from the press. Taps are sent together after a rest of three.

template <class Window>
bool IsShown() {
  return UIServiceCritical::Get<Window>()->Shown().value_or(false);
}

template <class... Windows>
void HideAll() {
  ((IsShown<Windows>() ? UIServiceCritical::Hide<Windows>(true).Forget() : void()), ...);
}

// A battle goes on without the backend, and nothing may cover it. The login is tried again and again, so the player
// hears what is wrong afterwards, when the result waits for the backend. For whoever has given up that is at once,
// though his ally may fight on.
bool IsInBattle() {
  if (!SceneName::IsBattleScene(Scenes::Active()->Name())) return false;
  const auto* const game = views::RunningGame();
  if (!game) return true;
  const auto& frame = game->VerifiedFrame();
  const auto& players = game->LocalPlayers();  // none in a replay
  const bool hasGivenUp =
      !players.empty() && frame.Has<simulation::Surrendered>(simulation::TryGetPlayerAvatarRef(frame, players.front()));
  return !hasGivenUp && frame.Globals<simulation::Globals>().gameState < simulation::GameState::Ending;
}

constexpr auto kConnectionLost = "PopupsMessages/CONNECTION_LOST_TEXT";

// A server that can't prove who it is counts as out of reach. Where this device's date is wrong, that is every server,
// and the player alone can mend it.
std::string ReasonOf(const ServerException& error) {
  const bool isUnproven = Describe(error.Inner()).find("certificate") != std::string::npos;
  return isUnproven ? "PopupsMessages/CONNECTION_UNPROVEN_TEXT" : kConnectionLost;
}

// Why there is no backend where it starts together with the client.
std::string TroubleOfBackend() {
  std::string trouble;
  for (const auto& start : GlobalServices::Get<Resolver>()->ResolveAll<BackendStart>()) trouble = start->Trouble;
  return trouble;
}

// What no better network would mend: the credentials or the account can't be read, for example. The reason is a term,
// or words that are only for the log. What it returns lives until the popup is closed or filled by somebody else.
std::weak_ptr<void> ShowTrouble(std::string_view title, std::string_view text, const std::string& reason = {}) {
  const auto use = std::make_shared<bool>();
  const auto more = HasTranslation(reason) ? " " + Translate(reason) : "";
  UIServiceCritical::Get<WidgetPopupInfo>()->InitText(Translate(title), Translate(text) + more,
                                                      Translate("PopupsMessages/DEVICE_TROUBLE_BUTTON"),
                                                      [use] { AskForKeyringAgain(); });
  UIServiceCritical::Show<WidgetPopupInfo>(true).Forget();
  return use;
}

}  // namespace

Task<> ConnectUntilLetIn(std::function<void(ConnectResult)> onRefusal) {
  while (true) {
    const auto [isConnected, result] = co_await MetaServer::Connect();
    if (isConnected) co_return;
    if (onRefusal) onRefusal(result);
    const bool isTooOld = result == ConnectResult::UnsupportedVersion || result == ConnectResult::VersionDowngrade;
    co_await Delay(isTooOld ? kPauseForUpdate : kPauseAfterRefusal);
  }
}

void ReconnectMetaWidget::Visit(Fields& fields) {
  fields("_connectionLostSignal", _connectionLostSignal);
  fields("_connectionLostPlate", _connectionLostPlate);
  fields("_message", _message);
  fields("_reason", _reason);
  fields("_canReconnect", _canReconnect);
}

void ReconnectMetaWidget::OnWake() {
  MetaServer::Instance()->Services()->OnAuthenticatedFail.Subscribe(this, &ReconnectMetaWidget::OnLoginFailed);
  MetaServer::Subscribe<DisconnectedEvent>(this, &ReconnectMetaWidget::OnDisconnected);
  MetaServer::Subscribe<AuthenticatedEvent>(this, &ReconnectMetaWidget::OnAuthenticated);
  MetaServer::Subscribe<MaintenanceEvent>(this, &ReconnectMetaWidget::OnMaintenance);
  MetaServer::Subscribe<UpdateRequiredEvent>(this, &ReconnectMetaWidget::OnUpdateRequired);
  _frames = FrameLoop::AddListener(FramePhase::Update, [this] { FollowBattles(); });
}

void ReconnectMetaWidget::OnLoginFailed(const ServerException& error) {
  if (error.ErrorType() == RpcErrorType::Maintenance) return;
  _mustUpdate = false;
  _message->SetTerm(ReasonOf(error));
  const auto trouble = TroubleOfBackend();
  SetVisible(_reason, !trouble.empty());
  _reason->SetText(trouble);
  HideAll<MaintenancePopup, UpdateRequiredPopup>();
  if (IsInBattle()) return HideAll<ReconnectMetaUIWindowCritical>();
  const bool isOfBackend = error.ErrorType() == RpcErrorType::Technical;
  const bool isOfDevice = error.Is(ClientException::Code::AuthenticationFailed) && error.ClientError()->Inner();
  if (!isOfBackend && !isOfDevice) return Show();
  if (IsShown<WidgetPopupInfo>()) return;
  _trouble = isOfBackend ? ShowTrouble("PopupsMessages/SERVER_TROUBLE_TITLE", "PopupsMessages/SERVER_TROUBLE",
                                       error.Description())
                         : ShowTrouble("PopupsMessages/DEVICE_TROUBLE_TITLE", "PopupsMessages/DEVICE_TROUBLE");
}

void ReconnectMetaWidget::OnUpdateRequired(const UpdateRequiredEvent&) {
  _mustUpdate = true;
  HideAll<ReconnectMetaUIWindowCritical, MaintenancePopup>();
  if (!IsInBattle()) UIServiceCritical::Show<UpdateRequiredPopup>(true).Forget();
}

// Only another login tells when it is over, and the transport tries none by itself.
void ReconnectMetaWidget::OnMaintenance(const MaintenanceEvent& event) {
  _mustUpdate = false;
  HideAll<ReconnectMetaUIWindowCritical, UpdateRequiredPopup>();
  const auto end = FromEpochMilli(MaintenanceEndInMilliseconds(event.estimatedEndTime));
  if (!IsInBattle()) MaintenancePopup::ShowUntil(end).Forget();
  if (!MetaServer::Instance()->Services()->IsDisconnected())
    LeaveLine().Forget();
  else if (_canReconnect && GlobalServices::Get<ILoadingStage>()->IsStartupOver)  // start-up goes on by itself
    Reconnect().Forget();
}

// What the player has just pressed is on its way, and has to be refused, too. The next login would send it again, when
// it may cost more.
Task<> ReconnectMetaWidget::LeaveLine() {
  const auto turn = _leaving.TryEnter();
  if (!turn) co_return;
  const auto services = MetaServer::Instance()->Services();
  // The backend may cut the line first. The next one is good.
  if (!co_await WaitUntil([&] { return services->IsDisconnected(); }, kLongestWayOfCall)) services->Disconnect();
}

void ReconnectMetaWidget::OnDisconnected(const DisconnectedEvent&) {
  if (!_canReconnect) return;
  Reconnect().Forget();
  if (!IsShown<MaintenancePopup>() && !IsInBattle()) Show();
}

// What was said while a battle loaded makes way for it. A loss that it has kept from the player is told behind it, as
// without a network no failed login would do so.
void ReconnectMetaWidget::FollowBattles() {
  const bool isInBattle = IsInBattle();
  if (std::exchange(_wasInBattle, isInBattle) == isInBattle) return;
  if (isInBattle) return HideTroubles();
  if (!MetaServer::Instance()->Services()->IsDisconnected()) return;
  if (_mustUpdate)  // It would be long until another login says so.
    UIServiceCritical::Show<UpdateRequiredPopup>(true).Forget();
  else if (_canReconnect && !IsShown<MaintenancePopup>() && !IsShown<UpdateRequiredPopup>())
    Show();
}

Task<> ReconnectMetaWidget::Reconnect() {
  const auto turn = _reconnection.TryEnter();
  if (!turn) co_return;
  co_await ConnectUntilLetIn();
}

void ReconnectMetaWidget::OnAuthenticated(const AuthenticatedEvent&) {
  _mustUpdate = false;
  _message->SetTerm(kConnectionLost);  // Without a network no failed login would say so when the line is lost.
  HideAll<ConcurrentAccessPopup>();
  HideTroubles();
}

void ReconnectMetaWidget::HideTroubles() const {
  HideAll<ReconnectMetaUIWindowCritical, MaintenancePopup, UpdateRequiredPopup>();
  if (!_trouble.expired()) HideAll<WidgetPopupInfo>();  // which others use too
}

void ReconnectMetaWidget::Show() {
  if (IsShown<ReconnectMetaUIWindowCritical>()) return;
  UIServiceCritical::Show<ReconnectMetaUIWindowCritical>(true).Forget();
  Clear();  // their appearance begins anew
  _connectionLostSignal->SetActive(true);
  _connectionLostPlate->SetActive(true);
}

void ReconnectMetaWidget::Clear() {
  _connectionLostSignal->SetActive(false);
  _connectionLostPlate->SetActive(false);
}

Task<> ServerErrorController::OnStart(EmptyPayloadType, ResourcesPtr, ChildrenPtr, CancellationToken) {
  _reconnectMetaWidget = UIServiceCritical::Get<ReconnectMetaUIWindowCritical>()->Logic();
  MetaServer::Subscribe<ServerErrorReceivedEvent>(this, &ServerErrorController::OnServerErrorReceived);
  return CompletedTask();
}

Task<> ServerErrorController::OnStop(CancellationToken) {
  MetaServer::Unsubscribe<ServerErrorReceivedEvent>(this);
  LeavePopup();
  return CompletedTask();
}

void ServerErrorController::OnServerErrorReceived(const ServerErrorReceivedEvent& event) {
  if (event.errorType != RpcErrorType::ConcurrentAccess) return;
  _reconnectMetaWidget->SetCanReconnect(false);
  if (!_concurrentAccessPopup) {  // calls that were under way together fail together
    _concurrentAccessPopup = UIServiceCritical::Get<ConcurrentAccessPopup>();
    _concurrentAccessPopup->OnReconnectClick.Subscribe(this, &ServerErrorController::OnReconnectClick);
  }
  UIServiceCritical::Show<ConcurrentAccessPopup>(true).Forget();
}

Task<> ServerErrorController::Reconnect() {
  _reconnectMetaWidget->SetCanReconnect(true);
  _reconnectMetaWidget->Show();
  co_await UIServiceCritical::Hide<ConcurrentAccessPopup>(true);
  const auto connection = co_await _services->ConnectImmediate();
  const auto& error = connection.stats.Exception;
  const bool isMaintenance = error && error->ErrorType() == RpcErrorType::Maintenance;  // then the widget goes on
  if (!connection.isConnected && !isMaintenance) {
    co_await UIServiceCritical::Show<ConcurrentAccessPopup>(true);
    co_return;
  }
  co_await UIServiceCritical::Hide<ConcurrentAccessPopup>(true);  // a late answer may have brought it back
  LeavePopup();
}

void ServerErrorController::LeavePopup() {
  if (const auto popup = std::exchange(_concurrentAccessPopup, nullptr))
    popup->OnReconnectClick.Unsubscribe(this, &ServerErrorController::OnReconnectClick);
}

}  // namespace game
