// The commands that a player types into the console of a loaded world: the time, the weather, blocks, enchantments. It
// answers through its events, which the console's screen shows. A command that worked closes the screen and shows a
// notice. Play tests use it, too. Main thread.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "core/signals/Subscriptions.h"
#include "engine/base/Event.h"
#include "engine/frame/Life.h"
#include "kitlo/enums/DimensionType.h"
#include "kitlo/enums/EnchantmentType.h"
#include "kitlo/math/Vector3i.h"
#include "native/BlockData.h"

namespace Qel::Quarvo {

class EvolvedBlocks;
class IPlayerController;
class IServiceLocator;
struct BlockDataPosition;
enum class UIElement : int32_t;

class ConsoleController {
 public:
  static constexpr int MAX_FILL_SIZE = 15;                // between the corners of a box, on each axis
  static constexpr int64_t MAX_TIME = 1'000'000'000'000;  // ticks
  static constexpr char SIGN_FOR_COORDINATE = '!';        // marks a coordinate relative to the player
  enum class Coordinates { None, X, Y, Z };               // the player's coordinate that is added

  ConsoleController(IServiceLocator& container, IPlayerController& player);
  ConsoleController(const ConsoleController&) = delete;

  Engine::Event<const std::string&> ConsoleUpdate;         // adds one line of hints
  Engine::Event<const std::string&> CommandsUpdate;        // the entered line, for the history
  Engine::Event<const std::string&> ConsoleClearAndPrint;  // shows this text in place of all hints
  Engine::Event<> HideConsole;                             // closes the console; AlertShown follows
  Engine::Event<const std::string&> AlertShown;            // shows a notice with this text
  Engine::Event<> ClearConsole;                            // removes all hints

  bool CommandExecute(std::string_view line);             // false: the command failed and changed nothing
  void DescriptionOnValueChanged(std::string_view text);  // hints for what is being typed

 private:
  using Words = std::vector<std::string_view>;
  struct Command;  // a row of the table of commands
  struct BlockName {
    std::string Name;  // empty: the block cannot be named
    uint8_t DecorId = 0;
  };
  struct NamedBlock {
    ItemId Id = ItemId::Air;
    std::vector<BlockName> Names;  // all different names, each with its first variant
  };
  struct FillJob;

  static std::span<const Command> Commands();

  bool Help(const Words& words);
  bool Me(const Words& words);
  bool Time(const Words& words);
  bool Weather(const Words& words);
  bool Difficulty(const Words& words);
  bool Enchant(const Words& words);
  bool SetBlock(const Words& words);
  bool Fill(const Words& words);
  bool Minigame(const Words& words);

  // --- What this sort of game lets him do
  bool IsAllowed(const Command& command) const;
  bool MayMakeMaps() const;
  bool MayTurnWeather() const;
  bool DecidesTimeAndDifficulty() const;

  bool HasWeather() const;  // false on slow devices
  bool IsHelped(const Command& command) const;
  void Dispose();

  // --- Answers
  std::string Text(UIElement element) const;
  bool Refuse(UIElement text);  // shows `text` as an error; always false
  void HideChatAndShowAlert(std::string text);
  bool Succeed(UIElement text, std::string_view value = {});  // shows a notice; true. `value` replaces "#"

  // --- Reading the words of a command. Words that are no numbers are refused with `message`.
  std::optional<int64_t> TryGetLongValue(std::string_view word, UIElement message);
  std::optional<int> TryGetIntValue(std::string_view word, UIElement message, bool relativeAllowed = false,
                                    Coordinates coordinate = Coordinates::None);
  std::optional<Vector3i> TryGetPosition(std::span<const std::string_view> words);
  std::optional<BlockData> FindItem(std::string_view name);
  void PrintHintItems(std::string_view part);
  const std::vector<NamedBlock>& BlockNames();
  const std::vector<std::pair<KitloCore::EnchantmentType, std::string>>& EnchantNames();

  // --- Blocks
  bool PlaceBlock(const BlockDataPosition& place, BlockData wanted, EvolvedBlocks& updated);
  void RunFill(const FillJob& job);

  IServiceLocator* _container;  // null when the world has been left
  IPlayerController* _player;
  const bool _isWeatherHelped;               // HasWeather() when the world was entered; else no hints on weather
  std::vector<NamedBlock> _itemsDictionary;  // made when first needed
  std::vector<std::pair<KitloCore::EnchantmentType, std::string>> _enchantsDictionary;
  std::string _firstHintItem;  // the first block in the hints, which a partly typed name stands for
  Engine::Life _life;          // ends timers and fills when the world is left
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
