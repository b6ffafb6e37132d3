/*
 * Decides from feature flags, configuration and profile which graph-driven tutorial to start, and
 * leaves the running to a scenario loader and a meta tutorial controller. Each decision awaits the
 * configuration first. Chapters and soft tutorials go straight to the loader. Meta tutorials go
 * through a controller that is resolved on first use and kept; when it reports that none is left,
 * the missions are loaded. RegisterGuidance puts the facade and its neighbours into the container.
 */
#include "services/guidance/tutorial_facade.h"

#include <algorithm>

#include "framework/feature_flags/feature_flags.h"
#include "framework/logging/log_manager.h"
#include "meta/needs/need_event_sender.h"
#include "platform/core/container.h"
#include "protomodel/player/profile.h"
#include "services/guidance/tutorial_controller.h"
#include "services/guidance/tutorial_step_data.h"
#include "services/guidance/tutorials_config.h"

namespace game {
namespace {

using protomodel::player::Profile;
using simulation::TutorialId;

const LoggerOf<class NewTutorialFacade> s_log;

bool IsOldUser(const Profile& profile, const TutorialsConfig& config) {
  const auto& ids = config.TutorialIdToDetectOldUsers;
  // The empty check matters: all_of is true of an empty list, so without it everyone would count
  // as an old user and never get the first chapter.
  return !ids.empty() &&
         std::ranges::all_of(ids, [&](TutorialId id) { return profile.IsTutorialCompleted(static_cast<int>(id)); });
}

class NewTutorialFacade final : public Implements<INewTutorialFacade> {
 public:
  NewTutorialFacade(std::shared_ptr<Resolver> resolver, std::shared_ptr<TutorialConfigProvider> configs,
                    std::shared_ptr<IFeatureFlags> flags, protomodel::player::GetProfile getProfile)
      : _resolver(std::move(resolver)),
        _configs(std::move(configs)),
        _flags(std::move(flags)),
        _getProfile(std::move(getProfile)) {}

  Task<NewTutorialStatus> GetNewTutorialRunStatus() override {
    // The result isn't used; the await makes sure that the flags are read only after the
    // configuration has arrived.
    co_await _configs->GetConfig();
    co_return NewTutorialStatus{_flags->IsActive("new_tutorial_enabled"), _flags->IsActive("new_meta_tutorial_enabled"),
                                _flags->IsActive("bootcamp_only_enabled")};
  }

  Task<bool> TryLoadFirstTutorial() override {
    if (!(co_await GetNewTutorialRunStatus()).IsNewFtueEnabled) co_return false;
    const auto config = co_await _configs->GetConfig();
    const auto profile = _getProfile();
    // The order matters: the profile is tested for null before clientInfo and IsOldUser use it.
    // Only a player still at chapter 0 gets past this, which is why the load below always takes
    // Chapters[0].
    if (config->Chapters.empty() || !profile || profile->clientInfo.OrEmpty().nextTutorialChapter > 0 ||
        IsOldUser(*profile, *config))
      co_return false;
    co_await _resolver->Resolve<ITutorialScenarioLoader>()->LoadScenario(config->Chapters[0], 0, false);
    co_return true;
  }

  Task<bool> TryLoadSoftTutorial(int battlesWon) override {
    if (!(co_await GetNewTutorialRunStatus()).IsNewFtueEnabled) co_return false;
    const auto config = co_await _configs->GetConfig();
    if (config->SoftTutorials.empty()) co_return false;
    if (battlesWon == 0) s_log.Error("battlesWon should be greater than 0");
    // Wins count from 1 and the list from 0: one win gives index 0, three give index 2. Zero is
    // logged above but still gets the first tutorial. With two soft tutorials a third win gives
    // index 2, which ends in false below.
    const int index = std::max(battlesWon, 1) - 1;
    if (index >= std::ssize(config->SoftTutorials)) co_return false;
    co_await _resolver->Resolve<ITutorialScenarioLoader>()->LoadScenario(config->SoftTutorials[index], index, true);
    co_return true;
  }

