// The skills of a card on the unit's screen.
//
//   _skills->Construct([this](auto card) { return ManageSkills(card); }, [this] { return ShowRules(); });
//   _skills->Initialize({card, keeper->GetModels(), canRunTutorial}, token);
//
// Its look is the part "skillsWidget" of the theme.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "features/skills/skill_models.h"
#include "platform/tasks/latest_load.h"
#include "platform/ui/image.h"
#include "ui/items/item_picture.h"
#include "ui/widgets/button.h"

namespace game::skills {

// One slot. It follows its model until it gets another.
class UnitSkillView : public Component {
 public:
  Task<> SetUp(SkillModel model, CancellationToken token);  // ends when the icons are there
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnDestroy() override { _assets.Release(); }

  virtual void Show(const UnitSkillViewModel& model);  // at every change
  const UnitSkillViewModel& Model() const { return *_model; }
  const std::shared_ptr<IAssetProvider>& Assets() { return _assets.Get(); }

 private:
  void ShowUpgradeArrow(const UnitSkillViewModel& model);
  Task<> ShowIcons(CancellationToken token);
  Task<> OnClicked();
  void ShowTooltip() const;

  Ref<GameObject> _lockedState;
  Ref<GameObject> _notSetState;
  Ref<GameObject> _setState;
  Ref<GameObject> _newMark;
  Ref<Image> _upgradeArrow;
  Ref<Label> _levelText;
  Ref<Image> _icon;
  Ref<Image> _triggerIcon;
  Ref<Image> _rarityFrame;
  Ref<UIButton> _skillButton;
  Color _levelUpgradeColor;
  Color _rarityUpgradeColor;
  Color _emptyColor;  // of the frame while there is no skill

  SkillModel _model;
  Subscription _changes;
  OwnAssets _assets;
};

// All slots of one card, with the ways to where its skills are changed and explained.
class UnitSkillsWidget final : public Component {
 public:
  using ManageSkills = std::function<Task<>(std::shared_ptr<const Card> card)>;

  void Construct(ManageSkills manageButtonClick, std::function<Task<>()> infoButtonClick);
  // A call cancels the loading that an earlier one has begun.
  void Initialize(UnitSkillsViewModel model, CancellationToken token) { Show(std::move(model), token).Forget(); }
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  Task<> Show(UnitSkillsViewModel model, CancellationToken token);
  void ShowNews();
  static Task<> ShowCell(Ref<UnitSkillView> cell, SkillModel model, CancellationToken token);
  Task<> OnManageClicked();
  Task<> OnInfoClicked();

  Ref<Label> _titleText;
  std::vector<Ref<UnitSkillView>> _cells;
  Ref<UIButton> _manageButton;
  Ref<UIButton> _infoButton;
  Ref<GameObject> _loadingCircle;
  Ref<GameObject> _tutorialFinger;
  Ref<GameObject> _newMark;  // while any slot is new
  SkillModels _models;
  std::vector<Subscription> _changes;
  ManageSkills _manage;
  std::function<Task<>()> _showInfo;
  std::shared_ptr<const Card> _card;
  LatestLoad _load;
};

// Shows nothing for an empty address, and for one that can't be loaded.
Task<> ShowIcon(Ref<Image> image, std::shared_ptr<IAssetProvider> assets, std::string address, CancellationToken token);

}  // namespace game::skills
