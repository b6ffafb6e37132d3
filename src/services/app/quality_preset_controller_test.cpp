/*
 * Checks the order in which a device's default preset is found, by asking one container with
 * overlapping groups about six devices.
 */
#include "services/app/quality_preset_controller.h"

#include <gtest/gtest.h>

namespace game {
namespace {

TEST(QualityPresetTest, ModelBeatsGraphicsCardWhichBeatsMemory) {
  const QualityPresetContainer container{.QualityPresets = {{"any"}},
                                         .DeviceGroupPresets = {{"large", {}, 8000, {}, {"Listed"}},
                                                                {"small", {}, 1000},
                                                                {"card", {}, 2000, {"Weak"}},
                                                                {"middle", {}, 4000},
                                                                {"later", {}, 4000}}};
  // The first device has only 500 megabytes, yet its listed model gives "large". "Weak" with 1500
  // falls short of the card group's 2000 and gets "small". At 4000 two groups tie and the earlier
  // wins; 999 fits none, so the answer is empty.
  const struct {
    std::string model, gpu;
    int memory;
    std::string preset;
  } cases[] = {{"Listed", "Weak", 500, "large"}, {"", "Weak", 9000, "card"}, {"", "Weak", 1500, "small"},
               {"", "", 9000, "large"},          {"", "", 4000, "middle"},   {"", "", 999, ""}};
  for (const auto& [model, gpu, memory, preset] : cases)
    EXPECT_EQ(container.FindDefaultPreset(model, gpu, memory), preset) << model << gpu << memory;
}

}  // namespace
}  // namespace game
