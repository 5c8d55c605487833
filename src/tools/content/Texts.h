// Makes the game's files of texts of content/texts: a folder for each language, with ui.tsv, items.tsv, tips.tsv,
// worldnames.tsv, nicknames.tsv and blueprints.tsv. What a language leaves out is said in English.
#pragma once

#include <filesystem>

namespace Qel::Quarvo {

class AssetTarget;

void WriteTexts(const std::filesystem::path& folder, AssetTarget& assets);  // std::runtime_error names the line

}  // namespace Qel::Quarvo
