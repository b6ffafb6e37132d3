// The availability of cards, skins and portraits.
#pragma once

namespace protomodel::cards {
struct CardConfig;
struct GeneralCardConfig;
}  // namespace protomodel::cards
namespace protomodel::customization {
struct AvatarConfig;
struct AvatarFrameConfig;
}  // namespace protomodel::customization
namespace protomodel::unitSkin {
struct UnitSkinConfig;
}

namespace protomodel::config {

// Whether the entry's window is open at this moment: its start included, its end not. An entry without a window is
// always available. Cards can be asked about before there is a time service: then by the device's clock.
bool IsAvailable(const cards::CardConfig& card);
bool IsAvailable(const cards::GeneralCardConfig& general);
bool IsAvailable(const unitSkin::UnitSkinConfig& skin);
bool IsAvailable(const customization::AvatarConfig& avatar);
bool IsAvailable(const customization::AvatarFrameConfig& frame);

}  // namespace protomodel::config
