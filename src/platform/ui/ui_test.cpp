#include <gmock/gmock.h>

#include "platform/scene/scenes.h"
#include "platform/scene/template.h"
#include "platform/tasks/frame_loop.h"
#include "platform/text/text.h"
#include "platform/ui/painter.h"
#include "platform/ui/ui_classes.h"

namespace game {
namespace {

void Frame() { FrameLoop::RunFrame(std::chrono::milliseconds(16)); }

TEST(PictureTest, Popup) {
  RegisterUIClasses();
  Screen::SetSize({1280, 720});
  const auto supply = New<Texture>("supply", 16, 16, Color32{200, 220, 90});
  const auto sprite = New<Sprite>("supply", supply);
  TextSprites::Set("supply", sprite.get());
  const auto view = LoadTemplate("Popup", R"({
    "Canvas": {},
    "children": {
      "Dim": { "Graphic": { "color": [0, 0, 0, 0.5] }, "RectTransform": { "anchorMin": [0, 0], "anchorMax": [1, 1], "sizeDelta": [0, 0] } },
      "Panel": {
        "RectTransform": { "sizeDelta": [800, 100] },
        "Graphic": { "color": [0.13, 0.17, 0.22] },
        "VerticalLayoutGroup": { "padding": [40, 40, 32, 32], "spacing": 24, "horizontalAlignment": "Center", "expandsWidth": true },
        "ContentSizeFitter": { "vertical": "Preferred" },
        "children": {
          "Title": { "Label": { "text": "Leave the battle?", "fontSize": 40, "bold": true, "horizontalAlignment": "Center" } },
          "Text": { "Label": { "text": "Your squads will be <color=#FF8060>lost</color>, and <b>nobody</b> will bring back the <size=150%>120</size> <sprite name=\"supply\"> that you have spent. Нельзя вернуться. مرحبا بالعالم 123 abc. 我们会再见面的。", "fontSize": 26, "color": [0.8, 0.84, 0.88], "horizontalAlignment": "Center" } },
          "Buttons": {
            "HorizontalLayoutGroup": { "spacing": 24, "horizontalAlignment": "Center" },
            "children": {
              "Stay": {
                "Graphic": { "color": [0.25, 0.31, 0.38] }, "Button": {}, "LayoutElement": { "preferredWidth": 260, "preferredHeight": 72 },
                "children": { "Label": { "RectTransform": { "anchorMin": [0, 0], "anchorMax": [1, 1], "sizeDelta": [0, 0] }, "Label": { "text": "Stay", "fontSize": 28, "horizontalAlignment": "Center", "verticalAlignment": "Middle" } } }
              },
              "Leave": {
                "Graphic": { "color": [0.72, 0.25, 0.2] }, "Button": {}, "LayoutElement": { "preferredWidth": 260, "preferredHeight": 72 },
                "children": { "Label": { "RectTransform": { "anchorMin": [0, 0], "anchorMax": [1, 1], "sizeDelta": [0, 0] }, "Label": { "text": "Leave", "fontSize": 28, "horizontalAlignment": "Center", "verticalAlignment": "Middle" } } }
              }
            }
          }
        }
      }
    }
  })");
  Instantiate(view);
  Frame();
  Painter().Save("/tmp/ui/popup.png");
  Scenes::Clear();
}

}  // namespace
}  // namespace game
