/*
 * Registers runtime classes by name and answers questions about their bases, fields and ownership.
 * A class is built on the first call of its getter, normally by a static initialiser, and its
 * constructor enters it into one list under a mutex. Lookups by name go through that list, while
 * kinship and ownership follow the base getters and field tables. Table checks run at start-up and
 * end in dbgCrash.
 */
#include "basalt/Objects.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <string>

#include "basalt/Debug.h"
#include "basalt/diagnostics/Crash.h"
#include "basalt/objects/SecondClassName.h"

// Base class

AObject::~AObject() = default;

// The class is found through the virtual getter, so a derived object prints its own name.
void AObject::dump(ADumpContext& context) const { context.printf("%s", getRuntimeClass()->getName()); }

ARuntimeClass const* AObject::getRuntimeClass_() const { return s_GetARunTimeClass(); }

ARuntimeClass const* AObject::getRuntimeClass() const { return getRuntimeClass_(); }

bool AObject::isKindOf(ARuntimeClass const* cls) const { return getRuntimeClass()->isKindOf(cls); }

ARuntimeClass const* AObject::s_GetARunTimeClass() {
  static ARuntimeClass const cls("AObject", sizeof(AObject), nullptr, nullptr, nullptr, ADDTable{});
  return &cls;
}
static ARuntimeClassInit const initAObject(AObject::s_GetARunTimeClass);

// Runtime classes

namespace {
struct ClassList {
  std::mutex m_mutex;
  std::map<std::string, ARuntimeClass const*, std::less<>> m_byName;
};

// Made by the first class, so that it outlives them all.
ClassList& classList() {
  static ClassList list;
  return list;
}
}

ARuntimeClass::ARuntimeClass(char const* name, size_t size, void* (*create)(), void (*destroy)(void*), Getter base,
                             ADDTable table, bool listed)
    : m_name(name),
      m_size(size),
      m_create(create),
      m_destroy(destroy),
      m_base(base),
      m_table(std::move(table)),
      m_listed(listed) {
  // Upgraders end up in ascending version, and equal versions keep their order in the table:
  // versions 6, 1, 6 become 1, 6, 6 with the first 6 still ahead.
  std::stable_sort(m_table.m_upgraders.begin(), m_table.m_upgraders.end(),
                   [](ADDUpgrader const& a, ADDUpgrader const& b) { return a.m_version < b.m_version; });
  if (!listed) return;
  ClassList& list = classList();
  std::scoped_lock lock(list.m_mutex);
  // The first class of a name keeps it. A later one becomes unlisted, so its destructor leaves the
  // entry alone.
  m_listed = list.m_byName.emplace(name, this).second;
}

ARuntimeClass::~ARuntimeClass() {
  if (!m_listed) return;
  ClassList& list = classList();
  std::scoped_lock lock(list.m_mutex);
  // Searches by class, not by name, because SecondClassName may have entered it under further
  // names.
  std::erase_if(list.m_byName, [this](auto const& entry) { return entry.second == this; });
}

SecondClassName::SecondClassName(ARuntimeClass::Getter getter, char const* name) {
  // Must come before the lock: the getter may build the class, whose constructor takes the same
  // mutex.
  ARuntimeClass const* const cls = getter();
  ClassList& list = classList();
  std::scoped_lock lock(list.m_mutex);
  list.m_byName.emplace(name, cls);
}

ARuntimeClass const* ARuntimeClass::find(AString const& name) {
  ClassList& list = classList();
  std::scoped_lock lock(list.m_mutex);
  auto found = list.m_byName.find(name.c_str());
  return found == list.m_byName.end() ? nullptr : found->second;
}

bool ARuntimeClass::isKindOf(ARuntimeClass const* cls) const {
  for (ARuntimeClass const* c = this; c && cls; c = c->getBase()) {
    if (c == cls) return true;
  }
  return false;
}

// A class that holds objects of its own kind counts as owning, so that the search ends.
bool ARuntimeClass::mayOwn() const {
  if (m_mayOwn < 0) {
    // Set before the search, so a class that meets itself again reads 1 instead of recursing.
    m_mayOwn = 1;
    auto const& fields = m_table.m_fields;
    m_mayOwn = (getBase() && getBase()->mayOwn()) ||
               std::any_of(fields.begin(), fields.end(), [](ADDEntry const& field) { return field.mayOwn(); });
  }
  return m_mayOwn;
}

void* ARuntimeClass::createObject() const { return m_create ? m_create() : nullptr; }

void ARuntimeClass::destroyObject(void* p) const {
  if (p && m_destroy) m_destroy(p);
}

// Field tables

char const* ADDEntry::getDataClassName() const {
  ARuntimeClass const* cls = m_dataClass();
  return cls ? cls->getName() : "";
}

bool ADDEntry::mayOwn() const {
  // Pointers are decided by their type alone; only a value is searched for what it holds.
  if (m_type.m_pointer != APT_VALUE) return m_type.m_pointer == APT_OWNED;
  ARuntimeClass const* cls = m_dataClass();
  return cls && cls->mayOwn();
}

ARuntimeClassMemberInit::ARuntimeClassMemberInit(ARuntimeClass::Getter getter, ptrdiff_t baseOffset) {
  ARuntimeClass const& cls = *getter();
  if (baseOffset != 0) dbgCrash("%s: its persistent base must come first\n", cls.getName());
  auto const& fields = cls.getTable().m_fields;
  for (auto field = fields.begin(); field != fields.end(); ++field) {
    // Each field is compared with those before it, so a repeated name is reported at its second
    // place.
    if (std::any_of(fields.begin(), field, [&](ADDEntry const& e) { return !std::strcmp(e.m_name, field->m_name); })) {
      dbgCrash("%s::%s stands twice in its field table\n", cls.getName(), field->m_name);
    }
  }
}

// An array (5) of objects (14) by value (0) with count 1 and class XYZ gives "[5 14 0 1 XYZ]".
std::string Fields::NestedClass::makeName(FieldType type, int count, char const* dataClass) {
  std::string name = "[" + std::to_string(type.m_coll) + " " + std::to_string(type.m_data) + " " +
                     std::to_string(type.m_pointer) + " " + std::to_string(count);
  if (*dataClass) name.append(" ").append(dataClass);
  return name + "]";
}

// The class keeps only a pointer to the characters of m_name, so that string must be made first
// and stay unchanged. Being unlisted, the class can't be found by name.
Fields::NestedClass::NestedClass(size_t size, ADDEntry const& field)
    : m_name(makeName(field.m_type, field.m_count, field.getDataClassName())),
      m_class(m_name.c_str(), size, nullptr, nullptr, nullptr, ADDTable{8, 0, {field}}, /*listed=*/false) {}

// Allocation

void* Allor::Native::allo(size_t count, size_t size, void*) { return ::operator new(count* size); }

void* Allor::Native::dbg_allo(size_t count, size_t size, void* none, char const*, int) {
  return allo(count, size, none);
}

// Takes blocks from allo or dbg_allo alike, and ignores null.
void Allor::Native::deallo(void* p) { ::operator delete(p); }
