/*
 * Keeps lists of entries in JSON files, one file for each list. The constructor reads the file;
 * after that Get and GetAll answer from the vector in memory, while Put and Remove change the
 * vector and then write the whole list back. The Form functions name the stored fields and serve
 * both reading and writing.
 */
#include "services/coins/TransactionRepository.h"

#include <algorithm>
#include <stdexcept>

#include "core/DebugQel.h"
#include "engine/platform/Files.h"
#include "services/rest/RecordForms.h"

namespace Qel::Quarvo {

template <class F>
void FormId(F& f, KitloCore::Guid& m) {
  // A writer takes the text of m from id; a reader puts the stored text into id, and m is built
  // from it.
  std::string id = m.ToString();
  f("TransactionId", id);
  m = KitloCore::Guid(id);
}
template <class F>
void Form(F& f, StoredTransaction& m) {
  FormId(f, m.TransactionId);
  f("Type", m.Type)("Amount", m.Amount);
  if (m.IsOpen || std::is_same_v<F, Json::Reader>) f("IsOpen", m.IsOpen);
}
template <class F>
void Form(F& f, StoredPurchase& m) {
  FormId(f, m.TransactionId);
  f("Offer", m.Offer)("Balance", m.Balance)("Begun", m.Begun)("WorldId", m.WorldId)("Account", m.Account);
  f("IsPaid", m.IsPaid);
}

template <class E>
StoredList<E>::StoredList(std::filesystem::path path) : _path(std::move(path)) {
  Load();
}

template <class E>
void StoredList<E>::Load() {
  const std::optional<std::string> text = Engine::Files::ReadText(_path);
  // A missing file is an empty list. One that exists but cannot be read must stop here, or the
  // next Save would overwrite it.
  if (!text && Engine::Files::Look(_path) != Engine::Files::Presence::Missing)
    throw std::runtime_error("What is still to be paid, in " + _path.string() + ", cannot be read.");
  if (!text) return;
  try {
    _entries = Json::Parse<std::vector<Entry>>(*text);
  } catch (const std::exception& fault) {
    Core::DebugQel::LogError("Cannot load " + _path.stem().string() + ": " + fault.what());
    // Moved away before a later Save writes to _path: a.json becomes a.json.damaged.
    std::filesystem::path aside = _path;
    Engine::Files::Move(_path, aside += ".damaged");
  }
}

template <class E>
void StoredList<E>::Save() const {
  Engine::Files::WriteText(_path, Json::Print(_entries));
}

template <class E>
void StoredList<E>::Put(const Entry& entry) {
  std::erase_if(_entries, [&](const Entry& known) { return known.TransactionId == entry.TransactionId; });
  _entries.push_back(entry);
  Save();
}

template <class E>
void StoredList<E>::Remove(const KitloCore::Guid& id) {
  std::erase_if(_entries, [&](const Entry& known) { return known.TransactionId == id; });
  Save();
}

template <class E>
const E* StoredList<E>::Get(const KitloCore::Guid& id) const {
  // The pointer leads into _entries, so it holds only until the next Put or Remove.
  const auto found = std::ranges::find(_entries, id, &Entry::TransactionId);
  return found == _entries.end() ? nullptr : &*found;
}

// The template bodies are in this file, so each further entry type needs its line here.
template class StoredList<StoredTransaction>;
template class StoredList<StoredPurchase>;

}  // namespace Qel::Quarvo
