// Draws templates with their samples, and says what the screen check finds in them. scripts/preview runs it.
//
//   game_preview [--phone] [--content FOLDER] [--out FOLDER] [--all-shapes] [--show NAME] [--hide NAME] [--play STATE]
//   ADDRESS...
//
// An address is a template's, or that of a drawn picture, such as "model:usa_tank". --phone shows
// the phone's variant. --show, --hide and --play count for the next address. Without a display there are no pictures.
#include <filesystem>
#include <fstream>
#include <functional>
#include <iostream>
#include <span>

#include "platform/assets/assets.h"
#include "platform/core/format.h"
#include "platform/device/stand_in_phone.h"
#include "platform/picture/window.h"
#include "platform/scene/scenes.h"
#include "platform/screen_check/screen_check.h"
#include "platform/ui/screen.h"
#include "tools/preview/preview.h"

namespace game {
namespace {

struct Options {
  std::filesystem::path folder = "build/previews";
  bool drawsAllShapes = false;
  std::vector<std::function<void(const Preview&)>> changes;
};

constexpr std::size_t kPhone = 2;  // among the shapes

void SavePictures(const std::string& name, const Options& options) {
  create_directories(options.folder);
  const auto shapes = std::span(kScreenShapes);
  for (const auto& shape : options.drawsAllShapes ? shapes : shapes.subspan(StandInPhone::IsInUse() ? kPhone : 0, 1)) {
    shape.Apply();
    Preview::Settle();
    const auto file =
        options.folder / (options.drawsAllShapes ? Format("{0}_{1}.png", name, shape.size.x) : name + ".png");
    std::ofstream(file, std::ios::binary) << Screen::Capture()->ToPng();
    std::cout << file.string() << '\n';
  }
}

// Returns whether the template is without faults.
bool Show(const std::string& address, const Options& options, bool hasDisplay) {
  try {
    const Preview preview(address);
    for (const auto& change : options.changes) change(preview);
    Preview::Settle();
    const auto faults = CheckScreen(preview.Top());
    if (hasDisplay) SavePictures(preview.Top()->Name(), options);
    for (const auto& fault : faults) std::cout << "  " << fault << '\n';
    return faults.empty();
  } catch (const std::exception& error) {
    std::cout << error.what() << '\n';
    return false;
  }
}

int Main(std::span<char*> arguments) {
  const auto window = Window::OpenHidden();
  Options options;
  Subscription phone;
  bool isFine = !arguments.empty();
  for (std::size_t i = 0; i < arguments.size(); ++i) {
    const std::string word = arguments[i];
    const auto value = [&] { return std::string(++i < arguments.size() ? arguments[i] : ""); };
    if (word == "--phone") {
      phone = StandInPhone::Use();
    } else if (word == "--content") {
      Assets::UseFolder(value());
    } else if (word == "--out") {
      options.folder = value();
    } else if (word == "--all-shapes") {
      options.drawsAllShapes = true;
    } else if (word == "--show" || word == "--hide") {
      options.changes.emplace_back(
          [name = value(), isActive = word == "--show"](const Preview& one) { one.SetActive(name, isActive); });
    } else if (word == "--play") {
      options.changes.emplace_back([state = value()](const Preview& one) { one.Play(state); });
    } else {
      isFine = Show(word, options, window != nullptr) && isFine;
      options.changes.clear();
    }
  }
  Scenes::Clear();
  return isFine ? 0 : 1;
}

}  // namespace
}  // namespace game

int main(int count, char** arguments) {
  return game::Main(std::span(arguments, static_cast<std::size_t>(count)).subspan(1));
}
