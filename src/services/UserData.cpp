#include "services/UserData.h"

#include "shell/settings/PrefsManager.h"

namespace Qel::Quarvo {

namespace {

void SetIfNew(StringPrefComponent& stored, const std::string& value) {
  if (stored.Get() != value) stored.Set(value);
}

}  // namespace

std::string UserData::PlayerPublicKey() const { return PrefsManager::I().PublicKey.Get(); }

std::string UserData::PlayerPrivateKey() const { return PrefsManager::I().PrivateKey.Get(); }

void UserData::SetPlayerKeys(const std::string& publicKey, const std::string& privateKey) {
  SetIfNew(PrefsManager::I().PrivateKey, privateKey);  // first: whoever hears of the new id can already log in
  SetIfNew(PrefsManager::I().PublicKey, publicKey);
}

std::string UserData::NickName() const { return PrefsManager::I().NickName.Get(); }

void UserData::SetNickName(const std::string& name) {
  PrefsManager::I().NickName.Set(name);
  OnNickNameChange.Raise(name);
}

}  // namespace Qel::Quarvo
