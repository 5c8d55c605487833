// What many suites do in a world.
#pragma once

#include <optional>
#include <string>

#include "engine/base/Vec.h"
#include "items/Item.h"
#include "kitlo/math/Vector3i.h"
#include "native/BlockData.h"

namespace Qel::Quarvo {

class ClientPlayerController;
class IServiceLocator;

namespace PlayTests {

IServiceLocator& Services();

// A new log, a clean profile, the game from its start, and a new world; worldType as PlayTestUtils::CreateWorld has it.
ClientPlayerController& EnterNewWorld(int worldType, std::optional<int64_t> seed = {}, const std::string& name = {});

// A line of the console that must succeed.
void Command(const std::string& line);
BlockData BlockAt(Vector3i place);
// Flat stone, as wide as a box of the console, with air over it, and the player in its middle.
void LevelGround(ClientPlayerController& player);

Vector3i CellAhead(ClientPlayerController& player);  // of the player's body
void LookAt(Engine::Vec3 point);                     // nothing where he looks there already
void LookAt(Vector3i cell);                          // its middle
void Tap(double seconds = 0.05);                     // the middle of the screen

// The first quest of a survival world ends when the inventory opens: opens it, collects, and closes it.
void FinishFirstQuest();

}  // namespace PlayTests
}  // namespace Qel::Quarvo
