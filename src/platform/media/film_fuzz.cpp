// Damages a film in any way, and looks at it here and there. The input is a list of changes: where, and to what.
#include <cstdint>

#include "platform/core/errors.h"
#include "platform/media/film.h"
#include "platform/testing/small_film.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  using namespace game;
  auto file = SmallFilm();
  for (std::size_t i = 0; i + 2 < size; i += 3) {
    const std::size_t place = data[i] + 256u * data[i + 1];
    if (place < file.size())
      file[place] = static_cast<char>(data[i + 2]);
    else
      file.resize(place % file.size() + 1);  // it is cut
  }
  try {
    Film film(file);
    std::vector<Color32> pixels;
    for (const float part : {0.5f, 0.6f, 0.0f, 2.0f}) film.TryGetPicture(part * film.Seconds(), pixels);
  } catch (const FormatException&) {  // whoever plays it goes on without
  }
  return 0;
}
