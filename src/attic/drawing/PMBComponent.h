// Gives its object the solid model of one sprite.
#pragma once

#include <string>

#include "engine/gfx/Pointers.h"
#include "engine/gfx/Sprite.h"
#include "engine/scene/Component.h"

namespace Qel::Quarvo {

class PMBComponent : public Engine::Component {
 public:
  Engine::SpritePtr Sprite;
  Engine::Vec3 Scale{1};
  bool RunOnStart = false;
  Engine::MaterialPtr Material;  // without UseAutoMaterial
  bool UseAutoMaterial = true;   // one with the sprite's texture
  std::string Shader;            // of that, unless UseUnlit
  bool UseUnlit = true;

  void GenerateMesh();  // the object needs a MeshRenderer
  Engine::MaterialPtr GenerateMaterial(const std::string& shader) const;

 protected:
  void OnStart() override {
    if (RunOnStart) GenerateMesh();
  }
};

}  // namespace Qel::Quarvo
