// Registers this game's own components for templates.
#pragma once

namespace Qel::Quarvo {

void RegisterGameWidgets();  // before any screen is made

}  // namespace Qel::Quarvo
