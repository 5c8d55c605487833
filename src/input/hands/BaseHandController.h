// One of the two ways in which a player's hand and what it holds are seen: on his body, or before his own eyes. What is
// held hangs on the model's holder; a drawn bow or crossbow is a piece of the model. Main thread.
#pragma once

#include <memory>

#include "engine/base/Vec.h"
#include "engine/gfx/BodyRenderer.h"
#include "engine/scene/Ref.h"
#include "input/body/PlayerArms.h"
#include "input/hands/ParticleInHandManager.h"
#include "kitlo/enums/ItemId.h"

namespace Qel::Engine {
class MeshRenderer;
}

namespace Qel::Quarvo {

class IServiceLocator;
class Item;
enum class MeshType;
class ShieldController;

class BaseHandController {
 public:
  static constexpr int HandItemRenderQueueTPC = 2000, HandItemRenderQueueFPC = 3100;

  // Both hands of a player share `shields`.
  BaseHandController(IServiceLocator& container, Quarvo::ShieldController& shields)
      : _container(container), _shields(shields), _flame(container) {}
  virtual ~BaseHandController() = default;
  BaseHandController(const BaseHandController&) = delete;

  virtual int CurItemRenderQueue() const = 0;
  void SetItem(const std::shared_ptr<Item>& item);  // null: an empty hand. The same stack: nothing is made anew
  void SetItemVisibility(bool visible);             // outlasts SetItem
  virtual void SetLight(uint8_t light);
  virtual void SetCellLight(Engine::Vec2 light);  // of blocks and sky, as EntityGo has it: tints the held item
  void SetOpacity(float opacity);                 // of the whole body and of what it holds
  virtual Engine::Vec3 HandItemPos() const;       // where the main camera would see the held item, in the world
  virtual Engine::Vec3 FishingRodPos() const;     // the rod's tip
  Quarvo::ShieldController& ShieldController() const { return _shields; }
  const PlayerArms& Arms() const { return _arms; }
  // Shows a bow or crossbow in both hands, with an arrow or a rocket on it; Void: with nothing.
  void ShowDrawn(bool isDrawn, KitloCore::ItemId ammunition);

  bool IsDummy = false;            // the hand of another player
  bool CanShowChargeAnim = false;  // the pose of loading a crossbow may show

 protected:
  // Where a thing lies in the hand: within the holder, whose z leads out of the fist.
  struct Grip {
    Engine::Vec3 Place, Turn;  // blocks, degrees
    float Scale;
    float Longest = 1.1f;  // blocks; boats and the like are held smaller
  };
  virtual Grip GripOf(const Item& item, MeshType type) const = 0;
  void SetModel(Engine::Ref<Engine::BodyRenderer> body);
  Engine::Ref<Engine::BodyRenderer> Body() const { return _body; }

  IServiceLocator& _container;

 private:
  void ShowPieces();

  Quarvo::ShieldController& _shields;
  PlayerArms _arms;
  Engine::Ref<Engine::BodyRenderer> _body;
  Engine::ObjectRef _holder;
  Engine::Ref<Engine::MeshRenderer> _held;
  std::shared_ptr<Item> _item;  // that is shown
  ParticleInHandManager _flame;
  bool _isItemVisible = true, _isDrawn = false;
  KitloCore::ItemId _ammunition = KitloCore::ItemId::Void;
};

}  // namespace Qel::Quarvo
