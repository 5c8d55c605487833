/*
 * Dresses a preview body in the player's skin and the armour he wears. The first Open that gets a
 * model loads it through a ModelStage and applies the skin; later ones only bring the armour up to
 * date, as UpdateArmorObjects does by itself. Materials come from the equipment manager of the
 * player's body in the world, so both bodies wear the same ones. Until a model is there, an armour
 * update does nothing.
 */
#include "ui/rewards/ArmorPreviewProvider.h"

#include "audio/skins/SkinsManager.h"
#include "engine/scene/SceneObject.h"
#include "entities/views/EquipmentManager.h"
#include "input/body/PlayerGo.h"
#include "input/body/PlayerMob.h"
#include "items/Item.h"
#include "player/stats/IArmor.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/settings/IGameSettings.h"
#include "ui/rewards/ModelStage.h"

namespace Qel::Quarvo {
namespace {

struct ArmorPiece {
  KitloCore::ArmorType Type;
  const char* Piece;
};
// The names must match pieces of both preview bodies, as the same table serves the boy and the
// girl.
constexpr ArmorPiece ARMOR_PIECES[] = {{KitloCore::ArmorType::Boots, "ArmorBoots"},
                                       {KitloCore::ArmorType::Leggings, "ArmorPants"},
                                       {KitloCore::ArmorType::Chestplate, "ArmorChest"},
                                       {KitloCore::ArmorType::Helmet, "ArmorHelmet"},
                                       {KitloCore::ArmorType::Shield, "ArmorShield"}};

}  // namespace

void ArmorPreviewProvider::Open(IClientPlayerController& player) {
  _player = &player;
  if (!_playerModel) {
    _playerModel = LoadModel();
    // _playerModel stays null after a failed load, so the next Open tries again.
    if (!_playerModel) return;
    ApplyCurrentSkin();
  }
  UpdateArmorObjects();
}

// Null while this object has no ModelStage; LoadModel adds one.
Engine::ObjectRef ArmorPreviewProvider::ModelContainer() const {
  const Engine::Ref<ModelStage> stage = Object().Find<ModelStage>(true);
  return stage ? stage->Container() : Engine::ObjectRef();
}

Engine::Ref<Engine::BodyRenderer> ArmorPreviewProvider::LoadModel() {
  const bool isGirl = _container.GameSettings()->Gender() == 0;
  const Engine::ObjectRef body = ModelStage::Of(Object())->AddBody(isGirl ? "Player/PreviewGirl" : "Player/PreviewBoy");
  return body ? body->Find<Engine::BodyRenderer>(true) : Engine::Ref<Engine::BodyRenderer>();
}

void ArmorPreviewProvider::ApplyCurrentSkin() {
  const SkinsManager::Table& skins = _container.SkinsManager()->CurSkinDatas();
  if (skins.All().empty()) return;  // there are none to wear
  // The skin is looked up for the same gender setting by which LoadModel chose the body.
  const SkinMapValue& skin = skins.Get(_container.GameSettings()->GetSavedSkinIdForCurGender());
  _playerModel->Piece().SetTexture(skin.Texture());
  _playerModel->Piece("Hair").SetColor(skin.HairColor);
}

void ArmorPreviewProvider::UpdateArmorObjects() {
  if (!_player || !_playerModel) return;
  const PlayerMob& body = *_player->PlayerMob();
  const EquipmentManager* seen = body.PlayerGo() ? body.PlayerGo()->EquipmentManager : nullptr;
  for (const ArmorPiece& entry : ARMOR_PIECES) {
    const Engine::PieceRef piece = _playerModel->Piece(entry.Piece);
    const ItemPtr worn = body.Armor()->GetArmorItemFromType(entry.Type);
    piece.SetShown(worn != nullptr);
    // Without a body in the world the piece is still shown or hidden rightly, but keeps its former
    // material and enchantment.
    if (!worn || !seen) continue;
    piece.SetMaterial(seen->GetArmorMaterial(entry.Type));
    piece.SetEnchantment(worn->ItemProperties.Enchantment.IsActive());
  }
  _playerModel->Piece("Hair").SetShown(!body.Armor()->Helmet());
}

}  // namespace Qel::Quarvo
