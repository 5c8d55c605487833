// One part of a circuit: a wire, a switch, a door, or a solid block that carries power between them. The engine owns
// all parts; one is good until the next circuit tick.
#pragma once

#include "kitlo/math/Vector3i.h"
#include "native/BlockData.h"

namespace Qel::Quarvo {

struct RedstoneColumn;

// Sides of a part are directions: South, East, North, West, Up, Down.
namespace RedstoneSides {
inline constexpr int UP = 4, DOWN = 5;
inline constexpr int OPPOSITE[] = {2, 3, 0, 1, 5, 4};
inline constexpr Vector3i STEPS[] = {{0, 0, -1}, {1, 0, 0}, {0, 0, 1}, {-1, 0, 0}, {0, 1, 0}, {0, -1, 0}};
}  // namespace RedstoneSides

enum class RedstoneKind : uint8_t {
  None,
  // Sources: they give power of their own.
  Lever,
  Button,
  Sensor,
  Hook,
  Plate,
  DetectorRail,
  Torch,
  Observer,
  Block,
  // Conductors: they pass power on.
  Wire,
  Repeater,
  Comparator,
  Rail,    // powered and activator rails
  Opaque,  // a solid block
  // Mechanisms: they do something with power. Lamps and droppers are solid blocks, too.
  Lamp,
  Dropper,
  Door,
  Trapdoor,
  FenceGate,
  Hopper,
  Tnt,
  PlainRail,
  Piston,
};

class RedstoneComponent {
 public:
  static constexpr int SIDES = 6, MOST_LINKS = 8;
  static constexpr uint8_t NO_SIDE = 7, FULL = 15;

  bool IsActive() const { return Activation != 0; }
  uint8_t PowerLevel() const { return Power; }
  uint8_t ExtraData() const { return uint8_t(Power | Activation << 4); }  // the byte that its block keeps

  RedstoneColumn* Column = nullptr;
  Vector3i WorldPos;
  uint16_t Cell = 0;  // of its column
  RedstoneKind Kind = RedstoneKind::None;
  BlockData Block;  // as it was last seen or written

  uint8_t Power = 0;       // 0 to 15: what it gives
  uint8_t Activation = 0;  // 0 to 15: the state that its block shows; above 0: switched on
  uint8_t Feed = 0;   // wires: the best input that is no wire. Sensors, comparators: the power that is about to come
  uint8_t Level = 0;  // detector rails: what a comparator reads

  uint8_t Back = NO_SIDE;   // where its input is, or what it hangs on
  uint8_t Front = NO_SIDE;  // where its output is; of pistons the side that pushes
  uint8_t Out = 0;          // bits of sides: who there takes power from it
  uint8_t Strong = 0;       // and which of these are solid blocks that it powers strongly
  uint8_t LinkCount = 0;

  uint8_t Planned = 0;   // what happens when its delay has run out
  uint8_t Queued = 0;    // in which lists of this tick it is
  int32_t Due = 0;       // the tick in which that is; 0: no delay runs
  int32_t Since = 0;     // tick of a repeater's last sample, or of a plate's last press
  int32_t Until = 0;     // tick since when a repeater is locked, or of a plate's last release
  int32_t Switched = 0;  // tick when a repeater last switched; 0: not since it was loaded
  int32_t Rested = 0;    // since when it rests; see RedstoneEngine
  int32_t Node = 0;      // of RedstoneRings, while it searches

  bool IsResting = false;
  bool RingRests = false;    // delays: they rest because a part of their ring does
  bool IsFresh = true;       // has not looked at its inputs yet
  bool IsPowered = false;    // its inputs gave power when it last looked
  bool IsStrong = false;     // solid blocks: powered by a source
  bool IsWeak = false;       // solid blocks: powered only by wires
  bool IsLocked = false;     // repeaters
  bool IsSampleDue = false;  // repeaters
  bool IsPolled = false;     // looks in every tick
  bool HasItem = false;      // wooden buttons: something lies on it
  bool IsVisited = false;    // by a search that is under way
  bool IsChanged = false;    // solid blocks: their neighbours must hear of it
  bool IsNews = false;       // others must hear that its block changes
  bool IsWaiting = false;    // an activation has come while it rested:
  uint8_t Waiting = 0, WaitingLevel = 0;
  uint8_t Before = 0;  // wires: the power before this tick

  RedstoneComponent* Near[SIDES] = {};
  RedstoneComponent* Links[MOST_LINKS] = {};  // the wires or rails that it is connected with
};
static_assert(sizeof(RedstoneComponent) < 256);

}  // namespace Qel::Quarvo
