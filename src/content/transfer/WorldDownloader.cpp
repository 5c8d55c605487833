/*
 * Reads the listing page of a folder on a web share and fetches the files it links to into a
 * folder of the same name below the data path. Load starts Copy, which gets the page, lets Find
 * take it apart and starts one Download for each file. The routines share the count of files still
 * to come, which Copy sets and each successful Download lowers. Progress and failures are told
 * only as texts through Say.
 */
#include "content/transfer/WorldDownloader.h"

#include <algorithm>
#include <cctype>

#include "engine/base/Words.h"
#include "engine/frame/Application.h"
#include "engine/net/Http.h"
#include "engine/platform/Files.h"
#include "engine/platform/Paths.h"
#include "helpers/paths/PathHelper.h"

namespace Qel::Quarvo {

namespace {

constexpr int64_t LARGEST_FILE = int64_t(1) << 30;  // bytes
constexpr int FILES_AT_ONCE = 10;  // a world has thousands, and each takes two descriptors of the program

// Drops the tags and the white space on both sides of them: "a <b> c" becomes "ac".
std::string WithoutTags(std::string_view text) {
  std::string plain;
  while (!text.empty()) {
    const size_t tag = text.find('<'), end = text.find('>', tag);
    // Also ends the loop when no tag is left, as a search for '>' from npos finds nothing. An
    // unclosed '<' stays in the text.
    if (end == text.npos) return plain.append(text);
    plain += text.substr(0, tag);
    while (!plain.empty() && std::isspace(static_cast<unsigned char>(plain.back()))) plain.pop_back();
    text.remove_prefix(end + 1);
    while (!text.empty() && std::isspace(static_cast<unsigned char>(text.front()))) text.remove_prefix(1);
  }
  return plain;
}

}  // namespace

std::vector<WorldDownloader::LinkItem> WorldDownloader::Find(std::string_view page) {
  constexpr std::string_view BEGIN = "<A", END = "</A>", HREF = "href=\"";
  std::vector<LinkItem> links;
  for (size_t at = page.find(BEGIN); at != page.npos; at = page.find(BEGIN, at)) {
    const size_t end = page.find(END, at);
    if (end == page.npos) break;
    const std::string_view link = page.substr(at, end + END.size() - at);
    // Moves on before the `continue` below, or a link without an address would be found again for
    // ever.
    at = end + END.size();
    LinkItem& item = links.emplace_back();
    item.Text = WithoutTags(link);
    const size_t href = link.find(HREF);
    if (href == link.npos) continue;
    const std::string_view target = link.substr(href + HREF.size());
    item.Href = target.substr(0, target.find('"'));
  }
  return links;
}

std::string WorldDownloader::ShareAddress(std::string share, const std::string& octet) {
  const size_t last = share.rfind('.'), port = std::min(share.find(':'), share.size());
  if (!octet.empty() && last != share.npos && last < port) share.replace(last + 1, port - last - 1, octet);
  return "http://" + share + "/WebShare/";
}

void WorldDownloader::Load(const std::string& share, const std::string& octet, const std::string& folder) {
  _life.End();  // files of an earlier call are not counted any more
  _life.Begin();
  _needToDownload = 0;
  Say("");
  Engine::Application::Current().Routines().Start(Copy(ShareAddress(share, octet), folder), _life.Ref());
}

void WorldDownloader::Say(const std::string& text) const {
  if (Tell) Tell(text);
}

void WorldDownloader::SetNeedToDownload(int count) {
  _needToDownload = count;
  if (count == 0) Say("World downloaded");
}

Engine::Routine WorldDownloader::Copy(std::string address, std::string folder) {
  // The name goes into the address and into the local path, so it is checked before either is
  // built.
  if (!PathHelper::IsPlainName(folder)) {
    Say("That is no name of a folder");
    co_return;
  }
  const std::string source = address + Engine::Http::Escape(folder) + "/";
  const auto listing = Engine::Http::Send({.Url = source});
  while (!listing->IsDone()) co_await Engine::NextFrame();
  std::vector<LinkItem> links;
  if (listing->Result().IsOk()) links = Find(listing->Result().Text());
  if (!links.empty()) links.erase(links.begin());  // the link to the parent folder
  std::erase_if(links, [](const LinkItem& link) { return link.Text.ends_with('/') || link.Href.ends_with('/'); });
  // The texts of the links become file names below `target`; a single one that is not plain stops
  // the whole copy before anything is written.
  const bool isSafe =
      std::ranges::all_of(links, [](const LinkItem& link) { return PathHelper::IsPlainName(link.Text); });
  const auto target = Engine::Paths::Data() / folder;
  if (links.empty() || !isSafe || !Engine::Files::CreateFolder(target)) {
    Say("There is no world at " + source);
    co_return;
  }

  // Has to come before the first Download starts, because each one subtracts from this count.
  SetNeedToDownload(int(links.size()));
  std::vector<Engine::Routine> files;
  for (const LinkItem& link : links) {
    files.push_back(Download(source + Engine::Http::Escape(link.Text), target / link.Text));
    Engine::Application::Current().Routines().Start(files.back(), _life.Ref());
    while (std::ranges::count(files, false, &Engine::Routine::IsDone) >= FILES_AT_ONCE) co_await Engine::NextFrame();
  }
  while (!std::ranges::all_of(files, &Engine::Routine::IsDone)) co_await Engine::NextFrame();
  // Failed files were never subtracted: of 12 files with 2 failures, 2 remain. At 0 the last
  // Download has already told the success.
  if (_needToDownload > 0) Say(std::to_string(_needToDownload) + " files are missing");
}

// Fetches one file. Only what has arrived is counted.
Engine::Routine WorldDownloader::Download(std::string address, std::filesystem::path file) {
  Engine::HttpRequest request{.Url = address};
  request.ToFile = file;
  request.LargestSize = LARGEST_FILE;
  const auto call = Engine::Http::Send(std::move(request));
  while (!call->IsDone()) co_await Engine::NextFrame();
  if (call->Result().IsOk()) SetNeedToDownload(_needToDownload - 1);
}

}  // namespace Qel::Quarvo
