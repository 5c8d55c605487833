// Where the project and what it builds lie on this machine.
#pragma once

#include <filesystem>

namespace Qel::Testing {

std::filesystem::path TestsFolder();   // tests/ of the project, with the stored texts and pictures
std::filesystem::path AssetsFolder();  // the folder of assets that content/ was made into

}  // namespace Qel::Testing
