/*
 * Drives a whole session from the switches of the command line, as one routine that advances frame
 * by frame. Play waits for the menu, enters or joins a world, and then asks FindMissing each frame
 * until nothing is left to wait for; after that come templates and figures. BeginPlaying runs once
 * on the way, when the world first reports that it is built, and sets the edits and commands
 * going. Run wraps Play and turns an exception into a message and an exit code. A time of zero in
 * _enterSeconds or _rangeSeconds means that the moment has not come yet.
 */
#include "app/AutoPlay.h"

#include <cstdio>
#include <regex>
#include <sstream>
#include <stdexcept>

#include "app/Game.h"
#include "app/Program.h"
#include "app/ServiceLocator.h"
#include "app/ViewCheck.h"
#include "blocks/Block.h"
#include "blocks/BlockSet.h"
#include "building/BuildManager.h"
#include "core/jobs/ThreadProcessor.h"
#include "core/jobs/ThreadProcessorExtentions.h"
#include "engine/frame/Time.h"
#include "engine/gfx/Graphics.h"
#include "engine/platform/Device.h"
#include "engine/platform/Files.h"
#include "engine/scene/SceneObject.h"
#include "helpers/values/Constants.h"
#include "helpers/values/VectorExtension.h"
#include "kitlo/records/PlayerData.h"
#include "network/session/Peer2PeerManager.h"
#include "persistence/worlds/LocalUser.h"
#include "persistence/worlds/WorldEntry.h"
#include "player/ClientPlayerController.h"
#include "player/FreeCamera.h"
#include "services/console/ConsoleController.h"
#include "shell/GameData.h"
#include "shell/ports/IMeshBuilderUpdater.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/settings/PrefsManager.h"
#include "tools/templates/ExporterBlockData.h"
#include "ui/framework/UIManager.h"
#include "ui/settings/SetAgePanel.h"
#include "world/BlockHelper.h"
#include "world/Chunk.h"
#include "world/EvolvedBlocks.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using Engine::Routine;

namespace {

constexpr double PATIENCE = 120;  // s until waiting for the world counts as a failure

bool IsAir(const IWorld& world, Vector3i place) { return world.GetBlock(place).ItemId() == ItemId::Air; }

// Rates the view to the North from a place in the second dimension: wide halls and the shine of lava count, a sea of
// lava does not.
int ViewAhead(IWorld& world, Vector3i place) {
  constexpr int FARTHEST = 40, BRIGHTEST = 5;
  int view = 0;
  // The walk ends at the first cell that is not air. A cell with light 3 adds 8 and one with light
  // 5 adds 10, so 400 is the most; a cell with light 12 adds nothing but does not end the walk.
  for (int i = 1; i <= FARTHEST && IsAir(world, place + Vector3i(0, 0, i)); ++i) {
    const int light = BlockHelper::GetBlockLight(world, place + Vector3i(0, 0, i), 0);
    view += light <= BRIGHTEST ? 5 + light : 0;
  }
  return view;
}

// A block to stand on under the roof of the second dimension, near the player and with a view.
std::optional<Vector3i> FindFloor(IWorld& world, Vector3i around) {
  // Looks at every fourth column in both directions, 17 by 17 of them, because each candidate
  // costs a walk of up to 40 cells.
  constexpr int HEIGHT = 5, REACH = 32;
  std::optional<Vector3i> best;
  int bestView = 0;
  for (int x = around.x - REACH; x <= around.x + REACH; x += 4)
    for (int z = around.z - REACH; z <= around.z + REACH; z += 4) {
      // Counts the air cells directly above the current one, going down.
      int free = 0;
      for (int y = Constants::MaxHeight; y > 0; --y) {
        const BlockData block = world.GetBlock({x, y, z});
        if (block.ItemId() == ItemId::Air) {
          ++free;
          continue;
        }
        // A floor needs five cells of air above it and must carry the player. The view is taken
        // two blocks up, where BeginPlaying puts the eyes.
        if (free >= HEIGHT && BlockSet::GetBlock(block.ItemId(), block.DecorId()).IsCollider())
          if (const int view = ViewAhead(world, {x, y + 2, z}); view > bestView) {
            bestView = view;
            best = Vector3i(x, y, z);
          }
        // Whatever is not air ends the gap, even a block that nobody can stand on.
        free = 0;
      }
    }
  // Empty when no floor has a view above zero; of equal views the first one found stays.
  return best;
}

}  // namespace

