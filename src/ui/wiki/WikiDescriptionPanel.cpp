/*
 * Fills the page of one encyclopedia item: icon, name, description and a table of properties. Open
 * stores the shared options, and InitItem draws everything from their SelectedItem. Step moves
 * that selection through the options and has InitItem draw again when there was a neighbour. The
 * table comes from PropertiesOf, which uses the Properties helper once: a stack row first, then
 * the rows of a block or those of another item.
 */
#include "ui/wiki/WikiDescriptionPanel.h"

#include <algorithm>
#include <charconv>
#include <stdexcept>

#include "blocks/Block.h"
#include "blocks/BlockSet.h"
#include "engine/assets/Resources.h"
#include "engine/gfx/Sprite.h"
#include "engine/scene/Template.h"
#include "engine/text/UpperCase.h"
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "engine/ui/Layouts.h"
#include "entities/projectiles/Rockets.h"
#include "items/ItemDescription.h"
#include "items/ItemSet.h"
#include "kitlo/Utils.h"
#include "mechanics/circuits/RedstoneSet.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/ResourceManager.h"
#include "shell/localization/FillText.h"
#include "ui/widgets/AspectRatioHelper.h"

namespace Qel::Quarvo {

namespace {

// Lists the members of a set in ascending order of value, so front() is the lowest. Values 0 to 31
// are tried; a member beyond them would be left out.
template <class E>
std::vector<E> MembersOf(EnumSet<E> set) {
  std::vector<E> members;
  for (int i = 0; i < 32; ++i)
    if (set.Contains(E(i))) members.push_back(E(i));
  return members;
}

// Keeps references to the item and the texts, so both must outlive it. All moves the rows out, so
// an instance serves for one call.
class Properties {
 public:
  Properties(const Item& item, const ILocalizationController& texts) : _item(item), _texts(texts) {}

  WikiProperties All() {
    // A limit of 1 gives a plain No; with 64, the StackableCountProperty text is filled with the
    // capitalized Yes and 64.
    const int most = _item.MaxStackCount();
    Add(UIElement::StackableProperty,
        most == 1 ? YesOrNo(false) : FillText(Text(UIElement::StackableCountProperty), {YesOrNo(true), most}));
    if (_item.IsBlock || IsRail(_item.ItemId))
      AddBlock(BlockSet::GetBlock(_item.ItemId, _item.DecorId));
    else
      AddItem();
    return std::move(_rows);
  }

 private:
  void Add(UIElement title, std::string value) { _rows.emplace_back(title, std::move(value)); }
  template <class T>
  void AddNumber(UIElement title, T value) {
    Add(title, Number(value));
  }
  static std::string Number(int value) { return std::to_string(value); }
  static std::string Number(float value) {
    char digits[32];
    // Seven significant digits hide the rounding of a float: 0.1f gives 0.1, where nine digits
    // would give 0.100000001. The general format also drops trailing zeros, so 2.0 gives 2.
    return {digits, std::to_chars(digits, std::end(digits), value, std::chars_format::general, 7).ptr};
  }
  std::string Text(UIElement id) const { return _texts.GetDescription(id, {}, UsesEnglish(_texts)); }
  std::string YesOrNo(bool is) const { return Engine::ToCapitals(Text(is ? UIElement::Yes : UIElement::No)); }
  std::string WhenOn(int value) const { return FillText("{0} ({1})", {value, Text(UIElement::WhenActivated)}); }

  void AddBlock(const Block& block) {
    Add(UIElement::FlamableProperty, block.Flammability() == 0 ? YesOrNo(false) : Number(block.Flammability()));
    Add(UIElement::ToolProperty, HarvestTool(block));
    AddNumber(UIElement::HardnessProperty, block.Hardness());
    Add(UIElement::IlluminationProperty, Illumination(block));
    AddNumber(UIElement::ExplosionResistanceProperty, block.BlastResistance());
    Add(UIElement::AffectedByGravityProperty, YesOrNo(!block.CanLevitate()));
    if (block.ExplosionPower() != 0) AddNumber(UIElement::ExplosionPower, block.ExplosionPower());
    const ItemId id = _item.ItemId;
    if (RedstoneSet::IsPoweredRedstoneItemId(id) && id != ItemId::Redstone &&
        id != ItemId::Redstone_Repeater_inactive && id != ItemId::Redstone_Comparator)
      Add(UIElement::PowerOfSignalProperty, Signal(block));
  }

