// Brings worlds and buildings from elsewhere into the player's folder.
#include <atomic>
#include <csignal>
#include <cstdio>
#include <exception>
#include <span>
#include <stdexcept>
#include <string>

#include "engine/frame/Application.h"
#include "engine/net/Http.h"
#include "helpers/paths/PathHelper.h"
#include "items/ItemSet.h"
#include "persistence/worlds/WorldHelper.h"
#include "tools/import/BlueprintsConverter.h"
#include "tools/import/ChildProgram.h"
#include "tools/import/Converter.h"
#include "tools/import/WorldRepacker.h"

using namespace Qel;
using namespace Qel::Quarvo;
using std::string;

namespace {

constexpr const char* HELP = R"(./convert world NAME -- PROGRAM [ARGUMENT...]
    Starts a program that writes a world to its output, and puts that world into the list of worlds. Chests come empty
    and signs blank. src/tools/import/Converter.h describes what it writes.
./convert plan ADDRESS, FILE or FOLDER
    Makes building plans of web pages that show a building layer by layer, or of saved ones.
    --north N      (or E, S, W) instead of what the page's compass says
    --all-sides    for an ADDRESS: also as if North were on each other side
    --script       the files are no pages, but the scripts with their layers
./convert packs FOLDER --to FOLDER
    Packs worlds anew that once came with the game.

--data-dir FOLDER  instead of the player's own; among other files a folder "quarvo" in it
)";

std::atomic<bool> isToldToEnd{false};

void OnSignal(int signal) {
  isToldToEnd = true;
  std::signal(signal, SIG_DFL);  // the next one ends the program at once
}
void CheckSignals() {
  if (isToldToEnd) throw std::runtime_error("Broken off.");
}

struct Mistake : std::runtime_error {
  using std::runtime_error::runtime_error;
};

struct Line {
  string Command, DataFolder, Target;
  std::vector<string> Words, Program;
  Converter::BlueprintsConverter::Wish Plans;
};

KitloCore::Direction SideOf(const string& letter) {
  if (letter.size() != 1) throw Mistake("--north needs N, E, S or W.");
  try {
    return Converter::CompassController(letter[0]).Direction;
  } catch (const std::invalid_argument&) {
    throw Mistake("--north needs N, E, S or W.");
  }
}

Line Parse(std::span<char*> arguments) {
  Line line;
  for (size_t i = 0; i < arguments.size(); ++i) {
    const string word = arguments[i];
    const auto value = [&] {
      if (++i == arguments.size()) throw Mistake(word + " needs a value.");
      return string(arguments[i]);
    };
    if (word == "--") {
      line.Program.assign(arguments.begin() + ptrdiff_t(i) + 1, arguments.end());
      break;
    }
    if (word == "--help") return {.Command = "help"};
    if (word == "--data-dir")
      line.DataFolder = value();
    else if (word == "--to")
      line.Target = value();
    else if (word == "--north")
      line.Plans.North = SideOf(value());
    else if (word == "--all-sides")
      line.Plans.AllDirections = true;
    else if (word == "--script")
      line.Plans.IsScript = true;
    else if (word.starts_with("--"))
      throw Mistake("There is no option " + word + ". ./convert --help lists them.");
    else if (line.Command.empty())
      line.Command = word;
    else
      line.Words.push_back(word);
  }
  return line;
}

int ConvertWorld(const Line& line) {
  if (line.Words.size() != 1 || line.Program.empty()) throw Mistake("./convert world NAME -- PROGRAM [ARGUMENT...]");
  string name = line.Words[0];
  if (!WorldHelper::CheckName(name)) throw Mistake("A world cannot have the name \"" + line.Words[0] + "\".");
  const Converter::ChildProgram program(line.Program);
  const Converter::ConvertedWorld world = Converter::ConvertWorld(program.Output(), name, [] { return !isToldToEnd; });
  std::printf("The world \"%s\" has %zu columns.\n", name.c_str(), world.Columns);
  if (!world.Unknown.empty()) std::printf("The game does not have %s.\n", world.Unknown.c_str());
  return 0;
}

int ConvertPlans(Engine::Application& app, const Line& line) {
  if (line.Words.size() != 1) throw Mistake("./convert plan ADDRESS, FILE or FOLDER");
  const Engine::HttpSystem http(app);
  Engine::Http::SetEnabled(true);
  const auto fetch = [&app](const string& address) {
    constexpr int64_t LARGEST = 16 << 20;  // bytes
    Engine::HttpRequest request;
    request.Url = address;
    request.LargestSize = LARGEST;
    const auto call = Engine::Http::Send(std::move(request));
    while (!call->IsDone()) {
      CheckSignals();
      app.RunFrame();
    }
    const Engine::HttpResult& result = call->Result();
    if (!result.IsOk())
      throw std::runtime_error("Got error while downloading '" + address + "'. Error: '" +
                               (result.Error.empty() ? "status " + std::to_string(result.Status) : result.Error) + "'");
    return string(result.Text());
  };
  int made = 0, failed = 0;
  Converter::BlueprintsConverter converter(line.Plans, fetch);
  converter.Convert(line.Words[0], [&](const string& name, const string& fault) {
    ++(fault.empty() ? made : failed);
    if (fault.empty())
      std::printf("The building plan \"%s\" stands among your own.\n", name.c_str());
    else
      std::fprintf(stderr, "%s: %s\n", name.c_str(), fault.c_str());
  });
  for (const string& element : converter.InvalidElements()) std::printf("Nobody knows \"%s\": it became air.\n", element.c_str());
  return made > 0 && failed == 0 ? 0 : 1;
}

int RepackWorlds(const Line& line) {
  if (line.Words.size() != 1 || line.Target.empty()) throw Mistake("./convert packs FOLDER --to FOLDER");
  int count = 0;
  Converter::WorldRepacker::Convert(line.Words[0], line.Target, PathHelper::NewWorkPath("packs"),
                                    [&](const string& name) {
                                      std::printf("%s\n", name.c_str()), ++count;
                                      CheckSignals();
                                    });
  if (count == 0) throw std::runtime_error("There are no packs in " + line.Words[0] + ".");
  return 0;
}

}  // namespace

int main(int count, char** arguments) {
  try {
    const Line line = Parse({arguments + 1, arguments + count});
    if (line.Command.empty() || line.Command == "help") return std::fputs(HELP, stdout), 0;
    Engine::ApplicationOptions options;
    options.DataFolder = PathHelper::OwnFolder(line.DataFolder);
    Engine::Application app(options);
    for (const int signal : {SIGINT, SIGTERM}) std::signal(signal, OnSignal);
    ItemSet::Init();
    if (line.Command == "world") return ConvertWorld(line);
    if (line.Command == "plan") return ConvertPlans(app, line);
    if (line.Command == "packs") return RepackWorlds(line);
    throw Mistake("There is no command " + line.Command + ". ./convert --help lists them.");
  } catch (const Mistake& mistake) {
    std::fprintf(stderr, "%s\n", mistake.what());
    return 2;
  } catch (const std::exception& failure) {
    std::fprintf(stderr, "%s\n", failure.what());
    return 1;
  }
}
