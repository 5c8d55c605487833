/*
 * Writes a box of the world into a text file, as C# statements that build the same blocks as a
 * template. The start and the size of the box are kept as text, and the start can follow the
 * player. TryExportData reads both and works out the corners, ExportData checks the size, and
 * Describe makes the whole text before the file is touched.
 */
#include "tools/templates/ExporterBlockData.h"

#include <algorithm>
#include <cstdio>
#include <stdexcept>

#include "core/DebugQel.h"
#include "engine/base/Numbers.h"
#include "engine/base/Words.h"
#include "engine/platform/Files.h"
#include "shell/EventManager.h"
#include "shell/IServiceLocator.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {
namespace {

constexpr int64_t MOST_CELLS = 1'000'000;

// Slices and rows without cells are written too.
bool IsTooLarge(Vector3i from, Vector3i to) {
  // An empty side counts as 1, so a long box without blocks can be refused too. 100 * 100 * 100
  // cells still pass, 101 * 100 * 100 do not. Leaving at the first excess also keeps the product
  // far from overflowing.
  int64_t cells = 1;
  for (int64_t size : {int64_t(to.x) - from.x, int64_t(to.y) - from.y, int64_t(to.z) - from.z})
    if ((cells *= std::max<int64_t>(size, 1)) > MOST_CELLS) return true;
  return false;
}

void SayTooLarge() {
  Core::DebugQel::LogError("Nothing is exported: the box has more than " + std::to_string(MOST_CELLS) + " blocks.");
}

int ReadCoordinate(const std::string& text) {
  std::string_view number = Engine::Trim(text);
  // "+5" loses its sign here, but "+-5" keeps it, because the rest would otherwise pass as -5.
  if (number.starts_with('+') && !number.starts_with("+-")) number.remove_prefix(1);
  const auto value = Engine::ReadNumber<int>(number);
  if (!value) throw std::invalid_argument("\"" + text + "\" is no whole number.");
  return *value;
}

}  // namespace

// Only waits for a game here. The event manager is asked for in SetRef, when InjectedGame is
// raised.
ExporterBlockData::ExporterBlockData(IServiceLocator& container) : _container(container) {
  _phases.Add<&ExporterBlockData::SetRef>(container.InjectedGame, this);
}

void ExporterBlockData::SetRef() {
  // Drops the subscription to the game before, so that a second game does not add another one.
  _game.Clear();
  _game.Add<&ExporterBlockData::OnPlayerMoved>(_container.EventManager()->PlayerMoved, this);
}

// While the link is on, each new position replaces a start that was typed in; the size stays.
void ExporterBlockData::OnPlayerWorldPosChange(Vector3i newPos) {
  if (LinkToPlayerPos) _startPos = Vector3ToString(newPos);
}

// Gives whole values without a point, 64 as "64", so that ReadCoordinate can read them again.
std::string ExporterBlockData::GetString(float val) {
  char text[32];
  std::snprintf(text, sizeof text, "%.7G", double(val));
  return text;
}

Vector3String ExporterBlockData::Vector3ToString(Vector3i pos) {
  return {GetString(float(pos.x)), GetString(float(pos.y)), GetString(float(pos.z))};
}

Vector3i ExporterBlockData::StringToVector3i(const Vector3String& pos) {
  return {ReadCoordinate(pos.X), ReadCoordinate(pos.Y), ReadCoordinate(pos.Z)};
}

// False means that nothing was written: for unreadable text it also sets _cancel, for a box that
// is too large it logs an error. A missing world or a failed write throws instead.
bool ExporterBlockData::TryExportData() {
  Vector3i start, size;
  try {
    start = StringToVector3i(_startPos);
    size = StringToVector3i(_offsetPos);
  } catch (const std::invalid_argument&) {
    _cancel = true;
    return false;
  }
  // The box begins one block below the start, to take in the ground. Start 10, 64, 10 with size 7,
  // 7, 7 goes from 10, 63, 10 up to, but not including, 17, 70, 17. The sums are made in 64 bits,
  // so the loop below can find ends that do not fit an int.
  const int64_t from[] = {start.x, int64_t(start.y) - 1, start.z};
  const int64_t to[] = {from[0] + size.x, from[1] + size.y, from[2] + size.z};
  for (int64_t end : {from[1], to[0], to[1], to[2]})
    if (end != int(end)) {
      SayTooLarge();
      return false;
    }
  return ExportData({start.x, int(from[1]), start.z}, {int(to[0]), int(to[1]), int(to[2])});
}

bool ExporterBlockData::ExportData(Vector3i startPos, Vector3i endPos) {
  if (IsTooLarge(startPos, endPos)) {
    SayTooLarge();
    return false;
  }
  if (!Engine::Files::WriteText(File, Describe(startPos, endPos)))
    throw std::runtime_error("The template could not be written to " + File.string() + ".");
  return true;
}

// Nests the arrays by x, y and z, as Cells orders them, and counts from the start of the box: with
// a start at x = 10, the slice at x = 12 becomes data.Blocks[2].
std::string ExporterBlockData::Describe(Vector3i startPos, Vector3i endPos) const {
  const auto in = [](int index) { return "[" + std::to_string(index) + "]"; };
  const auto size = [](int from, int to) { return std::to_string(int64_t(to) - from); };
  std::string text =
      "Data data;\n"
      "data = new Data { DoorDirection = Direction.None };\n"
      "data.Blocks = new BlockData[" +
      size(startPos.x, endPos.x) + "][][]; \n";
  for (int x = startPos.x; x < endPos.x; ++x) {
    const std::string slice = "data.Blocks" + in(x - startPos.x);
    text += slice + " = new BlockData[" + size(startPos.y, endPos.y) + "][]; \n";
    for (int y = startPos.y; y < endPos.y; ++y) {
      const std::string row = slice + in(y - startPos.y);
      text += row + " = new BlockData[" + size(startPos.z, endPos.z) + "]; \n";
      for (int z = startPos.z; z < endPos.z; ++z) {
        const IWorld* world = _container.World();
        if (!world) throw std::runtime_error("There is no world to export from.");
        const BlockData block = world->GetBlockData({x, y, z});
        text += row + in(z - startPos.z) + " = ";
        // For air only the kind counts; its other values are not written.
        if (block.ItemId() == ItemId::Air)
          text += "BlockDatas.AirBlock; \n";
        else
          text += "new BlockData(ItemId." + ToString(block.ItemId()) + ", " + std::to_string(block.DecorId()) +
                  ", Direction." + ToString(block.FaceDirection()) + ", " + std::to_string(block.GetHeight()) + ", " +
                  std::to_string(block.GetWidth()) + ", Direction." + ToString(block.OverlayDirection()) + ", " +
                  std::to_string(block.AdditionalData()) + "); \n";
      }
      text += "\n";
    }
    text += "\n";
  }
  return text + "\n";
}

}  // namespace Qel::Quarvo
