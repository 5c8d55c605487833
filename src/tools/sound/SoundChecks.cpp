/*
 * Decodes finished sounds and compares what it measures with what their source asks for.
 * CheckSounds turns the source into a table of wishes by name, with one entry for a score or one
 * for each clip of a recipe. It then passes each file with its wishes to CheckSound, whose Report
 * collects a sentence for each failed test. An empty list means that nothing was found.
 */
#include "tools/sound/SoundChecks.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <map>
#include <set>

#include "tools/sound/Loudness.h"
#include "tools/sound/OggFile.h"
#include "tools/sound/Recipe.h"
#include "tools/sound/Score.h"
#include "tools/sound/Spectrum.h"
#include "tools/sound/Track.h"

namespace Qel::SoundTool {
namespace {

constexpr float SILENT = 0.00316f;  // -50 dB

// Filled by position in CheckSounds, so the order of the fields matters.
struct Wanted {
  float Level, Shortest, Longest;  // LUFS, s
  bool IsLoop, IsMusic;
};

// The part of the energy from `low` up to but not including `high`, as 0 to 1.
float EnergyShare(const Samples& samples, float low, float high) {
  constexpr size_t SIZE = 2048;
  double inside = 0, all = 0;
  // Spectrum fades each window at its ends, so windows overlap by half to count the samples
  // between them too. Above 20 s only one stretch of 2048 samples in every 32768 is measured.
  const size_t step = samples.Seconds() > 20 ? SIZE * 16 : SIZE / 2;  // of long sounds a part will do
  for (size_t at = 0; at < samples.Count(); at += step) {
    const std::vector<float> energy = Spectrum(samples, at, SIZE);
    // Entry 0 is the constant offset, which CheckSound judges by the mean instead.
    for (size_t i = 1; i < energy.size(); ++i) {
      const float pitch = float(i) * RATE / SIZE;
      all += energy[i];
      if (pitch >= low && pitch < high) inside += energy[i];
    }
  }
  // The lower bound makes silence give 0 instead of a division by zero.
  return float(inside / std::max(all, 1e-12));
}

class Report {
 public:
  explicit Report(std::string name) : _name(std::move(name)) {}
  void Expect(bool isRight, const char* fault, float value) {
    if (isRight) return;
    char text[32];
    std::snprintf(text, sizeof text, " (%.3g)", double(value));
    Problems.push_back(_name + " " + fault + text);
  }
  std::vector<std::string> Problems;

 private:
  std::string _name;
};

std::vector<std::string> CheckSound(const std::string& name, const Samples& samples, const Wanted& wanted) {
  Report report(name);
  const std::vector<float>& values = samples.Values;
  // The tests below need a first and a last value. They do not stop at a fault, so one sound can
  // have several.
  if (values.empty()) return {name + " is empty"};
  const Loudness loudness = Measure(samples, wanted.IsMusic);
  report.Expect(std::abs(loudness.Lufs - wanted.Level) <= 2, "has another loudness than it should", loudness.Lufs);
  report.Expect(loudness.Peak <= -1, "is too loud at its peak", loudness.Peak);
  report.Expect(samples.Seconds() <= wanted.Longest, "is too long", samples.Seconds());
  report.Expect(samples.Seconds() >= wanted.Shortest, "is too short", samples.Seconds());
  double mean = 0;
  for (float value : values) mean += double(value) / double(values.size());
  report.Expect(std::abs(mean) <= 0.005, "is not centred", float(mean));
  const float first = std::abs(values.front()), last = std::abs(values.back());
  // A loop may jump from its last value to its first by no more than the largest step between
  // neighbours near its beginning. Looped music is tested for quiet ends instead.
  if (wanted.IsLoop && !wanted.IsMusic) {
    float step = 0;
    for (size_t i = 1; i < std::min<size_t>(values.size(), 2000); ++i)
      step = std::max(step, std::abs(values[i] - values[i - 1]));
    const float seam = std::abs(values.front() - values.back());
    report.Expect(seam <= step, "clicks where it begins anew", seam);
  } else {
    report.Expect(first <= SILENT * 2 && last <= SILENT, "begins or ends with a click", std::max(first, last));
  }
  const auto start = std::ranges::find_if(values, [](float value) { return std::abs(value) > SILENT; });
  // Values of the channels alternate, hence the division by their number. If nothing is louder
  // than SILENT, the whole length counts as the pause.
  const float pause = float(start - values.begin()) / float(samples.Channels) / RATE;
  report.Expect(pause <= (wanted.IsMusic ? 0.5f : 0.01f), "begins too late", pause);
  // The spectrum ends at half of RATE, so RATE as the upper bound takes in everything from 8 kHz
  // up.
  const float sharp = EnergyShare(samples, 8000, RATE), deep = EnergyShare(samples, 0, 120);
  report.Expect(sharp <= 0.2f, "is harsh: too much lies above 8 kHz", sharp);
  report.Expect(deep <= 0.5f, "is lost on a small speaker: too much lies below 120 Hz", deep);
  return report.Problems;
}

}  // namespace

std::vector<std::string> CheckSounds(const std::filesystem::path& source, const Files& files) {
  const std::string text = ReadText(source);
  std::map<std::string, Wanted> wanted;
  std::vector<std::string> problems;
  if (source.extension() == ".abc") {
    problems = FindUnplayable(text);
    const TrackKind kind = KindOf(text);
    // The length of a biome track includes the 60 s of silence that MakeTrack appends, which
    // leaves 100 to 160 s for the music.
    wanted[source.stem()] =
        kind.IsBiome ? Wanted{kind.Level(), 160, 220, true, true} : Wanted{kind.Level(), 55, 100, false, true};
  } else {
    for (const Clip& clip : ListClips(text)) wanted[clip.Name] = {clip.Level, 0.02f, clip.Limit, clip.Loop > 0, false};
  }
  std::set<std::vector<std::byte>> known;
  for (const auto& [name, file] : files) {
    const std::string stem = std::filesystem::path(name).stem();
    // `at` throws std::out_of_range for a file whose name the source does not have.
    for (std::string& problem : CheckSound(stem, DecodeOgg(file), wanted.at(stem)))
      problems.push_back(std::move(problem));
    // Compares the encoded bytes, so only exact copies are found, and the later one is reported.
    if (!known.insert(file).second) problems.push_back(stem + " sounds like another one");
  }
  return problems;
}

}  // namespace Qel::SoundTool
