// Everything that lives or moves in the world besides blocks: creatures, the player's body, vehicles, what explodes.
// An entity owns its place, its record's data and its view; its movement controller moves it. Main thread only.
//
// Entities are pooled (EntityPools) and driven by the entity life cycle. Whoever keeps one beyond the frame holds an
// EntityRef. Every field of one life is reset when the entity is taken or put back. Disposing waits for the late
// update, so an entity may be disposed of in the middle of its own frame or tick.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "core/signals/Subscriptions.h"
#include "engine/base/Event.h"
#include "engine/base/Handle.h"
#include "engine/base/Maths.h"
#include "engine/scene/Ref.h"
#include "entities/IMovable.h"
#include "entities/IQelComponent.h"
#include "entities/IUnique.h"
#include "kitlo/enums/DamageType.h"
#include "kitlo/enums/Direction.h"
#include "kitlo/enums/EntityId.h"
#include "kitlo/enums/WorldTypes.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Engine {
class AudioClip;
}

namespace Qel::Quarvo {

class AnimatorUser;
class Chunk;
class EntityCuller;
class EntityGo;
class IArmor;
class IPlayerController;
class IServiceLocator;
class Item;
class LivingCreature;
class MovementController;
class VoxelPtr;
enum class SoundEntityType : int32_t;
enum class UIElement : int32_t;
struct EntityData;
struct EntityInfo;
struct MovementUpdateData;

class Entity : public IMovable, public IUnique {
 public:
  Entity(IServiceLocator& container, EntityId id);
  ~Entity() override;
  Entity(const Entity&) = delete;

  Engine::Event<Vector3i> OnEntityWorldPosChange;  // with the new block; WorldPos() still gives the old one
  Engine::Event<Entity&> AdditionalDataChanged;
  Engine::Event<> OnDeathDisposed;

  IServiceLocator& Container() const { return _container; }
  EntityId Id() const { return _id; }
  const KitloCore::Guid& Guid() const override { return _guid; }
  int64_t Timestamp() const override { return _timestamp; }
  Engine::Handle<Entity> Handle() const { return _handle; }  // void once the pooled object becomes another entity
  const EntityInfo& Info() const { return *_info; }          // what its kind has in common
  bool HasInfo() const { return _info; }
  Quarvo::Chunk* Chunk() const { return _chunk; }  // its column; null while pooled, and always for the player
  void SetChunk(Quarvo::Chunk* chunk) { _chunk = chunk; }
  DimensionType Dimension() const override { return _dimension; }
  void SetDimension(DimensionType dimension) { _dimension = dimension; }

  // --- Place and look
  Engine::Vec3 Position() const override { return _position; }
  void SetPosition(Engine::Vec3 position);
  Vector3i WorldPos() const { return _worldPos; }  // its block
  void SetWorldPos(Vector3i pos);
  Vector3i VoxelPosition() const;
  const Engine::Quat& Rotation() const { return _rotation; }
  void SetRotation(const Engine::Quat& rotation) { _rotation = rotation; }
  float Yaw() const;  // degrees, 0..360
  Engine::Vec3 Forward() const;
  Direction GetLookDirection() const;
  // Turns towards it, not up or down. `lerp`: the share of the turn that is made in each of 60 frames a second.
  void LookAtTarget(Engine::Vec3 target, float lerp);
  virtual void SetLook(float yaw);

  // --- Boxes. The first two are relative to the position; in the world they are empty without a view.
  Engine::Bounds BoundBox() const override = 0;
  virtual Engine::Bounds BoundBoxHead() const { return {}; }
  Engine::Bounds RealBoundBox() const;
  Engine::Bounds RealBoundBoxHead() const;
  // The distance at which a look meets it: its box, unless it is drawn otherwise.
  virtual std::optional<float> MeetLook(const Engine::Ray& ray) const { return RealBoundBox().Hit(ray); }

  // --- Movement
  Quarvo::MovementController* MovementController() const { return _movementController.get(); }  // null while pooled
  bool IsSneaking() const;
  bool IsWalking() const;
  bool IsRunning() const;
  bool IsShooting() const;
  bool InJumpState() const;
  bool InSoarState() const;  // flies
  bool IsGrounded() const;
  bool InLiquid() const;
  Engine::Vec3 Input{0};  // x: to the right, y: forward; of this frame
  virtual void MoveVertical(float vertical) { _verticalInput = vertical; }
  void Jump();
  void JumpRelease();
  MovementUpdateData MovementData();  // takes the input of this frame, once
  virtual float RunSpeedUp() const { return 1; }
  virtual void SetRunSpeedUp(float) {}
  virtual void EnableFly(bool enable);
  virtual void Propel(Engine::Vec3 direction, float force);  // at once, as far as blocks allow

  // --- View
  EntityGo* View() const;  // null: it has none
  void AttachGo(EntityGo* view);
  void DetachGo();
  bool IsVisible() const;
  void CheckVisibility();
  virtual bool IsAlwaysVisible() const { return false; }
  virtual void OnBecameInvisible();
  virtual void OnBecameVisible();
  virtual void SetMeshRendererVisibility(bool value, EntityGo* view, bool first);
  virtual uint8_t CurrentLightLevel() const { return _currentLightLevel; }  // 0..255, as last shown
  virtual void SetLight(uint8_t value);
  virtual void OnViewTransformUpdated() {}
  virtual void InitView() {}
  Quarvo::AnimatorUser& AnimatorUser() { return *_animatorUser; }
  virtual Engine::Vec3 FireParticleShift() const;
  virtual Engine::Vec3 FireParticleSizeSpeedLifetime() const;
  void PlaySound(SoundEntityType soundType);
  virtual void PlayHurtSound(const std::shared_ptr<Engine::AudioClip>& clip, bool isBaby);

