// Texts for developers in four dark colours, as labels read them.
#pragma once

#include <string>

#include "core/DebugQel.h"
#include "engine/base/Color.h"

namespace Qel::Quarvo::DebugHelpers {

inline constexpr Engine::Color ColorRed{0.5294f, 0, 0, 1}, ColorBlue{0, 0, 0.5294f, 1},
    ColorOrange{0.7568f, 0.4078f, 0, 1}, ColorGreen{0.1254f, 0.3843f, 0, 1};

// ColorToTag supplies the opening tag, so the closing one here must stay its match. The message
// goes in unchanged, with whatever tags it holds.
inline std::string GetColoredMessage(const Engine::Color& color, const std::string& message) {
  return Core::DebugQel::LogColorTag::ColorToTag(color) + message + "</color>";
}
inline std::string GetRedMessage(const std::string& message) { return GetColoredMessage(ColorRed, message); }
inline std::string GetBlueMessage(const std::string& message) { return GetColoredMessage(ColorBlue, message); }
inline std::string GetOrangeMessage(const std::string& message) { return GetColoredMessage(ColorOrange, message); }
inline std::string GetGreenMessage(const std::string& message) { return GetColoredMessage(ColorGreen, message); }

}  // namespace Qel::Quarvo::DebugHelpers
