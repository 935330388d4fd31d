#include "basalt/system/FileNames.h"

#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <mutex>
#include <random>
#include <string>

namespace {

std::string makePrivateFolder(char const* parent) {
  if (!parent || !*parent) return {};
  std::string path = std::string(parent) + "/basalt-XXXXXX";
  return mkdtemp(path.data()) ? path : std::string();  // mode 0700
}

struct TempFolder {
  TempFolder() : m_path(makePrivateFolder(std::getenv("TMPDIR"))), m_owner(getpid()) {
    if (m_path.empty()) m_path = makePrivateFolder("/tmp");
  }
  ~TempFolder() {
    std::error_code ignored;
    if (!m_path.empty() && m_owner == getpid()) std::filesystem::remove_all(m_path, ignored);
  }

  std::string m_path;
  pid_t m_owner;  // a forked child must not remove it
};

struct JournalFolder {
  std::mutex m_mutex;
  AString m_path;
};

JournalFolder& getJournalFolder() {
  static JournalFolder folder;
  return folder;
}

}

AString AutoName::tempDirectory() {
  static TempFolder const folder;
  return folder.m_path;
}

AString AutoName::journalDirectory() {
  JournalFolder& folder = getJournalFolder();
  std::scoped_lock const lock(folder.m_mutex);
  return folder.m_path.isEmpty() ? tempDirectory() : folder.m_path;
}

void AutoName::setJournalDirectory(AString const& dir) {
  JournalFolder& folder = getJournalFolder();
  std::scoped_lock const lock(folder.m_mutex);
  folder.m_path = dir;
}

AString FileUtil::GenerateNameForNewTempFile(AString const& dir, char const* prefix) {
  if (dir.isEmpty()) return {};
  std::random_device random;
  return unsplit(dir, AString::format("%s%08x%08x", prefix ? prefix : "", random(), random()), ".tmp");
}

void FileUtil::Split(AString const& path, AString* dir, AString* name, AString* ext) {
  std::filesystem::path const whole(path.str());
  if (dir) *dir = AString(whole.parent_path().string());
  if (name) *name = AString(whole.stem().string());
  if (ext) *ext = AString(whole.extension().string());
}

AString FileUtil::unsplit(AString const& dir, AString const& name, char const* ext) {
  std::string path = dir.str();
  if (!path.empty() && path.back() != '/') path += '/';
  path += name.str();
  if (ext && *ext) path += (*ext == '.' ? "" : ".") + std::string(ext);
  return path;
}

void FileUtil::deleteFile(AString const& path) { unlink(path.c_str()); }
