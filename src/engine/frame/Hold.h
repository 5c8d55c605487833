// Keeps something from happening while it lives, for example the program from ending. Any thread.
#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

namespace Qel::Engine {

class HoldList;

class Hold {
 public:
  Hold() = default;
  Hold(Hold&& other) noexcept;
  Hold& operator=(Hold&& other) noexcept;
  ~Hold() { Release(); }

  void Release();
  explicit operator bool() const { return _list != nullptr; }

 private:
  friend class HoldList;
  Hold(std::shared_ptr<HoldList> list, uint64_t id) : _list(std::move(list)), _id(id) {}

  std::shared_ptr<HoldList> _list;
  uint64_t _id = 0;
};

class HoldList : public std::enable_shared_from_this<HoldList> {
 public:
  HoldList();
  ~HoldList();
  [[nodiscard]] Hold Take(std::string why);
  bool IsEmpty() const;
  std::vector<std::string> Reasons(double olderThan = 0) const;  // in s; the oldest first

 private:
  friend class Hold;
  void Drop(uint64_t id);
  struct State;
  std::unique_ptr<State> _state;
};

}  // namespace Qel::Engine
