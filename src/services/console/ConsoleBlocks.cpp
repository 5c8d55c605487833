// The commands that change blocks, and the names of blocks.
#include <algorithm>
#include <array>
#include <ranges>

#include "blocks/Block.h"
#include "blocks/BlockSet.h"
#include "blocks/Is.h"
#include "blueprints/model/Bystanders.h"
#include "building/shapes/ShapeBuilderExtensions.h"
#include "core/jobs/ThreadProcessor.h"
#include "services/console/ConsoleController.h"
#include "services/console/ConsoleWords.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/UIElement.h"
#include "shell/ports/IPlayerController.h"
#include "world/AABBRaycastResult.h"
#include "world/Chunk.h"
#include "world/EvolvedBlocks.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using KitloCore::Direction;
using std::string;
using std::string_view;

// The box of one /fill, with all that RunFill needs to know about the command. It is copied into a
// task that runs after Fill has returned, so it holds values and nothing that points into the
// typed line.
struct ConsoleController::FillJob {
  enum class Mode { Destroy, Outline, Hollow };

  DimensionType Dimension;
  Vector3i From, To;  // both corners belong to the box; From is the lower one on each axis
  BlockData Wanted;
  Mode How;

  // True for a cell on one of the six faces. In a box from (0, 0, 0) to (2, 2, 2) only (1, 1, 1)
  // is inside; a box that is one or two blocks thick on an axis is all border.
  bool IsBorder(Vector3i p) const {
    return p.x == From.x || p.x == To.x || p.y == From.y || p.y == To.y || p.z == From.z || p.z == To.z;
  }

  // Heights are cut to 1 to 126, and cells without a chunk are left out, so the result can be
  // empty. Height is the outer loop because RunFill counts on the order: it places from below and,
  // going backwards, removes from above.
  std::vector<BlockDataPosition> Cells(const IWorld& world) const {  // those that are loaded, the lowest first
    constexpr int LOWEST = 1, HIGHEST = 126;
    std::vector<BlockDataPosition> cells;
    for (int y = std::max(From.y, LOWEST); y <= std::min(To.y, HIGHEST); ++y)
      for (int x = From.x; x <= To.x; ++x)
        for (int z = From.z; z <= To.z; ++z)
          if (const BlockDataPosition place = world.GetBlockDataPosition(Dimension, {x, y, z}); place.Chunk)
            cells.push_back(place);
    return cells;
  }
};

// --- Names

// Blocks that commands cannot name: parts of other blocks, and blocks that only the game places.
static bool RemoveInternalItems(ItemId id) {
  using enum KitloCore::ItemId;
  return Is::OneOf<Bed, Piston_Head, Burning_Furnace, Wooden_door, Wall_Sign, Iron_Door, Glowing_Redstone_Ore, Portal,
                   Furniture, GiftBox, Void, Mesh_Builder_Reserved, Piston_Extension>(id);
}

// Builds the list at the first call and keeps it, so the names stay in the language of that
// moment. Each block gets one entry for each different name of its variants. A nameless block gets
// a single empty name, which neither FindItem nor PrintHintItems ever matches, since both pass
// over empty words.
const std::vector<ConsoleController::NamedBlock>& ConsoleController::BlockNames() {
  // Some parts of circuits, and cake, have no name in commands: players place them by hand.
  constexpr auto hasName = [](int id) {
    constexpr int NAMELESS[] = {55, 73, 75, 76, 92, 93, 94, 123, 124, 149, 152};
    return std::ranges::find(NAMELESS, id) == std::end(NAMELESS);
  };
  if (!_itemsDictionary.empty()) return _itemsDictionary;
  for (ItemId id : KitloCore::ValuesOf<ItemId>()) {
    // Only ids below 256 are blocks here. Leaving the loop at the first higher one relies on the
    // ids coming in ascending order.
    if (int(id) >= 256) break;
    if (RemoveInternalItems(id)) continue;
    NamedBlock block{.Id = id, .Names = {}};
    for (int decor = 0; decor <= BlockSet::GetBlock(id, 0).MaxDecorId(); ++decor) {
      string name = hasName(int(id))
                        ? ToTypedName(_container->LocalizationController()->GetDescription(id, decor, true))
                        : string();
      // Variants that share a name are listed once, and the lowest decor id stands for them.
      if (std::ranges::find(block.Names, name, &BlockName::Name) == block.Names.end())
        block.Names.push_back({std::move(name), uint8_t(decor)});
    }
    _itemsDictionary.push_back(std::move(block));
  }
  return _itemsDictionary;
}

