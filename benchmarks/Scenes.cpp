/*
 * Holds the table of scenes: for each a name, a line of help and a function that takes the command
 * line and returns a result. Many of the functions come from the headers above. Those written here
 * mostly make a Program, define an engine scene under a name, load it by that name and hand
 * control to Run; others prepare files for PlayWorld or write to the output without a Program.
 * Scenes() shows the table to the outside as a span.
 */
#include "benchmarks/Scenes.h"

#include <cstdio>

#include "app/Program.h"
#include "benchmarks/BlocksScene.h"
#include "benchmarks/BodiesScene.h"
#include "benchmarks/BoxScene.h"
#include "benchmarks/BuildingsScene.h"
#include "benchmarks/BusyScene.h"
#include "benchmarks/CensusScene.h"
#include "benchmarks/ChatScene.h"
#include "benchmarks/CircuitsScene.h"
#include "benchmarks/ConsoleScene.h"
#include "benchmarks/CourseScene.h"
#include "benchmarks/CreaturesScene.h"
#include "benchmarks/FightScene.h"
#include "benchmarks/FlightScene.h"
#include "benchmarks/FlowScene.h"
#include "benchmarks/ForeignWorld.h"
#include "benchmarks/FurnitureScene.h"
#include "benchmarks/HandsScene.h"
#include "benchmarks/HomeScene.h"
#include "benchmarks/HudScene.h"
#include "benchmarks/InventoryScene.h"
#include "benchmarks/ItemsScene.h"
#include "benchmarks/MapsScene.h"
#include "benchmarks/MarkersScene.h"
#include "benchmarks/MazeScene.h"
#include "benchmarks/OldWorld.h"
#include "benchmarks/OnlineScene.h"
#include "benchmarks/ParticlesScene.h"
#include "benchmarks/PlacesScene.h"
#include "benchmarks/PlacingScene.h"
#include "benchmarks/PlansScene.h"
#include "benchmarks/RailwayScene.h"
#include "benchmarks/ShapesScene.h"
#include "benchmarks/SharingScene.h"
#include "benchmarks/ShootingScene.h"
#include "benchmarks/SoundsScene.h"
#include "benchmarks/TemporaryFolder.h"
#include "benchmarks/TogetherScene.h"
#include "benchmarks/TownScene.h"
#include "benchmarks/TreesScene.h"
#include "benchmarks/WeatherScene.h"
#include "benchmarks/WorkshopScene.h"
#include "benchmarks/ZooScene.h"
#include "engine/assets/Resources.h"
#include "engine/platform/ports/SystemPorts.h"
#include "engine/scene/Scenes.h"
#include "engine/scene/Template.h"
#include "ui/online/AdBridgeTest.h"
#include "ui/online/AdSimulator.h"

