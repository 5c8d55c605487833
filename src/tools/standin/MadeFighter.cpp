/*
 * Keeps the state of a made player from what the server tells him, and sends his deeds to it. The
 * constructor hangs Hear on OnMessage, and Hear sorts each message by its type into the members.
 * The sending methods change none of these themselves: what a deed has brought about shows only
 * once the server's message about it has gone through Hear.
 */
#include "tools/standin/MadeFighter.h"

#include "kitlo/messages/SetupMessages.h"

namespace Qel::Tools {

using namespace KitloCore;

MadeFighter::MadeFighter(Options options) : MadeGuest(options), _self(options.UserId) {
  OnMessage = [this](std::span<const uint8_t> message) { Hear(message); };
}

void MadeFighter::Hear(std::span<const uint8_t> bytes) {
  // Fills the empty message it is given and returns it, so each case names the type it expects.
  const auto read = [&]<class Message>(Message message) {
    message.Deserialize(bytes);
    return message;
  };
  // The type stands in the second byte, so a message must have at least two.
  switch (MessageType(bytes[1])) {
    case MessageType::Hello:
      if (const auto hello = read(HelloMessage()); hello.UserId == _self) Team = hello.Team;
      return;
    case MessageType::System:
      return SaidByServer.push_back(read(SystemMessage()).Message);
    case MessageType::StartGame:
      State = WorldState::InGame;
      return;
    case MessageType::EndGame:
      State = WorldState::GameEnded;
      Results = read(EndGameMessage()).Results;
      return;
    case MessageType::UpdateHealth: {
      const auto health = read(UpdateHealthMessage());
      Health[health.UserId] = health.Health;
      return;
    }
    case MessageType::BrokenEgg:
      return TeamsWithoutEgg.push_back(read(BrokenEggMessage()).LosingTeam);
    case MessageType::DropItem: {
      const auto drop = read(DropItemMessage());
      Lying[drop.Guid] = drop;
      return;
    }
    case MessageType::CollectItem: {
      const auto taken = read(CollectItemMessage());
      // The thing stops lying there whoever took it, but only his own are counted as carried. A
      // thing never seen dropped gives an empty handle and is passed over.
      const auto thing = Lying.extract(taken.Guid);
      if (thing && taken.UserId == _self) Carried[thing.mapped().Item.ItemId] += thing.mapped().Item.StackCount();
      return;
    }
    case MessageType::ReceiveItem: {
      const auto given = read(ReceiveItemMessage());
      Carried[given.Item.ItemId] += given.Item.StackCount();
      return;
    }
    default:
      return;
  }
}

void MadeFighter::Strike(int64_t user, float harm) {
  Send(HitMessage{.UserId = _self, .TargetId = user, .DirectionX = 1, .Damage = harm});
}

void MadeFighter::Take(const KitloCore::Guid& thing) { Send(CollectItemMessage{.UserId = _self, .Guid = thing}); }

void MadeFighter::Throw(MinigameItem item, Vector3i place) {
  Send(DropItemMessage{.UserId = _self, .FromBackpack = true, .WorldPos = place, .Item = std::move(item)});
}

void MadeFighter::ComeBack() { Send(ResurrectMessage{.UserId = _self}); }

}  // namespace Qel::Tools
