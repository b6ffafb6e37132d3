// Pictures that are drawn by code: SVG files, and addresses that begin with a scheme, such as "icon:lock".
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "platform/graphics/texture.h"

namespace game {

// Sprites and textures at "SCHEME:NAME" are drawn when they are loaded. The scheme "icon" is there from the beginning:
// it gives the white pictures of the icon font.
class PictureSchemes {
 public:
  // Finishes a picture on the main thread.
  using Finish = std::function<Texture::Picture()>;
  // Is called with the name, on any thread, and does there whatever needs neither the scene nor the graphics card.
  // Either function raises an error when there is no such picture.
  using Source = std::function<Finish(const std::string& name)>;
  // Completes the name of a picture that changes with the game, so that each of its states is a picture of its own. It
  // is called on the main thread, also with names that are complete.
  using NameCompletion = std::function<std::string(const std::string& name)>;

  static void Register(const std::string& scheme, Source source,
                       NameCompletion complete = {});  // in place of an earlier one
  static std::string Complete(const std::string& address);
  static bool Has(std::string_view address);
  static bool IsSlow(std::string_view address);  // two of them in one frame would hold it up
  static Finish Begin(std::string_view address);
  static Texture::Picture Draw(std::string_view address) { return Begin(address)(); }
};

// At the size that the drawing states, on any thread. Raises a FormatException when the text isn't one.
Texture::Picture DrawSvg(const std::string& name, std::string_view svg);
// Whether drawing it would hold up a frame.
bool IsLargeSvg(std::string_view svg);

}  // namespace game
