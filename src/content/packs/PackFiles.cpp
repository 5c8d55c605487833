/*
 * Joins the files of a folder into numbered parts and takes such parts apart again. While packing,
 * contents gather in one buffer and their names, lengths and digests in another, and both are
 * written out together when a part is full. While unpacking, each index is read entry by entry,
 * and its lengths say where one file ends and the next begins in the part. PackProgress carries
 * counters to other threads and the wish to stop back to the work. Its counters only grow during
 * the work, so it needs Restart before it is used again.
 */
#include "content/packs/PackFiles.h"

#include <algorithm>
#include <fstream>
#include <span>
#include <utility>

#include "content/shared/SharedContent.h"
#include "core/DebugQel.h"
#include "engine/frame/Time.h"
#include "engine/platform/Files.h"
#include "helpers/paths/PathHelper.h"
#include "kitlo/EncryptionLib.h"
#include "shell/localization/FillText.h"

namespace Qel::Quarvo {

void PackProgress::Restart() {
  Parts = AllParts = 0;
  Bytes = AllBytes = 0;
  IsStopped = false;
  // Counts as a report, so the first event comes no sooner than half a second after the start.
  _toldAt = Engine::Time::Real();
  _untold = 0;
}

void PackProgress::Add(const std::string& file, int64_t size) {
  constexpr double PAUSE = 0.5;  // s
  Bytes += size;
  _untold += size;
  if (Engine::Time::Real() - _toldAt <= PAUSE) return;
  _toldAt = Engine::Time::Real();
  // Tells the sum since the last event: after 100 and 50 bytes within the pause, a file of 30
  // after it reports 180. What comes after the last event shows only in `Bytes`.
  FileUnpacked.Raise(file, std::exchange(_untold, 0), AllBytes);
}

namespace PackHelper {

namespace {

namespace Files = Engine::Files;
using KitloCore::Encryption::GetDigest;

constexpr std::string_view MAP = ".map", PAK = ".pak", SET_ASIDE = ".bak.error";

[[noreturn]] void Fail(const std::string& what) { throw FailedOperationException("Caught exception:\n" + what); }

std::span<const uint8_t> AsNumbers(std::span<const std::byte> bytes) {
  return {reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()};
}

void DumpToDisk(std::span<const uint8_t> bytes, const Path& file) {
  std::ofstream out(file, std::ios::binary | std::ios::trunc);
  out.write(reinterpret_cast<const char*>(bytes.data()), std::streamsize(bytes.size()));
  // Closing writes out what is still buffered, so a full disk may show only now. The check must
  // therefore come after it.
  out.close();
  if (!out) Fail(file.string() + " cannot be written");
}

// Adds a file to the index of a part.
void UpdateMap(std::vector<uint8_t>& map, std::span<const uint8_t> content, const std::string& name) {
  // The length of a name has one byte in the index, and the reader takes four for that of the
  // content.
  if (name.size() > UINT8_MAX || content.size() > INT32_MAX) Fail(name + " does not fit into a pack");
  // PackFiles clears the index after each part, so every part starts with its own version byte.
  if (map.empty()) map.push_back(VERSION);
  map.push_back(uint8_t(name.size()));
  map.insert(map.end(), name.begin(), name.end());
  // Lowest byte first: 300 is stored as 44, 1, 0, 0. MapReader::Next puts it together in the same
  // order.
  for (int shift = 0; shift < 32; shift += 8) map.push_back(uint8_t(content.size() >> shift));
  const auto digest = GetDigest(content);
  map.insert(map.end(), digest.begin(), digest.end());
}

void DumpPakToDisk(std::span<const uint8_t> map, std::span<const uint8_t> pak, const std::string& path) {
  DumpToDisk(map, path + std::string(MAP));
  DumpToDisk(pak, path + std::string(PAK));
}

bool CompareDigests(std::span<const uint8_t> control, std::span<const uint8_t> actual) {
  return std::ranges::equal(control.first(DIGEST_LEN), actual.first(DIGEST_LEN));
}

// The digest is a view into the bytes of the index, which must outlive the entry.
struct Entry {
  std::string Name;
  int64_t Length = 0;
  std::span<const uint8_t> Digest;
};

// Walks through an index from front to back. It owns neither the bytes nor the file name, so both
// must outlive it.
class MapReader {
 public:
  MapReader(std::span<const uint8_t> map, const std::string& file) : _left(map), _file(file) {}

  uint8_t Byte() { return Take(1)[0]; }
  bool IsAtEnd() const { return _left.empty(); }
  Entry Next() {
    // The calls to Take must follow the order in which UpdateMap writes: length of the name, name,
    // length of the content, digest.
    const std::span<const uint8_t> name = Take(Byte());
    const std::span<const uint8_t> length = Take(4);
    Entry entry{.Name = {name.begin(), name.end()}};
    // Widened before the shift, so a length with its highest bit set does not turn negative.
    for (int i = 0; i < 4; ++i) entry.Length |= int64_t(length[size_t(i)]) << (i * 8);
    entry.Digest = Take(DIGEST_LEN);
    // Checked before the entry leaves the reader, so `placeOf` never gets a name that IsPlainName
    // refuses.
    if (!PathHelper::IsPlainName(entry.Name)) Fail(_file + " names a file outside its folder");
    return entry;
  }

 private:
  // All reading goes through here, so a cut index ends in an exception and not in a read past its
  // end.
  std::span<const uint8_t> Take(size_t count) {
    if (count > _left.size()) Fail(_file + " is cut short");
    const std::span<const uint8_t> taken = _left.first(count);
    _left = _left.subspan(count);
    return taken;
  }

