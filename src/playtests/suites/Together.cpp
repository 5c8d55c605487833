// Two games share a world: the test's own is the host, the other one a guest.
#include <cmath>
#include <map>

#include "app/Game.h"
#include "core/jobs/ThreadProcessorExtentions.h"
#include "core/signals/Subscriptions.h"
#include "engine/base/Random.h"
#include "engine/platform/Files.h"
#include "engine/platform/Window.h"
#include "entities/DamageableEntity.h"
#include "entities/explosions/ExplosionManager.h"
#include "entities/projectiles/BaseProjectile.h"
#include "entities/vehicles/Boat.h"
#include "furniture/FurnitureInfo.h"
#include "helpers/values/Conversions.h"
#include "input/body/PlayerMob.h"
#include "items/ItemSet.h"
#include "kitlo/records/PlayerData.h"
#include "mechanics/containers/Chest.h"
#include "mechanics/fixtures/Door.h"
#include "mechanics/fixtures/ItemFrame.h"
#include "mechanics/fixtures/Sign.h"
#include "mechanics/stations/Furnace.h"
#include "network/session/Peer2PeerManager.h"
#include "persistence/worlds/DataCache.h"
#include "player/ClientPlayerController.h"
#include "player/life/PlayerTeleportationController.h"
#include "playtests/evening/Friend.h"
#include "playtests/framework/Assert.h"
#include "playtests/framework/Forwarder.h"
#include "playtests/framework/PlayTestBase.h"
#include "playtests/framework/PlayTestUtils.h"
#include "playtests/framework/Routes.h"
#include "playtests/suites/Suites.h"
#include "playtests/suites/WorldSteps.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IBuildManager.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/IFurnitureManager.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/ports/PanelType.h"
#include "shell/records/EntityData.h"
#include "ui/framework/UIManager.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo::PlayTests {

namespace {

using Utils = PlayTestUtils;

Peer2PeerManager& Sharing() { return *Services().Network()->Peer2PeerManager(); }
// The host counts as well: 1 means that he is alone, 2 that one guest is in. Most waits for coming
// and going rest on this.
int PlayersCount() { return Services().Network()->PlayerManager().Count(); }

// The tests stand above the helpers they call, so these are declared first and defined after the
// class.
void PutIntoChest(Vector3i place, int count);
int InChest(Vector3i place);
std::string InFurnace(Vector3i place);
std::string Furniture(Vector3i feet);
void Quarrel(Vector3i cells, Vector3i chest, int seed);
void UseRelay(std::string address);
void OpenForFriends();
void Join(std::string address);
bool IsInMenu();
int Worlds();
// The value stands beside Quarrel, which draws its cells from it. SlowQuarrel compares by the same
// constant, so it looks at just the cells that could have changed.
extern const int CELLS;
constexpr Vector3i FURNACE{0, 0, 2};                               // beside the chest
// Furnish builds by these offsets and Furniture looks by them, so both must be given the same
// feet. The frame hangs in front of a wall two cells ahead, which has to be there first.
constexpr Vector3i SIGN{2, 0, 0}, DOOR{-2, 0, 0}, FRAME{0, 1, 1};  // around the feet of whoever sets them up

// The test's own game calls the helpers directly. The other game gets them by name through Run,
// Ask or Begin, and the names must match the list in TogetherSuite. Begin returns before the step
// is over, so both games can act at once until Finish.
class TogetherTests final : public PlayTestBase {
 public:
  // A guest comes by the host's address, stands in his land, and walks there; both see each other.
  void GuestWalks() {
    Vector3i home;
    OtherGame& guest = Meet(home);
    const auto isSame = [&](Vector3i place) { return guest.Ask<ItemId>("BlockAt", place) == BlockAt(place).ItemId(); };
    // A sample is enough: 7 by 7 columns, 16 apart, with 5 heights each, make 245 cells, and each
    // costs a question to the guest.
    for (int x = -48; x <= 48; x += 16)
      for (int z = -48; z <= 48; z += 16)
        for (int y = -3; y <= 1; ++y) {
          const Vector3i place = home + Vector3i(x, y, z);
          Assert::IsTrue(isSame(place), "The land differs at " + place.ToString());
        }
    // The guest is asked where he thinks he is. Starting in the host's own cell or right beside it
    // would fail.
    Assert::IsTrue(Vector3i::Distance(guest.Ask<Vector3i>("Place"), home) > 1, "He stands inside the host");
    const Vector3i there = home + Vector3i(20, 3, 6);
    guest.Run("GoTo", there);
    // The two directions are checked apart: first the host's view of the guest's new place, then
    // the guest's own count of players.
    WaitUntil([&] { return IsSeenNear(there); }, "the guest where he has gone");
    WaitUntil([&] { return guest.Ask<int>("Players") == 2; }, "the host, as the guest sees him");

    guest.Run("LeaveWorld");
    WaitUntil([] { return PlayersCount() == 1; }, "the guest to be gone");
    Assert::IsTrue(Sharing().IsHost(), "The world is no longer open");
    // Takes the last record for the guest's, which holds as he is the only one who has joined this
    // new world.
    const auto record = Services().GameData()->GetPlayers().back();
    Assert::IsTrue(Vector3i::Distance(record->SpawnPosition, there) < 5, "His place is not kept");
  }

  // Two players open a world and find it by buttons alone, without typing anything.
  void FindsTheWorld() {
    EnterNewWorld(2, 42);
    // The same buttons open and close the world, so the state before each press matters: this
    // press opens it, the later one must find it open.
    PressTogether({});
    Assert::IsTrue(Sharing().IsHost(), "The world is not open");
    OtherGame& guest = StartOtherGame("guest");
    guest.Run("StartGame");
    guest.Run("JoinFromList");
    WaitUntil([] { return PlayersCount() == 2; }, "the guest");
    PressTogether({});  // pressed again, it closes
    WaitUntil([&] { return guest.Ask<bool>("IsInMenu"); }, "the guest in his menu");
    // Asked only after the guest is in his menu, so by then the host must have dropped him
    // already.
    Assert::AreEqual(1, PlayersCount(), "He is still here");
  }

