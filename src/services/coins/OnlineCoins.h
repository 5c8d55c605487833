// The player's coins; see CoinsController. Without a service nothing can be bought, and coins are only counted here.
#pragma once

#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "core/signals/Subscriptions.h"
#include "engine/frame/Life.h"
#include "engine/frame/RoutineRunner.h"
#include "services/coins/TransactionRepository.h"
#include "shell/ports/CoinsController.h"

namespace Qel::Quarvo {

class IServiceLocator;

class OnlineCoins final : public CoinsController {
 public:
  explicit OnlineCoins(IServiceLocator& container);  // repeats transactions that earlier runs could not deliver
  ~OnlineCoins() override;
  static void CheckFiles();  // std::runtime_error when a file of transactions cannot be read

  int32_t Coins() const override;
  void SetCoins(int32_t value) override;

  void BuyProduct(const ShopItem& offer, std::function<void()> done, RestFailure failed) override;
  void BuyInstantBuild(std::function<void(int32_t coins)> done, RestFailure failed) override;
  bool IsBlueprintBought(const std::string& id) const override { return _boughtBlueprints.contains(id); }
  bool CanBuyBlueprint(const std::string& id, int32_t price) const override;
  RestRequest BuyBlueprint(const std::string& id, int32_t price, std::function<void(int32_t coins)> done,
                           RestFailure failed) override;
  bool PurchaseInProgress() const override { return !_underWay.empty(); }

  void GrantCoins(int32_t amount) override;
  void CreateTransaction(const Transaction& grant, std::function<void(const CoinsViewModel&)> done,
                         RestDone failed) override;

 private:
  void CheckoutTransactions();

  // --- Purchases without an answer
  void OnPaid(const KitloCore::Guid& id);
  void GivePaidProducts();
  bool GiveProduct(const StoredPurchase& purchase);  // false: the player is not in that world
  void CountIn(int32_t change);
  std::vector<KitloCore::Guid> DoubtfulPurchases() const;
  void StartAsking();
  Engine::Routine AskForBalance();
  int32_t WithOpenGrants(int32_t balance) const;
  int32_t CoinsWithOpenGrants() const;
  void SettlePurchases(int32_t balance);

  void OnInjectedGame();
  void OnWorldBuilded();
  void OnStopEvents() { _worldId.reset(); }  // the player leaves the world: no goods after its last save
  void OnRoundEnded(int64_t round, bool isInPlace);

  IServiceLocator& _container;
  TransactionRepository _transactions;
  PurchaseRepository _purchases;
  std::vector<Transaction> _openGrants;       // coins without an answer yet, which the player gets in any case
  int _repeated = 0;                          // transactions of earlier runs without an answer yet
  std::vector<KitloCore::Guid> _underWay;     // purchases that may still be answered
  std::set<std::string> _boughtBlueprints;    // building plans, since the start
  std::set<std::string> _doubtfulBlueprints;  // their purchase had no answer
  std::optional<int32_t> _worldId;            // the entered world, whose player can be given goods
  std::map<KitloCore::Guid, int64_t> _given;  // goods in an unsaved backpack, with the round that will save it
  Core::Subscriptions _phases, _worldEvents;
  Engine::RunRef _asking;
  Engine::Life _life;
};

}  // namespace Qel::Quarvo
