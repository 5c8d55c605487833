/*
 * Carries the player to a far place in stages that spread over several frames. A request writes
 * the destination into the player's record, moves the body there and leaves a target in the shared
 * Journey; a routine then saves and drops the old world and begins the new one. When the land is
 * ready, OnWorldBuilded decides how to finish: at once, after a search for footing, or through an
 * exit portal that may still have to be built. SpawnPosition in the record is the thread through
 * all stages, so it must be set before a rebuild is asked for.
 */
#include "player/life/PlayerTravel.h"

#include <cstdlib>
#include <utility>

#include "blocks/Block.h"
#include "blocks/Is.h"
#include "core/DebugQel.h"
#include "core/signals/Subscriptions.h"
#include "engine/frame/Application.h"
#include "engine/frame/RoutineRunner.h"
#include "entities/LivingCreature.h"
#include "entities/lifecycle/EntityIds.h"
#include "input/body/PlayerMob.h"
#include "input/camera/CameraController.h"
#include "kitlo/records/PlayerData.h"
#include "mechanics/portals/PortalManager.h"
#include "player/ClientPlayerController.h"
#include "render/chunklets/WorldCuller.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/UIElement.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/IGenerator.h"
#include "shell/ports/IInputController.h"
#include "shell/ports/ILoadingScreen.h"
#include "shell/ports/IUIManager.h"
#include "world/BlockHelper.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

// The nearest place where the player stands on a block and has room for his body: the nearest column first, then the
// nearest height.
Vector3i NearestFooting(const IWorld& world, DimensionType dimension, Vector3i start) {
  constexpr int REACH = 32, TOP = 124;  // TOP: below the roof of the lower dimension
  const auto id = [&](Vector3i cell) { return world.GetBlock(dimension, cell).ItemId(); };
  const auto carries = [&](Vector3i cell) {
    // Both body cells must be air itself, so water or grass is refused too. Magma and cactus would
    // carry the player but hurt him.
    const BlockData ground = world.GetBlock(dimension, cell + Vector3i::Down);
    return id(cell) == ItemId::Air && id(cell + Vector3i::Up) == ItemId::Air && ground.Block().IsCollider() &&
           !Is::OneOf<ItemId::Magma_Block, ItemId::Cactus>(ground.ItemId());
  };
  // Walks the edge of a growing square. At ring 2, x = -2 and 2 visit five z each, and the three x
  // between visit just z = -2 and 2: 16 columns. At ring 0 the step is 1, because abs(0) equals
  // the ring; a step of 0 would never end.
  for (int ring = 0; ring <= REACH; ++ring)
    for (int x = -ring; x <= ring; ++x)
      for (int z = -ring; z <= ring; z += std::abs(x) == ring ? 1 : 2 * ring)
        for (int away = 0; away <= TOP; ++away)
          for (const int y : {start.y - away, start.y + away}) {
            // From a start height of 70, away = 3 tries 67 and then 73. Heights outside 1 to 124
            // are skipped before the world is asked for a block.
            const Vector3i cell(start.x + x, y, start.z + z);
            if (y > 0 && y <= TOP && carries(cell)) return cell;
          }
  // Nothing within reach: the caller gets its own start back and must cope with a place that has
  // no footing.
  return start;
}

// Foes gather at a gate while a player is near, and are saved there when he leaves through it.
void RemoveFoesAt(IServiceLocator& container, DimensionType dimension, Vector3i place) {
  constexpr float NEAR = 16;  // blocks
  IEntityLifeCycleSystem* entities = container.EntityLifeCycleSystem();
  if (!entities) return;
  // Loops over a copy, because disposing of an entity may change the list that the system keeps.
  for (LivingCreature* creature : std::vector(entities->GetLivingCreatureEntities()))
    if (SpawnManagerExtentions::IsHostileMob(creature->Id()) && creature->Dimension() == dimension &&
        Vector3i::Distance(creature->VoxelPosition(), place) <= NEAR && creature->VanishesUnseen())
      entities->DisposeEntity(creature->Chunk(), *creature);
}

