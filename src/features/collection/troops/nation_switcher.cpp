/*
 * Lets the player change the nation whose deck he sees, by clicking a switch or by stepping to the
 * next one. NationSwitcher keeps the list of switches and shares one inventory with them, which
 * holds the selected nation. A successful switch writes there first and then raises
 * NationSwitchedEvent, upon which the enabled switcher updates its switches. Initialize has to
 * come before the first step to a next nation, which reads that inventory.
 */
#include "features/collection/troops/nation_switcher.h"

#include <algorithm>

#include "framework/scene/view_extensions.h"
#include "meta/rules/lists.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "platform/scene/template.h"
#include "protomodel/config/config.h"
#include "ui/items/tooltip_extensions.h"
#include "ui/visual/visual_config.h"
#include "ui/windows/ui_service.h"

namespace game::collection {

void NationSwitch::Visit(Fields& fields) {
  fields("_selected", _selected);
  fields("_locked", _locked);
  fields("_switchButton", _switchButton, ".");
  fields("_tabIcon", _tabIcon);
}

void NationSwitch::OnWake() { _switchButton->Clicked.Subscribe(this, &NationSwitch::OnClick); }

void NationSwitch::Initialize(protomodel::cards::Nation nation, InventoryPtr inventory, bool isLocked) {
  _nation = nation;
  _inventory = std::move(inventory);
  _isLocked = isLocked;
  GetGameObject()->SetName(ToString(nation));
  _tabIcon->SetSprite(VisualConfigProvider::NationResourcesConfig().GetResource(nation).CollectionTabIcon);
  UpdateLook();
}

void NationSwitch::UpdateLook() {
  SetVisible(_locked, _isLocked);
  // A locked nation never shows as selected, even if the inventory names it.
  SetVisible(_selected, !_isLocked && _inventory->SelectedNation() == _nation);
}

void NationSwitch::OnClick() {
  if (!TrySwitchDeck()) ShowTooltip();
}

bool NationSwitch::TrySwitchDeck() {
  if (_isLocked || !_inventory) return false;
  // The inventory must change before the event: UpdateLook compares with SelectedNation and would
  // otherwise leave the mark on the old switch.
  _inventory->SetSelectedNation(_nation);
  UIService::RaiseNew<NationSwitchedEvent>([this](auto& event) { event.SetUp(_nation); });
  return true;
}

void NationSwitch::ShowTooltip() {
  const auto& look = VisualConfigProvider::NationResourcesConfig().GetResource(_nation);
  TooltipExtensions::ShowSimpleTooltip({Translate(look.nameLocKey), Translate(look.lockedDescLocKey)},
                                       GetTransform()->Position());
}

void NationSwitcher::OnEnable() {
  UIService::Subscribe<NationSwitchedEvent>(this, [this](const NationSwitchedEvent&) {
    for (const auto& nation : _switches) nation->UpdateLook();
  });
}

void NationSwitcher::OnDisable() { UIService::UnsubscribeListener(this); }

void NationSwitcher::Initialize(NationSwitch::InventoryPtr inventory) {
  _inventory = std::move(inventory);
  const auto config = MetaServer::Config();
  std::vector<protomodel::cards::Nation> available;
  _inventory->FillAvailableNationsNonAlloc(*config, available);
  const auto& nations = config->common.OrEmpty().nationsEnabled;
  // The prototype is itself the first switch, so three nations need it and two copies. Later calls
  // reuse what is there and add the difference.
  if (_switches.empty()) _switches.push_back(_switchProto);
  while (_switches.size() < nations.size()) _switches.push_back(Instantiate(_switchProto, GetTransform()));
  for (std::size_t i = 0; i < _switches.size(); ++i) {
    SetVisible(_switches[i], i < nations.size());  // A new configuration may have fewer.
    if (i < nations.size()) _switches[i]->Initialize(nations[i], _inventory, !IsListed(nations[i], available));
  }
}

void NationSwitcher::TrySelectNextNation() {
  const auto count = _switches.size();
  const auto selected = static_cast<std::size_t>(
      std::ranges::find(_switches, _inventory->SelectedNation(), &NationSwitch::Nation) - _switches.begin());
  // Goes round once from the selected switch and stops at the first that is shown and unlocked: of
  // four with index 2 selected it tries 3, 0 and 1. If none accepts, the selection stays.
  for (std::size_t step = 1; step < count; ++step) {
    const auto& next = _switches[(selected + step) % count];
    if (next->GetGameObject()->IsActive() && next->TrySwitchDeck()) return;
  }
}

}  // namespace game::collection
