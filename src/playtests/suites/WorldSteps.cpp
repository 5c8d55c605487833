/*
 * Carries out the steps that tests share in a world, by way of the play test utilities, the
 * console and the UI manager. EnterNewWorld comes first, as the steps after it need a loaded world
 * and its player. LevelGround goes through Command, so a refused fill fails the test on the spot.
 */
#include "playtests/suites/WorldSteps.h"

#include "helpers/values/VectorExtension.h"
#include "input/body/PlayerMob.h"
#include "player/ClientPlayerController.h"
#include "playtests/framework/Assert.h"
#include "playtests/framework/PlayTestUtils.h"
#include "playtests/framework/Routes.h"
#include "services/console/ConsoleController.h"
#include "shell/IServiceLocator.h"
#include "ui/framework/UIManager.h"
#include "ui/hud/HotbarPanel.h"
#include "world/IWorld.h"

namespace Qel::Quarvo::PlayTests {

using Utils = PlayTestUtils;

IServiceLocator& Services() { return *IServiceLocator::Instance; }

ClientPlayerController& EnterNewWorld(int worldType, std::optional<int64_t> seed, const std::string& name) {
  const PlayTestUtils log;
  Utils::StartGame({});
  Utils::CreateWorld({}, worldType, seed, name);
  Utils::WaitForWorldLoaded({});
  return Utils::Player();
}

void Command(const std::string& line) {
  // Declared before the subscription, whose callback writes into it, so it outlives that callback.
  std::string answer;
  const Engine::Subscription answers =
      Services().ConsoleController()->ConsoleClearAndPrint.Subscribe([&](const std::string& text) { answer = text; });
  const bool isDone = Services().ConsoleController()->CommandExecute(line);
  Utils::Sleep({}, 0.1);  // commands fill boxes a bit later
  // Any printed text counts as a refusal, even when the command reports success.
  Assert::IsTrue(isDone && answer.empty(), "\"" + line + "\" was refused: " + answer);
}

BlockData BlockAt(Vector3i place) { return Services().World()->GetBlock(place); }

void LevelGround(ClientPlayerController& player) {
  Vector3i feet = player.CurrentPosWorld();
  // Spans 15 by 15 cells around the feet, from -7 to 7. The feet are read once, so both boxes
  // share a middle, and the stone's top layer lies right under them.
  const auto box = [&](int low, int high, const char* block) {
    const auto corner = [&](int side, int y) {
      return std::to_string(feet.x + side) + " " + std::to_string(feet.y + y) + " " + std::to_string(feet.z + side);
    };
    Command("/fill " + corner(-7, low) + " " + corner(7, high) + " " + block);
  };
  box(0, 10, "air");
  box(-2, -1, "stone");
  Utils::Sleep({}, 1);
}

Vector3i CellAhead(ClientPlayerController& player) {
  // Rounding picks a whole cell: a forward of (0.9, 0, 0.3) leads to the neighbour at x + 1.
  return player.CurrentPosWorld() + RoundToV3i(player.PlayerMob()->Forward());
}

void LookAt(Engine::Vec3 point) {
  ClientPlayerController& player = Utils::Player();
  if (!Utils::IsLookingAt(point, player)) Utils::LookAtWithGesture({}, point, &player);
}
void LookAt(Vector3i cell) { LookAt(Engine::Vec3(cell.x, cell.y, cell.z)); }

void Tap(double seconds) { Utils::EmulateTouchCenter({}, seconds); }

void FinishFirstQuest() {
  GoToHud({});
  // The cast to a reference throws if the panel is of another type, so a mistake shows here.
  dynamic_cast<HotbarPanel&>(*UIManager::Instance().GetPanel(PanelType::HotbarPanel)).ClickInventory();
  UIManager::Instance().ReturnToMainPanel();  // the finished quest is told when no screen is open
  Utils::WaitForActive({}, Paths::QUEST_COLLECT);
  GoToHud({});
}

}  // namespace Qel::Quarvo::PlayTests
