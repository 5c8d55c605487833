/*
 * Plays tunes in ABC notation, and finds notes out of an instrument's reach, by running abc2midi,
 * fluidsynth and mftext in a temporary folder. The programs pass their work on as files, so
 * WriteMidi has to come before whatever reads tune.mid. Run gathers what a program prints and
 * throws when it fails or complains. PlayNotes joins many short scores into one tune, plays that
 * once and cuts the result apart again.
 */
#include "tools/sound/Score.h"

#include <stdlib.h>

#include <algorithm>
#include <cctype>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <iterator>
#include <map>
#include <sstream>
#include <stdexcept>
#include <utility>

namespace Qel::SoundTool {
namespace {

namespace fs = std::filesystem;

// Each object has a folder of its own, so several threads can run the programs at once although
// the file names are fixed.
class TemporaryFolder {
 public:
  TemporaryFolder() {
    std::string name = (fs::temp_directory_path() / "soundc-XXXXXX").string();
    // mkdtemp writes the name it has chosen over the X letters, so it needs a string that can be
    // changed.
    if (!mkdtemp(name.data())) throw std::runtime_error("No folder can be made in " + name);
    _path = name;
  }
  // Must not throw, as it also runs while an exception is on its way; hence the error code.
  ~TemporaryFolder() {
    std::error_code ignored;
    fs::remove_all(_path, ignored);
  }
  // A copy would delete the same folder a second time, perhaps while the other is still in use.
  TemporaryFolder(const TemporaryFolder&) = delete;
  const fs::path& Path() const { return _path; }

