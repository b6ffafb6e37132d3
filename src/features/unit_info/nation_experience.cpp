/*
 * Shows a nation's experience as the profile's amount plus what the backend hasn't confirmed yet.
 * UpdateView computes the progress and fills texts and bars. Gain first sends out icons and then
 * calls UpdateView, so that the animated bar stays behind and OnExpCome moves it on with each
 * arrival. The list of flying icons links these steps: while it is empty, the bar simply equals
 * the progress. UpdateView has to come before the first Gain, which reuses its button position.
 */
#include "features/unit_info/nation_experience.h"

#include <algorithm>

#include "framework/utils/display_text.h"
#include "meta/server/meta_server.h"
#include "platform/animation/animator.h"
#include "platform/assets/assets.h"
#include "platform/localisation/localisation.h"
#include "platform/scene/template.h"
#include "protomodel/config/config.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "protomodel/progress/progress.proto.h"
#include "ui/visual/visual_config.h"

namespace game::unit_info {
namespace {

constexpr int kIconInterval = 100;  // milliseconds

// A card that the configuration lacks gives the nation of an empty entry instead of failing.
protomodel::cards::Nation NationOf(const std::string& cardId) {
  return MetaServer::Config()->cards.Get(cardId).OrEmpty().nation;
}

}  // namespace

void NationExperienceHandler::Visit(Fields& fields) {
  fields("_nationIcon", _nationIcon);
  fields("_sliderColor", _sliderColor);
  fields("_realExp", _realExp, "");
  fields("_level", _level);
  fields("_experience", _experience);
  fields("_particlesCanvas", _particlesCanvas);
  fields("_tooltipActivator", _tooltipActivator);
  fields("_tooltipTitle", _tooltipTitle);
  fields("_tooltipDescription", _tooltipDescription);
  fields("_experienceIconTemplate", _experienceIconTemplate);
  fields("_nationIconAnimator", _nationIconAnimator, "_nationIcon");
  fields("_fadeGroup", _fadeGroup, ".");
  fields("_nationLevelWithCounterLocale", _nationLevelWithCounterLocale);
  fields("_showDuration", _showDuration);
  fields("_fadeDuration", _fadeDuration);
  fields("_flyPaths", _flyPaths);
  fields("_expFlyDuration", _expFlyDuration);
  fields("_appearingLocalYOffset", _appearingLocalYOffset);
  fields("_appearingMoveDuration", _appearingMoveDuration);
  fields("_appearingEase", _appearingEase);
  fields("_disappearingLocalYOffset", _disappearingLocalYOffset);
  fields("_disappearingMoveDuration", _disappearingMoveDuration);
  fields("_disappearingEase", _disappearingEase);
}

void NationExperienceHandler::OnWake() {
  _fadeGroup->SetAlpha(0);
  _fadeGroup->SetBlocksPointers(false);
  // Both places are offsets from where the layout puts the bar, so this is read once, before any
  // tween moves it. With the default offsets and a bar at y = 0, it is shown at -62 and hidden at
  // 0.
  const auto place = _fadeGroup->GetRect()->AnchoredPosition();
  _shownPlace = place + Vector2{0, _appearingLocalYOffset};
  _hiddenPlace = place + Vector2{0, _disappearingLocalYOffset};
}

void NationExperienceHandler::OnDisable() {
  _visibility.Kill();
  _fadeGroup->SetAlpha(0);
  _fadeGroup->SetBlocksPointers(false);
  // The list is emptied before the icons go, so the next UpdateView finds none in flight and sets
  // the bar straight to the current value.
  for (const auto& icon : std::exchange(_flyingIcons, {})) Destroy(icon->GetGameObject());
}

void NationExperienceHandler::UpdateView(const std::string& cardId, std::int64_t pendingExperience,
                                         const Vector3& buttonPosition) {
  _buttonPosition = buttonPosition;
  const auto nation = NationOf(cardId);
  const auto experience = MetaServer::Profile()->inventory.OrEmpty().ExperienceByNation(nation) + pendingExperience;
  _progress = NationProgress::Of(experience, *MetaServer::Config());
  const auto& look = VisualConfigProvider::NationResourcesConfig().GetResource(nation);
  _nationIcon->SetSprite(look.ExperienceIcon);
  _sliderColor->SetColor(look.color);
  // Jumps to the new amount at once, ahead of the animated bar. A layout may do without this
  // image.
  if (_realExp) _realExp->SetFillAmount(_progress.Part());
  // With icons in flight the bar keeps its value for them to advance, unless the current amount
  // has dropped below it. A bar at 95 with a current amount of 3 goes to 3, as it could not count
  // up to that.
  if (_flyingIcons.empty() || _progress.current < _shownExperience) _shownExperience = _progress.current;
  ShowAnimatedBar();
  SetTexts(cardId);
}

void NationExperienceHandler::SetTexts(const std::string& cardId) {
  // A nation at level 0 is shown as level 1. Without a positive target there is nothing to count
  // towards, and the counter below stays blank.
  _level->SetText(TranslateWith(_nationLevelWithCounterLocale, std::max(_progress.level, 1)));
  _experience->SetText(_progress.target > 0
                           ? Format("{0} / {1}", ToShortString(_progress.current), ToShortString(_progress.target))
                           : "");
  const auto& rates = MetaServer::Config()->experienceSettings.OrEmpty();
  const auto& look = VisualConfigProvider::NationResourcesConfig().GetResource(NationOf(cardId));
  _tooltipActivator->Init(TranslateWith(_tooltipTitle, Translate(look.nameLocKey)),
                          TranslateWith(_tooltipDescription, rates.cardSubLevelUpExp, rates.cardLevelUpExp), false);
}

bool NationExperienceHandler::Gain(const std::string& cardId, std::int64_t gained, std::int64_t pendingExperience) {
  SetVisibility();
  // Must come before UpdateView. In the other order no icon would be in flight yet, and the bar
  // would jump to its end before the first one arrived. The gained amount only sets the number of
  // icons, so the pending experience has to include it already.
  SpawnExpVFX(static_cast<int>(gained));
  UpdateView(cardId, pendingExperience, _buttonPosition);
  // The profile's level leaves out pending experience, while _progress counts it.
  return _progress.level > MetaServer::Profile()->inventory.OrEmpty().LevelByNation(NationOf(cardId));
}

// Each gain shows the bar for the whole time again, from where it is at the moment.
void NationExperienceHandler::SetVisibility() {
  _visibility.Kill();
  _fadeGroup->SetBlocksPointers(true);
  const auto bar = _fadeGroup->GetRect();
  // Joined tweens run together and appended ones wait for those before. With the default values,
  // the bar takes 0.5 s to come, stays for 3 s and takes 0.5 s to leave. It lets pointers through
  // as soon as it starts to leave. The callback uses this object, hence the binding to it.
  _visibility = Sequence()
                    .Join(FadeTo(_fadeGroup, 1, _fadeDuration))
                    .Join(MoveTo(bar, _shownPlace, _appearingMoveDuration).SetEase(_appearingEase))
                    .AppendInterval(_showDuration)
                    .AppendCallback([this] { _fadeGroup->SetBlocksPointers(false); })
                    .Append(FadeTo(_fadeGroup, 0, _fadeDuration))
                    .Join(MoveTo(bar, _hiddenPlace, _disappearingMoveDuration).SetEase(_disappearingEase))
                    .BindTo(Ref(this));
}

void NationExperienceHandler::SpawnExpVFX(int count) {
  for (int i = 0; i < count; ++i) {
    const auto icon = Instantiate(_experienceIconTemplate, _particlesCanvas);
    // Listed before the launch, so that UpdateView and OnDisable know of icons that still wait for
    // their turn. Three icons start after 0, 100 and 200 milliseconds.
    _flyingIcons.push_back(icon);
    icon->Init(_particlesCanvas, _buttonPosition, _nationIcon->GetTransform()->Position(), _flyPaths, _expFlyDuration,
               [this](Ref<DeliverableResource> arrived) { OnExpCome(arrived); });
    icon->Launch(i * kIconInterval, {}).Forget();
  }
}

void NationExperienceHandler::OnExpCome(Ref<DeliverableResource> icon) {
  std::erase(_flyingIcons, icon);
  Destroy(icon->GetGameObject());
  _nationIconAnimator->SetTrigger("Blink");
  // Each arrival adds one point, and the last takes over the exact amount, which evens out any
  // difference. From 40 to 43 with three icons, the bar goes to 41, 42 and 43. The minimum keeps
  // it from running past the current amount.
  _shownExperience = _flyingIcons.empty() ? _progress.current : std::min(_shownExperience + 1, _progress.current);
  ShowAnimatedBar();
}

void NationExperienceHandler::ShowAnimatedBar() {
  _sliderColor->SetFillAmount(NationProgress{0, _shownExperience, _progress.target}.Part());
}

}  // namespace game::unit_info
