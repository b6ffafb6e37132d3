/*
 * Shows a short-lived widget with a fund's progress towards its next step. The overload that takes
 * an id looks up the fund's configuration and saved state, asks the provider for the target, loads
 * the icon and creates the widget under the given parent. It then calls Init, awaits Play and
 * takes the widget down when it leaves. The overload that takes a kind awaits the first one fund
 * by fund, so the widgets never overlap within one call.
 */
#include "features/growth_funds/growth_fund_progress.h"

#include <algorithm>

#include "features/growth_funds/providers/growth_fund_provider.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/ui/tween_extensions.h"
#include "meta/server/meta_server.h"
#include "platform/animation/tween.h"
#include "platform/assets/assets.h"
#include "platform/localisation/localisation.h"
#include "platform/scene/component_classes.h"
#include "platform/ui/canvas.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "ui/items/item_picture.h"
#include "ui/visual/item_looks.h"

namespace game::growth_funds {
namespace {

// Moves the widgets of one kind of fund aside.
struct GrowthFundTypeOffset {
  protomodel::growthfund::GrowthFundType Type{};
  float XOffset = 0;
  void Visit(Fields& fields) {
    fields("Type", Type);
    fields("XOffset", XOffset);
  }
};

class GrowthFundProgressWidgetView final : public UIBehaviour {
 public:
  void Init(Ref<Sprite> icon, const std::string& title, int progress, int target,
            protomodel::growthfund::GrowthFundType type) {
    _iconImage->SetSprite(icon);
    // Without an icon the image is switched off and the widget is shown all the same.
    _iconImage->SetEnabled(icon != nullptr);
    _titleText->SetText(title);
    _progressText->SetText(Format("{0}/{1}", progress, target));
    // A target below 1 would make the division meaningless, so the bar stays empty. Otherwise 30
    // of 120 fills 0.25, and 150 of 120 is capped at 1 while the text still reads 150/120.
    _progressSlider->SetFillAmount(
        target < 1 ? 0 : std::clamp(static_cast<float>(progress) / static_cast<float>(target), 0.f, 1.f));
    // The offset is added to the current position, so Init may run only once per widget, and
    // before Play, which takes the position it finds as the hidden one. A kind without an entry
    // stays where it is.
    if (const auto offset = std::ranges::find(_typeOffsets, type, &GrowthFundTypeOffset::Type);
        offset != _typeOffsets.end())
      GetRect()->SetAnchoredPosition(GetRect()->AnchoredPosition() + Vector2{offset->XOffset, 0});
  }

  // Joined tweens run together with the one appended before them. With the default durations that
  // makes 0.5 s in, 2 s of rest and 0.5 s out, 3 s in all, ending at the starting position.
  Task<> Play(CancellationToken token) {
    const auto hidden = GetRect()->AnchoredPosition();
    const auto shown = hidden + Vector2{0, _appearingLocalYOffset};
    _canvasGroup->SetAlpha(0);
    Sequence run;
    run.Append(FadeTo(_canvasGroup, 1, _fadeDuration));
    run.Join(MoveTo(GetRect(), shown, _moveDuration).SetEase(Ease::OutBack));
    run.AppendInterval(_showDuration);
    run.Append(FadeTo(_canvasGroup, 0, _fadeDuration));
    run.Join(MoveTo(GetRect(), hidden, _moveDuration).SetEase(Ease::InBack));
    return AsTask(run.BindTo(_canvasGroup), std::move(token));
  }

  void Visit(Fields& fields) override {
    fields("_iconImage", _iconImage);
    fields("_titleText", _titleText);
    fields("_progressText", _progressText);
    fields("_progressSlider", _progressSlider);
    fields("_canvasGroup", _canvasGroup, ".");
    fields("_typeOffsets", _typeOffsets);
    fields("_showDuration", _showDuration);
    fields("_fadeDuration", _fadeDuration);
    fields("_moveDuration", _moveDuration);
    fields("_appearingLocalYOffset", _appearingLocalYOffset);
  }

 private:
  Ref<Image> _iconImage;
  Ref<Label> _titleText;
  Ref<Label> _progressText;
  Ref<Image> _progressSlider;
  Ref<CanvasGroup> _canvasGroup;
  std::vector<GrowthFundTypeOffset> _typeOffsets;
  float _showDuration = 2;  // seconds
  float _fadeDuration = 0.5f;
  float _moveDuration = 0.5f;
  float _appearingLocalYOffset = -62;
};

const LoggerOf<GrowthFundProgressWidgetView> s_log;

}  // namespace

// The id, the parent and the token are taken by value because a coroutine outlives the call's
// temporaries once it has suspended.
Task<> ShowGrowthFundProgress(std::string growthFundId, Ref<Transform> parent, CancellationToken token) {
  const auto config = MetaServer::Config()->growthFunds.Get(growthFundId).Hold();
  const auto fund = MetaServer::Profile()->growthFunds.Get(growthFundId).Hold();
  if (!config) co_return s_log.Error("Growth fund config not found for id: {0}", growthFundId);
  if (!fund) co_return s_log.Error("Growth fund not found in profile for id: {0}", growthFundId);
  const int target = GlobalServices::Get<IGrowthFundProvider>()->GetTargetProgressValue(growthFundId);
  // The provider also answers 0 for a fund it can't find, but those cases have been logged and
  // left above.
  if (target == 0) co_return;  // all steps are reached
  // Locals are destroyed in reverse order, so this outlives the guard further down: the widget
  // goes before the assets it shows.
  OwnAssets assets;
  const auto icon = co_await VisualConfigUtils::LoadAddressedSprite(assets.Get(), config->iconAddress, token);
  // Checked before the icon, so that a cancelled load isn't also reported as a failed one. The
  // parent is checked only now because it may have been destroyed during the wait.
  if (token.IsCancelled()) co_return s_log.Warning("Loading icon was canceled for growth fund: {0}", growthFundId);
  if (!parent) co_return;
  if (!icon) s_log.Warning("Failed to load icon for growth fund: {0}", growthFundId);
  const auto view = co_await Assets::Instantiate<GrowthFundProgressWidgetView>("GrowthFunds/Progress", parent);
  // Takes the widget down however the coroutine ends. The view may already be gone by then, for
  // example along with its parent.
  const Subscription remove([view] {
    if (view) Destroy(view->GetGameObject());
  });
  view->Init(icon, Translate(config->titleLoc), fund->progress, target, config->type);
  co_await view->Play(token);
}

Task<> ShowGrowthFundProgress(protomodel::growthfund::GrowthFundType type, Ref<Transform> parent,
                              CancellationToken token) {
  for (const auto& fund : GlobalServices::Get<IGrowthFundProvider>()->GetGrowthFundsByType(type))
    co_await ShowGrowthFundProgress(std::string(fund.config->id), parent, token);
}

// The view class is local to this file, so it has to be registered from here.
void RegisterGrowthFundProgress() { ComponentClasses::Register<GrowthFundProgressWidgetView>(); }

}  // namespace game::growth_funds
