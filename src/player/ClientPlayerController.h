// The player at this device: who he is, how he comes into a world and leaves it, and his frames and ticks. All else is
// done by the parts that he owns, such as PlayerActions and PlayerTravel; this class hands calls on to them. Main
// thread.
//
// Outside player/ nobody needs this class, only the interfaces.
#pragma once

#include <memory>

#include "core/signals/Subscriptions.h"
#include "input/hands/HandsController.h"
#include "items/Hotbar.h"
#include "kitlo/records/EntityDataBuf.h"
#include "player/PlayerDataReaderController.h"
#include "player/actions/PlayerActions.h"
#include "player/actions/PlayerBelongings.h"
#include "player/actions/PlayerControls.h"
#include "player/actions/PlayerFishingController.h"
#include "player/actions/PlayerMeals.h"
#include "player/actions/PlayerMovementModes.h"
#include "player/actions/PlayerQuests.h"
#include "player/actions/PlayerShootingController.h"
#include "player/life/BreatheController.h"
#include "player/life/PlayerDeath.h"
#include "player/life/PlayerHarm.h"
#include "player/life/PlayerLeashController.h"
#include "player/life/PlayerSessionModes.h"
#include "player/life/PlayerSleepingController.h"
#include "player/life/PlayerTeleportationController.h"
#include "player/life/PlayerTravel.h"
#include "player/looks/PlayerAnimationController.h"
#include "player/looks/PlayerMusic.h"
#include "shell/ports/IClientPlayerController.h"

namespace Qel::Quarvo {

// The unique_ptr members below need only the names of these classes. Whoever calls a method on
// _input, _textures or _suffocation must include the full header there.
class CompositeInputController;
class SuffocationVisualizer;
class TextureAnimator;
// Used only as a reference parameter of OnFollowingPetLeft, so the name is enough here.
struct EntityData;

// Parts come in two kinds. Those held by value exist as long as the controller, and their getters
// hand out a member's address, which is never null. Those held by unique_ptr are empty until they
// are created, and their getters answer null until then. Either way ownership stays here: callers
// must not delete what they get or keep it longer than the controller.
class ClientPlayerController final : public IClientPlayerController {
 public:
  // The container is kept as a reference, not copied, so it must outlive the controller.
  explicit ClientPlayerController(IServiceLocator& container);
  // Has to be defined in a source file that includes the headers of the classes only named above.
  // A unique_ptr can't delete an incomplete type, so defaulting the destructor here would not
  // compile.
  ~ClientPlayerController() override;
  // The gender comes as an int, but Gender() answers from a uint8_t, which can hold only 0 to 255.
  void Init(std::string id, std::string nickname, int gender, bool canWrite);

  std::vector<KitloCore::EntityDataBuf> WaitingPets;  // follow the player, and appear when he is in the world

  // --- Who and where the player is
  const std::string& PlayerId() const override { return _id; }
  void SetPlayerId(const std::string& id) override;
  const std::string& PlayerOfflineId() const override;
  // Gives a reference to the field, not a copy. A later change of _nickname shows through it, and
  // it dies with the controller, so copy the string to keep the old name.
  const std::string& Nickname() const override { return _nickname; }
  void SetNickname(const std::string& name) override;
  uint8_t Gender() const override { return _gender; }
  void SetGender(uint8_t gender) override { _gender = gender; }
  bool IsCanWrite() const override { return _isCanWrite; }
  void SetIsCanWrite(bool value) override { _isCanWrite = value; }
  bool IsTrading() const override { return _isTrading; }
  void SetIsTrading(bool value) override { _isTrading = value; }
  // Dereferences _record without a check, so it may be called only once the record is set. The
  // reference is not const: what a caller writes goes straight into the record, and everyone who
  // shares that pointer sees it.
  KitloCore::PlayerData& PlayerData() override { return *_record; }
  // Answers the stored chunk, not one worked out from the body at this moment. After the body has
  // moved, the old value stays until the position is updated.
  Vector3i CurrentPosChunk() const override { return _currentChunkPos; }
  Vector3i CurrentPosWorld() const override { return _currentWorldPos; }
  // Is 0 until a size has been set, so don't divide by it before then.
  int WorldSize() const override { return _worldSize; }
  Engine::Vec3 TrPosition() const override;  // of his feet
  glm::quat TrRotation() const override;
  Engine::Vec3 TrForward() const override;
  Engine::Vec3 Velocity() const override;
  float FieldOfView() const override { return _fieldOfView; }
  Vector3i StandingPosition() const;  // the free cell above the ground that carries him, saved as his place

