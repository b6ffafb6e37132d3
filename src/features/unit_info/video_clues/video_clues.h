// Short films that show how to play a unit. Watching some of them to the end earns a reward, once.
#pragma once

#include <string>
#include <vector>

#include "features/unit_info/video_clues/video_clue_page.h"
#include "platform/tasks/one_at_a_time.h"
#include "ui/effects/animator_drivers.h"
#include "ui/items/currency_views.h"
#include "ui/widgets/page_turner.h"

namespace game::unit_info {

class MetaVideoCluePopup final : public Component {
 public:
  Event<int> OnNewCluesCountUpdated;  // how many rewards can still be earned

  struct ClueCount {
    bool hasClues = false;
    int newCount = 0;
  };
  static ClueCount HasCluesForUnit(const std::string& unitId);

  void Initialize(std::string unitId);  // closes the popup of another unit
  void Show(int sortingOrder);
  void Hide(bool instant);
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  const std::vector<ClueResource>& Clues() const;
  const ClueResource& CurrentClue() const { return Clues()[static_cast<std::size_t>(_turner->Current())]; }
  void ShowPages(int first);
  void RemovePages();
  void OnTurned(int page);
  void ShowTexts();
  void ShowReward();
  void StopPlayers();
  void OnWatched();
  Task<> ClaimReward(std::string rewardId);
  void HideSmoothly() { Hide(false); }
  void OnHidden() { GetGameObject()->SetActive(false); }

  Ref<GameObject> _watchAndGetBubble;
  Ref<UICurrencyItem> _reward;
  Ref<LocalizedText> _description;
  Ref<MetaVideoCluePopupPage> _page;  // from which each is made
  Ref<RectTransform> _pagesLayout;
  Ref<PageTurner> _turner;
  Ref<PopupAnimationEvents> _popupAnimationEvents;
  std::vector<Ref<UIButton>> _closeButtons;

  std::string _unitId;
  std::vector<Ref<MetaVideoCluePopupPage>> _pages;
  OneAtATime _claim;
  Subscription _closeKey;
};

}  // namespace game::unit_info
