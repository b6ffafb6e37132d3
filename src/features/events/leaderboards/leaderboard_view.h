// The list of a leaderboard. Only the rows that can be seen exist; the own one stays in reach at the edge.
#pragma once

#include <string>
#include <vector>

#include "features/events/leaderboards/leaderboard_models.h"
#include "framework/pools/local_pool.h"
#include "platform/tasks/latest_load.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "ui/profile/player_portrait_controller.h"
#include "ui/widgets/button.h"
#include "ui/widgets/infinite_scroll.h"

namespace game::events {

using ProfileClicked = std::function<void(const std::string& playerId)>;

class PlayerPlaceView final : public UIBehaviour {
 public:
  void Init(const PlayerPlaceModel& model, const ProfileClicked& onProfileClicked);
  bool IsMyPlayer() const { return _isMyPlayer; }
  void Visit(Fields& fields) override;

 private:
  Ref<Label> _placeText;
  Ref<Label> _pointsText;
  Ref<Label> _nameText;
  Ref<Image> _backgroundImage;
  Ref<PlayerPortraitController> _portraitView;
  Ref<Image> _decorationImage;  // of the first three
  Color _ownColor;
  std::vector<Color> _placeColors;  // of the first three
  Color _backgroundColor1;          // of even places
  Color _backgroundColor2;
  bool _isMyPlayer = false;
};

class PlayerPlaceViewPool final : public BaseLocalPool<PlayerPlaceView> {};

class PlacesDelimiterView final : public UIBehaviour {
 public:
  void Init(const PlacesDelimiterModel& model);
  void Visit(Fields& fields) override { fields("_delimiterText", _delimiterText); }

 private:
  Ref<Label> _delimiterText;
};

class PlacesDelimiterViewPool final : public BaseLocalPool<PlacesDelimiterView> {};

class LeaderboardView final : public UIBehaviour {
 public:
  // An update leaves the list where the player has scrolled to.
  void Init(LeaderboardModel model, ProfileClicked onProfileClicked, bool isUpdate);
  void Dispose();
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnFrame() override;
  void OnDisable() override { _scrolling.Cancel(); }

 private:
  Task<> ShowRowsInTheirRoom();
  void ShowRowsInPlace();
  void ShowRows(int index, float height);
  Ref<RectTransform> OnAddItemToScroll(int index);
  void OnRemoveItemFromScroll(Ref<RectTransform> item);
  void GoTo(int index);
  void GoUp();
  void GoDown() { GoTo(MyPlayerIndex()); }
  int MyPlayerIndex() const { return _model.MyPlayerIndex.value_or(0); }

  Ref<InfiniteScrollRect> _infiniteScroll;
  Ref<PlayerPlaceViewPool> _placeViewPool;
  Ref<PlacesDelimiterViewPool> _delimiterViewPool;
  Ref<GameObject> _noParticipantsView;
  Ref<GameObject> _notEnoughPointsView;
  Ref<Label> _remainPointsText;
  Ref<PlayerPlaceView> _myPlayerPlaceTop;
  Ref<PlayerPlaceView> _myPlayerPlaceBottom;
  Ref<UIButton> _goToTopButton;
  Ref<GameObject> _myPlayerState;     // its look while it leads to the own row,
  Ref<GameObject> _myPlayerTopState;  // and while it leads to the first
  Ref<UIButton> _goToBottomButton;
  float _moveToElementDuration = 1;

  LeaderboardModel _model;
  ProfileClicked _onProfileClicked;
  LatestLoad _showing;
  LatestLoad _scrolling;
  bool _isAboveMyPlayer = false;  // the own row lies above what can be seen
};

}  // namespace game::events
