/*
 * Turns two successive profiles into events and into marks for what is to be shown as new.
 * OnProfileChanged swaps the cached profile and, if both belong to one player, runs a Comparison
 * over the pair. Its checks raise events on the dispatcher and fill the observer's marks, which
 * the static members read and clear. Initialize has to come before Subscribe, which does nothing
 * without an instance. The first profile after the cache was emptied is only stored, as there is
 * nothing to compare it with.
 */
#include "meta/server/profile_observer.h"

#include <algorithm>
#include <utility>

#include "framework/logging/log_manager.h"
#include "meta/rules/daily_quest_ops.h"
#include "meta/rules/league_ops.h"
#include "meta/rules/lists.h"
#include "meta/rules/map_selection.h"
#include "meta/rules/marathon.h"
#include "meta/server/meta_server.h"
#include "protomodel/cards/card.proto.h"
#include "protomodel/cards/general.proto.h"
#include "protomodel/config/config.h"
#include "protomodel/events/sprint.proto.h"
#include "protomodel/maps/map.proto.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/mail/mail.proto.h"
#include "protomodel/player/profile.h"
#include "protomodel/progress/progress.proto.h"
#include "protomodel/unitskin/unitSkin.proto.h"

namespace game {
namespace {

using protomodel::player::inventory::Inventory;

const LoggerOf<ProfileObserver> s_log;

// Held weakly, so that the static members don't prolong the observer's life.
std::weak_ptr<ProfileObserver> s_observer;

// Gives the keys that only the newer map has: {a, b} after {a} gives {b}. Changed values and
// removed keys don't count.
template <class Map>
std::vector<std::string> NewKeys(const Map& now, const Map& before) {
  std::vector<std::string> keys;
  for (const auto& [key, value] : now)
    if (!before.Find(key)) keys.push_back(key);
  return keys;
}

bool IsSprintReward(std::string_view mapId, const Config& config) {
  for (const auto& [id, sprint] : config.sprintEvents)
    for (const auto& [points, reward] : sprint->rewards)
      if (reward->reward == mapId) return true;
  return false;
}

// The first call also tells how many quests are completed, which the lootbox count needs. With 2
// rewards and 1 lootbox ready the sum is 3.
int CountDailyRewards(const Profile& profile, const Config& config) {
  const auto [ready, completed] = DailyQuestOps::GetQuestRewardCount(profile, config);
  return ready + DailyQuestOps::GetReadyLootboxesAmount(profile, config, completed);
}

}  // namespace

// The checks of one profile against the one before it.
class ProfileObserver::Comparison {
 public:
  // Only references are kept, so both profiles and the configuration must outlive the comparison.
  // OnProfileChanged holds them in local pointers while handlers may already replace the cached
  // one. A missing inventory counts as an empty one.
  Comparison(ProfileObserver& observer, const Profile& profile, const Profile& cached, const Config& config)
      : _observer(observer),
        _profile(profile),
        _cached(cached),
        _inventory(profile.inventory.OrEmpty()),
        _cachedInventory(cached.inventory.OrEmpty()),
        _config(config) {}

  void Run() {
    CheckNew<NewUnitsReceivedEvent>(&Inventory::cards, _observer._newCards);
    CheckNewMaps();
    CheckNewLeague();
    CheckNew<NewGeneralReceivedEvent>(&Inventory::generals, _observer._newGenerals);
    CheckNewSkins();
    CheckTrainedCards();
    CheckNationProgress();
    CheckRewards<DailyQuestRewardsCountChangedEvent, DailyQuestRewardTakenEvent>(CountDailyRewards);
    CheckRewards<LeagueRewardsCountChangedEvent, LeagueRewardTakenEvent>(LeagueOps::GetRewardsAmount);
    CheckRewards<MarathonRewardsCountChangedEvent, MarathonRewardTakenEvent>([](const Profile& profile, const Config&) {
      return Quests::Marathon::GetReadyToTakeRewardQuestCount(profile);
    });
    CheckHornOfPlenty();
    for (const auto& id : NewKeys(_profile.mailbox.OrEmpty().new_, _cached.mailbox.OrEmpty().new_))
      Invoke<NewMailEvent>(id);
    CheckTrainedGenerals();
    if (const int rating = _profile.RatingTotalCurrent(); rating != _cached.RatingTotalCurrent())
      Invoke<RatingChangedEvent>(rating);
  }

 private:
  template <class E, class... Values>
  void Invoke(const Values&... values) {
    s_log.Information("Invoke {0}", Type::Of<E>().Name());
    Raise<E>(*_observer._dispatcher, values...);
  }

