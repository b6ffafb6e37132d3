// Asks the player once to rate the game. "Later" puts the question off for some days.
#include <algorithm>

#include "features/lobby/popups/lobby_popups.h"
#include "features/lobby/popups/support_message_ui_window.h"
#include "framework/logging/log_manager.h"
#include "meta/needs/need_checker.h"
#include "meta/server/meta_server.h"
#include "platform/device/application.h"
#include "platform/localisation/localisation.h"
#include "platform/scene/component_classes.h"
#include "protomodel/clock.h"
#include "protomodel/player/profile.h"
#include "services/integrations/web_pages.h"
#include "telemetry/analytics/zell_analytics.h"
#include "ui/states/popup_state.h"
#include "ui/visual/visual_config.h"
#include "ui/windows/light_window.h"

namespace game::lobby {
namespace {

const LoggerOf<class RateUsState> s_log;

// Holds the question and the ticket panel, and passes its clicks on as events. What an answer
// means is decided by RateUsState.
class RateUsWindow final : public LightUIWindow<RateUsWindow> {
 public:
  Event<> OnYesClickAction;
  Event<> OnNoClickAction;
  Event<> OnLaterClickAction;
  Event<> OnTicketClickAction;

  void Visit(Fields& fields) override {
    UIWindow::Visit(fields);
    fields("_defaultPanel", _defaultPanel);
    fields("_ticketPanel", _ticketPanel);
    fields("_yesButton", _yesButton);
    fields("_noButton", _noButton);
    fields("_ticketButton", _ticketButton);
    fields("_laterButtons", _laterButtons);
  }

 private:
  void OnAwake() override {
    // The window turns its own panel on "no". The same click is also passed on below, for the
    // state to act on.
    _onNo = _noButton->Clicked.Subscribe([this] { ShowTicketPanel(true); });
    _yesButton->Clicked.PassTo(this, OnYesClickAction);
    _noButton->Clicked.PassTo(this, OnNoClickAction);
    _ticketButton->Clicked.PassTo(this, OnTicketClickAction);
    for (const auto& button : _laterButtons) button->Clicked.PassTo(this, OnLaterClickAction);
  }
  // A "no" leaves the ticket panel active, so each showing has to start again from the question.
  Task<> OnBeforeShow() override {
    ShowTicketPanel(false);
    return CompletedTask();
  }
  // One flag drives both panels, so they are never both shown or both hidden by this call.
  void ShowTicketPanel(bool isShown) {
    _defaultPanel->SetActive(!isShown);
    _ticketPanel->SetActive(isShown);
  }

  Ref<GameObject> _defaultPanel;
  Ref<GameObject> _ticketPanel;
  Ref<UIButton> _yesButton;
  Ref<UIButton> _noButton;
  Ref<UIButton> _ticketButton;
  std::vector<Ref<UIButton>> _laterButtons;
  Subscription _onNo;
};

// The answers go out under the main menu's window name, not the popup's own. Changing these
// strings would split the statistics.
void Report(const std::string& answer) { ZellAnalytics::ShowWindow("MetaMainUIWindow", answer, "rateMe"); }

// This flag is final: ShouldControllerRun refuses from then on. "Later" must not come through
// here.
void MarkAsAnswered() {
  MetaServer::ModifyClientInfo([](auto& clientInfo) { clientInfo.rateUsShown = true; });
}

// Keeps the main menu from coming back, and from covering the support's window, until the player has closed that.
class SupportMessageState final : public WindowState<SupportMessageUIWindow, IStateController<>> {
 public:
  using WindowState::WindowState;

 private:
  Task<> Prepare(EmptyPayloadType) override { return CompletedTask(); }
  bool CoversScene() const override { return false; }
};

// "Yes", "no" and the ticket button settle the question for good, while "later" and closing the
// window only restart the waiting time.
class RateUsState final : public PopupState<RateUsWindow> {
 public:
  using PopupState::PopupState;

  // The link is a term like any text, so a translation can lead to a different page.
  static std::string GetLinkToStore() { return Translate("Links/STORE"); }

  bool ShouldControllerRun() override {
    const auto profile = MetaServer::Profile();
    const auto& info = profile->clientInfo.OrEmpty();
    const auto& config = VisualConfigProvider::RateUsConfig();
    // With a waiting time of 3 days, a "later" on day 10 blocks the question up to and including
    // the moment when day 13 is reached, because an equal time still counts as waiting.
    const auto waitingEnd = protomodel::EndOf(info.rateUsShownLastTime, config.waitingTimeInDays * protomodel::kDay);
    if (info.rateUsShown || waitingEnd >= protomodel::SynchronizedNow()) return false;
    // A player who has seen the question once skips the needs and is asked again as soon as the
    // wait is over. For others one group is enough, and the groups are tried in order until one
    // passes.
    return info.rateUsNeedToShow || std::ranges::any_of(config.activateRateUsNeedsOr, [](const auto& group) {
             return EngineNeedChecker::CheckNeed(group.needsAnd, nullptr, true);
           });
  }

 private:
  Task<> Prepare(EmptyPayloadType) override {
    // Remembers that the needs were met, so the question can return after "later" even if they no
    // longer hold.
    MetaServer::ModifyClientInfo([](auto& clientInfo) { clientInfo.rateUsNeedToShow = true; });
    Listen(Window->OnYesClickAction, [this] { OpenStore(); });
    Listen(Window->OnNoClickAction, [this] {
      OpenTicket();
      Report("dislike");
    });
    Listen(Window->OnTicketClickAction, [this] { OpenTicket(); });
    Listen(Window->OnLaterClickAction, [this] { OnCloseClick(); });
    return CompletedTask();
  }

  // The "later" buttons and closing the window share this path. It stores only the time and leaves
  // rateUsShown alone, so the question comes back.
  void OnCloseClick() override {
    MetaServer::ModifyClientInfo(
        [](auto& clientInfo) { clientInfo.rateUsShownLastTime = protomodel::SynchronizedNow(); });
    End(StateMachineInstruction::GoBack);
    Report("later");
  }

  void OpenStore() {
    // Marked before the store opens, so the answer stands even if the player doesn't return to the
    // game.
    MarkAsAnswered();
    Report("like");
    s_log.Debug("[RequestStoreReview] Asking for request");
    s_log.Information("[RequestStoreReview] move to {0}", GetLinkToStore());
    Application::OpenUrl(GetLinkToStore());
    End(StateMachineInstruction::GoBack);
  }

  // Serves both "no" and the ticket button. The answer is marked even when support isn't
  // available, in which case the popup just closes.
  void OpenTicket() {
    MarkAsAnswered();
    const bool hasSupport = Services->Resolve<IContactSupportFacade>()->IsAvailable();
    End(hasSupport ? GoTo<SupportMessageState>(Services) : StateMachineInstruction::GoBack);
  }
};

using RateUsFeaturePrioritization = OnDemandFeature<RateUsState>;

}  // namespace

void RegisterRateUs(ContainerBuilder& builder) {
  // The support window is registered here as well, since SupportMessageState below opens it.
  ComponentClasses::Register<RateUsWindow, SupportMessageUIWindow>();
  builder.Register<RateUsState>(Lifetime::Transient);
  builder.Register<SupportMessageState>(Lifetime::Transient);
  builder.Register<RateUsFeaturePrioritization>(Lifetime::Singleton, FeatureNames::rateUs).AsImplementedInterfaces();
}

}  // namespace game::lobby
