/*
 * Leads the player through tutorials, driven by need events. CheckNeedEvent is the centre: it
 * starts a tutorial if no step is current, gathers the events that matter to the step and, once
 * they complete it, finishes the step and goes on to the next or ends the tutorial. ActivateStep
 * and FinishStep enclose the effects of one step, while Forget clears what outlasts it. The
 * current tutorial and step are kept in the controller, and reports depend on them, so the order
 * of reporting and forgetting matters.
 */
#include "tutorial/steps/step_runner.h"

#include <algorithm>

#include "battle/input/input_controller.h"
#include "battle/notifications/ui_gameplay_notifications_controller.h"
#include "battle/views/view_helpers.h"
#include "framework/locators/battle_services.h"
#include "framework/logging/log_manager.h"
#include "meta/needs/need_checker.h"
#include "platform/core/container.h"
#include "platform/scene/component_classes.h"
#include "platform/scene/scenes.h"
#include "platform/tasks/frame_loop.h"
#include "telemetry/analytics/zell_analytics.h"
#include "tutorial/nodes/blockers.h"
#include "tutorial/steps/finger_hints.h"
#include "tutorial/steps/tutorial_ui_window.h"
#include "ui/windows/ui_service.h"

namespace game::tutorial {
namespace {

using notifications::UIGameplayNotificationsController;
using simulation::NeedType;

const LoggerOf<TutorialController> s_log;

constexpr std::string_view kStartsFolder = "Tutorial/Starts/";
constexpr float kTick = 0.3f;  // seconds

Task<> OpenWindow(Type window) {
  // Lets a window change that is under way end before another is asked for.
  co_await WaitUntil([] { return !UIService::IsBusy(); });
  co_await UIService::OpenWindow(window, true);
}

}  // namespace

Task<> TutorialStorage::Init() {
  auto keys = Assets::Keys();
  std::erase_if(keys, [](const auto& key) { return !key.starts_with(kStartsFolder); });
  // The order is the priority: SelectStart takes the first record that fits.
  std::ranges::sort(keys);
  for (const auto& key : keys) {
    // Awaited one by one, which keeps the sorted order and means that the reference isn't used
    // after the vector has grown again.
    const auto& load = _loads.emplace_back(Assets::Load<TutorialStartData>(key));
    if (const auto data = co_await load; !data->disabled) _startData.push_back(data);
  }
}

Task<> TutorialStepRunner::Initialize() {
  // The records have to be there before the first event arrives, because any event may look for a
  // tutorial to start.
  co_await _storage.Init();
  _controller->SetRunner(SharedOf(static_cast<ITutorialStepRunner*>(this)));
  NeedEventSender::Subscribe(this);
  UIService::Subscribe<OnWindowOpened>(this, &TutorialStepRunner::OnOpened);
  UIService::Subscribe<OnWindowClosed>(this, &TutorialStepRunner::OnClosed);
  UIService::Subscribe<UIElementActivityChanged>(
      this, [](const UIElementActivityChanged& event) { OnActivityChanged(event); });
  MetaServer::Subscribe<AuthenticatedEvent>(this, &TutorialStepRunner::OnAuthenticated);
  _player.IsReplacedBy(*MetaServer::Profile());
  Tick().Forget();
}

// The passing of time raises no event by itself, so this loop sends one every 0.3 seconds while a
// tutorial is current. It has no end of its own.
Task<> TutorialStepRunner::Tick() {
  for (;;) {
    co_await DelaySeconds(kTick);
    if (_controller->CurrentTutorial)
      NeedEventSender::SendNeedEvent(NeedType::SimulationTimePassedSinceLastTutorialStep);
  }
}

Ref<TutorialStartData> TutorialStepRunner::SelectStart() const {
  for (const auto& data : _storage.StartDatas())
    if (!TutorialController::IsCompleted(data->id, true) && EngineNeedChecker::CheckNeed(data->needs, nullptr, true))
      return data;
  return nullptr;
}

// Answers whether a step is current afterwards. Just one candidate is looked at: if it has to wait
// for a battle, the records behind it wait too.
bool TutorialStepRunner::TryActivateTutorial() {
  if (_controller->CurrentTutorialStep) return true;
  const auto data = SelectStart();
  if (!data || (_controller->IsNewTutorialEnabled() && data->type != TutorialType::Meta)) return false;
  // A battle tutorial whose first step is overridden to Meta may begin without a running battle.
  const bool startsAnywhere =
      data->type != TutorialType::Battle || (data->stepData && data->stepData->overrideType == TutorialType::Meta);
  if (!startsAnywhere && !views::RunningGame()) return false;
  ActivateTutorial(data, false);
  // ActivateTutorial may find no step to begin with, so the controller is asked instead of
  // answering true.
  return static_cast<bool>(_controller->CurrentTutorialStep);
}

// The first step is looked for before the start is reported: a tutorial that has none never begins.
void TutorialStepRunner::ActivateTutorial(Ref<TutorialStartData> data, bool skipCompleteCheck) {
  if (!skipCompleteCheck && TutorialController::IsCompleted(data->id, true)) return;
  // The tutorial that is cut off here saves the checkpoint of its step, but isn't marked as
  // completed.
  if (_controller->CurrentTutorial) FinishCurrentTutorialImmediately(false);
  // Set before the first step is chosen, because Report takes the id from here when a step is
  // passed over.
  _controller->CurrentTutorial = data;
  auto step = data->stepData;
  if (step && IsSkipped(*step)) {
    PassOver(*step);
    step = GetNextStep(step);
  }
  if (!step) {
    s_log.Warning("[{0}] step data is null for tutorial: {1}", "ActivateTutorial", data->id);
    _controller->CurrentTutorial = nullptr;
    return;
  }
  // A battle that is left without a result ends it as a lost one does.
  if (data->closeTutorialOnBattleLose)
    _onBattleEnd =
        BattleServices::GetBattleCancellationToken().Register([this] { FinishCurrentTutorialImmediately(false); });
  _alreadyCompletedSteps.clear();
  Report("start", TutorialProgressState::Completed);
  if (const auto hints = FingerShowController::Instance()) hints->ResetFinger();
  ActivateStep(step, nullptr);
}

// A step is skipped by its flag, by its own needs or by those of its container. needsForSkipOr
// governs both lists: with it one need is enough, without it all have to hold. An empty list is no
// reason to skip, so it is never handed to the checker.
bool TutorialStepRunner::IsSkipped(const TutorialStepData& step) {
  const bool all = !step.needsForSkipOr;
  const auto container = step.stepsDataContainer;
  return step.skip || (!step.needsForSkip.empty() && EngineNeedChecker::CheckNeed(step.needsForSkip, nullptr, all)) ||
         (container && !container->skipNeeds.empty() &&
          EngineNeedChecker::CheckNeed(container->skipNeeds, nullptr, all));
}

void TutorialStepRunner::PassOver(const TutorialStepData& step) {
  // A step with the skip flag is passed without a report; one that its needs skip is reported once
  // per name. The checkpoint is saved in both cases.
  if (!step.skip && _alreadyCompletedSteps.insert(step.name).second)
    Report(step.name, TutorialProgressState::SelfCompleted);
  SaveCheckpointOf(step);
}

TutorialStepRunner::Step TutorialStepRunner::GetNextStep(Step current) {
  std::set<Step> passed;  // a ring of steps that are all skipped ends the tutorial
  const auto& events = _events.GetCollection();
  while (passed.insert(current).second) {
    auto next = current->defaultNextStep;
    // The first own entry that holds wins, but the container's entries come after it and the last
    // of them that holds overrides it. If own entries lead to A and B and a container entry leads
    // to C, and all hold, the next step is C; without the container it is A.
    for (const auto& entry : current->nextSteps)
      if (EngineNeedChecker::CheckNeed(entry.activateNeedsAnd, &events, true)) {
        next = entry.nextStep;
        break;
      }
    if (const auto container = current->stepsDataContainer)
      for (const auto& entry : container->nextSteps)
        if (EngineNeedChecker::CheckNeed(entry.activateNeedsAnd, &events, true)) next = entry.nextStep;
    if (!next || !IsSkipped(*next)) return next;
    PassOver(*next);
    current = next;
  }
  return nullptr;
}

void TutorialStepRunner::ActivateStep(Step data, Step prevData) {
  _controller->CurrentTutorialStep = data;
  UIService::SetInteractUIElements(data->notInteractElements, false);
  if (const auto input = input::InputController::Find())
    _rectangleSelection =
        input->componentsBlocker->allowRectangleSelection.Add([] { return !Scenes::Find("TutorialScene"); });
  // Elements that both steps hide aren't touched in between. If the last step hid A and B and this
  // one hides B and C, A comes back, B stays hidden and C goes.
  if (prevData)
    for (const auto id : prevData->hiddenElements)
      if (std::ranges::count(data->hiddenElements, id) == 0) UIService::ShowUIElement(id);
  UIService::HideUIElements(data->hiddenElements);
  _map->ActivateMapTutorialStep(data->mapData);
  TryShowTutorialWidget(data, prevData);
  // The battle is told only if this step pauses it or the last one did, so going from a paused
  // step to an unpaused one releases it, and two unpaused steps leave it alone.
  if (data->pause || _isHeld) HoldBattle(data->pause);
  _isHeld = data->pause;
  s_log.Information("Activate tutorial step: {0}", data->name);
}

// Also used without a former step, to bring the guidance back when the step's parent window is in
// front again. The window that the step opens doesn't depend on the widget being there.
void TutorialStepRunner::TryShowTutorialWidget(Ref<TutorialStepData> data, Ref<TutorialStepData> prevData) {
  const auto widget = TutorialUIWindow::Widget();
  if (widget && widget->Show(data, prevData)) UIServiceCritical::Show<TutorialUIWindow>(true).Forget();
  if (!data || !data->uiData) return;
  if (const auto window = data->uiData->openingWindowType.Get()) OpenWindow(window).Forget();
}

bool TutorialStepRunner::IsHinting() const {
  const auto hints = FingerShowController::Instance();
  return hints && hints->IsTutorialActive();
}

// One of the step's own needs is enough, and so is one group of the container whose needs all
// hold. With own needs A and B and a group {C, D}, A alone completes the step, but C needs D.
// isProgress chooses between judging the events as they are and judging the progress they make.
bool TutorialStepRunner::IsCompletedBy(const TutorialStepData& step, const NeedParamsCollection& events,
                                       bool isProgress) const {
  const auto holds = [&](const std::vector<Ref<NeedAsset>>& needs, bool all) {
    return isProgress ? EngineNeedChecker::CheckNeedProgression(needs, &events, all)
                      : EngineNeedChecker::CheckNeed(needs, &events, all);
  };
  const auto container = step.stepsDataContainer;
  const bool hasGroups = container && !container->completeStepNeedsOr.empty();
  // With groups present, an empty list of own needs must not decide, so it is left out.
  if ((!hasGroups || !step.needDisableAssets.empty()) && holds(step.needDisableAssets, false)) return true;
  return hasGroups && std::ranges::any_of(container->completeStepNeedsOr,
                                          [&](const auto& group) { return holds(group.needsAnd, true); });
}

void TutorialStepRunner::CheckNeedEvent(NeedType type, const NeedParam* param) {
  // Comes first, so that an event which makes a tutorial possible also counts for its first step.
  TryActivateTutorial();
  const auto step = _controller->CurrentTutorialStep;
  if (!step) return;
  // Before the filter by type, because the needs that fade the finger and the arrow aren't those
  // that complete the step.
  if (const auto widget = TutorialUIWindow::Widget()) widget->CheckNeedEvent(*step, type, param);
  const auto types = step->UsingNeeds();
  // An empty set means that no type is ruled out.
  if (!types.empty() && !types.contains(type)) return;

  NeedParamsCollection event;
  if (param) event.insert_or_assign(type, *param);
  // Without needs of its own a step collects all events, because a group may want several of them.
  if (step->needDisableAssets.empty() || IsCompletedBy(*step, event, false)) _events.Add(type, param);
  // The single event was judged above just to decide whether it is kept; the step ends by what has
  // been kept so far.
  if (!IsCompletedBy(*step, _events.GetCollection(), true)) return;
  SaveCheckpointOf(*step);
  FinishStep(step, static_cast<bool>(step->defaultNextStep), true);
  // With a default next step the events must last until here, because GetNextStep chooses the
  // branch by them. They are cleared afterwards, so that the next step doesn't start with old
  // ones.
  GoOnOrFinish(step);
  _events.Clear();
  _controller->LastStepPassedSimulationTime = GameTime::SinceStart();
}

// Undoes what ActivateStep did, apart from the hidden elements and the pause. Those are left to
// the next ActivateStep, which compares them with its own, or to Forget.
void TutorialStepRunner::FinishStep(Step data, bool hasNextStep, bool sendEvent) {
  if (!hasNextStep) _events.Clear();
  UIService::SetInteractUIElements(data->notInteractElements, true);
  _rectangleSelection.End();
  // The window that the step opened goes with it, but closing is asked for only while it is in
  // front, as otherwise another window would be closed.
  if (const auto window = data->uiData ? data->uiData->openingWindowType.Get() : Type()) {
    UIService::UnloadWindow(window);
    if (UIService::GetCurrentWindowType() == window) UIService::CloseCurrentWindow(true).Forget();
  }
  _map->FinishMapTutorialStep();
  if (sendEvent) Report(data->name, TutorialProgressState::Completed);
  if (!hasNextStep) HideGuidance();
}

void TutorialStepRunner::HideGuidance() {
  const auto widget = TutorialUIWindow::Widget();
  if (!widget) return;
  widget->HideCharacterBubbleImmediately();
  UIServiceCritical::Hide<TutorialUIWindow>(true).Forget();
}

// A tutorial that counts as completed already ends too, but nothing is saved.
void TutorialStepRunner::GoOnOrFinish(Step finished) {
  if (const auto next = GetNextStep(finished)) return ActivateStep(next, finished);
  if (finished->defaultNextStep) HideGuidance();  // The steps behind it were all passed over.
  const auto tutorial = _controller->CurrentTutorial;
  if (const auto notifications = UIGameplayNotificationsController::Instance())
    notifications->HideMissionHintInstantly();
  if (tutorial && !TutorialController::IsCompleted(tutorial->id, true)) {
    Report("finish", TutorialProgressState::Completed);
    TutorialController::Complete(tutorial->id);
  }
  // After the reports, which need the current tutorial, and before the next attempt, which would
  // stop at once while a step is current.
  Forget(finished);
  TryActivateTutorial();  // the next one, which would otherwise wait until something else happens
}

void TutorialStepRunner::Forget(Step last) {
  _onBattleEnd.End();
  if (std::exchange(_isHeld, false)) HoldBattle(false);
  _controller->CurrentTutorialStep = nullptr;
  _controller->CurrentTutorial = nullptr;
  // No next step follows that could bring these back.
  if (last) UIService::ShowUIElements(last->hiddenElements);
}

// saveProgress decides only whether the tutorial counts as completed; the checkpoint of the
// current step is saved either way.
void TutorialStepRunner::FinishCurrentTutorialImmediately(bool saveProgress) {
  const auto tutorial = _controller->CurrentTutorial;
  if (!tutorial) return;
  const auto step = _controller->CurrentTutorialStep;
  if (step) {
    SaveCheckpointOf(*step);
    FinishStep(step, false, false);
    // Reported only if something would have followed. FinishStep has emptied the events by now, so
    // the branches are judged without them.
    if (GetNextStep(step)) Report(step->name, TutorialProgressState::Skipped);
  }
  if (saveProgress) {
    Report("finish", TutorialProgressState::Completed);
    TutorialController::Complete(tutorial->id);
  }
  Forget(step);
}

// What the former player was taught isn't saved for the next one.
void TutorialStepRunner::OnAuthenticated(const AuthenticatedEvent& event) {
  if (!_player.IsReplacedBy(*event.profile)) return;
  if (const auto hints = FingerShowController::Instance()) hints->ResetFinger();
  const auto step = _controller->CurrentTutorialStep;
  // Unlike an immediate finish, this saves no checkpoint and reports nothing.
  if (step) FinishStep(step, false, false);
  Forget(step);
}

void TutorialStepRunner::SaveCheckpointOf(const TutorialStepData& step) const {
  if (!step.checkpoint.empty()) _controller->SaveCheckpoint(step.checkpointType, step.checkpoint);
}

void TutorialStepRunner::Report(const std::string& step, TutorialProgressState progress) const {
  // Without a current tutorial nothing is sent, so reports have to come before Forget.
  if (const auto tutorial = _controller->CurrentTutorial) ZellAnalytics::TutorialProgress(step, tutorial->id, progress);
}

// The step's guidance belongs to one window, and is hidden while another lies on it. A single finger hides with its
// control.
void TutorialStepRunner::OnOpened(const OnWindowOpened& event) {
  // An opened window may be what a tutorial has been waiting for, so a start is tried before the
  // guidance is judged.
  const bool isRunning = TryActivateTutorial() || IsHinting();
  const auto step = _controller->CurrentTutorialStep;
  const auto parent = step && step->uiData ? step->uiData->parentedWindowType.Get() : Type();
  if (parent && parent == event.windowType)
    TryShowTutorialWidget(step, nullptr);
  else if ((!isRunning || parent) && TutorialUIWindow::Widget())
    UIServiceCritical::Hide<TutorialUIWindow>(true).Forget();
}

void TutorialStepRunner::OnClosed(const OnWindowClosed& /*event*/) {
  const auto step = _controller->CurrentTutorialStep;
  const auto parent = step && step->uiData ? step->uiData->parentedWindowType.Get() : Type();
  // Closing a window may have uncovered the parent, whose guidance OnOpened had hidden.
  if (parent && parent == UIService::GetCurrentWindowType()) TryShowTutorialWidget(step, nullptr);
}

void TutorialStepRunner::OnActivityChanged(const UIElementActivityChanged& event) {
  // The first value is the control's id, the second 1 if it became active and 0 if not, so that
  // needs can tell the two apart.
  NeedEventSender::SendNeedEvent(NeedType::UIElementActive, NeedParam{.value = static_cast<std::int32_t>(event.id),
                                                                      .value2 = event.active ? 1 : 0});
}

// Registering subscribes to nothing; that is left to Initialize.
void RegisterSteps(ContainerBuilder& builder) {
  ComponentClasses::Register<TutorialUIWindow, UITutorialWidget>();
  builder.Register<TutorialStepRunner>(Lifetime::Singleton);
  RegisterFingerHints(builder);
}

}  // namespace game::tutorial