  // Blocks and contents are the same on both sides, whoever changes them, also when both do at once.
  void BothBuild() {
    Vector3i home;
    OtherGame& guest = Meet(home);
    const Vector3i block = home + Vector3i(2, 1, 2), chest = home + Vector3i(2, 1, 4);
    // The host's cell is looked at first, and the guest is asked only if that one fits.
    const auto isOn = [&](Vector3i place, ItemId id) {
      return BlockAt(place).ItemId() == id && guest.Ask<ItemId>("BlockAt", place) == id;
    };
    Command("/setblock " + ToWord(block) + " glass");
    WaitUntil([&] { return isOn(block, ItemId::Glass); }, "the host's glass");
    guest.Run("SetBlock", block, "stone");
    WaitUntil([&] { return isOn(block, ItemId::Stone); }, "the guest's stone");
    // The guest's step is begun but not awaited, so both write to one cell together. In even
    // rounds it is stone against sandstone, in odd ones dirt against glass, so the two never want
    // the same block.
    for (int i = 0; i < 10; ++i) {
      guest.Begin("SetBlock", block, i % 2 ? "dirt" : "stone");
      Command("/setblock " + ToWord(block) + (i % 2 ? " glass" : " sandstone"));
      guest.Finish();
    }
    Utils::Sleep({}, 2);
    // Either side may win. The test takes whatever the host has now as the wanted block and asks
    // only that the guest has it too.
    Assert::IsTrue(isOn(block, BlockAt(block).ItemId()), "One cell differs after a quarrel");

    guest.Run("SetBlock", chest, "chest");
    WaitUntil([&] { return isOn(chest, ItemId::Chest); }, "the chest");
    PutIntoChest(chest, 5);
    WaitUntil([&] { return guest.Ask<int>("InChest", chest) == 5; }, "the host's apples");
    guest.Run("TakeFromChest", chest, 5);
    WaitUntil([&] { return InChest(chest) == 0; }, "the chest to be empty");
    guest.Run("PutIntoChest", chest, 8);
    WaitUntil([&] { return InChest(chest) == 8; }, "the guest's apples");
    // From 8 apples the guest takes 6 while the host adds 1, so both must end at 3. If one side
    // overwrote the other's change, it would be 2 or 9.
    guest.Begin("TakeFromChest", chest, 6);
    PutIntoChest(chest, 1);
    guest.Finish();
    WaitUntil([&] { return InChest(chest) == 3 && guest.Ask<int>("InChest", chest) == 3; }, "the same contents");
  }

  // Creatures live at the host's. A guest sees them where they are, strikes them, and sees them go.
  void CreaturesAreShared() {
    Vector3i home;
    OtherGame& guest = Meet(home);
    const Vector3i place = home + Vector3i(3, 1, 3);
    EntityData record;
    record.Id = EntityId::Pig;
    record.Pos = place;
    Entity* pig = Services().EntityLifeCycleSystem()->SpawnEntity(*Services().World()->GetChunk(place), record,
                                                                  EntitySpawnPolicy::SpawnedByPlayer,
                                                                  EntitySpawnRules::SendToServer);
    Assert::IsTrue(pig, "There is no pig");
    // The guid names the creature in both games, and as text it can be handed to a step.
    const std::string guid = pig->Guid().ToString();
    // When the host no longer has the creature the distance is given as 1000, far above the limit
    // of 3, so the wait goes on instead of ending by mistake.
    const auto difference = [&] {
      const Entity* here = Services().EntityLifeCycleSystem()->GetEntity(KitloCore::Guid(guid));
      return here ? Vector3i::Distance(here->VoxelPosition(), guest.Ask<Vector3i>("WhereIs", guid)) : 1000;
    };
    WaitUntil([&] { return difference() < 3; }, "the pig at the guest's");
    // Gives the pig time to wander, so that the second comparison tests its movement and not just
    // its first place.
    Utils::Sleep({}, 10);
    WaitUntil([&] { return difference() < 3; }, "the pig where it has gone");
    const float before = dynamic_cast<DamageableEntity&>(*pig).CurHealth();
    guest.Run("Strike", guid);
    WaitUntil([&] { return dynamic_cast<DamageableEntity&>(*pig).CurHealth() < before; }, "the guest's blow");
    // Begun rather than run, so that the host already watches for the arrow while the guest's step
    // is under way.
    guest.Begin("Shoot");
    WaitUntil([] { return !BaseProjectile::InFlight.empty(); }, "the guest's arrow");
    guest.Finish();
    Utils::Sleep({}, 1);  // somebody who was just hit is safe for a moment
    const float left = dynamic_cast<DamageableEntity&>(*pig).CurHealth();
    guest.Run("HitByArrow", guid);
    WaitUntil([&] { return dynamic_cast<DamageableEntity&>(*pig).CurHealth() < left; }, "the guest's hit");
    // Set when the host disposes of the pig. The guest must lose sight of it before that, which
    // shows that he was told of the death itself and not only of the removal.
    bool isGone = false;
    const auto gone = Services().EntityLifeCycleSystem()->EntityDisposed.Subscribe(
        [&](Entity& entity) { isGone |= entity.Guid().ToString() == guid; });
    pig->ProduceImpact(1000, {0, 0, 1}, nullptr, DamageType::Fire, nullptr);
    WaitUntil([&] { return guest.Ask<Vector3i>("WhereIs", guid) == Vector3i(); }, "the death of the pig");
    Assert::IsFalse(isGone, "The guest did not see it fall");
  }

