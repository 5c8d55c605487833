// The rules of spawning as JSON, for editors and for comparing: names of fields and values as in the code, all of them
// written out.
#pragma once

#include <filesystem>
#include <optional>

#include "entities/lifecycle/EntityLifeCycleSystemConfig.h"

namespace Qel::Quarvo::EntityLifeCycleTextConfigEditorSerializer {

// Faults are written to the log; Deserialize then returns nothing.
void Serialize(const std::filesystem::path& path, const EntityLifeCycleSystemConfigDTO& config);
std::optional<EntityLifeCycleSystemConfigDTO> Deserialize(const std::filesystem::path& path);

}  // namespace Qel::Quarvo::EntityLifeCycleTextConfigEditorSerializer
