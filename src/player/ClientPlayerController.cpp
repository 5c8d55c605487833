/*
 * Ties the parts of the local player together: body, camera, hands, belongings, stats and the
 * helpers for meals, shooting, sleep and travel. Init builds them from the saved record and joins
 * the game, but he counts as placed only after the world is built and his start has been checked
 * for ground, walls and lava. From then on frame updates and ticks drive the parts and announce
 * where he is. Input is offered to the parts in a fixed order until one takes it. The end of the
 * game undoes the subscriptions once, whether by event or destructor.
 */
#include "player/ClientPlayerController.h"

#include <algorithm>
#include <cmath>

#include "blocks/Block.h"
#include "blocks/BlockSet.h"
#include "blocks/Is.h"
#include "engine/gfx/Camera.h"
#include "engine/gfx/Globals.h"
#include "engine/scene/SceneObject.h"
#include "entities/damage/DamageCalculator.h"
#include "entities/drops/DropableItem.h"
#include "entities/effects/IEffectManager.h"
#include "entities/movement/MovementController.h"
#include "entities/views/EquipmentManager.h"
#include "helpers/values/Conversions.h"
#include "helpers/values/ShaderProperties.h"
#include "input/body/PlayerGo.h"
#include "input/body/PlayerMob.h"
#include "input/camera/CameraController.h"
#include "input/camera/ScreenshotCamera.h"
#include "input/devices/CompositeInputController.h"
#include "input/devices/FingerTimes.h"
#include "items/CreativeBackpack.h"
#include "kitlo/Utils.h"
#include "kitlo/records/PlayerData.h"
#include "persistence/worlds/LocalUser.h"
#include "player/FreeCamera.h"
#include "player/OwnNickName.h"
#include "player/PlayerEditorToolsController.h"
#include "player/SuffocationVisualizer.h"
#include "player/SurvivalBackpackFiller.h"
#include "player/TextureAnimator.h"
#include "player/quadcopter/QuadCoptersManager.h"
#include "player/stats/IArmor.h"
#include "player/stats/PlayerStats.h"
#include "shell/EventManager.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/pools/IPoolManager.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/IGenerator.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/ISaveManager.h"
#include "shell/ports/IUserData.h"
#include "shell/records/EntityData.h"
#include "shell/settings/IGameSettings.h"
#include "simulation/environment/EnvironmentManager.h"
#include "simulation/weather/WeatherViewController.h"
#include "world/BlockHelper.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using Engine::Delegate;
using Engine::Vec3;

namespace {

constexpr int BACKPACK_SLOTS = 36, HOTBAR_CREATIVE = 9, HOTBAR_SURVIVAL = 8;
constexpr int SEARCH_GROUND = 126;  // a start at this height or above means: wherever the ground is
constexpr int LOWEST_PLACE = 1;     // right above the bedrock; a place below it means: none is known
constexpr float EYES = 1.12f;       // blocks from the player's position up to his eyes

// The corner of the chunk that holds the place, rounded down below zero too: x 17.3 gives 16, and
// -0.5 gives -16. Height is dropped to 0, so that comparing two results compares columns only.
Vector3i ColumnOf(Vec3 place) {
  return {Engine::FloorToInt(place.x / 16) * 16, 0, Engine::FloorToInt(place.z / 16) * 16};
}

// The nearest ground with nothing on it and some room ahead, to the North: neither the top of a tree nor a lake, and no
// flower right before the eyes. Where there is none, the highest block of the place itself.
Vector3i FindGround(const IWorld& world, DimensionType dimension, Vector3i start) {
  constexpr int REACH = 20, ROOM = 6, CLEAR = 4;
  // Gives -1 for a column that is not loaded, which isGood refuses as ground.
  auto heightAt = [&](int x, int z) {
    const Chunk* chunk = world.GetChunk(dimension, {x, 0, z});
    return chunk ? chunk->GetHeight(x & 15, z & 15) : -1;
  };
  auto isGood = [&](int x, int z) {
    const int height = heightAt(x, z);
    const Chunk* chunk = world.GetChunk(dimension, {x, 0, z});
    // Liquid that reaches the top block or stands above it makes this a lake or a shore under
    // water.
    if (!chunk || height < 0 || chunk->GetLiquidHeight(x & 15, z & 15) >= height) return false;
    const BlockData ground = chunk->GetBlock(x & 15, height, z & 15);
    // Leaves and other see-through blocks are no ground, which keeps him off the tops of trees.
    if (BlockSet::GetBlock(ground.ItemId(), ground.DecorId()).IsTransparent()) return false;
    // Looks along growing z, which is North. With ground at 63, a column of height 64 passes and
    // one of 65 does not.
    for (int i = 1; i <= ROOM; ++i)
      if (heightAt(x, z + i) > height + 1) return false;
    // Starts at 0, so the cell he will stand in must be air as well as the four ahead of it.
    for (int i = 0; i <= CLEAR; ++i)
      if (world.GetBlock(dimension, {x, height + 1, z + i}).ItemId() != ItemId::Air) return false;
    return true;
  };
  // Each pass tries just the edge of a square around the start, so the first hit lies in the
  // nearest ring. At reach 2, columns at distance 0 and 1 are skipped, as they have failed before.
  for (int reach = 0; reach <= REACH; ++reach)
    for (int x = start.x - reach; x <= start.x + reach; ++x)
      for (int z = start.z - reach; z <= start.z + reach; ++z)
        if (std::max(std::abs(x - start.x), std::abs(z - start.z)) == reach && isGood(x, z))
          return {x, heightAt(x, z), z};
  return {start.x, heightAt(start.x, start.z), start.z};
}

}  // namespace