  // --- What the player owns
  Quarvo::PlayerMob* PlayerMob() override { return _body.get(); }
  Engine::ObjectRef Head() override;
  // The check comes first because calling CurrentHand() through an empty _hands would be
  // undefined. The result is the address of whichever hand is current at this call, so ask again
  // rather than keep it.
  BaseHandController* Hand() override { return _hands ? &_hands->CurrentHand() : nullptr; }
  // The return type needs its namespace because the method bears the same name. Inside the class
  // the bare name means the method. The same goes for Hotbar, Bobber, BuildManager and the others
  // written this way.
  Quarvo::HandsController* HandsController() override { return _hands.get(); }
  PlayerLeashController* Leash() override { return &_leash; }
  PlayerAnimationController* Animator() override { return &_animation; }
  IPlayerStats* PlayerStats() override { return _stats.get(); }
  ItemsHolder<Item>* Backpack() override { return _backpack.get(); }
  Quarvo::Hotbar* Hotbar() override { return _hotbar.get(); }
  ItemPtr ItemInHand() override;
  CameraController* Camera() override { return _camera.Get(); }
  Engine::ObjectRef CameraTr() override { return _cameraTr; }
  // Changes only what CameraTr() answers. Camera() reads another field, so after this call the two
  // need not belong to the same camera.
  void SetCameraTr(Engine::ObjectRef camera) override { _cameraTr = camera; }
  Engine::Vec3 CameraStart() const override;
  IInputController* InputController() override;
  IControllable* Controls() override { return &_controls; }
  Quarvo::EnvironmentManager* EnvironmentManager() override { return _environment.get(); }
  WeatherViewController* WeatherView() override { return _weather.get(); }
  Quarvo::CreativeBackpack* CreativeBackpack() override { return _creativeBackpack.get(); }
  PlayerTeleportationController* Teleportation() override { return &_teleportation; }
  Quarvo::Bobber* Bobber() override { return _fishing.Bobber(); }
  uint8_t Team() const override { return _team; }
  void SetTeam(uint8_t team) override { _team = team; }

