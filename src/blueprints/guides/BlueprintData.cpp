/*
 * Keeps the state of a building that is filled block by block: a cell is free, missing or built,
 * and the counts by kind follow the missing cells. Use and Revert move single cells between these
 * states, while CountAnew takes them all from the world again. Serialize and the reading
 * constructor share one record layout and must change together. The guide works from its own copy
 * of the turned blocks, and a guide from a record looks for its original plan only on demand.
 */
#include "blueprints/guides/BlueprintData.h"

#include <algorithm>
#include <cstring>
#include <numeric>
#include <optional>
#include <utility>

#include "blueprints/files/BlueprintHelper.h"
#include "blueprints/files/BlueprintSerializationExtentions.h"
#include "blueprints/model/BlueprintWorldExtention.h"
#include "blueprints/model/BoxCells.h"
#include "core/DebugQel.h"
#include "core/jobs/ThreadProcessor.h"
#include "helpers/paths/PathHelper.h"
#include "native/BlockDatas.h"
#include "persistence/columns/BlocksSerializerExtensions.h"
#include "shell/IServiceLocator.h"
#include "shell/localization/FillText.h"
#include "world/Chunk.h"
#include "world/EvolvedBlocks.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

// Records below version 2 end after the direction, without the blocks of the plan.
constexpr int16_t RECORD_VERSION = 2;
// Of the 55 bytes, 43 are plain numbers of the record, and the rest goes with its three texts.
constexpr size_t FIXED_SIZE = 55, PLACE_SIZE = 12, CELL_SIZE = PLACE_SIZE + 1;  // bytes of the record
constexpr uint8_t IS_MISSING = 1;
// The edges of the box take 8 bits each, so bits 24 and 25 are the first free ones.
constexpr int32_t IS_BOUGHT = 1 << 24, IS_STALE = 1 << 25;  // bits of the number that holds the size
constexpr size_t MOST_CONTENTS = 1 << 20;  // most room for saved contents of chests and such, in blocks

// The kind of block that a player must place for this one; none if there is nothing to place.
std::optional<RichItemId> KindOf(BlockData block) {
  // The state is cleared so that blocks which differ only in it count as the same kind.
  block.SetStateData(0);
  if (block.ItemId() == ItemId::Air || CorrectBlockData(block)) return {};
  return RichItemId(block);
}

void LogGuide(std::string_view text, std::initializer_list<TextValue> values) {
  if (Core::DebugQel::CanPrint()) Core::DebugQel::Log(FillText(text, values));
}

int32_t Sum(const BlockCounts& blocks) {
  return std::accumulate(blocks.begin(), blocks.end(), 0, [](int sum, const auto& kind) { return sum + kind.second; });
}

}  // namespace

// All cells start as Free. Their number comes from _blueprintBlocks, so that member must stay
// declared before _cells.
BlueprintData::BlueprintData(IServiceLocator& container, KitloCore::Guid guid, const BlueprintInfo& built)
    : Guid(guid),
      DimType(built.Dimension),
      Pos(built.Placement.EntityPos),
      Size(built.Placement.EntitySize),
      Name(PathHelper::GetPureName(built.Blueprint->Name())),
      Uid(built.Blueprint->Uid()),
      _container(container),
      _direction(built.Direction),
      _blueprintBlocks(built.Placement.Blocks),
      _additionalData(built.Blueprint->AdditionalData),
      _cells(_blueprintBlocks.size()),
      _basementPositions(built.BasementPositions),
      _plan(built.Blueprint) {
  // The ghosts must already stand in the world, because they are counted there and not in the
  // plan.
  ImportBlocks(built.Positions);
  _initialBlockCount = _totalBlockCount;
}

// The job's last step writes into this guide, so it must not run once the guide is gone.
BlueprintData::~BlueprintData() { _seeking.Cancel(); }

// --- The record

