// Draws a mesh where its object stands: the component over one entry of DrawScene.
#pragma once
#include <vector>

#include "engine/gfx/DrawScene.h"
#include "engine/scene/Component.h"

namespace Qel::Engine {

class MeshRenderer : public Component {
 public:
  MeshRenderer() = default;
  MeshRenderer(MeshPtr mesh, std::vector<MaterialPtr> materials);

  void SetMesh(MeshPtr mesh);
  const MeshPtr& Mesh() const { return _mesh; }
  void SetMaterials(std::vector<MaterialPtr> materials);
  void SetMaterial(int index, MaterialPtr material);  // the list grows when needed
  const MaterialPtr& Material(int index = 0) const;   // with fewer, the last one
  void SetProperties(const PropertyBlock& block);
  const PropertyBlock& Properties() const { return _block; }
  void SetTint(Rgba8 tint);

  Bounds WorldBounds() const;
  static void FollowAll();  // updates draw entries from their objects' poses; every camera does so before it draws

  bool SetField(std::string_view name, std::string_view value) override;

 protected:
  void OnCreate() override;
  void OnEnable() override;
  void OnDisable() override;
  void OnDestroy() override;

 private:
  void Follow() const;

  MeshPtr _mesh;
  std::vector<MaterialPtr> _materials;
  PropertyBlock _block;
  DrawRef _entry;
  mutable uint32_t _poseVersion = 0;
  mutable uint8_t _layer = 0;
};

}  // namespace Qel::Engine
