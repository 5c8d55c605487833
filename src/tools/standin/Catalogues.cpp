/*
 * Keeps one list of entries in memory, mirrored in catalogue.json, with the entries' files in
 * folders beside it. Answer picks a handler by the path of the call; lasting changes to the list
 * end in Save, and refusals are thrown as Refusal from wherever they arise. An upload takes three
 * steps: Upload hands out a folder name, Take stores files under it, and a second call to Upload
 * marks the entry as done. Publish then makes a listed entry, from a copy of such an upload or,
 * for plans, from a folder that Take has filled.
 */
#include "tools/standin/Catalogues.h"

#include <httplib.h>

#include <algorithm>
#include <cctype>
#include <cstdlib>
#include <fstream>
#include <random>
#include <sstream>
#include <utility>

#include "engine/platform/Files.h"
#include "engine/text/UpperCase.h"
#include "kitlo/EncryptionLib.h"

namespace Qel::Tools {

namespace {

namespace fs = std::filesystem;
using Json = Catalogues::Json;

// Lists of worlds and packs, by the numbers of their types. Those from Snowball fight on are maps for rounds.
constexpr const char* LISTS[] = {"EditorsChoice",      "TopDownloads",  "TopLikes", "New",     "MyUploads",
                                 "TopLikesLast30Days", "SnowballFight", "EggWars",  "BedWars", "SkyWars",
                                 "WeaponFight"};
// Where the maps begin in LISTS. Positions there are also the numbers that Publish reads and
// ShowToModerator sends, so 7 is EggWars; inserting a name in the middle would shift them.
constexpr int FIRST_MAP = 6;
struct Tab {
  const char *Name, *Title;
};
// ShowTabs sends position plus one as the number of a tab, and treats the first of these
// specially, so EditorsChoice must stay in front.
constexpr Tab SHARED_TABS[] = {{"EditorsChoice", "The best"},
                               {"TopLikes", "Most liked"},
                               {"TopDownloads", "Most played"},
                               {"New", "New"},
                               {"MyUploads", "My own"}};
// Publish turns a CategoryId into a position here and ShowToModerator turns it back, both counting
// from 1.
constexpr Tab PLAN_TABS[] = {{"Houses", "Houses"}, {"Castles", "Castles"}, {"Farms", "Farms"}, {"Decor", "Decor"}};

const Refusal NOT_FOUND{404, 0, ""}, FORBIDDEN{403, 0, ""}, FULL{507, 0, ""};

// Decides whether a text may serve as one part of a path. Slashes and backslashes fail, so a name
// cannot bring further folders with it.
bool IsPlain(const std::string& name) {
  const bool isSound = std::ranges::all_of(
      name, [](unsigned char c) { return std::isalnum(c) || c == '.' || c == '_' || c == '-' || c == ' '; });
  // Barring a dot in front rules out "." and "..", which would otherwise pass the test of
  // characters and lead out of the folder.
  return isSound && !name.empty() && name[0] != '.' && name.size() <= 100;
}

// Takes 36 characters with hyphens at positions 8, 13, 18 and 23 and hex digits of either case
// elsewhere. What passes holds neither dot nor slash, so it can be used as a folder name without
// IsPlain.
bool IsGuid(const std::string& name) {
  constexpr std::string_view FORM = "xxxxxxxx-xxxx-xxxx-xxxx-xxxxxxxxxxxx";
  if (name.size() != FORM.size()) return false;
  for (size_t i = 0; i < FORM.size(); ++i)
    if (FORM[i] == '-' ? name[i] != '-' : !std::isxdigit(static_cast<unsigned char>(name[i]))) return false;
  return true;
}

// With its "f" and without hyphens, such a name can never pass IsGuid. Take relies on that: a name
// of this form is open only while an unfinished entry owns it.
std::string NewFolder() {
  static std::random_device chance;
  std::ostringstream name;
  for (int i = 0; i < 4; ++i) name << std::hex << chance();
  return "f" + name.str();
}

// Gives nothing for a folder as well as for a missing file, which lets Give go on to list the
// folder. An empty file still counts as found.
std::optional<std::string> Read(const fs::path& file) {
  if (!fs::is_regular_file(file)) return {};
  std::ifstream in(file, std::ios::binary);
  return std::string(std::istreambuf_iterator<char>(in), {});
}

std::string Lower(std::string text) {
  std::ranges::transform(text, text.begin(), [](unsigned char c) { return char(std::tolower(c)); });
  return text;
}

bool IsMap(const std::string& list) {
  return std::find(std::begin(LISTS) + FIRST_MAP, std::end(LISTS), list) != std::end(LISTS);
}

// A field that is missing or no string reads as "", which several callers take as "leave it as it
// was". A body that is no object has no fields, so it gives "" as well.
std::string Text(const Json& body, const char* name) {
  const auto found = body.find(name);
  return found == body.end() || !found->is_string() ? "" : found->get<std::string>();
}
// Gives nothing for a missing field, null or text, so that each caller names its own fallback with
// value_or: a default for new entries, the present value for changed ones.
template <class T>
std::optional<T> Number(const Json& body, const char* name) {
  const auto found = body.find(name);
  return found == body.end() || !found->is_number() ? std::nullopt : std::optional<T>(found->get<T>());
}

// The file that a form brings, and the folder it goes to. Newer versions of the library keep fields apart from files.
template <class Request>
auto FormOf(const Request& request) {
  // The test depends on the template parameter, so the branch that does not fit the library is
  // dropped before it is compiled. In a plain function both would have to compile.
  if constexpr (requires { request.form; })
    return std::pair(request.form.get_file("file"), request.form.get_field("folder"));
  else
    return std::pair(request.get_file_value("file"), request.get_file_value("folder").content);
}

}  // namespace

// The single list of what is stored, used for writing with a const entry and for reading with a
// mutable one. A new member of Entry is lost at a restart unless it stands here. Kind is handled
// apart because it needs a cast, and IsDone is left out because only finished entries are written.
// The names are keys in the file: after a renaming, old values would be skipped silently.
template <class E, class F>
void Catalogues::Fields(E& e, F f) {
  f("Id", e.Id), f("OwnerNumber", e.OwnerNumber), f("Size", e.Size), f("Name", e.Name), f("Folder", e.Folder);
  f("IconDigest", e.IconDigest), f("Owner", e.Owner), f("List", e.List), f("MinVersion", e.MinVersion);
  f("Version", e.Version), f("Downloads", e.Downloads), f("Count", e.Count), f("Free", e.Free), f("Price", e.Price);
  f("Place", e.Place), f("LikedBy", e.LikedBy), f("IsDisabled", e.IsDisabled);
  f("IsChosen", e.IsChosen);
}

bool ReadKept(const fs::path& file, const std::function<void(const Json&)>& read) {
  if (Engine::Files::Look(file) == Engine::Files::Presence::Missing) return false;
  const std::optional<std::string> text = Engine::Files::ReadText(file);
  if (!text) throw std::runtime_error(file.string() + " cannot be read.");
  // Covers the callback as well as the parser, so a missing key or a wrong type found inside read
  // is also reported with the name of the file.
  try {
    read(Json::parse(*text));
  } catch (const std::exception& fault) {
    throw std::runtime_error(file.string() + " is damaged: " + fault.what());
  }
  return true;
}

// Loads the list before it touches any files, since the sweep at the end deletes each folder that
// neither a loaded entry nor the archive names.
Catalogues::Catalogues(fs::path folder) : _folder(std::move(folder)) {
  const fs::path list = _folder / "catalogue.json", files = _folder / "files";
  fs::create_directories(files);
  const bool isKnown = ReadKept(list, [this](const Json& kept) {
    _lastId = kept.at("LastId");
    _archive = kept.at("Archive");
    for (const Json& record : kept.at("Entries")) {
      Entry& entry = _entries.emplace_back();
      // Kinds are stored as numbers, so the order of the enum is part of the file format.
      entry.Is = Kind(record.at("Kind").get<int>());
      entry.IsDone = true;
      Fields(entry, [&record](const char* name, auto& value) {
        if (record.contains(name)) record.at(name).get_to(value);  // files of earlier versions lack some
      });
    }
  });
  // A lost list would otherwise look like a first start, and the sweep below would delete all the
  // files.
  if (!isKnown && !fs::is_empty(files))
    throw std::runtime_error(list.string() +
                             " is missing, which lists what players have shared. Put it back, or move " +
                             files.string() + " away.");
  // The first start writes an empty list at once. Without it, a start after nothing but unfinished
  // uploads would find files and no list, and would be refused by the check above.
  if (!isKnown && !Write()) throw std::runtime_error(list.string() + " cannot be written.");
  for (const fs::directory_entry& left : fs::directory_iterator(files)) {
    const std::string name = left.path().filename().string();
    // The folder of the archive belongs to no entry, so it has to be asked for separately. Folders
    // that were filled for a moderator's call but never adopted go here too.
    const bool isKept = std::ranges::find(_entries, name, &Entry::Folder) != _entries.end() ||
                        (_archive.is_object() && Text(_archive, "Folder") == name);
    if (!isKept) fs::remove_all(left);
  }
}

bool Catalogues::Write() const {
  Json entries = Json::array();
  for (const Entry& entry : _entries) {
    // Unfinished uploads are left out, so a restart forgets them and the constructor clears away
    // their folders.
    if (!entry.IsDone) continue;
    Json& record = entries.emplace_back(Json{{"Kind", int(entry.Is)}});
    Fields(entry, [&record](const char* name, const auto& value) { record[name] = value; });
  }
  const Json all{{"LastId", _lastId}, {"Archive", _archive}, {"Entries", entries}};
  return Engine::Files::WriteText(_folder / "catalogue.json", all.dump(1), true);
}

// Turns a failed write into status 507, so a handler that gets past this call has its changes on
// disk.
void Catalogues::Save() const {
  if (!Write()) throw FULL;
}

// Numbers come from one counter for all kinds, yet the kind must fit too: the number of a plan,
// asked for as a world, is not found. Neither is 0, which is what unreadable or missing numbers
// become, as counting starts at 1000. Disabled and unfinished entries are found.
Catalogues::Entry& Catalogues::Find(int64_t id, Kind kind) {
  const auto found = std::ranges::find(_entries, id, &Entry::Id);
  if (found == _entries.end() || found->Is != kind) throw NOT_FOUND;
  return *found;
}

// The entry starts unfinished, which keeps it out of lists and out of the file until Upload or
// Publish sets IsDone. The reference holds only until the next Add, which may move the whole
// vector.
Catalogues::Entry& Catalogues::Add(Kind kind, const Caller& owner, const Json& name) {
  Entry& entry = _entries.emplace_back();
  entry.Is = kind;
  entry.Id = ++_lastId;
  entry.Owner = owner.Login;
  entry.OwnerNumber = owner.Number;
  entry.Name = name.is_string() ? name.get<std::string>() : "";
  return entry;
}

// The game opens the list of the best, or else the first one. So the former is left out while nobody has chosen any,
// and categories with plans come first.
Json Catalogues::ShowTabs(Kind kind, const std::string& address) const {
  const std::span<const Tab> tabs = kind == Kind::Plans ? std::span<const Tab>(PLAN_TABS) : SHARED_TABS;
  Json shown = Json::array();
  for (size_t i = 0; i < tabs.size(); ++i) {
    // Asks whether the tab has at least one finished entry that is not disabled. For plans this
    // decides only the order, for the others also whether the first tab is shown.
    const bool isChosen = std::ranges::any_of(
        _entries, [&](const Entry& e) { return e.Is == kind && e.IsDone && !e.IsDisabled && e.List == tabs[i].Name; });
    if (kind != Kind::Plans && i == 0 && !isChosen) continue;
    // Filled tabs keep their position and empty ones get the number of tabs on top, so they sort
    // behind. With plans in Farms only, Farms gets 2, Houses 4, Castles 5 and Decor 7.
    shown.push_back({{"Id", i + 1},
                     {"Category", tabs[i].Name},
                     {"Localization", {{{"Language", 10}, {"Value", tabs[i].Title}}}},
                     {"IconUri", address + "/pictures/icon.png"},
                     {"IconDigest", "standin"},
                     {"SortingOrder", isChosen ? i : i + tabs.size()},
                     {"Disabled", false}});
  }
  return {{"Categories", shown}};
}

// --- Files

void Catalogues::Take(const httplib::Request& request, httplib::Response& response) {
  const auto [file, folder] = FormOf(request);
  const auto handedOut = std::ranges::find(_entries, folder, &Entry::Folder);
  // Two sorts of folder are open: one handed out by Upload, until its entry is done, and a GUID
  // that no entry owns yet, which a moderator's call names afterwards. Once Publish has adopted a
  // GUID for a plan, its entry is done and the folder is closed.
  const bool isOpen = handedOut != _entries.end() ? !handedOut->IsDone : IsGuid(folder);
  if (!isOpen || !IsPlain(file.filename)) throw FORBIDDEN;
  // Created only when a file arrives. Upload takes a missing folder to mean that nothing was sent.
  fs::create_directories(Files(folder));
  if (!Engine::Files::WriteText(Files(folder) / file.filename, file.content)) throw FULL;
  response.set_content("OK " + file.filename, "text/plain");
}

void Catalogues::Give(const std::string& path, httplib::Response& response) const {
  fs::path file = _folder;
  std::istringstream parts(path);
  for (std::string part; std::getline(parts, part, '/');) {
    // Doubled and trailing slashes are skipped, so "a//b/" is read as "a/b".
    if (part.empty()) continue;
    if (!IsPlain(part)) throw NOT_FOUND;
    file /= part;
  }
  if (const auto bytes = Read(file)) return response.set_content(*bytes, "application/octet-stream");
  if (!fs::is_directory(file)) throw NOT_FOUND;
  // The page has the form of a web server's directory index, including two links in front that
  // stand for no file. Folders inside are not listed.
  std::string page = "<html><body>\n<a href=\"?C=N;O=D\">Name</a>\n<a href=\"../\">Parent Directory</a>\n";
  for (const fs::directory_entry& entry : fs::directory_iterator(file)) {
    const std::string name = entry.path().filename().string();
    if (entry.is_regular_file()) page += "<a href=\"" + name + "\">" + name + "</a>\n";
  }
  response.set_content(page + "</body></html>\n", "text/html");
}

// --- The entries that players see

Json Catalogues::Show(const Entry& e, int index, const Caller& caller, const std::string& address) const {
  Json shown{{"UniqeId", std::to_string(e.Id)},
             {"Name", e.Name},
             {"Url", address + "/files/" + e.Folder},
             {"Size", e.Size},
             {"ServerIconDigest", e.IconDigest},
             {"Index", index},
             {"Likes", e.LikedBy.size()},
             {"Downloads", e.Downloads},
             {"ServerVersion", e.Version}};
  if (e.Is == Kind::Plans) {
    std::string place = std::to_string(e.Place);
    // Place 7 becomes "0007" and 12 becomes "0012", so they sort rightly as texts. The min keeps
    // the count from wrapping below zero when a place has more than four digits.
    place.insert(0, 4 - std::min<size_t>(place.size(), 4), '0');  // the game compares them as texts
    shown.update({{"Category", e.List},
                  {"CategorySortingIndex", place},
                  {"BlocksCount", e.Count},
                  {"Free", e.Free},
                  {"Price", e.Price},
                  {"IsPurchased", caller.Plans.contains(e.Id)}});
    return shown;
  }
  shown["OwnerPublicKey"] = e.Owner;
  if (e.Is == Kind::Worlds) shown["OwnerId"] = e.OwnerNumber;
  if (e.Is == Kind::Packs) shown["FurnitureCount"] = e.Count;
  return shown;
}

Json Catalogues::List(Kind kind, const httplib::Request& request, const Caller& caller,
                      const std::string& address) const {
  const std::string list = request.get_param_value("category"),
                    wanted = Engine::ToPlainCapitals(request.get_param_value("searchString"));
  // A missing parameter takes the fallback, while text that is no number becomes 0, which for the
  // first index is then raised to 1.
  auto number = [&request](const char* name, int otherwise) {
    const std::string text = request.get_param_value(name);
    return text.empty() ? otherwise : std::atoi(text.c_str());
  };
  // Both ends count from 1 and are included. With 150 entries found, a page from 101 to 200 holds
  // 50 of them, with the indices 101 to 150.
  const int first = std::max(number("pageStartIndex", 1), 1), last = number("pageEndIndex", 100);
  const bool isOwn = list == "MyUploads", isNew = list == "New";
  // These names are views of everything rather than lists that entries are put in, and a search
  // looks everywhere whatever category came with it.
  const bool isAny = isNew || list.starts_with("Top") || list == "Search" || !wanted.empty();
  std::vector<const Entry*> found;
  for (const Entry& e : _entries) {
    if (e.Is != kind || !e.IsDone || e.IsDisabled) continue;
    const bool isPublished = !e.List.empty();
    // MyUploads shows what is not published yet: to a player his own uploads, to a moderator those
    // of everybody.
    const bool isHis = !isPublished && (e.Owner == caller.Login || caller.IsModerator);
    // A chosen upload is passed over because its published copy is in the list already.
    const bool isToBeFound = isAny && !e.IsChosen && !IsMap(e.List);  // each world once, and no map for rounds
    const bool isInList = isOwn ? isHis : isToBeFound || e.List == list;
    // Names match in part and regardless of case, as both sides go through the same conversion. A
    // number must match as a whole.
    const bool isNamed = wanted.empty() || Engine::ToPlainCapitals(e.Name).find(wanted) != std::string::npos ||
                         std::to_string(e.Id) == wanted;
    if (isInList && isNamed) found.push_back(&e);
  }
  // Sorts ascending by pairs, so counts are negated to bring the greatest first: 5 downloads give
  // -5, ahead of -3. The number of the entry settles ties. The count of likes is cast before it is
  // negated, because an unsigned value would wrap.
  auto order = [&](const Entry* e) -> std::pair<int64_t, int64_t> {
    if (list == "TopDownloads") return {-e->Downloads, e->Id};
    if (list.starts_with("TopLikes")) return {-int64_t(e->LikedBy.size()), e->Id};
    if (isOwn || isNew) return {0, -e->Id};
    return {e->Place, e->Id};
  };
  std::ranges::stable_sort(found, {}, order);
  Json infos = Json::array();
  for (int i = first; i <= last && i <= int(found.size()); ++i)
    infos.push_back(Show(*found[size_t(i - 1)], i, caller, address));
  return {{"Infos", infos}};
}

// Serves both calls of an upload. The first is not saved, since Write would leave the unfinished
// entry out anyway; the second closes the folder to Take, makes the entry visible and saves.
Json Catalogues::Upload(Kind kind, bool isBeginning, const Json& body, const Caller& caller,
                        const std::string& address) {
  if (isBeginning) {
    Entry& entry = Add(kind, caller, body.at("Name"));
    entry.Size = Number<int64_t>(body, "Size").value_or(0);
    entry.Count = Number<int>(body, "FurnitureCount").value_or(0);
    entry.Folder = NewFolder();
    return {{"Id", std::to_string(entry.Id)},
            {"Name", entry.Name},
            {"FolderName", entry.Folder},
            {"ServerUrl", address + "/"}};
  }
  Entry& entry = Find(std::atoll(Text(body, "Id").c_str()), kind);
  if (entry.Owner != caller.Login) throw FORBIDDEN;
  // The folder exists only if Take has stored something in it.
  if (!fs::exists(Files(entry.Folder))) throw Refusal{400, 1, "NotFound"};
  entry.IconDigest = Text(body, "IconDigest");
  entry.IsDone = true;
  Save();
  // This is a JSON null, which Answer passes on as an answer; it does not mean that the call was
  // unknown.
  return nullptr;
}

// Checks all plans and the sum before it changes anything, so a refusal leaves the caller as he
// was. With 70 coins, plans at 30 and 50 come to 80 and neither is bought.
Json Catalogues::Buy(const Json& ids, const Caller& caller) {
  int price = 0;
  for (const Json& id : ids) {
    const Entry& plan = Find(id.get<int64_t>(), Kind::Plans);
    if (caller.Plans.contains(plan.Id)) throw Refusal{400, 3, "AlreadyBought"};
    price += plan.Price;
  }
  if (caller.Coins < price) throw Refusal{400, 2, "NotEnoughCoins"};
  // The caller is const, but Coins and Plans are references, so this changes the values behind
  // them.
  caller.Coins -= price;
  for (const Json& id : ids) caller.Plans.insert(id.get<int64_t>());
  return {{"Coins", caller.Coins}};
}

// Gives the first plan of the category, in the order of the entries, that has Free at 0 and that
// the caller lacks. It takes no coins. The category is compared regardless of case, and a null
// tells that nothing is left to unlock.
Json Catalogues::Unlock(const std::string& category, const Caller& caller, const std::string& address) {
  for (const Entry& e : _entries) {
    const bool isLocked = e.Is == Kind::Plans && !e.IsDisabled && e.Free == 0 && !caller.Plans.contains(e.Id);
    if (!isLocked || Lower(e.List) != Lower(category)) continue;
    caller.Plans.insert(e.Id);
    return {{"Blueprint", Show(e, 1, caller, address)}};
  }
  return {{"Blueprint", nullptr}};
}

// --- What moderators do

Json Catalogues::ShowToModerator(const Entry& e, const std::string& address) const {
  Json shown{{"Id", e.Id},
             {"Name", e.Name},
             {"Url", address + "/files/" + e.Folder},
             {"IconDigest", e.IconDigest},
             {"ServerVersion", e.Version},
             {"ServerUrl", address}};
  if (e.Is == Kind::Plans) {
    const auto tab = std::ranges::find(PLAN_TABS, e.List, [](const Tab& each) { return std::string(each.Name); });
    shown.update({{"AppVersion", e.MinVersion},
                  {"CategoryId", tab - std::begin(PLAN_TABS) + 1},
                  {"CategoryName", e.List},
                  {"Free", e.Free},
                  {"Price", e.Price},
                  {"BlocksCount", e.Count},
                  {"Size", e.Size}});
    return shown;
  }
  shown["MinVersion"] = e.MinVersion;
  shown["MaxVersion"] = "";
  if (e.Is == Kind::Packs) {
    shown["SortingId"] = e.Place;
  } else {
    const auto list = std::ranges::find(LISTS, e.List, [](const char* each) { return std::string(each); });
    const auto number = list - std::begin(LISTS);
    // Only maps have a number here: EggWars gives 7, while the ordinary lists and unpublished
    // worlds give null.
    shown["Minigame"] = number < FIRST_MAP || list == std::end(LISTS) ? Json() : Json(number);
  }
  return shown;
}

// Publishes an entry: a new one, or a newer version of another one.
Json Catalogues::Publish(Kind kind, const Json& body, const Caller& caller) {
  // These three are indexed by Kind and must keep the order of its values. Plans have no source,
  // because their files come straight from a folder that the call names.
  const char* const names[] = {"WorldName", "BlueprintName", "FurnitureName"};
  const char* const targets[] = {"TargetWorldId", "TargetBlueprintId", "TargetFurnitureId"};
  const char* const sources[] = {"SourceWorldId", nullptr, "SourceFurnitureId"};
  const size_t which = size_t(kind);

  // A copy, not a reference: Add below may move the entries and leave a reference to the upload
  // dangling.
  Entry source;
  std::string folder = Text(body, "RequestId");
  if (kind == Kind::Plans) {
    source.IconDigest = Text(body, "IconDigest");
    source.Size = Number<int64_t>(body, "Size").value_or(0);
    source.Count = Number<int>(body, "BlocksCount").value_or(0);
    if (!IsGuid(folder) || !fs::exists(Files(folder))) throw Refusal{400, 1, "NotFound"};
  } else {
    Entry& upload = Find(Number<int64_t>(body, sources[which]).value_or(0), kind);
    // Hides an upload from the general views now that a copy will stand there. An entry that is
    // itself published stays visible when it serves as source.
    upload.IsChosen = upload.List.empty();
    source = upload;
    // The published entry gets files of its own, so the upload keeps its folder when a later
    // version replaces them.
    folder = NewFolder();
    fs::copy(Files(source.Folder), Files(folder), fs::copy_options::recursive);
  }
  // A target that is missing, zero or negative means a new entry.
  const int64_t target = Number<int64_t>(body, targets[which]).value_or(-1);
  Entry& entry = target > 0 ? Find(target, kind) : Add(kind, caller, body.value(names[which], Json()));
  if (target > 0) {
    ++entry.Version;
    // Comes after the copying above, since for worlds and packs the target may be the very entry
    // that was the source.
    fs::remove_all(Files(entry.Folder));
  }
  if (const std::string name = Text(body, names[which]); !name.empty()) entry.Name = name;
  entry.Folder = folder;
  entry.IconDigest = source.IconDigest;
  entry.Size = source.Size;
  entry.Count = source.Count;
  entry.MinVersion = Text(body, "MinVersion");
  entry.IsDone = true;
  if (kind == Kind::Plans) {
    // CategoryId 2 gives position 1, Castles. An id of 0 wraps to a huge number, and like any that
    // is too great it is cut to the last tab, Decor.
    const auto tab = size_t(Number<int>(body, "CategoryId").value_or(1) - 1);
    entry.List = PLAN_TABS[std::min(tab, std::size(PLAN_TABS) - 1)].Name;
    entry.Free = Number<int>(body, "Free").value_or(1);
    entry.Price = Number<int>(body, "Price").value_or(0);
  } else {
    const char* type = kind == Kind::Worlds ? "WorldType" : "FurnitureType";
    const auto list = size_t(Number<int>(body, type).value_or(0));
    // A type outside the table, negative ones included, falls back to EditorsChoice.
    entry.List = LISTS[list < std::size(LISTS) ? list : 0];
    entry.Place = Number<int>(body, "SortingId").value_or(entry.Place);
  }
  // Place 0 means not placed yet, so the entry goes to the end of its list: behind three others it
  // gets 4. It is in the vector already and must not count itself.
  if (entry.Place == 0)
    entry.Place = 1 + int(std::ranges::count_if(_entries, [&entry](const Entry& other) {
                    return &other != &entry && other.Is == entry.Is && other.List == entry.List;
                  }));
  return "published as " + std::to_string(entry.Id);
}

Json Catalogues::Moderate(Kind kind, const std::string& what, const httplib::Request& request, const Json& body,
                          const Caller& caller, const std::string& address) {
  if (!caller.IsModerator) throw FORBIDDEN;
  const int64_t id = std::atoll(what.c_str());
  // "1000/Disable" gives the number 1000 and "/Disable", "Publish" gives 0 and "/Publish", and a
  // bare "1000" gives an empty action, which only a GET can use.
  const std::string action = id ? what.substr(std::min(what.find('/'), what.size())) : "/" + what;
  const char* const ids[] = {"WorldId", "BlueprintId", "FurnitureId"};
  if (request.method == "GET") {
    Json found = Json::array();
    // With a number, an upload that is not published can be seen too; without one, only published
    // entries are listed.
    for (const Entry& e : _entries)
      if (e.Is == kind && e.IsDone && !e.IsDisabled && (id ? e.Id == id : !e.List.empty()))
        found.push_back(ShowToModerator(e, address));
    if (kind == Kind::Plans) return id ? (found.empty() ? Json() : found[0]) : found;
    return {{kind == Kind::Worlds ? "Worlds" : "Furniture", found}};
  }
  if (action == "/UpdateName") {
    Find(id, kind).Name = request.get_param_value("name");
  } else if (action == "/UpdateSortingId") {
    Find(id, kind).Place = std::atoi(request.get_param_value("sortingId").c_str());
  } else if (action == "/Disable" || action.starts_with("/ban")) {
    Entry& entry = Find(id, kind);
    // "/banuser" disables everything of the same owner, whatever its kind; the other actions touch
    // this entry alone. Files and records stay.
    for (Entry& other : _entries)
      if (&other == &entry || (action == "/banuser" && other.Owner == entry.Owner)) other.IsDisabled = true;
  } else if (action == "/UpdateMetaData") {
    Entry& entry = Find(Number<int64_t>(body, ids[size_t(kind)]).value_or(0), kind);
    if (const std::string name = Text(body, "Name"); !name.empty()) entry.Name = name;
    if (const std::string version = Text(body, "AppVersion"); !version.empty()) entry.MinVersion = version;
    entry.Free = Number<int>(body, "Free").value_or(entry.Free);
    entry.Price = Number<int>(body, "Price").value_or(entry.Price);
  } else if (action == "/UpdateScreenshot") {
    Entry& entry = Find(Number<int64_t>(body, ids[size_t(kind)]).value_or(0), kind);
    const std::string name = Text(body, "FileName"), folder = Text(body, "Folder");
    if (!IsPlain(name) || !IsGuid(folder) || !fs::exists(Files(folder) / name)) throw Refusal{400, 1, "NotFound"};
    // Both go, because the new picture may have the other extension and the old one would remain
    // beside it.
    for (const char* icon : {"icon.png", "icon.jpg"}) fs::remove(Files(entry.Folder) / icon);
    fs::copy_file(Files(folder) / name, Files(entry.Folder) / name, fs::copy_options::overwrite_existing);
    entry.IconDigest = Text(body, "IconDigest");
  } else if (action == "/Publish") {
    const Json answer = Publish(kind, body, caller);
    Save();
    return answer;
  } else if (action == "/UpdateCache" && kind == Kind::Plans) {
    const std::string folder = Text(body, "RequestId");
    if (!IsGuid(folder) || !fs::exists(Files(folder))) throw Refusal{400, 1, "NotFound"};
    // Each round replaces the one before, so the last of the caches is kept; with none, the
    // present archive stays.
    for (const Json& cache : body.at("Caches"))
      _archive = {{"Folder", folder}, {"Digest", cache.at("Digest")}, {"AppVersion", cache.at("AppVersion")}};
  } else if (action != "/ForceUpdate") {
    // "/ForceUpdate" has nothing to do and is merely answered, while unknown actions end here
    // before anything is saved.
    throw NOT_FOUND;
  }
  Save();
  return "done";
}

// --- Calls

std::optional<Json> Catalogues::Answer(const httplib::Request& request, const Json& body, const Caller& caller,
                                       const std::string& address) {
  struct Route {
    const char* Start;
    Kind Is;
    enum { Listing, Rating, Uploading, Moderating } Does;
  };
  using enum Kind;
  static constexpr Route ROUTES[] = {{"/api/SharedWorldsModeration", Worlds, Route::Moderating},
                                     {"/api/SharedBlueprintsModeration", Plans, Route::Moderating},
                                     {"/api/FurnitureModeration", Packs, Route::Moderating},
                                     {"/api/ModerateSharedWorlds", Worlds, Route::Moderating},
                                     {"/api/ModerateFurniture", Packs, Route::Moderating},
                                     {"/api/UploadSharedWorld", Worlds, Route::Uploading},
                                     {"/api/UploadFurniture", Packs, Route::Uploading},
                                     {"/api/Ratesharedworld", Worlds, Route::Rating},
                                     {"/api/Ratesharedblueprint", Plans, Route::Rating},
                                     {"/api/RateSharedBlueprint", Plans, Route::Rating},
                                     {"/api/RateFurniture", Packs, Route::Rating},
                                     {"/api/SharedWorlds", Worlds, Route::Listing},
                                     {"/api/SharedBlueprints", Plans, Route::Listing},
                                     {"/api/Furniture", Packs, Route::Listing}};
  if (request.path == "/api/Cacheinfo/Blueprints") {
    if (!_archive.is_object()) return Json{{"Version", 0}, {"Digest", ""}, {"Url", ""}};
    const std::string file = "/" + Text(_archive, "AppVersion") + ".zip";
    return Json{{"Version", 1},
                {"Digest", _archive.at("Digest")},
                {"Url", address + "/files/" + Text(_archive, "Folder") + file}};
  }
  if (request.path == "/api/Benchmark") {  // the newest world that measures devices
    Json worlds = Json::array();
    // Entries are appended as they are made, so going backwards meets the newest first, and the
    // loop ends as soon as one is found.
    for (auto entry = _entries.rbegin(); entry != _entries.rend() && worlds.empty(); ++entry)
      if (entry->Is == Worlds && entry->IsDone && !entry->IsDisabled && entry->Name == "Course")
        worlds.push_back(Show(*entry, 0, caller, address));
    return Json{{"Worlds", worlds}};
  }
  for (const Route& route : ROUTES) {
    if (!request.path.starts_with(route.Start)) continue;
    std::string rest = request.path.substr(std::string_view(route.Start).size());
    // The start must end at a slash or at the end of the path. So "/api/SharedWorlds" does not
    // catch "/api/SharedWorldsModeration", and the order of the routes does not matter.
    if (!rest.empty() && rest[0] != '/') continue;
    if (!rest.empty()) rest.erase(0, 1);
    if (route.Does == Route::Moderating) return Moderate(route.Is, rest, request, body, caller, address);
    if (route.Does == Route::Uploading) return Upload(route.Is, rest == "Initialize", body, caller, address);
    if (route.Does == Route::Rating) {
      Entry& entry = Find(std::atoll(rest.c_str()), route.Is);
      // Likes are a set of logins, so a second like by the same player changes nothing. Any other
      // ending counts as a download.
      if (rest.ends_with("/Like"))
        entry.LikedBy.insert(caller.Login);
      else
        ++entry.Downloads;
      Save();
      return Json();
    }
    if (rest == "Categories") return ShowTabs(route.Is, address);
    if (rest.empty()) return List(route.Is, request, caller, address);
    if (rest == "UpdateIconDigest") {
      Entry& entry = Find(Number<int64_t>(body, "WorldId").value_or(0), Worlds);
      const std::string digest = Lower(Text(body, "IconDigest"));
      // If neither picture matches, the old digest stays and the answer is the same.
      for (const char* icon : {"icon.png", "icon.jpg"})  // the digest must be that of one of the world's pictures
        if (const auto picture = Read(Files(entry.Folder) / icon))
          if (KitloCore::Encryption::GetDigestAsString(*picture) == digest) entry.IconDigest = digest;
      Save();
      return Json();
    }
    if (rest == "AllIds") {
      Json ids = Json::array();
      for (const Entry& e : _entries)
        if (e.Is == Plans && !e.IsDisabled) ids.push_back(e.Id);
      return Json{{"Ids", ids}};
    }
    if (rest == "Buy") return Buy(body.at("Ids"), caller);
    if (rest.ends_with("/Unlock")) return Unlock(rest.substr(0, rest.find('/')), caller, address);
    // Nothing, unlike the JSON null above, tells the caller that this is no call for the
    // catalogues.
    return {};
  }
  return {};
}

}  // namespace Qel::Tools
