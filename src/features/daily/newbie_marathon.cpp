// The marathon of new players: a day more opens every day, with quests and a reward for all of them.
#include <algorithm>

#include "features/daily/daily.h"
#include "features/quests/quest_row.h"
#include "framework/controllers_tree/controller_registration.h"
#include "framework/localisation/localized_time.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "meta/rules/lists.h"
#include "meta/rules/marathon.h"
#include "meta/server/follow_profile.h"
#include "meta/server/meta_server.h"
#include "platform/core/date_time.h"
#include "platform/localisation/localisation.h"
#include "platform/scene/component_classes.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/clock.h"
#include "protomodel/config/config.h"
#include "protomodel/events/marathon.proto.h"
#include "protomodel/player/profile.h"
#include "protomodel/quest/need_config.h"
#include "protomodel/quest/quest_step_progression.h"
#include "ui/features/controlled_features_ui_element.h"
#include "ui/items/item_facts.h"
#include "ui/items/reward_slot.h"
#include "ui/items/tooltip_extensions.h"
#include "ui/routes/progress_states.h"
#include "ui/screens/screen_events.h"
#include "ui/states/window_state.h"
#include "ui/windows/light_window.h"
#include "ui/windows/ui_input_controller.h"

namespace game::daily {
namespace {

using protomodel::events::MarathonDay;

// Shows the marathon's days with their quests and rewards, and sends the player's claims to the
// server. The profile holds the progress and the config the texts, needs and number of days; the
// window keeps just the selected day and the day it was last drawn for. Its state prepares it and
// answers its two collect events with server calls, and a change of the profile then redraws the
// window. The menu banner follows the same profile on its own and hides itself when the marathon
// has nothing to offer.
class NewbieMarathonUIWindow;
const LoggerOf<NewbieMarathonUIWindow> s_log;

// Worked out anew at each call, so the answer can change while the window is open. UpdateTimer
// compares it with _today to notice that.
int CurrentDay() { return Quests::Marathon::CalculateDayNumber(*MetaServer::Profile(), *MetaServer::Config()); }

// The order of the checks matters. A collected day stays collected whatever its quests say, and a
// day without quests must be caught before the sizes are compared, as 0 == 0 would make it ready.
// With 3 quests, 2 rewarded ones give Available and 3 give Ready.
RewardStates GetRewardState(const MarathonDay& day) {
  if (day.completed) return RewardStates::Collected;
  if (day.quests.empty()) return RewardStates::Available;  // The marathon has been taken back.
  return day.quests.size() == day.rewardedQuests.size() ? RewardStates::Ready : RewardStates::Available;
}

class MarathonDaySelector final : public Component {
 public:
  Event<int> Clicked;

  // Stores the day for Click as well as drawing it, so a selector reports the day it showed last.
  void Show(int day, bool isSelected, const MarathonDay& model) {
    _day = day;
    _dayText->SetText(TranslateWith("DailyLoginReward/DAY_NUMBER", day));
    _selectedState->SetActive(isSelected);
    _completedState->SetActive(model.completed);
    // A completed day is not shown as locked even if the present day number lies before it.
    // Otherwise day 4 is locked on day 3 and open from day 4 on.
    _lockedState->SetActive(!model.completed && CurrentDay() < day);
    _notificator->SetValue(Quests::Marathon::GetReadyToTakeRewardQuestCountForDay(*MetaServer::Profile(), day));
  }
  void Visit(Fields& fields) override {
    fields("_button", _button, ".");
    fields("_dayText", _dayText);
    fields("_selectedState", _selectedState);
    fields("_completedState", _completedState);
    fields("_lockedState", _lockedState);
    fields("_notificator", _notificator);
  }

 protected:
  void OnWake() override { _button->Clicked.Subscribe(this, &MarathonDaySelector::Click); }

 private:
  void Click() { Clicked.Raise(_day); }

