// The shared worlds, building plans and furniture packs of the stand-in service, with their files, kept in a folder.
// All that travels is spelled out here once more, so that a misspelt name of the game's client shows. One thread at a
// time.
#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <nlohmann/json.hpp>
#include <optional>
#include <set>
#include <string>
#include <vector>

namespace httplib {
struct Request;
struct Response;
}  // namespace httplib

namespace Qel::Tools {

struct Refusal {
  int Status, Code;
  const char* Message;
};

class Catalogues {
 public:
  using Json = nlohmann::ordered_json;

  struct Caller {
    std::string Login;
    int64_t Number = 0;
    bool IsModerator = false;
    int& Coins;
    std::set<int64_t>& Plans;  // numbers of the plans that he has bought
  };

  // Deletes uploads that were never finished. Throws std::runtime_error when the list is damaged, or gone while the
  // files are there.
  explicit Catalogues(std::filesystem::path folder);
  bool IsEmpty() const { return _entries.empty(); }

  // The answer to a call; nothing: it is no call for shared things. Throws Refusal.
  std::optional<Json> Answer(const httplib::Request& request, const Json& body, const Caller& caller,
                             const std::string& address);

  // Uploads and downloads of files, which need no account.
  void Take(const httplib::Request& request, httplib::Response& response);
  void Give(const std::string& path, httplib::Response& response) const;

 private:
  enum class Kind { Worlds, Plans, Packs };
  struct Entry {
    Kind Is{};
    int64_t Id = 0, OwnerNumber = 0, Size = 0;
    std::string Name, Folder, IconDigest, Owner;
    std::string List;  // the list into which a moderator has put it; of plans: its category
    std::string MinVersion;
    int Version = 1, Downloads = 0, Count = 0, Free = 1, Price = 0, Place = 0;
    std::set<std::string> LikedBy;
    bool IsDone = false, IsDisabled = false;
    bool IsChosen = false;  // an upload of which a moderator has published a copy
  };
  template <class E, class F>
  static void Fields(E& entry, F field);

  std::filesystem::path Files(const std::string& folder) const { return _folder / "files" / folder; }
  bool Write() const;
  void Save() const;  // throws Refusal
  Entry& Find(int64_t id, Kind kind);
  Entry& Add(Kind kind, const Caller& owner, const Json& name);
  Json Show(const Entry& entry, int index, const Caller& caller, const std::string& address) const;
  Json ShowToModerator(const Entry& entry, const std::string& address) const;
  Json List(Kind kind, const httplib::Request& request, const Caller& caller, const std::string& address) const;
  Json ShowTabs(Kind kind, const std::string& address) const;
  Json Upload(Kind kind, bool isBeginning, const Json& body, const Caller& caller, const std::string& address);
  Json Moderate(Kind kind, const std::string& what, const httplib::Request& request, const Json& body,
                const Caller& caller, const std::string& address);
  Json Publish(Kind kind, const Json& body, const Caller& caller);
  Json Buy(const Json& ids, const Caller& caller);
  Json Unlock(const std::string& category, const Caller& caller, const std::string& address);

  const std::filesystem::path _folder;
  std::vector<Entry> _entries;
  int64_t _lastId = 999;
  Json _archive;  // the last archive of plans that a moderator has made
};

// Reads a file of the service; false when there is none. Throws std::runtime_error with its name when it is damaged, or
// closed to this user: the next save would replace it.
bool ReadKept(const std::filesystem::path& file, const std::function<void(const Catalogues::Json&)>& read);

}  // namespace Qel::Tools
