/*
 * Turns the choices in drop-downs and a size field into settings of the map editor. The editor
 * object holds all values; the panel keeps only the lists and their subscriptions. Open builds the
 * two fixed lists, sets the editor up and then builds the lists that depend on the chosen action.
 * A change of action builds those anew a frame later, and Close disposes of the editor's work.
 */
#include "ui/rounds/SetupMinigamePanel.h"

#include <algorithm>
#include <charconv>

#include "engine/assets/Resources.h"
#include "engine/scene/Template.h"
#include "engine/ui/InputField.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/INetRoot.h"
#include "shell/ports/ISetupMinigame.h"
#include "ui/rounds/SetupMinigameHelper.h"

namespace Qel::Quarvo {

// Requires that the manager exists. Open throws without one, and Close tests for it.
ISetupMinigame& SetupMinigamePanel::Editor() const { return *_container.SetupMinigameManager(); }

void SetupMinigamePanel::OnCreate() {
  Engine::Ref<Engine::InputField> size;
  Bind("WorldSize/Size", size);
  WhileThere(size->EditEnded.Subscribe([this](const std::string& text) {
    int value = 0;
    // Only the leading number is read: "64" and "64x" give 64. Text without one, a negative number
    // or one too large for int leaves the size unchanged.
    if (std::from_chars(text.data(), text.data() + text.size(), value).ec == std::errc() && value >= 0)
      Editor().WorldSize = value;
  }));
  OnClick("HandleAction", [this] { Editor().HandleSelectedAction(); });
  OnClick("UploadWorld", [this] { Editor().UploadWorld(); });
}

void SetupMinigamePanel::Open(PanelParams options) {
  // Tested before the base class opens, so a refusal leaves the panel as it was.
  if (!_container.SetupMinigameManager()) throw SubjectGone("There is no editor of maps");
  Panel::Open(std::move(options));
  // The panel can be opened repeatedly; without this the fixed lists would pile up.
  Remove(_dropDowns);
  CreateDropDown(_dropDowns, "MinigameType", Editor().ActiveMultiplayerType);
  CreateDropDown(_dropDowns, "Action", Editor().ActiveAction, true);
  Engine::Ref<Engine::InputField> size;
  Bind("WorldSize/Size", size);
  size->SetSilently(std::to_string(Editor().WorldSize));
  SetShown("UploadWorld", _container.NetRoot() && _container.NetRoot()->HasService());
  Editor().Setup();
  BuildActionDropDowns();
}

void SetupMinigamePanel::Close(bool bySystemButton) {
  // A second Close does nothing, so the editor is disposed of once for each opening. The manager
  // itself may already have gone.
  if (!IsOpen()) return;
  Panel::Close(bySystemButton);
  if (_container.SetupMinigameManager()) Editor().Dispose();
}

// --- Drop-downs

void SetupMinigamePanel::Remove(Choices& choices) {
  // Clearing the vector drops only the references; the objects have to be destroyed explicitly.
  for (Choice& choice : choices) Engine::Destroy(choice.Object);
  choices.clear();
}

void SetupMinigamePanel::CreateDropDown(Choices& to, const std::string& title, std::vector<std::string> variants,
                                        int selectedIndex, std::function<void(int, const std::string&)> onChosen) {
  Engine::ObjectRef list;
  Bind("Lists", list);
  const auto source = Engine::Resources::Load<Engine::Template>("UI/SetupMinigameChoice");
  const Engine::ObjectRef object = Engine::Instantiate(*source, list);
  const auto choice = object->Add<DropDownPanel>();
  choice->Setup(title, std::move(variants), selectedIndex);
  // Subscribed after Setup, so that setting the first selection can't be taken for a choice. The
  // subscription is kept beside its object and goes with it.
  to.push_back({object, choice->ActiveChanged.Subscribe(std::move(onChosen))});
}

// The handler writes through the captured reference, so value must outlive the drop-down; the
// callers pass fields of the editor. A name that can't be read back leaves the old value.
template <class E>
void SetupMinigamePanel::CreateDropDown(Choices& to, const std::string& title, E& value, bool rebuilds) {
  const std::vector<std::string>& names = SetupMinigameHelper::GetEnumNames<E>();
  // The position in the list of names: the third name gives 2.
  const auto selected = int(std::ranges::find(names, KitloCore::ToString(value)) - names.begin());
  CreateDropDown(to, title, names, selected, [this, &value, rebuilds](int, const std::string& name) {
    value = KitloCore::FromName<E>(name).value_or(value);
    if (rebuilds) RebuildLater();
  });
}

void SetupMinigamePanel::CreateEntityDropDown(std::string_view begin, std::string_view without) {
  std::vector<std::string> names;
  for (const std::string& name : SetupMinigameHelper::GetEnumNames<EntityId>())
    if (name.starts_with(begin) && name != without) names.push_back(name);
  // Counted within the filtered names, not within the whole enumeration, since the drop-down knows
  // only these.
  const auto selected = int(std::ranges::find(names, KitloCore::ToString(Editor().ActiveEntityId)) - names.begin());
  CreateDropDown(_actionDropDowns, "Id", names, selected, [this](int, const std::string& name) {
    Editor().ActiveEntityId = KitloCore::FromName<EntityId>(name).value_or(EntityId::NotSet);
  });
}

// Makes the drop-downs anew, a frame later: the one that asks for it is among those that go.
void SetupMinigamePanel::RebuildLater() {
  // The lambda captures nothing and gets the panel as a parameter: a coroutine keeps its
  // parameters, but captures would die with the temporary lambda before the next frame.
  StartRoutine([](SetupMinigamePanel& self) -> Engine::Routine {
    co_await Engine::NextFrame();
    self.BuildActionDropDowns();
  }(*this));
}

// Shows just the lists that the chosen action needs. Those of the previous action go first, with
// their handlers.
void SetupMinigamePanel::BuildActionDropDowns() {
  using enum ISetupMinigame::ActionKind;
  Remove(_actionDropDowns);
  ISetupMinigame& editor = Editor();
  const ISetupMinigame::ActionKind action = editor.ActiveAction;
  switch (action) {
    case None:
    case WorldSpawnPoint:
      break;
    case BlocksSetup:
      CreateDropDown(_actionDropDowns, "SubAction", editor.ActiveBlocksSetupAction, true);
      break;
    case TeamSpawnPoint:
    case TeamSacredObjectPoint:
    case DropPoint:
      CreateDropDown(_actionDropDowns, "Team", editor.ActiveTeam);
      break;
    case Distributor:
    case DistributorDropPoint:
      // Set before the list is made, so that its selection and the editor agree. An earlier choice
      // of entity is lost at each rebuild.
      editor.ActiveEntityId = EntityId::DistributorDiamond;
      CreateEntityDropDown("Distributor", "Distributor");
      // Each text equals its index, so the index serves as the tier: choosing "2" stores 2.
      CreateDropDown(_actionDropDowns, "Tier", {"0", "1", "2", "3"}, editor.ActiveTier,
                     [this](int index, const std::string&) { Editor().ActiveTier = uint8_t(index); });
      break;
    case Trader:
      editor.ActiveEntityId = EntityId::Shopkeeper;
      CreateEntityDropDown("Shopkeeper", "");
      CreateDropDown(_actionDropDowns, "Team", editor.ActiveTeam);
      break;
    case Chest:
      CreateDropDown(_actionDropDowns, "Id", editor.ActiveChestRarity);
      break;
  }
  SetShown("HandleAction", action == BlocksSetup);
  SetShown("WorldSize", action == BlocksSetup);
}

}  // namespace Qel::Quarvo
