/*
 * Fills a scrolling leaderboard whose rows are borrowed from two pools, one for players and one
 * for delimiters. Init swaps in a new model, and the scroll list then asks for its rows through
 * callbacks that read this model by index. In each frame the own row is compared with the visible
 * range, which switches the pinned copies of that row and the jump buttons. The flag left by this
 * comparison also decides where the upward button leads. Disposing cancels waiting work and
 * returns the rows before the model is emptied.
 */
#include "features/events/leaderboards/leaderboard_view.h"

#include <algorithm>

#include "framework/scene/view_extensions.h"
#include "framework/utils/display_text.h"
#include "platform/localisation/localisation.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/clock.h"
#include "protomodel/player/i_profile.h"

namespace game::events {

void PlayerPlaceView::Init(const PlayerPlaceModel& model, const ProfileClicked& onProfileClicked) {
  _isMyPlayer = model.IsMyPlayer;
  _placeText->SetText(std::to_string(model.Place));
  _pointsText->SetText(std::to_string(model.Points));
  _nameText->SetText(ToPlainName(model.Profile->Name()));
  _portraitView->SetUp(*model.Profile, onProfileClicked);
  _portraitView->SetSubscriptionStatus(model.Profile->GetSubscriptionStatus(protomodel::SynchronizedNow(), false));
  // Places count from 1 and colours from 0. With three colours, place 3 takes colour 2, while
  // place 4 and anything below 1 hide the decoration.
  const bool isDecorated = model.Place >= 1 && model.Place <= std::ssize(_placeColors);
  SetVisible(_decorationImage, isDecorated);
  if (isDecorated) _decorationImage->SetColor(_placeColors[static_cast<std::size_t>(model.Place) - 1]);
  // The own colour wins over the stripes. The stripes follow the place and not the row's position:
  // place 4 takes _backgroundColor1, place 5 takes _backgroundColor2.
  _backgroundImage->SetColor(_isMyPlayer ? _ownColor : model.Place % 2 == 0 ? _backgroundColor1 : _backgroundColor2);
}

void PlayerPlaceView::Visit(Fields& fields) {
  fields("_placeText", _placeText);
  fields("_pointsText", _pointsText);
  fields("_nameText", _nameText);
  fields("_backgroundImage", _backgroundImage, ".");
  fields("_portraitView", _portraitView);
  fields("_decorationImage", _decorationImage);
  fields("_ownColor", _ownColor);
  fields("_placeColors", _placeColors);
  fields("_backgroundColor1", _backgroundColor1);
  fields("_backgroundColor2", _backgroundColor2);
}

void PlacesDelimiterView::Init(const PlacesDelimiterModel& model) {
  _delimiterText->SetText(TranslateWith("Events/PLACES_FROM", model.Place));
}

void LeaderboardView::OnWake() {
  _goToTopButton->Clicked.Subscribe(this, &LeaderboardView::GoUp);
  _goToBottomButton->Clicked.Subscribe(this, &LeaderboardView::GoDown);
}

void LeaderboardView::Init(LeaderboardModel model, ProfileClicked onProfileClicked, bool isUpdate) {
  // Has to be read before Dispose clears the items. An update of an empty list counts as a first
  // showing, because there is no position to keep.
  const bool staysInPlace = isUpdate && !_infiniteScroll->Items().empty();
  Dispose();
  _model = std::move(model);
  _onProfileClicked = std::move(onProfileClicked);
  if (staysInPlace)
    ShowRowsInPlace();
  else
    ShowRowsInTheirRoom().Forget();

  SetVisible(_noParticipantsView, _model.Places.empty());
  SetVisible(_notEnoughPointsView, _model.RemainPointsToParticipate > 0);
  _remainPointsText->SetText(TranslateWith("Events/POINTS_MISSING", _model.RemainPointsToParticipate));
  // MyPlayerIndex() gives 0 when the player has no row, so the optional is tested first. Otherwise
  // the first row would pass for the own one.
  const auto* const own = _model.MyPlayerIndex
                              ? std::get_if<PlayerPlaceModel>(&_model.Places[static_cast<std::size_t>(MyPlayerIndex())])
                              : nullptr;
  for (const auto& row : {_myPlayerPlaceTop, _myPlayerPlaceBottom}) {
    if (own) row->Init(*own, _onProfileClicked);
    // Both copies are filled in advance but stay hidden until OnFrame has found at which edge the
    // own row is missing.
    SetVisible(row, false);
  }
  SetVisible(_goToTopButton, false);
  SetVisible(_goToBottomButton, false);
}

// A list that has only just appeared gets its size at the end of the frame.
Task<> LeaderboardView::ShowRowsInTheirRoom() {
  // Dispose cancels _showing. If a second Init comes before the frame is over, the first call
  // wakes up cancelled and leaves the list to the later one.
  const auto showing = _showing.Begin(DestroyToken());
  co_await NextFrame();
  if (!showing.IsCancelled()) ShowRows(MyPlayerIndex(), 0.5f);
}

// Where the list has been scrolled to, as far as it is still so long.
void LeaderboardView::ShowRowsInPlace() {
  const auto& list = *_infiniteScroll->ScrollRect();
  // Read before ShowRows, which lays the list out again and can move the content.
  const auto place = list.Content()->AnchoredPosition();
  ShowRows(_infiniteScroll->ItemsFirstVisibleIndex(), 0);  // whose neighbours cover the rest of the way
  // The furthest the content can scroll. With content 900 high and a viewport of 600 this is 300,
  // so an old position of 450 becomes 300. Content shorter than the viewport gives 0, not a
  // negative way.
  const float way = std::max(list.Content()->Size().y - list.Viewport()->Size().y, 0.f);
  list.Content()->SetAnchoredPosition({place.x, std::min(place.y, way)});
}

// The row stands at this part of the view's height.
void LeaderboardView::ShowRows(int index, float height) {
  // The callbacks must be set before the items are initialized, since the rows come from them.
  _infiniteScroll->OnAddItem = [this](int index) { return OnAddItemToScroll(index); };
  _infiniteScroll->OnRemoveItem = [this](Ref<RectTransform> item) { OnRemoveItemFromScroll(item); };
  _infiniteScroll->InitializeContentSize(static_cast<int>(_model.Places.size()));
  _infiniteScroll->InitializeItems(index, height, height);
}

void LeaderboardView::Dispose() {
  // Waiting work is cancelled first, so that neither a delayed showing nor a running scroll
  // carries on with a list that is being emptied.
  _showing.Cancel();
  _scrolling.Cancel();
  _infiniteScroll->UnSubscribeScrollRect();
  _infiniteScroll->ClearItems([this](Ref<RectTransform> item) { OnRemoveItemFromScroll(item); });
  _infiniteScroll->OnAddItem = nullptr;
  _infiniteScroll->OnRemoveItem = nullptr;
  _model = {};
}

Ref<RectTransform> LeaderboardView::OnAddItemToScroll(int index) {
  const auto content = _infiniteScroll->ScrollRect()->Content();
  // The index counts entries of Places, delimiters included, so it differs from the player's
  // place. An entry that is no delimiter must be a player, or std::get throws.
  const auto& element = _model.Places[static_cast<std::size_t>(index)];
  if (const auto* const delimiter = std::get_if<PlacesDelimiterModel>(&element)) {
    const auto row = _delimiterViewPool->GetOrCreate(content);
    row->Init(*delimiter);
    return row->GetRect();
  }
  const auto row = _placeViewPool->GetOrCreate(content);
  row->Init(std::get<PlayerPlaceModel>(element), _onProfileClicked);
  return row->GetRect();
}

// The list knows a row only by its rectangle, so the component on it tells which pool it belongs
// to. A player row is released only while its pool counts it as active.
void LeaderboardView::OnRemoveItemFromScroll(Ref<RectTransform> item) {
  if (!item) return;
  if (const auto row = item->GetComponent<PlayerPlaceView>(); row && _placeViewPool->ContainsActive(row))
    _placeViewPool->Release(row);
  else if (const auto delimiter = item->GetComponent<PlacesDelimiterView>())
    _delimiterViewPool->Release(delimiter);
}

// A row that is cut by an edge counts as beyond it.
void LeaderboardView::OnFrame() {
  // Until the rows exist, for example while ShowRowsInTheirRoom waits, everything stays hidden as
  // Init left it.
  if (_infiniteScroll->Items().empty()) return;
  const auto content = _infiniteScroll->ScrollRect()->Content();
  const float top = content->AnchoredPosition().y;
  const float bottom = top + _infiniteScroll->ScrollRect()->Viewport()->Size().y;
  bool isBelow = false;
  _isAboveMyPlayer = false;
  if (_model.MyPlayerIndex) {
    // Negated, the offsets count downwards like top and bottom. With top at 200 and a viewport of
    // 600, bottom is 800. A row from 150 to 250 lies above, as 150 is less than 199, and one from
    // 760 to 860 lies below, as 860 is more than 801.
    const float row = -_infiniteScroll->GetItemAbsoluteOffset(MyPlayerIndex());
    const float end = -_infiniteScroll->GetItemAbsoluteOffset(MyPlayerIndex(), 0, 1);
    // Without this slack, rounding could make the pinned row flicker while the own one stands
    // exactly at an edge.
    constexpr float kTolerance = 1;
    _isAboveMyPlayer = row < top - kTolerance;
    isBelow = end > bottom + kTolerance;
  }
  SetVisible(_myPlayerPlaceTop, _isAboveMyPlayer);
  SetVisible(_myPlayerPlaceBottom, isBelow);
  // Also offered when the own row is in view or missing, as soon as the first row has been
  // scrolled away.
  SetVisible(_goToTopButton, _isAboveMyPlayer || _infiniteScroll->ItemsFirstVisibleIndex() > 0);
  SetVisible(_myPlayerState, _isAboveMyPlayer);
  SetVisible(_myPlayerTopState, !_isAboveMyPlayer);
  SetVisible(_goToBottomButton, isBelow);
}

// To the own row while that is above, and then to the first.
void LeaderboardView::GoUp() { GoTo(_isAboveMyPlayer ? MyPlayerIndex() : 0); }

void LeaderboardView::GoTo(int index) {
  // Disabling the view or disposing of the list cancels the scroll through _scrolling.
  _infiniteScroll->ScrollToElementSmoothly(index, _moveToElementDuration, _scrolling.Begin(DestroyToken()), 0.5f, 0.5f)
      .Forget();
}

void LeaderboardView::Visit(Fields& fields) {
  fields("_infiniteScroll", _infiniteScroll);
  fields("_placeViewPool", _placeViewPool);
  fields("_delimiterViewPool", _delimiterViewPool);
  fields("_noParticipantsView", _noParticipantsView);
  fields("_notEnoughPointsView", _notEnoughPointsView);
  fields("_remainPointsText", _remainPointsText);
  fields("_myPlayerPlaceTop", _myPlayerPlaceTop);
  fields("_myPlayerPlaceBottom", _myPlayerPlaceBottom);
  fields("_goToTopButton", _goToTopButton);
  fields("_myPlayerState", _myPlayerState);
  fields("_myPlayerTopState", _myPlayerTopState);
  fields("_goToBottomButton", _goToBottomButton);
  fields("_moveToElementDuration", _moveToElementDuration);
}

}  // namespace game::events
