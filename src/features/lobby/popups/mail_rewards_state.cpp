/*
 * Claims parcels from the player's mail one at a time and shows what each brought, as a reveal of
 * items or as a text popup. A state asks the mailbox whether there is anything to claim, claims
 * one parcel behind a waiting screen, shows it and marks it as shown. Two derived states reuse
 * this path under their own config flags: one for the main menu, and one for other screens that
 * claims only the latest purchase. Beside the main menu a separate controller listens for new
 * mail, waits until the menu is at rest and then leads to the main menu's state.
 */
#include "features/lobby/main_menu/menu_at_rest.h"
#include "features/lobby/main_menu/meta_main_ui_window.h"
#include "features/lobby/popups/lobby_popups.h"
#include "framework/controllers_tree/controller_registration.h"
#include "framework/logging/log_manager.h"
#include "meta/server/meta_server.h"
#include "platform/core/text.h"
#include "platform/localisation/localisation.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/config/config.h"
#include "protomodel/features/feature.proto.h"
#include "protomodel/player/mail/mail.proto.h"
#include "protomodel/player/profile.h"
#include "ui/popups/confirmation.h"
#include "ui/popups/waiting_screen.h"
#include "ui/routes/lobby_states.h"
#include "ui/routes/mail.h"
#include "ui/states/child_states.h"
#include "ui/states/popup_state.h"

namespace game::lobby {
namespace {

using protomodel::features::FeatureConfig;
using protomodel::player::mail::Parcel;
using protomodel::player::mail::ParcelType;

const LoggerOf<class MailRewardsState> s_log;

// Both ways into the main menu's state, the registered feature and MailCheckSubState, hand over
// this payload, so the reveal gets the same source window from either.
constexpr MailRewardsStatePayload kFromMainMenu{Type::Of<MetaMainUIWindow>()};

// The parcel's type decides the source, except for one type that covers four sources and is told
// apart by its message. There "hub.loyalty_claim" in the text gives the loyalty points' source,
// and a message with none of the three markers counts as a plain purchase. Types not named here
// give None.
SourceOfRewardToShow SourceOf(const Parcel& parcel) {
  using Source = SourceOfRewardToShow;
  // A marker may stand anywhere in the message. If a message held two of them, the one checked
  // first would win.
  const auto says = [&](std::string_view text) { return std::string_view(parcel.message).find(text) != text.npos; };
  switch (parcel.type) {
    case ParcelType::AdminMessage: return Source::AdminCompensation;
    case ParcelType::XsollaPurchase: return Source::Xsolla;
    case ParcelType::Yoomoney: return Source::YooMoney;
    case ParcelType::Steam: return Source::SteamPurchase;
    case ParcelType::AghanimPurchase:
      if (says("hub.daily_reward_claim")) return Source::AghanimGameHubDailyReward;
      if (says("hub.loyalty_claim")) return Source::AghanimGameHubLoyaltyPointsReward;
      return says("coupon.redeemed") ? Source::AghanimGameHubCouponRedeemed : Source::AghanimGameHubPurchase;
    default: return Source::None;
  }
}

// Letters to many players name terms, so that each of them reads his own language.
std::string TextOf(const std::string& text) { return HasTranslation(text) ? Translate(text) : text; }

// Claims one parcel, and shows its items in a reveal or its text in a popup.
class MailRewardsState : public Implements<IMailRewardsState> {
 public:
  MailRewardsState(std::shared_ptr<Resolver> resolver, std::shared_ptr<IMailFacade> mail,
                   std::shared_ptr<IMailGetter> mailGetter, std::shared_ptr<ChildStates> reveals,
                   std::shared_ptr<IFeatureControlSystem> featureControl)
      : _resolver(std::move(resolver)),
        _mail(std::move(mail)),
        _mailGetter(std::move(mailGetter)),
        _reveals(std::move(reveals)),
        _featureControl(std::move(featureControl)) {}

  // The parcel looked for here must be of the kind that Claim takes, or the state would start and
  // find nothing. A derived state that replaces Claim has to replace this check too.
  bool ShouldControllerRun() override { return _mailGetter->HasNonLeaderboardMail(); }
  InstructionPtr GetDefaultResult() final { return StateMachineInstruction::GoBack; }

