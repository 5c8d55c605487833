// Coins that the service has not booked yet, in "transactions.json". Main thread.
#pragma once

#include <filesystem>
#include <vector>

#include "shell/ports/CoinsController.h"

namespace Qel::Quarvo {

class TransactionRepository {
 public:
  struct Entry : Transaction {
    bool IsOpen = false;  // the player has the coins already; asked for again until the service has booked them
  };

  explicit TransactionRepository(std::filesystem::path path);  // a damaged file is set aside

  void Put(const Entry& grant);
  void Remove(const KitloCore::Guid& id);
  const std::vector<Entry>& GetAll() const { return _grants; }

 private:
  void Load();
  void Save() const;

  const std::filesystem::path _path;
  std::vector<Entry> _grants;
};

}  // namespace Qel::Quarvo
