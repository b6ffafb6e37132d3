// Nodes that find, lock and hide controls, above all those of the battle's HUD.
#include <algorithm>
#include <utility>
#include <vector>

#include "battle/hud/battle_hud.h"
#include "battle/hud/general_widget.h"
#include "battle/hud/recruit_squad_button.h"
#include "battle/hud/recruitment_panel.h"
#include "battle/hud/resource_pack_timer.h"
#include "battle/hud/skill_buttons.h"
#include "battle/hud/squad_item.h"
#include "battle/hud/troops_list.h"
#include "battle/notifications/ui_gameplay_notifications_controller.h"
#include "battle/plates/ui_building_construction_widget.h"
#include "battle/plates/ui_squad_shield_item.h"
#include "battle/views/squad_view.h"
#include "framework/logging/log_manager.h"
#include "platform/scene/scenes.h"
#include "simulation/squads/squad_data.h"
#include "tutorial/nodes/node_bases.h"
#include "tutorial/ui/tutorial_ui_steps.h"
#include "ui/guidance/card_place.h"
#include "ui/windows/seen_element.h"
#include "ui/windows/ui_service.h"

namespace game::tutorial {
namespace {

using notifications::UIGameplayNotificationsController;
using Elements = std::vector<UIElementId>;

// The groups of buttons that a tutorial locks but for one. Each is found anew, and is empty while it isn't on screen.
// A button's key says which one it is; the nodes that lock the others and that find it name it as graphs know it.
template <class Key>
using Buttons = std::vector<std::pair<Key, Ref<UIObject>>>;

// Null covers two cases: the element isn't found, or it has no T. GetComponent asks the element
// itself, so T must sit on the object that bears the id.
template <class T>
Ref<T> FindPart(UIElementId id) {
  const auto element = UIService::TryGetUIObject(id);
  return element ? element->GetComponent<T>() : nullptr;
}

struct TutorialBuildingButtonsHelper {
  using Key = int;
  static constexpr auto kBlockField = "ButtonIndex";
  static constexpr auto kGetField = "ButtonIndex";
  // The key is the slot's place, taken from the size of the list before the slot is added: 0, 1,
  // 2. Each slot is added, even if its object is null, so that the later ones keep their numbers.
  static Buttons<int> All() {
    const auto panel = UIService::TryGetUIObject(UIElementId::BattleHud_BuildingSpecialization);
    // The widget is looked for upwards from the specialization element; while that isn't found,
    // the list stays empty.
    const auto widget = panel ? panel->GetComponentInParent<plates::UIBuildingConstructionWidget>() : nullptr;
    Buttons<int> all;
    if (widget)
      for (const auto& slot : widget->GetSlots())
        all.emplace_back(static_cast<int>(all.size()), slot->ActiveUIObject());
    return all;
  }
};

struct TutorialGeneralSkillButtonsHelper {
  using Key = int;
  static constexpr auto kBlockField = "ButtonIndex";
  static constexpr auto kGetField = "ButtonIndex";
  // Numbered like the building slots. A missing button is kept as a null entry: with the second of
  // three missing, the keys are still 0, 1 and 2, and key 1 has nothing to lock.
  static Buttons<int> All() {
    const auto general = Scenes::FindComponent<hud::WidgetGeneralInBattle>();
    Buttons<int> all;
    if (general)
      for (const auto& button : general->GetSkillButtons())
        all.emplace_back(static_cast<int>(all.size()), button ? button->GetComponent<UIObject>() : nullptr);
    return all;
  }
};

struct TutorialRecruitButtonsHelper {
  using Key = std::string;
  static constexpr auto kBlockField = "_cardId";
  static constexpr auto kGetField = "CardId";
  // One button may have several elements, and each gets an entry with the same card id. Locking
  // treats them alike, while FindButton returns the first of them.
  static Buttons<std::string> All() {
    Buttons<std::string> all;
    if (const auto panel = FindPart<hud::UIRecruitmentPanel>(UIElementId::RecruitmentPanel))
      for (const auto& tier : panel->GetTierSubpanels())
        for (const auto& button : tier->SquadButtons())
          for (const auto& element : button->UIObjects()) all.emplace_back(button->MetaDataId(), element);
    return all;
  }
};

struct TutorialTroopsButtonsHelper {
  using Key = lockstep::AssetRef<simulation::SquadData>;
  static constexpr auto kBlockField = "SquadData";
  static constexpr auto kGetField = "SquadData";
  // Items without a squad or its configuration are left out. That shifts nothing, since the key is
  // the squad's asset and not a place in the list. Two items of the same asset share a key, and
  // are locked or left free together.
  static Buttons<Key> All() {
    Buttons<Key> all;
    if (const auto list = FindPart<hud::UITroopsList>(UIElementId::TroopsList))
      for (const auto& item : list->SquadItems())
        if (const auto squad = item->Squad(); squad && squad->Conf())
          all.emplace_back(Key{squad->Conf()->Id()}, item->GetComponent<UIObject>());
    return all;
  }
};

// Sets the whole group, not just the buttons to be locked, so a second call with another key frees
// that one and locks the former. With the buttons 0, 1, 2 and the key 1, the values set are true,
// false, true. A key that matches nothing locks them all.
template <class Group>
void BlockAllExceptOne(const typename Group::Key& key) {
  for (const auto& [own, element] : Group::All())
    if (element) element->SetDisabledManually(own != key);
}

// Finds the group anew instead of remembering what was locked, so buttons rebuilt since then are
// reached too, and locks that another node has set in the group are lifted as well.
template <class Group>
void UnblockAll() {
  for (const auto& [key, element] : Group::All())
    if (element) element->SetDisabledManually(false);
}

// The first entry with the key wins. Its element may be null itself, which looks the same to the
// caller as a key that isn't there.
template <class Group>
Ref<UIObject> FindButton(const typename Group::Key& key) {
  for (const auto& [own, element] : Group::All())
    if (own == key) return element;
  return nullptr;
}

// Run locks the buttons that exist when the flow comes to the node; one that appears later isn't
// touched. OnEnd frees the group as it is by then, whatever the key was.
template <class Group>
class BlockAllButtonsExceptOne final : public FlowNode {
 public:
  void Visit(Fields& fields) override { fields(Group::kBlockField, _key); }
  void OnEnd() override { UnblockAll<Group>(); }