// Whoever comes out has the gate behind him, and sees the land.
void LookAwayFrom(const PortalData& gate, CameraController& camera) {
  // Points from the gate to the place where the player comes out. With the gate at x = 10 and the
  // player at x = 9, way.x is -1 and the yaw becomes 270, away from the gate. A difference of 0
  // counts as positive.
  const Vector3i way = gate.PlayerPosition - gate.Position;
  camera.SetLook(gate.IsDirectionX ? (way.z < 0 ? 180.0f : 0.0f) : (way.x < 0 ? 270.0f : 90.0f));
  camera.SetPitch(0);
}

// Closes the screens before the player leaves, because items that they hand back must fall beside him.
void CloseScreens(IServiceLocator& container) {
  if (IUIManager* screens = container.UIManager()) screens->TakeAway();
}

}  // namespace

// The state that outlives a single call: the latest rebuild request and the portal passage under
// way.
struct PlayerTravel::Journey {
  IServiceLocator& Container;
  ClientPlayerController& Player;
  Chunk2i Target;
  bool IsTeleport = false;  // the player stands at the target already
  std::vector<std::function<void()>> Completions;
  Engine::RunRef Running;
  bool NeedsFooting = false;  // the player comes without a portal: a free place must be found
  bool IsEnteringPortal = false;
  // Read only while IsEnteringPortal is set.
  PortalPair EnteredPortal;
  Core::Subscriptions Exit;  // listens to the builder of the exit portal

  Engine::Routine Rebuild();
};

PlayerTravel::PlayerTravel(IServiceLocator& container, ClientPlayerController& player)
    : _journey(new Journey{container, player}) {}
// The routine works on the Journey, so it must end before that is freed.
PlayerTravel::~PlayerTravel() { _journey->Running.Stop(); }

void PlayerTravel::DestroyWorld(const Chunk2i& respawnPos, bool isTeleport, std::function<void()> onComplete) {
  _journey->Target = respawnPos;
  _journey->IsTeleport = isTeleport;
  if (onComplete) _journey->Completions.push_back(std::move(onComplete));
  // A waiting run reads Target and IsTeleport when it starts. Two requests before that frame
  // therefore give one rebuild, around the later target, and both completions are kept.
  if (!_journey->Running.IsRunning())
    _journey->Running = Engine::Application::Current().Routines().StartNextFrame(_journey->Rebuild());
}

Engine::Routine PlayerTravel::Journey::Rebuild() {
  // After a teleport the body's own position counts, since SpawnPosition may still name another
  // place, such as the bed.
  const Vector3i place = IsTeleport ? Player.PlayerMob()->VoxelPosition() : Player.PlayerData().SpawnPosition;
  Player.Leash()->UnleashAll();  // pets that were led follow the player instead
  Player.SavePlayer();
  Container.World()->SaveWorld({});  // takes its snapshot at once
  Player.SetDimension(Target.Dimension);
  // Written after the save.
  Player.PlayerData().SpawnPosition = place;
  // True, or TeleportTo could ask for another rebuild from inside this one.
  Player.Teleportation()->TeleportTo(place, true);
  // The old chunks may go only now that the world's snapshot is taken.
  Container.World()->DestroyAllChunk(Target);
  Container.Generator()->BuildWorld(Player);
  // Opens what TeleportTo closed when it asked for this rebuild.
  Player.Teleportation()->SetCanTeleport(true);
  // The list is emptied before the first call, so a completion that adds another does not change
  // the list being walked.
  for (const auto& complete : std::exchange(Completions, {})) complete();
  if (Container.World()->IsWorldBuilded()) Player.WorldBuildedPostCallback();  // the land was loaded: no event follows
  co_return;
}

// --- Portals

bool PlayerTravel::IsEnteringPortal() const { return _journey->IsEnteringPortal; }

