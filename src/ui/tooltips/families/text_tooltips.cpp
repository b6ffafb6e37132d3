/*
 * Shows texts supplied by the caller, with optional colours, widths and a link to details.
 * TooltipWithItemsPreview carries the shared title, description, width and buttons, and the simple
 * and battle pass views add their own labels in Setup. Initialize must run before the first Setup,
 * because it records the look that is used when a value is absent. The one-line view sets its text
 * at once but fits its width a frame later, in a task that can be cancelled.
 */
#include "ui/tooltips/families/text_tooltips.h"

#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "framework/utils/display_text.h"
#include "platform/localisation/localisation.h"
#include "platform/tasks/frame_loop.h"

namespace game {
namespace {

const LoggerOf<TooltipWithItemsPreview> s_log;

}  // namespace

void TooltipWithItemsPreview::Visit(Fields& fields) {
  TooltipViewBase::Visit(fields);
  fields("_title", _title);
  fields("_description", _description);
  fields("_infoButton", _infoButton);
  fields("_detailsButton", _detailsButton);
}

// Reads the colour and width as they are before a Setup changes them. Read later, they would be
// those of the last tooltip shown.
void TooltipWithItemsPreview::Initialize() {
  _defaultTitleColor = _title->GetColor();
  _defaultContainerWidth = GetRect()->SizeDelta().x;
}

void TooltipWithItemsPreview::SetTexts(const std::string& title, const std::optional<Color>& titleColor,
                                       const std::string& description) {
  SetLine(_title, title);
  // Written even without a colour of its own, so that a title doesn't inherit the one from the
  // previous tooltip.
  _title->SetColor(titleColor.value_or(_defaultTitleColor));
  SetLine(_description, description);
}

void TooltipWithItemsPreview::SetContainerWidth(std::optional<float> width) {
  GetRect()->SetSize(Axis::Horizontal, width.value_or(_defaultContainerWidth));
}

void TooltipWithItemsPreview::SetItemsPreviewCallback(const std::function<void()>& callback) {
  // Both fields must be bound. Otherwise a warning names which one is missing, and the buttons and
  // subscriptions stay as they are.
  if (!_infoButton || !_detailsButton)
    return s_log.Warning("Some item not setup properly: {0}={1} {2}={3}", "_infoButton", _infoButton != nullptr,
                         "_detailsButton", _detailsButton != nullptr);
  // Drops the subscriptions of the previous tooltip first, or its callback would still run on a
  // click.
  _onDetails.clear();
  SetVisible(_infoButton, callback != nullptr);
  SetVisible(_detailsButton, callback != nullptr);
  if (!callback) return s_log.Information("Callback is null");
  _onDetails.push_back(_infoButton->Clicked.Subscribe(callback));
  // Both fields can point to one button, and a second subscription would then run the callback
  // twice for each click.
  if (_detailsButton != _infoButton) _onDetails.push_back(_detailsButton->Clicked.Subscribe(callback));
}

void SimpleTooltipView::Visit(Fields& fields) {
  TooltipWithItemsPreview::Visit(fields);
  fields("_chance", _chance);
  fields("_requiredLabel", _requiredLabel);
  fields("_warnLabel", _warnLabel);
  fields("_divider", _divider, "");
}

void SimpleTooltipView::Setup(const SimpleTooltipValues& values) {
  SetTexts(values.title, values.titleColor, values.description);
  // The divider belongs to the title and goes when there is none.
  SetVisible(_divider, HasValue(values.title));
  // Only an absent chance hides the line; a chance of 0 is still put into the text.
  SetLine(_chance, values.chance ? TranslateWith("Shop/CHANCE_AMOUNT", *values.chance) : "");
  SetLine(_requiredLabel, values.requireText);
  SetLine(_warnLabel, values.warnText);
  SetContainerWidth(values.containerWidth);
  SetItemsPreviewCallback(values.itemsPreviewCallback);
}

void BattlePassTooltipView::Visit(Fields& fields) {
  TooltipWithItemsPreview::Visit(fields);
  fields("_needBattlePassText", _needBattlePassText);
}

void BattlePassTooltipView::Setup(const BattlePassTooltipValues& values) {
  SetTexts(values.title, values.titleColor, values.description);
  SetVisible(_needBattlePassText, values.needBattlePass);
  SetContainerWidth(values.containerWidth);
  SetItemsPreviewCallback(values.itemsPreviewCallback);
}

void OneLineFlexibleTooltipView::Visit(Fields& fields) {
  TooltipViewBase::Visit(fields);
  fields("_fitter", _fitter, ".");
  fields("_text", _text);
  fields("_maxContainerWidth", _maxContainerWidth);
  fields("_textAlignment", _textAlignment);
}

void OneLineFlexibleTooltipView::Initialize() { _defaultTextColor = _text->GetColor(); }

void OneLineFlexibleTooltipView::Setup(const OneLineFlexibleTooltipValues& values) {
  _text->SetText(values.text);
  _text->SetColor(values.textColor.value_or(_defaultTextColor));
  // Only the horizontal alignment can be chosen by the values. The label's vertical one is read
  // back and passed on unchanged.
  _text->SetAlignment(values.textAlignmentOptions.value_or(_textAlignment), _text->GetVerticalAlignment());
  // Setup returns without waiting for the fit. The token comes from _layoutPass, so OnDisable can
  // stop a fit that is still waiting.
  FitWidth(values.maxContainerWidth.value_or(_maxContainerWidth), _layoutPass.Begin(DestroyToken())).Forget();
}

// The view can be measured once it is active. It is still clear then.
Task<> OneLineFlexibleTooltipView::FitWidth(float maxWidth, CancellationToken token) {
  // Absorbs small layout differences: with a limit of 300, a width of 300.005 counts as fitting
  // and 300.02 doesn't.
  constexpr float kTolerance = 0.01f;
  // An earlier long text may have left the fitter unconstrained, so it is set back before
  // measuring.
  _fitter->SetFit(Axis::Horizontal, ContentSizeFitter::Fit::Preferred);
  co_await NextFrame();
  // The view may have been disabled or destroyed during the wait, so this check must come before
  // its rect is used.
  if (token.IsCancelled()) co_return;
  // Without a rebuild now, the size read next could still be that of the previous text.
  Layout::RebuildNow(*GetRect());
  if (GetRect()->Size().x < maxWidth + kTolerance) co_return;
  // The fitter has to let go first, or it would set the width back to the text's own. A text 420
  // wide with a limit of 300 ends up 300 wide and wraps.
  _fitter->SetFit(Axis::Horizontal, ContentSizeFitter::Fit::Unconstrained);
  GetRect()->SetSize(Axis::Horizontal, maxWidth);
}

}  // namespace game
