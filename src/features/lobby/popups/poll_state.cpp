// Invites the player to a survey outside the game, and rewards him for opening it.
#include <algorithm>

#include "features/lobby/feature_control/populators.h"
#include "features/lobby/popups/lobby_popups.h"
#include "meta/items/item_parser.h"
#include "meta/server/meta_server.h"
#include "platform/device/application.h"
#include "platform/localisation/localisation.h"
#include "platform/scene/component_classes.h"
#include "platform/tasks/one_at_a_time.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "protomodel/config/config.h"
#include "protomodel/poll/poll.h"
#include "ui/popups/something_went_wrong.h"
#include "ui/states/popup_state.h"
#include "ui/visual/visual_config.h"
#include "ui/widgets/show_when_loaded.h"
#include "ui/windows/light_window.h"

namespace game::lobby {

// TakePart needs only the identity of this type, so a declaration is enough. It must stand outside
// the unnamed namespace, where it would declare a different type.
class SubscribeForUpdateUIWindow;

namespace {

using protomodel::common::CurrencyId;
using protomodel::poll::PollConfig;

// Shows one poll at a time. Init sets each text, picture and amount anew, so nothing of an earlier
// poll remains when the slot is filled again.
class UIPollSlot final : public Component {
 public:
  Ref<UIButton> GoButton() const { return _goButton; }

  void Init(const PollConfig& poll) {
    _header->SetText(Translate(poll.title));
    _description->SetText(Translate(poll.desk));
    _rewardDescription->SetText(Translate(poll.rewardTitle));
    _goText->SetText(Translate(poll.buttonGo));
    const auto config = MetaServer::Config();
    // These amounts are only for display; the reward itself is granted by TakePart. A reward id
    // that the config doesn't know is read as an empty entry.
    const auto reward = ItemParser::Parse(config->oneTimeRewards.Get(poll.reward).OrEmpty().reward, *config);
    ShowAmount(_softReward, reward, CurrencyId::Coins);
    ShowAmount(_hardReward, reward, CurrencyId::Tokens);
    // Init doesn't wait for the pictures. They load side by side, and the texts are in place
    // before them.
    ShowWhenLoaded(_back, LoadPicture(poll.back, _usualBack)).Forget();
    ShowWhenLoaded(_front, LoadPicture(poll.front, _usualFront)).Forget();
  }

  void Visit(Fields& fields) override {
    fields("_header", _header);
    fields("_description", _description);
    fields("_rewardDescription", _rewardDescription);
    fields("_goButton", _goButton);
    fields("_goText", _goText, "_goButton/");
    fields("_back", _back);
    fields("_front", _front);
    fields("_hardReward", _hardReward);
    fields("_softReward", _softReward);
  }

 private:
  // Has to run before the first Init, which replaces these sprites. LoadPicture falls back on the
  // ones remembered here.
  void OnWake() override {
    _usualBack = _back->GetSprite();
    _usualFront = _front->GetSprite();
  }
  // The next poll may have no picture of its own.
  static Task<Ref<Sprite>> LoadPicture(std::string id, Ref<Sprite> usual) {
    // An empty id skips the loading, and a load that yields nothing ends the same way, with the
    // usual picture.
    const auto own = id.empty() ? nullptr : co_await VisualConfigProvider::PollResourcesConfig().LoadPollSprite(id);
    co_return own ? own : usual;
  }
  // The block is hidden first and comes back only if the reward holds this currency. A reward of
  // 50 Coins and nothing else shows "50" in the soft block and leaves the hard one hidden.
  static void ShowAmount(Ref<GameObject> block, const Items& reward, CurrencyId currency) {
    block->SetActive(false);
    for (const auto& item : reward) {
      const auto* const money = item->As<CurrencyItem>();
      if (!money || money->currencyId != currency) continue;
      block->SetActive(true);
      block->GetComponentInChildren<Label>(true)->SetText(std::to_string(money->Amount));
    }
  }

  Ref<Label> _header;
  Ref<Label> _description;
  Ref<Label> _rewardDescription;
  Ref<UIButton> _goButton;
  Ref<Label> _goText;
  Ref<Image> _back;
  Ref<Image> _front;
  Ref<Sprite> _usualBack;
  Ref<Sprite> _usualFront;
  Ref<GameObject> _hardReward;
  Ref<GameObject> _softReward;
};

class PollUIWindow final : public LightUIWindow<PollUIWindow> {
 public:
  Ref<UIPollSlot> Slot() const { return _slot; }