// The parts only get to know their owner here. Record, stats, body and belongings do not exist
// before Init.
ClientPlayerController::ClientPlayerController(IServiceLocator& container)
    : _container(container),
      _controls(container, *this),
      _modes(container, *this),
      _belongings(*this, container),
      _playerDataReader(container, *this),
      _teleportation(container, *this),
      _travel(container, *this),
      _quests(*this, container),
      _death(container, *this),
      _meals(container, *this, _session),
      _shooting(container, *this),
      _fishing(container, *this),
      _breath(container, *this),
      _harm(container, *this),
      _sleep(container, *this),
      _session(container, *this),
      _animation(container, *this),
      _biomeMusic(container, *this),
      _backgroundMusic(container) {}

ClientPlayerController::~ClientPlayerController() {
  // Does nothing if the game has ended already or Init never ran.
  OnEjectedGame();
  if (_body) _body->Effects()->Dispose();  // effects that end change the hands, which must still exist
  if (_cameraTr) Engine::Destroy(_cameraTr);
}

// Makes the player's parts in order: later ones use the earlier ones.
void ClientPlayerController::Init(std::string id, std::string nickname, int gender, bool canWrite) {
  _id = std::move(id);
  _nickname = std::move(nickname);
  _gender = uint8_t(gender);
  _isCanWrite = canWrite;
  // Comes first, because stats, place and dimension below are taken from the record.
  _record = _container.GameData()->GetPlayerData(_id);
  FollowGame();
  // From here on OnEjectedGame has something to undo.
  _isInited = true;
  const bool isCreative = _container.GameData()->IsCreative();
  _stats = std::make_unique<Quarvo::PlayerStats>(_container, *this, isCreative,
                                                 StatsRecord{.Health = _record->HealthLevel,
                                                             .Hunger = _record->FoodLevel,
                                                             .Saturation = _record->SaturationLevel,
                                                             .Exhaustion = _record->ExhaustionLevel,
                                                             .Armor = _record->ArmorLevel,
                                                             .Oxygen = _record->OxygenLevel});
  _death.Follow();
  _harm.Follow();
  InitBody();
  InitBelongings();
  InitSurroundings();
  // Body, backpack, hotbar and surroundings exist by now, so the reader can reach them through the
  // player.
  _playerDataReader.ReadPlayerData();
  _hotbar->Subscription(*_backpack);
  Join();
}

void ClientPlayerController::FollowGame() {
  IGameSettings& settings = *_container.GameSettings();
  // Read once here, since the subscriptions below tell only of later changes.
  _worldSize = settings.RenderDistance();
  _fieldOfView = settings.FieldOfView();
  using Self = ClientPlayerController;
  _subscriptions.Add<&Self::OnEjectedGame>(_container.EjectedGame, this);
  _subscriptions.Add<&Self::OnWorldDestroyed>(_container.World()->WorldDestroyed, this);
  _subscriptions.Add<&Self::OnFieldOfViewChanged>(settings.OnFieldOfViewChange, this);
  _subscriptions.Add<&Self::OnDifficultyChanged>(settings.OnDifficultyChanged, this);
  _subscriptions.Add<&Self::OnRenderDistanceChanged>(settings.OnRenderDistanceChange, this);
  _subscriptions.Add<&Self::OnCreativeInventoryInSurvivalChange>(settings.OnCreativeInventoryInSurvivalChange, this);
  if (IUserData* user = _container.UserData())
    _subscriptions.Add<&Self::OnNickNameChanged>(user->OnNickNameChange, this);
  // These two events go straight to the session part, whose handlers are subscribed here so that
  // they end together with the player's own.
  if (QuadCoptersManager* copters = _container.QuadCoptersManager()) {
    _subscriptions.Add<&PlayerSessionModes::PlayerSwitchedToQuadCopter>(copters->SwitchedToQuadCopter, &_session);
    _subscriptions.Add<&PlayerSessionModes::QuadCopterSwitchedToPlayer>(copters->SwitchedToPlayer, &_session);
  }
}