struct AutoPlay::Failure : std::runtime_error {
  using runtime_error::runtime_error;
};

// Keeps a reference to the command line, which must therefore outlive this object. The edits are
// read among the members, so a bad file throws before any routine has started.
AutoPlay::AutoPlay(Program& program, Game& game, const CommandLine& line)
    : _program(program),
      _container(game.Locator()),
      _line(line),
      _edits(ReadEdits(line.Edits)),
      _times(program.App().Frames()) {
  // The free camera allows pictures from any place, also from inside the ground.
  FreeCamera::IsOn = _line.FreeCamera || (_line.World.Start && _line.UntilBuilt);
  // The routine gets a reference to _life, which ties it to this object.
  if (_line.World.IsWished() || !_line.Join.empty() || _line.UntilBuilt || !_edits.empty() || !_line.Commands.empty() ||
      !_line.Stats.empty() || _line.Templates.IsWished())
    _program.App().Routines().Start(Run(), _life.Ref());
}

// No path means no edits, but a path that cannot be read is an error. One bad line refuses the
// whole file.
std::vector<AutoPlay::Edit> AutoPlay::ReadEdits(const std::filesystem::path& file) {
  std::vector<Edit> edits;
  if (file.empty()) return edits;
  const std::optional<std::string> text = Engine::Files::ReadText(file);
  if (!text) throw std::invalid_argument("There is no file " + file.string() + ".");
  std::istringstream lines(*text);
  std::string line;
  // Skipped lines are counted too, so the number in the message is the one an editor shows.
  for (int number = 1; std::getline(lines, line); ++number) {
    if (line.empty() || line[0] == '#') continue;
    std::istringstream words(line);
    Edit edit;
    int id = -1, variant = -1;
    std::string rest;
    // Exactly five numbers must stand there: "8 70 8 3" lacks the variant, and a sixth word is
    // caught by reading into rest. Both limits of 255 keep the casts below from cutting anything
    // off.
    if (!(words >> edit.Place.x >> edit.Place.y >> edit.Place.z >> id >> variant) || words >> rest || id < 0 ||
        id > 255 || variant < 0 || variant > 255)
      throw std::invalid_argument(file.string() + ", line " + std::to_string(number) +
                                  ": \"x y z id variant\" was expected, not \"" + line + "\".");
    edit.Block = BlockData(ItemId(id), uint8_t(variant));
    edits.push_back(edit);
  }
  return edits;
}

Routine AutoPlay::Run() {
  Routine play = Play();
  int result = 0;
  try {
    co_await play;
  } catch (const std::exception& failure) {
    std::fprintf(stderr, "%s\n", failure.what());
    result = 1;
  }
  // A failure ends the program in any case. A success ends it only with --until-built; otherwise
  // the player goes on playing.
  if (result != 0 || _line.UntilBuilt) _program.Leave(result);
}