  Ref<UIButton> _button;
  Ref<Label> _dayText;
  Ref<GameObject> _selectedState;
  Ref<GameObject> _completedState;
  Ref<GameObject> _lockedState;
  Ref<UINumericNotificator> _notificator;
  int _day = 0;
};

// The road along the days, lit as far as the player has come.
class MarathonPathView final : public Component {
 public:
  void SetDay(int day) {
    // On day 3 the elements 0, 1 and 2 are lit. A day past the end lights them all, and zero or
    // less lights none.
    for (int i = 0; i < std::ssize(_pathElements); ++i) SetVisible(_pathElements[i], i < day);
  }
  void Visit(Fields& fields) override { fields("_pathElements", _pathElements); }

 private:
  std::vector<Ref<GameObject>> _pathElements;  // one a day
};

class NewbieMarathonUIWindow final : public LightUIWindow<NewbieMarathonUIWindow>,
                                     public Implements<IUIWindowInputSwitchTab> {
 public:
  // Carries the selected day. The state's handler returns a task, which goes back through
  // CollectDay to the button that was clicked.
  AsyncEvent<int> CollectDayReward;
  // Carries the day and the quest id, since the server call needs both.
  AsyncEvent<int, std::string> CollectQuestReward;

  // The last open day that isn't done with, or else the present one.
  void Initialize() {
    const auto profile = MetaServer::Profile();
    const int current = CurrentDay();
    // Days count from 1, so 0 can stand for "none found" until the loop is over.
    _selectedDay = 0;
    // Taking the maximum makes the result independent of the order of the entries. On day 4, with
    // days 1, 2 and 4 completed, day 3 is selected; day 5 is passed over because it hasn't opened.
    for (const auto& [day, model] : profile->marathon.OrEmpty().days)
      if (!model->completed && day <= current) _selectedDay = std::max(_selectedDay, day);
    // Reached when the open days are all completed or there are none. Day 9 of a marathon of 7
    // becomes 7, and a day below 1 becomes 1. The inner maximum keeps the upper bound from falling
    // below the lower one when the profile has no days, which std::clamp doesn't allow.
    if (_selectedDay == 0) _selectedDay = std::clamp(current, 1, std::max(DayCount(), 1));
    Refresh();
  }

  // Redraws everything from the profile and leaves the selection alone, so it can follow a click,
  // a profile change or the start of a new day. It sets _today, without which UpdateTimer would
  // call it again at each check.
  void Refresh() {
    _today = CurrentDay();
    const auto profile = MetaServer::Profile();
    const auto& days = profile->marathon.OrEmpty().days;
    for (std::size_t i = 0; i < _daySelectors.size(); ++i) {
      // The selectors stand in the order of the days: index 0 is day 1. A day that the profile
      // doesn't have gets its selector hidden.
      const int day = static_cast<int>(i) + 1;
      SetVisible(_daySelectors[i], days.Find(day) != nullptr);
      if (days.Find(day)) _daySelectors[i]->Show(day, day == _selectedDay, days.Get(day).OrEmpty());
    }
    if (DayCount() > std::ssize(_daySelectors)) s_log.Error("No selector for day {0}", _daySelectors.size() + 1);
    ShowDay(days.Get(_selectedDay).OrEmpty());
    _marathonPathView->SetDay(_today);
  }

  // Goes to the next day and from the last back to the first: of 7 days, 3 leads to 3 % 7 + 1 = 4
  // and 7 to 7 % 7 + 1 = 1. The maximum avoids a division by zero without days, when the result is
  // 1. Days that are still locked are visited too.
  void SwitchTab() override { SwitchDay(_selectedDay % std::max(DayCount(), 1) + 1); }
  void Visit(Fields& fields) override {
    UIWindow::Visit(fields);
    fields("_daySelectors", _daySelectors);
    fields("_questViews", _questViews);
    fields("_dayTitle", _dayTitle);
    fields("_rewardView", _rewardView);
    fields("_collectButton", _collectButton);
    fields("_timerContainer", _timerContainer);
    fields("_timer", _timer, "_timerContainer/");
    fields("_marathonPathView", _marathonPathView);
    fields("_rulesButton", _rulesButton);
  }

 protected:
  void OnAwake() override {
    for (const auto& selector : _daySelectors) selector->Clicked.Subscribe(this, &NewbieMarathonUIWindow::SwitchDay);
    _rewardView->TakeClicked.Subscribe(this, &NewbieMarathonUIWindow::CollectDay);
    _collectButton->ClickedAsync.Subscribe(this, &NewbieMarathonUIWindow::CollectDay);
    _rulesButton->Clicked.Subscribe(this, &NewbieMarathonUIWindow::OpenRulesWindow);
    _onProfile = FollowProfile(this, [this] {
      // Changes that come while no state uses the window are passed over. Prepare calls
      // Initialize, which reads the profile afresh.
      if (!IsUsedInState()) return;
      const auto profile = MetaServer::Profile();
      // A selected day that still exists is kept, so collecting a reward doesn't move the player
      // to another day. If it is gone, Initialize chooses again.
      profile->marathon.OrEmpty().days.Find(_selectedDay) ? Refresh() : Initialize();  // A release may take days away.
    });
  }
  void OnUpdate() override {
    // The countdown doesn't need each frame. A new day is noticed by the same check, at most ten
    // frames late.
    if (GameTime::FrameCount() % 10 == 0) UpdateTimer();
  }

 private:
  static int DayCount() { return static_cast<int>(MetaServer::Profile()->marathon.OrEmpty().days.size()); }

  void SwitchDay(int day) {
    _selectedDay = day;
    Refresh();
  }
  Task<> CollectDay() { return CollectDayReward.Raise(_selectedDay); }

  // Takes the progress from the argument but the title and the reward from _selectedDay, so the
  // caller must pass the model of the selected day. A day missing from the profile comes as an
  // empty model and hides all quest rows.
  void ShowDay(const MarathonDay& day) {
    const auto config = MetaServer::Config();
    const auto& dayConfig = config->marathonDays.Get(_selectedDay).OrEmpty();
    _dayTitle->SetText(TranslateWith("DailyLoginReward/DAY_NUMBER", _selectedDay));
    if (day.quests.size() > _questViews.size())
      s_log.Error("More than {0} quests accepted. This behaviour is not supported.", _questViews.size());
    // Quests and rows are walked together. Rows left over after the last quest are hidden, and
    // quests beyond the last row aren't shown, which the error above reports.
    auto quest = day.quests.begin();
    for (const auto& view : _questViews) {
      const bool isUsed = quest != day.quests.end();
      SetVisible(view, isUsed);
      // The iterator moves on after its key has been read, and just for a used row, so it doesn't
      // pass the end.
      if (isUsed) view->Show(ModelOf(day, (quest++)->first));
    }

    const auto reward = FirstItemOf(dayConfig.reward);
    if (!reward) s_log.Error("Incorrect reward for day {0}", _selectedDay);
    _rewardView->SetItem(reward);
    const auto state = GetRewardState(day);
    // Without a reward in the config the slot is given no item and its state isn't set.
    if (reward) _rewardView->SetState(state);
    SetVisible(_collectButton, state == RewardStates::Ready);
  }

  // The id must be a key of the day's quests, because the progression is dereferenced without a
  // check; ShowDay takes it from there. A quest or step missing from the config is replaced by an
  // empty one, so the row is still drawn.
  quests::QuestRowModel ModelOf(const MarathonDay& day, const std::string& questId) {
    using State = quests::QuestRowState;
    const auto config = MetaServer::Config();
    const auto& progression = *day.quests.At(questId);
    const auto& quest = config->quests.Get(questId).OrEmpty();
    if (quest.id.empty()) s_log.Error("Quest {0} not found in config", questId);
    if (!config->marathonDays.Get(_selectedDay).OrEmpty().questIdsRewards.Find(questId))
      s_log.Error("Reward for newbie quest {0} not found. It happens if quest is not a part of newbie marathon.",
                  questId);
    // The row shows the first step. A quest without steps gets an empty step id, and its progress
    // is 0.
    const bool hasStep = !progression.steps.empty();
    const std::string stepId = hasStep ? progression.steps.begin()->first : std::string();
    const auto& step = config->questSteps.Get(stepId).OrEmpty();
    // The state is the first that fits: a collected quest may be complete too, and a complete one
    // is ready even if its day hasn't opened. The collect action copies the day and the id, so it
    // still claims the right quest after the player has switched to another day.
    return {.questId = questId,
            .title = quest.title,
            .description = step.description,
            .icon = quest.icon,
            .progress = hasStep ? progression.steps.begin()->second->param : 0,
            .need = config->needs.Get(step.needId).OrEmpty().value,
            .reward = quests::ShownReward::Of(progression.reward),
            .state = IsListed(questId, day.rewardedQuests) ? State::Collected
                     : progression.isComplete              ? State::Ready
                     : CurrentDay() < _selectedDay         ? State::Locked
                                                           : State::InProgress,
            .onCollect = [this, questId, day = _selectedDay] { return CollectQuestReward.Raise(day, questId); }};
  }

  void UpdateTimer() {
    // Comes before the countdown, so that the check for a next day below works with the new
    // _today.
    if (CurrentDay() != _today) Refresh();  // The next one has begun while the player looks on.
    const auto config = MetaServer::Config();
    // Without the settings of the daily refresh no other day ever opens.
    const bool hasNextDay = config->dailyQuestSettings && _today < std::ssize(config->marathonDays);
    SetVisible(_timerContainer, hasNextDay);
    if (!hasNextDay) return;
    // All three are in milliseconds. If the last refresh was 20 hours ago, 4 hours are left.
    const auto left = Quests::Marathon::GetLastRefreshTime(*config) + protomodel::kDay - protomodel::SynchronizedNow();
    _timer->SetText(
        TranslateWith("NewbieMarathon/NEXT_DAY", GetLocalizedHoursMinutesTime(std::chrono::milliseconds(left))));
  }

  // The window shows the refresh time by the player's own clock.
  void OpenRulesWindow() {
    const auto refresh = std::chrono::milliseconds(MetaServer::Config()->dailyQuestSettings.OrEmpty().refreshTime);
    // The remainder drops whole days. A refresh at 22:00 with an offset of 3 hours gives 1320 +
    // 180 = 1500 minutes, which becomes 60 and is shown as 01:00.
    auto minutes =
        std::chrono::duration_cast<std::chrono::minutes>(refresh + DeviceClock::LocalOffset(DeviceClock::UtcNow()))
            .count() %
        1440;
    // The remainder of a negative number is negative in C++. A refresh at 02:00 with an offset of
    // -5 hours gives 120 - 300 = -180, which becomes 1260, or 21:00 of the day before.
    if (minutes < 0) minutes += 1440;
    const auto time = Format("{0:D2}:{1:D2}", minutes / 60, minutes % 60);
    TooltipExtensions::ShowSimpleTooltip({.title = Translate("NewbieMarathon/MARATHON_RULES"),
                                          .description = TranslateWith("NewbieMarathon/MARATHON_RULES_TEXT", time)},
                                         _rulesButton->GetTransform()->Position());
  }

  std::vector<Ref<MarathonDaySelector>> _daySelectors;
  std::vector<Ref<quests::QuestRow>> _questViews;
  Ref<Label> _dayTitle;
  Ref<RewardSlot> _rewardView;
  Ref<UIButton> _collectButton;
  Ref<GameObject> _timerContainer;
  Ref<Label> _timer;
  Ref<MarathonPathView> _marathonPathView;
  Ref<UIButton> _rulesButton;
  int _selectedDay = 1;
  // The day the window was last drawn for, which isn't the selected one. Zero until the first
  // Refresh.
  int _today = 0;
  Subscription _onProfile;
};

class NewbieMarathonState final : public WindowState<NewbieMarathonUIWindow, INewbieMarathonState> {
 public:
  using WindowState::WindowState;