void ClientPlayerController::InitBody() {
  // Settles place and dimension in the record before the body is made from it.
  UpdateSpawnPosition();
  _body = std::make_unique<Quarvo::PlayerMob>(*this, _container);
  // SetDimension could not tell the body while there was none, so it learns the dimension from the
  // record here.
  _body->SetDimension(_record->DimensionType);
  _body->SetPosition(ToV3(_record->SpawnPosition));
  _body->Init(_gender == 1 ? "Player/PlayerBoy" : "Player/PlayerGirl");
  _body->NetherPortalEntered.Add(
      Engine::Delegate<const PortalResult&>::Bind<&PlayerTravel::OnNetherPortalEntered>(&_travel));
  _cameraTr = Engine::SceneObject::Create("PlayerCamera");
  _cameraTr->Add<Engine::Camera>();
  _camera = _cameraTr->Add<CameraController>();
  _camera->Init(*this, _container);
  if (PlayerGo* view = _body->PlayerGo()) view->Object().Add<OwnNickName>(_container, *this, _camera);
  if (const auto& head = _body->PlayerGo()->HeadController) head->SetCamera(_cameraTr);
  _subscriptions.Add<&Quarvo::PlayerMob::OnCamTypeChanged>(_camera->CamTypeChanged, _body.get());
  // Made after body and camera, since it needs both.
  _hands = std::make_unique<Quarvo::HandsController>(_container);
  _hands->Init(*_body->PlayerGo(), *_camera, _gender == 1 ? "Player/BoyHand" : "Player/GirlHand");
  // Raises the first events for chunk and cell, unless he starts at the zero position.
  UpdateCurrentPosition();
}

void ClientPlayerController::InitBelongings() {
  _backpack = std::make_unique<ItemsHolder<Item>>(BACKPACK_SLOTS);
  _actions = std::make_unique<PlayerActions>(*this, _container);
  _input = std::make_unique<CompositeInputController>(_container, *this);
  _input->SetControllee(&_controls);
  const bool isCreative = _container.GameData()->IsCreative();
  _hotbar = std::make_unique<Quarvo::Hotbar>(isCreative ? HOTBAR_CREATIVE : HOTBAR_SURVIVAL);
  _belongings.Follow();
  // Waits until hands and belongings exist, because effects can change the hands.
  _body->Effects()->Init();
}

void ClientPlayerController::InitSurroundings() {
  _environment = std::make_unique<Quarvo::EnvironmentManager>(_container, *this);
  _weather = std::make_unique<WeatherViewController>(_container, *this);
  // Rain is passed on from the weather to the environment, so both must exist before this line.
  _subscriptions.Add<&Quarvo::EnvironmentManager::OnRainUpdated>(_weather->OnRainUpdated, _environment.get());
  _textures = std::make_unique<TextureAnimator>(_container);
  _cameraTr->Add<PlayerEditorToolsController>()->Init(_container, *this);
  _suffocation = std::make_unique<SuffocationVisualizer>(_container);
}

void ClientPlayerController::Join() {
  const GameRules& rules = RulesOf(_container);
  if (_container.EventManager()) _container.EventManager()->RaisePlayerRegistered(*this);
  // Only games whose rules forbid it, and only in survival; creative players keep flying.
  if (rules.SurvivalForbidsFlying && _container.GameData()->IsSurvival()) _modes.SetIsFlyingDisabled(true);
  InitBackpack();
  SetupSerializer();
  if (rules.HasBattleMusic) _backgroundMusic.Play();
  // Listeners are told after the backpack has been filled and the save settings are made.
  OnPlayerInited.Raise(*this);
  _quests.Begin();
  // Last, because a world that is already built calls the handler at once.
  _subscriptions.Add<&ClientPlayerController::OnWorldBuilded>(_container.World()->WorldBuilded, this);
}

void ClientPlayerController::InitBackpack() {
  const bool isCreative = _container.GameData()->IsCreative();
  // A temporary object: it does its work while it is made and is gone at the end of the statement.
  if (!isCreative) SurvivalBackpackFiller(*this, _container);
  if (isCreative || _container.GameSettings()->CreativeInventoryInSurvival()) MakeCreativeBackpack();
}

void ClientPlayerController::SetupSerializer() {
  const GameRules& rules = RulesOf(_container);
  if (ISaveManager* saves = _container.SaveManager())
    saves->SetSaveSettings(rules.SavesPlayer, rules.SavesWorld, rules.SavesColumns);
}

void ClientPlayerController::MakeCreativeBackpack() {
  // Can be called again without harm, since an existing backpack is kept. Without a localization
  // controller none is made.
  if (!_creativeBackpack && _container.LocalizationController())
    _creativeBackpack = std::make_unique<Quarvo::CreativeBackpack>(*_container.LocalizationController());
}

