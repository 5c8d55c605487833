/*
 * Fetches or reads a page, finds the script it names, and turns that script's layers into a saved
 * plan. Convert decides whether its source is an address, a file or a folder, and has ReadFile or
 * DownloadBlueprintByUrl gather a Source: name, script and compass. Process then parses the
 * script, lays the drawn places on a grid and translates each block name; Save finds a free plan
 * name. The steps report trouble by throwing, and Convert turns that into a message for the one
 * source, so the other files of a folder still get their turn.
 */
#include "tools/import/BlueprintsConverter.h"

#include <algorithm>
#include <charconv>
#include <map>
#include <nlohmann/json.hpp>
#include <stdexcept>

#include "blueprints/files/BlueprintHelper.h"
#include "blueprints/files/BlueprintSerializationExtentions.h"
#include "core/DebugQel.h"
#include "engine/base/Numbers.h"
#include "engine/base/Words.h"
#include "engine/net/Http.h"
#include "engine/platform/Files.h"
#include "helpers/paths/PathHelper.h"
#include "native/BlockDatas.h"
#include "tools/import/StringToBlockMap.h"

namespace Qel::Quarvo::Converter {

namespace fs = std::filesystem;
using Core::DebugQel::LogError;
using KitloCore::Direction;

namespace {

// FindScript knows the link to the layers by this text within quotes.
constexpr std::string_view SCRIPT = "LayerMap_";
constexpr size_t SCRIPT_HEAD = 15;  // length of the text before the layers

// The drawing is flat: its y becomes z in the plan, while the layer's number gives the height. `h`
// is the block's name, as StringToBlockMap takes it.
struct Element {
  int x, y;  // as they are drawn
  std::string h;
};
using Layers = std::map<int, std::vector<Element>>;

Layers ReadLayers(std::string_view script) {
  if (script.starts_with("\xEF\xBB\xBF")) script.remove_prefix(3);  // the mark of a UTF-8 file is no letter
  if (script.size() < SCRIPT_HEAD) throw std::runtime_error("Its script is too short.");
  // The parser accepts nothing but one whole JSON value, so the head must be cut off exactly. Its
  // errors are std::exceptions too and reach Convert.
  const nlohmann::json all = nlohmann::json::parse(script.substr(SCRIPT_HEAD));
  Layers layers;
  for (const auto& [number, elements] : all.items()) {
    const auto place = Engine::ReadNumber<int>(number);
    if (!place) throw std::runtime_error("A layer has no number.");
    std::vector<Element>& layer = layers[*place];
    for (const nlohmann::json& element : elements)
      layer.push_back({element.at("x"), element.at("y"), element.at("h").get<std::string>()});
  }
  return layers;
}

// The cells of an axis begin at the smallest place, as far apart as the two smallest are.
class Axis {
 public:
  // The set sorts the places and drops repeats. From 10, 26 and 42 come first 10, step 16 and
  // count (42 - 10) / 16 + 1 = 3. A single place leaves the step 0 and counts 1; no places count
  // 0.
  Axis(const Layers& layers, int Element::*place) : _place(place) {
    std::set<int> places;
    for (const auto& [number, layer] : layers)
      for (const Element& element : layer) places.insert(element.*place);
    if (places.empty()) return;
    _first = *places.begin();
    // Worked out in 64 bits, since the distance between two ints may not fit into an int.
    if (places.size() > 1) _step = int64_t(*std::next(places.begin())) - _first;
    _count = _step ? (*places.rbegin() - _first) / _step + 1 : 1;
  }
  int64_t Count() const { return _count; }
  // With first 10 and step 16, place 26 is cell 1. Place 30 is warned about and rounded down to
  // cell 1 as well, where Process throws if that cell is already filled. A step of 0 must not
  // reach the division.
  int CellOf(const Element& element) const {
    const int64_t way = int64_t(element.*_place) - _first;
    if (_step && way % _step != 0)
      Core::DebugQel::LogWarning("a cell does not lie in the grid, at " + std::to_string(element.*_place));
    return _step ? int(way / _step) : 0;
  }

