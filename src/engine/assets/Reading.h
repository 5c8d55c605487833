// How files become assets, for this folder alone.
#pragma once
#include "engine/assets/Resources.h"

namespace Qel::Engine::Resources::Detail {

const AssetType& TypeOf(std::type_index type);           // std::logic_error when nobody has registered it
std::type_index TypeOfFile(std::string_view extension);  // Bytes when no other type has such files

// The asset that `read` makes; null and a log line when it throws.
std::shared_ptr<void> Guarded(const AssetSource& source,
                              const std::function<std::shared_ptr<void>(const AssetSource&)>& read);
bool Prepare(const AssetType& type, AssetSource& source);  // the costly part, on any thread; false when it failed

}  // namespace Qel::Engine::Resources::Detail
