// The arguments with which a server of the game is started. The game itself takes none of them; see app/CommandLine.h.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace Qel::Quarvo {

struct CommandLineArguments {
  bool IsArgumentsExists = false;  // all required arguments were given
  std::string VantorServerHost;
  std::vector<int> VantorServerPorts;
  std::string JavaBridgeHost, UUID;
  bool IsConsoleIO = false;
};

namespace CommandLineArgumentsExtractor {

using Arguments = std::span<const std::string_view>;  // the program's name is the first

CommandLineArguments ExtractArguments(Arguments arguments);

// The argument after that name, in small letters.
std::optional<std::string> ExtractCommandLineArgument(Arguments arguments, std::string_view argument);
int ExtractIntCommandLineArgument(Arguments arguments, std::string_view argument);                // else 0
std::vector<int> ExtractIntsCommandLineArgument(Arguments arguments, std::string_view argument);  // as "7777_7778"
std::optional<std::string> ExtractIpCommandLineArgument(Arguments arguments, std::string_view argument);

}  // namespace CommandLineArgumentsExtractor
}  // namespace Qel::Quarvo
