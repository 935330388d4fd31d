/*
 * Decides whether two faces with one tag differ, and on request collects boxes around the
 * differing portions and the tags concerned. Faces whose surfaces don't coincide, or whose
 * orientation disagrees, are treated as different as a whole. Otherwise FaceComparison walks the
 * edges of the first face, then those of the second, and keeps the intervals where they coincide.
 * The stretches left over become boxes in the first face's parameters, which are gathered into
 * patches and turned into boxes in space.
 */
#include "geomops/compare/CompareFaces.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "faceops/construction/EnvelopeFace.h"
#include "geomops/compare/ChangedGeomIdInfo.h"
#include "geomops/compare/IncorporateOutline.h"
#include "intersection/edgeEditing/SplitEdges.h"
#include "intersection/surfaceSurface/SurfaceCoincidence.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "GeometryComparison";

// Boxes of parameters

namespace {

// A box that only moves stays a box.
Err addMovedCorners(Envelope const& env, TrfUV const* translation, Outline2d* box) {
  for (int i : {0, 1}) {
    UV corner = env[i];
    if (translation && translation->transformPoint(corner)) return ERR_FAILURE;
    box->addPoint(corner);
  }
  return ERR_SUCCESS;
}

// A copy whose parameters on that side are mapped. The map leads between coincident surfaces: an arc remains one.
Err makeMappedCopy(Edge const& edge, int side, TrfUV const& uvMap, Owner<Edge>* copy) {
  // The edge itself belongs to a geometry under comparison, so its points are mapped on a loose
  // copy.
  copy->reset(edge.copy(/*geom=*/nullptr, /*hist=*/nullptr, /*copyLinks=*/false, /*keepTag=*/false));
  if ((*copy)->transformEdgePnts(side, uvMap)) return ERR_FAILURE;
  (*copy)->set3DArc(edge.is3DArc());
  return ERR_SUCCESS;
}

}

Err calculateEdgeOutline2d(Edge const* edge, int side, TrfUV const* uvMap, bool isIdentity, bool isTranslation,
                           Outline2d* box) {
  // The identity counts as a translation too, so isIdentity without isTranslation is refused. The
  // map may be missing only when both flags are set.
  if (!edge || (side != 0 && side != 1) || !box || (!uvMap && !(isIdentity && isTranslation)) ||
      (isIdentity && !isTranslation)) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for calculateEdgeOutline2d.");
  }
  Owner<Edge> copy;
  // A general map may turn or stretch the edge, so its points have to be mapped before the
  // envelope is taken. For a translation the envelope comes first and its corners are moved: (0,
  // 0) to (1, 1), moved by (2, 0), gives (2, 0) to (3, 1).
  if (!isTranslation && makeMappedCopy(*edge, side, *uvMap, &copy)) return ERR_FAILURE;
  Envelope env;
  if ((copy ? copy.get() : edge)->calculateEnvelope(side, &env)) return ERR_FAILURE;
  return addMovedCorners(env, isTranslation && !isIdentity ? uvMap : nullptr, box);
}

// Faces that differ as a whole

namespace {

// The edges of a face of geometry geomIdx.
void reportEdges(Face const* face, int geomIdx, EdgesByTag const* edgeMaps, ChangedGeomIdInfo* ids) {
  // A tag that the other geometry also has means a changed edge, whether or not it lies on this
  // face there; other tags go into this set.
  crs::Set<int>& onlyHere = geomIdx == 0 ? ids->m_edgesOnlyInFirst : ids->m_edgesOnlyInSecond;
  for (ConstEdgeLoopIter it(face); !it.isDone(); it.increment()) {
    int const tag = it.data()->getTag();
    if (tag == -1) {
      A_WARN(8, "Unset edge tag.");
    } else {
      (edgeMaps[1 - geomIdx].count(tag) ? ids->m_changedEdges : onlyHere).insert(tag);
    }
  }
}

bool haveOneTag(Face const* faceA, Face const* faceB) {
  // Two unset tags are equal but don't make a pair.
  return faceA->getTag() != -1 && faceA->getTag() == faceB->getTag();
}

}

Err setOutputForDifferentFaces(Face const* faceA, Face const* faceB, TessEpsCntrl const& tol,
                               EdgesByTag const* edgeMaps, Arr<Outline>* boxes, ChangedGeomIdInfo* ids) {
  if (!faceA || !faceB || !edgeMaps) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for setOutputForDifferentFaces.");
  }
  if (ids) {
    if (!haveOneTag(faceA, faceB)) {
      return A_FAIL(ERR_BAD_ARGUMENTS, 5,
                    "Invalid input for compareFaceGeoms: expected face tags to be valid and equal.");
    }
    ids->m_changedFaces.insert(faceA->getTag());
    reportEdges(faceA, 0, edgeMaps, ids);
    reportEdges(faceB, 1, edgeMaps, ids);
  }
  if (boxes) {
    Outline boxA, boxB;
    if (faceA->computeBBox(tol, &boxA) || faceB->computeBBox(tol, &boxB)) return ERR_FAILURE;
    boxes->append(boxA);
    boxes->append(boxB);
  }
  return ERR_SUCCESS;
}

