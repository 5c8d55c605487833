// One beacon: its pyramid, its beam, and the two effects that were chosen. All that lasts of it is one byte of its
// block. Main thread.
#pragma once

#include <array>
#include <span>
#include <vector>

#include "engine/base/Event.h"
#include "kitlo/math/Vector3iD.h"
#include "mechanics/potions/Potion.h"
#include "shell/ports/IBeaconManager.h"
#include "shell/ports/IParticleManager.h"

namespace Qel::Quarvo {

class IWorld;

class BeaconParameters {
 public:
  Engine::Event<> OnUpdated;
  Quarvo::BeaconExtraParams BeaconExtraParams;  // the beam, as it was traced last

  bool Assembled() const { return _level > 0; }  // the pyramid has a whole layer, and the beam reaches the sky
  bool Enabled() const { return _enabled; }
  int Level() const { return _level; }  // whole layers from the top, 0 to 4
  BeaconStatusEffectType PrimaryEffect() const { return _primaryEffect; }
  BeaconStatusEffectType SecondaryEffect() const { return _secondaryEffect; }

  bool TryEnable(BeaconStatusEffectType primary, BeaconStatusEffectType secondary);
  bool TryDisable();
  void Update(const IWorld& world, const Vector3iD& worldPos);  // looks at the blocks
  int GetBeaconRange() const { return _level * 10 + 10; }       // blocks, east-west plus north-south
  std::vector<PotionPtr> GetEffects() const;
  int GetEffectDuration() const { return _level * 40 + 180; }  // ticks

  std::string ToString() const;  // for logs
  uint8_t ByteState() const;
  void DecodeState(uint8_t state);  // unknown codes read as no effect

 private:
  struct State {
    int Level;
    bool Enabled;
    BeaconStatusEffectType Primary, Secondary;
    bool operator==(const State&) const = default;
  };
  void Set(const State& state);
  bool CheckObstructed(const IWorld& world, const Vector3iD& worldPos);
  static BeaconStatusEffectType ValidateEffect(BeaconStatusEffectType effect, int level);

  int _level = 0;
  bool _enabled = false;
  BeaconStatusEffectType _primaryEffect = BeaconStatusEffectType::None, _secondaryEffect = BeaconStatusEffectType::None;
};

class Beacon {
 public:
  static constexpr int LAYERS = 4;  // of the pyramid; the n-th reaches n blocks to each side, and lies n below

  Beacon(const Vector3iD& worldPos, BlockData block) : WorldPos(worldPos) {
    Params.DecodeState(block.AdditionalData());
  }

  const Vector3iD WorldPos;
  BeaconParameters Params;

  bool Contains(const Vector3iD& worldPos) const;  // a change there may matter to it
};

}  // namespace Qel::Quarvo
