// Checks a stored file as a whole before anything is made from it.
#pragma once

#include "basalt/objects/StoredClasses.h"

struct StoredObject {
  int m_class;
  uint8_t const* m_from;
  uint8_t const* m_end;
  uint32_t m_owner = 0;     // number; the root has none
  bool m_isWanted = false;  // false: only fields that no longer exist lead to it
  size_t m_firstSkip = 0;
};

class ArchiveChecker {
 public:
  bool check(std::vector<uint8_t> const& file);

  StoredClasses const& getClasses() const { return m_classes; }
  std::vector<StoredObject> const& getObjects() const { return m_objects; }
  // Ends of the fields that have no place in the present classes, in the order in which a reader meets them.
  std::vector<uint8_t const*> const& getSkips() const { return m_skips; }

 private:
  struct FieldChecker;

  StoredClasses m_classes;
  std::vector<StoredObject> m_objects;
  std::vector<uint8_t const*> m_skips;
  size_t m_emptyValuesLeft = 0;
};
