/*
 * Registers everything that tooltips need at startup, with one list of presenter types driving
 * most of it. Each presenter names its own View and Model, so adding a family to that list
 * registers its presenter for templates, its view as a component class and its model as a
 * singleton. TooltipModelKeeper then takes the models together, through their common interface.
 */
#include "ui/tooltips/families/tooltip_families.h"

#include "platform/core/container.h"
#include "platform/scene/component_classes.h"
#include "ui/items/rarity_views.h"
#include "ui/tooltips/families/battle_tooltips.h"
#include "ui/tooltips/families/card_tooltip.h"
#include "ui/tooltips/families/meta_tooltips.h"
#include "ui/tooltips/families/skill_tooltip.h"
#include "ui/tooltips/families/text_tooltips.h"

namespace game {
namespace {

template <class... TPresenter>
void RegisterFamilies(ContainerBuilder& builder) {
  // The type's name is filed here, and TooltipSystem::OnWake looks it up by the presenterType in
  // the template.
  TooltipPresenters::Register<TPresenter...>();
  ComponentClasses::Register<typename TPresenter::View...>();
  (builder.Register<typename TPresenter::Model>(Lifetime::Singleton).AsImplementedInterfaces(), ...);
}

}  // namespace

void RegisterTooltips(ContainerBuilder& builder) {
  ComponentClasses::Register<TooltipSystem, TooltipViewBase, EffectView, EffectViewPool>();
  builder.Register<TooltipSystemInitializer>(Lifetime::Singleton);
  builder.Register<TooltipSystemWrapper>(Lifetime::Singleton).AsImplementedInterfaces();
  builder.Register<TooltipModelKeeper>(Lifetime::Singleton);
  builder.Register<RarityModelCreator>(Lifetime::Singleton).AsImplementedInterfaces();
  RegisterFamilies<MasteryParameterTooltipPresenter, BattlePassTooltip, CardTooltip, LeagueInfoTooltip,
                   OneLineFlexibleTooltip, RankedMatchTooltip, SimpleTooltip, SkillTooltip, TierTooltip,
                   UnitLevelTooltip, UnitSkillTooltip, UnitBuffsTooltip, CardStatisticsTooltip>(builder);
}

}  // namespace game
