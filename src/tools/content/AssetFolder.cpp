/*
 * Writes assets into a folder and skips whatever is already there unchanged. The constructor loads
 * the memory file, MakePicture asks it whether a picture can stay, and the destructor saves it.
 * All writing ends in Write, which compares with the file on disk and counts real changes. The
 * memory is tied to the size and date of the painting program, so a rebuilt program starts with
 * none.
 */
#include "tools/content/AssetFolder.h"

#include <algorithm>
#include <stdexcept>

#include "engine/base/Words.h"
#include "engine/platform/Files.h"

namespace Qel::Quarvo {

namespace Files = Engine::Files;
using Engine::Hash128;

AssetFolder::AssetFolder(std::filesystem::path folder, const std::filesystem::path& program)
    : _folder(std::move(folder)) {
  if (program.empty() || Files::Size(program) < 0) return;
  _memory = _folder.lexically_normal();
  // A folder given as "out/" has no filename once normalized; its parent path is "out", so the
  // memory becomes "out.made" beside it and not a file inside.
  if (!_memory.has_filename()) _memory = _memory.parent_path();
  _memory += ".made";
  _program = std::to_string(Files::Size(program)) + "-" + std::to_string(Files::ModifiedUtc(program));
  ReadMemory();
}

AssetFolder::~AssetFolder() {
  if (_memory.empty()) return;
  std::string text = _program + "\n";
  for (const auto& [path, made] : _made)
    text += path + " " + made.Sources.ToString() + " " + made.Content.ToString() + " " + made.Seen + "\n";
  if (Files::ReadText(_memory) != text) Files::WriteText(_memory, text);
}

// The memory file holds the program, then a line for each picture: path, sources, content, and what was seen.
void AssetFolder::ReadMemory() {
  const std::string text = Files::ReadText(_memory).value_or("");
  for (size_t at = 0, end; (end = text.find('\n', at)) != text.npos; at = end + 1) {
    const std::string_view line(text.data() + at, end - at);
    // Returning here leaves the memory empty, so pictures of another program are all painted anew.
    if (at == 0 && line != _program) return;
    const std::vector<std::string_view> words = Engine::Words(line);
    if (words.size() < 3) continue;
    const auto sources = Hash128::Parse(words[1]), content = Hash128::Parse(words[2]);
    if (!sources || !content) continue;
    std::string seen;
    for (size_t i = 3; i < words.size(); ++i) seen += std::string(words[i]) + " ";
    _made[std::string(words[0])] = {*sources, *content, seen};
  }
}

void AssetFolder::Write(std::string_view path, std::span<const std::byte> content) {
  const std::filesystem::path file = _folder / path;
  const std::optional<Engine::Bytes> old = Files::Read(file);
  if (old && std::ranges::equal(*old, content)) return;
  Files::CreateFolder(file.parent_path());
  if (!Files::Write(file, content)) throw std::runtime_error("Could not write " + file.string());
  ++_written;
}

void AssetFolder::WritePicture(std::string_view path, const Pixmap& picture) {
  MakePicture(
      path, [&](const std::string&) { return Hash128::Of(picture.Text()); },
      [&] {
        return PaintedAsset{picture, ""};
      });
}

void AssetFolder::MakePicture(std::string_view path, const std::function<Hash128(const std::string& seen)>& sourcesOf,
                              const std::function<PaintedAsset()>& paint) {
  const std::string file = std::string(path) + ".png";
  if (auto made = _made.find(path); made != _made.end() && sourcesOf(made->second.Seen) == made->second.Sources) {
    // Matching sources are not enough: a picture that was deleted or altered on disk must be made
    // again too.
    const std::optional<Engine::Bytes> old = Files::Read(_folder / file);
    if (old && Hash128::Of(*old) == made->second.Content) return;
  }
  const PaintedAsset painted = paint();
  const std::vector<std::byte> content = painted.Picture.ToBitmap().EncodePng();
  Write(file, content);
  // The sources are hashed again, with the list this painting reports, since it may differ from
  // the one remembered.
  if (!_memory.empty()) _made[std::string(path)] = {sourcesOf(painted.Seen), Hash128::Of(content), painted.Seen};
}

}  // namespace Qel::Quarvo
