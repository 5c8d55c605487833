#include "services/coins/OnlineCoins.h"

#include <algorithm>
#include <cstdlib>

#include "blueprints/model/Blueprint.h"
#include "engine/base/Numbers.h"
#include "engine/frame/Application.h"
#include "engine/frame/Time.h"
#include "engine/platform/Preferences.h"
#include "entities/drops/ItemHelper.h"
#include "helpers/paths/PathHelper.h"
#include "items/ShopItems.h"
#include "mechanics/quests/QuestsJournal.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/INetRoot.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerController.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/ports/ISaveManager.h"
#include "shell/ports/ISoundManager.h"
#include "shell/ports/IUserData.h"
#include "shell/settings/PrefsManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

// Whether to keep a transaction that failed, because the service may still accept it later.
bool IsWorthKeeping(int64_t status) {
  return status == 401 || status == 403 || status == 500 || status == IRestApiClient::HttpErrorCode;
}

std::filesystem::path PurchasesPath() { return PathHelper::GetTransactionsPath().replace_filename("purchases.json"); }

}  // namespace

void OnlineCoins::CheckFiles() {
  [[maybe_unused]] const TransactionRepository transactions{PathHelper::GetTransactionsPath()};
  [[maybe_unused]] const PurchaseRepository purchases{PurchasesPath()};
}

OnlineCoins::OnlineCoins(IServiceLocator& container)
    : _container(container), _transactions(PathHelper::GetTransactionsPath()), _purchases(PurchasesPath()) {
  _phases.Add<&OnlineCoins::OnInjectedGame>(container.InjectedGame, this);
  CheckoutTransactions();
  StartAsking();
}

// Coins that the service has not confirmed yet are the player's already. If the service knows the transaction, it
// counts it only once.
OnlineCoins::~OnlineCoins() {
  _life.End();
  for (const Transaction& grant : _openGrants) SetCoins(Coins() + grant.Amount);
}

int32_t OnlineCoins::Coins() const { return PrefsManager::I().CoinsCount.Get(); }

void OnlineCoins::SetCoins(int32_t value) {
  OnCoinsCountChanged.Raise(Coins(), value);
  PrefsManager::I().CoinsCount.Set(value);
}

// --- Coins that the player is given

void OnlineCoins::GrantCoins(int32_t amount) {
  if (amount <= 0) return;
  // If the program is killed, the coins must not lie on the ground again, nor what was sold for them in the backpack.
  if (IWorld* world = _container.World()) world->SaveSoon();
  Engine::Preferences& store = Engine::Application::Current().Settings();
  if (!_container.NetRoot()->HasService()) {
    SetCoins(Coins() + amount);
    store.Flush();  // stores the coins before the world is saved without the items traded for them
    return;
  }
  store.Flush();  // preferences may record what earned these coins: they are stored first
  const Transaction grant{.Amount = amount};
  _openGrants.push_back(grant);
  _transactions.Put({grant, true});  // sent again if the program is killed before the answer
  CountIn(amount);
  auto close = [this, id = grant.TransactionId] {
    std::erase_if(_openGrants, [&](const Transaction& open) { return open.TransactionId == id; });
  };
  CreateTransaction(
      grant,
      [this, close, grant](const CoinsViewModel& now) {
        close();
        _transactions.Remove(grant.TransactionId);
        SyncCoinsAmount(now);
      },
      [this, close, grant](int64_t status) {
        close();
        SetCoins(Coins() + grant.Amount);
        IsWorthKeeping(status) ? _transactions.Put({grant, true}) : CountIn(-grant.Amount);
      });
}

