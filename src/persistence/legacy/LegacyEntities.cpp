#include "persistence/legacy/LegacyEntities.h"

#include <algorithm>
#include <bit>

#include "persistence/legacy/LegacyTiles.h"
#include "persistence/records/SpeciesRecords.h"
#include "shell/records/EntityDataExtensions.h"
#include "shell/records/LeadData.h"

namespace Qel::Quarvo::LegacyEntities {

using enum EntityId;

namespace {

constexpr uint8_t HAS_COMMON_DATA = 128;  // flag in the version number
constexpr int ALL = 127;                  // versions

// --- Most kinds: the fields of each version. Small letters: the low byte comes first; capitals: the high one.
//   h H  health       l L  age and love       o  six letters: the owner       t  twelve letters: the id of a plan
//   i I  a number, s S  a short one, b  a byte: into the own value whose index follows
struct Form {
  int First, Last;  // versions
  std::string_view Fields;
  int Size = -1;  // bytes; else that of the kind. Some differ from what is read: later records stand behind them
};
struct Layout {
  std::vector<EntityId> Kinds;
  int Size;
  std::vector<int32_t> Values;  // AdditionalData of the kind, where the record has none
  std::vector<Form> Forms;      // no form: nothing is read
};

const Layout LAYOUTS[] = {
    {{Zombie, ZombieBaby, Skeleton, Lion, Scorpion, PolarBear, GrizzlyBear, BlackSkeleton}, 4, {}, {{1, 1, "h"}}},
    {{Mummy}, 1, {}, {{1, 1, "h", 4}}},
    {{Mantis, Eagle, Ghast}, 0, {}, {{1, 1, "h", 4}}},
    {{Pig}, 10, {0}, {{1, 1, "LI0"}, {2, 2, "LI0h"}}},
    {{Chicken}, 10, {0}, {{0, 0, "I0"}, {64, 64, "I0"}, {1, 1, "i0l"}, {2, 2, "i0lh"}}},
    {{Cow, Rabbit}, 6, {}, {{1, 1, "l"}, {2, 2, "lh"}}},
    {{Sheep}, 12, {0, 0, 0}, {{0, 1, "I2b0b1"}, {64, 64, "I2b0b1"}, {2, 2, "i2b0b1l"}, {3, 3, "i2b0b1lh"}}},
    {{Spider}, 0, {0}, {{0, 0, "", 1}, {1, 1, "h"}, {64, 64, "I0o", 4}}},
    {{Creeper}, 6, {0, 0}, {{1, 1, "b0b1h"}, {0, ALL, "b0b1"}}},
    {{PrimedTNT}, 1, {0}, {{0, ALL, "b0"}}},
    {{PeacefulFish}, 8, {0}, {{1, 1, "I0h"}, {0, ALL, "I0"}}},
    {{AggressiveFish}, 14, {0}, {{1, 1, "I0oh"}, {0, ALL, "I0o"}}},
    {{Blueprint}, 20, {0, 0}, {{0, ALL, "i0i1t"}}},
    {{Horse, Elephant},
     18,
     {0, 0, 0, 0},
     {{0, 0, "I0I1o"},
      {1, 1, "b0b1o"},
      {2, 2, "b0b1ol"},
      {3, 3, "b0b1olh"},
      {4, 4, "b0b1olhs2"},
      {5, ALL, "b0b1olhs2s3"}}},
    {{Wolf}, 20, {0, 0}, {{0, 0, "I0o"}, {1, 1, "I0ol"}, {2, 2, "I0olh"}, {3, ALL, "I0olhi1"}}},
    {{Ocelot},
     24,
     {0, 0, -1},
     {{0, 0, "I0o"}, {1, 1, "I0ol"}, {2, 2, "I0olh"}, {3, 3, "I0olhi1"}, {4, ALL, "I0olhi1i2"}}},
    {{Bird}, 4, {}, {{0, ALL, "h"}}},
    {{Witch, IronGolem, Enderman}, 4, {}, {{0, ALL, "H"}}},
    {{CartTNT}, 2, {0}, {{0, ALL, "S0"}}},
    {{Slime}, 5, {0}, {{0, ALL, "Hb0"}}},
};

float ReadFloat(ByteReader& in) { return std::bit_cast<float>(in.Read<int32_t>()); }

// A byte for each letter; zeros fill the end.
std::string ReadLetters(ByteReader& in, size_t count) {
  std::string text;
  auto letters = in.ReadBytes(count);
  while (!letters.empty() && letters.back() == 0) letters = letters.first(letters.size() - 1);
  for (uint8_t letter : letters) {
    if (letter >= 0x80) text += char(0xC0 | letter >> 6);
    text += char(letter < 0x80 ? letter : 0x80 | (letter & 0x3F));
  }
  return text;
}

int32_t ReadValue(ByteReader& in, char form) {
  switch (form) {
    case 'i':
      return in.ReadLittle<int32_t>();
    case 'I':
      return in.Read<int32_t>();
    case 's':
      return in.ReadLittle<int16_t>();
    case 'S':
      return in.Read<int16_t>();
    default:
      return in.Read<uint8_t>();
  }
}

void ReadFields(ByteReader in, std::string_view fields, const std::vector<int32_t>& values, EntityData& entity) {
  if (std::ranges::any_of(fields, [](char field) { return field >= '0' && field <= '9'; }))
    entity.AdditionalData = values;
  for (size_t i = 0; i < fields.size(); ++i) switch (fields[i]) {
      case 'h':
        entity.HealF = in.ReadLittle<float>();
        break;
      case 'H':
        entity.HealF = ReadFloat(in);
        break;
      case 'l':
        entity.AgeLove = in.ReadLittle<int16_t>();
        break;
      case 'L':
        entity.AgeLove = in.Read<int16_t>();
        break;
      case 'o':
        entity.StrData = ReadLetters(in, 6);
        break;
      case 't':
        entity.StrData = ReadLetters(in, 12);
        break;
      default: {
        const int32_t value = ReadValue(in, fields[i]);
        entity.AdditionalData[size_t(fields[++i] - '0')] = value;
        break;
      }
    }
}

// --- Kinds with a form of their own. They leave the reader behind their record.

void ReadTrader(ByteReader& in, int version, EntityData& entity) {
  if (version == 0) return;
  const int32_t tier = in.Read<uint8_t>(), reputation = in.ReadLittle<int32_t>();
  entity.AdditionalData = {tier, reputation};
  if (version >= 2) entity.HealF = in.ReadLittle<float>();
  ReadBargains(in, entity);
  if (version >= 3) entity.AgeLove = in.Read<int16_t>();
}

void ReadZombieTrader(ByteReader& in, int, EntityData& entity) {
  entity.HealF = ReadFloat(in);
  std::vector<int32_t> values(in.ReadCount(sizeof(int32_t)));
  for (int32_t& value : values) in(value);
  entity.AdditionalData = std::move(values);
}

// Reads who sits in a vehicle: two ids in one text.
void ReadSeats(ByteReader& in, int, EntityData& entity) {
  entity.StrData = LegacyTiles::ReadText(in);
  const std::string second = LegacyTiles::ReadText(in);
  if (!second.empty()) entity.StrData += ";" + second;
}

void ReadLoad(ByteReader& in, int, EntityData& entity) {
  ByteReader load = in;
  in.Skip(TileCfg::SIZE);
  entity.Backpack = LegacyTiles::ReadLoad(load);
}

using ReadKind = void (*)(ByteReader& in, int version, EntityData& entity);

ReadKind FindOddKind(EntityId id) {
  if ((id >= Farmer && id <= Leatherworker) || id == TraderBaby) return ReadTrader;
  if (id == ZombieTrader || id == ZombieTraderBaby) return ReadZombieTrader;
  if (id == Boat || id == Cart) return ReadSeats;
  if (id == CartChest || id == CartHopper) return ReadLoad;
  return nullptr;
}

void ReadOwnData(ByteReader& in, int version, EntityData& entity) {
  if (const ReadKind read = FindOddKind(entity.Id)) return read(in, version, entity);
  const auto* layout =
      std::ranges::find_if(LAYOUTS, [&](const Layout& row) { return std::ranges::count(row.Kinds, entity.Id) > 0; });
  if (layout == std::end(LAYOUTS)) return;  // nothing is known of what it adds
  const auto form =
      std::ranges::find_if(layout->Forms, [&](const Form& one) { return version >= one.First && version <= one.Last; });
  const bool isKnown = form != layout->Forms.end();
  if (isKnown) ReadFields(in, form->Fields, layout->Values, entity);
  in.Skip(size_t(isKnown && form->Size >= 0 ? form->Size : layout->Size));
}

// --- The fields that all kinds have in common

KitloCore::PotionData ReadPotion(ByteReader& in) {
  KitloCore::PotionData potion;
  potion.PotionType = KitloCore::PotionType(in.Read<int16_t>());
  potion.Lvl = in.Read<int16_t>();
  in(potion.Duration, potion.FullDuration);
  return potion;
}

void ReadCommonData(ByteReader& in, const std::string& player, EntityData& entity) {
  constexpr size_t POTION = 20;  // bytes
  const auto version = in.Read<int16_t>();
  auto& potions = entity.PotionData.emplace();
  for (size_t left = in.CheckCount(std::max<int16_t>(in.Read<int16_t>(), 0), POTION); left > 0; --left)
    potions.push_back(ReadPotion(in));
  if (version >= 2 && in.Read<int16_t>() != 0) {
    entity.LeadKnot = std::make_shared<LeadData>();
    if (!LegacyTiles::ReadText(in).empty()) entity.LeadKnot->PlayerId = player;
    for (float* part : {&entity.LeadKnot->Pos.x, &entity.LeadKnot->Pos.y, &entity.LeadKnot->Pos.z})
      *part = ReadFloat(in);
  }
  if (version >= 3) entity.Dimension = DimensionType(in.Read<int16_t>());
  if (version >= 4) entity.SpawnType = TerrainSpawnType(in.Read<int16_t>());
  if (version >= 5) in(entity.Guid);
  if (version >= 6) in(entity.Timestamp);
  if (version >= 7) in(entity.PrefabVariant);
}

}  // namespace

std::optional<EntityData> Read(ByteReader& in, const std::string& player) {
  const EntityCfg head = EntityDataExtensions::Deserialize_MC(in);
  EntityData entity;
  EntityDataExtensions::Init(entity, EntityId(head.Id), head);
  if (head.Version & HAS_COMMON_DATA) ReadCommonData(in, player, entity);
  if (entity.Id == Fireball) return {};
  ReadOwnData(in, head.Version & ~HAS_COMMON_DATA, entity);
  return entity;
}

}  // namespace Qel::Quarvo::LegacyEntities
