/*
 * Reads animation graphs from text and computes the value of a track at a point of its clip. Parse
 * cuts the text into lines and words, GraphReader adds what each line says to the graph, and
 * Finish joins states with clips. Order matters in the text: a parameter must be declared before a
 * state uses it, and tracks belong to the clip last begun. Names of parameters and states become
 * numbers from tables shared by all graphs, so one number works with any graph. An unreadable line
 * ends the parse with an exception that carries its number.
 */
#include "engine/anim/AnimatorGraph.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <stdexcept>

#include "engine/base/Numbers.h"
#include "engine/base/Words.h"

namespace Qel::Engine {
namespace {

// The position of a name is its Channel value. Animator adds up the first six and multiplies the
// last four, so a change of order must be made there too.
constexpr std::string_view CHANNEL_NAMES[] = {"pitch", "yaw", "roll", "x", "y", "z", "scale", "wide", "high", "deep"};

// A known name gets its old number, a new one the next index. Entries are not removed, since that
// would shift the numbers already handed out.
uint32_t Intern(std::vector<std::string>& names, std::string_view name) {
  const auto known = std::ranges::find(names, name);
  if (known != names.end()) return uint32_t(known - names.begin());
  names.emplace_back(name);
  return uint32_t(names.size() - 1);
}

float Number(std::string_view text) {
  const std::optional<float> number = ReadNumber<float>(text);
  if (!number) throw std::runtime_error("No number: " + std::string(text));
  return *number;
}

// Reads one line after another into the graph.
class GraphReader {
 public:
  AnimatorGraph Graph;

  // Needs at least one word, so Parse skips empty lines. A line that begins with no keyword is a
  // track and its first word a bone, so a bone can't be called "state" or "clip".
  void Read(const std::vector<std::string_view>& words) {
    const std::string_view first = words[0];
    if (first == "state") {
      ReadState(words);
    } else if (first == "clip") {
      ReadClip(words);
    } else if (first == "layer") {
      // Before the first state this adds nothing, so a graph may name its first layer or leave it
      // out.
      Graph.LayerCount += Graph.States.empty() ? 0 : 1;
    } else if (first == "bool" || first == "int" || first == "float" || first == "trigger") {
      using Kind = AnimatorGraph::Kind;
      const Kind kind = first == "bool"    ? Kind::Bool
                        : first == "int"   ? Kind::Int
                        : first == "float" ? Kind::Float
                                           : Kind::Trigger;
      Graph.Parameters.push_back(
          {std::string(Word(words, 1)), Param(Word(words, 1)), kind, words.size() > 2 ? Number(words[2]) : 0});
    } else {
      ReadTrack(words);
    }
  }

  // Runs after the last line, because clips may follow the states that play them. If clips share a
  // name, the last one wins.
  void Finish() {
    for (AnimatorGraph::State& state : Graph.States)
      for (size_t i = 0; i < Graph.Clips.size(); ++i)
        if (Graph.Clips[i].Name == state.Name) state.Clip = int(i);
  }

 private:
  static std::string_view Word(const std::vector<std::string_view>& words, size_t i) {
    if (i >= words.size()) throw std::runtime_error("The line ends too early");
    return words[i];
  }
  int Parameter(std::string_view name) const {
    const int found = Graph.Find(Param(name));
    if (found < 0) throw std::runtime_error("No parameter " + std::string(name));
    return found;
  }

  void ReadState(const std::vector<std::string_view>& words) {
    AnimatorGraph::State state;
    state.Name = Word(words, 1);
    state.Id = StateNamed(state.Name);
    state.Layer = Graph.LayerCount - 1;
    size_t i = 2;
    for (; i < words.size() && words[i] != "when"; ++i) {
      // The part after the equals sign: "pace=speed" gives "speed". Without a sign, npos + 1 wraps
      // to 0 and the value is the whole word.
      const std::string_view word = words[i], value = word.substr(std::min(word.find('=') + 1, word.size()));
      if (word == "once")
        state.IsOnce = true;
      else if (word == "on")
        state.Trigger = Parameter(Word(words, ++i));
      else if (word.starts_with("pace="))
        state.Pace = Parameter(value);
      else if (word.starts_with("time="))
        state.Time = Parameter(value);
      else if (word.starts_with("speed="))
        state.Speed = Number(value);
      else if (word.starts_with("blend="))
        state.Blend = Number(value);
      else
        throw std::runtime_error("What is " + std::string(word) + "?");
    }
    // Steps over "when". If there was none, i is already past the end and the state has no
    // conditions, so it fits at any time unless a trigger holds it back.
    for (++i; i < words.size(); ++i) {
      if (words[i] == "&") continue;
      std::string_view word = words[i];
      const bool isOff = word.starts_with('!');
      if (isOff) word.remove_prefix(1);
      const size_t sign = word.find_first_of("=>");
      using enum AnimatorGraph::Condition::Test;
      if (sign == word.npos || sign == 0) {
        // A bare name asks for a value other than 0, and "!name" for 0.
        state.When.push_back({Parameter(word), isOff ? Equals : Differs, 0});
      } else {
        // In "mode!=2" the sign is found at 5 and the mark before it at 4, so the name is cut to
        // "mode" and the test is Differs with 2.
        const bool differs = word[sign - 1] == '!';
        const AnimatorGraph::Condition::Test how = word[sign] == '>' ? IsAbove : differs ? Differs : Equals;
        state.When.push_back({Parameter(word.substr(0, sign - (differs ? 1 : 0))), how, Number(word.substr(sign + 1))});
      }
    }
    Graph.States.push_back(std::move(state));
  }