  // --- What the player does and suffers
  void SavePlayer() override;
  void TakeItemInHand(ItemPtr item) override;
  void UpdateCurrentPosition() override;
  void PickUp(DropableItem& item, const std::string& playerId) override { _belongings.PickUp(item, playerId); }
  void RaisePickUp(DropableItem& item, const std::string& playerId) override;
  void ThrowItemsFromInventory() override { _belongings.ThrowItemsFromInventory(); }
  void ClearInventory() override { _belongings.ClearInventory(); }
  void SelectItemInCreativeBackpack(const ItemPtr& item) override { _belongings.SelectItemInCreativeBackpack(item); }
  ItemPtr GetShootingItem(ItemId first, ItemId second) override { return _belongings.GetShootingItem(first, second); }
  bool InBed() const override { return _sleep.InBed(); }
  void SleepInBed(Vector3i bedPos) override { _sleep.SleepInBed(bedPos); }
  // The flag is dropped, so true and false do the same.
  void CancelSleep(bool) override { _sleep.CancelSleep(); }
  void GetPlayerOutOfBed() override { _sleep.GetPlayerOutOfBed(); }
  void Propel(Engine::Vec3 direction, float force) override;
  void ProduceImpactInternal(float value, Engine::Vec3 direction, const ItemPtr& item, KitloCore::DamageType type,
                             Entity* attacker) override {
    _harm.ProduceImpact(value, direction, item, type, attacker);
  }
  KitloCore::DamageType LastDamageType() const override { return _harm.LastDamageType(); }
  void IncreaseExhaustionInternal(KitloCore::ExhaustionType type) override;
  bool SpendResources() const override;
  void TakeAutoScreenshot() override;
  // Only raises a flag. Nothing ends inside this call, and calling it twice is the same as calling
  // it once.
  void ReleaseControll() override { _gameToEnd = true; }
  void OnJoystickAction(JoystickActions action) override;
  // Either reason is enough. With _isDrawing false and an item being aimed, the answer is still
  // true, so a true here does not prove that _isDrawing is set.
  bool EnableCrosshair() const override { return _isDrawing || _shooting.IsAimingWithItem(); }
  void SetEnableCrosshair(bool value) override;
  void SetDimension(DimensionType dimension);
  void OnDeath(KitloCore::DamageType cause) override { _death.OnDeath(cause); }
  // The position is dropped, since PlayerDeath is not given one. A caller can't choose through
  // this argument where the player comes back.
  void Resurrect(Engine::Vec3) override { _death.Resurrect(); }
  void DestroyWorld(const Chunk2i& respawnPos, bool isTeleport, std::function<void()> onComplete) override {
    // The callback was taken by value and is moved on, which spares a second copy of all it
    // captured. After this line onComplete must not be used here.
    _travel.DestroyWorld(respawnPos, isTeleport, std::move(onComplete));
  }
  Quarvo::QuestsJournal* QuestsJournal() override { return _quests.Journal(); }
  bool IsEnteringPortal() const override { return _travel.IsEnteringPortal(); }
  void TeleportToAnotherDimension(DimensionType dimension, std::function<void()> onComplete) override {
    _travel.TeleportToAnotherDimension(dimension, std::move(onComplete));
  }
  void WorldBuildedPostCallback();  // once the player stands in a world that is drawn

  // --- Aiming, taps, holds and buttons
  Quarvo::BuildManager* BuildManager() override { return _actions ? &_actions->BuildManager() : nullptr; }
  // Null while _actions is empty, as with BuildManager(). Once _actions is set, both give the
  // address of a real object, so a null test on either tells whether the actions exist yet.
  Quarvo::SpecialBuildManager* SpecialBuildManager() override {
    return _actions ? &_actions->SpecialBuildManager() : nullptr;
  }
  Quarvo::ActionButtonPanelOptions* ActionButtonPanelOptions() override {
    return _actions ? _actions->ActionButton() : nullptr;
  }
  // From here on, the calls that go through _actions dereference it without the check that the
  // three getters above make. They may come only after the actions have been created.
  void UpdateActionButton() override { _actions->UpdateActionButton(); }
  void RunActionButton() override { _actions->RunActionButton(); }
  Entity* EntitySelected() const override { return _actions->EntitySelected(); }
  void ShowCursor(Engine::Vec2 screen, bool show) override { _actions->ShowCursor(screen, show); }
  // The distance is a reference and is passed straight on, so what PlayerActions writes to it
  // lands in the caller's variable.
  Entity* CheckHitTarget(Engine::Vec2 screen, float& distance, float angle, Entity* target, float maxDistance,
                         bool onlyHead) override {
    return _actions->CheckHitTarget(screen, distance, angle, target, maxDistance, onlyHead);
  }
  void UseEntity() override { _actions->UseEntity(); }
  void BuildBlock(Engine::Vec2 screen, float held) override;
  bool DigBlock(Engine::Vec2 screen, float held) override;
  void PointerUp() override;
  bool HoldItem(Engine::Vec2 screen, float held) override;
  void ReleaseItem(Engine::Vec2 screen, float held) override;
  // Shooting, fishing and meals are members by value, so these calls, unlike those through
  // _actions, need nothing to be created first.
  void StopShooting() override { _shooting.StopShooting(); }
  void UseFishingRod() override { _fishing.UseFishingRod(); }
  void DrawFishingLine() override { _fishing.DrawFishingLine(); }
  bool CanEat() override { return _meals.CanEat(); }
  bool CanDrink() override { return _meals.CanDrink(); }
  bool TryAttack(Engine::Vec2 screen) override { return _actions->TryAttack(screen); }
  // Answers true on every call, whatever came of the digging. Unlike the result of TryAttack, it
  // can't be used to learn whether anything was hit.
  bool HoldDig(Engine::Vec2 screen, float held) override {
    _actions->HoldDig(screen, held);
    return true;
  }
  void StopDig() override { _actions->StopDig(); }
  bool TryDress(Engine::Vec2 screen) override { return _actions->TryDress(screen); }
  void UseBlock(Engine::Vec2 screen) override;
  void PickSameBlock(Engine::Vec2 screen) override { _actions->PickSameBlock(screen); }
  void UseItemInHand(bool build, ItemAction action, BlockData onWhichUsed) override {
    _actions->UseItemInHand(build, action, onWhichUsed);
  }

