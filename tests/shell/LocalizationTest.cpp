/*
 * Checks the texts of the game from their sources and binary files up to what the controller
 * answers. Some tests ask the controller of a running TestGame, with the real texts; others write
 * damaged or sparse files to a folder of their own, point the asset path at it and build a
 * separate controller. Where a text is missing, they check both the replacement and the line in
 * the log. The last two tests cover the binary form and the parser of the sources without a game.
 */
#include <gtest/gtest.h>

#include "blocks/BlockSet.h"
#include "engine/assets/Resources.h"
#include "engine/platform/Files.h"
#include "engine/platform/Paths.h"
#include "engine/text/UpperCase.h"
#include "items/ItemDescription.h"
#include "items/ItemSet.h"
#include "kitlo/bytes/ByteWriter.h"
#include "shell/UIElement.h"
#include "shell/localization/BinaryLocalizationSerialization.h"
#include "shell/localization/LocalizationController.h"
#include "tests/support/ExpectedLog.h"
#include "tests/support/TestGame.h"
#include "tools/content/TextSources.h"

namespace Qel::Quarvo {
namespace {

using KitloCore::SystemLanguage;

TEST(Localization, EveryScreenHasItsText) {
  TestGame game;
  ILocalizationController& texts = *game.Locator().LocalizationController();
  for (UIElement element : ValuesOf<UIElement>())
    EXPECT_TRUE(element == UIElement::None || texts.GetDescription(element) != "Not localized") << ToString(element);
  EXPECT_EQ(texts.GetDescription(UIElement::ShareTextSkinsPanel), "Look at me in Quarvo!");
  EXPECT_EQ(texts.GetDescription(ItemId::Diamon_Pickaxe, 0), "Diamond Pickaxe");
  // There is no wool of kind 250, so the name of kind 0 is used.
  EXPECT_EQ(texts.GetDescription(ItemId::Wool, 250), "White Wool");
  EXPECT_EQ(texts.GetExtendedDescription(ItemId::Bedrock, 0), "Bedrock");
  EXPECT_FALSE(texts.GetTip().empty());
  EXPECT_FALSE(texts.GetRandomWorldName().empty());

  // The expectation has to stand before the call that logs the line.
  Testing::ExpectedLog expected("UI element = None at here from English");
  EXPECT_EQ(texts.GetDescription(UIElement::None, "here"), "Not localized");
}

TEST(Localization, WhatCanBePickedHasANameOfItsOwn) {
  TestGame game;
  ILocalizationController& texts = *game.Locator().LocalizationController();
  std::vector<const Item*> items;
  for (auto page : {ItemSet::GetFoodItems(), ItemSet::GetEquipmentItems(), ItemSet::GetDecorationItems(),
                    ItemSet::GetBlocksItems(), ItemSet::GetMechanismsItems(), ItemSet::GetOtherItems()})
    items.insert(items.end(), page.begin(), page.end());
  EXPECT_GT(items.size(), 700u);
  for (const Item* item : items) {
    if (item->BlockDataBlock().BlockType() == BlockType::Slope) continue;
    // The bare name of the id is what the controller answers if it has no text, so equality would
    // mean a missing one.
    EXPECT_NE(texts.GetExtendedDescription(item->ItemId, item->DecorId), ToString(item->ItemId));
  }
  // The extended text does not tell the kinds of wool apart, which is why the check below uses the
  // free GetDescription on the whole item.
  EXPECT_EQ(texts.GetExtendedDescription(ItemId::Wool, 14), texts.GetExtendedDescription(ItemId::Wool, 0));
  for (SystemLanguage language : LocalizationController::AvailableLanguages()) {
    texts.ChangeLanguage(language);
    // Names need to differ only within a language, so each language begins with an empty map.
    std::map<std::string, std::string> named;
    for (const Item* item : items) {
      // If the name is taken, emplace adds nothing and returns the entry already there, so the
      // message can name both items.
      auto [other, isNew] = named.emplace(GetDescription(*item, texts), item->ToString());
      EXPECT_TRUE(isNew) << ToString(language) << ", " << other->first << ": " << other->second << " and "
                         << item->ToString();
    }
  }
}

TEST(Localization, TheLanguageIsKept) {
  {
    TestGame game;
    ILocalizationController& texts = *game.Locator().LocalizationController();
    int changes = 0;
    auto token = texts.LanguageChanged.Subscribe([&] { ++changes; });
    texts.ChangeLanguage(SystemLanguage::English);
    // English is already in use, so choosing it again tells the followers nothing.
    EXPECT_EQ(changes, 0);
    texts.ChangeLanguage(SystemLanguage::German);
    EXPECT_EQ(changes, 1);
    // The last argument asks for the English text although German is chosen.
    EXPECT_EQ(texts.GetDescription(UIElement::YesButton, {}, true), "Yes");
  }
  // The first game has ended with the block above, so the language can only come from what it
  // stored.
  TestGame game({}, 0.05f, true);
  EXPECT_EQ(game.Locator().LocalizationController()->SystemLanguage(), SystemLanguage::German);
}

TEST(Localization, TitlesHaveTheCapitalsOfTheirLanguage) {
  TestGame game;
  ILocalizationController& texts = *game.Locator().LocalizationController();
  texts.ChangeLanguage(SystemLanguage::Turkish);
  // Turkish has two letters: i becomes İ, and ı becomes I. ToCapitals takes no language, as it
  // follows the one chosen last.
  EXPECT_EQ(Engine::ToCapitals("Yeni ışık"), "YENİ IŞIK");
  // By Turkish rules "island" would begin with İ and no longer match "Island", so names are
  // compared with capitals that do not depend on the language.
  EXPECT_EQ(Engine::ToPlainCapitals("Island"), Engine::ToPlainCapitals("island")) << "names of others are still found";
  texts.ChangeLanguage(SystemLanguage::German);
  EXPECT_EQ(Engine::ToCapitals("Neue Welt im Süden"), "NEUE WELT IM SÜDEN");
}

TEST(Localization, ADamagedFileCostsOnlyItsTexts) {
  TestGame game;
  const std::filesystem::path assets = Engine::Paths::Assets(), damaged = testing::TempDir() + "quarvo_texts";
  Engine::Files::DeleteTree(damaged);
  ASSERT_TRUE(Engine::Files::CreateFolder(damaged));
  ASSERT_TRUE(Engine::Files::Copy(assets / "Localization", damaged / "Localization", true));
  namespace Binary = BinaryLocalizationSerialization;
  Engine::Files::WriteText(damaged / Binary::GetBinarLocationByHeader(Binary::WorldElements), "damaged");
  Testing::ExpectedLog log("are damaged");
  // The files are looked for under the asset path while the controller is built, so the path is
  // changed just around that and then put back for the running game.
  Engine::Paths::SetAssets(damaged);
  LocalizationController own([](std::string_view) { return false; });
  Engine::Paths::SetAssets(assets);
  ILocalizationController& texts = own;
  // One damaged file gives one line; the texts of the other files are still there, as the next
  // checks show.
  EXPECT_EQ(log.Count(), 1);
  EXPECT_EQ(texts.GetDescription(UIElement::YesButton), "Yes");
  EXPECT_FALSE(texts.GetTip().empty());
}

TEST(Localization, MissingTextsAreNamedInTheLog) {
  TestGame game;
  const std::filesystem::path assets = Engine::Paths::Assets(), own = testing::TempDir() + "quarvo_own_texts";
  namespace Binary = BinaryLocalizationSerialization;
  // A failed ASSERT leaves only this lambda, not the test, so the later checks would still run.
  const auto write = [&](const std::string& path, const auto& texts) {
    ByteWriter out;
    Binary::Serialize(out, texts);
    ASSERT_TRUE(Engine::Files::CreateFolder((own / path).parent_path()));
    ASSERT_TRUE(Engine::Files::Write(own / path, std::as_bytes(out.Bytes())));
  };
  // A text that exists, but for another CloneId than Sorvel, the one that is asked for here.
  const std::map<CloneId, std::string> foreign{{CloneId::Gundar, "Not here"}};
  write(Binary::GetUiBinaryFileLocation(SystemLanguage::English),
        UILocalizedCollection{{{UIElement::YesButton, foreign},
                               {UIElement::Yes, {{CloneId::Sorvel, "Yes"}}},
                               {UIElement::MyWorld, {{CloneId::Sorvel, "My world"}}}}});
  write(Binary::GetItemsBinaryFileLocation(SystemLanguage::English),
        ItemsLocalizedCollection{
            {{ItemId::Stone, {{0, {{{CloneId::Gundar, {"Not here", ""}}}}}}}, {ItemId::Dirt, {{1, {}}}}}});
  write(Binary::GetBinarLocationByHeader(Binary::TIPSELEMENTS), std::vector<TipsData>(1));
  write(Binary::GetBinarLocationByHeader(Binary::QUESTELEMENTS), std::vector<QuestTexts>{{.Id = 3}});
  // Without a list of names, the world is named after the text of MyWorld.
  write(Binary::GetBinarLocationByHeader(Binary::WorldElements), std::vector<RandomNames>());
  write(Binary::GetBinarLocationByHeader(Binary::NickNamesElements), std::vector<RandomNames>());
  Engine::Paths::SetAssets(own);
  // The function tells whether a name is taken. All are but "My world_2", so the controller has to
  // count on until it gets there.
  LocalizationController controller([](std::string_view world) { return world != "My world_2"; });
  Engine::Paths::SetAssets(assets);
  ILocalizationController& texts = controller;

  struct Case {
    // Kept as a function so that the text is asked for only after the log expectation of its row
    // stands.
    std::function<std::string()> Ask;
    const char *Text, *Line;  // the line in the log; null: there is none
  };
  // Stone has no kind 4, so kind 0 is tried, which lacks a Sorvel text; Dirt has only kind 1, so
  // neither 4 nor 0 is found. Both fall back to the name of the id. Glass has no entry at all and
  // does so without a line in the log.
  const Case cases[] = {
      {[&] { return texts.GetDescription(UIElement::Yes); }, "Yes", nullptr},
      {[&] { return texts.GetDescription(UIElement::YesButton); }, "Not localized",
       "UI Localized text is null for CloneId.Sorvel. UI element = YesButton at null from English language."},
      {[&] { return texts.GetDescription(UIElement::Exit); }, "Not localized",
       "UI Localized text is null. UI element = Exit at null from English language."},
      {[&] { return texts.GetDescription(ItemId::Stone, 4); }, "Stone",
       "No Sorvel CloneId found for itemId:Stone(1) and decorId:0 for English language."},
      {[&] { return texts.GetDescription(ItemId::Dirt, 4); }, "Dirt",
       "No localized item found by itemId:Dirt(3) and decorId:4 for English language."},
      {[&] { return texts.GetDescription(ItemId::Glass, 0); }, "Glass", nullptr},
      {[&] { return texts.GetRandomWorldName(); }, "My world_2", nullptr},
      {[&] { return texts.GetTip(); }, "", "Language Tips data null."},
      {[&] { return texts.GetQuestName(3); }, "", "Localization Quest data null. Quest id = 3"},
      {[&] { return texts.GetQuestConditionDescription(3, 5); }, "", nullptr},
  };
  for (const Case& c : cases) {
    // Made anew for each row and left empty where no line is expected.
    std::optional<Testing::ExpectedLog> log;
    if (c.Line) log.emplace(c.Line);
    EXPECT_EQ(c.Ask(), c.Text);
  }
}

TEST(Localization, FilesKeepTheirForm) {
  ByteWriter out;
  BinaryLocalizationSerialization::Serialize(out, TextSources::ParseItems("Stone:2\tGranite\thard\n"));
  // Files already written depend on this layout, so a change to the serializer that alters one
  // byte fails here.
  const uint8_t expected[] = {0, 0, 0, 1, 0, 0, 0,   1,   0,   0,   0,   1,   0,   0, 0, 2, 0, 0,   0,   1,   0,  0,
                              2, 0, 0, 0, 0, 7, 'G', 'r', 'a', 'n', 'i', 't', 'e', 0, 0, 0, 4, 'h', 'a', 'r', 'd'};
  EXPECT_TRUE(std::ranges::equal(out.Bytes(), expected));
  auto items = BinaryLocalizationSerialization::Deserialize<ItemsLocalizedCollection>(ByteReader(out.Bytes()));
  EXPECT_EQ(items.Items.at(ItemId::Stone).at(2).LocalizedTexts.at(CloneId::Ulbran).ExtendedDescription, "hard");
  // A file cut off at any length must be refused with a RecordError, not read as a shorter but
  // valid collection.
  for (size_t length = 0; length < out.Size(); ++length)
    EXPECT_THROW(
        BinaryLocalizationSerialization::Deserialize<ItemsLocalizedCollection>(ByteReader(out.Bytes().first(length))),
        RecordError);

  QuestTexts quest{3, {{CloneId::Ulbran, {{SystemLanguage::English, "Dig", "deep"}}}}, {}, {{}, {}}};
  ByteWriter quests;
  BinaryLocalizationSerialization::Serialize(quests, std::vector{quest});
  auto read = BinaryLocalizationSerialization::Deserialize<std::vector<QuestTexts>>(ByteReader(quests.Bytes()));
  EXPECT_EQ(read.at(0).Name.at(0).Descriptions.at(0).ExtendedDescription, "deep");
  // Conditions without texts keep their places and are not dropped.
  EXPECT_EQ(read.at(0).Conditions.size(), 2u);
}

TEST(Localization, SourcesNameTheirMistakes) {
  // The first source names an unknown element, the second gives the same one twice.
  for (const char* lines : {"Nonsense\tText", "YesButton\tYes\nYesButton\tYes"})
    EXPECT_THROW(TextSources::ParseUI(lines), std::runtime_error) << lines;
  // The kind has to be a number within its range, and "Stone" alone means kind 0, so "Stone:0"
  // repeats it.
  for (const char* lines : {"Stone:x\tStone", "Stone:300\tStone", "Stone\tA\nStone:0\tB"})
    EXPECT_THROW(TextSources::ParseItems(lines), std::runtime_error) << lines;
}

}  // namespace
}  // namespace Qel::Quarvo