void BlueprintData::Serialize(KitloCore::ByteWriter& out) const {
  const std::string guid = Guid.ToString();
  LogGuide("serialize guid={0}, guidSize={1}", {guid, guid.size()});
  out(RECORD_VERSION, guid, int32_t(DimType), int32_t(_blocks.size()));
  for (const auto& [kind, count] : _blocks) BlueprintBlockData{kind, count}.Serialize(out);
  // Only cells that the plan uses are written, as a place in the world and a state. The count must
  // follow the same condition as the loop below.
  out.Write(int32_t(std::ranges::count_if(_cells, [](Cell cell) { return cell != Cell::Free; })));
  for (size_t i = 0; i < _cells.size(); ++i)
    if (_cells[i] != Cell::Free) out(PlaceOf(i), _cells[i] == Cell::Missing ? IS_MISSING : uint8_t(0));
  out.Write(int32_t(_basementPositions.size()));
  for (Vector3i place : _basementPositions) out.Write(place);
  // A bought guide of size (5, 3, 7) gives 327680 + 768 + 7 + 16777216 = 17105671. An edge above
  // 255 would spill into its neighbour's bits.
  const int32_t size = Size.x << 16 | Size.y << 8 | Size.z | (IsBought ? IS_BOUGHT : 0) | (IsStale ? IS_STALE : 0);
  // The total of missing blocks is not written, since the reader adds it up from the kinds.
  out(_initialBlockCount, Name, Uid, Pos, size, _direction);
  const std::vector<BlockData> blocks = BlocksToSave();
  out.Write(int32_t(blocks.size()));
  const size_t start = out.Size();
  if (!blocks.empty()) BlocksSerializerExtensions::SerializeBlocks(out, std::span(blocks));
  LogGuide("BlueprintData.Serialize(): BlueprintBlocks bytes: {0}, blocks: {1}", {out.Size() - start, blocks.size()});
}

// The contents of blocks stand behind the blocks, after their length, as if they were more blocks. Versions that do not
// know them only look at the blocks of the box.
std::vector<BlockData> BlueprintData::BlocksToSave() const {
  constexpr size_t SIZE = sizeof(BlockData);
  std::vector<BlockData> blocks = _blueprintBlocks;
  // One block holds the length and the others the bytes, rounded up. With blocks of 8 bytes, 10
  // bytes of contents take 1 + 2 = 3 blocks.
  const size_t length = _additionalData.size(), added = 1 + (length + SIZE - 1) / SIZE;
  // The reader finds the contents behind the last cell, so they cannot stand without blocks. Too
  // many are left out, because the reader would refuse the whole record.
  if (blocks.empty() || length == 0 || added > MOST_CONTENTS) return blocks;
  blocks.resize(blocks.size() + added);
  // Taken only after the resize, which may move the blocks.
  std::byte* behind = std::as_writable_bytes(std::span(blocks).last(added)).data();
  std::memcpy(behind, &length, SIZE);
  std::memcpy(behind + SIZE, _additionalData.data(), length);
  return blocks;
}

void BlueprintData::TakeSavedBlocks(std::vector<BlockData> blocks) {
  constexpr size_t SIZE = sizeof(BlockData);
  // The cells must have their final number by now, since it marks where the blocks end and the
  // contents begin.
  if (blocks.size() > _cells.size()) {
    const auto behind = std::as_bytes(std::span(blocks).subspan(_cells.size()));
    size_t length = 0;
    std::memcpy(&length, behind.data(), SIZE);
    // At least one block stands behind the box here, so the subtraction does not go below zero.
    if (length > behind.size() - SIZE) throw KitloCore::RecordError("A guide lacks contents of its blocks");
    const auto* first = reinterpret_cast<const uint8_t*>(behind.data() + SIZE);
    // Copied before the resize below cuts off the blocks that hold these bytes.
    _additionalData.assign(first, first + length);
    blocks.resize(_cells.size());
  }
  _blueprintBlocks = std::move(blocks);
  BlueprintSerializationExtentions::Clean(_blueprintBlocks);
}

size_t BlueprintData::GetSerializedSize() const {
  const auto cells = size_t(std::ranges::count_if(_cells, [](Cell cell) { return cell != Cell::Free; }));
  // The terms follow what Serialize writes, so a new field there needs its bytes here too.
  return FIXED_SIZE + Guid.ToString().size() + Name.size() + Uid.size() + BlueprintBlockData::SIZE * _blocks.size() +
         CELL_SIZE * cells + PLACE_SIZE * _basementPositions.size() + sizeof(BlockData) * BlocksToSave().size();
}

