/*
 * Looks up ids in the host's tables through one helper, which answers with a pointer into the map
 * or null for an unknown key.
 */
#include "pictor/draw/StyleSettings.h"

#include "pictor/draw/GStyleStackOverrider.h"

template <class Key, class Value>
static Value const* lookUp(crs::Map<Key, Value> const& map, Key key) {
  auto const found = map.find(key);
  return found == map.end() ? nullptr : &found->second;
}

Material const* MaterialTable::getMaterial(ElementId id) const { return lookUp(m_materials, id); }
CategoryRec const* CategoryTable::getRec(ElementId styleId) const { return lookUp(m_recs, styleId); }

ElementId GStyleStackOverrider::getFillPatternId(int kind) const {
  ElementId const* id = lookUp(m_fillPatternIds, kind);
  // An unknown kind gives the same answer as a stored default id.
  return id ? *id : ElementId();
}
