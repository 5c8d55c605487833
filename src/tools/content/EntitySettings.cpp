/*
 * Turns a table of creatures, one line for a kind and tabs between the columns, into settings, and
 * writes these as one binary file for each kind. Reading takes two passes: the first collects the
 * raw rows, the second fills their gaps from the rows they are like and computes the settings. A
 * kind may thus be like one that stands further down. MakeInfo sees only completed rows, and what
 * is still empty there gets a default.
 */
#include "tools/content/EntitySettings.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <stdexcept>
#include <utility>

#include "engine/base/Numbers.h"
#include "engine/base/Words.h"
#include "engine/platform/Files.h"
#include "kitlo/enums/CloneId.h"
#include "tools/content/AssetTarget.h"

namespace Qel::Quarvo {
namespace {

// In the order of the table's columns; COLUMNS is their number and has to stay last.
enum Column { KIND, LIKE, BOX, HEALTH, SPEED, DAMAGE, REACH, CHASE, EXPERIENCE, ALSO, COLUMNS };
using Row = std::array<std::string, COLUMNS>;

// Empty text gives an empty list, by which MakeInfo recognises a column that was left out.
std::vector<float> Numbers(std::string_view text) {
  std::vector<float> numbers;
  for (std::string_view word : Engine::Words(text)) {
    const std::optional<float> number = Engine::ReadNumber<float>(word);
    if (!number) throw std::runtime_error("No number: " + std::string(word));
    numbers.push_back(*number);
  }
  return numbers;
}

// Columns missing at the end of a line stay empty. A tab after the tenth column already opens an
// eleventh, which is refused even if nothing follows.
Row ReadRow(std::string_view line) {
  Row row;
  for (int column = 0;; ++column) {
    const size_t tab = line.find('\t');
    if (column == COLUMNS) throw std::runtime_error("Too many columns");
    row[size_t(column)] = line.substr(0, tab);
    if (tab == line.npos) return row;
    line.remove_prefix(tab + 1);
  }
}

// The words of the last column: each is a name with a number, or a switch.
class Extras {
 public:
  // Keeps views into the text, so the row has to live longer than this object.
  explicit Extras(std::string_view text) : _words(Engine::Words(text)) {}

  // The first match wins. As a kind's own words stand before those of its model, "jump=5 jump=3"
  // gives 5 and the kind overrules the model. The equals sign has to follow at once, so that a
  // name does not match the start of a longer one.
  std::string_view Text(std::string_view name) const {
    for (std::string_view word : _words)
      if (word.starts_with(name) && word.substr(name.size()).starts_with('=')) return word.substr(name.size() + 1);
    return {};
  }
  float Number(std::string_view name, float otherwise) const {
    const std::string_view text = Text(name);
    return text.empty() ? otherwise : Numbers(text).at(0);
  }
  // Compares the whole word, so a switch is written without a value. A kind cannot take back a
  // switch that its model has.
  bool Has(std::string_view name) const { return std::ranges::find(_words, name) != _words.end(); }

  void CheckNames() const {
    constexpr std::string_view KNOWN[] = {"sneak",  "fly",   "water",   "lava", "eat",        "shoot",
                                          "climb",  "jump",  "gravity", "fall", "follow",     "armour",
                                          "immune", "knock", "center",  "fat",  "shadowless", "thing"};
    // Without this check a misspelt name would go unnoticed and its default would be used.
    for (std::string_view word : _words)
      if (std::ranges::find(KNOWN, word.substr(0, word.find('='))) == std::end(KNOWN))
        throw std::runtime_error("What is " + std::string(word) + "?");
  }

