#include "services/UserData.h"

#include "engine/platform/Credentials.h"
#include "shell/settings/PrefsManager.h"

namespace Qel::Quarvo {

namespace {

constexpr const char* FORMER_ACCOUNTS = "FormerAccounts";  // a line for each former account: public and private key

void SetIfNew(StringPrefComponent& stored, const std::string& value) {
  if (stored.Get() != value) stored.Set(value);
}

// Keeps the keys of the former account: a service that has forgotten it may know it again later.
void PutAside(const std::string& publicKey, const std::string& privateKey, const std::string& successor) {
  if (publicKey.empty() || privateKey.empty() || publicKey == successor) return;
  const std::string known = Engine::Credentials::Get(FORMER_ACCOUNTS).value_or("");
  Engine::Credentials::Set(FORMER_ACCOUNTS, known + publicKey + " " + privateKey + "\n");
}

}  // namespace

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
