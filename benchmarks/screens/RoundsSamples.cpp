/*
 * Lists the samples of the minigame panels and supplies what they need in place of a running game.
 * ShownRound plays the part of the multiplayer mode: it is lent to the network container while a
 * panel opens, then raises the events that fill the panel. ShownEditor takes the place of the
 * minigame editor service, and SampleServices puts it into the standard table. The other panels
 * get all they show through their options. Small functions build a Sample from a name and a few
 * numbers, and RoundsSamples calls them with the values that make each state.
 */
#include <array>

#include "app/ServiceLocator.h"
#include "app/ServiceTable.h"
#include "benchmarks/screens/Samples.h"
#include "kitlo/messages/WorldChangesRepository.h"
#include "kitlo/records/MinigameMap.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/Tiers.h"
#include "shell/localization/FillText.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IMultiplayerMode.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/ISetupMinigame.h"
#include "shell/records/RoundState.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {

namespace {

constexpr Sample::Place WORLD = Sample::Place::World;
const std::string LONG_NICKNAME = "Wilhelmina Wonderfulhouse";  // as long as they can be
// Eight names, one for each place in the room. Show and Results index this by player without a
// check, so no sample may ask for more than eight. The nickname is copied in, so it has to be
// defined above.
const std::array NAMES = {std::string("Amber"), LONG_NICKNAME,      std::string("Birch"), std::string("Cedar"),
                          std::string("Doe"),   std::string("Elm"), std::string("Fern"),  std::string("Gale")};

// A round without a server.
class ShownRound final : public IMultiplayerMode {
 public:
  void Init(IClientPlayerController&) override {}
  bool IsConnected() const override { return true; }
  const MultiplayerHostViewModel* ServerGameData() const override { return nullptr; }
  void SendDisconnectMessage() override {}
  void OnApplicationPause(bool) override {}
  void SendChatMessage(bool, int64_t, const std::string&) override {}
  KitloCore::WorldChangesRepository& WorldChangesRepository() override { return _changes; }
  bool IsDestroyableSacredObject(Vector3i, ItemId, uint8_t) const override { return false; }
  void Subscribe(const Chunk2i&) override {}
  bool IsAwaitingChanges(const Chunk2i&) const override { return false; }
  double GameStartedTime() const override { return 0; }
  const RoundState* Round() const override { return &_state; }

  // Opens a screen that follows this round.
  void Show(UIManager& screens, IServiceLocator& services, PanelType screen, PanelParams options, int players) {
    // The round stands in the container just while the screen opens, so the panel has to take hold
    // of it then. It is removed right after, and the events below are raised on this object
    // directly.
    services.Network()->SetMultiplayerManager(this);
    screens.Show(screen, std::move(options));
    services.Network()->SetMultiplayerManager(nullptr);
    // The events come after Show, when the panel is there to hear them. The numbers match RoomSize
    // and TeamsCount in _state.
    RoomInitialized.Raise(8, 4);
    std::unordered_map<int64_t, SpectatorData> others;
    // Ids start at 1 and index 0 is the player himself, so the others get ids from 2 up. Eight
    // players give ids 2 to 8 in teams 2, 3, 4, 1, 2, 3, 4; one player leaves the map empty.
    for (int i = 1; i < players; ++i)
      others[i + 1] = {.NickName = NAMES[size_t(i)], .Team = Team(i % 4 + 1), .Active = true};
    Reconnect.Raise(others);
    // The id is the PlayerId of _state, which makes this one the player whose screen is shown.
    PlayerConnected.Raise(1, NAMES[0], Team::Team_1);
    // The number of players also picks the condition: with two he is unhurt, with 20 of 20 health,
    // no armour and full oxygen. Any other number gives 7, 11 and 8 of 20.
    HealthChanged.Raise(players == 2 ? 20.0f : 7.0f, 20.0f);
    ArmorChanged.Raise(players == 2 ? 0 : 11, 20);
    OxygenChanged.Raise(players == 2 ? 20 : 8, 20);
  }

