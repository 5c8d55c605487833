/*
 * Keeps one tab of a group selected and shows it. A press on the button reaches OnPressed, which
 * by default calls Select; that tells the group above, which deselects the old tab, and then the
 * new one changes its look and raises Selected. A tab without a group works alone.
 */
#include "ui/widgets/Tabs.h"

#include <algorithm>

#include "engine/scene/Template.h"
#include "engine/ui/Button.h"

namespace Qel::Quarvo {

void BaseTab::OnCreate() {
  if (const auto button = Object().Find<Engine::Button>()) _click = button->Clicked.Subscribe([this] { OnPressed(); });
}

void BaseTab::Select() {
  if (_isSelected) return;
  const Engine::Ref<ISelectable> self(this, Life());
  if (const auto group = Object().FindAbove<SelectableGroup>()) group->OnSelected(self);
  // The group may have run handlers of the old tab's Deselected, and one of them may have
  // destroyed this tab.
  if (!self) return;
  _isSelected = true;
  Show(true);
  Selected.Raise(*this);
}

void BaseTab::Deselect() {
  // The flag falls before the event, so handlers already see the tab as not selected, and a
  // repeated call does nothing.
  if (!std::exchange(_isSelected, false)) return;
  Show(false);
  Deselected.Raise(*this);
}

void SimpleTab::OnCreate() {
  BaseTab::OnCreate();
  Show(IsSelected());
}

void SimpleTab::OnPressed() {
  if (ManualButtonHandling)
    ButtonClicked.Raise(*this);
  else
    Select();
}

void SimpleTab::Show(bool selected) {
  if (const Engine::ObjectRef look = Object().Child("Selected")) look->SetActive(selected);
  if (const Engine::ObjectRef look = Object().Child("Normal")) look->SetActive(!selected);
}

bool SimpleTab::SetField(std::string_view name, std::string_view value) {
  if (name != "manual") return false;
  ManualButtonHandling = Engine::Fields::Flag(value);
  return true;
}

void TabGroup::StepBy(int by) {
  std::vector<Engine::Ref<SimpleTab>> tabs = Object().FindAll<SimpleTab>(false);
  // Tabs that cannot be pressed are skipped in the count.
  std::erase_if(tabs, [](const auto& tab) { return !tab->Object().template Find<Engine::Button>()->IsInteractable(); });
  if (tabs.empty()) return;
  const auto now = std::ranges::find_if(tabs, [](const auto& tab) { return tab->IsSelected(); });
  // Wraps around: with three tabs, one step on from the last gives (3 + 3) % 3 = 0, and one back
  // from the first (-1 + 3) % 3 = 2. With none selected it takes the first, whatever `by` is. `by`
  // must not be below -count, or the index could become negative.
  const int count = int(tabs.size()), index = now == tabs.end() ? 0 : int(now - tabs.begin()) + by;
  tabs[size_t((index + count) % count)]->Object().Find<Engine::Button>()->Press();
}

}  // namespace Qel::Quarvo
