/*
 * Makes live objects from a stored file once ArchiveChecker has accepted it. ObjectLoader creates
 * the objects first, so that numbers can be turned into addresses, then fills them, mends them,
 * and upgrades and checks them. Filling meets the fields in the same order as the checker did,
 * since both share one list of skips. Fields of legacy form go into scratch objects and are
 * converted in the last pass. Anything refused on the way is thrown and ends as an error in
 * loadObject.
 */
#include <span>

#include "basalt/diagnostics/Reports.h"
#include "basalt/objects/Archive.h"
#include "basalt/objects/ArchiveChecker.h"

static char const A_SOURCE[] = "Archive";

namespace {
struct RefusedValue {};

// Legacy fields of one object that wait for their conversion.
struct Conversion {
  GraphObject m_target;
  StoredClass const* m_stored;
  void* m_scratch;
};

// Makes and fills the objects of a file that has been checked.
class ObjectLoader : FieldReader {
 public:
  // Keeps references, so the checker and the bytes it points into must outlive the loader.
  explicit ObjectLoader(ArchiveChecker const& file) : m_file(file), m_classes(file.getClasses()) {}

  void* load() {
    auto const& stored = m_file.getObjects();
    // Unwanted objects take a place too, with a null class, so that index i stays object number i
    // + 1.
    for (StoredObject const& object : stored)
      m_objects.create(object.m_isWanted ? m_classes[object.m_class].m_class : nullptr);
    // Backwards, because parts have larger numbers: a part is filled before its owner takes it
    // over.
    for (size_t i = stored.size(); i-- > 0;) {
      if (stored[i].m_isWanted) fillObject(stored[i], m_objects[i]);
    }
    for (size_t i = 0; i < stored.size(); ++i) {
      if (stored[i].m_isWanted) mend(m_objects[i], stored[i].m_class);
    }
    auto conversion = m_conversions.cbegin();
    for (size_t i = stored.size(); i-- > 0;) {
      if (!stored[i].m_isWanted) continue;
      // Conversions were queued in this same descending order, so those of one object form a
      // single run. With the queue 3, 3, 1, object 3 gets two, object 2 none and object 1 the
      // last.
      auto const first = conversion;
      while (conversion != m_conversions.cend() && conversion->m_target.m_object == m_objects[i].m_object) ++conversion;
      finish(m_objects[i], stored[i].m_class, {first, conversion});
    }
    forgetLegacyParts();
    return m_objects.handOver(0);
  }

 private:
  using Conversions = std::span<Conversion const>;

  void fillObject(StoredObject const& stored, GraphObject object) {
    m_in = ByteReader(stored.m_from);
    m_skip = m_file.getSkips().data() + stored.m_firstSkip;
    fillFields(object, stored.m_class);
  }

  void fillFields(GraphObject object, int index) {
    StoredClass const& stored = m_classes[index];
    if (stored.m_base >= 0) fillFields(object, stored.m_base);
    bool const isTaken = object.m_class->isKindOf(stored.m_class);
    void* scratch = nullptr;
    for (StoredField const& field : stored.m_fields) {
      if (!isTaken || !field.m_entry) {
        // Jumps to the end that the checker noted for this field. Taking one entry too few or too
        // many would misplace all later fields of the object.
        m_in = ByteReader(*m_skip++);
        continue;
      }
      // One scratch object serves all detached fields that a stored class has in this object; it
      // is made when the first is met.
      if (field.m_isDetached && !scratch) {
        scratch = m_objects.create(stored.m_scratch.get());
        m_conversions.push_back({object, &stored, scratch});
      }
      m_valueClass = m_classes.getValueClass(field);
      void* const to = field.m_isDetached ? scratch : object.m_object;
      field.m_entry->m_io(*this, static_cast<char*>(to) + field.m_entry->m_offset);
    }
  }

