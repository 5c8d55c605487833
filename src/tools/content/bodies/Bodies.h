// All bodies of the game: models with their textures, their clips, and the templates by which the game finds them.
//
// Options of a model: kind=Pig (templates Mobs/Pig and Entities/Pig/UlbranPig), template=PATH (one of its own),
// mesh=PATH (no body: a mesh that is held or thrown, with its material), anim=FAMILY, stride=BLOCKS (else it is
// measured), view=TYPE (component of the template Mobs/..., else EntityGo).
#pragma once

#include <functional>
#include <map>
#include <string>
#include <vector>

#include "engine/anim/AnimatorGraph.h"
#include "tools/content/EntitySettings.h"
#include "tools/content/bodies/AnimBook.h"
#include "tools/content/bodies/BodyNeeds.h"
#include "tools/content/bodies/BodyPainter.h"
#include "tools/content/bodies/ModelBook.h"

namespace Qel::Quarvo {

class AssetTarget;
class PictureBook;

struct BodyEntry {
  Model Source;
  PaintedBody Painted;
  std::string GraphText;
  Engine::AnimatorGraphPtr Graph;
  float Stride = 0;      // blocks that the body moves on in one cycle of "Move"
  bool IsPlain = false;  // nobody has drawn it yet
};

class Bodies {
 public:
  explicit Bodies(PictureBook& book);  // std::runtime_error names file and line

  const std::vector<BodyEntry>& All() const { return _all; }
  const BodyEntry* Find(std::string_view name) const;
  const BodyEntry* OfKind(KitloCore::EntityId kind) const;
  const EntitySettings& Settings() const { return _settings; }

  static std::vector<std::string_view> Kinds(const BodyEntry& body);  // the kinds of entities that have this body

  void Write(AssetTarget& assets) const;
  void WriteLooks(AssetTarget& bundle) const;  // templates of the bundle "entities"

 private:
  void Add(Model model, std::string_view family, PictureBook& book);
  Model Plain(const BodyNeeds& needs) const;

  EntitySettings _settings;
  AnimBook _anims;
  std::vector<BodyEntry> _all;
};

}  // namespace Qel::Quarvo
