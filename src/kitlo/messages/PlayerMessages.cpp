/*
 * Describes the bytes of the player messages by one list per message, Fields, which runs with a
 * reader or a writer as io. The order of the io calls is the order on the wire, whatever order the
 * structs declare. Where layouts differ between protocol versions, io.Version picks the branch.
 * The instantiations at the end build the MessageOf code for these types, and each needs its Body
 * to be declared above it.
 */
#include "kitlo/messages/PlayerMessages.h"

#include "kitlo/messages/MessageIo.h"

namespace Qel::KitloCore {

template <>
struct Body<PlayerDataMessage> : SinceVersion0 {
  static void Fields(auto& io, auto& m) {
    io(m.UserId);
    // Version 0 alone has 8 more bytes here. Without this step the filter and all that follows
    // would be read from the wrong place.
    if (io.Version == 0) io.Padding(8);
    io(m.Filter);
    // Up to version 1 the dimension goes through AsLong, from version 2 on as the uint8_t that it
    // is.
    io.Version < 2 ? io.AsLong(m.Dimension) : io(m.Dimension);
    io(m.PosX, m.PosY, m.PosZ, m.Yaw);
    // Writers end the body with one more byte from version 2 on. Readers stop after Yaw and do not
    // ask for it.
    if (io.Version >= 2 && !READS<decltype(io)>) io.Padding(1);
  }
};

template <>
struct Body<ShootMessage> : SinceVersion1 {
  static void Fields(auto& io, auto& m) {
    io(m.UserId, m.Item, m.DirX, m.DirY, m.DirZ, m.AngleX, m.AngleY, m.AngleZ, m.PosX, m.PosY, m.PosZ);
  }
};

template <>
struct Body<HitMessage> : SinceVersion1 {
  static void Fields(auto& io, auto& m) {
    io(m.UserId, m.TargetId, m.PosX, m.PosY, m.PosZ, m.DirectionX, m.DirectionY, m.DirectionZ, m.Damage);
  }
};

template <>
struct Body<EndGameMessage> : SinceVersion1 {
  static void Fields(auto& io, auto& m) {
    io.Each(m.Results, 18, [&](auto& r) { io(r.UserId, r.Team, r.Reward, r.IsWinner, r.NickName); });
  }
};

template <>
struct Body<UpdateHealthMessage> : SinceVersion1 {
  static void Fields(auto& io, auto& m) { io(m.UserId, m.Health, m.MaxHealth, m.ChangeHealth); }
};

template <>
struct Body<UpdateNicknameMessage> : SinceVersion1 {
  static void Fields(auto& io, auto& m) { io(m.UserId, m.Nickname); }
};

template <>
struct Body<UpdateEquipmentMessage> : SinceVersion1 {
  static void Fields(auto& io, auto& m) { io(m.UserId, m.Item, m.ArmorType); }
};

template <>
struct Body<ReceiveItemMessage> : SinceVersion1 {
  // The item comes before the user here, the other way round than in RemoveFromInventory. Swapping
  // them would change the wire format.
  static void Fields(auto& io, auto& m) { io(m.Item, m.UserId); }
};

template <>
struct Body<UpdateInventoryMessage> : SinceVersion1 {
  static void Fields(auto& io, auto& m) {
    io(m.UserId, m.Helmet, m.Chestplate, m.Leggings, m.Boots);
    io.Each(m.Items, 16, [&](auto& item) { io(item); });
  }
};

template <>
struct Body<RemoveFromInventory> : SinceVersion1 {
  static void Fields(auto& io, auto& m) { io(m.UserId, m.Item); }
};

template <>
struct Body<ResurrectMessage> : SinceVersion1 {
  static void Fields(auto& io, auto& m) { io(m.UserId); }
};

template <>
struct Body<PlayAnimationMessage> : SinceVersion1 {
  static constexpr int FIRST_WRITTEN = 2;
  static void Fields(auto& io, auto& m) {
    io(m.UserId);
    // The enum goes through AsByte, so its width in memory does not decide the layout.
    io.AsByte(m.AnimationType);
    io(m.Active);
  }
};

// A new message needs a Body above and a line here.
template struct MessageOf<PlayerDataMessage>;
template struct MessageOf<ShootMessage>;
template struct MessageOf<HitMessage>;
template struct MessageOf<EndGameMessage>;
template struct MessageOf<UpdateHealthMessage>;
template struct MessageOf<UpdateNicknameMessage>;
template struct MessageOf<UpdateEquipmentMessage>;
template struct MessageOf<ReceiveItemMessage>;
template struct MessageOf<UpdateInventoryMessage>;
template struct MessageOf<RemoveFromInventory>;
template struct MessageOf<ResurrectMessage>;
template struct MessageOf<PlayAnimationMessage>;

}  // namespace Qel::KitloCore