  // The world begins on slabs now, and a friend has left in a doorway. Nothing gives way to whoever comes.
  void StartIsBuiltOver() {
    EnterNewWorld(0, 42);
    const Vector3i start = Services().GameData()->WorldData.WorldSpawnPosition, door = start + Vector3i(3, 0, 0);
    // The host goes 12 cells away, so that he stands neither on the start nor in the region that
    // is compared.
    Utils::Player().Teleportation()->TeleportTo(start + Vector3i(0, 0, -12), true);
    // A floor of 5 by 5 slabs at the height of the start itself, so whoever arrives finds the very
    // cell of the start taken.
    Command("/fill " + ToWord(start - Vector3i(2, 0, 2)) + " " + ToWord(start + Vector3i(2, 0, 2)) + " stoneslab");
    const BlockDataPosition place = Services().World()->GetBlockDataPosition(door);
    const auto block = DoorManager::Construct(place, {0, 0, 1}, ItemId::Wooden_door, 0, Services());
    Assert::IsTrue(block && DoorManager::Build(*block, place, Services(), false), "There is no door");
    std::map<std::string, ItemId> built;
    const auto forEachCell = [&](auto&& visit) {
      for (int x = -5; x <= 5; ++x)
        for (int y = -1; y <= 3; ++y)
          for (int z = -5; z <= 5; ++z) visit(start + Vector3i(x, y, z));
    };
    // Remembers 11 by 5 by 11 cells, 605 in all, before the world is opened. Every later arrival
    // is compared with this one picture, so changes do not add up unseen.
    forEachCell([&](Vector3i cell) { built[cell.ToString()] = BlockAt(cell).ItemId(); });
    Sharing().SetShared(true);
    std::vector<OtherGame*> guests;
    const auto come = [&](OtherGame& guest) {
      guest.Run("Join", "127.0.0.1");
      // A change that an arrival makes to the blocks could come a little late, so the cells are
      // compared after a pause.
      guest.Run("Sleep", 1);
      Assert::IsTrue(Vector3i::Distance(guest.Ask<Vector3i>("Place"), start) < 6, "He comes in somewhere else");
      forEachCell([&](Vector3i cell) {
        Assert::AreEqual(built[cell.ToString()], BlockAt(cell).ItemId(), "What stood at " + cell.ToString());
      });
    };
    for (const char* name : {"first", "second", "third"}) {
      guests.push_back(&StartOtherGame(name));
      guests.back()->Run("StartGame");
      come(*guests.back());
      // Only the first guest goes to stand in the doorway and leaves. The second and third come in
      // and stay, so the start grows fuller with each.
      if (guests.size() > 1) continue;
      guests.back()->Run("StandAt", door);
      guests.back()->Run("Sleep", 1.5);
      guests.back()->Run("LeaveWorld");
      WaitUntil([] { return PlayersCount() == 1; }, "the guest to be gone");
    }
    // The first comes again, and his last place was the doorway. The door has to be whole after
    // this too.
    come(*guests.front());
  }

  // What a guest sets out is there for all, and breaks for all.
  void BoatsAreShared() {
    Vector3i home;
    OtherGame& guest = Meet(home);
    const Vector3i place = home + Vector3i(4, 0, 4);
    const auto boats = [] { return int(Services().EntityLifeCycleSystem()->GetBoatEntities().size()); };
    // The guest makes the boat and returns its guid, by which he is asked and sent to strike
    // later.
    const auto boat = guest.Ask<std::string>("SetOutBoat", place);
    WaitUntil([&] { return boats() == 1; }, "the guest's boat");
    Utils::Sleep({}, 2);
    // The cells must be equal, not merely near, so the boat gets two seconds to come to rest
    // first.
    Assert::IsTrue(guest.Ask<Vector3i>("WhereIs", boat) ==
                       Services().EntityLifeCycleSystem()->GetBoatEntities()[0]->VoxelPosition(),
                   "It is somewhere else at the guest's");
    // It is not fixed how many blows a boat needs. Ten at most are tried, and the loop ends with
    // the blow that breaks it.
    for (int i = 0; i < 10 && boats() > 0; ++i) {
      guest.Run("Strike", boat);
      Utils::Sleep({}, 0.7);
    }
    Assert::AreEqual(0, boats(), "It does not break");
    WaitUntil([&] { return guest.Ask<Vector3i>("WhereIs", boat) == Vector3i(); }, "the boat to be gone");
  }

  // A guest has the host's furniture, and draws its pictures himself.
  void FurnitureIsShared() {
    EnterNewWorld(2, 42);
    FurnitureInfo chair;
    chair.Name = "Chair";
    chair.BoxSize = 2;
    chair.Dimensions = {2, 2, 2};
    // One block for each cell of the chair: 2 by 2 by 2 makes 8. The list has to fit the
    // dimensions.
    chair.BlockDatas.assign(8, BlockData(ItemId::Glass, 0));
    // The picture is handed over as an empty list of bytes. The step Model answers with the name
    // only when the guest has an icon file, so a name shows that model and picture are both there.
    Services().FurnitureManager()->CreateFurniture(std::vector<uint8_t>(), chair);
    Sharing().SetShared(true);
    OtherGame& guest = StartOtherGame("guest");
    guest.Run("StartGame");
    guest.Run("Join", "127.0.0.1");
    WaitUntil([&] { return guest.Ask<std::string>("Model", 0) == "Chair"; }, "the chair and its picture");
  }

  // What a guest writes, hangs up and opens by hand is the same at the host's.
  void GuestFurnishes() {
    EnterNewWorld(0, 42);
    Friend host;
    const Vector3i feet = host.Feet() + Vector3i(5, 0, 5);
    // Two stones, one on the other, make the wall that the frame needs. They are set before the
    // guest comes.
    for (const int y : {0, 1}) Command("/setblock " + ToWord(feet + Vector3i(0, y, 2)) + " stone");
    Sharing().SetShared(true);
    OtherGame& guest = StartOtherGame("guest");
    guest.Run("JoinEvening", "127.0.0.1");
    WaitUntil([&] { return !guest.Ask<std::string>("Model", 0).empty(); }, "the furniture that the game brings");
    guest.Begin("Furnish", feet);
    // The step works through screens and items by hand, so it gets a limit of its own, 120.
    guest.Finish(120);
    // Makes a condition for one wanted text. The text is copied into it, so that the condition
    // does not depend on the argument's lifetime. Both games are compared with the text and not
    // with each other, so two equal failures do not pass.
    const auto both = [&](const std::string& wanted) {
      return [&, wanted] { return Furniture(feet) == wanted && guest.Ask<std::string>("Furniture", feet) == wanted; };
    };
    WaitUntil(both("Welcome, Apple in turn 1, open"), "the guest's sign, apple and door");
    // So far the guest has acted. Now the host shuts the door, and the change has to go the other
    // way.
    Services().TileEntityManager()->GetDoor<Door>(DimensionType::Upper, feet + DOOR)->OpenCloseDoor();
    WaitUntil(both("Welcome, Apple in turn 1, closed"), "the door that the host has shut");
  }

