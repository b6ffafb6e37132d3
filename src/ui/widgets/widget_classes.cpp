/*
 * Makes widget classes known by name to templates, and gives some of them a default look for when
 * no template describes them. RegisterWidgetClasses does both at once: it lists the classes and
 * then ties a builder function to a type. A builder gets an object that already carries its
 * widget, adds the missing graphics and child parts, and finally hands those parts to the widget.
 * Builders look up the widget without a check, so one must not be tied to a type it wasn't written
 * for.
 */
#include "ui/widgets/widget_classes.h"

#include "framework/scene/scene_extensions.h"
#include "platform/scene/component_classes.h"
#include "platform/scene/plain_template.h"
#include "platform/ui/plain_looks.h"
#include "ui/effects/animator_drivers.h"
#include "ui/effects/deliverable_resource.h"
#include "ui/effects/fun_image.h"
#include "ui/effects/late_picture.h"
#include "ui/effects/popup_tween_animation.h"
#include "ui/effects/tweeners.h"
#include "ui/widgets/animated_texts.h"
#include "ui/widgets/animated_value_text.h"
#include "ui/widgets/button.h"
#include "ui/widgets/button_sound.h"
#include "ui/widgets/default_button_sounds.h"
#include "ui/widgets/dismissible.h"
#include "ui/widgets/dropdown_list.h"
#include "ui/widgets/hold_button.h"
#include "ui/widgets/image_view.h"
#include "ui/widgets/infinite_scroll.h"
#include "ui/widgets/labeled_bars.h"
#include "ui/widgets/layout_helpers.h"
#include "ui/widgets/number_views.h"
#include "ui/widgets/page_turner.h"
#include "ui/widgets/paginator.h"
#include "ui/widgets/pointer_events.h"
#include "ui/widgets/progress_bars.h"
#include "ui/widgets/random_text_looper.h"
#include "ui/widgets/rect_followers.h"
#include "ui/widgets/switcher.h"
#include "ui/widgets/tabs.h"
#include "ui/widgets/text_view.h"
#include "ui/widgets/toggle_buttons.h"
#include "ui/widgets/ui_audio_logger.h"
#include "ui/widgets/web_links.h"

