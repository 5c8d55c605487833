/*
 * Runs the commands that the player types into the console and gives hints while they are typed.
 * CommandExecute splits a line into words, finds the command in one table, checks whether this
 * game allows it and calls its handler with all the words. A handler ends in Refuse, which prints
 * into the console, or mostly in Succeed, which hides the console and shows an alert.
 * DescriptionOnValueChanged uses the same table for hints, and the block hint it remembers can
 * later complete a name in FindItem. After Dispose both entry points do nothing.
 */
#include "services/console/ConsoleController.h"

#include <algorithm>

#include "blocks/Block.h"
#include "engine/base/Words.h"
#include "engine/frame/Application.h"
#include "items/EnchantSet.h"
#include "items/Hotbar.h"
#include "services/console/ConsoleWords.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IPlayerController.h"
#include "shell/ports/IUIManager.h"
#include "shell/ports/PanelOptions.h"
#include "shell/settings/IGameSettings.h"
#include "simulation/DayNightTimeManager.h"
#include "simulation/weather/WeatherController.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using KitloCore::EnchantmentType;
using KitloCore::WeatherType;
using std::string;
using std::string_view;

// Has a name of its own because help and hints treat this command apart from the others.
static constexpr string_view WEATHER = "/weather";

// A row of the command table. Run gets all words of the line, with the command itself as words[0].
struct ConsoleController::Command {
  string_view Word;
  string_view Usage;
  UIElement Help;
  bool (ConsoleController::*Run)(const Words&);
  bool (ConsoleController::*IsOpen)() const = nullptr;  // false: this sort of game refuses it. Null: none does

  // Relies on Word beginning with a slash: "/time" gives "time".
  string_view Key() const { return Word.substr(1); }
};

// The table's order is also the order of the help list. Word must be in lower case, because
// CommandExecute lowers the line before it compares, and Usage must begin with Word, because the
// hints search by the start of Usage.
std::span<const ConsoleController::Command> ConsoleController::Commands() {
  using Self = ConsoleController;
  static constexpr Command COMMANDS[] = {
      {WEATHER, "/weather <clear|rain|snow|lightning> [duration: int]", UIElement::WeatherCommand, &Self::Weather,
       &Self::MayTurnWeather},
      {"/time", "/time <add|set> <value : int | string: day, night, noon, midnight>", UIElement::TimeCommand,
       &Self::Time, &Self::DecidesTimeAndDifficulty},
      {"/me", "/me", UIElement::MeCommand, &Self::Me},
      {"/difficulty", "/difficulty <difficulty: int | string : peaceful, easy, normal, hard>",
       UIElement::DifficultyCommand, &Self::Difficulty, &Self::DecidesTimeAndDifficulty},
      {"/enchant", "/enchant <enchantment: string> [level: int]", UIElement::EnchantCommand, &Self::Enchant},
      {"/setblock", "/setblock <position: x y z> <tileName: Block>", UIElement::SetBlockCommand, &Self::SetBlock},
      {"/fill", "/fill <from: x y z> <to: x y z> <tileName: Block> [outline|hollow|destroy]", UIElement::FillCommand,
       &Self::Fill},
      {"/minigame", "/minigame", UIElement::MinigameCommand, &Self::Minigame, &Self::MayMakeMaps},
      {"/help", "/help [command]", UIElement::HelpCommand, &Self::Help},
  };
  return COMMANDS;
}

namespace {

// The result has at least one word, even for an empty text, so words[0] can be read without a
// check. The words are views into text, which has to outlive them.
std::vector<string_view> Split(string_view text) {  // two spaces in a row give an empty word
  std::vector<string_view> words;
  for (;;) {
    const size_t space = text.find(' ');
    words.push_back(text.substr(0, space));
    if (space == string_view::npos) return words;
    text.remove_prefix(space + 1);
  }
}

// Replaces each occurrence: "a#b#" with 5 for # gives "a5b5". The argument what must not be empty,
// or the position would never move on.
string Replaced(string_view text, string_view what, string_view by) {
  string result;
  for (size_t at = 0; at <= text.size();) {
    const size_t found = text.find(what, at);
    // Without a find, npos - at is still longer than the rest, so substr takes all that remains.
    result += text.substr(at, found - at);
    if (found == string_view::npos) break;
    result += by;
    at = found + what.size();
  }
  return result;
}

string Marked(string_view name, string_view part) {
  return Replaced(name, part, "<color=red>" + string(part) + "</color>");
}

}  // namespace

