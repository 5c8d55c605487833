/*
 * Gathers spawns and pickups in memory and turns them into events at intervals measured in game
 * ticks. Start listens for games beginning and ending; each beginning subscribes OnTick, which
 * sends the tallies, resets them and then reports a ping. The Count methods fill the tallies
 * between two sends, so a count belongs to the interval in which it was made.
 */
#include "services/analytics/AnalyticsSummary.h"

#include "blocks/Block.h"
#include "blocks/DropSet.h"
#include "items/Item.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"

namespace Qel::Quarvo {

// The two subscription sets differ in life: _phases stays for as long as the summary does, while
// _ticks is filled and cleared with each game.
void AnalyticsSummary::Start() {
  _phases.Add<&AnalyticsSummary::OnInjectedGame>(_container.InjectedGame, this);
  _phases.Add<&AnalyticsSummary::OnEjectedGame>(_container.EjectedGame, this);
}

void AnalyticsSummary::OnInjectedGame() {
  // Forgets the previous game's tick, so that the interval starts afresh with the first tick of
  // this one.
  _lastTick = -1;
  if (_container.VantorEvents()) _ticks.Add<&AnalyticsSummary::OnTick>(_container.VantorEvents()->OnTick, this);
}
void AnalyticsSummary::OnEjectedGame() {
  _ticks.Clear();
  // Pickups not yet sent are dropped, so they can't show up in the next game's first summary.
  ResetPicked();
}

void AnalyticsSummary::OnTick(int64_t tick) {
  // The first tick only sets the base. If it is 500, tick 1700 is 1200 later and still returns;
  // tick 1701 sends and becomes the new base.
  if (_lastTick < 0) _lastTick = tick;
  if (tick - _lastTick <= SEND_PING_INTERVAL_TICKS) return;
  _lastTick = tick;
  // Without a running game the tallies are kept for a later interval, but the ping below still
  // goes out.
  if (_container.GameInjected() && _container.GameData()) {
    SendSpawns();
    SendPicked();
  }
  _outbox.Report("Ping", [](AnalyticsEvent& e) { e.Place(); });
}

void AnalyticsSummary::SendSpawns() {
  // The total must be known before the first event, as each one carries it: 3 of one creature and
  // 2 of another give two events, both with All_Amount 5.
  int all = 0;
  for (const auto& [creature, count] : _spawns) all += count;
  for (const auto& [creature, count] : _spawns)
    if (count != 0)
      _outbox.Report("Spawn_Entity", [&](AnalyticsEvent& e) {
        e.GameType()("Mob_Name", creature)("Amount", count)("All_Amount", all);
      });
  ResetSpawns();
}

void AnalyticsSummary::SendPicked() {
  // Indexed by ItemSource, so the order must match that enum.
  constexpr std::string_view SOURCES[] = {"Mining", "Hunting", "Other"};
  for (size_t source = 0; source < _picked.size(); ++source)
    for (const auto& [item, count] : _picked[source])
      if (count != 0)
        _outbox.Report("Mining", [&](AnalyticsEvent& e) {
          e.Place()("Item_Name", item)("Item_Count", count)("Item_Source", SOURCES[source]);
        });
  // Resetting keeps the known kinds with a count of 0, which is why the loop above skips zeros.
  ResetPicked();
}

void AnalyticsSummary::CountSpawn(EntityId creature) {
  // Checked here too, so that tallies don't grow while events are off.
  if (AnalyticsOutbox::IsOn()) ++_spawns[creature];
}
void AnalyticsSummary::CountPicked(const Item& item) {
  if (!AnalyticsOutbox::IsOn()) return;
  // An orb counts as the experience it carries, not as one item.
  const int count = item.ItemId == ItemId::XpOrb ? item.ExperienceCount : item.StackCount();
  _picked[GetItemSource(item)][item.ItemId] += count;
}
void AnalyticsSummary::ResetPicked() {
  for (auto& counters : _picked) counters.Reset();
}

// The order of the tests decides. A block in MADE, such as Chest, is Other before its shape is
// looked at, since a Regular shape would make it Mining. Blocks of other shapes fall through to
// the item lists, and whatever is in neither list is Other.
AnalyticsSummary::ItemSource AnalyticsSummary::GetItemSource(const Item& item) {
  using enum KitloCore::ItemId;
  constexpr KitloCore::ItemId MADE[] = {Dispenser, Sticky_Piston,  Piston,  TNT,    Bookshelf,
                                        Chest,     Crafting_Table, Furnace, Ladder, Dropper};
  constexpr KitloCore::ItemId MINED[] = {Sapling,
                                         Lapis_Lazuli_Ore,
                                         Brown_Mushroom,
                                         Red_Mushroom,
                                         Redstone_Ore,
                                         Nether_Wart,
                                         Cocoa,
                                         Nether_Quartz_Ore,
                                         Apple,
                                         Coal,
                                         Diamond,
                                         Stick,
                                         Mushroom_Stew,
                                         Seeds,
                                         Wheat,
                                         Flint,
                                         Snowball,
                                         Clay,
                                         Book,
                                         Glowstone_Dust,
                                         Melon,
                                         Pumpkin_Seeds,
                                         Melon_Seeds,
                                         Emerald,
                                         Carrot_Item,
                                         Potato_Item,
                                         Poisonous_Potato,
                                         Beetroot_item,
                                         Beetroot_Seeds};
  constexpr KitloCore::ItemId HUNTED[] = {
      Wool,     Arrow,       String,     Feather,    Gunpowder,  Raw_Porkchop, Leather,  Slimeball, Raw_Fish,   Bone,
      Raw_Beef, Raw_Chicken, Spider_Eye, Raw_Rabbit, Raw_Salmon, Pufferfish,   Raw_Bear, Raw_Lion,  Ender_Pearl};
  auto isIn = [&](auto& list) { return std::ranges::find(list, item.ItemId) != std::end(list); };
  if (item.IsBlock) {
    using Native::BlockType;
    if (isIn(MADE)) return Other;
    const BlockType shape = item.BlockDataBlock().BlockType();
    if (shape == BlockType::Regular || shape == BlockType::Cross || shape == BlockType::Cocoa ||
        shape == BlockType::LilyPad)
      return Mining;
  }
  return isIn(MINED) ? Mining : isIn(HUNTED) ? Hunting : Other;
}

}  // namespace Qel::Quarvo
