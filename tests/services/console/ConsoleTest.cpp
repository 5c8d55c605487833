/*
 * Types commands into the game's console as a player would and compares the answers and the world
 * with what is expected. A helper on top of TestPlay subscribes to the console's events and keeps
 * what they bring as lines, echo and alert. Tests usually send a command through Enter, which
 * clears the old answers, executes the line and lets two ticks pass, so that work put off by the
 * command is done before the checks. Hints leave a memory in the console that changes what a later
 * command accepts, so the order of calls matters. Subscriptions are renewed with Listen after the
 * world is entered again.
 */
#include "services/console/ConsoleController.h"

#include <gtest/gtest.h>

#include <random>

#include "entities/LivingCreature.h"
#include "items/EnchantSet.h"
#include "items/Hotbar.h"
#include "mechanics/containers/Chest.h"
#include "shell/GameData.h"
#include "shell/ILocalizationController.h"
#include "shell/IVantorEvents.h"
#include "shell/UIElement.h"
#include "shell/settings/IGameSettings.h"
#include "simulation/weather/WeatherController.h"
#include "tests/support/game/TestPlay.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {
namespace {

// Comes to 5: the player at START reads his height as 6, and "/setblock 10 6 5" reaches the block
// at GROUND + 1.
constexpr int GROUND = TestPlay::GROUND;
// The weather command is refused on a device of medium performance, so most tests use this one.
constexpr KitloCore::DevicePerformance FAST = KitloCore::DevicePerformance::High;

// A player who types commands, and the lines that he reads.
class Console : public TestPlay {
 public:
  explicit Console(KitloCore::DevicePerformance device = FAST)
      : TestPlay({.GameType = KitloCore::GameType::Creative, .Device = device}) {
    Listen();
    Stand(START);
  }

  // Drops the earlier subscriptions and takes new ones from the present console. The callbacks
  // hold a pointer to this object. _answers is declared last and so destroyed first, while the
  // texts that the callbacks write to still exist.
  void Listen() {
    ConsoleController& console = Get();
    _answers.clear();
    _answers.push_back(console.ConsoleUpdate.Subscribe([this](const std::string& text) { Lines.push_back(text); }));
    _answers.push_back(console.ClearConsole.Subscribe([this] { Lines.clear(); }));
    _answers.push_back(console.ConsoleClearAndPrint.Subscribe([this](const std::string& text) { Lines = {text}; }));
    _answers.push_back(console.CommandsUpdate.Subscribe([this](const std::string& text) { Echo = text; }));
    _answers.push_back(console.AlertShown.Subscribe([this](const std::string& text) { Alert = text; }));
  }

  ConsoleController& Get() { return *Services().ConsoleController(); }
  // Returns what the command said at once, before the two ticks. A fill can therefore return true
  // here and still report its failure in Lines. Echo is not cleared.
  bool Enter(std::string_view line) {
    Lines.clear();
    Alert.clear();
    const bool isDone = Get().CommandExecute(line);
    Tick(2);  // boxes are filled a bit later
    return isDone;
  }
  // Not a mere question: the console remembers the hints it showed, and a later command may accept
  // part of a name because of them.
  std::vector<std::string> Hints(std::string_view typed) {
    Lines.clear();
    Get().DescriptionOnValueChanged(typed);
    return Lines;
  }
  std::string Text(UIElement element) { return Services().LocalizationController()->GetDescription(element); }
  // The order counts, since Enter has to fill Lines and Alert before they are looked at. A refusal
  // means a false result, no alert and exactly one line with the given reason.
  bool Refuses(std::string_view line, UIElement why) {
    return !Enter(line) && Alert.empty() && Lines == std::vector{Text(why)};
  }

  std::vector<std::string> Lines;
  std::string Echo, Alert;

