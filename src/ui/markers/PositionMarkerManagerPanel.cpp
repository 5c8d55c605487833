/*
 * Lists the marked places of the dimension in which the player is, one banner for each, and lets
 * him add, edit, hide or remove them. A banner turns its two toggles into signals that carry the
 * banner itself; the panel answers them by changing _selected or the marker's visibility.
 * Additions, removals and a change of dimension lead to ShowBanners, which fills the banners anew
 * and ends in UpdateButtons. The selection decides what the buttons do, so code that changes it
 * must refresh them as well.
 */
#include "ui/markers/PositionMarkerManagerPanel.h"

#include <stdexcept>

#include "core/DebugQel.h"
#include "engine/assets/Resources.h"
#include "engine/base/Words.h"
#include "engine/input/Input.h"
#include "engine/scene/Template.h"
#include "engine/ui/Button.h"
#include "engine/ui/Label.h"
#include "engine/ui/Toggle.h"
#include "kitlo/records/PlayerData.h"
#include "shell/GameData.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/localization/FillText.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/ports/IPlayerController.h"
#include "ui/dialogs/AskToDelete.h"
#include "ui/framework/UIManager.h"
#include "ui/markers/MarkerColors.h"
#include "ui/widgets/SmallControls.h"

namespace Qel::Quarvo {

// --- The banner of one place

void PositionMarkerBanner::OnCreate() {
  const Engine::ObjectRef self(&Object());
  Engine::Ref<Engine::Toggle> chosen, shown;
  Engine::Bind(self, "Selection", chosen);
  Engine::Bind(self, "Shown", shown);
  // The banner passes itself and not its marker, because Init can give it another one later.
  _events.push_back(chosen->Changed.Subscribe([this](bool on) { OnStateChanged.Raise(*this, on); }));
  _events.push_back(shown->Changed.Subscribe([this](bool on) { OnSliderClicked.Raise(*this, on); }));
}

// Called again whenever the list is filled, as banners are used for one marker after another.
void PositionMarkerBanner::Init(MarkerPtr marker) {
  _marker = std::move(marker);
  const Engine::ObjectRef self(&Object());
  Engine::Ref<Engine::Label> name;
  Engine::Ref<Engine::Toggle> shown;
  Engine::Bind(self, "Name", name);
  Engine::Bind(self, "Shown", shown);
  name->SetPlainText(_marker->Name);
  const Engine::Color color = ColorOf(*_marker);
  name->SetTint(color);
  name->SetOutline(OutlineOf(color));
  // Set silently, or filling the list would look like a click and send an update to the manager.
  shown->SetSilently(_marker->MustBeShown);
  // ShowBanners may have switched this banner off when the list was shorter.
  Object().SetActive(true);
}

void PositionMarkerBanner::SetState(bool selected) {
  Engine::Ref<Engine::Toggle> chosen;
  Engine::Bind(Engine::ObjectRef(&Object()), "Selection", chosen);
  // Silent as well, so that showing a selection does not change _selected.
  chosen->SetSilently(selected);
}

// --- The list of places

PositionMarkerManager& PositionMarkerManagerPanel::Markers() const { return *_container.PositionMarkerManager(); }
IPlayerController& PositionMarkerManagerPanel::Player() const {
  // Taken from the options of the panel, so it may be called only after they have been checked and
  // Panel::Open has received them.
  return *As<PositionMarkerManagerPanelOptions>(Options())->Player;
}
DimensionType PositionMarkerManagerPanel::CurrentDimension() const { return Player().PlayerData().DimensionType; }

void PositionMarkerManagerPanel::OnCreate() {
  Engine::ObjectRef add;
  Bind("Add", add);
  _addButtonLocalization = add->Add<ButtonLocalization>();
  OnClick("Add", [this] { OnAddButtonClick(); });
  OnClick("Remove", [this] { OnRemoveButtonClick(); });
}

void PositionMarkerManagerPanel::Open(PanelParams options) {
  const auto shown = As<PositionMarkerManagerPanelOptions>(options);
  // The methods below use the player without a test, so the panel does not open without one.
  if (!shown || !shown->Player) throw std::invalid_argument("Nobody's places to show");
  Panel::Open(std::move(options));
  _selected = nullptr;
  IAnalyticsReporter* statistic = _container.AnalyticsReporter();
  // This signal refreshes the buttons alone; the banners are filled again by the handlers below.
  WhileOpen(Markers().MarkersCollectionUpdated.Subscribe([this](DimensionType, int) { UpdateButtons(); }));
  WhileOpen(Markers().MarkerAdded.Subscribe([this, statistic](DimensionType, const MarkerPtr&) {
    ShowBanners();
    if (statistic) statistic->SendWaypointCreated(*_container.GameData());
  }));
  WhileOpen(Markers().MarkerRemoved.Subscribe([this, statistic](DimensionType, const MarkerPtr&) {
    ShowBanners();
    if (statistic) statistic->SendWaypointDeleted(*_container.GameData());
  }));
  WhileOpen(Player().DimensionChanged.Subscribe([this](DimensionType) {
    // The selected marker belongs to the list of the dimension that he has left. It is dropped
    // first, since ShowBanners compares with it.
    _selected = nullptr;
    ShowBanners();
  }));
  ShowBanners();
}

void PositionMarkerManagerPanel::Close(bool bySystemButton) {
  _selected = nullptr;
  Panel::Close(bySystemButton);
}

void PositionMarkerManagerPanel::ShowBanners() {
  const std::vector<MarkerPtr>& markers = Markers().Markers(CurrentDimension());
  Engine::ObjectRef grid;
  Bind("Grid", grid);
  const auto source = Engine::Resources::Load<Engine::Template>("UI/PositionMarkerBanner");
  // Banners are made when they run short and are never taken away: with 3 of them and 5 markers
  // two are added, and with 2 markers later on three are switched off.
  while (_banners.size() < markers.size()) {
    _banners.push_back(Engine::Instantiate(*source, grid)->Add<PositionMarkerBanner>());
    PositionMarkerBanner& banner = *_banners.back();
    // Subscribed once, when the banner is made. The handler asks for the marker at the time of the
    // click, so it stays right after Init.
    WhileThere(banner.OnStateChanged.Subscribe(
        [this](PositionMarkerBanner& changed, bool on) { OnSelectionChanged(changed.Marker(), on); }));
    WhileThere(banner.OnSliderClicked.Subscribe([this](PositionMarkerBanner& changed, bool on) {
      changed.Marker()->UpdateVisibility(on);
      Markers().Update(CurrentDimension(), changed.Marker());
    }));
  }
  for (size_t i = 0; i < _banners.size(); ++i) {
    if (i < markers.size())
      _banners[i]->Init(markers[i]);
    else
      _banners[i]->Object().SetActive(false);
    // The mark follows the marker and not the banner, which may now show another place. Banners
    // left over are cleared.
    _banners[i]->SetState(i < markers.size() && markers[i] == _selected);
  }
  SetShown("Empty", markers.empty());
  UpdateButtons();
}

void PositionMarkerManagerPanel::UpdateButtons() {
  // With a selection this button edits, so the limit on the number of markers does not block it
  // then.
  SetInteractable("Add",
                  _selected || Markers().Count(CurrentDimension(), true) < PositionMarkerManager::MaxUserMarkers);
  // For a selected place of death the button is visible but cannot be pressed.
  SetInteractable("Remove", _selected && _selected->MarkerType == PositionMarkerType::User);
  SetShown("Remove", _selected != nullptr);
  _addButtonLocalization->SetUiElement(_selected ? UIElement::EditButton : UIElement::AddButton);
}

void PositionMarkerManagerPanel::OnSelectionChanged(const MarkerPtr& marker, bool selected) {
  // Right in either order of events: if B is switched on before A is switched off, the second
  // event finds that A is no longer selected and leaves B alone.
  if (selected)
    _selected = marker;
  else if (_selected == marker)
    _selected = nullptr;
  UpdateButtons();
}

void PositionMarkerManagerPanel::OnAddButtonClick() {
  // The same button edits when something is selected and adds when nothing is.
  if (_selected) return Edit(_selected);
  const auto added = std::make_shared<PositionMarker>(
      PositionMarker{.Name = _container.LocalizationController()->GetDescription(UIElement::NewMarkerDefaultName),
                     .Color = Engine::WHITE,
                     .Position = Player().CurrentPosWorld(),
                     .Dimension = CurrentDimension(),
                     .MustBeShown = true});
  Markers().Add(CurrentDimension(), added);
  // Whoever has a keyboard types the name at once.
  if (Engine::Input::ActiveDevice() == Engine::InputDevice::Keyboard) Edit(added);
}

void PositionMarkerManagerPanel::Edit(const MarkerPtr& marker) {
  PositionMarkerEditorPanelOptions options;
  // The editor gets the same marker object that the list shows, not a copy.
  options.Player = &Player();
  options.Marker = marker;
  UIManager::Instance().Show(PanelType::PositionMarkerEditorPanel, std::move(options));
}

// A place to which the player has given a name is not removed by a slip of the finger.
void PositionMarkerManagerPanel::OnRemoveButtonClick() {
  // A pointer of its own, because the selection may change before the question is answered. It
  // also keeps the name alive that is used below.
  const MarkerPtr removed = _selected;
  if (!removed) return Core::DebugQel::LogError("InvalidSelection");
  const std::string& name = removed->Name;
  // A blank name or the default one means that nothing was typed, so no question is asked.
  if (Engine::IsBlank(name) ||
      name == _container.LocalizationController()->GetDescription(UIElement::NewMarkerDefaultName))
    return Remove(removed);
  AskToDelete(UIElement::DeleteText, name, [this, removed, self = Root()] {
    // The answer can come after the panel has gone. The root is tested first, so that IsOpen is
    // not called on a panel that no longer exists; a closed one removes nothing.
    if (self && IsOpen()) Remove(removed);
  });
}

void PositionMarkerManagerPanel::Remove(const MarkerPtr& removed) {
  // If the manager refuses, the selection stays as it was.
  if (!Markers().TryRemove(CurrentDimension(), removed))
    return Core::DebugQel::LogError(FillText("Can't remove item {0}", {removed->ToString()}));
  _selected = nullptr;
  // The signal of the removal may have refreshed the buttons while the old selection was still
  // set, so they are refreshed again.
  UpdateButtons();
}

bool PositionMarkerManagerPanel::ClickRemove(int index) {
  // Compared with the markers and not with the banners, of which there may be more, switched off.
  if (index < 0 || index >= int(Markers().Markers(CurrentDimension()).size())) return false;
  Engine::Ref<Engine::Toggle> chosen;
  Engine::Bind(Engine::ObjectRef(&_banners[size_t(index)]->Object()), "Selection", chosen);
  // Unlike SetState this acts as a click, so that the selection is made before the button is
  // pressed.
  chosen->SetOn(true);
  PressPart("Remove");
  // Says that the index was valid, not that the place is gone: one with a name of its own still
  // waits for the answer.
  return true;
}

}  // namespace Qel::Quarvo
