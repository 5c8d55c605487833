// The archer, who keeps out of the sun. Main thread.
#pragma once

#include <vector>

#include "entities/species/foes/Foe.h"

namespace Qel::Quarvo {

class Skeleton final : public Foe {
 public:
  static constexpr int MaxDistanceToSearchForShelter = 100;  // squared, blocks
  static constexpr int ChunksToCheck = 4;                    // columns searched for shade: the farthest ones around it

  explicit Skeleton(IServiceLocator& container);

  bool NeedGoFromHazard(HazardKind kind) override { return kind != HazardKind::Water; }
  void Init(Chunk* chunk, const EntityData& data, bool loaded) override;
  void Attack(LivingCreature& target) override;
  bool CheckPosition(Vector3i pos) const override;  // it is night there, or shady

 protected:
  void Think(int64_t tick) override;

 private:
  struct Candidate {
    Vector3i WorldPos;
    int Distance;  // squared, blocks
  };

  Vector3i FindShade();
  void AddSurfaces(Vector3i here);
  void AddPlacesNear(Vector3i here);

  Vector3i _targetPos, _lastPosition;  // where it seeks shade; where it was when it looked for that, or zero
  std::vector<Candidate> _candidates;  // of the search that runs
  StuckTest _stuck;
};

}  // namespace Qel::Quarvo
