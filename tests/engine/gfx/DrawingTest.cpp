#include "engine/gfx/Camera.h"
#include "engine/gfx/Material.h"
#include "engine/gfx/Mesh.h"
#include "engine/gfx/MeshRenderer.h"
#include "engine/gfx/Texture.h"
#include "engine/scene/SceneObject.h"
#include "tests/support/Offscreen.h"
#include "tests/support/Picture.h"

namespace Qel::Engine {
namespace {

using DrawingTest = Testing::Offscreen;

TEST_F(DrawingTest, Box) {
  Ref<Camera> camera = SceneObject::Create("Camera")->Add<Camera>();
  camera->Background = {0.5f, 0.7f, 1};
  camera->Pose().SetPosition({0, 1, -3});
  camera->Pose().LookAt({0, 0, 0});
  Bitmap squares(2, 2, {200, 120, 60, 255});
  squares.Set(0, 0, {255, 255, 255, 255});
  MaterialPtr material = Material::Create("Plain");
  material->SetMainTexture(Texture::Create(squares));
  ObjectRef box = SceneObject::Create("Box");
  box->Add<MeshRenderer>(Mesh::Box(), std::vector{material});
  box->Pose.SetEuler({0, 30, 0});
  Testing::ExpectPicture(Draw(), "engine/pictures/box");
}

}  // namespace
}  // namespace Qel::Engine
