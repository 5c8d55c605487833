/*
 * Writes and reads the token as a version byte and then the fields, in the one order that
 * TokenFields() gives to both directions.
 */
#include "network/wire/PlayerInitialSetting.h"

namespace Qel::Quarvo {

constexpr uint8_t TOKEN_VERSION = 1;

PlayerInitialSetting::PlayerInitialSetting(std::string userId, std::string playerName, int32_t gender, int32_t skin,
                                           bool isWorldOwner)
    : PlayerId(std::move(userId)), Gender(gender), Skin(skin), IsWorldOwner(isWorldOwner) {
  // An empty name keeps the default "guest".
  if (!playerName.empty()) PlayerName = std::move(playerName);
}

static void TokenFields(auto&& io, auto& token) {
  io(token.PlayerId, token.PlayerName, token.Gender, token.Skin, token.IsWorldOwner);
}

void PlayerInitialSetting::Write(UdpPacket& packet) {
  // Empties the buffer, so that its length ends up as exactly what is written. Read() rejects a
  // longer one.
  packet.WriteAllData({});
  packet.Write(TOKEN_VERSION);
  TokenFields([&](const auto&... values) { packet.Write(values...); }, *this);
}

void PlayerInitialSetting::Read(UdpPacket& packet) {
  // Filled apart from this object, which stays as it was if anything throws.
  PlayerInitialSetting token;
  if (packet.ReadByte() != TOKEN_VERSION) throw KitloCore::RecordError("a player of another version");
  TokenFields([&](auto&... values) { packet.Read(values...); }, token);
  if (packet.Position() != size_t(packet.Length())) throw KitloCore::RecordError("spare bytes behind a player");
  *this = std::move(token);
}

}  // namespace Qel::Quarvo
