/*
 * Writes and reads what a kind of entity has beyond the common fields. Most kinds share
 * LayoutSerializer, which walks a string of letters from LAYOUTS; traders, zombie traders and
 * armour stands have classes of their own. FindSpeciesSerializer builds the table of them at its
 * first call and afterwards only looks kinds up. The serializers hold nothing that changes, so
 * several kinds can share one. The order of the letters is the order of the bytes, so changing a
 * layout needs a new version and a way to read the old one.
 */
#include "persistence/records/SpeciesRecords.h"

#include <algorithm>
#include <memory>

#include "core/DebugQel.h"
#include "items/Item.h"
#include "persistence/records/ItemSerializerExtensions.h"

namespace Qel::Quarvo {

using enum EntityId;

namespace {

constexpr int CART_SLOTS = 27;  // of the largest load; the cart takes what it has room for

// A value that an entity lacks is saved as 0, so that the entity is not left out.
int32_t ValueOf(const EntityData& entity, size_t i) {
  return i < entity.AdditionalData.size() ? entity.AdditionalData[i] : 0;
}

// --- Most kinds: a few fields, one letter each, in the order in which they are stored.
//   a  age and love            h  health                     H  health, since version 2
//   1..4  so many own values   s  first text: the owner      t  second text: a passenger
//   v  a direction             g  who shot it                b  what it carries
struct Layout {
  // Goes from left to right: "ah2s" is AgeLove, HealF, two numbers, StrData. One digit at most,
  // since every digit starts at the first value and reading replaces them all.
  std::string_view Fields;
  // A layout with 'H' needs 2 or more, since reading passes over that health below 2.
  uint8_t Version;
  std::vector<EntityId> Kinds;
};

// A kind belongs in one row: in MakeTable a later row would replace an earlier one.
const Layout LAYOUTS[] = {
    {"h", 1, {Zombie,    ZombieBaby,    Skeleton,    Lion,       Scorpion,    PolarBear, GrizzlyBear,
              Mummy,     BlackSkeleton, Mantis,      Bird,       Witch,       Eagle,     Ghast,
              IronGolem, Ghost,         PumpkinJack, CookieGood, CookieAngry, Creebez}},
    {"h1", 1, {CursedFrank, PeacefulFish, AggressiveFish, Slime}},
    {"h2", 1, {Creeper}},
    {"1", 1, {Spider, Enderman, PrimedTNT}},
    {"ah", 1, {Cow, Rabbit}},
    {"ah1", 1, {Pig, Chicken}},
    {"ah3", 1, {Sheep}},
    {"ah2s", 1, {Wolf}},
    {"ah3s", 1, {Ocelot}},
    {"ah4s", 1, {Horse, Elephant}},
    {"3", 1, {QuadCopter}},
    {"2s", 1, {Blueprint}},
    {"vg", 1, {Fireball}},
    {"1v", 1, {Rocket}},
    {"stH", 2, {Boat}},
    {"sH", 2, {Cart}},
    {"1H", 2, {CartTNT}},
    {"bH", 2, {CartChest, CartHopper}},
};

class LayoutSerializer final : public BaseSafeEntitySerializer {
 public:
  explicit LayoutSerializer(const Layout& layout) : _layout(layout) {}

 protected:
  uint8_t GetVersion() const override { return _layout.Version; }

  void SerializeSpecificData(ByteWriter& out, const EntityData& entity) const override {
    // `break` leaves the switch and not the loop, so the next letter follows.
    for (char field : _layout.Fields) switch (field) {
        case 'a':
          out.Write(entity.AgeLove);
          break;
        case 'h':
        case 'H':
          out.Write(entity.HealF);
          break;
        case 's':
          out.Write(entity.StrData);
          break;
        case 't':
          out.Write(entity.StrData2);
          break;
        case 'v': {
          // Three numbers are written even without a direction, because the reader takes three in
          // any case.
          const Engine::Vec3 direction = entity.VectorsData.empty() ? Engine::Vec3(0) : entity.VectorsData[0];
          out(direction.x, direction.y, direction.z);
          break;
        }
        case 'g':
          out.Write(entity.OwnerGuid);
          break;
        case 'b': {
          // Reading 'b' expects a load every time, so a cart without a backpack writes an empty
          // one.
          const ItemsHolder<Item> nothing(0);
          BackpackSerializerExtensions::Serialize(out, entity.Backpack ? *entity.Backpack : nothing);
          break;
        }
        default:
          // '3' - '0' is 3, and an entity with two values writes them and a 0. A letter without a
          // case ends here too: 'x' would mean 72 values, so a new letter needs a case in both
          // switches.
          for (size_t i = 0; i < size_t(field - '0'); ++i) out.Write(ValueOf(entity, i));
          break;
      }
  }

  void DeserializeSpecificData(ByteReader& in, uint8_t version, EntityData& entity) const override {
    for (char field : _layout.Fields) switch (field) {
        case 'a':
          in(entity.AgeLove);
          break;
        case 'H':
          // The holder is new, so the load read here is all that the cart has.
          if (version < 2) break;
          [[fallthrough]];
        case 'h':
          in(entity.HealF);
          break;
        case 's':
          in(entity.StrData);
          break;
        case 't':
          in(entity.StrData2);
          break;
        case 'v': {
          // Appended, while writing takes the first vector: the entity must come here without
          // vectors for the direction to survive the next save.
          Engine::Vec3& direction = entity.VectorsData.emplace_back(0);
          in(direction.x, direction.y, direction.z);
          break;
        }
        case 'g':
          in(entity.OwnerGuid);
          break;
        case 'b':
          entity.Backpack = std::make_shared<ItemsHolder<Item>>(CART_SLOTS);
          BackpackSerializerExtensions::Deserialize(in, *entity.Backpack);
          break;
        default: {
          std::vector<int32_t> values(size_t(field - '0'));
          for (int32_t& value : values) in(value);
          entity.AdditionalData = std::move(values);
          break;
        }
      }
  }

