// One survival world from the first tree to the other side and back, by keys and mouse. Each chapter goes on from the
// profile that the one before has left, and ends as players end: by leaving, by closing the window, and once because
// the machine has died.
#include <algorithm>
#include <iterator>

#include "engine/platform/Files.h"
#include "engine/platform/Paths.h"
#include "engine/platform/Window.h"
#include "entities/Entity.h"
#include "entities/EntityRef.h"
#include "helpers/values/DirectionExtension.h"
#include "player/ClientPlayerController.h"
#include "player/stats/IPlayerStats.h"
#include "playtests/framework/Assert.h"
#include "playtests/framework/PlaySession.h"
#include "playtests/framework/PlayTest.h"
#include "playtests/framework/PlayTestUtils.h"
#include "playtests/framework/Routes.h"
#include "playtests/journey/Places.h"
#include "playtests/journey/Survivor.h"
#include "playtests/suites/Suites.h"
#include "playtests/suites/WorldSteps.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/ISaveManager.h"
#include "shell/settings/IGameSettings.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo::PlayTests {

namespace {

using enum KitloCore::ItemId;
using Utils = PlayTestUtils;

// A chapter opens with BeginWorld or GoOn and closes with End. Between two chapters the state
// lives on disk: the saved profile, and the text in MemoryFile that says what he owned.
class Journey : public PlayTest {
 public:
  explicit Journey(Hands::Device device = Hands::Device::Mouse) : _hands(device) {}

  // Plays a chapter. What he cannot do any more when he is dead is no fault of the game, unless its log holds an error.
  template <void (Journey::*CHAPTER)()>
  void Play() try {
    (this->*CHAPTER)();
  } catch (const std::exception& failure) {
    // A chapter can fail before there is a game or after it has ended, so both are checked before
    // the player is asked for his health. A failure while he lives goes on unchanged.
    const IServiceLocator* game = IServiceLocator::Instance;
    if (!game || !game->GameInjected() || !_player.Body().PlayerStats()->IsDead()) throw;
    // One more frame runs before the death is reported. If that frame throws, its failure goes out
    // in place of this one.
    _player.Wait(0);
    const std::string_view why = failure.what();
    // The prefix is added only where it is missing, so that the message names his death once.
    throw AssertionFailed(why.starts_with("He has died") ? std::string(why)
                                                         : "He has died, and then: " + std::string(why));
  }

  // The order follows the materials: logs become planks, planks become the table and the sticks,
  // and the tools come last.
  void Wood() {
    BeginWorld();
    _player.Gather({ItemId::Wood}, {ItemId::Wood}, 12, "logs");
    _player.Craft(Wooden_Planks, 32);
    _player.Craft(Crafting_Table, 1);
    _player.Craft(Stick, 8);
    _player.Craft(Wooden_Pickaxe, 1, true);
    _player.Craft(Wooden_Axe, 1, true);
    _player.Craft(Wooden_Sword, 1, true);
    End();
  }

  void Stone() {
    GoOn();
    _player.Gather({ItemId::Stone, Cobblestone}, {Cobblestone}, 30, "stones");
    _player.Gather({Coal_Ore}, {Coal}, 10, "coal");
    _player.Craft(Stone_Pickaxe, 1, true);
    _player.Craft(Stone_Sword, 1, true);
    _player.Craft(Furnace, 1, true);
    // Any mixture of the three kinds will do, so the loop below cooks each kind by the number he
    // really has and skips those he has none of.
    _player.Hunt({EntityId::Pig, EntityId::Cow, EntityId::Chicken}, {Raw_Porkchop, Raw_Beef, Raw_Chicken}, 3, "meat");
    for (auto [raw, cooked] :
         {std::pair(Raw_Porkchop, Cooked_Porkchop), {Raw_Beef, Steak}, {Raw_Chicken, Cooked_Chicken}})
      if (const int count = _player.Has(raw)) _player.Smelt(raw, Coal, cooked, count);
    _player.GetHungry();
    // Measured after he has grown hungry and before the meal, so that the meal has something to
    // raise.
    const int before = _player.Body().PlayerStats()->Hunger();
    _player.Eat();
    Assert::IsTrue(_player.Body().PlayerStats()->Hunger() > before, "His meal has not fed him");
    _player.GoToStation({Furnace, Burning_Furnace}, Furnace);  // some coal is left in it
    End();
  }

