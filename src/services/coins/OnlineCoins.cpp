#include "services/coins/OnlineCoins.h"

#include <algorithm>

#include "entities/drops/ItemHelper.h"
#include "helpers/paths/PathHelper.h"
#include "items/ShopItems.h"
#include "mechanics/quests/QuestsJournal.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/INetRoot.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerController.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/ports/ISoundManager.h"
#include "shell/settings/PrefsManager.h"

namespace Qel::Quarvo {

namespace {

// The service may still book it later.
bool IsWorthKeeping(int64_t status) {
  return status == 401 || status == 403 || status == 500 || status == RestUnreachable;
}

}  // namespace

OnlineCoins::OnlineCoins(IServiceLocator& container)
    : _container(container), _transactions(PathHelper::GetTransactionsPath()) {
  CheckoutTransactions();
}

// The player has coins that he was given. If the service has heard of them too, it counts the same transaction once.
OnlineCoins::~OnlineCoins() {
  _life.End();
  for (const Transaction& grant : _openGrants) {
    SetCoins(Coins() + grant.Amount);
    _transactions.Put({grant, true});
  }
}

int32_t OnlineCoins::Coins() const { return PrefsManager::I().CoinsCount.Get(); }

void OnlineCoins::SetCoins(int32_t value) {
  OnCoinsCountChanged.Raise(Coins(), value);
  PrefsManager::I().CoinsCount.Set(value);
}

// --- Coins for the player

void OnlineCoins::GrantCoins(int32_t amount) {
  if (amount <= 0) return;
  if (!_container.NetRoot()->HasService()) return SetCoins(Coins() + amount);
  const Transaction grant{.Amount = amount};
  _openGrants.push_back(grant);
  auto close = [this, id = grant.TransactionId] {
    std::erase_if(_openGrants, [&](const Transaction& open) { return open.TransactionId == id; });
  };
  CreateTransaction(
      grant,
      [this, close](const CoinsViewModel& now) {
        close();
        SyncCoinsAmount(now);
      },
      [this, close, grant](int64_t status) {
        close();
        SetCoins(Coins() + grant.Amount);
        if (IsWorthKeeping(status)) _transactions.Put({grant, true});
      });
}

void OnlineCoins::CreateTransaction(const Transaction& grant, std::function<void(const CoinsViewModel&)> done,
                                    RestDone failed) {
  const bool hasService = _container.NetRoot()->HasService();
  _container.RestApiClient()->RequestToAddCoins(
      {grant.TransactionId.ToString(), grant.Type, grant.Amount},
      [done = std::move(done)](int64_t, const CoinsViewModel& now) {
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
    CreateTransaction(
        grant,
        [this, life = _life.Ref(), grant](const CoinsViewModel& now) {
          if (life.IsOver()) return;
          if (grant.IsOpen) _transactions.Remove(grant.TransactionId);
          SyncCoinsAmount(now);
        },
        [this, grant](int64_t status) {
          if (grant.IsOpen && IsWorthKeeping(status)) _transactions.Put(grant);
        });
  }
}

// --- Shopping

void OnlineCoins::BuyProduct(const ShopItem& offer, std::function<void()> done, RestFailure failed) {
  ++_openPurchases;
  _container.RestApiClient()->BuyItem(
      {offer.Id},
      [this, life = _life.Ref(), offer, done = std::move(done)](int64_t, const CoinsViewModel& now) {
        if (life.IsOver()) return;
        --_openPurchases;
        SyncCoinsAmount(now);
        GiveProduct(offer);
        if (done) done();
      },
      [this, life = _life.Ref(), failed = std::move(failed)](int64_t status, const ErrorViewModel& error) {
        if (life.IsOver()) return;
        --_openPurchases;
        // The service may have taken the price all the same.
        if (status == RestCancelled || status == RestUnreachable)
          _container.RestApiClient()->RequestCoins(
              [this, life](int64_t, const CoinsViewModel& now) {
                if (!life.IsOver()) SyncCoinsAmount(now);
              },
              {});
        if (failed) failed(status, error);
      });
}

void OnlineCoins::GiveProduct(const ShopItem& offer) {
  const ItemPtr item = ItemSet::GetItemClone(offer);
  IPlayerController* player = _container.Network()->PlayerManager().GetLocalPlayer();
  if (!item || !player || !player->Backpack()) return;
  _container.SoundsManager()->PlayItemPurchased();
  if (Helper::CanSwapCount(*item, *player->Backpack()) >= item->StackCount())
    player->Backpack()->Add(item, item->StackCount(), true);
  else if (_container.GameData()->WorldData.GameType == KitloCore::GameType::Survival)
    Helper::ThrowItem(*player, *item, _container);
  if (_container.QuestsJournal()) _container.QuestsJournal()->ProcessBuy(KitloCore::ConditionType::BuyInShop);
}

}  // namespace Qel::Quarvo