// HasWeather reads _container, which therefore has to be initialized before _isWeatherHelped. The
// help keeps this first answer, while the command itself asks again each time it runs.
ConsoleController::ConsoleController(IServiceLocator& container, IPlayerController& player)
    : _container(&container), _player(&player), _isWeatherHelped(HasWeather()) {
  _subscriptions.Add<&ConsoleController::Dispose>(container.EjectedGame, this);
}

// Ends _life first, which a waiting fill checks before it touches this object. The null _container
// is what the entry points test.
void ConsoleController::Dispose() {
  _life.End();
  _subscriptions.Clear();
  _container = nullptr;
  _player = nullptr;
}

// --- Answers to the player

string ConsoleController::Text(UIElement element) const {
  return _container->LocalizationController()->GetDescription(element);
}

// Returns false in every case, so that a handler can show the refusal and end in one statement.
bool ConsoleController::Refuse(UIElement text) {
  ConsoleClearAndPrint.Raise(Text(text));
  return false;
}

// AlertShown is raised even without a UI manager. The text is moved into the panel only at the
// end, when nobody here needs it any more.
void ConsoleController::HideChatAndShowAlert(string text) {
  HideConsole.Raise();
  AlertShown.Raise(text);
  if (IUIManager* screens = _container->UIManager())
    screens->Show(PanelType::AlertPanel, AlertPanelOptions(std::move(text)));
}

// Puts value where the text has a #: "Time: #" with 6000 becomes "Time: 6000".
bool ConsoleController::Succeed(UIElement text, string_view value) {
  HideChatAndShowAlert(Replaced(Text(text), "#", value));
  return true;
}

// --- Running a line

bool ConsoleController::CommandExecute(string_view line) {
  if (!_container) return false;
  // The words point into text, so it has to stay alive until the command has returned.
  const string text = Engine::ToLower(Engine::Trim(line));
  const Words words = Split(text);
  // The line is echoed as it was typed, not in lower case. Only /me is echoed with the position
  // added.
  CommandsUpdate.Raise(words[0] == "/me" ? "/me " + _player->CurrentPosWorld().ToString() : string(line));
  // An unknown command and one that this game does not allow get the same refusal.
  const auto command = std::ranges::find(Commands(), words[0], &Command::Word);
  return command != std::end(Commands()) && IsAllowed(*command) ? (this->*command->Run)(words)
                                                                : Refuse(UIElement::WrongCommand);
}

bool ConsoleController::IsAllowed(const Command& command) const { return !command.IsOpen || (this->*command.IsOpen)(); }

bool ConsoleController::HasWeather() const {
  return _container->GameSettings()->GetPerformance() == DevicePerformance::High;
}

bool ConsoleController::IsHelped(const Command& command) const {
  return IsAllowed(command) && (command.Word != WEATHER || _isWeatherHelped);
}

// Alone, it lists the commands that are open in this game. With one word it explains that command,
// which is named without its slash: "/help time" works and "/help /time" is refused.
bool ConsoleController::Help(const Words& words) {
  if (words.size() == 1) {
    ClearConsole.Raise();
    for (const Command& command : Commands())
      if (IsHelped(command))
        ConsoleUpdate.Raise("<color=red>" + string(command.Key()) + "</color>: " + Text(command.Help));
    // The list names commands without the slash that all of them need. An example shows it.
    const auto isExample = [this](const Command& command) { return IsHelped(command) && command.Word != WEATHER; };
    // The search always finds something, because /me is open in every game. Where /time is allowed
    // the example is "/help time", otherwise "/help me". If /me got a condition, the result would
    // have to be checked.
    ConsoleUpdate.Raise("/help " + string(std::ranges::find_if(Commands(), isExample)->Key()));
    return true;
  }
  for (const Command& command : Commands()) {
    // With more than two words no command matches, and the loop ends in the refusal below. The
    // size is tested first, so words[1] exists when it is read.
    if (words.size() != 2 || command.Key() != words[1] || !IsHelped(command)) continue;
    ClearConsole.Raise();
    ConsoleUpdate.Raise(Text(command.Help));
    ConsoleUpdate.Raise(string(command.Usage));
    if (command.Word == "/setblock" || command.Word == "/fill")
      ConsoleUpdate.Raise(Text(UIElement::ConsoleExclamationMarkMessage));
    return true;
  }
  return Refuse(UIElement::WrongCommand);
}

