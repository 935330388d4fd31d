/*
 * Cuts a closed loop out of a face, which gives one face with a hole and a second one that fills
 * it. The loop is first projected onto a copy of the face in a geometry of its own and tested
 * there, so the input is still unchanged when a loop is turned down. Then the loops of the face
 * are shared out between the two faces, and new edges that belong to both are made from the
 * projected ones. The trial copy has to live until these edges exist.
 */
#include "intersection/faceSplitting/SplitFaceWithInsideLoop.h"

#include <optional>

#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "faceops/queries/LoopTreeNode.h"
#include "history/FaceHist.h"
#include "history/HistTypes.h"
#include "intersection/faceSplitting/SplitFaceWithXSegs.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeIntersectionCheckOptions.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "FaceInt";

// The new loop on a copy of the face

namespace {

enum LoopsToMeet { ALL_LOOPS, OUTER_LOOPS, INNER_LOOPS };

// The geometry owns the copy of the face, and with it the projected loop, so m_loop is valid only
// as long as this object.
struct ProjectedLoop {
  Geometry m_geom;
  Face* m_face = nullptr;
  EdgeLoop* m_loop = nullptr;  // of the face

  explicit ProjectedLoop(TessEpsCntrl const& tols) : m_geom(tols) {}

  // Leaves only those loops of the face that the new one is to be tested with.
  Err project(Face const* face, CurveLoop const* loop, LoopsToMeet loopsToMeet) {
    m_face = face->standAloneCopy(&m_geom, /*hist=*/nullptr, /*oldToNew=*/nullptr, /*edgesWithoutHistory=*/false,
                                  /*markEdgesByNeighbor=*/false, /*hideEdges=*/false, /*clearHatch=*/false,
                                  /*edgeKeyValue=*/-1, /*edgeKeyLastValue=*/-1, /*faceKeyLastValue=*/-1);
    if (!m_face) return ERR_FAILURE;
    m_geom.acquireFace(m_face);
    if (loopsToMeet != ALL_LOOPS) {
      Arr<EdgeLoop*> outer, inner;
      m_face->getOuterLoops(&outer, &inner);
      // The loops deleted are those of the other kind: to meet the outer loops, the inner ones
      // have to go.
      for (EdgeLoop* other : loopsToMeet == OUTER_LOOPS ? inner : outer) m_face->deleteLoop(other);
    }
    // The tags of the curves tell the new edges apart.
    if (m_face->projectCurveLoopOnto(loop, /*dir=*/nullptr, &m_geom, &m_loop, /*copyTags=*/true, /*reversed=*/false)) {
      return A_FAIL(ERR_FAILURE, 5, "splitFaceWithInsideLoop: could not project curveloop onto face.");
    }
    return ERR_SUCCESS;
  }

  bool meetsOthers(bool checkOption, bool useOldIntersectors) const {
    EdgeIntersectionCheckOptions options;
    options.checkType = checkOption ? ICT_ALLOW_EDGE_TOUCHING : ICT_STRICT;
    // The loop is also tested against itself, so one that crosses itself is reported like one that
    // meets another.
    options.checkSelfIntersection = true;
    options.useOldModel = options.degenTestNoScale = useOldIntersectors;
    return m_loop->intersectsOtherLoops(m_geom.getTessEpsCntrl(), options, /*face=*/nullptr, /*tag1=*/nullptr,
                                        /*tag2=*/nullptr);
  }
};

}

// Outer and inner loops are tested in separate passes if the caller wants to know which kind was
// met; the outer ones come first and decide the code if both are.
static Err projectAndCheck(Face const* face, CurveLoop const* loop, Geometry const& geom, bool checkOuterAndInnerApart,
                           bool checkOption, std::optional<ProjectedLoop>* projected) {
  struct Pass {
    LoopsToMeet loops;
    Err codeForMeeting;
  };
  static constexpr Pass ONE_PASS[] = {{ALL_LOOPS, ERR_INVALID_RESULT}};
  static constexpr Pass TWO_PASSES[] = {{OUTER_LOOPS, ERR_MEETS_OUTER_LOOP}, {INNER_LOOPS, ERR_MEETS_INNER_LOOP}};
  Pass const* const passes = checkOuterAndInnerApart ? TWO_PASSES : ONE_PASS;
  for (int i = 0; i < (checkOuterAndInnerApart ? 2 : 1); ++i) {
    // Each pass replaces the projection of the one before. The caller gets the last, whose face
    // may lack its outer loops, so it should take only the new loop from there and the others from
    // the real face.
    projected->emplace(geom.getTessEpsCntrl());
    if ((*projected)->project(face, loop, passes[i].loops)) return ERR_FAILURE;
    if ((*projected)->meetsOthers(checkOption, geom.useOldIntersectors())) return passes[i].codeForMeeting;
  }
  return ERR_SUCCESS;
}

// The two faces