 private:
  std::vector<std::string_view> _words;
};

CreatureInfo MakeInfo(const Row& row) {
  const Extras also(row[ALSO]);
  also.CheckNames();
  CreatureInfo info;
  const bool isThing = also.Has("thing");

  std::vector<float> box = Numbers(row[BOX]);
  if (box.size() < 2) throw std::runtime_error("Every kind has a box");
  // Extents are half sizes: a box of "0.6 1.8" is as deep as it is wide and gives 0.3, 0.9, 0.3.
  const float width = box[0], height = box[1], depth = box.size() > 2 ? box[2] : width;
  info.BoxCenter = {0, also.Number("center", 0), 0};
  info.BoxExtents = {width / 2, height / 2, depth / 2};

  const std::vector<float> speed = Numbers(row[SPEED]);
  MovementBaseData& move = info.MovementData;
  move.WalkSpeed = speed.empty() ? 0 : speed[0];
  move.RunSpeed = speed.size() < 2 ? move.WalkSpeed : speed[1];
  move.IsAbleToMove = move.CanBouncing = !isThing;
  // The word alone allows climbing, even with a speed of 0.
  move.IsAbleToClimb = !also.Text("climb").empty();
  move.GravityMultiplier = also.Number("gravity", 1);
  move.JumpSpeed = also.Number("jump", 0);
  move.ClimbingSpeed = also.Number("climb", 0);
  move.FlySpeed = also.Number("fly", 0);
  // Speeds that are not given follow from walking: a walk of 2 gives 1.4 in water and 0.8 in lava.
  move.WaterSpeed = also.Number("water", 0.7f * move.WalkSpeed);
  move.LavaSpeed = also.Number("lava", 0.4f * move.WalkSpeed);
  move.SneakSpeed = also.Number("sneak", move.WalkSpeed);
  move.EatingSpeed = also.Number("eat", move.WalkSpeed);
  move.ShootingSpeed = also.Number("shoot", move.WalkSpeed);
  move.FlowingWaterSpeed = 1.4f;
  move.FlowingLavaSpeed = 0.7f;

  info.IsFatMove = also.Has("fat");
  info.HasShadow = !also.Has("shadowless");
  info.SafeFallingDistance = int32_t(also.Number("fall", 3));
  info.MaxFollowDistance = int32_t(also.Number("follow", 8));
  info.Armor = int32_t(also.Number("armour", 0));
  info.KnockBackStrength = also.Number("knock", 5);
  // Takes one name after the other off the front of a list with commas. The min keeps the last
  // name, which no comma follows, from cutting beyond the end.
  for (std::string_view list = also.Text("immune"); !list.empty();) {
    const size_t comma = std::min(list.find(','), list.size());
    const auto potion = KitloCore::FromName<KitloCore::PotionType>(list.substr(0, comma));
    if (!potion) throw std::runtime_error("No potion: " + std::string(list));
    info.Immunity.push_back(*potion);
    list.remove_prefix(std::min(comma + 1, list.size()));
  }

  // Without a number the value that CreatureInfo starts with remains; the same holds for cooldown,
  // chase and experience. Experience needs exactly two numbers, and any other count is passed
  // over.
  if (const std::vector<float> health = Numbers(row[HEALTH]); !health.empty()) info.MaxHealth = health[0];
  const std::vector<float> damage = Numbers(row[DAMAGE]), reach = Numbers(row[REACH]);
  info.AttackDamage.assign(damage.begin(), damage.end());
  if (damage.empty()) info.AttackDamage = {0, 0, 0};
  info.AttackRange = reach.empty() ? 0 : reach[0];
  if (reach.size() > 1) info.AttackCooldown = int32_t(reach[1]);
  if (const std::vector<float> chase = Numbers(row[CHASE]); !chase.empty()) info.MaxChaseDistance = int32_t(chase[0]);
  if (const std::vector<float> experience = Numbers(row[EXPERIENCE]); experience.size() == 2)
    info.ExperienceRange = {int32_t(experience[0]), int32_t(experience[1])};

  // Places from the middle of the lowest block on, as views have them. The young are half as large.
  info.HeadPosition = {0, 0.85f * height - 0.5f, 0};
  info.HPLoveHearts = {0, height - 0.3f, 0};
  info.HPFireParticleShift = {0, height / 2 - 0.5f, 0};
  info.HPFireParticleSizeSpeedLifetime = {width, 1.5f, 0.75f};
  info.HPKidFireParticleShift = {0, height / 4 - 0.5f, 0};
  info.HPKidFireParticleSizeSpeedLifetime = {width / 2, 1.5f, 0.75f};

  // A cell for each block of height that is begun, and those ahead of bodies that are two blocks wide.
  info.OccupiedBlocks.clear();
  // The small deduction keeps a height just above a whole number from beginning another block: 1.8
  // and 2.0 both give 2 cells. Even a flat body has one. A width of 2 and a height of 1.8 make 4
  // cells, two of them at ahead 1; greater widths add no more.
  for (int ahead = 0; ahead <= (width >= 2 ? 1 : 0); ++ahead)
    for (int y = 0; y < std::max(int(std::ceil(height - 0.001f)), 1); ++y) info.OccupiedBlocks.push_back({0, y, ahead});
  return info;
}

}  // namespace

EntitySettings ReadEntitySettings(const std::filesystem::path& content) {
  const std::string text = Engine::Files::ReadText(content / "data/entities.tsv").value_or("");
  std::map<std::string, Row> rows;
  // The map sorts by name, so this keeps the order of the file and the line numbers for errors of
  // the second pass.
  std::vector<std::pair<std::string, int>> order;
  int number = 0;
  bool isHead = true;
  for (std::string_view rest = text; !rest.empty();) {
    const size_t end = std::min(rest.find('\n'), rest.size());
    const std::string_view line = rest.substr(0, end);
    rest.remove_prefix(std::min(end + 1, rest.size()));
    ++number;
    // The exchange comes last on purpose: it is reached only by a line that is neither empty nor a
    // comment, so comments may stand above the head of the table.
    if (line.empty() || line.starts_with('#') || std::exchange(isHead, false)) continue;
    try {
      const Row row = ReadRow(line);
      if (!rows.emplace(row[KIND], row).second) throw std::runtime_error("There are two lines for " + row[KIND]);
      order.emplace_back(row[KIND], number);
    } catch (const std::runtime_error& error) {
      throw std::runtime_error("entities.tsv:" + std::to_string(number) + ": " + error.what());
    }
  }
  EntitySettings settings;
  for (const auto& [kind, line] : order) try {
      const auto id = KitloCore::FromName<KitloCore::EntityId>(kind);
      if (!id) throw std::runtime_error("No kind of entity: " + kind);
      // A copy, so that kinds which are like this one still find its row as it was written.
      Row row = rows[kind];
      for (int steps = 0; !row[LIKE].empty(); ++steps) {
        const auto model = rows.find(row[LIKE]);
        // The limit ends circles, such as two kinds that are like each other. Up to nine models in
        // a chain are followed.
        if (model == rows.end() || steps > 8) throw std::runtime_error("Like which kind?");
        row[LIKE].clear();
        // Starts at LIKE, which was just cleared, and so takes over the model's own model for the
        // next round. If A is like B and B like C, A's gaps are filled from B first and from C
        // only where B is empty too.
        for (int column = LIKE; column < COLUMNS; ++column) {
          if (column == ALSO)  // adds to the entity's own names, which come first
            row[ALSO] += " " + model->second[ALSO];
          else if (row[size_t(column)].empty())
            row[size_t(column)] = model->second[size_t(column)];
        }
      }
      settings.emplace(*id, MakeInfo(row));
    } catch (const std::runtime_error& error) {
      throw std::runtime_error("entities.tsv:" + std::to_string(line) + ": " + error.what());
    }
  return settings;
}

void WriteEntitySettings(const EntitySettings& settings, AssetTarget& assets) {
  for (const auto& [id, info] : settings) {
    KitloCore::ByteWriter file;
    // The two numbers form a head before the settings; whatever loads the file has to read them in
    // this order and with these widths.
    file.Write(int32_t(1));
    file.Write(int16_t(KitloCore::CloneId::Ulbran));
    info.Serialize(file);
    assets.Write("EntitySettings/" + KitloCore::ToString(id) + ".dat", std::as_bytes(file.Bytes()));
  }
}

}  // namespace Qel::Quarvo
