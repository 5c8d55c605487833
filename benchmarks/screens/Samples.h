// What each screen can look like: empty, full, and with the longest texts. `./bench screens` opens, draws and checks
// them all. Whoever makes a screen adds its samples to the file of its folder here.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "shell/ports/PanelType.h"

namespace Qel::Quarvo {

class IClientPlayerController;
class IServiceLocator;
class PlayerHUDPanel;
class UIManager;
struct ServiceTable;

struct Sample {
  enum class Place { Menu, World, MenuAgain };  // samples are shown in this order; the last with a saved world

  PanelType Screen;
  std::string Name;  // what it shows: "full"
  Place Where = Place::Menu;
  std::function<void(UIManager&, IServiceLocator&)> Show;  // opens it
  bool GoesByItself = false;                               // such a screen is opened anew for each picture
};

// A name too long for most places, as players write them.
inline const std::string LONG_NAME = "The Wonderful Underwater Kingdom of Wwwilhelmina";

IClientPlayerController* Player(IServiceLocator& services);  // in the world
void Touch();                                                // fingers are in use from now on

struct HudSettings {
  bool IsCreative = false, IsLeftHanded = false, HasChat = false;
  float Size = 75;  // of the controls, in percent
};
PlayerHUDPanel& OpenHud(UIManager& screens, IServiceLocator& services, const HudSettings& settings);  // anew

std::vector<Sample> BlueprintSamples();
std::vector<Sample> ChatSamples();
std::vector<Sample> DialogSamples();
std::vector<Sample> FurniturePackSamples();
std::vector<Sample> FurnitureSamples();
std::vector<Sample> HudSamples();
std::vector<Sample> InventorySamples();
std::vector<Sample> MenuSamples();
std::vector<Sample> ModerationSamples();
std::vector<Sample> OnlineSamples();
std::vector<Sample> PlanSamples();
std::vector<Sample> RoundsSamples();
std::vector<Sample> SessionSamples();
std::vector<Sample> SettingsSamples();
std::vector<Sample> TradeSamples();

std::vector<Sample> AllSamples();

ServiceTable SampleServices();  // with stand-ins for services that samples need

}  // namespace Qel::Quarvo
