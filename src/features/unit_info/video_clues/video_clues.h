// Short pieces that show how to play a unit. Watching some of them to the end earns a reward, once.
#pragma once

#include <string>
#include <vector>

#include "meta/items/item.h"
#include "platform/assets/assets.h"
#include "platform/localisation/localized_text.h"
#include "platform/media/video_player.h"
#include "platform/tasks/latest_load.h"
#include "platform/tasks/one_at_a_time.h"
#include "platform/ui/canvas.h"
#include "platform/ui/image.h"
#include "ui/effects/animator_drivers.h"
#include "ui/items/currency_views.h"
#include "ui/visual/card_looks.h"
#include "ui/widgets/button.h"
#include "ui/widgets/paginator.h"

namespace game::unit_info {

class MetaVideoCluePopup final : public Component {
 public:
  Event<int> OnNewCluesCountUpdated;  // how many rewards can still be earned

  struct Clues {
    bool hasClues = false;
    int newCount = 0;
  };
  static Clues HasCluesForUnit(const std::string& unitId);

  void Initialize(std::string unitId);  // closes the popup of another unit
  void Show(int sortingOrder);
  void Hide(bool instant);
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnFrame() override;

 private:
  const std::vector<ClueResource>& Pages() const;
  const ClueResource& CurrentClue() const { return Pages()[static_cast<std::size_t>(_currentPage)]; }
  void ShowPage(int index);
  void ShowPrevious() { ShowPage(_currentPage - 1); }
  void ShowNext() { ShowPage(_currentPage + 1); }
  void ShowReward();
  Task<> LoadClip(std::string address);
  void Play();
  void StopPlayer();
  void OnPrepared();
  void OnVideoEnd();
  Task<> ClaimReward(std::string rewardId);
  void HideSmoothly() { Hide(false); }
  void OnHidden() { GetGameObject()->SetActive(false); }

  Ref<GameObject> _watchAndGetBubble;
  Ref<UICurrencyItem> _reward;
  Ref<LocalizedText> _title;
  Ref<LocalizedText> _description;
  Ref<VideoPlayer> _player;
  Ref<Image> _progress;
  Ref<UIButton> _playButton;
  Ref<UIButton> _previousButton;
  Ref<UIButton> _nextButton;
  Ref<Paginator> _paginator;
  Ref<PopupAnimationEvents> _popupAnimationEvents;
  std::vector<Ref<UIButton>> _closeButtons;

  std::string _unitId;
  int _currentPage = 0;
  AssetHandle<TextAsset> _clip;
  LatestLoad _load;
  OneAtATime _claim;
  Subscription _closeKey;
};

}  // namespace game::unit_info
