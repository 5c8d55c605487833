/*
 * Collects families of animations from text files and puts together, for one model, the text of a
 * graph that the engine can parse. Reading keeps the lines as they stand, with their "$names"
 * unfilled. When a text is asked for, a family is first merged with its parents, then the values
 * are filled in, and last the lines of clips are spread into one for each bone. Because filling
 * comes after merging, a value set by a species also reaches the lines it takes over from its
 * family.
 */
#include "tools/content/bodies/AnimBook.h"

#include <algorithm>
#include <cctype>
#include <stdexcept>

#include "engine/base/Numbers.h"
#include "engine/base/Words.h"
#include "engine/platform/Files.h"
#include "tools/content/Lines.h"

namespace Qel::Quarvo {
namespace {

using Words = std::vector<std::string_view>;

std::string Shortest(float number) {
  char text[32];
  const auto [end, error] = std::to_chars(text, text + sizeof text, number);
  return {text, end};
}

float ValueOf(std::string_view text) {
  const std::optional<float> number = Engine::ReadNumber<float>(text);
  if (!number) throw std::runtime_error("No number: " + std::string(text));
  return *number;
}

// Compares the second words, so a parameter or state counts as the same even if the rest of the
// line, such as its type, differs. Both lines must have a second word.
bool HasSameName(const std::string& a, const std::string& b) { return Engine::Words(a)[1] == Engine::Words(b)[1]; }

// Fills in the values of "$name", and of "-$name" also where the value is below 0.
std::string Filled(std::string_view line, const AnimBook::Values& values) {
  std::string text;
  for (size_t at = 0; at < line.size();) {
    if (line[at] != '$') {
      text += line[at++];
      continue;
    }
    // A name ends at the first character that is no letter, digit or underscore. The value is put
    // in as it is: a "$" inside it is not filled again.
    size_t end = at + 1;
    while (end < line.size() && (std::isalnum(uint8_t(line[end])) || line[end] == '_')) ++end;
    const auto value = values.find(line.substr(at + 1, end - at - 1));
    if (value == values.end()) throw std::runtime_error("No value " + std::string(line.substr(at, end - at)));
    // With swing at -35, "-$swing" becomes "35", since "--35" would be no number.
    if (text.ends_with('-') && value->second.starts_with('-')) {
      text.pop_back();
      text += value->second.substr(1);
    } else {
      text += value->second;
    }
    at = end;
  }
  return text;
}

// Adds lines of clips for the engine: one for each bone, and a walking leg as a turn and a lift.
void Spread(const std::string& line, std::string& text) {
  Words words = Engine::Words(line);
  std::vector<std::string> bones;
  size_t first = 0;
  // A comma at the end of a word says that another bone follows. For "LegLeft, LegRight pitch 10"
  // the loop ends with two bones and first at "pitch".
  for (bool isMore = true; isMore && first < words.size(); ++first) {
    isMore = words[first].ends_with(',');
    bones.emplace_back(words[first].substr(0, words[first].size() - (isMore ? 1 : 0)));
  }
  if (first >= words.size()) throw std::runtime_error("What moves? " + line);
  for (const std::string& bone : bones) {
    if (words[first] != "walk") {
      text += "  " + bone;
      for (size_t i = first; i < words.size(); ++i) text += " " + std::string(words[i]);
      text += "\n";
      continue;
    }
    float swing = 0;
    std::map<std::string_view, float> values{{"lift", 0}, {"phase", 0}, {"stand", 0.5f}};
    // A known name takes the next word as its value; any other word must be the swing itself.
    for (size_t i = first + 1; i < words.size(); ++i)
      if (const auto value = values.find(words[i]); value != values.end())
        value->second = ValueOf(words.at(++i));
      else
        swing = ValueOf(words[i]);
    const float lift = values["lift"], phase = values["phase"], stand = values["stand"];
    const std::string end = phase == 0 ? "\n" : " phase " + Shortest(phase) + "\n", raised = Shortest(stand);
    // "LegLeft walk 35 lift 2 phase 0.5" gives "LegLeft pitch 0:-35 0.5:35 1:-35 phase 0.5" and
    // "LegLeft y 0:0 0.5:0 0.75:2 1:0 phase 0.5". The foot stays down until stand and is highest
    // midway between that and the end.
    text += "  " + bone + " pitch 0:" + Shortest(-swing) + " " + raised + ":" + Shortest(swing) +
            " 1:" + Shortest(-swing) + end;
    if (lift != 0)
      text +=
          "  " + bone + " y 0:0 " + raised + ":0 " + Shortest((1 + stand) / 2) + ":" + Shortest(lift) + " 1:0" + end;
  }
}

}  // namespace

AnimBook::AnimBook(const std::filesystem::path& folder) {
  for (const std::string& name : Engine::Files::List(folder, "*.anim")) ReadFile(folder / name);
}

void AnimBook::ReadFile(const std::filesystem::path& file) {
  const std::string text = Engine::Files::ReadText(file).value_or("");
  // Points into a map, whose entries stay where they are when others are added. It starts empty
  // for each file, so a file cannot go on with the family of another.
  Family* family = nullptr;
  for (const Line& line : ReadLines(text)) try {
      const Words words = Engine::Words(line.Text);
      const std::string_view first = words[0];
      if (first == "family" || first == "species") {
        if (words.size() != 2 && (words.size() != 4 || words[2] != "of"))
          throw std::runtime_error("A family is \"of\" another one");
        auto [entry, isNew] = _families.try_emplace(std::string(words[1]));
        if (!isNew) throw std::runtime_error("There are two families " + std::string(words[1]));
        family = &entry->second;
        // The parent is not looked up yet, so it may come later or in another file.
        if (words.size() == 4) family->Parent = words[3];
      } else if (!family) {
        throw std::runtime_error("This belongs to no family");
      } else if (first == "let" && words.size() == 3) {
        family->Lets[std::string(words[1])] = words[2];
      } else if (first == "layer") {
        // A family starts with one layer already, so this word is needed only from the second on.
        family->Layers.emplace_back();
      } else if (first == "state") {
        family->Layers.back().push_back(line.Text);
      } else if (first == "bool" || first == "int" || first == "float" || first == "trigger") {
        family->Parameters.push_back(line.Text);
      } else if (first == "clip" && words.size() > 2) {
        // From here on, lines that begin with none of the words above belong to this clip. So this
        // branch and those before it must be tested before the one that adds to a clip.
        family->Clips.push_back({std::string(words[1]), line.Text, {}});
      } else if (!family->Clips.empty()) {
        family->Clips.back().Lines.push_back(line.Text);
      } else {
        throw std::runtime_error("What is " + std::string(first) + "?");
      }
    } catch (const std::runtime_error& error) {
      throw std::runtime_error(file.filename().string() + ":" + std::to_string(line.Number) + ": " + error.what());
    }
}

// Works on copies and calls itself for the parent, up to a family that has none; nearer families
// win over farther ones.
AnimBook::Family AnimBook::Whole(std::string_view name) const {
  const auto found = _families.find(name);
  if (found == _families.end()) throw std::runtime_error("There is no family " + std::string(name) + " in anims");
  Family own = found->second;
  if (own.Parent.empty()) return own;
  Family whole = Whole(own.Parent);
  for (const auto& [key, value] : own.Lets) whole.Lets[key] = value;
  for (const std::string& line : own.Parameters) {
    // The old line goes even if it gave the name another type, so that no parameter is declared
    // twice.
    std::erase_if(whole.Parameters, [&](const std::string& old) { return HasSameName(old, line); });
    whole.Parameters.push_back(line);
  }
  if (whole.Layers.size() < own.Layers.size()) whole.Layers.resize(own.Layers.size());
  for (size_t i = 0; i < own.Layers.size(); ++i) {
    for (const std::string& line : own.Layers[i])
      std::erase_if(whole.Layers[i], [&](const std::string& old) { return HasSameName(old, line); });
    // With Idle and Walk in the parent and Walk and Eat here, the layer becomes Walk, Eat, Idle.
    // Old states of the same name were removed just before, so each name keeps the nearest line.
    whole.Layers[i].insert(whole.Layers[i].begin(), own.Layers[i].begin(), own.Layers[i].end());
  }
  for (Clip& clip : own.Clips) {
    auto old = std::ranges::find(whole.Clips, clip.Name, &Clip::Name);
    if (old == whole.Clips.end())
      whole.Clips.push_back(std::move(clip));
    else
      *old = std::move(clip);
  }
  return whole;
}

std::string AnimBook::Text(std::string_view model, std::string_view family, const Values& values) const {
  // A species named like the model goes before the family that was asked for.
  Family whole = Whole(_families.contains(model) ? model : family);
  // Values of the caller come last and so win over any "let" of the same name.
  for (const auto& [key, value] : values) whole.Lets[key] = value;
  std::string text;
  auto add = [&](const std::string& line) { text += Filled(line, whole.Lets) + "\n"; };
  for (const std::string& line : whole.Parameters) add(line);
  for (size_t i = 0; i < whole.Layers.size(); ++i) {
    if (i > 0) text += "layer\n";
    for (const std::string& line : whole.Layers[i]) add(line);
  }
  for (const Clip& clip : whole.Clips) {
    add(clip.Head);
    // Filling must come before spreading, which reads the numbers of "walk" and could not read
    // "$swing".
    for (const std::string& line : clip.Lines) Spread(Filled(line, whole.Lets), text);
  }
  return text;
}

}  // namespace Qel::Quarvo
