// What the players of a mini-game see of each other.
#pragma once

#include <cmath>

#include "kitlo/Guid.h"
#include "kitlo/enums/ItemTypes.h"
#include "kitlo/enums/PlayerTypes.h"
#include "kitlo/enums/WorldTypes.h"
#include "kitlo/messages/Message.h"
#include "kitlo/messages/MinigameRecords.h"

namespace Qel::KitloCore {

// The struct hands itself to MessageOf, so that the base can work with the TYPE and the fields of
// just this message.
struct PlayerDataMessage : MessageOf<PlayerDataMessage> {
  static constexpr auto TYPE = MessageType::PlayerData;

  int64_t UserId = 0;
  int64_t Filter = 0;  // the column: x of its corner in the high half, z in the low one
  float PosX = 0, PosY = 0, PosZ = 0;
  float Yaw = 0;
  // Declared last but sent between Filter and PosX: Body<PlayerDataMessage> sets the order, not
  // this struct.
  uint8_t Dimension = 0;
};

struct ShootMessage : MessageOf<ShootMessage> {
  static constexpr auto TYPE = MessageType::Shoot;

  int64_t UserId = 0;
  MinigameItem Item;  // the weapon or what it fires
  float DirX = 0, DirY = 0, DirZ = 0;
  float AngleX = 0, AngleY = 0, AngleZ = 0;
  float PosX = 0, PosY = 0, PosZ = 0;

  // One test covers all nine numbers: a NaN or an infinity stays in the sum, and two opposite
  // infinities give NaN. Finite numbers whose sum leaves the range of float, such as 3e38 + 3e38,
  // give false as well.
  bool IsFinite() const { return std::isfinite(DirX + DirY + DirZ + AngleX + AngleY + AngleZ + PosX + PosY + PosZ); }
};

struct HitMessage : MessageOf<HitMessage> {
  static constexpr auto TYPE = MessageType::Hit;

  int64_t UserId = 0, TargetId = 0;  // who hit whom
  float PosX = 0, PosY = 0, PosZ = 0;
  float DirectionX = 0, DirectionY = 0, DirectionZ = 0;
  float Damage = 0;

  // Works by the sum, as in ShootMessage, and takes in Damage besides the place and the direction.
  bool IsFinite() const { return std::isfinite(PosX + PosY + PosZ + DirectionX + DirectionY + DirectionZ + Damage); }
};

struct EndGameMessage : MessageOf<EndGameMessage> {
  static constexpr auto TYPE = MessageType::EndGame;

  // The type is written with its namespace because the member has the same name and hides it
  // within the struct. After reading, this and RoomId still have their defaults, since Fields
  // passes only Results.
  KitloCore::MultiplayerType MultiplayerType = KitloCore::MultiplayerType::None;  // not sent
  Guid RoomId;                                                                    // not sent
  std::vector<PlayerResultData> Results;
};

struct UpdateHealthMessage : MessageOf<UpdateHealthMessage> {
  static constexpr auto TYPE = MessageType::UpdateHealth;

  int64_t UserId = 0;
  // All three travel as they are; nothing here derives ChangeHealth from the others, so the sender
  // fills in each of them.
  float Health = 0, MaxHealth = 0, ChangeHealth = 0;
};

struct UpdateNicknameMessage : MessageOf<UpdateNicknameMessage> {
  static constexpr auto TYPE = MessageType::UpdateNickname;

  int64_t UserId = 0;
  std::string Nickname;
};

struct UpdateEquipmentMessage : MessageOf<UpdateEquipmentMessage> {
  static constexpr auto TYPE = MessageType::UpdateEquipment;

  int64_t UserId = 0;
  MinigameItem Item;
  KitloCore::ArmorType ArmorType = KitloCore::ArmorType::None;  // where it is worn or held
};

struct ReceiveItemMessage : MessageOf<ReceiveItemMessage> {  // into a player's backpack
  static constexpr auto TYPE = MessageType::ReceiveItem;

  MinigameItem Item;
  int64_t UserId = 0;
};

struct UpdateInventoryMessage : MessageOf<UpdateInventoryMessage> {
  static constexpr auto TYPE = MessageType::UpdateInventory;

  int64_t UserId = 0;
  // These four have fixed places before the list and are sent even if they hold only a default
  // item. Items does not need to repeat them.
  MinigameItem Helmet, Chestplate, Leggings, Boots;
  std::vector<MinigameItem> Items;
};

struct RemoveFromInventory : MessageOf<RemoveFromInventory> {
  static constexpr auto TYPE = MessageType::RemoveFromInventory;

  int64_t UserId = 0;
  // Names the item itself, not a slot of the inventory.
  MinigameItem Item;
};

struct ResurrectMessage : MessageOf<ResurrectMessage> {  // the player asks to come back
  static constexpr auto TYPE = MessageType::Resurrect;

  // No place is sent along, so the receiver has to take the position from elsewhere.
  int64_t UserId = 0;
};

struct PlayAnimationMessage : MessageOf<PlayAnimationMessage> {
  static constexpr auto TYPE = MessageType::PlayAnimation;

  int64_t UserId = 0;
  AnimantionType AnimationType = AnimantionType::Stop;
  bool Active = false;
};

}  // namespace Qel::KitloCore
