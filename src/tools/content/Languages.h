// How far the languages of content/texts have come, measured by the English texts.
#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "kitlo/enums/SystemLanguage.h"

namespace Qel::Quarvo {

struct LanguageState {
  std::vector<std::string> Missing;  // lines of the English files, each file under its name
  std::vector<std::string> Faults;   // other words to fill in than in English, and letters that no font has
};

LanguageState StateOf(const std::filesystem::path& content, KitloCore::SystemLanguage language);

}  // namespace Qel::Quarvo
