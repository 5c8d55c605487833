// Runs tests one after another in this process, and prints a line for each: "pass Suite.Test 1.2", or "fail" with
// indented lines below it that say why, where the picture and the log lie, and how to repeat it.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace Qel::Quarvo::PlayTests {

class PlaySession;

// Finds tests by "Suite" or "Suite.Test"; nothing: all. Some tests run only when they are named, or with "Suite.*".
// Throws std::invalid_argument for an unknown name.
std::vector<std::string> ChooseTests(const std::vector<std::string>& names);

void SetCurrentTest(const std::string& name);  // for a program that plays a part in the test of another one

// Keeps a picture, the parts of the open screen, and what the game has logged.
void KeepEvidence(PlaySession& session);

bool IsOwnNetworkWanted(const std::vector<std::string>& names);  // whether one of their suites needs it

int RunTests(PlaySession& session, const std::vector<std::string>& names);  // returns how many have failed

}  // namespace Qel::Quarvo::PlayTests
