#include "features/unit_info/video_clues/video_clues.h"

#include <algorithm>

#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "meta/config/video_compatibility.h"
#include "meta/server/meta_server.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "ui/input/ui_input_actions.h"
#include "ui/items/item_facts.h"
#include "ui/routes/reward_states.h"
#include "ui/visual/visual_config.h"

namespace game::unit_info {
namespace {

const LoggerOf<MetaVideoCluePopup> s_log;

bool HasNewReward(const ClueResource& clue) {
  return !clue.OneTimeRewardId.empty() &&
         std::ranges::count(MetaServer::Profile()->collectedOneTimeRewards, clue.OneTimeRewardId) == 0;
}

// Only owners of the unit earn the reward.
std::shared_ptr<const Item> RewardOf(const std::string& unitId, const ClueResource& clue) {
  if (!HasNewReward(clue) || !MetaServer::Profile()->IsCardInInventory(unitId)) return nullptr;
  const auto config = MetaServer::Config();
  return FirstItemOf(config->oneTimeRewards.Get(clue.OneTimeRewardId).OrEmpty().reward);
}

}  // namespace

void MetaVideoCluePopup::Visit(Fields& fields) {
  fields("_watchAndGetBubble", _watchAndGetBubble);
  fields("_reward", _reward);
  fields("_title", _title);
  fields("_description", _description);
  fields("_player", _player);
  fields("_progress", _progress);
  fields("_playButton", _playButton);
  fields("_previousButton", _previousButton);
  fields("_nextButton", _nextButton);
  fields("_paginator", _paginator);
  fields("_popupAnimationEvents", _popupAnimationEvents, ".");
  fields("_closeButtons", _closeButtons);
}

void MetaVideoCluePopup::OnWake() {
  _player->Prepared.Subscribe(this, &MetaVideoCluePopup::OnPrepared);
  _player->Ended.Subscribe(this, &MetaVideoCluePopup::OnVideoEnd);
  _playButton->Clicked.Subscribe(this, &MetaVideoCluePopup::Play);
  _previousButton->Clicked.Subscribe(this, &MetaVideoCluePopup::ShowPrevious);
  _nextButton->Clicked.Subscribe(this, &MetaVideoCluePopup::ShowNext);
  _popupAnimationEvents->OnHideEnd.Subscribe(this, &MetaVideoCluePopup::OnHidden);
  for (const auto& button : _closeButtons) button->Clicked.Subscribe(this, &MetaVideoCluePopup::HideSmoothly);
}

MetaVideoCluePopup::Clues MetaVideoCluePopup::HasCluesForUnit(const std::string& unitId) {
  std::shared_ptr<IPlatformVideoCompatibilityInfo> videos;
  const auto* const look = VisualConfigProvider::SquadResourcesConfig().TryGetResource(unitId);
  if (!look || !GlobalServices::TryGet(videos) || !videos->IsCompatible()) return {};
  return {!look->ClueResources.empty(), static_cast<int>(std::ranges::count_if(look->ClueResources, HasNewReward))};
}

// The arrow keys lead on to the next unit also while the popup is open.
void MetaVideoCluePopup::Initialize(std::string unitId) {
  if (unitId != _unitId) Hide(true);
  _unitId = std::move(unitId);
}

const std::vector<ClueResource>& MetaVideoCluePopup::Pages() const {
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
  const auto& pages = Pages();
  const auto first = std::ranges::find_if(pages, [&](const auto& clue) { return RewardOf(_unitId, clue) != nullptr; });
  SetVisible(_paginator, pages.size() > 1);
  _paginator->Initialize(static_cast<int>(pages.size()));
  ShowPage(first == pages.end() ? 0 : static_cast<int>(first - pages.begin()));
  _popupAnimationEvents->Show();
  _closeKey.End();
  _closeKey = GlobalServices::Get<IUIInputActions>()->OnCloseWindow([this] { HideSmoothly(); });
}

void MetaVideoCluePopup::ShowPage(int index) {
  _player->SetClip(nullptr);
  _clip = {};
  StopPlayer();
  const int last = static_cast<int>(Pages().size()) - 1;
  _currentPage = std::clamp(index, 0, last);
  _paginator->SwitchIndicator(_currentPage);
  SetVisible(_previousButton, _currentPage > 0);
  SetVisible(_nextButton, _currentPage < last);
  const auto& clue = CurrentClue();
  _title->SetTerm(clue.TitleTerm);
  _description->SetTerm(clue.DescriptionTerm);
  ShowReward();
  LoadClip(clue.VideoClipRef).Forget();
}

void MetaVideoCluePopup::ShowReward() {
  const auto reward = RewardOf(_unitId, CurrentClue());
  const auto* const money = reward ? reward->As<CurrencyItem>() : nullptr;
  _watchAndGetBubble->SetActive(money != nullptr);
  if (money) _reward->Set(money->currencyId, static_cast<double>(money->Amount));
}

Task<> MetaVideoCluePopup::LoadClip(std::string address) {
  const auto load = _load.Begin(DestroyToken());
  const auto clip = Assets::Load<TextAsset>(address);
  const auto film = co_await clip;
  if (load.IsCancelled()) co_return;
  _clip = clip;
  _player->SetClip(film);
  _player->Prepare();
}

void MetaVideoCluePopup::OnPrepared() { SetVisible(_playButton, true); }

void MetaVideoCluePopup::Play() {
  SetVisible(_playButton, false);
  _player->Play();
}

void MetaVideoCluePopup::OnFrame() {
  if (_player->IsPlaying()) _progress->SetFillAmount(_player->Progress());
}

void MetaVideoCluePopup::StopPlayer() {
  _player->Stop();
  _progress->SetFillAmount(0);
  SetVisible(_playButton, _player->HasClip());
}

void MetaVideoCluePopup::OnVideoEnd() {
  StopPlayer();
  if (RewardOf(_unitId, CurrentClue())) ClaimReward(CurrentClue().OneTimeRewardId).Forget();
}

Task<> MetaVideoCluePopup::ClaimReward(std::string rewardId) {
  const auto turn = _claim.TryEnter();
  if (!turn) co_return;
  const auto unitId = _unitId;
  const auto items = co_await MetaServer::AddOneTimeReward(rewardId, ItemSource::SourceType::SpecialMechanics);
  OnNewCluesCountUpdated.Raise(HasCluesForUnit(_unitId).newCount);
  if (_unitId == unitId) ShowReward();  // The player may look at another unit by now, which may have no pages.
  if (items.empty()) co_return;
  GlobalServices::Get<IRewardsDisplayer>()->Show({.addedItems = items,
                                                  .sourceWidget = Type::Of<MetaVideoCluePopup>(),
                                                  .obtainSource = ObtainSource::OneTimeReward},
                                                 true);
}

void MetaVideoCluePopup::Hide(bool instant) {
  if (!GetGameObject()->IsActive()) return;
  _closeKey.End();
  StopPlayer();
  if (instant)
    OnHidden();
  else
    _popupAnimationEvents->Hide();
}

}  // namespace game::unit_info