bool ConsoleController::Me(const Words&) {
  const Vector3i at = _player->CurrentPosWorld();
  ConsoleClearAndPrint.Raise(Text(UIElement::PlayerCoordinate) + " (" + std::to_string(at.x) + ", " +
                             std::to_string(at.y) + ", " + std::to_string(at.z) + ")");
  return true;
}

// --- Preparing maps for rounds

bool ConsoleController::MayMakeMaps() const {
  // Minigame uses the UI manager without a check of its own and relies on the one made here.
  const GameData& game = *_container->GameData();
  const bool isAlone = game.WorldData.MultiplayerType == MultiplayerType::None && !game.IsPeer2Peer();
  return game.IsCreative() && isAlone && _container->SetupMinigameManager() && _container->UIManager();
}

bool ConsoleController::Minigame(const Words&) {
  HideConsole.Raise();
  _container->UIManager()->Show(PanelType::SetupMinigamePanel);
  return true;
}

// --- Time, weather, difficulty

bool ConsoleController::DecidesTimeAndDifficulty() const { return RulesOf(*_container).DecidesTimeAndDifficulty; }
bool ConsoleController::MayTurnWeather() const { return RulesOf(*_container).WeatherTurns; }

// Sets the clock to a number or a named hour, or moves it on. Time never goes back: a number below
// the present time is refused, and a named hour that has passed means its next occurrence.
bool ConsoleController::Time(const Words& words) {
  constexpr std::pair<string_view, int64_t> NAMED[] = {
      {"day", 1000}, {"noon", 6000}, {"night", 13000}, {"midnight", 18000}};
  constexpr int64_t USUAL = 1000;
  if (words.size() != 2 && words.size() != 3) return Refuse(UIElement::WrongCommand);
  // Without a third word, both add and set use 1000. A third word that is no number leaves this
  // empty; set then looks it up among the named hours.
  const std::optional<int64_t> number = words.size() == 3 ? ReadWhole<int64_t>(words[2]) : USUAL;
  if (number && (*number < 0 || *number > MAX_TIME)) return Refuse(UIElement::WrongCommand);

  IVantorEvents& clock = *_container->VantorEvents();
  const int64_t now = clock.Time();
  int64_t target;
  if (words[1] == "add") {
    target = now + number.value_or(USUAL);
  } else if (words[1] != "set") {
    return Refuse(UIElement::WrongCommand);
  } else if (number) {
    if (*number < now) return Refuse(UIElement::WrongCommand);
    target = *number;
  } else {
    const auto* named = std::ranges::find(NAMED, words[2], &std::pair<string_view, int64_t>::first);
    if (named == std::end(NAMED)) return Refuse(UIElement::WrongCommand);
    constexpr int64_t DAY = DayNightTimeManager::DayLength;
    target = named->second;
    // If a day were 24000 long and now were 30000, the hour would be 30000 % 24000 = 6000. Night
    // is then 13000 - 6000 = 7000 ahead, so the target is 37000. Day gives 1000 - 6000 = -5000,
    // which becomes 19000 and the target 49000. Noon gives 0, and a whole day is added so that the
    // clock does move.
    if (now >= target) {  // the next such hour of the day
      const int64_t ahead = target - now % DAY;
      target = now + (ahead > 0 ? ahead : ahead + DAY);
    }
  }
  // Needed again for the results of add and of the named hours, which the first check of the typed
  // number does not cover.
  if (target > MAX_TIME) return Refuse(UIElement::WrongCommand);
  clock.SetTime(target);
  return Succeed(UIElement::TimeChanged, std::to_string(clock.Time()));
}