  std::string Illumination(const Block& block) const {
    // The item is the unlit form, whose own light level says nothing of the lit one, so the level
    // comes from the block of the lit form. The furnace below works the same way.
    if (_item.ItemId == ItemId::Inactive_Redstone_Lamp)
      return WhenOn(BlockSet::GetBlock(ItemId::Active_Redstone_Lamp, 0).LightLevel());
    if (_item.ItemId == ItemId::Furnace) return WhenOn(BlockSet::GetBlock(ItemId::Burning_Furnace, 0).LightLevel());
    return Number(block.LightLevel());
  }

  std::string Signal(const Block& block) const {
    if (_item.ItemId == ItemId::Weighted_Pressure_Plate_Light || _item.ItemId == ItemId::Weighted_Pressure_Plate_Heavy)
      return Text(UIElement::PressurePlateEntityDescription);
    if (_item.ItemId == ItemId::Daylight_Sensor) return Text(UIElement::DependsOnLightLevel);
    // A power level of 0 is taken as the switched-off state, so the row shows 15 with the
    // WhenActivated note; a level of 7 shows as 7.
    return block.PowerLevel() == 0 ? WhenOn(15) : Number(block.PowerLevel());
  }

  // The tool that harvests a block: by its name when there is only one, else the kind of tool.
  std::string HarvestTool(const Block& block) const {
    const std::string any = Text(UIElement::AnyTool);
    // Other tools do for leaves and cobwebs too, but shears are made for them.
    const bool isCut = _item.ItemId == ItemId::Leaves || _item.ItemId == ItemId::Cobweb;
    const std::vector<ToolType> all = MembersOf(block.HarvestTools());
    // The lowest tool type stands for the whole set; an empty set, or None as its lowest member,
    // ends in AnyTool.
    const ToolType wanted = isCut ? ToolType::Shears : all.empty() ? ToolType::None : all.front();
    if (wanted == ToolType::None) return any;
    std::vector<const Item*> tools;
    std::ranges::copy_if(ItemSet::GetEquipmentItems(), std::back_inserter(tools),
                         [&](const Item* item) { return item && item->ItemProperties.Tool.ToolType == wanted; });
    if (tools.empty()) return any;
    const Item* named = tools.size() == 1 ? tools.front() : nullptr;
    const std::vector<ItemMaterial> materials = MembersOf(block.HarvestMaterials());
    // Several tools of the kind exist, so the material narrows them down: a block with exactly one
    // harvest material gets the name of the first tool made of it. With no material, with several,
    // or with None, the tool stays unnamed.
    if (!named && materials.size() == 1 && materials.front() != ItemMaterial::None) {
      const auto found =
          std::ranges::find(tools, materials.front(), [](const Item* tool) { return GetItemMaterial(*tool); });
      if (found != tools.end()) named = *found;
    }
    if (named) return _texts.GetDescription(named->ItemId, named->DecorId, UsesEnglish(_texts));
    // Kinds without a text of their own here read as AnyTool, for example shears when several
    // exist and none was named above.
    return wanted == ToolType::Shovel    ? Text(UIElement::ToolShovel)
           : wanted == ToolType::Pickaxe ? Text(UIElement::ToolPickaxe)
           : wanted == ToolType::Axe     ? Text(UIElement::ToolAxe)
                                         : any;
  }

  void AddItem() {
    const ItemProperties& is = _item.ItemProperties;
    // Food ends the method, so an item with food points shows no further rows, even if it is also
    // a potion or a tool.
    if (is.Food.FoodPoints >= 1) return AddNumber(UIElement::NutritionProperty, is.Food.FoodPoints);
    if (is.Potion.PotionType != PotionType::None) {
      if (const auto ticks = GetPotionDuration(is.Potion.PotionType, is.Potion.Lvl, _item.ItemId == ItemId::Arrow))
        AddNumber(UIElement::DurationProperty, *ticks);
    } else if (is.Tool.ToolType != ToolType::None) {
      AddNumber(UIElement::DurabilityProperty, is.Tool.MaxDurability);
      AddNumber(UIElement::DamageProperty, is.Tool.MaxDamage);
    } else if (is.Weapon.WeaponType != WeaponType::None) {
      AddNumber(UIElement::DurabilityProperty, is.Weapon.MaxDurability);
      AddNumber(UIElement::DamageProperty, is.Weapon.MaxDamage);
    } else if (is.Armor.ArmorType != ArmorType::None) {
      AddNumber(UIElement::DurabilityProperty, is.Armor.MaxDurability);
      AddNumber(UIElement::DefenseProperty, is.Armor.DefensePoints);
    } else if (_item.ItemId == ItemId::Rocket) {
      const RocketType type = Rockets::DecorToType(_item.DecorId);
      AddNumber(UIElement::DamageProperty, Rockets::AttackDamage(type));
      AddNumber(UIElement::ExplosionRadiusProperty, Rockets::BlastRad(type));
    } else if (_item.ItemId == ItemId::Carrot_On_A_Stick) {
      // Reached when ToolType is None, so the tool branch above has not shown the durability that
      // this item carries in Tool.
      AddNumber(UIElement::DurabilityProperty, is.Tool.MaxDurability);
    }
  }