Routine AutoPlay::Play() {
  const double begin = Engine::Time::Real();
  // The patience is counted from the start of Play and not anew for each stage, so menu, loading
  // and view share the 120 seconds. Without --until-built a player may be watching, and the wait
  // has no end.
  auto waitFor = [&](const std::string& missing) {
    if (_line.UntilBuilt && Engine::Time::Real() - begin > PATIENCE)
      throw Failure("After two minutes something is missing: " + missing + ".");
  };
  while (!_container.MenuInjected()) {
    co_await Engine::NextFrame();
    waitFor("the menu is not there");
  }
  if (_line.Templates.IsWished()) PrepareTemplates();
  _entered = std::chrono::steady_clock::now();
  if (_line.Join.empty()) {
    std::shared_ptr<GameData> world = ChooseWorld();
    // The world's data must be changed before Enter takes it over in the next line.
    PutPlayer(*world);
    WorldEntry::Enter(_container, std::move(world));
  } else {
    // Only with a window, and without --until-built, can somebody answer a question; else the loop
    // would wait forever.
    const bool hasPlayer = _line.Application.Picture == Engine::ApplicationOptions::Output::Window && !_line.UntilBuilt;
    // Looks again each frame until an age is stored, and asks only while the game mode panel is
    // the active one. If something else covers it, a later frame tries again.
    while (hasPlayer && !PrefsManager::I().PlayerAge.HasKey()) {
      // The story of the first start comes before the question, and news may take its place.
      const Panel* shown = UIManager::Instance().ActivePanel();
      if (shown && shown->Type() == PanelType::GameModePanel)
        AskAgeBeforeCompany(_container, UIManager::Instance().Area(), [] {});
      co_await Engine::NextFrame();
    }
    if (!_container.Network()->Peer2PeerManager()->Join(_line.Join))
      throw Failure("\"" + _line.Join + "\" is neither an address nor an invitation.");
  }

  while (!_container.GameInjected()) {
    co_await Engine::NextFrame();
    const bool isJoining = _container.Network()->Peer2PeerManager()->IsJoining();
    // The menu is also there at the beginning, before the switch. Only when neither a switch nor a
    // join is under way does it mean that entering has failed.
    if (_container.MenuInjected() && !_container.IsSwitching() && !isJoining)
      throw Failure("The world could not be entered.");
    waitFor("the world is not loaded");
  }
  // Null when there is no local player or it is of another class, which is why each use below
  // checks it.
  auto* player = dynamic_cast<ClientPlayerController*>(_container.Network()->PlayerManager().GetLocalPlayer());
  // The spawn position from PutPlayer is rounded to whole blocks; this gives the eyes their exact
  // place.
  if (player && _line.World.Start) player->PutEyesAt(_line.World.Start->Position);

  // Starts with a word that is not empty, so that at least one frame passes before the first
  // check.
  for (std::string missing = "all"; !missing.empty();) {
    co_await Engine::NextFrame();
    if (!_container.GameInjected()) {
      if (_line.UntilBuilt) throw Failure("The world was left before it stood.");
      co_return;
    }
    // The zero makes this happen once: BeginPlaying sets the time first of all.
    if (_enterSeconds == 0 && _container.World()->IsWorldBuilded()) BeginPlaying(player);
    missing = FindMissing();
    if (!missing.empty()) waitFor(missing);
  }
  if (player && OnBuilt) {
    Routine next = OnBuilt(*player, _times);
    co_await next;
  }
  if (_templates) UseTemplates();
  WriteStats();
  if (_line.UntilBuilt) {  // the picture shows the world alone: no HUD, messages, hands and frame around a block
    UIManager::Instance().SetHudVisible(false);
    for (const PanelType message : {PanelType::AlertPanel, PanelType::PopUpNotificationPanel})
      if (const Panel* shown = UIManager::Instance().GetPanel(message)) shown->Root()->SetActive(false);
    if (player) player->HandsController()->SetIsShown(false);
    if (player && player->BuildManager()) player->BuildManager()->CubeCursor()->Hide();
  }
}

void AutoPlay::BeginPlaying(ClientPlayerController* player) {
  // Taken before the search for a floor and the edits, so that their work does not count as
  // entering.
  _enterSeconds = SecondsSinceEntering();
  if (player && _needsFloor)
    if (const auto floor = FindFloor(*_container.World(), player->CurrentPosWorld()))
      player->PutEyesAt(Engine::Vec3(floor->x, floor->y + 2, floor->z));
  _times.Start();
  // Edits come before commands, so a command already finds the edited blocks.
  ApplyEdits();
  RunCommands();
}

// The order of the checks matters: the time for the view is taken the first time that nothing in
// view is missing, before jobs, commands and fading are asked about. It is kept even if something
// goes missing again, for instance after a command.
std::string AutoPlay::FindMissing() {
  if (std::string missing = MissingInView(_container); !missing.empty()) return missing;
  if (_rangeSeconds == 0) _rangeSeconds = SecondsSinceEntering();
  if (Core::ThreadProcessor::Instance().IsProcessing()) return "some jobs are still running";
  if (UIManager::Instance().LoadingScreenPanel.IsOpen()) return "the loading screen is open";
  if (_commandsDone < _line.Commands.size()) return "some commands are still to be run";
  return _container.MeshUpdater()->IsSettled() ? "" : "some meshes are still fading in";
}

