// The pages of daily and of weekly quests, which the battle pass's window shows.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "features/quests/quest_row.h"
#include "platform/core/date_time.h"
#include "platform/tasks/one_at_a_time.h"
#include "platform/ui/scroll_view.h"
#include "ui/widgets/button.h"

namespace game::quests {

// A crate that is earned with a number of daily quests, behind a lamp for each quest since the crate before.
class ChestSlot final : public Component {
 public:
  void Init(int rewardIndex);
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override { _collectButton->ClickedAsync.Subscribe(this, &ChestSlot::CollectChest); }

 private:
  Task<> CollectChest();

  Ref<UIButton> _collectButton;
  Ref<MetaItemImage> _picture;
  Ref<Label> _amount;
  Ref<GameObject> _readyCollectState;
  Ref<GameObject> _collectedState;
  std::vector<Ref<GameObject>> _progressBlocks;
  Color _filled;
  Color _latest;  // of the latest reward taken
  Color _empty;
  int _rewardIndex = 0;
};

class UIBattlePassDailyQuestsWidget final : public Component {
 public:
  Event<const std::string&> SkipQuestClicked;  // with the quest's id

  void SetAdEnabled(bool isEnabled) { _adEnabled = isEnabled; }
  // With an ad unless the subscription pays for it.
  Task<> SkipQuestClickAsync(std::string dailyQuestId, bool adsFree);
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnEnable() override;
  void OnDisable() override;
  void OnFrame() override;

 private:
  void UpdateScreen();
  QuestRowModel ModelOf(const std::string& id);
  Task<> Collect(std::string id);
  Task<> CheckRefresh();
  Task<bool> WatchAdToSkip(std::string dailyQuestId);
  void ShowTimer(int seconds);

  Ref<Transform> _dailyQuestsContent;
  Ref<GameObject> _chestBar;
  Ref<GameObject> _emptyNote;
  Ref<ScrollView> _scrollRect;
  Ref<QuestRowPool> _questItemLocalPool;
  std::vector<Ref<ChestSlot>> _chests;
  Ref<Label> _timerText;
  Ref<Label> _progressText;
  float _updateTime = 10;  // seconds between two looks whether the day is over
  float _timeForUpdate = 0;
  std::int64_t _day = 0;  // whose quests are shown
  bool _adEnabled = false;
  std::vector<Ref<QuestRow>> _rows;
  OneAtATime _refresh;
  OneAtATime _skip;
  Subscription _onProfile;
};

// The heading of a week that isn't open yet.
class WeekHeading final : public Component {
 public:
  void Show(int week, DateTime unlocksAt);
  void Visit(Fields& fields) override;

 protected:
  void OnFrame() override;

 private:
  void ShowTimer();

  Ref<Label> _text;
  Ref<Label> _timer;
  DateTime _unlocksAt;
};

class WeekHeadingPool final : public BaseLocalPool<WeekHeading> {};

class UIBattlePassWeeklyQuestWidget final : public Component {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnEnable() override;
  void OnDisable() override;
  void OnFrame() override;

 private:
  void UpdateScreen();
  void AddWeeks();
  void AddQuest(int week, const std::string& questId, bool isOpen);
  Task<> Collect(int week, std::string questId);

  Ref<Transform> _weeklyQuestsContent;
  Ref<GameObject> _emptyNote;
  Ref<ScrollView> _scrollRect;
  Ref<QuestRowPool> _questItemLocalPool;
  Ref<WeekHeadingPool> _questSeparatorLocalPool;
  std::vector<Ref<QuestRow>> _rows;
  std::vector<Ref<WeekHeading>> _headings;
  std::ptrdiff_t _openWeeks = 0;
  std::string _season;  // whose quests are shown
  Subscription _onProfile;
};

}  // namespace game::quests
