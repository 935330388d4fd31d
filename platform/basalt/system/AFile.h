// Binary files.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <memory>

#include "basalt/Codes.h"
#include "basalt/system/AString.h"

// An open file, closed with the object. Whoever writes must call close() and look at its answer: the last data may fail
// to reach the disk only then.
class AFile {
 public:
  // CREATE replaces a file that exists, APPEND keeps it and writes at its end.
  enum Mode { READ, CREATE, APPEND };

  // Closes the file that was open before.
  Err open(AString const& path, Mode mode);
  bool isOpen() const { return m_file != nullptr; }

  // The number of bytes read, less than n at the end of the file.
  size_t read(void* to, size_t n);
  Err write(void const* from, size_t n);
  // With what has been written so far; -1 when no file is open.
  int64_t getLength() const;
  // Also fails when an earlier write did. Closing a file that isn't open does nothing.
  Err close();

 private:
  struct Closer {
    void operator()(std::FILE* file) const { std::fclose(file); }
  };
  std::unique_ptr<std::FILE, Closer> m_file;
};
