// The beams of beacons as they are seen: columns of light that turn slowly. One mesh for all of them. Main thread.
#pragma once

#include <unordered_map>
#include <vector>

#include "engine/gfx/DrawScene.h"
#include "kitlo/math/Vector3iD.h"
#include "shell/ports/IParticleManager.h"

namespace Qel::Quarvo {

class BeaconBeams {
 public:
  static constexpr double BeaconBeamMeshScrollSpeed = -2;  // widths of the picture a second: upwards

  BeaconBeams() = default;
  BeaconBeams(const BeaconBeams&) = delete;
  ~BeaconBeams() { Engine::DrawScene::Remove(_entry); }

  void Show(const Vector3iD& worldPos, const BeaconExtraParams& beam);  // in place of its former one
  void Hide(const Vector3iD& worldPos) { _beams.erase(worldPos); }
  void OnUpdate(KitloCore::DimensionType dimension);  // every frame; only those there are drawn

 private:
  std::unordered_map<Vector3iD, std::vector<BeamData>> _beams;
  std::vector<Engine::InstanceData> _instances;
  Engine::DrawRef _entry;
  Engine::MaterialPtr _material;
};

}  // namespace Qel::Quarvo
