// The events window: a page, the list of events beside it and, for draws, tabs above it. Its state decides what it
// shows.
#pragma once

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

#include "features/events/window/event_page.h"
#include "features/events/window/side_bar.h"
#include "ui/widgets/toggle_buttons.h"
#include "ui/windows/light_window.h"
#include "ui/windows/ui_input_controller.h"

namespace game::events {

class InGameEventsUIWindow final : public LightUIWindow<InGameEventsUIWindow>,
                                   public Implements<IUIWindowInputSwitchTab> {
 public:
  void Init(InGameEventsUIWindowMode mode, EventPageContext context);
  // Without a model it says that there is nothing to see. An update shows the same page with new values, unless the
  // event has given way to another one, or has come back.
  void ShowPage(SubScreenModelPtr model, const EventsByTab& events, bool isUpdate);
  void UpdateAllSideBarElements() { _sideBarController->UpdateAllSideBarElements(); }

  void SwitchTab() override { _sideBarController->SelectNextEvent(); }
  Task<> HideView(CancellationToken token, bool isAnimated) override;
  void Visit(Fields& fields) override;

 protected:
  void OnAwake() override;

 private:
  static constexpr int MaxTabsCount = 5;

  bool TryCreateTabs(const std::string& activeTab, const EventsByTab& events);
  void OnTabChanged(Ref<UIToggleButton> tab);
  void Clear();

  struct HeaderLocalization {
    InGameEventsUIWindowMode _mode{};
    std::string _term;
    void Visit(Fields& fields);
  };

  Ref<GameObject> _notAvailableBlock;
  Ref<GameObject> _mainImage;
  std::vector<Ref<InGameSubScreenBase>> _subScreens;
  Ref<InGameEventsSideBarController> _sideBarController;
  std::vector<HeaderLocalization> _headerLocalizationsByMode;
  Ref<Label> _header;
  Ref<GameObject> _tabsContainer;
  Ref<ToggleController> _toggleController;

  InGameEventsUIWindowMode _mode{};
  EventPageContext _context;
  Ref<InGameSubScreenBase> _currentSubScreen;
  using Round = std::pair<std::string, std::int64_t>;  // an event's id, and when it has begun
  Round _round;                                        // that is shown
  EventsByTab _events;
};

}  // namespace game::events