  Task<> LoadMissionController(int index) override {
    // Copies the graph's name, because the pointer to the configuration is a temporary that is
    // gone after this statement.
    const auto graph = (co_await _configs->GetConfig())->Missions.at(index);
    co_await _resolver->Resolve<ITutorialScenarioLoader>()->LoadMission(graph);
  }

  Task<bool> IsSwitchToBootcampOnBattlesManagerOpen(std::shared_ptr<Profile> profile) override {
    const auto config = co_await _configs->GetConfig();
    // The bound is inclusive: with ChapterToStopOpenBootcamp at 2, a player whose next chapter is
    // 0, 1 or 2 gets true and one at 3 gets false. The feature flags play no part here.
    co_return !config->Chapters.empty() &&
        profile->clientInfo.OrEmpty().nextTutorialChapter <= config->ChapterToStopOpenBootcamp;
  }

  Task<> LoadMetaTutorial() override {
    const auto config = co_await _configs->GetConfig();
    // With no data the controller isn't even resolved. The pointer leads into the configuration,
    // which the local variable holds until the await has ended.
    if (!config->MetaTutorial.Data.empty()) co_await MetaTutorials().StartTutorial(&config->MetaTutorial);
  }

  Task<> LoadSpecificMetaTutorial(int index) override {
    const auto config = co_await _configs->GetConfig();
    co_await MetaTutorials().LoadSpecificMetaTutorial(&config->MetaTutorial, index);
  }

  void SkipCurrentMetaTutorial() override {
    // Doesn't go through MetaTutorials(), so that a skip with nothing started doesn't create the
    // controller.
    if (_metaTutorials) _metaTutorials->SkipCurrentMetaTutorial();
  }
  bool IsMetaTutorialInProgress(TutorialId tutorialId) override { return CurrentMetaTutorial() == tutorialId; }
  bool IsMetaTutorialInProgress() override { return CurrentMetaTutorial() > TutorialId{}; }

 private:
  // Resolves the controller once and subscribes to NoneLeft before returning it. The subscription
  // thus exists before StartTutorial runs, and a NoneLeft raised during that call isn't missed.
  IMetaTutorialController& MetaTutorials() {
    if (!_metaTutorials) {
      _metaTutorials = _resolver->Resolve<IMetaTutorialController>();
      // The handler can't await, so the loading is started and left to run on its own.
      _noneLeft = _metaTutorials->NoneLeft.Subscribe([this] { LoadMissions().Forget(); });
    }
    return *_metaTutorials;
  }
  Task<> LoadMissions() {
    const auto config = co_await _configs->GetConfig();
    // Each mission is awaited before the next begins, so they load one at a time in the order of
    // the configuration.
    for (int i = 0; i < std::ssize(config->Missions); ++i) co_await LoadMissionController(i);
  }
  // Gives the zero id both before a controller exists and while none runs, which is what the
  // comparison with TutorialId{} above relies on.
  TutorialId CurrentMetaTutorial() const { return _metaTutorials ? _metaTutorials->CurrentTutorialId() : TutorialId{}; }

  const std::shared_ptr<Resolver> _resolver;
  const std::shared_ptr<TutorialConfigProvider> _configs;
  const std::shared_ptr<IFeatureFlags> _flags;
  const protomodel::player::GetProfile _getProfile;
  std::shared_ptr<IMetaTutorialController> _metaTutorials;  // null until one has been started
  // Declared after _metaTutorials and therefore destroyed before it.
  Subscription _noneLeft;
};

}  // namespace

// The facade is registered by its interfaces because TutorialController asks for
// INewTutorialFacade. As singletons, the controller and everyone else share one NeedEventSender
// and one facade, and so one meta tutorial controller.
void RegisterGuidance(ContainerBuilder& builder) {
  AssetTypes::Register<NeedAsset, TutorialScenario, TutorialStartData, TutorialStepData, TutorialStepsContainer,
                       TutorialUIData, TutorialMapData, CharacterData>();
  builder.Register<NeedEventSender>(Lifetime::Singleton);
  builder.Register<TutorialConfigProvider>(Lifetime::Singleton);
  builder.Register<NewTutorialFacade>(Lifetime::Singleton).AsImplementedInterfaces();
  builder.Register<TutorialController>(Lifetime::Singleton);
}

}  // namespace game
