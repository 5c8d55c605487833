// Small named values that outlive the program. Main thread only. A value is readable at once; the file is written at
// the end of a frame with changes.
#pragma once
#include <filesystem>
#include <map>
#include <string>
#include <string_view>
#include <variant>

#include "engine/base/Event.h"

namespace Qel::Engine {

class Preferences {
 public:
  // Lines that make no sense are set aside. std::runtime_error when the file is there but cannot be read: it would be
  // written over.
  explicit Preferences(std::filesystem::path file);
  ~Preferences();  // writes what has changed

  bool Has(std::string_view name) const;                // ever stored, whatever the value
  int Get(std::string_view name, int otherwise) const;  // a value of another type counts as missing
  float Get(std::string_view name, float otherwise) const;
  std::string Get(std::string_view name, const std::string& otherwise) const;
  std::string Get(std::string_view name, const char* otherwise) const { return Get(name, std::string(otherwise)); }
  void Set(std::string_view name, int value) { Store(name, value); }
  void Set(std::string_view name, float value) { Store(name, value); }
  void Set(std::string_view name, std::string value) { Store(name, std::move(value)); }
  void Set(std::string_view name, const char* value) { Store(name, std::string(value)); }
  void Delete(std::string_view name);
  void DeleteAll();
  Event<> AllDeleted;  // whoever keeps copies of stored values drops them

  bool Flush(bool sync = false);  // writes when something has changed; false when that failed

 private:
  using Value = std::variant<int, float, std::string>;
  template <class T>
  T Find(std::string_view name, const T& otherwise) const;
  void Store(std::string_view name, Value value);

  std::filesystem::path _file;
  std::map<std::string, Value, std::less<>> _values;
  bool _isChanged = false, _isUnsynced = false;
};

}  // namespace Qel::Engine
