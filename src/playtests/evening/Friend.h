// Somebody who plays with others: what he can do besides surviving alone. He, too, uses nothing but his hands. Main
// thread.
#pragma once

#include <string>
#include <string_view>

#include "playtests/journey/Survivor.h"

namespace Qel::Quarvo::PlayTests {

class Friend : public Survivor {
 public:
  Friend() : Survivor(_own) {}

  // --- Worlds, from wherever the menu stands
  void BeginCreativeWorld();                     // flat, with dangerous nights
  void GoOn();                                   // in the world that he played last
  void JoinFriends(const std::string& address);  // that he types; empty: in the first world that is listed
  void FetchNewestWorld();                       // of the shared worlds
  void EnterRound(int sort);                     // by its place in the list of rounds

  // --- Friends
  void OpenToFriends();  // and closes the world again
  void ShareWithEverybody();
  void Say(const std::string& text);

  // --- A creative world
  void BuildPlan(const std::string& name);  // in front of him
  void InstallPack(const std::string& name);
  void Take(const std::string& name, ItemId item);   // out of the catalogue, into his hand
  void TakeFurniture(const std::string& name);       // out of the catalogue, into his hand
  Vector3i PutIndoors(ItemId item, Vector3i house);  // puts what he holds near that place
  void OpenChest(Vector3i place);
  void HuntAtNight();  // until he has killed one creature

  // --- A round
  void ThrowSnowballs();            // at the others, until he or they have lost
  void Destroy(Vector3i defended);  // the egg or bed that a team defends
  void WalkOff(Engine::Vec3 from);  // away from there, until he has fallen to his death
  void LeaveRound();                // by the button of its results

  // Describes all that was built around a place, the contents of its chests, and the models of furniture.
  std::string Describe(Vector3i middle) const;

 private:
  void OpenMultiplayer();
  void TellAge();     // the game asks this before somebody first meets others
  void KeepOutfit();  // and then, what he wears
  void ClickCard(const std::string& screen, const std::function<bool(const Engine::ObjectRef&)>& isWanted,
                 const std::string& what);
  void ClickCard(const std::string& screen, const std::string& name);

  Hands _own;
};

}  // namespace Qel::Quarvo::PlayTests
