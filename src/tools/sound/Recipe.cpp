/*
 * Reads recipes line by line and mixes a clip from the layers of each, in one or more variants.
 * ReadRecipes keeps the level and the materials of earlier lines and calls a function for each
 * variant: ListClips passes one that does nothing, MakeClips one that makes the sound. There each
 * layer is parsed and added to the same samples, which are then softened, closed to a loop or
 * faded, and brought to their level. Scores are played before all this, together. Chance comes
 * from Dice seeded with the clip's name.
 */
#include "tools/sound/Recipe.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <map>
#include <stdexcept>

#include "tools/sound/Loudness.h"
#include "tools/sound/Score.h"
#include "tools/sound/Synth.h"

namespace Qel::SoundTool {
namespace {

constexpr float MS = 0.001f;

// Drops empty parts, so several blanks count as one. The parts are views into the text, which must
// outlive them.
std::vector<std::string_view> Split(std::string_view text, std::string_view between) {
  std::vector<std::string_view> parts;
  for (size_t at = 0; at <= text.size();) {
    const size_t end = std::min(text.find(between, at), text.size());
    if (end > at) parts.push_back(text.substr(at, end - at));
    at = end + between.size();
  }
  return parts;
}

// The whole text has to be the number: "18ms" throws, because reading stops at the m.
float Number(std::string_view text) {
  float value = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
  if (error != std::errc() || end != text.data() + text.size())
    throw std::runtime_error("\"" + std::string(text) + "\" is no number");
  return value;
}

Path Numbers(std::string_view text) {  // "310..420..260" or "700,1700"
  Path path;
  for (std::string_view part : Split(text, text.find("..") == text.npos ? "," : "..")) path.push_back(Number(part));
  return path;
}

// How one variant differs from the first.
struct Variant {
  // Comes from the clip's full name, so variants differ in their chances as well as in pitch and
  // length.
  uint32_t Seed;
  float Pitch = 1, Length = 1;
};

// A line such as "knock 190 470 decay=18": a word, numbers, and named numbers.
class Layer {
 public:
  // The notes are taken out first, since they may contain blanks and signs. Only what stands
  // before the first quote is split into words.
  explicit Layer(std::string_view text) {
    const size_t quote = text.find('"');
    if (quote != text.npos) Notes = text.substr(quote + 1, text.rfind('"') - quote - 1);
    for (std::string_view word : Split(text.substr(0, quote), " ")) {
      const size_t sign = word.find('=');
      // The first word is the kind. Named numbers are tested before plain ones, and a path such as
      // "300..200" adds each of its numbers to Values. In a material's line the kind is
      // "material", its name is the first of Words, and knock, noise and the like are named
      // numbers.
      if (Kind.empty())
        Kind = word;
      else if (sign != word.npos)
        _named.emplace(word.substr(0, sign), Numbers(word.substr(sign + 1)));
      else if (word[0] >= '0' && word[0] <= '9')
        for (float value : Numbers(word)) Values.push_back(value);
      else
        Words.emplace_back(word);
    }
  }

  std::string Kind, Notes;
  std::vector<std::string> Words;
  Path Values;

  Path Of(std::string_view name, Path otherwise) const {
    const auto found = _named.find(name);
    return found == _named.end() ? otherwise : found->second;
  }
  float One(std::string_view name, float otherwise) const { return Of(name, {otherwise})[0]; }
  float Value(size_t i) const {
    if (i >= Values.size()) throw std::runtime_error("Numbers are missing behind " + Kind);
    return Values[i];
  }
  // The recipe's own numbers win over the defaults. Attack, hold and decay stretch with the
  // variant, but the start does not.
  Envelope Shape(const Variant& variant, float attack, float decay) const {  // ms
    Envelope shape{.Start = One("at", 0) * MS, .Gain = One("gain", 1)};
    shape.Attack = One("attack", attack) * MS * variant.Length;
    shape.Hold = One("hold", 0) * MS * variant.Length;
    shape.Decay = One("decay", decay) * MS * variant.Length;
    // A length replaces hold and decay. For 200 ms with an attack of 15, the decay is 24 ms and
    // the hold 200 - 15 - 3 * 24 = 113 ms. Attack and three decays take at most 0.3 + 0.36 of the
    // length, so the hold cannot become negative.
    if (const float length = One("length", 0) * MS * variant.Length; length > 0) {  // a held sound, gone at its end
      shape.Decay = std::min(length * 0.12f, 0.05f);
      shape.Attack = std::min(shape.Attack, length * 0.3f);
      shape.Hold = length - shape.Attack - shape.Decay * 3;
    }
    return shape;
  }

