/*
 * Measures how long a frame of a full interface takes when nothing changes, when the lists move
 * and when the texts change. Each benchmark builds the same lists, times only its loop and clears
 * the scene at the end, so that the next one starts from nothing.
 */
#include <benchmark/benchmark.h>

#include <string>
#include <vector>

#include "platform/scene/scenes.h"
#include "platform/testing/frames.h"
#include "platform/ui/canvas.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "platform/ui/layout.h"

namespace game {
namespace {

template <class T>
Ref<T> Add(const std::string& name, Ref<Transform> parent) {
  return GameObject::Create(name, parent)->AddComponent<T>();
}

// Twenty lists of fifty rows, each a box with a label: 2,000 elements to see.
std::vector<Ref<Label>> MakeLists() {
  std::vector<Ref<Label>> labels;
  const auto canvas = Add<Canvas>("canvas", {});
  for (int i = 0; i < 20; ++i) {
    const auto list = Add<VerticalLayoutGroup>("list", canvas->GetTransform());
    // Twenty columns of 96 fill a width of 1920; each list is 90 wide, which leaves 6 between
    // them.
    list->GetRect()->SetInset(Axis::Horizontal, static_cast<float>(i) * 96, 90);
    list->GetRect()->SetInset(Axis::Vertical, 0, 1080);
    list->SetExpands(true, false);
    for (int row = 0; row < 50; ++row) {
      const auto box = Add<Image>("row", list->GetTransform());
      box->SetColor({0.2f, 0.25f, 0.3f});
      box->GetGameObject()->AddComponent<HorizontalLayoutGroup>();
      labels.push_back(Add<Label>("label", box->GetTransform()));
      labels.back()->SetFontSize(14);
      labels.back()->SetText("Row " + std::to_string(row));
    }
  }
  // The first frame, in which the new lists are arranged, is over before the timing starts.
  Frames(1);
  return labels;
}

void UnchangedFrame(benchmark::State& state) {
  MakeLists();
  for (auto _ : state) Frames(1);
  Scenes::Clear();
}
BENCHMARK(UnchangedFrame)->Unit(benchmark::kMicrosecond);

void FrameWhereAllMoves(benchmark::State& state) {
  const auto labels = MakeLists();
  const auto canvas = labels[0]->GetCanvas()->GetTransform();
  float x = 0;
  for (auto _ : state) {
    // Runs from 1 to 100 and then over 0, so each frame's place differs from the one before.
    x = x < 100 ? x + 1 : 0;
    for (const auto* const list : canvas->ChildList())
      static_cast<RectTransform*>(const_cast<Transform*>(list))->SetAnchoredPosition({x, -540});
    Frames(1);
  }
  Scenes::Clear();
}
BENCHMARK(FrameWhereAllMoves)->Unit(benchmark::kMicrosecond);

// Every text is another one, every row is arranged and drawn anew.
void FrameWhereAllChanges(benchmark::State& state) {
  const auto labels = MakeLists();
  int number = 0;
  for (auto _ : state) {
    // The number goes on over the frames, so a label doesn't get the text it had.
    for (const auto& label : labels) label->SetText("Row " + std::to_string(++number));
    Frames(1);
  }
  Scenes::Clear();
}
BENCHMARK(FrameWhereAllChanges)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace game
