/*
 * Tests whether a loop crosses itself on its face by comparing each pair of its edges once and
 * stopping at the first crossing. Boxes and straight lines first sort out pairs that are too far
 * apart; the rest go to SelfIntersection::cross, which weighs the kind of contact against the
 * check type. Where two passes of the loop only share a vertex, the four edge ends there are
 * sorted around it to see whether the passes change sides. One SelfIntersection object must serve
 * the whole test, since it remembers which passes it has judged.
 */
#include "topology/loops/EdgeLoopIntersectsSelf.h"

#include "basalt/diagnostics/Reports.h"
#include "intersection/EdgesIntersectVersion.h"
#include "intersection/PntOnEdge.h"
#include "intersection/WhichEnd.h"
#include "intersection/edgeCrossings/EdgePredicates.h"
#include "intersection/edgeCrossings/EdgesIntersect.h"
#include "pictor/curves/Tolerances.h"
#include "topology/edges/EdgesAreDegen.h"
#include "topology/edges/SortEdgesAtVertexOnFace.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeIntersectionCheckOptions.h"
#include "topology/loops/EdgeLoopIter.h"
#include "topology/loops/LoopBoundaryPoints.h"

static char const A_SOURCE[] = "Edge";

bool EdgeLoop::intersectsSelf(EdgeIntersectionCheckOptions const& options, TessEpsCntrl const& tol, int* tag1,
                              int* tag2, EdgeLoop_intersectsSelfVersion const* version) const {
  Owner<EdgesIntersectVersion> edgesVersion;
  if (version) getEdgeLoopIntersectsSelfOLDVersionForIntersectsSelf(version->getVersion(), &edgesVersion);
  // Within a single loop these two types are judged alike.
  int const checkType = options.checkType == ICT_ALLOW_EDGE_TOUCHING ? ICT_ALLOW_TOUCHING : options.checkType;
  // Version 0 and the old model go without the newer rules, which make edgesIntersect ignore
  // shared vertices.
  bool const newerRules = !options.useOldModel && (!version || version->getVersion() >= 1);
  return edgeLoopIntersectsSelfOLD(this, checkType, tol, options.ignoreDegenerateEdges, options.useOldModel, newerRules,
                                   tag1, tag2, edgesVersion.get());
}

void getEdgeLoopIntersectsSelfOLDVersionForIntersectsSelf(int version, Owner<EdgesIntersectVersion>* out) {
  if (!out) return A_WARN(5, "Invalid input for getEdgeLoopIntersectsSelfOLDVersionForIntersectsSelf.");
  out->reset();
  // Versions 0 and 1 both become 0, and 2 becomes 1. From 3 on the result stays empty, which
  // stands for the present rules.
  if (version <= 2) out->reset(new EdgesIntersectVersion(version == 2 ? 1 : 0));
}

void getEdgesIntersectVersionForEdgeLoopIntersectsSelfOLD(int version, Owner<EdgesIntersectVersion>* out) {
  if (!out) return A_WARN(5, "Invalid input for getEdgesIntersectVersionForEdgeLoopIntersectsSelfOLD.");
  out->reset();
  // Takes the number made by the function above, not the loop's own version. A loop version of 2
  // arrives here as 1 and so gives no version, while 0 and 1 arrive as 0 and keep version 0.
  if (version < 1) out->reset(new EdgesIntersectVersion(0));
}

namespace {

// How a loop passes a vertex.
struct Visit {
  Edge const* arriving;
  Edge const* leaving;
};

// On the loop's face. Edges whose boxes are apart neither cross nor lie on each other, nor does a straight edge that leaves
// the line of another one on one side.
struct EdgeWithBox {
  EdgeWithBox(Edge const* e, int side) : edge(e), isStraight(e->numPnts() == 2) {
    (void)edge->calculateEnvelope(side, &box);  // unset without points, which cross nothing
    if (!isStraight) return;
    start = UV(edge->getPnt(0)[side]);
    end = UV(edge->getPnt(1)[side]);
    dir = end - start;
    // An edge of two equal points has no direction, so it is compared by its box alone.
    isStraight = dir.makeUnit() == ERR_SUCCESS;
  }

