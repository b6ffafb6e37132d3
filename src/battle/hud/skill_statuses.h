// The generals' skills that are in force: passive ones for the whole battle, active ones with a bar that shrinks.
#pragma once

#include <vector>

#include "framework/pools/local_pool.h"
#include "platform/lockstep/frame.h"

namespace game {
class Image;
class RectTransform;
class UIButton;
}  // namespace game

namespace game::simulation {
struct EventOnSkillActivated;
}

namespace game::widgets {
struct LocalBattle;
}

namespace game::hud {

enum class TooltipCause : std::uint8_t;

struct SkillStatus {
  lockstep::PlayerRef player;
  std::string id;
  int idHashcode = 0;
  int generalLevel = 0;
  std::optional<lockstep::FP> duration;  // absent for a passive skill
};

class SkillStatusView final : public Component {
 public:
  void Initialize(const widgets::LocalBattle& battle, SkillStatus status);
  bool UpdateProgressBar(const lockstep::Frame& frame);  // says whether the skill is still in force

  const SkillStatus& Status() const { return _status; }

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnDisable() override { OnExited(); }  // a control that is destroyed doesn't hear that the mouse leaves it

 private:
  void OnClick();
  void OnEntered();
  void OnExited();
  void ShowTooltip(TooltipCause cause);

  Ref<Image> _icon;
  Ref<Image> _progressBar;
  Ref<UIButton> _tooltipButton;

  SkillStatus _status;
  bool _isHovered = false;
};

class SkillStatusViewPool final : public BaseLocalPool<SkillStatusView> {};

// The skills of one team.
class SkillStatusList final : public Component {
 public:
  void InitializeSkill(const widgets::LocalBattle& battle, SkillStatus status);  // unless it is listed
  bool IsSkillActive(lockstep::PlayerRef player, int idHashcode) const;
  void UpdateInternal(const lockstep::Frame& frame);

  void Visit(Fields& fields) override;

 private:
  void Measure() const;

  Ref<SkillStatusViewPool> _statusViewPool;
  Ref<Transform> _container;
  std::vector<Ref<SkillStatusView>> _views;
};

class SkillStatusesWidget final : public Component {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnLateFrame() override;

 private:
  void OnResynced(lockstep::Session& /*game*/) { _isFilled = false; }
  void OnSkillActivated(const simulation::EventOnSkillActivated& event);
  void Fill(const widgets::LocalBattle& battle);
  void AddPassiveSkills(const widgets::LocalBattle& battle, lockstep::PlayerRef player);
  void AddActiveSkill(const widgets::LocalBattle& battle, lockstep::PlayerRef player, int idHashcode);
  void Add(const widgets::LocalBattle& battle, SkillStatus status);
  void FitRows() const;

  Ref<SkillStatusList> _myTeamSkillStatusList;
  Ref<SkillStatusList> _enemySkillStatusList;
  Ref<RectTransform> _leftNeighbour;
  bool _isFilled = false;
};

}  // namespace game::hud
