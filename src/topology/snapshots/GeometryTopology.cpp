/*
 * Records one geometry as a list of face records made of tags, and builds it again from them.
 * storeTopology fills the records, with or without backups of every face and edge. Later
 * notifyBeforeGNodeChange saves a recorded node just before it changes, so it has to be called
 * while the node still has its old shape. reconstructGeometry then combines the records, the
 * backups and the table into a new geometry.
 */
#include "topology/snapshots/GeometryTopology.h"

#include "basalt/diagnostics/Journal.h"
#include "basalt/diagnostics/Reports.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"
#include "topology/geometry/FaceIter.h"

static char const A_SOURCE[] = "SnapshotData";

A_CLASS(GeometryTopology, ADDTable{8,
                                   3,
                                   {A_FIELD(GeometryTopology, m_geom), A_FIELD(GeometryTopology, m_faces),
                                    A_FIELD(GeometryTopology, m_faceBackupMgr),
                                    A_FIELD(GeometryTopology, m_edgeBackupMgr), A_FIELD(GeometryTopology, m_complete)}})

GeometryTopology::GeometryTopology(Geometry const& geom) : m_geom(geom) { m_geom.m_info.clearBBoxInControlId(); }

void GeometryTopology::gatherStatistics(int& faces, int& edgeEntries, int& backedFaces, int& backedEdges) const {
  faces = m_faces.size();
  // The entries include the edge count that precedes each loop: a face with loops of 4 and 3 edges
  // adds 9, not 7.
  edgeEntries = 0;
  for (FaceTopology const& face : m_faces) edgeEntries += face.getArr().size();
  backedFaces = m_faceBackupMgr.size();
  backedEdges = m_edgeBackupMgr.size();
}

Err GeometryTopology::storeTopology(Geometry const& geom, GeomTable const& table, bool withBackups,
                                    crs::Map<int, NodeGeometry const*> const* excluded) {
  m_faces.clear();
  m_faceBackupMgr.clear();
  m_edgeBackupMgr.clear();
  // The tag set is derived from the records, so it has to go with them; an empty set makes the
  // next notification build it again.
  m_storedTags.clear();
  for (ConstActiveFaceIter it(&geom); !it.isDone(); it.increment()) {
    Face const& face = *it.data();
    if (excluded && excluded->count(face.getTag())) continue;
    EdgeBackupMgr* const edgeBackups = withBackups ? &m_edgeBackupMgr : nullptr;
    if (Err const err = m_faces.extend().storeTopology(face, table, edgeBackups, excluded)) return err;
    if (withBackups) m_faceBackupMgr.saveFace(face);
  }
  // Passing a map is enough, even an empty one or one that matched nothing. The record then
  // refuses to be rebuilt.
  if (excluded) m_complete = false;
  return ERR_SUCCESS;
}

// Backups

void GeometryTopology::rebuildStoredTags() const {
  m_storedTags.clear();
  for (FaceTopology const& face : m_faces) face.addStoredTags(m_storedTags);
}

bool GeometryTopology::notifyBeforeGNodeChange(GNode const* node, int changingId, bool* edgeOfStoredGeometryChanges) {
  if (m_faces.empty()) return false;
  int const tag = node->getTag();
  // An id of -1 means that no step is named as the cause, and the flag stays as it was. It is only
  // ever raised here, so the caller has to initialise it.
  auto const reportEdge = [&] {
    if (changingId != -1 && edgeOfStoredGeometryChanges) *edgeOfStoredGeometryChanges = true;
  };
  // The first backup holds the oldest shape and must not be overwritten by a later one. The change
  // is still reported, since the flag belongs to this call.
  if (m_edgeBackupMgr.hasEdge(tag)) {
    reportEdge();
    return true;
  }
  if (m_faceBackupMgr.hasFace(tag)) return true;
  if (m_storedTags.empty()) rebuildStoredTags();
  if (!m_storedTags.count(tag)) return false;

  if (auto const* const edge = dynamic_cast<Edge const*>(node)) {
    reportEdge();
    m_edgeBackupMgr.saveEdge(*edge);
  } else if (auto const* const face = dynamic_cast<Face const*>(node)) {
    m_faceBackupMgr.saveFace(*face);
  } else {
    A_WARN(8, "Not an Edge or Face??");
  }
  // The tag is recorded here even if the node was of an unexpected kind, so the caller's search
  // ends.
  return true;
}

void GeometryTopology::clearUnnecessaryBackups(GeomTable const& table) {
  m_faceBackupMgr.clearUnnecessaryBackups(table);
  m_edgeBackupMgr.clearUnnecessaryBackups(table);
}

// Elements that the host deletes

void GeometryTopology::addDeletionParents(DeletionParentsArgs*, crs::Set<ElementId>* parents) const {
  ElementId const element = m_geom.getGStyleId();
  if (parents && element >= 0) parents->insert(element);
}

void GeometryTopology::updateForDeletion(UpdateForDeletionArgs*, crs::Closure1<ElementId, bool> const& isDeleted) {
  // m_geom is the template for each rebuilt geometry, so clearing the style here keeps the deleted
  // element out of later results.
  if (isDeleted(m_geom.getGStyleId())) m_geom.setGStyleId(ElementId());
}

// Rebuilding

Err GeometryTopology::reconstructGeometry(GeomTable const& table, NormalizeGeometryPredicate const* normalize,
                                          Owner<Geometry>* out) const {
  A_REQUIRE(out, ERR_BAD_ARGUMENTS);
  if (!m_complete) {
    FYI::fyiComment("Snapshot - Can not reconstruct from incomplete GeometryTopology");
    return ERR_FAILURE;
  }
  out->reset(new Geometry(m_geom));
  (*out)->m_info.clearBBoxInControlId();
  // Shared by all faces of this geometry, so a later face can find the nodes that earlier ones
  // made. If a face fails, *out keeps the partly built geometry and the caller must drop it.
  crs::Map<int, GNode*> made;
  for (FaceTopology const& face : m_faces)
    if (Err const err = face.reconstructFace(table, m_faceBackupMgr, m_edgeBackupMgr, out->get(), made)) return err;
  if (normalize) (*out)->normalize(*normalize, /*keepFaceOrder=*/false);
  return ERR_SUCCESS;
}