// Looks for an exact name first. If there is none, a word that is part of the remembered hint
// stands for that hint: with "stone" remembered, "sto" finds stone, unless a block is called
// "sto". When nothing fits, the refusal has been shown already, so callers just return false.
std::optional<BlockData> ConsoleController::FindItem(string_view name) {
  const bool isPartOfHint = !name.empty() && _firstHintItem.find(name) != string::npos;
  for (const string_view wanted : {name, isPartOfHint ? string_view(_firstHintItem) : string_view()}) {
    if (wanted.empty()) continue;
    for (const NamedBlock& block : BlockNames())
      for (const BlockName& known : block.Names)
        if (known.Name == wanted) return BlockData(block.Id, known.DecorId);
  }
  Refuse(UIElement::WrongCommand);
  return {};
}

// --- Numbers and coordinates

std::optional<int64_t> ConsoleController::TryGetLongValue(string_view word, UIElement message) {
  const std::optional<int64_t> number = ReadWhole<int64_t>(word);
  if (!number) Refuse(message);
  return number;
}

// Reads a plain number or, where allowed, an offset from the player. With the player at x = 10,
// the sign with 5 gives 15 and the sign alone gives 10. Any other word is refused here, so callers
// show no message of their own.
std::optional<int> ConsoleController::TryGetIntValue(string_view word, UIElement message, bool relativeAllowed,
                                                     Coordinates coordinate) {
  if (const std::optional<int> number = ReadWhole<int>(word)) return number;
  string digits(word);
  const bool isRelative = std::erase(digits, SIGN_FOR_COORDINATE) > 0 && relativeAllowed;
  // A lone sign leaves no digits and counts as offset 0.
  const std::optional<int> offset = digits.empty() && word.size() == 1 ? 0 : ReadWhole<int>(digits);
  if (isRelative && offset && coordinate != Coordinates::None) {
    const Vector3i here = _player->CurrentPosWorld();
    // X, Y and Z are 1, 2 and 3 and become the indexes 0 to 2, which is why None is excluded
    // above. The sum is made in 64 bits, so that an offset near the limit of int is refused
    // instead of overflowing.
    const int64_t result = int64_t(*offset) + std::array{here.x, here.y, here.z}[size_t(coordinate) - 1];
    if (result >= INT32_MIN && result <= INT32_MAX) return int(result);
  }
  Refuse(message);
  return {};
}

std::optional<Vector3i> ConsoleController::TryGetPosition(std::span<const string_view> words) {
  // The span must hold three words, in the order x, y, z.
  const auto read = [&](Coordinates coordinate) {
    return TryGetIntValue(words[size_t(coordinate) - 1], UIElement::WrongCoordinate, true, coordinate);
  };
  // An empty x is handed on to y and z without reading further, so the player gets one refusal for
  // the first wrong word and not up to three.
  const std::optional<int> x = read(Coordinates::X), y = x ? read(Coordinates::Y) : x, z = y ? read(Coordinates::Z) : y;
  if (!z) return {};
  return Vector3i(*x, *y, *z);
}

// --- One block

bool ConsoleController::PlaceBlock(const BlockDataPosition& place, BlockData wanted, EvolvedBlocks& updated) {
  // Adds the block and what changes with it to updated; the caller has to apply that to the world.
  // False means that the block cannot be there, such as fire above a block without a collider.
  const Block& kind = BlockSet::GetBlock(wanted.ItemId(), wanted.DecorId());
  if (wanted.ItemId() == ItemId::Fire && !place.Down().BlockData().Block().IsCollider()) return false;
  const std::optional<BlockData> block =
      kind.Construct(place, Engine::Vec3(0, 0, 1), wanted.ItemId(), wanted.DecorId(),
                     ShapeBuilderExtensions::FindAdheredBlock(kind, place), &AABBRaycastResult::None, *_container);
  return block && ShapeBuilderExtensions::BuildBlock(place.BlockData(), place, *block, updated, *_container);
}

