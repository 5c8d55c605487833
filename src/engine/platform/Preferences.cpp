/*
 * Keeps named values in a map and saves them as one text file. The constructor parses the file;
 * after that the getters and setters touch only the map, and Store and the deletions note in
 * _isChanged that the file is behind. Flush then writes the whole map, and the destructor calls it
 * a last time. Names and texts pass through Escape on the way out and Unescape on the way in, so a
 * tab or line break inside them cannot split a line.
 */
#include "engine/platform/Preferences.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "engine/base/Log.h"
#include "engine/base/Numbers.h"
#include "engine/platform/Files.h"

// One value a line: type (i, f, s), name and value, separated by tabs.
namespace Qel::Engine {

namespace {

std::string Escape(std::string_view text) {
  std::string out;
  for (char c : text) {
    if (c == '\\')
      out += "\\\\";
    else if (c == '\n')
      out += "\\n";
    else if (c == '\t')
      out += "\\t";
    else if (c == '\r')
      out += "\\r";
    else
      out += c;
  }
  return out;
}

// An unknown escape gives the bare character, and this is also how two backslashes become one. A
// lone backslash at the very end stays as it is.
std::string Unescape(std::string_view text) {
  std::string out;
  for (size_t i = 0; i < text.size(); ++i) {
    if (text[i] != '\\' || i + 1 == text.size()) {
      out += text[i];
      continue;
    }
    char c = text[++i];
    out += c == 'n' ? '\n' : c == 't' ? '\t' : c == 'r' ? '\r' : c;
  }
  return out;
}

template <class T>
std::string Print(T value) {
  char text[64];
  return {text, std::to_chars(text, text + sizeof text, value).ptr};  // the shortest text that reads back the same
}

}  // namespace

Preferences::Preferences(std::filesystem::path file) : _file(std::move(file)) {
  const std::optional<std::string> saved = Files::ReadText(_file);
  if (!saved && Files::Look(_file) != Files::Presence::Missing)
    throw std::runtime_error("The settings in " + _file.string() + " cannot be read.");
  const std::string text = saved.value_or("");
  bool isDamaged = false;
  for (size_t begin = 0; begin < text.size();) {
    size_t end = std::min(text.find('\n', begin), text.size());
    std::string_view line = std::string_view(text).substr(begin, end - begin);
    begin = end + 1;
    // The name starts at 2, after the type and its tab. With i, tab, volume, tab, 7 the second tab
    // is at 8, so the name has 8 - 2 = 6 characters and the value starts at 9.
    size_t tab = line.find('\t', 2);
    if (line.size() < 3 || line[1] != '\t' || tab == std::string_view::npos) {
      isDamaged |= !line.empty();
      continue;
    }
    std::string name = Unescape(line.substr(2, tab - 2));
    std::string_view value = line.substr(tab + 1);
    if (line[0] == 's') {
      _values[name] = Unescape(value);
    } else if (auto number = line[0] == 'i' ? ReadNumber<int>(value) : std::nullopt) {
      _values[name] = *number;
    } else if (auto real = line[0] == 'f' ? ReadNumber<float>(value) : std::nullopt) {
      _values[name] = *real;
    } else {
      isDamaged = true;
    }
  }
  if (!isDamaged) return;
  std::filesystem::path aside = _file;
  aside += ".damaged";
  // Flush writes only what was understood, so the copy has to be made before the first write drops
  // the damaged lines.
  Files::Copy(_file, aside, true);
  Log::Warning("Some settings could not be read; the old file is kept as " + aside.string());
}

Preferences::~Preferences() { Flush(); }

bool Preferences::Has(std::string_view name) const { return _values.contains(name); }

int Preferences::Get(std::string_view name, int otherwise) const { return Find(name, otherwise); }
float Preferences::Get(std::string_view name, float otherwise) const {
  const float value = Find(name, otherwise);
  return std::isfinite(value) ? value : otherwise;  // callers expect a finite number
}
std::string Preferences::Get(std::string_view name, const std::string& otherwise) const {
  return Find(name, otherwise);
}

template <class T>
T Preferences::Find(std::string_view name, const T& otherwise) const {
  auto found = _values.find(name);
  // get_if gives null for another type as well, so a stored int 3 read as a float returns
  // otherwise.
  const T* value = found == _values.end() ? nullptr : std::get_if<T>(&found->second);
  return value ? *value : otherwise;
}

void Preferences::Store(std::string_view name, Value value) {
  auto found = _values.find(name);
  if (found == _values.end()) {
    _values.emplace(name, std::move(value));
  } else {
    // The variant compares the type before the value: int 1 over float 1 is a change, int 1 over
    // int 1 is not and causes no write.
    if (found->second == value) return;
    found->second = std::move(value);
  }
  _isChanged = true;
}

void Preferences::Delete(std::string_view name) {
  auto found = _values.find(name);
  if (found == _values.end()) return;
  _values.erase(found);
  _isChanged = true;
}

void Preferences::DeleteAll() {
  _isChanged |= !_values.empty();
  _values.clear();
  // Raised even when nothing was stored.
  AllDeleted.Raise();
}

bool Preferences::Flush(bool sync) {
  // A write without sync leaves _isUnsynced set, so a later Flush(true) writes again although no
  // value has changed. The same flag lets Flush(true) try again after a failure, while a plain
  // Flush waits for the next change.
  if (!_isChanged && !(sync && _isUnsynced)) return true;
  std::string text;
  for (const auto& [name, value] : _values) {
    if (const int* number = std::get_if<int>(&value)) text += "i\t" + Escape(name) + "\t" + Print(*number);
    if (const float* real = std::get_if<float>(&value)) text += "f\t" + Escape(name) + "\t" + Print(*real);
    if (const std::string* string = std::get_if<std::string>(&value))
      text += "s\t" + Escape(name) + "\t" + Escape(*string);
    text += '\n';
  }
  _isChanged = false;  // also after a failure, which is logged once and not in every frame
  bool isWritten = Files::WriteText(_file, text, sync);
  _isUnsynced = !isWritten || !sync;
  return isWritten;
}

}  // namespace Qel::Engine
