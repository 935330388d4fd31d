/*
 * Decides whether a stored file is sound before any object is made from it. The checksum comes
 * first, then the classes, then the list of objects, and last the fields of each object in stored
 * order. Walking an owner marks its parts as owned and wanted, and the loop reads these marks when
 * it reaches them. On the way it notes where fields without a present place end, for the loader to
 * jump to. The results point into the bytes of the file, which must outlive them.
 */
#include "basalt/objects/ArchiveChecker.h"

#include <climits>

#include "basalt/objects/Crc32.h"

// Goes through the fields of one object as the file describes them.
struct ArchiveChecker::FieldChecker {
  ArchiveChecker& m_file;
  StoredObject const& m_object;
  uint32_t const m_number;
  CheckedReader m_in;
  int m_nesting = 0;

  // `present` is the class that takes the fields; null: they are passed over.
  void checkFields(int index, ARuntimeClass const* present) {
    StoredClass const& stored = m_file.m_classes[index];
    if (stored.m_base >= 0) checkFields(stored.m_base, present);
    // A stored class may no longer be among the bases of the present one; then its fields are
    // passed over.
    bool const isTaken = present && present->isKindOf(stored.m_class);
    for (StoredField const& field : stored.m_fields) {
      checkField(field, isTaken ? field.m_entry : nullptr);
      if (m_in.hasFailed()) return;
      // Within a passed-over value `present` is null and nothing is noted: the one entry of the
      // enclosing field leads past all of it.
      if (present && !(isTaken && field.m_entry)) m_file.m_skips.push_back(m_in.position());
    }
  }

  void checkField(StoredField const& field, ADDEntry const* entry) {
    uint64_t const count = field.m_type.m_coll > ACT_FIXED ? m_in.takeCount() : 1;
    if (count > INT_MAX) return m_in.fail();
    if (field.m_type.m_coll != ACT_MAP) return checkRow(field, entry, count * field.m_count);
    // Keys must rise strictly, so 3, 3 fails as a duplicate. The start lies below every int32, so
    // the smallest key is still accepted.
    int64_t last = INT64_MIN;
    for (uint64_t i = 0; i < count && !m_in.hasFailed(); ++i) {
      int32_t const key = m_in.take<int32_t>();
      if (key <= last) return m_in.fail();
      last = key;
      checkRow(field, entry, field.m_count);
    }
  }

  void checkRow(StoredField const& field, ADDEntry const* entry, uint64_t count) {
    if (field.isNumber()) return checkNumbers(field.m_type.m_data, count, /*isTaken=*/entry != nullptr);
    for (uint64_t i = 0; i < count && !m_in.hasFailed(); ++i) {
      if (field.m_type.m_pointer != APT_VALUE)
        checkPointer(field, entry);
      else if (field.m_type.m_data == ADT_STRING)
        m_in.takeText();
      else if (field.m_type.m_data == ADT_OBJECT)
        checkValue(field, entry);
      else
        checkNested(field, entry);
    }
  }

  void checkNumbers(ADataType type, uint64_t count, bool isTaken) {
    // Must come before the multiplication: 2^61 doubles of 8 bytes would wrap to 0 in 64 bits and
    // seem to fit.
    if (count > m_in.left()) return m_in.fail();
    uint8_t const* from = m_in.skip(count * sizeOfNumber(type));
    if (!from) return;
    if (type == ADT_BOOL && std::any_of(from, from + count, [](uint8_t b) { return b > 1; })) m_in.fail();
    if (type == ADT_DOUBLE && isTaken && !areDoublesFinite(from, count)) m_in.fail();
  }

  void checkPointer(StoredField const& field, ADDEntry const* entry) {
    uint32_t const number = m_in.take<uint32_t>();
    if (number == 0) return;
    if (number > m_file.m_objects.size()) return m_in.fail();
    StoredObject& target = m_file.m_objects[number - 1];
    if (entry && !m_file.m_classes[target.m_class].m_class->isKindOf(entry->m_dataClass())) return m_in.fail();
    if (field.m_type.m_pointer == APT_PLAIN) return;
    // An owned object has a larger number than its owner, and one owner at most. This rules out
    // cycles and double deletion: object 3 can't own object 2.
    if (number <= m_number || target.m_owner) return m_in.fail();
    target.m_owner = m_number;
    // Final before the target itself is walked, as owners come first.
    target.m_isWanted = entry && m_object.m_isWanted;
  }

  void checkNested(StoredField const& field, ADDEntry const* entry) {
    checkField(m_file.m_classes[field.m_valueClass].m_fields[0],
               entry ? &entry->m_dataClass()->getTable().m_fields[0] : nullptr);
  }

  // Values without any bytes are rare; a damaged count must not make millions of them.
  void checkValue(StoredField const& field, ADDEntry const* entry) {
    uint8_t const* from = m_in.position();
    // Bounds the recursion; the writer stops at the same depth.
    if (m_nesting == MAX_NESTING) return m_in.fail();
    ++m_nesting;
    checkFields(field.m_valueClass, entry ? entry->m_dataClass() : nullptr);
    --m_nesting;
    // The allowance is shared by the whole file and starts at its size: in a file of 100 bytes the
    // 101st value without bytes fails.
    if (m_in.position() == from && m_file.m_emptyValuesLeft-- == 0) m_in.fail();
  }
};

bool ArchiveChecker::check(std::vector<uint8_t> const& file) {
  constexpr size_t SUM = sizeof(uint32_t);
  if (file.size() < SUM) return false;
  uint8_t const* end = file.data() + file.size() - SUM;
  if (CheckedReader(end, end + SUM).take<uint32_t>() != crc32(file.data(), file.size() - SUM)) return false;

  CheckedReader in(file.data(), end);
  if (!m_classes.read(in)) return false;
  m_objects.resize(in.takeCount(2 * sizeof(uint32_t)));
  for (StoredObject& object : m_objects) {
    uint32_t const cls = in.take<uint32_t>();
    uint32_t const length = in.take<uint32_t>();
    object.m_from = in.skip(length);
    object.m_end = in.position();
    // Compared while unsigned, so a huge number can't become a negative index.
    if (in.hasFailed() || cls >= static_cast<uint32_t>(m_classes.size())) return false;
    object.m_class = static_cast<int>(cls);
    if (!m_classes[object.m_class].m_class || !m_classes[object.m_class].m_class->canCreate()) return false;
  }
  if (m_objects.empty() || in.left()) return false;

  m_emptyValuesLeft = file.size();
  m_objects[0].m_isWanted = true;
  for (size_t i = 0; i < m_objects.size(); ++i) {
    StoredObject& object = m_objects[i];
    // Any owner has a smaller number and has been walked by now, so an object still unclaimed here
    // will stay so.
    if (i > 0 && !object.m_owner) return false;
    object.m_firstSkip = m_skips.size();
    FieldChecker checker{*this, object, static_cast<uint32_t>(i + 1), CheckedReader(object.m_from, object.m_end)};
    checker.checkFields(object.m_class, object.m_isWanted ? m_classes[object.m_class].m_class : nullptr);
    // The fields must use up exactly the length stored for the object.
    if (checker.m_in.hasFailed() || checker.m_in.left()) return false;
  }
  return true;
}
