// All panels of plates that follow squads, buildings, covers and capture points. The HUD passes the views' calls on.
#pragma once

#include <array>

#include "platform/scene/component.h"

namespace game::lockstep {
class Session;
}

namespace game::views {
class BuildingView;
class CapturePointView;
class GameplayObjectView;
class SquadView;
}  // namespace game::views

namespace game::plates {

class ShieldItem;
class UIBattleDamageInfoPanel;
class UIBuildingShieldsPanel;
class UICoverShieldsPanel;
class UIResourcePointShieldsPanel;
class UISquadShieldsPanel;

class BattlePlates final : public Component {
 public:
  void Add(lockstep::Session& game, views::SquadView& squad) const;
  void Add(lockstep::Session& game, views::BuildingView& building) const;
  void Add(lockstep::Session& game, views::CapturePointView& point) const;
  void AddCover(lockstep::Session& game, views::GameplayObjectView& cover) const;
  void AddDamageInfo(lockstep::Session& game, views::GameplayObjectView& view) const;

  void Remove(const views::SquadView& squad) const;
  void Remove(const views::BuildingView& building) const;
  void Remove(const views::CapturePointView& point) const;
  void RemoveCover(const views::GameplayObjectView& cover) const;
  void RemoveDamageInfo(const views::GameplayObjectView& view) const;

  Ref<ShieldItem> Find(const views::GameplayObjectView& view) const;  // of a squad or building; may be null
  Ref<UISquadShieldsPanel> SquadShields() const { return _squadShields; }

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  std::array<Ref<UIBuildingShieldsPanel>, 3> BuildingPanels() const {
    return {_hqShields, _watchtowerShields, _pillboxShields};
  }

  Ref<UISquadShieldsPanel> _squadShields;
  Ref<UIBuildingShieldsPanel> _hqShields, _watchtowerShields, _pillboxShields;
  Ref<UICoverShieldsPanel> _coverShields;
  Ref<UIResourcePointShieldsPanel> _resourceProduce;
  Ref<UIBattleDamageInfoPanel> _damageInfoPanel;
};

// Makes the components of this folder known to templates.
void RegisterPlateClasses();

}  // namespace game::plates
