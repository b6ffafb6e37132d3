/*
 * Runs two popups: one that introduces mastery once the player's rating is high enough, and one
 * that offers the way to an event when an upgrade lacks points. Events are found by walking the
 * profile's active ones and matching their config. The introduction keeps two marks for a player,
 * a stored one that it has been shown and another that it is still open, so that a trip to the
 * events window brings it back. The offer gets its event and its callback from the caller.
 */
#include "features/mastery/mastery_popups.h"

#include <algorithm>

#include "framework/controllers_tree/controller_registration.h"
#include "framework/storage/player_prefs_wrap.h"
#include "meta/server/meta_server.h"
#include "meta/server/of_player.h"
#include "platform/scene/component_classes.h"
#include "platform/storage/player_keys.h"
#include "protomodel/config/config.h"
#include "protomodel/events/common.proto.h"
#include "protomodel/events/in_game_event.h"
#include "protomodel/player/profile.h"
#include "ui/routes/card_states.h"
#include "ui/routes/progress_states.h"
#include "ui/states/overlay_state.h"
#include "ui/states/popup_state.h"
#include "ui/states/run_above.h"

namespace game::mastery {
namespace {

using protomodel::events::EventRewardType;
using protomodel::events::InGameEventConfig;
using protomodel::events::InGameEventType;

template <class Predicate>
std::string FindActiveEvent(Predicate isWanted) {
  const auto config = MetaServer::Config();
  const auto profile = MetaServer::Profile();
  // An active event that the config doesn't know is passed over, and the first match in the
  // profile's order wins.
  for (const auto& event : profile->eventsCollection.OrEmpty().activeEvents)
    if (const auto& settings = config->events.Get(event->id); settings && isWanted(*settings)) return event->id;
  return "";
}

// Explains mastery once, to a player whose rating has come so far.
class UIMasteryInfoPopup final : public LightUIWindow<UIMasteryInfoPopup> {
 public:
  Event<> YesClicked;

  void SetLeadsToPoints(bool isSo) { _yesButton->GetGameObject()->SetActive(isSo); }

  void Visit(Fields& fields) override {
    UIWindow::Visit(fields);
    fields("_yesButton", _yesButton);
  }

 private:
  void OnAwake() override { _yesButton->Clicked.PassTo(this, YesClicked); }

  Ref<UIButton> _yesButton;
};

class MasteryInfoState final : public PopupState<UIMasteryInfoPopup, IMasteryInfoState> {
 public:
  using PopupState::PopupState;

  // A player who left for the events finds the popup again until he closes it.
  bool ShouldControllerRun() override {
    if (*s_isStateOpen) return true;
    // A negative threshold turns the popup off. With 300, a ratingTotalMax of 300 is enough and
    // 299 is not.
    const auto threshold = MetaServer::Config()->common.OrEmpty().ratingMinMasteryOnboard;
    return !MasteryShown().Value() && threshold >= 0 && MetaServer::Profile()->ratingTotalMax >= threshold;
  }

 private:
  static PlayerPrefsWrapBool MasteryShown() { return {KeyOfPlayer("UIMasteryPopupShown"), false, nullptr, true}; }

  Task<> Prepare(EmptyPayloadType) override {
    // Stored on opening, not on closing, so the open flag set next is what lets the popup return
    // until OnCloseClick clears it.
    MasteryShown().SetValue(true);
    *s_isStateOpen = true;
    Window->SetLeadsToPoints(!FindDrawOfPoints().empty());
    Listen(Window->YesClicked, [this] { GoToEvents(); });
    return CompletedTask();
  }

  void OnCloseClick() override {
    *s_isStateOpen = false;
    PopupState::OnCloseClick();
  }

  // Narrower than GetMasteryEventId: the event must be a draw too, because GoToEvents opens the
  // events window in its Draw mode.
  static std::string FindDrawOfPoints() {
    return FindActiveEvent([](const InGameEventConfig& event) {
      return event.type == InGameEventType::Draw && event.rewardType == EventRewardType::Mastery;
    });
  }

  // Leaves without passing through OnCloseClick, so the open flag stays set. The event is looked
  // up again, as it may have ended since the popup opened; the id is then empty.
  void GoToEvents() {
    End(GoTo<IInGameEventsState>(
        Services, {.GameEventsUIWindowMode = InGameEventsUIWindowMode::Draw, .ActiveEventId = FindDrawOfPoints()}));
  }

  // Static because the state is registered as transient, and the flag must outlast the instance
  // that set it.
  static inline const OfPlayer<bool> s_isStateOpen;
};

class MasteryInfoPrioritization final : public OnDemandFeature<MasteryInfoState> {
 public:
  explicit MasteryInfoPrioritization(std::shared_ptr<Resolver> resolver)
      : OnDemandFeature(std::move(resolver), FeatureNames::masteryInfo) {}
};

class UIMasteryEventFoundPopup final : public LightUIWindow<UIMasteryEventFoundPopup> {
 public:
  Event<> YesClicked;

  void Visit(Fields& fields) override {
    UIWindow::Visit(fields);
    fields("_yesButton", _yesButton);
    fields("_noButton", _noButton);
  }

 private:
  void OnAwake() override {
    _yesButton->Clicked.PassTo(this, YesClicked);
    _noButton->Clicked.PassTo(this, OnCloseClick);
  }

  Ref<UIButton> _yesButton;
  Ref<UIButton> _noButton;
};

class MasteryEventFoundState final
    : public OverlayState<UIMasteryEventFoundPopup, IStateController<GoToMasteryEventModel>> {
 public:
  using OverlayState::OverlayState;

 private:
  Task<> Prepare(GoToMasteryEventModel model) override {
    // The lambda holds its own copy of the model, since the parameter is gone by the time the
    // button is pressed. A model without a callback just closes the popup.
    Listen(Window->YesClicked, [this, model] {
      End(StateMachineInstruction::GoBack);
      if (model.OnGoToEventsWindow) model.OnGoToEventsWindow(model.ActiveEventId);
    });
    return CompletedTask();
  }
};

}  // namespace

std::string GetMasteryEventId() {
  return FindActiveEvent([](const InGameEventConfig& event) { return event.rewardType == EventRewardType::Mastery; });
}

Task<bool> TryShowMasteryEventFoundPopup(GoToMasteryEventModel model) {
  if (model.ActiveEventId.empty()) co_return false;
  // Waits until the popup is closed. The true that follows says that it was shown, not that the
  // player accepted, so LevelUp adds no failure message after it.
  co_await RunAbove<MasteryEventFoundState>(std::move(model));
  co_return true;
}

void RegisterMasteryPopups(ContainerBuilder& builder) {
  ComponentClasses::Register<UIMasteryInfoPopup, UIMasteryEventFoundPopup>();
  RegisterController<MasteryEventFoundState>(builder);
  builder.Register<MasteryInfoState>(Lifetime::Transient).AsSelf().As<IMasteryInfoState>();
  builder.Register<MasteryInfoPrioritization>(Lifetime::Singleton).AsImplementedInterfaces();
}

}  // namespace game::mastery
