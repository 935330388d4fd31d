#include "basalt/objects/StoredClasses.h"

#include <algorithm>
#include <set>

namespace {
bool isKnown(FieldType type) {
  bool const isData =
      sizeOfNumber(type.m_data) || type.m_data == ADT_STRING || type.m_data == ADT_NESTED || type.m_data == ADT_OBJECT;
  bool const isPointer = type.m_pointer == APT_VALUE || (type.m_pointer <= APT_OWNED && type.m_data == ADT_OBJECT);
  bool const isCollection = type.m_coll <= ACT_ARRAY && type.m_coll != 2;
  return isData && isPointer && isCollection;
}

bool holdsValues(StoredField const& field) {
  return field.m_type.m_pointer == APT_VALUE &&
         (field.m_type.m_data == ADT_OBJECT || field.m_type.m_data == ADT_NESTED);
}
}

bool StoredClasses::read(CheckedReader& in) {
  char mark[sizeof ARCHIVE_MARK];
  for (char& c : mark) c = in.take<char>();
  if (std::memcmp(mark, ARCHIVE_MARK, sizeof mark) != 0 || in.take<uint32_t>() != ARCHIVE_VERSION) return false;

  std::vector<std::string> guids;
  for (uint32_t left = in.takeCount(GUID_SIZE); left > 0; --left) {
    guids.emplace_back(reinterpret_cast<char const*>(in.skip(GUID_SIZE)), GUID_SIZE);
  }

  uint32_t const count = in.takeCount();
  for (uint32_t i = 0; i < count && !in.hasFailed(); ++i) {
    StoredClass& cls = m_classes.emplace_back();
    cls.m_name = in.takeText();
    cls.m_version = in.take<int32_t>();
    uint32_t const base = in.take<uint32_t>();
    if (base > i || !m_byName.emplace(cls.m_name, i).second) return false;
    cls.m_base = static_cast<int>(base) - 1;
    for (uint32_t left = in.takeCount(); left > 0 && !in.hasFailed(); --left) cls.m_fields.push_back(readField(in));
  }
  if (in.hasFailed()) return false;
  for (StoredClass& cls : m_classes) {
    if (!connect(cls, guids)) return false;
  }
  return true;
}

int StoredClasses::find(std::string_view name) const {
  auto found = m_byName.find(name);
  return found == m_byName.end() ? -1 : found->second;
}

int StoredClasses::getValueClass(StoredField const& field) const {
  int index = field.m_valueClass;
  while (index >= 0 && !m_classes[index].m_class) index = m_classes[index].m_fields[0].m_valueClass;
  return index;
}

StoredField StoredClasses::readField(CheckedReader& in) {
  StoredField field;
  field.m_name = in.takeText();
  field.m_type.m_data = in.take<ADataType>();
  field.m_type.m_pointer = in.take<APointerType>();
  field.m_type.m_coll = in.take<ACollType>();
  field.m_count = in.take<uint32_t>();
  field.m_dataClass = in.takeText();
  if (!isKnown(field.m_type) || field.m_count == 0) in.fail();
  return field;
}

bool StoredClasses::connect(StoredClass& cls, std::vector<std::string> const& guids) {
  std::set<std::string_view> names;
  for (StoredField& field : cls.m_fields) {
    if (!names.insert(field.m_name).second) return false;
    if (!holdsValues(field)) continue;
    field.m_valueClass = find(field.m_dataClass);
    if (field.m_valueClass < 0) return false;
    bool const isNested = m_classes[field.m_valueClass].m_name.starts_with('[');
    if (isNested != (field.m_type.m_data == ADT_NESTED)) return false;
  }
  if (cls.m_name.starts_with('[')) return connectNested(cls);

  cls.m_class = ARuntimeClass::find(AString(std::string(cls.m_name)));
  if (!cls.m_class) return false;
  ADDTable const& table = cls.m_class->getTable();
  connectFields(cls, table, false);
  if (ADetached const* old = table.m_detached) {
    connectFields(cls, *old->m_table, true);
    cls.m_scratch =
        std::make_unique<ARuntimeClass>("", 0, old->m_create, old->m_destroy, nullptr, *old->m_table, false);
  }
  for (ADDUpgrader const& upgrader : table.m_upgraders) {
    if (upgrader.m_version == INT_MAX)
      cls.m_mends.push_back(upgrader.m_upgrade);
    else if (cls.m_version <= upgrader.m_version)
      cls.m_upgrades.push_back(upgrader.m_upgrade);
  }
  for (DD::GuidUpgrade const& upgrade : DD::getUpgrades()) {
    bool const isDone = std::find(guids.begin(), guids.end(), upgrade.m_guid) != guids.end();
    if (upgrade.m_class == cls.m_class && !isDone) cls.m_upgrades.push_back(upgrade.m_upgrade);
  }
  return true;
}

// The name tells the whole type, so a sound one can't lead back to itself.
bool StoredClasses::connectNested(StoredClass const& cls) const {
  if (cls.m_fields.size() != 1 || cls.m_base >= 0) return false;
  StoredField const& field = cls.m_fields[0];
  std::string const dataClass(field.m_dataClass);
  return std::count(cls.m_name.begin(), cls.m_name.end(), '[') <= MAX_NESTING && field.m_type.m_coll > ACT_FIXED &&
         cls.m_name == Fields::NestedClass::makeName(field.m_type, static_cast<int>(field.m_count), dataClass.c_str());
}

void StoredClasses::connectFields(StoredClass& cls, ADDTable const& table, bool isDetached) {
  for (StoredField& field : cls.m_fields) {
    if (field.m_entry) continue;
    for (ADDEntry const& entry : table.m_fields) {
      bool const isSame = field.m_name == entry.m_name && field.m_type == entry.m_type &&
                          field.m_count == static_cast<uint32_t>(entry.m_count) &&
                          (field.m_valueClass < 0 || field.m_dataClass == entry.getDataClassName());
      if (!isSame) continue;
      field.m_entry = &entry;
      field.m_isDetached = isDetached;
    }
  }
}
