/*
 * Encodes an object and what it owns into the stored form. The graph of objects is gathered first,
 * its classes are collected into a table, and then header, table, objects and checksum are
 * appended in that order. Whatever the reader would refuse, such as a number that isn't finite or
 * nesting that is too deep, makes the whole store fail.
 */
#include "basalt/diagnostics/Reports.h"
#include "basalt/objects/Archive.h"
#include "basalt/objects/Crc32.h"
#include "basalt/objects/StoredClasses.h"

static char const A_SOURCE[] = "Archive";

namespace {
// Pointers are left out: the classes of owned objects come in through the objects of the graph.
bool holdsValues(ADDEntry const& field) { return field.m_type.m_pointer == APT_VALUE && field.m_dataClass(); }

// The classes of a file: bases before what derives from them, then the classes of what they hold.
class ClassWriter {
 public:
  uint32_t add(ARuntimeClass const* cls) {
    auto known = m_indices.find(cls->getName());
    if (known != m_indices.end()) return known->second;
    // Shifted by one so that 0 can mean no base: if a root class has index 0, a class derived from
    // it stores 1.
    uint32_t const base = cls->getBase() ? add(cls->getBase()) + 1 : 0;
    // A base that holds objects of this class has brought it along.
    auto const [place, isNew] = m_indices.emplace(cls->getName(), m_count);
    if (!isNew) return place->second;
    // The class is already in the map before its fields are followed, which ends the recursion for
    // a class that holds itself in a collection.
    uint32_t const index = m_count++;

    auto const& fields = cls->getTable().m_fields;
    putText(m_bytes, cls->getName());
    put<int32_t>(m_bytes, cls->getTable().m_version);
    put(m_bytes, base);
    put(m_bytes, static_cast<uint32_t>(fields.size()));
    for (ADDEntry const& field : fields) {
      putText(m_bytes, field.m_name);
      put(m_bytes, field.m_type);
      put<uint32_t>(m_bytes, field.m_count);
      putText(m_bytes, field.getDataClassName());
    }
    // A second loop, because add() appends to the same bytes and would otherwise put another class
    // in the middle of this record.
    for (ADDEntry const& field : fields) {
      if (holdsValues(field)) add(field.m_dataClass());
    }
    return index;
  }

  void write(Bytes& out) const {
    put(out, m_count);
    putBytes(out, m_bytes.data(), m_bytes.size());
  }

 private:
  Bytes m_bytes;
  uint32_t m_count = 0;
  std::unordered_map<std::string_view, uint32_t> m_indices;
};

struct ArchiveWriter : FieldWriter {
  using FieldWriter::FieldWriter;
  void numbers(ADataType type, void* values, size_t count) override {
    // Only flagged here; writing goes on and writeObject reports it afterwards.
    if (type == ADT_DOUBLE && !areDoublesFinite(values, count)) m_isReadable = false;
    FieldWriter::numbers(type, values, count);
  }
  void object(void* value, ARuntimeClass const* cls) override {
    if (m_nesting == MAX_NESTING) {
      m_isReadable = false;
      return;
    }
    ++m_nesting;
    FieldWriter::object(value, cls);
    --m_nesting;
  }

  int m_nesting = 0;
  bool m_isReadable = true;
};

// False for what could not be read back.
bool writeObject(GraphObject object, uint32_t cls, ArchiveWriter& writer) {
  Bytes& out = writer.m_out;
  put(out, cls);
  put<uint32_t>(out, 0);  // the length, once it is known
  // Kept as an offset, since the buffer may move while it grows.
  size_t const start = out.size();
  visitFields(writer, object);
  size_t const length = out.size() - start;
  // Copies the low four bytes, as the format is little-endian. A length that doesn't fit is cut
  // here, but refused in the next line.
  std::memcpy(&out[start - sizeof(uint32_t)], &length, sizeof(uint32_t));
  return writer.m_isReadable && length <= UINT32_MAX;
}

void writeHeader(Bytes& out) {
  putBytes(out, ARCHIVE_MARK, sizeof ARCHIVE_MARK);
  put(out, ARCHIVE_VERSION);
  // A set gives a fixed order, so the same GUIDs yield the same header.
  std::set<std::string> const guids = DD::getGuids();
  put(out, static_cast<uint32_t>(guids.size()));
  for (std::string guid : guids) {
    // Each takes exactly GUID_SIZE bytes: a shorter text is filled up with zeros, a longer one is
    // cut.
    guid.resize(GUID_SIZE);
    putBytes(out, guid.data(), GUID_SIZE);
  }
}

bool writeFile(ObjectGraph const& graph, Bytes& out) {
  if (!graph.isSound()) return false;
  ClassWriter classes;
  for (GraphObject const& object : graph.getObjects()) {
    // The checker refuses a file with an object of such a class.
    if (!object.m_class->canCreate()) return false;
    classes.add(object.m_class);
  }
  out.reserve(measureObjects(graph));  // growing by steps would touch twice the memory
  writeHeader(out);
  classes.write(out);
  put(out, static_cast<uint32_t>(graph.getObjects().size()));
  ArchiveWriter writer(out, graph);
  for (GraphObject const& object : graph.getObjects()) {
    // By now add() just looks the index up; a class added at this point would be missing from the
    // table already written.
    if (!writeObject(object, classes.add(object.m_class), writer)) return false;
  }
  // The sum is computed before put() appends it, so it covers everything but itself.
  put(out, crc32(out.data(), out.size()));
  return true;
}
}

Err storeObject(void const* object, ARuntimeClass const* cls, std::vector<uint8_t>* out) {
  if (!object || !cls || !out) return ERR_BAD_ARGUMENTS;
  DDInit::run();
  // Built apart from `out`, which keeps its old content when storing fails.
  Bytes file;
  if (!writeFile(ObjectGraph({const_cast<void*>(object), cls}), file))
    return A_FAIL(ERR_FAILURE, 8, "Object of class %s cannot be stored.", cls->getName());
  *out = std::move(file);
  return ERR_SUCCESS;
}
