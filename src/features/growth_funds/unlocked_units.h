// The units that come with a league, on the step of the road where it begins.
#pragma once

#include <string>
#include <vector>

#include "platform/tasks/latest_load.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "ui/items/rarity_views.h"

namespace game::growth_funds {

class UIUnlockedUnitIcon final : public Component {
 public:
  void Show(Ref<Sprite> portrait, UIRarityView::Rarity rarity);
  void Visit(Fields& fields) override;

 private:
  Ref<Image> _portrait;
  std::vector<Ref<UIRarityView>> _rarityViews;
};

class UIUnlockedUnitsGroup final : public Component {
 public:
  // Hides itself when the league brings none.
  void Show(const std::string& leagueId, bool isLocked);
  void Visit(Fields& fields) override;

 private:
  Task<> ShowPortraits(std::vector<std::string> cardIds);

  std::vector<Ref<UIUnlockedUnitIcon>> _widgets;
  Ref<Image> _lockImage;
  Ref<Sprite> _lockOnSprite;
  Ref<Sprite> _lockOffSprite;
  Ref<Label> _moreLabel;
  LatestLoad _portraits;
};

}  // namespace game::growth_funds
