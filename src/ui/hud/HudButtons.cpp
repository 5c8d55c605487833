/*
 * Decides from the game's data and the player which HUD buttons are seen, builds the options their
 * screens open with, and finds the key cap drawn on them. A table joins these: a row names a part
 * of the template, a screen and, as needed, a condition, an options maker and an action. The
 * conditions keep no state, so the HUD can ask again whenever something has changed.
 */
#include "ui/hud/HudButtons.h"

#include <utility>

#include "engine/base/Words.h"
#include "engine/input/Input.h"
#include "entities/effects/IEffectManager.h"
#include "input/body/PlayerMob.h"
#include "kitlo/Utils.h"
#include "kitlo/records/PlayerData.h"
#include "mechanics/quests/QuestsJournal.h"
#include "player/quadcopter/QuadCoptersManager.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/settings/IGameSettings.h"

namespace Qel::Quarvo {

namespace {

using Player = IClientPlayerController;

bool IsAlone(const GameData& game) { return game.WorldData.MultiplayerType == MultiplayerType::None; }

bool InSurvival(const GameData& game, Player&) { return IsAlone(game) && game.IsSurvival(); }
bool InCreative(const GameData& game, Player&) { return IsAlone(game) && game.IsCreative(); }
bool HasChat(const GameData& game, Player&) {
  return !IsAlone(game) && IServiceLocator::Instance->GameSettings()->ChatStatus();
}
bool IsNoRound(const GameData& game, Player&) {
  return !KitloCore::Utils::IsMinigameWorld(game.WorldData.MultiplayerType);
}
// The journal may be null and is tested before it is asked. A shared world has no quest button,
// even in survival play.
bool HasQuests(const GameData& game, Player& player) {
  const QuestsJournal* journal = player.QuestsJournal();
  return InSurvival(game, player) && !game.WorldData.SharedInfo.IsShared() && journal && journal->QuestsEnabled();
}
bool HasMap(const GameData& game, Player& player) {
  return IsNoRound(game, player) && !game.WorldData.SharedInfo.IsDownloaded &&
         player.PlayerData().DimensionType != DimensionType::Nether;
}
// A missing copter manager counts as the player's own view, so it does not hide the plans.
bool HasPlans(const GameData& game, Player& player) {
  const QuadCoptersManager* copters = IServiceLocator::Instance->QuadCoptersManager();
  return InCreative(game, player) && RulesOf(game).MayUseBlueprints && !(copters && copters->IsViewOnQuadCopter()) &&
         IServiceLocator::Instance->GameSettings()->GetPerformance() != DevicePerformance::ExtraLow;
}
bool HasEffects(const GameData&, Player& player) {
  const PlayerMob* body = player.PlayerMob();
  return body && body->Effects() && !body->Effects()->Potions().empty();
}

template <class T>
PanelParams OfPlayer(Player& player) {
  auto options = std::make_shared<T>();
  options->Player = &player;
  return options;
}
// A player without a body still gets options, with Effects as their constructor left it.
PanelParams Effects(Player& player) {
  auto options = std::make_shared<EffectsPanelOptions>();
  if (const PlayerMob* body = player.PlayerMob()) options->Effects = body->Effects();
  return options;
}
PanelParams Quests(Player& player) {
  auto options = std::make_shared<QuestJournalPanelOptions>();
  options->QuestsJournal = player.QuestsJournal();
  return options;
}

// A row may stop early: what it leaves out takes the defaults of HudButton, which are no
// condition, no options and no action. The table lasts for the whole run, so callers may keep
// references to its rows.
constexpr HudButton BUTTONS[] = {
    {"Menu", PanelType::GameMenuPanel, nullptr, nullptr, "Back"},
    {"Chat", PanelType::ChatPanel, HasChat, nullptr, "Chat"},
    {"Effects", PanelType::EffectsPanel, HasEffects, Effects},
    {"Quests", PanelType::QuestJournalPanel, HasQuests, Quests, "Journal"},
    {"Console", PanelType::ConsolePanel, InCreative},
    {"Blueprints", PanelType::BlueprintsBannersPanel, HasPlans, nullptr, "Blueprints"},
    {"ItemShop", PanelType::ItemShopSurvivalPanel, InSurvival, OfPlayer<ItemShopPanelOptions>},
    {"Map", PanelType::MinimapPanel, HasMap, OfPlayer<MinimapPanelOptions>, "Map"},
    {"Wiki", PanelType::WikiPanel, IsNoRound},
    {"Waypoints", PanelType::PositionMarkerManagerPanel, IsNoRound, OfPlayer<PositionMarkerManagerPanelOptions>},
};

}  // namespace

std::span<const HudButton> HudButtons() { return BUTTONS; }

// As it is printed on pads in every language.
static std::string PadCap(std::string_view button) {
  // A pad button named "Up" becomes "↑"; a name that is not listed, such as "A", is returned as it
  // is.
  constexpr std::pair<std::string_view, const char*> CROSS[] = {
      {"Up", "↑"}, {"Down", "↓"}, {"Left", "←"}, {"Right", "→"}};
  for (const auto& [name, arrow] : CROSS)
    if (name == button) return arrow;
  return std::string(button);
}

std::string KeyFor(std::string_view action) {
  namespace Input = Engine::Input;
  constexpr std::string_view PAD = "pad:";
  if (Input::ActiveDevice() == Engine::InputDevice::Touch) return {};
  const bool isPad = Input::ActiveDevice() == Engine::InputDevice::Pad;
  // No binding is looked up for the way to the menu; its caps are fixed.
  if (action == "Back") return isPad ? "Start" : "Esc";
  const std::string all = Input::Bindings(Input::Action(action));
  // The bindings come as words in one string, and the first word for the device in use wins: of "E
  // pad:Y" a keyboard passes "E" to KeyCap, while a pad passes "Y", without the prefix, to PadCap.
  for (const std::string_view key : Engine::Words(all))
    if (key.starts_with(PAD) == isPad) return isPad ? PadCap(key.substr(PAD.size())) : Input::KeyCap(key);
  return {};
}

}  // namespace Qel::Quarvo
