/*
 * Runs the client side of a round in which a team keeps coming back to life until its egg or bed
 * is broken. Connect sends the map's layout to the server; the room message that comes in fills
 * the tables of figures and offers, configures the creatures already there and puts up the signs.
 * Messages go through the base class first and then through the switch here. Health messages drive
 * death and resurrection, and a broken egg ends both for its team. The flags for the broken egg
 * and for the running death animation decide together which panel a dead player sees, and when.
 */
#include "network/rounds/EggWarsManager.h"

#include <algorithm>
#include <array>
#include <utility>

#include "engine/base/Maths.h"
#include "engine/frame/Time.h"
#include "entities/LivingCreature.h"
#include "entities/lifecycle/EntityIds.h"
#include "entities/species/village/StillHuman.h"
#include "entities/spectators/Spectator.h"
#include "helpers/values/Conversions.h"
#include "input/body/PlayerMob.h"
#include "items/Item.h"
#include "items/ItemSet.h"
#include "kitlo/messages/SetupMessages.h"
#include "kitlo/records/PlayerData.h"
#include "mechanics/fixtures/SignGO.h"
#include "player/stats/IArmor.h"
#include "player/stats/IPlayerStats.h"
#include "shell/GameData.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/Tiers.h"
#include "shell/localization/FillText.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/IUIManager.h"
#include "shell/records/ShopRecords.h"
#include "shell/settings/IGameSettings.h"

