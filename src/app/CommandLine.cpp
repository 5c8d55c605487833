/*
 * Turns the arguments into a CommandLine, and writes the help from the same table of switches. For
 * each argument the parser finds its entry, takes the next argument along if the entry names a
 * value, and lets the entry's function check the text and store it. What cannot be accepted goes
 * to Refuse, which throws std::invalid_argument with a sentence for the user, so no half-filled
 * result is returned. Switches that exclude each other are compared after all have been read,
 * because they may come in any order.
 */
#include "app/CommandLine.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <stdexcept>
#include <string_view>

#include "engine/base/Numbers.h"
#include "engine/net/Http.h"
#include "helpers/io/HostAddress.h"
#include "helpers/paths/PathHelper.h"
#include "persistence/worlds/WorldHelper.h"

namespace Qel::Quarvo {

namespace {

using std::string_view;

// Does not return, and callers build on that: Number reads its optional right after the check
// without an else.
[[noreturn]] void Refuse(const std::string& sentence) { throw std::invalid_argument(sentence); }

template <class T>
std::string Print(T value) {
  char text[32];
  return {text, std::to_chars(text, text + sizeof text, value).ptr};
}

// Both limits are allowed values, and their type decides what is read: 3 and 64 ask for an int,
// 0.001f and 0.5f for a float. The comparison is written as a negated "inside" so that NaN, which
// compares false with everything, is refused too.
template <class T>
T Number(string_view name, string_view text, T min, T max) {
  std::optional<T> value = Engine::ReadNumber<T>(text);
  if (!value || !(*value >= min && *value <= max))
    Refuse(std::string(name) + " needs a number from " + Print(min) + " to " + Print(max) + ", not \"" +
           std::string(text) + "\".");
  return *value;
}

void SetOffscreen(CommandLine& line, string_view text) {
  size_t x = text.find('x');
  auto width = Engine::ReadNumber<int>(text.substr(0, x));
  // Without an x there is no height. The check is needed because npos + 1 is 0: "720" would
  // otherwise be read twice and pass as 720x720.
  auto height = x == string_view::npos ? std::nullopt : Engine::ReadNumber<int>(text.substr(x + 1));
  if (!width || !height || *width < 16 || *height < 16 || *width > 8192 || *height > 8192)
    Refuse("--offscreen needs a size such as 1280x720, not \"" + std::string(text) + "\".");
  line.Application.Picture = Engine::ApplicationOptions::Output::Offscreen;
  line.Application.Width = *width;
  line.Application.Height = *height;
}

void SetLog(CommandLine& line, string_view text) {
  if (text != "off" && text != "all") Refuse("--log takes \"off\" or \"all\", not \"" + std::string(text) + "\".");
  line.Log = text == "all" ? CommandLine::LogMode::All : CommandLine::LogMode::Off;
}

void SetDevice(CommandLine& line, string_view text) {
  using KitloCore::DevicePerformance;
  constexpr std::pair<string_view, DevicePerformance> CLASSES[] = {{"extralow", DevicePerformance::ExtraLow},
                                                                   {"low", DevicePerformance::Low},
                                                                   {"medium", DevicePerformance::Medium},
                                                                   {"high", DevicePerformance::High}};
  for (auto [name, value] : CLASSES)
    if (text == name) line.Device = value;
  if (!line.Device) Refuse("--device takes extralow, low, medium or high, not \"" + std::string(text) + "\".");
}

void SetDimension(CommandLine& line, string_view text) {
  if (text != "upper" && text != "nether")
    Refuse("--dimension takes \"upper\" or \"nether\", not \"" + std::string(text) + "\".");
  line.World.Dimension = text == "upper" ? KitloCore::DimensionType::Upper : KitloCore::DimensionType::Nether;
}

void SetNewWorld(CommandLine& line, string_view text) {
  line.World.NewName = text;
  // The check gets a copy, and the world keeps the name as it was typed.
  std::string name(text);
  if (!WorldHelper::CheckName(name)) Refuse("A world cannot have the name \"" + std::string(text) + "\".");
}

// Reads numbers with commas between, as many as `values` has room for.
template <class T>
void ReadList(string_view name, string_view text, std::span<T> values, string_view example) {
  // What is still to be read; the full text is kept for the message.
  string_view rest = text;
  for (T& value : values) {
    // Without a further comma find gives npos, which min turns into the end of the text.
    const size_t comma = std::min(rest.find(','), rest.size());
    const std::optional<T> number = Engine::ReadNumber<T>(rest.substr(0, comma));
    const bool isLast = &value == &values.back();
    // The last number must end the text and no other may. For three values "16,10" fails at the
    // second, where the text ends too early, and "16,10,16,4" fails at the third, where a comma
    // follows. Infinity and NaN are refused as well.
    if (!number || !std::isfinite(double(*number)) || isLast != (comma == rest.size()))
      Refuse(std::string(name) + " needs " + std::string(example) + ", not \"" + std::string(text) + "\".");
    value = *number;
    // Steps over the comma, except after the last number, where there is none and one more would
    // go past the end.
    rest.remove_prefix(isLast ? comma : comma + 1);
  }
}

void SetPose(CommandLine& line, string_view text) {
  float values[5];
  ReadList<float>("--pose", text, values, "five numbers such as 8,70,8,90,10");
  // The order is x, y, z, then yaw and pitch. The angles may be any finite numbers here.
  line.World.Start = {{values[0], values[1], values[2]}, values[3], values[4]};
}

void SetExportSize(CommandLine& line, string_view text) {
  int values[3];
  ReadList<int>("--export-size", text, values, "three whole numbers such as 16,10,16");
  line.Templates.ExportSize = {values[0], values[1], values[2]};
}

void SetServer(CommandLine& line, string_view text) {
  if (!Engine::Http::IsTrustworthy(text))
    Refuse("--server needs an address that begins with https://, or with http:// on this machine, not \"" +
           std::string(text) + "\".");
  line.Server = text;
}

// Only checks that the address can be read. The parsed result is dropped, and the caller gets the
// same text back to store.
string_view HostName(string_view name, string_view text, string_view example) {
  if (!ReadHostAddress(text, 1))
    Refuse(std::string(name) + " needs an address such as " + std::string(example) + ", not \"" + std::string(text) +
           "\".");
  return text;
}

// One entry serves the parser and the help. Whether Value is empty decides if the switch takes the
// next argument. Apply is a plain function pointer, so a lambda here cannot capture, and those
// that report errors repeat the name of their switch.
struct Switch {
  string_view Name, Value;  // Value: its name in the help; empty when the switch takes none
  string_view Help;
  void (*Apply)(CommandLine&, string_view value);
};

// A new switch needs only an entry here. The help lists them in this order, and the name must be
// unique, because the parser would take the last of two equal ones.
constexpr Switch SWITCHES[] = {
    {"--data-dir", "FOLDER",
     "keep worlds and settings there instead of in the home folder; among other files in a folder \"quarvo\"",
     [](CommandLine& line, string_view text) { line.Application.DataFolder = PathHelper::OwnFolder(text); }},
    {"--device", "CLASS", "play as on a device of this class: extralow, low, medium or high", SetDevice},
    {"--render-distance", "N", "width of the view in columns; the settings offer up to 25",
     [](CommandLine& line, string_view text) { line.RenderDistance = Number("--render-distance", text, 3, 64); }},
    {"--server", "ADDRESS", "play with the online service at this address", SetServer},
    {"--relay", "HOST[:PORT]", "meet friends at this relay instead of on the host's machine",
     [](CommandLine& line, string_view text) { line.Relay = HostName("--relay", text, "relay.example.org:7777"); }},
    {"--rounds", "HOST[:PORT]", "worlds to visit and rounds are on this server",
     [](CommandLine& line, string_view text) { line.Rounds = HostName("--rounds", text, "rounds.example.org:7766"); }},
    {"--join", "ADDRESS", "enter the world that a friend has opened there, or to which he has invited",
     [](CommandLine& line, string_view text) { line.Join = text; }},
    {"--adverts", "", "show where adverts would be, and what comes with them",
     [](CommandLine& line, string_view) { line.HasAdverts = true; }},
    {"--developer", "", "tools for those who make the game: a page of the settings, and figures over the world",
     [](CommandLine& line, string_view) { line.IsDeveloper = true; }},
    {"--no-network", "", "stay offline, and meet nobody on this network",
     [](CommandLine& line, string_view) { line.Application.UseNetwork = false; }},
    {"--loopback", "", "play with others on this machine only: no network hears of the game",
     [](CommandLine& line, string_view) { line.IsLoopback = true; }},
    {"--offscreen", "WxH", "open no window; draw by software into a picture of this size", SetOffscreen},
    {"--headless", "", "neither window nor picture nor sound",
     [](CommandLine& line, string_view) { line.Application.Picture = Engine::ApplicationOptions::Output::None; }},
    {"--frames", "N", "leave after this many frames",
     [](CommandLine& line, string_view text) { line.Frames = Number<int64_t>("--frames", text, 1, 1'000'000'000); }},
    {"--shot", "FILE.png", "save the last picture", [](CommandLine& line, string_view text) { line.Shot = text; }},
    {"--record-sound", "FILE.wav", "write what is heard there instead, and which sounds started into FILE.tsv",
     [](CommandLine& line, string_view text) { line.RecordSound = text; }},
    {"--new-world", "NAME", "make a world of this name and enter it", SetNewWorld},
    {"--seed", "N", "from which the new world grows; else it is drawn",
     [](CommandLine& line, string_view text) {
       // The limits are those of the type, so every whole number that fits into 64 bits is a seed,
       // also 0 and negative ones.
       line.World.Seed = Number<int64_t>("--seed", text, INT64_MIN, INT64_MAX);
     }},
    {"--flat", "", "the new world is an endless plain",
     [](CommandLine& line, string_view) { line.World.IsFlat = true; }},
    {"--survival", "", "in the new world the player can be hurt, gets hungry and starts with nothing",
     [](CommandLine& line, string_view) { line.World.IsSurvival = true; }},
    {"--enter", "NAME", "enter the saved world of this name",
     [](CommandLine& line, string_view text) { line.World.SavedName = text; }},
    {"--dimension", "upper|nether", "where to start", SetDimension},
    {"--tutorial", "", "let a new world begin with lessons",
     [](CommandLine& line, string_view) { line.HasTutorial = true; }},
    {"--weather", "", "it rains or snows, as the land has it",
     [](CommandLine& line, string_view) { line.World.HasWeather = true; }},
    {"--pose", "X,Y,Z,YAW,PITCH",
     "where the eyes are (/me tells the feet) and look; yaw 0 is North, 90 East, a positive pitch looks down", SetPose},
    {"--time", "TICKS", "of the day: 0 sunrise, 6000 noon, 18000 midnight",
     [](CommandLine& line, string_view text) {
       // The limit lies far beyond the 18000 of midnight, so a time on a later day can be given as
       // well.
       line.World.Time = Number<int64_t>("--time", text, 0, 1'000'000'000'000);
     }},
    {"--until-built", "", "leave as soon as everything in view is there",
     [](CommandLine& line, string_view) { line.UntilBuilt = true; }},
    {"--free-camera", "",
     "fly about, also through blocks; Ctrl is faster. Insert marks a way, Delete takes the last mark back, Home flies "
     "along it (with Ctrl round and round), or stops",
     [](CommandLine& line, string_view) { line.FreeCamera = true; }},
    {"--edit", "FILE",
     "set the blocks that its lines name (x y z id variant) as soon as the world stands; rails are not joined, and "
     "hoppers not turned",
     [](CommandLine& line, string_view text) { line.Edits = text; }},
    {"--command", "LINE", "run this line of the console as soon as the world stands; may be repeated",
     [](CommandLine& line, string_view text) { line.Commands.emplace_back(text); }},
    {"--export", "FILE",
     "write the blocks from under the player's feet to the North-East there, as a building template",
     [](CommandLine& line, string_view text) { line.Templates.Export = text; }},
    {"--export-size", "X,Y,Z", "how many blocks to export; else 16 to each side", SetExportSize},
    {"--load-houses", "", "use the house templates of the working folder instead of the game's",
     [](CommandLine& line, string_view) { line.Templates.LoadHouses = true; }},
    {"--save-houses", "", "write the house templates into the working folder",
     [](CommandLine& line, string_view) { line.Templates.SaveHouses = true; }},
    {"--export-tree", "FILE", "write there what was built on flat land, when it is left, as a template of a tree",
     [](CommandLine& line, string_view text) {
       line.Templates.ExportTree = text;
       // Exporting a tree switches the developer's tools on, whether or not --developer is given.
       line.IsDeveloper = true;
     }},
    {"--stats", "FILE.json", "write there how long everything took",
     [](CommandLine& line, string_view text) { line.Stats = text; }},
    {"--virtual-clock", "SECONDS", "let every frame last exactly this long, and wait for nothing",
     [](CommandLine& line, string_view text) {
       // At 0.5 two frames make a second of the game, and at 0.001 it takes a thousand.
       line.Application.VirtualStep = Number("--virtual-clock", text, 0.001f, 0.5f);
     }},
    {"--log", "off|all", "say nothing, or everything", SetLog},
    {"--help", "", "show this list", [](CommandLine& line, string_view) { line.IsHelpWanted = true; }},
};

}  // namespace

// Treats the first argument as a switch already, so the caller must leave out the name of the
// program.
CommandLine ParseCommandLine(std::span<const char* const> arguments) {
  CommandLine line;
  // Set before the loop, so that --offscreen and --headless can replace it. If both are given, the
  // later one wins.
  line.Application.Picture = Engine::ApplicationOptions::Output::Window;
  line.Application.Title = "Quarvo";
  for (size_t i = 0; i < arguments.size(); ++i) {
    string_view name = arguments[i];
    const Switch* found = nullptr;
    // Names must match as a whole: neither a shortened name nor "--seed=5" is found.
    for (const Switch& candidate : SWITCHES)
      if (candidate.Name == name) found = &candidate;
    if (!found) Refuse("There is no option \"" + std::string(name) + "\". --help lists them all.");
    string_view value;
    if (!found->Value.empty()) {
      // Moves on to the value, so the loop does not take it for a switch afterwards. The value may
      // begin with a dash, as in "--seed -5".
      if (++i == arguments.size()) Refuse(std::string(name) + " needs a value: " + std::string(found->Value) + ".");
      value = arguments[i];
    }
    // Runs in the order of the arguments: a repeated --seed replaces the one before, while each
    // --command is added to the list.
    found->Apply(line, value);
  }
  // Checked here and not in the single switches, so "--enter Home --new-world Hill" is refused
  // just like the other way round.
  if (!line.World.NewName.empty() && !line.World.SavedName.empty())
    Refuse("--new-world and --enter name two worlds; only one can be played.");
  if (!line.World.SavedName.empty() && line.World.IsNew())
    Refuse("--seed, --flat and --survival are for new worlds; the one that --enter names has its land.");
  return line;
}

// Walks through the same table as the parser, so a switch cannot be accepted and yet be absent
// from the list.
std::string CommandLineHelp() {
  std::string help = "Quarvo: dig, build and explore an endless world of blocks.\n\nOptions:\n";
  for (const Switch& s : SWITCHES) {
    std::string left = "  " + std::string(s.Name) + (s.Value.empty() ? "" : " ") + std::string(s.Value);
    // The help texts begin at column 28, with at least two spaces before them. "--dimension
    // upper|nether" takes 26 characters with its indent and just fits; a longer one would push its
    // own text to the right.
    left.resize(std::max<size_t>(left.size() + 2, 28), ' ');
    help += left + std::string(s.Help) + "\n";
  }
  return help;
}

}  // namespace Qel::Quarvo
