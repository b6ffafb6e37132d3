/*
 * Draws the page of a draw event: title with counters and timer, guaranteed and featured rewards,
 * and a row of buttons that pay for openings. Fill hands the model to the child views, while the
 * featured list comes later, once the backend has said whether a unit may be chosen. The purchase
 * buttons have models of their own, asked for again each time the refresh timer runs out, because
 * they change while the page stays open. Clicks travel from a button through OnClicked to Draw,
 * which passes them on to the page's actions.
 */
#include "features/events/draw/draw_page.h"

#include <algorithm>

#include "framework/localisation/localized_time.h"
#include "framework/locators/global_services.h"
#include "framework/scene/rich_text.h"
#include "framework/scene/view_extensions.h"
#include "framework/utils/display_text.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "platform/tasks/frame_loop.h"
#include "services/guidance/tutorial_controller.h"
#include "services/guidance/tutorial_facade.h"
#include "services/guidance/tutorial_step_data.h"
#include "ui/guidance/ui_object_button_click_handler.h"
#include "ui/visual/item_looks.h"
#include "ui/windows/ui_object.h"

namespace game::events {
namespace {

// Two tutorial systems are asked, and either one is enough. The older controller may be absent or
// have no current step, so both pointers are checked before the id is read.
bool IsTutorialRunning() {
  using simulation::TutorialId;
  const auto controller = TutorialController::Instance();
  return (controller && controller->CurrentTutorial && controller->CurrentTutorial->id == TutorialId::BuyCards) ||
         GlobalServices::Get<INewTutorialFacade>()->IsMetaTutorialInProgress(TutorialId::BuyCards);
}

}  // namespace

// With a format of "A sure hit in {0}" and 12 of 30, the text gets "12/30" in colour and the
// highlight is laid under it. With 0 of 30 it gets just a bold "30" and no highlight. The old
// highlight goes first, since it was measured for the former text.
void HighlightedProgressText::Show(const std::string& format, int current, int required) {
  SetVisible(_highlight, false);
  _placing.Cancel();
  if (current < 1) return _text->SetText(FormatOrEmpty(format, "<b>" + std::to_string(required) + "</b>"));
  // Kept apart from the markup around it, because PlaceHighlight searches the label for exactly
  // these characters.
  const auto value = Format("{0}/{1}", current, required);
  _text->SetText(FormatOrEmpty(format, " " + ToBoldWithColor(value, _progressColor)));
  // A translation without the placeholder shows no progress, so there is nothing to highlight. The
  // value holds digits and a slash, so widening it char by char loses nothing.
  if (format.find("{0}") != format.npos) PlaceHighlight(std::u16string(value.begin(), value.end())).Forget();
}

// Takes the value by copy, because the coroutine goes on after Show has returned and its own
// string is gone.
Task<> HighlightedProgressText::PlaceHighlight(std::u16string value) {
  const auto placing = _placing.Begin(DestroyToken());
  co_await NextFrame();  // the text has its room then
  // A newer Show may have changed the text during the frame, or the component may be destroyed.
  // Going on would place the highlight by outdated characters.
  if (placing.IsCancelled()) co_return;
  const auto characters = _text->Characters();
  const auto first = std::ranges::search(characters, value, {}, &Label::Character::character);
  // If the label doesn't hold the value, the highlight stays hidden, as Show left it.
  if (first.empty()) co_return;
  const auto& from = first.front().place;
  const auto& to = first.back().place;
  // From the left edge of the first character to the right edge of the last. With the first at x
  // 100 and the last at 140, 10 wide, the width is 50 and the centre lies at 125. A margin of 5 on
  // each side then makes the highlight 60 wide.
  const float width = to.x + to.width - from.x;
  _highlight->SetAnchoredPosition({from.x + width / 2, from.y + from.height / 2});
  _highlight->SetSizeDelta({width + 2 * _margin.x, from.height + 2 * _margin.y});
  SetVisible(_highlight, true);
}

// Ties each name to its member. _placing isn't listed, as it is state of the running page and not
// a setting.
void HighlightedProgressText::Visit(Fields& fields) {
  fields("_text", _text);
  fields("_highlight", _highlight);
  fields("_progressColor", _progressColor);
  fields("_margin", _margin);
}

void EventTitleView::Init(const DrawSubscreenModel& model) {
  const auto& config = *model.InGameEventConfig;
  _event = model.InGameEvent;
  _title->SetText(Translate(config.subScreenTitle));
  _description->SetText(Translate(config.subScreenDescription));
  // The two counters appear together or not at all. If either text is missing, the page falls back
  // to the single points description, and if that is missing too, it shows none of the three.
  const bool hasCounters =
      HasValue(config.subScreenPointsFeaturedDescription) && HasValue(config.subScreenPointsGuaranteedDescription);
  SetVisible(_guaranteedDescription, hasCounters);
  SetVisible(_featuredDescription, hasCounters);
  SetVisible(_pointsDescription, !hasCounters && HasValue(config.subScreenPointsDescription));
  if (hasCounters) {
    const auto show = [](auto& view, const auto& term, const GuaranteedUnitsListModel& list) {
      view->Show(Translate(term), list.Attempt, list.RequiredAttempt);
    };
    show(_guaranteedDescription, config.subScreenPointsGuaranteedDescription, model.GuaranteedUnitsList);
    show(_featuredDescription, config.subScreenPointsFeaturedDescription, model.FeaturedUnitsList);
  } else if (HasValue(config.subScreenPointsDescription)) {
    _pointsDescription->SetText(Translate(config.subScreenPointsDescription));
  }
  // Sets the time at once, so the plate doesn't wait for the first OnLateFrame.
  _timer->SetTime(_event->TimeRemaining());
}

void EventTitleView::OnLateFrame() {
  // No event is known before the first Init, and components may get frames earlier than that.
  if (_event) _timer->UpdateTimer(GameTime::Delta(), _event->TimeRemaining());
}

void EventTitleView::Visit(Fields& fields) {
  fields("_title", _title);
  fields("_description", _description);
  fields("_pointsDescription", _pointsDescription);
  fields("_guaranteedDescription", _guaranteedDescription);
  fields("_featuredDescription", _featuredDescription);
  fields("_timer", _timer);
}

void GuaranteedUnitsListView::Init(const GuaranteedUnitsListModel& model) {
  _rewardsListView->Init(model.Rewards);
  // Without a required number there is no progress to show. The return below also keeps the
  // division from a zero.
  SetVisible(_slider, model.RequiredAttempt > 0);
  if (model.RequiredAttempt <= 0) return;
  const float progress = static_cast<float>(model.Attempt) / static_cast<float>(model.RequiredAttempt);
  // The bar only ever grows in animation. After 12 of 30 it stands at 0.4; a new round at 1 of 30
  // is about 0.03, so it drops to zero and rises from there instead of running backwards.
  if (progress < _slider->CurrentValue()) _slider->SetValueImmediate(0);  // a new round, or another event
  _slider->SetValueAnimated(progress);
}

void GuaranteedUnitsListView::Visit(Fields& fields) {
  fields("_slider", _slider);
  fields("_rewardsListView", _rewardsListView);
}

void PurchaseButtonView::OnWake() {
  _payButton->ClickedAsync.Subscribe(this, &PurchaseButtonView::Buy);
  _adButton->ClickedAsync.Subscribe(this, &PurchaseButtonView::WatchAd);
}

void PurchaseButtonView::Init(const PurchaseButtonModel& model, protomodel::common::CurrencyId currency,
                              const std::string& eventId) {
  // Kept for later: ShowLabel reads the state from it, and a click reports its multiplier.
  _model = model;
  // An ad that is ready replaces payment on this button. In the other states, cooldown included,
  // the player can still pay.
  const bool isFree = model.State == PurchaseButtonModel::AdsState::Available;
  SetVisible(_adButton, isFree);
  SetVisible(_payButton, !isFree);
  _multiplierText->SetText(TranslateWith("Draw/OPEN", model.Multiplier));
  _priceText->SetText(std::to_string(model.Price));
  _priceText->SetColor(model.IsEnoughCurrency ? _enoughColor : _notEnoughColor);
  VisualConfigUtils::ApplyAmountIcon(VisualConfigUtils::CurrencyIdToAmountIcon(currency), _currencyImage);
  ShowLabel(eventId);
}

void PurchaseButtonView::ShowLabel(const std::string& eventId) {
  using enum PurchaseButtonModel::AdsState;
  // Hidden here for OnlyPurchase, which is why the default branch below has nothing to do.
  SetVisible(_labelText, _model.State != OnlyPurchase);
  switch (_model.State) {
    case NoAdsAvailable: return _labelText->SetText(Translate("Draw/NO_ADS"));
    case OnCooldown:
      // The waiting time is read from the profile on each call, so the repeated refresh of the
      // buttons makes it count down.
      return _labelText->SetText(
          TranslateWith("Draw/FREE_IN", GetLocalizedTime(MetaServer::Profile()->GetAdCooldown(eventId))));
    case Available: return _labelText->SetText(Translate("Draw/FREE_NOW"));
    default: return;
  }
}

// Goes by which button is visible, so it gives the right one only after Init has chosen between
// them.
Ref<Button> PurchaseButtonView::ActiveButton() const {
  const auto& button = _adButton->GetGameObject()->IsActive() ? _adButton : _payButton;
  return button->GetComponent<Button>();
}

void PurchaseButtonView::Visit(Fields& fields) {
  fields("_payButton", _payButton);
  fields("_adButton", _adButton);
  fields("_multiplierText", _multiplierText);
  fields("_priceText", _priceText);
  fields("_currencyImage", _currencyImage);
  fields("_labelText", _labelText);
  fields("_enoughColor", _enoughColor);
  fields("_notEnoughColor", _notEnoughColor);
}

void DrawSubscreenView::OnWake() {
  _selectButton->ClickedAsync.Subscribe(this, &DrawSubscreenView::SelectUnit);
  _replaceButton->ClickedAsync.Subscribe(this, &DrawSubscreenView::SelectUnit);
  _infoButton->ClickedAsync.Subscribe(this, &DrawSubscreenView::ShowRules);
  _skipAnimationCheckBox->ValueChanged.Subscribe(this, &DrawSubscreenView::OnSkipAnimationChanged);
}

void DrawSubscreenView::Fill(bool) {
  const auto& model = Model();
  _eventTitleView->Init(model);
  _backgroundImage->Show(model.InGameEventConfig->subScreenImage, Context().assets);
  SetVisible(_guaranteedUnitsListView, !model.GuaranteedUnitsList.Rewards.empty());
  _guaranteedUnitsListView->Init(model.GuaranteedUnitsList);
  // Not waited for, so a slow answer from the backend doesn't hold up the rest of the page.
  ShowFeaturedList().Forget();
  // Set silently, so that showing the stored choice isn't taken for a change made by the player.
  _skipAnimationCheckBox->SetOnSilently(Actions().IsDrawAnimationSkipped());
  ShowButtons();
}

void DrawSubscreenView::Clear() {
  // Comes before the lists are disposed, so that a late answer can't fill the featured one again.
  _featuredList.Cancel();
  _guaranteedUnitsListView->Dispose();
  _featuredUnitsListView->Dispose();
}

// Whether there is a choice may have to be asked of the backend first.
Task<> DrawSubscreenView::ShowFeaturedList() {
  const auto load = _featuredList.Begin(DestroyToken());
  // Hidden while the answer is awaited, or the list of the former model would stay in view.
  SetVisible(_featuredUnitsListView, false);
  const bool canSelect = co_await Actions().CanSelectDrawItem(EventId());
  // Cancellation is tested first, because after Clear the model may no longer be there to read. An
  // empty list is still shown when the player can choose, since it carries the select button.
  if (load.IsCancelled() || (Model().FeaturedUnitsList.Rewards.empty() && !canSelect)) co_return;
  SetVisible(_featuredUnitsListView, true);
  _featuredUnitsListView->Init(Model().FeaturedUnitsList);
  SetVisible(_selectButton, canSelect && !Model().HasSelectedFeaturedItem);
  SetVisible(_replaceButton, canSelect && Model().HasSelectedFeaturedItem);
}

// Fits the row to the models and reuses the buttons it has: with three buttons and two models, one
// goes back to the pool and two are filled anew.
void DrawSubscreenView::ShowButtons() {
  const auto models = Actions().GetPurchaseButtons(EventId());
  while (_buttons.size() > models.size()) {
    _buttonsPool->Release(_buttons.back());
    _buttons.pop_back();
  }
  while (_buttons.size() < models.size()) {
    const auto button = _buttons.emplace_back(_buttonsPool->GetOrCreate(_buttonsContainer));
    // A button from the pool may still have the subscription of its earlier use. Without the
    // clearing, one click could start two draws.
    button->OnClicked.Clear();
    button->OnClicked.Subscribe(this, &DrawSubscreenView::Draw);
  }
  for (std::size_t i = 0; i < models.size(); ++i) _buttons[i]->Init(models[i], Model().CurrencyId, EventId());
  // Must follow the Init calls, because ActiveButton depends on which button they made visible.
  MarkForTutorial();
}

// The tutorial points at the first button, and locks the others.
void DrawSubscreenView::MarkForTutorial() const {
  const bool isRunning = IsTutorialRunning();
  for (const auto& button : _buttons) {
    const auto id = !isRunning                   ? UIElementId::None
                    : button == _buttons.front() ? UIElementId::DrawSubscreen_BuyBtnEnabled
                                                 : UIElementId::DrawSubscreen_BuyBtnDisabled;
    const auto element = button->GetComponent<UIObject>();
    // This runs at every refresh, so a button that has its id already is left alone.
    if (element->Id() == id) continue;
    element->UpdateId(id);
    if (id != UIElementId::DrawSubscreen_BuyBtnEnabled) continue;
    // The handler stays on the pooled button, so it is looked for first and added just once.
    auto reporter = button->GetComponent<UIObjectButtonClickHandler>();
    if (!reporter) reporter = button->GetGameObject()->AddComponent<UIObjectButtonClickHandler>();
    reporter->SetUIElementId(id);
    reporter->SetButton(button->ActiveButton());
  }
}

// Prices, ads and their waiting times change by themselves.
void DrawSubscreenView::OnFrame() {
  // The timer is asked only while there is a model, as ShowButtons reads the model.
  if (HasModel() && _refresh.Expired()) ShowButtons();
}

Task<> DrawSubscreenView::Draw(int multiplier, bool wantWatchAd) {
  // The button awaits what its event returns, so without a model it gets a task that is already
  // complete.
  return HasModel() ? Actions().OnDrawButtonClicked(EventId(), multiplier, wantWatchAd) : CompletedTask();
}

void DrawSubscreenView::OnSkipAnimationChanged(bool isOn) {
  if (HasModel()) Actions().SetDrawAnimationSkipped(isOn);
}

void DrawSubscreenView::Visit(Fields& fields) {
  EventPage::Visit(fields);
  fields("_backgroundImage", _backgroundImage);
  fields("_eventTitleView", _eventTitleView);
  fields("_guaranteedUnitsListView", _guaranteedUnitsListView);
  fields("_featuredUnitsListView", _featuredUnitsListView);
  fields("_selectButton", _selectButton);
  fields("_replaceButton", _replaceButton);
  fields("_buttonsContainer", _buttonsContainer);
  fields("_buttonsPool", _buttonsPool);
  fields("_skipAnimationCheckBox", _skipAnimationCheckBox);
  fields("_infoButton", _infoButton);
}

}  // namespace game::events