// The five words are the command, x, y, z and the block. Each check shows its own refusal, and the
// world is touched only after all words have been understood.
bool ConsoleController::SetBlock(const Words& words) {
  constexpr int LOWEST = 1, HIGHEST = 125;
  if (words.size() != 5) return Refuse(UIElement::WrongCommand);
  const std::optional<Vector3i> position = TryGetPosition(std::span(words).subspan(1, 3));
  if (!position) return false;
  if (position->y < LOWEST || position->y > HIGHEST) return Refuse(UIElement::WrongCoordinate);
  const std::optional<BlockData> wanted = FindItem(words[4]);
  if (!wanted) return false;

  IWorld& world = *_container->World();
  const BlockDataPosition place = world.GetBlockDataPosition(*position);
  const bool evaporates =
      wanted->ItemId() == ItemId::Flowing_Water && world.CurrentDimension() == DimensionType::Nether;
  if (!place.Chunk || evaporates || !ShapeBuilderExtensions::HasSupport(wanted->Block(), place))
    return Refuse(UIElement::SetBlockFailed);
  // Collects the changes until Apply below. A refused placement returns before that, and what was
  // collected is dropped.
  EvolvedBlocks updated;
  // Air is not constructed like other blocks; it removes the old one. Here the player counts as
  // the one who does it, unlike in RunFill.
  if (wanted->ItemId() == ItemId::Air)
    ShapeBuilderExtensions::BuildAir(place.BlockData(), updated, place, _player, *_container);
  else if (!PlaceBlock(place, *wanted, updated))
    return Refuse(UIElement::SetBlockFailed);
  ShapeBuilderExtensions::Apply(updated, world);
  return Succeed(UIElement::SetBlockSuccessful);
}

// --- A box

bool ConsoleController::Fill(const Words& words) {
  // Destroy, the first one, also applies when the ninth word is missing. It fills the whole box.
  // Outline places only the border and leaves the inside as it is, while hollow also empties the
  // inside.
  constexpr std::pair<string_view, FillJob::Mode> MODES[] = {
      {"destroy", FillJob::Mode::Destroy}, {"outline", FillJob::Mode::Outline}, {"hollow", FillJob::Mode::Hollow}};
  if (words.size() != 8 && words.size() != 9) return Refuse(UIElement::WrongCommand);
  const auto* mode = std::ranges::find(MODES, words.size() == 9 ? words[8] : MODES[0].first,
                                       &std::pair<string_view, FillJob::Mode>::first);
  if (mode == std::end(MODES)) return Refuse(UIElement::WrongCommand);
  const std::optional<Vector3i> from = TryGetPosition(std::span(words).subspan(1, 3));
  if (!from) return false;
  const std::optional<Vector3i> to = TryGetPosition(std::span(words).subspan(4, 3));
  if (!to) return false;
  // Typed corners can be as far apart as int allows, so the distance is taken in 64 bits. A
  // distance of exactly MAX_FILL_SIZE passes, which makes one block more than that on the axis.
  for (int Vector3i::*axis : {&Vector3i::x, &Vector3i::y, &Vector3i::z})
    if (std::abs(int64_t((*to).*axis) - (*from).*axis) > MAX_FILL_SIZE) return Refuse(UIElement::FillTooBig);
  const std::optional<BlockData> wanted = FindItem(words[7]);
  if (!wanted) return false;
  const DimensionType dimension = _container->World()->CurrentDimension();
  if (wanted->ItemId() == ItemId::Flowing_Water && dimension == DimensionType::Nether)
    return Refuse(UIElement::FillFailed);

  // The corners may be typed in any order. From (5, 1, 2) to (1, 4, 2) becomes From (1, 1, 2) and
  // To (5, 4, 2), as the loops in Cells need it.
  const FillJob job{.Dimension = dimension,
                    .From = {std::min(from->x, to->x), std::min(from->y, to->y), std::min(from->z, to->z)},
                    .To = {std::max(from->x, to->x), std::max(from->y, to->y), std::max(from->z, to->z)},
                    .Wanted = *wanted,
                    .How = mode->second};
  // The work is done later, so true only says that the command was accepted; RunFill reports the
  // outcome. The task asks life before it touches this, because Dispose may have run in between
  // and cleared _container.
  Core::ThreadProcessor::Instance().AddTask(
      [this, job, life = _life.Ref()] {
        if (!life.IsOver()) RunFill(job);
      },
      Core::Priority::MainThread);
  return true;
}

