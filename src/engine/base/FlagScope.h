// Sets a flag for as long as this object lives, also if something throws meanwhile.
#pragma once

namespace Qel::Engine {

class FlagScope {
 public:
  explicit FlagScope(bool& flag) : _flag(flag) { _flag = true; }
  ~FlagScope() { _flag = false; }
  FlagScope(const FlagScope&) = delete;

 private:
  bool& _flag;
};

}  // namespace Qel::Engine