BlueprintData::BlueprintData(IServiceLocator& container, KitloCore::ByteReader& in) : _container(container) {
  const bool hasBlocks = in.Read<int16_t>() >= RECORD_VERSION;
  const auto guid = in.Read<std::string>();
  LogGuide("guid={0}, guidSize={1}", {guid, guid.size()});
  if (!KitloCore::Guid::TryParse(guid, Guid)) throw KitloCore::RecordError("A guide without an id");
  DimType = DimensionType(in.Read<int32_t>());
  for (size_t left = in.ReadCount(BlueprintBlockData::SIZE); left > 0; --left) {
    const auto [kind, count] = BlueprintBlockData::Deserialize(in);
    // Kinds with a count of 0 or less are dropped, because an entry in _blocks stands for at least
    // one missing block.
    if (count > 0 && !_blocks.emplace(kind, count).second) throw KitloCore::RecordError("A kind of blocks comes twice");
  }
  // Put aside for now: a place becomes an index only with Pos and Size, which come later in the
  // record.
  std::vector<std::pair<Vector3i, Cell>> places(in.ReadCount(CELL_SIZE));
  for (auto& [place, cell] : places) {
    place = in.Read<Vector3i>();
    cell = in.Read<uint8_t>() == IS_MISSING ? Cell::Missing : Cell::Built;
  }
  _basementPositions.resize(in.ReadCount(PLACE_SIZE));
  for (Vector3i& place : _basementPositions) place = in.Read<Vector3i>();
  in(_initialBlockCount, Name, Uid, Pos);
  const auto size = in.Read<int32_t>();
  // 17105671 gives (5, 3, 7) again, as the mask of 255 cuts the two flags off the first edge.
  Size = {size >> 16 & 255, size >> 8 & 255, size & 255};
  IsBought = size & IS_BOUGHT;
  IsStale = size & IS_STALE;
  BlueprintSerializationExtentions::CheckSize(Size);
  // The mask keeps any stored byte within the four directions.
  _direction = Blueprint::Rotation(in.Read<uint8_t>() & 3);
  _cells.resize(size_t(Size.x) * size_t(Size.y) * size_t(Size.z));
  for (const auto& [place, cell] : places) {
    // IndexOf does not check its place, so one outside the box must be stopped before it.
    if (!QueryBlueprintInRange(place)) throw KitloCore::RecordError("A guide reaches out of its box");
    if (std::exchange(_cells[IndexOf(place)], cell) != Cell::Free)
      throw KitloCore::RecordError("A cell of a guide comes twice");
  }
  if (const uint32_t count = hasBlocks ? in.Read<uint32_t>() : 0; count != 0) {
    // There must be a block for every cell. More are allowed only as room for contents.
    if (count < _cells.size() || count > _cells.size() + MOST_CONTENTS)
      throw KitloCore::RecordError("A guide does not fill its box");
    std::vector<BlockData> blocks(count);
    const size_t start = in.Position();
    BlocksSerializerExtensions::DeserializeBlocks(in, std::span(blocks));
    LogGuide("BlueprintData.Deserialize(): BlueprintBlocks bytes: {0}, blocks: {1}", {in.Position() - start, count});
    TakeSavedBlocks(std::move(blocks));
  }
  // The missing blocks cannot outnumber the initial ones: a sum of 12 with an initial count of 10
  // becomes 10. The inner max keeps the bounds in order if the initial count is negative.
  _totalBlockCount = std::clamp(Sum(_blocks), 0, std::max(_initialBlockCount, 0));
}

// --- The plan

bool BlueprintData::IsLocal() const {
  // A local plan has a guid as its id, or none at all. The parsed guid itself is not needed.
  KitloCore::Guid guid;
  return Uid.empty() || KitloCore::Guid::TryParse(Uid, guid);
}

BlueprintPtr BlueprintData::GetBlueprint() {
  using namespace BlueprintHelper;
  // The flag is set by the first search, so a plan that was not found is not looked for again.
  // Later calls still return one that SeekBlueprint has brought since.
  if (_plan || std::exchange(_isPlanSought, true)) return _plan;
  if (!IsLocal()) {
    _plan = GetCachedBlueprintById(Uid);
    if (!_plan && BlueprintExists(Uid)) _plan = LoadBlueprint(PathHelper::BlueprintPath(Uid), true, false);
    return _plan;
  }
  return _plan = GetLocalBlueprintById(Uid);
}

