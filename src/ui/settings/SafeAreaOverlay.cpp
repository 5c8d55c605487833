/*
 * Makes the overlay and its parts known to the engine by name, and fills the overlay's switches
 * and colours from text. The overlay holds these values for all parts, and each part looks for its
 * overlay when it starts. The parts then show or hide themselves through the two helpers at the
 * end.
 */
#include "ui/settings/SafeAreaOverlay.h"

#include <algorithm>
#include <stdexcept>

#include "engine/scene/Template.h"
#include "engine/text/TextLayout.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Image.h"

namespace Qel::Quarvo {

void RegisterSafeAreaOverlay() {
  Engine::RegisterComponent<SafeAreaOverlay>("SafeAreaOverlay");
  Engine::RegisterComponent<SafeAreaOverlayLandscape>("SafeAreaOverlayLandscape");
  Engine::RegisterComponent<SafeAreaOverlayPortrait>("SafeAreaOverlayPortrait");
  Engine::RegisterComponent<SafeAreaOverlayFrame>("SafeAreaOverlayFrame");
  Engine::RegisterComponent<SafeAreaOverlaySafe>("SafeAreaOverlaySafe");
  Engine::RegisterComponent<SafeAreaOverlayDanger>("SafeAreaOverlayDanger");
}

// Returns false for a name that is not a field of the overlay, and throws for a known colour field
// whose value cannot be read.
bool SafeAreaOverlay::SetField(std::string_view name, std::string_view value) {
  const std::pair<std::string_view, bool*> switches[] = {{"landscapeOverlay", &LandscapeOverlay},
                                                         {"portraitOverlay", &PortraitOverlay},
                                                         {"showFrame", &ShowFrame},
                                                         {"showSafeArea", &ShowSafeArea},
                                                         {"showDangerArea", &ShowDangerArea}};
  // The comma assigns first and then returns true, so a switch that is set to off still counts as
  // a field that was found.
  for (const auto& [field, target] : switches)
    if (name == field) return *target = Engine::Fields::Flag(value), true;
  const std::pair<std::string_view, Engine::Color*> colors[] = {
      {"frameColor", &FrameColor}, {"safeColor", &SafeColor}, {"dangerColor", &DangerColor}};
  const auto color = std::ranges::find(colors, name, &std::pair<std::string_view, Engine::Color*>::first);
  if (color == std::end(colors)) return false;
  const auto read = Engine::ReadColor(value);
  if (!read) throw std::invalid_argument("No colour: " + std::string(value));
  *color->second = Engine::Color(*read);
  return true;
}

void SafeAreaOverlayPart::OnStart() {
  // An overlay that was assigned beforehand is kept; the search upwards is only for parts without
  // one.
  if (!OverlayManager) OverlayManager = Object().FindAbove<SafeAreaOverlay>();
  if (!OverlayManager) SetEnabled(false);
}

// Turns off the canvas alone and leaves the object active, so the part can switch it on again.
void SafeAreaOverlayPart::SwitchCanvas(bool on) { Object().Find<Engine::Canvas>()->Enabled = on; }

void SafeAreaOverlayPart::ShowImage(bool on, Engine::Color color) {
  // The colour is a copy, so the overlay's own colour keeps its alpha for the next time.
  if (!on) color.A = 0;  // hides it by its colour: an inactive object would no longer follow the overlay
  Object().Find<Engine::Image>()->SetTint(color);
}

}  // namespace Qel::Quarvo
