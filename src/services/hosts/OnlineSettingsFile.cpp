/*
 * Turns a JSON text file into an OnlineSettings record. One Form overload for each group ties the
 * JSON names to fields, and the overload for the whole record names the groups. ReadOnlineSettings
 * hands a reader to that last one and gives back a default record both when there is no text and
 * when parsing or reading throws.
 */
#include "services/hosts/OnlineSettingsFile.h"

#include "engine/base/Log.h"
#include "engine/platform/Files.h"
#include "services/rest/JsonForm.h"

namespace Qel::Quarvo {

// In the namespace of OnlineSettings, where the JSON reader finds these functions.
template <class F>
void Form(F& f, decltype(OnlineSettings::Servers)& m) {
  f("Release", m.Release)("Develop", m.Develop)("Localhost", m.Localhost);
}
template <class F>
void Form(F& f, decltype(OnlineSettings::Ads)& m) {
  f("Key", m.Key)("Banner", m.Banner)("TabletBanner", m.TabletBanner)("Interstitial", m.Interstitial);
  f("Rewarded", m.Rewarded)("DisabledNetworks", m.DisabledNetworks);
}
template <class F>
void Form(F& f, decltype(OnlineSettings::GameServices)& m) {
  f("Achievements", m.Achievements)("Leaderboards", m.Leaderboards)("ScoreMask", m.ScoreMask);
}
template <class F>
void Form(F& f, OnlineSettings& m) {
  f("Servers", m.Servers)("Map", m.Map)("ContentServer", m.ContentServer)("ProbePage", m.ProbePage)(
      "WebShare", m.WebShare)("DumpReceiver", m.DumpReceiver);
  f("Relay", m.Relay)("ErrorReports", m.ErrorReports)("StorePage", m.StorePage);
  f("FeedbackPage", m.FeedbackPage)("FeedbackPages", m.FeedbackPages)("SocialPages", m.SocialPages);
  f("ModeratorPages", m.ModeratorPages);
  f("InviteLink", m.InviteLink)("InviteDomain", m.InviteDomain);
  f("AnalyticsFile", m.AnalyticsFile)("PackageId", m.PackageId)("Ads", m.Ads)("GameServices", m.GameServices);
}

OnlineSettings ReadOnlineSettings(const std::filesystem::path& file) {
  OnlineSettings settings;
  const std::optional<std::string> text = Engine::Files::ReadText(file);
  // A file that gives no text leaves the defaults without an error line; only a fault inside the
  // try block is logged.
  if (!text) return settings;
  try {
    const Json::Value value = Json::Value::parse(*text);
    Json::Reader reader(value);
    Form(reader, settings);
  } catch (const std::exception& fault) {
    Engine::Log::Error("The online services stay off, since " + file.string() + " cannot be read: " + fault.what());
    // Form may have filled some fields before the throw, so the half-read record is replaced as a
    // whole.
    settings = {};
  }
  return settings;
}

}  // namespace Qel::Quarvo
