// Transactions and purchases that the online service has not confirmed yet, kept in JSON files. Main thread.
#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "shell/ports/CoinsController.h"

namespace Qel::Quarvo {

struct StoredTransaction : Transaction {
  bool IsOpen = false;  // the player has the coins already; sent again until the service confirms
};

struct StoredPurchase {
  KitloCore::Guid TransactionId = KitloCore::Guid::NewGuid();
  ShopItem Offer;
  int32_t Balance = 0;  // coins that the player has if the service did not take the price
  int64_t Begun = 0;    // UTC ticks
  int32_t WorldId = 0;  // the world whose player gets the goods
  std::string Account;  // the account that pays: the player's public key
  bool IsPaid = false;
};

template <class E>
class StoredList {
 public:
  using Entry = E;

  // Reads the file. A damaged one is renamed and counts as empty; one that cannot be read throws std::runtime_error.
  explicit StoredList(std::filesystem::path path);

  void Put(const Entry& entry);  // replaces the one with the same id
  void Remove(const KitloCore::Guid& id);
  const Entry* Get(const KitloCore::Guid& id) const;  // null: there is none
  const std::vector<Entry>& GetAll() const { return _entries; }

 private:
  void Load();
  void Save() const;

  const std::filesystem::path _path;
  std::vector<Entry> _entries;
};
using TransactionRepository = StoredList<StoredTransaction>;
using PurchaseRepository = StoredList<StoredPurchase>;

}  // namespace Qel::Quarvo