  template <class Received>
  void CheckNew(auto collection, std::vector<std::string>& marks) {
    // Equal sizes end the check before any keys are compared.
    if ((_inventory.*collection).size() == (_cachedInventory.*collection).size()) return;
    const auto ids = NewKeys(_inventory.*collection, _cachedInventory.*collection);
    // The marks are replaced, not added to: ids from an earlier growth are gone after the next
    // one. They are set before the events, so that a handler can already ask for them, and the
    // loop runs over its own list because a handler may clear the marks.
    marks = ids;
    for (const auto& id : ids) Invoke<Received>(id);
  }

  // Only the first new map is handled.
  void CheckNewMaps() {
    if (_inventory.maps.size() == _cachedInventory.maps.size()) return;
    const auto id = std::ranges::find_if(_inventory.maps, [&](const auto& owned) {
      // Maps that the configuration doesn't know are passed over, since the entry is read below.
      return !IsListed(owned, _cachedInventory.maps) && _config.maps.Find(owned);
    });
    if (id == _inventory.maps.end()) return;
    const auto& map = *_config.maps.At(*id);
    // A map won in a sprint becomes the selected one for its battle mode; other maps are given
    // priority instead.
    if (IsSprintReward(*id, _config))
      MapSelectionExt::SetSelectedMapId(*id, map.battleMode);
    else
      PriorityMapHelper::SetPriorityMap(map);
  }

  void CheckNewLeague() {
    // A mark that hasn't been forgotten stays: going from league 2 to 3 and then to 4 leaves 2
    // here, the league from which the player set out.
    if (_observer._previousLeagueIdx >= 0 || _profile.ratingTotalMax == _cached.ratingTotalMax) return;
    if (const int league = _cached.LeagueIdx(_config); league != _profile.LeagueIdx(_config))
      _observer._previousLeagueIdx = league;
  }

  void CheckNewSkins() {
    std::vector<std::string> ids;
    // A card without an entry in the older inventory counts as having had no skins, so all its
    // available ones are new.
    for (const auto& [cardId, skins] : _inventory.unitSkins)
      for (const auto& id : skins->availableSkins)
        if (!IsListed(id, _cachedInventory.unitSkins.Get(cardId).OrEmpty().availableSkins)) ids.push_back(id);
    // Without new skins the earlier marks stay. No event is raised for skins.
    if (!ids.empty()) _observer._newSkins = std::move(ids);
  }

  void CheckTrainedCards() {
    // Cards that the older inventory lacks are skipped here, since CheckNew has reported them. A
    // change of either level is enough.
    for (const auto& [id, card] : _inventory.cards)
      if (const auto& old = _cachedInventory.cards.Get(id))
        if (old->level != card->level || old->subLevel != card->subLevel) Invoke<UnitTrainedEvent>(id);
  }

  void CheckTrainedGenerals() {
    for (const auto& [id, general] : _inventory.generals)
      if (const auto& old = _cachedInventory.generals.Get(id))
        if (old->level != general->level) Invoke<GeneralLevelUpedEvent>(id);
  }

  void CheckNationProgress() {
    const auto& progress = _inventory.progress.OrEmpty();
    const auto& cached = _cachedInventory.progress.OrEmpty();
    // The event carries the gain and not the total: 150 after 120 gives 30.
    for (const auto& [nation, experience] : progress.experienceByNation)
      if (const auto old = cached.experienceByNation.Get(nation); old < experience)
        Invoke<ExperienceGainedEvent>(experience - old, nation);
    // Reaching level 1 is not announced: 0 to 1 stays silent, while 1 to 2 raises the event with
    // both levels.
    for (const auto& [nation, level] : progress.levelByNation)
      if (const int old = cached.levelByNation.Get(nation); old >= 0 && old < level && level >= 2)
        Invoke<NationLevelGainedEvent>(old, level, static_cast<protomodel::cards::Nation>(nation));
  }

  // Both profiles are counted with the same configuration, so a difference comes from the profile.
  // Going from 3 to 2 raises the new count and then Taken; going from 2 to 3 raises only the
  // count. Taken comes once, however many rewards are gone.
  template <class CountChanged, class Taken>
  void CheckRewards(int (*countOf)(const Profile&, const Config&)) {
    const int count = countOf(_profile, _config);
    const int old = countOf(_cached, _config);
    if (count != old) Invoke<CountChanged>(count);
    if (count < old) Invoke<Taken>();
  }

