// The screen where players fill a slot: with a skill of their choice, or with a random one.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "features/skills/skill_payments.h"
#include "platform/tasks/one_at_a_time.h"
#include "protomodel/cards/card.proto.h"
#include "ui/states/overlay_state.h"
#include "ui/widgets/dropdown_list.h"

namespace game::skills {

struct AvailableSkillsStatePayload {
  std::string UnitCardId;
  int SlotIdx = 0;
  int SkillLevel = DefaultSkillLevel;  // of the one that is there now, if any
};

// One skill on offer.
struct AvailableSkillItemModel {
  std::string Id;
  std::string Name;
  std::string Description;
  std::string IconAddress;
  std::string TriggerIconAddress;
  std::string TriggerType;
  std::vector<EffectType> EffectTypes;
};

// Options of the two filters. The option of all skills isn't the default: that stands for no option at all.
using TriggerDropdownOption = std::string;
using BuffDropdownOption = std::optional<EffectType>;
inline constexpr auto AnyTrigger = "Any";
inline constexpr auto AnyBuff = EffectType::None;

struct SkillPrice {
  int Cost = 0;
  bool CanPay = false;
};

struct AvailableSkillsViewModel {
  std::vector<AvailableSkillItemModel> AvailableSkillModels;
  ItemWithSpriteDropdownComponentModel<TriggerDropdownOption> TriggerDropdownModel;
  ItemWithSpriteDropdownComponentModel<BuffDropdownOption> BuffsDropdownModel;
  int Level = DefaultSkillLevel;
  std::function<Task<>(std::string skillId)> Buy;
  std::function<Task<>()> PerformLuckySpin;
};

// What skills can be filtered by. Both lists are made once, by the first who asks.
class SkillFilters final : public Object {
 public:
  const std::vector<std::string>& Triggers(const Config& config);
  const std::vector<EffectType>& Benefits(const Config& config, int skillLevel);

 private:
  std::vector<std::string> _triggers;
  std::vector<EffectType> _benefits;
};

class IAvailableSkillsView : public Implements<IUISystem> {
 public:
  virtual void Initialize(AvailableSkillsViewModel model) = 0;
  virtual void SetPrices(SkillPrice buy, SkillPrice spin) = 0;
  virtual void SetOffered(std::vector<std::string> ids) = 0;  // hides the others
  virtual void Uninitialize() = 0;
};

class IAvailableSkillsState : public Implements<IStateController<AvailableSkillsStatePayload>> {};

class AvailableSkillsState final : public OverlayState<IAvailableSkillsView, IAvailableSkillsState> {
 public:
  AvailableSkillsState(std::shared_ptr<Resolver> resolver, std::shared_ptr<IAssetProvider> assets,
                       std::shared_ptr<SkillFilters> filters)
      : OverlayState(std::move(resolver)), _assets(std::move(assets)), _filters(std::move(filters)) {}

 private:
  Task<> Prepare(AvailableSkillsStatePayload payload) override;
  void OnShown() override;

  Task<> BuySkill(std::string skillId);
  Task<> PerformLuckySpin();
  Task<bool> ResumeChoice();
  Task<> ShowLuckySpin(SkillSlot slot, std::shared_ptr<const Skill> drawn, std::shared_ptr<const Skill> held);
  void UpdatePrices();

  const std::shared_ptr<IAssetProvider> _assets;
  const std::shared_ptr<SkillFilters> _filters;
  AvailableSkillsStatePayload _payload;
  int _buyCost = 0;
  int _spinCost = 0;
};

void RegisterAvailableSkills(ContainerBuilder& builder);

}  // namespace game::skills