 private:
  RoundState _state{.PlayerId = 1, .RoomSize = 8, .TeamsCount = 4};
  KitloCore::WorldChangesRepository _changes;
};

ShownRound& Round() {
  // Static, because a panel may go on using the round after Show has returned. The Teams and Stats
  // samples share this one object, which is made at first use.
  static ShownRound round;
  return round;
}

// Its methods do nothing and editing is never active, so a sample changes nothing but the
// ActiveAction it inherits.
struct ShownEditor final : ISetupMinigame {
  explicit ShownEditor(IServiceLocator&) {}
  bool EditActive() const override { return false; }
  void Setup() override {}
  void Dispose() override {}
  void HandleBuild(Vector3i) override {}
  void HandleSelectedAction() override {}
  void UploadWorld() override {}
};

Sample Teams(const char* name, int players) {
  return {PanelType::TeamsPanel, name, WORLD, [players](UIManager& screens, IServiceLocator& services) {
            Round().Show(screens, services, PanelType::TeamsPanel, {}, players);
          }};
}

Sample Stats(const char* name, int players) {
  return {PanelType::MinigameStatsPanel, name, WORLD, [players](UIManager& screens, IServiceLocator& services) {
            MinigameStatsPanelOptions shown;
            // The options stay at their defaults and travel as a shared pointer; what differs
            // between the Stats samples comes from the events of the round.
            Round().Show(screens, services, PanelType::MinigameStatsPanel,
                         std::make_shared<MinigameStatsPanelOptions>(shown), players);
          }};
}

// The parameter own is the id of the player who looks at the results. It need not be among them:
// 99 matches nobody, which gives the sample without the player.
Sample Results(const char* name, int players, int64_t own) {
  return {PanelType::MinigameResultsPanel, name, WORLD, [players, own](UIManager& screens, IServiceLocator& services) {
            const ILocalizationController& texts = *services.LocalizationController();
            MinigameResultsPanelOptions results;
            // Set in each sample, the won one included.
            results.ReasonOfDefeat =
                FillText(texts.GetDescription(UIElement::BedWasDestroyedMessage), {ToTeamName(Team::Team_4, texts)});
            results.PlayerId = own;
            // The first half wins: of eight, ids 1 to 4, so own 6 has lost; of two, id 1. Rewards
            // fall from 100 to 30 over eight players and are 0 for two.
            for (int i = 0; i < players; ++i)
              results.PlayerResultDatas.push_back({.UserId = i + 1,
                                                   .Team = Team(i % 4 + 1),
                                                   .Reward = players > 2 ? 100 - 10 * i : 0,
                                                   .IsWinner = i < players / 2,
                                                   .NickName = NAMES[size_t(i)]});
            screens.Show(PanelType::MinigameResultsPanel, std::move(results));
          }};
}

Sample Death(const char* name, const std::string& killer, uint8_t wait) {
  // The name is captured as a copy, since the reference may be to a temporary that ends with the
  // call, as with the literal "".
  return {PanelType::MinigameResurrectPanel, name, WORLD, [killer, wait](UIManager& screens, IServiceLocator&) {
            MinigameResurrectPanelOptions death;
            death.HitterNickname = killer;
            // An empty killer means that the player did it himself. The cause stays Falling in
            // both cases.
            death.IsSelfInflictedDeath = killer.empty();
            death.CauseOfDeath = DamageType::Falling;
            death.ResurrectTimeout = wait;
            screens.Show(PanelType::MinigameResurrectPanel, std::move(death));
          }};
}

// The tier doubles as the stack count, and with MaxTier fixed at 3 a tier of 3 gives the sample at
// its best. A cost of 0 can be paid whatever the player carries, while 40 counts on him having
// less.
Sample Upgrade(const char* name, uint8_t tier, uint8_t cost) {
  return {PanelType::UpgradeDistributorPanel, name, WORLD, [tier, cost](UIManager& screens, IServiceLocator& services) {
            UpgradeDistributorPanelOptions options;
            options.Player = Player(services);
            options.DistributorData =
                std::make_shared<KitloCore::DistributorData>(KitloCore::DistributorData{.Tier = tier,
                                                                                        .MaxTier = 3,
                                                                                        .Item = ItemId::Iron_Ingot,
                                                                                        .StackCount = tier,
                                                                                        .DropInterval = 2,
                                                                                        .UpgradeCost = cost});
            screens.Show(PanelType::UpgradeDistributorPanel, std::move(options));
          }};
}

Sample Editor(const char* name, ISetupMinigame::ActionKind action) {
  return {PanelType::SetupMinigamePanel, name, WORLD, [action](UIManager& screens, IServiceLocator& services) {
            // Set before the panel opens, so that it finds the action in place. It stays set
            // afterwards, so each Editor sample has to set its own.
            services.SetupMinigameManager()->ActiveAction = action;
            screens.Show(PanelType::SetupMinigamePanel);
          }};
}

}  // namespace

ServiceTable SampleServices() {
  ServiceTable services = StandardServices();
  // The name and the member pointer must mean the same service. The rest of the table stays
  // standard.
  services.Replace("SetupMinigameManager", Service<ShownEditor>(&IServiceLocator::Services::SetupMinigameManager));
  return services;
}

std::vector<Sample> RoundsSamples() {
  return {Teams("nobody else", 1),
          Teams("two players", 2),
          Teams("eight players", 8),
          Stats("unhurt", 2),
          Stats("hurt, with armour, under water", 8),
          Results("two players, won", 2, 1),
          Results("eight players, lost", 8, 6),
          Results("without the player", 2, 99),
          Death("by a fall", "", 9),
          Death("by another, and may come back", LONG_NICKNAME, 0),
          Upgrade("affordable", 1, 0),
          Upgrade("too dear", 2, 40),
          Upgrade("at its best", 3, 0),
          Editor("blocks", ISetupMinigame::ActionKind::BlocksSetup),
          Editor("a distributor", ISetupMinigame::ActionKind::Distributor)};
}

}  // namespace Qel::Quarvo
