// The page of a gacha: crates for currency, of which every so many is sure to hold the best.
#pragma once

#include "features/events/window/event_page.h"
#include "features/purchases/plates.h"
#include "meta/items/item.h"
#include "platform/ui/label.h"
#include "ui/routes/reward_states.h"
#include "ui/widgets/button.h"
#include "ui/widgets/progress_bars.h"

namespace game::events {

struct GachaEventSubScreenModel final : EventWindowSubScreenModelBase {};

class GachaSubScreen final : public EventPage<GachaEventSubScreenModel> {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnLateFrame() override;

 private:
  void Fill(bool isUpdate) override;
  Task<> OpenSingleLootbox() { return Open(1); }
  Task<> OpenMultiplyLootbox();
  Task<> Open(int amount);
  Task<> ShowRareUnit();
  Task<> ShowRules();

  Ref<Label> _title;
  Ref<Label> _description;
  Ref<Label> _descriptionSecond;
  Ref<purchases::TimerPlate> _timer;
  Ref<EventPicture> _image;
  int _modificatorSize = 0;  // of the letter x before the number of crates
  Ref<UIButton> _openLootbox;
  Ref<UIButton> _openMultiplyLootbox;
  Ref<Label> _openLootboxPrice;
  Ref<Label> _openMultiplyLootboxPrice;
  Ref<Label> _openMultiplyLootboxCount;
  std::vector<Ref<Image>> _currencyImages;
  Ref<Label> _guaranteedRewardCounter;
  Ref<ProgressBar> _progressSlider;
  Ref<UIButton> _inGameRulesButton;
  Ref<UIButton> _showUnitDemoButton;

  std::shared_ptr<const protomodel::events::GachaConfig> _gachaConfig;
  std::string _rareUnitId;
};

class GachaPurchaser final : public Object {
 public:
  GachaPurchaser(GetProfile getProfile, std::shared_ptr<IRewardStateResolver> rewardStateResolver)
      : _getProfile(std::move(getProfile)), _rewardStateResolver(std::move(rewardStateResolver)) {}

  // Gives the reveal of what was won; None when nothing was bought. Players with too little are led to the bank.
  Task<InstructionPtr> Purchase(std::shared_ptr<const protomodel::events::GachaConfig> gachaConfig, int amount);

 private:
  InstructionPtr ShowRewards(const protomodel::events::GachaConfig& gachaConfig, int progress,
                             const std::vector<Items>& openings) const;

  const GetProfile _getProfile;
  const std::shared_ptr<IRewardStateResolver> _rewardStateResolver;
};

}  // namespace game::events