  void Night() {
    GoOn();
    _player.Gather({ItemId::Wood}, {ItemId::Wood}, 12, "logs");
    _player.Gather({ItemId::Stone, Cobblestone}, {Cobblestone}, 65, "stones");
    _player.Craft(Wooden_Planks, 24);
    _player.Craft(Stick, 8);
    _player.Craft(Torch, 8);
    _player.Craft(Chest, 1, true);
    // Twelve logs make enough planks in sum, but they may be mixed: four from each of six trees
    // are 24 boards and still no door. The loop below adds a log at a time until one kind reaches
    // six.
    const auto hasBoards = [&] {  // a door takes six from one kind of tree
      for (int tree = 0; tree < 6; ++tree)
        if (_player.Has(Wooden_Planks, tree) >= 6) return true;
      return false;
    };
    while (!hasBoards()) {
      _player.Gather({ItemId::Wood}, {ItemId::Wood}, 1, "logs");
      _player.Craft(Wooden_Planks, 4);
    }
    _player.Craft(Wooden_door, 1, true);
    int colour = -1;  // a colour of wool that is enough for a bed
    // Three pieces of wool may have three colours, so each round asks for one more until some
    // colour has three. If several have, the one with the highest number is taken.
    for (int count = 3; colour < 0; ++count) {
      _player.Hunt({EntityId::Sheep}, {Wool}, count, "wool");
      for (int i = 0; i < 16; ++i)
        if (_player.Has(Wool, i) >= 3) colour = i;
    }
    if (_player.Has(Wooden_Planks) < 7) _player.Craft(Wooden_Planks, 4);  // for the bed, and perhaps for another table
    _player.Craft(Bed, 1, true, colour);
    const Vector3i home = BuildHome();

    // PutOn names the block below, not the place of the thing: the door goes on the ground at (2,
    // -1, 0) and stands at (2, 0, 0).
    _player.PutOn(home + Vector3i(2, -1, 0), Wooden_door);
    _player.PutOn(home + Vector3i(1, -1, 1), Torch);
    _player.PutOn(home + Vector3i(1, -1, -1), Chest);
    // The chest stands one above the block it was put on, hence y = 0 here and -1 in the line
    // before.
    _player.PutInto(home + Vector3i(1, 0, -1), Coal);
    // He has to step off the middle first, as the bed goes there.
    _player.GoTo(home + Vector3i(1, 0, 0));
    _player.PutOn(home - Vector3i(0, 1, 0), Bed);

    // The hut is ready before darkness is called, and the wait gives creatures time to come.
    _player.SetTime("night");
    _player.Wait(20);
    _player.Kill(
        *_player.SeekCreature({EntityId::Zombie, EntityId::Skeleton, EntityId::Spider}, "creature of the night"));
    _player.GoToLand(home.x, home.z);  // he may have run far
    _player.GoTo(home + Vector3i(1, 0, 0));
    _player.Sleep();
    End();
  }

  void Iron() {
    GoOn();
    _player.Gather({Iron_Ore}, {Iron_Ore}, 39, "iron ore");
    _player.Gather({Coal_Ore}, {Coal}, 16, "coal");
    _player.Prepare(4, 8);
    _player.Smelt(Iron_Ore, Coal, Iron_Ingot, 39);
    _player.Craft(Iron_Pickaxe, 1, true);
    _player.Craft(Bucket, 1, true);
    if (_player.Has(Iron_Sword) == 0) _player.Craft(Iron_Sword, 1, true);
    for (ItemId piece : {Iron_Boots, Iron_Chestplate, Iron_Leggings, Iron_Helmet}) {
      // He puts each piece on before he makes the next one.
      _player.Craft(piece, 1, true);
      _player.PutOnArmour(piece);
    }
    _player.GoToStation({Furnace, Burning_Furnace}, Furnace);
    End();
  }

