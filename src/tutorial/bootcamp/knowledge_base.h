// The bootcamp's book: each chapter that the player has won opens some of its pages.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "platform/core/event.h"
#include "platform/scene/component.h"
#include "platform/tasks/latest_load.h"
#include "platform/tasks/task.h"
#include "ui/windows/ui_input_controller.h"

namespace game {
class Label;
class UIBackButton;
class UIButton;
}  // namespace game

namespace game::tutorial {

// Which pages the player has ever opened. Pages that are 32 apart share their mark.
struct OpenedInfopanelSave {
  static bool WasOpened(int index);
  static void SetOpened(int index);
  static int GetFirstUnopened(int unlockedCount);  // -1 when there is none
  static bool HasAnyUnopened(int unlockedCount) { return GetFirstUnopened(unlockedCount) >= 0; }
};

// Opens the book, and says how many pages it has.
class KnowledgeBaseWidget final : public Component {
 public:
  Event<> Clicked;
  void SetData(bool hasNotification, int unlockedCount) const;
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  Ref<UIButton> _button;
  Ref<GameObject> _notification;
  Ref<Label> _count;
};

class KnowledgeBaseSelectorLine final : public Component {
 public:
  enum class InfoState : std::uint8_t { Locked, NotSelectedNormal, NotSelectedNew, Selected };

  Event<> Clicked;
  void SetUp(const std::string& title, InfoState state) const;
  void SetState(InfoState state) const;
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  std::vector<Ref<GameObject>> _states;  // in the order of their enumeration
  std::vector<Ref<UIButton>> _buttons;
  std::vector<Ref<Label>> _titles;
};

class KnowledgeBaseWindow final : public Component, public Implements<IUIWindowInputSwitchContent> {
 public:
  Event<> CloseClicked;

  // The first so many of the pages can be read.
  void LoadHints(std::vector<std::string> pages, int unlockedCount);
  void ShowNextContent() override;
  void ShowPrevContent() override;
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnEnable() override;
  void OnDisable() override { HidePage(); }

 private:
  int GetCurrentTabIndex() const;
  void SetTab(int index);
  void HidePage();
  Task<> ShowPage(std::string address);
  void ScrollToLine() const;

  Ref<UIBackButton> _back;
  Ref<Transform> _infoPanelContainer;
  Ref<UIButton> _prevButton;
  Ref<UIButton> _nextButton;
  Ref<KnowledgeBaseSelectorLine> _line;  // a template
  Ref<Transform> _selectorPanel;
  Ref<Label> _pageNumber;

  std::vector<std::string> _pages;
  std::vector<Ref<KnowledgeBaseSelectorLine>> _lines;
  std::vector<Subscription> _clicks;
  int _availableTabsCount = 0;
  int _currentHintIndex = -1;
  Ref<GameObject> _page;
  LatestLoad _loading;
};

}  // namespace game::tutorial