  void ReadClip(const std::vector<std::string_view>& words) {
    AnimatorGraph::Clip& clip = Graph.Clips.emplace_back();
    clip.Name = Word(words, 1);
    clip.Length = Number(Word(words, 2));
    clip.IsLoop = words.size() > 3 && words[3] == "loop";
    // Animator divides by the length, so zero must not get through.
    if (clip.Length <= 0) throw std::runtime_error("A clip takes some time");
  }

  void ReadTrack(const std::vector<std::string_view>& words) {
    if (Graph.Clips.empty()) throw std::runtime_error("What is " + std::string(words[0]) + "?");
    AnimatorGraph::Track track;
    track.Bone = words[0];
    const auto channel = std::ranges::find(CHANNEL_NAMES, Word(words, 1));
    if (channel == std::end(CHANNEL_NAMES)) throw std::runtime_error("Bones have no " + std::string(words[1]));
    track.What = AnimatorGraph::Channel(channel - std::begin(CHANNEL_NAMES));
    // A word with a colon is a key, "0.5:20" being 20 at half the clip; a plain number is the
    // base. Base, swing and keys add up in At.
    for (size_t i = 2; i < words.size(); ++i) {
      const size_t colon = words[i].find(':');
      if (words[i] == "swing")
        track.Swing = Number(Word(words, ++i));
      else if (words[i] == "phase")
        track.Phase = Number(Word(words, ++i));
      else if (words[i] == "times")
        track.Times = Number(Word(words, ++i));
      else if (colon == std::string_view::npos)
        track.Base = Number(words[i]);
      else
        track.Keys.push_back({Number(words[i].substr(0, colon)), Number(words[i].substr(colon + 1))});
    }
    // Equal times are allowed and make a jump: from that time on, At uses the later key.
    for (size_t i = 1; i < track.Keys.size(); ++i)
      if (track.Keys[i].At < track.Keys[i - 1].At) throw std::runtime_error("Times run backwards");
    Graph.Clips.back().Tracks.push_back(std::move(track));
  }
};

std::vector<std::string>& paramNames = *new std::vector<std::string>;  // numbers stay valid as long as the program runs
std::vector<std::string>& stateNames = *new std::vector<std::string>;

}  // namespace

ParamId Param(std::string_view name) { return ParamId(Intern(paramNames, name)); }
StateId StateNamed(std::string_view name) { return StateId(Intern(stateNames, name)); }

int AnimatorGraph::Find(ParamId parameter) const {
  for (size_t i = 0; i < Parameters.size(); ++i)
    if (Parameters[i].Id == parameter) return int(i);
  return -1;
}
int AnimatorGraph::Find(StateId state) const {
  for (size_t i = 0; i < States.size(); ++i)
    if (States[i].Id == state) return int(i);
  return -1;
}

float AnimatorGraph::Track::At(float share) const {
  float value = Base;
  // With swing 30, times 2 and no phase, a share of 0.125 is a quarter of a wave and adds the full
  // 30.
  if (Swing != 0) value += Swing * std::sin((share * Times + Phase) * 2 * std::numbers::pi_v<float>);
  if (Keys.empty()) return value;
  // Keeps the fraction of share plus phase: 0.8 with a phase of 0.5 becomes 0.3. A share of 1
  // without a phase stays 1 and reaches the last key.
  if (Phase != 0) share += Phase - std::floor(share + Phase);  // without one, the end of a clip is not its beginning
  size_t next = 0;
  while (next < Keys.size() && Keys[next].At <= share) ++next;
  // Before the first key and after the last, the nearest key's value holds.
  if (next == 0) return value + Keys.front().Value;
  if (next == Keys.size()) return value + Keys.back().Value;
  const Key &from = Keys[next - 1], &to = Keys[next];
  // The search leaves from.At <= share < to.At, so the divisor is above zero even where keys share
  // a time.
  const float t = (share - from.At) / (to.At - from.At);
  // Eases in and out between keys: a quarter of the way from 0 to 20 gives 3.125, halfway gives
  // 10.
  return value + from.Value + (to.Value - from.Value) * t * t * (3 - 2 * t);
}

AnimatorGraphPtr AnimatorGraph::Parse(std::string_view text) {
  GraphReader reader;
  int number = 0;
  while (!text.empty()) {
    const size_t end = std::min(text.find('\n'), text.size());
    std::string_view line = text.substr(0, end);
    // The last line may lack a line break; the bound then keeps the cut within the text.
    text.remove_prefix(std::min(end + 1, text.size()));
    ++number;
    line = line.substr(0, line.find('#'));
    const std::vector<std::string_view> words = Words(line);
    if (words.empty()) continue;
    try {
      reader.Read(words);
    } catch (const std::runtime_error& error) {
      throw std::runtime_error("line " + std::to_string(number) + ": " + error.what());
    }
  }
  reader.Finish();
  return std::make_shared<AnimatorGraph>(std::move(reader.Graph));
}

}  // namespace Qel::Engine