// Works in three steps: empties cells where the new block cannot simply replace the old one,
// places the walls from below, then empties the inside of a hollow box. The changes gather in
// updated and are applied together at the end.
void ConsoleController::RunFill(const FillJob& job) {
  using Mode = FillJob::Mode;
  IWorld& world = *_container->World();
  const Block& kind = job.Wanted.Block();
  const ItemId id = job.Wanted.ItemId();
  // Made before the blocks change, and used after Apply. The size counts both corners: from 1 to 5
  // is 5 - 1 + 1 = 5 blocks.
  const Bystanders bystanders(*_container, job.Dimension, job.From, job.To - job.From + Vector3i(1, 1, 1));
  EvolvedBlocks updated;
  const std::vector<BlockDataPosition> cells = job.Cells(world);
  // With Destroy every cell counts as wall, so nothing is left for isHollow.
  const auto isWall = [&](const BlockDataPosition& place) {
    return job.How == Mode::Destroy || job.IsBorder(place.WorldPos);
  };
  const auto isHollow = [&](const BlockDataPosition& place) {
    return job.How == Mode::Hollow && !isWall(place) && ShapeBuilderExtensions::HasSupport(kind, place);
  };
  // Removes blocks from above, because sand begins to fall when the block below it goes. No player does it, so that
  // there is no sound for each and nobody gets hungry.
  const auto empty = [&](auto&& isMeant) {
    for (const BlockDataPosition& place : std::views::reverse(cells))
      if (isMeant(place)) ShapeBuilderExtensions::BuildAir(place.BlockData(), updated, place, nullptr, *_container);
  };
  // Cubes take the place of the old block directly. For air this step is the whole work, because
  // the loop below skips it.
  if (id == ItemId::Air || kind.IsLikeVines() || !kind.IsCube())
    empty([&](const BlockDataPosition& place) { return isWall(place) || isHollow(place); });

  // Stays false when each cell has the wanted block already. The block at From then decides below
  // whether the fill counts as done, so repeating a fill need not fail.
  bool isPlaced = false;
  for (const BlockDataPosition& place : cells) {
    if (id == ItemId::Air || !isWall(place) || !ShapeBuilderExtensions::HasSupport(kind, place)) continue;
    const BlockData old = place.BlockData();
    if ((old.ItemId() == id && old.DecorId() == job.Wanted.DecorId()) || !PlaceBlock(place, job.Wanted, updated))
      continue;
    isPlaced = true;
    if (id == ItemId::Chest) break;  // a fill places only one chest
  }
  empty(isHollow);  // after the walls: the ceiling holds the sand above it

  // Blocks that need support may find none, because the box was emptied before.
  const bool isFilled =
      (id == ItemId::Air ? !updated.IsEmpty() : isPlaced) || &world.GetBlock(job.Dimension, job.From).Block() == &kind;
  ShapeBuilderExtensions::Apply(updated, world);
  bystanders.StepAside();
  if (!isFilled)
    Refuse(UIElement::FillFailed);
  else
    Succeed(isPlaced && id == ItemId::Chest ? UIElement::SetBlockSuccessful : UIElement::FillSuccessful);
}

}  // namespace Qel::Quarvo
