// The addresses, keys and ids of the game's online services: "online.json" in the data folder, which docs/online.md
// describes. The game is shipped without one. Empty: that feature is not there.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

namespace Qel::Quarvo {

struct OnlineSettings {
  using Names = std::map<std::string, std::string>;

  // --- The service. Secrets go there, so these are https addresses, or http ones on this machine
  struct {
    std::string Release, Develop, Localhost;
  } Servers;
  std::string Map;            // content server with the lists of further servers
  std::string ContentServer;  // for uploads, when the service names none
  std::string WebShare;       // of developers on the local network: "192.168.1.10"; worlds are copied from there
  std::string DumpReceiver;   // of developers: takes reports of what the memory holds
  std::string ProbePage;      // tells whether there is a connection; empty: the service itself
  std::string Override;       // from the command line, for one run; counts before all

  // The relay, where friends meet who can't reach each other's machines: "relay.example.org:7777". Empty: the host's.
  std::string Relay;
  std::string Rounds;  // server of worlds and rounds, for one run: "host" or "host:port"; empty: it is searched for

  // --- Others
  std::string ErrorReports, StorePage, FeedbackPage;
  Names FeedbackPages;   // by name of the language
  Names ModeratorPages;  // guides for "Worlds", "Blueprints" and "Furniture"
  Names SocialPages;     // by name of the site; for what the service does not name
  std::string InviteLink, InviteDomain;
  std::string AnalyticsFile;  // below the data folder; events go there as lines of JSON
  std::string PackageId;

  struct {
    std::string Key, Banner, TabletBanner, Interstitial, Rewarded;
    std::map<std::string, std::vector<std::string>> DisabledNetworks;  // by name of the edition
  } Ads;
  struct {
    Names Achievements, Leaderboards;  // ids by our names
    int64_t ScoreMask = 0;             // hides stored scores from the curious; 0: none are kept
  } GameServices;
};

}  // namespace Qel::Quarvo
