// A general's skills, as the list on his screen shows them.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "platform/core/subscription.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"

namespace game::simulation {
struct SkillData;
struct SkillPassiveData;
}  // namespace game::simulation

namespace game::collection {

struct GeneralSkill {  // one of the two, or neither for an unknown id
  const simulation::SkillData* active = nullptr;
  const simulation::SkillPassiveData* passive = nullptr;
};
GeneralSkill FindGeneralSkill(const std::string& skillId);

struct SkillInfoData {
  std::string Id;
  std::string SkillName;
  std::string SkillDescription;
  std::string CooldownText;  // in seconds; this and the cost are empty for passive skills
  std::string CostText;
  bool IsPassiveSkill = false;
  std::optional<int> UnlockLevel;  // at which a passive skill begins, or grows next
  std::string AvailabilityLoc;
  bool IsUnlocked = false;
};

class SkillInfoUIElement final : public Component {
 public:
  // The bonus of the next level is shown of generals that the player owns.
  void Init(const std::string& skillId, int level, bool showNextLevel);
  void Visit(Fields& fields) override;

 private:
  void UpdateView(const SkillInfoData& data);

  Ref<Image> _icon;
  Ref<Label> _skillName;
  Ref<Label> _skillDescription;
  Ref<Label> _cooldownText;
  Ref<Label> _costText;
  Ref<Label> _unlockLevelText;
  Ref<GameObject> _activeSkillActivationStats;
  Ref<GameObject> _passiveMark;
  Ref<CanvasGroup> _content;  // dimmed while the skill is locked
};

// All skills of a general: a list that explains them, or a row of icons.
class SkillGroupViewBase : public Component {
 public:
  // The delta is that of a level whose changes are to be previewed.
  virtual void Init(std::string generalId, int levelIncreaseDelta) = 0;
};

class SkillGroupUIElement final : public SkillGroupViewBase {
 public:
  void Init(std::string generalId, int levelIncreaseDelta) override;
  void Visit(Fields& fields) override { fields("_skillElements", _skillElements); }

 protected:
  void OnWake() override;

 private:
  void Show();

  std::vector<Ref<SkillInfoUIElement>> _skillElements;
  std::string _generalId;
  Subscription _onProfile;
};

}  // namespace game::collection