 private:
  std::map<std::string, Path, std::less<>> _named;
};

Path Scaled(Path path, float factor) {
  for (float& value : path) value *= factor;
  return path;
}

// Adds one stroke on a material, softer or harder, higher or lower.
void AddStroke(Samples& to, const Layer& material, float start, float gain, float pitch, float length, float softness,
               const Variant& variant, Dice& dice) {
  // In seconds, as MS is already in it: the default of 90 gives 0.09 for a plain stroke.
  const float ms = material.One("ms", 90) * MS * length * variant.Length;
  // The attack grows from 1 ms for a hard stroke to 4 ms for the softest.
  const Envelope shape{start, gain, (1 + 3 * softness) * MS, 0, ms * 0.22f};
  const float high = pitch * variant.Pitch;
  // The four parts do not exclude each other; a material sounds with all those that its line
  // names.
  if (const Path partials = material.Of("knock", {}); !partials.empty()) {
    Path kept = Scaled(partials, high);
    // Both halves of a step are this soft and keep only the first two partials, while digging and
    // breaking keep them all.
    if (softness > 0.5f && kept.size() > 2) kept.resize(2);
    Envelope ring = shape;
    ring.Gain *= material.One("ring", 1) * (1 - 0.4f * softness);
    AddKnock(to, ring, kept, dice);
  }
  if (const Path band = material.Of("noise", {}); !band.empty()) {
    // Softness takes up to 30% off the upper edge, and the second band, where the noise ends, lies
    // lower still.
    const Band from{band[0] * high, band[1] * high * (1 - 0.3f * softness)};
    AddNoise(to, shape, from, {from.Low * 0.8f, from.High * 0.7f}, dice);
  }
  if (const Path band = material.Of("grains", {}); !band.empty()) {
    const Envelope each{start, gain * 1.3f, 0.8f * MS, 0, material.One("grain", 4) * MS};
    // The heel of a step, with length 0.7 and softness 1, gets 18 * 0.7 * 0.7 = 8.82, so 8 grains.
    const int count = int(material.One("count", 18) * length * (1 - 0.3f * softness));
    AddGrains(to, each, count, ms * 0.85f, 1.4f, {band[0] * high, band[1] * high}, dice);
  }
  if (const Path band = material.Of("bubbles", {}); !band.empty()) {
    const Envelope each{start, gain, 4 * MS, 0, ms * 0.25f};
    AddBubbles(to, each, 3, ms * 0.5f, band[0] * high, band[1] * high, dice);
  }
}

// Adds a step on a block, or the sound of hitting, placing or breaking it. False for other layers.
bool AddBlockSound(Samples& to, const Layer& layer, const Layer& material, const Variant& v, Dice& dice) {
  const float pitch = layer.One("pitch", 1);
  if (layer.Kind == "step") {  // heel, then toe
    AddStroke(to, material, 0, 0.8f, 0.85f * pitch, 0.7f, 1, v, dice);
    AddStroke(to, material, 0.06f * v.Length, 0.5f, 1.1f * pitch, 0.6f, 0.8f, v, dice);
  } else if (layer.Kind == "dig") {
    AddStroke(to, material, 0, 1, pitch, 1, 0, v, dice);
  } else if (layer.Kind == "built") {  // with the weight of a whole block
    AddStroke(to, material, 0, 0.8f, 0.7f * pitch, 1.2f, 0.4f, v, dice);
    AddBubbles(to, {0, 0.7f, 3 * MS, 0, 30 * MS}, 1, 0, 190 * v.Pitch, 130 * v.Pitch, dice);
  } else if (layer.Kind == "destroyed") {  // a crack, and crumbs that fall
    AddStroke(to, material, 0, 1, 1.1f * pitch, 1, 0, v, dice);
    for (int i = 0; i < 9; ++i) {
      // One number sets both time and gain: at 0 a crumb falls after 0.05 s with its full gain, at
      // 1 after 0.35 s with a quarter of it. The times stretch with the variant.
      const float late = std::pow(dice.Next(), 1.3f);
      // Thrown before the call, whose arguments not every compiler takes in the same order.
      const float length = dice.Next(0.3f, 0.6f), high = pitch * dice.Next(1, 1.8f), gain = dice.Next(0.15f, 0.45f);
      AddStroke(to, material, (0.05f + 0.3f * late) * v.Length, gain * (1 - 0.75f * late), high, length, 0.2f, v, dice);
    }
  } else {
    return false;
  }
  return true;
}

void AddLayer(Samples& to, const Layer& layer, const std::map<std::string, Layer, std::less<>>& materials,
              const Variant& v, Dice& dice) {
  // A block sound needs a material defined further up in the file. With an unknown one, "step" or
  // "dig" falls through to the end and is reported as a layer that does not exist.
  if (!layer.Words.empty()) {
    const auto material = materials.find(layer.Words[0]);
    if (material != materials.end() && AddBlockSound(to, layer, material->second, v, dice)) return;
  }
  // Moves both edges with the variant's pitch; at() throws when the recipe gives fewer than two
  // numbers.
  const auto band = [&](const Path& from) { return Band{from.at(0) * v.Pitch, from.at(1) * v.Pitch}; };
  if (layer.Kind == "knock") {
    AddKnock(to, layer.Shape(v, 1, 30), Scaled(layer.Values, v.Pitch), dice);
  } else if (layer.Kind == "noise") {
    const Band from = band({layer.Value(0), layer.Value(1)});
    // Without "to" the noise ends in the band in which it began.
    AddNoise(to, layer.Shape(v, 2, 30), from, band(layer.Of("to", {layer.Value(0), layer.Value(1)})), dice);
  } else if (layer.Kind == "grains") {
    AddGrains(to, layer.Shape(v, 0.8f, 4), int(layer.Value(0)), layer.One("over", 100) * MS * v.Length,
              layer.One("bunch", 1), band(layer.Of("band", {700, 3000})), dice);
  } else if (layer.Kind == "bubble") {
    AddBubbles(to, layer.Shape(v, 3, 25), int(layer.One("count", 1)), layer.One("over", 100) * MS * v.Length,
               layer.Value(0) * v.Pitch, layer.Value(1) * v.Pitch, dice);
  } else if (layer.Kind == "pluck") {
    AddPluck(to, layer.Shape(v, 1.5f, 60), Scaled(layer.Values, v.Pitch), layer.One("step", 70) * MS);
  } else if (layer.Kind == "creak") {
    AddCreak(to, layer.Shape(v, 20, 60), layer.Of("rate", {40, 70}), Scaled(layer.Values, v.Pitch), dice);
  } else if (layer.Kind == "voice") {
    AddVoice(to, layer.Shape(v, 15, 60),
             {.Pitch = Scaled(layer.Values, v.Pitch),
              .Formants = layer.Of("formants", {700, 1700}),
              .Rough = layer.One("rough", 0.1f),
              .Breath = layer.One("breath", 0.05f),
              .Tremble = layer.One("tremble", 0),
              .TrembleRate = layer.One("rate", 6)},
             dice);
  } else {
    throw std::runtime_error("There is no layer \"" + layer.Kind + "\"");
  }
}

// Makes a loop without a seam: its end is mixed into its start.
void Close(Samples& samples, float length) {
  const auto count = size_t(length * RATE);
  std::vector<float>& values = samples.Values;
  // At least one sample beyond the loop is needed, as the mixing below starts with it.
  if (values.size() < count + 1) throw std::runtime_error("It is too short for its loop");
  // What is left over is mixed in, up to half the loop: 2.5 s for a loop of 2 s gives 0.5 s.
  const size_t rest = std::min(values.size() - count, count / 2);
  for (size_t i = 0; i < rest; ++i) {
    const float share = float(i) / float(rest);
    // The first value becomes values[count], which is just what followed the last value of the
    // loop, so the jump back is not heard. The squares of the two weights add up to 1, which keeps
    // the power even where the two sounds are unrelated.
    values[i] = values[i] * std::sqrt(share) + values[count + i] * std::sqrt(1 - share);
  }
  values.resize(count);
}

void FadeEnds(Samples& samples, float limit) {
  std::vector<float>& values = samples.Values;
  // Silence is judged against the peak, since the level is set only later. The end has the lower
  // threshold, so that a quiet tail stays.
  float peak = 0;
  for (float value : values) peak = std::max(peak, std::abs(value));
  size_t end = values.size(), start = 0;  // cuts off silence
  while (end > 1 && std::abs(values[end - 1]) < 0.003f * peak) --end;
  while (start < end && std::abs(values[start]) < 0.01f * peak) ++start;
  constexpr size_t BEFORE = RATE / 250, AFTER = RATE / 200;  // coding smears a sound a little over its ends
  // Leaves room for the silence added below. With a limit of 1 s, 43923 samples remain, less 176
  // and 220: 43527 of sound. The place counts from the old beginning, so the end must be cut
  // before the start is erased.
  const size_t longest = start + size_t(limit * 0.996f * RATE) - BEFORE - AFTER;
  const bool isCut = end > longest && limit > 1;  // long sounds fade out where they are cut
  values.resize(std::min(end, longest));
  values.erase(values.begin(), values.begin() + std::ptrdiff_t(start));
  // Normally 29 samples in and 882 out. The shares of a quarter and a third keep the two from
  // meeting in a very short sound.
  const size_t in = std::min<size_t>(RATE / 1500, values.size() / 4),
               out = isCut ? values.size() / 3 : std::min(size_t(RATE / 50), values.size() / 3);
  for (size_t i = 0; i < in; ++i) values[i] *= float(i) / float(in);
  for (size_t i = 0; i < out; ++i) {
    const float share = float(i) / float(out);
    // Runs backwards from the last sample, which becomes 0. The curve is flat at both ends, so the
    // fade has no audible corner.
    values[values.size() - 1 - i] *= share * share * (3 - 2 * share);
  }
  values.insert(values.begin(), BEFORE, 0);
  values.insert(values.end(), AFTER, 0);
}

// Unsigned numbers wrap alike everywhere, and the cast makes the result independent of whether
// char is signed. Any change here gives the clips other seeds and so other sounds.
uint32_t Seed(std::string_view name) {
  uint32_t seed = 2166136261;
  for (char letter : name) seed = (seed ^ uint8_t(letter)) * 16777619;
  return seed;
}

// Plays every `score INSTRUMENT "notes"` of the file.
class Scores {
 public:
  // Searches the raw text ahead of the line-by-line reading, so that PlayNotes can play all scores
  // in one run of the programs.
  explicit Scores(std::string_view recipes) {
    for (size_t at = 0; (at = recipes.find("score ", at)) != recipes.npos; ++at) {
      const size_t end = recipes.find('"', recipes.find('"', at) + 1);
      // A score without both quotes on its line is passed over here. The complaint then comes from
      // Of, inside the loop that knows the line.
      if (end == recipes.npos || recipes.substr(at, end - at).find('\n') != recipes.npos) continue;
      _notes.push_back(NotesOf(Layer(recipes.substr(at, end + 1 - at))));
    }
    _played = PlayNotes(_notes);
  }
  // A score is found again by instrument and notes alone; its place in _notes is also its place in
  // _played.
  const Samples& Of(const Layer& layer) const {
    const auto found = std::ranges::find(_notes, NotesOf(layer));
    if (found == _notes.end()) throw std::runtime_error("A score needs an instrument, and notes in quotes");
    return _played[size_t(found - _notes.begin())];
  }

