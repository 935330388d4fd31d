/*
 * Takes a snapshot of the bodies in a representation and rebuilds them on request. takeSnapshot
 * keeps a copy of the representation and stores each body, by type either as a whole copy under it
 * or as a GeometryTopology. For the latter, changes to the model must be announced beforehand
 * through notifyBeforeGNodeChange, which passes them to the records. The reconstruct methods work
 * only on a valid snapshot. A separate part keeps an order of steps that change each other's
 * edges; it doesn't depend on the snapshot's contents.
 */
#include "topology/snapshots/SnapshotData.h"

#include "basalt/diagnostics/DumpContext.h"
#include "basalt/diagnostics/Journal.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/objects/Archive.h"
#include "pictor/nodes/GOutliner.h"
#include "topology/copying/GeomCopyData.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"
#include "topology/geometry/FaceIter.h"
#include "topology/loops/EdgeLoopIter.h"
#include "topology/snapshots/GeometryExtractor.h"
#include "topology/snapshots/TagState.h"

static char const A_SOURCE[] = "SnapshotData";

A_CLASS(SnapshotData, ADDTable{8,
                               7,
                               {A_FIELD(SnapshotData, m_geomTops), A_FIELD(SnapshotData, m_snapshotGRep),
                                A_FIELD(SnapshotData, m_type), A_FIELD(SnapshotData, m_parseForGeometry),
                                A_FIELD(SnapshotData, m_valid)},
                               {{1, forgetElement}, {6, validateIfTaken}}})

void SnapshotData::forgetElement(void* snapshot) {
  if (auto& grep = static_cast<SnapshotData*>(snapshot)->m_snapshotGRep) grep->setElementId(ElementId());
}

// Older versions didn't keep the flag.
void SnapshotData::validateIfTaken(void* snapshot) {
  auto* const data = static_cast<SnapshotData*>(snapshot);
  if (data->m_snapshotGRep) data->m_valid = true;
}

// State

void SnapshotData::setSnapshotType(Type type) {
  if (type == m_type) return;
  // What is stored has the form of the old type and can't be read as the new one, so a new
  // snapshot has to be taken.
  clear();
  m_type = type;
}

void SnapshotData::setParseForGeometry(bool parse) {
  if (parse == m_parseForGeometry) return;
  clear();
  m_parseForGeometry = parse;
}

// The type, the parse setting and the ids of steps that change others' edges survive this.
void SnapshotData::clear() {
  m_geomTops.clear();
  m_snapshotGRep.reset();
  m_cachedGRep.reset();
  m_valid = false;
}

void SnapshotData::clearCachedGRep() const {
  m_cachedGRep.reset();
  // The kept representation is what rebuilding starts from, so it can't be dropped as well. It
  // only loses the id that reconstructGRep may have given it.
  if (m_snapshotGRep) m_snapshotGRep->setElementId(ElementId());
}

void SnapshotData::gatherStatistics(int& geoms, int& faces, int& edgeEntries, int& backedFaces,
                                    int& backedEdges) const {
  geoms = m_geomTops.size();
  faces = edgeEntries = backedFaces = backedEdges = 0;
  for (int i = 0; i < geoms; ++i) {
    int counts[4];
    m_geomTops[i]->gatherStatistics(counts[0], counts[1], counts[2], counts[3]);
    faces += counts[0];
    edgeEntries += counts[1];
    backedFaces += counts[2];
    backedEdges += counts[3];
  }
}

void SnapshotData::dump(ADumpContext& context) const {
  context.printf(isValid() ? "[Valid]" : "[Invalid]");
  unsigned long const memory = accumulateObjectMemoryUsage(this, s_GetARunTimeClass());
  context.printf(" - Memory[%lu]", memory);
  int geoms, faces, edgeEntries, backedFaces, backedEdges;
  gatherStatistics(geoms, faces, edgeEntries, backedFaces, backedEdges);
  context.printf(" - Geoms[%d] Face[%d] Edge[%d] BkpFace[%d] BkpEdge[%d]", geoms, faces, edgeEntries, backedFaces,
                 backedEdges);
}

// Taking