void ClientPlayerController::OnEjectedGame() {
  // The flag is cleared at once, so a second call, such as the destructor's after the event,
  // returns here.
  if (!std::exchange(_isInited, false)) return;
  // Running actions are ended first, while the subscriptions and the input still exist.
  if (_actions) _actions->StopDig();
  _meals.StopEating();
  _fishing.TryReturnBobber();
  _sleep.CancelSleep();
  _quests.End();
  _subscriptions.Clear();
  _petEvents.Clear();
  DetachWorldEvents();
  _backgroundMusic.Stop();
  if (_camera) _camera->Dispose();
  // This value belongs to the shaders as a whole and would outlast the player, so his light is put
  // out by hand.
  Engine::Globals::Set(Constants::IlluminateBlockLightPropId, 0.0f);
  // From now on InputController returns null.
  _input.reset();
}

// --- Where the player starts

void ClientPlayerController::UpdateSpawnPosition() {
  const WorldData& world = _container.GameData()->WorldData;
  KitloCore::PlayerData& record = *_record;
  // Three cases are tried in turn: a broken-off teleport, a death, and a start that is missing or
  // has no known height. Only the first one returns early.
  if (record.TeleportationIsInProgress) {  // the program ended on his way through a portal: he is back where he began
    Core::DebugQel::Log("Player.Init: Player shuted down while teleporting to " + record.SpawnPosition.ToString() +
                        " at " + KitloCore::ToString(record.DimensionType) + ". Backup position is " +
                        record.PreviousPlayerSafePosition.ToString());
    record.SpawnPosition = record.PreviousPlayerSafePosition;
    // The record already names the dimension he was going to, so it is turned back: Nether becomes
    // Upper, and Upper becomes Nether.
    SetDimension(record.DimensionType == DimensionType::Nether ? DimensionType::Upper : DimensionType::Nether);
    return;
  }
  // Health of zero alone is not enough; a death must have been counted too. The checks below still
  // run, so a respawn point of (0, 0, 0) leads on to the world's start.
  if (!(record.HealthLevel > 0) && record.LastDeathData.DeathCount > 0) {  // killed: he wakes at his respawn point
    record.SpawnPosition = record.RespawnPosition;
    SetDimension(DimensionType::Upper);
  }
  // Both positions at zero mean a player who is new to this world. Some games send everybody to
  // the common start by rule, whatever the record says.
  if ((record.SpawnPosition == Vector3i() && record.RespawnPosition == Vector3i()) ||
      RulesOf(_container).StartsAtWorldSpawn) {
    record.SpawnPosition = record.RespawnPosition = world.WorldSpawnPosition;
    SetDimension(DimensionType::Upper);
    record.IsFlying = 0;  // he flew elsewhere; at the start the ground is searched
  } else if (!world.IsNew && record.SpawnPosition.y < LOWEST_PLACE && !record.TeleportationIsInProgress &&
             !record.IsFlying) {
    // In the lower dimension he stays at the bottom, since a search for ground from above would end in its roof.
    record.SpawnPosition.y = record.DimensionType == DimensionType::Nether ? LOWEST_PLACE : SEARCH_GROUND;
  }
}

void ClientPlayerController::OnWorldBuilded() { _travel.OnWorldBuilded(); }

void ClientPlayerController::WorldBuildedPostCallback() {
  // The order matters: pets appear beside the player, so he is placed first, and updates and ticks
  // begin only when he stands where he belongs.
  UpdatePlayerPositionOnWorldBuilded();
  SpawnPlayerMobs();
  AttachWorldEvents();
  // A dead player gets no gameplay input, and neither does one whose game is about to end.
  if (!_gameToEnd) _input->SetInGameplay(!_stats->IsDead());
  _container.EventManager()->PlayerArrived.Raise();
}

void ClientPlayerController::OnDifficultyChanged(KitloCore::LevelDifficulty difficulty) {
  if (_body) _body->OnDifficultyChanged(int(difficulty));
}

void ClientPlayerController::OnWorldDestroyed() {
  if (_input) _input->SetInGameplay(false);
  _actions->StopDig();
  // Updates and ticks stop while there is no world. WorldBuildedPostCallback attaches them again.
  DetachWorldEvents();
}

// He wakes, and the world begins, in the upper dimension, on ground that was found there.
void ClientPlayerController::SettleStart(Vector3i ground) {
  // A respawn height from 1 to 125 is a real place and is kept. With 0 or 126 nothing is known
  // yet, and the ground found now becomes his home.
  const int home = _record->RespawnPosition.y;
  const bool isKnown = home >= LOWEST_PLACE && home < SEARCH_GROUND;  // he has a bed, or began there
  if (!isKnown) _record->RespawnPosition = ground;
  // On a server the world's start stays in the column where the map has it: every device protects the land around it,
  // and visitors who name different ones do not meet.
  Vector3i& worldStart = _container.GameData()->WorldData.WorldSpawnPosition;
  // In the same column only the height changes, so the protected area stays where it was.
  if (!RulesOf(_container).SpawnIsProtected || (worldStart.x == ground.x && worldStart.z == ground.z))
    worldStart = ground;
}

