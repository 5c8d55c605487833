// How a game finds a server for rounds and visited worlds in its local network: one question to everybody, and the
// answer of each server. No answer is longer than the question. Any thread.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "kitlo/enums/WorldTypes.h"

namespace Qel::KitloCore::ServerSearch {

inline constexpr int PORT = 7766;  // of servers, for questions and for connections

std::vector<uint8_t> Question();
bool IsQuestion(std::span<const uint8_t> datagram);

struct Answer {
  uint16_t Port = PORT;                // for connections
  std::vector<MultiplayerType> Sorts;  // of worlds that it serves
};
std::vector<uint8_t> Write(const Answer& answer);
std::optional<Answer> Read(std::span<const uint8_t> datagram);

}  // namespace Qel::KitloCore::ServerSearch
