// A card in the list of a catalogue: it shows one world, plan or pack with its picture, which comes later, or the
// button for a new one. On a cell of the list, which uses it again and again. Main thread.
//
// The template has: "Card", "Edit" and perhaps "Delete" (Button), "Picture" (RawImage), "Wait"; "Frame" with "Edge",
// and "New" with "Draft" and "Plus".
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "core/jobs/IThreadTask.h"
#include "engine/ui/Button.h"
#include "engine/ui/Image.h"
#include "ui/widgets/Spinner.h"

namespace Qel::Quarvo {

class CardBanner : public Engine::Component {
 public:
  void SetSpinnerEnabled(bool isEnabled);  // the sign for a picture that is still to come

 protected:
  void OnCreate() override;
  void OnDestroy() override { _pictureTask.Cancel(); }

  Engine::ObjectRef Part(std::string_view name) const;
  void SetLine(std::string_view name, const std::string& text);

  void ShowCard(bool isNew);  // `isNew`: the button for a new one
  using PictureLoader = std::function<Core::JobRef(int width, std::function<void(Engine::TexturePtr)> done)>;
  void UpdateIcon(const PictureLoader& load);  // null: it has none
  void ClearPicture();                         // and waits for none

  virtual void OnButtonClick() = 0;
  virtual void OnEditButtonClicked() = 0;
  virtual void OnDeleteButtonClick() {}  // cards without a delete button do nothing

  Engine::Ref<Engine::Button> Button, Delete, Edit;

 private:
  void ChangeScreenshot(const Engine::TexturePtr& texture);

  Engine::Ref<Engine::RawImage> _picture;
  Engine::Ref<Spinner> _spinner;
  std::vector<Engine::Subscription> _clicks;
  Core::JobRef _pictureTask;
  int _shown = 0;  // counts what the cell has shown
};

}  // namespace Qel::Quarvo