  void EnableFly(bool enable) override { _modes.EnableFly(enable); }
  void EnableRun(bool enable) override { _modes.EnableRun(enable); }
  void EnableSneaking(bool enable) override { _modes.EnableSneaking(enable); }
  void ReanimateFlying() override { _modes.ReanimateFlying(); }
  void SetIsFlyingDisabled(bool value) { _modes.SetIsFlyingDisabled(value); }
  void VehicleChanged() override { _modes.VehicleChanged(); }
  void SyncFaceDirectionOfPlayerMobAndCamera(SyncDirType type) override {
    _modes.SyncFaceDirectionOfPlayerMobAndCamera(type);
  }
  void LookAtTarget(Engine::Vec3 position) override;
  void StartForcedLookingAtPos(Vector3i target) override;
  void StopForcedLookingAtPos() override;
  void SetCameraInverseMode(bool value) override;
  void SetGoShadowVisibility() override;
  void CancelHide();  // stops a delayed hiding of the player

  // --- Shared games, and others who take over camera and input
  bool Deceased() const override { return _session.Deceased(); }
  void SetDeceased(bool value) override { _session.SetDeceased(value); }
  void PrepareForMultiplayerMiniGame() override { _session.PrepareForMultiplayerMiniGame(); }
  void EnterMinigameAfterDeathMode(bool activate) override { _session.EnterMinigameAfterDeathMode(activate); }
  void InitializeDistributorUpgrade(const KitloCore::DistributorData& data) override {
    _session.InitializeDistributorUpgrade(data);
  }
  void PrepareForPeer2Peer() override { _session.PrepareForPeer2Peer(); }
  void RegisterNetworkPlayerProxy(NetworkPlayerProxy* proxy) override { _session.RegisterNetworkPlayerProxy(proxy); }
  NetworkPlayerProxy* NetworkProxy() override { return _session.NetworkProxy(); }
  void AttachBlueprintCamera(IControllable& controls, Engine::ObjectRef camera) override {
    _session.AttachBlueprintCamera(controls, camera);
  }
  void DetachBlueprintCamera() override { _session.DetachBlueprintCamera(); }

  // --- For tools that carry the player about, such as FreeCamera
  Engine::Vec3 Eyes() const;
  void CarryEyesTo(Engine::Vec3 eyes);  // the world around the player follows with the next tick
  void PutEyesAt(Engine::Vec3 eyes);    // the world around the player follows at once
  void PutLook(float yaw, float pitch);

 private:
  void FollowGame();  // listens to settings and events of the game
  void InitBody();    // with camera and hands
  void InitBelongings();
  void InitSurroundings();
  void Join();  // tells the services that the player is complete
  void UpdateSpawnPosition();
  void InitBackpack();
  void SetupSerializer();       // says which parts of this kind of world are saved
  void MakeCreativeBackpack();  // once
  void OnWorldBuilded();
  void OnWorldDestroyed();
  void SettleStart(Vector3i ground);
  void UpdatePlayerPositionOnWorldBuilded();
  void SpawnPlayerMobs();
  void OnFollowingPetLeft(const EntityData& pet);
  void OnEjectedGame();
  void AttachWorldEvents();
  void DetachWorldEvents();
  void OnUpdated();
  void ShowWhatHeIsStuckIn();
  void OnTick(int64_t tick);
  void SetCurrentPosChunk(Vector3i value);
  void SetCurrentPosWorld(Vector3i value);
  void OnRenderDistanceChanged(int old, int now);
  void OnDifficultyChanged(KitloCore::LevelDifficulty difficulty);
  // Stores the value for FieldOfView() and does no more. The camera is not touched here.
  void OnFieldOfViewChanged(float value) { _fieldOfView = value; }
  // Goes through SetNickname instead of writing the field, so a name changed in the settings takes
  // the same path as one set by a caller.
  void OnNickNameChanged(const std::string& name) { SetNickname(name); }
  // The new value is not looked at, so switching the option off leads here as well.
  // MakeCreativeBackpack must therefore bear being called again when the backpack already exists.
  void OnCreativeInventoryInSurvivalChange(bool) { MakeCreativeBackpack(); }