void ClientPlayerController::UpdatePlayerPositionOnWorldBuilded() {
  _body->MovementController()->UpdateInPlace();
  IWorld& world = *_container.World();
  const DimensionType dimension = _record->DimensionType;
  // Someone who has been placed already and soars or uses the free camera is left where he is
  // after a rebuild.
  if (_isPlaced && (FreeCamera::IsOn || _body->InSoarState())) return;
  Vector3i start = _record->SpawnPosition;
  // A height of 126 or more normally asks for a search, but he may really have been saved on a
  // tall building. Something solid under his feet, and room around him, proves that, and the
  // search is left out.
  const VoxelPtr below = _body->MovementController()->FeetPtr().GetDown();
  const bool standsHigh =
      start.y >= SEARCH_GROUND && below.IsCollider() && !_body->MovementController()->SuffocatingInSolid();
  if (start.y >= SEARCH_GROUND && !_record->IsFlying && !standsHigh) {
    // FindGround returns the ground block, so he is put one cell higher: ground at 63 gives 64.
    // Without the column the start is kept.
    if (world.GetChunk(dimension, start)) start = FindGround(world, dimension, start) + Vector3i(0, 1, 0);
    _record->SpawnPosition = start;
    if (dimension == DimensionType::Upper) SettleStart(start);
    _teleportation.TeleportTo(start, true);
  } else {
    // The player stays at his saved place if he has room there. On a low block that was built there he stands.
    const VoxelPtr feet = _body->MovementController()->FeetPtr(), head = feet.GetUp();
    // Only a block of full height can bury him here. A lower one, such as a slab, is left to the
    // last case below.
    const bool isFull = feet.IsCollider() && feet.BlockData().HeightRaw() == 16;
    const bool isBox = BlockCollisions().Of(feet.BlockData().ItemId()) == CollisionClass::Solid;  // no door or stair
    const bool isInDoorway = Is::DoorType(feet.BlockData().ItemId());  // there is room beside the door, open or shut
    // A full-height block that is no plain box, such as a stair, counts only when his head is
    // blocked too.
    const bool isBuried =
        _body->MovementController()->SuffocatingInSolid() || (isFull && !isInDoorway && (isBox || head.IsCollider()));
    // In lava where he wakes he would die again and again.
    const auto isLava = [](const VoxelPtr& cell) { return cell.BlockData().ItemId() == ItemId::Flowing_Lava; };
    const bool wakesInLava = start == _record->RespawnPosition && (isLava(feet) || isLava(head));
    if (isBuried || wakesInLava) {
      // Out of lava he goes to open ground found by the wider search, and his respawn point is
      // left alone. Out of a wall the nearest empty place will do.
      _record->SpawnPosition = wakesInLava ? FindGround(world, dimension, start) + Vector3i::Up
                                           : BlockHelper::GetNearestEmptyBlock(world, start, false, true);
      // The world's start is always in the upper dimension.
      if (dimension == DimensionType::Upper && !RulesOf(_container).SpawnIsProtected)
        _container.GameData()->WorldData.WorldSpawnPosition = _record->SpawnPosition;
      _teleportation.TeleportTo(_record->SpawnPosition, true);
    } else if (feet.IsCollider() && !isInDoorway && !head.IsCollider() && !head.GetUp().IsCollider()) {
      _teleportation.TeleportTo(start + Vector3i::Up, true);
    }
  }
  // Cleared only now. If the program ends earlier, the flag is still in the record and
  // UpdateSpawnPosition takes him back.
  _record->TeleportationIsInProgress = 0;
  // From here on SavePlayer writes, and changes of the render distance keep his place.
  _isPlaced = true;
}

// Pets that follow the player are saved with him, not in a column. Each one that is not in the world yet appears beside
// him, once. While he flies they come to the ground below him, and wait where there is none, or where it would hurt
// them.
void ClientPlayerController::SpawnPlayerMobs() {
  IEntityLifeCycleSystem* lifeCycle = _container.EntityLifeCycleSystem();
  Vector3i place = _body->VoxelPosition();
  Chunk* chunk = _container.World()->GetChunk(_record->DimensionType, place);
  if (!lifeCycle || !chunk) return;
  const auto at = [&](Vector3i cell) { return _container.World()->GetBlock(_record->DimensionType, cell); };
  // Liquid counts as firm, so pets come to the surface of water rather than to its bottom.
  const auto isFirm = [&](Vector3i cell) { return at(cell).Block().IsCollider() || Is::Liquid(at(cell).ItemId()); };
  // He may fly above the top of the world, where there are no cells to ask for. From 90 over
  // ground at 63 the search below ends at 64.
  place.y = std::min(place.y, Chunk::SIZE_Y - 1);
  while (place.y > 0 && !isFirm(place) && !isFirm(place + Vector3i::Down)) place += Vector3i::Down;
  const auto hurts = [&](Vector3i cell) {
    return Is::OneOf<ItemId::Flowing_Lava, ItemId::Fire, ItemId::Cactus, ItemId::Magma_Block, ItemId::Campfire>(
        at(cell).ItemId());
  };
  if (place.y <= 0 || hurts(place) || hurts(place + Vector3i::Down)) return;
  // True takes the pet off the list: it is in the world already, found by its Guid, or has just
  // been spawned. One that could not be spawned stays for the next try.
  std::erase_if(WaitingPets, [&](const EntityDataBuf& waiting) {
    if (lifeCycle->GetEntity(waiting.Guid)) return true;
    EntityData pet = EntityData::FromBuf(waiting);
    pet.Pos = place;
    return lifeCycle->SpawnEntity(*chunk, pet, EntitySpawnPolicy::OnlyPeacefulChecks,
                                  EntitySpawnRules::SendToServer | EntitySpawnRules::ComesBack) != nullptr;
  });
}

