/*
 * Feeds raw input events into the window of a TestPlay, so that a press takes the game's own way
 * from device to rule. Press() sends a down and an up event with ticks after each, while a
 * subscription collects in Changed the places where the kind of block became another.
 */
#include "tests/support/game/PressingHand.h"

#include "engine/platform/RawEvent.h"
#include "engine/platform/Screen.h"
#include "engine/platform/Window.h"
#include "tests/support/TestGame.h"
#include "world/BlockChangedData.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using Engine::PadAxis;
using Kind = Engine::RawEvent::Kind;

namespace {

TestPlay::Options WithWindow(TestPlay::Options options) {
  options.HasWindow = true;
  return options;
}

}  // namespace

PressingHand::PressingHand(TestPlay::Options options) : Play(WithWindow(std::move(options))) {
  Play.EndTasks();
  Play.Stand(TestPlay::START);
  // Subscribed last, so that changes announced during the setup do not get into Changed.
  _subscriptions.Add<&PressingHand::OnBlockChanged>(Play.World().BlockChanged, this);
}

void PressingHand::Press(Device device, bool digs, int ticks, int pause) {
  const Engine::PixelSize size = Engine::Screen::Size();
  const Engine::Vec2 middle(float(size.Width) / 2, float(size.Height) / 2);
  // The first pass presses and holds for `ticks`; the second lets go and waits for `pause`.
  for (const bool isDown : {true, false}) {
    // The finger is the default, and it ignores `digs`.
    Engine::RawEvent event{.What = isDown ? Kind::TouchDown : Kind::TouchUp, .Id = 1, .Position = middle};
    if (device == Device::Mouse)
      event = {.What = isDown ? Kind::PointerDown : Kind::PointerUp, .Code = uint16_t(digs ? 0 : 2)};
    // A trigger is an axis: 1 is fully pressed, and 0 lets it go.
    if (device == Device::Pad)
      event = {.What = Kind::PadMove,
               .Code = uint16_t(digs ? PadAxis::RightTrigger : PadAxis::LeftTrigger),
               .Value = isDown ? 1.0f : 0.0f};
    Play.Game().App().Window()->Received.Raise(event);
    Play.Tick(isDown ? ticks : pause);
  }
}

// Compares ids only, so a block that merely changes its state is not noted. Neither is grass that
// turns to dirt, as it does under a cover.
void PressingHand::OnBlockChanged(const BlockChangedData& changes) {
  for (const BlockChangedDataItem& change : changes) {
    const bool isShaded = change.OldData.ItemId() == ItemId::Grass_Block && change.NewData.ItemId() == ItemId::Dirt;
    if (change.OldData.ItemId() != change.NewData.ItemId() && !isShaded) Changed.insert(change.WorldBlockPos);
  }
}

}  // namespace Qel::Quarvo