 private:
  // Only a reference: the layout must outlive the serializer, as the rows of LAYOUTS do.
  const Layout& _layout;
};

// --- Kinds with a serializer of their own

class SafeTraderSerializer final : public BaseSafeEntitySerializer {
  static constexpr size_t MOST = 255;  // bargains that a byte can count

  uint8_t GetVersion() const override { return 1; }

  void SerializeSpecificData(ByteWriter& out, const EntityData& entity) const override {
    // The two values get a byte each and come back as 0 to 255.
    out(uint8_t(ValueOf(entity, 0)), uint8_t(ValueOf(entity, 1)), entity.HealF);
    const std::span blocked(entity.BlockedBargains.data(), std::min(entity.BlockedBargains.size(), MOST));
    out.Write(uint8_t(blocked.size()));
    out.WriteBytes(blocked);
    // The count is written before the pairs, and `left` keeps the loop to it: of 300 bargains the
    // first 255 are written and the other 45 only walked over.
    size_t left = std::min(entity.FinishedBargains.size(), MOST);
    out.Write(uint8_t(left));
    for (const auto& [bargain, count] : entity.FinishedBargains)
      if (left > 0) --left, out(bargain, count);
    out.Write(entity.AgeLove);
  }

  void DeserializeSpecificData(ByteReader& in, uint8_t, EntityData& entity) const override {
    // Declarators are evaluated from left to right; two reads as arguments of one call would have
    // no fixed order.
    const int32_t first = in.Read<uint8_t>(), second = in.Read<uint8_t>();
    entity.AdditionalData = {first, second};
    in(entity.HealF);
    ReadBargains(in, entity);
    in(entity.AgeLove);
  }
};

class SafeZombieTraderSerializer final : public BaseSafeEntitySerializer {
  uint8_t GetVersion() const override { return 1; }

  void SerializeSpecificData(ByteWriter& out, const EntityData& entity) const override {
    // Here the number of values is stored, so it may differ from one entity to the next.
    out(entity.HealF, int32_t(entity.AdditionalData.size()));
    for (int32_t value : entity.AdditionalData) out.Write(value);
  }
  void DeserializeSpecificData(ByteReader& in, uint8_t, EntityData& entity) const override {
    in(entity.HealF);
    std::vector<int32_t> values(in.ReadCount(sizeof(int32_t)));
    for (int32_t& value : values) in(value);
    entity.AdditionalData = std::move(values);
  }
};

class SafeArmorStandSerializer final : public BaseSafeEntitySerializer {
  uint8_t GetVersion() const override { return 1; }

  void SerializeSpecificData(ByteWriter& out, const EntityData& entity) const override {
    ArmorItemsSerializerExtentions::ArmorItems worn;
    // With fewer than five items the other places stay null; those beyond the fifth are left out.
    std::copy_n(entity.ArmorItems.begin(), std::min(entity.ArmorItems.size(), worn.size()), worn.begin());
    ArmorItemsSerializerExtentions::Serialize(out, worn);
  }
  void DeserializeSpecificData(ByteReader& in, uint8_t, EntityData& entity) const override {
    const auto worn = ArmorItemsSerializerExtentions::Deserialize(in);
    // Null places are kept, so an item's index still tells its slot.
    entity.ArmorItems.assign(worn.begin(), worn.end());
  }
};

using Table = std::map<EntityId, std::shared_ptr<const IEntitySerializer>>;

Table MakeTable() {
  Table table;
  for (const Layout& layout : LAYOUTS) {
    const auto serializer = std::make_shared<LayoutSerializer>(layout);
    for (EntityId id : layout.Kinds) table[id] = serializer;
  }
  const auto trader = std::make_shared<SafeTraderSerializer>();
  // Goes by the numbers of the enum: a kind put between these two becomes a trader here.
  for (int id = int(Farmer); id <= int(Leatherworker); ++id) table[EntityId(id)] = trader;
  table[TraderBaby] = trader;
  table[ZombieTrader] = table[ZombieTraderBaby] = std::make_shared<SafeZombieTraderSerializer>();
  table[ArmorStand] = std::make_shared<SafeArmorStandSerializer>();
  return table;
}

}  // namespace

const IEntitySerializer* FindSpeciesSerializer(EntityId id) {
  // C++ lets one thread build it while others wait. It does not change afterwards, so the returned
  // pointers hold until the program ends.
  static const Table TABLE = MakeTable();
  const auto found = TABLE.find(id);
  return found == TABLE.end() ? nullptr : found->second.get();
}

void ReadBargains(ByteReader& in, EntityData& trader) {
  const auto blocked = in.ReadBytes(in.Read<uint8_t>());
  trader.BlockedBargains.assign(blocked.begin(), blocked.end());
  for (int left = in.Read<uint8_t>(); left > 0; --left) {
    const auto bargain = in.Read<uint8_t>();
    // The count is read even for a bargain that is there already, or the next pair would start a
    // byte early. The first count wins: 7 with 2, then 7 with 5, leaves 2.
    if (!trader.FinishedBargains.emplace(bargain, in.Read<uint8_t>()).second)
      Core::DebugQel::LogError("[TraderSerializer] - Double deserialize item '" + std::to_string(bargain) + "'");
  }
}

}  // namespace Qel::Quarvo