 private:
  // A pointer to a member lets the same class measure x and y.
  int Element::*const _place;
  int64_t _first = 0, _step = 0, _count = 0;
};

// Lines and tabs part a page.
template <class F>
void ForEachLine(std::string_view page, F take) {
  while (!page.empty()) {
    // Without a further separator `find_first_of` gives npos, which becomes the length of the
    // rest. The same limit below keeps remove_prefix from going past the end.
    const size_t end = std::min(page.find_first_of("\n\t"), page.size());
    take(Engine::Trim(page.substr(0, end)));
    page.remove_prefix(std::min(end + 1, page.size()));
  }
}

// An address may lack its beginning: "example.org/blueprint/7/tower".
std::string Completed(const std::string& source) {
  // Only a first part with a dot or colon inside counts as a host. "plans/house.html" and
  // "./house.html" therefore remain paths, and so does whatever exists as a file.
  const std::string host = source.substr(0, source.find('/'));
  const bool isHost = host.size() < source.size() && !host.starts_with('.') && host.find_first_of(".:") != host.npos;
  return isHost && !Engine::Http::IsWebAddress(source) && !Engine::Files::Exists(source) ? "http://" + source : source;
}

// A browser that saves "My house.html" lets it name "My%20house_files".
std::string Unescaped(std::string_view link) {
  std::string plain;
  while (!link.empty()) {
    uint8_t code = 0;
    // Both characters after the percent sign must be hex digits: "%20" becomes a space, while
    // "%2", "%zz" or a lone "%" stay as they are.
    const bool isCode = link.size() > 2 && link[0] == '%' &&
                        std::from_chars(link.data() + 1, link.data() + 3, code, 16).ptr == link.data() + 3;
    plain += isCode ? char(code) : link[0];
    link.remove_prefix(isCode ? 3 : 1);
  }
  return plain;
}

std::string ReadText(const fs::path& file) {
  const auto text = Engine::Files::ReadText(file);
  if (!text) throw std::runtime_error(file.string() + " cannot be read.");
  return *text;
}

}  // namespace

// Sources of script tags win over other quoted mentions, which count only if there is no such tag.
// Being sets, they hold a link once however often the page repeats it; two different links are an
// error, as nothing tells which building is meant.
std::string BlueprintsConverter::FindScript(std::string_view page) {
  std::set<std::string> tags, mentions;  // sources of <script> tags; other quoted texts
  ForEachLine(page, [&](std::string_view line) {
    // Quotes are taken in pairs, the search going on behind the closing one. `close` has to be set
    // before any `continue`, because the loop's step uses it.
    for (size_t open = line.find('"'), close; open != std::string_view::npos; open = line.find('"', close + 1)) {
      close = line.find('"', open + 1);
      if (close == std::string_view::npos) break;
      const std::string_view text = line.substr(open + 1, close - open - 1);
      if (text.find(SCRIPT) == std::string_view::npos) continue;
      const bool isTag = line.starts_with("<script") && line.substr(0, open).ends_with("src=");
      (isTag ? tags : mentions).emplace(text);
    }
  });
  const std::set<std::string>& scripts = tags.empty() ? mentions : tags;
  if (scripts.size() == 1) return *scripts.begin();
  throw std::runtime_error(scripts.empty() ? "It names no layers." : "It names several buildings.");
}

std::string BlueprintsConverter::Resolve(std::string_view page, std::string_view link) {
  if (Engine::Http::IsWebAddress(link)) return std::string(link);
  // A slash in the query or fragment would mislead the searches for the path and the folder below.
  page = page.substr(0, page.find_first_of("?#"));
  const size_t host = page.find("//") + 2, path = std::min(page.find('/', host), page.size());
  if (link.starts_with("//")) return std::string(page.substr(0, host - 2)).append(link);
  if (link.starts_with('/')) return std::string(page.substr(0, path)).append(link);
  // For a page at /a/b the link "c.js" leads to /a/c.js. A page with no path has no slash to cut
  // at and is itself the folder.
  const std::string folder(path == page.size() ? page : page.substr(0, page.rfind('/')));
  return folder + "/" + std::string(link);
}

std::shared_ptr<Blueprint> BlueprintsConverter::Process(std::string_view script, const CompassController& compass) {
  const Layers layers = ReadLayers(script);
  const Axis x(layers, &Element::x), z(layers, &Element::y);
  // Counts are 64 bits wide and may be huge; limiting them first keeps the cast to int from
  // wrapping to a small or negative size.
  const auto limited = [](int64_t size) { return int(std::min<int64_t>(size, INT16_MAX)); };
  auto plan = std::make_shared<Blueprint>();
  plan->Size = {limited(x.Count()), int(layers.size()), limited(z.Count())};
  // Comes before the resize, so that the size is checked before memory is taken for it.
  BlueprintSerializationExtentions::CheckSize(plan->Size);
  plan->Items.resize(size_t(plan->Size.x) * size_t(plan->Size.y) * size_t(plan->Size.z));
  const StringToBlockMap map(compass);
  std::set<size_t> filled;
  for (const auto& [number, layer] : layers) {
    // The map's numbers are distinct, so if all lie between 1 and their count there is no gap.
    // Layers 1, 2 and 4 make a height of 3, and 4 is refused.
    if (number < 1 || number > plan->Size.y) throw std::runtime_error("A layer is missing.");
    for (const Element& element : layer) {
      const size_t cell = plan->IndexOf(x.CellOf(element), number - 1, z.CellOf(element));
      // Two elements in one cell spoil the whole plan, whereas an unknown name below costs just
      // its own block.
      if (!filled.insert(cell).second) throw std::runtime_error("Two blocks stand in one cell.");
      try {
        plan->Items[cell] = map.Block(element.h);
      } catch (const std::invalid_argument&) {
        plan->Items[cell] = BlockDatas::AirBlock;
        // The set lives as long as the converter, so a name is logged once even if many files use
        // it.
        if (_invalidElements.insert(element.h).second) LogError("Can't convert string '" + element.h + "'");
      }
    }
  }
  return plan;
}

// --- Where pages come from

BlueprintsConverter::Source BlueprintsConverter::ReadFile(const fs::path& file) const {
  Source source{.Name = file.filename().string()};
  const std::string text = ReadText(file);
  if (_wish.IsScript) {
    source.Script = text;
    // A bare script has no page to take a compass from, so North is assumed unless wished
    // otherwise.
    source.Compass.emplace(_wish.North.value_or(Direction::North));
    return source;
  }
  // With a wished North the page's compass is not looked for, so a page without one can still be
  // converted.
  source.Compass = _wish.North ? CompassController(*_wish.North) : CompassController::OfPage(text);
  std::string link = FindScript(text);
  // The link is first tried as written, for a file may really have "%20" in its name.
  if (!Engine::Files::Exists(file.parent_path() / link)) link = Unescaped(link);
  // Normalising folds inner steps back, so "a/../../b" shows its leading ".." to the check below.
  // The script has to lie in the page's folder or beneath it.
  const fs::path script = fs::path(link).lexically_normal();
  if (script.is_absolute() || script.begin()->string() == "..")
    throw std::runtime_error("Its layers do not lie beside it.");
  source.Script = ReadText(file.parent_path() / script);
  return source;
}

BlueprintsConverter::Source BlueprintsConverter::DownloadBlueprintByUrl(const std::string& address) const {
  const std::string page = _fetch(address);
  const std::string script = Resolve(address, FindScript(page));
  if (!Engine::Http::IsWebAddress(script)) throw std::runtime_error("Its layers do not lie on the web.");
  Source source{.Name = "generic"};
  source.Compass = _wish.North ? CompassController(*_wish.North) : CompassController::OfPage(page);
  // Of ".../blueprint/12345/some-name" the number.
  const std::string_view plain = std::string_view(address).substr(0, address.find_first_of("?#"));
  // Empty parts are skipped, so a slash at the end changes nothing. The host counts as a part:
  // with three or more the last but one is the name, otherwise it remains "generic".
  std::vector<std::string_view> parts;
  for (size_t at = plain.find("//") + 2; at < plain.size();) {
    const size_t end = std::min(plain.find('/', at), plain.size());
    if (end > at) parts.push_back(plain.substr(at, end - at));
    at = end + 1;
  }
  if (parts.size() > 2 && PathHelper::IsPlainName(parts[parts.size() - 2])) source.Name = parts[parts.size() - 2];
  source.Script = _fetch(script);
  return source;
}

// If "House" is taken it tries "House (2)", then "House (3)". The plan itself is renamed, which is
// how Convert can tell the final name.
void BlueprintsConverter::Save(Blueprint& plan, const std::string& name) const {
  std::set<std::string> taken;
  for (const auto& [id, other] : BlueprintHelper::GetBlueprints(true)) taken.insert(other->Name());
  std::string free = name;
  for (int i = 2; taken.contains(free); ++i) free = name + " (" + std::to_string(i) + ")";
  plan.SetName(free);
  if (!BlueprintSerializationExtentions::Serialize(plan, false).Success)
    throw std::runtime_error("The plan cannot be written.");
}

void BlueprintsConverter::Convert(const std::string& source,
                                  const std::function<void(const std::string&, const std::string&)>& tell) {
  const std::string where = Completed(source);
  // Runs one source from reading to saving. `what` names it in an error message; plans saved
  // before the error stay and have already been told.
  const auto convert = [&](const std::string& what, const auto& read) {
    std::string name = what;
    try {
      const Source source = read();
      // Each compass needs a Process of its own, as the directions are worked into the blocks.
      const auto save = [&](const CompassController& compass, const std::string& as) {
        const auto plan = Process(source.Script, compass);
        Save(*plan, as);
        tell(plan->Name(), "");
      };
      if (!Engine::Http::IsWebAddress(where)) return save(*source.Compass, source.Name);
      const Direction north = source.Compass->Direction;
      // A download is named after its North, and the three other sides follow as "_extra_" plans
      // if wished.
      save(*source.Compass, source.Name + "_" + KitloCore::ToString(north));
      if (!_wish.AllDirections) return;
      for (const Direction other : {Direction::South, Direction::East, Direction::North, Direction::West})
        if (other != north) save(CompassController(other), source.Name + "_extra_" + KitloCore::ToString(other));
    } catch (const std::exception& error) {
      tell(name, error.what());
    }
  };
  if (Engine::Http::IsWebAddress(where)) return convert(where, [&] { return DownloadBlueprintByUrl(where); });
  if (!fs::is_directory(where)) return convert(where, [&] { return ReadFile(where); });
  for (const std::string& file : Engine::Files::List(where)) {
    if (fs::is_directory(fs::path(where) / file)) continue;
    convert(file, [&] {
      Source source = ReadFile(fs::path(where) / file);
      // Searching from 1 keeps at least one letter of the name. It is cut only if something
      // follows the dash.
      const size_t end = source.Name.find(" -", 1);  // "House - from somewhere.html"
      if (end != std::string::npos && end + 2 < source.Name.size()) source.Name.resize(end);
      return source;
    });
  }
}

}  // namespace Qel::Quarvo::Converter