// Kept until SpawnPlayerMobs finds a place for it, which OnTick tries while pets are waiting.
void ClientPlayerController::OnFollowingPetLeft(const EntityData& pet) { WaitingPets.push_back(pet.ToBuf()); }

// --- Frames and ticks

void ClientPlayerController::AttachWorldEvents() {
  // The world can be built again without having been destroyed, and a second subscription would
  // run every frame and tick twice.
  if (!_worldEvents.IsEmpty()) return;
  _worldEvents.Add<&ClientPlayerController::OnUpdated>(_container.VantorEvents()->OnUpdate, this);
  _worldEvents.Add<&ClientPlayerController::OnTick>(_container.VantorEvents()->OnTick, this);
  IEntityLifeCycleSystem* lifeCycle = _container.EntityLifeCycleSystem();
  if (lifeCycle && _petEvents.IsEmpty())  // never undone: pets also lose their columns while the world is rebuilt
    _petEvents.Add<&ClientPlayerController::OnFollowingPetLeft>(lifeCycle->FollowingPetLeft, this);
}

void ClientPlayerController::DetachWorldEvents() { _worldEvents.Clear(); }

void ClientPlayerController::OnUpdated() {
  // Set before the update, so that the body knows in this same frame whether the free camera
  // carries it.
  _body->IsCarried = FreeCamera::IsOn;
  _body->OnUpdate();
  _hands->SetPose(int(_body->PlayerGo()->MoveState()));
  _hands->UpdateLight();
  if (!InBed()) _biomeMusic.CheckBiomeMusic();
  if (!InBed()) _fishing.OnUpdate();
  if (!FreeCamera::IsOn) _breath.BreathInWater();
  ShowWhatHeIsStuckIn();
}

void ClientPlayerController::ShowWhatHeIsStuckIn() {
  if (!_camera) return;
  const VoxelPtr head = _body->MovementController()->HeadPtr();
  if (head.HasValue() && !FreeCamera::IsOn && !_stats->IsDead() && _body->MovementController()->SuffocatingInSolid())
    _suffocation->ShowBlock(head.BlockData(), head.WorldPos(), *_camera);
  else
    _suffocation->HideBlock(*_camera);
}

void ClientPlayerController::OnTick(int64_t tick) {
  // On his way through a portal he neither changes nor reports a position.
  if (IsEnteringPortal()) return;
  if (!FreeCamera::IsOn) {  // with the free camera he neither hungers nor comes to harm
    _stats->OnTick(tick);
    _body->OnTick(tick);
  }
  // Read after the body's tick, so that what it did to the position counts in this tick.
  const Vec3 position = _body->Position();
  SetCurrentPosWorld(ToV3i(position));
  if (_announcedWorldPos != _currentWorldPos) {  // also after a teleport, which has told the new place already
    _announcedWorldPos = _currentWorldPos;
    _container.EventManager()->RaisePlayerMovedEvent(*this, _currentWorldPos);
  }
  SetCurrentPosChunk(ColumnOf(_body->Position()));
  // Once a second is enough to try again for pets that found no place before.
  if (!WaitingPets.empty() && tick % IVantorEvents::TicksInSeconds == 0) SpawnPlayerMobs();
  _modes.UpdateRotationIndex(true);
  UpdateActionButton();
}

void ClientPlayerController::UpdateCurrentPosition() {
  const Vec3 position = _body->Position();
  SetCurrentPosChunk(ColumnOf(position));
  SetCurrentPosWorld(ToV3i(position));
}

void ClientPlayerController::SetCurrentPosChunk(Vector3i value) {
  if (value == _currentChunkPos) return;
  // Raised while the old value is still stored. Listeners must take the new chunk from the
  // arguments, not from CurrentPosChunk.
  OnPlayerChunkPosChange.Raise(*this, _currentChunkPos, value);
  _biomeMusic.CheckBiomeMusic();
  _currentChunkPos = value;
}

void ClientPlayerController::SetCurrentPosWorld(Vector3i value) {
  if (value == _currentWorldPos) return;
  OnPlayerWorldPosChange.Raise(*this, _currentWorldPos, value);
  _currentWorldPos = value;
}