// Faces that may differ in some edges

namespace {

// The loops in pairs, edge by edge. Of the tags only that of the first edge of each loop counts.
bool loopsCorrespond(EdgeLoop const* loopA, EdgeLoop const* loopB) {
  ConstEdgeLoopIter a(loopA), b(loopB);
  if (!a.isDone() && !b.isDone() && a.data()->getTag() != b.data()->getTag()) return false;
  for (; !a.isDone() && !b.isDone(); a.increment(), b.increment()) {
    if (a.data()->isPreferredFace(loopA->getFace()) != b.data()->isPreferredFace(loopB->getFace())) return false;
  }
  // Both loops must end together: 3 edges against 4 is a mismatch even if the first 3 agree.
  return a.isDone() && b.isDone();
}

bool allLoopsCorrespond(Face const* faceA, Face const* faceB) {
  EdgeLoop const *a = faceA->getFirstLoop(), *b = faceB->getFirstLoop();
  // Loops are paired by their place in the list, so the same loops in another order count as
  // different.
  for (; a && b; a = a->nextLoop(), b = b->nextLoop()) {
    if (!loopsCorrespond(a, b)) return false;
  }
  return !a && !b;
}

class FaceComparison {
 public:
  FaceComparison(Face const* faceA, Face const* faceB, TessEpsCntrl const& tol, FacesByTag const* faceMaps,
                 EdgesByTag const* edgeMaps, EdgePairOverlapMap* overlaps, Arr<Outline>* boxes, ChangedGeomIdInfo* ids)
      : m_faces{faceA, faceB},
        m_tol(tol),
        m_faceMaps(faceMaps),
        m_edgeMaps(edgeMaps),
        m_overlaps(overlaps),
        m_boxes(boxes),
        m_ids(ids) {}

  Err run(bool* differ) {
    Face const *const faceA = m_faces[0], *const faceB = m_faces[1];
    bool hasMap = false, sameSense = false;
    if (!surfacesAreCoincident(faceA->getSurface(), faceB->getSurface(), /*pTrf=*/nullptr, &hasMap, &m_uvMap,
                               &sameSense) ||
        !hasMap) {
      return reportWholeFaces();
    }
    bool const sameFlip = faceA->isNormalFlipped() == faceB->isNormalFlipped();
    // This return and those that report whole faces leave differ alone; compareFaceGeoms has
    // already set it to true.
    if (onlyFlagWanted() && !(sameSense && sameFlip)) return ERR_SUCCESS;
    // A reversed surface and a different flip cancel out, so the faces disagree only if exactly
    // one of the two holds.
    if (sameSense != sameFlip) return reportWholeFaces();
    if (!faceA->getFirstLoop() != !faceB->getFirstLoop()) return reportWholeFaces();
    m_isIdentity = m_uvMap.isIdentity();
    m_isTranslation = m_uvMap.isTranslation();

    m_differ = !allLoopsCorrespond(faceA, faceB);
    if (compareEdgesOfFirst()) return ERR_FAILURE;
    if (m_isSettled) return ERR_SUCCESS;
    if (visitEdgesOfSecond()) return ERR_FAILURE;
    // The interval lists of both faces must be complete by now, and makeBoxes needs the portions
    // of both, so it runs last.
    if (m_boxes && (findUnmatchedPortions(0) || findUnmatchedPortions(1) || makeBoxes())) return ERR_FAILURE;
    if (m_differ && m_ids) m_ids->m_changedFaces.insert(faceA->getTag());
    *differ = m_differ;
    return ERR_SUCCESS;
  }

 private:
  using IvlsByEdge = crs::Map<Edge const*, Arr<EdgeIvl>, CompareGNodesByTags>;

  bool onlyFlagWanted() const { return !m_boxes && !m_ids; }

  Err reportWholeFaces() {
    if (onlyFlagWanted()) return ERR_SUCCESS;
    return setOutputForDifferentFaces(m_faces[0], m_faces[1], m_tol, m_edgeMaps, m_boxes, m_ids) ? ERR_FAILURE
                                                                                                 : ERR_SUCCESS;
  }

  void noteDifference() {
    m_differ = true;
    // If boxes or ids are wanted, the walk has to go on after the first difference to collect the
    // rest.
    m_isSettled = onlyFlagWanted();
  }

