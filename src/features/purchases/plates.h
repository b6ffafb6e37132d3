// The small signs on offers and goods: a discount, the time that is left, how many are left.
#pragma once

#include "framework/pools/local_pool.h"
#include "platform/core/date_time.h"
#include "platform/localisation/localized_text.h"

namespace protomodel::shop {
struct Offer;
}

namespace game::purchases {

class IDiscountPlate : public virtual Object {
 public:
  virtual IDiscountPlate& SetDiscount(int value, bool addMinusSign) = 0;
  virtual IDiscountPlate& SetActive(bool value) = 0;
  virtual IDiscountPlate& SetBonus(int value) = 0;
};

class DiscountPlate final : public Component, public Implements<IDiscountPlate> {
 public:
  IDiscountPlate& SetDiscount(int value, bool addMinusSign) override;
  IDiscountPlate& SetActive(bool value) override;
  IDiscountPlate& SetBonus(int value) override;
  void Visit(Fields& fields) override;

 private:
  void Show(const char* term, const std::string& text);

  Ref<LocalizedText> _label;  // may be left out
  Ref<Label> _value;
};

class ITimerPlate : public virtual Object {
 public:
  virtual void SetTime(TimeSpan timeSpan) = 0;
  virtual void UpdateTimer(float deltaTime, TimeSpan timeSpan) = 0;
};

// Hidden once the time is over, and where it has no end. Its owner sets the time when it fills the plate and updates it
// every frame; the text changes only now and then.
class TimerPlate : public Component, public Implements<ITimerPlate> {
 public:
  void SetTime(TimeSpan timeSpan) override;
  void UpdateTimer(float deltaTime, TimeSpan timeSpan) override;
  bool IsUpdateReady(float deltaTime);  // the same without a time, for owners that would have to compute it
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void OnLanguageChanged() { _currentRefreshDelaySeconds = _refreshDelaySeconds; }  // the next update writes it anew

  Ref<Label> _text;
  float _refreshDelaySeconds = 20;
  float _currentRefreshDelaySeconds = 0;
};

class IOfferTimerPlate : public virtual Object {
 public:
  virtual void SetTime(const protomodel::shop::Offer& offer) = 0;
  virtual void UpdateTimer(float deltaTime, const protomodel::shop::Offer& offer) = 0;
};

class OfferTimerPlate final : public TimerPlate, public Implements<IOfferTimerPlate> {
 public:
  using TimerPlate::SetTime;
  using TimerPlate::UpdateTimer;
  void SetTime(const protomodel::shop::Offer& offer) override;
  void UpdateTimer(float deltaTime, const protomodel::shop::Offer& offer) override;
};

class IQuantityPlate : public virtual Object {
 public:
  virtual void SetValue(int quantity) = 0;
};

class QuantityPlate final : public Component, public Implements<IQuantityPlate> {
 public:
  void SetValue(int quantity) override;  // hidden for the last one
  void Visit(Fields& fields) override;

 private:
  int _minQuantityToShow = 2;
  Ref<Label> _text;
};

}  // namespace game::purchases
