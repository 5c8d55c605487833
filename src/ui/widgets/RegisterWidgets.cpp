/*
 * Ties the type names that templates write to this game's component classes, and leaves the
 * animations to RegisterTweaks, so each name is registered in one place.
 */
#include "ui/widgets/RegisterWidgets.h"

#include "engine/scene/Template.h"
#include "ui/widgets/Hint.h"
#include "ui/widgets/ProgressBar.h"
#include "ui/widgets/Selection.h"
#include "ui/widgets/Tabs.h"
#include "ui/widgets/Tweaks.h"

namespace Qel::Quarvo {

void RegisterGameWidgets() {
  Engine::RegisterComponent<Hint>("Hint");
  Engine::RegisterComponent<ProgressBar>("ProgressBar");
  Engine::RegisterComponent<SelectableGroup>("SelectableGroup");
  Engine::RegisterComponent<SimpleTab>("SimpleTab");
  Engine::RegisterComponent<TabGroup>("TabGroup");
  RegisterTweaks();
}

}  // namespace Qel::Quarvo
