// The player's coins. The online service keeps the balance; this device remembers what it said last.
//
// Without a service nothing can be bought, and granted coins are only added here. Main thread.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>

#include "engine/base/Event.h"
#include "shell/ports/IRestApiClient.h"

namespace Qel::Quarvo {

class TransactionRepository;

class CoinsController {
 public:
  explicit CoinsController(IRestApiClient& client);  // sends again what an earlier run could not deliver
  ~CoinsController();
  CoinsController(const CoinsController&) = delete;

  int32_t Coins() const;
  void SetCoins(int32_t value);
  void SyncCoinsAmount(const CoinsViewModel& answer) { SetCoins(answer.Coins); }  // of any call that tells the balance
  Engine::Event<int32_t, int32_t> OnCoinsCountChanged;  // before, now; raised before the change

  bool CanBuyProduct(int32_t price) const { return Coins() >= price; }
  // Takes the price and puts the goods into the backpack before `done`, also when the caller's screen has gone.
  void BuyProduct(const ShopItem& offer, std::function<void()> done, RestFailure failed);
  bool PurchaseInProgress() const;  // leaving the world and quitting wait for it

  // Asks for coins, and once more at later starts if the service cannot be reached. A failure leaves the balance as it
  // is: the caller adds the coins itself.
  void CreateTransaction(const CoinGrant& grant, RestAnswer<CoinsViewModel> done, RestDone failed);

 private:
  IRestApiClient& _client;
  std::unique_ptr<TransactionRepository> _transactions;
  int _openPurchases = 0;
};

}  // namespace Qel::Quarvo
