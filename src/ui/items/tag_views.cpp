/*
 * Splits a unit's tag mask into single tags, ranks them and shows the foremost as chips.
 * UnitInfoTagView::SetTags hides its chips, then hands one tag to each through MetaTagView::Init,
 * which sets the title and loads the icon asynchronously. Since chips are reused, a load that
 * finishes late must check that its chip still wants that icon.
 */
#include "ui/items/tag_views.h"

#include <algorithm>
#include <cstdint>
#include <utility>

#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "platform/localisation/localisation.h"
#include "ui/items/tooltip_extensions.h"
#include "ui/visual/visual_config.h"

namespace game {
namespace {

using simulation::EntityTag;

const LoggerOf<MetaTagView> s_log;

const TagSettings& LookOf(EntityTag tag) { return VisualConfigProvider::TagResourcesConfig().GetResource(tag); }

}  // namespace

std::vector<EntityTag> TagsByPriority(EntityTag tags) {
  std::vector<EntityTag> all;
  // The loop ends when the single bit is shifted out at the top and leaves 0. A mask of 5 gives
  // the tags 1 and 4.
  for (std::uint64_t bit = 1; bit != 0; bit <<= 1)
    if (HasAny(tags, static_cast<EntityTag>(bit))) all.push_back(static_cast<EntityTag>(bit));
  std::ranges::sort(all, [](EntityTag x, EntityTag y) {
    const int order = UnitInfoTagView::CompareTagPriority(x, y);
    // Equal priorities fall back to the bit value, because the sort isn't stable and the order
    // would otherwise be unspecified.
    return order != 0 ? order < 0 : static_cast<std::uint64_t>(x) < static_cast<std::uint64_t>(y);
  });
  return all;
}

void MetaTagView::Visit(Fields& fields) {
  fields("_button", _button, ".");
  fields("_title", _title, "_button/");
  fields("_iconContainer", _iconContainer);
  fields("_icon", _icon, "_iconContainer");
}

void MetaTagView::OnWake() {
  if (_button) _button->Clicked.Subscribe(this, &MetaTagView::OnClick);
}

Task<> MetaTagView::Init(std::string title, std::string description, std::string iconKey, Color titleColor,
                         std::shared_ptr<IAssetProvider> assetProvider, CancellationToken token) {
  _titleText = std::move(title);
  _descriptionText = std::move(description);
  _titleColor = titleColor;
  // Remembers the latest request, for comparison with this call's own iconKey once the load is
  // over.
  _iconKey = iconKey;
  _title->SetText(_titleText);
  if (!_icon) co_return;
  Ref<Sprite> icon;
  try {
    if (!iconKey.empty()) icon = co_await WithCancellation(assetProvider->LoadAsync<Sprite>(iconKey, token), token);
  } catch (...) {
    // A cancelled load leaves the chip as it is; any other failure is logged and goes on with a
    // null icon, which brings the title back.
    if (IsCausedByCancellation(std::current_exception())) co_return;
    s_log.Error(std::current_exception(), "Failed to load icon: {0}", iconKey);
  }
  // During the wait the image may have gone, or another Init may have asked for a different icon;
  // an old result must not replace the newer one.
  if (!_icon || _iconKey != iconKey) co_return;
  _icon->SetSprite(icon);
  SetVisible(_iconContainer, icon != nullptr);
  SetVisible(_title, !icon);
}

void MetaTagView::OnClick() {
  TooltipExtensions::ShowSimpleTooltip(
      {.title = _titleText, .description = _descriptionText, .titleColor = _titleColor}, GetTransform()->Position());
}

// The larger priority comes first: with 5 for x and 2 for y the result is 2 - 5 = -3, so x leads.
int UnitInfoTagView::CompareTagPriority(EntityTag x, EntityTag y) { return LookOf(y).priority - LookOf(x).priority; }

Task<> UnitInfoTagView::SetTags(EntityTag tags, const std::shared_ptr<IAssetProvider>& assetProvider,
                                CancellationToken token) {
  for (const auto& chip : _tags) SetVisible(chip, false);
  const auto visibleTags = TagsByPriority(HasAny(tags, ~EntityTag::None) ? tags : EntityTag::None);
  std::vector<Task<>> chips;
  // The shorter list sets the limit: six tags on four chips lose the two ranked last.
  for (std::size_t i = 0; i < std::min(visibleTags.size(), _tags.size()); ++i) {
    const auto& look = LookOf(visibleTags[i]);
    SetVisible(_tags[i], true);
    chips.push_back(_tags[i]->Init(Translate(look.nameLocKey), Translate(look.descLocKey), look.sprite.Reference(),
                                   look.textColor, assetProvider, token));
  }
  return WithCancellation(WhenAll(std::move(chips)), std::move(token));
}

}  // namespace game