  bool isApartFrom(EdgeWithBox const& o, double reach) const {
    // Both orders are tried, because an edge may cut the line of the other one beyond that one's
    // end and still have the other wholly on one side of its own line.
    return !box.intersect(o.box, reach) ||
           (isStraight && o.isStraight && (o.liesBeside(*this, reach) || liesBeside(o, reach)));
  }
  // Needs a straight line, whose dir has unit length: the cross products are then signed distances
  // from it. Ends at distances 3 and 2 lie beside it for a reach of 0.1, ends at 3 and -2 do not.
  bool liesBeside(EdgeWithBox const& line, double reach) const {
    double const a = vecCross2d(line.dir, start - line.start), b = vecCross2d(line.dir, end - line.start);
    return std::min(a, b) > reach || std::max(a, b) < -reach;
  }

  Edge const* edge;
  Envelope box;
  UV start, end, dir;
  bool isStraight;
};

class SelfIntersection {
 public:
  SelfIntersection(EdgeLoop const* loop, int checkType, TessEpsCntrl const& tol, bool ignoreDegenerateEdges,
                   bool useOldModel, bool newerRules, EdgesIntersectVersion const* version)
      : m_loop(loop),
        m_face(loop->getFace()),
        m_checkType(checkType),
        m_tol(tol),
        m_ignoreDegenerateEdges(ignoreDegenerateEdges),
        m_useOldModel(useOldModel),
        m_newerRules(newerRules),
        m_noScaleForDegenTest(version && version->getVersion() < 2) {
    // The number is translated once more for edgesIntersect, while m_noScaleForDegenTest is taken
    // from the number as passed in.
    if (version) getEdgesIntersectVersionForEdgeLoopIntersectsSelfOLD(version->getVersion(), &m_version);
  }

  bool cross(Edge const* a, Edge const* b);

 private:
  struct Contact {
    Edge const* edge;
    double param = 0;  // along the loop
    bool isInside = false;
    int end = NOT_AN_ENDPOINT;
  };

  bool crossAtVertex(Contact const& a, Contact const& b);
  bool startsAt(Contact const& contact) const;
  Visit getVisit(Edge const* edge, bool startsHere) const;

