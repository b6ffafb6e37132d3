/*
 * Shows a general's portrait and shards, explains the level of a nation, and plays a general's
 * voice lines. The widgets get their parts through Visit and hook up to events in OnWake; callers
 * then hand them a look, an id or numbers. The shards counter reads profile and config anew at
 * each update, so it keeps no counts of its own. The voice service holds one sound, which it stops
 * before another takes its place.
 */
#include "features/collection/generals/general_views.h"

#include <utility>

#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "meta/events/meta_events.h"
#include "meta/server/follow_profile.h"
#include "meta/server/meta_server.h"
#include "platform/animation/tween.h"
#include "platform/localisation/localisation.h"
#include "platform/ui/canvas.h"
#include "protomodel/cards/general.proto.h"
#include "protomodel/config/config.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "ui/routes/legacy_state_switcher.h"
#include "ui/screens/screen_events.h"
#include "ui/screens/window_buttons.h"
#include "ui/visual/visual_config.h"
#include "ui/widgets/show_when_loaded.h"
#include "ui/windows/ui_service.h"

namespace game::collection {

void GeneralPortraitWidget::Visit(Fields& fields) {
  fields("_dispose", _dispose);
  fields("_alphaDuration", _alphaDuration);
  fields("_portrait", _portrait);
  fields("_levelUpAnimator", _levelUpAnimator, "");
  fields("_canvasGroup", _canvasGroup, ".");
}

void GeneralPortraitWidget::OnWake() {
  UIService::Subscribe<GeneralLevelUppedUIEvent>(this, [this](const GeneralLevelUppedUIEvent&) {
    if (_levelUpAnimator) _levelUpAnimator->SetTrigger("Run");
  });
}

Task<> GeneralPortraitWidget::SetPortrait(GeneralSettings* look, CancellationToken token) {
  // The token is looked at just here, before loading starts. Without a look, a finished task with
  // an empty sprite takes the same path as a real picture.
  if (token.IsCancelled()) return CompletedTask();
  return ShowWhenLoaded(_portrait, look ? look->LoadPortrait() : FromResult(Ref<Sprite>()), _alphaDuration);
}

void GeneralPortraitWidget::Dispose() {
  // Setting a sprite also ends the wait for one that is still being loaded.
  _portrait->SetSprite(_dispose ? Ref<Sprite>() : _portrait->GetSprite());
  if (_dispose) _portrait->SetAlpha(0);
}

void TooltipNationLevel::Setup(int nationLevel, std::int64_t currentExperience, std::int64_t totalExperience) {
  _nationLevelText->SetText(TranslateWith(_nationLevelLocale, nationLevel));
  _nationExpText->SetText(TranslateWith(_nationExpLocale, currentExperience, totalExperience));
}

void TooltipNationLevel::Visit(Fields& fields) {
  MetaTooltipBody::Visit(fields);
  fields("_nationLevelText", _nationLevelText);
  fields("_nationExpText", _nationExpText);
  fields("_nationLevelLocale", _nationLevelLocale);
  fields("_nationExpLocale", _nationExpLocale);
}

void GeneralShardsCounter::Visit(Fields& fields) {
  fields("_bar", _bar);
  fields("_button", _button, "");
}

void GeneralShardsCounter::OnWake() {
  // The profile may change before Initialize has set an id, which is why UpdateDisplay returns
  // early on an empty one.
  _onProfileChange = FollowProfile(this, [this] { UpdateDisplay(); });
  if (_button) _button->ClickedAsync.Subscribe(this, &GeneralShardsCounter::BuyShards);
}

void GeneralShardsCounter::Initialize(std::string generalId) {
  _generalId = std::move(generalId);
  UpdateDisplay();
}

void GeneralShardsCounter::UpdateDisplay() {
  if (_generalId.empty()) return;
  const auto& general = MetaServer::Profile()->inventory.OrEmpty().generals.Get(_generalId);
  const auto& costs = MetaServer::Config()->generalsSettings.OrEmpty().upCostByLevel;
  // A general whom the player lacks counts as level 1 with no shards. On level 3 with 20 shards,
  // and a cost of 50 for level 3, the bar shows 20 of 50.
  const int owned = general ? general->shards : 0;
  if (const int needed = costs.Get(general ? general->level : 1); needed > 0)
    _bar->Set(owned, needed);
  else
    _bar->Set(std::to_string(owned));  // at the top level
}

Task<> GeneralShardsCounter::BuyShards() {
  if (_generalId.empty()) co_return;
  // Checked before the shop opens: a player in a team at the hub gets the popup instead and stays
  // where he is.
  if (UIServiceUtils::IsPlayerInTeamAtHub()) co_return co_await UIServiceUtils::OpenDeniedPlayerInTeamPopup();
  GlobalServices::Get<ILegacyStateSwitcher>()->GoToShop(ShopGroup::LootBoxes, _generalId, NavigationType::shards, "");
}

void OfficerInfoSoundsService::Reset() { std::exchange(_current, {}).Stop(); }

void OfficerInfoSoundsService::Play(const std::string& generalId, const std::string& line) {
  // Comes first, so the line before ends even if this general turns out to have no look or no
  // event.
  Reset();
  auto* const look = VisualConfigProvider::GeneralResourcesConfig().TryGetGeneralSettings(generalId);
  if (!look) return;
  const auto event = look->VoiceSettings() ? look->VoiceSettings()->GetEvent(line) : "";
  if (event.empty()) return LoggerOf<OfficerInfoSoundsService>().Warning("Event ref for general is missing");
  _current = Sound(event);
  _current.Play();
}

}  // namespace game::collection
