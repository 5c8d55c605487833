// What the list of the encyclopedia and its two pages share: all of them read and write the same record.
#pragma once

#include <functional>

#include "items/Item.h"
#include "kitlo/enums/Enum.h"
#include "shell/ports/PanelOptions.h"

namespace Qel::Quarvo {

class ILocalizationController;

QEL_ENUM(GameWikiItemsCategory, int32_t, All = 0, Food = 1, Equipment = 2, Decoration = 3, Blocks = 4, Mechanisms = 5,
         Other = 6)
enum class SwitchCategoryType { Next = 1, Previous = -1 };

struct WikiPanelOptions : PanelOptions {
  Quarvo::GameWikiItemsCategory GameWikiItemsCategory = GameWikiItemsCategory::All;
  const Item* SelectedItem = nullptr;             // of the catalogue
  int SelectedIndex = 0;                          // in the list that is shown
  std::function<const Item*(int index)> GetItem;  // of that list; null: outside

  bool Step(int by);  // to a neighbour; false: there is none
};

// Whether the encyclopedia's longer texts are shown in English, since this language has none.
bool UsesEnglish(const ILocalizationController& texts);

}  // namespace Qel::Quarvo
