/*
 * Records which edges bound a face, loop by loop, as a flat list of integers, and builds the face
 * again from that list. Storing checks that the face and its edges can be found by their tags, and
 * can back up the edges on the way. Rebuilding takes the face and edges from the backup managers,
 * joins them into loops and tests that neighbouring edges meet. Faces rebuilt with the same map of
 * made nodes share their common edges.
 */
#include "topology/snapshots/FaceTopology.h"

#include "basalt/diagnostics/Journal.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/edgeCrossings/EdgesMeet.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"
#include "topology/snapshots/TagState.h"
#include "topology/validation/GeomValidationOptions.h"

static char const A_SOURCE[] = "SnapshotData";

A_CLASS(FaceTopology,
        ADDTable{8, 1, {A_FIELD(FaceTopology, m_id), A_FIELD(FaceTopology, m_edges)}, {}, nullptr, isSound})

namespace {

// An edge in a loop, and the side on which it has the face of that.
struct EdgeUse {
  // The sign of a code holds the side, and the shift by one lets tag 0 have a sign as well. Tag 4
  // on side 0 becomes 5, tag 7 on side 1 becomes -8, and tag 0 on side 1 becomes -1. No tag from 0
  // up gives the code 0.
  int m_tag, m_side;

  explicit EdgeUse(int code) : m_tag(code > 0 ? code - 1 : -(code + 1)), m_side(code > 0 ? 0 : 1) {}
  static int encode(int tag, int side) { return side == 0 ? tag + 1 : -(tag + 1); }
};

}

// The records

bool FaceTopology::isSound(void const* face) { return static_cast<FaceTopology const*>(face)->isConsistent(true); }

bool FaceTopology::isConsistent(bool warn) const {
  auto const refuse = [&](char const* problem) {
    if (warn) A_WARN(8, "Inconsistent FaceTopology - %s", problem);
    return false;
  };
  // The list has a count for each loop, followed by that many codes: 2, 5, -8, 1, -1 is a loop of
  // two edges and a loop of one. In 3, 5, -8 the count exceeds the 2 entries left and is refused.
  // Comparing with the remaining size avoids an overflow that adding a huge count to i could
  // cause.
  for (int i = 0; i < m_edges.size();) {
    int const count = m_edges[i++];
    if (count < 0 || count > m_edges.size() - i) return refuse("bad loopIdx");
    for (int const end = i + count; i < end; ++i)
      if (m_edges[i] == 0) return refuse("negative edge tag");
  }
  return true;
}

// Collects what it can from a damaged list: a count that is too large is cut to the entries left,
// so 3, 5, -8 still yields tags 4 and 7. A negative count ends the collection.
void FaceTopology::addStoredTags(crs::Set<int>& tags) const {
  tags.insert(m_id);
  for (int i = 0; i < m_edges.size();) {
    int count = m_edges[i++];
    if (count < 0) return A_WARN(8, "Inconsistent FaceTopology.");
    if (count > m_edges.size() - i) {
      A_WARN(8, "Trying to get edge tag outside of array");
      count = m_edges.size() - i;
    }
    for (int const end = i + count; i < end; ++i) tags.insert(EdgeUse(m_edges[i]).m_tag);
  }
}

// Recording

// False, with a comment: the tag doesn't lead back to the node.
static bool canBeFoundByTag(GNode const& node, GeomTable const& table, char const* invalidTag, char const* duplicate) {
  TagState const state = checkTag(table, node);
  if (state == TagState::Sound) return true;
  char const* const problem = state == TagState::OutsideTable ? invalidTag
                              : state == TagState::OtherNode
                                  ? duplicate
                                  : "Snapshot - Trying to store topology of invalid GNode %d.";
  FYI::fyiComment(AString::format(problem, node.getTag()));
  return false;
}

// The record is complete only on success, because an error leaves the loops in the middle of being
// stored.
Err FaceTopology::storeTopology(Face const& face, GeomTable const& table, EdgeBackupMgr* edgeBackups,
                                crs::Map<int, NodeGeometry const*> const* excluded) {
  m_id = face.getTag();
  if (!canBeFoundByTag(face, table, "Snapshot - Trying to store topology of Face with invalid tag %d.",
                       "Snapshot - Duplicate Face tag %d in geometry."))
    return ERR_FAILURE;
  m_edges.clear();
  for (EdgeLoop const* loop = face.getFirstLoop(); loop; loop = loop->nextLoop())
    if (Err const err = storeLoopTopology(face, *loop, table, edgeBackups, excluded)) return err;
  return isConsistent(/*warn=*/true) ? ERR_SUCCESS : ERR_FAILURE;
}

Err FaceTopology::storeLoopTopology(Face const& face, EdgeLoop const& loop, GeomTable const& table,
                                    EdgeBackupMgr* edgeBackups, crs::Map<int, NodeGeometry const*> const* excluded) {
  // The count is not known yet, as excluded edges are passed over, so a 0 holds its place and
  // storeEdgeTopology raises it per edge. It is kept as an index because appending may move the
  // array's contents.
  int const countIndex = m_edges.size();
  m_edges.append(0);
  for (ConstEdgeLoopIter it(&loop); !it.isDone(); it.increment()) {
    if (excluded && excluded->count(it.data()->getTag())) continue;
    if (Err const err = storeEdgeTopology(face, countIndex, *it.data(), table, edgeBackups)) return err;
  }
  return ERR_SUCCESS;
}

