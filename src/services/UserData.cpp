#include "services/UserData.h"

#include <optional>
#include <sstream>
#include <stdexcept>

#include "core/DebugQel.h"
#include "engine/frame/Application.h"
#include "engine/platform/Credentials.h"
#include "shell/settings/PrefsManager.h"

namespace Qel::Quarvo {

namespace {

constexpr int MOST_LISTS = 20;

bool IsOnDisk(const StringPrefComponent& stored) try {
  return Engine::Credentials::Get(stored.GetKey()).value_or("") == stored.Get();
} catch (const std::runtime_error&) {
  return false;
}

// False: the disk has not taken it.
bool SetIfNew(StringPrefComponent& stored, const std::string& value) {
  if (stored.Get() != value || !IsOnDisk(stored)) stored.Set(value);
  return IsOnDisk(stored);
}

struct FormerAccounts {
  std::string List;      // its name among the credentials
  std::string Accounts;  // a line for each: public and private key
};

// Finds the list that takes further accounts. One that cannot be read, which was logged, is not written over: another
// list follows it.
std::optional<FormerAccounts> ReadFormerAccounts() {
  std::optional<FormerAccounts> last;
  for (int number = 1; number <= MOST_LISTS; ++number) {
    const std::string name = "FormerAccounts" + (number > 1 ? std::to_string(number) : "");
    try {
      const std::optional<std::string> accounts = Engine::Credentials::Get(name);
      if (!accounts) return last ? last : FormerAccounts{name, ""};
      last = {name, *accounts};
    } catch (const std::runtime_error&) {
      last.reset();
    }
  }
  return last;
}

// Keeps the keys of the former account: a service that has forgotten it may know it again later. False: nothing can be
// stored.
bool PutAside(const std::string& publicKey, const std::string& privateKey, const std::string& successor) {
  if (publicKey.empty() || privateKey.empty() || publicKey == successor) return true;
  const std::optional<FormerAccounts> known = ReadFormerAccounts();
  const std::string account = publicKey + " " + privateKey + "\n";
  return known &&
         (known->Accounts.ends_with(account) || Engine::Credentials::Set(known->List, known->Accounts + account));
}

}  // namespace

// Two keys of different accounts mean that the program ended, or the disk was full, while the account changed. The
// former account was put aside before, and is taken up again.
UserData::UserData() {
  std::istringstream lines(ReadFormerAccounts().value_or(FormerAccounts()).Accounts);
  std::string publicKey, privateKey;
  for (std::string key, secret; lines >> key >> secret;) publicKey = key, privateKey = secret;
  if (publicKey.empty() || (PlayerPublicKey() == publicKey) == (PlayerPrivateKey() == privateKey)) return;
  SetIfNew(PrefsManager::I().PrivateKey, privateKey);
  SetIfNew(PrefsManager::I().PublicKey, publicKey);
}

UserData::~UserData() {
  if (!Store()) Core::DebugQel::LogError("The new account is lost: its keys could not be stored");
}

std::string UserData::PlayerPublicKey() const {
  return _unstored.empty() ? PrefsManager::I().PublicKey.Get() : _unstored.back().Public;
}

std::string UserData::PlayerPrivateKey() const {
  return _unstored.empty() ? PrefsManager::I().PrivateKey.Get() : _unstored.back().Private;
}

void UserData::SetPlayerKeys(const std::string& publicKey, const std::string& privateKey) {
  _unstored.push_back({publicKey, privateKey});
  if (_unstored.size() > 1 || Store()) return;
  Core::DebugQel::LogError("The new account is not stored until its keys and those of the former one can be kept");
  Engine::Application::Current().Routines().Start(StoreLater(), _life.Ref());
}

// Stores the new accounts one after another, so that the keys of each are kept.
bool UserData::Store() {
  StringPrefComponent &publicKey = PrefsManager::I().PublicKey, &privateKey = PrefsManager::I().PrivateKey;
  for (; !_unstored.empty(); _unstored.erase(_unstored.begin())) {
    Keys& next = _unstored.front();
    if (!next.IsFormerKept && !PutAside(publicKey.Get(), privateKey.Get(), next.Public)) return false;
    next.IsFormerKept = true;
    // The private key first, so that no listener to the new public key finds the former one.
    if (!SetIfNew(privateKey, next.Private) || !SetIfNew(publicKey, next.Public)) return false;
  }
  return true;
}

// Tries again from time to time: the player may make room on a full disk.
Engine::Routine UserData::StoreLater() {
  constexpr double PAUSE = 20;  // s
  do co_await Engine::RealSeconds(PAUSE);
  while (!Store());
}

void UserData::ClearLegacyPlayerDataPrefs() {
  _unstored.clear();
  PrefsManager::I().PrivateKey.Delete();
  PrefsManager::I().PublicKey.Delete();
}

std::string UserData::NickName() const { return PrefsManager::I().NickName.Get(); }

void UserData::SetNickName(const std::string& name) {
  PrefsManager::I().NickName.Set(name);
  OnNickNameChange.Raise(name);
}

}  // namespace Qel::Quarvo
