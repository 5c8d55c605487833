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
  std::string SavedName;                              // of one to go on with
  std::optional<KitloCore::DimensionType> Dimension;  // none: where he was, in a new world the upper one
  std::optional<Pose> Start;                          // none: where he was, in a new world on the ground
  bool HasWeather = false;
  std::optional<int64_t> Time;  // ticks; 6000 is noon

  bool IsNamed() const { return !NewName.empty() || !SavedName.empty(); }
  bool IsNew() const { return !NewName.empty() || Seed || IsFlat || IsSurvival; }
  bool IsWished() const { return IsNamed() || IsNew() || Dimension || Start || Time; }  // else the player chooses
};

// What a developer wants done with building templates as soon as the view is there.
struct TemplateChoice {
  std::filesystem::path Export;  // where to write a box of the world; empty: nowhere
  KitloCore::Vector3i ExportSize{16, 16, 16};
  bool LoadHouses = false, SaveHouses = false;
  std::filesystem::path ExportTree;  // what stands on flat land when it is left; empty: nowhere

  bool IsWished() const { return !Export.empty() || LoadHouses || SaveHouses; }
};

struct CommandLine {
  enum class LogMode : uint8_t { Normal, Off, All };

  Engine::ApplicationOptions Application;
  int64_t Frames = 0;                 // 0: until the player leaves
  std::filesystem::path Shot;         // empty: no picture
  std::filesystem::path RecordSound;  // empty: it is heard, if there is a window
  LogMode Log = LogMode::Normal;
  std::optional<KitloCore::DevicePerformance> Device;
  int RenderDistance = 0;   // columns; 0: as in the settings
  std::string Server;       // of the online service; empty: as configured
  std::string Relay;        // likewise
  std::string Rounds;       // server of worlds to visit and of rounds; empty: it is searched for
  std::string Join;         // the address of a friend's game, or an invitation; empty: none
  bool HasAdverts = false;  // simulated ones
  bool IsDeveloper = false;
  bool IsLoopback = false;  // friends, rounds and relays only on this machine
  WorldChoice World;
  bool UntilBuilt = false;            // leave when everything in view is there
  bool FreeCamera = false;            // fly through everything
  std::filesystem::path Edits;        // blocks to set; empty: none
  std::vector<std::string> Commands;  // for the console
  std::filesystem::path Stats;        // where to write what was measured
  TemplateChoice Templates;
  bool HasTutorial = false;  // lessons in worlds that have had none
  bool IsHelpWanted = false;
};

// Arguments without the program's name. Throws std::invalid_argument with a sentence for the player.
CommandLine ParseCommandLine(std::span<const char* const> arguments);
std::string CommandLineHelp();

}  // namespace Qel::Quarvo
