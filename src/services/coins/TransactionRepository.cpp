#include "services/coins/TransactionRepository.h"

#include "core/DebugQel.h"
#include "engine/platform/Files.h"
#include "services/rest/JsonForm.h"

namespace Qel::Quarvo {

template <class F>
void Form(F& f, TransactionRepository::Entry& m) {
  std::string id = m.TransactionId.ToString();
  f("TransactionId", id)("Type", m.Type)("Amount", m.Amount);
  if constexpr (std::is_same_v<F, Json::Reader>) {
    m.TransactionId = KitloCore::Guid(id);
    f("IsOpen", m.IsOpen);
  } else if (m.IsOpen) {
    f("IsOpen", m.IsOpen);
  }
}

TransactionRepository::TransactionRepository(std::filesystem::path path) : _path(std::move(path)) { Load(); }

void TransactionRepository::Load() {
  const std::optional<std::string> text = Engine::Files::ReadText(_path);
  if (!text) return;
  try {
    _grants = Json::Parse<std::vector<Entry>>(*text);
  } catch (const std::exception& fault) {
    Core::DebugQel::LogError("Cannot load transactions: " + std::string(fault.what()));
    std::filesystem::path aside = _path;
    Engine::Files::Move(_path, aside += ".damaged");
  }
}

void TransactionRepository::Save() const { Engine::Files::WriteText(_path, Json::Print(_grants)); }

void TransactionRepository::Put(const Entry& grant) {
  std::erase_if(_grants, [&](const Entry& known) { return known.TransactionId == grant.TransactionId; });
  _grants.push_back(grant);
  Save();
}

void TransactionRepository::Remove(const KitloCore::Guid& id) {
  std::erase_if(_grants, [&](const Entry& known) { return known.TransactionId == id; });
  Save();
}

}  // namespace Qel::Quarvo
