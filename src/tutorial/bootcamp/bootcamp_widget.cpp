/*
 * Shows the tutorial chapters as a list of signs, with a panel for the chosen chapter and a
 * knowledge base of hints. DescribeChapters works out the state of chapters and rewards from the
 * profile and the configs, and BootcampWidget::Show spreads the result over signs, panel and
 * hints. Clicks travel up as events from reward to sign or panel and on to the widget, which opens
 * the panel, collects a reward or starts a battle. Initialize has to fetch the config before Show
 * can run, and later changes of the profile lead to Show again.
 */
#include "tutorial/bootcamp/bootcamp_widget.h"

#include <algorithm>

#include "battle/input/standalone_input_controller.h"
#include "features/lobby/main_menu/main_menu_battle.h"
#include "framework/assets/view_loader.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "meta/server/follow_profile.h"
#include "meta/server/meta_server.h"
#include "platform/assets/asset_reference.h"
#include "platform/localisation/localisation.h"
#include "platform/scene/component_classes.h"
#include "platform/scene/template.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "services/guidance/tutorial_facade.h"
#include "tutorial/bootcamp/chapter_loading_screen.h"
#include "tutorial/ui/tutorial_ui_steps.h"
#include "ui/effects/popup_tween_animation.h"
#include "ui/items/item_facts.h"
#include "ui/items/reward_card.h"
#include "ui/windows/ui_object.h"
#include "ui/windows/ui_window.h"

