/*
 * Remembers the member selected last and, unless several may be selected, deselects the one before
 * it.
 */
#include "ui/widgets/Selection.h"

#include "engine/scene/Template.h"

namespace Qel::Quarvo {

void SelectableGroup::OnSelected(Engine::Ref<ISelectable> selectable) {
  const Engine::Ref<ISelectable> before = _active;
  // _active still names the old member while its Deselect runs.
  if (!MultiSelect && before && before != selectable) before->Deselect();
  _active = selectable;
}

bool SelectableGroup::SetField(std::string_view name, std::string_view value) {
  if (name != "multiSelect") return false;
  MultiSelect = Engine::Fields::Flag(value);
  return true;
}

}  // namespace Qel::Quarvo
