/*
 * Swaps the map picture below its object: the old one goes before the new one loads, and an
 * overtaken load destroys its own result.
 */
#include "features/team_hub/maps/map_preview.h"

#include <utility>

#include "framework/scene/view_extensions.h"
#include "platform/assets/assets.h"
#include "platform/core/fields.h"

namespace game::team_hub {

void MapPreview::Visit(Fields& fields) { fields("_random", _random, ""); }

Task<> MapPreview::Show(const MapResource* look) {
  const auto address = look ? look->MapSelectionPreviewRef.Reference() : "";
  SetVisible(_random, address.empty());
  // The address is stored before loading, so it proves nothing until the picture is there too.
  if (address == _address && _picture) co_return;
  const auto load = _load.Begin(DestroyToken());
  _address = address;
  SetVisible(_picture, false);
  Destroy(std::exchange(_picture, nullptr));
  if (address.empty()) co_return;

  const auto picture = co_await Assets::Instantiate<GameObject>(address, GetTransform());
  if (load.IsCancelled())
    Destroy(picture);
  else
    _picture = picture;
}

}  // namespace game::team_hub