void OnlineCoins::CreateTransaction(const Transaction& grant, std::function<void(const CoinsViewModel&)> done,
                                    RestDone failed) {
  const bool hasService = _container.NetRoot()->HasService();
  const bool isFirst = hasService && !_transactions.Get(grant.TransactionId);
  if (isFirst) _transactions.Put({grant});  // sent again if the program ends before the answer
  _container.RestApiClient()->RequestToAddCoins(
      {grant.TransactionId.ToString(), grant.Type, grant.Amount},
      [this, life = _life.Ref(), isFirst, id = grant.TransactionId, done = std::move(done)](int64_t,
                                                                                            const CoinsViewModel& now) {
        if (life.IsOver()) return;
        if (isFirst) _transactions.Remove(id);
        if (done) done(now);
      },
      [this, life = _life.Ref(), hasService, grant, failed = std::move(failed)](int64_t status, const ErrorViewModel&) {
        if (life.IsOver()) return;
        if (IsWorthKeeping(status)) {
          if (hasService) _transactions.Put({grant});
        } else {
          _transactions.Remove(grant.TransactionId);
        }
        if (failed) failed(status);
      });
}

void OnlineCoins::CheckoutTransactions() {
  if (!_container.NetRoot()->HasService()) return;
  const std::vector<TransactionRepository::Entry> all = _transactions.GetAll();
  for (const TransactionRepository::Entry& grant : all) {
    if (!grant.IsOpen && grant.Type != TransactionType::RequestCoinsForVideoAds) continue;
    ++_repeated;
    CreateTransaction(
        grant,
        [this, life = _life.Ref(), grant](const CoinsViewModel& now) {
          if (life.IsOver()) return;
          --_repeated;
          if (grant.IsOpen) _transactions.Remove(grant.TransactionId);
          SyncCoinsAmount(now);
        },
        [this, grant](int64_t status) {
          --_repeated;
          if (grant.IsOpen && IsWorthKeeping(status)) _transactions.Put(grant);
        });
  }
}

// --- Shopping

void OnlineCoins::BuyProduct(const ShopItem& offer, std::function<void()> done, RestFailure failed) {
  const StoredPurchase purchase{.Offer = offer,
                                .Balance = CoinsWithOpenGrants(),
                                .Begun = Engine::Time::UtcTicks(),
                                .WorldId = _container.GameData()->WorldData.WorldId,
                                .Account = _container.UserData()->PlayerPublicKey()};
  const KitloCore::Guid id = purchase.TransactionId;
  _underWay.push_back(id);
  _purchases.Put(purchase);
  _container.RestApiClient()->BuyItem(
      {offer.Id},
      [this, life = _life.Ref(), id, done = std::move(done)](int64_t, const CoinsViewModel& now) {
        if (life.IsOver()) return;
        std::erase(_underWay, id);
        SyncCoinsAmount(now);
        OnPaid(id);
        if (done) done();
      },
      [this, life = _life.Ref(), id, failed = std::move(failed)](int64_t status, const ErrorViewModel& error) {
        if (life.IsOver()) return;
        std::erase(_underWay, id);
        if (status < 500 || !_container.NetRoot()->HasService()) _purchases.Remove(id);
        StartAsking();
        if (failed) failed(status, error);
      });
}

void OnlineCoins::BuyInstantBuild(std::function<void(int32_t coins)> done, RestFailure failed) {
  const KitloCore::Guid id = KitloCore::Guid::NewGuid();
  _underWay.push_back(id);
  const auto paid = [this, life = _life.Ref(), id, done = std::move(done)](int64_t, const CoinsViewModel& now) {
    if (life.IsOver()) return;
    std::erase(_underWay, id);
    const int32_t before = Coins();
    CountIn(-Blueprint::InstantPlacePrice);
    SyncCoinsAmount(now);
    if (done) done(before - Coins());
    if (IWorld* world = _container.World()) world->SaveSoon();  // saves the building that was paid for
  };
  const auto refused = [this, life = _life.Ref(), id, failed = std::move(failed)](int64_t status,
                                                                                  const ErrorViewModel& error) {
    if (life.IsOver()) return;
    std::erase(_underWay, id);
    if (failed) failed(status, error);
  };
  _container.RestApiClient()->BuyInstantBuildBlueprint(
      paid, [this, life = _life.Ref(), paid, refused](int64_t status, const ErrorViewModel& error) {
        if (life.IsOver() || status < 500) return refused(status, error);
        // The service may have taken the price: the balance tells.
        const auto lost = [refused, status, error](int64_t, const ErrorViewModel&) { refused(status, error); };
        _container.RestApiClient()->RequestCoins(
            [this, life, paid, lost](int64_t answer, const CoinsViewModel& now) {
              if (life.IsOver()) return;
              const bool isPaid =
                  now.Coins >= 0 && WithOpenGrants(now.Coins) <= CoinsWithOpenGrants() - Blueprint::InstantPlacePrice;
              isPaid ? paid(answer, now) : lost(answer, {});
            },
            lost);
      });
}

