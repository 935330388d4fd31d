/*
 * Ties the archive classes to a file. Loading reads up to the end of the file into memory before
 * anything is decoded, and storing writes once the whole object has been encoded, so a failure of
 * storeObject leaves the file untouched.
 */
#include <algorithm>

#include "basalt/Utilities.h"
#include "basalt/objects/Archive.h"

// At least 1, or the first read in load() would ask for nothing and look like the end.
MyArchive::MyArchive(AFile& file, Mode mode, int bufferSize)
    : m_file(file), m_mode(mode), m_bufferSize(std::max(bufferSize, 1)) {}

StdSerializer::StdSerializer(MyArchive& archive) : m_archive(archive) {}

AObject* StdSerializer::load(ARuntimeClass const* expected, bool, void*) {
  if (m_archive.m_mode != MyArchive::load || !expected || !expected->isKindOf(AObject::s_GetARunTimeClass()))
    return nullptr;
  std::vector<uint8_t> bytes;
  // Doubles the buffer after full reads: 4096, 8192, 16384. A short read goes on; a read of 0 ends
  // it.
  for (size_t got = 1; got > 0;) {
    size_t const size = bytes.size();
    bytes.resize(size + std::max<size_t>(size, m_archive.m_bufferSize));
    got = m_archive.m_file.read(&bytes[size], bytes.size() - size);
    bytes.resize(size + got);
  }
  void* object = nullptr;
  return loadObject(bytes, expected, &object) ? nullptr : static_cast<AObject*>(object);
}

AArchive::AArchive(StdSerializer& s) : m_archive(s.m_archive) {}

Err AArchive::StoreModel(AObject const* object, ARuntimeClass const* cls) {
  if (m_archive.m_mode != MyArchive::store) return ERR_BAD_ARGUMENTS;
  std::vector<uint8_t> bytes;
  if (Err const err = storeObject(object, cls, &bytes)) return err;
  return m_archive.m_file.write(bytes.data(), bytes.size());
}
