/*
 * Keeps one floating text for each listed part by mark and sweep. Show takes the mark off every
 * sign, then creates or updates a sign for each part it is given and marks it, and at the end
 * destroys those left unmarked. The text is built anew in each call, but goes to the text object
 * only when it differs from the one kept in the sign.
 */
#include "mechanics/circuits/RedstoneDebugSigns.h"

#include <algorithm>

#include "engine/fx/WorldText.h"
#include "engine/scene/SceneObject.h"
#include "helpers/values/Conversions.h"
#include "mechanics/circuits/RedstoneParts.h"
#include "mechanics/circuits/RedstoneSet.h"

namespace Qel::Quarvo {

namespace {

constexpr float LINE = 16;  // hundredths of a block
constexpr Engine::Vec2 BOX(110, 70);

// The power that a part gives. Lamps, doors and the like give none: the power that they get.
int PowerOf(const RedstoneComponent& part) {
  int power = part.PowerLevel();
  if (part.Kind < RedstoneKind::Lamp) return power;
  // Solid blocks carry their power in two flags, not in Power. So a lamp of power 0 shows 15
  // beside a powered stone, but 7 beside a wire of 7.
  RedstoneSet::ForEachInput(part, [&](const RedstoneComponent& from, int) {
    const bool isPoweredBlock = from.IsStrong || from.IsWeak;
    power = std::max<int>(power, isPoweredBlock ? RedstoneComponent::FULL : from.PowerLevel());
  });
  return power;
}

std::string TextOf(const RedstoneComponent& part) {
  std::string name = ToString(part.Block.ItemId());
  std::ranges::replace(name, '_', ' ');
  const std::string state = part.IsActive() ? "<color=#00FFFF>On</color>" : "<color=#FF00FF>Off</color>";
  return name + "\n" + state + "\n<color=#FFE040>Power: " + std::to_string(PowerOf(part)) + "</color>";
}

}  // namespace

void RedstoneDebugSigns::Show(const RedstoneParts& parts) {
  for (auto& [part, sign] : _signs) sign.IsSeen = false;
  for (const RedstoneComponent* part : parts.GetAllRedstoneComponents()) {
    Sign& sign = _signs[part];
    sign.IsSeen = true;
    if (!sign.Object) {
      sign.Object = Engine::SceneObject::Create("CircuitSign");
      sign.Object->Add<Engine::WorldText>();
    }
    sign.Object->Pose.SetPosition(ToV3(part->WorldPos) + Engine::Vec3(0, 1, 0));
    std::string text = TextOf(*part);
    // Position and mark are set before this, so a sign with unchanged text still moves and stays.
    if (text == sign.Text) continue;
    sign.Text = std::move(text);
    sign.Object->Find<Engine::WorldText>()->SetText(sign.Text, {.Size = LINE, .Align = Engine::TextAlign::Center}, BOX);
  }
  // The object is destroyed here, while its entry still holds the reference.
  std::erase_if(_signs, [](auto& entry) {
    if (!entry.second.IsSeen) Engine::Destroy(entry.second.Object);
    return !entry.second.IsSeen;
  });
}

void RedstoneDebugSigns::Clear() {
  for (auto& [part, sign] : _signs)
    if (sign.Object) Engine::Destroy(sign.Object);
  _signs.clear();
}

}  // namespace Qel::Quarvo
