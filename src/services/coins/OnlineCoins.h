// The player's coins; see CoinsController. Without a service nothing can be bought, and coins are only counted here.
#pragma once

#include "engine/frame/Life.h"
#include "services/coins/TransactionRepository.h"
#include "shell/ports/CoinsController.h"

namespace Qel::Quarvo {

class IServiceLocator;

class OnlineCoins final : public CoinsController {
 public:
  explicit OnlineCoins(IServiceLocator& container);  // asks again for what an earlier run could not deliver
  ~OnlineCoins() override;

  int32_t Coins() const override;
  void SetCoins(int32_t value) override;

  void BuyProduct(const ShopItem& offer, std::function<void()> done, RestFailure failed) override;
  bool PurchaseInProgress() const override { return _openPurchases > 0; }

  void GrantCoins(int32_t amount) override;
  void CreateTransaction(const Transaction& grant, std::function<void(const CoinsViewModel&)> done,
                         RestDone failed) override;

 private:
  void CheckoutTransactions();
  void GiveProduct(const ShopItem& offer);

  IServiceLocator& _container;
  TransactionRepository _transactions;
  std::vector<Transaction> _openGrants;  // sent, not yet answered, and for the player to have in any case
  int _openPurchases = 0;
  Engine::Life _life;
};

}  // namespace Qel::Quarvo
