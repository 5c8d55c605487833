/*
 * Holds what the rounds share: it sends the player's shots, hits, pickups and drops to the server
 * and applies the messages that come back. Damage goes out as a hit, and health changes when the
 * server answers. The round's state, members and results are kept in _state, which is updated
 * before the matching events are raised, so that listeners read new values. Callbacks that may
 * come late hold a reference to Stay, which Dispose ends first. After a lost link the items are
 * removed, and the server's inventory fills them in again.
 */
#include "network/rounds/MinigameManager.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <utility>

#include "core/DebugQel.h"
#include "engine/frame/Time.h"
#include "engine/text/UpperCase.h"
#include "engine/ui/Ui.h"
#include "entities/drops/DropableItem.h"
#include "entities/drops/ItemHelper.h"
#include "entities/movement/MovementController.h"
#include "entities/spectators/Spectator.h"
#include "helpers/values/Conversions.h"
#include "input/body/PlayerGo.h"
#include "input/body/PlayerMob.h"
#include "input/camera/CameraController.h"
#include "items/Hotbar.h"
#include "kitlo/records/PlayerData.h"
#include "player/life/PlayerTeleportationController.h"
#include "player/stats/IArmor.h"
#include "player/stats/IPlayerStats.h"
#include "shell/GameData.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/localization/FillText.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IUIManager.h"
#include "simulation/DayNightTimeManager.h"
#include "world/IWorld.h"
#include "world/WorldBounds.h"

