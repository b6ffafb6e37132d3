/*
 * Shows one sheet and waits for its answer. Buttons, the close key and destruction all race to
 * complete the same source, and the first of them wins, as the others only try.
 */
#include "ui/stand_ins/stand_in_sheet.h"

#include "framework/locators/global_services.h"
#include "platform/assets/assets.h"
#include "platform/scene/scenes.h"
#include "platform/ui/input_field.h"
#include "platform/ui/label.h"
#include "platform/ui/selectable.h"
#include "ui/input/ui_input_actions.h"

namespace game {

Task<StandInSheet::Answer> StandInSheet::Show(Request request) {
  const auto sheet = co_await Assets::Instantiate<StandInSheet>("StandIns/Sheet");
  // Made before Fill, so that the sheet is destroyed also when Fill throws.
  const Subscription remove([object = sheet->GetGameObject()] { Destroy(object); });
  Scenes::Keep(sheet);
  sheet->Fill(request);
  const auto closeKey =
      GlobalServices::Get<IUIInputActions>()->OnCloseWindow([sheet] { sheet->_answer.TrySetResult(Answer{}); }, true);
  co_return co_await sheet->_answer.Task();
}

void StandInSheet::Fill(const Request& request) {
  if (request.buttons.empty() || request.buttons.size() > _buttons.size()) throw ArgumentOutOfRangeException("buttons");
  _title->SetText(request.title);
  _text->SetText(request.text);
  _field->GetGameObject()->SetActive(request.hasField);
  // Goes through all buttons of the template: those without a text are hidden and get no
  // subscription.
  for (std::size_t i = 0; i < _buttons.size(); ++i) {
    _buttons[i]->GetGameObject()->SetActive(i < request.buttons.size());
    if (i >= request.buttons.size()) continue;
    _buttons[i]->GetComponentInChildren<Label>()->SetText(request.buttons[i]);
    // The subscriptions belong to the sheet, so the bare pointer in them doesn't outlive it.
    _clicks.push_back(
        _buttons[i]->Clicked.Subscribe([this, i] { _answer.TrySetResult(Answer{i, _field->GetText()}); }));
  }
}

void StandInSheet::Visit(Fields& fields) {
  fields("_title", _title);
  fields("_text", _text);
  fields("_field", _field);
  fields("_buttons", _buttons);
}

}  // namespace game
