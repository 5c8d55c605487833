#include "ui/framework/SpinnerPanel.h"

#include "engine/assets/Resources.h"
#include "engine/scene/Template.h"
#include "shell/IServiceLocator.h"

namespace Qel::Quarvo {

SpinnerPanel::~SpinnerPanel() {
  if (_root) Engine::DestroyNow(_root);
}

void SpinnerPanel::Open(const SpinnerPanelOptions& options) {
  if (options.Request && options.Request->IsDone()) return Close();
  if (!_root) {
    const auto source = Engine::Resources::Load<Engine::Template>("UI/SpinnerPanel");
    if (!source) return;
    _root = Engine::Instantiate(*source, {}, {.Name = "SpinnerPanel"});
    _root->KeepAcrossScenes();
    const Engine::ObjectRef place = _root->Child("Spinner");
    _spinner = place->Add<Spinner>();
  }
  _root->SetActive(true);
  _mode = options.Mode;
  _spinner->SetMode(options.Mode);
  const IRestApiClient* client = IServiceLocator::Instance->RestApiClient();
  _spinner->Init(options.Request, float(client ? client->RequestTimeout() : 15));
}

void SpinnerPanel::Close() {
  if (IsOpen()) _spinner->Dispose();
}

bool SpinnerPanel::IsOpen() const { return _spinner && _spinner->Object().IsActive(); }

}  // namespace Qel::Quarvo
