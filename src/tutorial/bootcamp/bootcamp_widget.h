// The tutorial's chapters as a row of signs, in the window of the battle modes.
#pragma once

#include <memory>
#include <vector>

#include "features/team_hub/modes/battles_manager_model.h"
#include "platform/assets/asset_reference.h"
#include "platform/core/subscription.h"
#include "platform/graphics/sprite.h"
#include "platform/tasks/latest_load.h"
#include "platform/tasks/one_at_a_time.h"
#include "services/guidance/tutorials_config.h"
#include "tutorial/bootcamp/knowledge_base.h"

namespace game {
class ContainerBuilder;
class Image;
class PopupTweenAnimation;
class UIObject;
class UIRewardCard;
}  // namespace game

namespace game::tutorial {

enum class ChapterState : std::uint8_t { Locked, Current, Completed };
enum class ChapterRewardState : std::uint8_t { Unavailable, NotReadyToCollect, ReadyToCollect, Collected };

struct ChapterUIElementData {
  int ChapterIndexInList = 0;
  tutorial::ChapterState ChapterState{};
  tutorial::ChapterRewardState ChapterRewardState{};
  std::shared_ptr<const Item> RewardItem;  // may be null
  Ref<TutorialScenario> Scenario;
  bool HasNotification = false;
};

// Where the player stands with each chapter and its reward.
std::vector<ChapterUIElementData> DescribeChapters(const TutorialsConfig& tutorials,
                                                   const protomodel::player::Profile& profile,
                                                   const protomodel::config::Config& config, bool hasNotification);

// A chapter's reward. It can be clicked only when it is ready.
class ChapterRewardUIElement final : public Component {
 public:
  Event<> RewardClicked;
  void Set(const std::shared_ptr<const Item>& item, ChapterRewardState state) const;
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  Ref<UIRewardCard> _card;
  std::vector<Ref<GameObject>> _states;  // in the order of their enumeration
  Ref<UIButton> _collectButton;
};

class ChapterUIElement final : public Component {
 public:
  Event<> OnClick;
  Event<> OnRewardClick;
  void Setup(const ChapterUIElementData& data) const;
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  Ref<UIButton> _button;
  std::vector<Ref<GameObject>> _states;
  std::vector<Ref<Label>> _numbers;
  Ref<Label> _name;
  Ref<GameObject> _notificationSign;
  Ref<ChapterRewardUIElement> _reward;
  std::vector<Ref<UIObject>> _elements;  // the whole sign, and the reward's button
};

// The description of a chapter, with the one thing that can be done: play it, take its reward, or play it again.
class ChapterInfo final : public Component {
 public:
  Event<> CollectRewardClick;
  Event<> RunClick;

  void SetupChapterData(const ChapterUIElementData& data);
  const ChapterUIElementData& Data() const { return _data; }
  Task<> Show();
  Task<> Hide();
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void Close() { Hide().Forget(); }

  Ref<Label> _chapterNumber;
  Ref<Label> _chapterName;
  Ref<Label> _description;
  Ref<Image> _chapterImage;
  Ref<PopupTweenAnimation> _animationEvents;
  Ref<UIBackButton> _back;
  Ref<UIButton> _backgroundButton;
  Ref<UIButton> _unavailableButton;
  Ref<UIButton> _playButton;
  Ref<UIButton> _collectButton;
  Ref<UIButton> _replayButton;
  Ref<ChapterRewardUIElement> _reward;
  ChapterUIElementData _data;
  AssetReference<Sprite> _picture;
  LatestLoad _pictureLoad;
};

class BootcampWidget final : public Component, public Implements<team_hub::IBootcampWidget> {
 public:
  Task<> Initialize(std::shared_ptr<protomodel::player::Profile> profile, team_hub::BattlesManagerModel model) override;
  Task<bool> TryHideContent() override;
  bool HasNotifications() const override;
  bool IsContentShown() const override;

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnEnable() override;
  void OnDisable() override { _onProfile.End(); }

 private:
  void Show();
  Task<> OnChapterClicked(int index);
  Task<> CollectReward(int index);
  Task<> RunGame();
  void CollectShownReward() { CollectReward(_chapterInfo->Data().ChapterIndexInList).Forget(); }
  void RunShownChapter() { RunGame().Forget(); }
  void OpenKnowledgeBase();
  void CloseKnowledgeBaseWindow();
  void UpdateKnowledgeBaseWidget();

  Ref<ChapterInfo> _chapterInfo;
  Ref<ChapterUIElement> _chapter;  // a template
  Ref<Transform> _chaptersList;
  Ref<KnowledgeBaseWindow> _knowledgeBaseWindow;
  Ref<KnowledgeBaseWidget> _knowledgeBaseWidget;

  Ref<TutorialsConfig> _config;
  team_hub::BattlesManagerModel _model;
  std::vector<ChapterUIElementData> _data;
  std::vector<Ref<ChapterUIElement>> _chapters;
  std::vector<Subscription> _clicks;
  Subscription _onProfile;
  int _unlockedHintsCount = 0;
  OneAtATime _collection;
  OneAtATime _start;
};

// Registers the loading screen of the chapters as well.
void RegisterBootcamp(ContainerBuilder& builder);

}  // namespace game::tutorial
