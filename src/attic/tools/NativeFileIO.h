// A buffered file stream, and what can be asked about files without opening them. A stream serves one thread at a time;
// the static calls any. Nothing throws or logs: codes are 0 or the system's error number.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <filesystem>
#include <span>
#include <string>
#include <vector>

#include "kitlo/Namespace.h"
#include "kitlo/enums/DimensionType.h"

namespace Qel::Quarvo {

struct ResultPair {
  int32_t Errno = 0;
  int64_t Result = 0;  // bytes moved, position or answer
};

enum class SEEK : uint8_t { SET = 0, CUR = 1, END = 2 };

class NativeFileIO {
 public:
  using Path = std::filesystem::path;

  explicit NativeFileIO(uint32_t bufferSize) : _buffer(bufferSize) {}
  NativeFileIO(const NativeFileIO&) = delete;
  NativeFileIO& operator=(const NativeFileIO&) = delete;
  ~NativeFileIO() { Dispose(); }

  int32_t OpenFile(const Path& path, const std::string& mode);  // as fopen; closes what was open
  int32_t CloseFile();                                          // fails too when the last bytes could not be written
  ResultPair ReadData(std::span<std::byte> buffer);             // fewer bytes at the end of the file
  ResultPair WriteData(std::span<const std::byte> buffer);
  ResultPair GetStreamPos();
  int32_t SetStreamPos(uint32_t pos, SEEK seekType);
  int32_t Flush();
  ResultPair Feof();  // 1 once a read has met the end
  void Dispose();     // for good: nothing opens afterwards

  static bool IsExists(const Path& path);
  // Whether a column in the old format exists. x and z of its corner.
  static bool IsQuarvoChunkExist(const Path& dirPath, DimensionType dimensionType, int32_t x, int32_t z);
  static int64_t GetFileSize(const Path& filename);  // -1 when missing
  static int32_t DeleteFile(const Path& path);

 private:
  std::vector<char> _buffer;
  std::FILE* _stream = nullptr;
  bool _disposed = false;
};

}  // namespace Qel::Quarvo
