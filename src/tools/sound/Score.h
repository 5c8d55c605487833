// Plays scores on recorded instruments. abc2midi reads them, fluidsynth plays them.
#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "tools/sound/Samples.h"

namespace Qel::SoundTool {

inline constexpr const char* FONT = "/usr/share/sounds/sf3/MuseScore_General_Lite.sf3";

// `abc`: a tune in ABC notation, with %%MIDI lines for its instruments. Two channels. std::runtime_error with what was
// wrong: both programs end well after a wrong bar or a missing instrument, so any complaint counts.
Samples PlayScore(const std::string& abc);

// Names the instruments of a tune that have notes which they cannot play: a sound font plays those all the same, with a
// recording that is stretched too far.
std::vector<std::string> FindUnplayable(const std::string& abc);

// A few notes in D major each, at two quarters a second. All are played in one go, because every start takes seconds.
struct Notes {
  std::string Instrument;  // celesta, musicbox, vibraphone, marimba, glockenspiel, harp, bells
  std::string Abc;         // "d f a d'4"
  bool operator==(const Notes&) const = default;
};
std::vector<Samples> PlayNotes(const std::vector<Notes>& all);  // one channel each

}  // namespace Qel::SoundTool