bool SnapshotData::geomIsSuitableForSnapshot(GeomTable const& table, Geometry const& geom) {
  for (ConstActiveFaceIter face(&geom); !face.isDone(); face.increment()) {
    // Records refer to nodes by tag alone, so a single face or edge with an unsound tag rules out
    // the whole geometry. An edge is checked again for each loop that it is met in.
    if (checkTag(table, *face.data()) != TagState::Sound) return false;
    for (ConstEdgeLoopIter edge(face.data()); !edge.isDone(); edge.increment())
      if (checkTag(table, *edge.data()) != TagState::Sound) return false;
  }
  return true;
}

Err SnapshotData::takeSnapshot(GRep const& grep, GeometryExtractor const& extractor, GeomTable const& table,
                               crs::Map<int, NodeGeometry const*> const* excluded) {
  // This also resets m_valid, which is set again only after the last body is stored. Until then
  // the snapshot can't be rebuilt from.
  clear();
  m_snapshotGRep = grep.copy();
  m_snapshotGRep->setElementId(ElementId());
  Arr<Geometry const*> geoms;
  if (extractor.extractAllGeometries(grep, &geoms)) return ERR_FAILURE;
  for (Geometry const* geom : geoms) {
    if (Err const err = storeGeometry(*geom, table, excluded)) {
      clear();
      return err;
    }
  }
  m_valid = true;
  return ERR_SUCCESS;
}

Err SnapshotData::storeGeometry(Geometry const& geom, GeomTable const& table,
                                crs::Map<int, NodeGeometry const*> const* excluded) {
  // Copies don't depend on the table or on later changes. m_geomTops stays empty for this type, so
  // notifications and cleaning of backups find nothing to do.
  if (m_type == CopiedGeometry) {
    Geometry* const copy = geom.copy(GeomCopyData(/*generator=*/nullptr).setIgnoreStyles());
    if (!copy) return ERR_FAILURE;
    m_snapshotGRep->attachSubNode(copy);
    return ERR_SUCCESS;
  }
  Owner<GeometryTopology> topology(new GeometryTopology(geom));
  if (Err const err = topology->storeTopology(geom, table, m_type == TopologyWithBackups, excluded)) return err;
  // Appended only once it is complete; after a failure the record is destroyed with its owner.
  m_geomTops.append(std::move(topology));
  return ERR_SUCCESS;
}

// Changes in the model

void SnapshotData::notifyBeforeGNodeChange(GNode const* node, int changingId, bool* edgeOfStoredGeometryChanges) {
  // Without a tag, a node can't be matched to any record.
  if (!node || node->getTag() < 0) return;
  // The search ends at the first record that holds the node.
  for (int i = m_geomTops.size() - 1; i >= 0; --i)
    if (m_geomTops[i]->notifyBeforeGNodeChange(node, changingId, edgeOfStoredGeometryChanges)) return;
}

void SnapshotData::clearUnnecessaryBackups(GeomTable const& table) {
  for (int i = m_geomTops.size() - 1; i >= 0; --i) m_geomTops[i]->clearUnnecessaryBackups(table);
}

void SnapshotData::addDeletionParents(DeletionParentsArgs* args, crs::Set<ElementId>* parents) const {
  for (int i = m_geomTops.size() - 1; i >= 0; --i) m_geomTops[i]->addDeletionParents(args, parents);
}

void SnapshotData::updateForDeletion(UpdateForDeletionArgs* args, crs::Closure1<ElementId, bool> const& isDeleted) {
  for (int i = m_geomTops.size() - 1; i >= 0; --i) m_geomTops[i]->updateForDeletion(args, isDeleted);
}

// Steps that change the edges of others

void SnapshotData::markAsOtherEdgesChanged(int changingId, int changedId) {
  // Find both steps first. A step that is met twice ends the call before anything is recorded.
  int changingIdx = -1, changedIdx = -1;
  for (int i = m_resortOrder.size() - 1; i >= 0; --i) {
    if (m_resortOrder[i] == changingId) {
      if (changingIdx >= 0) return A_WARN(8, "Unexpected: changing step twice in SnapshotData?");
      changingIdx = i;
    } else if (m_resortOrder[i] == changedId) {
      if (changedIdx >= 0) return A_WARN(8, "Unexpected: changed step twice in SnapshotData?");
      changedIdx = i;
    }
  }
  // The set holds only the changing steps, while the order below holds the changed ones too.
  m_changingIds.insert(changingId);
  // A new changing step goes to the end, behind the changed one. With the order 3, 7, marking 9 as
  // changing 7 gives 3, 7, 9.
  if (changingIdx < 0) {
    if (changedIdx < 0) m_resortOrder.append(changedId);
    m_resortOrder.append(changingId);
  } else if (changedIdx < 0) {
    // A new changed step goes directly before the known changing one. With 3, 7, 9, marking 7 as
    // changing 5 gives 3, 5, 7, 9.
    m_resortOrder.insert(changingIdx, changedId);
  } else if (changedIdx > changingIdx) {
    // Two known steps in the wrong order are reported but not moved.
    A_WARN(8, "Unexpected: changed step after changing in SnapshotData?");
  }
}