  EdgeLoop const* m_loop;
  Face const* m_face;
  int m_checkType;
  TessEpsCntrl const& m_tol;
  bool m_ignoreDegenerateEdges, m_useOldModel, m_newerRules, m_noScaleForDegenTest;
  Owner<EdgesIntersectVersion> m_version;
  // The edges by which the loop comes to a vertex, for each two visits that were compared.
  crs::Set<std::pair<Edge const*, Edge const*>> m_judgedVisits;
};

// Answers from the clearest case to the least clear, so each test relies on those before it having
// failed.
bool SelfIntersection::cross(Edge const* edgeA, Edge const* edgeB) {
  Contact a{edgeA}, b{edgeB};
  if (!edgesIntersect(edgeA, edgeB, m_face, &a.param, &b.param, /*ignoreEnds=*/false, /*simpleTest=*/m_useOldModel,
                      /*ignoreSharedVertices=*/m_newerRules, &a.isInside, &b.isInside, &a.end, &b.end,
                      m_version.get())) {
    // Edges that lie on each other may have no single point of crossing, so they are looked for
    // separately, and count only for these two check types.
    return (m_checkType == ICT_STRICT || m_checkType == ICT_ALLOW_BORDERLINE) &&
           edgesAreDegen(edgeA, edgeB, m_face, m_tol, /*signTest=*/false, /*oppositeOnly=*/false,
                         m_noScaleForDegenTest);
  }
  // A contact inside both edges is a crossing for every check type.
  if (a.isInside && b.isInside) return true;
  // Neighbours in the loop meet at their common vertex by nature. The end of the contact on edgeA
  // tells on which side of it edgeB has to follow.
  if (edgesAreAdjacent(edgeA, edgeB, /*before=*/a.end == START_OF_EDGE, m_face, m_ignoreDegenerateEdges)) return false;
  if (m_checkType == ICT_STRICT) return true;
  if (m_checkType != ICT_ALLOW_BORDERLINE) return false;
  // Here a vertex lies inside the other edge, which needs no look at the order around a vertex.
  if (a.end == NOT_AN_ENDPOINT || b.end == NOT_AN_ENDPOINT) return true;
  return crossAtVertex(a, b);
}

// Whether two parts of the loop that pass the same vertex change sides there.
bool SelfIntersection::crossAtVertex(Contact const& a, Contact const& b) {
  bool const aStarts = startsAt(a), bStarts = startsAt(b);
  if (m_loop->isOpen()) {
    auto const isFreeEnd = [&](Edge const* edge, bool starts) {
      return edge == (starts ? m_loop->first() : m_loop->last());
    };
    // At a free end of an open loop an edge has no neighbour to complete the visit, so the contact
    // counts as a crossing.
    if (isFreeEnd(a.edge, aStarts) || isFreeEnd(b.edge, bStarts)) return true;
  }
  Visit const visitA = getVisit(a.edge, aStarts), visitB = getVisit(b.edge, bStarts);
  if (!visitA.arriving || !visitA.leaving || !visitB.arriving || !visitB.leaving) {
    return A_FAIL(true, 5, "Null edge in edgeLoopIntersectsSelfOLD; function needs error return.");
  }
  // Two visits to a vertex bring up to four pairs of edges here, in either order, but all give the
  // same two arriving edges. Only the first pair is judged; the others may answer false, since a
  // crossing found by the first would already have ended the test.
  if (m_judgedVisits.count({visitB.arriving, visitA.arriving})) return false;
  if (!m_judgedVisits.insert({visitA.arriving, visitB.arriving}).second) return false;

  Arr<PntOnEdge> ends;
  bool isBorderline = false;
  Err err = ERR_SUCCESS;
  for (Visit const& visit : {visitA, visitB}) {
    if (!err) err = addPOEToArray(m_face, visit.arriving, /*atStart=*/false, &ends);
    if (!err) err = addPOEToArray(m_face, visit.leaving, /*atStart=*/true, &ends);
  }
  if (!err) err = borderlineIntOfEdgesAtVertexOnFace(m_face, &ends, &isBorderline);
  return !err && !isBorderline;
}

bool SelfIntersection::startsAt(Contact const& contact) const {
  // The contact's parameter runs along the loop, the callee's along the edge. On an edge against
  // the loop, 0 becomes 1.
  bool const runsWithLoop = contact.edge->runsWithLoop(contact.edge->getSide(m_face));
  return coEdgeStartsAtEdgeEnd(contact.edge, runsWithLoop ? contact.param : 1 - contact.param, m_face);
}

Visit SelfIntersection::getVisit(Edge const* edge, bool startsHere) const {
  return startsHere ? Visit{edge->prev(m_face), edge} : Visit{edge, edge->next(m_face)};
}

}

