/*
 * Ties the catalogues to the field names of their data and picks a window's template by feature
 * flags.
 */
#include "ui/windows/window_catalogue.h"

#include <algorithm>

#include "framework/feature_flags/feature_flags.h"
#include "framework/locators/global_services.h"
#include "platform/core/fields.h"

namespace game {

void UIWindows::FFWindowOption::Visit(Fields& fields) {
  fields("_featureFlag", FeatureFlag);
  fields("_reference", Reference);
}

const AssetReferenceUIWindow& UIWindows::WindowSettings::Reference() const {
  // Entries without options return before the flag service is looked up, so they don't depend on
  // it.
  if (_featuredOptions.empty()) return reference;
  const auto flags = GlobalServices::Get<IFeatureFlags>();
  // The order of the list decides: with three options of which the second and third are on, the
  // second is taken.
  const auto option = std::ranges::find_if(_featuredOptions,
                                           [&](const FFWindowOption& one) { return flags->IsActive(one.FeatureFlag); });
  // The result refers into this entry, so it must not outlive the catalogue.
  return option == _featuredOptions.end() ? reference : option->Reference;
}

void UIWindows::WindowSettings::Visit(Fields& fields) {
  fields("type", type);
  fields("reference", reference);
  fields("_featuredOptions", _featuredOptions);
}

void UIWindows::Visit(Fields& fields) { fields("_windows", Windows); }

void CriticalUIWindows::WindowSettings::Visit(Fields& fields) {
  fields("type", type);
  fields("reference", reference);
  fields("sortingOrder", sortingOrder);
}

void CriticalUIWindows::Visit(Fields& fields) { fields("_windows", Windows); }

}  // namespace game