void BlueprintData::SeekBlueprint() {
  if (!IsLocal() || BlueprintHelper::BlueprintExists(Uid)) return;
  // The worker gets copies of the id and the name and does not touch the guide. It tries the id
  // first and the name second.
  _seeking = Core::ThreadProcessor::Instance().Compute(
      Core::WorkClass::Near,
      [uid = Uid, name = Name] {
        const BlueprintPtr ofGame = BlueprintHelper::GetLocalBlueprintById(uid);
        return ofGame ? ofGame : BlueprintHelper::GetLocalBlueprintByName(name);
      },
      [this](BlueprintPtr plan) { _plan = std::move(plan); });
}

std::string BlueprintData::BpCategory() {
  if (IsLocal()) return "Local";
  const BlueprintPtr plan = GetBlueprint();
  return plan ? plan->SharedInfo.Category : "";
}

std::string BlueprintData::BpCategoryIndex() {
  const BlueprintPtr plan = GetBlueprint();
  return plan ? plan->SharedInfo.CategorySortingIndex : "";
}

bool BlueprintData::Free() {
  if (IsLocal()) return true;
  const BlueprintPtr plan = GetBlueprint();
  // A plan of the catalogue that cannot be found counts as not free.
  return plan && plan->SharedInfo.IsFree();
}

IBlueprintShow::Building BlueprintData::ToShow() const {
  return {Guid, _plan, Name, DimType, {Pos, Size, _blueprintBlocks}};
}

BlueprintPtr BlueprintData::ToPlan() {
  const BlueprintPtr known = GetBlueprint();
  // A copy, because the known plan is shared and must keep its own size and blocks.
  auto plan = known ? std::make_shared<Blueprint>(*known) : std::make_shared<Blueprint>();
  if (!known) {
    plan->SetName(Name);
    plan->LocalId = Uid;
  }
  plan->Size = Size;
  plan->Items = _blueprintBlocks;
  // The contents fit the blocks as they were before turning, but Items are turned here.
  plan->AdditionalData.clear();
  return plan;
}

BlockData BlueprintData::GetBluprintBlock(Vector3i worldPos) const {
  // Records without blocks give air everywhere, so Revert cannot bring back ghosts for them.
  return QueryBlueprintInRange(worldPos) && !_blueprintBlocks.empty() ? _blueprintBlocks[IndexOf(worldPos)]
                                                                      : BlockDatas::AirBlock;
}

// --- Cells

bool BlueprintData::QueryBlueprintInRange(Vector3i worldPos) const {
  // Once Removing is set, every place counts as outside, and with it At, QueryPos and Use find
  // nothing.
  return !Removing && PosInRangeOfBlueprint(worldPos);
}
bool BlueprintData::PosInRangeOfBlueprint(Vector3i worldPos) const {
  const Vector3i p = worldPos - Pos;
  return p.x >= 0 && p.y >= 0 && p.z >= 0 && p.x < Size.x && p.y < Size.y && p.z < Size.z;
}

float BlueprintData::DistanceTo(Vector3i worldPos) const {
  // The last cell inside the box. With Pos.x 10 and Size.x 5 it is 14, so a place at x 17 is 3
  // away.
  const Vector3i end = Pos + Size - Vector3i(1, 1, 1);
  const Vector3i nearest(std::clamp(worldPos.x, Pos.x, end.x), std::clamp(worldPos.y, Pos.y, end.y),
                         std::clamp(worldPos.z, Pos.z, end.z));
  return (worldPos - nearest).magnitude();
}

Vector3i BlueprintData::PlaceOf(size_t index) const {
  // The reverse of IndexOf. In a box of size (4, 3, 5), index 33 is row 6 and z 3, and row 6 is x
  // 2 and y 1. IndexOf gives 3 + 5 * (2 + 4 * 1) = 33 again.
  const int row = int(index) / Size.z;
  return Pos + Vector3i(row % Size.x, row / Size.x, int(index) % Size.z);
}

bool BlueprintData::IsLoaded() const { return Quarvo::IsLoaded(*_container.World(), DimType, Pos, Size); }

bool BlueprintData::HoldsBlocks() const {
  // Land that is not loaded counts as holding blocks, whatever the loop finds in the rest.
  bool holds = !IsLoaded();
  ForEachCell(*_container.World(), DimType, Pos, Size, [&holds](const BlockDataPosition& place, size_t) {
    const BlockData block = place.BlockData();
    holds = holds || (!block.IsBlueprint() && block.InnerItemId() != ItemId::Air);
  });
  return holds;
}

