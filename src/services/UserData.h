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

  std::string PlayerPublicKey() const override;
  std::string PlayerPrivateKey() const override;
  void SetPlayerKeys(const std::string& publicKey, const std::string& privateKey) override;
  void ClearLegacyPlayerDataPrefs() override;
  std::string NickName() const override;
  void SetNickName(const std::string& name) override;

 private:
  struct Keys {
    std::string Public, Private;
  };
  bool Store();
  Engine::Routine StoreLater();

  // Of new accounts, the oldest first, while those of the former one cannot be kept elsewhere. The last one is in use.
  std::vector<Keys> _unstored;
  Engine::Life _life;
};

}  // namespace Qel::Quarvo