 private:
  fs::path _path;
};

// A file that cannot be opened reads as empty, which Play then reports as a silent score.
std::string ReadFile(const fs::path& file) {
  std::ifstream stream(file, std::ios::binary);
  return {std::istreambuf_iterator<char>(stream), {}};
}

// Runs a program for music in the folder, on files whose names are ours, and hands back what it says. `allowed`: a
// complaint that does not count. The folder is its home, too: it grumbles where it cannot keep its settings.
std::string Run(const TemporaryFolder& folder, const std::string& command, std::string_view allowed = {}) {
  const std::string line =
      "cd '" + folder.Path().string() + "' && HOME=$PWD XDG_CONFIG_HOME=$PWD " + command + " >said 2>&1";
  const int result = std::system(line.c_str());
  std::ifstream file(folder.Path() / "said");
  std::string said;
  for (std::string text; std::getline(file, text);)
    if (allowed.empty() || text.find(allowed) == text.npos) said += text + "\n";
  std::string lower = said;
  std::ranges::transform(lower, lower.begin(), [](unsigned char letter) { return char(std::tolower(letter)); });
  // The text is searched as well as the result, for a program may complain and still end with 0.
  // Lines with the allowed words are already gone by then.
  if (result != 0 || lower.find("warning") != lower.npos || lower.find("error") != lower.npos ||
      lower.find("failed") != lower.npos)
    throw std::runtime_error(command.substr(0, command.find(' ')) + ": " + said);
  return said;
}

void WriteMidi(const TemporaryFolder& folder, const std::string& abc, std::string_view allowed = {}) {
  // The stream is a temporary and closes at the end of this statement, so the file is complete
  // before abc2midi opens it.
  std::ofstream(folder.Path() / "tune.abc") << abc;
  Run(folder, "abc2midi tune.abc -o tune.mid -quiet", allowed);
}

Samples Play(const std::string& abc, std::string_view allowed) {
  if (!fs::exists(FONT)) throw std::runtime_error(std::string("The instruments are missing: ") + FONT);
  const TemporaryFolder folder;
  WriteMidi(folder, abc, allowed);
  Run(folder, "fluidsynth -ni -q -o synth.dynamic-sample-loading=1 -r 44100 -O float -T raw -F tune.raw " +
                  std::string(FONT) + " tune.mid");
  const std::string raw = ReadFile(folder.Path() / "tune.raw");
  // Rounds down to whole pairs of left and right: 20 bytes are 5 floats, of which 4 are kept.
  Samples samples{2, std::vector<float>(raw.size() / sizeof(float) / 2 * 2)};
  std::memcpy(samples.Values.data(), raw.data(), samples.Values.size() * sizeof(float));
  // Count is per channel, so anything under one second is taken for silence.
  if (samples.Count() < RATE) throw std::runtime_error("The score is silent");
  return samples;
}

// The lowest and the highest note of the instruments that tunes use. Numbers are those of MIDI; 60 is the middle C.
struct Range {
  // Counted from 0, so one less than in the usual lists of General MIDI.
  int Program;
  const char* Name;
  int Lowest, Highest;
};
// A program without an entry is itself reported by FindUnplayable. 0 to 127 lets every note pass.
constexpr Range RANGES[] = {
    {8, "celesta", 60, 108},       {10, "music box", 60, 99}, {11, "vibraphone", 53, 89},    {12, "marimba", 36, 96},
    {14, "tubular bells", 60, 79}, {15, "dulcimer", 48, 96},  {21, "accordion", 53, 93},     {24, "guitar", 40, 84},
    {32, "bass", 28, 67},          {42, "cello", 36, 81},     {43, "double bass", 28, 67},   {45, "pizzicato", 28, 96},
    {46, "harp", 24, 103},         {48, "strings", 28, 100},  {49, "slow strings", 28, 100}, {60, "horn", 35, 77},
    {68, "oboe", 58, 91},          {70, "bassoon", 34, 75},   {71, "clarinet", 50, 91},      {73, "flute", 60, 96},
    {75, "pan flute", 55, 96},     {89, "pad", 0, 127},       {105, "banjo", 48, 86},        {108, "kalimba", 55, 96},
    {115, "woodblock", 0, 127}};

}  // namespace

std::vector<std::string> FindUnplayable(const std::string& abc) {
  const TemporaryFolder folder;
  WriteMidi(folder, abc);
  std::istringstream events(Run(folder, "mftext tune.mid"));
  std::map<int, int> programs;                // by channel
  std::map<int, std::pair<int, int>> played;  // the lowest and the highest note, by program
  for (std::string event; std::getline(events, event);) {
    int channel = 0, value = 0;
    // sscanf does not count the skipped time, so 2 means that both numbers were read.
    if (std::sscanf(event.c_str(), "Time=%*d Program, chan=%d program=%d", &channel, &value) == 2)
      programs[channel] = value;
    if (std::sscanf(event.c_str(), "Time=%*d Note on, chan=%d pitch=%d", &channel, &value) != 2) continue;
    // The first note of a program becomes both its lowest and its highest; later ones only widen
    // the pair. 64, 60, 67 ends as 60 and 67.
    auto& [lowest, highest] = played.try_emplace(programs[channel], value, value).first->second;
    lowest = std::min(lowest, value);
    highest = std::max(highest, value);
  }
  if (played.empty()) throw std::runtime_error("The tune has no notes");
  std::vector<std::string> problems;
  for (const auto& [program, notes] : played) {
    const auto known = std::ranges::find(RANGES, program, &Range::Program);
    if (known == std::end(RANGES))
      problems.push_back("Nobody has said how low and high instrument " + std::to_string(program) + " can play");
    else if (notes.first < known->Lowest || notes.second > known->Highest)
      problems.push_back("The " + std::string(known->Name) + " cannot play from " + std::to_string(notes.first) +
                         " to " + std::to_string(notes.second) + ", but from " + std::to_string(known->Lowest) +
                         " to " + std::to_string(known->Highest));
  }
  return problems;
}

Samples PlayScore(const std::string& abc) { return Play(abc, {}); }

std::vector<Samples> PlayNotes(const std::vector<Notes>& all) {
  // Recipes without a score end here, and so need neither the programs nor the instruments.
  if (all.empty()) return {};
  constexpr std::pair<const char*, int> INSTRUMENTS[] = {{"celesta", 8},     {"glockenspiel", 9}, {"musicbox", 10},
                                                         {"vibraphone", 11}, {"marimba", 12},     {"bells", 14},
                                                         {"harp", 46}};
  constexpr int SECONDS = 4, UNITS = 8 * SECONDS;  // of time for each note; an eighth of a second is a 16th
  // K:D is D major, so a plain F or C in the notes sounds sharp.
  std::string abc = "X:1\nM:none\nL:1/16\nQ:1/4=120\nK:D\n";
  for (size_t i = 0; i < all.size(); ++i) {
    const auto instrument = std::ranges::find(INSTRUMENTS, std::string_view(all[i].Instrument),
                                              [](const auto& pair) { return pair.first; });
    if (instrument == std::end(INSTRUMENTS)) throw std::runtime_error("Nobody plays the " + all[i].Instrument);
    abc += "V:" + std::to_string(i + 1) + "\n%%MIDI program " + std::to_string(instrument->second) + "\n";
    // Each score is a voice that rests until its turn: the third waits 2 * 32 units, which is 8 s.
    if (i > 0) abc += "z" + std::to_string(i * UNITS) + " ";
    abc += all[i].Abc + "|\n";
  }
  const Samples played = Play(abc, "quarter notes long not");  // expected warning: the voices differ in length
  std::vector<Samples> parts(all.size());
  // The parts come back in the order of the scores, which callers rely on. The third is cut from
  // 352800 up to 529200, and both channels are added into one. A score has to fade within its 4 s,
  // or the rest sounds in the next part.
  for (size_t i = 0; i < all.size(); ++i)
    for (size_t n = i * SECONDS * RATE; n < std::min((i + 1) * SECONDS * RATE, played.Count()); ++n)
      parts[i].Values.push_back(played.Values[n * 2] + played.Values[n * 2 + 1]);
  return parts;
}

}  // namespace Qel::SoundTool
