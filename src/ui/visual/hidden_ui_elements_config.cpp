/*
 * Pairs the stored names of hideable elements and their needs with the members holding them.
 */
#include "ui/visual/hidden_ui_elements_config.h"

namespace game {

void HiddenUIElementsConfig::HideableElement::Visit(Fields& fields) {
  fields("hideNeedsOr", hideNeedsOr);
  fields("elementId", elementId);
}

void HiddenUIElementsConfig::Visit(Fields& fields) { fields("elements", elements); }

}  // namespace game
