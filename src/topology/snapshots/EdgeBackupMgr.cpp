/*
 * Keeps the shapes of edges by tag and brings them back in two ways. restoreEdge makes a detached
 * edge for a geometry that is being rebuilt and leaves the table alone. remakeOriginalEdges works
 * on the live model: it puts an edge of the former shape under the old tag and moves the changed
 * edge to a new one.
 */
#include "topology/snapshots/EdgeBackupMgr.h"

#include <unordered_map>

#include "basalt/diagnostics/Journal.h"
#include "basalt/diagnostics/Reports.h"
#include "history/GeomGenerator.h"
#include "history/HistTypes.h"
#include "topology/edges/Edge.h"
#include "topology/geometry/Geometry.h"
#include "topology/snapshots/ClearUnnecessaryBackups.h"

static char const A_SOURCE[] = "SnapshotData";

A_CLASS(EdgeBackupMgr, ADDTable{8, 1, {A_FIELD(EdgeBackupMgr, m_edgeBackup)}})

void EdgeBackupMgr::saveEdge(Edge const& edge) {
  if (!hasEdge(edge.getTag())) m_edgeBackup.emplace(edge.getTag(), EdgeGeometry(edge));
}

void EdgeBackupMgr::saveEdge(int tag, EdgeGeometry const& geometry) { m_edgeBackup.emplace(tag, geometry); }

void EdgeBackupMgr::clearUnnecessaryBackups(GeomTable const& table) { ::clearUnnecessaryBackups(m_edgeBackup, table); }

static void clearFaces(Edge* edge) {
  for (int side : {0, 1}) edge->setFace(side, nullptr);
}

// An edge in the table is copied, and a backup then gives the copy its former shape; without a
// backup the copy stays as the live edge is. If the table has no such edge, the backup has to
// supply the node by itself. A live edge with a different tag ends the attempt, even if there is a
// backup.
Edge* EdgeBackupMgr::restoreEdge(GeomTable const& table, int tag, Geometry* geom) const {
  GNode* node = nullptr;
  if (auto const* const live = dynamic_cast<Edge const*>(table.getGNode(tag))) {
    if (live->getTag() != tag) {
      FYI::fyiComment(AString::format("Snapshot - Found edge with wrong tag %d", tag));
      return nullptr;
    }
    node = live->copy(geom, /*hist=*/nullptr, /*copyLinks=*/false, /*keepTag=*/true);
  }
  if (auto const backup = m_edgeBackup.find(tag); backup != m_edgeBackup.end())
    node = backup->second.restoreNode(node, geom);
  if (!node) {
    FYI::fyiComment(AString::format("Snapshot - Null edge (for tag %d) had no backup copy", tag));
    return nullptr;
  }
  auto* const edge = static_cast<Edge*>(node);
  // FaceTopology sets the faces anew and refuses a side that is already taken, so both sides must
  // be free.
  clearFaces(edge);
  edge->setTag(tag);
  return edge;
}

// Remaking

// A new edge with the former shape takes the tag over, and the live one gets a new tag.
static void remakeEdge(Edge* live, EdgeGeometry const& backup, Geometry* owner, GeomTable* table) {
  // Both tags must be read before either is set. If the live edge has tag 7 and the copy is given
  // 12, the copy ends up with 7 and the live edge with 12, and the table's two records are changed
  // to match.
  int const oldTag = live->getTag();
  EdgeHist const hist(ModifiedEdge, oldTag, -1, -1);
  Edge* const copy = live->copy(owner, &hist, /*copyLinks=*/false, /*keepTag=*/false);
  backup.restoreNode(copy, owner);
  int const newTag = copy->getTag();
  clearFaces(copy);
  copy->setTag(oldTag);
  live->setTag(newTag);
  table->updateGNodeRecord(owner->getCurGeomGenerator(), oldTag, copy);
  table->updateGNodeRecord(owner->getCurGeomGenerator(), newTag, live);
}

void EdgeBackupMgr::remakeOriginalEdges(GeomGenerator& generator, Arr<Geometry*> const& geoms) const {
  if (m_edgeBackup.empty()) return;
  std::unordered_map<Edge const*, Geometry*> owners;  // the last one counts
  for (Geometry* geom : geoms)
    for (int i = 0; i < geom->getEdgeList().size(); ++i) owners[geom->getEdgeList()[i]] = geom;

  for (auto const& [tag, backup] : m_edgeBackup) {
    // Looked up again for each backup, since remakeEdge changes the table's records in between. A
    // backup that fails one of the checks is skipped with a warning and the others are still
    // handled.
    GeomTable const& table = generator.getGeomTable();
    if (tag < 0 || tag > table.getMaxId()) {
      A_WARN(8, "GNodeBackup: Backed up an edge with invalid tag?");
      continue;
    }
    auto const* const live = dynamic_cast<Edge const*>(table.getGNode(tag));
    if (!live) {
      A_WARN(8, "GNodeBackup: Edge became NULL?");
      continue;
    }
    if (live->getTag() != tag) {
      A_WARN(8, "GNodeBackup: Found edge with wrong tag");
      continue;
    }
    auto const owner = owners.find(live);
    if (owner == owners.end()) {
      A_WARN(8, "GNodeBackup: Backed up an edge that does not belong to any model Geometry");
    } else if (owner->second->getCurGeomGenerator() != &generator) {
      // remakeEdge updates the records under the owner's current generator, which therefore has to
      // be the one whose table is written.
      A_WARN(8, "GNodeBackup: Incorrectly set Geometry::m_curGeomGenerator");
    } else if (GeomTable* const tableForWrite = generator.getGeomTableForWrite()) {
      remakeEdge(const_cast<Edge*>(live), backup, owner->second, tableForWrite);
    }
  }
}
