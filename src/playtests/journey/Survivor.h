// Somebody who knows how to live in this world. He reads the game to find things and to aim at them, and shortens his
// ways; but whatever he digs, places, makes and moves, he does with his hands. Each skill has a limit and says what it
// lacked. Main thread.
#pragma once

#include <functional>
#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/scene/SceneObject.h"
#include "items/Item.h"
#include "kitlo/enums/DimensionType.h"
#include "kitlo/enums/EntityId.h"
#include "kitlo/math/Vector3i.h"
#include "native/BlockData.h"
#include "playtests/journey/Hands.h"

namespace Qel::Quarvo {

class ClientPlayerController;
class Entity;
enum class PanelType : int32_t;

namespace PlayTests {

class Survivor {
 public:
  using Ids = std::initializer_list<ItemId>;
  explicit Survivor(Hands& hands) : _hands(hands) {}

  ClientPlayerController& Body() const;
  Vector3i Feet() const;
  static constexpr Ids GROUND = {ItemId::Grass_Block, ItemId::Dirt, ItemId::Stone};  // that neither falls nor decays
  static constexpr int BONE_MEAL = 15;                                               // the variant of Dye

  int Has(ItemId id, int decor = -1) const;  // `decor` below 0: any
  int HasAny(Ids ids) const;
  void Wait(double seconds);
  std::string Belongings() const;            // lists all that he has, here and around, and how far his tasks are
  void Note(const std::string& what) const;  // writes what he does into the log
  void SetTime(const char* name);            // "day" or "night": saves him the waiting
  void WaitForNight(bool isNight = true);    // sets the time, unless it is night already; false: for the day
  void WaitForDay() { WaitForNight(false); }

  // --- Land
  std::vector<Vector3i> Find(Ids blocks, int most = 40) const;  // nearest first, in the loaded land
  Vector3i Seek(Ids blocks, const std::string& what);           // wanders until he finds one
  void GoTo(Vector3i feet);                                     // to free room near that place
  void GoToLand(int x, int z);                                  // onto its surface
  void Wander();                                                // into land that he has not seen
  bool StandBeside(Vector3i block);                             // false: no side of it is safe
  bool StandNear(Vector3i cell);                                // within reach, and where he sees it
  Vector3i FindGround(int width, Ids soil = GROUND);            // goes to level and dry ground with so much room
  Vector3i GoToVillage(const std::vector<Vector3i>& known);     // the nearest other one
  void GoThrough(Vector3i portal, DimensionType there);

  // --- Blocks
  void LookAt(Engine::Vec3 point);
  bool Dig(Vector3i block);  // false: the block does not give way
  void Gather(Ids blocks, Ids products, int count, const std::string& what, int most = 150);  // `most`: blocks to try
  void PickUp();                                                                              // items that lie around
  void PutOn(Vector3i ground, ItemId item);                                                   // onto its upper face
  void PutAgainst(Vector3i wall, Vector3i side, ItemId item);
  void Use(Vector3i block);  // opens a door, switches a lever
  void PutInto(Vector3i chest, ItemId item);
  void Build(std::vector<Vector3i> cells, const std::vector<Vector3i>& stands, ItemId item);
  void BuildHut(Vector3i middle, ItemId walls);
  void FillBucket(ItemId liquid, ItemId filled);
  void Pour(Vector3i cell, ItemId filled);  // into a hole that he can see
  void Till(Vector3i ground, ItemId hoe);
  bool Ripen(Vector3i crop);                           // with bone meal; false: somebody has trampled it down
  void MakeObsidian(int count);                        // of water and lava, in a hole
  void Level(Vector3i corner, int width, int height);  // clears a box, so that he can stand in it

  // --- Items
  void Hold(ItemId item, int decor = -1);  // Air: an empty hand
  void SelectSlot(int slot);
  void ThrowAwayJunk();  // and goes elsewhere, or he would pick it up again
  void MakeRoom();       // by throwing away junk, when the bag is full
  void HoldToolFor(Vector3i block);
  void Prepare(int planks, int stones);  // gathers them, and makes sticks and planks for a workbench besides
  void HaveIron(int ingots);
  void ReplacePickaxe(Ids blocks);  // makes one when nothing that he has yields anything from these blocks
  void HoldWeapon();
  void Craft(ItemId product, int count, bool atTable = false, int decor = -1);
  Vector3i GoToStation(Ids blocks, ItemId item);
  void Smelt(ItemId source, ItemId fuel, ItemId product, int count);
  void Eat();                // until he is full
  void FindFood();           // when he is hungry
  void Rest(float bad = 9);  // when his health is no better than that
  void PutOnArmour(ItemId item);
  void Sleep();        // in the nearest bed, until it is day
  void FallToDeath();  // and comes back to life
  void GetHungry();    // by jumping about
  // Fights whoever is within so many blocks, flees, rests, and eats; true: he stands elsewhere now.
  bool LookAfterHimself(int reach = 8);

