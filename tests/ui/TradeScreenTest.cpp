// The trade screen, used with fingers.
#include <gtest/gtest.h>

#include <map>

#include "engine/ui/Button.h"
#include "engine/ui/Label.h"
#include "engine/ui/Ui.h"
#include "entities/LivingCreature.h"
#include "entities/trade/Trader.h"
#include "entities/views/PrefabManager.h"
#include "items/ItemSet.h"
#include "shell/ILocalizationController.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/records/EntityData.h"
#include "simulation/seasons/SeasonEventsController.h"
#include "tests/support/SeasonalClient.h"
#include "tests/support/TestGame.h"
#include "tests/ui/Hands.h"
#include "ui/dialogs/Notices.h"
#include "ui/framework/UIManager.h"
#include "ui/trade/BargainViewer.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {
namespace {

// Starts a world off screen and waits until it is built and the loading screen has nothing
// pending. The tests then look at the active panel and at the backpack, and compare both with the
// trader's own bargains.
class TradeScreenTest : public testing::Test {
 protected:
  explicit TradeScreenTest(GameOptions options = {}, WorldType land = WorldType::Flat)
      : Game(std::move(options), 0.05f, false, TestGame::Output::Offscreen) {
    const auto world = TestGame::NewWorld();
    world->WorldData.GameType = GameType::Survival;
    world->WorldData.WorldType = land;
    Game.Enter(world);
    Game.RunUntil([this] { return Game.Locator().World()->IsWorldBuilded(); });
    Game.RunUntil([] { return UIManager::Instance().LoadingScreenPanel.Pending() == 0; });
    // A hundred frames of 0.05 s are five seconds of play before a test begins.
    Game.Run(100);
  }
  IClientPlayerController& Player() {
    return dynamic_cast<IClientPlayerController&>(*Game.Locator().Network()->PlayerManager().GetLocalPlayer());
  }
  // Spawns the villager diagonally beside the player and uses him as the player would, which opens
  // the trade screen. The Trader it returns is the creature's controller and not the entity
  // itself, so a creature without one ends in a bad_cast.
  Trader& Meet(EntityId profession) {
    EntityData record;
    record.Id = profession;
    record.Pos = Player().CurrentPosWorld() + Vector3i(1, 0, 1);
    Entity* entity = Game.Locator().EntityLifeCycleSystem()->SpawnEntity(
        *Game.Locator().World()->GetChunk(record.Pos), record, EntitySpawnPolicy::OnlySpawnDisableChecks,
        EntitySpawnRules::None);
    if (!entity) throw std::runtime_error("It was refused");
    auto& creature = dynamic_cast<LivingCreature&>(*entity);
    creature.DoUsableAction(nullptr, &Player());
    Game.Run(2);
    return dynamic_cast<Trader&>(*creature.Controller());
  }
  static Panel& Shown() { return *UIManager::Instance().ActivePanel(); }
  // Gives the ids of the bargains in the order shown. Children of the list that carry no
  // BargainViewer are left out.
  static std::vector<int> Rows() {
    std::vector<int> ids;
    const Engine::ObjectRef list = Engine::FindPart(Shown().Root(), "List/Content");
    for (int i = 0; i < list->ChildCount(); ++i)
      if (const auto row = list->ChildAt(i)->Find<BargainViewer>()) ids.push_back(row->Id());
    return ids;
  }
  void Press(std::string_view part) {
    Engine::FindPart(Shown().Root(), part)->Find<Engine::Button>()->Press();
    Game.Run();
  }
  // Adds a clone, so the caller can give the same item again and again.
  void Give(const Item& item, int count) { Player().Backpack()->Add(item.Clone(), count, false); }
  int Carries(ItemId id) {
    return Player().Backpack()->GetItemsCount([=](const Item& item) { return item.ItemId == id; });
  }

