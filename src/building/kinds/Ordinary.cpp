// What a tap on an ordinary block does.
#include "building/kinds/Kinds.h"
#include "entities/drops/ItemHelper.h"
#include "entities/explosions/ExplosionManager.h"
#include "helpers/values/Conversions.h"
#include "helpers/values/VectorExtension.h"
#include "input/body/PlayerMob.h"
#include "shell/ports/IBuildManager.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/records/EntityData.h"
#include "simulation/fire/FireRules.h"
#include "world/EvolvedBlocks.h"

namespace Qel::Quarvo {

using Engine::Vec3;

// A player without a body in the world counts as not sneaking.
bool IsSneaking(IPlayerController& player) { return player.PlayerMob() && player.PlayerMob()->IsSneaking(); }
bool IsBuildingInstead(IPlayerController* player) { return player && IsSneaking(*player) && player->ItemInHand(); }

bool Block::Use(IPlayerController* player, DimensionType dimension, Vector3i worldPos, Vec3 normal,
                IServiceLocator& container) const {
  // A kind's own function replaces the ordinary one entirely. Such functions can still call
  // UseOrdinary themselves, as Actions::UseSoil does.
  return _kind->Use ? _kind->Use(*this, player, dimension, worldPos, normal, container)
                    : UseOrdinary(player, dimension, worldPos, normal, container);
}

bool Block::UseOrdinary(IPlayerController* player, DimensionType dimension, Vector3i worldPos, Vec3 normal,
                        IServiceLocator& container) const {
  // The hammer's answer ends the tap even if it is false. Only an empty optional, not a false one,
  // leads on to lighting a fire.
  if (const std::optional<bool> isUsed = UseHammer(player, dimension, worldPos, container)) return *isUsed;
  return Ignite(player, container.World()->GetBlock(dimension, worldPos), dimension, worldPos, normal, container);
}

bool Block::Ignite(IPlayerController* player, BlockData block, DimensionType dimension, Vector3i worldPos, Vec3 normal,
                   IServiceLocator& container) const {
  return _kind->Ignite ? _kind->Ignite(*this, player, block, dimension, worldPos, normal, container)
                       : IgniteOrdinary(player, block, dimension, worldPos, normal, container);
}

// Flint and steel light a fire on top of any block, and on the sides of blocks that burn.
bool Block::IgniteOrdinary(IPlayerController* player, BlockData block, DimensionType dimension, Vector3i worldPos,
                           Vec3 normal, IServiceLocator& container) const {
  const ItemPtr held = player ? player->ItemInHand() : nullptr;
  // Without a player no tool is needed, so other causes can light a fire through this function
  // too.
  if (player && (!held || held->ItemId != ItemId::Flint_and_Steel)) return false;
  if (container.SoundsManager()) container.SoundsManager()->PlayFlintAndSteel(ToV3(worldPos));
  // The fire goes into the cell in front of the tapped face, not into the block. A tap on top of
  // (5, 10, 5) has the normal (0, 1, 0) and gives (5, 11, 5).
  const BlockDataPosition place = container.World()->GetBlockDataPosition(dimension, worldPos + RoundToV3i(normal));
  if (!place.Chunk || block.IsBlueprint() || place.BlockData().InnerItemId() != ItemId::Air) return false;
  const bool isOnTop = normal.y > 0.5f;
  // On top it is enough that the tapped block is not air. On other faces, the underside included,
  // the block's flammability must be above zero.
  if (isOnTop ? block.ItemId() == ItemId::Air : Flammability() <= 0) return false;
  // Water directly above the new fire prevents it.
  if (place.Up().BlockData().ItemId() == ItemId::Flowing_Water || !CanBeIgnitedWithFlintAndSteel()) return false;
  // The tool is used only after all tests have passed, so a failed strike does not wear it.
  if (player) player->UseItemInHand(false, ItemAction::Using, BlockData());
  EvolvedBlocks lit;
  Burning::SetOrUpdateFire(lit, place, BlockData(ItemId::Fire, 0), place.BlockData());
  return container.World()->UpdateBlockWithRender(lit, true, true);
}

void Block::IgniteTNT(DimensionType dimension, Vector3i worldPos, IServiceLocator& container,
                      IPlayerController* player) {
  const BlockDataPosition place = container.World()->GetBlockDataPosition(dimension, worldPos);
  if (!place.Chunk || !container.EntityLifeCycleSystem()) return;
  EntityData primed;
  primed.Id = EntityId::PrimedTNT;
  primed.Pos = worldPos;
  primed.Dimension = dimension;
  primed.AdditionalData = {ExplosionManager::TNTFuse};
  if (player) primed.StrData = player->PlayerId();
  // The block makes way before the lit entity is spawned. Its old value is kept, both to put it
  // back if the spawn is refused and to report the change.
  const BlockData old = place.SetBlock(BlockDatas::AirBlock, true, false, true);
  // A crowded shared world may take no more lit TNT; then the block stays.
  if (!container.EntityLifeCycleSystem()->SpawnEntity(
          *place.Chunk, primed, EntitySpawnPolicy::OnlyPeacefulChecks,
          EntitySpawnRules::CheckEntityCap | EntitySpawnRules::SendToServer)) {
    place.SetBlock(old, true, false, true);
    return;
  }
  // Reported only once the entity exists, so a refused spawn does not reach this notice.
  container.World()->RiseOnBlockChanged(BlockChangedDataItem(place, old, BlockDatas::AirBlock), true, true);
  // The cell above has just lost its support, so sand or the like resting on the TNT may have to
  // fall.
  container.GeneralBuildManager()->CheckFallingBlock(dimension, worldPos + Vector3i(0, 1, 0), true);
}

bool Block::Farm(IPlayerController* player, DimensionType dimension, Vector3i worldPos, Vec3,
                 IServiceLocator& container) {
  // The tool is tested first, so a tap with anything else returns false before the world is read.
  if (Helper::GetToolType(player) != ToolType::Hoe) return false;
  const Vector3i above = worldPos + Vector3i(0, 1, 0);
  // Ground that is covered by another block cannot be tilled.
  if (container.World()->GetBlock(dimension, above).InnerItemId() != ItemId::Air) return false;
  const BlockDataPosition place = container.World()->GetBlockDataPosition(dimension, worldPos);
  if (!place.Chunk) return false;
  if (container.SoundsManager()) container.SoundsManager()->PlayFarmSound(ToV3(above));
  // Kept from before the change, because the tool is told which block it tilled, and the cell
  // holds farmland by then.
  const BlockData old = place.BlockData();
  container.World()->Apply(BlockChangedDataItem(place, BlockData(ItemId::Farmland, 0)));
  player->UseItemInHand(false, ItemAction::Tilling, old);
  return true;
}

}  // namespace Qel::Quarvo