  // --- Creatures
  std::vector<Entity*> FindCreatures(std::initializer_list<EntityId> kinds) const;  // nearest first
  Entity* SeekCreature(std::initializer_list<EntityId> kinds, const std::string& what, bool isToTame = false);
  void Kill(Entity& creature);
  void LetBurn(Entity& creature);
  void UseOn(Entity& creature);
  void StepBack(const Entity& creature, int blocks = 9, int firstSide = 0);
  bool LeadOn(const Entity& pet, int firstSide);  // so far that it follows him; false: there is no straight way for it
  void Hunt(std::initializer_list<EntityId> kinds, Ids products, int count, const std::string& what,
            bool atNight = false);
  void Breed(std::initializer_list<std::pair<EntityId, ItemId>> kinds);  // pairs of a kind and the food that it likes
  Entity* Tame(EntityId kind, ItemId food);                              // null: he has no food left
  void TellToSit(Entity& pet, bool sits);
  std::vector<Entity*> Pets() const;       // those around him
  void Trade(ItemId price, ItemId goods);  // looks for a villager who offers this

  // --- Screens
  void WaitForScreen(PanelType screen);
  void GoToPlayScreen();  // through the menu
  void Leave();           // to the menu
  void OpenBackpack();
  void GoBack();                                              // closes the open screen
  void CloseScreens();                                        // until he sees the world; collects the rewards of tasks
  void ClickPart(std::string_view path, float share = 0.5f);  // `share`: place on the part, from its left
  void Fill(std::string_view field, const std::string& text);
  void ClickItem(std::string_view list, ItemId item, int decor = -1);  // scrolls until it is seen

  Hands& Hand() { return _hands; }

 protected:
  std::optional<Vector3i> FindWallFor(Vector3i cell) const;  // a block to place something there against
  bool TryPut(Vector3i wall, Vector3i side, ItemId item);
  Engine::ObjectRef FindCell(std::string_view list, ItemId item, int decor) const;  // a cell that can be clicked
  static bool IsOnTop(const Engine::ObjectRef& part);  // whether a click in its middle meets it
  // Scrolls the list until `find` gives a part of it, and clicks that.
  void ClickFound(std::string_view list, const std::function<Engine::ObjectRef()>& find, const std::string& what);

 private:
  static constexpr std::initializer_list<EntityId> TOO_STRONG = {EntityId::PolarBear, EntityId::GrizzlyBear,
                                                                 EntityId::Lion, EntityId::Scorpion, EntityId::Witch};

  std::vector<Entity*> FindCreatures(const std::function<bool(const Entity&)>& isWanted) const;
  std::vector<Entity*> FindFoes() const;
  void WorkOn(std::string_view screen, const std::function<void()>& work);
  bool IsHomeOf(std::initializer_list<EntityId> kinds) const;
  bool IsNear(const Entity& creature) const;
  static bool IsAngry(const Entity& creature);
  static bool IsSitting(const Entity& pet);
  bool TradeWith(Entity& trader, int bargain, ItemId goods);
  bool IsSeen(Engine::Vec3 point) const;
  void WaitForView(Engine::Vec3 point);
  void MakeObsidian();
  bool ReturnTo(Vector3i stand);
  bool IsHiddenBy(const std::vector<Entity*>& creatures, Engine::Vec3 point) const;
  Engine::Vec3 FaceOf(Vector3i block) const;
  bool Flee();
  Vector3i FlyOver(int x, int z);
  bool HideInRock();  // false: there is none around
  bool IsDangerous(Vector3i place) const;
  void GoBeside(const Entity& creature, int firstSide = 0);
  bool StepTo(Vector3i place, bool isGround);

  Hands& _hands;
  int _ways = 0;                  // number of ways that he has tried
  float _degreesAPixel = 0.125f;  // how far he turns; at first that of the mouse
  bool _isCaring = false;         // whether he is looking for food already
};

}  // namespace PlayTests
}  // namespace Qel::Quarvo
