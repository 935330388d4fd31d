/*
 * Brings stored history to the present form, both when an old document is read and when the host
 * applies rules of its own. Changes to keys go through the functions that hand out the tables,
 * which first empty what the generator keeps beside them. The tables are sorted by key, so changed
 * entries are put in anew and not edited in place.
 */
#include "history/HistUpgraders.h"

#include "basalt/diagnostics/Reports.h"
#include "history/HistTypes.h"

static char const A_SOURCE[] = "GeomGenerator";

// Older documents store the curves as an array.
namespace {
struct LegacyHistory {
  Arr<CurveHistEntry> m_curveHistTable;
};
}

ADetached const* GeomGenerator::getLegacyFields() {
  static ADDTable const fields{8, 0, {A_FIELD(LegacyHistory, m_curveHistTable)}};
  static ADetached const detached{
      AClassFactory<LegacyHistory>::create, AClassFactory<LegacyHistory>::destroy, &fields,
      [](void* scratch, void* object) {
        auto& curves = static_cast<GeomGenerator*>(object)->m_curveHistTableSet;
        for (CurveHistEntry const& entry : static_cast<LegacyHistory*>(scratch)->m_curveHistTable)
          if (!curves.insert(entry)) A_WARN(8, "Duplicate CurveHist found during upgrade");
      }};
  return &detached;
}

A_CLASS(GeomGenerator, ADDTable{8,
                                4,
                                {A_FIELD(GeomGenerator, m_faceHistTable), A_FIELD(GeomGenerator, m_curveHistTableSet),
                                 A_FIELD(GeomGenerator, m_edgeHistTable),
                                 A_FIELD(GeomGenerator, m_edgeHistTableReverse), A_FIELD(GeomGenerator, m_id)},
                                {{2, onUpgradeGeomGenerator}},
                                getLegacyFields()})

// The last number of Boolean edges now counts those with the same second and third number, in the order that they had.
// The order of the whole table stays, so that it can be written anew from front to back.
static void renumberBooleanEdges(crs::SlowCompactSet<EdgeHistEntry>& table) {
  crs::SlowCompactSet<EdgeHistEntry> renumbered;
  // Points into the old table, which therefore stays untouched until the swap at the end.
  int const* group = nullptr;
  int count = 0;
  for (auto it = table.begin(); !it.isDone(); ++it) {
    int const* const keys = it->getEdgeHist().getKeys();
    if (keys[0] != BooleanEdge) {
      renumbered.insert(*it);
      continue;
    }
    // Boolean edges with the last three numbers 4, 7, 10 then 4, 7, 25 then 5, 1, 3 end in 0, 1
    // and 0.
    if (!group || !std::equal(group, group + 3, keys)) count = 0;
    group = keys;
    renumbered.insert(EdgeHistEntry(it->getId(), EdgeHist(keys[0], keys[1], keys[2], count++)));
  }
  table.swap(renumbered);
}

void onUpgradeGeomGenerator(void* generator) {
  if (!generator) {
    A_WARN(8, "Upgrade passed a pObj null pointer to onUpgradeGeomGenerator.");
    return;
  }
  renumberBooleanEdges(*EdgeHistUpgrader::getEdgeHistEntrySetFW(static_cast<GeomGenerator*>(generator)));
}

// Rules of the host

template <class Entry, class Upgrade>
static void upgradeEntries(crs::SlowCompactSet<Entry>& table, Upgrade upgrade) {
  Arr<Entry> changed;
  for (auto it = table.begin(); !it.isDone();) {
    typename Entry::Hist hist = it->getHist();
    // Works on a copy of the keys, so changes are lost if the answer is false.
    if (upgrade(hist.getKeys())) {
      changed.append(Entry(it->getId(), hist));
      table.erase(it);  // which then stands on the next entry
    } else {
      ++it;
    }
  }
  // Backwards, so that the first in the old order is put in last and wins: if tags 3 and 8, in
  // this order, get the same keys, 8 goes in, then 3 replaces it. The erase finds an entry by its
  // keys, whatever its tag.
  for (int i = changed.size() - 1; i >= 0; --i) {
    table.erase(changed[i]);
    table.insert(changed[i]);
  }
}

void EdgeHistUpgrader::go() {
  upgradeEntries(*getEdgeHistEntrySetFW(m_pGenerator),
                 [this](int* keys) { return upgradeKeys(keys[0], keys[1], keys[2], keys[3]); });
}
void FaceHistUpgrader::go() {
  upgradeEntries(*getFaceHistEntrySetFW(m_pGenerator),
                 [this](int* keys) { return upgradeKeys(keys[0], keys[1], keys[2]); });
}

crs::SlowCompactSet<EdgeHistEntry>* EdgeHistUpgrader::getEdgeHistEntrySetFW(GeomGenerator* generator) {
  // Empties the reverse table before the caller can change an edge key, as it would still hold the
  // old ones.
  generator->m_edgeHistTableReverse.clear();
  generator->m_freeIds = {};
  return &generator->m_edgeHistTable;
}
crs::SlowCompactSet<FaceHistEntry>* FaceHistUpgrader::getFaceHistEntrySetFW(GeomGenerator* generator) {
  generator->m_freeIds = {};
  return &generator->m_faceHistTable;
}

// The caller gets the old entries back in `entries`.
void GeomGenerator::swapFaceHists(FriendOf<GeomHistUpgraderAccess>, crs::SlowCompactSet<FaceHistEntry>& entries) {
  m_faceHistTable.swap(entries);
  m_freeIds = {};
}
void GeomGenerator::swapEdgeHists(FriendOf<GeomHistUpgraderAccess>, crs::SlowCompactSet<EdgeHistEntry>& entries) {
  m_edgeHistTable.swap(entries);
  m_edgeHistTableReverse.clear();
  m_freeIds = {};
}
