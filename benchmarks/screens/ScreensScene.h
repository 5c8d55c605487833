#pragma once

#include <span>

namespace Qel::Quarvo {

// Opens every sample of every screen in the real game, in five sizes of the window, writes pictures and a contact sheet
// for each, and names what is wrong. Options: [NAME] [--language NAME] [--shapes: in seven] [--out FOLDER] [--check: no
// pictures] [--no-service: those that a shipped game has]. "Belongings" are all screens in which items are moved,
// bought or looked up.
int RunScreens(std::span<const char* const> arguments);

}  // namespace Qel::Quarvo
