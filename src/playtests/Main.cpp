// The game plays itself. ./playtest starts this program once for each suite.
#include <cstdio>
#include <stdexcept>
#include <string>
#include <vector>

#include "app/Program.h"
#include "engine/base/Numbers.h"
#include "kitlo/net/LocalNetwork.h"
#include "playtests/framework/OtherGame.h"
#include "playtests/framework/OwnNetwork.h"
#include "playtests/framework/PlaySession.h"
#include "playtests/framework/Runner.h"

using namespace Qel::Quarvo::PlayTests;

// Options are erased from the words as they are read, so the words that remain choose the tests:
// "--seed 7 Evening" leaves "Evening".
static int Run(std::vector<std::string> words) {
  PlaySession::Options options;
  bool isList = false;
  std::string obeyed;  // --obey: the test whose process has started this one
  for (auto word = words.begin(); word != words.end();) {
    if (*word == "--list") {
      isList = true;
    } else if (*word == "--window") {
      options.HasWindow = true;
    } else if (*word == "--folder" && word + 1 != words.end()) {
      word = words.erase(word);
      options.Folder = *word;
    } else if (*word == "--obey" && word + 1 != words.end()) {
      word = words.erase(word);
      obeyed = *word;
    } else if ((*word == "--seed" || *word == "--minutes" || *word == "--life") && word + 1 != words.end()) {
      const std::string option = *word;
      // Erasing the option moves the iterator to its value. The erase at the end of the loop then
      // removes the value, so the two go in two steps.
      word = words.erase(word);
      const std::optional<int64_t> number = Qel::Engine::ReadNumber<int64_t>(*word);
      if (!number) throw std::invalid_argument("\"" + *word + "\" is no number.");
      if (option == "--seed")
        options.Seed = *number;
      else
        (option == "--life" ? options.Life : options.Minutes) = int(*number);
    } else if (word->starts_with("--")) {
      // An option that needs a value but stands last also ends here, since the branches above ask
      // for a word behind it.
      throw std::invalid_argument("There is no option " + *word + " with these words behind it.");
    } else {
      // A plain word stays, and the loop must skip the erase below.
      ++word;
      continue;
    }
    word = words.erase(word);
  }
  if (isList) {
    // Listing comes before the check of the folder, so --list works without --folder.
    for (const std::string& name : ChooseTests(words)) std::puts(name.c_str());
    return 0;
  }
  if (options.Folder.empty()) throw std::invalid_argument("--folder names where to play.");
  ChooseTests(words);  // a wrong name is reported before a window opens
  if (obeyed.empty() && IsOwnNetworkWanted(words)) EnterOwnNetwork();
  Qel::KitloCore::LocalNetwork::KeepToThisMachine(true);
  PlaySession session(options);
  if (!obeyed.empty()) {
    SetCurrentTest(obeyed);
    ObeyOtherGame(session);
  }
  // Each positive result becomes 1. Passed on as it is, 256 would look like success where an exit
  // status is cut to one byte.
  return RunTests(session, words) > 0 ? 1 : 0;
}

int main(int argumentCount, char** arguments) {
  // The first argument is the program's own name and is left out, so Run sees only what was typed
  // behind it.
  return Qel::Quarvo::RunProgram([&] { return Run({arguments + 1, arguments + argumentCount}); });
}
