// soundc: makes the game's sounds and music of content/sounds and content/music, and shows and checks them.
#include <algorithm>
#include <cstdio>
#include <exception>
#include <filesystem>
#include <future>
#include <stdexcept>
#include <string>
#include <vector>

#include "tools/sound/Cache.h"
#include "tools/sound/Loudness.h"
#include "tools/sound/OggFile.h"
#include "tools/sound/Recipe.h"
#include "tools/sound/Sheet.h"
#include "tools/sound/SoundChecks.h"
#include "tools/sound/Track.h"

using namespace Qel::SoundTool;
namespace fs = std::filesystem;

namespace {

// On the scale of EncodeOgg, which divides by 10, so clips reach the encoder with 0.3 and music
// with 0.2.
constexpr float QUALITY_OF_CLIPS = 3, QUALITY_OF_MUSIC = 2;

// The key holds the file's name beside its text, because the name matters too: its extension
// chooses between a track and clips, and its stem names the file of a track.
Files MakeAll(const fs::path& source) {
  const std::string text = ReadText(source);
  return Cached(source.filename().string() + "\n" + text, [&] {
    Files files;
    // A tune gives one file; a source with another extension is read as recipes and gives one file
    // for each clip. Without the check of emplace, a second clip of the same name would be dropped
    // silently, such as a Dig1 beside the Dig1 that "Dig*2" makes.
    if (source.extension() == ".abc")
      files.emplace(source.stem().string() + ".ogg", EncodeOgg(MakeTrack(text), QUALITY_OF_MUSIC));
    else
      for (const Clip& clip : MakeClips(text))
        if (!files.emplace(clip.Name + ".ogg", EncodeOgg(clip.Samples, QUALITY_OF_CLIPS)).second)
          throw std::runtime_error("There are two clips " + clip.Name);
    return files;
  });
}

// MakeAll is done before WriteFiles starts, so a source that fails leaves the folder as it was. As
// WriteFiles deletes all other files there, two sources cannot share a folder.
int Make(const fs::path& source, const fs::path& folder) try {
  WriteFiles(MakeAll(source), folder);
  return 0;
} catch (const std::exception& error) {
  std::fprintf(stderr, "%s: %s\n", source.c_str(), error.what());
  return 1;
}

std::vector<fs::path> SourcesOf(const fs::path& content) {
  std::vector<fs::path> sources;
  for (const char* folder : {"sounds", "music"})
    for (const fs::directory_entry& entry : fs::directory_iterator(content / folder))
      if (entry.path().extension() == ".syn" || entry.path().extension() == ".abc") sources.push_back(entry.path());
  // A directory is listed in no certain order; sorting keeps reports and sheets the same from run
  // to run.
  std::ranges::sort(sources);
  return sources;
}

int Check(const fs::path& content) {
  std::vector<std::future<std::vector<std::string>>> checks;
  const std::vector<fs::path> sources = SourcesOf(content);
  // Each source gets a thread of its own and its own copy of the path.
  for (const fs::path& source : sources)
    checks.push_back(std::async(std::launch::async, [source] { return CheckSounds(source, MakeAll(source)); }));
  size_t count = 0;
  // Results are fetched in the order of the sources, whichever thread ends first. get() also
  // throws what its thread threw, so a source that cannot be made ends the check in main.
  for (size_t i = 0; i < sources.size(); ++i)
    for (const std::string& problem : checks[i].get()) {
      std::printf("%s: %s\n", sources[i].filename().c_str(), problem.c_str());
      ++count;
    }
  std::printf(count == 0 ? "All sounds are as they should be.\n" : "%zu sounds are not as they should be.\n", count);
  return count == 0 ? 0 : 1;
}

int ShowSheet(const fs::path& content, const std::string& group, const fs::path& png) {
  std::vector<Portrait> portraits;
  // Takes the source with that stem, or with "music" every tune as well. The portraits are decoded
  // from the finished files, so they show what coding has left of the sound.
  for (const fs::path& source : SourcesOf(content))
    if (source.stem() == group || (group == "music" && source.extension() == ".abc"))
      for (const auto& [name, file] : MakeAll(source))
        portraits.push_back({fs::path(name).stem(), DecodeOgg(file), source.extension() == ".abc"});
  if (portraits.empty()) throw std::runtime_error("There are no sounds " + group);
  DrawSheet(portraits, png);
  return 0;
}

}  // namespace

// Gives 0 when all went well, 1 when something failed or a check found problems, and 2 for words
// that fit no command.
int main(int count, char** arguments) try {
  const std::vector<std::string> words(arguments + 1, arguments + count);
  if (words.size() == 3 && words[0] == "make") return Make(words[1], words[2]);
  if (words.size() == 2 && words[0] == "check") return Check(words[1]);
  if (words.size() == 4 && words[0] == "sheet") return ShowSheet(words[1], words[2], words[3]);
  std::fputs(
      "soundc make SOURCE FOLDER              the Ogg files of a .syn or .abc file\n"
      "soundc check CONTENT                   measures all of them, and names what would not sound right\n"
      "soundc sheet CONTENT GROUP FILE.png    waves and spectra of a file in content/sounds, of a track, or of "
      "\"music\"\n",
      stderr);
  return 2;
} catch (const std::exception& error) {
  std::fprintf(stderr, "%s\n", error.what());
  return 1;
}
