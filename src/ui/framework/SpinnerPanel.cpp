/*
 * Puts a waiting sign over the screens and takes it away again. The first call that has to wait
 * builds it from its template and keeps it across scenes; later calls give the same spinner a new
 * mode and request.
 */
#include "ui/framework/SpinnerPanel.h"

#include "engine/assets/Resources.h"
#include "engine/scene/Template.h"
#include "engine/ui/Canvas.h"
#include "shell/IServiceLocator.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {

static constexpr int ABOVE_SCREENS = 900, ABOVE_QUESTIONS = 1150;  // among the layers of the UIManager

SpinnerPanel::~SpinnerPanel() {
  if (_root) Engine::DestroyNow(_root);
}

void SpinnerPanel::Open(const SpinnerPanelOptions& options) {
  // A request that is done also closes the sign that an earlier call has left open.
  if (options.Request && options.Request->IsDone()) return Close();
  if (!_root) {
    const auto source = Engine::Resources::Load<Engine::Template>("UI/SpinnerPanel");
    if (!source) return;
    _root = Engine::Instantiate(*source, {}, {.Name = "SpinnerPanel"});
    _root->KeepAcrossScenes();
    const Engine::ObjectRef place = _root->Child("Spinner");
    _spinner = place->Add<Spinner>();
  }
  // It covers the question that has led to it.
  const Panel* active = UIManager::Instance().ActivePanel();
  // Dialogs lie at 1100 and notices at 1200: over an active dialog the sign takes 1150, else 900
  // keeps it below both.
  const bool isAsked = active && active->Layer() == PanelLayer::Dialogs;
  _root->Find<Engine::Canvas>()->SortOrder = isAsked ? ABOVE_QUESTIONS : ABOVE_SCREENS;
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
