// Lines about what went wrong in a world, kept until it is left and then written into the folder "logs", one file for
// each world. Nothing is written when nothing has happened. Main thread.
//
// A line is "20261228020146;out_of_range;Item shop filter failed;;": when (UTC), what, where, and the first line of a
// trace, if there is one.
#pragma once

#include <exception>
#include <string>
#include <string_view>

namespace Qel::Quarvo {

namespace LogUtility {

inline constexpr int STRINGS_TO_WRITE = 100;  // lines about events, after which they are written

void InitPath(std::string_view worldName, std::string_view worldId);  // names the log after this world
void Log(const std::exception& failure, std::string_view description);
void Log(std::string_view eventName, std::string_view description);
void WriteToFile(bool forced = false);  // false: only once there are STRINGS_TO_WRITE lines

}  // namespace LogUtility

namespace DebugLogUtility {

enum class LogColor { RED, GREEN, BLUE, BROWN, ORANGE, TEAL, YELLOW, BLACK };

// Writes a line into the game's log, and when asked for into "DebugLog.txt" in the folder "logs".
void Log(std::string_view text, LogColor color = LogColor::BLACK, bool writeToFile = false);

}  // namespace DebugLogUtility
}  // namespace Qel::Quarvo
