/*
 * Hands the interface's component types to ComponentClasses, then sets the plain looks. The calls
 * are sorted by kind: rectangles and canvases, what is drawn, layouts, controls. UITest calls this
 * before it loads a template, since a component has to be registered before templates can name it.
 */
#include "platform/ui/ui_classes.h"

#include "platform/scene/component_classes.h"
#include "platform/ui/canvas.h"
#include "platform/ui/dropdown.h"
#include "platform/ui/image.h"
#include "platform/ui/input_field.h"
#include "platform/ui/label.h"
#include "platform/ui/layout.h"
#include "platform/ui/plain_looks.h"
#include "platform/ui/pointer.h"
#include "platform/ui/safe_area_controller.h"
#include "platform/ui/scroll_view.h"
#include "platform/ui/slider.h"
#include "platform/ui/toggle.h"

namespace game {

void RegisterUIClasses() {
  ComponentClasses::Register<RectTransform, Canvas, GraphicRaycaster, CanvasGroup, RectMask, SafeAreaController>();
  ComponentClasses::Register<Graphic, Image, RawImage, Label>();
  ComponentClasses::Register<LayoutElement, LayoutGroup, HorizontalLayoutGroup, VerticalLayoutGroup, FlowLayoutGroup,
                             GridLayoutGroup, ContentSizeFitter>();
  ComponentClasses::Register<Selectable, Button, Toggle, ToggleGroup, Slider, Scrollbar, ScrollView, Dropdown,
                             InputField, EventTrigger>();
  SetPlainLooks();
}

}  // namespace game