// May be called again during a passage. The setup then is skipped, so the stored entrance and the
// way back stay as they were, and just the rebuild is asked for once more.
void PlayerTravel::OnNetherPortalEntered(const PortalResult& inPortal) {
  IServiceLocator& container = _journey->Container;
  ClientPlayerController& player = _journey->Player;
  if (!RulesOf(container).PortalsLead) return;
  if (!_journey->IsEnteringPortal) {
    CloseScreens(container);
    KitloCore::PlayerData& record = player.PlayerData();
    player.Leash()->UnleashAll();  // or a pet on a lead would be in nobody's record until he arrives
    player.SavePlayer();
    if (IEntityLifeCycleSystem* entities = container.EntityLifeCycleSystem()) entities->Stop();
    PortalManager& portals = *container.PortalManager();
    // Needs the dimension that the player is leaving, so it must come before SetDimension.
    PortalData target = PortalManager::TranslateCoordinates(inPortal.PortalData.Position, record.DimensionType);
    _journey->IsEnteringPortal = true;
    // Stays 1 until PortalEnteredPostActions, so that a record saved on the way shows an
    // unfinished passage.
    record.TeleportationIsInProgress = 1;
    // FindExit must get the old safe position, which is overwritten a few lines below.
    _journey->EnteredPortal = {inPortal, portals.FindExit(inPortal.PortalData, record.PreviousPlayerSafePosition)};
    PortalResult& out = _journey->EnteredPortal.Out;
    // Without a known exit, the translated place is kept as the spot where OnWorldBuilded will
    // have a portal built.
    if (!out.PortalIsFound) out.PortalData = target;
    if (ILoadingScreen* screen = container.LoadingScreen()) screen->OpenBlocker();
    record.PreviousSpawnPosition = record.SpawnPosition;
    record.PreviousPlayerSafePosition = inPortal.PortalData.PlayerPosition;
    record.SpawnPosition = out.PortalIsFound ? out.PortalData.PlayerPosition : target.Position;
    player.SetDimension(target.DimensionType);
    // True, because RebuildWorld below asks for the rebuild itself.
    player.Teleportation()->TeleportTo(record.SpawnPosition, true);
    if (container.AnalyticsReporter()) container.AnalyticsReporter()->SendPortalEnter(target.DimensionType);
  }
  RebuildWorld([this] {
    if (ILoadingScreen* screen = _journey->Container.LoadingScreen()) screen->Advance(LoadingScreenType::Blocker);
  });
  // Culling stays off until PortalEnteredPostActions turns it on again.
  if (container.WorldCuller()) container.WorldCuller()->SetCullingIsOn(false);
}

// The caller must have set both SpawnPosition and the new dimension, because the target chunk is
// computed from them here. False makes the rebuild place the player by SpawnPosition.
void PlayerTravel::RebuildWorld(std::function<void()> onComplete) {
  ClientPlayerController& player = _journey->Player;
  const KitloCore::PlayerData& record = player.PlayerData();
  player.PlayerData().PlayerRotation = {};
  player.PlayerMob()->SetRotation(Engine::NO_ROTATION);
  if (player.InputController()) player.InputController()->SetInGameplay(false);
  const Vector3i place = record.SpawnPosition;
  DestroyWorld(BlockHelper::WorldToChunk2iPosition(place, record.DimensionType), false, std::move(onComplete));
}

