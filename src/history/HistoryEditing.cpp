// Changing the recorded history of a generator, and moving it to another one.
#include <climits>

#include "basalt/diagnostics/Reports.h"
#include "history/GeomGenerator.h"
#include "history/GeomTable.h"
#include "history/HistTableIters.h"

static char const A_SOURCE[] = "GeomGenerator";

// Keys

template <class Entry>
static bool replaceHist(crs::SlowCompactSet<Entry>& table, typename Entry::Hist const& oldHist,
                        typename Entry::Hist const& newHist) {
  // Entries are found by their key alone; the -1 merely fills the place of the tag.
  Entry const* const old = table.find(Entry(-1, oldHist));
  if (!old) return false;
  // The tag has to be read before the erase, because old points into the table.
  int const tag = old->getId();
  table.erase(Entry(-1, oldHist));
  table.insert(Entry(tag, newHist));
  return true;
}

bool GeomGenerator::replaceFaceHist(FaceHist const& oldHist, FaceHist const& newHist) {
  return replaceHist(m_faceHistTable, oldHist, newHist);
}
bool GeomGenerator::replaceCurveHist(CurveHist const& oldHist, CurveHist const& newHist) {
  return replaceHist(m_curveHistTableSet, oldHist, newHist);
}

bool GeomGenerator::replaceEdgeHist(EdgeHist const& oldHist, EdgeHist const& newHist) {
  EdgeHistEntry const* const old = m_edgeHistTable.find(EdgeHistEntry(-1, oldHist));
  if (!old) return false;
  // The tag is copied out while old still points at a live entry.
  EdgeHistEntry const moved(old->getId(), newHist);
  // The reverse table goes by tag, so the entry with the new key still finds and removes the one
  // with the old key.
  bool const isMirrored = canUseEdgeByTagLookup() && m_edgeHistTableReverse.erase(moved);
  if (!isMirrored) m_edgeHistTableReverse.clear();  // else it could pass for complete again, with keys that are gone
  m_edgeHistTable.erase(EdgeHistEntry(-1, oldHist));
  // The reverse table gets the entry only if the main one took it. When newHist is already present
  // the insert is refused, and the two tables still agree.
  if (m_edgeHistTable.insert(moved) && isMirrored) m_edgeHistTableReverse.insert(moved);
  return true;
}

bool GeomGenerator::swapCurveHists(CurveHist const& first, CurveHist const& second) {
  // Both tags are looked up before anything changes, so a missing key leaves the table untouched.
  int const firstTag = getCurveId(first), secondTag = getCurveId(second);
  if (firstTag < 0 || secondTag < 0) return false;
  // Both entries must be gone before either goes back: each new entry has a key that the other one
  // held, and would be refused as a duplicate. With A at tag 4 and B at 9, the result is B at 4
  // and A at 9. The same key given twice ends as it began.
  m_curveHistTableSet.erase(CurveHistEntry(-1, first));
  m_curveHistTableSet.erase(CurveHistEntry(-1, second));
  m_curveHistTableSet.insert(CurveHistEntry(firstTag, second));
  m_curveHistTableSet.insert(CurveHistEntry(secondTag, first));
  return true;
}

// Whole histories

void GeomGenerator::appendHistory(GeomGenerator const& other) {
  GeomTable* const geomTable = getGeomTableForWrite();
  if (!geomTable) return;
  auto const isInTable = [maxId = geomTable->getMaxId()](int tag) {
    if (tag > maxId) A_WARN(8, "Tag not in GeomTable");
    return tag <= maxId;
  };

  for (FaceHistTableIter it(other); !it.isDone(); ++it) {
    if (!isInTable(it.getId())) continue;
    geomTable->setGeomGeneratorIdForTag(it.getId(), m_id);
    if (!insert(it.getFaceHistEntry())) A_WARN(8, "Face entry already there");
  }
  for (EdgeHistTableIter it(other); !it.isDone(); ++it) {
    if (!isInTable(it.getId())) continue;
    EdgeHistEntry const* present = nullptr;
    // When the key is taken, the nodes decide. If the present tag has no node, the new tag is
    // simply assigned to this generator. If the present one has a node and the new one has none,
    // the new tag is passed over silently. If both have nodes there is a warning, and the new tag
    // is still assigned.
    if (!insert(it.getEdgeHistEntry(), &present) && geomTable->getGNode(present->getId())) {
      if (!geomTable->getGNode(it.getId())) continue;
      A_WARN(8, "Edge entry already there");
    }
    geomTable->setGeomGeneratorIdForTag(it.getId(), m_id);
  }
}

void GeomGenerator::copyHistory(GeomGenerator const& other) {
  if (getGeomTable().getMaxId() != -1) {
    A_WARN(8, "GeomTable not empty - no point in copying the history entries!");
    return;
  }
  if (getFaceTableSize() + getEdgeTableSize() + getCurveTableSize() > 0) {
    A_WARN(8, "Hist tables not empty - skipping!");
    return;
  }
  m_faceHistTable = other.m_faceHistTable;
  m_edgeHistTable = other.m_edgeHistTable;
  m_curveHistTableSet = other.m_curveHistTableSet;
  int const highest = findHighestTag();
  // New tags must start above the copied ones: with 41 as the highest, the next free one is 42.
  m_freeIds = {highest + 1, INT_MAX};
  GeomTable* const geomTable = getGeomTableForWrite();
  // The table was found empty above, so adding one entry without a node for each number from 0 to
  // the highest makes room for every copied tag, gaps included.
  for (int tag = 0; geomTable && tag <= highest; ++tag) geomTable->newEntry(nullptr, m_id);
}

// The geometry tables and the ids of the generators stay where they are; the tags that change
// hands are afterwards looked up in the other table. The free ids move along with the entries, so
// that new tags don't collide with those taken over.
void GeomGenerator::swapHistory(GeomGenerator& other) {
  m_faceHistTable.swap(other.m_faceHistTable);
  m_curveHistTableSet.swap(other.m_curveHistTableSet);
  m_edgeHistTable.swap(other.m_edgeHistTable);
  m_edgeHistTableReverse.swap(other.m_edgeHistTableReverse);
  m_freeIds.swap(other.m_freeIds);
}