  // Counts the edge and tells the host if the other geometry lacks it.
  Err visitEdge(Edge const* edge, int geomIdx) {
    ++m_numEdges[geomIdx];
    int const tag = edge->getTag();
    if (tag == -1) return A_FAIL(ERR_FAILURE, 8, "Null edge or unset edge tag.");
    if (m_ids && !m_edgeMaps[1 - geomIdx].count(tag)) {
      (geomIdx == 0 ? m_ids->m_edgesOnlyInFirst : m_ids->m_edgesOnlyInSecond).insert(tag);
    }
    return ERR_SUCCESS;
  }

  Err compareEdgesOfFirst() {
    Arr<Edge const*> counterparts;
    for (ConstEdgeLoopIter it(m_faces[0]); !it.isDone() && !m_isSettled; it.increment()) {
      Edge const* const edge = it.data();
      if (visitEdge(edge, 0)) return ERR_FAILURE;
      bool foundByTag = false;
      // Without boxes a counterpart by tag is enough. With them, edges between the same faces are
      // tried too, as they may cover part of this one.
      if (findComparisonEdges(edge, 0, m_faces[0], m_faces[1], m_edgeMaps, m_faceMaps, /*byTagOnly=*/!m_boxes,
                              &counterparts, &foundByTag)) {
        return ERR_FAILURE;
      }
      // An edge matched only through its neighbouring faces still counts as a difference.
      if (!foundByTag) noteDifference();
      // Creates an empty list for an edge without counterparts, so that it is later boxed whole.
      m_ivls[0][edge];
      for (int i = 0; i < counterparts.size() && !m_isSettled; ++i) {
        if (compareEdges(edge, counterparts[i])) return ERR_FAILURE;
      }
    }
    return ERR_SUCCESS;
  }

  Err compareEdges(Edge const* edge, Edge const* counterpart) {
    bool edgesDiffer = true;
    if (compareEdgeGeoms(edge, m_faces[0], counterpart, m_faces[1], &m_tol, &m_uvMap, m_isIdentity, m_isTranslation,
                         /*collectIvls=*/m_boxes != nullptr, m_overlaps, &edgesDiffer, &m_ivls[0][edge],
                         &m_ivls[1][counterpart])) {
      return ERR_FAILURE;
    }
    if (!edgesDiffer) return ERR_SUCCESS;
    noteDifference();
    if (m_ids) m_ids->m_changedEdges.insert(edge->getTag());
    return ERR_SUCCESS;
  }

  // Edges that no edge of the first face was compared with get an empty list. They alone don't make the faces differ.
  Err visitEdgesOfSecond() {
    for (ConstEdgeLoopIter it(m_faces[1]); !it.isDone(); it.increment()) {
      if (visitEdge(it.data(), 1)) return ERR_FAILURE;
      m_ivls[1][it.data()];
    }
    return ERR_SUCCESS;
  }

  // Collects the boxes of all portions of the face's edges that the other face lacks, in the parameters of the first face.
  Err findUnmatchedPortions(int geomIdx) {
    for (auto& [edge, ivls] : m_ivls[geomIdx]) {
      int const side = edge->getSide(m_faces[geomIdx]);
      if (ivls.empty()) {
        bool const isFirst = geomIdx == 0;
        if (calculateEdgeOutline2d(edge, side, isFirst ? nullptr : &m_uvMap, isFirst || m_isIdentity,
                                   isFirst || m_isTranslation, &m_portions.extend())) {
          return ERR_FAILURE;
        }
        continue;
      }
      if (consolidateEdgeIvls(&ivls)) return ERR_FAILURE;
      // One interval from 0 to 1 covers the edge, so nothing is left over.
      bool const isWhole = ivls.size() == 1 && almostEqual(ivls[0].m_endParam - ivls[0].m_startParam, 1);
      if (!isWhole && addGaps(edge, side, geomIdx, ivls)) return ERR_FAILURE;
    }
    // The map is ordered by CompareGNodesByTags, so two edges that it holds equal share an entry.
    // 4 visits with 3 entries fail here, as does an extra entry for a counterpart that the loops
    // never reached.
    if (static_cast<int>(m_ivls[geomIdx].size()) != m_numEdges[geomIdx]) {
      return A_FAIL(ERR_FAILURE, 8, "Inconsistency in compareFaceGeoms.");
    }
    return ERR_SUCCESS;
  }

