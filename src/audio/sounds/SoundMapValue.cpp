/*
 * Keeps one deferred loader per record, so building the object reads no clip; AudioClips picks a
 * loader by index and AudioClip is its strict form for types with a single clip.
 */
#include "audio/sounds/SoundMapValue.h"

#include <stdexcept>

#include "audio/sounds/SoundBundle.h"

namespace Qel::Quarvo {
namespace {

const SoundPackMapData& First(const std::vector<SoundPackMapData>& records) {
  if (records.empty()) throw std::invalid_argument("Zero elements is not allowed");
  return records[0];
}

}  // namespace

// Id is declared before Version and so is set first; First therefore rejects an empty list before
// records[0] is read.
SoundMapValue::SoundMapValue(const std::vector<SoundPackMapData>& records, const SoundBundle& bundle)
    : Id(First(records).ClipType), Version(records[0].Version) {
  for (const SoundPackMapData& record : records)
    _clips.emplace_back([&bundle, path = record.ClipPath] { return bundle.Read<Engine::AudioClip>(path); });
}

const Engine::AudioClipPtr& SoundMapValue::AudioClip() {
  if (Length() > 1) throw std::logic_error(Id + ": Length > 1. Use AudioClips instead.");
  return AudioClips(0);
}

const Engine::AudioClipPtr& SoundMapValue::AudioClips(int variant) {
  // Length() is at least 1, so the remainder is defined. With 3 variants, 4 gives index 1;
  // `variant` must not be negative.
  return _clips[size_t(variant % Length())].Value();
}

}  // namespace Qel::Quarvo
