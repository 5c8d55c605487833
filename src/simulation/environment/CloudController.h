// A layer of flat clouds that drifts westwards over the world without end. Their mesh is made anew on a worker whenever
// the player has come to another of their cells. Main thread.
#pragma once

#include <memory>

#include "core/jobs/IThreadTask.h"
#include "engine/base/Vec.h"
#include "engine/gfx/DrawScene.h"
#include "kitlo/math/Vector2i.h"

namespace Qel::Quarvo {

class CloudController {
 public:
  static constexpr float CloudsHeight = 130, CloudPixelSize = 12, CloudsOpacity = 0.8f;
  static constexpr float Speed = 0.6f;  // blocks a second

  CloudController();
  ~CloudController();
  CloudController(const CloudController&) = delete;

  void UpdateCloudsParams(int renderDistance);  // columns
  void Follow(Engine::Vec3 playerPos);          // every frame
  void SetBrightness(float value);
  void SetRainy(float value);
  void SetEnabled(bool value);
  void FallAsleep();  // every frame while the player does: they fade away

 private:
  struct Builder;

  void RebuildCloudsMesh(Vector2i cell);
  void UpdateColor();

  std::shared_ptr<Builder> _builder;  // shared with a build that is still running when this dies
  Core::JobRef _job;
  Engine::MeshPtr _mesh;
  Engine::MaterialPtr _material;
  Engine::DrawRef _depth, _entry;
  Vector2i _curCloudMapPos;  // cell that the mesh was made for
  int _mapSize = 0;          // cells on each side
  float _cloudsOffsetX = 0, _brightness = 0, _rainy = 0;
  bool _enabled = true, _canMeshRebuild = true, _hasMesh = false;
};

}  // namespace Qel::Quarvo