 protected:
  void Run() override { BlockAllExceptOne<Group>(_key.Get()); }

 private:
  Input<typename Group::Key> _key;
};

template <class Group>
class GetButton final : public ValueNode {
 public:
  void Visit(Fields& fields) override {
    fields(Group::kGetField, _key);
    fields("OutputButton", _button);
  }

 private:
  Input<typename Group::Key> _key;
  Output<Ref<UIObject>> _button{[this] {
    const auto button = FindButton<Group>(_key.Get());
    // Decided at compile time: just the building buttons log a miss, the other groups give null
    // quietly. Whoever reads the output has to expect null either way.
    if constexpr (std::is_same_v<Group, TutorialBuildingButtonsHelper>)
      if (!button)
        LoggerOf<GetButton>().Error("UI Object is null. GetBuildingButton cannot find it by index {0}", _key.Get());
    return button;
  }};
};

class GetSquadShield final : public ValueNode {
 public:
  void Visit(Fields& fields) override {
    fields("SquadTag", _tag);
    fields("OutputButton", _button);
  }

 private:
  Input<std::string> _tag;
  // Each step may come up empty: no shields panel in the scene, no plate for the tag, no UIObject
  // on the plate. The output is null then, and nothing is logged.
  Output<Ref<UIObject>> _button{[this]() -> Ref<UIObject> {
    const auto panel = Scenes::FindComponent<plates::UISquadShieldsPanel>();
    const auto plate = panel ? panel->GetSquadShieldByTag(_tag.Get()) : nullptr;
    return plate ? plate->GetComponent<UIObject>() : nullptr;
  }};
};

class GetUIObject final : public ValueNode {
 public:
  void Visit(Fields& fields) override {
    fields("ElementId", _id);
    fields("Output", _output);
  }

 private:
  UIElementId _id{};
  Output<Ref<UIObject>> _output{[this] {
    const auto element = UIService::TryGetUIObject(_id);
    // The miss is logged, but null is still passed on, so the nodes fed by this one have to cope
    // with it.
    if (!element) LoggerOf<GetUIObject>().Error("UI Object is null");
    return element;
  }};
};

class IsUIObjectActive final : public ValueNode {
 public:
  void Visit(Fields& fields) override {
    fields("ElementId", _id);
    fields("CardId", _cardId);
    fields("Output", _output);
  }

 private:
  // An element outside any card place belongs to no card, so asking for a card there gives false.
  bool IsOfCard(const UIObject& element) const {
    const auto place = element.GetComponentInParent<ICardPlace>();
    return place && place->CardId() == _cardId;
  }

  UIElementId _id{};
  std::string _cardId;  // to which the element has to belong; may be empty
  Output<bool> _output{[this] {
    const auto element = UIService::TryGetUIObject(_id);
    // The order matters: null must be ruled out before the element is dereferenced, and the card
    // is looked up only when one is asked for.
    return element && IsSeen(*element) && (_cardId.empty() || IsOfCard(*element));
  }};
};

// Whether the element is seen, and offers the next step of a card that the player can't pay for.
class IsCardTooExpensive final : public ValueNode {
 public:
  void Visit(Fields& fields) override {
    fields("ElementId", _id);
    fields("Output", _output);
  }

