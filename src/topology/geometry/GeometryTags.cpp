// The tags of a geometry's faces and edges, and the table that leads from them back to the nodes.
#include "basalt/diagnostics/Reports.h"
#include "history/GeomGenerator.h"
#include "history/GeomTable.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "Geometry";

void Geometry::setGeometryTag(GeomGenerator& generator, CurveHist const& hist) {
  m_geometryTag = generator.updateForPoint(nullptr, hist);
}

// The table

template <class Visit>
static void visitRegions(GFace const* face, Visit visit) {
  for (GFaceRegionIter it(face); !it.isDone(); it.increment()) {
    if (it.current()) {
      visit(*it.current());
    } else {
      A_WARN(5, "Null face region pointer.");
    }
  }
}

// False: the tag isn't in the table.
static bool record(GeomTable& table, GNode& node) {
  int const tag = node.getTag();
  if (tag < 0 || tag > table.getMaxId()) return false;
  table.updateGNodeRecord(nullptr, tag, &node);
  return true;
}

void Geometry::putGeomInTable(GeomTable* table) {
  for (int i = 0; i < m_faces.size(); ++i)
    if (m_faces[i] && record(*table, *m_faces[i]))
      visitRegions(m_faces[i], [&](GFace& region) { record(*table, region); });
  for (int i = 0; i < m_pEdges.size(); ++i)
    if (m_pEdges[i]) record(*table, *m_pEdges[i]);
}

void Geometry::clearGeomTableOfMembers(GeomTable* table) const {
  auto const forget = [&](GNode const& node) { table->clearGeomPointerForId(node.getTag()); };
  for (int i = 0; i < m_faces.size(); ++i) {
    if (m_faces[i]) forget(*m_faces[i]);
    visitRegions(m_faces[i], forget);
  }
  for (int i = 0; i < m_pEdges.size(); ++i)
    if (m_pEdges[i]) forget(*m_pEdges[i]);
}

GeometryGeneratedStatus Geometry::checkGeneratedStatus(GeomTable const& table, int* duplicateTag,
                                                       crs::Set<int>* tags) const {
  crs::Set<int> ownTags;
  if (!tags) tags = &ownTags;
  if (duplicateTag) *duplicateTag = -1;
  int const maxId = table.getMaxId();
  bool anyRecorded = false, anyUnrecorded = false;

  auto const isDuplicate = [&](GNode const& node, bool isActive) {
    int const tag = node.getTag();
    bool const isInTable = tag >= 0 && tag <= maxId;
    if (isInTable && !tags->insert(tag).second) {
      if (duplicateTag) *duplicateTag = tag;
      return true;
    }
    if (isActive) (isInTable && table.getGNode(tag) == &node ? anyRecorded : anyUnrecorded) = true;
    return false;
  };
  for (GFaceIter it(this, /*activeOnly=*/false, /*withRegions=*/true); !it.isDone(); it.increment())
    if (GFace const* const face = it.current(); face && isDuplicate(*face, face->isActive()))
      return GeneratedDuplicateTag;
  for (int i = 0; i < m_pEdges.size(); ++i)
    if (Edge const* const edge = m_pEdges[i]; edge && isDuplicate(*edge, edge->isActive()))
      return GeneratedDuplicateTag;
  return anyRecorded && anyUnrecorded ? GeneratedMixed : GeneratedConsistent;
}

void Geometry::deleteInactiveGNodes(GeomGenerator* pGeomGen) {
  if (!pGeomGen) return A_WARN(8, "Bad call to Geometry::deleteInactiveGNodes: No GeomGenerator specified.");
  if (pGeomGen->id() < 0) return A_WARN(8, "Unexpected: Invalid GeomGenerator Id.");
  if (pGeomGen != m_pCurGeomGenerator) A_WARN(8, "Are you sure? Geometry::getCurGeomGenerator differs from pGeomGen.");

  GeomTable const& table = pGeomGen->getGeomTable();
  auto const isMadeByGenerator = [&](GNode const& node) {
    return table.getGeomGeneratorId(node.getTag()) == pGeomGen->id();
  };
  for (int i = m_pEdges.size() - 1; i >= 0; --i) {
    Edge const* const edge = m_pEdges[i];
    if (!edge || edge->isActive() || !isMadeByGenerator(*edge)) continue;
    pGeomGen->clearGeomTableEntry(edge->getTag());
    m_pEdges.remove(i);
  }
  for (int i = m_faces.size() - 1; i >= 0; --i) {
    auto* const face = static_cast<Face*>(m_faces[i]);
    if (face && !face->isActive() && isMadeByGenerator(*face)) removeFace(face, /*makeInactive=*/false);
  }
}