CountBlocksData BlueprintData::CountBlocks() const {
  return {.Name = Name,
          .BpId = Uid,
          .InitialBlockCount = _initialBlockCount,
          .Count = _totalBlockCount,
          .Blocks = _blocks,
          .BuildAll = BuildAll};
}

void BlueprintData::ImportBlocks(const std::vector<Vector3i>& ghosts) {
  // The places must lie in the box, as IndexOf does not check them.
  for (Vector3i place : ghosts) _cells[IndexOf(place)] = Cell::Missing;
  CorrectBlueprintData();
}

void BlueprintData::CorrectBlueprintData() {
  _blocks.clear();
  _totalBlockCount = 0;
  // Without cells the box is empty, so the index below has nothing to go wrong on.
  ForEachCell(*_container.World(), DimType, Pos, _cells.empty() ? Vector3i() : Size,
              [&](const BlockDataPosition& place, size_t index) {
                if (_cells[index] != Cell::Missing) return;
                // A missing cell may have nothing to place, and then adds nothing to the counts.
                if (const auto kind = KindOf(place.BlockData())) Count(*kind, 1);
              });
}

void BlueprintData::Count(RichItemId kind, int difference) {
  _totalBlockCount += difference;
  // The entry goes when it reaches 0, so that Use can take its presence to mean that a block of
  // this kind is missing.
  if ((_blocks[kind] += difference) <= 0) _blocks.erase(kind);
}

bool BlueprintData::Use(RichItemId kind, Vector3i worldPos) {
  if (!QueryPos(worldPos) || !_blocks.contains(kind)) return false;
  _cells[IndexOf(worldPos)] = Cell::Built;
  Count(kind, -1);
  std::erase(_waitList, worldPos);
  // This is also raised for a block that was not on the list, if the list is empty.
  if (_waitList.empty()) RemovedFromWaitlist.Raise(Dimensions());
  return true;
}

bool BlueprintData::Revert(EvolvedBlocks& updated, Vector3i worldPos) {
  const BlockDataPosition place = _container.World()->GetBlockDataPosition(DimType, worldPos);
  const auto kind = KindOf(GetBluprintBlock(worldPos));
  // Only an empty place in a loaded chunk gets its ghost back, and only if the plan has something
  // to place there. That also proves the place to be in the box, which the indexes below rely on.
  if (!place.Chunk || place.BlockData().InnerItemId() != ItemId::Air || !kind) return false;
  BlockData ghost = GetBluprintBlock(worldPos);
  ghost.SetIsBlueprint(true);
  ghost.SetIsVisible(true);
  const BlockData old = place.SetBlock(ghost, true, false, true);
  IWorld::AddUpdatedBlock(updated, *place.Chunk, worldPos, old, ghost);
  std::vector<bool> visited(_cells.size());
  // Looked at after the ghost is set, because it may itself be loose and have to be hidden.
  const CheckVisibiliryStats hidden = CheckVisibility(worldPos, visited, 0);
  LogGuide("BlueprintEntity.CheckVisibility(): result: {0}", {hidden.ToString()});

  Cell& cell = _cells[IndexOf(worldPos)];
  // This cell is already among the missing ones and must not be counted twice.
  if (cell == Cell::Missing) return true;
  if (cell == Cell::Free) ++_initialBlockCount;  // a player stood there when the guide was laid
  cell = Cell::Missing;
  Count(*kind, 1);
  return true;
}

