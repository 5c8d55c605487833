// What the program was asked to do. Every switch is a row of the table in the source file, which also makes the help.
#pragma once
#include <cstdint>
#include <filesystem>
#include <optional>
#include <span>
#include <string>

#include "engine/frame/Application.h"
#include "kitlo/enums/DevicePerformance.h"

namespace Qel::Quarvo {

struct CommandLine {
  enum class LogMode : uint8_t { Normal, Off, All };

  Engine::ApplicationOptions Application;
  int64_t Frames = 0;          // 0: until the player leaves
  std::filesystem::path Shot;  // empty: no picture
  LogMode Log = LogMode::Normal;
  std::optional<KitloCore::DevicePerformance> Device;
  int RenderDistance = 0;  // columns; 0: as in the settings
  bool IsHelpWanted = false;
};

// Arguments without the program's name. Throws std::invalid_argument with a sentence for the player.
CommandLine ParseCommandLine(std::span<const char* const> arguments);
std::string CommandLineHelp();

}  // namespace Qel::Quarvo