double AutoPlay::SecondsSinceEntering() const {
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - _entered).count();
}

std::shared_ptr<GameData> AutoPlay::ChooseWorld() {
  const WorldChoice& choice = _line.World;
  // Without any name this still looks for a saved world, and makes a new one only if there is
  // none. A name that was given but not found is an error, so that a typing mistake does not
  // create a world.
  if (!choice.IsNew()) {
    if (auto listed = WorldEntry::FindSaved(_container, choice.SavedName))
      return WorldEntry::ReadSaved(_container, *listed);
    if (!choice.SavedName.empty()) throw Failure("There is no world \"" + choice.SavedName + "\".");
  }
  return WorldEntry::MakeNew(_container, {.Name = choice.NewName,
                                          .FallbackName = {},
                                          .GameType = choice.IsSurvival ? GameType::Survival : GameType::Creative,
                                          .WorldType = choice.IsFlat ? WorldType::Flat : WorldType::Endless,
                                          .Seed = choice.Seed});
}

void AutoPlay::PutPlayer(GameData& world) {
  const WorldChoice& choice = _line.World;
  if (choice.Time) world.WorldData.Time = world.WorldData.DayTime = *choice.Time;
  if (choice.HasWeather)
    world.WorldData.WeatherData = {.WeatherType = KitloCore::WeatherType::Automatic, .TimeWhenStartWeatherEvent = 1};
  // The user adopts the world before the player's record is fetched, because the next line needs
  // that record to exist.
  if (LocalUser* user = _container.Network()->User()) user->Adopt(world);
  KitloCore::PlayerData& player = *world.GetPlayerData(_container.Network()->UserId());
  // A player who is already in the wished dimension keeps his position.
  if (choice.Dimension && player.DimensionType != *choice.Dimension) {
    player.DimensionType = *choice.Dimension;
    player.SpawnPosition.y = Constants::MAX_AVAILABLE_HEIGHT;  // means: on the ground, wherever that is
    player.IsFlying = 0;
    // Remembered for BeginPlaying, since the blocks can be searched only once the world stands. A
    // pose makes the search needless.
    _needsFloor = player.DimensionType == DimensionType::Nether && !choice.Start;
  }
  if (!choice.Start) return;
  // The pose names the eyes, while the spawn lies lower: eyes at y 70 give 68.88 before rounding.
  player.SpawnPosition = RoundToV3i(choice.Start->Position - Engine::Vec3(0, 1.12f, 0));
  player.PlayerRotation = {choice.Start->Yaw, choice.Start->Pitch, 0};
  // A pose may hang in the air, so the player starts out flying.
  player.IsFlying = 1;
}

// Gathers all edits into one batch and applies it at the end. If one lies outside, the exception
// comes before any block has changed.
void AutoPlay::ApplyEdits() const {
  if (_edits.empty()) return;
  IWorld& world = *_container.World();
  EvolvedBlocks batch;
  for (const Edit& edit : _edits) {
    const BlockDataPosition place = world.GetBlockDataPosition(edit.Place);
    // Without a chunk the column is not loaded, so there is nothing to write into.
    if (!place.Chunk || edit.Place.y < 0 || edit.Place.y >= Chunk::SIZE_Y)
      throw Failure("A block of " + _line.Edits.string() + " lies outside the start area: " + edit.Place.ToString());
    IWorld::AddUpdatedBlock(batch, BlockChangedData(BlockChangedDataItem(place, edit.Block)));
  }
  world.UpdateBlockWithRender(batch, true, true);
}

