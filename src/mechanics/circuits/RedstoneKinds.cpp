// What each kind of part does with its power, its switches and its delays. Times are circuit ticks, ten a second.
#include <algorithm>

#include "blocks/Block.h"
#include "helpers/values/Conversions.h"
#include "mechanics/circuits/RedstoneEngine.h"
#include "mechanics/circuits/RedstoneSet.h"

namespace Qel::Quarvo {

using Kind = RedstoneKind;
using Part = RedstoneComponent;
using Circuits = RedstoneEngine;
using namespace RedstoneSides;

namespace {

constexpr uint8_t FULL = Part::FULL;
constexpr int OFF = 0, ON = 1, BREAKS = 2, SAMPLES = 2;  // values of RedstoneComponent::Planned
constexpr uint8_t CHARGED = RedstoneBehaviour::CHARGED;

void Switch(Circuits& engine, Part& part, uint8_t power) {
  const uint8_t activation = power ? FULL : uint8_t(0);
  if (std::exchange(part.Activation, activation) != activation) engine.Show(part);
  engine.SetPower(part, power);
}

// The signal of a button or observer does not outlast a save: it ends as if its time were over.
void EndSignal(Circuits& engine, Part& part) {
  if (part.Power || part.Activation) engine.Plan(part, 1, OFF);
}

// Who stood on a plate, a detector rail or a tripwire when the world was left comes to life some frames after the
// blocks. If the signal ended before that, doors would move and droppers fire at every loading.
void KeepPressed(Circuits& engine, Part& part) {
  constexpr int ARRIVAL = 30;
  if (part.Power || part.Activation) engine.Plan(part, ARRIVAL, OFF);
}

// --- Levers and blocks of redstone

void StartLever(Circuits&, Part& lever) {
  lever.Power = lever.Activation = lever.Block.AdditionalData() & 1 ? FULL : uint8_t(0);
}
void ActivateLever(Circuits& engine, Part& lever, const RedstoneActivationData& data) {
  Switch(engine, lever, data.IsActive() ? FULL : uint8_t(0));
}
void StartBlock(Circuits&, Part& block) { block.Power = FULL; }

// --- Buttons

int PressTime(const Part& button) { return button.Block.ItemId() == ItemId::Wooden_Button ? 15 : 10; }

void StartButton(Circuits& engine, Part& button) {
  if (button.Power || button.Activation) button.Power = button.Activation = FULL;
  EndSignal(engine, button);
}
void ActivateButton(Circuits& engine, Part& button, const RedstoneActivationData& data) {
  if (!data.IsActive()) return;
  Switch(engine, button, FULL);
  engine.Plan(button, PressTime(button) + 1, OFF);
}
void RunButton(Circuits& engine, Part& button, int) {
  if (!button.HasItem) Switch(engine, button, 0);
}

// --- Daylight sensors: the power follows the light one tick later

void StartSensor(Circuits& engine, Part& sensor) {
  sensor.Feed = sensor.Power;
  engine.Poll(sensor, true);
}
void LookSensor(Circuits& engine, Part& sensor) {
  const uint8_t light =
      engine.Blocks().Daylight(sensor.Column->Corner.Dimension, sensor.WorldPos, sensor.Block.DecorId() != 0);
  if (light == sensor.Feed) return;
  sensor.Feed = light;
  engine.Plan(sensor, 1, light);
}
void RunSensor(Circuits& engine, Part& sensor, int power) { Switch(engine, sensor, uint8_t(power)); }

// --- Tripwire hooks

void ActivateHook(Circuits& engine, Part& hook, const RedstoneActivationData& data) {
  if (data.IsActive()) RedstoneScheduler::CancelAction(hook);  // the end of an earlier signal would switch it off
  Switch(engine, hook, data.IsActive() ? FULL : uint8_t(0));
}
void RunHook(Circuits& engine, Part& hook, int planned) {
  constexpr int PULSE = 2;
  Switch(engine, hook, planned == BREAKS ? FULL : uint8_t(0));
  if (planned == BREAKS) engine.Plan(hook, PULSE, OFF);
}

// --- Plates and detector rails stay on for a while after each press and each release

struct Times {
  int AfterPress, AfterRelease;
};
constexpr Times PLATE{10, 5}, RAIL{4, 2};

void Release(Circuits& engine, Part& part) {
  const Times times = part.Kind == Kind::Plate ? PLATE : RAIL;
  part.Until = engine.Now();
  engine.Plan(part, std::max(part.Since + times.AfterPress, part.Until + times.AfterRelease) - engine.Now(), OFF);
}
void StartPlate(Circuits& engine, Part& part) {
  part.Since = engine.Now() - PLATE.AfterPress;
  KeepPressed(engine, part);
}
void ActivatePlate(Circuits& engine, Part& part, const RedstoneActivationData& data) {
  if (part.Kind == Kind::DetectorRail) {
    part.Level = std::min(data.AditionalDataForChestCarts, FULL);
    if (part.Due == 0 && data.IsActive() == part.IsActive()) return;  // only the fill level of its cart has changed
  }
  if (!data.IsActive()) return Release(engine, part);
  part.Since = engine.Now();
  RedstoneScheduler::CancelAction(part);
  Switch(engine, part, std::min(data.Data, FULL));
}
void RunSwitchOff(Circuits& engine, Part& part, int) { Switch(engine, part, 0); }

// --- Torches: out while what they hang on has power. The block changes at once, the power a tick later.

void StartTorch(Circuits&, Part& torch) {
  torch.Power = torch.Activation = torch.Block.ItemId() == ItemId::Redstone_Torch_active ? FULL : uint8_t(0);
}
void LookTorch(Circuits& engine, Part& torch) {
  const Part* support = torch.Near[torch.Back];
  if (!support || support->Kind == Kind::Observer) return;
  if (engine.IsPowered(torch) != torch.IsActive()) return;
  torch.Activation ^= FULL;
  engine.Show(torch);
  engine.Plan(torch, 1, torch.IsActive());
}
void RunTorch(Circuits& engine, Part& torch, int isOn) { engine.SetPower(torch, isOn ? FULL : uint8_t(0)); }

// --- Observers

bool IsLate(const Part& observer) {
  return observer.Activation == CHARGED && observer.Block.ContentData() == RedstoneBehaviour::SET_DOWN_EARLY;
}
void ActivateObserver(Circuits& engine, Part& observer, const RedstoneActivationData&) {
  if (!IsLate(observer) || observer.Due == 0) engine.Plan(observer, 1, ON);
}
void StartObserver(Circuits& engine, Part& observer) {
  if (observer.Block.ExtraData() >> 4 != CHARGED) return EndSignal(engine, observer);
  observer.Activation = CHARGED;  // until it has sent the pulse that was due
  engine.Plan(observer, IsLate(observer) ? 3 : 1, ON);
}
void RunObserver(Circuits& engine, Part& observer, int isOn) {
  Switch(engine, observer, isOn ? FULL : uint8_t(0));
  engine.Keep(observer);  // its block may still say that this pulse is due
  if (isOn) engine.Plan(observer, 1, OFF);
}

// --- Repeaters. One samples its input, shows that sample after its delay, and takes the next one in the same tick.
// While nothing would change it sleeps, but keeps this beat. A repeater with power that lies across it locks it: the
// sample that falls into that time is taken when it ends, and the beat starts there.

constexpr int LONGEST_DELAY = 4;
// While its column is away, its block keeps this beat, and a signal that has left the wire behind it: many clocks live
// by both. The activation of the block is one of these and the ticks until the repeater switches, or takes its next
// sample.
constexpr int SWITCHES = 2, LOOKS = 6;

int DelayOf(BlockData repeater) { return (repeater.AdditionalData() & 3) + 1; }

int32_t NextSample(const Part& repeater, int32_t from) {
  const int delay = DelayOf(repeater.Block);
  const int32_t past = from - repeater.Since;
  return past <= 0 ? repeater.Since : repeater.Since + (past + delay - 1) / delay * delay;
}

bool IsLocked(const Part& repeater) {
  for (int side = 0; side < 4; ++side) {
    const Part* near = repeater.Near[side];
    if (side % 2 != repeater.Back % 2 && near && near->Kind == Kind::Repeater && near->Power != 0 &&
        near->Back % 2 == side % 2)
      return true;
  }
  return false;
}

void StartRepeater(Circuits& engine, Part& repeater) {
  const bool isOn = repeater.Block.ItemId() == ItemId::Redstone_Repeater_active;
  const int kept = repeater.Block.ExtraData() >> 4;
  repeater.Power = repeater.Activation = isOn ? FULL : uint8_t(0);
  repeater.IsSampleDue = true;
  if (kept == CHARGED) {
    engine.Plan(repeater, DelayOf(repeater.Block), !isOn);
  } else if (kept > SWITCHES && kept <= SWITCHES + LONGEST_DELAY) {
    engine.Plan(repeater, kept - SWITCHES, !isOn);
  } else if (kept > LOOKS && kept <= LOOKS + LONGEST_DELAY) {
    repeater.IsSampleDue = false;
    repeater.Since = engine.Now() + kept - LOOKS - 1;
    repeater.Switched = engine.Now();
  }
}

uint8_t BeatOf(const Part& repeater, int32_t now) {
  constexpr int RECENTLY = 50;  // ticks since its last switch after which a repeater has no beat
  if (repeater.Due != 0 && repeater.Planned != SAMPLES) return uint8_t(SWITCHES + repeater.Due - now);
  const bool isStill = repeater.Switched == 0 || now - repeater.Switched >= RECENTLY;
  if (isStill || repeater.IsLocked || DelayOf(repeater.Block) == 1) return repeater.Activation;
  return uint8_t(LOOKS + (repeater.IsSampleDue ? 1 : NextSample(repeater, now + 1) - now));
}

void LookRepeater(Circuits& engine, Part& repeater) {
  const int32_t now = engine.Now();
  if (IsLocked(repeater)) {
    if (!std::exchange(repeater.IsLocked, true)) repeater.Until = now;
    return;
  }
  if (std::exchange(repeater.IsLocked, false) && repeater.Due == 0 && NextSample(repeater, repeater.Until) < now)
    repeater.IsSampleDue = true;
  if (repeater.Due != 0) return;
  const bool isOn = engine.IsPowered(repeater), differs = isOn != (repeater.Power != 0);
  if (!repeater.IsSampleDue && NextSample(repeater, now) > now) {
    if (differs) engine.Plan(repeater, NextSample(repeater, now) - now, SAMPLES);
    return;
  }
  repeater.IsSampleDue = false;
  repeater.Since = now;
  if (differs) engine.Plan(repeater, DelayOf(repeater.Block), isOn);
}

void RunRepeater(Circuits& engine, Part& repeater, int planned) {
  if (planned != SAMPLES) {
    Switch(engine, repeater, planned == ON ? FULL : uint8_t(0));
    repeater.Switched = engine.Now();
  }
  repeater.IsSampleDue = true;
}

// --- Comparators

uint8_t Read(const Part& comparator, int side) {
  const Part* near = comparator.Near[side];
  if (!near) return 0;
  const int back = OPPOSITE[side];
  switch (near->Kind) {
    case Kind::DetectorRail:  // it gives comparators only the fill level of its cart
      return 0;
    case Kind::Repeater:
    case Kind::Comparator:
      return near->Front == back ? near->Power : uint8_t(0);
    default:
      return RedstoneSet::IsPower(near->Kind) || near->Kind == Kind::Block || near->Kind == Kind::Wire ? near->Power
                                                                                                       : uint8_t(0);
  }
}

int ReadContainer(Circuits& engine, const Part& comparator, bool isDistant) {
  const DimensionType dimension = comparator.Column->Corner.Dimension;
  const Vector3i place = comparator.WorldPos + STEPS[comparator.Back] * (isDistant ? 2 : 1);
  const Part* part = engine.Find(dimension, place);
  if (part && part->Kind == Kind::DetectorRail) return part->Level;
  return engine.Blocks().ContainerLevel(dimension, place, Direction(comparator.Back), isDistant);
}

void StartComparator(Circuits& engine, Part& comparator) {
  const bool isTrue = bool(comparator.Block.AdditionalData() & 2) == (comparator.Power != 0);
  if (!(comparator.Block.AdditionalData() & 2)) comparator.Power = 0;
  comparator.Activation = comparator.Power ? FULL : uint8_t(0);
  comparator.Feed = comparator.Power;
  const auto kept = uint8_t(comparator.Block.ExtraData() >> 4);
  if (!isTrue || kept == comparator.Activation) return;
  comparator.Feed = kept;  // the power that was about to come
  engine.Plan(comparator, 1, kept);
}

void LookComparator(Circuits& engine, Part& comparator) {
  int sides = 0, rear = Read(comparator, comparator.Back);
  for (int side = 0; side < 4; ++side)
    if (side % 2 != comparator.Back % 2) sides = std::max<int>(sides, Read(comparator, side));
  int level = ReadContainer(engine, comparator, false);
  bool isDistant = false;
  if (level < 0) {
    const Vector3i place = comparator.WorldPos + STEPS[comparator.Back];
    const DimensionType dimension = comparator.Column->Corner.Dimension;
    isDistant = RedstoneSet::IsSuitableOpaqueBlock(engine.Blocks().GetBlockData(dimension, place));
    if (isDistant) level = ReadContainer(engine, comparator, true);
  }
  engine.Poll(comparator, level >= 0);
  if (level >= 0 && (rear == 0 || !isDistant)) rear = std::min<int>(level, FULL);
  const bool subtracts = comparator.Block.AdditionalData() & 1;
  const auto power = uint8_t(subtracts ? std::max(rear - sides, 0) : rear < sides ? 0 : rear);
  if (power == comparator.Feed) return;
  comparator.Feed = power;
  engine.Plan(comparator, std::max(comparator.Block.Block().TransmissionDelay(), 1), power);
}
void RunComparator(Circuits& engine, Part& comparator, int power) { Switch(engine, comparator, uint8_t(power)); }

// --- Mechanisms act when their power comes and when it goes. One that was saved with power has acted before.

void StartMechanism(Circuits&, Part& part) {
  part.Power = 0;
  part.IsPowered = part.IsActive();
}

void Obey(Circuits& engine, Part& part, bool isOn) {
  part.Activation = isOn ? FULL : uint8_t(0);
  engine.Show(part);
}

void LookMechanism(Circuits& engine, Part& part) {
  const bool isOn = engine.IsPowered(part);
  if (isOn == part.IsPowered) return;
  part.IsPowered = isOn;
  if (isOn == part.IsActive()) return;
  // A door that is built where power is already waits for the next signal.
  if (isOn && part.IsFresh && (part.Kind == Kind::Door || part.Kind == Kind::Trapdoor)) return;
  Obey(engine, part, isOn);
  engine.Act(part, isOn);
}

void StartLamp(Circuits&, Part& lamp) {  // a piston keeps only the lamp's block, which tells if it is lit
  lamp.Power = 0;
  lamp.IsPowered = lamp.Block.ItemId() == ItemId::Active_Redstone_Lamp;
  lamp.Activation = lamp.IsPowered ? FULL : uint8_t(0);
}
void LookLamp(Circuits& engine, Part& lamp) {
  const bool isOn = engine.IsPowered(lamp);
  if (std::exchange(lamp.IsPowered, isOn) != isOn) Obey(engine, lamp, isOn);
}

// A piston hears its state at the end of its first tick, and whenever it asks by an activation: a save may have ended
// its last move.
void LookPiston(Circuits& engine, Part& piston) {
  const bool isOn = engine.IsPowered(piston);
  if (isOn == piston.IsPowered && !piston.IsFresh) return;
  piston.IsPowered = isOn;
  if (isOn != piston.IsActive()) Obey(engine, piston, isOn);
  engine.Act(piston, isOn);
}
void ActivatePiston(Circuits& engine, Part& piston, const RedstoneActivationData&) {
  piston.IsFresh = true;
  engine.Look(piston);
}

void LookTnt(Circuits& engine, Part& tnt) {  // TNT is lit only once
  if (!tnt.IsActive()) LookMechanism(engine, tnt);
}

void LookDropper(Circuits& engine, Part& dropper) {
  constexpr int DELAY = 2;
  const bool isOn = engine.IsPowered(dropper);
  if (isOn == dropper.IsPowered) return;
  dropper.IsPowered = isOn;
  if (isOn != dropper.IsActive()) engine.Plan(dropper, DELAY, isOn);
}
void RunDropper(Circuits& engine, Part& dropper, int isOn) {
  Obey(engine, dropper, isOn);
  if (isOn) engine.Act(dropper, true);
}

}  // namespace

void RedstoneEngine::BreakCircuit(Part& hook) {
  constexpr int DELAY = 5;
  if (hook.Kind == Kind::Hook && !hook.IsResting) Plan(hook, DELAY, BREAKS);
}

void RedstoneEngine::LayItem(Part& button, bool isThere) {
  if (button.Kind != Kind::Button || button.IsResting) return;
  button.HasItem = isThere;
  if (isThere)
    Activate(button, {.Data = FULL});
  else if (button.IsActive())
    Plan(button, 1, OFF);
}

uint8_t RedstoneBehaviour::ActivationForSaves(const Part& part, int32_t now) {
  if (part.Kind == Kind::Repeater) return BeatOf(part, now);
  return part.Kind == Kind::Comparator && part.Feed != part.Power ? part.Feed : part.Activation;
}

const RedstoneBehaviour& RedstoneBehaviour::Of(Kind kind) {
  constexpr RedstoneBehaviour MECHANISM{StartMechanism, nullptr, nullptr, LookMechanism};
  static constexpr auto ROWS = [=] {
    std::array<RedstoneBehaviour, size_t(Kind::Piston) + 1> rows{};
    auto row = [&](Kind of) -> RedstoneBehaviour& { return rows[size_t(of)]; };
    row(Kind::Lever) = {StartLever, ActivateLever, nullptr, nullptr};
    row(Kind::Button) = {StartButton, ActivateButton, RunButton, nullptr};
    row(Kind::Sensor) = {StartSensor, nullptr, RunSensor, LookSensor};
    row(Kind::Hook) = {KeepPressed, ActivateHook, RunHook, nullptr};
    row(Kind::Plate) = {StartPlate, ActivatePlate, RunSwitchOff, nullptr};
    row(Kind::DetectorRail) = {StartPlate, ActivatePlate, RunSwitchOff, nullptr};
    row(Kind::Torch) = {StartTorch, nullptr, RunTorch, LookTorch};
    row(Kind::Observer) = {StartObserver, ActivateObserver, RunObserver, nullptr};
    row(Kind::Block) = {StartBlock, nullptr, nullptr, nullptr};
    row(Kind::Repeater) = {StartRepeater, nullptr, RunRepeater, LookRepeater};
    row(Kind::Comparator) = {StartComparator, nullptr, RunComparator, LookComparator};
    row(Kind::Lamp) = {StartLamp, nullptr, nullptr, LookLamp};
    row(Kind::Dropper) = {StartMechanism, nullptr, RunDropper, LookDropper};
    for (Kind of : {Kind::Door, Kind::Trapdoor, Kind::FenceGate, Kind::Hopper, Kind::PlainRail}) row(of) = MECHANISM;
    row(Kind::Piston) = {StartMechanism, ActivatePiston, nullptr, LookPiston};
    row(Kind::Tnt) = {StartMechanism, nullptr, nullptr, LookTnt};
    return rows;
  }();
  return ROWS[size_t(kind)];
}

void RedstoneBehaviour::SetDelay(Circuits& engine, Part& repeater, BlockData block) {
  // The sample that is under way ends when it would have. One that fell into a lock is taken when that ends.
  if (repeater.Due != 0 || DelayOf(block) == DelayOf(repeater.Block)) return;
  if (repeater.IsLocked && NextSample(repeater, repeater.Until) < engine.Now()) repeater.IsSampleDue = true;
  repeater.Since = NextSample(repeater, engine.Now());
}

}  // namespace Qel::Quarvo
