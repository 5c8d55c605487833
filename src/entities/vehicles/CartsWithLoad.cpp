/*
 * Gives carts a load: a container that players and hoppers can reach, or a charge with a fuse.
 * Init of a container cart builds the contents and a pipe to them, then reports the pipe to the
 * hopper manager; ticks and steps into another block report it again, and Withdraw takes it back
 * before the load drops or is let go. A change of contents presses the detector rail anew, so its
 * signal follows the load. The TNT cart turns on one number, the fuse, which OnTick counts down
 * and which activated rails, fire, blasts or a player can start.
 */
#include "entities/vehicles/CartsWithLoad.h"

#include <algorithm>
#include <cmath>

#include "core/RandomManager.h"
#include "entities/drops/DropableItem.h"
#include "entities/explosions/ExplosionManager.h"
#include "entities/views/EntityGo.h"
#include "helpers/values/VectorExtension.h"
#include "input/body/PlayerMob.h"
#include "mechanics/containers/Chest.h"
#include "mechanics/containers/Hopper.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/UIElement.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/ports/IRedstoneManager.h"
#include "shell/ports/IUIManager.h"
#include "shell/records/EntityData.h"
#include "world/Chunk.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"
#include "world/NearColumns.h"

namespace Qel::Quarvo {

using Engine::Vec3;

// --- Containers

void BaseCartChest::Init(Quarvo::Chunk* chunk, const EntityData& data, bool loaded, bool manualContinuation) {
  Cart::Init(chunk, data, loaded, manualContinuation);
  _contents = MakeContainer();
  // Each thing goes back under its saved BackpackId, so it keeps its slot. The subscription comes
  // only afterwards, so filling does not run OnStateChanged for each item; the one call at the end
  // covers them all.
  if (data.Backpack)
    for (const ItemPtr item : data.Backpack->Items())
      Backpack()->AddByIndex(item, item->StackCount(), item->BackpackId(), false);
  _pipe = MakePipe();
  _changes = _contents->StateChanged.Subscribe([this](ITileEntity& contents) { OnStateChanged(contents); });
  _contents->OnRegistered();
  TellHoppers(CartVoxelPosition, _pipe);
  OnStateChanged(*_contents);  // updates the detector rail below, which was pressed before the cart had its load
}

BaseCartChest::Container* BaseCartChest::Backpack() const { return dynamic_cast<Container*>(_contents.get()); }

// Reports that the cart went from one block to its present one. An empty pipe means that there is
// nothing to reach any more. Without a hopper manager it does nothing.
void BaseCartChest::TellHoppers(Vector3i from, const HopperPipePtr& pipe) {
  ITileEntityManager* blocks = _container.TileEntityManager();
  auto* hoppers = blocks ? dynamic_cast<HopperManager*>(blocks->GetTileEntityManager(ItemId::Hopper)) : nullptr;
  if (hoppers) hoppers->CartBackpackMoved(Dimension(), from, CartVoxelPosition, pipe);
}

// Hoppers that are built or loaded later hear of the cart, too.
void BaseCartChest::OnTick(int64_t tick) {
  Cart::OnTick(tick);
  if (_pipe) TellHoppers(CartVoxelPosition, _pipe);
}

// PrevCartVoxelPosition goes along so that the hoppers can let go of the block that the cart has
// left. Steps within one block change nothing for them.
void BaseCartChest::OnStepped() {
  if (!_contents || CartVoxelPosition == PrevCartVoxelPosition) return;
  _contents->Move(CartVoxelPosition);
  TellHoppers(PrevCartVoxelPosition, _pipe);
}

void BaseCartChest::Withdraw() {
  Cart::Withdraw();
  if (!_contents) return;
  TellHoppers(CartVoxelPosition, nullptr);
  // The subscription ends before the container is shut down, so nothing that happens in there can
  // call OnStateChanged on a cart that is leaving.
  _changes = {};
  _contents->OnUnregistered();
  _contents->Dispose();
  _pipe = nullptr;
  if (!IsDead()) _contents = nullptr;  // else its things are about to drop
}

void BaseCartChest::OnStateChanged(ITileEntity&) {
  if (IsAboveDetector) ActivateDetector(true);
}

RedstoneActivationData BaseCartChest::GetActivationData(bool isOn) const {
  RedstoneActivationData data = Cart::GetActivationData(isOn);
  const auto* level = dynamic_cast<const IComparatorInput*>(_contents.get());
  // The fill level counts only while the rail is pressed; a release carries none.
  if (isOn && level) data.AditionalDataForChestCarts = level->Level();
  return data;
}

void BaseCartChest::GetEntityData(EntityData& record) const {
  Cart::GetEntityData(record);
  // The record's pointer shares ownership with _contents but points at its ItemsHolder side. It is
  // the live container, not a copy, and it is null when there are no contents.
  record.Backpack = std::shared_ptr<Container>(_contents, Backpack());
}

void BaseCartChest::DoDeathDrop(bool isBurning) {
  // The contents are moved out of the cart first, so a second call finds none and cannot drop the
  // same things twice.
  if (const std::shared_ptr<ITileEntity> contents = std::exchange(_contents, nullptr);
      contents && _container.DropManager())
    for (const ItemPtr& item : contents->TakeContents())
      if (item) _container.DropManager()->DropItem(Dimension(), CartVoxelPosition, item);
  Cart::DoDeathDrop(isBurning);
}

UIElement BaseCartChest::GetUsableActionCore(const std::shared_ptr<Item>&, IPlayerController* player) {
  return player && player->PlayerMob() && !player->PlayerMob()->IsSneaking() ? UIElement::UseMob : UIElement::None;
}

void BaseCartChest::DoUsableActionCore(const std::shared_ptr<Item>&, IPlayerController* player) {
  auto* user = dynamic_cast<IClientPlayerController*>(player);
  // TakesPlayers stands after the cast because it may show a notice, which is meant for the player
  // at this device only.
  if (user && TakesPlayers() && _contents && _container.UIManager()) OpenPanel(*user);
}

std::shared_ptr<ITileEntity> CartChest::MakeContainer() {
  return std::make_shared<Chest>(_container, Dimension(), CartVoxelPosition, Direction::Default, "");
}
HopperPipePtr CartChest::MakePipe() { return MakeChestPipe(*ContentsAs<Chest>()); }
void CartChest::OpenPanel(IClientPlayerController& player) {
  CartChestPanelOptions options;
  options.Player = &player;
  options.Chest = ContentsAs<Chest>();
  options.Cart = Handle();
  _container.UIManager()->Show(PanelType::ChestPanel, options);
}

std::shared_ptr<ITileEntity> CartHopper::MakeContainer() {
  return std::make_shared<HopperInCart>(_container, Dimension(), CartVoxelPosition, "", Direction::Down);
}
HopperPipePtr CartHopper::MakePipe() { return MakeItemsHolderPipe(*ContentsAs<HopperInCart>(), true); }
void CartHopper::OpenPanel(IClientPlayerController& player) {
  DropperPanelOptions options;
  options.Player = &player;
  options.Dropper = ContentsAs<HopperInCart>();
  options.CartHopper = Handle();
  _container.UIManager()->Show(PanelType::HopperPanel, options);
}

// Takes from the container above, and whatever lies near.
void CartHopper::OnTick(int64_t tick) {
  BaseCartChest::OnTick(tick);
  const auto hopper = ContentsAs<HopperInCart>();
  if (!hopper || !Chunk() || !RulesOf(_container).HoppersMove) return;
  // An activated rail switches the hopper off; it then neither pulls nor picks up until a tick
  // finds the rail no longer activated.
  hopper->Enable = !IsRailActivated();
  if (!hopper->Enable) return;
  hopper->Update(CartPosition());
  hopper->Pull(tick);
  // One block to each side at the cart's own height: from (10.2, 64, -3.4) this gives x 9 to 11
  // and z -4 to -2. The box selects columns, and everything that lies in such a column is offered
  // to Suck.
  const Vector3i from = RoundToV3i(CartPosition() - Vec3(1, 0, 1)), to = RoundToV3i(CartPosition() + Vec3(1, 0, 1));
  ForColumns(*_container.World(), Dimension(), from, to, [&](const Quarvo::Chunk& column) {
    const std::vector<DropableItem*>& lying = column.ChunkItems;
    // Runs from the back so that a removal does not shift the items still to come; the size is
    // checked again in case more than one has gone.
    for (size_t i = lying.size(); i-- > 0;)
      if (i < lying.size()) hopper->Suck(*lying[i]);  // Suck removes what it takes from the list
  });
}

// --- TNT

void CartTNT::Init(Quarvo::Chunk* chunk, const EntityData& data, bool loaded, bool manualContinuation) {
  Cart::Init(chunk, data, loaded, manualContinuation);
  _ownerId = data.StrData;
  // Fuse() reads the first element, so there must be one. A saved cart that was already lit keeps
  // its remaining ticks and burns on.
  if (AdditionalData.empty()) SetFuse(-1);
  SetBlinkColor({1, 1, 1, 1});
}

bool CartTNT::CanExplode() const { return RulesOf(_container).TntCartsExplode; }

void CartTNT::OnTick(int64_t tick) {
  Cart::OnTick(tick);
  if (!CanExplode() || !EnableUpdate) return;
  // The knock is taken and cleared even while the fuse burns, so it counts for this tick only.
  const float brunt = std::exchange(_brunt, 0.0f);
  if (Fuse() >= 0) {
    Blink();
    if (Fuse() == 0) return Explode(-1);
    // The cap holds a larger stored fuse to the usual length. The tick that brings it to 0 does
    // not explode yet; the next one does.
    SetFuse(std::min(Fuse(), int(ExplosionManager::TNTFuse)) - 1);
  } else if (IsRailActivated()) {
    SetFuse(ExplosionManager::TNTFuse);
  } else if (brunt > 0) {
    Explode(brunt);
  }
}

void CartTNT::Blink() {
  constexpr int PERIOD = 8;  // ticks
  if (Fuse() % PERIOD != 0) return;
  // The colour changes every 8 ticks: a fuse of 48 gives 6, which is even and red, and 40 gives 5,
  // which is white.
  const bool isRed = Fuse() / PERIOD % 2 == 0;
  SetBlinkColor(isRed ? Engine::Color{1, 0, 0, 1} : Engine::Color{1, 1, 1, 1});
}

void CartTNT::SetBlinkColor(Engine::Color color) {
  if (EntityGo* view = View()) view->SetAdditionalColor(color);
}

float CartTNT::GetExplosionPower(float force) {
  // With a force of 2 and a random draw of 0.5 the power is 4 + 1.5 = 5.5. The clamp keeps even a
  // very fast cart at 9.
  return 4 + std::clamp(Core::RandomManager::NextFloat() * force * 1.5f, 0.0f, 5.0f);
}

// Clearing EnableUpdate first keeps OnTick and ProduceImpactInternal from setting it off again. A
// negative force means that the speed along the ground decides: 3 along x and 4 along z make 5.
void CartTNT::Explode(float force) {
  EnableUpdate = false;
  SetFuse(0);
  if (force < 0) force = std::hypot(Speed().x, Speed().z);
  const Vec3 position = CartPosition();
  INetworkPlayer* causer =
      _ownerId.empty() ? nullptr : _container.Network()->PlayerManager().GetPlayer(std::string(_ownerId));
  _curHealth = 0;
  // The base version is called by name, since the override below takes a blast for a reason to
  // light the fuse and would not remove the cart. The fuse is 0 by now, which tells DoDeathDrop
  // that the TNT is used up.
  Cart::OnDead(DamageType::Blast);
  _container.ExplosionManager()->ActivateController().Explosion(Dimension(), position, GetExplosionPower(force), false,
                                                                causer, this);
}

void CartTNT::ProduceImpactInternal(float value, Vec3 direction, const std::shared_ptr<Item>& item, DamageType type,
                                    Quarvo::Entity* who) {
  if (!EnableUpdate) return;
  Cart::ProduceImpactInternal(value, direction, item, type, who);
  if (!EnableUpdate) return;  // it broke
  if (type == DamageType::Falling && CanExplode()) {
    // A fall that the cart survives on a rail does not set it off. Otherwise the height counts for
    // a tenth: 20 blocks give a force of 2.
    if (IsDead() || !IsAboveRail()) Explode(FallingDistance / 10);
  } else if (type == DamageType::Blast || type == DamageType::RocketBlast) {
    AddImpulse(direction * 3.0f);
  }
}

// Fire and blasts light the TNT instead of destroying the cart.
void CartTNT::OnDead(DamageType type) {
  using enum KitloCore::DamageType;
  if (type == Blast || type == RocketBlast || type == Fire || type == Lava || type == AfterBurning) {
    // A fuse that burns already is not started over, so lasting fire cannot put off the explosion.
    // Falling is left out here because ProduceImpactInternal deals with it.
    if (Fuse() < 0) SetFuse(ExplosionManager::TNTFuse);
  } else if (type != Falling) {
    Cart::OnDead(type);
  }
}

void CartTNT::DoDeathDrop(bool isBurning) {  // after the explosion only an empty cart drops
  if (Fuse() != 0) return Cart::DoDeathDrop(isBurning);
  if (_container.GameData()->IsSurvival() && _container.DropManager())
    _container.DropManager()->DropItem(Dimension(), CartVoxelPosition, EntityId::Cart, nullptr, 0, isBurning);
}

UIElement CartTNT::GetUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) {
  const bool canLight = player && player->PlayerMob() && !player->PlayerMob()->IsSneaking() && item &&
                        item->ItemId == ItemId::Flint_and_Steel && CanExplode();
  return canLight ? UIElement::UseMobFire : UIElement::None;
}

void CartTNT::DoUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) {
  // A lit cart is turned away before TakesPlayers is asked, so no notice appears for a click that
  // would do nothing anyway.
  if (!player || !item || item->ItemId != ItemId::Flint_and_Steel || !CanExplode() || Fuse() >= 0) return;
  if (TakesPlayers()) SetFuse(ExplosionManager::TNTFuse);
}

}  // namespace Qel::Quarvo
