// A button that shows one of several entries, and lets the player choose another from a list that opens below it.
//
// The open list lies over all other screens until an entry is chosen or something else is pressed. Templates: `list`
// has a ScrollView, whose content takes the entries; `entry` is a button with a label "Text". The child "Text" of the
// control itself shows the choice.
#pragma once
#include <string>
#include <vector>

#include "engine/ui/Button.h"

namespace Qel::Engine {

class DropDown : public Button {
 public:
  Event<int> Changed;  // only on a real change, also from code

  const std::vector<std::string>& Entries() const { return _entries; }
  void SetEntries(std::vector<std::string> entries);  // the choice stays when it still exists, silently
  int Selected() const { return _selected; }          // -1: none
  void SetSelected(int index);
  void SetSilently(int index);
  void RaiseChanged(int index) { Changed.Raise(index); }  // raises Changed without changing the selection

  void Open();
  void Close();
  bool IsOpen() const { return bool(_list); }
  static ObjectRef OpenList();  // the list that is open, or none
  static bool CloseOpen();      // false when none is open

  bool StepBy(int steps) override;
  bool SetField(std::string_view name, std::string_view value) override;

 protected:
  void OnClick() override;
  void OnCreate() override { Show(); }
  void OnDisable() override { Close(); }

 private:
  void Show();

  std::vector<std::string> _entries;
  int _selected = -1;
  std::string _listPath = "UI/Parts/DropDownList", _entryPath = "UI/Parts/DropDownEntry";
  ObjectRef _list;
  std::vector<Subscription> _choices;
};

}  // namespace Qel::Engine
