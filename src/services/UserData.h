// Keeps the player's keys among the credentials and his name among the preferences.
#pragma once

#include <string>
#include <vector>

#include "engine/frame/Life.h"
#include "engine/frame/Routine.h"
#include "shell/ports/IUserData.h"

namespace Qel::Quarvo {

class UserData final : public IUserData {
 public:
  UserData();
  ~UserData() override;  // the last chance to store a new account

  std::string PlayerPublicKey() const override;
  std::string PlayerPrivateKey() const override;
  void SetPlayerKeys(const std::string& publicKey, const std::string& privateKey) override;
  void ClearLegacyPlayerDataPrefs() override;
  std::string NickName() const override;
  void SetNickName(const std::string& name) override;

 private:
  struct Keys {
    std::string Public, Private;
    bool IsFormerKept = false;  // the keys of the account before are in the list of former ones
  };
  bool Store();
  Engine::Routine StoreLater();

  // Of new accounts that are not on the disk yet, the oldest first. The last one is in use.
  std::vector<Keys> _unstored;
  Engine::Life _life;
};

}  // namespace Qel::Quarvo