namespace game::tutorial {
namespace {

const LoggerOf<BootcampWidget> s_log;

// Switches on the state at the index and switches off the others. Callers pass an enum's value, so
// the list must follow the enum's order. An index past the end switches all of them off.
void ShowOnly(const std::vector<Ref<GameObject>>& states, std::size_t index) {
  for (std::size_t i = 0; i < states.size(); ++i) states[i]->SetActive(i == index);
}

bool IsCollected(const protomodel::player::Profile& profile, const std::string& rewardId) {
  return std::ranges::count(profile.collectedOneTimeRewards, rewardId) > 0;
}

// The chapter's state decides first, and the profile's list is consulted only for a completed
// chapter. A locked chapter's reward is unavailable even if its id is in that list.
ChapterRewardState GetRewardState(const protomodel::player::Profile& profile, const std::string& rewardId,
                                  ChapterState state) {
  if (state == ChapterState::Locked) return ChapterRewardState::Unavailable;
  if (state == ChapterState::Current) return ChapterRewardState::NotReadyToCollect;
  return IsCollected(profile, rewardId) ? ChapterRewardState::Collected : ChapterRewardState::ReadyToCollect;
}

// Callers must be ready for null: a reward element then hides itself, and the panel treats the
// chapter as having nothing to collect.
std::shared_ptr<const Item> GetRewardItem(const std::string& rewardId, const protomodel::config::Config& config) {
  return FirstItemOf(config.oneTimeRewards.Get(rewardId).OrEmpty().reward);
}

}  // namespace

// The profile's next chapter divides the list. If it is 1 among three chapters, chapter 0 is
// completed, 1 is current and 2 is locked; if it is 3, all three are completed. Results keep the
// order of the config, so ChapterIndexInList is also the position in the returned list, and the
// widget relies on that.
std::vector<ChapterUIElementData> DescribeChapters(const TutorialsConfig& tutorials,
                                                   const protomodel::player::Profile& profile,
                                                   const protomodel::config::Config& config, bool hasNotification) {
  const int current = profile.clientInfo.OrEmpty().nextTutorialChapter;
  std::vector<ChapterUIElementData> chapters;
  for (int i = 0; i < std::ssize(tutorials.Chapters); ++i) {
    const auto& scenario = tutorials.Chapters[static_cast<std::size_t>(i)];
    const auto state = i == current  ? ChapterState::Current
                       : i < current ? ChapterState::Completed
                                     : ChapterState::Locked;
    chapters.push_back({i, state, GetRewardState(profile, scenario->RewardId, state),
                        GetRewardItem(scenario->RewardId, config), scenario,
                        state == ChapterState::Current && hasNotification});
  }
  return chapters;
}

// Reward

void ChapterRewardUIElement::OnWake() { _collectButton->Clicked.PassTo(this, RewardClicked); }

void ChapterRewardUIElement::Set(const std::shared_ptr<const Item>& item, ChapterRewardState state) const {
  // Without an item the whole element is hidden, and the card keeps what it had.
  GetGameObject()->SetActive(item != nullptr);
  if (!item) return;
  _card->Initialize(item);
  ShowOnly(_states, static_cast<std::size_t>(state));
}

void ChapterRewardUIElement::Visit(Fields& fields) {
  fields("_card", _card);
  fields("_states", _states);
  fields("_collectButton", _collectButton);
}

// Sign

void ChapterUIElement::OnWake() {
  _button->Clicked.PassTo(this, OnClick);
  _reward->RewardClicked.PassTo(this, OnRewardClick);
}

void ChapterUIElement::Setup(const ChapterUIElementData& data) const {
  for (const auto& number : _numbers) number->SetText(std::to_string(data.ChapterIndexInList + 1));
  _name->SetText(GetLocalizationWithCheck(data.Scenario->ChapterName));
  ShowOnly(_states, static_cast<std::size_t>(data.ChapterState));
  _notificationSign->SetActive(data.HasNotification);
  // Tutorials point at the chapter that comes next, and at a reward that waits.
  const bool isFirst = data.ChapterIndexInList == 0;
  // Chapters after the first share the second id. At most one chapter is current, so no two signs
  // carry a chapter id at once.
  const auto next = isFirst ? UIElementId::BootCamp_Chapter1 : UIElementId::BootCamp_Chapter2;
  // Slot 0 belongs to the chapter and slot 1 to its reward. at() throws if fewer than two are set.
  // None takes back an id given by an earlier Setup.
  _elements.at(0)->UpdateId(data.ChapterState == ChapterState::Current ? next : UIElementId::None);
  const bool isRewardReady = data.ChapterRewardState == ChapterRewardState::ReadyToCollect;
  _elements.at(1)->UpdateId(isRewardReady ? UIElementId::BootCamp_Reward1 : UIElementId::None);
  _reward->Set(data.RewardItem, data.ChapterRewardState);
}

void ChapterUIElement::Visit(Fields& fields) {
  fields("_button", _button);
  fields("_states", _states);
  fields("_numbers", _numbers);
  fields("_name", _name);
  fields("_notificationSign", _notificationSign);
  fields("_reward", _reward);
  fields("_elements", _elements);
}

// Panel

void ChapterInfo::OnWake() {
  _back->Clicked.Subscribe(this, &ChapterInfo::Close);
  _backgroundButton->Clicked.Subscribe(this, &ChapterInfo::Close);
  // Play and replay raise the same event, which names no chapter. RunGame takes it from Data(), so
  // the panel must have been set up before.
  _playButton->Clicked.PassTo(this, RunClick);
  _replayButton->Clicked.PassTo(this, RunClick);
  _collectButton->Clicked.PassTo(this, CollectRewardClick);
  _reward->RewardClicked.PassTo(this, CollectRewardClick);
}

void ChapterInfo::SetupChapterData(const ChapterUIElementData& data) {
  _data = data;
  const bool isCompleted = data.ChapterState == ChapterState::Completed;
  // A chapter without a reward item counts as collected, so once completed it offers a replay and
  // no collect button.
  const bool isCollected = data.ChapterRewardState == ChapterRewardState::Collected || !data.RewardItem;
  // One of the four buttons is on at a time: unavailable for a locked chapter, play for the
  // current one, and collect or replay for a completed one.
  _unavailableButton->GetGameObject()->SetActive(data.ChapterState == ChapterState::Locked);
  _playButton->GetGameObject()->SetActive(data.ChapterState == ChapterState::Current);
  _collectButton->GetGameObject()->SetActive(isCompleted && !isCollected);
  _replayButton->GetGameObject()->SetActive(isCompleted && isCollected);
  _reward->Set(data.RewardItem, data.ChapterRewardState);
  _chapterNumber->SetText(TranslateWith("Tutorial/CHAPTER_NUMBER", data.ChapterIndexInList + 1));
  _chapterName->SetText(GetLocalizationWithCheck(data.Scenario->ChapterName));
  _description->SetText(GetLocalizationWithCheck(data.Scenario->Description));
}

Task<> ChapterInfo::Show() {
  const auto load = _pictureLoad.Begin(DestroyToken());
  _picture = AssetReference<Sprite>(_data.Scenario->Image);
  const auto picture = _picture.Load();
  const auto sprite = co_await picture;
  // A cancelled load leaves before it touches the image or opens the panel.
  if (load.IsCancelled()) co_return;
  _chapterImage->SetSprite(sprite);
  GetGameObject()->SetActive(true);
  co_await NextFrame(load);
  co_await _animationEvents->Show(false);
}

Task<> ChapterInfo::Hide() {
  // The panel is switched off only after the animation, and until then IsContentShown still
  // reports it as shown.
  co_await _animationEvents->Hide(false);
  GetGameObject()->SetActive(false);
}

void ChapterInfo::Visit(Fields& fields) {
  fields("_chapterNumber", _chapterNumber);
  fields("_chapterName", _chapterName);
  fields("_description", _description);
  fields("_chapterImage", _chapterImage);
  fields("_animationEvents", _animationEvents, ".");
  fields("_back", _back);
  fields("_backgroundButton", _backgroundButton);
  fields("_unavailableButton", _unavailableButton);
  fields("_playButton", _playButton);
  fields("_collectButton", _collectButton);
  fields("_replayButton", _replayButton);
  fields("_reward", _reward);
}

// Bootcamp

void BootcampWidget::OnWake() {
  _chapterInfo->CollectRewardClick.Subscribe(this, &BootcampWidget::CollectShownReward);
  _chapterInfo->RunClick.Subscribe(this, &BootcampWidget::RunShownChapter);
  _knowledgeBaseWidget->Clicked.Subscribe(this, &BootcampWidget::OpenKnowledgeBase);
  _knowledgeBaseWindow->CloseClicked.Subscribe(this, &BootcampWidget::CloseKnowledgeBaseWindow);
}

// A chapter may be completed, and its reward taken, on another device.
void BootcampWidget::OnEnable() {
  _onProfile = FollowProfile(this, [this] {
    // The profile can change before Initialize has fetched the config, which Show dereferences.
    if (_config) Show();
  });
}

Task<> BootcampWidget::Initialize(std::shared_ptr<protomodel::player::Profile>, team_hub::BattlesManagerModel model) {
  _model = std::move(model);
  _config = co_await GlobalServices::Get<TutorialConfigProvider>()->GetConfig();
  // No real count is -1, so the next Show loads the hints again even if their number is the same.
  _unlockedHintsCount = -1;  // The language may be another one.
  // A reveal, a battle or an invitation has led away from them.
  _chapterInfo->GetGameObject()->SetActive(false);
  _knowledgeBaseWindow->GetGameObject()->SetActive(false);
  Show();
}

// Brings signs, hints and an already filled panel in line with the profile. It can be called any
// number of times.
void BootcampWidget::Show() {
  _data = DescribeChapters(*_config, *MetaServer::Profile(), *MetaServer::Config(), HasNotifications());
  // The old subscriptions go before the signs are wired again, or one click would be answered once
  // for each earlier Show.
  _clicks.clear();
  // Signs are made once and used again: with three chapters the first call makes three and the
  // next makes none.
  while (_chapters.size() < _data.size()) {
    _chapters.push_back(Instantiate(_chapter, _chaptersList));
    _chapters.back()->GetGameObject()->SetActive(true);
  }
  std::vector<std::string> pages;
  int unlockedHintsCount = 0;
  for (const auto& data : _data) {
    const auto index = data.ChapterIndexInList;
    const auto& chapter = _chapters[static_cast<std::size_t>(index)];
    chapter->Setup(data);
    // The handlers keep the index and not the data, because each Show replaces _data.
    _clicks.push_back(chapter->OnClick.Subscribe([this, index] { OnChapterClicked(index).Forget(); }));
    _clicks.push_back(chapter->OnRewardClick.Subscribe([this, index] { CollectReward(index).Forget(); }));
    // Pages are gathered from all chapters, but only those of completed ones are counted. With 3,
    // 2 and 4 hints and only the first chapter completed, there are 9 pages and a count of 3.
    // Completed chapters come first, so the counted pages stand at the front.
    const auto& own = data.Scenario->GetUnlockedHintTemplates(input::StandaloneInputController::IsEnabled());
    pages.insert(pages.end(), own.begin(), own.end());
    if (data.ChapterState == ChapterState::Completed) unlockedHintsCount += static_cast<int>(own.size());
  }
  // The exchange stores the new count and yields the old one. The pages are handed over only when
  // the two differ.
  if (std::exchange(_unlockedHintsCount, unlockedHintsCount) != unlockedHintsCount)
    _knowledgeBaseWindow->LoadHints(std::move(pages), _unlockedHintsCount);
  UpdateKnowledgeBaseWidget();
  // Scenario is null until a chapter has been chosen. After that the panel is refreshed too, so
  // its collect button gives way to replay once the reward is in the profile.
  if (const auto& shown = _chapterInfo->Data(); shown.Scenario)
    _chapterInfo->SetupChapterData(_data.at(static_cast<std::size_t>(shown.ChapterIndexInList)));
}

Task<> BootcampWidget::OnChapterClicked(int index) {
  try {
    // A reference into _data, which Show replaces. It must not be used after the wait below; the
    // panel has its own copy by then.
    auto& data = _data.at(static_cast<std::size_t>(index));
    if (data.ChapterState == ChapterState::Current) {
      // The chapter is noted as opened before HasNotifications is asked for the value to raise.
      lobby::MetaWidget::SetLastOpenedChapter(index);
      NotificationStatusUpdate.Raise(HasNotifications());
      data.HasNotification = false;
      _chapters.at(static_cast<std::size_t>(index))->Setup(data);
    }
    _chapterInfo->SetupChapterData(data);
    co_await _chapterInfo->Show();
  } catch (...) {
    // The click handler forgets this task, so other errors are logged here and not passed on.
    if (!IsCausedByCancellation(std::current_exception()))  // the player has gone on
      s_log.Error(std::current_exception(), "Error while loading chapter info");
  }
}

// Whether the reward was given is what the profile says afterwards.
Task<> BootcampWidget::CollectReward(int index) {
  // The turn is held until the task ends, so further clicks during the request do nothing.
  const auto turn = _collection.TryEnter();
  if (!turn) co_return;
  // A copy, because a change of the profile during the wait can run Show and replace _data.
  const auto data = _data.at(static_cast<std::size_t>(index));
  if (data.ChapterRewardState != ChapterRewardState::ReadyToCollect || !_model.OnRewardCollected) co_return;
  const Ref<BootcampWidget> self(this);  // The window may be unloaded meanwhile.
  co_await _model.OnRewardCollected(data.Scenario->RewardId, data.RewardItem);
  if (self) Show();
}

// A reward that is still on its way holds up no battle.
Task<> BootcampWidget::RunGame() {
  const auto turn = _start.TryEnter();
  if (!turn) co_return;
  // Also a copy, so that the panel may be set up for another chapter while the scenario loads.
  const auto data = _chapterInfo->Data();
  co_await GlobalServices::Get<ITutorialScenarioLoader>()->LoadScenario(data.Scenario, data.ChapterIndexInList, false);
}

void BootcampWidget::OpenKnowledgeBase() { _knowledgeBaseWindow->GetGameObject()->SetActive(true); }

void BootcampWidget::CloseKnowledgeBaseWindow() {
  // Pages may have been opened since the last update, so the mark for unopened ones is worked out
  // again.
  UpdateKnowledgeBaseWidget();
  _knowledgeBaseWindow->GetGameObject()->SetActive(false);
}

void BootcampWidget::UpdateKnowledgeBaseWidget() {
  _knowledgeBaseWidget->SetData(OpenedInfopanelSave::HasAnyUnopened(_unlockedHintsCount), _unlockedHintsCount);
}

// Closes one layer per call, the chapter panel before the knowledge base. False means that nothing
// was open, so the caller can tell that the step back was not used up here.
Task<bool> BootcampWidget::TryHideContent() {
  if (_chapterInfo->GetGameObject()->IsActive()) {
    co_await _chapterInfo->Hide();
    co_return true;
  }
  if (!_knowledgeBaseWindow->GetGameObject()->IsActive()) co_return false;
  CloseKnowledgeBaseWindow();
  co_return true;
}

bool BootcampWidget::HasNotifications() const { return lobby::MetaWidget::HasNotification(); }

bool BootcampWidget::IsContentShown() const {
  return _chapterInfo->GetGameObject()->IsActive() || _knowledgeBaseWindow->GetGameObject()->IsActive();
}

void BootcampWidget::Visit(Fields& fields) {
  fields("_chapterInfo", _chapterInfo);
  fields("_chapter", _chapter);
  fields("_chaptersList", _chaptersList);
  fields("_knowledgeBaseWindow", _knowledgeBaseWindow);
  fields("_knowledgeBaseWidget", _knowledgeBaseWidget);
}

void RegisterBootcamp(ContainerBuilder& builder) {
  // A new component class of the bootcamp has to join this list for ComponentClasses to know it.
  ComponentClasses::Register<BootcampWidget, ChapterInfo, ChapterUIElement, ChapterRewardUIElement, KnowledgeBaseWidget,
                             KnowledgeBaseWindow, KnowledgeBaseSelectorLine, ChapterLoadingScreen,
                             ChapterLoadingScreenObjective>();
  RegisterViewLoader<ChapterLoadingScreen, battle::IChapterLoadingScreen>(builder, "Tutorial/LoadingScreen");
}

}  // namespace game::tutorial