// Hides ghosts that have no real block beside or below them, here and in the cells around. The lowest layer always
// shows.
CheckVisibiliryStats BlueprintData::CheckVisibility(Vector3i worldPos, std::vector<bool>& visited, int depth) {
  // Limits the recursion: cells more than 8 steps from the first one are not visited.
  constexpr int FARTHEST = 8;
  const IWorld& world = *_container.World();
  const BlockDataPosition place = world.GetBlockDataPosition(DimType, worldPos);
  BlockData block = place.BlockData();
  CheckVisibiliryStats stats{.ModifiedBlocks = 0, .QueriedBlocks = 1, .MaxDepth = depth};
  const auto isNothing = [](BlockData b) { return b.IsBlueprint() || b.InnerItemId() == ItemId::Air; };
  // The walk goes on only through air and ghosts, and ends at real blocks and at the edge of
  // loaded land.
  if (!place.Chunk || !isNothing(block)) return stats;
  // Only visible ghosts get here. One that was hidden does not clear the marks of its neighbours a
  // second time, so the repeated visits come to an end.
  if (worldPos.y > Pos.y && block.IsVisibleBlueprint()) {
    stats.QueriedBlocks += 6;
    const bool isLoose = std::ranges::all_of(Vector3i::Directions6, [&](Vector3i side) {
      return side == Vector3i::Up || isNothing(world.GetBlock(DimType, worldPos + side));
    });
    if (isLoose) {
      block.SetIsVisible(false);
      place.SetBlock(block, true, false, true);
      ++stats.ModifiedBlocks;
      for (Vector3i side : Vector3i::Directions6)  // looked at again, now that this ghost is gone
        if (QueryBlueprintInRange(worldPos + side)) visited[IndexOf(worldPos + side)] = false;
    }
  }
  visited[IndexOf(worldPos)] = true;
  if (depth == FARTHEST) return stats;
  for (Vector3i side : Vector3i::Directions6) {
    const Vector3i next = worldPos + side;
    if (!QueryBlueprintInRange(next)) continue;
    ++stats.QueriedBlocks;
    if (!visited[IndexOf(next)]) stats.Add(CheckVisibility(next, visited, depth + 1));
  }
  return stats;
}

bool BlueprintData::TryRemoveBlockAtPos(Vector3i worldPos) {
  if (At(worldPos) == Cell::Built) {
    _cells[IndexOf(worldPos)] = Cell::Free;
    // The cell leaves the plan, so the initial count shrinks with it. The missing blocks stay as
    // they are, since this one was built.
    --_initialBlockCount;
    return true;
  }
  // The ground below the building has no cells. A place dropped here is no longer dug away by
  // RemoveAll.
  std::erase(_basementPositions, worldPos);
  return false;
}

void BlueprintData::RemoveAll(BlueprintBatch& batch) {
  const IWorld& world = *_container.World();
  const auto dig = [&](Vector3i place) {
    batch.Write(world.GetBlockDataPosition(DimType, place), BlockDatas::AirBlock);
  };
  // Free cells are left alone, so what others put into the gaps of the plan stays. The places must
  // be dug before the lists below are emptied.
  for (size_t i = 0; i < _cells.size(); ++i)
    if (_cells[i] != Cell::Free) dig(PlaceOf(i));
  std::ranges::for_each(_basementPositions, dig);
  Removing = true;
  _basementPositions.clear();
  _blocks.clear();
  _cells.assign(_cells.size(), Cell::Free);
}

BlueprintPtr BlueprintData::PlanWithContents() {
  if (_additionalData.empty()) return GetBlueprint();  // records of older versions lack them
  const Blueprint turned(_blueprintBlocks, {}, Size);
  // The blocks are stored as they stand in the world, so they are turned back by the opposite
  // rotation to fit the contents again.
  Blueprint::Placement plan = turned.CalcEntityTransformData({}, Blueprint::Back(_direction), false, false);
  return std::make_shared<Blueprint>(std::move(plan.Blocks), _additionalData, plan.EntitySize);
}

void BlueprintData::LayContents(const std::function<bool(Vector3i worldPos)>& isBuilt) {
  const BlueprintPtr plan = PlanWithContents();
  if (!plan) return;
  // Turning can shift the corner of the box. If a plan laid at zero gets its corner at (-3, 0, 0)
  // and Pos is (10, 64, 10), the start is (13, 64, 10).
  const Vector3i start = Pos - plan->CalcEntityTransformData({}, _direction, false, true).EntityPos;
  BlueprintWorldExtention::LayContents(_container, *plan, DimType, start, _direction, isBuilt);
}

void BlueprintData::CountAnew(EvolvedBlocks& updated) {
  std::vector<Vector3i> gone;
  for (size_t i = 0; i < _cells.size(); ++i) {
    if (_cells[i] == Cell::Free) continue;
    const BlockData block = _container.World()->GetBlock(DimType, PlaceOf(i));
    // Whatever is not a ghost counts as built for now, even air.
    _cells[i] = block.IsBlueprint() ? Cell::Missing : Cell::Built;
    if (block.InnerItemId() == ItemId::Air) gone.push_back(PlaceOf(i));
  }
  CorrectBlueprintData();
  // The recount above left these cells out because they were marked as built. Revert sets their
  // ghosts and adds them to the missing ones.
  for (Vector3i place : gone) Revert(updated, place);
  ++Version;
}

}  // namespace Qel::Quarvo