void AutoPlay::RunCommands() {
  if (_line.Commands.empty()) return;
  ConsoleController& console = *_container.ConsoleController();
  // Takes the colour tags out, which a terminal would show as text: "<color=red>No</color>" prints
  // as "No".
  const auto print = [](const std::string& text) {
    std::printf("%s\n", std::regex_replace(text, std::regex("</?color[^>]*>"), "").c_str());
  };
  // Subscribed before the first line runs, so its answer is printed too. The subscriptions are
  // kept in a member because answers may come after this method has returned.
  for (auto* answers : {&console.ConsoleUpdate, &console.ConsoleClearAndPrint, &console.AlertShown})
    _answers.push_back(answers->Subscribe(print));
  RunCommand(0);
}

// The job that fills a box waits for the main thread. So does the next line, behind it: it may name blocks in that box.
void AutoPlay::RunCommand(size_t line) {
  if (line == _line.Commands.size() || !_container.ConsoleController()) return;
  _container.ConsoleController()->CommandExecute(_line.Commands[line]);
  // The job may run after this object is gone, so it carries its own reference to the life and
  // asks it before it touches any member.
  Core::ScheduleToMainThread([this, line, life = _life.Ref()] {
    if (life.IsOver()) return;
    // Counted only now and not when the line was given to the console, so FindMissing waits for
    // the work of the last line as well.
    _commandsDone = line + 1;
    RunCommand(line + 1);
  });
}

// Made before the player, because it listens to his steps.
void AutoPlay::PrepareTemplates() {
  const Engine::ObjectRef object = Engine::SceneObject::Create("Building templates");
  // Made while the menu is up, so it has to survive the change to the world's scene.
  object->KeepAcrossScenes();
  _templates = object->Add<ExporterBlockData>(_container);
}

void AutoPlay::UseTemplates() const {
  const TemplateChoice& choice = _line.Templates;
  // Loading comes before saving: with both switches, the houses that were just loaded are written.
  if (choice.LoadHouses) _templates->Houses().Load();
  if (choice.SaveHouses) _templates->Houses().Save();
  if (choice.Export.empty()) return;
  _templates->File = choice.Export;
  const Vector3i size = choice.ExportSize;
  // The exporter takes its size as three texts, not as numbers.
  _templates->OffsetPos() = {std::to_string(size.x), std::to_string(size.y), std::to_string(size.z)};
  if (!_templates->TryExportData()) throw Failure("Nothing could be exported from there.");
}

void AutoPlay::WriteStats() const {
  if (_line.Stats.empty()) return;
  int chunklets = 0;
  // Counts only the chunklets that have an object in the scene, while "columns" counts all chunks.
  for (Chunk* chunk : _container.World()->GetAllChunks())
    for (const Chunklet& chunklet : chunk->Chunklets()) chunklets += chunklet.ChunkletGo() ? 1 : 0;
  // Triangles, draws and mesh memory come from the last frame, but the upload is the largest that
  // the frame times have seen.
  const Engine::Gl::DrawFigures last = Engine::Graphics::LastFrame(), most = _times.Most();
  char text[800];
  // The arguments must keep the order and the types of the format. Bytes are divided by 1 << 20,
  // so 3145728 of them are written as 3.
  std::snprintf(text, sizeof text,
                "{\n  \"enter_seconds\": %.3f,\n  \"range_seconds\": %.3f,\n  \"columns\": %d,\n  \"chunklets\": %d,\n"
                "  \"frame_ms_median\": %.3f,\n  \"frame_ms_p99\": %.3f,\n  \"tick_ms_median\": %.3f,\n"
                "  \"triangles\": %lld,\n  \"draws\": %d,\n  \"most_uploaded_mb\": %.2f,\n  \"mesh_mb\": %.1f,\n"
                "  \"memory_mb\": %.1f\n}\n",
                _enterSeconds, _rangeSeconds, _container.World()->GetAllChunksCount(), chunklets,
                double(_times.WholeFrame(0.5f)), double(_times.WholeFrame(0.99f)), double(_times.GameTick(0.5f)),
                static_cast<long long>(last.Triangles), last.Draws, double(most.UploadedBytes) / (1 << 20),
                double(last.PageBytes) / (1 << 20), double(Engine::Device::ProcessMemoryBytes()) / (1 << 20));
  if (!Engine::Files::WriteText(_line.Stats, text)) throw Failure("The figures could not be written.");
}

}  // namespace Qel::Quarvo