  void Farm() {
    GoOn();
    _player.Prepare(8, 8);
    _player.Craft(Stone_Hoe, 1, true);
    _player.Gather({Shrub}, {Seeds}, 6, "seeds", 400);
    _player.Hunt({EntityId::Skeleton}, {Bone}, 8, "bones", true);
    _player.SetTime("day");
    // Each of the eight bones gives three.
    _player.Craft(Dye, 24, false, Survivor::BONE_MEAL);
    _player.FillBucket(Flowing_Water, Water_Bucket);

    // The ditch is the middle of a field of 5 by 5, one block below its surface. The three beds
    // lie beside it at x + 1, and he works from x + 2.
    const Vector3i corner = _player.FindGround(5, {Dirt, Grass_Block}), ditch = corner + Vector3i(2, -1, 2);
    _player.GoTo(corner + Vector3i(4, 0, 2));
    _player.Dig(ditch);
    _player.Pour(ditch, Water_Bucket);
    const int before = _player.Has(Wheat);
    const auto sow = [&](Vector3i ground) {
      if (_player.Has(Seeds) == 0) {  // a harvest may leave none
        _player.Gather({Shrub}, {Seeds}, 4, "seeds", 400);
        // Gathering has led him away, so he returns to the place beside the plant from which the
        // caller works.
        _player.GoTo(ground + Vector3i(1, 1, 0));
      }
      // Ground that is still tilled from the last harvest is left as it is.
      if (BlockAt(ground).ItemId() != Farmland) _player.Till(ground, Stone_Hoe);
      _player.PutOn(ground, Seeds);
    };
    for (int z = -1; z <= 1; ++z) {
      const Vector3i ground = ditch + Vector3i(1, 0, z), plant = ground + Vector3i(0, 1, 0);
      _player.GoTo(plant + Vector3i(1, 0, 0));
      // Two harvests from three beds make the six that the check below asks for.
      for (int harvest = 0; harvest < 2; ++harvest) {
        sow(ground);
        // Ripen may fail, for instance when the plant is gone, so he sows again, up to four times.
        for (int tries = 0; tries < 4 && !_player.Ripen(plant); ++tries) sow(ground);
        for (int tries = 0; !_player.Dig(plant); ++tries) {  // a creature's blow interrupts the digging
          // Four failed tries are forgiven and the fifth ends the chapter.
          Assert::IsTrue(tries < 4, "He has no luck: somebody keeps him from the harvest");
          _player.LookAfterHimself();
          _player.GoTo(plant + Vector3i(1, 0, 0));
        }
        _player.PickUp();
        _player.GoTo(plant + Vector3i(1, 0, 0));
      }
      sow(ground);  // seeds for the next bread
    }
    Assert::IsTrue(_player.Has(Wheat) >= before + 6, "The harvest is too small");
    _player.Craft(Bread, 1, true);
    _player.Breed({{EntityId::Chicken, Seeds}, {EntityId::Cow, Wheat}, {EntityId::Sheep, Wheat}});
    // GoToLand brings him near by x and z alone, and GoTo then takes him to the exact block.
    _player.GoToLand(ditch.x + 2, ditch.z);
    _player.GoTo(ditch + Vector3i(2, 1, 0));
    End();
  }

