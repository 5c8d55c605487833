// Keeps the player's keys among the credentials and his name among the preferences.
#pragma once

#include "shell/ports/IUserData.h"

namespace Qel::Quarvo {

class UserData final : public IUserData {
 public:
  UserData();

  std::string PlayerPublicKey() const override;
  std::string PlayerPrivateKey() const override;
  void SetPlayerKeys(const std::string& publicKey, const std::string& privateKey) override;
  void ClearLegacyPlayerDataPrefs() override;
  std::string NickName() const override;
  void SetNickName(const std::string& name) override;
};

}  // namespace Qel::Quarvo