  // Execute doesn't receive the payload, so the source window is kept here for the reveal that
  // Show builds later.
  Task<> OnStart(MailRewardsStatePayload payload, ResourcesPtr, ChildrenPtr, CancellationToken) final {
    _sourceWindow = payload.SourceWindow;
    return CompletedTask();
  }

  // The waiting screen spans only the claim and is disposed before anything else opens, so that it
  // doesn't lie over the letter or the reveal.
  Task<InstructionPtr> Execute(ResourcesPtr, ChildrenPtr children, CancellationToken token) final {
    auto waiting = co_await UIWaitingScreen::ShowWithDisposableHide();
    const auto [parcel, items] = co_await WithCancellation(Claim(*_mail), token);
    waiting.Dispose();
    // A claim may bring no parcel. Then there is nothing to show or to mark.
    if (!parcel) co_return StateMachineInstruction::GoBack;
    // The letter is the next state, not a child of this one, so this state has ended by the time
    // the player reads it. That is why the parcel is marked before the letter opens, while other
    // parcels are marked after their showing.
    if (parcel->type == ParcelType::TextNotification) {
      _mail->MarkAsShown(*parcel);
      co_return LetterOf(*parcel);
    }
    // The task is kept, and Ended awaited in place of the task itself, so that a failed showing is
    // read from Error below and doesn't skip the marking.
    const auto shown = Show(parcel, items, children, token);
    co_await shown.Ended();
    // Also one that can't be shown: it would stop the menu at every start.
    if (shown.Error()) s_log.Error(shown.Error(), "The parcel {0} can't be shown", parcel->id);
    // If the state was cancelled during the showing, the player may not have seen the items, so
    // the parcel stays unmarked.
    if (!token.IsCancelled()) _mail->MarkAsShown(*parcel);
    co_return StateMachineInstruction::GoBack;
  }

 protected:
  // The caller picks the flag by a member pointer, such as &FeatureConfig::ShowInMainMenu, so both
  // derived states share one check. The flag and the feature control must both agree. Without a
  // config entry the flag is read from an empty FeatureConfig.
  bool IsOpenIn(bool FeatureConfig::* place) const {
    return MetaServer::Config()->features.Get(FeatureNames::mailRewards).OrEmpty().*place &&
           _featureControl->IsFeatureOpen(FeatureNames::mailRewards);
  }
  IMailGetter& Mailbox() const { return *_mailGetter; }

 private:
  // Only builds the instruction. Execute returns it as the next state, while Show runs it as a
  // child and then goes on to the reveal.
  InstructionPtr LetterOf(const Parcel& parcel) const {
    return GoTo<ConfirmationState>(_resolver, {.TitleText = TextOf(parcel.title),
                                               .ContentText = TextOf(parcel.message),
                                               .AcceptButton = {Translate("Common/CLOSE")}});
  }
  Task<> Show(ParcelPtr parcel, Items items, ChildrenPtr children, CancellationToken token) {
    // Only the staff's gifts have a letter. In other parcels the message is a shop's record of the payment.
    if (parcel->type == ParcelType::AdminMessage && !IsBlank(parcel->title) && !IsBlank(parcel->message))
      co_await _reveals->Run(LetterOf(*parcel), children, token);
    // An empty list is only logged. The flow goes on, and Execute marks the parcel like any other.
    if (items.empty())
      s_log.Warning("[{0}]:{1} attempt to show rewards but items == 0", ClassNameOf(*this), "ShowRewards");
    const auto reveal = RevealOf(*_resolver, {.addedItems = items,
                                              .sourceWidget = _sourceWindow,
                                              .obtainSource = ObtainSource::Mail,
                                              .sourceOfReward = SourceOf(*parcel)});
    co_await _reveals->Run(reveal, children, token);
  }
  // The one step of Execute that a derived state can replace. The result is a parcel with its
  // items, and Execute takes a null parcel as nothing to show.
  virtual Task<IMailFacade::ProcessedMail> Claim(IMailFacade& mail) { return mail.TryProcessNextNonLeaderboardMail(); }

