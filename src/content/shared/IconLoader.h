// Finds a picture as cheaply as it can: in memory, in the item's own folder, among the downloaded ones, at the service.
// Main thread.
#pragma once

#include <cstddef>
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
  std::function<std::optional<std::vector<std::byte>>()> ReadLocal;  // on a worker
  std::string Digest, Url;                                           // at the service; empty: none
  std::vector<std::string> Names;                                    // of the files there, tried in turn
  std::function<void(const std::string&)> OnNewDigest;               // that picture has another one than was said
  int Width = 0;
};

class IconLoader {
 public:
  using Loaded = std::function<void(Engine::TexturePtr)>;

  explicit IconLoader(size_t capacity) : _textures(capacity) {}

  // Null: there is none. A known picture comes inside the call. Cancelling the job stops only this request.
  Core::JobRef Load(IconRequest request, Loaded onLoaded);
  void Clear() { _textures.Clear(); }  // downloaded files stay

  // For half a minute to a minute nothing is fetched for that digest.
  void SetIconDownloadPenalty(const std::string& digest);
  bool CheckIconDownloadPenalty(const std::string& digest);  // whether it may be fetched

 private:
  struct Search;
  Engine::Routine Find(std::shared_ptr<Search> search);

  IconsCache _textures;
  std::map<std::string, std::string> _renewed;          // digests that proved wrong, and what the picture has
  std::map<std::string, int64_t> _iconDownloadPenalty;  // until when, in UTC ticks
};

}  // namespace Qel::Quarvo
