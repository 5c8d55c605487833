/*
 * Takes one picture for each entry of a table of deeds. ShowHands puts the entry's item into the
 * player's hand, lets the last movement run out, begins the new one, holds the pose for the given
 * time, writes the screen to a PNG file and ends the movement again. The small functions before
 * the table adapt the calls of HandsController to the one signature that the table can store.
 * RunHands prepares the world and starts the routine.
 */
#include "benchmarks/HandsScene.h"

#include <string>

#include "app/CommandLine.h"
#include "benchmarks/FlightScene.h"
#include "engine/assets/Bitmap.h"
#include "engine/frame/Time.h"
#include "engine/gfx/RenderTarget.h"
#include "engine/platform/Files.h"
#include "input/body/PlayerGo.h"
#include "input/hands/HandsController.h"
#include "items/ItemSet.h"
#include "player/ClientPlayerController.h"
#include "player/stats/ShieldController.h"
#include "shell/IServiceLocator.h"

namespace Qel::Quarvo {

namespace {

using Hands = HandsController;

// Begin and End may both be null, for things that are merely held. An entry with nothing but a
// name shows the empty hand, idle, after half a second.
struct Deed {
  const char* Name;
  ItemId Held = ItemId::Void;
  void (*Begin)(Hands&) = nullptr, (*End)(Hands&) = nullptr;
  float Seconds = 0.5f;  // until the picture is taken
  MoveAnimState Pose = MoveAnimState::Idle;
};

void Attack(Hands& hands) { hands.PlayAttackAnimation(); }
void Put(Hands& hands) { hands.PlayPutAnimation(); }
void Dig(Hands& hands) { hands.PlayDigAnimation(true); }
void DigNoMore(Hands& hands) { hands.PlayDigAnimation(false); }
void Eat(Hands& hands) { hands.PlayEatAnimation(true); }
void EatNoMore(Hands& hands) { hands.PlayEatAnimation(false); }
// Draw and DrawFull differ only in the strength they pass, 0.1 and 1; Shoot ends both.
void Draw(Hands& hands) { hands.PlayBowShootAnimation(true, 0.1f); }
void DrawFull(Hands& hands) { hands.PlayBowShootAnimation(true, 1); }
void Shoot(Hands& hands) { hands.PlayBowShootAnimation(false, 0); }
void Load(Hands& hands) { hands.PlayCrossbowShootAnimation(true, false, 0.5f, nullptr); }
// The arrow that is passed here makes the difference to LoadNoMore, which makes the same call with
// none and so serves as the End of both crossbow deeds.
void Loaded(Hands& hands) {
  hands.PlayCrossbowShootAnimation(false, false, 1, ItemSet::GetItemClone(ItemId::Arrow, 0));
}
void LoadNoMore(Hands& hands) { hands.PlayCrossbowShootAnimation(false, false, 1, nullptr); }
void Lift(Hands& hands) { hands.PlayTridentShootAnimation(true); }
void Throw(Hands& hands) { hands.PlayTridentShootAnimation(false); }
// The shield goes to the left, beside whatever the right hand holds; it must be equipped before it
// can be raised.
void Guard(Hands& hands) {
  hands.ShieldController().TryEquipShield(ShieldType::ShieldLeft, ItemSet::GetItemClone(ItemId::Shield, 0));
  hands.ShieldController().ActivateShield();
}
// Also ends GuardRight, which has equipped nothing on the left.
void GuardNoMore(Hands& hands) {
  hands.ShieldController().DeactivateShield();
  hands.ShieldController().UnequipShield(ShieldType::ShieldLeft);
}

// Here the shield is the held item itself, so it is only raised.
void GuardRight(Hands& hands) { hands.ShieldController().ActivateShield(); }

constexpr float MIDDLE = 0.125f;  // s from the start of a blow to its middle
// The names become file names, so they must differ, or a later picture would take the place of an
// earlier one. A deed that goes on until it is stopped needs its End, as the next entry would
// otherwise begin in the middle of it.
constexpr Deed DEEDS[] = {
    {"empty"},
    {"attack-empty", ItemId::Void, Attack, nullptr, MIDDLE},
    {"dig-empty", ItemId::Void, Dig, DigNoMore, 0.45f},
    {"swim", ItemId::Void, nullptr, nullptr, 0.5f, MoveAnimState::Swim},
    {"fly", ItemId::Void, nullptr, nullptr, 0.5f, MoveAnimState::Fly},
    {"sit", ItemId::Void, nullptr, nullptr, 0.5f, MoveAnimState::Sit},
    {"row", ItemId::Void, nullptr, nullptr, 0.5f, MoveAnimState::InBoatRun},
    {"row-at-rest", ItemId::Void, nullptr, nullptr, 0.5f, MoveAnimState::InBoatIdle},
    {"block", ItemId::Stone},
    {"put-block", ItemId::Stone, Put, nullptr, MIDDLE},
    {"stairs", ItemId::Cobblestone_Stairs},
    {"flower", ItemId::Flower},
    {"torch", ItemId::Torch},
    {"door", ItemId::Wooden_door},
    {"food", ItemId::Apple},
    {"eat", ItemId::Apple, Eat, EatNoMore, 0.45f},
    {"bucket", ItemId::Bucket},
    {"stick", ItemId::Stick},
    {"pickaxe", ItemId::Iron_Pickaxe},
    {"dig-pickaxe", ItemId::Iron_Pickaxe, Dig, DigNoMore, 0.45f},
    {"axe", ItemId::Iron_Axe},
    {"shovel", ItemId::Iron_Shovel},
    {"hoe", ItemId::Iron_Hoe},
    {"sword", ItemId::Iron_Sword},
    {"attack-sword", ItemId::Iron_Sword, Attack, nullptr, MIDDLE},
    {"hammer", ItemId::Hammer},
    {"rod", ItemId::Fishing_Rod},
    {"bow", ItemId::Bow},
    {"bow-drawing", ItemId::Bow, Draw, Shoot},
    {"bow-drawn", ItemId::Bow, DrawFull, Shoot},
    {"crossbow", ItemId::Crossbow},
    {"crossbow-loading", ItemId::Crossbow, Load, LoadNoMore},
    {"crossbow-loaded", ItemId::Crossbow, Loaded, LoadNoMore},
    {"trident", ItemId::Trident},
    {"trident-lifted", ItemId::Trident, Lift, Throw},
    {"shield", ItemId::Shield},
    {"shield-raised", ItemId::Shield, GuardRight, GuardNoMore},
    {"guard", ItemId::Iron_Sword, Guard, GuardNoMore},
    {"boat", ItemId::Boat},
    {"boat-at-rest", ItemId::Boat, nullptr, nullptr, 0.5f, MoveAnimState::InBoatIdle},
};

Engine::Routine ShowHands(ClientPlayerController& player, FrameTimes&) {
  for (const Deed& deed : DEEDS) {
    Hands& hands = *player.HandsController();
    // Void stands for no item at all, so nothing is cloned for it.
    player.TakeItemInHand(deed.Held == ItemId::Void ? nullptr : ItemSet::GetItemClone(deed.Held, 0));
    // Waits frame by frame instead of for a fixed time, so that it can stop as soon as the player
    // has lost his hands.
    for (const double start = Engine::Time::Now(); Engine::Time::Now() < start + 0.5;) {  // the last movement ends
      co_await Engine::NextFrame();
      if (!player.HandsController()) co_return;
    }
    if (deed.Begin) deed.Begin(hands);
    for (const double start = Engine::Time::Now(); Engine::Time::Now() < start + double(deed.Seconds);) {
      // Set again before each frame, so the pose holds until the picture even if something else
      // changes it in between.
      hands.SetPose(int(deed.Pose));
      co_await Engine::NextFrame();
      // Once the game is gone, `hands` must not be touched any more, so this comes directly after
      // the wait.
      if (!IServiceLocator::Instance->GameInjected()) co_return;
    }
    // Before End, which would break off the movement that the picture is to show.
    Engine::Files::Write(std::string("hands-") + deed.Name + ".png", Engine::Screen::Capture().EncodePng());
    if (deed.End) deed.End(hands);
  }
}

}  // namespace

// Flat land is forced; distance and step are filled in only where the command line leaves them at
// 0. A fixed step makes the pictures fall on the same moments in each run: 0.025 fits five times
// into the 0.125 of a blow and twenty times into the usual 0.5.
int RunHands(const CommandLine& line) {
  CommandLine scene = line;
  scene.World.IsFlat = true;
  scene.UntilBuilt = true;
  if (scene.RenderDistance == 0) scene.RenderDistance = 5;
  if (scene.Application.VirtualStep == 0) scene.Application.VirtualStep = 0.025f;
  return PlayWorld(scene, ShowHands);
}

}  // namespace Qel::Quarvo