bool edgeLoopIntersectsSelfOLD(EdgeLoop const* loop, int checkType, TessEpsCntrl const& tol, bool ignoreDegenerateEdges,
                               bool useOldModel, bool newerRules, int* tag1, int* tag2,
                               EdgesIntersectVersion const* version) {
  // Set before the checks, so the tags are also -1 when the input is refused with true.
  if (tag1) *tag1 = -1;
  if (tag2) *tag2 = -1;
  if (!loop) return A_FAIL(true, 5, "Invalid input for edgeLoopIntersectsSelfOLD; function needs error return.");
  Face const* const face = loop->getFace();
  if (!face) return A_FAIL(true, 5, "Invalid EdgeLoop in edgeLoopIntersectsSelfOLD; function needs error return.");

  std::vector<EdgeWithBox> edges;
  for (ConstEdgeLoopIter it(loop); !it.isDone(); it.increment()) {
    Edge const* const edge = it.data();
    if (ignoreDegenerateEdges && edgeIsDegenInFace(edge, face)) continue;
    edges.emplace_back(edge, edge->getSide(face));
  }
  // Edges that follow each other lie together: most edges are apart from whole runs of them.
  constexpr size_t RUN = 32;
  // With 70 edges there are three runs, of 32, 32 and 6. With 64 the third stays unset and is not
  // read.
  std::vector<Envelope> runs(edges.size() / RUN + 1);
  for (size_t i = 0; i < edges.size(); ++i) runs[i / RUN].updateEnvelopeForEnv(edges[i].box);

  SelfIntersection test(loop, checkType, tol, ignoreDegenerateEdges, useOldModel, newerRules, version);
  // Runs and single pairs must use the same reach. As the box of a run holds those of its edges,
  // skipping a run then loses no pair that the finer test would keep.
  double const reach = 2 * tol.getVertexEps();
  for (size_t i = 0; i < edges.size(); ++i) {
    for (size_t j = i + 1; j < edges.size(); ++j) {
      // Only the start of a run can skip it. For edge 5, edges 6 to 31 are tested singly; at 32 a
      // distant run moves j to 63, and the loop goes on with 64.
      if (j % RUN == 0 && !edges[i].box.intersect(runs[j / RUN], reach)) {
        j += RUN - 1;
        continue;
      }
      if (edges[i].isApartFrom(edges[j], reach) || !test.cross(edges[i].edge, edges[j].edge)) continue;
      if (tag1) *tag1 = edges[i].edge->getTag();
      if (tag2) *tag2 = edges[j].edge->getTag();
      return true;
    }
  }
  return false;
}

Err borderlineIntOfEdgesAtVertexOnFace(Face const* face, Arr<PntOnEdge>* pnts, bool* isBorderline) {
  if (isBorderline) *isBorderline = false;
  if (!face || !pnts) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for borderlineIntOfEdgesAtVertexOnFace.");
  int const n = pnts->size();
  if (n < 2) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5,
                  "The count of edges in PntOnEdge array is invalid in borderlineIntOfEdgesAtVertexOnFace.");
  }
  // An odd number of ends cannot pair up, so the result stays false without an error.
  if (n % 2 != 0) return ERR_SUCCESS;

  Arr<PntOnEdge*> ends;
  for (PntOnEdge& pnt : *pnts) ends.append(&pnt);
  Arr<int> order;
  bool isAmbiguous = false;
  if (sortEdgesAtVertexOnFace(ends, face, /*mode=*/1, &order, &isAmbiguous)) return ERR_FAILURE;
  if (isAmbiguous) A_WARN(5, "Cyclical edge sort is ambiguous;");

  // Wraps round the vertex, as the walk below may run from -(n - 1) to 2n - 2.
  auto const at = [&](int i) -> PntOnEdge const& { return *ends[order[(i + n) % n]]; };
  auto const follows = [&](int first, int second) {
    return edgesAreAdjacent(at(first).m_pEdge, at(second).m_pEdge, /*before=*/false, face, /*skipDegenerate=*/true);
  };
  // Without a crossing, each end by which the loop arrives stands right beside the one by which it leaves again, always on
  // the same side.
  bool const firstArrives = !coEdgeStartsAtPntOnEdge(at(0), face);
  int const first = firstArrives ? 0 : n - 1;
  // The partner may stand on either side of the first arriving end; the side found here then has
  // to hold for all pairs.
  int const step = follows(first, first + 1) ? 1 : -1;
  // With visits A and B, the order A in, A out, B in, B out passes as two pairs. A in, B in, A
  // out, B out fails at once, because A in has an end of B on both sides.
  for (int i = 0; i < n; i += 2) {
    int const arriving = first + i * step, leaving = arriving + step;
    if (coEdgeStartsAtPntOnEdge(at(arriving), face) || !coEdgeStartsAtPntOnEdge(at(leaving), face) ||
        !follows(arriving, leaving)) {
      return ERR_SUCCESS;
    }
  }
  if (isBorderline) *isBorderline = true;
  return ERR_SUCCESS;
}