crs::Set<int> const* SnapshotData::getChangingGIds() const { return m_changingIds.empty() ? nullptr : &m_changingIds; }
Arr<int> const* SnapshotData::getResortOrder() const { return m_resortOrder.empty() ? nullptr : &m_resortOrder; }

void SnapshotData::clearIdsChangingEdgesOfOthers() {
  m_resortOrder.clear();
  m_changingIds.clear();
}

// Rebuilding

Err SnapshotData::reconstructGRep(int id, GeomTable const& table, NormalizeGeometryPredicate const* normalize,
                                  GRep const** ppGRep, Owner<GRep>* owner) const {
  if (!ppGRep) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "No ppGRep was passed to SnapshotData::reconstructGRep");
  *ppGRep = nullptr;
  if (!isValid()) {
    FYI::fyiComment("Snapshot - Trying to reconstruct an invalid Snapshot.");
    return ERR_FAILURE;
  }
  if (m_type == CopiedGeometry) {
    // The copied bodies already hang under the kept representation, so it is handed out itself
    // with the new id, and nothing is rebuilt.
    m_snapshotGRep->setElementId(ElementId(id));
    *ppGRep = m_snapshotGRep.get();
    return ERR_SUCCESS;
  }

  Owner<GRep>& target = owner ? *owner : m_cachedGRep;
  if (!target) target = m_snapshotGRep->copy();
  target->setElementId(ElementId(id));
  // A target that already has sub-nodes counts as finished and gets only the new id. So table and
  // normalize have no effect on a cached result, and clearCachedGRep must be called before a fresh
  // one can be built.
  if (target->numSubNodes() == 0) {
    for (int i = 0; i < m_geomTops.size(); ++i) {
      Owner<Geometry> geom;
      if (Err const err = m_geomTops[i]->reconstructGeometry(table, normalize, &geom)) {
        // A half-filled target would pass for a finished one in the next call, because it already
        // has sub-nodes.
        target.reset();
        return err;
      }
      target->attachSubNode(geom.release());
    }
    (void)GOutliner::computeAndSetBBox(target.get());
  }
  *ppGRep = target.get();
  return ERR_SUCCESS;
}

Err SnapshotData::reconstructBRepGeometry(GeomTable const& table, NormalizeGeometryPredicate const& normalize,
                                          Owner<Geometry>& out) const {
  // Emptied first, so that every failure below returns no geometry.
  out.reset();
  if (!isValid()) {
    FYI::fyiComment("Snapshot - Trying to reconstructBRepGeometry from an invalid Snapshot.");
    return ERR_FAILURE;
  }
  // A snapshot set to parse the tree may hold several bodies, and this method gives out only one.
  if (m_parseForGeometry) return ERR_NOT_APPLICABLE;
  if (m_type == CopiedGeometry) {
    auto const* const copied = dynamic_cast<Geometry const*>(m_snapshotGRep->getGeometry());
    if (!copied) return ERR_NONE_FOUND;
    // The caller gets a copy of its own, and the stored body stays in the snapshot for later
    // calls.
    out.reset(copied->copy(GeomCopyData(/*generator=*/nullptr).unsetOnlyActive()));
    return out ? ERR_SUCCESS : ERR_FAILURE;
  }
  if (m_geomTops.empty()) return ERR_FAILURE;
  // Built anew on each call; the cache of reconstructGRep is neither read nor filled.
  Err const err = m_geomTops[0]->reconstructGeometry(table, &normalize, &out);
  // A failed rebuild can leave a partly built geometry in out.
  if (err) out.reset();
  return err;
}