void ClientPlayerController::OnRenderDistanceChanged(int old, int now) {
  // Where the whole world is loaded, the distance decides nothing about its columns.
  if (old == now || _container.GameData()->WorldData.LoadWholeWorld) return;
  _worldSize = now;
  if (_isPlaced && !IsEnteringPortal()) {  // where he returns after the rebuild, or beside it if buried
    _record->SpawnPosition = StandingPosition();
    // A height of 126 or more would be read as a wish to search for ground after the rebuild, so
    // 200 is saved as 125.
    _record->SpawnPosition.y = std::min(_record->SpawnPosition.y, SEARCH_GROUND - 1);
  }
  if (_container.PoolManager()) _container.PoolManager()->Resize();
  if (_container.Generator()) _container.Generator()->RebuildWorld(*this);
}

// --- Who and where the player is

void ClientPlayerController::SetPlayerId(const std::string& id) {
  // Comes before the assignment, because the game data needs the old id as well as the new one.
  _container.GameData()->UpdatePlayerId(_id, id);
  _id = id;
}

const std::string& ClientPlayerController::PlayerOfflineId() const {
  const LocalUser* user = _container.Network() ? _container.Network()->User() : nullptr;
  // Without a network or a user on it, the id in the world stands in.
  return user ? user->OfflineId() : _id;
}

void ClientPlayerController::SetNickname(const std::string& name) {
  _nickname = name;
  NicknameChanged.Raise(*this);
}

Vec3 ClientPlayerController::TrPosition() const { return _body->Position(); }
glm::quat ClientPlayerController::TrRotation() const { return _body->Rotation(); }
Vec3 ClientPlayerController::TrForward() const { return _body->Forward(); }
Vec3 ClientPlayerController::Velocity() const { return _body->MovementController()->PrevVelocity(); }
// Like ItemInHand below, it can be asked before Init has made the body and then gives nothing.
Engine::ObjectRef ClientPlayerController::Head() { return _body ? _body->Head() : Engine::ObjectRef(); }
Vec3 ClientPlayerController::CameraStart() const { return _cameraTr ? _cameraTr->Pose.Position() : TrPosition(); }
IInputController* ClientPlayerController::InputController() { return _input.get(); }
ItemPtr ClientPlayerController::ItemInHand() { return _body ? _body->ItemInHand : nullptr; }

Vector3i ClientPlayerController::StandingPosition() const {
  // On the ground, the block that carries him decides the column, which can differ from the one
  // his middle is over when he stands at an edge.
  if (_body->IsGrounded() && !_body->IsCarried) {
    const VoxelPtr ground = _body->MovementController()->GroundPtr();
    if (ground.HasValue()) {
      const Vector3i place = ground.WorldPos();
      // The cell above the ground, or his own if that is higher: ground at 63 gives at least 64,
      // and a body at 65.3 gives 65.
      return {place.x, std::max(place.y + 1, int(std::floor(_body->Position().y))), place.z};
    }
  }
  return _body->VoxelPosition();
}

void ClientPlayerController::SavePlayer() {
  if (!_isPlaced) return;  // the player has not been put into the world yet
  // First brings the record up to date, then hands it to the game data.
  _playerDataReader.WritePlayerData();
  _container.GameData()->SetPlayerData(_record);
}

void ClientPlayerController::SetDimension(DimensionType dimension) {
  if (_record->DimensionType == dimension) return;
  _record->DimensionType = dimension;
  // There is no body yet when UpdateSpawnPosition calls this during Init.
  if (_body) _body->SetDimension(dimension);
  DimensionChanged.Raise(dimension);
}

Vec3 ClientPlayerController::Eyes() const { return TrPosition() + Vec3(0, EYES, 0); }

void ClientPlayerController::CarryEyesTo(Vec3 eyes) {
  // The opposite of Eyes: eyes at 66.12 put the body at 65. The record and `_isPlaced` stay as
  // they are.
  _body->SetPosition(eyes - Vec3(0, EYES, 0));
  _body->JumpToPosition();
}

void ClientPlayerController::PutEyesAt(Vec3 eyes) {
  _teleportation.TeleportTo(eyes - Vec3(0, EYES, 0), true);
  // Unlike CarryEyesTo this is a real arrival, so he may be saved from now on, even if the world's
  // own placing has not run.
  _isPlaced = true;
}

void ClientPlayerController::PutLook(float yaw, float pitch) {
  _camera->SetLook(yaw);
  _camera->SetPitch(pitch);
}

// --- What the player does and suffers

bool ClientPlayerController::SpendResources() const {
  return _container.GameData()->IsSurvival() || _session.IsSpendingInRound();
}

void ClientPlayerController::TakeItemInHand(ItemPtr item) {
  // Must be asked before the change, since afterwards both would be the same item. Taking the same
  // one again does not break off a meal.
  if (item != ItemInHand()) _meals.StopEating();
  _belongings.TakeItemInHand(item);
}

