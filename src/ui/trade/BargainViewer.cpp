#include "ui/trade/BargainViewer.h"

#include "engine/scene/SceneObject.h"
#include "engine/ui/Control.h"
#include "engine/ui/Ui.h"
#include "entities/trade/Bargain.h"

namespace Qel::Quarvo {

void BargainViewer::OnCreate() {
  const Engine::ObjectRef self(&Object());
  const auto cell = [&](const std::string& name, Engine::Ref<BaseItemViewer>& viewer) {
    Engine::ObjectRef node;
    Engine::Bind(self, name, node);
    if (node) viewer = node->Add<BaseItemViewer>();
  };
  for (int i = 0; i < MOST_PRICES; ++i) cell("Price" + std::to_string(i), _contributeViewers[i]);
  cell("Obtain", _obtainViewer);
  if (const auto control = Object().Find<Engine::Control>()) _clicks = control->Clicked.Subscribe([this] { Select(); });
}

void BargainViewer::Initialize(const Bargain& bargain) {
  _id = bargain.Id;
  // A tap on an item tells what it is, and chooses the row, too.
  const auto params = std::make_shared<BaseItemViewer::InteractionParams>(
      BaseItemViewer::InteractionParams{.Clicked = [this](BaseItemViewer&) { Select(); }});
  const std::vector<ItemPtr>& price = bargain.GeneratedContribute();
  for (size_t i = 0; i < MOST_PRICES; ++i) {
    if (!_contributeViewers[i]) continue;
    _contributeViewers[i]->Object().SetActive(i < price.size());
    _contributeViewers[i]->Initialize(i < price.size() ? price[i]->Clone() : nullptr, params);
  }
  if (_obtainViewer) _obtainViewer->Initialize(bargain.GeneratedObtain()->Clone(), params);
  Show(_isSelected);
}

void BargainViewer::Show(bool selected) {
  if (const Engine::ObjectRef look = Object().Child("Selected")) look->SetActive(selected);
}

void BargainViewer::Select() {
  if (_isSelected) return;
  if (const auto group = Object().FindAbove<SelectableGroup>())
    group->OnSelected(Engine::Ref<ISelectable>(this, Life()));
  _isSelected = true;
  Show(true);
}

void BargainViewer::Deselect() {
  _isSelected = false;
  Show(false);
}

}  // namespace Qel::Quarvo