bool ConsoleController::Weather(const Words& words) {
  constexpr int64_t FOR_GOOD = 1'000'000;  // s that count as for good
  struct Kind {
    string_view Word;
    WeatherType Type;
    UIElement Name;
  };
  constexpr Kind KINDS[] = {{"rain", WeatherType::Rain, UIElement::Rain},
                            {"snow", WeatherType::Snow, UIElement::Snow},
                            {"lightning", WeatherType::Lightning, UIElement::Lightning}};
  WeatherController* weather = _container->WeatherController();
  if (!HasWeather() || !weather || (words.size() != 2 && words.size() != 3)) return Refuse(UIElement::WrongCommand);
  const std::optional<int64_t> seconds =
      words.size() == 3 ? TryGetLongValue(words[2], UIElement::WrongCommand) : FOR_GOOD;
  // TryGetLongValue has shown the refusal already.
  if (!seconds) return false;
  // Comes before the check of the dimension, so clear also works in the Nether. A duration after
  // it has no effect, but has to be a number.
  if (words[1] == "clear") {
    weather->DisableWether();
    return Succeed(UIElement::ClearMessage);
  }
  const auto* kind = std::ranges::find(KINDS, words[1], &Kind::Word);
  if (kind == std::end(KINDS) || _container->World()->CurrentDimension() == DimensionType::Nether)
    return Refuse(UIElement::WrongCommand);
  weather->SetCreativeWeather(kind->Type);
  // Timers of earlier commands go on, and end whatever weather there is then.
  const auto clearLater = [](IServiceLocator* container, double after) -> Engine::Routine {
    co_await Engine::Seconds(after);
    if (container->WeatherController()) container->WeatherController()->DisableWether();
  };
  // Started with a reference to _life, which Dispose ends.
  Engine::Application::Current().Routines().Start(clearLater(_container, double(*seconds)), _life.Ref());
  return Succeed(UIElement::WeatherChanged, Text(kind->Name));
}

bool ConsoleController::Difficulty(const Words& words) {
  // The place in the list is the value of LevelDifficulty, so the order must not change.
  constexpr std::pair<string_view, UIElement> LEVELS[] = {{"peaceful", UIElement::Peaceful},
                                                          {"easy", UIElement::Easy},
                                                          {"normal", UIElement::Normal},
                                                          {"hard", UIElement::Hard}};
  if (words.size() != 2) return Refuse(UIElement::WrongCommand);
  const std::optional<int> number = ReadWhole<int>(words[1]);
  for (int level = 0; level < int(std::size(LEVELS)); ++level) {
    const string_view name = LEVELS[level].first;
    // A number has to be the level itself; otherwise the full name or its first letter will do.
    // "3", "hard" and "h" all choose Hard, while "4" fits no level and is refused.
    if (number ? *number != level : words[1] != name && words[1] != name.substr(0, 1)) continue;
    _container->GameSettings()->SetDifficulty(LevelDifficulty(level));
    return Succeed(UIElement::DifficultyChanged, Text(LEVELS[level].second));
  }
  return Refuse(UIElement::WrongCommand);
}

// --- Enchantments

bool ConsoleController::Enchant(const Words& words) {
  if (words.size() != 2 && words.size() != 3) return Refuse(UIElement::WrongCommand);
  // The level is 1 if none is given. One out of range is not refused but brought into 1 to
  // MaxLevel below: 99 gives the highest level of that enchantment, and 0 gives 1.
  const std::optional<int> level = words.size() == 3 ? TryGetIntValue(words[2], UIElement::EnchantLevel) : 1;
  if (!level) return false;
  const ItemPtr held = _player->ItemInHand();
  if (!held) return Refuse(UIElement::EnchantFailed);
  const auto& names = EnchantNames();
  const auto named = std::ranges::find(names, words[1], &std::pair<EnchantmentType, string>::second);
  if (named == names.end()) return Refuse(UIElement::WrongCommand);
  if (!EnchantSet::IsCompatible(*held, named->first)) return Refuse(UIElement::EnchantFailed);

  // The copy is enchanted, then takes the place of the held stack.
  const ItemPtr enchanted = held->Clone();
  EnchantSet::EnchantItem(*enchanted, named->first,
                          std::min(std::max(*level, 1), EnchantSet::GetEnchantData(named->first).MaxLevel));
  // Read before the stack leaves the backpack, because the copy must return to the same slot in
  // the same number.
  const int index = held->BackpackId(), count = held->StackCount();
  KitloCore::ItemsHolder<Item>& backpack = *_player->Backpack();
  backpack.RemoveByIndex(index, count, true);
  backpack.AddByIndex(enchanted, count, index, true);
  _player->Hotbar()->SetInSelectedSlot(backpack.GetByIndex(index));  // else it shows in the first free quick slot
  return Succeed(UIElement::EnchantSuccessful);
}

