/*
 * Implements the stages of the loading screen and the small displays inside them. The base stage
 * fades its canvas group through a single tween, and stages with an animation of their own stay
 * opaque and override that. During the search, a timer counts whole seconds while the radar
 * spreads its phases over the expected time; the two run separately, each on its own frame
 * updates. The nation element redraws itself from the current profile whenever the profile it
 * follows reports a change.
 */
#include "features/team_hub/loading/stage_views.h"

#include <array>
#include <memory>

#include "battle/contracts/battle_mode_provider.h"
#include "framework/feature_flags/feature_flags.h"
#include "framework/locators/battle_services.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "framework/utils/display_text.h"
#include "meta/events/meta_events.h"
#include "meta/server/follow_profile.h"
#include "meta/server/meta_server.h"
#include "platform/audio/sound.h"
#include "platform/core/format.h"
#include "platform/core/random.h"
#include "platform/localisation/localisation.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/matchmaking/matchmaking.proto.h"
#include "protomodel/requests/requests.proto.h"
#include "services/app/taptic_config.h"
#include "services/app/taptic_manager.h"
#include "ui/visual/general_looks.h"
#include "ui/visual/visual_config.h"

namespace game::team_hub {
namespace {

// Each entry is both an animator trigger and the prefix of its variants' triggers, so the names
// must match the animator's. The array's size also divides the search time.
constexpr std::array<std::string_view, 3> kRadarPhases{"short", "medium", "max"};
constexpr int kRadarVariants = 5;

float ExpectedSearchSeconds() {
  // A running battle mode knows the search time best. Otherwise it comes from the matchmaking
  // configuration for the player's rating, and is 0 if no entry fits.
  if (std::shared_ptr<battle::IBattleModeProvider> running; BattleServices::TryGet(running))
    return running->SearchOpponentSec;
  LoggerOf<SearchRadarController>().Error("Attempt to get searchTime from {0} but it hasn't ready yet.",
                                          "IBattleModeProvider");
  const auto tier = MetaServer::Config()->FindMatchmakingByModeConfig(
      static_cast<float>(MetaServer::Profile()->CurrentRating()), protomodel::requests::BattleMode::AiMode1X1);
  return tier ? static_cast<float>(tier->searchTime.OrEmpty().searchSeconds) : 0;
}

}  // namespace

void ScreenStageView::SetOpacity(float opacity) {
  // A fade still running would overwrite the opacity on its next step, so it is stopped first.
  _groupFadeTween.Kill();
  GetComponent<CanvasGroup>()->SetAlpha(opacity);
}

void ScreenStageView::Fade(float opacity, float duration) {
  // Only one fade may drive the group, or a show and a hide that overlap would pull it both ways.
  _groupFadeTween.Kill();
  _groupFadeTween = FadeTo(GetComponent<CanvasGroup>(), opacity, duration);
}

void MapView::Visit(Fields& fields) {
  fields("_nameGroup", _nameGroup);
  fields("_nameLabel", _nameLabel);
  fields("_nameFadeEase", _nameFadeEase);
}

void MapView::Setup(const std::string& mapLocKey) { _nameLabel->SetText(Translate(mapLocKey)); }

void MapView::SetNameAlpha(float alpha) {
  // As with the stage's own opacity, a running fade has to end before the value is set.
  _nameGroupTween.Kill();
  _nameGroup->SetAlpha(alpha);
}

void MapView::AnimateHideName(float duration) {
  _nameGroupTween = FadeTo(_nameGroup, 0, duration).SetEase(_nameFadeEase);
}

void MapTutorialView::Visit(Fields& fields) { fields("animator", _animator, "."); }

// The elements fade in one by one through their own animator, so the group itself is made opaque
// at once and the duration isn't used.
void MapTutorialView::AnimateShow(float /*duration*/) {
  SetupShown();
  _animator->Setup(false);
  _animator->Animate(false,
                     GlobalServices::Get<IFeatureFlags>()->IsActive("feature-short-tutorial-cake-animation-enabled"));
}

void MapTutorialView::AnimateHide(float /*duration*/) {
  // The group stays opaque while the elements animate away; setting it to 0 here would cut that
  // short.
  SetupShown();
  _animator->Animate(true, false);
}

void SearchModeElement::Visit(Fields& fields) {
  fields("_battleMode", _battleMode);
  fields("_activeState", _activeState);
  fields("_notActiveState", _notActiveState, "");
}

void SearchModeElement::Init(battle::BattleMode currentBattleMode) {
  SetVisible(_activeState, currentBattleMode == _battleMode);
  SetVisible(_notActiveState, currentBattleMode != _battleMode);
}

void SearchTimerController::Visit(Fields& fields) {
  fields("_labelTimeLeft", _labelTimeLeft);
  fields("_labelTimeEstimated", _labelTimeEstimated);
}

void SearchTimerController::Initialize(int searchSeconds) {
  _labelTimeEstimated->SetText(FormatOrEmpty(Translate("LoadingScreen/ESTIMATED_TIME"), searchSeconds));
  // Starting from 0 lets the same timer be used again for a new search.
  _elapsed = 0;
  SetText(_labelTimeLeft, 0);
}

void SearchTimerController::OnFrame() {
  const auto before = static_cast<int>(_elapsed);
  _elapsed += GameTime::Delta();
  // Only a new whole second goes on: from 2.98 to 3.01 updates the label and ticks, from 2.50 to
  // 2.52 does neither. A frame that spans several seconds ticks once.
  if (static_cast<int>(_elapsed) == before) return;
  SetText(_labelTimeLeft, static_cast<int>(_elapsed));
  Sound::PlayOneShot("event:/UI/search_time");
}

void SearchRadarController::Visit(Fields& fields) { fields("_animator", _animator, "."); }

void SearchRadarController::OnEnable() {
  _animator->Rebind();
  // The division is done in float: 20 seconds give about 6.67 per phase. The first phase starts at
  // once, so the others begin at about 6.67 and 13.33. A time of 0 starts them on the following
  // frames.
  _iterationDelay = ExpectedSearchSeconds() / kRadarPhases.size();
  _phase = 0;
  BeginNextPhase();
}

void SearchRadarController::OnFrame() {
  _iterationTimer += GameTime::Delta();
  // After the last phase _phase equals the array's size, which stops further triggers until the
  // next enable.
  if (_iterationTimer >= _iterationDelay && _phase < kRadarPhases.size()) BeginNextPhase();
}

void SearchRadarController::BeginNextPhase() {
  _iterationTimer = 0;
  // Callers must make sure that _phase is still inside the array; it is read first and then moved
  // on.
  const auto trigger = kRadarPhases[_phase++];
  // Sets two triggers per phase, the plain name and a random variant, for example "medium" and
  // "medium_3".
  const auto variant = Format("{0}_{1}", trigger, Random::Between(1, kRadarVariants + 1));
  _animator->SetTrigger(trigger);
  _animator->SetTrigger(std::string_view(variant));
}

void SearchView::Visit(Fields& fields) {
  fields("_searchTimerController", _searchTimerController, ".");
  fields("_modeElements", _modeElements);
  fields("_modeText", _modeText, "");
  fields("_modeTerms", _modeTerms);
}

void SearchView::SetupSearchView(battle::BattleMode battleMode, int searchSeconds) {
  for (const auto& element : _modeElements) element->Init(battleMode);
  _searchTimerController->Initialize(searchSeconds);
  // The other overload hides this label, so it has to be shown again here.
  SetVisible(_modeText, true);
  // The key is the mode's formatted name, so the keys in _modeTerms must be spelled the same way.
  // A mode without an entry leaves the label's text as it was.
  if (const auto term = _modeTerms.find(Format("{0}", battleMode)); _modeText && term != _modeTerms.end())
    _modeText->SetText(Translate(term->second));
}

// Leaves the mode elements as the last full setup left them.
void SearchView::SetupSearchView(int searchSeconds) {
  _searchTimerController->Initialize(searchSeconds);
  SetVisible(_modeText, false);
}

void FoundView::Visit(Fields& fields) { fields("_displayTime", _displayTime); }

Task<> FoundView::Display() {
  TapticManager::PlayTaptic(VisualConfigProvider::TapticConfig().enemyFoundTapticConfig);
  // The token ends the wait if the view is destroyed meanwhile.
  co_await DelaySeconds(_displayTime, DestroyToken());
}

void NationRatingElement::Visit(Fields& fields) {
  fields("_nation", _nation);
  fields("_valueLabels", _valueLabels);
  fields("_nameTexts", _nameTexts);
  fields("_activeState", _activeState);
  fields("_notActiveState", _notActiveState, "");
  fields("_updateOnEnable", _updateOnEnable);
}

void NationRatingElement::OnEnable() {
  // OnDisable ends this subscription, so a disabled element doesn't redraw. _updateOnEnable
  // governs only the extra redraw that follows here.
  _onProfile = FollowProfile(this, [this] { UpdateDisplay(); });
  if (_updateOnEnable) UpdateDisplay();
}

void NationRatingElement::UpdateDisplay() {
  const auto profile = MetaServer::Profile();
  for (const auto& label : _valueLabels) SetText(label, profile->RatingByNation(_nation));
  for (const auto& label : _nameTexts)
    label->SetText(Translate(VisualConfigProvider::NationResourcesConfig().GetResource(_nation).nameLocKey));
  // The ratings are shown for any nation; only the highlight depends on which one is selected.
  SetVisible(_activeState, profile->SelectedNation() == _nation);
  SetVisible(_notActiveState, profile->SelectedNation() != _nation);
}

}  // namespace game::team_hub