  void Friend() {
    GoOn();
    // Frames run between the uses of the wolf, and it may vanish in any of them, so it is held by
    // a reference that can be tested.
    EntityRef<Entity> pet;
    for (int tries = 0; !pet; ++tries) {  // most bones do not tame the wolf
      Assert::IsTrue(tries < 4, "He has no luck: no wolf likes him");
      _player.Hunt({EntityId::Skeleton}, {Bone}, 8, "bones", true);
      _player.SetTime("day");
      pet = EntityRef<Entity>(_player.Tame(EntityId::Wolf, Bone));
    }
    _player.Hold(Iron_Pickaxe);  // nothing that a wolf eats
    _player.TellToSit(*pet.Get(), false);
    const auto isHere = [&] {
      // Compares squares: nearer than 8 blocks means below 64. A wolf that has vanished is not
      // here.
      return pet && Vector3i::SqrDistance(pet.Get()->VoxelPosition(), _player.Feet()) < 8 * 8;
    };
    bool hasLeft = false, hasFollowed = false;
    // Five tries at most, from 16 down to 12, which give the sides 0, 3, 2, 1 and 0. A try proves
    // something only if he ends 8 blocks or more from the wolf; otherwise the next one begins.
    for (int away = 16; away > 11 && pet && !hasFollowed; --away) {
      // On another side each time: there may be no way to one of them.
      if (!_player.LeadOn(*pet.Get(), away % 4)) _player.StepBack(*pet.Get(), away, away % 4);
      if (isHere()) continue;
      if (pet) _player.Note("waits for his friend, who is at " + Text(pet.Get()->VoxelPosition()));
      hasLeft = true;
      for (int second = 0; second < 30 && !isHere(); ++second) {
        constexpr int NEAR = 4;
        _player.LookAfterHimself(NEAR);
        _player.Wait(1);
      }
      hasFollowed = isHere();
    }
    // Two checks tell two failures apart: he never got away from the wolf, or the wolf did not
    // come after him.
    Assert::IsTrue(hasLeft, "He has no luck: his friend stands where there is no ground around");
    Assert::IsTrue(hasFollowed, "He has no luck: his friend finds no way to him");

    _player.Hold(Iron_Pickaxe);           // he may hold food by now, which the wolf would eat
    _player.TellToSit(*pet.Get(), true);  // the wolf waits for him
    // Must be read before the fall, as this is where his things and the sitting wolf will be.
    const Vector3i far = _player.Feet();
    _player.FallToDeath();
    const std::vector<Vector3i> near = _player.Find({Bed}, 1);
    Assert::IsTrue(!near.empty() && Vector3i::SqrDistance(near.front(), _player.Feet()) < 6 * 6,
                   "He has not come to life again at his bed");
    _player.GoToLand(far.x, far.z);
    _player.GoTo(far);  // to the things that he has lost
    for (int i = 0; i < 4; ++i) _player.PickUp();
    Assert::IsTrue(_player.Has(Iron_Pickaxe) > 0, "His things are lost");
    // Creatures may load later than the land, so the wolf gets some time to be there again.
    Utils::WaitForConditionTrue(
        {}, [&] { return !_player.Pets().empty(); }, 10);
    End();
  }

  void Village() {
    GoOn();
    _player.Gather({Coal_Ore}, {Coal}, 26, "coal");
    _player.SetTime("day");
    _player.Trade(Coal, Emerald);
    End();
  }

  // He builds a circuit: the lever sends power through the dust, and the piston pushes a stone away.
  void Circuit() {
    GoOn();
    _player.Prepare(6, 12);
    const int tools = _player.Has(Iron_Pickaxe) > 0 ? 0 : 1;
    // Three for the pickaxe if he lacks one, and one for the piston: 4 or 1. With tools at 0 the
    // next line asks for no pickaxe.
    _player.HaveIron(3 * tools + 1);
    _player.Craft(Iron_Pickaxe, tools, true);
    _player.Gather({Redstone_Ore, Glowing_Redstone_Ore}, {Redstone}, 4, "dust");
    _player.Craft(Piston, 1, true);
    _player.Craft(Lever, 1);

    // The piston takes the middle of a field of 7 by 7. Dust and lever follow it in a row along z,
    // so that the power runs from the lever through the dust.
    const Vector3i corner = _player.FindGround(7), piston = corner + Vector3i(3, 0, 3);
    const Vector3i side(0, 0, 1), up(0, 1, 0);
    _player.GoTo(corner + Vector3i(0, 0, 3));
    _player.PutOn(piston - up, Piston);
    _player.PutOn(piston + side - up, Redstone);
    _player.PutOn(piston + side * 2 - up, Lever);
    // Which way the piston looks is read from the block that he has placed, not assumed.
    const Vector3i front = Shift(piston, BlockAt(piston).FaceDirection());
    // If it looks up, the stone goes on top of the piston itself, and otherwise on the ground
    // before it.
    front == piston + up ? _player.PutOn(piston, Cobblestone) : _player.PutOn(front - up, Cobblestone);
    Assert::AreEqual(Cobblestone, BlockAt(front).ItemId(), "There is no stone before the piston");
    _player.Use(piston + side * 2);
    _player.Wait(1);
    // One cell beyond the front: a piston at x = 3 with its front at 2 must have pushed the stone
    // to 1.
    Assert::AreEqual(Cobblestone, BlockAt(front + front - piston).ItemId(), "The piston does not push the stone");
    End();
  }

