/*
 * Runs a trader from the moment he is set up to each finished trade. Open draws the bargains and
 * restores his saved progress, the usable action opens the panel, and Trade takes the price, hands
 * over the goods and then lets luck raise his tier, free blocked bargains or block this one. Tier
 * and reputation live in the creature's AdditionalData, words 0 and 1. The bargains belong to the
 * configuration, so traders with the same configuration share the drawn goods, while blocked and
 * finished ones are kept by each trader.
 */
#include "entities/trade/Trader.h"

#include <algorithm>

#include "blueprints/camera/IBlueprintCameraController.h"
#include "core/RandomManager.h"
#include "entities/LivingCreature.h"
#include "entities/drops/ItemHelper.h"
#include "entities/species/Habits.h"
#include "entities/views/BodyTextures.h"
#include "entities/views/EntityGo.h"
#include "input/body/PlayerMob.h"
#include "mechanics/quests/QuestsJournal.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/UIElement.h"
#include "shell/ports/CoinsController.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerController.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/ports/IUIManager.h"
#include "shell/records/EntityData.h"

namespace Qel::Quarvo {

namespace {

// Both ends count, so 21 of 100 draws are lucky.
constexpr int LUCK = 20;  // of 0..99: up to this one a trade is a lucky one

// A given name or an enchantment makes no difference to what is paid with.
bool IsSameGoods(const Item& a, const Item& b) { return a.ItemId == b.ItemId && a.DecorId == b.DecorId; }

// Goes through the slots until the price is met: for 10, a slot of 6 is emptied and 4 come from
// the next match. CanPay must have agreed before, as a shortage is not reported here.
void Take(KitloCore::ItemsHolder<Item>& backpack, const Item& price) {
  int left = price.StackCount();
  for (int slot = 0; slot < backpack.Size() && left > 0; ++slot)
    if (const ItemPtr item = backpack.GetByIndex(slot); item && IsSameGoods(*item, price))
      left -= backpack.RemoveByIndex(slot, left, false);
}

// Draws the goods of a bargain anew. Who sells what he also buys never pays more for it than he asks.
void Draw(const std::vector<Bargain>& all, Bargain& bargain) {
  // Both stacks are changed in place below, and each bargain needs at least one price for front()
  // to be valid.
  bargain.Generate();
  Item &given = *bargain.GeneratedContribute().front(), &taken = *bargain.GeneratedObtain();
  for (const Bargain& other : all) {
    // A bargain not drawn yet is passed over; when its turn comes in Open, it is compared with
    // this one.
    if (!other.GeneratedObtain() || !IsSameGoods(*other.GeneratedObtain(), given)) continue;
    const Item& price = *other.GeneratedContribute().front();
    if (!IsSameGoods(price, taken)) continue;
    // If he would pay 5 emeralds for goods that he sells for 3, he pays 3. The other way round, if
    // he asks 2 emeralds for goods that he buys for 4, he asks 4.
    if (taken.ItemId == ItemId::Emerald)
      taken.SetStackCount(std::min(taken.StackCount(), price.StackCount()));
    else
      given.SetStackCount(std::max(given.StackCount(), other.GeneratedObtain()->StackCount()));
  }
}

}  // namespace

void Human::OnHit(float damage, DamageType type, Engine::Vec3 direction, Entity* attacker) {
  if (type != DamageType::Falling) StartPanic(direction);
  CreatureBrains::OnHit(damage, type, direction, attacker);
}

// --- His life

void Trader::Init(Chunk* chunk, const EntityData& data, bool loaded) {
  // Comes before the base's Init, so that this already finds his id, tier and reputation set.
  Open(TraderSet::GetTraderConfiguration(data.Id), data);
  Human::Init(chunk, data, loaded);
}

void Trader::Open(const TraderConfiguration& configuration, const EntityData& data) {
  SetIsTrading(false);
  for (Bargain& bargain : *configuration.Bargains) Draw(*configuration.Bargains, bargain);
  // The draw above also changed the goods of whoever is being served with the same bargains, so
  // his listeners must hear of it.
  if (_served && _served->_bargains == configuration.Bargains)
    for (const Bargain& bargain : *configuration.Bargains) _served->TradeRefreshed.Raise(bargain.Id);

  Habits::FillWords(*Creature(), {configuration.Tier, configuration.Reputation});
  // A copy, because the configuration is shared and his own progress must not get into it.
  TraderConfiguration own = configuration;
  const int tier = TraderTier();
  // A saved tier counts only above the configured one and up to the maximum. With 1 configured and
  // a maximum of 5, a saved 3 is kept, but a saved 7 falls back to 1.
  if (tier > own.Tier && tier <= own.MaxTraderTier) own.Tier = tier;
  own.Reputation = Reputation();
  BlockedBargains = data.BlockedBargains;
  FinishedBargains = data.FinishedBargains;
  Backpack.Clear(false);
  SetTraderConfiguration(own);
}

void Trader::InitView() {
  Human::InitView();
  if (EntityGo* view = Creature()->View()) SetTraderTexture(Creature()->Id(), IsAdult(), *view);
}

void Trader::Dispose() {
  SetIsTrading(false);
  Human::Dispose();
}

// Writes words 0 and 1 directly, so AdditionalData must already have both; Open sees to that with
// FillWords.
void Trader::SetTraderConfiguration(const TraderConfiguration& configuration) {
  Creature()->SetId(configuration.TraderId);
  Creature()->AdditionalData[0] = configuration.Tier;
  Creature()->AdditionalData[1] = configuration.Reputation;
  _bargains = configuration.Bargains;
  _maxTraderTier = configuration.MaxTraderTier;
}

// One trader is served at a time. Passing false clears _served only if it is this one, so
// disposing of or opening another trader does not end a running trade.
void Trader::SetIsTrading(bool value) {
  if (value)
    _served = this;
  else if (IsTrading())
    _served = nullptr;
}

int Trader::TraderTier() const { return Creature()->AdditionalData[0]; }
int Trader::Reputation() const { return Creature()->AdditionalData[1]; }
bool Trader::CanBlockTrades() const { return Creature()->Id() != EntityId::EventTrader; }

bool Trader::ProduceImpact(float damage, Engine::Vec3 direction, const ItemPtr& item, DamageType type, Entity* who) {
  // Health is compared before and after, since the return value does not tell whether he was hurt.
  // A player's hit costs a point of reputation even if no health is lost.
  const float before = Creature()->CurHealth();
  const bool isPotion = Human::ProduceImpact(damage, direction, item, type, who);
  if (dynamic_cast<PlayerMob*>(who)) --Creature()->AdditionalData[1];
  if (Creature()->CurHealth() < before) Damaged.Raise();
  return isPotion;
}

void Trader::OnVoxelPositionChanged(Vector3i pos) {
  Human::OnVoxelPositionChanged(pos);
  VoxelPositionChanged.Raise(pos);
}

// --- His screen

bool Trader::IsFreeFor(const IPlayerController& player) const {
  const IBlueprintCameraController* camera = _container.BlueprintCamera();
  return !(camera && camera->Enabled()) && !IsDead() && IsAdult() && !IsTrading() && !player.IsTrading();
}

UIElement Trader::GetUsableActionCore(const ItemPtr&, IPlayerController* player) {
  if (!player || !IsFreeFor(*player) || !RulesOf(_container).CreaturesServe) return UIElement::None;
  const bool isNear = Engine::SquaredLength(player->TrPosition() - Position()) <= SquareDistanceForButtonAppearance;
  return isNear ? UIElement::UseMobTrade : UIElement::None;
}

void Trader::DoUsableActionCore(const ItemPtr& item, IPlayerController* player) {
  // Asks again, because he may have died, moved away or begun another trade since the button
  // appeared.
  if (GetUsableActionCore(item, player) != UIElement::UseMobTrade || !_container.UIManager()) return;
  TradePanelOptions options;
  options.PlayerController = _container.Network()->PlayerManager().GetLocalPlayer();
  // The panel gets a handle and not a pointer, as he may be gone while it is open.
  options.Trader = HandleOf(*Creature());
  _container.UIManager()->Show(PanelType::TradePanel, std::move(options));
}

// --- Bargains

Bargain* Trader::Find(int id) const {
  if (!_bargains) return nullptr;
  const auto found = std::ranges::find(*_bargains, id, &Bargain::Id);
  return found == _bargains->end() ? nullptr : &*found;
}

const Bargain* Trader::GetBargain(int id) const { return Find(id); }

// The pointers lead into the shared list: a later draw changes what they show.
std::vector<const Bargain*> Trader::GetBargains() const {
  std::vector<const Bargain*> offered;
  if (!_bargains) return offered;
  for (const Bargain& bargain : *_bargains)
    if (bargain.Tier <= TraderTier() && std::ranges::count(BlockedBargains, bargain.Id) == 0)
      offered.push_back(&bargain);
  return offered;
}

bool Trader::CanPay(const Bargain& bargain, const KitloCore::ItemsHolder<Item>& backpack) const {
  return std::ranges::all_of(bargain.GeneratedContribute(), [&](const ItemPtr& price) {
    // Counts over all slots, so a price of 10 is met by stacks of 6 and 4.
    return backpack.GetItemsCount([&](const Item& item) { return IsSameGoods(item, *price); }) >= price->StackCount();
  });
}

// Everything that can refuse the trade comes before the first change, so a refused one costs
// nothing. Afterwards the order matters: the trade is counted before TryBlock reads the count, and
// reported before a new draw replaces the goods.
bool Trader::Trade(IPlayerController& player, int id) {
  Bargain* bargain = Find(id);
  KitloCore::ItemsHolder<Item>* backpack = player.Backpack();
  if (!bargain || !backpack) return false;
  if (!CanPay(*bargain, *backpack)) {
    if (_container.UIManager())
      _container.UIManager()->Show(
          PanelType::AlertPanel,
          AlertPanelOptions(_container.LocalizationController()->GetDescription(UIElement::TradeNotEnough)));
    return false;
  }
  ++Creature()->AdditionalData[1];
  for (const ItemPtr& price : bargain->GeneratedContribute()) Take(*backpack, *price);
  // A clone, because the generated item stays behind as the template for the next trade.
  HandOver(bargain->GeneratedObtain()->Clone(), player);
  if (QuestsJournal* journal = player.QuestsJournal()) journal->ProcessBuy(KitloCore::ConditionType::BuyInVillage);
  // Counts are kept under a uint8_t, so bargain ids must stay within 0 to 255.
  ++FinishedBargains[uint8_t(id)];
  const int luck = Core::RandomManager::Next(0, 100);
  TryLearn(luck);
  Report(*bargain);
  // A blocked bargain was already redrawn in TryBlock. One that goes on is redrawn only if its
  // goods are enchanted, so that the next buyer finds another enchantment; the others keep their
  // price.
  if (!TryBlock(*bargain, luck) && !bargain->GeneratedObtain()->ItemProperties.Enchantment.Enchantments.empty()) {
    Draw(*_bargains, *bargain);
    TradeRefreshed.Raise(id);
  }
  Creature()->RaiseAdditionalDataChanged();
  return true;
}

// If the whole stack does not fit, all of it is thrown and nothing is added, so it is never split.
// Coins go to the purse only if there is a controller for them, otherwise they are treated like
// other goods.
void Trader::HandOver(const ItemPtr& goods, IPlayerController& player) {
  CoinsController* coins = _container.CoinsController();
  if (goods->ItemId == ItemId::Coin && coins)
    coins->GrantCoins(goods->StackCount());
  else if (player.Backpack()->CanHoldCount(*goods) < goods->StackCount())
    Helper::ThrowItem(player, *goods, _container);
  else
    player.Backpack()->Add(goods, goods->StackCount(), false);
}

void Trader::TryLearn(int luck) {
  if (luck > LUCK) return;
  if (TraderTier() < _maxTraderTier) {
    ++Creature()->AdditionalData[0];
    TraderTierIncreased.Raise();
  }
  // The list is emptied before the first event, so a listener that calls GetBargains already sees
  // them offered again. This happens at the highest tier too.
  for (const uint8_t id : std::exchange(BlockedBargains, {})) BargainStateChanged.Raise(id, true);
}

bool Trader::TryBlock(Bargain& bargain, int luck) {
  if (!CanBlockTrades()) return false;
  const auto id = uint8_t(bargain.Id);
  const int count = FinishedBargains[id];
  // Blocks after a lucky trade once the count is above MinTradesToBlock, and without luck once it
  // reaches MaxTradesToBlock. The count already includes the present trade.
  if (!(luck <= LUCK && count > MinTradesToBlock) && count < MaxTradesToBlock) return false;
  Draw(*_bargains, bargain);
  BlockedBargains.push_back(id);
  // The count starts again from zero once a lucky trade frees the bargain.
  FinishedBargains.erase(id);
  BargainStateChanged.Raise(id, false);
  return true;
}

void Trader::Report(const Bargain& bargain) const {
  IAnalyticsReporter* statistic = _container.AnalyticsReporter();
  if (!statistic) return;
  const Item& goods = *bargain.GeneratedObtain();
  const bool isSelling = goods.ItemId == ItemId::Emerald;  // the player sells
  // Counts the offers on the same side as this one: those that pay emeralds if the player sells,
  // the rest if he buys.
  const auto available = int(std::ranges::count_if(GetBargains(), [&](const Bargain* offered) {
    return (offered->GeneratedObtain()->ItemId == ItemId::Emerald) == isSelling;
  }));
  std::vector<const Item*> given;
  for (const ItemPtr& price : bargain.GeneratedContribute()) given.push_back(price.get());
  const auto event = std::ranges::find(given, ItemId::EventItem, &Item::ItemId);
  // Selling is tested first, so event items given for emeralds are reported as a sale and not as
  // spent.
  if (isSelling && !given.empty())
    statistic->SendTradeSell(Creature()->Id(), *given.front(), goods, available);
  else if (event != given.end())
    statistic->SendEventItemSpent((*event)->StackCount(), goods);
  else
    statistic->SendTradeBuy(Creature()->Id(), given, goods, available);
}

}  // namespace Qel::Quarvo
