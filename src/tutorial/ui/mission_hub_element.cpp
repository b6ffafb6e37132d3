/*
 * Keeps the missions that wait for the player, runs one at a time as a graph, and shows the
 * present one with a start button on the tutorial overlay. The hub holds the state and raises
 * events; the element subscribes to them and passes the click on the button back to the hub. Init
 * has to load the overlay before the element hears of the hub. A started mission keeps its place
 * until FinishMission, which then offers the next one.
 */
#include "tutorial/ui/mission_hub_element.h"

#include <algorithm>

#include "framework/assets/view_loader.h"
#include "framework/locators/global_services.h"
#include "framework/scene/view_extensions.h"
#include "platform/graph/graph.h"
#include "platform/localisation/localisation.h"
#include "platform/ui/label.h"
#include "tutorial/ui/tutorial_ui_steps.h"
#include "ui/widgets/button.h"
#include "ui/windows/ui_object.h"
#include "ui/windows/ui_service.h"

namespace game::tutorial {
namespace {

Ref<MissionHub> s_instance;

}  // namespace

void MissionData::Visit(Fields& fields) {
  fields("_name", Name);
  fields("_description", Description);
  fields("_graph", Graph);
}

Ref<MissionHub> MissionHub::Instance() {
  // Made on first use, and made again if the former one has been destroyed.
  if (!s_instance) s_instance = GameObject::Create("MissionHub")->AddComponent<MissionHub>();
  return s_instance;
}

Task<> MissionHub::Init() {
  if (_initialized) co_return;
  const auto resources = New<ControllerResources>();
  const auto window =
      co_await GlobalServices::Get<ISharedViewLoader<ITutorialWindow>>()->Load(resources, DestroyToken(), nullptr);
  // Keeps the loaded overlay's resources until OnDestroy ends the subscription, which disposes of
  // them.
  _window = Subscription([resources] { resources->Dispose(); });
  window->InitMissionHubElement(this);
  _initialized = true;
}

// The overlay may outlive it.
void MissionHub::OnDestroy() {
  MissionUpdated.Raise(nullptr);
  _window.End();
}

void MissionHub::AddMission(Ref<MissionData> mission) {
  // A mission that waits already or is the current one isn't added twice.
  if (std::ranges::count(_missions, mission) > 0 || mission == _currentMission) return;
  _missions.push_back(mission);
  UpdateMissionFromTop();
}

void MissionHub::UpdateMissionFromTop() {
  // A running mission stays the current one; what is added meanwhile waits for FinishMission.
  // Otherwise the latest comes first: after A and then B, B is offered.
  if (_missionInProgress) return;
  _currentMission = _missions.empty() ? nullptr : _missions.back();
  MissionUpdated.Raise(_currentMission);
}

void MissionHub::StartMission() {
  if (_missionInProgress || _missions.empty()) return;
  _currentMission = _missions.back();
  _missions.pop_back();
  if (!_currentMission) return;
  _stateMachine = GameObject::Create("TutorialMissionStateMachine");
  // Set before the event and the graph, so that both find the mission in progress.
  _missionInProgress = true;
  MissionStarted.Raise();
  RunGraph(_currentMission->Graph).Forget();  // last, because a mission that is done already ends at once
}

Task<> MissionHub::RunGraph(std::string address) {
  // The mission may finish while its graph loads, which destroys the host. The copy refers to the
  // host of this very start, so a late graph isn't run on that of a later mission.
  const auto host = _stateMachine;
  auto asset = co_await graph::GraphAsset::Load(std::move(address));
  if (host) host->AddComponent<graph::GraphRunner>()->Run(std::move(asset));
}

void MissionHub::FinishMission() {
  if (_stateMachine) Destroy(std::exchange(_stateMachine, nullptr));
  const auto finished = std::exchange(_currentMission, nullptr);
  // Has to come before UpdateMissionFromTop, which does nothing while a mission is in progress.
  _missionInProgress = false;
  UpdateMissionFromTop();
  MissionFinished.Raise();
  graph::GraphEvents::Raise("MissionFinishedEvent", finished);
}

void MissionHubElement::Init(Ref<MissionHub> missionHub) {
  _missionHub = missionHub;
  _notificationImage1->SetActive(false);
  _notificationImage2->SetActive(false);
  missionHub->MissionUpdated.Subscribe(this, &MissionHubElement::SetMissionData);
  missionHub->MissionStarted.Subscribe(this, &MissionHubElement::OnStarted);
  missionHub->MissionFinished.Subscribe(this, &MissionHubElement::OnFinished);
  _buttonStart->Clicked.Subscribe(this, &MissionHubElement::StartMission);
  Localisation::LanguageChanges().Subscribe(this, &MissionHubElement::OnLanguageChanged);
  // The hub may have chosen a mission before this subscribed, so the present state is fetched once
  // by hand.
  SetMissionData(missionHub->CurrentMission());
}

void MissionHubElement::SetMissionData(Ref<MissionData> mission) {
  // Without a mission the whole element is off. The hub's event still reaches it and switches it
  // on again.
  GetGameObject()->SetActive(static_cast<bool>(mission));
  if (!mission) return;
  _currentMissionText->SetText(GetValueSafe(mission->Name));
  _buttonStart->SetInteractable(!_missionHub->MissionInProgress());
}

void MissionHubElement::OnLanguageChanged() {
  if (_missionHub) SetMissionData(_missionHub->CurrentMission());
}

// The overlay lies above all screens, and the missions belong to the main menu while nothing lies over that. While its
// state begins, the menu would close the page with which a mission starts.
void MissionHubElement::OnFrame() {
  if (!_menu)
    if (const auto button = UIService::TryGetUIObject(UIElementId::MainMenu_BattleBtn))
      _menu = button->GetComponentInParent<UIWindow>();
  // Switches the panel and not the element itself, which needs its frames to notice when the menu
  // is on top again.
  SetVisible(_panel, _menu && _menu->IsUsedInState() && !UIService::IsBusy() && UIService::TryGetTopWindow() == _menu);
}

void MissionHubElement::OnStarted() { _buttonStart->SetInteractable(false); }
void MissionHubElement::OnFinished() { _buttonStart->SetInteractable(true); }
void MissionHubElement::StartMission() { _missionHub->StartMission(); }

void MissionHubElement::SetNotification(NotificationType type, bool enable) const {
  if (type == NotificationType::Soft) _notificationImage1->SetActive(enable);
  if (type == NotificationType::Strong) _notificationImage2->SetActive(enable);
}

void MissionHubElement::Visit(Fields& fields) {
  fields("_panel", _panel);
  fields("_currentMissionText", _currentMissionText);
  fields("_notificationImage1", _notificationImage1);
  fields("_notificationImage2", _notificationImage2);
  fields("_buttonStart", _buttonStart);
}

}  // namespace game::tutorial