  // A guest leaves in the frame in which he has taken a stack, while the host saves. It is neither lost nor doubled.
  void LeavesWhileAStackMoves() {
    constexpr int APPLES = 9;
    EnterNewWorld(0, 42);
    const Vector3i chest = Friend().Feet() + Vector3i(4, 0, 4);
    Command("/setblock " + ToWord(chest) + " chest");
    PutIntoChest(chest, APPLES);
    Sharing().SetShared(true);
    OtherGame& guest = StartOtherGame("guest");
    guest.Run("JoinEvening", "127.0.0.1");
    // Starts a save at each tick at which none is running, so that the guest's departure is likely
    // to fall into one. The flag is set before the save begins and cleared by its callback.
    struct Saver {
      Saver() { Ticks.Add<&Saver::OnTick>(Services().VantorEvents()->OnTick, this); }
      void OnTick(int64_t) {
        if (std::exchange(*IsSaving, true)) return;
        ++Saves;
        Services().World()->SaveWorld([saving = IsSaving] { *saving = false; });
      }
      std::shared_ptr<bool> IsSaving = std::make_shared<bool>(false);  // a save may end after a failed test
      int Saves = 0;
      // Declared last, so it is the first member to be destroyed, while what OnTick uses still
      // exists.
      Core::Subscriptions Ticks;
    } saver;
    guest.Run("TakeAndLeave", chest);
    WaitUntil([] { return PlayersCount() == 1; }, "the guest to be gone");
    // With few saves the guest might have left between two of them, and the test would show
    // nothing.
    Assert::IsTrue(saver.Saves > 10, "The host has hardly saved");
    // The ticks stop first. Otherwise the next one could start another save as soon as the last
    // has ended, and the wait would be for the wrong one.
    saver.Ticks.Clear();
    WaitUntil([&] { return !*saver.IsSaving; }, "the end of the last save");
    // The host leaves and loads the world again, so what is counted from here on comes from the
    // save and not from memory.
    LeaveWorld({});
    Utils::PlayDefaultWorld({}, true);
    Utils::WaitForWorldLoaded({});
    const int left = InChest(chest);
    Assert::IsTrue(left < APPLES, "He has taken nothing");
    Sharing().SetShared(true);
    guest.Run("JoinEvening", "127.0.0.1");
    // Chest and guest together must hold the 9 apples: with none left in the chest he has 9, with
    // 4 left he has 5. A doubled or lost stack breaks the sum.
    Assert::AreEqual(APPLES - left, guest.Ask<int>("Apples"), "He does not have what he has taken");
    Assert::IsTrue(Vector3i::Distance(guest.Ask<Vector3i>("Place"), chest) < 6, "He comes back somewhere else");
  }

  // What lies in an open anvil is in no save. However a guest leaves, he comes back with it.
  void LeavesASwordInAnAnvil() {
    // The guest joins through this address in all rounds, so that his line can be cut in the last
    // one without touching the host.
    Forwarder line({.To = 7755, .At = "127.0.0.2", .Port = 7755});
    EnterNewWorld(0, 42);
    const Vector3i anvil = Friend().Feet() + Vector3i(4, 0, 4);
    Command("/setblock " + ToWord(anvil) + " anvil");
    Sharing().SetShared(true);
    OtherGame& guest = StartOtherGame("guest");
    guest.Run("JoinEvening", "127.0.0.2");
    guest.Run("TakeSword");
    // However it happens, each way must leave the guest with a running program that can join
    // again, since the loop goes on with JoinEvening.
    const std::pair<const char*, std::function<void()>> WAYS[] = {{"by the menu", [&] { guest.Run("LeaveAtOnce"); }},
                                                                  {"by closing the window",
                                                                   [&] {
                                                                     guest.Run("CloseWindow");
                                                                     guest.Start();
                                                                   }},
                                                                  {"killed", [&] { guest.Start(); }},
                                                                  {"with a cut line", [&] {
                                                                     line.Cut();
                                                                     guest.Run("StayInMenu");
                                                                     // Mended only after the guest has been told to stay
                                                                     // in his menu. As LineIsCut shows, a player whose
                                                                     // line is whole again comes back by himself, which
                                                                     // would get in the way of the join below.
                                                                     line.Mend();
                                                                   }}};
    for (const auto& [how, leave] : WAYS) {
      guest.Run("PutSwordIntoAnvil", anvil);
      // GuestIsKilled allows the last second to be lost. The pause is longer, so the sword's move
      // into the anvil is no part of what may be forgotten.
      guest.Run("Sleep", 1.5);
      leave();
      WaitUntil([] { return PlayersCount() == 1; }, "the guest to be gone");
      guest.Run("JoinEvening", "127.0.0.2");
      // Exactly one: 0 would be a lost sword, 2 a doubled one. The next round puts this same sword
      // into the anvil again.
      Assert::AreEqual(1, guest.Ask<int>("Swords"), std::string("His sword, after he has left ") + how);
    }
  }

  // A blast at the host's pushes whoever stands there, wherever he plays.
  void BlastsPush() {
    Vector3i home;
    OtherGame& guest = Meet(home);
    const auto place = guest.Ask<Vector3i>("Place");
    // The blast is one cell beside the guest, at the place he gives himself. It happens in the
    // host's game, so the push has to reach him over the network.
    Services().ExplosionManager()->ActivateController().Explosion(
        DimensionType::Upper, ToV3(place) + Engine::Vec3(1, 0, 0), 4, false, nullptr, nullptr);
    WaitUntil([&] { return !(guest.Ask<Vector3i>("Place") == place); }, "the guest to be pushed away");
  }

  // A sudden death costs a guest no more than his last second, and nobody else anything.
  void GuestIsKilled() {
    Vector3i home;
    OtherGame& guest = Meet(home);
    const Vector3i there = home + Vector3i(-12, 4, 9);
    guest.Run("GoTo", there);
    WaitUntil([&] { return IsSeenNear(there); }, "the guest where he has gone");
    // Longer than the second he may lose, so the place he has reached must have been kept when he
    // is killed.
    guest.Run("Sleep", 1.5);
    guest.Kill();
    // He has said no farewell, so the host has to notice the loss by himself. Only then is the
    // guest started again.
    WaitUntil([] { return PlayersCount() == 1; }, "the guest to be gone");
    guest.Start();
    guest.Run("StartGame");
    guest.Run("Join", "127.0.0.1");
    Assert::IsTrue(Vector3i::Distance(guest.Ask<Vector3i>("Place"), there) < 8, "He comes back somewhere else");
  }