// Filled at the first call and then kept. An enchantment gets a name only if a UIElement is called
// the same; the others cannot be typed.
const std::vector<std::pair<EnchantmentType, string>>& ConsoleController::EnchantNames() {
  if (_enchantsDictionary.empty())
    for (EnchantmentType type : KitloCore::ValuesOf<EnchantmentType>())
      if (const auto text = KitloCore::FromName<UIElement>(NameOf(type)); text && type != EnchantmentType::None)
        _enchantsDictionary.emplace_back(
            type, ToTypedName(_container->LocalizationController()->GetDescription(*text, "the console", true)));
  return _enchantsDictionary;
}

// --- Hints

void ConsoleController::DescriptionOnValueChanged(string_view typed) {
  if (!_container) return;
  // Not trimmed, unlike in CommandExecute: the space at the end of "/time " gives a second, empty
  // word, and the hints change from matching commands to the usage.
  const string text = Engine::ToLower(typed);
  const Words words = Split(text);
  const string_view first = words[0];
  // Lets "ti" and "/ti" find the same commands. An empty line or a lone slash returns before the
  // console is cleared, so the earlier text stays.
  string key(first);
  std::erase(key, '/');
  if (key.empty()) return;

  ClearConsole.Raise();
  // Compares with the slash included, so "time add" brings up no usage.
  const auto addUsage = [&] {
    if (first == WEATHER && !HasWeather()) return;
    for (const Command& command : Commands())
      if (command.Usage.starts_with(first)) ConsoleUpdate.Raise(string(command.Usage));
  };
  const bool isSetBlock = first == "/setblock", isFill = first == "/fill";
  // The block is words[4] for /setblock and words[7] for /fill, which makes 5 and 8 words the
  // least that contain it. A ninth word of /fill is the mode.
  if ((isSetBlock && words.size() >= 5) || (isFill && words.size() >= 8)) {
    addUsage();
    if (isFill && words.size() > 8)
      ConsoleUpdate.Raise(Text(UIElement::FillCommandMethods));
    else
      PrintHintItems(words[isFill ? 7 : 4]);
    return;
  }
  if (words.size() > 1) {
    addUsage();
    if (isSetBlock || isFill || first == "/teleport" || first == "/spawnpoint")
      ConsoleUpdate.Raise(Text(UIElement::ConsoleExclamationMarkMessage));
  } else {
    for (const Command& command : Commands())
      if (command.Key().starts_with(key) && IsHelped(command))
        ConsoleUpdate.Raise("<color=red>" + string(command.Key()) + ":</color> : " + Text(command.Help));
  }

  // Enchantments are listed only while the player holds an item, and only those that suit it.
  const ItemPtr held = first == "/enchant" ? _player->ItemInHand() : nullptr;
  if (!held) return;
  // An empty part is found in every name, so all suitable ones are listed. They are then printed
  // without marking, because Marked needs a part that is not empty.
  const string_view part = words.size() > 1 ? words[1] : string_view();
  for (const auto& [type, name] : EnchantNames())
    if (name.find(part) != string::npos && EnchantSet::IsCompatible(*held, type))
      ConsoleUpdate.Raise(part.empty() ? name : Marked(name, part));
}

// Prints each block name that contains part and remembers one of them for FindItem. If none can be
// remembered, the earlier hint stays.
void ConsoleController::PrintHintItems(string_view part) {
  if (part.empty()) return;
  bool isRemembered = false;
  for (const NamedBlock& block : BlockNames())
    for (const BlockName& name : block.Names) {
      if (name.Name.find(part) == string::npos) continue;
      ConsoleUpdate.Raise(Marked(name.Name, part));
      // Only the first name of a block can be remembered, so names of later variants are shown but
      // not kept. The exchange runs only for such a name, which makes the first of them win.
      if (&name == &block.Names.front() && !std::exchange(isRemembered, true)) _firstHintItem = name.Name;
    }
}

}  // namespace Qel::Quarvo