void ClientPlayerController::PointerUp() {
  _actions->PointerUp();
  _fishing.PointerUp();
  _meals.StopEating();
  _shooting.PointerUp();
}

// When a press uses no block and builds nothing, held things that need no long hold act at once, such as a fishing rod
// or a snowball.
void ClientPlayerController::UseBlock(Engine::Vec2 screen) {
  // The first part that takes the press ends the chain. The hold time of 0 leaves out whatever
  // needs a longer press.
  if (!_actions->UseBlock(screen) && !_fishing.Press() && !HoldItem(screen, 0)) _actions->UseNothing(screen);
}

// A finger that does nothing else throws.
void ClientPlayerController::BuildBlock(Engine::Vec2 screen, float held) {
  if (!_actions->BuildBlock(screen, held)) _shooting.TryToThrow();
}

// What he throws flies when the finger is lifted, or after a longer rest: he may only be about to look around.
bool ClientPlayerController::DigBlock(Engine::Vec2 screen, float held) {
  // With something to throw in hand, digging has to wait for FingerTimes::DIG; otherwise it is
  // tried at once.
  return (held >= FingerTimes::DIG || !_shooting.CanThrow()) && _actions->DigBlock(screen, held);
}

bool ClientPlayerController::HoldItem(Engine::Vec2, float held) {
  // A press meant for a block must not also shoot, fish, throw or eat.
  if (_actions->IsForBlock(held)) return false;
  // Only one of these acts in a call: the first that answers true keeps the others from being
  // asked, and eating comes last.
  return _shooting.TryShootOnDigBlock(held) || _fishing.TryFishOnDigBlock(held) || _shooting.TryToThrow() ||
         _meals.Hold();
}

void ClientPlayerController::ReleaseItem(Engine::Vec2 screen, float held) {
  // Asked before PointerUp, which ends the press for the actions too.
  const bool wasForBlock = _actions->IsForBlock(held);
  PointerUp();
  if (!wasForBlock) _shooting.ShootOnBuildBlock(held, _actions->BuildManager().GetCameraRay(screen).Direction);
}

void ClientPlayerController::OnJoystickAction(JoystickActions action) {
  switch (action) {
    case JoystickActions::RemoveSlot:
      return _hotbar->ClearSlot(_hotbar->SelectedSlot());
    case JoystickActions::NextSlot:
      return _hotbar->SelectNextSlot();
    case JoystickActions::PreviousSlot:
      return _hotbar->SelectPreviousSlot();
  }
}

void ClientPlayerController::SetEnableCrosshair(bool value) {
  // Listeners hear of real changes only, so this may be called with the same value again and
  // again.
  if (std::exchange(_isDrawing, value) != value) CrosshairEnabled.Raise(value);
}

void ClientPlayerController::Propel(Vec3 direction, float force) { _body->Propel(direction, force); }

void ClientPlayerController::IncreaseExhaustionInternal(ExhaustionType type) {
  // Walking through a portal costs him nothing.
  if (!IsEnteringPortal()) _stats->IncreaseExhaustion(type);
}

void ClientPlayerController::LookAtTarget(Vec3 position) {
  // The body turns first; the sync then brings body and camera into line, or they would face
  // different ways.
  _body->LookAtTarget(position, 1);
  SyncFaceDirectionOfPlayerMobAndCamera(SyncDirType::CameraDirToPlayerMobDir);
}

void ClientPlayerController::StartForcedLookingAtPos(Vector3i target) { _camera->StartForceLookingAt(ToV3(target)); }
void ClientPlayerController::StopForcedLookingAtPos() { _camera->StopForceLookingAt(); }

void ClientPlayerController::SetCameraInverseMode(bool value) {
  if (const PlayerGo* view = _body->PlayerGo(); view && view->HeadController)
    view->HeadController->SetInverseMode(value);
}

void ClientPlayerController::SetGoShadowVisibility() {
  if (PlayerGo* view = _body->PlayerGo()) view->UpdateShadowVisibility();
}

void ClientPlayerController::CancelHide() {
  // Raises the flag of the hide that is under way and lets go of it, so a second call does
  // nothing.
  if (const auto hide = std::exchange(_hideCancelHandler, nullptr)) *hide = true;
}

void ClientPlayerController::RaisePickUp(DropableItem& item, const std::string&) {
  // The item must be held by a shared pointer already, or shared_from_this throws.
  PickedUp.Raise(item.shared_from_this());
}

void ClientPlayerController::TakeAutoScreenshot() {
  // Without a camera, or one that has no ScreenshotCamera on it, no picture is taken.
  const auto camera = _camera ? _camera->Object().Find<ScreenshotCamera>() : nullptr;
  if (camera) camera->TakeAutoScreenshot();
}

}  // namespace Qel::Quarvo