namespace Qel::Quarvo {

using Engine::Vec3;
using KitloCore::MessageType;

namespace {

constexpr int HEIGHT_CHECK = 10;  // ticks between two checks for falls out of the map
// The float divisor matters: 2 / 3 in whole numbers would be 0 and HandleHit would give no upward
// push.
constexpr float UP = 2 / 3.0f;
constexpr uint8_t HEALING = 9;  // decor of a potion

}  // namespace

// Teams form pairs: 1 and 2, 3 and 4, and so on. For 3 this gives (2 ^ 1) + 1 = 4, and for 4 it
// gives (3 ^ 1) + 1 = 3. The result need not have a spawn point on this map, which AdjustRotation
// checks.
Team MinigameManager::GetOppositeTeam(Team team) { return team == Team::None ? team : Team(((int(team) - 1) ^ 1) + 1); }

void MinigameManager::Init(IClientPlayerController& player) {
  // One place for each hotbar slot. OnReconnect stores the ids here and HandleInventory restores
  // the slots from them.
  _hotbarIds.assign(size_t(player.Hotbar()->Size()), 0);
  _subscriptions.Add<&MinigameManager::OnMemberCame>(SpectatorConnected, this);  // first, before that of any screen
  _subscriptions.Add<&MinigameManager::OnMemberLeft>(SpectatorDisconnected, this);
  _subscriptions.Add<&MinigameManager::OnMemberRenamed>(SpectatorNameChanged, this);
  _subscriptions.Add<&MinigameManager::OnRoomInitialized>(RoomInitialized, this);
  // Stands between the two groups: the handlers above must be in place before the base class
  // starts up, those below listen to the player and the drops.
  BaseMultiplayerModeManager::Init(player);
  _subscriptions.Add<&MinigameManager::OnShooted>(player.Shooted, this);
  _subscriptions.Add<&MinigameManager::OnPlayerReceiveDamage>(player.ReceiveDamage, this);
  _subscriptions.Add<&MinigameManager::OnItemUsed>(player.ItemUsed, this);
  _subscriptions.Add<&MinigameManager::OnItemPickedUp>(player.PickedUp, this);
  _subscriptions.Add<&MinigameManager::OnArmorChange>(player.PlayerStats()->OnArmorChange, this);
  _subscriptions.Add<&MinigameManager::OnOxygenChange>(player.PlayerStats()->OnOxygenChange, this);
  _subscriptions.Add<&MinigameManager::OnItemDropped>(Container.DropManager()->ItemDropped, this);
  _subscriptions.Add<&MinigameManager::OnItemLost>(Container.DropManager()->ItemMultilayerConditionChanged, this);
}

void MinigameManager::Connect() {
  // Set before the base class connects, so that the state knows the player before answers arrive.
  _state.PlayerId = HelloData.UserId;
  BaseMultiplayerModeManager::Connect();
}

void MinigameManager::PrepareWorld() {
  BaseMultiplayerModeManager::PrepareWorld();
  Player->PrepareForMultiplayerMiniGame();
  if (DayNightTimeManager* sky = Container.DayNightTime()) sky->EnableAlwaysDay();
  // A static flag that applies to drops outside this round as well, so Dispose has to set it back.
  DropableItem::MortalDrop = false;
}

void MinigameManager::Dispose() {
  // Comes first, so that panels and camera flights that finish during or after the clean-up find
  // Stay over and do not touch this object.
  Stay.End();
  _subscriptions.Clear();
  BaseMultiplayerModeManager::Dispose();
  // A round that is cut off counts as ended. Other states are left as they are.
  if (IsMinigameInProgress()) _state.State = WorldState::GameEnded;
  DropableItem::MortalDrop = true;
}

// --- Falls out of the map, and the starting point

bool MinigameManager::IsAboveChasm() const { return Player->PlayerMob()->Position().y > DEATH_HEIGHT; }

void MinigameManager::OnTick(int64_t tick) {
  BaseMultiplayerModeManager::OnTick(tick);
  // The teleport was put off because the world was not built yet. It is tried here until it is,
  // and TeleportPlayerToStartingPoint clears the flag itself.
  if (_isAwaitingStartPoint && Container.World()->IsWorldBuilded()) TeleportPlayerToStartingPoint();
  // Runs at ticks 0, 10, 20 and so on.
  if (tick % HEIGHT_CHECK == 0) CheckHeight();
}

void MinigameManager::CheckHeight() {
  // Before the world is built a low position means nothing, and a dead player must not be hurt
  // again.
  if (!Player->PlayerMob() || !Container.World()->IsWorldBuilded() || IsAboveChasm() || Player->Deceased()) return;
  // Outside a running round a fall costs nothing and he is put back.
  if (!IsMinigameInProgress()) return TeleportPlayerToStartingPoint();
  // Target 0 stands for the player himself. He is not killed here: the server gets the damage and
  // death comes back as a health message. Until then the hit is sent again at later checks.
  OnHit(0, Player->TrPosition(), Vec3(0), CHASM_DAMAGE);
}

// Whether he falls with nothing but air below him.
bool MinigameManager::IsFallingOutOfMap() const {
  const PlayerMob* body = Player->PlayerMob();
  if (!body || Player->Deceased() || body->MovementController()->State() != StateKind::Falling) return false;
  const Vec3 center = body->MovementController()->ColliderPosition();
  const float radius = body->MovementController()->Radius();
  // The collider may stand over several columns of blocks. A single block that is not air in one
  // of them is enough to catch him, so the search looks at the whole square.
  const Vector3i from = ToV3i(center - Vec3(radius)), to = ToV3i(center + Vec3(radius));
  for (int x = from.x; x <= to.x; ++x)
    for (int z = from.z; z <= to.z; ++z)
      for (int y = int(body->Position().y); y >= 0; --y)
        if (Container.World()->GetBlock({x, y, z}).ItemId() != ItemId::Air) return false;
  return true;
}

void MinigameManager::ClearInventory() {
  IArmor& armor = *Player->PlayerMob()->Armor();
  // Walks over a copy, since Disarm changes the armour slots.
  for (const ItemPtr& piece : std::array(armor.ArmorItems())) armor.Disarm(piece, true, false);
  Player->Backpack()->Clear(true);  // armour is in the backpack, too
}

// Whoever closes his window on the way down would find himself alive at his starting point, with all that he carried.
void MinigameManager::OnApplicationQuit() {
  if (IsMinigameInProgress() && IsFallingOutOfMap()) {
    // The items go first, then damage as large as his full health, so that whatever health he has
    // left does not save him. Both come before the base class handles the quit.
    ClearInventory();
    OnHit(0, Player->TrPosition(), Vec3(0), _state.MaxHealth);
  }
  BaseMultiplayerModeManager::OnApplicationQuit();
}

void MinigameManager::TeleportPlayerToStartingPoint() {
  // Remembers a request that came too early, so that OnTick can repeat it once the world is built.
  _isAwaitingStartPoint = !Container.World()->IsWorldBuilded();
  // Without a team there is no starting point to go to.
  if (_isAwaitingStartPoint || HelloData.Team == Team::None) return;
  if (!Container.GameData()->WorldData.TeamSpawnPoints.contains(HelloData.Team))
    return Core::DebugQel::LogError("Unhandled team - " + KitloCore::ToString(HelloData.Team));
  Player->Teleportation()->TeleportTo(TeamSpawnPoint, false);
  AdjustRotation();
  // exchange lets the rules appear at the first teleport and not at later ones, such as those
  // after a death.
  if (!std::exchange(_knowsRules, true) && Container.UIManager()) Container.UIManager()->ShowNotice(Info(), Stay.Ref());
}

void MinigameManager::AdjustRotation() {
  const auto& spawns = Container.GameData()->WorldData.TeamSpawnPoints;
  // Turns him towards the other team of his pair. If that has no spawn point here, he keeps the
  // direction he looks in.
  if (const auto other = spawns.find(GetOppositeTeam(HelloData.Team)); other != spawns.end())
    Player->LookAtTarget(ToV3(other->second));
}

void MinigameManager::FlyAroundTheDead(std::function<void()> next) {
  Player->PlayerMob()->PlayDeathAnimation();
  Player->Camera()->SpiralMoveAroundPoint(Player->Head(), false, 5, false, true, true,
                                          [stay = Stay.Ref(), next = std::move(next)] {
                                            // The check is made here for the callers: a step that
                                            // holds this is dropped once Dispose has ended Stay.
                                            if (!stay.IsOver()) next();
                                          });
}

// --- Sending what the player at this device does

void MinigameManager::OnShooted(const ItemPtr& item, Vec3 place, Vec3 angle, Vec3 direction, float) {
  // Sends the place and both angles along, so that the others can show the same shot through
  // Spectator::Shoot.
  Send(KitloCore::ShootMessage{.UserId = HelloData.UserId,
                               .Item = Helper::ToMinigameItem(*item),
                               .DirX = direction.x,
                               .DirY = direction.y,
                               .DirZ = direction.z,
                               .AngleX = angle.x,
                               .AngleY = angle.y,
                               .AngleZ = angle.z,
                               .PosX = place.x,
                               .PosY = place.y,
                               .PosZ = place.z});
  ++PlayerShootsCount;
}

void MinigameManager::OnHit(int64_t target, Vec3 place, Vec3 direction, float damage) {
  // Before and after a round nobody can be hurt, so hits are neither sent nor counted.
  if (!IsMinigameInProgress()) return;
  Send(KitloCore::HitMessage{.UserId = HelloData.UserId,
                             .TargetId = target,
                             .PosX = place.x,
                             .PosY = place.y,
                             .PosZ = place.z,
                             .DirectionX = direction.x,
                             .DirectionY = direction.y,
                             .DirectionZ = direction.z,
                             .Damage = damage});
  ++PlayerHitsCount;
}

void MinigameManager::OnSpectatorReceiveDamage(float damage, Vec3 place, Vec3 direction, int64_t userId) {
  // The parameters arrive in another order than OnHit takes them: the user becomes the target and
  // the damage goes last.
  OnHit(userId, place, direction, damage);
}

void MinigameManager::OnPlayerReceiveDamage(float damage, Vec3 direction) {
  // Damage to himself goes out with target 0, as in CheckHeight. The dead take none.
  if (!Player->Deceased()) OnHit(0, Player->TrPosition(), direction, damage);
}

void MinigameManager::OnItemUsed(const ItemPtr& item) {
  ++ItemsUsed[item->ItemId];
  // The use has been counted above. Just the healing potion changes health.
  if (item->ItemId != ItemId::Potion || item->DecorId != HEALING) return;
  // Sends a change and not a new total: 4 for level 0 and 8 for higher levels. The player's own
  // health stays as it is until the server answers with a health message.
  Send(KitloCore::UpdateHealthMessage{.UserId = HelloData.UserId,
                                      .MaxHealth = _state.MaxHealth,
                                      .ChangeHealth = item->ItemProperties.Potion.Lvl != 0 ? 8.0f : 4.0f});
}

// Asks for the item: the server decides who gets it.
void MinigameManager::OnItemPickedUp(const ItemPtr& item) {
  Send(KitloCore::CollectItemMessage{.UserId = HelloData.UserId, .Guid = item->Guid});
}

void MinigameManager::OnItemLost(const KitloCore::Guid& guid) {
  // User 0 means that nobody gets the item. On receiving such a message HandleCollect takes it for
  // somebody else's pickup and removes the item. An empty Guid names no item that could be
  // collected.
  if (guid != KitloCore::Guid::Empty) Send(KitloCore::CollectItemMessage{.UserId = 0, .Guid = guid});
}

void MinigameManager::OnItemDropped(const ItemPtr& item, DimensionType dimension, Vector3i place, bool fromBackpack) {
  // An enemy egg or bed that breaks must not turn into an item on the ground for the others.
  if (IsDestroyableSacredObject(place, item->ItemId, item->DecorId)) return;
  Send(KitloCore::DropItemMessage{.UserId = HelloData.UserId,
                                  .FromBackpack = fromBackpack,
                                  .Dimension = dimension,
                                  .WorldPos = place,
                                  .Item = Helper::ToMinigameItem(*item)});
}

void MinigameManager::OnArmorChange(int current, int most) {
  // The state is written before the event is raised, so that a listener who reads it sees the same
  // numbers.
  _state.Armor = current;
  _state.MaxArmor = most;
  ArmorChanged.Raise(current, most);
}

void MinigameManager::OnOxygenChange(int current, int most) {
  _state.Oxygen = current;
  _state.MaxOxygen = most;
  OxygenChanged.Raise(current, most);
}

// --- Members of the round

void MinigameManager::OnMemberCame(int64_t userId, const SpectatorData& data) { _state.Members[userId] = data; }

void MinigameManager::OnMemberRenamed(int64_t userId, const std::string& name) {
  // An unknown id is passed over; the [] operator would add a member who has nothing but a name.
  if (const auto member = _state.Members.find(userId); member != _state.Members.end()) member->second.NickName = name;
}

void MinigameManager::OnRoomInitialized(uint8_t roomSize, uint8_t teamsCount) {
  _state.RoomSize = roomSize;
  _state.TeamsCount = teamsCount;
}

void MinigameManager::RaiseSpectatorStateChanged(int64_t userId, bool active) {
  // Erased before the event, so that listeners who go through the members no longer find him.
  if (!active) _state.Members.erase(userId);
  SpectatorStateChanged.Raise(userId, active);
}

void MinigameManager::RaiseResurrectRequest(const std::shared_ptr<MinigameResurrectPanelOptions>& offer) {
  // While the link is lost the offer could not be answered, so it is not shown.
  if (IsConnected()) ResurrectRequest.Raise(offer);
}

Spectator* MinigameManager::AddSpectator(const KitloCore::HelloMessage& hello) {
  Spectator* spectator = BaseMultiplayerModeManager::AddSpectator(hello);
  if (!spectator) return nullptr;
  spectator->ReceiveDamage.Clear();  // subscriptions from an earlier use of this body
  spectator->ReceiveDamage.Add(
      Engine::Delegate<float, Vec3, Vec3, int64_t>::Bind<&MinigameManager::OnSpectatorReceiveDamage>(this));
  // With the whole world loaded there is no chunk to wait for, so he may be seen from the start
  // and UpdateVisibleSpectators leaves him alone.
  if (Container.GameData()->WorldData.LoadWholeWorld) spectator->SetCanBeVisible(true);
  return spectator;
}

void MinigameManager::OnSpectatorDisposed(int64_t userId) {
  // Has to happen while FindSpectator still finds him, that is, before the base class handles the
  // removal.
  if (Spectator* spectator = FindSpectator(userId)) spectator->ReceiveDamage.Clear();
  BaseMultiplayerModeManager::OnSpectatorDisposed(userId);
}

void MinigameManager::PlaceSpectatorToSpawnPoint(Spectator& spectator, Team team) {
  const WorldData& world = Container.GameData()->WorldData;
  const auto spawn = world.TeamSpawnPoints.find(team);
  // A team without a spawn point falls back to that of the world.
  const Vector3i place = spawn == world.TeamSpawnPoints.end() ? world.WorldSpawnPosition : spawn->second;
  const DimensionType dimension = Player->PlayerData().DimensionType;
  spectator.UpdateMovementData(
      {.PosX = float(place.x), .PosY = float(place.y), .PosZ = float(place.z), .Dimension = uint8_t(dimension)},
      dimension);
}

void MinigameManager::UpdateVisibleSpectators() {
  if (Container.GameData()->WorldData.LoadWholeWorld) return;
  // Where no chunk is loaded, the body would stand in empty space, so it is hidden.
  for (Spectator* spectator : AllSpectators()) spectator->SetCanBeVisible(spectator->Chunk() != nullptr);
}

// --- Messages

void MinigameManager::HandleReceivedMessage(std::span<const uint8_t> data) {
  using namespace KitloCore;
  const auto type = MessageType(data[1]);
  // HandleHello passes the message on to the base class itself, as some of its checks have to come
  // first.
  if (type == MessageType::Hello) return HandleHello(data);
  // A countdown that has been told in other words must not reach the base class as a plain
  // message, too.
  if (type == MessageType::System && TellCountdown(Read<SystemMessage>(data).Message)) return;
  BaseMultiplayerModeManager::HandleReceivedMessage(data);
  switch (type) {
    case MessageType::Shoot: {
      const auto shot = Read<ShootMessage>(data);
      // Numbers that are not finite or lie outside the world are dropped before they reach the
      // shooter. The player's own shot is skipped as well, since he has made it already.
      const bool isGood = WorldBounds::Contain(Vec3(shot.PosX, shot.PosY, shot.PosZ)) && shot.IsFinite();
      Spectator* shooter = IsOwn(shot.UserId) || !isGood ? nullptr : FindSpectator(shot.UserId);
      if (shooter) shooter->Shoot(shot);
      return;
    }
    case MessageType::Hit:
      return HandleHit(Read<HitMessage>(data));
    case MessageType::StartGame:
      // exchange shows the former state, so a repeated start message does not tell the rules
      // again. The event below is raised in either case.
      if (std::exchange(_state.State, WorldState::InGame) != WorldState::InGame && Container.LocalizationController())
        GuideLine.Raise(Container.LocalizationController()->GetDescription(Info()));
      return MinigameStateChanged.Raise(_state.State);
    case MessageType::EndGame: {
      const auto end = Read<EndGameMessage>(data);
      // State and results are stored before the event and before EndGame, because listeners and
      // Result read them from here.
      _state.State = WorldState::GameEnded;
      _state.Results = end.Results;
      MinigameStateChanged.Raise(_state.State);
      return EndGame(end);
    }
    case MessageType::UpdateHealth:
      return HandleHealth(Read<UpdateHealthMessage>(data));
    case MessageType::DropItem:
      return HandleDrop(Read<DropItemMessage>(data));
    case MessageType::CollectItem:
      return HandleCollect(Read<CollectItemMessage>(data));
    case MessageType::UpdateInventory:
      return HandleInventory(Read<UpdateInventoryMessage>(data));
    default:
      return;
  }
}

// Before a round, and before the end of its time, the server says how many seconds are left, as a bare number. Makes a
// sentence of it. The last second is over before one has read that, and it would need another form of the word.
bool MinigameManager::TellCountdown(const std::string& said) {
  int seconds = 0;
  // The whole text has to be a number: "30" is taken, while "30 left" stops early and an empty
  // text gives an error. Both of these return false and are handled as ordinary messages.
  const auto [end, fault] = std::from_chars(said.data(), said.data() + said.size(), seconds);
  const ILocalizationController* texts = Container.LocalizationController();
  if (_state.State == WorldState::GameEnded || fault != std::errc() || end != said.data() + said.size() || !texts)
    return false;
  // True without a word: the message is used up, so a bare 1 or 0 does not appear either.
  if (seconds <= 1) return true;
  const bool isRunning = IsMinigameInProgress();
  const std::string told =
      FillText(texts->GetDescription(isRunning ? UIElement::RoundEndsIn : UIElement::RoundBeginsIn), {seconds});
  GuideLine.Raise(told);
  if (isRunning && Container.UIManager()) {  // whoever fights does not read the chat
    PopUpNotificationPanelOptions notice;
    notice.Text = told;
    // Ties the notice to this round.
    notice.Life = Stay.Ref();
    Container.UIManager()->Show(PanelType::PopUpNotificationPanel, std::move(notice));
  }
  return true;
}

void MinigameManager::HandleHello(std::span<const uint8_t> data) {
  const auto hello = Read<KitloCore::HelloMessage>(data);
  const bool isOwn = IsOwn(hello.UserId);
  // An Empty room id means that this is the first Hello, which has nothing to be compared with. A
  // different id later means that the round he belonged to no longer exists.
  if (isOwn && HelloData.RoomId != KitloCore::Guid::Empty && hello.RoomId != HelloData.RoomId)
    return EndBecauseOfNewRoom();
  // Set once, so that SecondsWaited counts from the first greeting and not from a reconnection.
  if (isOwn && _firstHello == 0) _firstHello = Engine::Time::Real();
  if (isOwn)
    _state.Members[hello.UserId] = {
        .NickName = hello.NickName, .Gender = hello.Gender, .Team = hello.Team, .Active = true, .IsPlayer = true};
  // try_emplace keeps the name that is there already, so a second Hello does not overwrite it.
  NicknamesOfPlayers.try_emplace(hello.UserId, hello.NickName);
  BaseMultiplayerModeManager::HandleReceivedMessage(data);
  if (!isOwn) return;
  // During a round this is a return after a lost link: he stays where he is and the others are
  // told about him again. Before a round he goes to his starting point.
  if (IsMinigameInProgress())
    UpdatePlayerData(true);
  else
    TeleportPlayerToStartingPoint();
}

// Ends the round, because the server has forgotten it and started another one.
void MinigameManager::EndBecauseOfNewRoom() {
  const ILocalizationController* texts = Container.LocalizationController();
  if (texts && Container.UIManager()) {
    constexpr std::string_view MARK = "MINIGAME_TYPE";
    OneButtonPanelOptions end;
    end.MessageText = texts->GetDescription(UIElement::MinigameEnded);
    // Puts the title of this kind of round into the text. A translation without the mark is shown
    // unchanged.
    if (const size_t at = end.MessageText.find(MARK); at != std::string::npos)
      end.MessageText.replace(at, MARK.size(), texts->GetDescription(UIHeader()));
    end.OkButtonText = texts->GetDescription(UIElement::Close);
    // Holds the container and not this, because the round is disposed of below while the dialog is
    // still open.
    end.OkButtonAction = [&container = Container] { container.LeaveWorldRequest(); };
    end.ComesByItself = true;
    Container.UIManager()->Show(PanelType::DialogPanel, std::move(end));
  }
  // Must come before Dispose, after which this manager is no longer in the round.
  SendFarewell();  // waiting block changes are not sent, as they belong to the old round
  Dispose();
}

void MinigameManager::BlinkOwnBody() const {
  if (PlayerGo* view = Player->PlayerMob()->PlayerGo()) view->PlayBlinkOnHit();
}

void MinigameManager::HandleHit(const KitloCore::HitMessage& hit) {
  // Numbers that are not finite would spread into the push and the damage panel, so the hit is
  // dropped as a whole.
  if (!hit.IsFinite()) return;
  const Vec3 direction(hit.DirectionX, hit.DirectionY, hit.DirectionZ);
  // Target 0 means that the hitter hurt himself. LastHitterId is set for other players as well.
  if (hit.TargetId == 0) {
    LastHitterId = hit.UserId;
    if (IsOwn(hit.UserId)) BlinkOwnBody();
  } else if (IsOwn(hit.TargetId)) {
    LastHitterId = hit.UserId;
    if (IUIManager* screens = Container.UIManager()) {
      // An open window would keep him from defending himself, so it is closed before the push.
      screens->TakeAway();
      Engine::Ui::EndPause();  // he strikes back at once
    }
    // A zero vector has no direction and cannot be normalised. Such a hit pushes him neither back
    // nor up.
    if (direction != Vec3(0)) {
      // Two thirds of the damage, within limits: 1.5 pushes with 1, 6 would give 4 and is cut to
      // 2, and 0.06 would give 0.04 and is raised to 0.1.
      Player->Propel(Engine::Normalize(direction), std::clamp(hit.Damage * 2 / 3, 0.1f, 2.0f));
      Player->Propel(Vec3(0, 1, 0), UP);
    }
    if (Container.UIManager()) {
      DamagePanelOptions damage;
      damage.Player = Player;
      damage.Direction = direction;
      Container.UIManager()->Show(PanelType::DamagePanel, std::move(damage));
    }
    BlinkOwnBody();
  } else if (Spectator* target = FindSpectator(hit.TargetId)) {
    target->Hit(hit);
  }
}

void MinigameManager::HandleHealth(const KitloCore::UpdateHealthMessage& health) {
  // The negated comparison also turns away a maximum that is not a number. Both checks come before
  // anything is stored or raised.
  if (!std::isfinite(health.Health) || !(health.MaxHealth > 0)) return;
  if (!IsOwn(health.UserId)) {
    Spectator* other = health.Health <= 0 ? FindSpectator(health.UserId) : nullptr;
    // An empty item in the hand: a dead player's body no longer holds his weapon.
    if (other) other->UpdateViewData(KitloCore::MinigameItem(), KitloCore::ArmorType::InHand);
    return;
  }
  // exchange stores the new health and returns the old one, so a death is reported once: going
  // from 20 to 0 counts, while a second message with 0 finds 0 and does not.
  const bool hasLived = std::exchange(_state.Health, health.Health) > 0;
  _state.MaxHealth = health.MaxHealth;
  HealthChanged.Raise(health.Health, health.MaxHealth);
  IAnalyticsReporter* reporter = Container.AnalyticsReporter();
  if (health.Health > 0 || !hasLived || !reporter) return;
  // His own id as the last hitter means damage that he did to himself, which is reported as a
  // fall.
  const auto cause = IsOwn(LastHitterId) ? Analytics::DeathType::Falling : Analytics::DeathType::Weapon;
  const IArmor& worn = *Player->PlayerMob()->Armor();
  const std::array<const Item*, 4> armor = {worn.Helmet().get(), worn.Chestplate().get(), worn.Leggings().get(),
                                            worn.Boots().get()};
  reporter->SendPlayerDeath(cause, KitloCore::ToString(cause), armor);
}

// --- Items on the ground

void MinigameManager::HandleDrop(const KitloCore::DropItemMessage& drop) {
  IDropManager& drops = *Container.DropManager();
  const ItemPtr item = Helper::CreateItem(drop.Item, drop.Item.StackCount());
  KitloCore::DroppedItem known;
  // Turns away what cannot be built, named or placed, and a drop that is already known by its
  // Guid. The server may send one again, and without this check it would lie there twice.
  if (!item || drop.Guid == KitloCore::Guid::Empty || !ServerWorld::IsPlace(drop.Dimension, drop.WorldPos) ||
      World.Changes.TryGetItem(drop.Guid, known) || drops.GetItem(drop.Guid))
    return;
  // Recorded even if the chunk is not loaded. The visible item below needs the chunk and is left
  // out without it.
  World.Changes.AddDrop(
      drop.WorldPos, drop.Guid, drop.Item,
      KitloCore::ComplexFilter(float(drop.WorldPos.x), float(drop.WorldPos.z), uint8_t(drop.Dimension)));
  if (Container.World()->GetChunk(drop.Dimension, drop.WorldPos))
    drops.Drop(drop.Dimension, ToV3(drop.WorldPos), item, DropType::InstantPlace, drop.Guid);
}

void MinigameManager::HandleCollect(const KitloCore::CollectItemMessage& collected) {
  IDropManager& drops = *Container.DropManager();
  // Removed from the record for whoever collected it, so that the item does not come back with its
  // chunk.
  World.Changes.RemoveDrop(collected.Guid);
  // Somebody else has it, or nobody: the item just vanishes here.
  if (!IsOwn(collected.UserId)) return drops.RemoveItem(collected.Guid);
  const std::shared_ptr<DropableItem> granted = drops.GetItem(collected.Guid);
  if (!granted) return;
  // Kept to see afterwards whether PickUp took anything, as a full backpack may take a part or
  // nothing. If 6 of 10 fit, 4 are left: the pickup counts and the 4 fall down again. If none fit,
  // 10 are left and nothing is counted.
  const int offered = granted->StackCount();
  drops.PickUp(collected.Guid);
  // Counts pickups and not pieces: a stack of 5 adds one.
  if (granted->StackCount() < offered || granted->IsDisposed()) ++ItemsPickedUp[granted->ItemId];
  if (granted->IsDisposed()) return;
  // The copy has to be made before Dispose, as it replaces the granted item on the ground.
  const ItemPtr left = granted->Item::Clone();  // falls beside the player, where others may take it
  granted->Dispose();
  drops.DropItem(Player->PlayerData().DimensionType, Player->CurrentPosWorld(), left);
}

// --- A lost link

void MinigameManager::HandleReconnect(bool) {
  const ILocalizationController* texts = Container.LocalizationController();
  if (!texts || !Container.UIManager()) return;
  TwoButtonPanelOptions question;
  question.HasToBeAnswered = true;  // a press outside the dialog must not close it
  question.ComesByItself = true;
  question.MessageText = texts->GetDescription(UIElement::ReconnectMessage);
  question.OkButtonText = texts->GetDescription(UIElement::Reconnect);
  question.OkButtonAction = [this, stay = Stay.Ref()] {
    // The dialog may be answered after the round is over, so this is checked before anything else
    // is touched.
    if (stay.IsOver()) return;
    Container.UIManager()->RaiseBackClicked();
    // The items must be gone before the link is back, or the server's inventory would be added to
    // the old one.
    OnReconnect();
    MultiplayerClient->Reconnect(false);
  };
  question.CancelButtonText = texts->GetDescription(UIElement::Exit);
  question.CancelButtonAction = [this, stay = Stay.Ref()] {
    if (!stay.IsOver()) OnReconnectCancel();
  };
  Container.UIManager()->Show(PanelType::DialogPanel, std::move(question));
}

// Removes all items, because the server sends those that it knows of.
void MinigameManager::OnReconnect() {
  BaseMultiplayerModeManager::OnReconnect();
  // Read before the backpack is cleared, because the ids are needed to put the same items into the
  // same slots later.
  for (size_t slot = 0; slot < _hotbarIds.size(); ++slot) _hotbarIds[slot] = Player->Hotbar()->GetIdInSlot(int(slot));
  IArmor& armor = *Player->PlayerMob()->Armor();
  // Armour is taken off through a copy of the list, since Disarm changes it, and before the
  // backpack is cleared, so that it is removed with the rest.
  for (const ItemPtr& piece : std::array(armor.ArmorItems())) armor.Disarm(piece, false, false);
  Player->Backpack()->Clear(false);
}

void MinigameManager::OnReconnectCancel() { Container.LeaveWorldRequest(); }

void MinigameManager::HandleInventory(const KitloCore::UpdateInventoryMessage& inventory) {
  ItemsHolder<Item>& backpack = *Player->Backpack();
  for (const KitloCore::MinigameItem& record : inventory.Items)
    if (const ItemPtr item = Helper::ToItem(record)) {
      // The item goes back into its former slot as far as it fits: of 10 with room for 7 there, 3
      // go wherever else there is space.
      const int count = record.StackCount(), added = backpack.AddByIndex(item, count, record.BackpackId(), false);
      // He may have taken something else into that slot since he is back; the server hears where this one is now.
      if (added < count) backpack.Add(item, count - added, added == 0);
    }
  Hotbar& hotbar = *Player->Hotbar();
  // Done after the backpack is filled, since the slots are looked up by the ids stored in
  // OnReconnect. An id that leads to no item leaves its slot empty.
  hotbar.ClearSlots();
  for (size_t slot = 0; slot < _hotbarIds.size(); ++slot)
    if (const ItemPtr item = backpack.GetByIndex(_hotbarIds[slot])) hotbar.SetInSlot(item, int(slot));
  for (const auto* piece : {&inventory.Boots, &inventory.Leggings, &inventory.Chestplate, &inventory.Helmet})
    // In no slot, or an equal piece, which lies now where this one was, would count as put on.
    if (const ItemPtr item = Helper::CreateItem(*piece, 1);
        item && item->ItemProperties.Armor.ArmorType != KitloCore::ArmorType::None)
      Player->PlayerMob()->Armor()->EquipArmor(item, false, true);
}

// --- Screens

void MinigameManager::ShowDeathPanel(Team killers) {
  const ILocalizationController* texts = Container.LocalizationController();
  if (!texts || !Container.UIManager()) return;
  DeathPanelOptions death;
  death.MessageText = GetDeathMessage(killers);
  death.OkButtonText = Engine::ToCapitals(texts->GetDescription(UIElement::Spectate));
  // Watching goes on in this round, so the button needs the manager and has to check Stay. The
  // other button needs the container alone.
  death.OkButtonAction = [this, stay = Stay.Ref()] {
    if (stay.IsOver()) return;
    Container.UIManager()->RaiseBackClicked();
    Player->EnterMinigameAfterDeathMode(true);
  };
  death.CancelButtonText = texts->GetDescription(UIElement::MainMenuButton);
  death.CancelButtonAction = [&container = Container] { container.LeaveWorldRequest(); };
  // Closes what is open before the new panel is shown; in the other order it would take this one
  // away, too.
  Container.UIManager()->TakeAway();
  Container.UIManager()->Show(PanelType::DeathPanel, std::move(death));
}

void MinigameManager::EndGame(const KitloCore::EndGameMessage& message) {
  // Where this panel does not exist, the round ends without a screen. Derived classes may play a
  // camera flight first and call this afterwards.
  if (!Container.UIManager() || !Container.UIManager()->Has(PanelType::MinigameResultsPanel)) return;
  MinigameResultsPanelOptions results;
  results.PlayerResultDatas = message.Results;
  results.PlayerId = HelloData.UserId;
  // Asked at the end of the round, when a derived class knows whether its egg was broken.
  results.ReasonOfDefeat = ReasonOfDefeat();
  Container.UIManager()->Show(PanelType::MinigameResultsPanel, std::move(results));
}

void MinigameManager::ShowStats(MinigameStatsState state) const {
  if (!Container.UIManager() || !Container.UIManager()->Has(PanelType::MinigameStatsPanel)) return;
  MinigameStatsPanelOptions options;
  options.State = state;
  Container.UIManager()->Show(PanelType::MinigameStatsPanel, std::move(options));
}

// --- Analytics

std::optional<MinigameManager::MinigameResult> MinigameManager::Result() const {
  const auto own = std::ranges::find(_state.Results, HelloData.UserId, &KitloCore::PlayerResultData::UserId);
  // No result before the end of the round, or if the server's list leaves the player out. Callers
  // then report nothing.
  if (own == _state.Results.end()) return {};
  const bool hadFoes = std::ranges::any_of(_state.Results, [&](const auto& r) { return r.Team != HelloData.Team; });
  // The absence of other teams in the list outweighs IsWinner: a player whose foes are missing
  // from the results gets AutoWin even if he is marked as winner.
  return !hadFoes ? MinigameResult::AutoWin : own->IsWinner ? MinigameResult::Win : MinigameResult::Defeat;
}

const char* MinigameManager::NameOf(MinigameResult result) {
  // Indexed by the value of the enum, so the order must match MinigameResult. A new value without
  // a name here would read past the end.
  constexpr const char* NAMES[] = {"Win", "Defeat", "AutoWin", "Left"};
  return NAMES[int(result)];
}

std::string MinigameManager::NameOfOwnTeam() const { return KitloCore::ToString(HelloData.Team); }

// -1 says that no own Hello has come yet, which differs from a wait of 0 seconds. Parts of a
// second are cut off.
int MinigameManager::SecondsWaited() const { return _firstHello == 0 ? -1 : int(Engine::Time::Real() - _firstHello); }

int MinigameManager::SecondsPlayed() const {
  // A round that has not started gives 0 rather than the time since the clock's own start.
  return GameStartedTime() == 0 ? 0 : int(Engine::Time::Real() - GameStartedTime());
}

int MinigameManager::UsersInTeam() const {
  // The one is the player himself, who is not among the spectators: with two mates present this
  // gives 3. Mates who have been removed are no longer counted.
  return 1 + int(std::ranges::count(AllSpectators(), HelloData.Team, &Spectator::Team));
}

}  // namespace Qel::Quarvo
