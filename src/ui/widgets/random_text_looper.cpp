/*
 * Draws hints at random from a shrinking copy of the list, which is refilled once it is empty.
 */
#include "ui/widgets/random_text_looper.h"

#include <utility>

#include "platform/core/random.h"

namespace game {

void RandomTextLooper::Visit(Fields& fields) {
  fields("_localizations", _localizations);
  fields("_localizationTarget", _localizationTarget);
  fields("_showTime", _showTime);
}

void RandomTextLooper::TryInit() {
  if (_timer) return;
  _timer.emplace(_showTime);
  NextHint();
}

void RandomTextLooper::NextHint() {
  if (_localizationsToApply.empty()) InitHints();
  if (_localizationsToApply.empty()) return;
  // Swapped to the back, the drawn hint can be removed without shifting the others.
  std::swap(GetRandom(_localizationsToApply), _localizationsToApply.back());
  _localizationTarget->SetTerm(std::move(_localizationsToApply.back().key));
  _localizationsToApply.pop_back();
}

void RandomTextLooper::AddHintAsNext(std::string term, float appendShowTime) {
  // Makes sure that there is a timer; the hint that this may show is replaced below.
  TryInit();
  _timer->SetSecondsForCycle(_showTime + appendShowTime);
  _localizationTarget->SetTerm(std::move(term));
}

void RandomTextLooper::OnFrame() {
  if (_timer->Expired()) NextHint();
}

}  // namespace game
