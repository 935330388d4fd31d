// Storing, loading, copying and comparing persistent objects.
//
// The stored form describes itself, so that files survive changes of the classes. All numbers are little-endian:
//
//   "BARC"  u32 format version  u32 count, then the 36-character GUIDs of the data dictionary
//   u32 count of classes, each: name, i32 table version, u32 base (index + 1, 0 none; smaller than its own),
//           u32 count of fields, each: name, u8 data, u8 pointer, u8 collection, u32 fixed count, name of the data class
//   u32 count of objects, each: u32 class, u32 length, the fields without any padding or name
//   u32 CRC-32 of all before
//
// A text is u32 bytes + UTF-8, a collection u32 count + elements, an object held by value its fields, a pointer the u32
// number of an object or 0. Object 1 is the root. Owners have smaller numbers than their parts.
#pragma once

#include <cstdint>
#include <vector>

#include "basalt/Codes.h"
#include "basalt/Objects.h"

class AFile;

// Stores the object with all that it owns. Plain pointers to anything else are stored as null.
Err storeObject(void const* object, ARuntimeClass const* cls, std::vector<uint8_t>* out);
// The object belongs to the caller. Whatever is wrong with the file: ERR_FAILURE and nothing is left behind.
Err loadObject(std::vector<uint8_t> const& in, ARuntimeClass const* expected, void** out);

// One stored object in a file.
class MyArchive {
 public:
  enum Mode { store, load };
  MyArchive(AFile& file, Mode mode, int bufferSize = 4096);

 private:
  friend class StdSerializer;
  friend class AArchive;
  AFile& m_file;
  Mode m_mode;
  int m_bufferSize;
};

class StdSerializer {
 public:
  explicit StdSerializer(MyArchive& archive);
  AObject* load(ARuntimeClass const* expected, bool = false, void* = nullptr);  // null when nothing sound was stored

 private:
  friend class AArchive;
  MyArchive& m_archive;
};

class AArchive {
 public:
  explicit AArchive(StdSerializer& s);
  Err StoreModel(AObject const* object, ARuntimeClass const* cls);

 private:
  MyArchive& m_archive;
};

// A deep copy through the field tables. Plain pointers to objects outside the copy keep their target.
AObject* copyObject(AObject const* object);

// Same class, every field equal, doubles within tol. Owned objects are compared in turn, plain pointers by target.
bool areObjectsSame(AObject const& a, AObject const& b, ARuntimeClass const* cls, double tol);

// The object, the storage of its arrays and texts, and all that it owns.
size_t accumulateObjectMemoryUsage(void const* object, ARuntimeClass const* cls);

struct GUIDvalue {
  char m_text[37];
};

namespace DD {
// Files stored from now on carry the GUID.
void checkIncomingGuid(GUIDvalue const& id, bool);
// The upgrade runs on the objects of files that don't carry the GUID.
void addUpgradeImpl(ARuntimeClass const* cls, GUIDvalue const& id, void (*upgrade)(void*));
}

namespace DDInit {
// Added at start-up. Each runs once, at the first store or load.
extern std::vector<void (*)()> s_initCallbacks;
void run();
}