namespace Qel::Quarvo {

namespace {

// Shows adverts without a real service behind them. The order matters: the Program comes first,
// since the ports belong to its application, then the simulator and the component, and only then
// the scene that needs them.
int RunAdverts(const CommandLine& line) {
  Program program(line);
  // The ports share ownership of the simulator, so nothing here has to keep it alive.
  program.App().Ports().Ads = std::make_shared<AdSimulator>();
  // Ties the type to a name. It is done before the scene is loaded, so that a template which
  // mentions the component by name can be built.
  Engine::RegisterComponent<AdBridgeTest>("AdBridgeTest");
  // Hands over a function that loads the template when the scene is built. Its result is
  // dereferenced at once, so the resource has to exist under just this path.
  Engine::Scenes::Define("Adverts",
                         [] { Engine::Instantiate(*Engine::Resources::Load<Engine::Template>("UI/AdBridgeTest")); });
  // The name must be the one given to Define, letter for letter, as nothing else links the two
  // calls.
  Engine::Scenes::Load("Adverts");
  return program.Run();
}

// The pattern for a scene that needs nothing but a builder. To add another, write its builder,
// repeat these four steps with a new name and put a row into SCENES.
int RunBlocks(const CommandLine& line) {
  Program program(line);
  // The builder is passed, not called, so that the engine can run it when the scene is loaded.
  Engine::Scenes::Define("Blocks", BuildBlocksScene);
  Engine::Scenes::Load("Blocks");
  return program.Run();
}

// The same steps as RunBlocks. The options go to Program alone; the builder gets none of them as
// arguments.
int RunBodies(const CommandLine& line) {
  Program program(line);
  Engine::Scenes::Define("Bodies", BuildBodiesScene);
  Engine::Scenes::Load("Bodies");
  return program.Run();
}

int RunBox(const CommandLine& line) {
  Program program(line);
  Engine::Scenes::Define("Box", BuildBoxScene);
  Engine::Scenes::Load("Box");
  return program.Run();
}

// Writes a world in the old format into a folder of data and then opens it as a saved one.
int RunOldWorld(const CommandLine& line) {
  // Made even when the user names a folder, and kept until PlayWorld has returned, because the
  // game reads its data from there.
  const TemporaryFolder folder("old");
  // A copy, since the options are const and two of them change below.
  CommandLine old = line;
  // A folder given by the user wins, and then the old world is written into that one instead.
  if (old.Application.DataFolder.empty()) old.Application.DataFolder = folder.Path();
  // Must come before PlayWorld, which would otherwise find no saved world to open.
  WriteOldWorld(old.Application.DataFolder);
  old.World.SavedName = "Old";
  // Passes no routine, unlike the scenes that measure: the world is just there to be played.
  return PlayWorld(old, {});
}

// Sends raw bytes to the standard output, so nothing else may be printed here: a single line of
// text would end up inside the world.
int WriteForeignWorld(const CommandLine&) {
  const std::vector<uint8_t> stream = MakeForeignHill().Stream();
  // fwrite returns how many bytes it took. If that is fewer than the stream has, as with a closed
  // pipe or a full disk, the result is 1, so that a script can tell.
  return std::fwrite(stream.data(), 1, stream.size(), stdout) == stream.size() ? 0 : 1;
}

// The same steps as RunBlocks, with the builder for trees.
int RunTrees(const CommandLine& line) {
  Program program(line);
  Engine::Scenes::Define("Trees", BuildTreesScene);
  Engine::Scenes::Load("Trees");
  return program.Run();
}

// Defines and loads no scene, which leaves the bare cost of a frame to compare others with. The
// temporary Program lives until Run has returned.
int RunEmpty(const CommandLine& line) { return Program(line).Run(); }

// A row is the name, the help and the function, in this order. Functions of other files must have
// the same signature as those above, an int from a const CommandLine&. Different names may do
// similar work, but each name should appear once, since it is what tells the rows apart. Options
// in brackets are part of the help text and are not read from here, so a change to an option has
// to be made in the text as well.
constexpr Scene SCENES[] = {
    // one line a scene, sorted by name
    {"adverts", "a banner and an interstitial, loaded and shown by hand", RunAdverts},
    {"blast", "blasts in stone, and a heap of TNT among cows; prints what they took", RunBlast},
    {"blocks", "every kind of block in its states, in rows on a floor", RunBlocks},
    {"bodies", "all creatures and vehicles idle, walk, run, strike and fall in turn", RunBodies},
    {"box", "a textured box turns in front of the sky", RunBox},
    {"buildings", "the building plans of the game from all sides, as pictures (--offscreen)", RunBuildings},
    {"busy", "the whole game at once, beside its budgets: times (--headless), or what is drawn", RunBusy},
    {"census", "who comes by himself by day and by night, counted by kind", RunCensus},
    {"chat", "thirty players with names and bubbles, who never stop talking; prints what they took", RunChat},
    {"circuits", "small machines, each one at rest and at work", RunCircuits},
    {"console", "what hints and the largest box of blocks take, beside their budgets", RunConsole},
    {"course", "what a player does on steps, ice, a ladder and slime, at three frame rates; prints it", RunCourse},
    {"creatures", "a hundred cows around the player, by night zombies, and what they add to ticks and frames",
     RunCreatures},
    {"empty", "frames in which nothing happens", RunEmpty},
    {"fight", "aiming, hunger and hits in a crowd, then fifty returns from death; prints what they took", RunFight},
    {"flight", "a flight over new land, out, back and round; prints what it took", RunFlight},
    {"flood", "a dam breaks; prints what it took", RunFlood},
    {"furniture", "a street of 256 models: figures; in a window it can be walked along", RunFurniture},
    {"growth", "what the passes of random ticks take, in fair weather and in snow", RunGrowth},
    {"hands", "what players see of their own arms: every act and sort of thing, as pictures", RunHands},
    {"horde", "five hundred creatures, a hundred of them after a running player among walls", RunHorde},
    {"home", "rooms and a garden with the furniture that the game brings", RunHome},
    {"hud", "what lies over the world: its time, draw calls and allocations", RunHud},
    {"inventory", "the screens of belongings: figures, and pictures in all shapes of the window", RunInventory},
    {"items", "every item on stone, slabs, carpet and in water, as pictures (--time)", RunItems},
    {"litter", "two thousand items about, some adrift, and arrows in the air; prints what they took", RunLitter},
    {"maps", "the game's own maps for games on a server, as pictures (--enter KEY: one of them)", RunMaps},
    {"markers", "marked places, signs, the map and the journal: what they take (--survival)", RunMarkers},
    {"maze", "grounds on which creatures find their way, flee, follow and breed; prints what came of it", RunMaze},
    {"meadow", "some creatures in a real world, on the ground before the player", RunMeadow},
    {"oldworld", "a world as the oldest builds saved it, with all that can be in one (--dimension)", RunOldWorld},
    {"online", "the flight, while a service sends twenty long lists a second", RunOnline},
    {"particles", "flames, smoke, splashes, crumbs and all other effects side by side", RunParticles},
    {"places", "the nearest place of each kind, as pictures (--seed)", RunPlaces},
    {"placing", "every block of the catalogue, set on a floor, against each wall and under a ceiling, as pictures",
     RunPlacing},
    {"plans", "the largest building plan and many guides, beside their budgets; then one that is being filled",
     RunPlans},
    {"railway", "all carts on a track at three frame rates, then crowds of them; prints it", RunRailway},
    {"rummage", "the whole catalogue, a chest between hoppers, a thousand openings; prints what they took", RunRummage},
    {"sandfall", "five hundred blocks fall at once; prints what it took", RunSandfall},
    {"shapes", "what aiming, placing, digging and the largest boxes take; prints it", RunShapes},
    {"sharing", "a world of 10,000 columns on its way to a service and back", RunSharing},
    {"shooting", "all that flies, at walls, water and cows, at three frame rates; prints what came of it", RunShooting},
    {"snowfall", "a walk through the nearest land where it snows; prints what it took", RunSnowfall},
    {"sounds", "steps, blocks, a pig, rain, music and explosions (--record-sound)", RunSounds},
    {"storm", "rain and lightning, or snow, over a real world (--seed, --pose, --time)", RunStorm},
    {"stream", "writes a small world from elsewhere to the output, for ./convert", WriteForeignWorld},
    {"streams", "water and lava come down a hillside", RunStreams},
    {"together", "busy, with four friends who fly and build far apart; prints what they take", RunTogether},
    {"town", "villagers in their houses, to be visited; with --headless, what a crowd of them takes", RunTown},
    {"trees", "templates of trees, turned and joined, as their designer sees them", RunTrees},
    {"villagers", "the same as census, in the nearest village", RunVillageCensus},
    {"walkers", "a hundred and a thousand cows on real land; prints what they took", RunWalkers},
    {"wildfire", "a thousand fires on leaves, then rain; prints what it took", RunWildfire},
    {"workshop", "chests, doors, furnaces and the rest in every facing and state", RunWorkshop},
    {"world", "a new world of the real game (--seed, --pose, --time, --dimension, --until-built)", RunWorld},
    {"zoo", "every kind of creature alive, in a pen of its own (--survival, --time)", RunZoo},
};

}  // namespace

// The array is constant and lives as long as the program, so the span may be kept. It takes its
// length from the array, and a new row needs no change here.
std::span<const Scene> Scenes() { return SCENES; }

}  // namespace Qel::Quarvo