namespace game {
namespace {

using namespace plain;

// A track with a filled part.
template <class Bar>
void MakeBar(GameObject& object) {
  // Any graphic that is already there serves as the track and keeps its colour. A new dark one is
  // added just for an object without one.
  if (!object.GetComponent<Graphic>()) object.AddComponent<Image>()->SetColor(kDark);
  SetRoom(object, 320, 16);
  const auto fill = AddPart<Image>(object, "Fill");
  fill->SetColor(kAccent);
  fill->SetType(ImageType::Filled);
  object.GetTransform()->As<RectTransform>()->SetSizeDelta({320, 16});
  // Pins the fill to the left edge and stretches it over the track's height. With both x anchors
  // at 0, the 320 below is a fixed width that matches the track's; a track resized later doesn't
  // take the fill along.
  fill->GetRect()->SetPivot({0, 0.5f});
  fill->GetRect()->SetAnchors({0, 0}, {0, 1});
  fill->GetRect()->SetSizeDelta({320, 0});
  object.GetComponent<Bar>()->SetBar(fill);
}

// Underlined while it is selected.
void MakeToggleButton(GameObject& object) {
  const auto title = AddCaptionedBox(object);
  const auto line = AddPart<Image>(object, "Selected");
  line->SetColor(kAccent);
  // Keeps the underline out of the box's own layout, which would otherwise place it like a caption
  // and override the offsets set below.
  line->GetGameObject()->AddComponent<LayoutElement>()->SetIgnoresLayout(true);
  line->GetRect()->SetAnchors({0, 0}, {1, 0});
  line->GetRect()->SetOffsets({12, 0}, {-12, 4});
  // The widget gets the underline's whole object, so it can show and hide it. A button that is
  // already on the object is used again, since a second one would be a separate source of clicks.
  object.GetComponent<UIToggleButton>()->SetParts(FindOrAddComponent<Button>(&object), line->GetGameObject(), title);
}

void MakeDot(GameObject& object) {
  AddBox(object, kDark);
  SetRoom(object, 24, 24);
  const auto mark = AddPart<Image>(object, "Selected");
  mark->SetColor(kAccent);
  SetRound(mark);
  // The mark covers the whole dot, so its accent colour replaces the dark box while it is shown.
  mark->GetRect()->Fill();
  object.GetComponent<PaginatorElement>()->SetMark(mark);
}

void MakeInfiniteScroll(GameObject& object) {
  AddBox(object, kDark);
  SetRoom(object, 640, 400);
  const auto content = AddPart<LayoutElement>(object, "Content")->GetRect();
  // Content hangs from the top edge at the view's full width. With the pivot at the top, added
  // height grows downwards and the first row stays where it is.
  content->SetPivot({0.5f, 1});
  content->SetAnchors({0, 1}, {1, 1});
  content->SetOffsets({}, {});
  // Clips rows that reach beyond the view; the list holds some just outside it.
  object.AddComponent<RectMask>();
  const auto view = FindOrAddComponent<ScrollView>(&object);
  view->SetContent(content);
  view->SetHorizontal(false);
  // Starts with a count of zero, so no rows are asked for until an owner sets its own count.
  object.GetComponent<InfiniteScrollRect>()->InitializeContentSize(0, 8, 100, 100);
}

}  // namespace

// Has to run before a template that names one of these classes is loaded. The tests take whatever
// this call appends to the registry as the list of widgets to try, so a class added here is also
// tried without a template.
void RegisterWidgetClasses() {
  ComponentClasses::Register<UIButton, UINotificator, UINumericNotificator, UIButtonWithNumericNotificator>();
  ComponentClasses::Register<UIHoldButton, TapHoldTrigger, ButtonVisualTrigger, AttackAreaButton,
                             UIButtonStateApplier>();
  ComponentClasses::Register<URLOpener, DiscordButton, SoundEmitter, ButtonSound, ControlSound,
                             TextChangedAudioEventPlayer>();
  ComponentClasses::Register<UINotificationCounter, UIToggleButton, ToggleController, UITabController, TabContent,
                             TabToggle, TabGroup>();
  ComponentClasses::Register<DropdownItem, DropdownItemPool, DropdownItemWithSprite, DropdownItemWithSpritePool>();
  ComponentClasses::Register<InfiniteScrollRect, PointerEvents, CloseMask, DeselectableComponent, Dismissible>();
  ComponentClasses::Register<CurrencyRewardBlockView, AnimatedRaisingParameterView>();
  ComponentClasses::Register<ScreenInboundKeeper, RectHeightSetter, RectWidthSetter, PreferredHeightSetter,
                             TextParentLayoutRebuilder, RandomTextLooper, UIAudioLogger>();
  ComponentClasses::Register<FunImage, FunMask, BlendOpacityAnimation, ButtonPressColorizer, LatePicture>();
  ComponentClasses::Register<UITweener, UIFadeTweener, UIPositionTweener, UIRectSizeDeltaTweener, UIScaleTweener,
                             UITweenPlayer, PopupTweenAnimation, UIElementsFadeInAnimator>();
  ComponentClasses::Register<ProgressBar, ImageProgressBar, EasyProgressBar, ShaderProgressBar, SliderProgressBar,
                             LabeledSliderProgressBar, IntegerSeparatedProgressBar>();
  ComponentClasses::Register<ValueLabel, AnimatedValueText, PaginatorElement, PaginatorElementPool, Paginator,
                             SnappedScrollView, PageTurner>();
  ComponentClasses::Register<TextView, NamedParameterView, NamedParameterWithIconView, RaisingNamedParameterView,
                             ImageView, ImageSelectableView>();
  ComponentClasses::Register<UILabeledBar, UILabeledImageBar, UILabeledRectBar, UILabeledSliderBar,
                             StatsProgressBarView>();
  ComponentClasses::Register<LayoutElementPreferedWidthSetter, DestroyOnAwake, PlatformOnly, CrutchButtonSounder,
                             UILayoutRebuilder, UICloseButton, UIHomeButton, UISwitcher>();
  ComponentClasses::Register<PrintingText, TextBubble, DeliverableResource, SmallTriggerAnimation, PopupAnimationEvents,
                             AsyncAnimator, EquipmentAnimationController>();

  // Each bar type needs its own instance of MakeBar, because the builder looks up the concrete
  // class to call SetBar on it.
  PlainLooks::Set(Type::Of<ImageProgressBar>(), &MakeBar<ImageProgressBar>);
  PlainLooks::Set(Type::Of<EasyProgressBar>(), &MakeBar<EasyProgressBar>);
  PlainLooks::Set(Type::Of<UIToggleButton>(), &MakeToggleButton);
  PlainLooks::Set(Type::Of<PaginatorElement>(), &MakeDot);
  PlainLooks::Set(Type::Of<InfiniteScrollRect>(), &MakeInfiniteScroll);
}

}  // namespace game
