/*
 * Draws each building plan from four sides, pastes the pictures side by side and writes them as
 * one PNG for each plan. RunBuildings prepares a flat world and lets PlayWorld run DrawAll in it.
 */
#include "benchmarks/BuildingsScene.h"

#include <cstdio>

#include "app/CommandLine.h"
#include "benchmarks/FlightScene.h"
#include "blueprints/camera/BlueprintPreviewController.h"
#include "blueprints/files/GamePlans.h"
#include "engine/assets/Bitmap.h"
#include "engine/gfx/RenderTarget.h"
#include "engine/platform/Files.h"
#include "player/ClientPlayerController.h"

namespace Qel::Quarvo {

namespace {

constexpr int SIDES = 4, SIDE_WIDTH = 480, SIDE_HEIGHT = 400;  // of each picture

Engine::Routine DrawAll(ClientPlayerController&, FrameTimes&) {
  const Engine::Ref<BlueprintPreviewController> stage = BlueprintPreviewController::Make();
  for (const BlueprintPtr& plan : GamePlans::All(KitloCore::SystemLanguage::English)) {
    Engine::Bitmap sheet(SIDES * SIDE_WIDTH, SIDE_HEIGHT);
    for (int side = 0; side < SIDES; ++side)
      sheet.Paste(stage->Draw(*plan, SIDE_WIDTH, SIDE_HEIGHT, 25 + 90 * float(side))->Read(), side * SIDE_WIDTH, 0);
    // The plan's name alone tells the files apart, so plans with equal names would overwrite each
    // other.
    const std::string file = "building-" + plan->Name() + ".png";
    Engine::Files::Write(file, sheet.EncodePng());
    std::printf("%s: %d blocks, %s\n", file.c_str(), plan->GetSolidBlocksCount(), plan->Size.ToString().c_str());
    // Lets a frame pass between plans.
    co_await Engine::NextFrame();
  }
}

}  // namespace

int RunBuildings(const CommandLine& line) {
  CommandLine yard = line;
  yard.World.IsFlat = true;
  // A time given on the command line is kept.
  if (!yard.World.Time) yard.World.Time = 5000;
  return PlayWorld(yard, DrawAll);
}

}  // namespace Qel::Quarvo
