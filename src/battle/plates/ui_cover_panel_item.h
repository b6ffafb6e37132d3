// The plate over a house or trench: the ways in and out, and the plates of the squads inside.
#pragma once

#include <cstdint>
#include <span>

#include "battle/plates/shields_panel.h"
#include "battle/views/gameplay_object_view.h"

namespace game {
class Label;
}

namespace game::battle {
struct SquadSelectionChangedEvent;
}

namespace game::simulation {
struct EventOnCoverOwnerChanged;
struct SquadCoverEvent;
}  // namespace game::simulation

namespace game::plates {

class UIHealthBar;

enum class CoverOffer : std::uint8_t { None, Enter, Leave };

// A cover's offer to squads that sit in these covers; a squad in the open has none.
CoverOffer OfferOf(EntityRef cover, std::span<const EntityRef> coversOfSquads);

class UICoverPanelItem final : public UIBaseShieldItem<views::GameplayObjectView> {
 public:
  void Init(Session& game, const Frame& frame, Ref<views::GameplayObjectView> view) override;
  void CleanUp() override;

  void SetArea(Ref<RectTransform> area) { _area = area; }
  void AddChildShield(RectTransform& squadPlate) const;
  bool IsFixed() const override;

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnLateFrame() override;
  void OnSingleTap() override;

 private:
  void GoIn();
  void GoOut();
  void OnSelectionChanged(const battle::SquadSelectionChangedEvent& /*event*/) { UpdateButtons(); }
  void OnSquadCover(const simulation::SquadCoverEvent& /*event*/) { UpdateButtons(); }
  void OnOwnerChanged(const simulation::EventOnCoverOwnerChanged& event);
  CoverOffer CurrentOffer() const;
  void UpdateButtons();
  bool IsBetweenBars() const;
  bool IsHealthShown() const;
  bool IsGarrisonHidden() const;

  Ref<GameObject> _goInOutButtonsParent;
  Ref<UIButton> _goIn;
  Ref<GameObject> _goInDisabled;  // while the cover is full
  Ref<UIButton> _goOut;
  Ref<Transform> _emptyShieldParent;
  Ref<UIHealthBar> _healthBar;
  Ref<Label> _counter;
  Ref<RectTransform> _area;  // below the bars at the top of the screen
  bool _isGarrisonHidden = false;

  views::EntityEvents _events{this};
};

class UICoverShieldItemPool final : public BaseLocalPool<UICoverPanelItem> {};

class UICoverShieldsPanel final : public ShieldsPanel<UICoverPanelItem> {
 public:
  void OnEntityCreated(Session& game, views::GameplayObjectView& view);  // carriers get no plate

  void Visit(Fields& fields) override;

 private:
  Ref<UICoverShieldItemPool> _pool;
  Ref<RectTransform> _area;
};

}  // namespace game::plates
