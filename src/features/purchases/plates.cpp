/*
 * Fills and hides the small plates of offers and goods through their labels and game objects. A
 * TimerPlate adds up the frame times that its owner passes in and writes its text again once the
 * refresh delay is reached; OfferTimerPlate goes the same way but takes the time left from the
 * offer.
 */
#include "features/purchases/plates.h"

#include "framework/localisation/localized_time.h"
#include "platform/localisation/localisation.h"
#include "protomodel/shop/offer.h"

namespace game::purchases {

IDiscountPlate& DiscountPlate::SetDiscount(int value, bool addMinusSign) {
  Show("Shop/DISCOUNT", Format("{0}{1}%", addMinusSign ? "-" : "", value));
  return *this;
}

IDiscountPlate& DiscountPlate::SetActive(bool value) {
  GetGameObject()->SetActive(value);
  return *this;
}

IDiscountPlate& DiscountPlate::SetBonus(int value) {
  Show("Shop/BONUS", Format("+{0}%", value));
  return *this;
}

void DiscountPlate::Show(const char* term, const std::string& text) {
  if (_label) _label->SetTerm(term);
  _value->SetText(text);
}

void DiscountPlate::Visit(Fields& fields) {
  fields("_label", _label, "");
  fields("_value", _value);
}

void TimerPlate::OnWake() { Localisation::LanguageChanges().Subscribe(this, &TimerPlate::OnLanguageChanged); }

// What never ends lasts until the calendar does.
void TimerPlate::SetTime(TimeSpan timeSpan) {
  constexpr std::chrono::years kForever{1000};
  // Zero or less hides the plate, and so does a span of 1000 years or more.
  const bool isLeft = timeSpan > TimeSpan::zero() && timeSpan < kForever;
  GetGameObject()->SetActive(isLeft);
  if (isLeft) _text->SetText(GetLocalizedTime(timeSpan));
}

void TimerPlate::UpdateTimer(float deltaTime, TimeSpan timeSpan) {
  if (IsUpdateReady(deltaTime)) SetTime(timeSpan);
}

bool TimerPlate::IsUpdateReady(float deltaTime) {
  // With the default delay of 20, calls with 0.5 answer yes at the fortieth, and the count starts
  // again from zero.
  _currentRefreshDelaySeconds += deltaTime;
  if (_currentRefreshDelaySeconds < _refreshDelaySeconds) return false;
  _currentRefreshDelaySeconds = 0;
  return true;
}

void TimerPlate::Visit(Fields& fields) {
  fields("_text", _text);
  fields("_refreshDelaySeconds", _refreshDelaySeconds);
}

void OfferTimerPlate::SetTime(const protomodel::shop::Offer& offer) { SetTime(offer.TimeRemaining()); }

void OfferTimerPlate::UpdateTimer(float deltaTime, const protomodel::shop::Offer& offer) {
  // Asks for the offer's remaining time only when a refresh is due.
  if (IsUpdateReady(deltaTime)) SetTime(offer);
}

void QuantityPlate::SetValue(int quantity) {
  // With the default minimum of 2, one piece hides the plate and two show it.
  const bool isShown = quantity >= _minQuantityToShow;
  GetGameObject()->SetActive(isShown);
  if (isShown) _text->SetText(TranslateWith("Shop/IN_STOCKS", quantity));
}

void QuantityPlate::Visit(Fields& fields) {
  fields("_minQuantityToShow", _minQuantityToShow);
  fields("_text", _text);
}

}  // namespace game::purchases
