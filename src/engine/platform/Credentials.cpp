/*
 * Keeps each secret as a text file named after it, in one folder below the data folder. Reading,
 * writing and deleting go through Files.
 */
#include "engine/platform/Credentials.h"

#include <stdexcept>

#include "engine/base/Log.h"
#include "engine/platform/Files.h"
#include "engine/platform/Paths.h"

namespace Qel::Engine::Credentials {

namespace fs = std::filesystem;

static fs::path Folder() { return Paths::Data() / "credentials"; }

std::optional<std::string> Get(const std::string& name) {
  const fs::path file = Folder() / name;
  std::optional<std::string> value = Files::ReadText(file);
  // Only a certain Missing gives an empty answer; Unknown throws as well.
  if (!value && Files::Look(file) != Files::Presence::Missing)
    throw std::runtime_error("The secret in " + file.string() + " cannot be read.");
  return value;
}

bool Set(const std::string& name, const std::string& value) {
  if (!Files::CreateFolder(Folder())) return false;
  std::error_code error;
  // Others are shut out before the secret is written; if that fails, nothing is written.
  fs::permissions(Folder(), fs::perms::owner_all, error);
  if (!error) return Files::WriteText(Folder() / name, value, true);
  Log::Error("Secrets cannot be hidden in " + Folder().string() + ": " + error.message());
  return false;
}

void Delete(const std::string& name) { Files::DeleteTree(Folder() / name); }

}  // namespace Qel::Engine::Credentials
