// The leagues page of the rating road's window.
#pragma once

#include <string>
#include <vector>

#include "framework/pools/local_pool.h"
#include "platform/ui/canvas.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "ui/items/item_picture.h"
#include "ui/widgets/button.h"
#include "ui/widgets/pointer_events.h"
#include "ui/widgets/pooled_scroll.h"
#include "ui/widgets/tabs.h"

namespace protomodel::cards {
enum class Nation : std::int32_t;
}

namespace game::growth_funds {

class UILeagueUnit final : public Component {
 public:
  void Show(const std::string& cardId, bool isLeagueReached);
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override { _button->Clicked.Subscribe(this, &UILeagueUnit::Explain); }

 private:
  void Explain();

  Ref<UIButton> _button;
  Ref<CanvasGroup> _canvasGroup;
  Ref<MetaItemImage> _portrait;
  Ref<GameObject> _owned;
  std::string _cardId;
};

// A nation's units that come with a league.
class UIUnitsGroup final : public Component {
 public:
  void Show(protomodel::cards::Nation nation, const std::string& leagueId, bool isLeagueReached);
  void Visit(Fields& fields) override;

 private:
  Ref<Image> _nation;
  std::vector<Ref<UILeagueUnit>> _units;
};

// A league with what it takes to be in it.
class UILeagueInfoItem final : public Component {
 public:
  void Show(int league, int rating);
  void Highlight(bool isOn) { _frameGlow->SetActive(isOn); }
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override { _header->Clicked.Subscribe(this, &UILeagueInfoItem::Explain); }

 private:
  void Explain();

  Ref<CanvasGroup> _canvasGroup;
  Ref<GameObject> _currentLeagueGraphics;
  Ref<GameObject> _frameGlow;
  Ref<UIButton> _header;
  Ref<Image> _iconImage;
  Ref<Label> _nameText;
  Ref<GameObject> _valueGroup;
  Ref<Label> _valueLabel;
  std::vector<Ref<UIUnitsGroup>> _unitsGroups;  // for the nations in the order of the configuration
  float _alphaLocked = 0.5f;
  std::string _leagueId;
};

class UILeagueInfoItemPool final : public BaseLocalPool<UILeagueInfoItem> {};

// Opens at the player's league, or at the one whose id it is given. That one is highlighted until the list is dragged.
class UILeagueInfoPanel final : public TabContent {
 public:
  void Show() override { ShowLeague(-1); }
  void Show(const TabParameters& parameters) override;
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void ShowLeague(int highlighted);
  void OnScrollBeginDrag(PointerEvent& event);

  Ref<InfiniteScrollRect> _infiniteScroll;
  Ref<PointerEvents> _scrollEventTrigger;
  Ref<UILeagueInfoItemPool> _itemPool;
  PooledScroll<UILeagueInfoItem> _leagues;
  int _leagueCount = 0;
  int _highlighted = -1;
  Subscription _onProfile;
};

}  // namespace game::growth_funds
