// How one entity is seen: a pooled object with its body, that glides after the entity. The entity owns the state, the
// view follows. One pool for each kind and variant; a parked view waits far below the world. Main thread.
#pragma once

#include <memory>
#include <vector>

#include "engine/base/Color.h"
#include "engine/base/Maths.h"
#include "engine/gfx/BodyRenderer.h"
#include "engine/scene/Component.h"
#include "entities/EntityRef.h"
#include "entities/views/IHeadController.h"
#include "kitlo/enums/EntityId.h"

namespace Qel::Engine {
class Animator;
class AudioClip;
class ParticleSystem;
}  // namespace Qel::Engine

namespace Qel::Quarvo {

class EquipmentManager;
class INetworkPlayer;
class IServiceLocator;
class LivingCreature;
class Shadow;

class EntityGo : public Engine::Component {
 public:
  static constexpr Engine::Vec3 CachePos{-10000, -10000, -10000};
  static constexpr float BlinkOnHitTime = 0.5f;  // s

  EntityGo();
  ~EntityGo() override;

  // --- The pool
  virtual void OnPoolInitialize(IServiceLocator& container, KitloCore::EntityId id, int variant);  // for each new view
  virtual void OnGetFromPool();
  virtual void OnPutToPool();
  virtual void Dispose();  // returns the view to its pool
  KitloCore::EntityId Id() const { return _id; }
  int PrefabVariant() const { return _prefabVariant; }
  bool Indestructible = false;  // EntityGOUpdater keeps the view even without an entity

  virtual Quarvo::Entity* Entity() const { return _entity.Get(); }
  virtual void SetEntity(Quarvo::Entity* entity);
  int EntityLinkCount = 0;                                          // entities that are attached to it
  void SetPlayerDummy(INetworkPlayer* player) { _dummy = player; }  // the player whose body this view is

  // --- Place
  Engine::Vec3 Position() const;
  Engine::Quat Rotation() const;
  void JumpToPosition();      // moves the view to its entity at once
  virtual void UpdateCore();  // every frame: goes a part of the way

  // --- Looks. The pieces of the body; the first one is the main one.
  std::vector<Engine::PieceRef> EntityRenderers;
  bool IsVisible() const { return _isVisible && !EntityRenderers.empty(); }
  virtual void SetIsVisible(bool value);
  virtual void UpdateShadowVisibility();
  virtual Engine::Color LightColor() const { return _lightColor; }
  virtual void SetLightColor(Engine::Color color);
  Engine::Color AdditionalColor() const { return _additionalColor; }
  void SetAdditionalColor(Engine::Color color);
  virtual void SetLight(uint8_t value);  // 0..255
  void SetLight();                       // as light falls on its head
  uint8_t LastLightLevel() const { return _lastLightLevel; }
  Engine::Vec2 CellLight() const { return _cellLight; }  // light of its cell, 0 to 1: of blocks and of the sky
  void PlayBlinkOnHit();
  const std::shared_ptr<Engine::AudioClip>& Cry() const { return _cry; }  // the sound of its kind; null: it has none
  void SetScale(bool child);
  void SetScale(float scale);
  void ChangeLayer();  // hides an invisible creature from the player's camera, and one in which the camera stands

  Engine::Ref<Engine::Animator> Animator() const { return _animator; }
  Quarvo::EquipmentManager* EquipmentManager = nullptr;  // of views that wear armour
  virtual void CheckHairVisibility(bool /*visible*/) {}
  Engine::Ref<IHeadController> HeadController;  // of bodies that turn their heads

  Engine::Ref<Engine::ParticleSystem> FireParticleSystem;  // none until it can burn

  // --- For developers, in a running game
  void ToggleSpawn() const;    // of creatures that come by themselves
  void DisposeOthers() const;  // all other entities
  void ShowHealth() const;     // in the log
  void PlaySound() const;
  void CopyPosition() const;  // the entity goes to where the view was put

  bool SetField(std::string_view name, std::string_view value) override;  // id="Pig": the kind, for who reads templates

 protected:
  virtual void InitEntityCloneData(int prefabVariant);
  virtual Engine::Color GetBlinkColor() const;
  virtual void InitShadow();
  static float GlideShare();  // share of the way to its entity that the view moves in this frame
  void OnStart() override;
  void OnLateUpdate() override;
  void OnDestroy() override;

  IServiceLocator* _container = nullptr;
  KitloCore::EntityId _id = KitloCore::EntityId::NotSet;
  int _prefabVariant = 0;
  Engine::Ref<Engine::Animator> _animator;
  int _layer = 0;                   // the layer that it was made with
  std::unique_ptr<Shadow> _shadow;  // none: it has never had one

 private:
  void ScaleBodies(float scale);
  bool HoldsCamera() const;

  EntityRef<Quarvo::Entity> _entity;
  INetworkPlayer* _dummy = nullptr;
  bool _isVisible = true;  // cached here, since every frame asks all views
  bool _holdsCamera = false;
  uint8_t _lastLightLevel = 255;
  Engine::Vec2 _cellLight{0, 1};
  Engine::Color _lightColor, _additionalColor;
  std::shared_ptr<Engine::AudioClip> _cry;
  float _blinkLeft = 0;  // s
  Engine::Color _colorBeforeBlink;
};

}  // namespace Qel::Quarvo