  Err addGaps(Edge const* edge, int side, int geomIdx, Arr<EdgeIvl> const& ivls) {
    // For a translation the edge and its intervals both stay in the second face's parameters, and
    // the finished box is moved.
    bool const isMoved = geomIdx == 1 && m_isTranslation && !m_isIdentity;
    Owner<Edge> copy;
    // For other maps compareEdgeGeoms has mapped the intervals' points, so the edge is mapped as
    // well; otherwise a gap would mix two sets of parameters. The copy must live as long as edge
    // points to it.
    if (geomIdx == 1 && !m_isTranslation) {
      if (makeMappedCopy(*edge, side, m_uvMap, &copy)) return ERR_FAILURE;
      copy->setFace(side, const_cast<Face*>(m_faces[0]));
      edge = copy.get();
    }
    Arr<EdgePnt> pnts;
    // n intervals leave up to n + 1 gaps. With 0.2 to 0.5 and 0.7 to 1 these are 0 to 0.2 and 0.5
    // to 0.7; the last, 1 to 1, is skipped. The intervals must be in ascending order.
    for (int k = 0; k <= ivls.size(); ++k) {
      double const start = k == 0 ? 0 : ivls[k - 1].m_endParam, end = k == ivls.size() ? 1 : ivls[k].m_startParam;
      if (start + DOUBLE_EPS > end) continue;
      EdgePnt const& startPnt = k == 0 ? edge->m_first : ivls[k - 1].m_endPnt;
      EdgePnt const& endPnt = k == ivls.size() ? edge->m_last : ivls[k].m_startPnt;
      if (tessellateEdgeParamRange(edge, start, startPnt, end, endPnt, &pnts)) return ERR_FAILURE;
      Envelope env;
      for (EdgePnt const& pnt : pnts) env.updateEnvelopeForPnt(pnt[side]);
      if (addMovedCorners(env, isMoved ? &m_uvMap : nullptr, &m_portions.extend())) return ERR_FAILURE;
    }
    return ERR_SUCCESS;
  }

  // Around the patches of the first face's surface that the portions span.
  Err makeBoxes() {
    Arr<Outline2d> patches;
    if (incorporateOutline(&m_portions, &patches, /*dropThin=*/true, DOUBLE_EPS)) return ERR_FAILURE;
    for (Outline2d const& patch : patches) {
      // The face is built in a geometry that lasts for one turn of the loop, so it must not be
      // kept.
      Geometry scratch(m_tol);
      // The envelope is changed below, so the face's own surface must not be used.
      Owner<Surface> surface = m_faces[0]->getSurface()->copy(/*copyEnvelope=*/false);
      if (!surface) return A_FAIL(ERR_FAILURE, 5, "Cannot copy surface.");
      surface->updateEnvelopeForEnv(Envelope(patch.m_min, patch.m_max));
      Face const* const face = makeFaceForEnvelope(surface, &scratch);
      if (!face) return A_FAIL(ERR_FAILURE, 5, "Cannot create a temporary Face.");
      // A patch whose face has no edges gets no box and is no error.
      if (ConstEdgeLoopIter(face).isDone()) continue;
      if (face->computeBBox(m_tol, &m_boxes->extend())) {
        return A_FAIL(ERR_FAILURE, 5, "Face::computeBBox failed in compareFaceGeoms.");
      }
    }
    return ERR_SUCCESS;
  }

  Face const* m_faces[2];
  TessEpsCntrl const& m_tol;
  FacesByTag const* m_faceMaps;
  EdgesByTag const* m_edgeMaps;
  // Owned by the caller and meant to outlast this comparison: an edge pair met again from its
  // second face is found here.
  EdgePairOverlapMap* m_overlaps;
  Arr<Outline>* m_boxes;     // null: not wanted
  ChangedGeomIdInfo* m_ids;  // null: not wanted

  TrfUV m_uvMap;  // from the parameters of the second face to those of the first
  bool m_isIdentity = false, m_isTranslation = false;
  bool m_differ = false;
  bool m_isSettled = false;  // they differ, and nobody wants to know more
  int m_numEdges[2] = {0, 0};
  IvlsByEdge m_ivls[2];  // where each edge coincides with edges of the other face
  // Boxes from both faces, all in the first face's parameters.
  Arr<Outline2d> m_portions;
};

}

Err compareFaceGeoms(Face const* faceA, Face const* faceB, TessEpsCntrl const& tol, FacesByTag const* faceMaps,
                     EdgesByTag const* edgeMaps, EdgePairOverlapMap* overlaps, bool* facesDiffer, Arr<Outline>* boxes,
                     ChangedGeomIdInfo* ids) {
  if (facesDiffer) *facesDiffer = true;
  // boxes starts afresh for the pair, while ids keeps what earlier calls put there.
  if (boxes) boxes->clear();
  if (!faceA || !faceB || !faceMaps || !edgeMaps || !overlaps || !facesDiffer || !haveOneTag(faceA, faceB)) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for compareFaceGeoms.");
  }
  if (faceA == faceB) {
    *facesDiffer = false;
    return ERR_SUCCESS;
  }
  return FaceComparison(faceA, faceB, tol, faceMaps, edgeMaps, overlaps, boxes, ids).run(facesDiffer);
}
