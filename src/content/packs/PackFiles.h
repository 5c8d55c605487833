// The archive in which worlds and building plans travel: a folder of parts, each of an index ("data1.map") and the
// files one after another ("data1.pak"). What an index says is checked before it is used. Any thread.
#pragma once

#include <atomic>
#include <cstdint>
#include <filesystem>
#include <functional>
#include <string>

#include "engine/base/Event.h"
#include "kitlo/Namespace.h"

namespace Qel::Quarvo {

// Progress of packing or unpacking, which another thread may show. It can also stop the work.
struct PackProgress {
  std::atomic<int> Parts = 0, AllParts = 0;
  std::atomic<int64_t> Bytes = 0, AllBytes = 0;  // of the files' contents
  std::atomic<bool> IsStopped = false;

  // --- While unpacking, on its thread
  Engine::Event<int, int, int64_t, int64_t> PackFileLoaded;  // a part, of how many; its bytes, and those of all
  // The last file; the bytes written since the last call, and those of all. At most every half second.
  Engine::Event<const std::string&, int64_t, int64_t> FileUnpacked;

  void Restart();
  void Add(const std::string& file, int64_t size);  // a file has been unpacked

 private:
  double _toldAt = 0;  // s
  int64_t _untold = 0;
};

namespace PackHelper {

using Path = std::filesystem::path;
using PlaceOfFile = std::function<Path(const std::string& pakFileName, const std::string& fileName)>;

inline constexpr int64_t MAX_PAK_SIZE = 256 * 1024;  // a larger file gets a part of its own
inline constexpr uint8_t VERSION = 1;
inline constexpr int DIGEST_LEN = 32;

// Packs the files that lie directly in `folder`, but for damaged ones that were set aside, into the parts NAME1, NAME2,
// ... of `target`. Returns the bytes of their contents. Throws FailedOperationException.
int64_t PackFiles(const Path& folder, const Path& target, const std::string& name, PackProgress* progress = nullptr);

// Unpacks the files of all parts. `placeOf` says where each one goes, and gets plain names only. Throws
// FailedOperationException. A file with a wrong digest is written all the same, and the call fails at its end.
void Unpack(const Path& packFolder, const PlaceOfFile& placeOf, PackProgress* progress = nullptr);

}  // namespace PackHelper
}  // namespace Qel::Quarvo
