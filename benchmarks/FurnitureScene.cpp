/*
 * Fills a flat world with 256 different models of furniture and prints what they cost against a
 * budget. MeasureStreet leads: it creates the models, sets them up as a street before the player,
 * and measures memory, frames, reading, meshing and placing in turn. Then it awaits TimePage and
 * TimePacks, which scroll through the two lists of furniture. All of them share one FrameTimes,
 * which is cleared before each measurement, so a figure has to be printed before the next part
 * begins.
 */
#include "benchmarks/FurnitureScene.h"

#include <malloc.h>

#include "app/CommandLine.h"
#include "app/FrameTimes.h"
#include "benchmarks/Budget.h"
#include "benchmarks/FlightScene.h"
#include "benchmarks/ScreenCost.h"
#include "benchmarks/Site.h"
#include "content/catalogues/FurnitureBundleManager.h"
#include "engine/assets/Bitmap.h"
#include "engine/frame/Application.h"
#include "engine/frame/Time.h"
#include "engine/platform/Device.h"
#include "engine/ui/RecyclingGrid.h"
#include "furniture/FurnitureInfo.h"
#include "furniture/FurnitureSerializer.h"
#include "kitlo/Guid.h"
#include "native/Mesher.h"
#include "player/ClientPlayerController.h"
#include "render/mesh/MeshBuilder.h"
#include "shell/GameData.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IFurnitureManager.h"
#include "ui/framework/UIManager.h"
#include "ui/furniture/FurnitureBannersPanel.h"

