// A round on the server: players meet, wait for each other, and play until one team is left. This class has what all
// sorts share: teams, the countdown, health, things that lie about, what everybody carries, and the results. The sorts
// are in RoundsSorts.cpp. One thread at a time.
#pragma once

#include <array>
#include <set>

#include "tools/standin/RoundsBackpack.h"
#include "tools/standin/RoundsRoom.h"

namespace Qel::Tools {

class RoundsGame : public RoundsRoom {
 public:
  static constexpr int ROOM_SIZE = 8;
  static constexpr float FULL_HEALTH = 20;

  // Makes a room for the sort of round that the player wants; null when his map is none for it. `haste`: how many times
  // faster than life it goes, for tests.
  static std::shared_ptr<RoundsGame> Make(const KitloCore::HelloMessage& hello, std::span<const uint8_t> init,
                                          double haste);

  bool Fits(const KitloCore::HelloMessage& hello, std::span<const uint8_t> init) const override;
  void Tick(RoundsClock::time_point now) override;
  bool IsOver() const override;

 protected:
  using Spawns = std::map<KitloCore::Team, KitloCore::Vector3i>;

  struct Fighter {  // a player of the round; stays when he has left, for the results
    int64_t UserId = 0;
    KitloCore::Team Team = KitloCore::Team::None;
    std::string Name;
    float Health = FULL_HEALTH;
    bool IsOut = false, HasLeft = false, IsLost = false, WantsBack = false;
    double OutAt = 0, DiedAt = 0, LostAt = 0;
    std::map<int64_t, std::array<double, 2>> Hits;  // times of the last two blows against each of the others
    RoundsBackpack Backpack;

    bool Plays() const { return !IsOut && !HasLeft; }
    double LastHereAt(double now) const { return IsLost ? LostAt : now; }
  };
  // A place where the same item appears again and again. When much lies there the stacks grow.
  struct Source {
    KitloCore::Vector3i Place;
    KitloCore::MinigameItem Item;
    double Interval = 1;
    int Most = 32;  // pieces: while so many lie there, no more appear
    double Next = 0;
    std::vector<KitloCore::Guid> Lying = {};
  };

  RoundsGame(const KitloCore::HelloMessage& hello, std::span<const uint8_t> init, Spawns spawns, double longest)
      : RoundsRoom(hello, init), _spawns(std::move(spawns)), _longest(longest) {}

  // --- Rules that each sort of round has of its own
  virtual void Begin() {}          // called before the columns are sent
  virtual void Equip(Fighter&) {}  // called at the start
  virtual void Run() {}            // called in every tick
  // Games report 0 for a snowball.
  virtual float HarmOf(const KitloCore::HitMessage& hit) const { return hit.Damage == 0 ? 1 : hit.Damage; }
  virtual void OnDied(Fighter& fighter) { PutOut(fighter); }
  virtual void OnCameBack(RoundsPlayer&) {}

  void OnEntered(RoundsPlayer& player, bool isSameGame) override;
  void OnLost(RoundsPlayer& player) override;
  void OnRemoved(int64_t userId) override;
  KitloCore::Team ChooseTeam() const override { return SmallestTeam(KitloCore::Team::None); }
  bool IsShown(const RoundsPlayer& player) const override;
  bool MayChange(const RoundsPlayer& player, const KitloCore::SetBlockMessage& change) override;
  void Handle(RoundsPlayer& player, std::span<const uint8_t> message) override;

  // --- Services for the sorts of rounds. Times are seconds of the round.
  double Now() const { return _now; }
  double PlayedFor() const { return _now - _began; }
  bool IsRunning() const { return _state == KitloCore::WorldState::InGame; }
  uint8_t TeamsCount() const { return uint8_t(_spawns.size()); }
  Fighter* FindFighter(int64_t userId);
  bool IsAlive(const RoundsPlayer& player);  // also false when no round is running
  std::map<int64_t, Fighter>& Fighters() { return _fighters; }
  void SetHealth(Fighter& fighter, float health);
  void PutOut(Fighter& fighter);
  void PutOut(KitloCore::Team team);
  void Give(Fighter& fighter, KitloCore::MinigameItem item);
  void Pour(Source& source);
  static KitloCore::MinigameItem Things(KitloCore::ItemId kind, int count, uint8_t decor = 0);

 private:
  void TakeOff(RoundsPlayer& player, Fighter& fighter, bool isSameGame);
  KitloCore::Team SmallestTeam(KitloCore::Team except) const;
  void Wait();  // waits for enough players, and then for the start
  void ChangeSides();
  void Start();
  void TellWhoIsAlone();
  void End();
  void Harm(Fighter& fighter, float harm);
  void Hit(RoundsPlayer& player, Fighter& from, const KitloCore::HitMessage& hit);
  void Drop(Fighter& by, KitloCore::DropItemMessage drop);
  void Collect(Fighter& by, const KitloCore::CollectItemMessage& wanted);
  void Move(RoundsPlayer& player, Fighter& by, KitloCore::UpdateChestMessage change);
  void Lose(Fighter& fighter, const KitloCore::MinigameItem& item);
  void TakeBack(const Fighter& fighter, const std::vector<KitloCore::MinigameItem>& items);
  KitloCore::Guid Lay(KitloCore::DropItemMessage drop);
  std::set<KitloCore::Team> TeamsThatPlay() const;  // also those who may still come back
  std::set<KitloCore::Team> TeamsThatAreHere() const;

  const Spawns _spawns;
  const double _longest;  // s that a round may last
  double _haste = 1;
  KitloCore::WorldState _state = KitloCore::WorldState::Pending;
  std::map<int64_t, Fighter> _fighters;
  std::optional<RoundsClock::time_point> _lastTick;
  double _now = 0, _began = 0, _ended = 0;
  double _lastCame = 0, _haveFoes = -1;  // since when two teams are there; below 0: they are not
  int _told = 0;                         // seconds to the start that players were told last
  bool _isEndTold = false, _isAloneTold = false;
};

}  // namespace Qel::Tools
