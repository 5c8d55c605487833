// The three scenes: "Start" makes what lives until the end, "Menu" the services of the menu, "Main" those of a world.
#pragma once

namespace Qel::Quarvo {

class Game;

void DefineScenes(Game& game);  // `game` must live longer than the scenes

}  // namespace Qel::Quarvo
