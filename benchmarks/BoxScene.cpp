/*
 * Builds a single box with a plank picture and baked shading, a camera that looks at it and a
 * component that turns it. ShadedBox takes the plain box mesh and adds a grey vertex colour to
 * each corner, worked out from the direction of its face.
 */
#include "benchmarks/BoxScene.h"

#include "engine/assets/Bitmap.h"
#include "engine/frame/Time.h"
#include "engine/gfx/Camera.h"
#include "engine/gfx/Material.h"
#include "engine/gfx/Mesh.h"
#include "engine/gfx/MeshRenderer.h"
#include "engine/gfx/Texture.h"
#include "engine/scene/SceneObject.h"

namespace Qel::Quarvo {

namespace {

using namespace Engine;

// A full turn takes 9 seconds.
constexpr float DEGREES_PER_SECOND = 40;

class Turning : public Component {
  // The angle comes from the clock and is not added up, so it does not depend on the frame rate.
  void OnUpdate() override { Pose().SetEuler({0, static_cast<float>(Time::Now()) * DEGREES_PER_SECOND, 0}); }
};

// Planks: four boards, each with a light upper and a dark lower edge, joints in turn.
Bitmap Planks() {
  constexpr Rgba8 SHADES[] = {{74, 49, 39}, {110, 74, 51}, {148, 112, 69}, {184, 146, 92}, {216, 184, 124}};
  // The column of the joint in each board, from the lowest up.
  constexpr int JOINTS[] = {3, 11, 6, 14};
  Bitmap picture(16, 16);
  for (int y = 0; y < 16; ++y)
    for (int x = 0; x < 16; ++x) {
      int row = y % 4, grain = (x * 7 + y * 13 + x * y * 3) % 11;
      // The first test that fits wins: edges before joints, joints before grain. At (3, 1) there
      // is a joint, shade 1; at (1, 1) the grain is 23 % 11 = 1, shade 2.
      int shade = row == 0 ? 1 : row == 3 ? 4 : x == JOINTS[y / 4] ? 1 : grain < 2 ? 2 : 3;
      picture.Set(x, y, SHADES[shade]);
    }
  return picture;
}

}  // namespace

// Sides get darker from top to North and South, East and West, and bottom; lower corners lie in the shade.
Engine::MeshPtr ShadedBox() {
  MeshPtr plain = Mesh::Box();
  MeshView view = plain->View();
  std::vector<Rgba8> colors;
  for (size_t i = 0; i < view.Positions.size(); ++i) {
    // Needs four corners in a row for each face: corner 6 belongs to the face that starts at 4.
    // Two edges from its first corner give the outward direction.
    Vec3 out = Cross(view.Positions[i / 4 * 4 + 1] - view.Positions[i / 4 * 4],
                     view.Positions[i / 4 * 4 + 2] - view.Positions[i / 4 * 4]);
    float light = out.y > 0.5f ? 1 : out.y < -0.5f ? 0.4f : std::fabs(out.z) > 0.5f ? 0.86f : 0.7f;
    // The box is centred on 0, so y below 0 is a lower corner. On a North or South side it gets
    // 0.86 * 0.65, about 0.56.
    if (std::fabs(out.y) < 0.5f && view.Positions[i].y < 0) light *= 0.65f;
    uint8_t level = Color(light, 0, 0).ToRgba8().R;
    colors.push_back({level, level, level, 255});
  }
  // The view refers to data of plain and colors, so both must live until Create has run.
  view.Colors = colors;
  return Mesh::Create(view);
}

void BuildBoxScene() {
  Ref<Camera> camera = SceneObject::Create("Camera")->Add<Camera>();
  camera->Background = {0.47f, 0.68f, 0.93f};
  camera->FieldOfView = 40;
  camera->Pose().SetPosition({0, 1.3f, -2.8f});
  camera->Pose().LookAt({0, 0, 0});

  MaterialPtr planks = Material::Create("Plain");
  planks->SetMainTexture(Texture::Create(Planks()));
  ObjectRef box = SceneObject::Create("Box");
  box->Add<MeshRenderer>(ShadedBox(), std::vector{planks});
  box->Add<Turning>();
}

}  // namespace Qel::Quarvo
