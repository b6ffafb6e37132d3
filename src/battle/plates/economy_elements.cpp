#include "battle/plates/economy_elements.h"

#include <algorithm>

#include "battle/camera/camera_extensions.h"
#include "battle/views/view_helpers.h"
#include "framework/scene/view_extensions.h"
#include "platform/localisation/localisation.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "platform/world/camera.h"
#include "ui/visual/visual_config.h"

namespace game::plates {

void ResourceReceivedEffect::Visit(Fields& fields) {
  fields("Icon", Icon);
  fields("Color", Color);
  fields("Type", Type);
}

void UIResourceReceived::Visit(Fields& fields) {
  fields("_animator", _animator, ".");
  fields("_icon", _icon);
  fields("_amount", _amount);
  fields("_effects", _effects);
  fields("_defaultEffect", _defaultEffect);
}

void UIResourceReceived::VisitAnimation(AnimationEvents& events) {
  events("Release", [this] { Release(); });
}

const ResourceReceivedEffect& UIResourceReceived::GetEffect(ResourceReceivedEffect::ResourceType resourceType) const {
  const auto found = std::ranges::find(_effects, resourceType, &ResourceReceivedEffect::Type);
  return found == _effects.end() ? _defaultEffect : *found;
}

void UIResourceReceived::Show(const Vector3& position, int amount, ResourceReceivedEffect::ResourceType resourceType,
                              Ref<Transform> parent) {
  const auto& effect = GetEffect(resourceType);
  _icon->SetSprite(effect.Icon);
  _icon->SetColor(effect.Color);
  _amount->SetColor(effect.Color);
  _amount->SetText(Format("+{0}", amount));
  GetTransform()->SetParent(parent, Placement::Local);
  GetTransform()->SetLocalScale({1, 1, 1});
  _target = position;
  _isShowing = true;
}

void UIResourceReceived::OnLateFrame() {
  const auto camera = camera::CameraExtensions::GetCamera();
  if (!_isShowing || !camera) return;
  const auto point = camera->WorldToScreenPoint(_target);
  GetTransform()->SetPosition({point.x, point.y, 0});
}

void UIResourceReceived::Release() {
  _isShowing = false;
  onRelease.Raise(this);
  onRelease.Clear();
}

// The battle's numbers are a hair off: a fifth less may come as 19.9997 %.
std::string FormatReduction(float keptShare) {
  return Format("-{0}%", static_cast<int>((1 - keptShare) * 100 + 0.01f));
}

void DebuffEconomyUIElement::Visit(Fields& fields) {
  fields("_text", _text);
  fields("_background", _background, ".");
}

void DebuffEconomyUIElement::Init(float percent, int teamPoints) {
  _background->SetColor(VisualConfigProvider::DebuffEconomyResourceConfig().GetSetting(teamPoints).color);
  _text->SetText(FormatReduction(percent));
}

void DebuffExplanationStageUIElement::Visit(Fields& fields) {
  fields("_teamPointsLimitText", _teamPointsLimitText);
  fields("_debuffText", _debuffText);
  fields("_background", _background);
  fields("_divider", _divider);
}

void DebuffExplanationStageUIElement::Init(const DebuffEconomySettings& settings, bool dividerActive) {
  _teamPointsLimitText->SetText(settings.GetTeamPointsText());
  _debuffText->SetText(settings.text.empty() ? Translate(settings.localization) : settings.text);
  _background->SetColor(settings.color);
  SetVisible(_divider, dividerActive);
}

void DebuffExplanationUIElement::Visit(Fields& fields) { fields("stages", _stages); }

void DebuffExplanationUIElement::Init() {
  const auto& bands = VisualConfigProvider::DebuffEconomyResourceConfig().GetAll();
  for (std::size_t i = 0; i < _stages.size(); ++i) {
    SetVisible(_stages[i], i < bands.size());
    if (i < bands.size()) _stages[i]->Init(bands[i], i + 1 < _stages.size());
  }
}

void TeamPointsLimitUIElement::Visit(Fields& fields) {
  fields("_background", _background);
  fields("_incomeText", _incomeText);
}

void TeamPointsLimitUIElement::Init(const DebuffEconomySettings& settings) {
  _background->SetColor(settings.color);
  _incomeText->SetColor(settings.color);
}

void TierIcon::Visit(Fields& fields) {
  fields("icons", _icons);
  fields("icon", _icon, ".");
}

void TierIcon::Init(int tier) { _icon->SetSprite(_icons.at(static_cast<std::size_t>(tier) - 1)); }

}  // namespace game::plates
