/*
 * Fills a card cell and swaps its picture as the cell is used again. UpdateIcon turns the spinner
 * on and starts a load, whose answer sets the texture only if _shown still has the number that the
 * load was given. ClearPicture raises that number as well, so a late answer cannot reach the
 * cell's next content.
 */
#include "ui/widgets/CardBanner.h"

#include "engine/ui/Label.h"
#include "engine/ui/Ui.h"
#include "shell/IServiceLocator.h"
#include "ui/widgets/CardPictures.h"
#include "ui/widgets/ColoursDatabase.h"

namespace Qel::Quarvo {

void CardBanner::OnCreate() {
  const Engine::ObjectRef self(&Object());
  Engine::Bind(self, "Card", Button);
  Engine::Bind(self, "Edit", Edit);
  Engine::Bind(self, "Picture", _picture);
  _spinner = Part("Wait")->Add<Spinner>();
  _clicks.push_back(Button->Clicked.Subscribe([this] { OnButtonClick(); }));
  _clicks.push_back(Edit->Clicked.Subscribe([this] { OnEditButtonClicked(); }));
  // The delete button is optional, so whatever every card needs has to be bound before this
  // return.
  if (!Part("Delete")) return;
  Engine::Bind(self, "Delete", Delete);
  _clicks.push_back(Delete->Clicked.Subscribe([this] { OnDeleteButtonClick(); }));
}

Engine::ObjectRef CardBanner::Part(std::string_view name) const {
  return Engine::FindPart(Engine::ObjectRef(&Object()), name);
}

void CardBanner::SetLine(std::string_view name, const std::string& text) {
  Part(name)->Find<Engine::Label>()->SetPlainText(text);
}

void CardBanner::ShowCard(bool isNew) {
  Part("New")->SetActive(isNew);
  Part("Frame")->SetActive(!isNew);
  ColoursDatabase& colours = *IServiceLocator::Instance->ColoursDatabase();
  Part("Edge")->Find<Engine::Image>()->SetTint(colours.Get(ColourType::BigBannerFrame));
  for (const char* drawn : {"Draft", "Plus"})
    Part(drawn)->Find<Engine::Image>()->SetTint(colours.Get(ColourType::HouseDraft));
}

void CardBanner::SetSpinnerEnabled(bool isEnabled) {
  if (!_spinner) return;
  _spinner->SetState(isEnabled);
  if (isEnabled) _spinner->Rotate();
}

void CardBanner::UpdateIcon(const PictureLoader& load) {
  SetSpinnerEnabled(true);
  const Engine::Ref<CardBanner> self(this);
  // The number is taken before load runs, so an answer that comes at once matches, too. With
  // _shown at 4 this load wants 5; another call makes it 6, and the first answer is dropped.
  _pictureTask = load(PictureWidth(Engine::ObjectRef(&Object())), [self, wanted = ++_shown](const auto& picture) {
    if (!self || self->_shown != wanted) return;  // the cell shows another one by now
    self->SetSpinnerEnabled(false);
    self->ChangeScreenshot(picture);
  });
}

void CardBanner::ChangeScreenshot(const Engine::TexturePtr& texture) {
  _picture->SetTexture(texture);
  _picture->Object().SetActive(texture != nullptr);
}

void CardBanner::ClearPicture() {
  ++_shown;
  _pictureTask.Cancel();
  SetSpinnerEnabled(false);
  // _picture is empty until OnCreate has bound it.
  if (_picture) ChangeScreenshot(nullptr);
}

}  // namespace Qel::Quarvo
