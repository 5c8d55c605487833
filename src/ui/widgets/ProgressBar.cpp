/*
 * Turns a value and its total into a share from 0 to 1 and shows it on those children that exist.
 * SetProgress draws only when the share changes; the starting _share of -1 equals no clamped
 * share, so the first call gets through.
 */
#include "ui/widgets/ProgressBar.h"

#include <algorithm>
#include <stdexcept>

#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "engine/ui/RectNode.h"

namespace Qel::Quarvo {

void ProgressBar::UpdateText(const std::string& text) {
  const Engine::ObjectRef child = Object().Child("Text");
  if (const auto label = child ? child->Find<Engine::Label>() : nullptr) label->SetText(text);
}

void ProgressBar::SetProgress(float current, float total) {
  // 30 of 120 gives 0.25 and 150 of 120 gives 1; a total of 0 or less never reaches the division.
  const float share = total > 0 ? std::clamp(current / total, 0.0f, 1.0f) : 0;
  if (share == _share) return;
  _share = share;
  const Engine::ObjectRef picture = Object().Child("Progress");
  const Engine::ObjectRef fill = Object().Child("Fill");
  if (picture) picture->SetActive(share > 0);
  if (_type == ProgressBarType::Filled && picture)
    if (const auto image = picture->Find<Engine::Image>()) image->SetFillAmount(share);
  if (_type != ProgressBarType::TiledHorizontal && _type != ProgressBarType::TiledVertical) return;
  if (const auto node = fill ? fill->Find<Engine::RectNode>() : nullptr) {
    Engine::Vec2 most = node->AnchorMax();
    // Only the upper anchor of one axis moves, x or y; the other keeps its value from the
    // template.
    most[_type == ProgressBarType::TiledVertical ? 1 : 0] = share;
    node->SetAnchors(node->AnchorMin(), most);
  }
}

bool ProgressBar::SetField(std::string_view name, std::string_view value) {
  if (name != "type") return false;
  const auto type = KitloCore::FromName<ProgressBarType>(value);
  if (!type) throw std::runtime_error("A progress bar is not \"" + std::string(value) + "\"");
  _type = *type;
  return true;
}

}  // namespace Qel::Quarvo