void PlayerTravel::OnWorldBuilded() {
  IServiceLocator& container = _journey->Container;
  ClientPlayerController& player = _journey->Player;
  if (!_journey->IsEnteringPortal) {
    KitloCore::PlayerData& record = player.PlayerData();
    // The search reads blocks, so it has to wait until the land is there. The flag is cleared at
    // once, and later builds leave the player where he is.
    if (std::exchange(_journey->NeedsFooting, false)) {
      record.SpawnPosition = NearestFooting(*container.World(), record.DimensionType, record.SpawnPosition);
      player.Teleportation()->TeleportTo(record.SpawnPosition, true);
    }
    return player.WorldBuildedPostCallback();
  }
  const PortalPair portals = _journey->EnteredPortal;
  if (portals.Out.PortalIsFound) return PortalEnteredPostActions(portals.In.PortalData, portals.Out);
  // Subscribes before the order is given, so that a portal finished within the call is noticed
  // too.
  _journey->Exit.Add<&PlayerTravel::OnPortalEnteredPostEvent>(container.PortalManager()->PortalCreated, this);
  if (ILoadingScreen* screen = container.LoadingScreen())
    screen->OpenBlocker(container.LocalizationController()->GetDescription(UIElement::SearchingForPortal));
  container.PortalManager()->CreatePortal(portals.Out.PortalData.Position, portals.In.PortalData);
}

void PlayerTravel::OnPortalEnteredPostEvent(const PortalData& inPortal, const PortalResult& outPortal) {
  // One exit ends the passage; portals created later must not end it again.
  _journey->Exit.Clear();
  PortalEnteredPostActions(inPortal, outPortal);
}

void PlayerTravel::PortalEnteredPostActions(const PortalData& inPortal, const PortalResult& outPortal) {
  IServiceLocator& container = _journey->Container;
  ClientPlayerController& player = _journey->Player;
  PortalManager& portals = *container.PortalManager();
  KitloCore::PlayerData& record = player.PlayerData();
  // The jump between heights must not count as a fall.
  player.PlayerMob()->ResetDamageFromFalling();
  PortalData exit = outPortal.PortalData;
  // The exit may be known from a record and yet not stand in the world. Then it is forgotten, and
  // the player gets the nearest footing instead.
  const bool isGateThere = portals.CheckPortalData(exit, true);
  if (isGateThere) {
    record.SpawnPosition = record.PortalPosition = exit.PlayerPosition;
    portals.AddPortal(exit);
  } else {
    Core::DebugQel::LogError("OutPortal data " + exit.ToString() + " is wrong!");
    portals.RemovePortal(exit.Position, exit.DimensionType);
    record.SpawnPosition = NearestFooting(*container.World(), record.DimensionType, record.SpawnPosition);
  }
  portals.SpawnPortalEntities(inPortal, exit);
  // Comes after both branches, because they settle the final SpawnPosition.
  RemoveFoesAt(container, record.DimensionType, record.SpawnPosition);
  player.Teleportation()->TeleportTo(record.SpawnPosition, true);
  if (isGateThere) LookAwayFrom(exit, *player.Camera());
  // Cleared before the closing callback, so that a later OnWorldBuilded takes the ordinary way.
  _journey->IsEnteringPortal = false;
  record.TeleportationIsInProgress = 0;
  if (container.WorldCuller()) container.WorldCuller()->SetCullingIsOn(true);
  if (ILoadingScreen* screen = container.LoadingScreen()) screen->Advance(LoadingScreenType::Blocker);
  player.WorldBuildedPostCallback();
}

void PlayerTravel::TeleportToAnotherDimension(DimensionType dimension, std::function<void()> onComplete) {
  ClientPlayerController& player = _journey->Player;
  KitloCore::PlayerData& record = player.PlayerData();
  if (_journey->IsEnteringPortal) return;
  if (record.DimensionType == dimension) {  // the player is in that dimension already
    if (onComplete) onComplete();
    return;
  }
  CloseScreens(_journey->Container);
  record.PreviousSpawnPosition = record.SpawnPosition;
  record.PreviousPlayerSafePosition = player.CurrentPosWorld();
  // Uses the current dimension, so it must come before SetDimension.
  record.SpawnPosition = PortalManager::TranslateCoordinates(player.CurrentPosWorld(), record.DimensionType).Position;
  // The translated point may lie in rock or in the air.
  _journey->NeedsFooting = true;
  player.SetDimension(dimension);
  player.Teleportation()->TeleportTo(record.SpawnPosition, true);
  RebuildWorld(std::move(onComplete));
}

}  // namespace Qel::Quarvo
