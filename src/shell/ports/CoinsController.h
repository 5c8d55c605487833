// The player's coins, as everybody sees them. The online service keeps the balance; this device remembers what it said
// last. Main thread.
#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "engine/base/Event.h"
#include "kitlo/Guid.h"
#include "shell/ports/IRestApiClient.h"

namespace Qel::Quarvo {

struct Transaction {  // coins that the player is to get
  KitloCore::Guid TransactionId = KitloCore::Guid::NewGuid();
  TransactionType Type = TransactionType::RequestCoins;
  int32_t Amount = 0;  // 0: the service decides
};

class CoinsController {
 public:
  virtual ~CoinsController() = default;

  virtual int32_t Coins() const = 0;
  virtual void SetCoins(int32_t value) = 0;
  Engine::Event<int32_t, int32_t> OnCoinsCountChanged;  // before, now; raised before the change
  void SyncCoinsAmount(const CoinsViewModel& answer) {  // takes over the balance that a call has returned
    if (answer.Coins >= 0) SetCoins(answer.Coins);
  }

  bool CanBuyProduct(int32_t price) const { return Coins() >= price; }
  // Takes the price and puts the goods into the backpack before `done`, also when the caller's screen has gone.
  virtual void BuyProduct(const ShopItem& offer, std::function<void()> done, RestFailure failed) = 0;
  // A building plan is built at once. The balance follows before `done`, which hears how much was taken.
  virtual void BuyInstantBuild(std::function<void(int32_t coins)> done, RestFailure failed) = 0;
  // A building plan of the catalogue, likewise. When a purchase had no answer, the service may have taken the price and
  // then says so to the next one, which therefore needs no coins.
  virtual bool IsBlueprintBought(const std::string& id) const = 0;  // since the start; lists may be older
  virtual bool CanBuyBlueprint(const std::string& id, int32_t price) const = 0;
  virtual RestRequest BuyBlueprint(const std::string& id, int32_t price, std::function<void(int32_t coins)> done,
                                   RestFailure failed) = 0;
  virtual bool PurchaseInProgress() const = 0;  // ignore the buy button then; leaving the world and quitting wait

  // Coins found, traded or earned by a task: call it once and forget it. They arrive once, also when the player leaves
  // the world or the game before the service has answered; without a service they are only counted here.
  virtual void GrantCoins(int32_t amount) = 0;

  // Asks the service for coins, as GrantCoins() does, but for rewards whose size the service decides. A failure leaves
  // the balance as it is.
  virtual void CreateTransaction(const Transaction& grant, std::function<void(const CoinsViewModel&)> done,
                                 RestDone failed) = 0;
};

}  // namespace Qel::Quarvo
