// A player of a round who exists only on the wire. He does what he is told, and knows what the server has said: who
// lives, what lies about, what he carries, who has won.
//
//   MadeFighter fighter({.Port = server.Port(), .UserId = 2, .WorldId = 7, .Type = MultiplayerType::SkyWars,
//                        .Init = init.Serialize(MadeFighter::VERSION)});
//   fighter.Wait([&] { return fighter.State == WorldState::InGame; });
//   fighter.Strike(3, 5);
//
// One thread at a time.
#pragma once

#include "kitlo/Guid.h"
#include "tools/standin/MadeGuest.h"

namespace Qel::Tools {

class MadeFighter : public MadeGuest {
 public:
  explicit MadeFighter(Options options);

  void Strike(int64_t user, float harm);  // user 0: himself
  void Take(const KitloCore::Guid& thing);
  void Throw(KitloCore::MinigameItem item, KitloCore::Vector3i place);
  void ComeBack();  // asks to come back to life

  // --- What he knows of the round
  KitloCore::Team Team = KitloCore::Team::None;
  KitloCore::WorldState State = KitloCore::WorldState::Pending;
  std::map<int64_t, float> Health;
  std::map<KitloCore::Guid, KitloCore::DropItemMessage> Lying;
  std::map<KitloCore::ItemId, int> Carried;  // what he was given and has picked up
  std::vector<std::string> SaidByServer;     // lines of the countdown
  std::vector<KitloCore::Team> TeamsWithoutEgg;
  std::vector<KitloCore::PlayerResultData> Results;

 private:
  void Hear(std::span<const uint8_t> message);

  const int64_t _self;
};

}  // namespace Qel::Tools
