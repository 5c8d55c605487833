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
  Engine::MaterialPtr Material;  // used unless UseAutoMaterial is set
  bool UseAutoMaterial = true;   // makes a material with the sprite's texture
  std::string Shader;            // shader of the automatic material, unless UseUnlit is set
  bool UseUnlit = true;

  void GenerateMesh();  // the object needs a MeshRenderer
  Engine::MaterialPtr GenerateMaterial(const std::string& shader) const;

 protected:
  void OnStart() override {
    if (RunOnStart) GenerateMesh();
  }
};

}  // namespace Qel::Quarvo
