// One blast: rays that eat into the blocks around, and hits for whoever stands near. It is over when the call returns,
// with all that it drops, so that blocks and drops are in one save. Main thread.
//
// Whoever explodes asks the manager for a controller at that moment and keeps none.
#pragma once

#include <span>
#include <vector>

#include "engine/base/Vec.h"
#include "kitlo/enums/DimensionType.h"
#include "kitlo/math/Vector3i.h"
#include "native/BlockData.h"

namespace Qel::Quarvo {

class BlockChangedData;
class Chunk;
class Entity;
class EvolvedBlocks;
class INetworkPlayer;
class IServiceLocator;
struct BlockDataPosition;

class ExplosionController {
 public:
  static constexpr int RaysCount = 1352;
  static constexpr float StepLength = 0.3f, DamageMultiplier = 0.5f;

  explicit ExplosionController(IServiceLocator& container) : _container(container) {}

  // `causer`: the player it counts for, or null; `source`: what has exploded, or null. Where nothing is loaded, nothing
  // happens.
  void Explosion(DimensionType dimension, Engine::Vec3 position, float power, bool isFlamable, INetworkPlayer* causer,
                 Entity* source);
  // Makes room for a portal: clears the upper half of a ball, but for obsidian and portals. The changes are only
  // written and gathered.
  void ExcavateSemisphere(DimensionType dimension, Engine::Vec3 position, EvolvedBlocks& updated);
  void PlayExplosion(Engine::Vec3 position);  // only heard and seen

 private:
  struct Blast;  // the values of one explosion
  struct Turn;   // marks the controller as busy; it is free again also after an exception
  struct Destroyed {
    Vector3i WorldPos;
    BlockData Block;  // as it was when the rays reached it
  };
  struct Column {
    Chunk* Where;
    std::vector<const Destroyed*> Blocks;
  };
  struct Cell {  // what a ray finds there
    enum What : uint8_t { NotSeen, NotLoaded, Protected, Air, TNT, Solid, Taken } Kind = NotSeen;
    float Cost = 0;  // of the ray's strength
  };

  void BlastRays(const Blast& blast);
  void CheckRay(const Blast& blast, Engine::Vec3 direction, float intensity);
  Cell Look(const Blast& blast, Vector3i cell) const;
  void ContinueExplosion(const Blast& blast);
  EvolvedBlocks BreakPistons(const Blast& blast);
  void Empty(const BlockDataPosition& place, BlockData block);
  BlockChangedData Ruins(const Blast& blast, std::span<const Column> columns) const;
  void Write(const Blast& blast, const BlockChangedData& changes);
  void LightTNT(const Blast& blast);
  void CheckEntities(const Blast& blast);
  void EntityExposure(const Blast& blast, Engine::Vec3 entityPosition, float& damage, Engine::Vec3& propulsion) const;

  IServiceLocator& _container;
  std::vector<Destroyed> _destroyedBlocks;  // in the order in which rays reached them
  std::vector<Vector3i> _destroyedTNTBlocks;
  std::vector<Cell> _cells;  // of the cube around the centre that rays can reach
};

}  // namespace Qel::Quarvo
