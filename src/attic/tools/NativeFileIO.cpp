/*
 * Wraps one C stream with a buffer of its own and reports failures as errno. Opening, transfers
 * and closing share _stream; while it is null, the calls that need it return EBADF, but CloseFile
 * succeeds. Dispose closes it and bars further opening. The static functions work on paths and
 * touch no stream of this class.
 */
#include "attic/tools/NativeFileIO.h"

#include <unistd.h>

#include <cerrno>
#include <utility>

#include "engine/platform/Files.h"
#include "helpers/paths/PathHelper.h"

namespace Qel::Quarvo {

namespace {

// Reads errno, so it must directly follow the call it judges.
int32_t Code(bool isDone) { return isDone ? 0 : errno; }

}  // namespace

int32_t NativeFileIO::OpenFile(const Path& path, const std::string& mode) {
  if (_disposed) return EBADF;
  CloseFile();
  _stream = std::fopen(path.c_str(), (mode + "e").c_str());  // e: programs the game starts do not inherit it
  if (!_stream) return errno;
  // Must come before the first transfer. The stream uses _buffer until it is closed, which the
  // destructor does before the vector goes.
  std::setvbuf(_stream, _buffer.data(), _buffer.empty() ? _IONBF : _IOFBF, _buffer.size());
  return 0;
}

int32_t NativeFileIO::CloseFile() {
  // Cleared first, because fclose ends the stream even when it fails.
  std::FILE* stream = std::exchange(_stream, nullptr);
  return Code(!stream || std::fclose(stream) == 0);
}

ResultPair NativeFileIO::ReadData(std::span<std::byte> buffer) {
  if (!_stream) return {EBADF, -1};
  size_t count = std::fread(buffer.data(), 1, buffer.size(), _stream);
  // A short read at the end of the file is no error: 100 bytes asked with 40 left give 0 and 40.
  return {Code(count == buffer.size() || !std::ferror(_stream)), static_cast<int64_t>(count)};
}

ResultPair NativeFileIO::WriteData(std::span<const std::byte> buffer) {
  if (!_stream) return {EBADF, -1};
  size_t count = std::fwrite(buffer.data(), 1, buffer.size(), _stream);
  return {Code(count == buffer.size()), static_cast<int64_t>(count)};
}

ResultPair NativeFileIO::GetStreamPos() {
  if (!_stream) return {EBADF, -1};
  int64_t position = ftello(_stream);
  return {Code(position >= 0), position};
}

int32_t NativeFileIO::SetStreamPos(uint32_t pos, SEEK seekType) {
  if (!_stream) return EBADF;
  // The offset has no sign, so CUR and END cannot move backwards.
  return Code(fseeko(_stream, int64_t{pos}, static_cast<int>(seekType)) == 0);
}

int32_t NativeFileIO::Flush() { return _stream ? Code(std::fflush(_stream) == 0) : EBADF; }

ResultPair NativeFileIO::Feof() {
  if (!_stream) return {EBADF, -1};
  return {0, std::feof(_stream) != 0};
}

void NativeFileIO::Dispose() {
  CloseFile();
  _disposed = true;
}

bool NativeFileIO::IsExists(const Path& path) { return Engine::Files::Exists(path); }

bool NativeFileIO::IsQuarvoChunkExist(const Path& dirPath, DimensionType dimensionType, int32_t x, int32_t z) {
  if (dimensionType != DimensionType::Upper && dimensionType != DimensionType::Nether) return false;
  return IsExists(dirPath / (PathHelper::GetChunkName({x, z, dimensionType}) + ".rcs"));
}

int64_t NativeFileIO::GetFileSize(const Path& filename) { return Engine::Files::Size(filename); }

int32_t NativeFileIO::DeleteFile(const Path& path) { return Code(unlink(path.c_str()) == 0); }

}  // namespace Qel::Quarvo
