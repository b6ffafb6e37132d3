// Makes films of staged battles: the clues and the intro. scripts/films runs it for all scenes. It needs a display, and
// ffmpeg with libsvtav1.
//
//   game_films SCENE.json NATION FILM.ivf             the film
//   game_films SCENE.json NATION FOLDER SECOND...     only the pictures of these moments, to look at
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <memory>
#include <nlohmann/json.hpp>
#include <span>

#include "framework/testing/test_log.h"
#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/core/json_document.h"
#include "platform/picture/window.h"
#include "platform/storage/files.h"
#include "platform/ui/screen.h"
#include "tools/films/film_set.h"

namespace game::films {
namespace {

void SavePictures(FilmSet& set, const std::filesystem::path& folder, std::span<char*> times) {
  create_directories(folder);
  for (const std::string time : times) {
    do set.Run();
    while (set.Time() < std::stof(time));
    const auto file = folder / (time + ".png");
    std::ofstream(file, std::ios::binary) << Screen::Capture()->ToPng();
    std::cout << file.string() << '\n';
  }
}

// The film appears when it is finished.
void Encode(FilmSet& set, const std::filesystem::path& film) {
  const auto& size = set.Scene().size;
  const auto unfinished = film.string() + ".part";
  const auto command = Format(
      "SVT_LOG=1 ffmpeg -v error -y -f rawvideo -pix_fmt rgba -s {0}x{1} -r {2} -i - "
      "-vf 'scale=out_color_matrix=bt709:out_range=tv,{3},format=yuv420p' -colorspace bt709 "
      "-c:v libsvtav1 -preset 7 -crf 41 -g {4} -svtav1-params tune=0:hierarchical-levels=3:fast-decode=1 -f ivf '{5}'",
      size[0], size[1], FilmSet::kRate, set.Scene().look, 10 * FilmSet::kRate, unfinished);
  std::unique_ptr<FILE, int (*)(FILE*)> encoder(popen(command.c_str(), "w"), pclose);
  bool isFine = encoder != nullptr;
  while (isFine && set.Time() < set.Scene().seconds) {
    set.Run();
    const auto picture = Screen::Capture();
    const auto& pixels = picture->Pixels();
    isFine = fwrite(pixels.data(), sizeof(Color32), pixels.size(), encoder.get()) == pixels.size();
  }
  if (!isFine || pclose(encoder.release()) != 0) throw Exception("The encoder has failed.");
  std::filesystem::rename(unfinished, film);
}

int Main(std::span<char*> arguments) {
  if (arguments.size() < 3) {
    std::cerr << "game_films SCENE.json NATION FILM.ivf|FOLDER [SECOND...]\n";
    return 2;
  }
  TestLog::Install();  // keeps the battle's notes from the console
  const auto window = Window::OpenHidden();
  if (!window) return 1;
  try {
    FilmScene scene;
    ReadFields(ParseJson(ReadFile(arguments[0])), &scene, FieldTypeOf<FilmScene>(),
               [](const auto&, void*, const auto&) {});
    Screen::SetSize({static_cast<float>(scene.size.at(0)), static_cast<float>(scene.size.at(1))});
    WorldSettings::SetQuality(WorldQuality::High);
    FilmSet set(std::move(scene), arguments[1]);
    if (arguments.size() > 3)
      SavePictures(set, arguments[2], arguments.subspan(3));
    else
      Encode(set, arguments[2]);
    return 0;
  } catch (const std::exception& error) {
    std::cerr << arguments[0] << ": " << error.what() << '\n';
    return 1;
  }
}

}  // namespace
}  // namespace game::films

int main(int count, char** arguments) {
  return game::films::Main(std::span(arguments, static_cast<std::size_t>(count)).subspan(1));
}
