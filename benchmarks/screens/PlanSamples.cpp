/*
 * Lists the samples for marking, naming, placing and guiding blueprints, and for the HUD beside a
 * guide or a quadcopter. All are shown in the world and work on the real one: Build puts a hut
 * near the player, and later steps open panels or set up the marker around it. The shared steps
 * are the functions mark and withCopter, which samples capture by value and run before their own
 * part. Blocks, guides and quadcopters are not taken away here, so a sample may find what an
 * earlier one left.
 */
#include "benchmarks/screens/Samples.h"
#include "blueprints/camera/BlueprintPanelOptions.h"
#include "blueprints/camera/IBlueprintCameraController.h"
#include "blueprints/camera/IBlueprintMarker.h"
#include "blueprints/files/GamePlans.h"
#include "blueprints/guides/BlueprintManager.h"
#include "helpers/values/Conversions.h"
#include "native/BlockDatas.h"
#include "player/quadcopter/QuadCoptersManager.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IClientPlayerController.h"
#include "ui/framework/UIManager.h"
#include "ui/hud/PlayerHUDPanel.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

BlueprintPtr House(const std::string& name) {
  // Copies the plan before it is renamed, so the one from GamePlans keeps its name. at(4) is the
  // fifth plan and throws if there are fewer.
  auto plan = std::make_shared<Blueprint>(*GamePlans::All(KitloCore::SystemLanguage::English).at(4));
  plan->SetName(name);
  return plan;
}

// With the player at (10, 64, 10) this gives (14, 64, 14).
Vector3i BesidePlayer(IServiceLocator& services) { return Player(services)->CurrentPosWorld() + Vector3i(4, 0, 4); }

// Puts a hut at the corner, unrotated, in the dimension the world is in now. With instant false,
// the info that Blueprint::Build returns is also handed to the BlueprintManager as an instance,
// which the guide samples need; with true it is dropped.
void Build(IServiceLocator& services, Vector3i corner, bool instant) {
  const BlueprintInfo built = Blueprint::Build(services, House("Hut"), services.World()->CurrentDimension(), corner,
                                               instant, Blueprint::Rotation::Degree0);
  if (!instant) services.BlueprintManager()->CreateBlueprintInstance(built);
}

}  // namespace

std::vector<Sample> PlanSamples() {
  constexpr Sample::Place WORLD = Sample::Place::World;
  const auto withCopter = [](UIManager& screens, IServiceLocator& services, bool isLeftHanded) {
    PlayerHUDPanel& hud = OpenHud(screens, services, {.IsCreative = true, .IsLeftHanded = isLeftHanded, .Size = 100});
    Build(services, Player(services)->CurrentPosWorld() + Vector3i(-3, 0, 1), false);
    // Spawned just when there is none, so running both withCopter samples in one world does not
    // add a second quadcopter.
    if (services.QuadCoptersManager()->InstancesCount() == 0)
      SpawnQuadCopter::Spawn(
          *Player(services), Player(services)->CurrentPosWorld() + Vector3i(0, 0, 2), Vector3i::Up, [] {}, services);
    // Done whether the quadcopter is new or was there before, so that the HUD is seen from the
    // player in either case.
    services.QuadCoptersManager()->SwitchToPlayer();
    hud.ToggleRightPanel(true);
    hud.BuildModePanel().TogglePanelFolded(true);
  };
  // Opens the marking panel with a built hut near the player and gives the marker a fixed size.
  // The naming samples run it first, so their panel opens over this same state.
  const auto mark = [](UIManager& screens, IServiceLocator& services) {
    // The corner lies three blocks back on X and Z: a player at (10, 64, 10) gets the hut at (7,
    // 64, 7).
    Build(services, Player(services)->CurrentPosWorld() - Vector3i(3, 0, 3), true);
    screens.Show(PanelType::MakeBlueprintPanel);
    IBlueprintMarker& box = services.BlueprintCamera()->Marker();
    box.SizeXZ(6, true);
    box.SizeXZ(7, false);
    box.SizeY(5);
  };
  return {
      {PanelType::MakeBlueprintPanel, "around a hut", WORLD, mark},
      {PanelType::MakeBlueprintPanel, "with fingers", WORLD,
       [mark](UIManager& screens, IServiceLocator& services) {
         mark(screens, services);
         Touch();
       }},
      {PanelType::SetBlueprintNamePanel, "its picture", WORLD,
       [mark](UIManager& screens, IServiceLocator& services) {
         mark(screens, services);
         SetBlueprintNamePanelOptions options;
         options.Blueprint = House("");
         // Asks for the picture; the next sample leaves this flag at its default and gives a long
         // name instead.
         options.MakeScreenshot = true;
         screens.Show(PanelType::SetBlueprintNamePanel, std::move(options));
       }},
      {PanelType::SetBlueprintNamePanel, "its name", WORLD,
       [mark](UIManager& screens, IServiceLocator& services) {
         mark(screens, services);
         SetBlueprintNamePanelOptions options;
         options.Blueprint = House("");
         options.BlueprintName = LONG_NAME;
         screens.Show(PanelType::SetBlueprintNamePanel, std::move(options));
       }},
      {PanelType::PlaceBlueprintPanel, "a hut", WORLD,
       [](UIManager& screens, IServiceLocator&) {
         screens.Show(PanelType::PlaceBlueprintPanel, PlaceBlueprintOptions(House("Hut")));
       }},
      {PanelType::PlaceBlueprintPanel, "with fingers", WORLD,
       [](UIManager& screens, IServiceLocator&) {
         screens.Show(PanelType::PlaceBlueprintPanel, PlaceBlueprintOptions(House("House")));
         Touch();
       }},
      {PanelType::BlueprintBuiltPanel, "a hut", WORLD,
       [](UIManager& screens, IServiceLocator& services) {
         BlueprintBuiltPanelParams params;
         params.Blueprint = House(LONG_NAME);
         // The place beside the player, not the one he stands on, goes in here, together with the
         // size of the plan instead of his own.
         params.PlayerPos = BesidePlayer(services);
         // Read from the plan set two lines above, so that has to be filled first.
         params.PlayerSize = params.Blueprint->Size;
         screens.Show(PanelType::BlueprintBuiltPanel, std::move(params));
       }},
      {PanelType::PlayerHUDPanel, "with a guide", WORLD,
       [](UIManager& screens, IServiceLocator& services) {
         OpenHud(screens, services, {.IsCreative = true});  // other game types take guides away
         Build(services, Player(services)->CurrentPosWorld() + Vector3i(-3, 0, 1), false);
       }},
      {PanelType::PlayerHUDPanel, "with a guide and a quadcopter, and large controls", WORLD,
       [withCopter](UIManager& screens, IServiceLocator& services) { withCopter(screens, services, false); }},
      {PanelType::PlayerHUDPanel, "with a guide and a quadcopter, left-handed", WORLD,
       [withCopter](UIManager& screens, IServiceLocator& services) { withCopter(screens, services, true); }},
      {PanelType::PlayerHUDPanel, "from a quadcopter", WORLD,
       [](UIManager& screens, IServiceLocator& services) {
         OpenHud(screens, services, {});
         // Spawns no quadcopter itself. It is listed after the two samples that do, so keep it
         // behind them.
         services.QuadCoptersManager()->SwitchToQuadCopter();
       }},
  };
}

}  // namespace Qel::Quarvo