  // --- Life. Taken from the pool, an entity is brought to life by Init, which ends with InitView and PostInit unless
  // `manualContinuation`: then the caller runs these.
  virtual void Init(Quarvo::Chunk* chunk, const EntityData& data, bool loaded, bool manualContinuation);
  virtual void PostInit();
  virtual void OnUpdate() = 0;  // every frame
  virtual bool CheckSkipTick() { return false; }
  virtual void OnTick(int64_t /*tick*/) {}
  virtual void OnEntityPositionUpdated(Vector3i pos, LivingCreature& target) = 0;
  void RaiseDeathDisposedAction();
  virtual void ResetParameters();
  virtual void Dispose();  // back to its pool
  virtual void OnGetFromPool() {}
  virtual void OnPutToPool();
  virtual void OnEjectedGame();

  EntityData GetEntityData() const;
  virtual void GetEntityData(EntityData& record) const;
  std::string ToString() const;  // kind and id

  // --- What others do to it
  virtual bool ProduceImpact(float value, Engine::Vec3 direction, const std::shared_ptr<Item>& item, DamageType type,
                             Entity* who);  // takes a hit; true: the hit took effect
  UIElement GetUsableAction(const std::shared_ptr<Item>& item, IPlayerController* player) {
    return GetUsableActionCore(item, player);
  }
  void DoUsableAction(const std::shared_ptr<Item>& item, IPlayerController* player) {
    DoUsableActionCore(item, player);
  }
  virtual bool UseEntityPart(const std::shared_ptr<Item>& itemToPut, std::shared_ptr<Item>& removed,
                             Engine::Vec3 hitPoint);
  virtual void LandedFromHighAltitude() {}
  virtual bool IsFireresistant() const { return false; }  // true: nothing of its kind burns
  virtual bool IsInDanger() const { return false; }       // it burns, chokes, or is in a liquid
  virtual bool IsFallen() const { return false; }  // its dead body is still seen, and stops neither blow nor shot

  virtual IArmor* Armor() const { return nullptr; }
  virtual int ArmorPoints() const { return 0; }

  // --- What belongs to one kind only
  std::vector<int32_t> AdditionalData;  // its state, as its record keeps it
  void RaiseAdditionalDataChanged() { AdditionalDataChanged.Raise(*this); }
  virtual void OnAdditionalDataChanged() {}
  int PrefabVariant = 0;  // which of the looks of its kind it has
  KitloCore::TerrainSpawnType TerrainSpawnType = KitloCore::TerrainSpawnType::None;
  bool IsUsing = false, IsBeingCached = false;

  // --- Shared games
  Vector3i NetPosition;
  Engine::Vec3 NetTrPosition{0};
  float NetRotY = 0;
  bool IsDummy = false;  // a replica that another device drives

  bool IsTooFarFromCamera = false, IsCloseToCamera = false;  // set by EntityCuller

  // --- Components: at most one of each type. The entity owns them.
  template <class T>
  T* GetQelComponent() const {
    for (const auto& component : _components)
      if (T* found = dynamic_cast<T*>(component.get())) return found;
    return nullptr;
  }
  template <class T>
  void AddQelComponent(std::unique_ptr<T> component, bool replaceIfExists) {
    if (T* old = GetQelComponent<T>()) {
      if (!replaceIfExists) return;
      Drop(*old);
    }
    _components.push_back(std::move(component));
  }
  template <class T>
  void RemoveQelComponent() {
    if (T* old = GetQelComponent<T>()) Drop(*old);
  }
  void RemoveAllQelComponents();

 protected:
  // Called by the movement controller, with the block of the feet. Moves the entity to the list of its column.
  virtual void OnVoxelPositionChanged(Vector3i pos);
  void StepOnPlates();                  // after each move, and when it lands or takes off
  virtual bool CheckSplashParticles();  // true: the feet have come into a lower block
  virtual UIElement GetUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player);
  virtual void DoUsableActionCore(const std::shared_ptr<Item>& /*item*/, IPlayerController* /*player*/) {}
  void SetInfo(const EntityInfo& info) { _info = &info; }
  virtual KitloCore::EntityId SettingsId(const EntityData&) { return _id; }  // kind whose settings apply to this entity
  void MakeMovementController();  // from Info(), for bodies that Init does not set up
  void BeginLife();               // references to the former life read as null from now on

  IServiceLocator& _container;
  EntityId _id = EntityId::NotSet;
  KitloCore::Guid _guid;
  int64_t _timestamp = 0;
  const EntityInfo* _info = nullptr;
  Quarvo::Chunk* _chunk = nullptr;
  DimensionType _dimension = DimensionType::Upper;
  Engine::Vec3 _position{0};
  Vector3i _worldPos;
  Engine::Quat _rotation = Engine::NO_ROTATION;
  float _verticalInput = 0;
  uint8_t _currentLightLevel = 0;
  bool _alwaysVisible = false;
  std::unique_ptr<Quarvo::MovementController> _movementController;
  std::unique_ptr<Quarvo::AnimatorUser> _animatorUser;
  std::unique_ptr<EntityCuller> _entityCuller;

 private:
  void Drop(IQelComponent& component);
  void InitstateOnWorldBuilded();

  struct CellOfFeet {  // the block of the feet at the last check for splashes
    Vector3i Pos;
    bool IsWater = false;
  };

  Engine::Handle<Entity> _handle;
  Engine::Ref<EntityGo> _view;
  CellOfFeet _feet;
  std::vector<std::unique_ptr<IQelComponent>> _components;
  Core::Subscriptions _subscriptions, _worldEvents;
};

}  // namespace Qel::Quarvo