Err FaceTopology::storeEdgeTopology(Face const& face, int countIndex, Edge const& edge, GeomTable const& table,
                                    EdgeBackupMgr* edgeBackups) {
  if (!canBeFoundByTag(edge, table, "Snapshot - Trying to store topology of GNode with invalid tag %d.",
                       "Snapshot - Duplicate edge tag %d in geometry."))
    return ERR_FAILURE;
  int const side = edge.getSide(&face);
  if (side < 0) {
    FYI::fyiComment(
        AString::format("Snapshot - Edge %d is not on the requested Face %d", edge.getTag(), face.getTag()));
    return ERR_FAILURE;
  }
  m_edges.append(EdgeUse::encode(edge.getTag(), side));
  ++m_edges[countIndex];
  // An edge between two stored faces comes by twice; the manager keeps the first backup.
  if (edgeBackups) edgeBackups->saveEdge(edge);
  return ERR_SUCCESS;
}

// Rebuilding

namespace {

// Puts edges into one loop after the other. Each edge is made once, for both of its faces.
class LoopRebuilder {
 public:
  LoopRebuilder(GeomTable const& table, EdgeBackupMgr const& backups, Geometry* geom, Face* face,
                crs::Map<int, GNode*>& made)
      : m_table(table), m_backups(backups), m_geom(geom), m_face(face), m_made(made) {}

  Err addLoop(int const* codes, int count) {
    // Passing the loop added before keeps the loops in their recorded order.
    EdgeLoop* const loop = m_lastLoop = m_face->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false, m_lastLoop);
    // isConsistent lets a count of 0 pass, so an empty loop is caught here, before first and last
    // are used.
    if (count == 0) return A_FAIL(ERR_FAILURE, 8, "Not enough edges in EdgeLoop.");
    for (int i = 0; i < count; ++i) {
      Edge* edge = nullptr;
      if (Err const err = findOrMakeEdge(EdgeUse(codes[i]), &edge)) return err;
      if (i > 0 && !meet(loop->last(), edge)) return ERR_FAILURE;
      loop->append(edge, /*updateEnvelopes=*/true);
    }
    // Closes the ring, which the test inside the loop can't do. A lone edge is tested against
    // itself.
    return meet(loop->last(), loop->first()) ? ERR_SUCCESS : ERR_FAILURE;
  }

 private:
  Err findOrMakeEdge(EdgeUse use, Edge** edge) {
    if (auto const found = m_made.find(use.m_tag); found != m_made.end()) {
      *edge = dynamic_cast<Edge*>(found->second);
      // The map holds faces as well as edges, so a tag that belongs to a rebuilt face fails the
      // cast.
      if (!*edge) return A_FAIL(ERR_FAILURE, 8, "Failed to get new edge");
    } else {
      *edge = m_backups.restoreEdge(m_table, use.m_tag, m_geom);
      if (!*edge) {
        FYI::fyiComment(
            AString::format("Snapshot - Failed to make new edge%d on face %d", use.m_tag, m_face->getTag()));
        return ERR_FAILURE;
      }
      m_made.emplace(use.m_tag, *edge);
    }
    // An edge has one face on each side. The second face finds the edge in m_made and takes the
    // side still free; a code that occurs again would overwrite a face and is refused.
    if ((*edge)->getFace(use.m_side)) return A_FAIL(ERR_FAILURE, 8, "Reached edge more than twice");
    (*edge)->setFace(use.m_side, m_face);
    return ERR_SUCCESS;
  }

  bool meet(Edge const* before, Edge const* after) const {
    if (twoEdgesMeetOnFace(before, after, m_face, m_geom->getTessEpsCntrl(), GVW_SILENT)) return true;
    FYI::fyiComment(AString::format("Snapshot - Two edges (%d %d) don't meet on face %d", before->getTag(),
                                    after->getTag(), m_face->getTag()));
    return false;
  }

  GeomTable const& m_table;
  EdgeBackupMgr const& m_backups;
  Geometry* const m_geom;
  Face* const m_face;
  EdgeLoop* m_lastLoop = nullptr;
  crs::Map<int, GNode*>& m_made;
};

}

Err FaceTopology::reconstructFace(GeomTable const& table, FaceBackupMgr const& faceBackups,
                                  EdgeBackupMgr const& edgeBackups, Geometry* geom, crs::Map<int, GNode*>& made) const {
  // The loop below steps by the stored counts without checking them, so they must be known to stay
  // within the list.
  if (!isConsistent(/*warn=*/true)) return ERR_FAILURE;
  Face* const face = faceBackups.restoreFace(table, m_id, geom);
  if (!face) {
    FYI::fyiComment(AString::format("Snapshot - Failed to make new face %d.", m_id));
    return ERR_FAILURE;
  }
  // Entered before the edges are made, so an edge with the same tag is noticed. After a later
  // error the face and the edges made so far remain in the map.
  if (!made.emplace(m_id, face).second) {
    FYI::fyiComment(AString::format("Snapshot - Duplicate GNode id %d", m_id));
    return ERR_FAILURE;
  }
  if (!face->getOwnSurface()) return ERR_FAILURE;

  LoopRebuilder rebuilder(table, edgeBackups, geom, face, made);
  // With 2, 5, -8, 1, -1 the index goes from 0 to 3 and then to 5, the end; the codes of a loop
  // start right after its count.
  for (int i = 0; i < m_edges.size(); i += 1 + m_edges[i])
    if (Err const err = rebuilder.addLoop(m_edges.data() + i + 1, m_edges[i])) return err;
  // The face is marked active only once its loops are complete, since loop validation expects ring
  // links on the side of an active face.
  face->setInactive(false);
  face->updateEnvelopeOptimizeLoopChains(/*loopsToUpdate=*/nullptr);
  return ERR_SUCCESS;
}