 private:
  Task<> Prepare(EmptyPayloadType) override {
    // Chooses the day anew at each opening instead of returning to the one looked at before.
    Window->Initialize();
    Listen(Window->CollectDayReward,
           [this](int day) { return Take(day, [=] { return MetaServer::TakeMarathonDayReward(day); }); });
    // The inner function has its own copies of the day and the id, since the handler's parameters
    // may be gone before Take's coroutine is done with it.
    Listen(Window->CollectQuestReward, [this](int day, std::string questId) {
      return Take(day, [=] { return MetaServer::TakeMarathonQuestReward(day, questId); });
    });
    return CompletedTask();
  }
  // The buttons are busy until the reveal is over.
  Task<> Take(int day, std::function<Task<Rewards<bool>>()> take) {
    // The event goes out after a successful collection and carries the day of the claim, which
    // needn't be the selected one any more.
    if (co_await Collect(std::move(take), {.obtainSource = ObtainSource::Donate}))
      UIService::RaiseNew<QuestRewardCollectedEvent>([day](auto& event) { event.SetUp(day); });
  }
};

// The main menu's way to the marathon, with the rewards that wait there. It goes when all days are done with.
class NewbieMarathonMenuBanner final : public ControlledFeaturesUIElement {
 public:
  bool LastActiveState() const override { return ControlledFeaturesUIElement::LastActiveState() && IsSuitable(); }
  void Visit(Fields& fields) override {
    ControlledFeaturesUIElement::Visit(fields);
    fields("_dayText", _dayText);
    fields("_progressFill", _progressFill);
    fields("_progressText", _progressText);
    fields("_notificator", _notificator);
  }

