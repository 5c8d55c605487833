// The id of a player's skin: its number, and 1 for a boy's, 0 for a girl's. Small, copied by value.
#pragma once

#include <cstdint>

namespace Qel::Quarvo {

struct SkinMapValue;

class SkinId {
 public:
  constexpr SkinId() = default;  // Empty
  constexpr SkinId(int32_t id, int32_t gender) : _id(id), _gender(gender), _isNotEmpty(true) {}
  explicit SkinId(const SkinMapValue& skin);
  static const SkinId Empty;

  int32_t Id() const { return _id; }
  int32_t Gender() const { return _gender; }
  bool IsEmpty() const { return !_isNotEmpty; }
  void SetId(int32_t id) { _id = id, _isNotEmpty = true; }
  void SetGender(int32_t gender) { _gender = gender, _isNotEmpty = true; }

  // Two empty ids are equal whatever their numbers.
  friend constexpr bool operator==(const SkinId& a, const SkinId& b) {
    return (!a._isNotEmpty && !b._isNotEmpty) || (a._id == b._id && a._gender == b._gender);
  }

 private:
  int32_t _id = 0, _gender = 0;
  bool _isNotEmpty = false;
};
inline constexpr SkinId SkinId::Empty{};

}  // namespace Qel::Quarvo
