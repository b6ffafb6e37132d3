// Writes the catalogue of a folder of remote assets into it, after which any web server can offer the folder.
//
//   asset_catalogue FOLDER
#include "platform/assets/asset_catalogue.h"

#include <exception>
#include <iostream>

#include "platform/core/errors.h"

int main(int count, char** texts) {
  if (count != 2) {
    std::cerr << "asset_catalogue FOLDER\n";
    return 2;
  }
  try {
    game::AssetCatalogue::Write(texts[1]);
    return 0;
  } catch (...) {
    std::cerr << game::Describe(std::current_exception()) << '\n';
    return 1;
  }
}
