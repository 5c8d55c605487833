/*
 * Builds and recognises the two datagrams of the search. The question is a fixed text and must
 * match to the last byte; the answer is another text with three bytes behind it, two for the port
 * and one with a bit for each sort of world. Write and Read must keep to the same layout.
 */
#include "kitlo/messages/ServerSearch.h"

#include <algorithm>
#include <string_view>

#include "kitlo/bytes/ByteWriter.h"

namespace Qel::KitloCore::ServerSearch {

namespace {

constexpr std::string_view QUESTION = "Quarvo: who serves worlds?", ANSWER = "Quarvo: I do";

bool BeginsWith(std::span<const uint8_t> datagram, std::string_view text) {
  return datagram.size() >= text.size() && std::ranges::equal(datagram.first(text.size()), text);
}

}  // namespace

std::vector<uint8_t> Question() { return {QUESTION.begin(), QUESTION.end()}; }

bool IsQuestion(std::span<const uint8_t> datagram) {
  return datagram.size() == QUESTION.size() && BeginsWith(datagram, QUESTION);
}

std::vector<uint8_t> Write(const Answer& answer) {
  uint8_t sorts = 0;
  // A sort with the value 2 sets bit 2, which adds 4. Duplicates merge, and only values from 0 to
  // 7 fit into the byte.
  for (MultiplayerType sort : answer.Sorts) sorts |= uint8_t(1 << int(sort));
  ByteWriter out;
  out.WriteBytes({reinterpret_cast<const uint8_t*>(ANSWER.data()), ANSWER.size()});
  out.Write(answer.Port);
  out.Write(sorts);
  return out.Take();
}

std::optional<Answer> Read(std::span<const uint8_t> datagram) {
  // The text has 12 bytes, so only 15 bytes pass, and rest[0] to rest[2] exist below.
  if (datagram.size() != ANSWER.size() + 3 || !BeginsWith(datagram, ANSWER)) return {};
  const std::span<const uint8_t> rest = datagram.subspan(ANSWER.size());
  Answer answer{.Port = uint16_t(rest[0] << 8 | rest[1])};
  for (MultiplayerType sort : ValuesOf<MultiplayerType>())
    if (rest[2] & 1 << int(sort)) answer.Sorts.push_back(sort);
  // Nobody can connect to port 0, so such an answer counts as none.
  if (answer.Port == 0) return {};
  return answer;
}

}  // namespace Qel::KitloCore::ServerSearch
