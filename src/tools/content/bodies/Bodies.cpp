/*
 * Builds the bodies of the game's creatures and things and writes them as assets. The constructor
 * does all the building: first the models from files, then a plain box for each needed kind that
 * still has no body. Each one is painted, given a graph of animations if it has a family, measured
 * so that its feet and its fall fit the ground, and enclosed in a box. Finished bodies are kept in
 * one list, which the lookups search and the writing methods go through without changing it.
 */
#include "tools/content/bodies/Bodies.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <set>
#include <stdexcept>
#include <utility>

#include "engine/base/Words.h"
#include "engine/gfx/MeshFile.h"
#include "helpers/game/EntityKinds.h"
#include "tools/content/AssetTarget.h"
#include "tools/content/PictureBook.h"
#include "tools/content/bodies/BodyView.h"
#include "tools/content/bodies/Gait.h"

namespace Qel::Quarvo {
namespace {

using Engine::Vec3;
using KitloCore::EntityId;

std::string Material(const std::string& shader, const std::string& texture) {
  return "<Material shader=\"" + shader + "\"><Texture name=\"_MainTex\" asset=\"" + texture + "\"/></Material>\n";
}

// Objects for nodes, nested as their paths are.
void WriteNodes(const std::vector<std::string>& paths, const std::string& above, std::string& text) {
  // Names already opened at this depth, so that "A/B" and "A/C" give one A with B and C inside.
  // The slash added for the next depth keeps a path from matching itself, which ends the
  // recursion.
  std::vector<std::string> done;
  for (const std::string& path : paths) {
    if (!path.starts_with(above)) continue;
    const std::string rest = path.substr(above.size()), name = rest.substr(0, rest.find('/'));
    if (name.empty() || std::ranges::find(done, name) != done.end()) continue;
    done.push_back(name);
    text += "<Object name=\"" + name + "\">";
    WriteNodes(paths, above + name + "/", text);
    text += "</Object>";
  }
}

// A model stands half a block below the middle of its view, with its soles on the ground; arms hang below the eyes.
std::string BodyTemplate(const BodyEntry& body, const std::string& name) {
  std::string text = "<Object name=\"" + name + "\" position=\"0 " +
                     (body.Source.Option("eyes").empty() ? "-0.5" : "-1.68") +
                     " 0\">\n  <Component type=\"BodyRenderer\" shape=\"Models/" + body.Source.Name + "\"/>\n";
  if (body.Graph) text += "  <Component type=\"Animator\" graph=\"Models/" + body.Source.Name + "\"/>\n";
  std::vector<std::string> nodes;
  for (const Engine::BodyBone& bone : body.Painted.Shape.Bones)
    if (!bone.Node.empty()) nodes.push_back(bone.Node);
  text += "  ";
  WriteNodes(nodes, "", text);
  return text + "\n</Object>\n";
}

// A mesh has no bones, so the resting place of each bone is worked into the positions here. The
// result refers to the two vectors, which the caller must keep until the mesh is written. Only the
// first surface is taken.
Engine::MeshView StaticMesh(const BodyEntry& body, std::vector<Vec3>& positions, std::vector<Engine::Vec2>& uvs) {
  Engine::BonePlace places[Engine::MAX_BONES];
  body.Painted.Shape.Place({}, false, places);
  const Engine::BodyShape::Surface& surface = body.Painted.Shape.Surfaces[0];
  for (const Engine::BodyVertex& vertex : surface.Vertices) {
    positions.push_back(places[vertex.Bone] * vertex.Position);
    uvs.push_back(vertex.Uv);
  }
  Engine::MeshView view{.Positions = positions, .Colors = {}, .Uvs = uvs, .Submeshes = {}};
  view.Submeshes[0] = surface.Indices;
  return view;
}

// Three decimals are enough for the values of a graph: 4 becomes "4.000".
std::string Written(float number) {
  char text[32];
  std::snprintf(text, sizeof text, "%.3f", double(number));
  return text;
}

// How high above the ground a dead body would lie, in blocks.
float LowestAtDeath(const BodyEntry& body) {
  // Needs a parsed graph. A body without this clip gets 0, which means no shift.
  const auto clip = std::ranges::find(body.Graph->Clips, "Death", &Engine::AnimatorGraph::Clip::Name);
  if (clip == body.Graph->Clips.end()) return 0;
  Engine::BonePlace places[Engine::MAX_BONES];
  // The pose at the very end of the clip, when the body has come to rest.
  body.Painted.Shape.Place(PoseOf(*clip, 1, body.Painted.Shape), false, places);
  float lowest = 1e9f;
  for (const Engine::BodyVertex& vertex : body.Painted.Shape.Surfaces[0].Vertices) {
    const std::string& bone = body.Painted.Shape.Bones[vertex.Bone].Name;
    const bool isTorso = bone == "Trunk" || bone == "Chest" || bone == "Belly";  // horns may dig into the ground
    if (isTorso && body.Painted.Shape.Pieces[vertex.Piece].IsShown)
      lowest = std::min(lowest, (places[vertex.Bone] * vertex.Position).y);
  }
  // The huge starting value is still there if no shown piece hangs on one of the three bones; then
  // there is nothing to measure and no shift.
  return lowest < 1e8f ? lowest : 0;
}

// A picture of a player in that outfit.
Pixmap Preview(const PaintedBody& body, const Pixmap& texture, Engine::Rgba8 hair) {
  Pixmap picture(64, 96);
  DrawBody(body, {.Yaw = 24, .Pitch = 8, .Scale = 45, .Dyes = {{"Hair", hair}}, .Textures = {{0, &texture}}}, picture,
           32, 92);
  return picture;
}

// The box that holds the body in all its poses: whatever lies outside of it may vanish at the edge of the picture.
Engine::Bounds Reach(const BodyEntry& body) {
  Engine::Bounds box;
  bool isFirst = true;
  auto add = [&](std::span<const Engine::BonePose> pose) {
    Engine::BonePlace places[Engine::MAX_BONES];
    body.Painted.Shape.Place(pose, false, places);
    for (const Engine::BodyShape::Surface& surface : body.Painted.Shape.Surfaces)
      for (const Engine::BodyVertex& vertex : surface.Vertices) {
        const Vec3 at = places[vertex.Bone] * vertex.Position;
        // The first corner sets the box instead of widening it, so the box's initial value leaves
        // no trace in the result.
        std::exchange(isFirst, false) ? void(box = {at, at}) : box.Include({at, at});
      }
  };
  add({});
  if (body.Graph)
    for (const Engine::AnimatorGraph::Clip& clip : body.Graph->Clips)
      for (int i = 0; i <= 8; ++i) add(PoseOf(clip, float(i) / 8, body.Painted.Shape));
  const Vec3 margin(0.15f);  // room for heads, which code turns besides the clips
  return {box.Min - margin, box.Max + margin};
}

}  // namespace

// Settings and animations are read ahead of the models because adding a body uses both.
Bodies::Bodies(PictureBook& book) : _settings(ReadEntitySettings(book.Folder())), _anims(book.Folder() / "anims") {
  const ModelBook models(book.Folder() / "models");
  for (const Model& model : models.All()) Add(model, model.Option("anim"), book);
  for (const BodyNeeds& needs : AllBodyNeeds())
    if (!OfKind(needs.Kind)) {
      Add(Plain(needs), needs.Family, book);
      _all.back().IsPlain = true;
    }
}

// Gives null when no model has that name.
const BodyEntry* Bodies::Find(std::string_view name) const {
  const auto found = std::ranges::find_if(_all, [name](const BodyEntry& body) { return body.Source.Name == name; });
  return found == _all.end() ? nullptr : &*found;
}

// Gives the first body that lists the kind, or null. One body may serve several kinds.
const BodyEntry* Bodies::OfKind(EntityId kind) const {
  const std::string name = KitloCore::ToString(kind);
  for (const BodyEntry& body : _all)
    if (std::ranges::count(Kinds(body), name) > 0) return &body;
  return nullptr;
}

void Bodies::Add(Model model, std::string_view family, PictureBook& book) try {
  BodyEntry body{.Source = std::move(model), .Painted = {}, .GraphText = {}, .Graph = {}};
  body.Painted = PaintBody(body.Source, book);
  if (!family.empty()) {
    const std::vector<std::string_view> kinds = Kinds(body);
    // Only the first kind of a body decides its speed, even when others share the model.
    const auto kind = kinds.empty() ? std::nullopt : KitloCore::FromName<EntityId>(kinds[0]);
    const auto settings = kind ? _settings.find(*kind) : _settings.end();
    AnimBook::Values values{{"pace", "1"}, {"run", "1"}, {"sneak", "1"}, {"lie", "0"}};
    auto read = [&] {
      body.GraphText = _anims.Text(body.Source.Name, family, values);
      body.Graph = Engine::AnimatorGraph::Parse(body.GraphText);
    };
    // The first of two rounds: this one gives clips to measure, the later one makes the graph that
    // is kept.
    read();
    // Turns blocks into pixels, 16 to a block, and the sign around: a trunk that ends 0.25 blocks
    // below the ground gives "4.000" and is lifted by as much.
    values["lie"] = Written(-16 * LowestAtDeath(body));
    const std::string_view given = body.Source.Option("stride");
    const auto strideOf = [&](std::string_view clip) {
      if (given.empty()) return MeasureStride(*body.Graph, body.Painted.Shape, clip);
      const size_t comma = given.find(',');
      // "1.2,2.5" gives 2.5 for "Run" and 1.2 for the others, as stof stops at the comma. A single
      // number serves for all three.
      return std::stof(std::string(given.substr(clip == "Run" && comma != given.npos ? comma + 1 : 0)));
    };
    body.Stride = strideOf("Move");
    // Stays 0 without settings, and then the speeds keep their value of 1.
    float walk = 0;
    if (settings != _settings.end()) {
      walk = settings->second.MovementData.WalkSpeed;
      // The game doubles the pace of all young, since most of them have the body of their parents at half its size.
      if (IsChildEntity(settings->first)) walk /= 2;
    }
    for (const auto& [name, clip] : {std::pair("pace", "Move"), {"run", "Run"}, {"sneak", "Sneak"}}) {
      // A clip with no stride of its own takes that of "Move". A walking speed of 3 with a stride
      // of 1.5 gives "2.000": the clip must run twice as fast for the feet to keep up with the
      // ground.
      const float own = strideOf(clip), stride = own > 0 ? own : body.Stride;
      if (walk > 0 && stride > 0) values[name] = Written(walk / stride);
    }
    read();
  }
  // Has to follow the second round, because the value for "lie" moves the poses that the box must
  // hold.
  body.Painted.Shape.Box = Reach(body);
  for (size_t i = 0; i < body.Source.Looks.size(); ++i)
    if (const ModelLook& look = body.Source.Looks[i]; !look.Hair.empty()) {
      // The painted looks stand in the same order as those of the model, so one index serves both.
      // The texture and its preview are handed to the picture book under names of their own.
      const Pixmap& texture = body.Painted.Looks[i].second;
      book.Provide(look.Path, texture);
      book.Provide(look.Path + ".preview", Preview(body.Painted, texture, book.Colors().Color(look.Hair)));
    }
  // Comes last, so a body that fails on the way never gets into the list.
  _all.push_back(std::move(body));
} catch (const std::runtime_error& error) {
  const std::string what = error.what();
  throw std::runtime_error(what.find(model.Name) == what.npos ? model.Name + ": " + what : what);
}

// A model for a kind that has none: a box of the right size, with everything that the game looks up.
Model Bodies::Plain(const BodyNeeds& needs) const {
  Model model;
  model.Name = KitloCore::ToString(needs.Kind);
  model.File = "plain";
  // Without this option the new body would not be found by its kind, nor written for it.
  model.Options["kind"] = model.Name;
  // Half the size of the box in blocks. The kind must have settings.
  const Vec3 half = [&] {
    const auto& extents = _settings.at(needs.Kind).BoxExtents;
    return Vec3(extents.x, extents.y, extents.z);
  }();
  // This must be the first bone, as the others name it as their parent by the index 0.
  model.Bones.push_back({.Name = "Trunk", .Node = {}, .At = Vec3(0)});
  for (std::string_view node : Engine::Words(needs.Nodes)) {
    // The last part of the path names the bone; a path without a slash is taken whole, since npos
    // + 1 is 0.
    const std::string name(node.substr(node.rfind('/') + 1));
    model.Bones.push_back({.Name = name,
                           .Node = std::string(node),
                           .IsTurned = name.starts_with("Paddle"),
                           .Parent = 0,
                           .At = {0, half.y * 24, half.z * 8}});
  }
  for (std::string_view piece : Engine::Words(needs.Pieces)) {
    std::string name(piece);
    if (name.starts_with('?')) name = name.substr(1);
    if (name == "Horse") name = "BodyHorse";
    // The first word renames a lone piece "Body" instead of adding a second one, so the trunk's
    // box, made below, belongs to the first piece asked for.
    if (model.Pieces.size() == 1 && model.Pieces[0].Name == "Body" && model.Boxes.empty() &&
        piece == Engine::Words(needs.Pieces)[0])
      model.Pieces[0].Name = name;
    else
      model.Pieces.push_back({name, false, {}});
  }
  // A kind without height gets its bones and pieces but no boxes.
  if (half.y > 0) {
    ModelBox box;
    box.Name = "Trunk";
    // Twice the half, at 16 pixels to a block: a half of 0.5 makes 16 pixels.
    box.Size = half * 32.0f;
    box.Paint = " fill clay.2";
    box.Sides = {{Side::Front, " fill clay.3"}};
    model.Boxes.push_back(box);
    // Starts at 1, as the trunk's box stands for piece 0. Each further piece gets a small cube at
    // the height of the box, one pixel further along z than the last, with the paint of the trunk.
    for (int i = 1; i < int(model.Pieces.size()); ++i) {
      ModelBox part = box;
      part.Name = model.Pieces[size_t(i)].Name;
      part.Piece = i;
      part.Size = Vec3(2);
      part.At = {0, half.y * 32, float(i)};
      model.Boxes.push_back(part);
    }
  }
  return model;
}

void Bodies::Write(AssetTarget& assets) const {
  WriteEntitySettings(_settings, assets);
  std::set<std::string> written;  // materials that several models have
  for (const BodyEntry& body : _all) {
    const std::string name = "Models/" + body.Source.Name;
    // Texture 0 is left to the code below, which writes it under the name of the body or of its
    // mesh. The others match the surfaces by index, and a material that several bodies share is
    // written by the first alone.
    for (size_t i = 1; i < body.Painted.Textures.size(); ++i)
      if (const std::string& path = body.Painted.Shape.Surfaces[i].Material; written.insert(path).second) {
        assets.WritePicture(path, body.Painted.Textures[i]);
        assets.WriteText(path + ".material", Material("Figure", path));
      }
    for (const auto& [path, texture] : body.Painted.Looks) assets.WritePicture(path, texture);
    for (const ModelLook& look : body.Source.Looks)
      if (look.HasMaterial) assets.WriteText(look.Path + ".material", Material("Figure", look.Path));
    if (const std::string mesh(body.Source.Option("mesh")); !mesh.empty()) {
      std::vector<Vec3> positions;
      std::vector<Engine::Vec2> uvs;
      assets.Write(mesh + ".mesh", Engine::WriteMesh(StaticMesh(body, positions, uvs)));
      assets.WritePicture(mesh, body.Painted.Textures[0]);
      assets.WriteText(mesh + ".material", Material(std::string(body.Source.Option("shader", "Item")), mesh));
      // A model that becomes a mesh is finished here: it gets no body file, animations, template
      // or entity.
      continue;
    }
    assets.Write(name + ".body", body.Painted.Shape.Write());
    assets.WritePicture(name, body.Painted.Textures[0]);
    assets.WriteText(name + ".material", Material("Figure", name));
    if (body.Graph) assets.WriteText(name + ".anim", body.GraphText);
    if (const std::string path(body.Source.Option("template")); !path.empty())
      assets.WriteText(path + ".xml", BodyTemplate(body, path.substr(path.rfind('/') + 1)));
    for (std::string_view kind : Kinds(body)) {
      // The elephant is the one kind whose model lies in its own template.
      const std::string view = "<Component type=\"" + std::string(body.Source.Option("view", "EntityGo")) + "\" id=\"" +
                               std::string(kind) + "\"/>";
      // For this kind the body goes inside the entity itself under the name "Model"; for other
      // kinds WriteLooks writes it as a template of its own.
      const std::string inside = kind == "Elephant" ? BodyTemplate(body, "Model") : "";
      assets.WriteText("Mobs/" + std::string(kind) + ".xml",
                       "<Object name=\"" + std::string(kind) + "\">" + view + inside + "</Object>\n");
    }
  }
}

void Bodies::WriteLooks(AssetTarget& bundle) const {
  for (const BodyEntry& body : _all)
    for (std::string_view kind : Kinds(body))
      if (kind != "Elephant") {
        const std::string name = "Ulbran" + std::string(kind);
        bundle.WriteText("Entities/" + std::string(kind) + "/" + name + ".xml", BodyTemplate(body, name));
      }
}

// Splits the option at its commas without trimming spaces. The parts point into the text of the
// body's option, so they must not be used once the body is gone or moved.
std::vector<std::string_view> Bodies::Kinds(const BodyEntry& body) {
  std::vector<std::string_view> kinds;
  for (std::string_view rest = body.Source.Option("kind"); !rest.empty();) {
    const size_t comma = std::min(rest.find(','), rest.size());
    kinds.push_back(rest.substr(0, comma));
    // The last part has no comma after it, so the step is cut to what is left: "a,b" removes 2
    // characters and then 1, which ends the loop.
    rest.remove_prefix(std::min(comma + 1, rest.size()));
  }
  return kinds;
}

}  // namespace Qel::Quarvo