 private:
  static Notes NotesOf(const Layer& layer) { return {layer.Words.at(0), layer.Notes}; }

  std::vector<Notes> _notes;
  std::vector<Samples> _played;
};

using Materials = std::map<std::string, Layer, std::less<>>;

// Calls `make` for each clip, with its layers, the materials so far, and how it differs from the first variant.
template <class F>
std::vector<Clip> ReadRecipes(std::string_view recipes, F make) {
  std::vector<Clip> clips;
  Materials materials;
  // Both hold for all clips that follow, until the next "level" line.
  float level = -23, limit = 1;
  int number = 0;
  for (size_t at = 0; at < recipes.size();) try {
      const size_t end = std::min(recipes.find('\n', at), recipes.size());
      std::string_view line = recipes.substr(at, end - at);
      // Moved on before anything can skip the rest of the round; otherwise a continue would read
      // the same line forever.
      at = end + 1;
      ++number;
      line = line.substr(0, line.find('#'));
      const std::vector<std::string_view> words = Split(line, " ");
      if (words.empty()) continue;
      if (words[0] == "level") {
        level = Number(words.at(1));
        limit = Number(words.at(2));
        continue;
      }
      if (words[0] == "material") {
        // When a name is defined twice, the first definition stays.
        materials.emplace(words.at(1), Layer(line));
        continue;
      }
      // "StoneDig*3" makes StoneDig1 to StoneDig3; without a star, or with "*1", the name gets no
      // number.
      const std::vector<std::string_view> name = Split(words[0], "*");
      const int variants = name.size() > 1 ? int(Number(name[1])) : 1;
      const float loop = words.at(1).starts_with("loop=") ? Number(words[1].substr(5)) : 0;
      // The words are views into the line, so the difference of the pointers is where the layers
      // begin. The rest stays in one piece, with its " + " signs.
      const std::string_view layers = line.substr(size_t(words.at(loop > 0 ? 2 : 1).data() - line.data()));
      for (int i = 0; i < variants; ++i) {
        // The first variant is unchanged. The fifth has its pitch and length again, but another
        // seed.
        constexpr float PITCH[] = {1, 0.93f, 1.08f, 0.96f}, LENGTH[] = {1, 1.08f, 0.92f, 1.04f};
        // The reference holds only until the next clip is added, which may move the vector's
        // contents.
        Clip& clip = clips.emplace_back(Clip{.Name = std::string(name[0]) + (variants > 1 ? std::to_string(i + 1) : ""),
                                             .Samples = {},
                                             .Level = level,
                                             .Limit = limit,
                                             .Loop = loop});
        make(clip, layers, materials, Variant{Seed(clip.Name), PITCH[i % 4], LENGTH[i % 4]});
      }
    } catch (const std::exception& error) {
      throw std::runtime_error("line " + std::to_string(number) + ": " + error.what());
    }
  return clips;
}

}  // namespace

// Goes through the same reading as MakeClips, so names and levels agree. The layers of clips are
// not parsed, so mistakes in them show only in MakeClips.
std::vector<Clip> ListClips(std::string_view recipes) {
  return ReadRecipes(recipes, [](Clip&, std::string_view, const Materials&, const Variant&) {});
}

std::vector<Clip> MakeClips(std::string_view recipes) {
  const Scores scores(recipes);
  return ReadRecipes(recipes,
                     [&](Clip& clip, std::string_view layers, const Materials& materials, const Variant& variant) {
                       // New for each clip, so a change to one recipe leaves the chances of others
                       // alone. The layers of a clip share it, so their order matters.
                       Dice dice(variant.Seed);
                       std::vector<float>& values = clip.Samples.Values;
                       for (std::string_view text : Split(layers, " + ")) {
                         const Layer layer(text);
                         if (layer.Kind != "score") {
                           AddLayer(clip.Samples, layer, materials, variant, dice);
                           continue;
                         }
                         const std::vector<float>& score = scores.Of(layer).Values;
                         // Scores start at the beginning of the clip, which grows to the longest
                         // of its layers.
                         values.resize(std::max(values.size(), score.size()));
                         for (size_t i = 0; i < score.size(); ++i) values[i] += score[i];
                       }
                       // The loudness comes last, because cutting and fading would change it
                       // again. It treats each sample by itself, so zeros at the ends stay zeros.
                       Soften(clip.Samples, 70, 7500);
                       if (clip.Loop > 0)
                         Close(clip.Samples, clip.Loop);
                       else
                         FadeEnds(clip.Samples, clip.Limit);
                       SetLoudness(clip.Samples, clip.Level, false);
                     });
}

}  // namespace Qel::SoundTool