// Nodes by tag

void Geometry::collectAllNodes(crs::Map<int, GNode*>& nodes) {
  nodes.clear();
  auto const collect = [&](GNode& node, char const* warningFormat) {
    int const tag = node.getTag();
    if (tag != -1 && !nodes.emplace(tag, &node).second) A_WARN(8, warningFormat, tag);
  };
  for (int i = 0; i < m_faces.size(); ++i)
    if (m_faces[i]) collect(*m_faces[i], "Duplicate Face id %d");
  for (int i = 0; i < m_faces.size(); ++i)
    visitRegions(m_faces[i], [&](GFace& region) { collect(region, "Duplicate face region id %d"); });
  for (int i = 0; i < m_pEdges.size(); ++i)
    if (m_pEdges[i]) collect(*m_pEdges[i], "Duplicate Edge id %d");
}

Face* Geometry::getFaceWithTag(int tag) { return const_cast<Face*>(std::as_const(*this).getFaceWithTag(tag)); }

Face const* Geometry::getFaceWithTag(int tag) const {
  for (int i = 0; i < m_faces.size(); ++i)
    if (m_faces[i] && m_faces[i]->getTag() == tag) return static_cast<Face const*>(m_faces[i]);
  return nullptr;
}

void Geometry::getMaxTag(int& maxTag, int& maxLoopTag) const {
  maxTag = maxLoopTag = -1;
  for (int i = 0; i < m_faces.size(); ++i) {
    auto const* const face = static_cast<Face const*>(m_faces[i]);
    if (!face) continue;
    maxTag = std::max(maxTag, face->getTag());
    for (EdgeLoop const* loop = face->getFirstLoop(); loop; loop = loop->nextLoop())
      if (Edge const* const first = loop->first()) maxLoopTag = std::max(maxLoopTag, first->getTag());
  }
  for (int i = 0; i < m_pEdges.size(); ++i)
    if (m_pEdges[i]) maxTag = std::max(maxTag, m_pEdges[i]->getTag());
}

// From the last node to the first, so that of nodes with one tag the first one stays.
void Geometry::fillInFaceAndEdgeTagIndices(Arr<int>& tagToIndex, Arr<int>& loopTagToIndex) const {
  if (tagToIndex.empty()) return;
  auto const note = [](GNode const& node, int index, Arr<int>& indices) {
    int const tag = node.getTag();
    if (tag >= 0 && tag < indices.size()) indices[tag] = index;
  };
  for (int i = m_faces.size() - 1; i >= 0; --i) {
    auto const* const face = static_cast<Face const*>(m_faces[i]);
    if (!face) continue;
    note(*face, i, tagToIndex);
    int loopIdx = 0;
    for (EdgeLoop const* loop = face->getFirstLoop(); loop; loop = loop->nextLoop(), ++loopIdx)
      if (Edge const* const first = loop->first()) note(*first, loopIdx, loopTagToIndex);
  }
  for (int i = m_pEdges.size() - 1; i >= 0; --i)
    if (m_pEdges[i]) note(*m_pEdges[i], i, tagToIndex);
}

// Edges that a step made inactive. The mark is no part of what the edge is, so that constant geometries can be watched.

void Geometry::markEdgesBasedOnActiveStatus() const {
  for (int i = 0; i < m_pEdges.size(); ++i)
    if (Edge* const edge = m_pEdges[i])
      edge->m_edgeFlags = edge->isActive() ? edge->m_edgeFlags | EF_MARK : edge->m_edgeFlags & ~EF_MARK;
}

void Geometry::getTagsOfInactivedEdgesSinceMark(crs::Set<int>& tags) const {
  for (int i = 0; i < m_pEdges.size(); ++i) {
    Edge* const edge = m_pEdges[i];
    if (!edge || !(edge->m_edgeFlags & EF_MARK)) continue;
    edge->m_edgeFlags &= ~EF_MARK;
    if (!edge->isActive()) tags.insert(edge->getTag());
  }
}
