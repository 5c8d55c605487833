/*
 * Reads, writes and manages files through POSIX calls and std::filesystem, turning failures into
 * return values and log lines. Reading and writing share TransferAll(), which carries on after
 * partial transfers, and Descriptor, which closes the file on every way out. Write() fills a
 * temporary file, optionally syncs it, renames it and then syncs the folder; that order keeps the
 * old content whole until the new one is complete. DeleteTree() first checks that no folder worth
 * keeping lies inside its target.
 */
#include "engine/platform/Files.h"

#include <fcntl.h>
#include <fnmatch.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <system_error>

#include "engine/base/Log.h"
#include "engine/platform/Paths.h"

namespace Qel::Engine::Files {

namespace {

constexpr int64_t UNIX_EPOCH_TICKS = 621'355'968'000'000'000, TICKS_PER_SECOND = 10'000'000;

class Descriptor {
 public:
  explicit Descriptor(int number) : _number(number) {}
  Descriptor(const Descriptor&) = delete;
  ~Descriptor() { Close(); }
  // The number is given up before closing, so the destructor cannot close it a second time. Having
  // nothing to close counts as success.
  bool Close() { return _number < 0 || close(std::exchange(_number, -1)) == 0; }
  operator int() const { return _number; }

 private:
  int _number;
};

bool Fail(const char* doing, const fs::path& path, const std::string& why) {
  Log::Error(std::string(doing) + " " + path.string() + " failed: " + why);
  return false;
}
// Reads errno, so nothing that may change it can come between the failed call and this one.
bool Fail(const char* doing, const fs::path& path) { return Fail(doing, path, std::strerror(errno)); }

// Calls `transfer` for what is left until all is done; 0 means the end of the file.
template <class F>
size_t TransferAll(size_t size, F transfer) {
  size_t done = 0;
  while (done < size) {
    // If 4 of 10 bytes went through, the next call starts at offset 4 and asks for 6. A result
    // below `size` means the end or an error, which the caller has to tell apart.
    ssize_t count = transfer(done, size - done);
    if (count < 0 && errno == EINTR) continue;
    if (count <= 0) break;
    done += static_cast<size_t>(count);
  }
  return done;
}

template <class Container>
std::optional<Container> ReadAs(const fs::path& file) {
  Descriptor input(open(file.c_str(), O_RDONLY | O_CLOEXEC));
  struct stat status {};
  if (input < 0) {
    if (errno != ENOENT && errno != ENOTDIR) Fail("Reading", file);
    return {};
  }
  // A folder can be opened for reading too, so the type is checked before its size is used.
  if (fstat(input, &status) != 0 || !S_ISREG(status.st_mode)) {
    Fail("Reading", file, "it is not a file");
    return {};
  }
  Container data(static_cast<size_t>(status.st_size), {});
  // A short count is judged by errno below, so a value left from earlier calls must not remain.
  errno = 0;
  size_t count =
      TransferAll(data.size(), [&](size_t done, size_t left) { return read(input, data.data() + done, left); });
  if (count < data.size() && errno != 0) {
    Fail("Reading", file);
    return {};
  }
  data.resize(count);  // somebody may have shortened it meanwhile
  return data;
}

bool IsWithin(const fs::path& path, const fs::path& folder) {
  // Compares whole path parts: /data/ab is not within /data/a. A folder written with a slash at
  // the end has an empty last part, which is accepted.
  auto [end, rest] = std::mismatch(folder.begin(), folder.end(), path.begin(), path.end());
  return end == folder.end() || (std::next(end) == folder.end() && end->empty());
}

}  // namespace

std::optional<Bytes> Read(const fs::path& file) { return ReadAs<Bytes>(file); }
std::optional<std::string> ReadText(const fs::path& file) { return ReadAs<std::string>(file); }

fs::path UnfinishedPath(const fs::path& path) {
  static std::atomic<unsigned> counter{0};  // two writers of one file must not share the temporary one
  return path.string() + "." + std::to_string(getpid()) + "-" + std::to_string(++counter) + ".part";
}
bool IsUnfinished(const std::string& name) {
  // Needs digits on both sides of the dash: level.4711-3.part matches, level.part does not.
  return fnmatch("*.+([0-9])-+([0-9]).part", name.c_str(), FNM_EXTMATCH) == 0;
}

bool Write(const fs::path& file, std::span<const std::byte> data, bool sync) {
  const fs::path part = UnfinishedPath(file);
  Descriptor output(open(part.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0666));
  if (output < 0) return Fail("Writing", file);
  size_t count =
      TransferAll(data.size(), [&](size_t done, size_t left) { return write(output, data.data() + done, left); });
  // The data must reach the disk before the rename, or a power cut could leave the new name on
  // incomplete content. Closing is checked because some file systems report write errors only
  // then.
  bool isWritten = count == data.size() && (!sync || fsync(output) == 0) && output.Close();
  // If only the folder sync fails, the answer is false although the new file already stands in
  // place.
  if (isWritten && rename(part.c_str(), file.c_str()) == 0) return !sync || SyncFolder(file.parent_path());
  // Saved because unlink() may overwrite it.
  int error = errno;
  unlink(part.c_str());
  return Fail("Writing", file, std::strerror(error));
}
bool WriteText(const fs::path& file, std::string_view text, bool sync) {
  return Write(file, std::as_bytes(std::span(text)), sync);
}

namespace {
// A name too long for the file system cannot exist there, so it counts as missing.
bool IsMissing(int error) { return error == ENOENT || error == ENOTDIR || error == ENAMETOOLONG; }
}  // namespace

Presence Look(const fs::path& path) {
  struct stat status {};
  // stat() follows symbolic links: one whose target is gone counts as Missing.
  if (stat(path.c_str(), &status) == 0) return Presence::There;
  if (IsMissing(errno)) return Presence::Missing;
  Fail("Looking for", path);
  return Presence::Unknown;
}
bool Exists(const fs::path& path) { return Look(path) == Presence::There; }

std::optional<std::vector<std::string>> TryList(const fs::path& folder, std::string_view pattern) {
  std::vector<std::string> names;
  std::error_code error;
  std::string wanted(pattern);
  for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
    std::string name = entry->path().filename().string();
    if (fnmatch(wanted.c_str(), name.c_str(), 0) == 0) names.push_back(std::move(name));
  }
  if (error && !IsMissing(error.value())) {
    Fail("Listing", folder, error.message());
    return {};
  }
  std::sort(names.begin(), names.end());
  return names;
}
std::vector<std::string> List(const fs::path& folder, std::string_view pattern) {
  return TryList(folder, pattern).value_or(std::vector<std::string>());
}