  std::span<const uint8_t> _left;
  const std::string& _file;
};

void StopWhenAsked(const PackProgress* progress, const char* what) {
  if (progress && progress->IsStopped) throw FailedOperationException(what, true);
}

// Unpacks one part of an archive. False: a file in it was damaged.
bool UnpackPart(const Path& map, const PlaceOfFile& placeOf, PackProgress& progress) {
  // The part is found by the name of its index: "data1.map" belongs to "data1.pak".
  const std::string mapName = map.filename().string(), pakName = map.stem().string() + std::string(PAK);
  const auto index = Files::Read(map);
  if (!index) Fail(mapName + " cannot be read");
  MapReader reader(AsNumbers(*index), mapName);
  if (const uint8_t version = reader.Byte(); version != VERSION)
    throw FailedOperationException(
        FillText("Unexpected file version {0} (Packer version {1}) of file '{2}' for world '{3}'",
                 {version, VERSION, mapName, map.parent_path().string()}));
  std::ifstream pak(map.parent_path() / pakName, std::ios::binary);
  int64_t left = Files::Size(map.parent_path() / pakName);
  if (!pak || left < 0) Fail(pakName + " is missing");
  progress.PackFileLoaded.Raise(progress.Parts, progress.AllParts, left, progress.AllBytes);
  // Asked once for each part, before its files are written. Files from earlier parts stay on the
  // disk.
  StopWhenAsked(&progress, "Unpack aborted");

  bool isSound = true;
  std::vector<uint8_t> content;
  while (!reader.IsAtEnd()) {
    const Entry entry = reader.Next();
    // Compared before the buffer grows, so a wrong length cannot ask for more memory than the part
    // has bytes left.
    if (entry.Length > left) Fail(pakName + " is cut short");
    left -= entry.Length;
    content.resize(size_t(entry.Length));
    pak.read(reinterpret_cast<char*>(content.data()), entry.Length);
    if (!pak) Fail(pakName + " cannot be read");
    if (!CompareDigests(entry.Digest, GetDigest(content))) {
      Core::DebugQel::LogError("File " + entry.Name + " is corrupted!");
      // Only noted, so the remaining files are still unpacked; Unpack throws at the end.
      isSound = false;
    }
    const Path file = placeOf(pakName, entry.Name);
    if (!Files::CreateFolder(file.parent_path())) Fail(file.parent_path().string() + " cannot be made");
    DumpToDisk(content, file);
    progress.Add(entry.Name, entry.Length);
  }
  return isSound;
}

}  // namespace

int64_t PackFiles(const Path& folder, const Path& target, const std::string& name, PackProgress* progress) {
  const auto names = Files::TryList(folder);
  if (!names || !Files::CreateFolder(target)) Fail(folder.string() + " cannot be packed");
  int64_t size = 0;
  int number = 0;
  std::vector<uint8_t> map, pak;
  // Writes the gathered part and empties both buffers. The number rises first, so the first part
  // is NAME1.
  auto write = [&] {
    DumpPakToDisk(map, pak, (target / name).string() + std::to_string(++number));
    size += int64_t(pak.size());
    if (progress) {
      progress->Bytes += int64_t(pak.size());
      ++progress->Parts;
    }
    map.clear();
    pak.clear();
  };
  for (const std::string& file : *names) {
    StopWhenAsked(progress, "Pack aborted");
    std::error_code unreadable;
    // Folders are skipped, which matters because the target may be the "pak" folder inside
    // `folder`. With the error code the check does not throw; a file that cannot be read fails
    // below.
    if (file.ends_with(SET_ASIDE) || std::filesystem::is_directory(folder / file, unreadable)) continue;
    const auto content = Files::Read(folder / file);
    if (!content) Fail(file + " cannot be read");
    // Both flags describe the part before this file is added. With 100 KB gathered, a file of 200
    // KB would reach the limit of 256 KB, so the 100 KB are written and the new file starts the
    // next part. A file of 300 KB that meets an empty buffer is written at once.
    const bool isFull = int64_t(pak.size() + content->size()) >= MAX_PAK_SIZE;
    const bool isAlone = pak.empty();
    if (isFull && !isAlone) write();
    const std::span<const uint8_t> numbers = AsNumbers(*content);
    UpdateMap(map, numbers, file);
    pak.insert(pak.end(), numbers.begin(), numbers.end());
    if (isFull && isAlone) write();
  }
  // The last part has seldom reached the limit and is still waiting here.
  if (!pak.empty()) write();
  return size;
}

void Unpack(const Path& packFolder, const PlaceOfFile& placeOf, PackProgress* progress) {
  // Stands in when the caller wants no progress, so the code below needs no null checks.
  PackProgress unseen;
  PackProgress& shown = progress ? *progress : unseen;
  const auto maps = Files::TryList(packFolder, "*" + std::string(MAP));
  if (!maps) Fail(packFolder.string() + " cannot be read");
  int64_t size = 0;
  // Summed before the first part is opened, so that the events can tell the whole from the start.
  for (const std::string& name : Files::List(packFolder, "*" + std::string(PAK)))
    size += Files::Size(packFolder / name);
  shown.AllBytes = size;
  shown.AllParts = int(maps->size());
  bool isSound = true;
  for (const std::string& map : *maps) {
    // UnpackPart stands first in the condition: the other way round, one damaged part would keep
    // all later ones from being unpacked.
    isSound = UnpackPart(packFolder / map, placeOf, shown) && isSound;
    ++shown.Parts;
  }
  if (!isSound) Fail("what has arrived is damaged");
}

}  // namespace PackHelper
}  // namespace Qel::Quarvo
