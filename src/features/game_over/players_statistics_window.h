// The statistics of a battle's units, for one participant at a time.
#pragma once

#include <string>
#include <vector>

#include "features/game_over/match_players.h"
#include "ui/windows/light_window.h"
#include "ui/windows/ui_input_controller.h"

namespace game::game_over {

// Declares a window that shows one participant at a time and reports which one the user wants
// next. Its owner fills it through SetPlayers, SetFriendship and the references to the nested
// views. Selectors and arrows both end in OnPlayerChosen, and the owner answers it by filling the
// window anew.
class CardsListView;
class MVPOfferView;

class PlayerSelectorView final : public Component {
 public:
  Event<>& Clicked() const { return _button->Clicked; }
  void SetUp(const std::string& text, bool isSelected);
  void Visit(Fields& fields) override;

 private:
  Ref<Label> _text;
  Ref<UIButton> _button;
  Ref<GameObject> _selectedState;
};

class PlayersStatisticsWindow final : public LightUIWindow<PlayersStatisticsWindow>,
                                      public Implements<IUIWindowInputSwitchContent> {
 public:
  Event<std::size_t> OnPlayerChosen;  // by the place of his selector
  Event<> OnAddToFriends;

  void SetPlayers(const std::vector<std::string>& titles, std::size_t selected);
  void SetFriendship(MatchPlayers::Friendship friendship);
  PlayerBlockView& PlayerBlock() const { return *_playerBlockView; }
  CardsListView& Cards() const { return *_cardsListView; }
  MVPOfferView& Offer() const { return *_offerView; }

  // Wraps at the end: with 4 players and 3 selected, (3 + 1) % 4 gives 0.
  void ShowNextContent() override { OnPlayerChosen.Raise((_selected + 1) % _playerCount); }
  // The count is added before 1 is taken away, since an unsigned index can't go below zero: with 4
  // players and 0 selected, (0 + 4 - 1) % 4 gives 3.
  void ShowPrevContent() override { OnPlayerChosen.Raise((_selected + _playerCount - 1) % _playerCount); }
  void Visit(Fields& fields) override;

 protected:
  void OnAwake() override;

 private:
  std::vector<Ref<PlayerSelectorView>> _selectors;
  Ref<PlayerBlockView> _playerBlockView;
  Ref<UIButton> _previousPlayerButton;
  Ref<UIButton> _nextPlayerButton;
  Ref<UIButton> _addToFriendsButton;
  Ref<GameObject> _invitedToFriends;
  Ref<GameObject> _alreadyFriend;
  Ref<MVPOfferView> _offerView;
  Ref<CardsListView> _cardsListView;
  // Starts at 1, so that the remainder is defined even before the first SetPlayers.
  std::size_t _playerCount = 1;
  std::size_t _selected = 0;
  std::vector<Subscription> _clicks;
};

}  // namespace game::game_over
