/*
 * Makes one zip per distinct version among the plans. Build empties the target folder, then takes
 * each version in turn and lets CompareVersions pick the plans that are no newer. AddFile only
 * queues their files; libzip reads them when the archive is closed, so the source folders must
 * stay in place until then.
 */
#include "content/packs/PlanArchives.h"

#include <zip.h>

#include <algorithm>
#include <charconv>
#include <memory>
#include <stdexcept>

#include "engine/platform/Files.h"

namespace Qel::Quarvo::PlanArchives {

namespace {

constexpr zip_uint32_t DEFLATE_LEVEL = 3;

// "1.12" gives {1, 12}. A part without leading digits counts as 0, and an empty one is dropped, so
// "1..2" equals "1.2".
std::vector<int> PartsOf(std::string_view version) {
  std::vector<int> parts;
  while (!version.empty()) {
    const size_t dot = std::min(version.find('.'), version.size());
    int part = 0;
    std::from_chars(version.data(), version.data() + dot, part);
    if (dot > 0) parts.push_back(part);
    version.remove_prefix(std::min(dot + 1, version.size()));
  }
  return parts;
}

void AddFile(zip_t& zip, const std::filesystem::path& file, const std::string& name) {
  zip_source_t* content = zip_source_file(&zip, file.c_str(), 0, -1);
  const zip_int64_t index = content ? zip_file_add(&zip, name.c_str(), content, ZIP_FL_ENC_UTF_8) : -1;
  if (index < 0) throw std::runtime_error(file.string() + " cannot be packed");
  zip_set_file_compression(&zip, zip_uint64_t(index), ZIP_CM_DEFLATE, DEFLATE_LEVEL);
}

}  // namespace

int CompareVersions(std::string_view a, std::string_view b) {
  const std::vector<int> first = PartsOf(a), second = PartsOf(b);
  const auto order = first <=> second;
  return order < 0 ? -1 : order > 0 ? 1 : 0;
}

void Build(const std::filesystem::path& source, const std::filesystem::path& target,
           const std::vector<SharedBlueprintModerationInfoViewModel>& plans) {
  Engine::Files::DeleteTree(target);
  Engine::Files::CreateFolder(target);
  for (const auto& newest : plans) {
    const std::filesystem::path file = target / (newest.AppVersion + ".zip");
    if (file.parent_path() != target) throw std::runtime_error("No version is called " + newest.AppVersion);
    // Several plans may share a version. The target was emptied above, so an existing file was
    // made in this very run.
    if (std::filesystem::exists(file)) continue;
    int error = 0;
    // A throw further down discards the archive, and nothing is written.
    std::unique_ptr<zip_t, decltype(&zip_discard)> zip(zip_open(file.c_str(), ZIP_CREATE, &error), &zip_discard);
    if (!zip) throw std::runtime_error(file.string() + " cannot be written");
    for (const auto& plan : plans) {
      if (CompareVersions(plan.AppVersion, newest.AppVersion) > 0) continue;
      const std::string id = std::to_string(plan.Id);
      if (!std::filesystem::is_directory(source / id)) throw std::runtime_error("The plan " + id + " is missing");
      for (const std::string& name : Engine::Files::List(source / id))
        if (!name.ends_with(".bp") && std::filesystem::is_regular_file(source / id / name))
          AddFile(*zip, source / id / name, id + "/" + name);
    }
    if (zip_close(zip.get()) != 0) throw std::runtime_error(file.string() + " cannot be written");
    // A successful zip_close has already freed the archive, so the deleter must not run; after a
    // failed one it still has to.
    static_cast<void>(zip.release());
  }
}

}  // namespace Qel::Quarvo::PlanArchives