  // An object held by value is finished at once: it may go into a set and must not change there.
  void object(void* value, ARuntimeClass const* cls) override {
    // Filling the value overwrites m_valueClass; it is put back at the end because the next
    // element of a collection needs it.
    int const index = m_valueClass;
    // Conversions from here on belong to this value. They are run and dropped before returning,
    // while those queued by the enclosing object stay.
    size_t const first = m_conversions.size();
    fillFields({value, cls}, index);
    finish({value, cls}, index, Conversions(m_conversions).subspan(first));
    m_conversions.resize(first);
    m_valueClass = index;
  }
  // The checker allowed one owner for each object, so none is handed over twice.
  void* owned(void*, ARuntimeClass const*) override {
    uint32_t const number = m_in.take<uint32_t>();
    return number ? m_objects.handOver(number - 1) : nullptr;
  }
  // The target may not be filled yet, but its address is already settled.
  void* plain(void*, ARuntimeClass const*) override {
    uint32_t const number = m_in.take<uint32_t>();
    return number ? m_objects[number - 1].m_object : nullptr;
  }
  void refuse() override { throw RefusedValue(); }

  // All objects are filled, and none has been upgraded: upgrades follow links.
  void mend(GraphObject object, int index) {
    for (; index >= 0; index = m_classes[index].m_base) {
      StoredClass const& stored = m_classes[index];
      if (!stored.m_mends.empty() && object.m_class->isKindOf(stored.m_class))
        for (auto const run : stored.m_mends) run(object.m_object);
    }
  }

  // The checks see the object after its upgrades, and run for every present class from the most
  // derived to the root.
  void finish(GraphObject object, int index, Conversions conversions) {
    upgrade(object, m_classes[index], conversions);
    for (ARuntimeClass const* cls = object.m_class; cls; cls = cls->getBase()) {
      auto const check = cls->getTable().m_check;
      if (check && !check(object.m_object)) refuse();
    }
  }

  void upgrade(GraphObject object, StoredClass const& stored, Conversions conversions) {
    // Bases first; within a class, conversions come before upgrades, which can thus rely on the
    // converted fields.
    if (stored.m_base >= 0) upgrade(object, m_classes[stored.m_base], conversions);
    if (!object.m_class->isKindOf(stored.m_class)) return;
    for (Conversion const& conversion : conversions) {
      if (conversion.m_stored == &stored)
        stored.m_class->getTable().m_detached->m_convert(conversion.m_scratch, object.m_object);
    }
    for (auto const run : stored.m_upgrades) run(object.m_object);
  }

  // What the conversions left in the scratch objects goes with them, so nothing may point to it.
  void forgetLegacyParts() {
    auto const scratch = m_objects.from(m_file.getObjects().size());
    if (scratch.empty()) return;
    ObjectGraph const legacy(scratch);
    // More objects than scratch ones means that some scratch object still owns a part: 2 scratch
    // objects and a graph of 3 leave one such part.
    if (legacy.getObjects().size() > scratch.size()) clearPlainPointers(ObjectGraph(m_objects[0]), &legacy);
  }

  ArchiveChecker const& m_file;
  StoredClasses const& m_classes;
  NewObjects m_objects;  // in stored order, then scratch objects
  std::vector<Conversion> m_conversions;
  uint8_t const* const* m_skip = nullptr;
  int m_valueClass = -1;
};

void* load(std::vector<uint8_t> const& in, ARuntimeClass const* expected) {
  ArchiveChecker file;
  if (!file.check(in)) return nullptr;
  // The root must fit the class the caller asked for, or the caller's cast would be wrong; tested
  // before anything is created.
  if (!file.getClasses()[file.getObjects()[0].m_class].m_class->isKindOf(expected)) return nullptr;
  return ObjectLoader(file).load();
}
}

Err loadObject(std::vector<uint8_t> const& in, ARuntimeClass const* expected, void** out) {
  if (!expected || !out) return ERR_BAD_ARGUMENTS;
  DDInit::run();
  *out = nullptr;
  try {
    *out = load(in, expected);
  } catch (DualOwnership const&) {
    // Of what load() throws, this alone reaches the caller as an exception.
    throw;
  } catch (...) {
    // A value that an object can't take, or an upgrade or the memory that gave up: all the same to the caller.
  }
  if (*out) return ERR_SUCCESS;
  return A_FAIL(ERR_FAILURE, 8, "Stored object is damaged or of an unknown class.");
}