  void Portal() {
    GoOn();
    _player.Prepare(10, 20);
    const int tools = _player.Has(Iron_Pickaxe) > 0 ? 0 : 1, buckets = std::max(0, 2 - _player.Has(Bucket));
    // Three for each tool or bucket that he lacks, and one for the flint and steel: without a
    // pickaxe and with one bucket he needs 3 * 2 + 1 = 7.
    _player.HaveIron(3 * (tools + buckets) + 1);
    _player.Craft(Iron_Pickaxe, tools, true);
    _player.Craft(Bucket, buckets, true);
    _player.Gather({Diamond_Ore}, {Diamond}, 3, "diamonds");
    _player.Craft(Diamon_Pickaxe, 1, true);
    _player.Gather({Gravel}, {Flint}, 1, "flint", 200);
    _player.Craft(Flint_and_Steel, 1);
    // The frame below has ten cells: three on each side, two at the bottom and two at the top.
    _player.MakeObsidian(10);
    _player.FindFood();  // there is no food in the lower dimension
    _player.Rest(15);

    const Vector3i corner = _player.FindGround(7), foot = corner + Vector3i(1, 0, 3);
    std::vector<Vector3i> stones, frame;
    for (int x = 0; x <= 3; ++x)
      for (int y = 0; y <= 4; ++y) {
        const bool isEdge = x == 0 || x == 3, isEnd = y == 0 || y == 4;
        // The four corners are no part of the frame and get plain stone, which gives the bars
        // beside them something to hold on to.
        if (isEdge && isEnd) stones.push_back(foot + Vector3i(x, y, 0));
        if (isEdge != isEnd) frame.push_back(foot + Vector3i(x, y, 0));
      }
    // Two pillars, of which the first leads onto the second: from there he reaches everything.
    const std::vector<Vector3i> pillars = {foot + Vector3i(1, 0, -2), foot + Vector3i(1, 1, -2),
                                           foot + Vector3i(2, 0, -2), foot + Vector3i(2, 1, -2),
                                           foot + Vector3i(2, 2, -2)};
    // One stand on the ground and one on top of each pillar, at heights 2 and 3.
    const std::vector<Vector3i> stands = {foot + Vector3i(2, 0, -1), foot + Vector3i(1, 2, -2),
                                          foot + Vector3i(2, 3, -2)};
    // Leaves out the top row, at height 4.
    const auto low = [&](const std::vector<Vector3i>& cells) {
      std::vector<Vector3i> some;
      std::ranges::copy_if(cells, std::back_inserter(some), [&](Vector3i cell) { return cell.y < foot.y + 4; });
      return some;
    };
    // The order matters: first the pillars to stand on, then the lower rows, and the corners
    // before the frame each time. The last two calls name the whole lists, of which the top row is
    // still to be set.
    _player.Build(pillars, stands, Cobblestone);
    _player.Build(low(stones), stands, Cobblestone);
    _player.Build(low(frame), stands, Obsidian);
    _player.Build(stones, stands, Cobblestone);
    _player.Build(frame, stands, Obsidian);
    _player.GoTo(foot + Vector3i(1, 0, -1));
    const Vector3i gate = foot + Vector3i(1, 1, 0);
    _player.PutOn(gate - Vector3i(0, 1, 0), Flint_and_Steel);
    _player.GoThrough(gate, DimensionType::Nether);
    // Looked for at once, while he still stands beside the gate through which he has come.
    const std::vector<Vector3i> back = _player.Find({ItemId::Portal});
    Assert::IsFalse(back.empty(), "There is no way back");
    _player.Gather({Netherrack}, {Netherrack}, 4, "stones of the other side");
    _player.GoThrough(back.front(), DimensionType::Upper);
    Assert::IsTrue(_player.Has(Netherrack) >= 4, "He has brought nothing home");
    End();
  }

