// Steps that many suites take in a world: entering it, commands, looking and tapping.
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

// Enters a new world with a new log and a clean profile; worldType as in PlayTestUtils::CreateWorld.
ClientPlayerController& EnterNewWorld(int worldType, std::optional<int64_t> seed = {}, const std::string& name = {});

// Runs a line of the console, which must succeed.
void Command(const std::string& line);
BlockData BlockAt(Vector3i place);
// Makes a ground of flat stone, as wide as a box of the console, with air over it, and puts the player into its middle.
void LevelGround(ClientPlayerController& player);

Vector3i CellAhead(ClientPlayerController& player);  // the cell in front of the player's body
void LookAt(Engine::Vec3 point);                     // does nothing when he looks there already
void LookAt(Vector3i cell);                          // its middle
void Tap(double seconds = 0.05);                     // touches the middle of the screen

// The first quest of a survival world ends when the inventory opens: opens it, collects, and closes it.
void FinishFirstQuest();

}  // namespace PlayTests
}  // namespace Qel::Quarvo
