// The pictures that were shown last. A full cache forgets the one that was not asked for the longest. Main thread.
#pragma once

#include <algorithm>
#include <cstdint>
#include <string>
#include <vector>

#include "engine/gfx/Texture.h"

namespace Qel::Quarvo {

class IconsCache {
 public:
  explicit IconsCache(size_t capacity) : _capacity(capacity) {}

  Engine::TexturePtr GetTexture(const std::string& digest) {  // null: unknown
    const auto found = Find(digest);
    if (found == _pairs.end()) return nullptr;
    found->UsageIndex = ++_nextUsageIndex;
    return found->Texture;
  }
  void UpdateOrAdd(const std::string& digest, Engine::TexturePtr texture) {
    auto place = Find(digest);
    if (place == _pairs.end() && _pairs.size() >= _capacity)
      place = std::ranges::min_element(_pairs, {}, &TexturePair::UsageIndex);
    if (place == _pairs.end()) place = _pairs.emplace(place);
    *place = {digest, std::move(texture), ++_nextUsageIndex};
  }
  void Clear() { _pairs.clear(); }

 private:
  struct TexturePair {
    std::string Digest;
    Engine::TexturePtr Texture;
    int64_t UsageIndex = 0;
  };
  std::vector<TexturePair>::iterator Find(const std::string& digest) {
    return std::ranges::find(_pairs, digest, &TexturePair::Digest);
  }

  const size_t _capacity;
  std::vector<TexturePair> _pairs;
  int64_t _nextUsageIndex = 0;
};

}  // namespace Qel::Quarvo
