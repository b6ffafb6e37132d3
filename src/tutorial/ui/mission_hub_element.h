// The overlay's part for the lobby's missions, and what it knows of their hub.
#pragma once

#include <string>

#include "platform/core/event.h"
#include "platform/scene/game_object.h"
#include "tutorial/ui/i_tutorial_window.h"

namespace game {
class Label;
class UIButton;
class UIWindow;
}  // namespace game

namespace game::tutorial {

struct MissionData {
  std::string Name;  // terms
  std::string Description;
  std::string Graph;  // the address of a graph with states
  void Visit(Fields& fields);
};

// Missions wait in a stack: the one that was added last comes first.
class MissionHub final : public Component {
 public:
  static Ref<MissionHub> Instance();  // makes one when there is none

  Event<Ref<MissionData>> MissionUpdated;
  Event<> MissionStarted;
  Event<> MissionFinished;

  Task<> Init();  // joins it to the overlay, once
  void AddMission(Ref<MissionData> mission);
  void StartMission();
  void FinishMission();  // raises the graph event "MissionFinishedEvent" with the mission

  Ref<MissionData> CurrentMission() const { return _currentMission; }
  bool MissionInProgress() const { return _missionInProgress; }

 protected:
  void OnDestroy() override;

 private:
  void UpdateMissionFromTop();
  Task<> RunGraph(std::string address);

  std::vector<Ref<MissionData>> _missions;
  Ref<MissionData> _currentMission;
  bool _missionInProgress = false;
  Ref<GameObject> _stateMachine;
  Subscription _window;  // keeps the overlay loaded
  bool _initialized = false;
};

class MissionHubElement final : public Component {
 public:
  void Init(Ref<MissionHub> missionHub);
  void SetNotification(NotificationType type, bool enable) const;
  void Visit(Fields& fields) override;

 protected:
  void OnFrame() override;

 private:
  void SetMissionData(Ref<MissionData> mission);
  void OnLanguageChanged();
  void OnStarted();
  void OnFinished();
  void StartMission();

  Ref<GameObject> _panel;
  Ref<Label> _currentMissionText;
  Ref<GameObject> _notificationImage1;
  Ref<GameObject> _notificationImage2;
  Ref<UIButton> _buttonStart;
  Ref<MissionHub> _missionHub;
  Ref<UIWindow> _menu;  // while it is loaded
};

}  // namespace game::tutorial
