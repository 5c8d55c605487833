// How one item looks in the world: lying about, flying, in a frame or on a campfire. Poses, light and at most one
// movement, kept as plain values; all views with one mesh and material are one draw. Main thread.
//
// Taken from the pool as Core::Pooled<ItemGO>. Whatever belongs to one use is reset when it is taken. Callbacks may end
// the view. Everything but the drawing works without graphics.
#pragma once

#include <functional>
#include <memory>
#include <optional>

#include "core/signals/Subscriptions.h"
#include "engine/base/Color.h"
#include "engine/base/Event.h"
#include "engine/base/Geometry.h"
#include "engine/base/Maths.h"
#include "engine/scene/Ref.h"
#include "kitlo/enums/DimensionType.h"
#include "kitlo/enums/Direction.h"
#include "kitlo/math/Vector3i.h"
#include "render/items/ItemMeshBuilder.h"
#include "render/objects/Shadow.h"

namespace Qel::Quarvo {

class IPlayerController;
class IServiceLocator;
class Item;

class ItemGO {
 public:
  struct Pose {
    Engine::Vec3 Position{0};
    Engine::Quat Rotation = Engine::NO_ROTATION;
    Engine::Vec3 Scale{1};
  };
  using Callback = std::function<void()>;

  virtual ~ItemGO() = default;

  Engine::Event<> OnPositionChanged;       // after every step
  Engine::Event<> OnBlockPositionChanged;  // after a step into another block

  // `frameDirection`: where the item frame that shows it faces; None: it is in no frame.
  virtual void Init(IServiceLocator& container, DimensionType dimension, Engine::Vec3 position, const Item& item,
                    bool rotate, Direction frameDirection, bool shadow);

  Pose Root;                                // in the world
  virtual Pose& MeshTr() { return _mesh; }  // the model, relative to it
  Engine::Vec3 Position() const { return Root.Position; }
  Engine::Bounds MeshBounds() const;  // in the world; empty when there is no model
  Engine::Vec3 Tip() const;           // the upper end of the model, in the world

  void RotateAnim(bool on);  // turns slowly
  void MakeAsDrop();         // an arrow that was stuck lies about now
  void SetFire(bool on);
  void SetLight(uint8_t light);
  void UpdateLight();            // from its own cell
  void UpdateLightBySurround();  // for what is inside a solid cell
  void UpdateCore(float delta);  // once a frame

  // --- Movement. A new one replaces the one before, whose `onFinish` is then never called. Speeds in blocks a second;
  // 0: as before.
  bool IsMoving() const;
  void Jump(Engine::Vec3 direction, Callback onPosition, Callback onFinish, float speed, float gravity);
  void MoveTo(Engine::Vec3 target, Callback onPosition, Callback onFinish, float speed);
  void MoveTo(IPlayerController& player, Callback onPosition, Callback onFinish, float speed);
  void ChangeSizeTo(float seconds, float targetSize, float startSize);
  void RaisePositionChanged();

  void OnGetFromPool();
  void OnPutToPool();

 private:
  friend class ItemGOUpdater;
  struct Movement {
    std::function<Engine::Vec3()> Target;  // the point to fly to; none: it jumps
    Engine::Vec3 Velocity{0};
    Callback OnPosition, OnFinish;
    float Speed = 0, Gravity = 0;
    bool HasArrived = false;
  };

  void Start(Movement movement);
  void StepTo(float delta);
  void StepJump(float delta);
  void Finish();  // ends the movement, then calls OnFinish
  void Enter(Vector3i block);
  void CheckWater();
  void CheckShadow();  // hides the shadow of an item in water
  std::optional<Engine::Vec3> ShadowPlace() const;
  BlockData BlockAt(Vector3i worldPos) const;

  IServiceLocator* _container = nullptr;
  DimensionType _dimension = DimensionType::Upper;
  Pose _mesh;
  ItemMesh _look;
  std::shared_ptr<Movement> _movement;
  float _moveSpeed = 0, _age = 0;
  float _lightAge = 0;  // s since it was last lit
  Vector3i _lastPos;    // the block where that was
  Engine::Color _color = Engine::WHITE;
  float _dye = 0;  // colour of dyed parts, packed as the shader reads it; 0: none
  uint8_t _brightness = 0;
  Engine::Vec4 _hue{0};
  Vector3i _previousBlockPos, _currentBlockPos;
  bool _isTurning = false, _isInFrame = false, _isEnchanted = false;
  int _group = -1;    // the group that it is drawn with; -1: not known yet
  float _lowest = 0;  // lowest point of its model, blocks below the middle
  float _sunk = 0;    // 0: where it is; 1: seen just above the ground, about half a block lower
  float _ground = 0;  // blocks from its position to what carries it
  Shadow _shadow;
  bool _hasShadow = false;
  Engine::ObjectRef _flames;  // made when it first burns
  float _grow = 0, _growTo = 0, _growTime = 0;
};

// All views that are in use: moves, lights and draws them. Lives while a world is loaded.
class ItemGOUpdater {
 public:
  explicit ItemGOUpdater(IServiceLocator& container);
  ~ItemGOUpdater();

  static inline std::vector<ItemGO*> ActiveItems;

 private:
  struct Group;  // one mesh with its material

  void OnUpdate();
  void Draw();
  int FindGroup(const ItemGO& item);

  IServiceLocator& _container;
  std::vector<Group> _groups;
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