  IServiceLocator& _container;
  std::string _id, _nickname;
  uint8_t _gender = 1;
  // _gameToEnd is raised by ReleaseControll.
  bool _isCanWrite = true, _isTrading = false, _gameToEnd = false, _isInited = false;
  bool _isPlaced = false, _isDrawing = false;
  uint8_t _team = 0;
  int _worldSize = 0;
  // What FieldOfView() answers until another value is stored.
  float _fieldOfView = 60;
  Vector3i _currentChunkPos, _currentWorldPos, _announcedWorldPos;
  // Starts empty. It is shared, so the record lives on while anyone else still holds it, even
  // after the controller is gone.
  std::shared_ptr<KitloCore::PlayerData> _record;
  // Shared so that the delayed work can hold the flag too and still read it if the controller is
  // destroyed first.
  std::shared_ptr<bool> _hideCancelHandler;  // true: the delayed hiding is cancelled

  // Members are built in the order written here, whatever the order in the constructor's
  // initializer list, and destroyed in reverse. A part may use an earlier one in its constructor,
  // but not a later one. The pointers below are not even built at that time, so a part's
  // constructor must not ask the controller for Hand() or PlayerStats().
  PlayerControls _controls;
  PlayerMovementModes _modes;
  PlayerBelongings _belongings;
  PlayerDataReaderController _playerDataReader;
  PlayerTeleportationController _teleportation;
  PlayerTravel _travel;
  PlayerQuests _quests;
  PlayerDeath _death;
  PlayerMeals _meals;
  PlayerShootingController _shooting;
  PlayerFishingController _fishing;
  BreatheController _breath;
  PlayerHarm _harm;
  PlayerSleepingController _sleep;
  PlayerSessionModes _session;
  PlayerLeashController _leash;
  PlayerAnimationController _animation;
  PlayerBiomeMusicController _biomeMusic;
  PlayerBackgroundMusicController _backgroundMusic;
  // The objects from here on are destroyed before the parts above. A destructor among those parts
  // must not reach for the body, the backpack or the stats, which are gone by then.
  std::unique_ptr<IPlayerStats> _stats;
  std::unique_ptr<ItemsHolder<Item>> _backpack;
  std::unique_ptr<Quarvo::Hotbar> _hotbar;
  std::unique_ptr<Quarvo::CreativeBackpack> _creativeBackpack;
  std::unique_ptr<Quarvo::PlayerMob> _body;
  Engine::Ref<CameraController> _camera;
  Engine::ObjectRef _cameraTr;
  // The place matters at the end: _hands goes first, then _actions, and _body after both. The
  // destructor of the hands may still use the actions and the body, but that of the actions may
  // not use the hands.
  std::unique_ptr<PlayerActions> _actions;
  std::unique_ptr<Quarvo::HandsController> _hands;
  std::unique_ptr<CompositeInputController> _input;
  std::unique_ptr<Quarvo::EnvironmentManager> _environment;
  std::unique_ptr<WeatherViewController> _weather;
  std::unique_ptr<TextureAnimator> _textures;
  std::unique_ptr<SuffocationVisualizer> _suffocation;
  // Three groups, so that one can be emptied while the others go on listening. They stand last and
  // so are destroyed first, before the parts that their callbacks may use. A member added below
  // them would be gone while they still exist.
  Core::Subscriptions _worldEvents, _petEvents, _subscriptions;
};

}  // namespace Qel::Quarvo
