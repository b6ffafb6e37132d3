// The plate over every squad, and the panel that hands these plates out.
#pragma once

#include <string_view>
#include <vector>

#include "battle/plates/plate_spacing.h"
#include "battle/plates/selectable_shield_item.h"
#include "battle/plates/shields_panel.h"
#include "battle/views/squad_view.h"
#include "platform/tasks/latest_load.h"

namespace game {
class Image;
class Label;
template <class T>
class BaseDynamicUIObjectIdUpdater;
}  // namespace game

namespace game::battle {
struct SquadSelectionChangedEvent;
}

namespace game::simulation {
struct EventOnDamage;
struct EventOnProjectileMiss;
struct EventOnRankUp;
}  // namespace game::simulation

namespace game::views {
struct UnitDeploymentButtonVisualConfig;
}

namespace game::plates {

class CarrierLoadCounter;
class SquadProgress;
class UIBuffEffectIconSlotPool;
class UICoverShieldsPanel;
class UIHealthBar;
class UiRankPanelText;
class UIRankPanelShield;
class UIShieldShortName;
class UISquadEffectStatusUpdater;
class UISquadReloadBar;
class UISquadShieldsPanel;

enum class FloatingText : std::uint8_t { Miss, OneShot, CriticalShot, Veterancy };

// One face of a squad's plate. It shows one floating text at a time, and drops those that matter less.
class UISquadShieldState final : public Component {
 public:
  void Init(Ref<views::SquadView> view);
  void SetView(Ref<views::SquadView> view) { _view = view; }  // without one it keeps its last look
  void CleanUp();

  // The seconds for which the text will be seen; 0 when it is dropped.
  float TryToPlayText(FloatingText kind);

  void Visit(Fields& fields) override;

 protected:
  void OnEnable() override { OnLateFrame(); }
  void OnLateFrame() override;
  void OnDisable() override { StopText(); }

 private:
  bool CheckIsTextMoreImportant(Ref<UiRankPanelText> text) const;
  Task<> PlayText(Ref<UiRankPanelText> text, CancellationToken token);
  void StopText();

  Ref<UIHealthBar> _healthBar;
  Ref<UISquadReloadBar> _reloadBar;
  Ref<UIRankPanelShield> _rankPanel;
  Ref<UIShieldShortName> _name;
  Ref<Label> _level;
  Ref<Image> _cardTypeIcon;
  Ref<UiRankPanelText> _missText, _oneShotText, _criticalShotText, _veterancyText;
  std::vector<Ref<UiRankPanelText>> _priorityList;  // the most important first
  bool _updateRetreat = false;
  Ref<GameObject> _retreat;

  Ref<views::SquadView> _view;
  bool _reloadBarVisible = false;
  Ref<UiRankPanelText> _currentPlayingText;
  LatestLoad _playing;
};

class UISquadShieldItem final : public SelectableShieldItem<views::SquadView, UISquadShieldState> {
 public:
  void Init(Session& game, const Frame& frame, Ref<views::SquadView> view) override;
  void CleanUp() override;

  // It goes back to the pool by itself, once its floating text is over.
  void MarkForRelease(Ref<BaseLocalPool<UISquadShieldItem>> pool, bool immediate);
  void LeaveCoverPlate();
  bool StandsAlone() const { return View && IsVisible() && !_isUnderCoverPlate; }
  bool IsFixed() const override { return IsVisible() && _isUnderCoverPlate; }

  // Both are about any unit of the squad.
  void OnDamage(const simulation::EventOnDamage& event);
  void OnMiss() { PlayText(FloatingText::Miss, true); }

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnLateFrame() override;
  void OnSingleTap() override;

 private:
  void OnRankUp(const simulation::EventOnRankUp& /*event*/) { PlayText(FloatingText::Veterancy, true); }
  void OnSelectionChanged(const battle::SquadSelectionChangedEvent& /*event*/) { CheckCanShowHealButton(); }
  void PlayText(FloatingText kind, bool outlastsSquad);
  void CheckCanShowHealButton();
  void CacheViewPlacement();
  void UpdateCoverStatus();
  void UpdateLooks();
  void UpdateDeploymentIcon() const;
  void Release();

  Ref<UISquadEffectStatusUpdater> _skillEffectStatus;
  std::vector<Ref<SquadProgress>> _progressBars;
  Ref<CarrierLoadCounter> _carrierLoadCounter;
  Ref<Image> _ammoTypeIcon;

  Ref<UISquadShieldsPanel> _panel;
  Ref<BaseDynamicUIObjectIdUpdater<UISquadShieldItem>> _idUpdater;
  Ref<views::UnitDeploymentButtonVisualConfig> _deploymentButtonVisualConfig;
  Ref<BaseLocalPool<UISquadShieldItem>> _pool;  // set while it waits for its release
  EntityRef _cover;
  Vector3 _cachedViewPosition, _cachedViewUp;
  float _destroyDelay = 0;
  bool _isUnderCoverPlate = false;
  bool _fixable = false;
  bool _canShowHealButton = false;
  bool _isSelectableEntity = false;
  views::EntityEvents _events{this};
};

class UISquadShieldItemPool final : public BaseLocalPool<UISquadShieldItem> {};

// It hears of all hits, and passes each to the one plate that it concerns.
class UISquadShieldsPanel final : public ShieldsPanel<UISquadShieldItem> {
 public:
  void OnEntityViewCreated(Session& game, views::SquadView& view);
  Ref<UISquadShieldItem> GetSquadShieldByTag(std::string_view tag) const;  // null when no living squad has it

  Ref<UICoverShieldsPanel> CoverShields() const { return _coverShields; }
  Ref<UIBuffEffectIconSlotPool> BuffIcons() const { return _shieldsBuffEffectIconSlotPool; }

  // Plates make way downwards for this widget at the top of the screen.
  void StayBelow(Ref<RectTransform> widget) { _widgetsAbove.push_back(widget); }

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnLateFrame() override;
  void Dismiss(const Shield& shield, bool isImmediate) override;

 private:
  Ref<UISquadShieldItem> FindByUnit(const Session& game, EntityRef unit) const;
  void OnDamage(const simulation::EventOnDamage& event);
  void OnProjectileMiss(const simulation::EventOnProjectileMiss& event);

  PoolsByOwner<UISquadShieldItemPool> _pools;
  Ref<UICoverShieldsPanel> _coverShields;
  Ref<UIBuffEffectIconSlotPool> _shieldsBuffEffectIconSlotPool;

  std::vector<Ref<PlatesPanel>> _neighbours;      // whose plates take up room too
  std::vector<Ref<RectTransform>> _widgetsAbove;  // at the top of the screen, below which a plate is still seen

  // Room for lists that every frame needs: the plates that move apart, and all places.
  std::vector<Ref<UISquadShieldItem>> _spaced;
  std::vector<SpacedPlate> _places;
};

}  // namespace game::plates
