// What the program was asked to do. Every switch is a row of the table in the source file, which also makes the help.
#pragma once
#include <cstdint>
#include <filesystem>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "engine/base/Vec.h"
#include "engine/frame/Application.h"
#include "kitlo/enums/DevicePerformance.h"
#include "kitlo/enums/DimensionType.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Quarvo {

// Which world to play, and how the player first sees it.
struct WorldChoice {
  struct Pose {
    Engine::Vec3 Position;
    float Yaw = 0, Pitch = 0;  // degrees; North and level
  };
  std::string NewName;  // of a world to be made
  std::optional<int64_t> Seed;
  bool IsFlat = false, IsSurvival = false;
  std::string SavedName;                              // of a saved world to enter
  std::optional<KitloCore::DimensionType> Dimension;  // none: the player's last one, in a new world the upper one
  std::optional<Pose> Start;                          // none: the player's last place, in a new world the ground
  bool HasWeather = false;
  std::optional<int64_t> Time;  // ticks; 6000 is noon

  bool IsNamed() const { return !NewName.empty() || !SavedName.empty(); }
  bool IsNew() const { return !NewName.empty() || Seed || IsFlat || IsSurvival; }
  bool IsWished() const { return IsNamed() || IsNew() || Dimension || Start || Time; }  // else the player chooses
};

// What to do with templates of buildings once everything in view is there. For developers.
struct TemplateChoice {
  std::filesystem::path Export;  // file for a box of blocks from the world; empty: none
  KitloCore::Vector3i ExportSize{16, 16, 16};
  bool LoadHouses = false, SaveHouses = false;
  std::filesystem::path ExportTree;  // file for the tree on a flat world, written on leaving; empty: none

  bool IsWished() const { return !Export.empty() || LoadHouses || SaveHouses; }
};

struct CommandLine {
  enum class LogMode : uint8_t { Normal, Off, All };

  Engine::ApplicationOptions Application;
  int64_t Frames = 0;                 // 0: until the player leaves
  std::filesystem::path Shot;         // empty: no picture
  std::filesystem::path RecordSound;  // file for the sound, which is then not heard; empty: none
  LogMode Log = LogMode::Normal;
  std::optional<KitloCore::DevicePerformance> Device;
  int RenderDistance = 0;   // columns; 0: as in the settings
  std::string Server;       // address of the online service; empty: as configured
  std::string Relay;        // address of the relay for friends; empty: as configured
  std::string Rounds;       // address of the server for shared worlds and rounds; empty: it is searched for
  std::string Join;         // the address of a friend's game, or an invitation; empty: none
  bool HasAdverts = false;  // simulated adverts
  bool IsDeveloper = false;
  bool IsLoopback = false;  // other players and relays only on this machine
  WorldChoice World;
  bool UntilBuilt = false;            // leave when everything in view is there
  bool FreeCamera = false;            // fly through everything
  std::filesystem::path Edits;        // blocks to set; empty: none
  std::vector<std::string> Commands;  // for the console
  std::filesystem::path Stats;        // where to write what was measured
  TemplateChoice Templates;
  bool HasTutorial = false;  // lessons, also for those who have had them
  bool IsHelpWanted = false;
};

// Arguments without the program's name. Throws std::invalid_argument with a sentence for the player.
CommandLine ParseCommandLine(std::span<const char* const> arguments);
std::string CommandLineHelp();

}  // namespace Qel::Quarvo