 private:
  // The very first press leads into some world. He leaves it, and makes the one that he wants.
  void BeginWorld() {
    PlaySession::Current().StartGame(_hands.UsesFingers());
    _player.GoToPlayScreen();
    _player.ClickPart(Paths::SURVIVAL);
    Utils::WaitForWorldLoaded({}, 60);
    _player.Leave();
    _player.GoToPlayScreen();
    _player.ClickPart(Paths::SURVIVAL);
    _player.WaitForScreen(PanelType::WorldsBannersPanel);
    _player.ClickPart("WorldsBannersPanel/New");
    _player.WaitForScreen(PanelType::WorldSettingsPanel);
    _player.Fill(Paths::SEED, std::to_string(PlaySession::Current().Wishes().Seed));
    // The press at 0.67 has to choose Normal, which the last check of this method confirms.
    _player.ClickPart("WorldSettingsPanel/Difficulty", 0.67f);
    _player.ClickPart(Paths::CREATE);
    Utils::WaitForWorldLoaded({}, 60);
    const WorldData& world = Services().GameData()->WorldData;
    Assert::AreEqual(PlaySession::Current().Wishes().Seed, int64_t(world.RandomSeed), "The world has another seed");
    Assert::AreEqual(LevelDifficulty::Normal, Services().GameSettings()->Difficulty(), "It is not played on Normal");
  }

  // Builds a hut and returns the middle of its floor. When something disturbs him, he begins anew elsewhere.
  Vector3i BuildHome() {
    constexpr int TRIES = 4;
    // Five tries in all, as i runs from 0 to 4 and the last failure is passed on. So is a failure
    // after his death, which Play then reports. Failures other than AssertionFailed are not caught
    // here.
    for (int i = 0;; ++i) try {
        // A hut that he has given up keeps its stones, so he gathers for each new one.
        _player.Gather({ItemId::Stone, Cobblestone}, {Cobblestone}, 65, "stones");
        const Vector3i home = _player.FindGround(7) + Vector3i(3, 0, 3);
        _player.BuildHut(home, Cobblestone);
        return home;
      } catch (const AssertionFailed& failure) {
        if (i == TRIES || _player.Body().PlayerStats()->IsDead()) throw;
        _player.Note(std::string("gives this hut up: ") + failure.what());
        _player.CloseScreens();
        _player.Wander();
      }
  }

  // Starts the game and enters the world that he played last.
  void GoOn() {
    PlaySession::Current().StartGame(_hands.UsesFingers());
    _player.GoToPlayScreen();
    _player.ClickPart(Paths::SURVIVAL);
    _player.WaitForScreen(PanelType::WorldsBannersPanel);
    _player.ClickPart(Paths::FIRST_WORLD);
    _player.WaitForScreen(PanelType::WorldPreviewPanel);
    _player.ClickPart(Paths::PREVIEW_PLAY);
    Utils::WaitForWorldLoaded({}, 60);
    Watch();
    const std::string left = Engine::Files::ReadText(MemoryFile()).value_or("");
    // Waits up to 20 seconds for a match, and the check after it names the difference if there is
    // none.
    for (int i = 0; i < 100 && _player.Belongings() != left; ++i) _player.Wait(0.2);  // creatures are loaded later
    Assert::AreEqual(left, _player.Belongings(), "It is not as he has left it");
    // Has to come after the comparison, as it changes what he owns.
    _player.ThrowAwayJunk();
  }

