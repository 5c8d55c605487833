// Loads the picture of a shared item from the nearest place that has it: memory, the item's own folder, the downloaded
// pictures, the service. Main thread.
#pragma once

#include <cstddef>
#include <filesystem>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "content/shared/IconsCache.h"
#include "core/jobs/IThreadTask.h"
#include "engine/frame/Routine.h"

namespace Qel::Quarvo {

struct IconRequest {
  std::string LocalKey;  // of an item that lies on this device; empty: only the service has it
  std::function<std::optional<std::vector<std::byte>>()> ReadLocal;  // reads the item's own picture, on a worker
  std::filesystem::path OldFile;                        // where an older build of the game kept a picture of it
  std::string Digest, Url;                              // of the picture at the service; empty: none
  std::vector<std::string> Names;                       // of the picture files there, tried in turn
  std::function<void(const std::string&)> OnNewDigest;  // the service's picture has this digest now
  int Width = 0;
  Core::Priority Priority = Core::Priority::MainThread;  // of the job
};

class IconLoader {
 public:
  using Loaded = std::function<void(Engine::TexturePtr)>;

  explicit IconLoader(size_t capacity) : _textureCache(capacity) {}

  // Loads a picture. Null: there is none. A picture in memory comes inside the call. Cancelling the job stops only this
  // request.
  Core::JobRef Load(IconRequest request, Loaded onLoaded);
  void Clear() { _textureCache.Clear(); }  // downloaded files stay

  // Keeps pictures with that digest from being fetched for half a minute to a minute.
  void SetIconDownloadPenalty(const std::string& digest);
  bool CheckIconDownloadPenalty(const std::string& digest);  // whether it may be fetched

 private:
  struct Search;
  using SearchPtr = std::shared_ptr<Search>;

  Engine::Routine DownloadIconRoutine(SearchPtr search);  // looks on this device first
  Engine::Routine DownloadIcon(SearchPtr search);
  Engine::Routine DownloadIconCoroutine(SearchPtr search);
  Engine::Routine TryDownloadIcon(SearchPtr search, std::string name);
  void OnIconDownloadCompleted(const Search& search);

  IconsCache _textureCache;
  std::map<std::string, std::string> _renewed;          // real digests, by the catalogue's wrong ones or by address
  std::map<std::string, int64_t> _iconDownloadPenalty;  // until when, in UTC ticks
};

}  // namespace Qel::Quarvo