  void Visit(Fields& fields) override {
    UIWindow::Visit(fields);
    fields("_slot", _slot);
  }

 private:
  Ref<UIPollSlot> _slot;
};

// One run serves one poll: Prepare picks it, TakePart grants its reward, and the reveal follows as
// the next state or, if the window has closed meanwhile, by itself.
class PollState final : public PopupState<PollUIWindow> {
 public:
  PollState(std::shared_ptr<Resolver> resolver, std::shared_ptr<PollPopulator> polls)
      : PopupState(std::move(resolver)), _polls(std::move(polls)) {}

  bool ShouldControllerRun() override { return _polls->CanShowPopup(); }

 private:
  Task<> Prepare(EmptyPayloadType) override {
    const auto poll = _polls->GetPopupDataToShow();
    // Marked as soon as it is picked, so a player who closes the window without taking part has
    // still been shown this poll.
    _polls->MarkDataAsShown(poll);
    // A copy, because TakePart reads the link and the reward much later, after the player's click
    // and again after the grant, and must keep to the poll on screen.
    _config = *MetaServer::Config()->polls.At(poll.Id());
    Window->Slot()->Init(_config);
    Listen(Window->Slot()->GoButton()->Clicked, [this] { TakePart().Forget(); });
    return CompletedTask();
  }

  void OnCloseClick() override {
    if (!_grant.IsBusy()) PopupState::OnCloseClick();  // otherwise the reward is about to be shown
  }

  // The state waits for the reward, because a reveal that is requested between two states has no listener.
  Task<> TakePart() {
    // A second click while the grant is running gets no turn and does nothing. The turn is held
    // until the coroutine ends, and OnCloseClick reads the same guard.
    const auto turn = _grant.TryEnter();
    if (!turn) co_return;
    // The grant is requested before the page opens and awaited only afterwards, so the player
    // needn't wait for the reply to see the survey.
    const auto grant = MetaServer::AddOneTimeReward(_config.reward, ItemSource::SourceType::Survey);
    Application::OpenUrl(Translate(_config.link));
    const auto items = co_await grant;
    const bool isPromised = MetaServer::Config()->oneTimeRewards.Find(_config.reward);
    // Success is judged by the profile, not by the items. A reward that the config knows must now
    // be among the collected ones; an id missing from the config promised nothing, so its absence
    // isn't reported. After the message the flow still goes on and closes the popup.
    if (isPromised && std::ranges::count(MetaServer::Profile()->collectedOneTimeRewards, _config.reward) == 0)
      TellOfFailure(SomethingWentWrongSeverity::NonBlockingNotification);
    const auto reveal = RevealOf(*Services, {.addedItems = items,
                                             .sourceWidget = Type::Of<SubscribeForUpdateUIWindow>(),
                                             .obtainSource = ObtainSource::OneTimeReward});
    // The window may have closed during the await. There is no popup left to end then, so the
    // reveal is run directly.
    if (!IsOpen()) co_return co_await Reveal(reveal);
    // None means that there is nothing to reveal, and the popup simply goes back.
    End(reveal == StateMachineInstruction::None ? StateMachineInstruction::GoBack : reveal);
  }

  const std::shared_ptr<PollPopulator> _polls;
  PollConfig _config;
  OneAtATime _grant;
};

class PollFeaturePrioritization final : public OnDemandFeature<PollState> {
 public:
  PollFeaturePrioritization(std::shared_ptr<Resolver> resolver, std::shared_ptr<PollPopulator> polls)
      : OnDemandFeature(std::move(resolver), FeatureNames::polls), _polls(std::move(polls)) {}

  // Asked of the populator at each call, so the priority can follow the polls at hand.
  int Priority() override { return _polls->GetPriority(); }
  bool IgnoreInHistory() const override { return true; }  // after the reveal it would show the next poll

 private:
  const std::shared_ptr<PollPopulator> _polls;
};

}  // namespace

void RegisterPolls(ContainerBuilder& builder) {
  ComponentClasses::Register<PollUIWindow, UIPollSlot>();
  // Each poll gets a new state, with its own copy of the config and a free guard.
  builder.Register<PollState>(Lifetime::Transient);
  builder.Register<PollFeaturePrioritization>(Lifetime::Singleton).AsImplementedInterfaces();
}

}  // namespace game::lobby