int64_t Size(const fs::path& file) {
  std::error_code error;
  auto size = fs::file_size(file, error);
  return error ? -1 : static_cast<int64_t>(size);
}
int64_t ModifiedUtc(const fs::path& path) {
  struct stat status {};
  if (stat(path.c_str(), &status) != 0) return 0;
  // A tick is 100 nanoseconds: 1.5 seconds after the epoch adds 15,000,000.
  return UNIX_EPOCH_TICKS + status.st_mtim.tv_sec * TICKS_PER_SECOND + status.st_mtim.tv_nsec / 100;
}

bool CreateFolder(const fs::path& folder) {
  std::error_code error;
  fs::create_directories(folder, error);
  return fs::is_directory(folder, error) || Fail("Creating the folder", folder, error.message());
}

bool DeleteTree(const fs::path& path) {
  std::error_code error;
  // Resolves links and dots, so that another spelling of a kept folder is recognised. The path
  // need not exist.
  fs::path real = fs::weakly_canonical(fs::absolute(path, error), error);
  if (path.empty() || error) return Fail("Deleting", path, "there is no such path");
  const char* home = std::getenv("HOME");
  // With the data in /home/a/game, deleting /home or /home/a/game is refused, while
  // /home/a/game/old may go. The working folder is protected likewise.
  for (const fs::path& kept : {Paths::Data(), fs::path(home ? home : ""), fs::current_path(error)})
    if (!kept.empty() && IsWithin(fs::weakly_canonical(kept, error), real))
      return Fail("Deleting", path, "it holds more than the game's own files");
  fs::remove_all(path, error);
  return !error || Fail("Deleting", path, error.message());
}

bool Copy(const fs::path& from, const fs::path& to, bool overwrite) {
  std::error_code error;
  auto options = fs::copy_options::recursive;
  if (overwrite) options |= fs::copy_options::overwrite_existing;
  fs::copy(from, to, options, error);
  return !error || Fail("Copying", from, error.message());
}

bool Move(const fs::path& from, const fs::path& to) {
  std::error_code error;
  fs::rename(from, to, error);
  // A rename cannot cross file systems. The source is deleted only after a complete copy; if that
  // deletion fails, both remain and the answer is false.
  if (error == std::errc::cross_device_link) {
    return Copy(from, to, true) && DeleteTree(from);
  }
  return !error || Fail("Moving", from, error.message());
}

int64_t FreeBytes(const fs::path& path) {
  std::error_code error;
  auto space = fs::space(path, error);
  // A failure gives 0, the same as a full disk.
  return error ? 0 : static_cast<int64_t>(space.available);
}

namespace {
template <class F>
bool SyncWith(F sync, const fs::path& path, int flags) {
  // A bare file name has an empty parent path, which stands for the working folder.
  Descriptor handle(open(path.empty() ? "." : path.c_str(), O_RDONLY | O_CLOEXEC | flags));
  return (handle >= 0 && sync(handle) == 0) || Fail("Writing", path);
}
}  // namespace

bool SyncFile(const fs::path& file) { return SyncWith(fsync, file, 0); }
bool SyncFolder(const fs::path& folder) { return SyncWith(fsync, folder, O_DIRECTORY); }
bool SyncDisk(const fs::path& folder) { return SyncWith(syncfs, folder, O_DIRECTORY); }

}  // namespace Qel::Engine::Files
