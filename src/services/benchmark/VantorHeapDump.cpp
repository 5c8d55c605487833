/*
 * Estimates memory by walking the live objects and multiplying counts by class sizes, without
 * hooking into the allocator. Each Count function returns a Sum for one kind; CountTypes turns
 * these into rows and sorts them by size. Report prints the rows as one table, and ByOwner
 * regroups them by service for the nested listings. Dump and CreateHierarchies build the text and
 * pass it on to a file or, for Dump, to an HTTP receiver. The descending order matters beyond
 * looks, because several loops stop at the first owner that is too small.
 */
#include "services/benchmark/VantorHeapDump.h"

#include <algorithm>
#include <cstdio>
#include <functional>
#include <map>
#include <unordered_set>

#include "core/DebugQel.h"
#include "core/TypeName.h"
#include "engine/assets/Resources.h"
#include "engine/audio/AudioClip.h"
#include "engine/gfx/Graphics.h"
#include "engine/gfx/Texture.h"
#include "engine/net/Http.h"
#include "engine/platform/Device.h"
#include "engine/platform/Files.h"
#include "engine/platform/Paths.h"
#include "engine/scene/Scenes.h"
#include "entities/LivingCreature.h"
#include "entities/drops/DropableItem.h"
#include "entities/lifecycle/EntityLifeCycleSystem.h"
#include "persistence/columns/ColumnRecords.h"
#include "render/chunklets/ChunkletGO.h"
#include "shell/IServiceLocator.h"
#include "shell/pools/IPoolManager.h"
#include "shell/ports/INetRoot.h"
#include "world/Chunk.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"
#include "world/tiles/TileEntityRecord.h"

