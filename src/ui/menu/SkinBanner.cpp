/*
 * Holds one outfit and raises SkinSelected with a copy of it, whether the choice comes from the
 * player's toggle, from Init or from Select. OnCreate has to run before those two, since they use
 * the toggle that it finds.
 */
#include "ui/menu/SkinBanner.h"

#include "audio/skins/SkinsManager.h"
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "engine/ui/Ui.h"
#include "shell/IServiceLocator.h"

namespace Qel::Quarvo {

void SkinBanner::OnCreate() {
  _toggle = Object().Find<Engine::Toggle>();
  _click = _toggle->Changed.Subscribe([this](bool on) {
    // Switching off raises nothing. A copy goes out, so that a listener may call Init here without
    // changing the outfit it is reading.
    if (on) SkinSelected.Raise(ShopSkin(_shopSkin));
  });
}

void SkinBanner::Init(const ShopSkin& skin, bool selected) {
  _shopSkin = skin;
  const Engine::ObjectRef self(&Object());
  Engine::ObjectRef price;
  Engine::Ref<Engine::Image> picture;
  Engine::Bind(self, "Price", price);
  Engine::Bind(self, "Picture", picture);
  price->SetActive(!IsOwned(skin));
  Engine::FindPart(price, "Text")->Find<Engine::Label>()->SetPlainText(std::to_string(skin.Price));
  const SkinMapValue* look = IServiceLocator::Instance->SkinsManager()->SkinDatas(skin.Gender).Find(skin.SkinIndex);
  picture->SetPicture(look ? look->Preview() : nullptr);
  // Set silently, as the line below raises the event itself; otherwise one choice would be told
  // twice.
  _toggle->SetSilently(selected);
  if (selected) SkinSelected.Raise(ShopSkin(_shopSkin));
}

void SkinBanner::Select() {
  _toggle->SetSilently(true);
  SkinSelected.Raise(ShopSkin(_shopSkin));
}

std::string SkinBanner::GetPrice() const { return std::to_string(_shopSkin.Price); }

}  // namespace Qel::Quarvo
