#include "services/UserData.h"

#include <optional>
#include <sstream>
#include <stdexcept>

#include "engine/platform/Credentials.h"
#include "shell/settings/PrefsManager.h"

namespace Qel::Quarvo {

namespace {

constexpr const char* FORMER_ACCOUNTS = "FormerAccounts";  // a line for each former account: public and private key

void SetIfNew(StringPrefComponent& stored, const std::string& value) {
  if (stored.Get() != value) stored.Set(value);
}

// Empty: there is none. Nothing: the list cannot be read, which was logged, and must not be written over.
std::optional<std::string> ReadFormerAccounts() {
  try {
    return Engine::Credentials::Get(FORMER_ACCOUNTS).value_or("");
  } catch (const std::runtime_error&) {
    return {};
  }
}

// Keeps the keys of the former account: a service that has forgotten it may know it again later.
void PutAside(const std::string& publicKey, const std::string& privateKey, const std::string& successor) {
  if (publicKey.empty() || privateKey.empty() || publicKey == successor) return;
  const std::optional<std::string> known = ReadFormerAccounts();
  const std::string account = publicKey + " " + privateKey + "\n";
  if (known && !known->ends_with(account)) Engine::Credentials::Set(FORMER_ACCOUNTS, *known + account);
}

}  // namespace

// Two keys of different accounts mean that the program ended, or the disk was full, while the account changed. The
// former account was put aside before, and is taken up again.
UserData::UserData() {
  std::istringstream lines(ReadFormerAccounts().value_or(""));
  std::string publicKey, privateKey;
  for (std::string key, secret; lines >> key >> secret;) publicKey = key, privateKey = secret;
  if (publicKey.empty() || (PlayerPublicKey() == publicKey) == (PlayerPrivateKey() == privateKey)) return;
  SetIfNew(PrefsManager::I().PrivateKey, privateKey);
  SetIfNew(PrefsManager::I().PublicKey, publicKey);
}

std::string UserData::PlayerPublicKey() const { return PrefsManager::I().PublicKey.Get(); }

std::string UserData::PlayerPrivateKey() const { return PrefsManager::I().PrivateKey.Get(); }

void UserData::SetPlayerKeys(const std::string& publicKey, const std::string& privateKey) {
  PutAside(PlayerPublicKey(), PlayerPrivateKey(), publicKey);
  SetIfNew(PrefsManager::I().PrivateKey, privateKey);  // first, so that listeners to the new public key can log in
  SetIfNew(PrefsManager::I().PublicKey, publicKey);
}

void UserData::ClearLegacyPlayerDataPrefs() {
  PrefsManager::I().PrivateKey.Delete();
  PrefsManager::I().PublicKey.Delete();
}

std::string UserData::NickName() const { return PrefsManager::I().NickName.Get(); }

void UserData::SetNickName(const std::string& name) {
  PrefsManager::I().NickName.Set(name);
  OnNickNameChange.Raise(name);
}

}  // namespace Qel::Quarvo