  const Item& _item;
  const ILocalizationController& _texts;
  WikiProperties _rows;
};

}  // namespace

WikiProperties PropertiesOf(const Item& item, const ILocalizationController& texts) {
  return Properties(item, texts).All();
}

void WikiDescriptionPanel::OnCreate() {
  OnClick("Previous", [this] { Step(-1); });
  OnClick("Next", [this] { Step(1); });
}

void WikiDescriptionPanel::Open(PanelParams options) {
  _options = std::dynamic_pointer_cast<WikiPanelOptions>(options);
  // Comes before Panel::Open, so bad options throw without opening the screen. The cast gives null
  // for missing options and for those of another type.
  if (!_options || !_options->SelectedItem) throw std::invalid_argument("There is no item to describe");
  Panel::Open(std::move(options));
  InitItem();
}

void WikiDescriptionPanel::AdjustForScreen() {
  WikiScreen::AdjustForScreen();
  Engine::Ref<Engine::GridLayout> rows;
  Bind("Properties", rows);
  GridCellSizeResolver::AdjustGridSize(*rows, GridCellSizeResolver::TallAndWide({616, 84}, {616, 56}));
}

void WikiDescriptionPanel::Step(int by) {
  if (_options->Step(by)) InitItem();
}

void WikiDescriptionPanel::InitItem() {
  const Item& item = *_options->SelectedItem;
  const ILocalizationController& texts = *_container.LocalizationController();
  const bool isEnglish = UsesEnglish(texts);
  Engine::Ref<Engine::Image> icon;
  Bind("Picture", icon);
  icon->SetPicture(_container.ResourceManager()->GetItemIcon(item.ItemId, item.DecorId));
  SetText("Title", GetDescription(item, texts, CustomItemDescriptionType::None, isEnglish));
  // GetBlock is asked for every item here, block or not. Slopes share one description instead of a
  // text by item id.
  const bool isSlope = BlockSet::GetBlock(item.ItemId, item.DecorId).BlockType() == Native::BlockType::Slope;
  SetText("Description", isSlope ? texts.GetDescription(UIElement::SlopeDescription, {}, isEnglish)
                                 : texts.GetExtendedDescription(item.ItemId, item.DecorId, isEnglish));

  const WikiProperties properties = PropertiesOf(item, texts);
  Engine::ObjectRef grid;
  Bind("Properties", grid);
  const auto source = Engine::Resources::Load<Engine::Template>("UI/WikiProperty");
  while (_rows.size() < properties.size()) _rows.push_back(Engine::Instantiate(*source, grid));
  // Rows are added when too few exist and hidden when there are too many: seven for a plain block,
  // followed by three for a tool, leave four inactive.
  for (size_t i = 0; i < _rows.size(); ++i) {
    _rows[i]->SetActive(i < properties.size());
    if (i >= properties.size()) continue;
    Engine::Ref<Engine::Label> title, value;
    Engine::Bind(_rows[i], "Title", title);
    Engine::Bind(_rows[i], "Value", value);
    title->SetText(texts.GetDescription(properties[i].first, {}, isEnglish));
    value->SetText(properties[i].second);
  }
  RefreshItemButtons();
}

void WikiDescriptionPanel::RefreshItemButtons() {
  // Probes both neighbours without moving the selection. At index 0 of the list GetItem(-1) gives
  // null, so Previous goes off; without GetItem both do.
  for (const auto& [name, by] : {std::pair("Previous", -1), {"Next", 1}})
    SetInteractable(name, _options->GetItem && _options->GetItem(_options->SelectedIndex + by));
}

}  // namespace Qel::Quarvo