 protected:
  void OnWake() override {
    ControlledFeaturesUIElement::OnWake();
    _onProfile = FollowProfile(this, [this] { Refresh(); });
  }
  void OnEnable() override { Refresh(); }

 private:
  // The profile must have as many days as the config, the marathon must have begun, and at least
  // one day must be open to completion. The last condition also rules out a marathon without days.
  static bool IsSuitable() {
    const auto profile = MetaServer::Profile();
    const auto& days = profile->marathon.OrEmpty().days;
    return days.size() == MetaServer::Config()->marathonDays.size() && CurrentDay() > 0 &&
           std::ranges::any_of(days, [](const auto& day) { return !day.second->completed; });
  }

  void Refresh() {
    if (!IsSuitable()) return GetGameObject()->SetActive(false);
    const auto profile = MetaServer::Profile();
    // The marathon can be dereferenced here because IsSuitable has found a day in it.
    const auto& days = profile->marathon->days;
    // After the last day has begun the number keeps growing, so day 9 of 7 is shown as 7. The
    // banner stays until the days are completed.
    const int day = std::min(CurrentDay(), static_cast<int>(days.size()));
    const auto& quests = days.Get(day).OrEmpty();
    _dayText->SetText(TranslateWith("DailyLoginReward/DAY_NUMBER", day));
    const int waiting = Quests::Marathon::GetReadyToTakeRewardQuestCount(*profile);
    const auto taken = quests.rewardedQuests.size();
    // Keeps the division below from having a zero divisor when the day has no quests.
    const auto all = std::max<std::size_t>(quests.quests.size(), 1);
    // Waiting rewards take precedence over the day's progress: the bar is full and the text asks
    // to collect. Otherwise 2 rewarded quests of 5 fill 0.4 of the bar and read "2 / 5".
    _progressFill->SetFillAmount(waiting > 0 ? 1 : static_cast<float>(taken) / static_cast<float>(all));
    _progressText->SetText(waiting > 0 ? Translate("Rewards/COLLECT")
                                       : Format("{0} / {1}", taken, quests.quests.size()));
    _notificator->SetValue(waiting);
  }

  Ref<Label> _dayText;
  Ref<Image> _progressFill;
  Ref<Label> _progressText;
  Ref<UINumericNotificator> _notificator;
  Subscription _onProfile;
};

}  // namespace

void RegisterNewbieMarathon(ContainerBuilder& builder) {
  ComponentClasses::Register<NewbieMarathonUIWindow, MarathonDaySelector, MarathonPathView, NewbieMarathonMenuBanner>();
  RegisterController<NewbieMarathonState>(builder);
}

}  // namespace game::daily