// The loop directly around the new one. Others need no place in the tree.
static int findLoopAround(EdgeLoop const* newLoop, Arr<EdgeLoop*> const& loops) {
  Arr<EdgeLoop*> around;
  for (EdgeLoop* loop : loops) {
    bool contains = false;
    if (!loop->containsLoop(newLoop, DOUBLE_EPS, &contains) && contains) around.append(loop);
  }
  LoopTreeNode tree;
  buildLoopTree(around, &tree);
  int const i = findInsideIdxInLoopTree(tree, newLoop);
  return i < 0 ? -1 : loops.find(around[i]);
}

// What lies inside the new loop goes to the second face.
static Err distributeLoops(Arr<EdgeLoop*> const& loops, EdgeLoop const* newLoop, double tol, Face* const* faces) {
  for (EdgeLoop* loop : loops) {
    UV uv;
    if (loop->getFirstPnt(uv)) return ERR_FAILURE;
    PntWithinState const state =
        newLoop->pntWithin(uv, tol, /*edge=*/nullptr, /*box=*/nullptr, /*metric=*/nullptr, /*cache=*/nullptr);
    if (state == PNT_ON_BOUNDARY) {
      return A_FAIL(ERR_FAILURE, 5, "splitFaceWithInsideLoop: Loops should not intersect.");
    }
    Face* const target = faces[state == PNT_INSIDE ? 1 : 0];
    // With keepInputFace the first face is the input face, and loops outside the new one are
    // already where they belong.
    if (loop->getFace() != target && loop->remapTo(target, /*keepPoints=*/true)) return ERR_FAILURE;
  }
  return ERR_SUCCESS;
}

// The loop runs clockwise, as it does around the hole of the first face.
static void addLoopBetween(EdgeLoop const* newLoop, Face* const* faces, Geometry* geom) {
  EdgeLoop* const hole = faces[0]->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false);
  EdgeLoop* const outline = faces[1]->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false);
  Arr<EdgePnt> pnts;
  for (ConstEdgeLoopIter it(newLoop); !it.isDone(); it.increment()) {
    Edge const* const source = it.data();
    // The tag was copied from the curve when the loop was projected, so each new edge gets a key
    // of its own curve.
    EdgeHist const hist(SplitFaceProjEdge, source->getTag(), -1, -1);
    auto* const edge = new Edge(geom, &hist, faces[0], faces[1], source->isFlipped(), source->is3DArc());
    source->getEdgePnts(&pnts);
    // Both faces lie on the same surface, so a point has the same parameters on either side of the
    // edge.
    for (EdgePnt& pnt : pnts) pnt.set(1, pnt[0]);
    edge->setEdgePnts(pnts, /*updateEnvelopes=*/false);
    edge->set3DArc(source->is3DArc());
    hole->append(edge, /*updateEnvelopes=*/false);
    if (Edge* const first = outline->first()) {
      edge->insertBefore(first, faces[1], /*updateEnvelopes=*/false);
    } else {
      outline->append(edge, /*updateEnvelopes=*/false);
    }
  }
}

Err splitFaceWithInsideLoop(Face* face, CurveLoop const* loop, Geometry* geom, Face** newFaces, bool keepInputFace,
                            bool addToGeometry, bool checkOuterAndInnerApart, bool checkOption) {
  if (!face || !loop || !geom || !newFaces) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to splitFaceWithInsideLoop.");
  }
  if (loop->isOpen()) return ERR_BAD_ARGUMENTS;
  std::optional<ProjectedLoop> projected;
  if (Err const err = projectAndCheck(face, loop, *geom, checkOuterAndInnerApart, checkOption, &projected)) return err;
  EdgeLoop* const newLoop = projected->m_loop;

  Arr<EdgeLoop*> loops, inner;
  face->getOuterLoops(&loops, &inner);
  // Outer loops come first in the list, so an index tells the kind. With one outline and two
  // holes, 0 is accepted, while 1 or 2 means that the new loop lies in a hole, where there is no
  // face to cut.
  int const numOuter = loops.size();
  loops.appendAll(inner);
  int const containing = findLoopAround(newLoop, loops);
  if (containing < 0 || containing >= numOuter) return ERR_BAD_ARGUMENTS;

  for (int i : {0, 1}) {
    // The last number in the key is 0 for the face around the loop and 1 for the one inside. The
    // first key goes unused if the input face is kept.
    FaceHist const hist(SplitWithInnerLoopFace, face->getTag(), i);
    newFaces[i] = i == 0 && keepInputFace ? face : makeCopyOfFace(face, &hist, geom, addToGeometry);
    if (!newFaces[i]) return A_FAIL(ERR_FAILURE, 5, "Null face.");
  }
  if (distributeLoops(loops, newLoop, geom->getVertexTol(), newFaces)) return ERR_FAILURE;
  // The curve loop may have been given in either direction; addLoopBetween needs it clockwise.
  if (newLoop->isCCW()) newLoop->flipDir(/*pairwise=*/false);
  addLoopBetween(newLoop, newFaces, geom);
  if (!keepInputFace) geom->removeFace(face, /*makeInactive=*/true);
  for (int i : {0, 1}) newFaces[i]->updateEnvelope(/*updateLoops=*/true);
  return ERR_SUCCESS;
}