namespace Qel::Quarvo {

using KitloCore::DistributorData;
using KitloCore::MessageType;

EggWarsManager::EggWarsManager(IServiceLocator& container, std::unique_ptr<IMultiplayerClient> client)
    : MinigameManager(container, std::move(client)) {
  // Holds until HandleRoom gets a timeout from the server that is not zero.
  SilenceTimeout = 6;
}

EggWarsManager::~EggWarsManager() = default;

void EggWarsManager::Init(IClientPlayerController& player) {
  MinigameManager::Init(player);
  // Goes into this class's own _subscriptions, which Dispose clears apart from those of the base
  // class.
  _subscriptions.Add<&EggWarsManager::OnUpgradeInitialized>(player.UpgradeInitialized, this);
}

void EggWarsManager::Dispose() {
  // The base class ends Stay here, so callbacks of panels and camera flights that come later do
  // nothing. StopResurrection then marks an offer that is still open as cancelled, and the signs
  // are destroyed with their map entries.
  MinigameManager::Dispose();
  StopResurrection();
  _subscriptions.Clear();
  _eggSigns.clear();
  _distributors.clear();
  _products.clear();
  if (IAnalyticsReporter* reporter = Container.AnalyticsReporter()) {
    reporter->ResetWarsTradersUpgradeCounters();
    reporter->ResetWarsPotionsCounters();
  }
}

void EggWarsManager::Connect() {
  MinigameManager::Connect();
  const WorldData& world = Container.GameData()->WorldData;
  // The map on this device tells the server where figures, eggs and spawn points are.
  // MultiplayerType is virtual, so a bed round sends the same message with its own type.
  Send(KitloCore::InitEggWarsMessage{.Distributors = world.Distributors,
                                     .Eggs = world.TeamSacredObjectPoints,
                                     .TeamSpawnPoints = world.TeamSpawnPoints,
                                     .MultiplayerType = MultiplayerType()});
}

std::string EggWarsManager::GetDeathMessage(Team killers) const {
  const ILocalizationController& texts = *Container.LocalizationController();
  return FillText(texts.GetDescription(UIElement::EggWasDestroyedMessage), {ToTeamName(killers, texts)});
}

// Differs from the egg round in the text alone. ReasonOfDefeat reaches it through the virtual
// call.
std::string BedWarsManager::GetDeathMessage(Team killers) const {
  const ILocalizationController& texts = *Container.LocalizationController();
  return FillText(texts.GetDescription(UIElement::BedWasDestroyedMessage), {ToTeamName(killers, texts)});
}

void EggWarsManager::HandleReceivedMessage(std::span<const uint8_t> data) {
  // The base class must go first: it stores the new state and the results, which SendFinish reads
  // through Result, and it puts a returned inventory into the backpack before ScatterItems throws
  // it out.
  MinigameManager::HandleReceivedMessage(data);
  switch (MessageType(data[1])) {
    case MessageType::StartGame:
      // The check keeps a repeated start message from being reported as another round.
      if (IsLastGameStartMessageInitial()) SendStart();
      return;
    case MessageType::EndGame:
      StopResurrection();
      return SendFinish();
    case MessageType::UpdateInventory:
    case MessageType::ReceiveItem:  // he was killed while his link was lost
      // Things that reach a dead player are thrown out around him, as in Die, as long as his egg
      // is whole. Once it is broken they stay with him.
      return Player->Deceased() && !_eggIsBroken ? ScatterItems() : void();
    case MessageType::UpdateHealth:
      return HandleHealth(Read<KitloCore::UpdateHealthMessage>(data));
    case MessageType::UpgradeDistributor:
      return Upgrade(Read<KitloCore::UpgradeDistributorMessage>(data).Distributor);
    case MessageType::BrokenEgg:
      return HandleBrokenEgg(Read<KitloCore::BrokenEggMessage>(data));
    case MessageType::InitEggWars:
      return HandleRoom(Read<KitloCore::InitEggWarsMessage>(data));
    default:
      return;
  }
}

// --- Figures, shops and signs of the round

void EggWarsManager::HandleRoom(const KitloCore::InitEggWarsMessage& room) {
  // Zero leaves the present timeout as it is.
  if (room.ReconnectTimeoutInSec != 0) SilenceTimeout = room.ReconnectTimeoutInSec;
  // Has to be read before the loop below fills _distributors. Both tables are still empty when the
  // room is described for the first time; a later description finds them filled.
  const bool isFirst = _distributors.empty() && _products.empty();
  for (const DistributorData& distributor : room.Distributors)
    _distributors.insert_or_assign(distributor.Position, distributor);
  if (!isFirst) {
    // Offers, signs and the subscription exist by now. Running the rest again would list the goods
    // twice and configure new creatures twice, so Upgrade just hands the new values to the figures
    // in the world.
    for (const DistributorData& distributor : room.Distributors) Upgrade(distributor);
    return;
  }
  const WorldData& world = Container.GameData()->WorldData;
  const auto add = [&](Offers& offers, const KitloCore::MinigameShopItem& good, uint8_t decor) {
    // Goods that ItemSet does not have with this decor and potion level are left out of the shop.
    if (!ItemSet::HasItem(good.ItemId, decor, good.PotionLvl)) return;
    offers.push_back(std::make_shared<const ShopItem>(ShopItem{.ItemId = good.ItemId,
                                                               .DecorId = decor,
                                                               .PotionLvl = good.PotionLvl,
                                                               .Count = good.StackCount,
                                                               .Price = good.Price,
                                                               .CurrencyItemId = good.CurrencyItemId,
                                                               .CurrencyDecorId = good.CurrencyDecorId}));
  };
  for (const auto& [team, place] : world.TeamSpawnPoints) {
    Offers& offers = _products[team];
    // Two passes give the order in the shop: first the goods that look the same for all teams,
    // then those whose decor comes from the team's colour instead of from the message.
    for (const auto& good : room.Goods)
      if (!good.DecorDependsOnTeam) add(offers, good, good.DecorId);
    for (const auto& good : room.Goods)
      if (good.DecorDependsOnTeam) add(offers, good, ToDecorColor(team));
  }
  IEntityLifeCycleSystem& creatures = *Container.EntityLifeCycleSystem();
  // Creatures that are already there have missed the event, so they are configured by hand and
  // later ones through the subscription. Both need the tables filled above. The loop runs over a
  // copy, so it stays valid if the list of entities changes meanwhile.
  for (Entity* entity : std::vector(creatures.GetEntities())) OnEntityInited(*entity);
  _subscriptions.Add<&EggWarsManager::OnEntityInited>(creatures.EntityInited, this);
  for (const auto& [team, place] : world.TeamSacredObjectPoints) AddSign(team, place);
  _resurrectTimeout = room.ResurectTimeout;
  // Comes last, so that listeners find offers and signs in place. The base class keeps both
  // numbers in its state.
  RoomInitialized.Raise(room.RoomSize, room.TeamsCount);
}

// Adds a team's sign, which faces the team's spawn point.
void EggWarsManager::AddSign(Team team, Vector3i place) {
  const WorldData& world = Container.GameData()->WorldData;
  const auto spawn = world.TeamSpawnPoints.find(team);
  // Without a spawn point there is no direction to face, so such a team gets no sign.
  if (spawn == world.TeamSpawnPoints.end() || !Container.WorldObjects()) return;
  const Vector3i way = spawn->second - place;
  // Takes the longer horizontal axis, so that the sign stands square to the blocks. With the spawn
  // at (10, 5, 3) and the egg at (0, 5, 0) the way is (10, 0, 3) and front is (1, 0, 0). Equal
  // lengths go to the z axis.
  const Engine::Vec3 front = std::abs(way.x) > std::abs(way.z) ? Engine::Vec3(way.x > 0 ? 1 : -1, 0, 0)
                                                               : Engine::Vec3(0, 0, way.z < 0 ? -1 : 1);
  auto sign = std::make_unique<SignGO>(Container, DimensionType::Upper, ToV3(place + Vector3i::Up),
                                       Engine::LookRotation(-front));
  sign->SetText("(" + ToEggColor(team, *Container.LocalizationController()) + ")");
  // Destroys an earlier sign of the same team, if there is one. HandleBrokenEgg removes the sign
  // by this key.
  _eggSigns[team] = std::move(sign);
}

void EggWarsManager::OnEntityInited(Entity& entity) {
  // Runs for new creatures, for those found by HandleRoom and again after an upgrade. Figures and
  // shopkeepers are told apart by their controller and matched with the tables by the block they
  // stand in, so one that stands elsewhere gets no figure settings from here.
  auto* creature = dynamic_cast<LivingCreature*>(&entity);
  if (!creature) return;
  if (auto* distributor = dynamic_cast<Distributor*>(creature->Controller())) {
    if (const auto known = _distributors.find(entity.VoxelPosition()); known != _distributors.end())
      distributor->SetConfiguration(known->second);
  } else if (auto* keeper = dynamic_cast<Shopkeeper*>(creature->Controller())) {
    const auto& traders = Container.GameData()->WorldData.Traders;
    const auto trader = std::ranges::find(traders, entity.VoxelPosition(), &KitloCore::TraderData::Position);
    // A keeper who is not among the map's traders is looked up under Team::None. That has offers
    // only if the map gives it a spawn point; otherwise he is left as he is.
    const auto offers = _products.find(trader == traders.end() ? Team::None : trader->Team);
    if (offers != _products.end()) keeper->SetConfiguration(offers->second);
  }
}

void EggWarsManager::OnUpgradeInitialized(const DistributorData& distributor) {
  // Changes nothing in _distributors: that follows when an UpgradeDistributor message arrives and
  // goes to Upgrade.
  Send(KitloCore::UpgradeDistributorMessage{.UserId = HelloData.UserId, .Distributor = distributor});
  const std::string team = NameOfOwnTeam();
  if (IAnalyticsReporter* reporter = Container.AnalyticsReporter())
    reporter->SendWarsTraderUpgrade(UsersInTeam(), team, distributor.Item, distributor.Tier, distributor.UpgradeCost,
                                    MultiplayerType());
}

void EggWarsManager::Upgrade(const DistributorData& distributor) {
  const auto known = _distributors.find(distributor.Position);
  if (known == _distributors.end()) return;
  // Position and item stay, since an upgrade changes how much and how often a figure gives, not
  // what. Unknown positions have been turned away above, so this cannot add a figure.
  known->second.Tier = distributor.Tier;
  known->second.StackCount = distributor.StackCount;
  known->second.DropInterval = distributor.DropInterval;
  known->second.UpgradeCost = distributor.UpgradeCost;
  // The creature at that place gets its settings again in the same way as a new one. The copy
  // guards against changes to the list during the loop.
  for (Entity* entity : std::vector(Container.EntityLifeCycleSystem()->GetEntities()))
    if (entity->VoxelPosition() == distributor.Position) OnEntityInited(*entity);
}

// --- Death and resurrection

void EggWarsManager::HandleHealth(const KitloCore::UpdateHealthMessage& health) {
  // The return of a dead player is recognised by full health: 20 of 20 brings him back, while 5 of
  // 20 changes nothing here.
  const bool isFull = health.Health == health.MaxHealth;
  if (!IsOwn(health.UserId)) {
    Spectator* other = FindSpectator(health.UserId);
    if (other && health.Health <= 0) other->Die(false);
    if (other && isFull) other->Resurrect();
  } else if (health.Health <= 0) {
    // A repeated message about a dead player must not run Die again, which would empty the
    // backpack once more and start another flight. It shows the offer or the death panel again
    // instead.
    Player->Deceased() ? OfferResurrection() : Die();
  } else if (isFull && Player->Deceased() && !_eggIsBroken) {
    // First moved, then alive, then announced: UpdatePlayerData must not run while he still lies
    // where he died.
    TeleportPlayerToStartingPoint();
    Player->SetDeceased(false);
    UpdatePlayerData(true);  // the others hide him until they hear where he stands
    Player->EnterMinigameAfterDeathMode(false);
    Player->PlayerStats()->SetOxygen(Round()->MaxOxygen);  // he may have drowned
    // Cancels the offer of this death, whose panel may still be open.
    StopResurrection();
  }
}

void EggWarsManager::Die() {
  // Read at once, because steps further down move the player.
  const bool isAboveChasm = IsAboveChasm();
  // Must come before the items are scattered or cleared, or those in an open grid would be left
  // over.
  if (Container.UIManager()) Container.UIManager()->TakeAway();  // empties crafting grids into the backpack
  isAboveChasm ? ScatterItems() : ClearInventory();
  const auto hitter = NicknamesOfPlayers.find(LastHitterId);
  Player->SetDeceased(true);
  // A new object for this death. The listeners of ResurrectRequest get the same shared object, so
  // StopResurrection can still cancel it by a flag.
  _resurrectPanelOptions = std::make_shared<MinigameResurrectPanelOptions>();
  _resurrectPanelOptions->CauseOfDeath = Player->LastDamageType();
  _resurrectPanelOptions->HitterNickname = hitter == NicknamesOfPlayers.end() ? "" : hitter->second;
  // An id of zero names no player, so that counts as his own doing, too.
  _resurrectPanelOptions->IsSelfInflictedDeath = IsOwn(LastHitterId) || LastHitterId == 0;
  _resurrectPanelOptions->DeathTime = Engine::Time::Real();
  _resurrectPanelOptions->ResurrectTimeout = _resurrectTimeout;
  // The panel may outlive this manager, so the callback asks its own copy of the Stay reference
  // before it touches this.
  _resurrectPanelOptions->ResurrectActivated = [this, stay = Stay.Ref()] {
    if (!stay.IsOver()) Send(KitloCore::ResurrectMessage{.UserId = HelloData.UserId});
  };
  if (!isAboveChasm) {
    TeleportPlayerToStartingPoint();  // he fell out of the map: the camera would see nothing there
    return OfferResurrection();
  }
  // While this is set, OfferResurrection and HandleBrokenEgg open no panel over the flight. The
  // callback clears it and shows what fits by then: nothing if he is alive again, the death panel
  // if the egg broke meanwhile.
  _deathAnimationIsPlaying = true;
  FlyAroundTheDead([this] {
    _deathAnimationIsPlaying = false;
    if (Player->Deceased()) OfferResurrection();
  });
}

// Chooses by the present state, so that callers need not: the death panel after a broken egg, if
// the round is still running, otherwise the offer of the last death, unless it has been cancelled.
void EggWarsManager::OfferResurrection() {
  if (_deathAnimationIsPlaying) return;
  if (_eggIsBroken) {
    if (IsMinigameInProgress()) ShowDeathPanel(_eggDestroyer);
  } else if (_resurrectPanelOptions) {
    RaiseResurrectRequest(_resurrectPanelOptions);
  }
}

void EggWarsManager::StopResurrection() {
  // The flag reaches whoever holds the same object. Dropping the pointer alone would leave their
  // offer standing.
  if (_resurrectPanelOptions) _resurrectPanelOptions->ShouldBeCanceled = true;
  _resurrectPanelOptions.reset();
}

void EggWarsManager::ScatterItems() {
  IArmor& armor = *Player->PlayerMob()->Armor();
  // Walks over a copy of the armour list, since Disarm changes the slots. Armour comes off before
  // the backpack is thrown out, so that it goes along.
  for (const ItemPtr& piece : std::array(armor.ArmorItems())) armor.Disarm(piece, false, false);
  Player->ThrowItemsFromInventory();
}

// --- Eggs and beds of the teams

bool EggWarsManager::IsDestroyableSacredObject(Vector3i position, ItemId itemId, uint8_t decorId) const {
  // The own egg does not count, and the decor must be the colour of the team whose place it is, so
  // other furniture there is not taken for an egg. MinigameManager::OnItemDropped asks this, too,
  // to keep a broken egg from being announced as an item.
  return itemId == ItemId::Furniture && IsMinigameInProgress() &&
         std::ranges::any_of(Container.GameData()->WorldData.TeamSacredObjectPoints, [&](const auto& object) {
           return object.second == position && object.first != HelloData.Team && decorId == ToDecorColor(object.first);
         });
}

void EggWarsManager::HandleBrokenEgg(const KitloCore::BrokenEggMessage& broken) {
  _eggSigns.erase(broken.LosingTeam);
  if (broken.LosingTeam == HelloData.Team) {
    // exchange gives the former value: false at the first message, so isNews is true, and true at
    // a repeat, which then opens no second panel.
    const bool isNews = !std::exchange(_eggIsBroken, true);  // whoever was away hears it again
    _eggDestroyer = broken.KillingTeam;
    EggBroken.Raise();
    // The player is out at once, whatever his health is.
    Player->SetDeceased(true);
    RaiseSpectatorStateChanged(HelloData.UserId, false);
    StopResurrection();
    ShowStats(MinigameStatsState::Empty);
    // During the flight around his body the panel waits: the callback in Die calls
    // OfferResurrection, which then finds the egg broken.
    if (isNews && !_deathAnimationIsPlaying) ShowDeathPanel(broken.KillingTeam);
  }
  for (Spectator* other : AllSpectators()) {
    if (other->Team() != broken.LosingTeam) continue;
    // Taken before the body is disposed of, since other must not be read afterwards. The loop runs
    // for the own team's members as well.
    const int64_t user = other->UserId;
    Container.EntityLifeCycleSystem()->DisposeEntity(other->Chunk(), *other);
    RaiseSpectatorStateChanged(user, false);
  }
}

// --- Ticks

// A player who does not move for a long time is brought back to his spawn point.
void EggWarsManager::OnTick(int64_t tick) {
  MinigameManager::OnTick(tick);
  // With the last position sent at 100 s he is brought back later than 220 s, not at 220 s
  // exactly. Zero is left out as a time. Whoever is on the spawn point already stays, which also
  // keeps the notice from coming again at the next tick.
  if (IsMinigameInProgress() && !Player->Deceased() && LastPositionSent != 0 &&
      Engine::Time::Real() - LastPositionSent > INACTIVITY_TELEPORT_TIMEOUT &&
      Player->CurrentPosWorld() != TeamSpawnPoint) {
    TeleportPlayerToStartingPoint();
    if (Container.UIManager()) Container.UIManager()->ShowNotice(UIElement::StoodStillTooLong);
    // He may look away, and the notice is gone when he comes back. The line stays.
    if (const ILocalizationController* texts = Container.LocalizationController())
      GuideLine.Raise(texts->GetDescription(UIElement::StoodStillTooLong));
  }
}

// --- Analytics

void EggWarsManager::OnItemUsed(const ItemPtr& item) {
  // The base class counts the use and asks for the healing; what follows reports potions and
  // nothing else.
  MinigameManager::OnItemUsed(item);
  IAnalyticsReporter* reporter = Container.AnalyticsReporter();
  if (reporter && item->ItemId == ItemId::Potion) reporter->SendWarsPotionUsed(*item, MultiplayerType());
}

void EggWarsManager::OnReconnectCancel() {
  // Reported before the base class asks to leave the world.
  if (IAnalyticsReporter* reporter = Container.AnalyticsReporter())
    reporter->SendWarsQuit(Analytics::WarsQuitStatus::ByDisconect, SecondsPlayed(), MultiplayerType());
  MinigameManager::OnReconnectCancel();
}

void EggWarsManager::SendStart() const {
  const IGameSettings& settings = *Container.GameSettings();
  const std::string team = NameOfOwnTeam();
  // AllSpectators does not hold the player himself, hence the one added: with seven others
  // UsersStart is 8.
  if (IAnalyticsReporter* reporter = Container.AnalyticsReporter())
    reporter->SendWarsStart({.UsersStart = int(AllSpectators().size()) + 1,
                             .TeamName = team,
                             .SkinId = settings.GetSavedSkinIdForCurGender(),
                             .IsSkinGirl = settings.Gender() == 0,
                             .WaitTime = SecondsWaited(),
                             .UsersInTeam = UsersInTeam()},
                            MultiplayerType());
}

void EggWarsManager::SendFinish() const {
  const std::optional<MinigameResult> result = Result();
  IAnalyticsReporter* reporter = Container.AnalyticsReporter();
  // Without an entry for the player in the server's results there is no result, and nothing is
  // reported.
  if (!result || !reporter) return;
  const auto count = [this](ItemId id) {
    // find is used because the [] operator would add an entry, which a const method cannot do.
    const auto found = ItemsPickedUp.find(id);
    return found == ItemsPickedUp.end() ? 0 : found->second;
  };
  const std::string team = NameOfOwnTeam();
  reporter->SendWarsFinish({.Result = NameOf(*result),
                            .TimeSpent = SecondsPlayed(),
                            .IronCollected = count(ItemId::Iron_Ingot),
                            .GoldCollected = count(ItemId::Gold_Ingot),
                            .DiamondCollected = count(ItemId::Diamond),
                            .UsersInTeam = UsersInTeam(),
                            .TeamName = team},
                           MultiplayerType());
}

}  // namespace Qel::Quarvo