namespace Qel::Quarvo {

namespace {

using Engine::Routine;

// The number of a model travels in a uint8_t, and 256 models use all its values.
constexpr int MODELS = 256, STREET_LEVEL = 6;  // kinds of furniture, the lowest layer of air
constexpr int STREET_ROWS = 8;

// A shelf that looks different for each number, of 20 to 300 blocks.
FurnitureInfo Shelf(int number) {
  constexpr ItemId MATERIALS[] = {ItemId::Wooden_Planks, ItemId::Wool, ItemId::Bricks, ItemId::Glass,
                                  ItemId::Bookshelf};
  // Grows evenly with the number: 0 gives 20 blocks, 100 gives 20 + 109 = 129, and 255 gives 300.
  const int wanted = 20 + number * 280 / (MODELS - 1);
  FurnitureInfo model;
  model.Name = "Shelf " + std::to_string(number);
  model.Dimensions = {8, 16, 5};
  model.BoxSize = 16;
  // One entry for each cell of Dimensions, 640 in all.
  model.BlockDatas.resize(8 * 16 * 5);
  const int all = int(model.BlockDatas.size());
  // Spreads the blocks over the whole box: with 20 wanted, every 32nd of the 640 cells is filled.
  // As `wanted` stays below `all`, no cell is hit twice. Starting the materials at another place
  // for each number sets apart shelves of nearly the same size.
  for (int i = 0; i < wanted; ++i)
    model.BlockDatas[size_t(i * all / wanted)] = BlockData(MATERIALS[(i + number) % 5], uint8_t(i % 4));
  return model;
}

double UsedMegabytes() {
  // Hands freed heap memory back to the system, which would otherwise still count as used by the
  // process.
  malloc_trim(0);
  return double(Engine::Device::ProcessMemoryBytes()) / (1 << 20);
}

void MakeModels() {
  const Engine::Bitmap icon(128, 128, {180, 120, 70, 255});
  for (int i = 0; i < MODELS; ++i) Locator().FurnitureManager()->CreateFurniture(icon, Shelf(i));
}

// Names its models by the numbers 0 to 255, so MakeModels has to run first.
void FurnishStreet(Vector3i begin) {
  Site site;
  for (int i = 0; i < MODELS; ++i) {
    const int row = i % STREET_ROWS;
    // Four rows on the left at x = -6 to -3 and four on the right at 4 to 7, with a lane of six
    // blocks between them; the street is 256 / 8 = 32 blocks long. Model 13 is in row 5 and stands
    // at x = 5, z = 1.
    site.Set(begin + Vector3i(row < STREET_ROWS / 2 ? row - 6 : row, 0, i / STREET_ROWS),
             BlockData(ItemId::Furniture, uint8_t(i)).WithFace(KitloCore::Direction::South));
  }
  site.Done();
}

// How long the mesh of a section of the land takes that holds as much furniture as it may.
double MillisecondsOfFullSection() {
  std::vector<BlockData> blocks(4096);
  const auto models = MeshBuilder::AllFurniture();
  size_t vertices = 0;
  // Every fifth block is a piece of furniture, until their vertices reach 50000 or the section
  // ends. The sum is tested before a piece is added, so the last one may go beyond the limit.
  for (size_t i = 0; i < blocks.size() && vertices < 50000; i += 5) {
    blocks[i] = BlockData(ItemId::Furniture, uint8_t(i % MODELS));
    vertices += (*models)[i % MODELS]->Mesh.Positions.size();
  }
  Native::MeshBuffers mesh;
  MeshBuilder::CreateMesh(blocks, {16, 16, 16}, mesh, models.get());  // not timed: the first mesh allocates memory
  constexpr int ROUNDS = 20;
  return MillisecondsOf([&] {
           for (int i = 0; i < ROUNDS; ++i) MeshBuilder::CreateMesh(blocks, {16, 16, 16}, mesh, models.get());
         }) /
         ROUNDS;
}

// How long a world takes to read its furniture, before its first columns are drawn.
double MillisecondsOfEntering() {
  const double begin = Engine::Time::Real();
  FurnitureSerializer files(PathHelper::GetFurnitureSavePath(Locator().GameData()->WorldData.WorldId));
  // Owns what has been loaded until UpdateAllFurniture has returned, so nothing that the models
  // refer to goes away before.
  std::vector<std::unique_ptr<FurnitureInfo>> infos;
  std::vector<MeshBuilder::Furniture> models;
  for (const uint8_t id : files.LoadIds()) {
    const FurnitureInfo& info = *infos.emplace_back(files.LoadInfo(id));
    models.push_back(
        {.Id = id, .Blocks = info.BlockDatas, .Size = info.Dimensions, .Place = {.BoxSize = info.BoxSize}});
  }
  // Belongs to the measured time: entering means reading the files and also making the meshes.
  MeshBuilder::UpdateAllFurniture(models);
  return (Engine::Time::Real() - begin) * 1000;
}

Routine TimePage(ClientPlayerController& player, FrameTimes& times) {
  UIManager& screens = UIManager::Instance();
  screens.GetPanel(PanelType::InventoryPanel, true);  // creates the panel before the measurement begins
  co_await Engine::Seconds(1);
  // Drops the frames in which the panel was created. The one that shows it comes after this and is
  // counted.
  times.Clear();
  InventoryPanelOptions options;
  options.Player = &player;
  options.Furniture.OpenFurniturePanel = true;
  screens.Show(PanelType::InventoryPanel, std::move(options));
  const Engine::ObjectRef page = Engine::FindPart(screens.ActivePanel()->Root(), "FurniturePage");
  Engine::FindPart(page, "Items")->Find<Engine::RecyclingGrid>()->ScrollTo(MODELS - 1, 2000);
  for (int frame = 0; frame < 200; ++frame) co_await Engine::NextFrame();
  PrintBudget("the page of 256 models: longest frame", double(times.WholeFrame(1)), 8, "ms");
  screens.ReturnToMainPanel();
}

Routine TimePacks(FrameTimes& times) {
  constexpr int PACKS = 100;
  // One pack serves for all hundred entries: it is loaded and its picture composed once, then it
  // is saved again and again under a new token.
  const FurnitureBundlePtr pack = FurnitureBundleManager::LoadBundle("Rooms");
  pack->Texture = FurnitureBundleManager::ComposeTextures(pack->IconsBytes);
  for (int i = 0; i < PACKS; ++i) {
    pack->SetToken(KitloCore::Guid::NewGuid().ToString());
    FurnitureBundleManager::SaveBundle(*pack);
  }
  UIManager& screens = UIManager::Instance();
  screens.GetPanel(PanelType::FurnitureBannersPanel, true);  // creates the panel before the measurement begins
  co_await Engine::Seconds(1);
  // As in TimePage, creating the panel and saving the packs stay out of the figure, while opening
  // the list and scrolling it to the end count.
  times.Clear();
  FurnitureBannersPanel::Reopen(FurnitureBannersPanel::LocalCategory);
  for (int frame = 0; frame < 60; ++frame) co_await Engine::NextFrame();
  Engine::FindPart(screens.ActivePanel()->Root(), "Grid")->Find<Engine::RecyclingGrid>()->ScrollTo(PACKS - 1, 2000);
  for (int frame = 0; frame < 200; ++frame) co_await Engine::NextFrame();
  PrintBudget("the list of 100 packs: longest frame", double(times.WholeFrame(1)), 8, "ms");
  screens.ReturnToMainPanel();
}

Routine MeasureStreet(ClientPlayerController& player, FrameTimes& times, bool isDrawn) {
  const Vector3i at = player.CurrentPosWorld();
  PrintBudgetHead();
  co_await Engine::Seconds(2);
  // Taken before the models exist, so that the difference further down is what models and street
  // have added.
  const double before = UsedMegabytes();
  MakeModels();
  FurnishStreet({at.x, STREET_LEVEL, at.z + 4});
  player.PutLook(0, 12);
  co_await Engine::Seconds(3);
  if (!isDrawn) PrintBudget("memory", UsedMegabytes() - before, 60, "MB");
  times.Start();
  // The seconds in which the street is built must not show up among its frames.
  times.Clear();
  for (int frame = 0; frame < 400; ++frame) co_await Engine::NextFrame();
  PrintBudget("the street: a frame", double(times.WholeFrame(0.5f)), 2, "ms");
  PrintBudget("the street: longest frame", double(times.WholeFrame(1)), 8, "ms");
  PrintBudget("entering the world: added", MillisecondsOfEntering(), 50, "ms");
  PrintBudget("a full section is meshed", MillisecondsOfFullSection(), 1, "ms");
  // Setting and finishing are timed together, for a single block in front of the street.
  const double placing = MillisecondsOf([&] {
    Site site;
    site.Set({at.x, STREET_LEVEL, at.z + 3}, BlockData(ItemId::Furniture, 255));
    site.Done();
  });
  PrintBudget("a piece is set there", placing, 1, "ms");
  // From here on the frame times are cleared again, so the street's figures are already printed.
  Routine page = TimePage(player, times);
  co_await page;
  Routine packs = TimePacks(times);
  co_await packs;
}

}  // namespace

// Works on a copy of the command line: flat land is forced, because STREET_LEVEL is a fixed layer,
// while the time of day is only filled in if none was given.
int RunFurniture(const CommandLine& line) {
  CommandLine street = line;
  street.World.IsFlat = true;
  if (!street.World.Time) street.World.Time = 5000;
  const bool isDrawn = line.Application.Picture != Engine::ApplicationOptions::Output::None;
  return PlayWorld(
      street, [=](ClientPlayerController& player, FrameTimes& times) { return MeasureStreet(player, times, isDrawn); });
}

}  // namespace Qel::Quarvo
