/*
 * Gives each info panel a window type of its own and finds that type for a value of InfoPanelType.
 * The classes add nothing to their base; they differ as types, which is what registration and
 * lookup go by.
 */
#include "tutorial/ui/info_panels.h"

#include <array>

#include "platform/scene/component_classes.h"

namespace game::tutorial {

class TutorialInfoPanel1 final : public TutorialInfoPanelBase {};
class TutorialInfoPanel2 final : public TutorialInfoPanelBase {};
class TutorialInfoPanel3 final : public TutorialInfoPanelBase {};
class TutorialInfoPanel4 final : public TutorialInfoPanelBase {};
class TutorialInfoPanel5 final : public TutorialInfoPanelBase {};
class TutorialInfoPanel6 final : public TutorialInfoPanelBase {};
class TutorialInfoPanel7 final : public TutorialInfoPanelBase {};
class TutorialInfoPanel8 final : public TutorialInfoPanelBase {};
class TutorialInfoPanel9 final : public TutorialInfoPanelBase {};
class TutorialInfoPanel10 final : public TutorialInfoPanelBase {};
class TutorialInfoPanel11 final : public TutorialInfoPanelBase {};
class TutorialInfoPanel12 final : public TutorialInfoPanelBase {};
class TutorialInfoPanel13 final : public TutorialInfoPanelBase {};

namespace {

template <class... Panels>
struct PanelList {
  // The place in the list is the value of the enum, so both must keep the same order:
  // TutorialInfoPanel3 has the value 2 and finds the third type.
  static constexpr std::array kTypes = {Type::Of<Panels>()...};
  static void Register() { ComponentClasses::Register<Panels...>(); }
};
using Panels =
    PanelList<TutorialInfoPanel1, TutorialInfoPanel2, TutorialInfoPanel3, TutorialInfoPanel4, TutorialInfoPanel5,
              TutorialInfoPanel6, TutorialInfoPanel7, TutorialInfoPanel8, TutorialInfoPanel9, TutorialInfoPanel10,
              TutorialInfoPanel11, TutorialInfoPanel12, TutorialInfoPanel13>;

}  // namespace

// A value beyond the list makes at() throw std::out_of_range instead of reading past the array.
Type TypeOfInfoPanel(InfoPanelType panel) { return Panels::kTypes.at(static_cast<std::size_t>(panel)); }

void RegisterInfoPanels() { Panels::Register(); }

}  // namespace game::tutorial