 private:
  UIElementId _id{};
  Output<bool> _output{[this] {
    const auto element = UIService::TryGetUIObject(_id);
    // The place stays null if the element is absent or unseen, or belongs to no card. False
    // therefore means either that the card can be paid for or that there is nothing to judge.
    const auto place = element && IsSeen(*element) ? element->GetComponentInParent<ICardPlace>() : nullptr;
    return place && !place->IsPayable();
  }};
};

class GetBattleHudSortingOrder final : public ValueNode {
 public:
  void Visit(Fields& fields) override { fields("SortingOrder", _order); }

 private:
  Output<int> _order{[] {
    const auto hud = UIService::TryGetLoadedWindow<hud::BattleHUD>();
    // 0 also stands for a HUD that isn't loaded.
    return hud ? hud->SortingOrder() : 0;
  }};
};

// Elements by their ids. What a graph has hidden or locked is free again when it ends.

class BlockUIElements final : public FlowNode {
 public:
  void Visit(Fields& fields) override { fields("Elements", _elements); }
  void OnEnd() override { UIService::SetInteractUIElements(_elements, true); }

 protected:
  void Run() override { UIService::SetInteractUIElements(_elements, false); }

 private:
  Elements _elements;
};

// Has no OnEnd: free is the state in which a graph leaves its elements anyway, so there is nothing
// to undo. ShowUIElementNode is made the same way.
class UnblockUIElements final : public FlowNode {
 public:
  void Visit(Fields& fields) override { fields("Elements", _elements); }

 protected:
  void Run() override { UIService::SetInteractUIElements(_elements, true); }

 private:
  Elements _elements;
};

class HideUIElementNode final : public FlowNode {
 public:
  void Visit(Fields& fields) override { fields("UIElement", _element); }
  void OnEnd() override { UIService::ShowUIElement(_element); }

 protected:
  void Run() override { UIService::HideUIElement(_element); }

 private:
  UIElementId _element{};
};

class ShowUIElementNode final : public FlowNode {
 public:
  void Visit(Fields& fields) override { fields("UIElement", _element); }

 protected:
  void Run() override { UIService::ShowUIElement(_element); }

 private:
  UIElementId _element{};
};

class HideUIElements final : public FlowNode {
 public:
  void Visit(Fields& fields) override {
    fields("ElementsList", _list);
    fields("Elements", _elements);
  }
  void OnEnd() override { UIService::ShowUIElements(All()); }

 protected:
  void Run() override {
    // The list is read once and kept, so that OnEnd shows the same elements that were hidden, even
    // if the input gives another list by then.
    _known = _list.Get();
    UIService::HideUIElements(All());
  }

 private:
  // A list from the input takes the place of the node's own elements; the two aren't merged.
  const Elements& All() const { return _known ? _known->Elements : _elements; }

  Input<Ref<UIElementsList>> _list;
  Elements _elements;
  Ref<UIElementsList> _known;
};

class ShowUIElements final : public FlowNode {
 public:
  void Visit(Fields& fields) override { fields("ElementsList", _list); }
  void OnEnd() override {
    if (_known) UIService::ShowUIElements(_known->Elements);  // others may have hidden them since
  }

 protected:
  void Run() override {
    _known = _list.Get();
    // Unlike HideUIElements, this node has no elements of its own to fall back on, so a missing
    // list is an error. The null in _known then makes OnEnd do nothing.
    if (_known)
      UIService::ShowUIElements(_known->Elements);
    else
      LoggerOf<ShowUIElements>().Error("Elements list is null");
  }

 private:
  Input<Ref<UIElementsList>> _list;
  Ref<UIElementsList> _known;
};

class SetTutorialUIStep final : public FlowNode {
 public:
  void Visit(Fields& fields) override { fields("StepRef", _step); }
  // Clearing takes no step name, so it ends whichever step the manager has by then, even one set
  // after this node.
  void OnEnd() override { UITutorialManager::Get().HideAllElementsAndClearCurrentStep(); }

 protected:
  void Run() override { UITutorialManager::Get().ChangeStep(_step); }

 private:
  std::string _step;
};

void HideAllUITutorialStepsElements() { UITutorialManager::Get().HideAllElementsAndClearCurrentStep(); }

// Widgets of the battle

class ShowResourcesDropCounter final : public FlowNode {
 public:
  void Visit(Fields& fields) override {
    fields("CurrentCount", _current);
    fields("MaxCount", _max);
  }

