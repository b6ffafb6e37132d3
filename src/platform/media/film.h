// Decodes films: AV1 in IVF files, as src/tools/films makes them.
#pragma once

#include <cstddef>
#include <memory>
#include <string_view>
#include <vector>

#include "platform/graphics/texture.h"

struct Dav1dContext;

namespace game {

// One thread at a time may use it. What isn't a film, or is damaged, raises a FormatException. The file's content must
// outlive it.
class Film {
 public:
  explicit Film(std::string_view file);

  int Width() const { return _width; }
  int Height() const { return _height; }
  float Seconds() const { return static_cast<float>(_pictures.size()) / _rate; }

  // Sets the pixels to the picture of that moment. Returns false, and leaves them alone, when that is the one it gave
  // last. What lies between the two is decoded too; an earlier moment begins anew.
  bool TryGetPicture(float second, std::vector<Color32>& pixels);

 private:
  void Begin();
  bool Decode(std::string_view packet, std::vector<Color32>* pixels);

  std::vector<std::string_view> _pictures;
  int _width = 0;
  int _height = 0;
  float _rate = 0;        // pictures a second
  std::size_t _next = 0;  // the picture that it decodes next
  std::shared_ptr<Dav1dContext> _decoder;
};

}  // namespace game
