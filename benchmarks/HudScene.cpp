/*
 * Measures what the user interface costs per frame, in two parts of 300 frames. Play fills the
 * hotbar, switches on the compass and the panel on the right, and lets Walk turn the view while
 * the HUD is showing. Then Scroll puts up a screen of its own with a long grid and moving
 * pictures, and takes it away again. Each part has its own ScreenCost, to which a frame is added
 * once it is over.
 */
#include "benchmarks/HudScene.h"

#include <vector>

#include "app/CommandLine.h"
#include "benchmarks/FlightScene.h"
#include "benchmarks/ScreenCost.h"
#include "engine/assets/Resources.h"
#include "engine/frame/Application.h"
#include "engine/frame/Routine.h"
#include "engine/gfx/Sprite.h"
#include "engine/scene/Template.h"
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "engine/ui/RectNode.h"
#include "engine/ui/RecyclingGrid.h"
#include "engine/ui/Ui.h"
#include "items/ItemSet.h"
#include "player/ClientPlayerController.h"
#include "shell/IServiceLocator.h"
#include "shell/ResourceManager.h"
#include "ui/framework/UIManager.h"
#include "ui/hud/PlayerHUDPanel.h"

namespace Qel::Quarvo {

using Engine::ObjectRef;
using Engine::Routine;
using Engine::Vec2;

namespace {

constexpr int FRAMES = 300;
constexpr int ENTRIES = 10'000, FLYING = 100;

Routine Walk(ClientPlayerController& player, ScreenCost& measure) {
  for (int frame = 0; frame < FRAMES; ++frame) {
    // The player stays where he is: only the view turns, by one per frame, which keeps the compass
    // moving.
    player.PutLook(float(frame), 4);
    co_await Engine::NextFrame();
    measure.Add();
  }
}

// Scrolls a grid whose entries show an icon and a number each, as a backpack does.
Routine Scroll(ScreenCost& measure) {
  const ObjectRef screen = Engine::Instantiate(*Engine::Template::FromXml("Stress", R"(
      <Screen><Window style="Wide"><RecyclingGrid name="Grid" spacing="4" flexible="1 1"/></Window></Screen>)"));
  const auto grid = Engine::FindPart(screen, "Grid")->Find<Engine::RecyclingGrid>();
  ResourceManager& icons = *IServiceLocator::Instance->ResourceManager();
  constexpr ItemId ITEMS[] = {ItemId::Stone, ItemId::Torch, ItemId::Apple, ItemId::Iron_Sword, ItemId::Glass};
  // Subscribed before the grid gets its entries, so that the first cells are filled too. `fill`
  // has to live as long as the grid scrolls.
  const Engine::Subscription fill = grid->CellFilled.Subscribe([&](ObjectRef cell, int index) {
    const auto icon = Engine::FindPart(cell, "Icon")->Find<Engine::Image>();
    // The content follows from the index alone, as a cell is used for many entries: number 7 shows
    // an apple and the count 8, number 64 starts again at 1.
    icon->SetPicture(icons.GetItemIcon(ITEMS[index % 5], 0));
    icon->Object().SetActive(true);
    Engine::FindPart(cell, "Count")->Find<Engine::Label>()->SetText(std::to_string(index % 64 + 1));
  });
  grid->Init(Engine::Resources::Load<Engine::Template>("WorldObjects/Game/HotbarItemViewer"));
  grid->SetCount(ENTRIES);
  std::vector<Engine::Ref<Engine::Image>> flying;
  for (int i = 0; i < FLYING; ++i) {
    flying.push_back(Engine::SceneObject::Create("Flying", screen)->Add<Engine::Image>());
    flying.back()->SetPicture(icons.GetItemIcon(ITEMS[i % 5], 0));
    flying.back()->Node().SetSize(Vec2(64));
  }
  for (int frame = 0; frame < FRAMES; ++frame) {
    // Runs from 1 almost down to 0. With 10,000 entries in 300 frames, some 33 go by in each, so
    // cells are refilled all the time.
    grid->SetPosition({0, 1 - float(frame) / FRAMES});
    // The pictures move by 5 per frame and jump from the right edge at 599 back to -600. Each has
    // its own height, from -350 to 343.
    for (int i = 0; i < FLYING; ++i)
      flying[size_t(i)]->Node().SetAnchoredPosition({float((i * 37 + frame * 5) % 1200 - 600), float(i * 7 - 350)});
    co_await Engine::NextFrame();
    measure.Add();
  }
  // The flying pictures were created under this screen and go with it.
  Engine::Destroy(screen);
}

Routine Play(ClientPlayerController& player) {
  constexpr ItemId THINGS[] = {ItemId::Iron_Sword,   ItemId::Wooden_Planks, ItemId::Torch, ItemId::Apple,
                               ItemId::Iron_Pickaxe, ItemId::Glass,         ItemId::Bread, ItemId::Stone};
  for (ItemId id : THINGS) player.Backpack()->Add(ItemSet::GetItemClone(id, 0, 12), 12, false);
  // The cast to a reference throws if the panel is of another type.
  auto& hud = dynamic_cast<PlayerHUDPanel&>(*UIManager::Instance().GetPanel(PanelType::PlayerHUDPanel));
  hud.ToggleRightPanel(true);
  hud.ToggleCompass(true);
  // Lets the HUD settle, so that filling the hotbar is not measured.
  co_await Engine::Seconds(2);
  ScreenCost walking;
  Routine walk = Walk(player, walking);
  co_await walk;
  walking.Print("HUD");
  ScreenCost scrolling;
  Routine scroll = Scroll(scrolling);
  co_await scroll;
  scrolling.Print("stress");
  // Turns to a fixed direction and waits, so that the final picture does not depend on where the
  // measurement stopped.
  player.PutLook(60, 4);
  co_await Engine::Seconds(1);
  Engine::Application::Current().Quit();  // the last picture shows the HUD
}

}  // namespace

int RunHud(const CommandLine& line) {
  return PlayWorld(line, [](ClientPlayerController& player, FrameTimes&) { return Play(player); });
}

}  // namespace Qel::Quarvo