  // Two games of one machine share the relay of whoever was first. When he leaves, the other one opens his own.
  void SecondHostGoesOn() {
    const Utils emptyProfile;
    Utils::StartGame({});
    OtherGame& first = StartOtherGame("first");
    // The order decides who owns the relay: the other game opens its world first, and the test's
    // own game comes second.
    first.Run("EnterNewWorld", 2, 42);
    first.Run("OpenForFriends");
    EnterNewWorld(2, 43);
    OpenForFriends();
    // The relay belongs to the first host, so the second must offer no invitation rather than one
    // that leads into the other world.
    Assert::AreEqual(std::string(), Sharing().Invitation(), "An address that leads to two worlds");
    first.Run("LeaveWorld");
    WaitUntil([] { return !Sharing().Invitation().empty(); }, "a relay of his own");
    // The former host comes as a guest. That he is counted here shows that the address now leads
    // to this world.
    first.Run("Join", "127.0.0.1");
    WaitUntil([] { return PlayersCount() == 2; }, "the guest");
  }

  // Whoever loses his host finds himself in the menu, and nothing of that world among his own.
  void HostLeaves() {
    Vector3i home;
    OtherGame& guest = Meet(home);
    LeaveWorld({});
    WaitUntil([&] { return guest.Ask<bool>("IsInMenu"); }, "the guest in his menu");
    // Asked only when the guest is in his menu, so that a copy kept just for the visit has had its
    // chance to go.
    Assert::AreEqual(0, guest.Ask<int>("Worlds"), "He has a copy of the host's world");
  }

  // One who has lost his host is in his menu, whatever has become of him; so is nobody's world but the host's.
  void HostIsLost() {
    const Utils emptyProfile;
    Utils::StartGame({});
    // The parts are changed here: the other game is the host, and the test's own game is the guest
    // who loses him.
    OtherGame& host = StartOtherGame("host");
    host.Run("EnterNewWorld", 2, 42);
    host.Run("OpenForFriends");
    // In the first round the host is only halted and falls silent, in the second he is killed. The
    // halted one comes first because he can go on and be joined again.
    for (const bool isKilled : {false, true}) {
      Join("127.0.0.1");
      Utils::Sleep({}, 1);
      isKilled ? host.Kill() : host.Halt();
      // The clock of a test runs up to thirty times as fast as that of the silence.
      PlaySession::Current().RunUntil(IsInMenu, 60, "the menu, without a host");
      Assert::AreEqual(0, Worlds(), "A copy of the host's world is left");
      // Keeps the player from going back to a host who returns, so that the next round begins with
      // a join of its own.
      StayInMenu({});
      if (isKilled) continue;
      host.GoOn();
      Utils::Sleep({}, 3);
    }
  }

  // Both change the same cells, chest and furnace, and hear of each other late. In the end all is the same.
  void SlowQuarrel() {
    Forwarder line({.To = 7755, .At = "127.0.0.2", .Port = 7755});
    Vector3i home;
    OtherGame& guest = Meet(home, "127.0.0.2");
    // The chest is at 2, 1, 2 from home, the furnace two cells behind it at 2, 1, 4, and the row
    // of cells begins at 4, 1, 2, so none of them overlaps another.
    const Vector3i chest = home + Vector3i(2, 1, 2), cells = home + Vector3i(4, 1, 2), furnace = chest + FURNACE;
    Command("/setblock " + ToWord(chest) + " chest");
    Command("/setblock " + ToWord(furnace) + " furnace");
    WaitUntil([&] { return guest.Ask<ItemId>("BlockAt", furnace) == ItemId::Furnace; }, "the furnace");
    // Slowed only now, when the guest has the furnace. The quarrel then begins from the same state
    // on both sides.
    line.Slow(0.15);
    // Different seeds give the two different changes, while each seed repeats its own choices from
    // run to run.
    guest.Begin("Quarrel", cells, chest, 1);
    Quarrel(cells, chest, 2);
    guest.Finish();
    // Changes still on their way must arrive before anything is compared. Until then a difference
    // would be no mistake.
    Utils::Sleep({}, 5);
    for (int i = 0; i < CELLS; ++i) {
      const Vector3i cell = cells + Vector3i(i, 0, 0);
      Assert::AreEqual(BlockAt(cell).ItemId(), guest.Ask<ItemId>("BlockAt", cell), "A cell differs");
    }
    Assert::AreEqual(InChest(chest), guest.Ask<int>("InChest", chest), "The chest differs");
    // One of the two furnaces finishes a piece a little later.
    const auto areSame = [&] { return InFurnace(furnace) == guest.Ask<std::string>("InFurnace", furnace); };
    PlaySession::Current().RunUntil(areSame, 1, "the same in both furnaces");
  }

  // A player whose line breaks is soon in his menu, and comes back by himself to where he was.
  void LineIsCut() {
    Forwarder line({.To = 7755, .At = "127.0.0.2", .Port = 7755});
    Vector3i home;
    OtherGame& guest = Meet(home, "127.0.0.2");
    const Vector3i there = home + Vector3i(-12, 4, 9);
    guest.Run("GoTo", there);
    WaitUntil([&] { return IsSeenNear(there); }, "the guest where he has gone");
    guest.Run("Sleep", 1.5);
    line.Cut();
    // He can be asked although his line is cut, because questions and steps do not pass through
    // the forwarder.
    WaitUntil([&] { return guest.Ask<bool>("IsInMenu"); }, "the guest in his menu");
    WaitUntil([] { return PlayersCount() == 1; }, "the guest to be gone");
    // The line stays dead for a while after both sides have given him up, so his return is a new
    // connection and not the old one going on.
    Utils::Sleep({}, 5);
    line.Mend();
    // No step sends him back. He has to try again by himself until the mended line lets him in.
    WaitUntil([] { return PlayersCount() == 2; }, "the guest again");
    Assert::IsTrue(Vector3i::Distance(guest.Ask<Vector3i>("Place"), there) < 8, "He comes back somewhere else");
  }

