/*
 * Puts up a small window for trying out the interface elements. ShowDemoInterface registers the
 * classes and instantiates a template made from DemoWindow, whose handlers then react to typing
 * and clicks.
 */
#include "client/demo_interface.h"

#include "platform/core/fields.h"
#include "platform/core/format.h"
#include "platform/scene/component_classes.h"
#include "platform/scene/plain_template.h"
#include "platform/scene/template.h"
#include "platform/ui/canvas.h"
#include "platform/ui/input_field.h"
#include "platform/ui/label.h"
#include "platform/ui/slider.h"
#include "platform/ui/toggle.h"
#include "platform/ui/ui_classes.h"

namespace game {
namespace {

// Greets whoever gives a name, and counts clicks.
class DemoWindow final : public Component {
 public:
  using Needs = Components<Canvas>;

  void Visit(Fields& fields) override {
    fields("_welcome", _welcome);
    fields("_yourName", _yourName);
    fields("_clickMe", _clickMe);
    fields("_letClicksCount", _letClicksCount);
    fields("_clicks", _clicks);
  }

 protected:
  // Uses the referenced elements at once, so they must be set by the time the window wakes.
  void OnWake() override {
    _yourName->ValueChanged.Subscribe(this, &DemoWindow::Greet);
    _clickMe->Clicked.Subscribe(this, &DemoWindow::Count);
    _letClicksCount->SetOn(true);
  }

 private:
  void Greet(const std::string& name) { _welcome->SetText(name.empty() ? "Welcome" : Format("Welcome, {0}", name)); }
  void Count() {
    // Each click adds 0.1 while the toggle is on, so three clicks move a slider from 0 to about
    // 0.3.
    if (_letClicksCount->IsOn()) _clicks->SetValue(_clicks->Value() + 0.1f);
  }

  Ref<Label> _welcome;
  Ref<InputField> _yourName;
  Ref<Button> _clickMe;
  Ref<Toggle> _letClicksCount;
  Ref<Slider> _clicks;
};

}  // namespace

void ShowDemoInterface() {
  // Both registrations come before the template that uses the classes is instantiated.
  RegisterUIClasses();
  ComponentClasses::Register<DemoWindow>();
  Instantiate(MakePlainTemplate("DemoWindow", Type::Of<DemoWindow>()));
}

}  // namespace game