  void Watch() {
    // The subscription sits in a field, so that it outlasts this call.
    _hurts = _player.Body().PlayerStats()->OnReceiveDamage.Subscribe([this](float damage, KitloCore::DamageType type) {
      _player.Note("is hurt by " + std::to_string(damage) + ", " + ToString(type));
    });
  }

  // Ends a chapter: by leaving, by closing the window, or because the machine dies after the world has been saved.
  void End() {
    PlaySession& session = PlaySession::Current();
    // The place is noted before he looks after himself, so that he can return to it if that made
    // him do something.
    if (const Vector3i place = _player.Feet(); _player.LookAfterHimself()) _player.GoTo(place);
    _player.CloseScreens();
    session.TakePicture(Utils::OutFile("png"));
    const size_t chapter = size_t(std::ranges::find(CHAPTERS, CurrentTest().Name) - std::begin(CHAPTERS));
    if (chapter % 3 == 2) {
      const auto isSaving = [] { return Services().SaveManager()->IsSaving(); };
      // Waits for a save to begin by itself, as nobody asks for one before the machine dies.
      session.RunUntil(isSaving, 600, "a round of saving");
      Assert::IsFalse(_player.Body().PlayerStats()->IsDead(), "He has died");
      // Noted as the saving begins, so that the text describes what goes into that save and not
      // what he picks up later.
      Remember();
      session.RunUntil([&] { return !isSaving(); }, 60, "the end of saving");
      _player.Wait(3);
      session.DiesAtEnd = true;
      return;
    }
    // Must come before he leaves, as his belongings are read from the running game.
    Remember();
    if (chapter % 3 == 0) return _player.Leave();
    session.App().Window()->Received.Raise({.What = Engine::RawEvent::Kind::CloseRequested});
    session.RunUntil([&] { return session.HasEnded(); }, 60, "the end of the program");
  }

  static std::filesystem::path MemoryFile() { return Engine::Paths::Data() / "journey.txt"; }
  void Remember() { Engine::Files::WriteText(MemoryFile(), _player.Belongings()); }

  // The names must equal those of the tests in JourneySuite, as End searches for them. A new name
  // in the middle shifts the endings of those after it.
  static constexpr std::string_view CHAPTERS[] = {"Wood",   "Stone",   "Night",   "Iron",  "Farm",
                                                  "Friend", "Village", "Circuit", "Portal"};
  Hands _hands;
  Survivor _player{_hands};
  // Declared last and so destroyed first, before the _player that its callback uses.
  Engine::Subscription _hurts;
};

class JourneyByFingers final : public Journey {
 public:
  JourneyByFingers() : Journey(Hands::Device::Fingers) {}
};

class JourneyByPad final : public Journey {
 public:
  JourneyByPad() : Journey(Hands::Device::Pad) {}
};

}  // namespace

Suite JourneyByFingersSuite() {
  return MakeSuite<JourneyByFingers>("JourneyByFingers",
                                     {{"Wood", &JourneyByFingers::Play<&Journey::Wood>, {.Limit = 3600}}});
}

Suite JourneyByPadSuite() {
  return MakeSuite<JourneyByPad>("JourneyByPad", {{"Wood", &JourneyByPad::Play<&Journey::Wood>, {.Limit = 3600}}});
}

// The rows stand in the order of the story, because each chapter after the first loads the world
// that an earlier one has left.
Suite JourneySuite() {
  constexpr TestTraits LONG{.Limit = 3600};
  using J = Journey;
  return MakeSuite<J>("Journey", {{"Wood", &J::Play<&J::Wood>, LONG},
                                  {"Stone", &J::Play<&J::Stone>, LONG},
                                  {"Night", &J::Play<&J::Night>, LONG},
                                  {"Iron", &J::Play<&J::Iron>, LONG},
                                  {"Farm", &J::Play<&J::Farm>, LONG},
                                  {"Friend", &J::Play<&J::Friend>, LONG},
                                  {"Village", &J::Play<&J::Village>, LONG},
                                  {"Circuit", &J::Play<&J::Circuit>, LONG},
                                  {"Portal", &J::Play<&J::Portal>, LONG}});
}

}  // namespace Qel::Quarvo::PlayTests
