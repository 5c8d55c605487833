#include "tools/content/bodies/ToolMeshes.h"

#include <string>
#include <vector>

#include "engine/base/Maths.h"
#include "engine/gfx/MeshFile.h"
#include "items/PixelMeshBuilder.h"
#include "tools/content/AssetTarget.h"
#include "tools/content/PictureBook.h"

namespace Qel::Quarvo {
namespace {

struct Tool {
  const char *Name, *Picture;
  int Place;          // number of the picture on a sheet with others
  Engine::Vec2 Grip;  // pixels from the lower left corner of the picture
};

// The sheets of all kinds of wood and metal have the same outlines.
constexpr Tool TOOLS[] = {{"Pickaxe", "tools_iron", 0, {4.5f, 4.5f}},  {"Showel", "tools_iron", 1, {4, 4}},
                          {"Axe", "tools_iron", 2, {4.5f, 4.5f}},      {"Hoe", "tools_iron", 3, {4.5f, 4.5f}},
                          {"Sword", "tools_iron", 4, {3, 3}},          {"Bow", "lined_bow", 0, {8, 8}},
                          {"Hammer", "lined_hammer", 0, {4.5f, 4.5f}}, {"Trowel", "lined_trowel", 0, {4.5f, 4.5f}},
                          {"Trident", "lined_trident", 0, {6, 6}},     {"Crossbow", "lined_crossbow", 0, {6, 6}}};

}  // namespace

void WriteToolMeshes(PictureBook& book, AssetTarget& assets) {
  constexpr float PIXEL = 1.0f / Pixmap::CELL;
  const Engine::Quat upright = Engine::FromEuler({0, 0, 45});  // pictures show them aslant
  for (const Tool& tool : TOOLS) {
    PixelMeshBuilder builder(book.Find(tool.Picture).ToBitmap(), 127);
    builder.Scale = {PIXEL, PIXEL, PIXEL};
    builder.ReuseVertices = false;
    builder.BuildMesh({tool.Place * Pixmap::CELL, 0, Pixmap::CELL, Pixmap::CELL});
    Engine::MeshView view = builder.View();
    std::vector<Engine::Vec3> positions;
    const Engine::Vec2 grip = (tool.Grip - Engine::Vec2(Pixmap::CELL / 2)) * PIXEL;
    for (Engine::Vec3 at : view.Positions) positions.push_back(upright * (at - Engine::Vec3(grip, 0)));
    view.Positions = positions;
    assets.Write(std::string("WorldObjects/Models/") + tool.Name + ".mesh", Engine::WriteMesh(view));
  }
}

}  // namespace Qel::Quarvo
