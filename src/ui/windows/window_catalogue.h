// The catalogue of windows, which says of which template each window class is made.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "framework/scene/component_reference.h"
#include "platform/scene/class_reference.h"

namespace game {

class UIWindow;
class UIWindowCritical;

enum class UIWindowsContainerType : std::uint8_t { Mobile, Standalone };

using AssetReferenceUIWindow = ComponentReference<UIWindow>;
using AssetReferenceCriticalUIWindow = ComponentReference<UIWindowCritical>;

struct UIWindows {
  struct FFWindowOption {
    std::string FeatureFlag;
    AssetReferenceUIWindow Reference;
    void Visit(Fields& fields);
  };

  struct WindowSettings {
    ClassReference type;
    AssetReferenceUIWindow reference;
    std::vector<FFWindowOption> _featuredOptions;

    // The reference of the first option whose feature flag is on, or else the usual one.
    const AssetReferenceUIWindow& Reference() const;
    void Visit(Fields& fields);
  };

  std::vector<WindowSettings> Windows;
  void Visit(Fields& fields);
};

// Windows that work before, beside and outside the window service.
struct CriticalUIWindows {
  struct WindowSettings {
    ClassReference type;
    AssetReferenceCriticalUIWindow reference;
    int sortingOrder = 0;  // above all normal windows: 10,000 and more
    void Visit(Fields& fields);
  };

  std::vector<WindowSettings> Windows;
  void Visit(Fields& fields);
};

}  // namespace game
