#pragma once

#include <string_view>

#include "battle/input/selector.h"
#include "platform/scene/component.h"

namespace game::input {

struct InputComponents;

struct Tap {
  Ref<Component> hit;  // a collider, or the view whose plate was tapped
  Vector3 point;
};

// Decides what a tap on the battlefield means, a selection or an order: by the tag of what it hit, that thing's owner,
// the selection and the player's tap mode. The mouse's left button gives single taps, its right button double taps.
class TapProcessors {
 public:
  explicit TapProcessors(InputComponents& input) : _input(input) {}

  // A tag that isn't one of the battlefield's is ignored.
  void ProcessSingleTap(const Tap& tap, std::string_view tag);
  void ProcessDoubleTap(const Tap& tap, std::string_view tag);

  // For a squad of the player's team, tapped on a unit or on its plate. Either view may be missing.
  void OwnSquadSingleTap(SquadRef squad);
  void OwnSquadDoubleTap(SquadRef squad, Ref<views::UnitView> unit);

 private:
  void GroundSingleTap(const Vector3& point);
  void GroundDoubleTap(const Vector3& point);
  void UnitSingleTap(const Tap& tap);
  void UnitDoubleTap(const Tap& tap);
  void BuildingSingleTap(const Tap& tap);
  void BuildingDoubleTap(const Tap& tap);
  void CoverSingleTap(const Tap& tap);
  void CoverDoubleTap(const Tap& tap);
  void BringThoseWhoStayOutside(const views::CoverView& view, const Vector3& point);
  void CapturePointDoubleTap(const Tap& tap);
  void AttackBuilding(Ref<views::BuildingView> building, const Vector3& point);

  InputComponents& _input;
};

}  // namespace game::input
