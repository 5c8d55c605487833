/*
 * Works out what a beacon does from the blocks around it and packs the result into one byte.
 * Update traces the beam upwards, counts whole pyramid layers below and drops effects that the
 * level doesn't carry; DecodeState restores the same state from the byte that ByteState made.
 * Both, like TryEnable and TryDisable, end in Set, which raises OnUpdated when something differs.
 * GetEffects then turns the state into potions.
 */
#include "mechanics/beacons/Beacon.h"

#include <cstdlib>

#include "blocks/Block.h"
#include "blocks/Is.h"
#include "helpers/values/ColorExtra.h"
#include "mechanics/potions/PotionSet.h"
#include "world/IWorld.h"
#include "world/VoxelPtr.h"

namespace Qel::Quarvo {

using enum BeaconStatusEffectType;
using KitloCore::PotionType;

namespace {

constexpr int TOP = 127;

struct Effect {
  PotionType Potion;
  int Level;  // of the pyramid, that it needs
};
// Indexed by the value of BeaconStatusEffectType, so the order must match that enum. None has no
// entry here and must be sorted out before a lookup.
constexpr Effect EFFECTS[] = {{PotionType::Swiftness, 1}, {PotionType::Haste, 1},    {PotionType::Absorption, 2},
                              {PotionType::Leaping, 2},   {PotionType::Strength, 3}, {PotionType::Regeneration, 4}};

bool IsOfPyramid(ItemId id) {
  return Is::OneOf<ItemId::Block_of_Iron, ItemId::Block_of_Gold, ItemId::Block_of_Diamond, ItemId::Block_of_Emerald>(
      id);
}

Engine::Rgba8 Blend(Engine::Rgba8 a, Engine::Rgba8 b) {
  const auto half = [](int x, int y) { return uint8_t((x + y) / 2); };
  return {half(a.R, b.R), half(a.G, b.G), half(a.B, b.B), half(a.A, b.A)};
}

}  // namespace

// --- State

void BeaconParameters::Set(const State& state) {
  // Without this check each Update would raise the event, even when nothing had changed. The beam
  // is not compared: a new colour alone raises nothing.
  if (state == State{_level, _enabled, _primaryEffect, _secondaryEffect}) return;
  _level = state.Level;
  _enabled = state.Enabled;
  _primaryEffect = state.Primary;
  _secondaryEffect = state.Secondary;
  OnUpdated.Raise();
}

std::string BeaconParameters::ToString() const {
  const auto word = [](bool value) { return value ? "True" : "False"; };
  return std::string("[BeaconParameters: Assembled: ") + word(Assembled()) + ", Enabled: " + word(_enabled) +
         ", Level: " + std::to_string(_level) + ", PrimaryEffect: " + KitloCore::ToString(_primaryEffect) +
         ", SecondaryEffect: " + KitloCore::ToString(_secondaryEffect) + "]";
}

// Bit 0 is assembled, bit 1 enabled, bits 2 and 3 the level minus one, bits 4 to 6 the primary
// effect, bit 7 Regeneration as the second. Level 3, enabled, with effect 2 gives 1 + 2 + 8 + 32 =
// 43. Level 0 sets the level bits too, but DecodeState ignores them while bit 0 is clear.
uint8_t BeaconParameters::ByteState() const {
  const bool isPlain = _primaryEffect != None && _primaryEffect != Regeneration;
  const int switches = int(Assembled()) | int(_enabled) << 1 | (_level - 1) * 4;
  return uint8_t(switches + (isPlain ? int(_primaryEffect) << 4 : 0) + (_secondaryEffect == Regeneration ? 128 : 0));
}

void BeaconParameters::DecodeState(uint8_t state) {
  const bool isAssembled = state & 1, isEnabled = isAssembled && state & 2;
  const int level = isAssembled ? (state >> 2 & 3) + 1 : 0, code = state >> 4 & 7;
  // Codes from Regeneration upwards become None, as it can't be a primary effect. With bit 7 clear
  // the second effect repeats the primary one.
  const BeaconStatusEffectType primary = isEnabled && code < int(Regeneration) ? BeaconStatusEffectType(code) : None;
  const BeaconStatusEffectType secondary = isEnabled && state & 128 ? Regeneration : primary;
  Set({level, isEnabled, primary, level == Beacon::LAYERS ? secondary : None});  // a second effect needs a full pyramid
}

// Takes the effects as they are given; whether the level carries the primary one is checked in the
// next Update.
bool BeaconParameters::TryEnable(BeaconStatusEffectType primary, BeaconStatusEffectType secondary) {
  if (_enabled || !Assembled()) return false;
  Set({_level, true, primary, secondary});
  return true;
}

bool BeaconParameters::TryDisable() {
  if (!_enabled) return false;
  // The effects stay until the next Update, which clears them because the beacon is off.
  Set({_level, false, _primaryEffect, _secondaryEffect});
  return true;
}

// --- Pyramid and beam

void BeaconParameters::Update(const IWorld& world, const Vector3iD& worldPos) {
  int level = 0;
  if (CheckObstructed(world, worldPos))
    BeaconExtraParams.BeamDatas.clear();
  else
    for (bool isWhole = true; level < Beacon::LAYERS; ++level) {
      // Layer n lies n below and is a square of 2n + 1 blocks a side: 9 blocks, then 25, 49 and
      // 81. The first gap ends the count, so whole layers under a broken one add nothing.
      const int reach = level + 1;
      for (int x = -reach; isWhole && x <= reach; ++x)
        for (int z = -reach; isWhole && z <= reach; ++z)
          isWhole = IsOfPyramid(world.GetBlock(worldPos.Dim, worldPos.Pos + Vector3i(x, -reach, z)).ItemId());
      if (!isWhole) break;
    }
  // The trace above may have left a beam although no layer is whole. This comes before Set, so
  // that handlers of OnUpdated find the beam that fits the new level.
  if (level == 0) BeaconExtraParams.BeamDatas.clear();
  const bool isEnabled = _enabled && level > 0;
  const BeaconStatusEffectType primary = isEnabled ? ValidateEffect(_primaryEffect, level) : None;
  // The byte of the block knows no other second effects than these two.
  const BeaconStatusEffectType secondary = isEnabled && _secondaryEffect == Regeneration ? Regeneration : primary;
  Set({level, isEnabled, primary, level == Beacon::LAYERS ? secondary : None});
}

// The beam goes up through all that lets light pass, and takes the colour of glass.
bool BeaconParameters::CheckObstructed(const IWorld& world, const Vector3iD& worldPos) {
  if (worldPos.Pos.y < 1 || worldPos.Pos.y >= TOP) return false;
  KitloCore::ColorId last = KitloCore::ColorId::White;
  // Built aside and moved into place at the end, so a blocked trace leaves no half-finished beam
  // behind.
  std::vector<BeamData> beam{{.Color = ColorExtra::ToColor32(last), .StartPos = worldPos.Pos, .IsMain = true}};
  for (Vector3i pos = worldPos.Pos; pos.y <= TOP; ++pos.y) {
    const BlockData data = world.GetBlock(worldPos.Dim, pos);
    const Block& block = data.Block();
    if (data.ItemId() == ItemId::Void) return true;
    if (!block.IsTransparent() && !block.IsLikeVines() && data.ItemId() != ItemId::Bedrock) return true;
    if (const KitloCore::ColorId color = ColorExtra::ToColorId(data);
        color != KitloCore::ColorId::None && color != last) {
      // A new colour starts a new part, mixed half and half with the part below; the same colour
      // again just lengthens it. From a beacon at 60 with red glass at 63, the first part counts 3
      // blocks and the second 65, up to and including 127.
      beam.push_back({.Color = Blend(beam.back().Color, ColorExtra::ToColor32(color)), .StartPos = pos});
      last = color;
    }
    ++beam.back().Length;
  }
  BeaconExtraParams.BeamDatas = std::move(beam);
  return false;
}

bool Beacon::Contains(const Vector3iD& worldPos) const {
  if (worldPos.Dim != WorldPos.Dim) return false;
  const Vector3i offset = worldPos.Pos - WorldPos.Pos;
  if (offset.x == 0 && offset.z == 0 && offset.y >= 0) return true;
  // The layer at depth n reaches n to each side: offset (2, -2, 1) belongs to the pyramid, (2, -1,
  // 0) doesn't. The column above, the beacon included, was accepted before.
  return offset.y < 0 && offset.y >= -LAYERS && std::abs(offset.x) <= -offset.y && std::abs(offset.z) <= -offset.y;
}

// --- Effects

BeaconStatusEffectType BeaconParameters::ValidateEffect(BeaconStatusEffectType effect, int level) {
  return effect != None && level >= EFFECTS[size_t(effect)].Level ? effect : None;
}

std::vector<PotionPtr> BeaconParameters::GetEffects() const {
  std::vector<PotionPtr> effects;
  if (!_enabled || _primaryEffect == None || _primaryEffect == Regeneration) return effects;
  const int64_t duration = GetEffectDuration();
  const auto add = [&](BeaconStatusEffectType effect, int level) {
    effects.push_back(PotionSet::GetPotion(EFFECTS[size_t(effect)].Potion, level, false, duration, duration, true));
  };
  // Choosing the same effect twice gives it at level 2 instead of adding it a second time.
  add(_primaryEffect, _secondaryEffect == _primaryEffect ? 2 : 1);
  if (_secondaryEffect == Regeneration) add(Regeneration, 1);
  return effects;
}

}  // namespace Qel::Quarvo
