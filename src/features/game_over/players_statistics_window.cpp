/*
 * Shows one row of player selectors and turns clicks on them, and on the two arrow buttons, into
 * OnPlayerChosen with an index. The window doesn't move the selection itself: SetPlayers is what
 * writes _selected, so the listener has to call it with the new index before the highlight and the
 * next step of the arrows change.
 */
#include "features/game_over/players_statistics_window.h"

#include "features/game_over/card_statistics_views.h"
#include "features/game_over/mvp_offer.h"
#include "framework/scene/view_extensions.h"
#include "platform/ui/label.h"
#include "ui/visual/visual_config.h"

namespace game::game_over {

void PlayerSelectorView::SetUp(const std::string& text, bool isSelected) {
  const auto& look = VisualConfigProvider::PlayerStatisticsWindowVisualConfig();
  _text->SetText(text);
  _text->SetColor(isSelected ? look.PlayerSelectedTextColor : look.PlayerUnselectedTextColor);
  _selectedState->SetActive(isSelected);
}

void PlayerSelectorView::Visit(Fields& fields) {
  fields("_text", _text);
  fields("_button", _button, ".");
  fields("_selectedState", _selectedState);
}

// The arrows step over the full number of titles, while the row shows no more than it has
// selectors. Surplus selectors are hidden and keep their last text.
void PlayersStatisticsWindow::SetPlayers(const std::vector<std::string>& titles, std::size_t selected) {
  _playerCount = titles.size();
  _selected = selected;
  for (std::size_t i = 0; i < _selectors.size(); ++i) {
    SetVisible(_selectors[i], i < titles.size());
    if (i < titles.size()) _selectors[i]->SetUp(titles[i], i == selected);
  }
}

// Each call sets all three objects, so no more than one is visible, and a value other than these
// three hides them all.
void PlayersStatisticsWindow::SetFriendship(MatchPlayers::Friendship friendship) {
  using enum MatchPlayers::Friendship;
  SetVisible(_addToFriendsButton, friendship == CanInvite);
  SetVisible(_invitedToFriends, friendship == Invited);
  SetVisible(_alreadyFriend, friendship == Friends);
}

void PlayersStatisticsWindow::OnAwake() {
  // The index is captured by value, because the handler runs long after the loop has ended.
  for (std::size_t i = 0; i < _selectors.size(); ++i)
    _clicks.push_back(_selectors[i]->Clicked().Subscribe([this, i] { OnPlayerChosen.Raise(i); }));
  _addToFriendsButton->Clicked.PassTo(this, OnAddToFriends);
  _previousPlayerButton->Clicked.Subscribe(this, &PlayersStatisticsWindow::ShowPrevContent);
  _nextPlayerButton->Clicked.Subscribe(this, &PlayersStatisticsWindow::ShowNextContent);
}

void PlayersStatisticsWindow::Visit(Fields& fields) {
  UIWindow::Visit(fields);
  fields("_selectors", _selectors);
  fields("_playerBlockView", _playerBlockView);
  fields("_previousPlayerButton", _previousPlayerButton);
  fields("_nextPlayerButton", _nextPlayerButton);
  fields("_addToFriendsButton", _addToFriendsButton);
  fields("_invitedToFriends", _invitedToFriends);
  fields("_alreadyFriend", _alreadyFriend);
  fields("_offerView", _offerView);
  fields("_cardsListView", _cardsListView);
}

}  // namespace game::game_over
