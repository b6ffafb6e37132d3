#include "ui/widgets/widget_classes.h"

#include "platform/scene/component_classes.h"
#include "platform/scene/plain_template.h"
#include "platform/scene/template.h"
#include "ui/widgets/appearance.h"
#include "ui/widgets/button.h"
#include "ui/widgets/dropdown_list.h"
#include "ui/widgets/fun_image.h"
#include "ui/widgets/infinite_scroll.h"
#include "ui/widgets/placement.h"
#include "ui/widgets/pointer_events.h"
#include "ui/widgets/press.h"
#include "ui/widgets/progress_bars.h"
#include "ui/widgets/random_text_looper.h"
#include "ui/widgets/small_widgets.h"
#include "ui/widgets/tabs.h"
#include "ui/widgets/toggle_buttons.h"
#include "ui/widgets/tweeners.h"
#include "ui/widgets/views.h"

namespace game {
namespace {

// A track with a filled part.
Ref<Image> AddBar(GameObject& object) {
  object.AddComponent<Image>()->SetColor({0.08f, 0.1f, 0.13f});
  const auto element = object.AddComponent<LayoutElement>();
  element->SetPreferredWidth(240);
  element->SetPreferredHeight(16);
  const auto fill = NewTemplate("Fill");
  fill->GetTransform()->SetParent(object.GetTransform(), Placement::Local);
  const auto image = fill->AddComponent<Image>();
  image->SetColor({0.95f, 0.75f, 0.3f});
  image->GetRect()->Fill();
  return image;
}

void MakeImageProgressBar(GameObject& object) {
  const auto fill = AddBar(object);
  fill->SetFill(FillMethod::Horizontal);
  object.GetComponent<ImageProgressBar>()->SetBar(fill);
}

}  // namespace

void RegisterWidgetClasses() {
  ComponentClasses::Register<UIButton, UINotificator, UINumericNotificator, UIButtonWithNumericNotificator>();
  ComponentClasses::Register<UIHoldButton, TapHoldTrigger, ButtonVisualTrigger, URLOpener, AttackAreaButton,
                             UIButtonStateApplier>();
  ComponentClasses::Register<UINotificationCounter, UIToggleButton, ToggleController, UITabController, TabContent,
                             TabToggle, TabGroup>();
  ComponentClasses::Register<DropdownItem, DropdownItemPool, InfiniteScrollRect, PointerEvents, CloseMask>();
  ComponentClasses::Register<ScreenInboundKeeper, RectHeightSetter, RectWidthSetter, PreferredHeightSetter,
                             TextParentLayoutRebuilder, RandomTextLooper>();
  ComponentClasses::Register<FunImage, FunMask, BlendOpacityAnimation, ButtonPressColorizer>();
  ComponentClasses::Register<UITweener, UIFadeTweener, UIPositionTweener, UIRectSizeDeltaTweener, UIScaleTweener,
                             PopupTweenAnimation, UIElementsFadeInAnimator>();
  ComponentClasses::Register<ProgressBar, ImageProgressBar, EasyProgressBar, ShaderProgressBar, SliderProgressBar,
                             LabeledSliderProgressBar, IntegerSeparatedProgressBar>();
  ComponentClasses::Register<AnimatedValueText, PaginatorElement, PaginatorElementPool, Paginator,
                             LimitedCardGroupView>();
  ComponentClasses::Register<TextView, NamedParameterView, NamedParameterWithIconView, NationRatingView,
                             RaisingNamedParameterView, ImageView, ImageSelectableView, PlayerAvatarView,
                             PlayerStatusView, ProfileAchievementView, ProfileAchievementViewLocalPool>();
  ComponentClasses::Register<UIPortraitItemView, PlayerPortraitSelectableViewLocalPool, UIPortraitSelectButton,
                             WinStreakView, TrainingProgressBarView>();
  PlainLooks::Set(Type::Of<ImageProgressBar>(), &MakeImageProgressBar);
}

}  // namespace game
