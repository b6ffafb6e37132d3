// A general's skills as a row of icons, each with its cost and a tooltip.
#pragma once

#include <string>
#include <vector>

#include "features/collection/generals/general_skills.h"
#include "ui/widgets/button.h"

namespace game::collection {

// One look of a skill. Where it has a button, this opens the tooltip.
class SkillViewState final : public Component {
 public:
  void Init(const std::string& skillId, int level);
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void ActivateTooltip();

  Ref<Image> _icon;
  Ref<Label> _name;
  Ref<Label> _cost;
  Ref<UIButton> _button;
  std::string _id;
  int _level = 1;
};

class SkillViewBase : public Component {
 public:
  virtual void Init(const std::string& skillId, int level, int unlockedAt) = 0;
  virtual void InitUpgrade(int /*levelNext*/) {}
};

// Looks otherwise until the general reaches the level at which the skill begins.
class SkillViewDoubleState final : public SkillViewBase {
 public:
  void Init(const std::string& skillId, int level, int unlockedAt) override;
  void Visit(Fields& fields) override;

 private:
  Ref<SkillViewState> _active;
  Ref<SkillViewState> _unactive;
};

// Says what another level would change.
class SkillViewUpgradable final : public SkillViewBase {
 public:
  void Init(const std::string& skillId, int level, int unlockedAt) override;
  void InitUpgrade(int levelNext) override;
  void Visit(Fields& fields) override;

 private:
  Ref<SkillViewState> _state;
  Ref<GameObject> _changesObj;
  Ref<Label> _changesTitle;
  Ref<Label> _changesOldValue;
  Ref<Label> _changesNewValue;
  std::string _id;
  int _level = 1;
};

class SkillGroupView final : public SkillGroupViewBase {
 public:
  void Init(std::string generalId, int levelIncreaseDelta) override;
  void Visit(Fields& fields) override;

 private:
  std::vector<Ref<SkillViewBase>> _skillViews;
  std::vector<Ref<SkillViewBase>> _passiveSkillView;
};

}  // namespace game::collection
