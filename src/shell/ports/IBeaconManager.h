// Beacons: which of them stand on a whole pyramid, and what they give to the player near them. Main thread.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "core/signals/Signal.h"
#include "kitlo/enums/Enum.h"
#include "kitlo/math/Vector3iD.h"
#include "native/BlockData.h"

namespace Qel::Quarvo {

class Chunk;

QEL_ENUM(BeaconStatusEffectType, int16_t, None = -1, Speed = 0, Haste = 1, Resistance = 2, JumpBoost = 3, Strength = 4,
         Regeneration = 5)

// What the screen of a beacon shows. It asks for a new one when the signal fires; either may outlive the other.
class BeaconInfo {
 public:
  bool Assembled = false, Enabled = false;
  int Level = 0;  // of the pyramid, 0 to 4
  KitloCore::Vector3iD WorldPos;
  BeaconStatusEffectType PrimaryEffect = BeaconStatusEffectType::None, SecondaryEffect = BeaconStatusEffectType::None;
  Core::Signal<> BeaconParametersChanged{1};

  std::string ToString() const {  // for logs, in one line
    const auto text = [](bool is) { return is ? "true" : "false"; };
    return std::string("{ \"Assembled\": ") + text(Assembled) + ", \"Enabled\": " + text(Enabled) +
           ", \"Level\": " + std::to_string(Level) + ", \"WorldPos\": " + WorldPos.ToString() +
           ", \"PrimaryEffect\": \"" + KitloCore::ToString(PrimaryEffect) + "\", \"SecondaryEffect\": \"" +
           KitloCore::ToString(SecondaryEffect) + "\" }";
  }
};

class IBeaconManager {
 public:
  virtual ~IBeaconManager() = default;

  virtual std::vector<KitloCore::Vector3iD> GetBeacons() const = 0;
  virtual std::shared_ptr<BeaconInfo> GetBeaconInfo(const KitloCore::Vector3iD& worldPos) = 0;  // null: none
  // False: the pyramid of the beacon does not allow these effects.
  virtual bool EnableBeacon(const KitloCore::Vector3iD& worldPos, BeaconStatusEffectType primary,
                            BeaconStatusEffectType secondary) = 0;
  virtual bool DisableBeacon(const KitloCore::Vector3iD& worldPos) = 0;
  virtual void RegisterFromSave(Vector3i worldPos, Chunk& chunk, BlockData block) = 0;  // when its column is loaded
};

}  // namespace Qel::Quarvo