  void CheckHornOfPlenty() {
    // The cast drops any fraction, so only full horns count: progress from 1.2 to 1.8 raises
    // nothing, from 1.8 to 2.1 it raises the event with 2.
    const auto fullHorns = [&](const Inventory& of) { return static_cast<int>(of.GetHornOfPlentyProgress(_config)); };
    const int old = fullHorns(_cachedInventory);
    if (const int full = fullHorns(_inventory); full != old) Invoke<HornOfPlentyFillmentChangedEvent>(full);
  }

  ProfileObserver& _observer;
  const Profile& _profile;
  const Profile& _cached;
  const Inventory& _inventory;
  const Inventory& _cachedInventory;
  const Config& _config;
};

// While an observer lives it is returned as it is, and the dispatcher given here is not used.
std::shared_ptr<ProfileObserver> ProfileObserver::Initialize(std::shared_ptr<MetaEventBus> dispatcher) {
  auto instance = s_observer.lock();
  // The strong pointer is assigned first; with the weak one alone the new observer would be gone
  // at once.
  if (!instance) s_observer = instance = New<ProfileObserver>(std::move(dispatcher));
  return instance;
}

void ProfileObserver::Subscribe() {
  const auto instance = s_observer.lock();
  if (!instance) return;
  instance->_dispatcher->Subscribe<AuthenticatedEvent>(instance.get(), &ProfileObserver::OnAuthenticated);
  instance->_dispatcher->Subscribe<ProfileChangedEvent>(instance.get(), &ProfileObserver::OnProfileChanged);
}

void ProfileObserver::OnAuthenticated(const AuthenticatedEvent& event) {
  const bool isOther = event.profile && _player.IsReplacedBy(*event.profile);
  // Without a cached profile the next one raises no events. For the same player it is kept only if
  // the configuration enables the migration popups, and then what has changed since the last
  // profile is announced after the login.
  if (isOther || !event.config || !event.config->common.OrEmpty().migrationPopupsEnabled) _cachedProfile = nullptr;
  if (!isOther) return;
  // These marks belong to the former player, as does the league below.
  for (auto* const news : {&_newCards, &_newGenerals, &_newSkins}) news->clear();
  _previousLeagueIdx = -1;
}

void ProfileObserver::OnProfileChanged(const ProfileChangedEvent& event) {
  // The profile is cached first: a handler of the events below may announce it once more.
  const auto profile = event.profile;
  const auto cached = std::exchange(_cachedProfile, profile);
  const auto config = MetaServer::Config();
  // The new profile stays cached even when the comparison is left out here, and is the base for
  // the next one.
  if (!profile || !cached || profile == cached || !config) return;
  // The next player's profile can be announced before his login is.
  if (profile->Id() == cached->Id()) Comparison(*this, *profile, *cached, *config).Run();
}

// Sets the base of the next comparison without raising anything. With null the next profile is
// only stored.
void ProfileObserver::CacheProfile(std::shared_ptr<const Profile> profile) {
  if (const auto instance = s_observer.lock()) instance->_cachedProfile = std::move(profile);
}

bool ProfileObserver::IsNewCard(std::string_view cardId) {
  const auto instance = s_observer.lock();
  return instance && IsListed(cardId, instance->_newCards);
}

bool ProfileObserver::IsNewGeneral(std::string_view generalId) {
  const auto instance = s_observer.lock();
  return instance && IsListed(generalId, instance->_newGenerals);
}

bool ProfileObserver::IsNewSkin(std::string_view skinId) {
  const auto instance = s_observer.lock();
  return instance && IsListed(skinId, instance->_newSkins);
}

void ProfileObserver::ForgetNewCard(std::string_view cardId) {
  if (const auto instance = s_observer.lock()) std::erase(instance->_newCards, std::string(cardId));
}

void ProfileObserver::ForgetNewCards() {
  if (const auto instance = s_observer.lock()) instance->_newCards.clear();
}

void ProfileObserver::ForgetNewGenerals() {
  if (const auto instance = s_observer.lock()) instance->_newGenerals.clear();
}

void ProfileObserver::ForgetNewSkins() {
  if (const auto instance = s_observer.lock()) instance->_newSkins.clear();
}

int ProfileObserver::PreviousLeagueIdx() {
  const auto instance = s_observer.lock();
  return instance ? instance->_previousLeagueIdx : -1;
}

// Until this is called, CheckNewLeague records no further promotion.
void ProfileObserver::ForgetPreviousLeague() {
  if (const auto instance = s_observer.lock()) instance->_previousLeagueIdx = -1;
}

}  // namespace game
