/*
 * Describes the bytes of the messages that set up a room or report on distributors and eggs. Each
 * Fields list serves both reading and writing, and the parts that several set-ups share are
 * helpers, so a change to a helper changes each of those messages. Newer versions append their
 * fields to the older layouts of snowball fight and egg wars, which keeps the beginning of a body
 * the same.
 */
#include "kitlo/messages/SetupMessages.h"

#include "kitlo/messages/MessageIo.h"

namespace Qel::KitloCore {

namespace {

// Sends a map as pairs of team and position. The number given to Each belongs to the fields of one
// entry, as SerializationSize does for the distributors, so look at both when a field is added.
void TeamPoints(auto& io, auto& points) {
  io.Each(points, 13, [&](auto& entry) { io(entry.first, entry.second); });
}

void RoomBytes(auto& io, auto& m) { io(m.ReconnectTimeoutInSec, m.RoomSize, m.TeamsCount); }

}  // namespace

template <>
struct Body<InitSnowballFightMessage> : SinceVersion1 {
  static void Fields(auto& io, auto& m) {
    io.Each(m.DropPoints, 13, [&](auto& point) { io(point.Team, point.DropPosition); });
    TeamPoints(io, m.TeamSpawnPoints);
    // A body below version 4 ends with the spawn points, and the three room fields of a newly made
    // message then stay 0.
    if (io.Version >= 4) RoomBytes(io, m);
  }
};

template <>
struct Body<InitEggWarsMessage> : SinceVersion1 {
  static void Fields(auto& io, auto& m) {
    io.Each(m.Distributors, DistributorData::SerializationSize, [&](auto& d) {
      io(d.Id, d.Tier, d.MaxTier, d.Position, d.Item, d.DecorId, d.DropPosition, d.StackCount, d.DropInterval,
         d.UpgradeCost);
    });
    TeamPoints(io, m.Eggs);
    io.Each(m.Goods, MinigameShopItem::SerializationSize, [&](auto& offer) {
      io(offer.ItemId, offer.DecorId, offer.PotionLvl, offer.StackCount, offer.CurrencyItemId, offer.CurrencyDecorId,
         offer.Price, offer.DecorDependsOnTeam);
    });
    TeamPoints(io, m.TeamSpawnPoints);
    io(m.ResurectTimeout);
    // The order of these two steps matters: a version 3 body ends after the type, and a version 4
    // body has the room bytes behind it.
    if (io.Version >= 3) io(m.MultiplayerType);
    if (io.Version >= 4) RoomBytes(io, m);
  }
};

template <>
struct Body<InitSpectatorMessage> : SinceVersion1 {
  static constexpr int FIRST_WRITTEN = 4;
  static void Fields(auto& io, auto& m) {
    RoomBytes(io, m);
    // A writer sends the position at any version, while a reader asks for it only from version 5
    // on. Read at version 4, SpawnPos is left as it was.
    if (!READS<decltype(io)> || io.Version >= 5) io(m.SpawnPos);
  }
};

template <>
struct Body<InitSkyWarsMessage> : SinceVersion1 {
  // With both limits at 5 there is no older layout to tell apart, so Fields has no branches.
  static constexpr int FIRST_WRITTEN = 5, FIRST_READ = 5;
  static void Fields(auto& io, auto& m) {
    io(m.MultiplayerType, m.ResurectTimeout);
    RoomBytes(io, m);
    TeamPoints(io, m.TeamSpawnPoints);
    io.Each(m.Chests, 13, [&](auto& entry) {
      io(entry.first);
      io.AsByte(entry.second);
    });
  }
};

template <>
struct Body<UpgradeDistributorMessage> : SinceVersion1 {
  static void Fields(auto& io, auto& m) {
    auto& d = m.Distributor;
    // Only these parts of the distributor travel. The rest of what is read keeps its defaults, so
    // the receiver has to find its own distributor by Position and update it, not replace it.
    io(m.UserId, d.Position, d.Tier, d.StackCount, d.DropInterval, d.UpgradeCost);
  }
};

template <>
struct Body<BrokenEggMessage> : SinceVersion1 {
  static void Fields(auto& io, auto& m) { io(m.KillingTeam, m.LosingTeam); }
};

template struct MessageOf<InitSnowballFightMessage>;
template struct MessageOf<InitEggWarsMessage>;
template struct MessageOf<InitSpectatorMessage>;
template struct MessageOf<InitSkyWarsMessage>;
template struct MessageOf<UpgradeDistributorMessage>;
template struct MessageOf<BrokenEggMessage>;

}  // namespace Qel::KitloCore
