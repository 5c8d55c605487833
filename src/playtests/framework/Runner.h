// Runs tests one after another in this process, and prints a line for each: "pass Suite.Test 1.2", or "fail" with
// indented lines below it that say why, where the picture and the log lie, and how to repeat it.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace Qel::Quarvo::PlayTests {

class PlaySession;

// "Suite" or "Suite.Test"; nothing: all. Some tests run only when they are named, or with "Suite.*". Throws
// std::invalid_argument for a name that there is not.
std::vector<std::string> ChooseTests(const std::vector<std::string>& names);

void SetCurrentTest(const std::string& name);  // for a program that plays a part in another's test

// A picture, what the open screen consists of, and what the game has logged.
void KeepEvidence(PlaySession& session);

bool IsOwnNetworkWanted(const std::vector<std::string>& names);  // by one of their suites

int RunTests(PlaySession& session, const std::vector<std::string>& names);  // how many have failed

}  // namespace Qel::Quarvo::PlayTests
