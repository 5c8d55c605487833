// One type of sound with its variants. A clip is read when it is first asked for; one that the bundle does not have is
// null from then on. Main thread.
#pragma once

#include <string>
#include <vector>

#include "content/PackMaps.h"
#include "core/collections/DeferredContainer.h"
#include "engine/audio/AudioClip.h"

namespace Qel::Quarvo {

class SoundBundle;

class SoundMapValue {
 public:
  // All records of one type. std::invalid_argument when there are none.
  SoundMapValue(const std::vector<SoundPackMapData>& records, const SoundBundle& bundle);

  const std::string Id;
  const int Version;
  int Length() const { return int(_clips.size()); }
  const Engine::AudioClipPtr& AudioClip();              // std::logic_error when it has variants
  const Engine::AudioClipPtr& AudioClips(int variant);  // after the last variant it begins again with the first

 private:
  std::vector<Core::DeferredContainer<Engine::AudioClipPtr>> _clips;
};

}  // namespace Qel::Quarvo