namespace Qel::Quarvo::VantorHeapDump {

namespace {

// One row in the making: Add counts one object and its bytes. Code that adds to Bytes directly
// attributes memory to the row without counting another object.
struct Sum {
  int64_t Count = 0, Bytes = 0;
  void Add(size_t bytes) { ++Count, Bytes += int64_t(bytes); }
};
using Columns = std::span<Chunk* const>;

// Counts each section once: columns share equal sections, also with snapshots. Uniform sections take no memory.
template <class Section>
Sum CountSections(Columns columns, const std::array<Section, Native::SECTIONS>& (*of)(const Chunk&)) {
  Sum sum;
  std::unordered_set<const void*> seen;
  // The address of the head identifies a section, so three columns that share one section add it
  // once. The insertion comes last in the condition, so empty and uniform sections never enter the
  // set.
  for (const Chunk* column : columns)
    for (const Section& section : of(*column))
      if (section && !section.IsUniform() && seen.insert(section.Head()).second)
        sum.Add(Native::Detail::HEAD_BYTES + Section::BYTES);
  return sum;
}
// The section type is spelled out because it cannot be deduced from a lambda; once it is known,
// the lambda converts to the function pointer. Returning `const auto&` avoids a copy of the whole
// array for each column.
Sum CountCells(Columns columns) {
  return CountSections<Native::SectionCells>(
      columns, [](const Chunk& column) -> const auto& { return column.Sections().Cells; });
}
Sum CountLight(Columns columns) {
  return CountSections<Native::SectionLight>(
      columns, [](const Chunk& column) -> const auto& { return column.Sections().Light; });
}
// Counts the digests of cells that the light engine keeps beside them.
Sum CountDigests(Columns columns) {
  Sum sum;
  std::unordered_set<const void*> seen;
  // The digest pointer is loaded once per section, so the null test and the insertion see the same
  // value.
  for (const Chunk* column : columns)
    for (const Native::SectionCells& section : column->Sections().Cells)
      if (const void* digest = section ? section.Head()->Digest.load() : nullptr; digest && seen.insert(digest).second)
        sum.Add(Native::Detail::DIGEST_BYTES);
  return sum;
}

// Uses capacity and not size, because a vector keeps its reserve allocated. Items and entities
// count here only as pointers: with 8-byte pointers, capacities of 8 and 4 add 96 bytes. The
// objects themselves are in CountItems and CountCreatures.
Sum CountColumns(Columns columns) {
  Sum sum;
  for (const Chunk* column : columns)
    sum.Add(sizeof(Chunk) + (column->ChunkItems.capacity() + column->Entities.capacity()) * sizeof(void*) +
            column->RedstoneComponentPivots.capacity() * sizeof(Vector3i));
  return sum;
}
// Counts one object for each column that has waiting records, however many it holds. The capacity
// of Entities is added as plain bytes, while the other two lists are multiplied by the size of
// their records.
Sum CountWaitingRecords(Columns columns) {
  Sum sum;
  for (const Chunk* column : columns)
    if (const ColumnRecords* records = column->WaitingRecords.get())
      sum.Add(sizeof(ColumnRecords) + records->Entities.capacity() +
              records->TileEntities.capacity() * sizeof(TileEntityRecord) +
              records->Items.capacity() * sizeof(DroppedItemRecord));
  return sum;
}
// Measures tile entities by the records that saving them yields, not by the live objects. Memory
// that a record itself points to is not included.
Sum CountContents(Columns columns, const IServiceLocator& container) {
  Sum sum;
  std::vector<TileEntityRecord> records;
  for (const Chunk* column : columns) container.TileEntityManager()->Save(column->WorldPos(), records);
  for (size_t i = 0; i < records.size(); ++i) sum.Add(sizeof(TileEntityRecord));
  return sum;
}
Sum CountItems(Columns columns) {
  Sum sum;
  for (const Chunk* column : columns)
    for (size_t i = 0; i < column->ChunkItems.size(); ++i) sum.Add(sizeof(DropableItem));
  return sum;
}
// If the life cycle system is of another class or null, the cast gives null and the sum stays
// empty. Each creature counts with the size of LivingCreature, whatever its real class adds.
Sum CountCreatures(const IServiceLocator& container) {
  Sum sum;
  const auto* creatures = dynamic_cast<const EntityLifeCycleSystem*>(container.EntityLifeCycleSystem());
  for (size_t i = creatures ? creatures->Model().Entities().size() : 0; i > 0; --i) sum.Add(sizeof(LivingCreature));
  return sum;
}
Sum CountMeshes(Columns columns) {
  Sum sum;
  for (Chunk* column : columns)
    for (const Chunklet& chunklet : column->Chunklets())
      if (chunklet.ChunkletGo()) sum.Add(sizeof(ChunkletGO));
  // Added past Add, so that Count remains the number of chunklets that have an object.
  sum.Bytes += Engine::Graphics::LastFrame().PageBytes;  // the pages also hold meshes of other things
  return sum;
}

Sum CountTextures() {
  Sum sum;
  for (const auto& texture : Engine::Resources::Loaded<Engine::Texture>()) {
    const size_t pixels = size_t(texture->Width()) * size_t(texture->Height());
    // Takes four bytes a pixel, and a third more for a chain of mip levels. A texture of 512 x 512
    // gives 1,048,576 bytes without mip levels and 1,398,101 with them. Multiplying before
    // dividing keeps the rounding loss below one byte.
    sum.Add(pixels * 4 * (texture->Options().MipLevels > 0 ? 4 : 3) / 3);
  }
  return sum;
}
Sum CountSounds() {
  Sum sum;
  for (const auto& clip : Engine::Resources::Loaded<Engine::AudioClip>())
    sum.Add(sizeof(Engine::AudioClip) + clip->File->size());
  return sum;
}

// Adds the object and all its descendants. The components are asked for once at the top and added
// as bytes only, each with the size of the base class, so Count stays the number of objects. `add`
// is a std::function because a lambda declared with auto could not call itself by name.
void AddObjects(const Engine::ObjectRef& object, Sum& sum) {
  const size_t components = object->FindAll<Engine::Component>(true).size();
  std::function<void(const Engine::SceneObject&)> add = [&](const Engine::SceneObject& one) {
    sum.Add(sizeof(Engine::SceneObject));
    for (int i = 0; i < one.ChildCount(); ++i) add(*one.ChildAt(i));
  };
  add(*object);
  sum.Bytes += int64_t(components * sizeof(Engine::Component));
}
Sum CountObjects() {
  Sum sum;
  for (const auto& roots : {Engine::Scenes::Roots(), Engine::Scenes::KeptRoots()})
    for (const Engine::ObjectRef& root : roots) AddObjects(root, sum);
  return sum;
}

// The number with marks between thousands, such as "1`234`567", aligned to the right of ten places.
std::string Grouped(int64_t number) {
  // Below a million the missing groups leave their marks: 45678 becomes "`45`678", 5 becomes
  // "``5", and 0 just "``". Millions are not split further, so 1234567890 gives "1234`567`890";
  // that is longer than ten places, and the test before the subtraction keeps the unsigned padding
  // from wrapping around.
  char text[64];
  const long long millions = number / 1'000'000, thousands = number / 1000 % 1000, rest = number % 1000;
  if (millions > 0)
    std::snprintf(text, sizeof text, "%lld`%03lld`%03lld", millions, thousands, rest);
  else if (thousands > 0)
    std::snprintf(text, sizeof text, "`%lld`%03lld", thousands, rest);
  else
    std::snprintf(text, sizeof text, rest > 0 ? "``%lld" : "``", rest);
  const std::string digits = text;
  return std::string(digits.size() < 10 ? 10 - digits.size() : 0, ' ') + digits;
}

int64_t Total(const std::vector<TypeStats>& types) {
  int64_t total = 0;
  for (const TypeStats& type : types) total += type.TotalSize;
  return total;
}

struct Owner {
  std::string Name;
  int64_t Total = 0;
  std::vector<TypeStats> Types;
};
// Expects the rows largest first, as CountTypes returns them; each owner's Types then has that
// order too. The map yields owners by name and the sort is stable, so equal totals stay
// alphabetical.
std::vector<Owner> ByOwner(const std::vector<TypeStats>& types) {
  std::map<std::string, Owner> owners;
  for (const TypeStats& type : types) {
    Owner& owner = owners[type.Owner];
    owner.Name = type.Owner;
    owner.Total += type.TotalSize;
    owner.Types.push_back(type);
  }
  std::vector<Owner> all;
  for (auto& [name, owner] : owners) all.push_back(std::move(owner));
  std::ranges::stable_sort(all, std::greater(), &Owner::Total);
  return all;
}

// Lists the owner's rows from CHILD_MIN_SIZE upwards. Smaller ones still count in Owner::Total, so
// the lines may add up to less than the total above them.
std::string Children(const Owner& owner, std::string_view indent) {
  std::string text;
  for (const TypeStats& type : owner.Types)
    if (type.TotalSize >= CHILD_MIN_SIZE)
      text.append(indent).append(type.Type + " : " + std::to_string(type.TotalSize) + "\n");
  return text;
}

std::filesystem::path WriteReport(const std::string& text) {
  const std::filesystem::path folder = Engine::Paths::Data() / "_dumps";
  // Takes the lowest free number: with dump0 and dump1 present it is 2, and if dump0 is deleted,
  // the next report is dump0 again. In a folder that does not exist yet, the search ends at 0.
  int number = 0;
  while (std::filesystem::exists(folder / ("dump" + std::to_string(number) + ".txt"))) ++number;
  const std::filesystem::path file = folder / ("dump" + std::to_string(number) + ".txt");
  if (Engine::Files::CreateFolder(folder) && Engine::Files::WriteText(file, text)) return file;
  Core::DebugQel::LogError("The report could not be written: " + file.string());
  return {};
}

void WriteLargeOwners(const std::filesystem::path& folder, const std::vector<Owner>& owners) {
  Engine::Files::DeleteTree(folder);  // an earlier report may have had the same number
  if (!Engine::Files::CreateFolder(folder)) return;
  for (const Owner& owner : owners) {
    // Ends the loop instead of skipping, which is right only because ByOwner sorts the owners by
    // descending total.
    if (owner.Total < ROOT_MIN_SIZE) return;
    const std::string size = std::to_string(owner.Total);
    Engine::Files::WriteText(folder / (size + "-" + owner.Name + ".txt"),
                             "Static (" + owner.Name + "): " + size + " bytes\n" + Children(owner, "    "));
  }
}

}  // namespace

std::vector<TypeStats> CountTypes(IServiceLocator& container) {
  std::vector<TypeStats> types;
  const auto add = [&](const char* type, const char* owner, Sum sum) {
    // Kinds without objects get no row. The names are copied into strings here, so the temporary
    // text built for a pool need not outlive the call.
    if (sum.Count > 0) types.push_back({type, owner, sum.Count, sum.Bytes});
  };
  add("Texture", "Resources", CountTextures());
  add("AudioClip", "Resources", CountSounds());
  add("SceneObject", "Scenes", CountObjects());
  // Only the free objects of a pool are counted: 20 free ones of 128 bytes give a row of 2560
  // bytes.
  for (const auto& pool : container.PoolManager()->Counts())
    add((Core::ShortTypeName(pool.Kind) + ", to be used again").c_str(), "PoolManager",
        {pool.Free, pool.Free * pool.Size});
  // The rows below need a world; in the menu the report consists of resources, scene objects and
  // pools.
  if (container.GameInjected()) {
    const Columns columns = container.World()->GetAllChunks();
    add("Chunk", "World", CountColumns(columns));
    add("Cells of a section", "World", CountCells(columns));
    add("Light of a section", "World", CountLight(columns));
    add("Digest of cells for light", "World", CountDigests(columns));
    add("Records that wait in a column", "World", CountWaitingRecords(columns));
    add("Mesh of a section", "MeshUpdater", CountMeshes(columns));
    add("Entity", "EntityLifeCycleSystem", CountCreatures(container));
    add("DropableItem", "DropManager", CountItems(columns));
    add("Contents of a block", "TileEntityManager", CountContents(columns, container));
  }
  std::ranges::stable_sort(types, std::greater(), &TypeStats::TotalSize);
  return types;
}

std::string Report(IServiceLocator& container, bool includeHierarchies) {
  const int64_t givenOut = Engine::Device::GivenOutBytes();  // before the report itself takes memory
  const std::vector<TypeStats> types = CountTypes(container);
  const int64_t total = Total(types);
  std::string text = "Types by size: \t (total checked size " + Grouped(total) + ")\n";
  for (const TypeStats& type : types) {
    // Skipped rows are still part of `total`, so the printed rows can add up to less than the
    // headline.
    if (type.TotalSize < TYPETOTAL_MIN_SIZE_TO_PRINT) continue;
    char count[24];
    std::snprintf(count, sizeof count, "%5lld", static_cast<long long>(type.Count));
    text += "    " + Grouped(type.TotalSize) + " - " + count + ": \t " + type.Type + "\n";
  }
  if (includeHierarchies) {
    text += "\nServiceLocator : " + std::to_string(total) + "\n";
    for (const Owner& owner : ByOwner(types)) {
      if (owner.Total < CHILD_MIN_SIZE) break;
      text += "    " + owner.Name + " : " + std::to_string(owner.Total) + "\n";
      text += Children(owner, "        ");
    }
  }
  // The rows are estimates and may exceed what the allocator gave out. With 5,000,000 given out
  // and a total of 5,200,000 the difference would be negative, and 0 is shown.
  return text + "\nGiven out by the allocator beyond that: " + Grouped(std::max<int64_t>(givenOut - total, 0)) + "\n";
}

std::filesystem::path Dump(IServiceLocator& container, bool includeHierarchies, bool useHttpTransfer) {
  std::string report = Report(container, includeHierarchies);
  if (!useHttpTransfer) return WriteReport(report);
  Engine::HttpRequest request{.Method = "POST", .Url = container.NetRoot()->Settings().DumpReceiver};
  // The length is read before the body is moved out of `report`, whose content is unspecified
  // afterwards.
  request.Head = {{"DumpLength", std::to_string(report.size())}};
  request.Body = std::move(report);
  Engine::Http::Send(std::move(request), [](const Engine::HttpResult& result) {
    result.IsOk() ? Core::DebugQel::Log("Dump Http OK") : Core::DebugQel::LogWarning("Dump Http Fail");
  });
  // With HTTP the path is empty even if the transfer succeeds; the outcome appears only in the
  // log.
  return {};
}

std::filesystem::path CreateHierarchies(IServiceLocator& container) {
  const std::vector<TypeStats> types = CountTypes(container);
  std::string text =
      "Total tracked memory (including duplicates, so too high) = " + std::to_string(Total(types)) + "\n";
  const std::vector<Owner> owners = ByOwner(types);
  for (const Owner& owner : owners) {
    text += "Assembly: " + owner.Name + " of total size: " + std::to_string(owner.Total) + "\n";
    for (const TypeStats& type : owner.Types)
      if (type.TotalSize >= TYPE_MIN_SIZE_TO_PRINT)
        text += "    Type: " + type.Type + " of size " + std::to_string(type.TotalSize) + "\n";
  }
  const std::filesystem::path report = WriteReport(text);
  // Without the test, a failed report would pass an empty path to WriteLargeOwners, which begins
  // by deleting that tree. The extension is removed from a copy, since replace_extension changes
  // its object: "dump3.txt" gets the folder "dump3", and `report` still names the file.
  if (!report.empty()) WriteLargeOwners(std::filesystem::path(report).replace_extension(), owners);
  return report;
}

}  // namespace Qel::Quarvo::VantorHeapDump
