// Names a unit's card or a skin, and says what kind it is.
#pragma once

#include <string>

#include "meta/items/item.h"
#include "platform/scene/math.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "protomodel/cards/common.proto.h"

namespace game {

// Empty fields aren't shown.
struct ItemTitleModel {
  std::string Name;
  std::string ShieldName;  // a unit's call sign
  std::string TypeName;
  Color TypeColor{1, 1, 1, 1};
  bool IsNew = false;  // to the player

  static ItemTitleModel Of(const Item& item);
  static ItemTitleModel Of(const std::string& cardId);
};

// Where things of both nations lie side by side. The sign may be null, and is hidden for what belongs to no nation.
void ShowNation(Ref<Image> sign, protomodel::cards::Nation nation);

class ItemTitleView final : public Component {
 public:
  void Init(const ItemTitleModel& model);
  void Visit(Fields& fields) override;

 private:
  Ref<Label> _itemName;
  Ref<Label> _unitType;
  Ref<Label> _unitShieldName;
  Ref<GameObject> _newBadge;
};

}  // namespace game