  // Somebody with 20 KB a second gets in, and can walk.
  void SlowGuest() {
    Forwarder line({.To = 7755, .At = "127.0.0.2", .Port = 7755});
    // Slowed before the guest joins, so that the land itself has to come over the narrow line. The
    // delay is 0.1 and the width 20'000 bytes a second.
    line.Slow(0.1, 20'000);
    Vector3i home;
    OtherGame& guest = Meet(home, "127.0.0.2");
    const Vector3i there = home + Vector3i(9, 3, 6);
    guest.Run("GoTo", there);
    WaitUntil([&] { return IsSeenNear(there); }, "the guest where he has gone");
  }

  // Friends elsewhere meet at a relay. When it ends the host plays on, and everybody finds the same room again.
  void RelayIsLost() {
    constexpr const char* RELAY = "127.0.0.1:7777";
    // Waits for the first line that the relay prints, so that nobody calls it before it has begun
    // to run.
    const auto start = [this]() -> OtherProgram& {
      OtherProgram& relay = StartProgram("standin", {"--relay", "7777", "--loopback"});
      relay.FirstLine();
      return relay;
    };
    const auto isOpen = [] { return Sharing().Network().ConnectionId() != 0; };
    OtherProgram* relay = &start();
    // Takes the hook away again at the end of the test. UseRelay leaves it in the session, where
    // later starts would go on using this relay.
    const struct Usual {
      ~Usual() { PlaySession::Current().Prepare = {}; }
    } usual;
    UseRelay(RELAY);
    EnterNewWorld(2, 42);
    Sharing().SetShared(true);
    WaitUntil(isOpen, "the room");
    OtherGame& guest = StartOtherGame("guest");
    guest.Run("UseRelay", RELAY);
    guest.Run("StartGame");
    // The guest comes by the host's invitation and not by an address, so he is led to the host's
    // room at the relay.
    guest.Run("Join", Sharing().Invitation());
    WaitUntil([] { return PlayersCount() == 2; }, "the guest");
    relay->Kill();
    WaitUntil([&] { return guest.Ask<bool>("IsInMenu"); }, "the guest in his menu");
    Utils::Sleep({}, 20);
    // After 20 seconds without a relay the host must still hold his world open, though he has no
    // connection.
    Assert::IsTrue(Sharing().IsHost() && !isOpen(), "The host does not wait for the relay");
    // A new program takes the old one's port, and the pointer must follow it, since it is this one
    // that is killed at the end. Nothing tells host or guest to connect again.
    relay = &start();
    WaitUntil(isOpen, "the same room");
    WaitUntil([] { return PlayersCount() == 2; }, "the guest again");
    relay->Kill();
    // The host keeps waiting for a lost relay for some time, so this limit is far above the usual
    // 15.
    PlaySession::Current().RunUntil([] { return !Sharing().IsRunning(); }, 130, "the host to give up");
    Assert::IsTrue(Services().GameInjected(), "He does not play on");
  }

 private:
  // The common beginning: a world, opened by the host, then a guest in it. Home is filled with the
  // place where the host came in. Tests that disturb the line pass the forwarder's address, and
  // must have made the forwarder before.
  OtherGame& Meet(Vector3i& home, const std::string& address = "127.0.0.1") {
    home = EnterNewWorld(2, 42).CurrentPosWorld();
    Sharing().SetShared(true);
    OtherGame& guest = StartOtherGame("guest");
    guest.Run("StartGame");
    guest.Run("Join", address);
    return guest;
  }
  static void WaitUntil(const std::function<bool()>& condition, const std::string& what) {
    PlaySession::Current().RunUntil(condition, 15, what);
  }
  // Judges by what the host sees, not by what the guest says of himself. The own player is left
  // out, since he may be standing near the place too.
  static bool IsSeenNear(Vector3i place) {
    for (const INetworkPlayer* player : Services().Network()->PlayerManager().GetPlayers())
      if (player != &Utils::Player() && Vector3i::Distance(player->CurrentPosWorld(), place) < 5) return true;
    return false;
  }
};

// All items are apples, so that a chest holds only one kind.
void PutIntoChest(Vector3i place, int count) {
  // A chest must be there already, as the pointer is not checked. Tests therefore wait for the
  // block in both games before they fill it.
  Chest& chest = *Services().TileEntityManager()->GetChest(DimensionType::Upper, place);
  chest.Add(ItemSet::GetItemClone(ItemId::Apple, 0, count), count, true);
}
void TakeFromChest(Vector3i place, int count) {
  Chest& chest = *Services().TileEntityManager()->GetChest(DimensionType::Upper, place);
  chest.RemoveAny(ItemSet::GetItemClone(ItemId::Apple, 0, count), count, true);
}
// As a player does: he takes what he sees. Older contents from the host may hide it for a moment.
void TakeWhenSeen(Vector3i place, int count) {
  // The other game gets this one under the name TakeFromChest. Quarrel calls the plain one, which
  // does not wait, since there the contents change all the time.
  Utils::WaitForConditionTrue({}, [&] { return InChest(place) >= count; });
  TakeFromChest(place, count);
}
// Adds up the stacks, so it does not matter how the apples are spread. A place without a chest
// gives 0, like an empty one.
int InChest(Vector3i place) {
  int count = 0;
  if (Chest* chest = Services().TileEntityManager()->GetChest(DimensionType::Upper, place))
    for (const ItemPtr& item : chest->Items()) count += item->StackCount();
  return count;
}

// Gives the counts in the order ingredient, fuel, product, with 0 for an empty place: two sand and
// a stick give "holds 2 1 0". As one text the whole state can be compared between the games at
// once.
std::string InFurnace(Vector3i place) {
  const Furnace& furnace = *Services().TileEntityManager()->GetFurnace(DimensionType::Upper, place);
  std::string text = "holds";
  for (const ItemPtr& item : {furnace.Ingredient(), furnace.Fuel(), furnace.Product()})
    text += " " + std::to_string(item ? item->StackCount() : 0);
  return text;
}
// The choices are 0 to 3, and Quarrel draws within them. Another number does nothing.
void UseFurnace(Vector3i place, int what) {
  Furnace& furnace = *Services().TileEntityManager()->GetFurnace(DimensionType::Upper, place);
  if (what == 0) furnace.PushIngredient(ItemSet::GetItemClone(ItemId::Sand, 0, 2), 2);
  if (what == 1) furnace.PushFuel(ItemSet::GetItemClone(ItemId::Stick, 0), 1);
  if (what == 2) furnace.PopProduct(true);
  if (what == 3) furnace.PopIngredient();
}

constexpr int CELLS = 3;
// Makes 60 changes, one block in every round. The pauses of 50 to 299 thousandths add up to
// between 3 and 18 seconds, so that the changes of both games mix.
void Quarrel(Vector3i cells, Vector3i chest, int seed) {
  constexpr const char* BLOCKS[] = {"stone", "glass", "dirt", "air", "sandstone"};
  Engine::Random chance{uint64_t(seed)};
  for (int i = 0; i < 60; ++i) {
    // The upper bound of Next is not included: 0 to 2 for the cells and 0 to 4 for the five
    // blocks.
    Command("/setblock " + ToWord(cells + Vector3i(chance.Next(0, CELLS), 0, 0)) + " " + BLOCKS[chance.Next(0, 5)]);
    // Every third round is for the chest. Two times in three it gets 2 apples, otherwise it loses
    // 1, so on the whole it fills. The rounds after these use the furnace.
    if (i % 3 == 0) chance.Next(0, 3) ? PutIntoChest(chest, 2) : TakeFromChest(chest, 1);
    if (i % 3 == 1) UseFurnace(chest + FURNACE, chance.Next(0, 4));
    Utils::Sleep({}, double(chance.Next(50, 300)) / 1000);
  }
}

void UseRelay(std::string address) {  // to be called before the game starts
  // The address is copied into the hook, which runs later, when the argument is long gone.
  PlaySession::Current().Prepare = [address](GameOptions& options) { options.Relay = address; };
}

void Dig(Vector3i place) {
  Services().GeneralBuildManager()->Dig(DimensionType::Upper, place, &Utils::Player(), false);
}

Vector3i WhereIs(std::string guid) {  // zero: there is no such entity
  const Entity* entity = Services().EntityLifeCycleSystem()->GetEntity(KitloCore::Guid(guid));
  return entity ? entity->VoxelPosition() : Vector3i();
}
void Shoot() {  // from above the trees: below a crown the arrow would be stuck before anybody sees it fly
  ClientPlayerController& player = Utils::Player();
  player.RaiseShooted(ItemSet::GetItemClone(ItemId::Arrow, 0), player.TrPosition() + Engine::Vec3(0, 30, 0),
                      {-60, 0, 0}, {0, 0, 1}, 60);
}
void Strike(std::string guid) {
  Entity* entity = Services().EntityLifeCycleSystem()->GetEntity(KitloCore::Guid(guid));
  Assert::IsTrue(entity, "Nobody is there");
  const Vector3i place = entity->VoxelPosition();
  // Brings the player close to his target, two cells above and two beside it, before the blow.
  Utils::Player().CarryEyesTo(Engine::Vec3(place.x, place.y + 2, place.z + 2));
  Utils::Sleep({}, 1);
  // The blow falls on this game's own copy of the entity. The tests read the host's, so it counts
  // only when it has been passed on.
  entity->ProduceImpact(2, {0, 0, 1}, nullptr, DamageType::Player, Utils::Player().PlayerMob());
}

// Sets up a sign, a door that stands open, and an apple in a frame on the wall ahead.
void Furnish(Vector3i feet) {
  const Vector3i ground(0, -1, 0), behind(0, 0, 1);
  Friend me;
  me.GoTo(feet);
  me.Take("Sign", ItemId::Sign_item);
  // An item is put on the block below, so the cell that is aimed at is one lower than the one
  // where the sign will stand.
  me.PutOn(feet + SIGN + ground, ItemId::Sign_item);
  me.WaitForScreen(PanelType::SignPanel);
  me.Hand().Type("Welcome");
  me.ClickPart("SignPanel/Ok");
  me.Take("Item Frame", ItemId::Item_Frame);
  // Aims at the upper stone of the wall, at 0, 1, 2 from the feet, on the side that faces the
  // player. The frame then takes the cell before it, which is FRAME.
  me.PutAgainst(feet + FRAME + behind, behind * -1, ItemId::Item_Frame);
  me.Take("Apple", ItemId::Apple);
  for (int i = 0; i < 2; ++i) {  // first puts the apple into the frame, then turns it
    // Looks half a cell in front of the stone, where the frame hangs, and not at the middle of the
    // stone.
    me.LookAt(ToV3(feet + FRAME + behind) - ToV3(behind) * 0.5f);
    me.Hand().UseOnce();
    me.Wait(0.5);
  }
  me.Take("Oak Door", ItemId::Wooden_door);
  me.PutOn(feet + DOOR + ground, ItemId::Wooden_door);
  // The door is used once after it is set, which opens it. The test expects the word "open" from
  // this.
  me.Use(feet + DOOR);
}
std::string Furniture(Vector3i feet) {  // describes them
  ITileEntityManager& hub = *Services().TileEntityManager();
  const auto* sign = hub.GetSign<Sign>(DimensionType::Upper, feet + SIGN, ItemId::Standing_Sign);
  const auto* frame = hub.GetItemFrame<ItemFrame>(DimensionType::Upper, feet + FRAME);
  const auto* door = hub.GetDoor<Door>(DimensionType::Upper, feet + DOOR);
  // Must come before the text is built, which reads through all three. A frame without its apple
  // counts as missing as well, so a test waits on until everything has arrived.
  if (!sign || !frame || !frame->Item() || !door) return "something is missing";
  return sign->Text() + ", " + ToWord(frame->Item()->ItemId) + " in turn " + std::to_string(frame->ItemRotation()) +
         (door->IsClosed() ? ", closed" : ", open");
}

void TakeAndLeave(Vector3i chest) {
  Friend me;
  me.OpenChest(chest);
  // Subscribed after the chest is open, so that it is the taking that sets it off. The menu is
  // loaded by a scheduled call and not inside the event, so the operation can finish first.
  const auto moved = Services().TileEntityManager()->OperationDone.Subscribe(
      [](const TileOperation&) { Core::ScheduleToMainThread([] { Services().LoadMenu(); }); });
  me.ClickItem("ChestPanel/Items", ItemId::Apple);
  Utils::WaitForConditionTrue({}, &IsInMenu, 60);
}

void PutSwordIntoAnvil(Vector3i anvil) {
  Friend me;
  Assert::IsTrue(me.StandNear(anvil), "He cannot reach the anvil");
  me.Use(anvil);
  me.WaitForScreen(PanelType::AnvilPanel);
  me.ClickItem("AnvilPanel/BackpackItems", ItemId::Iron_Sword);
  // Shows that the sword really lies in the anvil. Without this the test could pass with a sword
  // that had never left the backpack.
  Assert::AreEqual(0, me.Has(ItemId::Iron_Sword), "The sword is still in his backpack");
}

void LeaveAtOnce() {
  Services().LoadMenu();
  Utils::WaitForConditionTrue({}, &IsInMenu, 60);
}
void CloseWindow() {
  PlaySession& session = PlaySession::Current();
  // Raises the same event that a request to close the window gives, so the program takes its
  // ordinary way out. It has ended afterwards and must be started before its next step.
  session.App().Window()->Received.Raise({.What = Engine::RawEvent::Kind::CloseRequested});
  session.RunUntil([&] { return session.HasEnded(); }, 60, "the end of the program");
}

std::string SetOutBoat(Vector3i place) {
  EntityData record;
  record.Id = EntityId::Boat;
  record.Pos = place;
  const Entity* boat = Services().EntityLifeCycleSystem()->SpawnEntityByPlayer(
      *Services().World()->GetChunk(place), record, Vector3i::Up, EntitySpawnRules::SendToServer);
  Assert::IsTrue(boat, "There is no boat");
  return boat->Guid().ToString();
}
void HitByArrow(std::string guid) {  // an arrow from where the player stands
  Entity* entity = Services().EntityLifeCycleSystem()->GetEntity(KitloCore::Guid(guid));
  Assert::IsTrue(entity, "Nobody is there");
  // The hit is dealt directly, with the arrow as its item, so it does not depend on aim or flight.
  // Shoot covers the flight.
  entity->ProduceImpact(3, {0, 0, 1}, ItemSet::GetItemClone(ItemId::Arrow, 0), DamageType::PlayerProjectile,
                        Utils::Player().PlayerMob());
}

std::string Model(int number) {  // the name of a model of furniture, once it has a picture
  const IFurnitureManager& furniture = *Services().FurnitureManager();
  const FurnitureInfo* info = furniture.GetFurnitureInfo(number);
  // Without a model or without its icon the answer is empty, so a test can ask again until both
  // are there. The name is read only when the model was found.
  return info && Engine::Files::Exists(furniture.GetIconPath(number)) ? info->Name : "";
}

void GoTo(Vector3i place) {
  // He has to fly, because the tests send him to places in the air, such as 3 above the host,
  // where he would otherwise fall.
  Utils::Player().EnableFly(true);
  Utils::Player().CarryEyesTo(Engine::Vec3(place.x, place.y + 1, place.z));
}

void StandAt(Vector3i place) {
  // The opposite of GoTo: without flying he comes to stand on the ground, as is needed in the
  // doorway.
  Utils::Player().EnableFly(false);
  Utils::Player().Teleportation()->TeleportTo(place, true);
}

bool IsInMenu() { return Services().MenuInjected(); }
int Worlds() { return int(Services().DataCache()->GetGameDatas().size()); }

void OpenForFriends() {
  Sharing().SetShared(true);
  // Sharing alone is not enough: the step ends only when there is a connection to a relay, so the
  // order of two hosts is settled when it returns.
  PlaySession::Current().RunUntil([] { return Sharing().Network().ConnectionId() != 0; }, 15, "the relay of the host");
}

void Join(std::string address) {
  Assert::IsTrue(Sharing().Join(address), "That is no address");
  Utils::WaitForWorldLoaded({}, 55);
}

}  // namespace

Suite TogetherSuite() {
  using S = TogetherTests;
  // Each step is a name for the other game and the function it runs there. The plus before a
  // lambda turns it into a plain function pointer, which works only while it captures nothing.
  Suite suite = MakeSuite<S>("TogetherTests",
                             {{"GuestWalks", &S::GuestWalks},
                              {"FindsTheWorld", &S::FindsTheWorld},
                              {"BothBuild", &S::BothBuild},
                              {"CreaturesAreShared", &S::CreaturesAreShared},
                              {"StartIsBuiltOver", &S::StartIsBuiltOver},
                              {"BoatsAreShared", &S::BoatsAreShared},
                              {"FurnitureIsShared", &S::FurnitureIsShared},
                              {"GuestFurnishes", &S::GuestFurnishes},
                              {"LeavesWhileAStackMoves", &S::LeavesWhileAStackMoves},
                              {"LeavesASwordInAnAnvil", &S::LeavesASwordInAnAnvil},
                              {"BlastsPush", &S::BlastsPush},
                              {"GuestIsKilled", &S::GuestIsKilled},
                              {"HostLeaves", &S::HostLeaves},
                              {"SecondHostGoesOn", &S::SecondHostGoesOn},
                              {"HostIsLost", &S::HostIsLost},
                              {"SlowQuarrel", &S::SlowQuarrel},
                              {"LineIsCut", &S::LineIsCut},
                              {"SlowGuest", &S::SlowGuest},
                              {"RelayIsLost", &S::RelayIsLost}},
                             {MakeStep("WhereIs", &WhereIs),
                              MakeStep("Strike", &Strike),
                              MakeStep("HitByArrow", &HitByArrow),
                              MakeStep("Shoot", &Shoot),
                              MakeStep("GoTo", &GoTo),
                              MakeStep("StandAt", &StandAt),
                              MakeStep("Join", &Join),
                              MakeStep(
                                  "JoinFromList", +[] { JoinFriendsWorld({}, ""); }),
                              MakeStep("Players", &PlayersCount),
                              MakeStep("PutIntoChest", &PutIntoChest),
                              MakeStep("TakeFromChest", &TakeWhenSeen),
                              MakeStep("InChest", &InChest),
                              MakeStep("InFurnace", &InFurnace),
                              MakeStep("Dig", &Dig),
                              MakeStep("Furnish", &Furnish),
                              MakeStep("Furniture", &Furniture),
                              MakeStep("TakeAndLeave", &TakeAndLeave),
                              MakeStep(
                                  "Apples", +[] { return Friend().Has(ItemId::Apple); }),
                              MakeStep(
                                  "TakeSword", +[] { Friend().Take("Iron Sword", ItemId::Iron_Sword); }),
                              MakeStep(
                                  "Swords", +[] { return Friend().Has(ItemId::Iron_Sword); }),
                              MakeStep("PutSwordIntoAnvil", &PutSwordIntoAnvil),
                              MakeStep("LeaveAtOnce", &LeaveAtOnce),
                              MakeStep("CloseWindow", &CloseWindow),
                              MakeStep("IsInMenu", &IsInMenu),
                              MakeStep("Quarrel", &Quarrel),
                              MakeStep("Model", &Model),
                              MakeStep("SetOutBoat", &SetOutBoat),
                              MakeStep("UseRelay", &UseRelay),
                              MakeStep("OpenForFriends", &OpenForFriends),
                              MakeStep("Worlds", &Worlds)});
  suite.HasOwnNetwork = true;
  return suite;
}

}  // namespace Qel::Quarvo::PlayTests
