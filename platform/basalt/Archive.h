// Storing, loading, copying and comparing persistent objects.
#pragma once

#include <cstdint>
#include <vector>

#include "basalt/Codes.h"
#include "basalt/Objects.h"

class AFile;
Err storeObject(void const* object, ARuntimeClass const* cls, std::vector<uint8_t>* out);
Err loadObject(std::vector<uint8_t> const& in, ARuntimeClass const* expected,
               void** out);  // the object belongs to the caller
class MyArchive {
 public:
  enum Mode { store, load };
  MyArchive(AFile& file, Mode mode, int bufferSize = 4096);
};
class StdSerializer {
 public:
  explicit StdSerializer(MyArchive& archive);
  AObject* load(ARuntimeClass const* expected, bool = false, void* = nullptr);
};  // null when nothing sound was stored
class AArchive {
 public:
  explicit AArchive(StdSerializer& s);
  Err StoreModel(AObject const* object, ARuntimeClass const* cls);
};

AObject* copyObject(
    AObject const*
        object);  // deep copy through the tables; plain pointers to objects outside the copy keep their target
bool areObjectsSame(AObject const& a, AObject const& b, ARuntimeClass const* cls,
                    double tol);  // same class, every field equal, doubles within tol; owned objects
                                  // compared in turn, plain pointers by target
size_t accumulateObjectMemoryUsage(void const* object,
                                   ARuntimeClass const* cls);  // object, array storage, owned objects
struct GUIDvalue {
  char m_text[37];
};
namespace DD {
void checkIncomingGuid(GUIDvalue const& id, bool);
void addUpgradeImpl(ARuntimeClass const* cls, GUIDvalue const& id, void (*upgrade)(void*));
}
namespace DDInit {
extern std::vector<void (*)()> s_initCallbacks;
void run();
}  // run +: once, at the first store or load
