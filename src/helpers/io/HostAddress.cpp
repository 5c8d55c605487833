/*
 * Splits typed text at the first colon into host and port, and gives nothing unless both hold. It
 * checks the form alone and looks up no name.
 */
#include "helpers/io/HostAddress.h"

#include <algorithm>
#include <utility>

#include "engine/base/Numbers.h"
#include "engine/base/Words.h"

namespace Qel::Quarvo {

std::optional<HostAddress> ReadHostAddress(std::string_view text, int usualPort) {
  text = Engine::Trim(text);
  const size_t colon = text.find(':');
  std::string host(text.substr(0, colon));
  std::ranges::replace(host, ',', '.');  // what the keypads of many countries have in place of the point
  // Without a colon the usual port is taken, but it has to pass the range check below too.
  const auto port =
      colon == std::string_view::npos ? std::optional(usualPort) : Engine::ReadNumber<int>(text.substr(colon + 1));
  const auto isPartOfName = [](char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '.' || c == '-';
  };
  // 253 characters is the longest name DNS allows.
  if (host.empty() || host.size() > 253 || !std::all_of(host.begin(), host.end(), isPartOfName)) return {};
  if (!port || *port < 1 || *port > 65535) return {};
  return HostAddress{std::move(host), *port};
}

}  // namespace Qel::Quarvo
