#include "basalt/system/AFile.h"

#include <sys/stat.h>

namespace {

char const* getOpenMode(AFile::Mode mode) {
  switch (mode) {
    case AFile::CREATE:
      return "wbe";
    case AFile::APPEND:
      return "abe";
    default:
      return "rbe";
  }
}

bool getStatus(std::FILE* file, struct stat* status) { return fstat(fileno(file), status) == 0; }

}

Err AFile::open(AString const& path, Mode mode) {
  m_file.reset(std::fopen(path.c_str(), getOpenMode(mode)));
  struct stat status;
  // A folder opens like a file, only reading it fails.
  if (m_file && (!getStatus(m_file.get(), &status) || S_ISDIR(status.st_mode))) m_file.reset();
  return m_file ? ERR_SUCCESS : ERR_FAILURE;
}

size_t AFile::read(void* to, size_t n) { return m_file ? std::fread(to, 1, n, m_file.get()) : 0; }

Err AFile::write(void const* from, size_t n) {
  return m_file && std::fwrite(from, 1, n, m_file.get()) == n ? ERR_SUCCESS : ERR_FAILURE;
}

int64_t AFile::getLength() const {
  struct stat status;
  if (!m_file || std::fflush(m_file.get()) || !getStatus(m_file.get(), &status)) return -1;
  return status.st_size;
}

Err AFile::close() {
  if (!m_file) return ERR_SUCCESS;
  bool const hasFailed = std::ferror(m_file.get()) != 0;
  return std::fclose(m_file.release()) != 0 || hasFailed ? ERR_FAILURE : ERR_SUCCESS;
}
