// The models of content/models: bones and boxes, in text. Lengths are sixteenths of a block; a model looks North, and
// stands on the ground at its origin.
//
//   model Pig anim=quadruped               what follows belongs to it, up to the next model
//   bone Trunk at 0 3 0                    a joint, within the one it is `on`; later boxes are fixed to it
//   box 11 9 13 at 0 0 0 paint coat acacia.3 | paste pig_spots
//   front paste pig_face 2 1               over that, on one side: front back left right top under, or sides for four
//   bone EarLeft on Head at -3 7 3 turn 50 0 0 mirror    and the same on the other side, as EarRight
//   piece Sedlo hidden                     what code shows and dyes by that name; boxes say piece=Sedlo
//   piece ArmorBoots as Boots surface=PATH   has another material; "as": boxes may also say piece=Boots
//   without Head Trunk                     leaves out all boxes of these bones, which keep their place on the texture
//   change swap acacia->coal                 a recipe for the whole texture, after its boxes
//   look Entities/Pig2 [material] [surface=NAME] [hair=COLOUR] swap acacia->coal   another texture for the same model;
//   lines below repaint boxes by name
//     Trunk coat coal.3                      Leg* for all whose names begin so, Trunk.front for one side
//     hide Hat Pack
//
// Of a bone: on=BONE at X Y Z, turn PITCH YAW ROLL, node or node=PATH (a scene object follows it), turned (that object
// turns it), young=1.4, mirror. Of a box: at X Y Z (the middle of its underside, from the joint), turn, top=W,D and
// end=W,H (the size of its upper and of its front face, when it narrows), lean=X,Z (of the upper face), name, piece,
// glow, soft. A box without depth, height or width is a cut-out, seen from both sides.
//
// "model B like A" repeats the lines of A first; "part NAME" names lines that models take over with "use NAME".
#pragma once

#include <array>
#include <cstdint>
#include <filesystem>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Maths.h"

namespace Qel::Quarvo {

enum class Side : uint8_t { Front, Left, Back, Right, Top, Under };

struct ModelBox {
  std::string Name;  // if not given, that of its bone, with a number from the second box on
  int Bone = 0, Piece = 0;
  Engine::Vec3 Size{1}, At{0}, Turn{0};
  Engine::Vec2 Top{1}, End{1}, Lean{0};  // shares of the full size; Lean in sixteenths
  bool IsGlowing = false, IsMirrored = false;
  bool IsLeftOut = false;  // keeps its place on the texture
  std::string Paint;
  std::vector<std::pair<Side, std::string>> Sides;
  int Original = -1;  // of a mirrored one: whose texture it shares

  bool IsFlat() const { return Size.x == 0 || Size.y == 0 || Size.z == 0; }
};

struct ModelBone {
  std::string Name, Node;
  bool IsTurned = false, IsMirrored = false;
  int Parent = -1;
  Engine::Vec3 At{0}, Turn{0};
  float Young = 1;
};

struct ModelPiece {
  std::string Name;
  bool IsShown = true;
  std::string Surface;  // material of its own; empty: the model's. Equal names share a texture, but not a draw call
  std::string Alias;    // another name for it in the lines of boxes
};

struct ModelLook {
  std::string Path;
  bool HasMaterial = false;  // whether there is a material of the same path
  std::string Hair;          // colour of the piece "Hair": this is what a player wears, and gets a preview
  std::string Surface;       // material whose texture it replaces; empty: the model's own
  std::string Change;        // a recipe for the finished texture
  std::vector<std::string> Hidden;
  std::vector<std::pair<std::string, std::string>> Paints;  // name of a box or of one side ("Trunk.front"), and recipe
};

struct Model {
  std::string Name, File;
  std::string Change;                                       // a recipe for the finished texture
  std::map<std::string, std::string, std::less<>> Options;  // anim, kind, view, stride ...
  std::vector<ModelBone> Bones;
  std::vector<ModelBox> Boxes;
  std::vector<ModelPiece> Pieces{{"Body", true, ""}};
  std::vector<ModelLook> Looks;

  std::string_view Option(std::string_view name, std::string_view otherwise = {}) const {
    auto found = Options.find(name);
    return found == Options.end() ? otherwise : std::string_view(found->second);
  }
};

class ModelBook {
 public:
  explicit ModelBook(const std::filesystem::path& folder);  // std::runtime_error names file and line

  const std::vector<Model>& All() const { return _models; }
  const Model* Find(std::string_view name) const;

 private:
  struct Source {
    std::string Place;  // file and line, for messages
    std::string Text;
  };
  void ReadFile(const std::filesystem::path& file);
  void ReadLine(const Source& source);
  void ReadBone(const std::vector<std::string_view>& words);
  void ReadBox(std::string_view line);
  void Finish();

  std::vector<Model> _models;
  std::map<std::string, std::vector<Source>, std::less<>> _parts;  // lines of parts and models, which others may repeat
  std::vector<Source>* _recorded = nullptr;
  bool _isPart = false;
  int _bone = -1;
};

}  // namespace Qel::Quarvo