bool OnlineCoins::CanBuyBlueprint(const std::string& id, int32_t price) const {
  return CanBuyProduct(price) || _doubtfulBlueprints.contains(id);
}

RestRequest OnlineCoins::BuyBlueprint(const std::string& id, int32_t price, std::function<void(int32_t coins)> done,
                                      RestFailure failed) {
  return _container.RestApiClient()->BuyBlueprint(
      {.Ids = {Engine::ReadNumber<int64_t>(id).value_or(0)}},
      [this, life = _life.Ref(), id, price, done = std::move(done)](int64_t, const CoinsViewModel& now) {
        if (life.IsOver()) return;
        _boughtBlueprints.insert(id);
        const int32_t before = Coins();
        CountIn(-price);
        SyncCoinsAmount(now);
        done(before - Coins());
      },
      [this, life = _life.Ref(), id, failed = std::move(failed)](int64_t status, const ErrorViewModel& error) {
        if (life.IsOver()) return;
        if (error.Errors.empty()) _doubtfulBlueprints.insert(id);
        if (error.Has(ErrorCode::AlreadyBought)) _boughtBlueprints.insert(id);
        failed(status, error);
      });
}

void OnlineCoins::OnPaid(const KitloCore::Guid& id) {
  StoredPurchase purchase = *_purchases.Get(id);
  purchase.IsPaid = true;
  _purchases.Put(purchase);
  CountIn(-purchase.Offer.Price);
  GivePaidProducts();
}

bool OnlineCoins::GiveProduct(const StoredPurchase& purchase) {
  IPlayerController* player = _container.Network()->PlayerManager().GetLocalPlayer();
  if (_worldId != purchase.WorldId || !player || !player->Backpack()) return false;
  if (const ItemPtr item = ItemSet::GetItemClone(purchase.Offer)) {
    _container.SoundsManager()->PlayItemPurchased();
    if (Helper::CanSwapCount(*item, *player->Backpack()) >= item->StackCount())
      player->Backpack()->Add(item, item->StackCount(), true);
    else if (_container.GameData()->IsSurvival())
      Helper::ThrowItem(*player, *item, _container);
    if (QuestsJournal* journal = player->QuestsJournal()) journal->ProcessBuy(KitloCore::ConditionType::BuyInShop);
  }
  return true;
}

// --- Purchases without an answer. The service may have taken the price: the next balance tells. The goods wait until
// the player enters the world for which he bought them.

void OnlineCoins::OnInjectedGame() {
  _given.clear();
  _worldEvents.Clear();
  _worldEvents.Add<&OnlineCoins::OnStopEvents>(_container.VantorEvents()->OnStopEvents, this);
  _worldEvents.Add<&OnlineCoins::OnRoundEnded>(_container.SaveManager()->RoundEnded, this);
  _worldEvents.Add<&OnlineCoins::OnWorldBuilded>(_container.World()->WorldBuilded, this);
}

