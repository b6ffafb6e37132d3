/*
 * Shows the film clues of one unit in a popup and claims the reward for a film watched to its end.
 * Initialize names the unit, and Show builds one page per clue, or uses those that are still
 * there, and opens on a useful one. A page's Watched event leads to the claim, after which the
 * bubble and the count of new clues are refreshed. Closing with an animation keeps the pages for
 * the next Show, while an instant Hide destroys them.
 */
#include "features/unit_info/video_clues/video_clues.h"

#include <algorithm>
#include <utility>

#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "meta/config/video_compatibility.h"
#include "meta/server/meta_server.h"
#include "platform/scene/template.h"
#include "platform/ui/canvas.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "ui/input/ui_input_actions.h"
#include "ui/items/item_facts.h"
#include "ui/routes/reward_states.h"
#include "ui/visual/visual_config.h"

namespace game::unit_info {
namespace {

const LoggerOf<MetaVideoCluePopup> s_log;

// A clue without a reward id has nothing to give, and one whose id is in the profile's collected
// list has given it already.
bool HasNewReward(const ClueResource& clue) {
  return !clue.OneTimeRewardId.empty() &&
         std::ranges::count(MetaServer::Profile()->collectedOneTimeRewards, clue.OneTimeRewardId) == 0;
}

// Only owners of the unit earn the reward.
std::shared_ptr<const Item> RewardOf(const std::string& unitId, const ClueResource& clue) {
  // Null stands for "nothing to earn here" and is what the callers test, whether the reward is
  // missing, collected or out of reach because the unit isn't owned.
  if (!HasNewReward(clue) || !MetaServer::Profile()->IsCardInInventory(unitId)) return nullptr;
  const auto config = MetaServer::Config();
  return FirstItemOf(config->oneTimeRewards.Get(clue.OneTimeRewardId).OrEmpty().reward);
}

}  // namespace

void MetaVideoCluePopup::Visit(Fields& fields) {
  fields("_watchAndGetBubble", _watchAndGetBubble);
  fields("_reward", _reward);
  fields("_description", _description);
  fields("_page", _page);
  fields("_pagesLayout", _pagesLayout);
  fields("_turner", _turner, ".");
  fields("_popupAnimationEvents", _popupAnimationEvents, ".");
  fields("_closeButtons", _closeButtons);
}

void MetaVideoCluePopup::OnWake() {
  _turner->Turned.Subscribe(this, &MetaVideoCluePopup::OnTurned);
  _popupAnimationEvents->OnHideEnd.Subscribe(this, &MetaVideoCluePopup::OnHidden);
  for (const auto& button : _closeButtons) button->Clicked.Subscribe(this, &MetaVideoCluePopup::HideSmoothly);
}

MetaVideoCluePopup::ClueCount MetaVideoCluePopup::HasCluesForUnit(const std::string& unitId) {
  std::shared_ptr<IPlatformVideoCompatibilityInfo> videos;
  const auto* const look = VisualConfigProvider::SquadResourcesConfig().TryGetResource(unitId);
  // Without resources for the unit, a video service or a compatible device, the result says that
  // there are no clues, so Show refuses to open.
  if (!look || !GlobalServices::TryGet(videos) || !videos->IsCompatible()) return {};
  // With three clues, of which one has no reward, one has a collected reward and one an
  // uncollected reward, this gives true and 1.
  return {!look->ClueResources.empty(), static_cast<int>(std::ranges::count_if(look->ClueResources, HasNewReward))};
}

void MetaVideoCluePopup::Initialize(std::string unitId) {
  // Runs before the id changes: the pages belong to the former unit, and ShowPages would otherwise
  // use them again. The same unit keeps its pages.
  if (unitId != _unitId) Hide(true);
  _unitId = std::move(unitId);
}

const std::vector<ClueResource>& MetaVideoCluePopup::Clues() const {
  // Needs a unit that has resources, as the result of the lookup is used directly. Show makes sure
  // of that through HasCluesForUnit.
  return VisualConfigProvider::SquadResourcesConfig().TryGetResource(_unitId)->ClueResources;
}

// Opens on the first page that earns something.
void MetaVideoCluePopup::Show(int sortingOrder) {
  if (!HasCluesForUnit(_unitId).hasClues) {
    s_log.Error("Try to open clue for unit {0} that has empty clue resources", _unitId);
    return;
  }
  GetGameObject()->SetActive(true);
  GetComponent<Canvas>()->SetSortingOrder(sortingOrder);
  const auto& clues = Clues();
  const auto first = std::ranges::find_if(clues, [&](const auto& clue) { return RewardOf(_unitId, clue) != nullptr; });
  // If the first clue's reward is collected and the second's isn't, this opens page 1, counted
  // from 0. With nothing left to earn it opens page 0.
  ShowPages(first == clues.end() ? 0 : static_cast<int>(first - clues.begin()));
  ShowTexts();
  _popupAnimationEvents->Show();
  // Ends the handler of an earlier Show, so that the close key isn't bound twice when the popup is
  // shown again while open.
  _closeKey.End();
  _closeKey = GlobalServices::Get<IUIInputActions>()->OnCloseWindow([this] { HideSmoothly(); });
}

void MetaVideoCluePopup::ShowPages(int first) {
  // Pages are made on the first Show for a unit. They are in the order of the clues, which is why
  // an index found in the clues is good for the turner.
  if (_pages.empty()) {
    for (const auto& clue : Clues()) {
      const auto page = Instantiate(_page, _pagesLayout);
      page->Initialize(clue);
      page->Watched.Subscribe(this, &MetaVideoCluePopup::OnWatched);
      _pages.push_back(page);
    }
  }
  std::vector<Ref<RectTransform>> places;
  for (const auto& page : _pages) places.push_back(page->GetComponent<RectTransform>());
  _turner->SetPages(std::move(places), first);
}

void MetaVideoCluePopup::RemovePages() {
  // The turner lets go of the places before the objects behind them are destroyed, and _pages is
  // empty by the time the loop runs.
  _turner->SetPages({});
  for (const auto& page : std::exchange(_pages, {})) Destroy(page->GetGameObject());
}

void MetaVideoCluePopup::OnTurned(int) {
  // A film must not run on out of sight. This also means that a film that reaches its end is the
  // one on the current page, on which OnWatched relies.
  StopPlayers();
  ShowTexts();
}

void MetaVideoCluePopup::ShowTexts() {
  _description->SetTerm(CurrentClue().DescriptionTerm);
  ShowReward();
}

void MetaVideoCluePopup::ShowReward() {
  const auto reward = RewardOf(_unitId, CurrentClue());
  // The bubble can show an amount of currency and nothing else. A reward of another kind hides it
  // but is still claimed.
  const auto* const money = reward ? reward->As<CurrencyItem>() : nullptr;
  _watchAndGetBubble->SetActive(money != nullptr);
  if (money) _reward->Set(money->currencyId, static_cast<double>(money->Amount));
}

void MetaVideoCluePopup::StopPlayers() {
  for (const auto& page : _pages) page->StopPlayer();
}

void MetaVideoCluePopup::OnWatched() {
  // Asked again at the end of the film: watching it a second time after the claim finds the reward
  // collected and sends nothing.
  if (RewardOf(_unitId, CurrentClue())) ClaimReward(CurrentClue().OneTimeRewardId).Forget();
}

Task<> MetaVideoCluePopup::ClaimReward(std::string rewardId) {
  // Lets one claim run at a time. The turn is held until the coroutine ends, and a film that ends
  // meanwhile is passed over here.
  const auto turn = _claim.TryEnter();
  if (!turn) co_return;
  // Remembered before the wait, to tell afterwards whether the popup is still about the same unit.
  const auto unitId = _unitId;
  const auto items = co_await MetaServer::AddOneTimeReward(rewardId, ItemSource::SourceType::SpecialMechanics);
  // Uses the unit that is current now, not the one of the claim, because the listener shows the
  // number for the present card.
  OnNewCluesCountUpdated.Raise(HasCluesForUnit(_unitId).newCount);
  if (_unitId == unitId) ShowReward();  // The player may look at another unit by now, which may have no pages.
  if (items.empty()) co_return;
  GlobalServices::Get<IRewardsDisplayer>()->Show({.addedItems = items,
                                                  .sourceWidget = Type::Of<MetaVideoCluePopup>(),
                                                  .obtainSource = ObtainSource::OneTimeReward},
                                                 true);
}

// The pages stay until another unit or screen comes.
void MetaVideoCluePopup::Hide(bool instant) {
  if (GetGameObject()->IsActive()) {
    _closeKey.End();
    StopPlayers();
    // The animation's end calls OnHidden through OnHideEnd. The early return leaves the pages
    // alone, as they are still seen while it plays.
    if (!instant) return _popupAnimationEvents->Hide();
    OnHidden();
  }
  // Outside the check above, so that an instant Hide also removes the pages that an animated one
  // left behind in a popup that is already closed.
  if (instant && !_pages.empty()) RemovePages();
}

}  // namespace game::unit_info