  TestGame Game;
};

TEST_F(TradeScreenTest, FollowsTheTraderAndHisBargains) {
  Trader& farmer = Meet(EntityId::Farmer);
  ASSERT_EQ(Shown().Type(), PanelType::TradePanel);
  EXPECT_TRUE(farmer.IsTrading());
  EXPECT_TRUE(Player().IsTrading());
  EXPECT_EQ(Rows(), (std::vector{0, 1, 2, 5}));
  // A copy, because the price is still handed out after many trades with this bargain.
  const ItemPtr price = farmer.GetBargain(0)->GeneratedContribute()[0]->Clone();
  const Engine::ObjectRef firstRow = Engine::FindPart(Shown().Root(), "List/Content")->ChildAt(0);
  const Engine::ObjectRef missing = Engine::FindPart(firstRow, "Price0/Missing");
  // Tests the exact limit: with a price of 20, 19 items leave the cross on and the twentieth takes
  // it off.
  Give(*price, price->StackCount() - 1);
  EXPECT_TRUE(missing->IsActive()) << "one more";
  Give(*price, 1);
  EXPECT_FALSE(missing->IsActive()) << "he has just the price";
  Press("Trade");
  EXPECT_EQ(Carries(ItemId::Emerald), 1);
  EXPECT_EQ(Carries(ItemId::Wheat), 0);
  // Nothing is left to pay with, so a second press must not bring another emerald.
  Press("Trade");
  EXPECT_EQ(Carries(ItemId::Emerald), 1) << "for nothing";

  // Trades until the second tier, but for 60 rounds at most, so that the loop ends even if the
  // tier does not rise.
  for (int i = 0; i < 60 && farmer.TraderTier() < 2; ++i) {
    Give(*price, 30);
    // The button buys the chosen row. Once bargain 0 is no longer in front, the trade goes
    // straight to the trader instead.
    if (Rows().front() == 0)
      Press("Trade");
    else
      farmer.Trade(Player(), 0);
  }
  std::vector<int> offered;
  for (const Bargain* bargain : farmer.GetBargains()) offered.push_back(bargain->Id);
  std::vector<int> rows = Rows();
  // The screen may show the bargains in another order than the trader holds them, so only the set
  // of ids is compared.
  std::ranges::sort(rows);
  EXPECT_EQ(rows, offered);

  // The value is raised by hand and then told through the event. The open screen has to add rows
  // because of that event alone.
  ++farmer.Creature()->AdditionalData[0];
  farmer.TraderTierIncreased.Raise();
  EXPECT_GT(Rows().size(), rows.size());
  for (const auto& row : Shown().Root()->FindAll<BargainViewer>(false)) {
    const Item& wanted = *farmer.GetBargain(row->Id())->GeneratedContribute()[0];
    const Engine::ObjectRef cross = Engine::FindPart(Engine::ObjectRef(&row->Object()), "Price0/Missing");
    // The cross must be on exactly when he carries less than the price, in the new rows as well as
    // in the old.
    EXPECT_EQ(cross->IsActive(), Carries(wanted.ItemId) < wanted.StackCount()) << "of bargain " << row->Id();
  }

  farmer.ProduceImpact(1, {1, 0, 0}, nullptr, DamageType::Zombie, nullptr);
  Game.Run(2);
  EXPECT_NE(Shown().Type(), PanelType::TradePanel) << "he is hurt";
  EXPECT_FALSE(farmer.IsTrading());
  EXPECT_FALSE(Player().IsTrading());
}

// He presses "Trade" until the bargain runs out, and goes on. Whatever is offered beside it he could pay, too.
TEST_F(TradeScreenTest, APressTooManyBuysNothing) {
  constexpr int SECOND = 1;
  WithEachHand(Game, [&](Hand& hand) {
    Trader& farmer = Meet(EntityId::Farmer);
    ASSERT_EQ(Shown().Type(), PanelType::TradePanel);
    const auto belongings = [&] {
      std::map<ItemId, int> counts;
      for (const ItemPtr& item : Player().Backpack()->Items())
        if (item) counts[item->ItemId] += item->StackCount();
      return counts;
    };
    // Reads the rows anew each time, since a bargain that has run out disappears from the list.
    const auto isOffered = [&](int id) { return std::ranges::count(Rows(), id) > 0; };
    const int bargain = Rows()[SECOND];
    hand.Press(Engine::FindPart(Shown().Root(), "List/Content")->ChildAt(SECOND));
    const Engine::ObjectRef trade = Engine::FindPart(Shown().Root(), "Trade");
    for (int i = 0; i < Trader::MaxTradesToBlock && isOffered(bargain); ++i) {
      // Emptied before each trade and filled with twice every price, so that a press which slipped
      // to a neighbouring bargain could be paid and would show.
      Player().Backpack()->Clear(false);
      for (const Bargain* offered : farmer.GetBargains())
        for (const ItemPtr& price : offered->GeneratedContribute()) Give(*price, 2 * price->StackCount());
      hand.Press(trade);
    }
    ASSERT_FALSE(isOffered(bargain));
    const auto before = belongings();
    // The chosen bargain is gone, and the choice must not pass to the row that has taken its
    // place.
    for (int i = 0; i < 3; ++i) hand.Press(trade);
    EXPECT_EQ(belongings(), before);
    hand.Press(Engine::FindPart(Shown().Root(), "List/Content")->ChildAt(0));
    // Buys again once a row is chosen on purpose, which shows that the button itself still works.
    hand.Press(trade);
    EXPECT_NE(belongings(), before) << "he has chosen another";
    hand.GoBack();
  });
}

TEST_F(TradeScreenTest, OnlyWhoGoesOnIsToldThatHeHasNotEnough) {
  Trader& farmer = Meet(EntityId::Farmer);
  const ItemPtr price = farmer.GetBargain(Rows().front())->GeneratedContribute()[0]->Clone();
  Player().Backpack()->Clear(false);
  // Exactly one price, so the first press buys and the later ones cannot.
  Give(*price, price->StackCount());
  Finger finger(Game);
  const std::string notEnough = Game.Locator().LocalizationController()->GetDescription(UIElement::TradeNotEnough);
  const auto isTold = [&] {
    // The cast gives null if there is no such panel or it has another type, and that counts as not
    // told.
    const auto* alert = dynamic_cast<const AlertPanel*>(UIManager::Instance().GetPanel(PanelType::AlertPanel));
    return alert && alert->Says(notEnough);
  };
  // The first press buys, the second fails in silence, and only the third brings up the notice.
  for (const bool isThird : {false, false, true}) {
    finger.Press(Engine::FindPart(Shown().Root(), "Trade"));
    EXPECT_EQ(isTold(), isThird);
  }
  EXPECT_EQ(Carries(price->ItemId), 0);
}

// An enchanted book is followed by another one, at another price.
TEST_F(TradeScreenTest, ADoublePressBuysNothingUnseen) {
  constexpr int BOOK = 4, PAUSE = 10;
  WithEachHand(Game, [&](Hand& hand) {
    Meet(EntityId::Librarian);
    ASSERT_EQ(Shown().Type(), PanelType::TradePanel);
    Player().Backpack()->Clear(false);
    Give(*ItemSet::GetItem(ItemId::Book, 0), 10);
    // Five stacks make 320 emeralds, which together with ten books leaves plenty for more than the
    // two books expected.
    for (int i = 0; i < 5; ++i) Give(*ItemSet::GetItem(ItemId::Emerald, 0), 64);
    // Chosen by id and not by place, so the order of the rows does not matter.
    for (const auto& row : Shown().Root()->FindAll<BargainViewer>(false))
      if (row->Id() == BOOK) row->Select();
    const Engine::ObjectRef trade = Engine::FindPart(Shown().Root(), "Trade");
    for (const int bought : {1, 2}) {
      // Three quick presses may buy one book only, as the next one has a price he has not seen
      // yet. After a pause of ten frames, or half a second, three more bring the total to 2.
      for (int press = 0; press < 3; ++press) hand.Press(trade);
      EXPECT_EQ(Carries(ItemId::Enchanted_Book), bought);
      Game.Run(PAUSE);
    }
    hand.GoBack();
  });
}

TEST_F(TradeScreenTest, ClosesWhenTheTraderHasGone) {
  Trader& farmer = Meet(EntityId::Farmer);
  // Removed without a hit, so the screen has to notice by itself, within three frames, that its
  // trader is gone.
  Game.Locator().EntityLifeCycleSystem()->DisposeEntity(farmer.Creature()->Chunk(), *farmer.Creature());
  Game.Run(3);
  EXPECT_NE(Shown().Type(), PanelType::TradePanel);
  EXPECT_FALSE(Player().IsTrading());
}

struct SeasonTradeTest : TradeScreenTest {
  // Static, because it is called for the base class's constructor, when no object exists yet. The
  // service has to be replaced in the options before the game starts with them.
  static GameOptions InSpring() {
    GameOptions options;
    options.Services.Replace("RestApiClient", Seasonal(KitloCore::SeasonEventType::EasterEggsItemGathering));
    return options;
  }
  SeasonTradeTest() : TradeScreenTest(InSpring(), WorldType::Endless) {}
};

TEST_F(SeasonTradeTest, ItsGuestTakesWhatWasGathered) {
  const Engine::ObjectRef button = Engine::FindPart(Shown().Root(), "SeasonTrade");
  ASSERT_TRUE(button->IsActive());
  const auto count = Engine::FindPart(button, "Count")->Find<Engine::Label>();
  const int found = Carries(ItemId::EventItem);  // event items that the player found where he started
  EXPECT_EQ(count->Text(), std::to_string(found));
  Give(*Game.Locator().SeasonEvents()->ActiveItem(), 12);
  // No frame runs between giving and reading, so the label must follow the backpack at once.
  EXPECT_EQ(count->Text(), std::to_string(found + 12));
  Press("SeasonTrade");
  ASSERT_EQ(Shown().Type(), PanelType::TradePanel);
  EXPECT_EQ(Rows().size(), 15u);
  Press("Trade");
  EXPECT_EQ(Carries(ItemId::Cookie), 15);
  // He had found + 12 and keeps found + 2, so the first bargain takes 10 event items for its 15
  // cookies.
  EXPECT_EQ(Carries(ItemId::EventItem), found + 2);
}

}  // namespace
}  // namespace Qel::Quarvo
