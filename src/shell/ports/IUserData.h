// Who the player is at the online service. The keys reach no log. Main thread.
#pragma once

#include <string>

#include "engine/base/Event.h"
#include "shell/records/ServiceAnswers.h"

namespace Qel::Quarvo {

class IUserData {
 public:
  virtual ~IUserData() = default;

  virtual std::string PlayerPublicKey() const = 0;   // also his id; empty before he has an account
  virtual std::string PlayerPrivateKey() const = 0;  // his password
  virtual void SetPlayerKeys(const std::string& publicKey, const std::string& privateKey) = 0;
  virtual void ClearLegacyPlayerDataPrefs() = 0;  // the next call to the service then makes a new account
  bool PlayerRegistered() const { return !PlayerPublicKey().empty() && !PlayerPrivateKey().empty(); }

  virtual std::string NickName() const = 0;
  virtual void SetNickName(const std::string& name) = 0;
  Engine::Event<const std::string&> OnNickNameChange;  // also when it is the old one

  std::string Role;  // as the service said last
  MultiplayerVisibilityViewModel MultiplayerModes{.SpectatorEnabled = true};
  bool IsMultiplayerSpectatorEnabled() const { return MultiplayerModes.SpectatorEnabled; }
};

}  // namespace Qel::Quarvo