 private:
  std::vector<Engine::Subscription> _answers;
};

TEST(Console, RefusesWhatItDoesNotUnderstand) {
  using enum UIElement;
  // Some cases sit on the edges of number types. Adding 9223372036854775807, the largest 64-bit
  // value, to the clock would overflow, and so would 8 + 2147483647 for a relative x. The widest
  // box spans 2^32 blocks, which is 0 in 32 bits. From 0 to 16 there are 17 blocks, already too
  // many for one side. The two spaces in "/help  time" enclose an empty word.
  constexpr std::pair<const char*, UIElement> CASES[] = {
      {"", WrongCommand},
      {"/teleport 1 2 3", WrongCommand},
      {"/help  time", WrongCommand},
      {"/help teleport", WrongCommand},
      {"/time", WrongCommand},
      {"/time set -5", WrongCommand},
      {"/time set tea", WrongCommand},
      {"/time skip 5", WrongCommand},
      {"/time add 9223372036854775807", WrongCommand},
      {"/time set 1000000000001", WrongCommand},
      {"/weather fog", WrongCommand},
      {"/weather rain soon", WrongCommand},
      {"/difficulty 4", WrongCommand},
      {"/difficulty hard now", WrongCommand},
      {"/enchant sharpness", EnchantFailed},
      {"/enchant sharpness much", EnchantLevel},
      {"/setblock 8 9 8", WrongCommand},
      {"/setblock 8 0 8 stone", WrongCoordinate},
      {"/setblock 8 126 8 stone", WrongCoordinate},
      {"/setblock 8 !! 8 stone", WrongCoordinate},
      {"/setblock !2147483647 9 8 stone", WrongCoordinate},
      {"/setblock 99999999999 9 8 stone", WrongCoordinate},
      {"/setblock 8 9 8 stoone", WrongCommand},
      {"/setblock 8 9 8 redstonedust", WrongCommand},
      {"/setblock 8 20 8 torch", SetBlockFailed},
      {"/setblock 8 20 8 fire", SetBlockFailed},
      {"/setblock 9000 20 8 stone", SetBlockFailed},
      {"/fill 0 9 0 16 9 0 stone", FillTooBig},
      {"/fill -2147483648 9 0 2147483647 9 0 stone", FillTooBig},
      {"/fill 0 9 0 1 9 0 stone round", WrongCommand},
  };
  // One console serves all the cases, so a refused command must leave nothing behind that changes
  // the next answer.
  Console console;
  const int64_t time = console.Services().VantorEvents()->Time();
  for (auto [line, why] : CASES) {
    EXPECT_TRUE(console.Refuses(line, why)) << line << ": " << testing::PrintToString(console.Lines) << console.Alert;
    EXPECT_EQ(console.Echo, line);
  }
  // The 30 cases let 60 ticks pass. A command that had moved the clock in spite of its refusal,
  // such as an add of 1000, would go beyond this limit.
  EXPECT_LT(console.Services().VantorEvents()->Time(), time + 1000);
}

TEST(Console, MovesTheClockOnlyForward) {
  struct Case {
    int64_t Now;
    const char* Line;
    int64_t Then;
  };
  // A day has 24000 ticks, and a named hour means its next occurrence. At 25000 noon is 24000 +
  // 6000 = 30000. Day is at 1000, which is exactly now, so it becomes 48000 + 1000 = 49000.
  // Without a number, set means 1000 and add means 1000 more. Capitals, a plus sign and a space at
  // the end are accepted.
  constexpr Case CASES[] = {{500, "/time set", 1000},          {5000, "/time add", 6000},
                            {5000, "/time add night", 6000},   {25000, "/time set noon", 30000},
                            {25000, "/time set day", 49000},   {25000, "/TIME set +30000 ", 30000},
                            {100, "/time set midnight", 18000}};
  Console console;
  for (const Case& c : CASES) {
    console.Services().VantorEvents()->SetTime(c.Now);
    // Executes directly instead of through Enter, whose ticks would move the clock past the exact
    // value checked next.
    EXPECT_TRUE(console.Get().CommandExecute(c.Line)) << c.Line;
    EXPECT_EQ(console.Services().VantorEvents()->Time(), c.Then) << c.Line;
    EXPECT_NE(console.Alert.find(std::to_string(c.Then)), std::string::npos) << console.Alert;
  }
  console.Services().VantorEvents()->SetTime(5000);
  // A bare set means the fixed time 1000. Unlike a named hour it isn't moved to the next day, so
  // at 5000 it would turn the clock back and is refused.
  EXPECT_TRUE(console.Refuses("/time set", UIElement::WrongCommand));
}

TEST(Console, ChangesWeatherForAWhile) {
  Console console;
  WeatherController& weather = *console.Services().WeatherController();
  EXPECT_TRUE(console.Enter("/weather rain 10"));
  EXPECT_EQ(weather.WeatherType(), KitloCore::WeatherType::Rain);
  EXPECT_TRUE(console.Enter("/weather snow"));
  // The rain's timer of 10 goes on under the snow. With two ticks for each command, 194 ticks have
  // passed here and 214 after the next step. At 20 ticks a second the timer ends at 200, between
  // the two checks.
  console.Tick(190);
  EXPECT_EQ(weather.WeatherType(), KitloCore::WeatherType::Snow);
  console.Tick(20);
  EXPECT_NE(weather.WeatherType(), KitloCore::WeatherType::Snow) << "the earlier timer ends what there is";

  EXPECT_TRUE(console.Enter("/weather rain 5"));
  console.ComeBack();  // the timer of the rain ends with the world
  // Runs well past the 100 ticks that the rain would have lasted. Nothing is compared: the test is
  // that a timer from the world that was left does no harm in the new one.
  console.Tick(200);
}

TEST(Console, HasNoWeatherOnSlowDevices) {
  Console slow(KitloCore::DevicePerformance::Medium);
  EXPECT_TRUE(slow.Refuses("/weather clear", UIElement::WrongCommand));
  EXPECT_TRUE(slow.Enter("/help"));
  // One line fewer than the ten on a fast device, as weather isn't listed.
  EXPECT_EQ(slow.Lines.size(), 9u);

  // The list of commands in the help stays as it was when the world was entered; the command itself follows the device.
  slow.Services().GameSettings()->SetPerformance(FAST);
  EXPECT_TRUE(slow.Enter("/weather clear"));
  EXPECT_TRUE(slow.Refuses("/help weather", UIElement::WrongCommand));
  EXPECT_EQ(slow.Hints("/weather ").size(), 1u);
}

TEST(Console, EnchantsWhatIsHeld) {
  Console console;
  console.Give(ItemId::Diamond_Sword);
  // Two different refusals: "none" isn't accepted as an enchantment at all, while efficiency is
  // known but doesn't suit a sword.
  EXPECT_TRUE(console.Refuses("/enchant none", UIElement::WrongCommand));
  EXPECT_TRUE(console.Refuses("/enchant efficiency", UIElement::EnchantFailed));
  // The typed part is coloured and the rest of the name follows plainly. The match comes last in
  // the list.
  EXPECT_EQ(console.Hints("/enchant sharp").back(), "<color=red>sharp</color>ness");
  EXPECT_TRUE(console.Enter("/enchant sharpness 99"));
  // Looked up after the command, so that the checks see the sword as it now lies in the backpack.
  const ItemPtr sword = console.Player().Backpack()->GetByIndex(console.Player().Backpack()->GetFirstIndexWithSameItem(
      [](const Item& i) { return i.ItemId == ItemId::Diamond_Sword; }));
  ASSERT_EQ(console.Carries(ItemId::Diamond_Sword), 1);
  const std::vector<EnchantElement>& enchants = sword->ItemProperties.Enchantment.Enchantments;
  ASSERT_EQ(enchants.size(), 1u);
  // Level 99 is not refused but lowered to the highest level of this enchantment.
  EXPECT_EQ(int(enchants[0].Level), EnchantSet::GetEnchantData(EnchantmentType::Sharpness).MaxLevel);
}

TEST(Console, AnEnchantedThingStaysInTheHand) {
  Console console;
  console.Give(ItemId::Diamond_Sword);
  Hotbar& slots = *console.Player().Hotbar();
  // Moves the sword away from the first slot. An enchanted item that was simply put into the first
  // free place would turn up in slot 0, which the loop checks to be empty.
  slots.SwapSlots(0, 5);
  slots.Select(5);
  // The second command meets a sword that is already enchanted. It has to add to the first
  // enchantment, so two are expected at the end.
  for (const char* line : {"/enchant sharpness", "/enchant sturdy"}) {
    EXPECT_TRUE(console.Enter(line)) << line;
    const ItemPtr held = console.Player().ItemInHand();
    ASSERT_TRUE(held) << line;
    EXPECT_EQ(held, slots.GetItemInSlot(5)) << line;
    EXPECT_FALSE(slots.GetItemInSlot(0)) << line;
  }
  EXPECT_EQ(console.Player().ItemInHand()->ItemProperties.Enchantment.Enchantments.size(), 2u);
}

TEST(Console, ExplainsItself) {
  Console console;
  // Spaces in front, capitals and additional words are all tolerated. The echo isn't the typed
  // line but a tidy one with the player's position.
  EXPECT_TRUE(console.Enter("  /ME and more"));
  EXPECT_EQ(console.Echo, "/me [8,6,8]");
  EXPECT_TRUE(console.Lines[0].ends_with(" (8, 6, 8)")) << console.Lines[0];
  EXPECT_TRUE(console.Enter("/help"));
  EXPECT_EQ(console.Lines.size(), 10u);
  EXPECT_EQ(console.Lines.back(), "/help time") << "commands need the slash";
  EXPECT_TRUE(console.Enter("/help fill"));
  EXPECT_EQ(console.Lines.back(), console.Text(UIElement::ConsoleExclamationMarkMessage));

  // Lines is filled by hand because Hints would clear it. A slash alone must neither clear nor
  // print anything.
  console.Lines = {"stays"};
  console.Get().DescriptionOnValueChanged("/");
  EXPECT_EQ(console.Lines, std::vector<std::string>{"stays"});
  ASSERT_EQ(console.Hints("/en").size(), 1u);
  EXPECT_TRUE(console.Lines[0].starts_with("<color=red>enchant:</color> : ")) << console.Lines[0];
  EXPECT_EQ(console.Hints("/setblock 1 2 3").size(), 2u);
  // While the ninth word is being typed, the last line lists the ways of filling.
  EXPECT_EQ(console.Hints("/fill 1 2 3 4 5 6 stone hol").back(), console.Text(UIElement::FillCommandMethods));
}

TEST(Console, PartOfANameMeansTheFirstThatWasShown) {
  Console console;
  // Has to come before the call of Hints: the same unfinished name is refused here and accepted
  // after its hint was shown.
  EXPECT_TRUE(console.Refuses("/setblock 8 9 8 obsid", UIElement::WrongCommand));
  const std::vector<std::string> hints = console.Hints("/setblock 8 9 8 obsid");
  ASSERT_EQ(hints.size(), 2u);
  EXPECT_EQ(hints[1], "<color=red>obsid</color>ian");
  EXPECT_TRUE(console.Enter("/setblock 8 9 8 obsid"));
  EXPECT_EQ(console.Id({8, 9, 8}), ItemId::Obsidian);
}

TEST(Console, AHintDoesNotStandForAnotherWord) {
  Console console;
  for (const std::string word : {"goldblock", "banana"}) {
    // Types the word letter by letter, as a player does. Short beginnings such as "b" may bring
    // hints, and none of them may later stand in for the whole word.
    for (size_t typed = 1; typed <= word.size(); ++typed) console.Hints("/setblock 8 9 8 " + word.substr(0, typed));
    EXPECT_TRUE(console.Refuses("/setblock 8 9 8 " + word, UIElement::WrongCommand)) << word;
    // The two spaces leave the place of the block's name empty, and a remembered hint must not
    // fill it.
    EXPECT_TRUE(console.Refuses("/fill 8 9 8 9 10 9  outline", UIElement::WrongCommand)) << "no word at all";
    // The place belongs to both commands above, so air shows that neither of them built anything.
    EXPECT_EQ(console.Id({8, 9, 8}), ItemId::Air) << word;
  }
}

TEST(Console, SetsAndEmptiesOneBlock) {
  Console console;
  // An exclamation mark makes a coordinate relative to the player at (8, 6, 8), and the number may
  // stand on either side of it. This gives 8 + 2 = 10, 6 and 8 - 3 = 5.
  EXPECT_TRUE(console.Enter("/setblock !2 ! -3! chest"));
  const Vector3i chest(10, GROUND + 1, 5);
  EXPECT_EQ(console.Id(chest), ItemId::Chest);
  EXPECT_TRUE(console.Services().TileEntityManager()->GetChest(DimensionType::Upper, chest));
  EXPECT_EQ(console.Alert, console.Text(UIElement::SetBlockSuccessful));
  EXPECT_TRUE(console.Enter("/setblock 10 6 5 air"));
  EXPECT_EQ(console.Id(chest), ItemId::Air);
  EXPECT_FALSE(console.Services().TileEntityManager()->GetChest(DimensionType::Upper, chest));
  // Placed directly in the world, so that only the removal goes through the console.
  console.Set(chest, ItemId::Bedrock);
  EXPECT_TRUE(console.Enter("/setblock 10 6 5 air"));
  EXPECT_EQ(console.Id(chest), ItemId::Air) << "bedrock, too";
}

TEST(Console, FillsBoxes) {
  Console console;
  // Looks through exactly the box that is filled below, 5 x 5 x 5 = 125 cells. Each comparison
  // adds 0 or 1.
  const auto count = [&](ItemId id) {
    int found = 0;
    for (int y = 10; y <= 14; ++y)
      for (int x = 2; x <= 6; ++x)
        for (int z = 2; z <= 6; ++z) found += console.Id({x, y, z}) == id;
    return found;
  };
  struct Case {
    const char* What;
    ItemId Id;
    int Count;
  };
  // A full box has 125 blocks. Its shell has 125 - 27 = 98, since the inside is 3 x 3 x 3. Outline
  // and hollow both build the shell. The cases share one world, so each box is filled over the one
  // before.
  constexpr Case CASES[] = {{"stone outline", ItemId::Stone, 98},
                            {"obsidian", ItemId::Obsidian, 125},
                            {"glass hollow", ItemId::Glass, 98},
                            {"air", ItemId::Air, 125},
                            {"oakfence outline", ItemId::Oak_Fence, 98}};
  for (const Case& c : CASES) {
    // The corners are given in mixed order, from high to low in x and y and from low to high in z,
    // so the command has to sort them itself.
    EXPECT_TRUE(console.Enter(std::string("/fill 6 14 2 2 10 6 ") + c.What));
    EXPECT_EQ(console.Alert, console.Text(UIElement::FillSuccessful)) << c.What;
    EXPECT_EQ(count(c.Id), c.Count) << c.What;
  }
  EXPECT_TRUE(console.Enter("/fill 6 14 2 2 10 6 air"));
  // The command is accepted, and the failure is only reported once the filling has been tried.
  // That is why Enter returns true while Lines holds the refusal.
  EXPECT_TRUE(console.Enter("/fill 6 14 2 2 10 6 torch"));
  EXPECT_EQ(console.Lines, std::vector{console.Text(UIElement::FillFailed)}) << "nothing holds them";
  EXPECT_TRUE(console.Enter("/fill 2 10 2 6 10 6 stone"));
  EXPECT_TRUE(console.Enter("/fill 2 10 2 6 11 6 torch"));
  EXPECT_EQ(console.Lines, std::vector{console.Text(UIElement::FillFailed)}) << "their ground was in the box";
  EXPECT_EQ(console.Alert, "");
  EXPECT_TRUE(console.Enter("/fill 2 0 2 3 7 3 chest"));
  EXPECT_EQ(console.Alert, console.Text(UIElement::SetBlockSuccessful)) << "one only";

  // Blocks with contents leave nothing behind when a box is filled over them.
  console.Enter("/fill 2 9 2 6 9 6 stone");
  // Clears the cell first, since it may still hold a block from the fills above and the anvil has
  // to go there.
  console.Set({4, 10, 4}, ItemId::Air);
  EXPECT_TRUE(console.Enter("/setblock 4 10 4 anvil"));
  EXPECT_TRUE(console.Services().TileEntityManager()->GetTileEntity(console.World().GetBlockDataPosition({4, 10, 4})));
  // The anvil stands inside this box, in the part that hollow empties. The record of its contents
  // has to go together with the block.
  EXPECT_TRUE(console.Enter("/fill 2 9 2 6 13 6 stone hollow"));
  EXPECT_FALSE(console.Services().TileEntityManager()->GetTileEntity(console.World().GetBlockDataPosition({4, 10, 4})));

  // Executed without ticks, so the filling is still waiting when the world is left.
  EXPECT_TRUE(console.Get().CommandExecute("/fill 2 20 2 3 20 3 stone"));
  console.ComeBack();  // leaves the world before the filling has begun
  EXPECT_EQ(console.Id({2, 20, 2}), ItemId::Air);
  EXPECT_EQ(console.Id({2, 13, 2}), ItemId::Stone) << "the others were saved";
  // The answers have to come from the console of the world that was just entered.
  console.Listen();
  EXPECT_TRUE(console.Enter("/fill 2 20 2 3 20 3 stone"));
  console.Save();
  // Only what was saved survives a crash, so the block found afterwards shows that the filled box
  // was part of the save.
  console.Crash();
  EXPECT_EQ(console.Id({2, 20, 2}), ItemId::Stone);
}

// Sand falls as soon as the block below it is gone.
TEST(Console, FillsBoxesInAHillOfSand) {
  struct Case {
    const char* Line;
    ItemId Id;
    int Count, Sand;  // in the whole hill
  };
  // The hill is 7 x 9 x 7 = 441 blocks. Taking out a box of 125 leaves 316 of sand, even after the
  // sand above has fallen into the hole. An outline replaces only the 98 of the shell and keeps
  // the 27 inside: 441 - 98 = 343. Hollow empties those 27 as well, so 316 remain.
  constexpr Case CASES[] = {{"/fill 0 6 0 6 14 6 air", ItemId::Air, 441, 0},
                            {"/fill 1 7 1 5 11 5 air", ItemId::Air, 125, 316},
                            {"/fill 1 7 1 5 11 5 glass outline", ItemId::Glass, 98, 343},
                            {"/fill 1 7 1 5 11 5 glass hollow", ItemId::Glass, 98, 316},
                            {"/fill 0 6 0 6 14 6 water", ItemId::Flowing_Water, 441, 0}};
  for (const Case& c : CASES) {
    SCOPED_TRACE(c.Line);
    Console console;
    const Vector3i low(0, GROUND + 1, 0), high(6, GROUND + 9, 6);
    console.Fill(low, high, BlockData(ItemId::Sand, 0));
    EXPECT_TRUE(console.Enter(c.Line));
    EXPECT_EQ(console.Alert, console.Text(UIElement::FillSuccessful));
    // Gives loose sand time to fall before it is counted. The alert is checked earlier, because it
    // comes with the filling itself.
    console.Tick(60);
    int found = 0, sand = 0;
    for (int y = low.y; y <= high.y; ++y)
      for (int x = low.x; x <= high.x; ++x)
        for (int z = low.z; z <= high.z; ++z) {
          found += console.Id({x, y, z}) == c.Id;
          sand += console.Id({x, y, z}) == ItemId::Sand;
        }
    EXPECT_EQ(found, c.Count);
    EXPECT_EQ(sand, c.Sand);
  }
}

TEST(Console, WhoStandsWhereABoxIsFilledStepsAside) {
  Console console;
  // The player starts at (8, 6, 8), in the middle of the box. He is moved to (2, 6, 2) so that
  // only the cow is in the way.
  console.Stand(TestPlay::START + Vector3i(-6, 0, -6));
  auto* cow = dynamic_cast<LivingCreature*>(console.Spawn(EntityId::Cow, {8, GROUND + 1, 8}));
  ASSERT_TRUE(cow);
  EXPECT_TRUE(console.Enter("/fill 5 6 5 11 8 11 stone"));
  ASSERT_EQ(console.Id({8, GROUND + 1, 8}), ItemId::Stone);
  // A cow stuck in stone would lose health during these ticks. Full health shows that it was moved
  // out.
  console.Tick(100);
  EXPECT_EQ(cow->CurHealth(), cow->MaxHealth());
}

TEST(Console, LeavesToTheHostWhatIsHis) {
  Console console;
  GameData& game = *console.Services().GameData();
  // Sets the flags on a running game, once as host and once as guest. Clock and difficulty obey
  // only the host, while weather and minigame are refused to both.
  for (const bool isHost : {true, false}) {
    game.IsPeer2PeerServer = isHost;
    game.IsPeer2PeerClient = !isHost;
    EXPECT_EQ(console.Enter("/time set 100000"), isHost);
    EXPECT_EQ(console.Enter("/difficulty easy"), isHost);
    EXPECT_TRUE(console.Refuses("/weather rain", UIElement::WrongCommand)) << "nobody has any";
    EXPECT_TRUE(console.Refuses("/minigame", UIElement::WrongCommand));
    // Help follows the same rule as the commands: fill is explained to both players and weather to
    // neither.
    for (const bool isHelped : {false, true}) {
      const std::string ask = std::string("/help ") + (isHelped ? "fill" : "weather");
      EXPECT_EQ(console.Enter(ask), isHelped) << ask;
    }
    EXPECT_EQ(console.Enter("/help time"), isHost);
    EXPECT_TRUE(console.Enter("/help"));
    // Alone on a fast device the help has ten lines. The host loses two of them, and the guest two
    // more, in keeping with the commands refused above.
    EXPECT_EQ(console.Lines.size(), isHost ? 8u : 6u) << "only what he may use";
    // The copy is needed. Enter takes a view of the text and clears Lines first, so a view of the
    // last line itself would point to a destroyed string.
    EXPECT_TRUE(console.Enter(std::string(console.Lines.back()))) << "the example";
  }
}

TEST(Console, SurvivesNonsense) {
  Console console;
  // The seed is fixed and the sequence of this generator is set by the standard, so a line that
  // causes trouble comes again in the next run.
  std::mt19937 random(5);
  // Mostly letters of real commands, so that some words come close to them. The two bytes of one
  // UTF-8 letter are drawn separately, which also makes broken sequences.
  const std::string letters = "/fillsetbocktimeadd !-+0123456789  <>{}#%\xc3\xa4\t";
  for (int i = 0; i < 3000; ++i) {
    // Every hundredth line may be up to 99,999 characters long, the others up to 39. A length of 0
    // can occur too.
    std::string line(random() % (i % 100 == 0 ? 100'000 : 40), ' ');
    for (char& c : line) c = letters[random() % letters.size()];
    // Random letters hardly ever form a command, so every third line gets a valid beginning with
    // one corner at the player. This takes the nonsense as far as the later words of a fill.
    if (i % 3 == 0) line = "/fill ! ! ! " + line;
    console.Get().DescriptionOnValueChanged(line);
    console.Get().CommandExecute(line);
  }
  // Lets fills that were accepted by chance begin. There is nothing to compare: the test passes if
  // no line crashes the game or throws.
  console.Tick(5);
}

}  // namespace
}  // namespace Qel::Quarvo
