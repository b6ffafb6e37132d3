// The list of the player's squads, in the order of their coming, which is also the order of their keys. When a squad is
// lost, its place stays for a second, and the row closes up within it: until then each key means whom the player saw.
#pragma once

#include <optional>
#include <vector>

#include "battle/hud/squad_item.h"
#include "framework/pools/local_pool.h"

namespace game::battle {
struct BattleViewAddedEvent;
struct BattleViewRemovedEvent;
}  // namespace game::battle

namespace game::lockstep {
class Session;
}

namespace game::hud {

class UISquadItemLocalPool final : public BaseLocalPool<UISquadItem> {};

// Fills the row up with empty slots.
class UITroopsPlaceholdersList final : public Component {
 public:
  void UpdateCount(int squads);
  int Count() const { return _placeholdersCount; }  // of the slots in a row

  void Visit(Fields& fields) override;

 private:
  int _placeholdersCount = 5;
  Ref<Transform> _root;
  Ref<GameObjectLocalPool> _placeholdersPool;
  std::vector<Ref<GameObject>> _placeholders;
};

class UITroopsList final : public Component {
 public:
  const std::vector<Ref<UISquadItem>>& SquadItems() const { return _squadItems; }  // lost ones have no squad

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnLateFrame() override;

 private:
  void InitializeExistingUnits(lockstep::Session& game);
  void ReleaseAll(lockstep::Session& game);
  void OnViewAdded(const battle::BattleViewAddedEvent& event);
  void OnViewRemoved(const battle::BattleViewRemovedEvent& event);
  void AddSquad(Ref<views::SquadView> squad);
  void Release(Ref<UISquadItem> item);
  void Renumber();
  void RemoveLost();
  void CloseUp(float part);
  void FitWidth();

  Ref<Transform> _root;
  float _widest = 0;
  Ref<UISquadItemLocalPool> _squadTemplatePool;
  Ref<UITroopsPlaceholdersList> _placeholders;
  Ref<plates::UIBuffEffectIconSlotPool> _effectIconPool;
  std::vector<Ref<UISquadItem>> _squadItems;
  std::vector<lockstep::EntityRef> _joined;  // the battle's squads in their order, which outlasts a lost connection
  std::optional<double> _lastLoss;           // while the row has a gap
  std::vector<Vector2> _places;              // of all items, while the row closes up
  float _narrowWidth = 0;
  float _widestCell = 0;
};

}  // namespace game::hud
