/*
 * Turns a whole world into the bytes of its file and back. Serialize writes one layout, whatever
 * version the world came from; Deserialize reads the version first and skips a part, or returns
 * early, where an older layout lacks something. A part is found only by reading all that stands
 * before it, so both must go through the parts in the same order. Runs of plain fields share one
 * function for both directions, while counted parts have a writer and a reader that must be
 * changed together.
 */
#include "persistence/records/WorldSerializer.h"

#include <algorithm>

#include "helpers/values/Constants.h"
#include "kitlo/records/PlayerData.h"
#include "persistence/records/EntitySerializerExtensions.h"
#include "persistence/records/Lists.h"
#include "persistence/records/PlayerSerializer.h"
#include "shell/GameData.h"
#include "shell/records/DiffController.h"
#include "world/WorldBounds.h"

namespace Qel::Quarvo::WorldSerializer {

namespace {

constexpr uint32_t FLOWS = 0x574F4C46;  // marks the changes that liquids have not looked at

// --- Lists of plain fields that follow one another in the file; the same list reads and writes.

void Identity(auto& io, auto& w) { io(w.WorldId, w.WorldName, w.BiomeMapVersion); }

void SharedNumbers(auto& io, auto& s) { io(s.IsBenchmark, s.IsReviewed, s.SharingType, s.Likes, s.Downloads); }

void PlayedSoFar(auto& io, auto& w) {
  auto& weather = w.WeatherData;
  io(w.WorldType, w.IsNew, w.Size, w.LastTimePlayed, weather.WeatherType, weather.TimeWhenStartWeatherEvent);
  io(weather.TimeWhenEndWeatherEvent, weather.CreativeWeatherType);
}

// --- Parts with a count before them

// A count of one byte: what does not fit is left out.
template <class List, class F>
void WriteShort(ByteWriter& out, const List& list, F write) {
  // Of 300 entries the first 255 are written. A bare cast would store 44 as the count, and the
  // reader would lose its place.
  size_t left = std::min<size_t>(list.size(), 255);
  out.Write(uint8_t(left));
  for (auto entry = list.begin(); left > 0; --left, ++entry) write(*entry);
}

template <class F>
void ReadShort(ByteReader& in, F read) {
  // `read` gets no argument: it must itself take exactly one entry from the same reader.
  for (int left = in.Read<uint8_t>(); left > 0; --left) read();
}

void WritePortal(ByteWriter& out, const PortalData& portal) {
  out(portal.Position, portal.IsDirectionX, int32_t(portal.DimensionType), portal.PlayerPosition);
  out.Write(int32_t(portal.Corners.size()));
  for (const Vector3i& corner : portal.Corners) out.Write(corner);
  out.Write(int32_t(portal.Entities.size()));
  for (const EntityData& entity : portal.Entities) EntitySerializerExtensions::SerializeEntity(out, entity);
}

PortalData ReadPortal(ByteReader& in, int version) {
  PortalData portal;
  in(portal.Position, portal.IsDirectionX);
  portal.DimensionType = DimensionType(in.Read<int32_t>());
  in(portal.PlayerPosition);
  for (size_t i = in.ReadCount(12); i > 0; --i) portal.Corners.push_back(in.Read<Vector3i>());
  // Older portals end with their corners; a count read here would come from the bytes of whatever
  // follows.
  if (version >= 10)
    portal.Entities =
        EntitySerializerExtensions::DeserializeEntities(in, in.ReadCount(EntitySerializerExtensions::SMALLEST_FRAME));
  return portal;
}

// The record of a placed blueprint does not tell its length: only its fields lead to its end.
std::vector<uint8_t> ReadBlueprint(ByteReader& in) {
  // This copy stays at the start while `in` walks to the end. What the two have left tells the
  // length: 500 against 440 makes 60 bytes.
  ByteReader record = in;
  // A count of 10 with entries of 9 bytes skips 90 bytes after the count.
  auto skipList = [&](size_t entry) { in.Skip(in.ReadCount(entry) * entry); };
  const auto version = in.Read<int16_t>();
  skipList(1);                                              // its id
  in.Skip(4);                                               // dimension
  skipList(9), skipList(13), skipList(12);                  // kinds of blocks, their places, the basement
  in.Skip(4);                                               // blocks at first
  skipList(1), skipList(1);                                 // name, shared id
  in.Skip(12 + 4 + 1);                                      // place, size, direction
  // The version is tested first, as records below 2 lack this number. Where it is 0 or less, no
  // packed bytes follow.
  if (version >= 2 && in.Read<int32_t>() > 0) skipList(1);  // its blocks, packed
  const auto bytes = record.ReadBytes(record.Left() - in.Left());
  return {bytes.begin(), bytes.end()};
}

// Placed blueprints of a record that is not newer than the present ones do not replace these.
void ReadBlueprints(ByteReader& in, GameData& game) {
  const auto updated = in.Read<int64_t>();
  // Read even when the result is dropped, so that `in` gets past the list. 51 bytes are a record
  // of version 1 with empty lists: 2 for the version, 24 for six counts, 4 and 4 for dimension and
  // blocks, 17 for place, size and direction.
  auto read = ReadList(in, 51, ReadBlueprint);
  if (updated > game.BlueprintsLastUpdated || game.WaitingBlueprints.empty()) game.WaitingBlueprints = std::move(read);
  game.BlueprintsLastUpdated = updated;
}

void WriteMinigame(ByteWriter& out, const WorldData& w) {
  out(w.MultiplayerType, w.LoadWholeWorld);
  // Serves maps of both kinds: team and place, or, for chests, place and rarity.
  auto team = [&](const auto& entry) { out(entry.first, entry.second); };
  WriteShort(out, w.TeamSpawnPoints, team);
  WriteShort(out, w.DropPoints, [&](const DropPointData& drop) { out(drop.Team, drop.DropPosition); });
  WriteShort(out, w.TeamSacredObjectPoints, team);
  WriteShort(out, w.Distributors,
             [&](const DistributorData& d) { out(uint8_t(d.Id), d.Tier, d.Position, d.DropPosition); });
  WriteShort(out, w.Traders, [&](const TraderData& trader) { out(uint8_t(trader.Id), trader.Team, trader.Position); });
  WriteShort(out, w.Chests, team);
}

void ReadMinigame(ByteReader& in, WorldData& w, int version) {
  in(w.MultiplayerType, w.LoadWholeWorld);
  auto readTeams = [&](std::map<Team, Vector3i>& teams) {
    ReadShort(in, [&] {
      // Needs a variable: in `teams[Read()] = Read()` the right side runs first, and the place
      // would be read before the team. A team that comes twice keeps its later place.
      const Team team = in.Read<Team>();
      teams[team] = in.Read<Vector3i>();
    });
  };
  readTeams(w.TeamSpawnPoints);
  ReadShort(in, [&] {
    DropPointData drop;
    in(drop.Team, drop.DropPosition);
    w.DropPoints.push_back(drop);
  });
  readTeams(w.TeamSacredObjectPoints);
  ReadShort(in, [&] {
    DistributorData distributor;
    distributor.Id = EntityId(in.Read<uint8_t>());
    in(distributor.Tier, distributor.Position, distributor.DropPosition);
    w.Distributors.push_back(std::move(distributor));
  });
  ReadShort(in, [&] {
    TraderData trader;
    trader.Id = EntityId(in.Read<uint8_t>());
    in(trader.Team, trader.Position);
    w.Traders.push_back(trader);
  });
  // Chests stand at the end of this part, so older files are done here.
  if (version < 12) return;
  ReadShort(in, [&] {
    const auto place = in.Read<Vector3i>();
    w.Chests[place] = in.Read<ChestRarity>();
  });
}

SharedWorldSortType RenewSharingType(SharedWorldSortType old) {  // of files below version 8
  // Must run only once on a value: 1 becomes 0, and a second time 0 would become -1.
  switch (int(old)) {
    case 0:
      return SharedWorldSortType(-1);
    case 1:
      return SharedWorldSortType(0);
    case 2:
      return SharedWorldSortType(4);
    default:
      return old;
  }
}

// They stand behind everything else, and only where there are some.
void WriteFlows(ByteWriter& out, const std::vector<WaitingFlow>& flows) {
  if (flows.empty()) return;
  out.Write(FLOWS);
  WriteList(out, flows, [](ByteWriter& to, const WaitingFlow& flow) {
    to(int32_t(flow.Liquid), int32_t(flow.Dimension));
    DiffController::WriteDiff(to, {.WorldPos = flow.Place, .Block = flow.OldBlock});
  });
}

void ReadFlows(ByteReader& in, GameData& game) {
  // The size is tested first, as a file without flows may end here. Without the mark the list
  // stays as it is.
  if (in.Left() < sizeof(FLOWS) || in.Read<uint32_t>() != FLOWS) return;
  game.Diffs->Flows = ReadList(in, 8 + DiffController::DIFF_SIZE, [](ByteReader& from) {
    WaitingFlow flow{.Liquid = ItemId(from.Read<int32_t>()), .Dimension = DimensionType(from.Read<int32_t>())};
    const ChunkDiff change = DiffController::ReadDiff(from);
    flow.Place = change.WorldPos;
    flow.OldBlock = change.Block;
    return flow;
  });
  // ~127 keeps the bits above the lowest seven, so heights 0 to 127 give 0 and stay, while 128 and
  // -1 are dropped.
  std::erase_if(game.Diffs->Flows,
                [](const WaitingFlow& flow) { return !WorldBounds::Contain(flow.Place) || flow.Place.y & ~127; });
}

}  // namespace

std::vector<uint8_t> Serialize(GameData& game) {
  WorldData& w = game.WorldData;
  const ClientSharedWorldInfo& shared = w.SharedInfo;
  // The version must not lag behind the layout written below: with 7 left in place, Deserialize
  // would convert the sharing type again and stop after the tile entities. A higher number is
  // kept.
  w.DataVersion = std::max(w.DataVersion, DATA_VERSION);

  ByteWriter out(16384);
  out.Write(w.DataVersion);
  Identity(out, w);
  // Deserialize skips the zero byte between version map and spawn.
  out(uint8_t(0), w.WorldSpawnPosition, w.Time);
  // Fetched once, so that the count and the loop go by the same list.
  const GameData::PlayerList players = game.GetPlayers();
  out.Write(int32_t(players.size()));
  for (const auto& player : players) PlayerSerializer::Serialize(out, *player);
  out(w.RandomSeed, w.AlwaysDay, w.GameType, shared.UniqeId);
  SharedNumbers(out, shared);
  PlayedSoFar(out, w);
  out.Write(int32_t(w.Portals.size()));
  for (const PortalData& portal : w.Portals) WritePortal(out, portal);
  // A world now in creative mode is saved as having been so, even if the flag in `w` is not set.
  out(w.LevelDifficulty, w.IconDigest, w.WasCreative || w.GameType == GameType::Creative, w.ChangedBlocksCount);
  out.Write(game.BlueprintsLastUpdated);
  // The raw bytes go out without a length; ReadBlueprint finds where each record ends.
  WriteList(out, game.WaitingBlueprints, [](ByteWriter& to, const auto& record) { to.WriteBytes(record); });

  out(game.Peer2PeerId, int32_t(game.IsPeer2PeerClient), int32_t(game.IsPeer2PeerEnabled));
  game.Diffs->Serialize(out);
  WriteMinigame(out, w);
  game.Diffs->SerializeTileEntities(out);
  out(shared.Url, w.LastAnimalsSpawnPerion, shared.ServerVersion, w.GeneratorVersion);
  KitloCore::GeneratorData::Serialize(w.GeneratorData, out);
  WriteMarkers(out, w);
  WriteFlows(out, game.Diffs->Flows);
  return out.Take();
}

void WriteMarkers(ByteWriter& out, const WorldData& w) {
  out.Write(int32_t(w.Markers.size()));
  for (const auto& [dimension, markers] : w.Markers) {
    out(int32_t(dimension), int32_t(markers.size()));
    for (const auto& marker : markers) marker->Serialize(out);
  }
}

void ReadMarkers(ByteReader& in, WorldData& w) {
  // A count of 0 or less reads nothing. A group replaces the markers its dimension had.
  for (int32_t groups = in.Read<int32_t>(); groups > 0; --groups) {
    const auto dimension = in.Read<int32_t>();
    WorldData::MarkerList markers;
    for (size_t i = in.ReadCount(36); i > 0; --i)
      markers.push_back(std::make_shared<PositionMarker>(PositionMarker::Deserialize(in)));
    w.Markers[dimension] = std::move(markers);
  }
}

void Deserialize(std::span<const uint8_t> bytes, GameData& game) {
  ByteReader in(bytes);
  WorldData& w = game.WorldData;
  ClientSharedWorldInfo& shared = w.SharedInfo;
  in(w.DataVersion);
  const int version = w.DataVersion;
  Identity(in, w);
  in.Skip(1);
  in(w.WorldSpawnPosition, w.Time);
  // A spawn out of bounds is moved to x 8, z 8 at the greatest height, and loading goes on.
  if (!WorldBounds::Contain(w.WorldSpawnPosition)) w.WorldSpawnPosition = {8, Constants::MAX_AVAILABLE_HEIGHT, 8};
  for (size_t i = in.ReadCount(PlayerSerializer::SMALLEST); i > 0; --i)
    game.SetPlayerData(std::make_shared<PlayerData>(PlayerSerializer::Deserialize(in)));
  in(w.RandomSeed, w.AlwaysDay, w.GameType, shared.UniqeId);
  // Not taken from the file; the test for downloads that end early relies on it.
  if (shared.IsShared()) shared.IsDownloaded = true;
  SharedNumbers(in, shared);
  if (version < 8) shared.SharingType = RenewSharingType(shared.SharingType);
  PlayedSoFar(in, w);
  for (size_t i = in.ReadCount(45); i > 0; --i) w.Portals.push_back(ReadPortal(in, version));
  in(w.LevelDifficulty, w.IconDigest, w.WasCreative, w.ChangedBlocksCount);
  ReadBlueprints(in, game);

  // Returning early leaves the fields of later parts as they were. A file of version 8, for one,
  // is read up to the tile entities.
  if (version < 4 || (shared.IsDownloaded && in.Left() == 0)) return;  // downloads may end here
  in(game.Peer2PeerId);
  // Only 1 means true; other numbers give false.
  game.IsPeer2PeerClient = in.Read<int32_t>() == 1;
  game.IsPeer2PeerEnabled = in.Read<int32_t>() == 1;
  game.Diffs->Deserialize(in);
  if (version < 5) return;
  ReadMinigame(in, w, version);
  if (version < 6) return;
  game.Diffs->DeserializeTileEntities(in);
  if (version < 9) return;
  // An empty address does not replace the one already there.
  if (std::string url = in.Read<std::string>(); !url.empty()) shared.Url = std::move(url);
  in(w.LastAnimalsSpawnPerion, shared.ServerVersion, w.GeneratorVersion);
  KitloCore::GeneratorData::Deserialize(in, w.GeneratorData);
  if (version < 11) return;
  ReadMarkers(in, w);
  // Comes last because it may find nothing: a part behind it would have its first four bytes taken
  // for the mark.
  ReadFlows(in, game);
}

}  // namespace Qel::Quarvo::WorldSerializer
