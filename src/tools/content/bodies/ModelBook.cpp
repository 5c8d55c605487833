/*
 * Reads the .box files of a folder into models, line by line. ReadFile opens models and parts and
 * records their lines, so that "like" and "use" can replay them through ReadLine, which adds to
 * the last model and hands bones and boxes on to ReadBone and ReadBox. The current bone is shared
 * state: boxes hang on whichever was named last. When all files are read, Finish adds the mirrored
 * halves. Whatever is referred to must have been read before.
 */
#include "tools/content/bodies/ModelBook.h"

#include <algorithm>
#include <stdexcept>

#include "engine/base/Numbers.h"
#include "engine/base/Words.h"
#include "engine/platform/Files.h"
#include "tools/content/Lines.h"

namespace Qel::Quarvo {
namespace {

using Engine::Vec2;
using Engine::Vec3;
using Words = std::vector<std::string_view>;

// In the order of the enum Side, since ReadLine casts the index of the word found here to it.
constexpr std::string_view SIDES[] = {"front", "left", "back", "right", "top", "under"};

float Number(std::string_view text) {
  const std::optional<float> number = Engine::ReadNumber<float>(text);
  if (!number) throw std::runtime_error("No number: " + std::string(text));
  return *number;
}
std::string_view Word(const Words& words, size_t i) {
  if (i >= words.size()) throw std::runtime_error("The line ends too early");
  return words[i];
}
// Expects i on the word before the numbers and leaves it on the last of them, so that the ++i of
// the calling loop goes on to the next word.
Vec3 Three(const Words& words, size_t& i) {
  const Vec3 value(Number(Word(words, i + 1)), Number(Word(words, i + 2)), Number(Word(words, i + 3)));
  i += 3;
  return value;
}
Vec2 Two(std::string_view text) {
  const size_t comma = text.find(',');
  if (comma == text.npos) throw std::runtime_error("Two numbers are parted by a comma: " + std::string(text));
  return {Number(text.substr(0, comma)), Number(text.substr(comma + 1))};
}

// `after` must be a view into `line` itself, as the place is found by the distance of their
// pointers. The blank that follows the word stays in the result.
std::string Rest(std::string_view line, std::string_view after) {
  line.remove_prefix(size_t(after.data() + after.size() - line.data()));
  return std::string(line);
}

// LegLeft becomes LegRight, and ArmL becomes ArmR. Only the first "Left" is replaced.
std::string OtherSide(std::string name) {
  if (const size_t at = name.find("Left"); at != name.npos) return name.replace(at, 4, "Right");
  if (name.ends_with('L')) return name.replace(name.size() - 1, 1, "R");
  throw std::runtime_error("Only what is called Left can be mirrored: " + name);
}

template <class List>
int IndexOf(const List& list, std::string_view name) {
  const auto found = std::ranges::find_if(list, [&](const auto& entry) { return entry.Name == name; });
  if (found == list.end()) throw std::runtime_error("There is no " + std::string(name) + " here");
  return int(found - list.begin());
}

// Aliases go before names, so a piece declared "as Body" takes the boxes that say piece=Body.
int PieceOf(const Model& model, std::string_view name) {
  const auto found = std::ranges::find(model.Pieces, name, &ModelPiece::Alias);
  return found == model.Pieces.end() ? IndexOf(model.Pieces, name) : int(found - model.Pieces.begin());
}

// Bones and boxes that are marked as mirrored, with all that hangs on them, come again on the other side.
void Mirror(Model& model) {
  const size_t bones = model.Bones.size(), boxes = model.Boxes.size();
  // For each bone the index of its twin, or -1. One pass is enough, because ReadBone accepts only
  // parents that are already there, so a parent's twin is known before its children come up.
  std::vector<int> twins(bones, -1);
  for (size_t i = 0; i < bones; ++i) {
    // A copy, since push_back below may move the bones in memory.
    const ModelBone bone = model.Bones[i];
    const bool hangsOnOne = bone.Parent >= 0 && twins[size_t(bone.Parent)] >= 0;
    if (!bone.IsMirrored && !hangsOnOne) continue;
    ModelBone twin = bone;
    twin.Name = OtherSide(bone.Name);
    // A node that is called like its bone follows the new name; any other path must have a left
    // side of its own to swap, or OtherSide throws.
    if (!bone.Node.empty()) twin.Node = bone.Node == bone.Name ? twin.Name : OtherSide(bone.Node);
    // Mirrored at the plane x = 0: the sideways place changes its sign, as do yaw and roll, while
    // the pitch stays.
    twin.At.x = -twin.At.x;
    twin.Turn.y = -twin.Turn.y, twin.Turn.z = -twin.Turn.z;
    // Without a twin of the parent, both sides hang on the same one, like two ears on one head.
    if (hangsOnOne) twin.Parent = twins[size_t(bone.Parent)];
    twins[i] = int(model.Bones.size());
    model.Bones.push_back(std::move(twin));
  }
  for (size_t i = 0; i < boxes; ++i) {
    const int twinBone = twins[size_t(model.Boxes[i].Bone)];
    if (twinBone < 0) continue;
    ModelBox twin = model.Boxes[i];
    twin.Bone = twinBone;
    // Twins are only appended, so this index stays right. The twin also keeps the name of the box
    // and whether it is left out.
    twin.Original = int(i);
    twin.IsMirrored = true;
    twin.At.x = -twin.At.x;
    twin.Lean.x = -twin.Lean.x;
    twin.Turn.y = -twin.Turn.y, twin.Turn.z = -twin.Turn.z;
    model.Boxes.push_back(std::move(twin));
  }
}

}  // namespace

ModelBook::ModelBook(const std::filesystem::path& folder) {
  for (const std::string& name : Engine::Files::List(folder, "*.box")) ReadFile(folder / name);
  Finish();
}

const Model* ModelBook::Find(std::string_view name) const {
  const auto found = std::ranges::find(_models, name, &Model::Name);
  return found == _models.end() ? nullptr : &*found;
}

void ModelBook::ReadFile(const std::filesystem::path& file) {
  // A file that cannot be read counts as empty and adds no models.
  const std::string text = Engine::Files::ReadText(file).value_or("");
  for (const Line& line : ReadLines(text)) {
    const Source source{file.filename().string() + ":" + std::to_string(line.Number), line.Text};
    try {
      const Words words = Engine::Words(source.Text);
      if (words[0] == "model" || words[0] == "part") {
        const std::string name(Word(words, 1));
        // The lines of a part are only recorded. They are read anew for each model that uses them,
        // so a mistake in them shows up there.
        _isPart = words[0] == "part";
        _bone = -1;
        if (!_isPart) {
          Model& model = _models.emplace_back();
          model.Name = name;
          model.File = file.stem().string();
          std::string_view like;
          for (size_t i = 2; i < words.size(); ++i) {
            const size_t sign = words[i].find('=');
            if (words[i] == "like")
              like = Word(words, ++i);
            else
              model.Options[std::string(words[i].substr(0, sign))] =
                  sign == std::string_view::npos ? "yes" : words[i].substr(sign + 1);
          }
          // Options of the new model win, as emplace leaves existing keys alone. The old lines are
          // replayed rather than the finished model copied, so bones, boxes and the current bone
          // end up as if they had been written here.
          if (!like.empty()) {
            const Model* from = Find(like);
            if (!from) throw std::runtime_error("No model " + std::string(like) + " above");
            for (const auto& [key, value] : from->Options) model.Options.emplace(key, value);
            for (const Source& old : std::vector(_parts[std::string(like)])) ReadLine(old);
          }
          // Takes over the recorded lines too, so that a third model "like" this one gets those of
          // the first as well.
          if (!like.empty()) _parts[name] = _parts[std::string(like)];
        }
        // The pointer stays good while more names are added, because a std::map does not move its
        // entries.
        _recorded = &_parts[name];
        continue;
      }
      if (!_recorded) throw std::runtime_error("This belongs to no model");
      _recorded->push_back(source);
      if (!_isPart) ReadLine(source);
    } catch (const std::runtime_error& error) {
      // A message that already names a place is passed on as it is: with replayed lines, the
      // innermost one is where the mistake stands.
      const std::string what = error.what();
      throw std::runtime_error(what.find(".box:") == what.npos ? source.Place + ": " + what : what);
    }
  }
}

// The order of the cases carries meaning. Keywords come first; after the first "look", any other
// word is the name of a box to repaint, even "front"; before that, it must be a side of the last
// box.
void ModelBook::ReadLine(const Source& source) try {
  Model& model = _models.back();
  const Words words = Engine::Words(source.Text);
  const std::string_view first = words[0];
  if (first == "bone") {
    ReadBone(words);
  } else if (first == "on") {  // more boxes for a bone that is there
    _bone = IndexOf(model.Bones, Word(words, 1));
  } else if (first == "box") {
    ReadBox(source.Text);
  } else if (first == "use") {
    const auto part = _parts.find(Word(words, 1));
    if (part == _parts.end()) throw std::runtime_error("No part " + std::string(words[1]));
    // These lines are not recorded for the model; its own "use" line is, and expands again when
    // the model is repeated.
    for (const Source& line : std::vector(part->second)) ReadLine(line);
  } else if (first == "piece") {
    ModelPiece piece{std::string(Word(words, 1)), true, "", ""};
    for (size_t i = 2; i < words.size(); ++i)
      if (words[i] == "hidden")
        piece.IsShown = false;
      else if (words[i].starts_with("surface="))
        piece.Surface = words[i].substr(8);
      else if (words[i] == "as")
        piece.Alias = Word(words, ++i);
      else
        throw std::runtime_error("What is " + std::string(words[i]) + "?");
    const auto old = std::ranges::find(model.Pieces, piece.Name, &ModelPiece::Name);
    // Boxes refer to pieces by index, and to 0 if they name none. A first piece "as Body"
    // therefore takes the place of the default one, a known name is replaced where it stands, and
    // new ones go to the end.
    if (model.Boxes.empty() && model.Pieces.size() == 1 && piece.Alias == "Body")
      model.Pieces[0] = std::move(piece);
    else if (old != model.Pieces.end())
      *old = std::move(piece);
    else
      model.Pieces.push_back(std::move(piece));
  } else if (first == "change") {
    model.Change = Rest(source.Text, first);
  } else if (first == "without") {
    for (size_t i = 1; i < words.size(); ++i) {
      const int bone = IndexOf(model.Bones, words[i]);
      // Marks only boxes read so far: a model "like" another can drop the old boxes of a bone and
      // then add its own with "on". Twins do not exist yet, but inherit the mark.
      for (ModelBox& box : model.Boxes) box.IsLeftOut |= box.Bone == bone;
    }
  } else if (first == "look") {
    ModelLook look{.Path = std::string(Word(words, 1))};
    // The last word that was an option. The loop ends at the first word that is none: in "look
    // Entities/Pig2 material swap acacia->coal" it stays at "material", and the recipe is what
    // follows.
    size_t last = 1;
    for (size_t i = 2; i < words.size() && last == i - 1; ++i)
      if (words[i] == "material")
        look.HasMaterial = true, last = i;
      else if (words[i].starts_with("surface="))
        look.Surface = words[i].substr(8), last = i;
      else if (words[i].starts_with("hair="))
        look.Hair = words[i].substr(5), last = i;
    look.Change = Rest(source.Text, words[last]);
    model.Looks.push_back(std::move(look));
  } else if (!model.Looks.empty()) {
    ModelLook& look = model.Looks.back();
    if (first == "hide")
      look.Hidden.insert(look.Hidden.end(), words.begin() + 1, words.end());
    else
      look.Paints.emplace_back(first, Rest(source.Text, first));
  } else if (!model.Boxes.empty()) {
    ModelBox& box = model.Boxes.back();
    const auto side = std::ranges::find(SIDES, first);
    if (side != std::end(SIDES)) {
      box.Sides.emplace_back(Side(side - std::begin(SIDES)), Rest(source.Text, first));
    } else if (first == "sides") {
      for (Side each : {Side::Front, Side::Left, Side::Back, Side::Right})
        box.Sides.emplace_back(each, Rest(source.Text, first));
    } else {
      throw std::runtime_error("What is " + std::string(first) + "?");
    }
  } else {
    throw std::runtime_error("What is " + std::string(first) + "?");
  }
} catch (const std::runtime_error& error) {
  const std::string what = error.what();
  throw std::runtime_error(what.find(".box:") == what.npos ? source.Place + ": " + what : what);
}

void ModelBook::ReadBone(const Words& words) {
  Model& model = _models.back();
  ModelBone bone;
  bone.Name = Word(words, 1);
  for (size_t i = 2; i < words.size(); ++i) {
    const std::string_view word = words[i];
    if (word == "on")
      bone.Parent = IndexOf(model.Bones, Word(words, ++i));
    else if (word == "at")
      bone.At = Three(words, i);
    else if (word == "turn")
      bone.Turn = Three(words, i);
    else if (word == "node")
      bone.Node = bone.Name;
    else if (word.starts_with("node="))
      bone.Node = word.substr(5);
    else if (word == "turned")
      bone.IsTurned = true;
    else if (word.starts_with("young="))
      bone.Young = Number(word.substr(6));
    else if (word == "mirror")
      bone.IsMirrored = true;
    else
      throw std::runtime_error("What is " + std::string(word) + "?");
  }
  // A bone that its object turns needs such an object, so it gets one of its own name by default.
  if (bone.IsTurned && bone.Node.empty()) bone.Node = bone.Name;
  // Boxes that follow hang on this bone, until another "bone" or "on".
  _bone = int(model.Bones.size());
  model.Bones.push_back(std::move(bone));
}

void ModelBook::ReadBox(std::string_view line) {
  Model& model = _models.back();
  if (_bone < 0) throw std::runtime_error("A box hangs on a bone");
  const Words words = Engine::Words(line);
  ModelBox box;
  box.Bone = _bone;
  size_t i = 0;
  box.Size = Three(words, i);
  // Turns a length into a share of the full size: with a width of 8, top=4,3 gives 4 / 8 = 0.5. A
  // size of 0 gives 1 instead of a division by zero.
  auto share = [](float part, float whole) { return whole > 0 ? part / whole : 1; };
  for (++i; i < words.size(); ++i) {
    const std::string_view word = words[i], value = word.substr(std::min(word.find('=') + 1, word.size()));
    if (word == "paint") {
      // Takes all that is left of the line, so "paint" has to come last.
      box.Paint = Rest(line, word);
      break;
    } else if (word == "at") {
      box.At = Three(words, i);
    } else if (word == "turn") {
      box.Turn = Three(words, i);
    } else if (word.starts_with("top=")) {
      box.Top = Two(value) / Vec2(1);
      box.Top = {share(box.Top.x, box.Size.x), share(box.Top.y, box.Size.z)};
    } else if (word.starts_with("end=")) {
      box.End = Two(value);
      // The second number is a height here and is divided by Size.y, whereas that of "top" is a
      // depth and goes with Size.z.
      box.End = {share(box.End.x, box.Size.x), share(box.End.y, box.Size.y)};
    } else if (word.starts_with("lean=")) {
      box.Lean = Two(value);
    } else if (word.starts_with("name=")) {
      box.Name = value;
    } else if (word.starts_with("piece=")) {
      // Turned into an index at once, so the "piece" line must stand above the box.
      box.Piece = PieceOf(model, value);
    } else if (word == "glow") {
      box.IsGlowing = true;
    } else {
      throw std::runtime_error("What is " + std::string(word) + "?");
    }
  }
  if (box.Name.empty()) {
    const std::string& bone = model.Bones[size_t(_bone)].Name;
    // Boxes with names of their own count too: the second box on Trunk is Trunk2, whatever the
    // first is called.
    const auto before = std::ranges::count(model.Boxes, _bone, &ModelBox::Bone);
    box.Name = before == 0 ? bone : bone + std::to_string(before + 1);
  }
  model.Boxes.push_back(std::move(box));
}

// Must run just once, after all reading: twins keep their mirror mark, and a second pass would try
// to mirror them again. Lines are no longer known here, so messages name the model.
void ModelBook::Finish() {
  for (Model& model : _models) try {
      Mirror(model);
    } catch (const std::runtime_error& error) {
      throw std::runtime_error(model.Name + ": " + error.what());
    }
}

}  // namespace Qel::Quarvo