void OnlineCoins::OnWorldBuilded() {  // from now on the player's backpack is saved
  _worldId = _container.GameData()->WorldData.WorldId;
  GivePaidProducts();
}

void OnlineCoins::GivePaidProducts() {
  const std::vector<StoredPurchase> all = _purchases.GetAll();
  for (const StoredPurchase& purchase : all)
    if (purchase.IsPaid && !_given.contains(purchase.TransactionId) && GiveProduct(purchase))
      _given[purchase.TransactionId] = _container.SaveManager()->NextRound();
}

// Forgets purchases whose goods were saved with the backpack. If the world is left without that save, the goods are
// given again.
void OnlineCoins::OnRoundEnded(int64_t round, bool isInPlace) {
  if (!isInPlace) return;
  std::erase_if(_given, [&](const auto& goods) {
    if (goods.second > round) return false;
    _purchases.Remove(goods.first);
    return true;
  });
}

// Adds other changes of the balance, so that they are not taken for the price of an open purchase.
void OnlineCoins::CountIn(int32_t change) {
  const std::vector<StoredPurchase> all = _purchases.GetAll();
  for (StoredPurchase purchase : all) {
    if (purchase.IsPaid) continue;
    purchase.Balance += change;
    _purchases.Put(purchase);
  }
}

void OnlineCoins::StartAsking() {
  if (!_asking.IsRunning() && _container.NetRoot()->HasService())
    _asking = Engine::Application::Current().Routines().Start(AskForBalance(), _life.Ref());
}

Engine::Routine OnlineCoins::AskForBalance() {
  constexpr float PERIOD = 15;  // s
  while (!DoubtfulPurchases().empty()) {
    // The balance tells only when it is known which transactions are in it.
    while (!_container.NetRoot()->HasInternetConnection() || _repeated > 0) co_await Engine::NextFrame();
    _container.RestApiClient()->RequestCoins(
        [this, life = _life.Ref()](int64_t, const CoinsViewModel& now) {
          if (life.IsOver() || now.Coins < 0) return;
          SyncCoinsAmount(now);
          SettlePurchases(now.Coins);
        },
        {});
    co_await Engine::RealSeconds(PERIOD);
  }
}

std::vector<KitloCore::Guid> OnlineCoins::DoubtfulPurchases() const {
  std::vector<KitloCore::Guid> ids;
  for (const StoredPurchase& purchase : _purchases.GetAll())
    if (!purchase.IsPaid && std::ranges::find(_underWay, purchase.TransactionId) == _underWay.end())
      ids.push_back(purchase.TransactionId);
  return ids;
}

// Adds to the balance of the service what it has not confirmed yet.
int32_t OnlineCoins::WithOpenGrants(int32_t balance) const {
  for (const StoredTransaction& grant : _transactions.GetAll())
    if (grant.IsOpen) balance += grant.Amount;
  return balance;
}
int32_t OnlineCoins::CoinsWithOpenGrants() const {  // adds this run's open grants; Coins() has those of earlier runs
  int32_t coins = Coins();
  for (const Transaction& grant : _openGrants) coins += grant.Amount;
  return coins;
}

void OnlineCoins::SettlePurchases(int32_t balance) {
  constexpr int64_t LATEST = 60 * 10'000'000LL;  // 100 ns: the service takes no price later than this after the start
  const std::string account = _container.UserData()->PlayerPublicKey();
  balance = WithOpenGrants(balance);
  for (const KitloCore::Guid& id : DoubtfulPurchases()) {
    const StoredPurchase& purchase = *_purchases.Get(id);
    const bool isTold = purchase.Account == account;  // the balance is that of the account that pays
    if (isTold && balance <= purchase.Balance - purchase.Offer.Price)
      OnPaid(id);
    else if (!isTold || std::abs(Engine::Time::UtcTicks() - purchase.Begun) > LATEST)  // or a clock was set back
      _purchases.Remove(id);
  }
}

}  // namespace Qel::Quarvo