  const std::shared_ptr<Resolver> _resolver;
  const std::shared_ptr<IMailFacade> _mail;
  const std::shared_ptr<IMailGetter> _mailGetter;
  const std::shared_ptr<ChildStates> _reveals;
  const std::shared_ptr<IFeatureControlSystem> _featureControl;
  Type _sourceWindow;
};

class MailRewardOnNewMailInMainMenuState final : public MailRewardsState,
                                                 public virtual IMailRewardOnNewMailInMainMenuState {
 public:
  using MailRewardsState::MailRewardsState;

  // The flag and the feature come first, so the mailbox isn't asked while the feature is closed.
  bool ShouldControllerRun() override {
    return IsOpenIn(&FeatureConfig::ShowInMainMenu) && MailRewardsState::ShouldControllerRun();
  }
};

// Other screens show only what the player has just bought or earned there.
class MailRewardOnNewMailInOtherMenuState final : public MailRewardsState,
                                                  public virtual IMailRewardOnNewMailInOtherMenuState {
 public:
  using MailRewardsState::MailRewardsState;

  // Looks for the same purchase that Claim below takes. Other mail, such as a gift from the staff,
  // doesn't open this state.
  bool ShouldControllerRun() override {
    return IsOpenIn(&FeatureConfig::ShowInOtherMenu) && Mailbox().TryGetLatestPurchase();
  }

 private:
  Task<IMailFacade::ProcessedMail> Claim(IMailFacade& mail) override { return mail.TryProcessLatestPurchase(); }
};

// Runs beside the main menu, and ends it for a parcel that arrives. Like any popup, the parcel waits until the player
// is done with what he has opened over the menu.
class MailCheckSubState final : public Implements<ISubController<ILobbyIdleState, EmptyPayloadType, InstructionPtr>> {
 public:
  explicit MailCheckSubState(std::shared_ptr<Resolver> resolver) : _resolver(std::move(resolver)) {}

  // The subscription starts before Execute waits. A parcel that arrives in between has already
  // completed _mail, so the wait ends at once.
  Task<> OnStart(EmptyPayloadType, ResourcesPtr, ChildrenPtr, CancellationToken) override {
    _onMail = MetaServer::Listen<NewMailEvent>(this, [this](const auto&) {
      // The state is transient, so this resolves a new one merely to ask whether it would run.
      // Several parcels may arrive before the menu is at rest; TrySetResult lets the later ones
      // pass without effect.
      if (_resolver->Resolve<IMailRewardOnNewMailInMainMenuState>()->ShouldControllerRun()) _mail.TrySetResult();
    });
    return CompletedTask();
  }
  // If the wait ends in an error, the result is a null instruction and the main menu isn't sent
  // anywhere.
  Task<InstructionPtr> Execute(ResourcesPtr, ChildrenPtr, CancellationToken token) override {
    const auto turn = WaitForTurn(std::move(token));
    co_await turn.Ended();
    co_return turn.Error() ? nullptr : GoTo<IMailRewardOnNewMailInMainMenuState>(_resolver, kFromMainMenu);
  }
  // The handler captures this, so it must not outlive the controller.
  Task<> OnStop(CancellationToken) override {
    _onMail.End();
    return CompletedTask();
  }

 private:
  Task<> WaitForTurn(CancellationToken token) {
    co_await WithCancellation(_mail.Task(), token);
    // The checker is made after the parcel has arrived, and only once. It lives inside the lambda,
    // so whatever it remembers from one call to the next is kept for the whole wait.
    co_await WaitUntil([isAtRest = MenuAtRest()]() mutable { return isAtRest() && TutorialAllowsPopups(); }, token);
  }

  const std::shared_ptr<Resolver> _resolver;
  TaskCompletionSource<> _mail;
  Subscription _onMail;
};

using MailRewardFeaturePrioritization = OnDemandFeature<IMailRewardOnNewMailInMainMenuState>;

}  // namespace

void RegisterMailRewards(ContainerBuilder& builder) {
  // Transient states start with fresh fields on each visit, so a source window from an earlier run
  // can't leak into the next.
  builder.Register<MailRewardsState>(Lifetime::Transient).As<IMailRewardsState>();
  builder.Register<MailRewardOnNewMailInMainMenuState>(Lifetime::Transient).As<IMailRewardOnNewMailInMainMenuState>();
  builder.Register<MailRewardOnNewMailInOtherMenuState>(Lifetime::Transient).As<IMailRewardOnNewMailInOtherMenuState>();
  RegisterController<MailCheckSubState>(builder);
  builder.Register<MailRewardFeaturePrioritization>(Lifetime::Singleton, FeatureNames::mailRewards, kFromMainMenu)
      .AsImplementedInterfaces();
}

}  // namespace game::lobby
