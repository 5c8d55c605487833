/*
 * Keeps single typed values under a key, in the preferences or, for protected texts, in the
 * credentials, with a copy in memory. Recall fills that copy at construction and again whenever
 * the store is emptied. Set changes the copy at once and leaves the writing and the announcement
 * to the main thread. The Form templates translate between each type and what the store can hold.
 * On top of this, the lock component keeps a salted digest in place of a password and compares
 * against it.
 */
#include "shell/settings/PrefComponent.h"

#include <openssl/crypto.h>
#include <openssl/evp.h>
#include <openssl/rand.h>

#include <array>
#include <chrono>
#include <cstdio>
#include <stdexcept>

#include "core/jobs/ThreadProcessorExtentions.h"
#include "engine/base/MainThread.h"
#include "engine/frame/Application.h"
#include "engine/frame/Calendar.h"
#include "engine/platform/Credentials.h"
#include "engine/platform/Preferences.h"
#include "helpers/io/Base64.h"

namespace Qel::Quarvo {

namespace {

Engine::Preferences& Store() { return Engine::Application::Current().Settings(); }

// The forms of the values in the store are fixed: settings of earlier versions must stay readable.
int ToInt(uint32_t value) { return int(value ^ 0x80000000u); }  // keeps the order of the values
// Flips the top bit, as ToInt does, so each undoes the other: 0 is stored as the smallest int and
// comes back as 0.
uint32_t ToUint(int value) { return uint32_t(value) ^ 0x80000000u; }

std::string ToText(PrefDate date) {  // 1/2/2020 3:04:05 PM
  using namespace std::chrono;
  // Fractions of a second are dropped, so a date read back can be slightly earlier than the one
  // that was set.
  const auto time = floor<seconds>(Engine::Time::FromTicks(date.UtcTicks));
  // Rounds down before 1970 too, which keeps the time of day from being negative: an hour before
  // the epoch is 31 December, 23:00.
  const sys_days day = floor<days>(time);
  const year_month_day calendar = day;
  const hh_mm_ss clock{time - day};
  char text[64];
  // make12 turns hours 0 and 12 both into 12, so midnight is 12:00:00 AM and noon 12:00:00 PM.
  std::snprintf(text, sizeof text, "%u/%u/%04d %d:%02d:%02d %s", unsigned(calendar.month()), unsigned(calendar.day()),
                int(calendar.year()), int(make12(clock.hours()).count()), int(clock.minutes().count()),
                int(clock.seconds().count()), is_am(clock.hours()) ? "AM" : "PM");
  return text;
}

// Accepts what ToText writes and throws on text it cannot parse, which then passes through Recall
// and the constructor.
PrefDate ToDate(const std::string& text) {
  using namespace std::chrono;
  unsigned month = 0, dayOfMonth = 0;
  int year = 0, hour = 0, minute = 0, second = 0, end = 0;
  char half = 0;
  // %n is not counted among the seven fields. It stays 0 if the M is missing and falls short of
  // the size if text follows, so both are refused.
  if (std::sscanf(text.c_str(), "%u/%u/%4d %2d:%2d:%2d %cM%n", &month, &dayOfMonth, &year, &hour, &minute, &second,
                  &half, &end) != 7 ||
      size_t(end) != text.size() || (half != 'A' && half != 'P') || hour < 1 || hour > 12 || minute < 0 ||
      minute > 59 || second < 0 || second > 59)
    throw std::invalid_argument("\"" + text + "\" is no date");
  const year_month_day calendar{std::chrono::year(year), std::chrono::month(month), day(dayOfMonth)};
  // Catches days that the month lacks, such as 2/30/2020.
  if (!calendar.ok()) throw std::invalid_argument("\"" + text + "\" is no date");
  // The remainder turns 12 into 0 before the half day is added: 12 AM gives 0, 12 PM gives 12 and
  // 3 PM gives 15.
  return {Engine::Time::ToTicks(sys_days(calendar) + hours(hour % 12 + (half == 'P' ? 12 : 0)) + minutes(minute) +
                                seconds(second))};
}

template <class T>
struct Form {  // types that the preferences store directly: int, float, text
  static bool Has(const std::string& key) { return Store().Has(key); }
  static T Read(const std::string& key, const T& otherwise) { return Store().Get(key, otherwise); }
  static void Write(const std::string& key, const T& value) { Store().Set(key, value); }
  static void Delete(const std::string& key) { Store().Delete(key); }
};
template <>
struct Form<bool> : Form<int> {
  // Stored as 0 or 1; another number reads as false.
  static bool Read(const std::string& key, bool otherwise) { return Store().Get(key, int(otherwise)) == 1; }
  static void Write(const std::string& key, bool value) { Store().Set(key, int(value)); }
};
template <>
struct Form<uint32_t> : Form<int> {
  static uint32_t Read(const std::string& key, uint32_t otherwise) {
    // The default goes through ToInt as well, so that ToUint gives it back unchanged when the key
    // is absent.
    return ToUint(Store().Get(key, ToInt(otherwise)));
  }
  static void Write(const std::string& key, uint32_t value) { Store().Set(key, ToInt(value)); }
};
template <>
struct Form<int64_t> {  // the lower half under key + "L", the upper one under key + "R"
  // One half alone counts as no value, and Read then gives the default.
  static bool Has(const std::string& key) { return Store().Has(key + "L") && Store().Has(key + "R"); }
  static int64_t Read(const std::string& key, int64_t otherwise) {
    if (!Has(key)) return otherwise;
    // The lower half must pass through uint32_t, or its sign would spoil the sum. For -2 the
    // halves are -1 and -2: -4294967296 + 4294967294 = -2.
    return int64_t(Store().Get(key + "R", 0)) * (int64_t(1) << 32) + uint32_t(Store().Get(key + "L", 0));
  }
  static void Write(const std::string& key, int64_t value) {
    Store().Set(key + "L", int(uint32_t(value)));
    Store().Set(key + "R", int(value >> 32));
  }
  static void Delete(const std::string& key) {
    Store().Delete(key + "L");
    Store().Delete(key + "R");
  }
};
template <>
struct Form<PrefDate> : Form<std::string> {
  static PrefDate Read(const std::string& key, PrefDate otherwise) {
    // Asks Has first, because ToDate would throw on the empty text of an absent key.
    return Has(key) ? ToDate(Store().Get(key, "")) : otherwise;
  }
  static void Write(const std::string& key, PrefDate value) { Store().Set(key, ToText(value)); }
};

struct ProtectedForm {
  static bool Has(const std::string& key) {
    if (Store().Has(key)) {  // older versions stored it unprotected
      // Copies before deleting: if the credentials refuse the text, it stays in the store and
      // still counts as saved.
      if (!Engine::Credentials::Set(key, Store().Get(key, ""))) return true;
      Store().Delete(key);
    }
    return Engine::Credentials::Get(key).has_value();
  }
  static std::string Read(const std::string& key, const std::string& otherwise) {
    // Falls back to the store for a text that could not be moved.
    return Engine::Credentials::Get(key).value_or(Store().Get(key, otherwise));
  }
  static void Write(const std::string& key, const std::string& value) { Engine::Credentials::Set(key, value); }
  static void Delete(const std::string& key) { Engine::Credentials::Delete(key); }
};

// --- The lock: "salt:digest" in Base64

constexpr int SALT_BYTES = 16, DIGEST_BYTES = 32, SALT_TEXT = 24, DIGEST_TEXT = 44;
// The stored text does not record this number, so changing it would make existing locks refuse
// their passwords.
constexpr int ITERATIONS = 100'000;

// Base64 turns 16 bytes into 24 characters and 32 into 44; with the colon a lock has 69.
bool IsLock(const std::string& text) {
  return text.size() == SALT_TEXT + 1 + DIGEST_TEXT && text[SALT_TEXT] == ':' &&
         text.find_first_not_of("ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/=:") ==
             std::string::npos;
}

std::string MakeLock(const std::string& password, const unsigned char* salt) {
  std::array<unsigned char, DIGEST_BYTES> digest;
  PKCS5_PBKDF2_HMAC(password.data(), int(password.size()), salt, SALT_BYTES, ITERATIONS, EVP_sha256(), DIGEST_BYTES,
                    digest.data());
  return ToBase64({salt, SALT_BYTES}) + ":" + ToBase64(digest);
}

}  // namespace

template <class T>
PrefComponent<T>::PrefComponent(std::string key, T defaultValue, PrefStorage storage)
    : _key(std::move(key)), _default(std::move(defaultValue)), _storage(storage), _cache(_default) {
  Recall();
  // The handler holds this object's address. Recall raises no ValueChanged, so followers are not
  // told of the emptying.
  _storeEmptied = Store().AllDeleted.Subscribe([this] { Recall(); });
}

template <class T>
void PrefComponent<T>::Recall() {
  // Decided at compile time, as ProtectedForm handles text only; for other types the storage kind
  // has no effect here.
  if constexpr (std::is_same_v<T, std::string>)
    if (_storage == PrefStorage::Protected) {
      _isSaved = ProtectedForm::Has(_key);
      _cache.Store(ProtectedForm::Read(_key, _default));
      return;
    }
  _isSaved = Form<T>::Has(_key);
  _cache.Store(Form<T>::Read(_key, _default));
}

template <class T>
void PrefComponent<T>::Set(T value) {
  _cache.Store(std::move(value));
  // The component must still exist when the main thread runs this.
  Core::InvokeInMainThread([this] {
    // If 1 and then 2 are set before the first job runs, both jobs write and announce 2.
    const T latest = Get();  // several threads may have set it since
    if constexpr (std::is_same_v<T, std::string>) {
      _storage == PrefStorage::Protected ? ProtectedForm::Write(_key, latest) : Form<T>::Write(_key, latest);
    } else {
      Form<T>::Write(_key, latest);
    }
    _isSaved.store(true, std::memory_order_relaxed);
    ValueChanged.Raise(latest);
  });
}

// Works on the calling thread and, unlike Set, raises no ValueChanged.
template <class T>
void PrefComponent<T>::Delete() {
  if constexpr (std::is_same_v<T, std::string>)
    if (_storage == PrefStorage::Protected) ProtectedForm::Delete(_key);
  // Also runs for protected texts, since Has would otherwise find a leftover in the store and
  // bring it back.
  Form<T>::Delete(_key);
  _isSaved.store(false, std::memory_order_relaxed);
  _cache.Store(_default);
}

// The templates are defined in this file, so a type missing from this list fails to link.
template class PrefComponent<bool>;
template class PrefComponent<int>;
template class PrefComponent<float>;
template class PrefComponent<std::string>;
template class PrefComponent<uint32_t>;
template class PrefComponent<int64_t>;
template class PrefComponent<PrefDate>;

LockPrefComponent::LockPrefComponent(std::string key) : StringPrefComponent(std::move(key)) {
  // A text without the form of a lock is taken for a plain password and replaced by its lock.
  if (const std::string stored = Get(); !stored.empty() && !IsLock(stored)) Set(stored);
}

void LockPrefComponent::Set(const std::string& password) {
  // An empty password removes the lock but leaves the key saved with an empty text.
  if (password.empty()) return StringPrefComponent::Set("");
  std::array<unsigned char, SALT_BYTES> salt;
  // A fresh salt each time gives the same password a different lock. A failure throws before the
  // old lock is touched.
  if (RAND_bytes(salt.data(), SALT_BYTES) != 1) throw std::runtime_error("No random numbers for a password");
  StringPrefComponent::Set(MakeLock(password, salt.data()));
}

bool LockPrefComponent::Check(const std::string& password) const {
  const std::string lock = Get();
  // Without a lock no password matches, not even the empty one.
  if (!IsLock(lock) || password.empty()) return false;
  // Larger than the salt because EVP_DecodeBlock counts the padding: 24 characters yield 18 bytes,
  // of which MakeLock reads 16.
  std::array<unsigned char, SALT_TEXT> salt;
  EVP_DecodeBlock(salt.data(), reinterpret_cast<const unsigned char*>(lock.data()), SALT_TEXT);
  const std::string tried = MakeLock(password, salt.data());
  // Takes equally long wherever the texts differ. Both have the 69 characters that IsLock demands,
  // so one length serves for both.
  return CRYPTO_memcmp(tried.data(), lock.data(), lock.size()) == 0;
}

}  // namespace Qel::Quarvo
