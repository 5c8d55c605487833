/*
 * Finds named values in the program's arguments and builds a server's settings from them. The
 * typed functions take their text from ExtractCommandLineArgument and convert it. ExtractArguments
 * asks for ports, IP and UUID in that order and stops at the first that is missing.
 */
#include "attic/tools/CommandLineArguments.h"

#include <arpa/inet.h>
#include <netinet/in.h>

#include <algorithm>

#include "engine/base/Numbers.h"
#include "engine/base/Words.h"

namespace Qel::Quarvo::CommandLineArgumentsExtractor {

namespace {

// Text that is no number and a plain 0 look the same to callers.
int ToInt(std::string_view text) { return Engine::ReadNumber<int>(text).value_or(0); }

}  // namespace

std::optional<std::string> ExtractCommandLineArgument(Arguments arguments, std::string_view argument) {
  // A name in the last place has no value and is not found; of several equal names the first
  // counts.
  for (size_t i = 0; i + 1 < arguments.size(); ++i)
    if (Engine::IsSameIgnoringCase(arguments[i], argument)) return Engine::ToLower(arguments[i + 1]);
  return {};
}

int ExtractIntCommandLineArgument(Arguments arguments, std::string_view argument) {
  return ToInt(ExtractCommandLineArgument(arguments, argument).value_or(""));
}

std::vector<int> ExtractIntsCommandLineArgument(Arguments arguments, std::string_view argument) {
  std::vector<int> numbers;
  const std::string value = ExtractCommandLineArgument(arguments, argument).value_or("");
  for (size_t at = 0; at < value.size();) {
    const size_t end = std::min(value.find('_', at), value.size());
    // Zero is dropped, and with it empty or unreadable parts: 7777__x_7778 gives 7777 and 7778.
    if (const int number = ToInt(Engine::Trim(std::string_view(value).substr(at, end - at)))) numbers.push_back(number);
    at = end + 1;
  }
  return numbers;
}

std::optional<std::string> ExtractIpCommandLineArgument(Arguments arguments, std::string_view argument) {
  const std::string value = ExtractCommandLineArgument(arguments, argument).value_or("");
  char address[sizeof(in6_addr)], text[INET6_ADDRSTRLEN];
  // The round trip accepts numeric addresses only, no host names, and returns them in the system's
  // usual spelling.
  for (int family : {AF_INET, AF_INET6})
    if (inet_pton(family, value.c_str(), address) == 1) return inet_ntop(family, address, text, sizeof text);
  return {};
}

CommandLineArguments ExtractArguments(Arguments arguments) {
  CommandLineArguments found;
  if (arguments.empty()) return found;
  found.VantorServerPorts = ExtractIntsCommandLineArgument(arguments, "-server_port");
  // An early return leaves IsArgumentsExists false, though the fields read so far are filled.
  if (found.VantorServerPorts.empty()) return found;
  const auto host = ExtractIpCommandLineArgument(arguments, "-server_ip");
  if (!host) return found;
  found.VantorServerHost = *host;
  found.JavaBridgeHost = ExtractCommandLineArgument(arguments, "-bridge_host").value_or("");
  const auto uuid = ExtractCommandLineArgument(arguments, "-uuid");
  if (!uuid) return found;
  found.UUID = *uuid;
  // The value is already in small letters, so Console matches, too.
  found.IsConsoleIO = ExtractCommandLineArgument(arguments, "-io") == "console";
  found.IsArgumentsExists = true;
  return found;
}

}  // namespace Qel::Quarvo::CommandLineArgumentsExtractor