 protected:
  void Run() override {
    // Does nothing while the controller isn't there. The maximum is given here alone;
    // ChangeResourcesDropCounter passes just a new count, so it belongs after this node.
    if (const auto widget = UIGameplayNotificationsController::Instance())
      widget->ShowResourcesDropInfo(_current.Get(), _max.Get());
  }

 private:
  Input<int> _current;
  Input<int> _max;
};

class ChangeResourcesDropCounter final : public FlowNode {
 public:
  void Visit(Fields& fields) override { fields("CurrentCount", _current); }

 protected:
  void Run() override {
    if (const auto widget = UIGameplayNotificationsController::Instance())
      widget->ChangeResourcesDropInfo(_current.Get());
  }

 private:
  Input<int> _current;
};

void HideResourcesDropCounter() {
  if (const auto widget = UIGameplayNotificationsController::Instance()) widget->HideResourcesDropInfo();
}

class SetCustomDropTimeNode final : public FlowNode {
 public:
  void Visit(Fields& fields) override { fields("Seconds", _seconds); }

 protected:
  void Run() override {
    const auto element = UIService::TryGetUIObject(UIElementId::DropTimer);
    // The id leads to an element within the timer, so the component is looked for among its
    // parents.
    const auto timer = element ? element->GetComponentInParent<hud::ResourcePackTimer>() : nullptr;
    if (timer) timer->SetCustomTime(_seconds.Get());
  }

 private:
  Input<int> _seconds;
};

class ShowUserNotificationNode final : public FlowNode {
 public:
  void Visit(Fields& fields) override {
    fields("HintTextTerm", _term);
    fields("BigHint", _bigHint);
    fields("HideByTimer", _hideByTimer);
  }

 protected:
  void Run() override {
    const auto widget = UIGameplayNotificationsController::Instance();
    if (!widget) return;
    // Without HideByTimer the text becomes a mission hint, the kind that HideUserNotification
    // takes away. With it the text goes out as a notification, and BigHint serves only to choose
    // the priority: 10 if set, otherwise 7.
    if (!_hideByTimer) return widget->ShowMissionHint(_term.Get(), _bigHint);
    notifications::Notification notification;
    notification.data.localizationKey = _term.Get();
    notification.data.priority = _bigHint ? 10 : 7;
    widget->ShowNotification(std::move(notification));
  }

 private:
  Input<std::string> _term;
  bool _bigHint = false;
  bool _hideByTimer = false;
};

void HideUserNotification() {
  if (const auto widget = UIGameplayNotificationsController::Instance()) widget->HideMissionHint();
}

// The names are passed whole because they don't follow one pattern: the recruit group has
// UnblockRecruitButtons, but the troops have UnblockAllTroopsButtons.
template <class Group>
void RegisterGroup(const std::string& block, const std::string& unblock, const std::string& get) {
  ClassesOf<Node>::RegisterAs<BlockAllButtonsExceptOne<Group>>(block);
  ClassesOf<Node>::RegisterAs<Does<&UnblockAll<Group>>>(unblock);
  ClassesOf<Node>::RegisterAs<GetButton<Group>>(get);
}

}  // namespace

void RegisterHudNodes() {
  RegisterGroup<TutorialBuildingButtonsHelper>("BlockAllBuildingButtonsExceptOne", "UnblockBuildingButtons",
                                               "GetBuildingButton");
  RegisterGroup<TutorialGeneralSkillButtonsHelper>("BlockAllGeneralSkillButtonsExceptOne", "UnblockGeneralSkillButtons",
                                                   "GetGeneralSkillButton");
  RegisterGroup<TutorialRecruitButtonsHelper>("BlockAllRecruitButtonsExceptOne", "UnblockRecruitButtons",
                                              "GetRecruitButton");
  RegisterGroup<TutorialTroopsButtonsHelper>("BlockAllTroopsButtonsExceptOne", "UnblockAllTroopsButtons",
                                             "GetTroopsButton");
  ClassesOf<Node>::Register<GetSquadShield, GetUIObject, IsUIObjectActive, IsCardTooExpensive, GetBattleHudSortingOrder,
                            BlockUIElements, UnblockUIElements, HideUIElementNode, ShowUIElementNode, HideUIElements,
                            ShowUIElements, SetTutorialUIStep, ShowResourcesDropCounter, ChangeResourcesDropCounter,
                            SetCustomDropTimeNode, ShowUserNotificationNode>();
  ClassesOf<Node>::RegisterAs<Does<&HideAllUITutorialStepsElements>>("HideAllUITutorialStepsElements");
  ClassesOf<Node>::RegisterAs<Does<&HideResourcesDropCounter>>("HideResourcesDropCounter");
  ClassesOf<Node>::RegisterAs<Does<&HideUserNotification>>("HideUserNotificationNode");
}

}  // namespace game::tutorial
