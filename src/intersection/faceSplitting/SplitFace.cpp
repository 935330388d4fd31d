/*
 * Cuts a face along lines of constant u, then cuts the resulting bands along lines of constant v.
 * After a cut, the piece in which the next value lies is cut further, which is found from the edge
 * that the two pieces share. The old face stays one of the pieces throughout, and new faces and
 * edges get history keys numbered by the caller's function. When the cuts are done, the pieces get
 * new envelopes, have their normals checked and their surfaces trimmed.
 */
#include "intersection/faceSplitting/SplitFace.h"

#include <cmath>

#include "basalt/diagnostics/Reports.h"
#include "history/FaceHist.h"
#include "history/HistTypes.h"
#include "intersection/faceSplitting/HistForSplitEdgeGenerator.h"
#include "intersection/faceSplitting/HistForSplittingEdgeGenerator.h"
#include "intersection/faceSplitting/SplitFaceWithIsoline.h"
#include "intersection/faceSplitting/TrimSurfaceToFace.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "SurfaceDiscontinuities";

// Which piece is to be cut further

namespace {

Edge const* findCommonEdge(Face const* face, Face const* other) {
  for (ConstEdgeLoopIter it(face); !it.isDone(); it.increment()) {
    if (it.data()->getSide(other) >= 0) return it.data();
  }
  return nullptr;
}

// Whether the face lies at larger values of the parameter that changes across this edge of its boundary.
bool liesAfterEdge(Face const* face, Edge const* edge) {
  // The cross product of normal and tangent serves as the direction into the face: normal (0, 0,
  // 1) and tangent (1, 0, 0) give (0, 1, 0). It is compared with the derivative by the parameter
  // that changes less along the edge, so for an edge that runs in u, by v. An edge that can't be
  // evaluated gives false.
  UV uv, uvDir;
  XYZ pnt, tangent, normal, inwards;
  double D1[2][3];
  if (edge->evalUVAlongFaceLoop(0.5, edge->getSide(face), uv, uvDir)) return false;
  if (edge->evalxyz(0.5, face, pnt, tangent, /*d2=*/nullptr)) return false;
  face->evaluate(uv, pnt, D1, /*d2=*/nullptr, normal);
  vecCross(normal, tangent, inwards);
  int const across = std::abs(uvDir.u) > std::abs(uvDir.v) ? 1 : 0;
  return vecDot(inwards, D1[across]) > 0;
}

// Whether the new face of a cut lies at larger values of the parameter than the old one.
bool newFaceAfterOldFace(Face const* pNewFace, Face const* pOldFace, int iDir) {
  // The shared edge decides; the centres of the envelopes only serve to warn when they disagree.
  // Without a shared edge the new face counts as the later one.
  UV newCentre, oldCentre;
  bool const hasCentres = !pNewFace->getOwnSurface()->getCenterOfEnvelope(newCentre) &&
                          !pOldFace->getOwnSurface()->getCenterOfEnvelope(oldCentre);
  Edge const* const edge = findCommonEdge(pNewFace, pOldFace);
  bool const oldIsAfter = edge && liesAfterEdge(pOldFace, edge);
  if (hasCentres && oldIsAfter != (oldCentre[iDir] > newCentre[iDir])) {
    A_WARN(8, "Inconsistent order in newFaceAfterOldFace().");
  }
  return !oldIsAfter;
}

}

// History keys

namespace {

class MyHistForSplittingEdgeGenerator : public HistForSplittingEdgeGenerator {
 public:
  MyHistForSplittingEdgeGenerator(int faceTag, int (*getNextId)()) : m_faceTag(faceTag), m_getNextId(getNextId) {}

  // The index of the cut isn't needed in the key, as the fresh number tells apart edges that carry
  // the same face tag.
  void getHist(int /*xSegIdx*/, EdgeHist* hist) override {
    *hist = EdgeHist(ImportElementSplittingEdge, m_faceTag, m_getNextId(), -1);
  }

 private:
  int m_faceTag;
  int (*m_getNextId)();
};

class MyHistForSplitEdgeGenerator : public HistForSplitEdgeGenerator {
 public:
  explicit MyHistForSplitEdgeGenerator(int (*getNextId)()) : m_getNextId(getNextId) {}

  // The first part goes on as the old edge, so its key is left unset; the second gets one made
  // from the old edge's tag.
  void getHists(int edgeTag, bool* firstKeepsEdge, EdgeHist* /*first*/, EdgeHist* second) override {
    *firstKeepsEdge = true;
    *second = EdgeHist(ImportElementSplitEdge, edgeTag, m_getNextId(), -1);
  }

 private:
  int (*m_getNextId)();
};

}

// The cuts

namespace {

class FaceDivider {
 public:
  FaceDivider(Geometry* geom, Arr<double> const (&params)[2], int (*getNextId)())
      : m_geom(geom), m_params(params), m_getNextId(getNextId) {}

  // The face itself, then what each cut in this direction made.
  Arr<Face*> divide(Face* face, int direction) {
    Arr<double> const& values = m_params[direction];
    Arr<Face*> pieces;
    pieces.append(face);
    for (double const value : values) {
      Face* newFace = nullptr;
      if (Err const err = cut(face, direction, value, &newFace)) {
        m_lastErr = err;
        break;
      }
      if (!newFace) continue;
      pieces.append(newFace);
      // The remaining values must lie in the piece that is cut next. For 1, 2, 3 that is the one
      // after the cut at 1, for 3, 2, 1 the one before the cut at 3. A single value leaves nothing
      // to cut in this direction, so the order of the pieces isn't worked out.
      bool const ascends = values.back() > values.front();
      if (values.size() == 1 || newFaceAfterOldFace(newFace, face, direction) == ascends) face = newFace;
    }
    return pieces;
  }

  Err getLastErr() const { return m_lastErr; }

 private:
  // The face stays one of the two pieces.
  Err cut(Face* face, int direction, double value, Face** newFace) {
    int const tag = face->getTag();
    // Both keys carry the tag of the old face and differ in their number. The numbers are drawn
    // before the cut, so a cut that fails uses them up too.
    FaceHist const hist0(ImportElementSplitFace, tag, m_getNextId()), hist1(ImportElementSplitFace, tag, m_getNextId());
    FaceHist const* const hists[2] = {&hist0, &hist1};
    MyHistForSplittingEdgeGenerator splittingEdgeHistGen(tag, m_getNextId);
    MyHistForSplitEdgeGenerator splitEdgeHistGen(m_getNextId);
    Face* pieces[2] = {nullptr, nullptr};
    Err const err = splitFaceWithIsoline(m_geom, face, direction, value, pieces, /*keepInputFace=*/true,
                                         /*ignored=*/true, hists, &splittingEdgeHistGen, &splitEdgeHistGen,
                                         /*edgeHistId=*/-1, /*flipSides=*/face->isNormalFlipped());
    if (err) {
      // A second piece made before the failure must not stay in the geometry, as divide() never
      // hears of it.
      m_geom->removeFace(pieces[1], /*makeInactive=*/true);
      return A_FAIL(err, 5, "splitFaceWithIsoline() failed in splitFace()");
    }
    if (!pieces[0]) return A_FAIL(ERR_TOPOLOGY, 8, "splitFaceWithIsoline() returned zero face[0] in splitFace()");
    // divide() has already listed the old face and goes on using its pointer, so it must still be
    // the first piece.
    if (pieces[0] != face) {
      return A_FAIL(ERR_TOPOLOGY, 8, "splitFaceWithIsoline() returned face[0] not equal to old face in splitFace()");
    }
    if (!pieces[1]) A_WARN(5, "splitFaceWithIsoline() returned zero new face in splitFace()");
    *newFace = pieces[1];
    return ERR_SUCCESS;
  }

  Geometry* m_geom;
  Arr<double> const (&m_params)[2];
  int (*m_getNextId)();
  // Kept across calls of divide(): a later failure replaces it, a later success doesn't clear it.
  Err m_lastErr = ERR_SUCCESS;
};

}

Err splitFace(Geometry* pGeom, Face* pFace, Arr<double> (&params)[2], int (*getNextId)()) {
  if (params[0].empty() && params[1].empty()) return ERR_SUCCESS;
  if (!pGeom || !pFace || !getNextId) return ERR_BAD_ARGUMENTS;
  pFace->notifyWatcherBeforeChange();
  double corners[2][2];
  // Read before the cuts, because the face becomes one of the pieces and its envelope is updated
  // below.
  bool const isBounded = !pFace->getOwnSurface()->getEnvelopeCorners(corners);  // else each cut fails

  FaceDivider divider(pGeom, params, getNextId);
  Arr<Face*> pieces;
  // Two values of u and one of v make three bands and, if each cut yields a new face, six pieces.
  // After a failed cut in u, the bands made so far are still cut in v.
  for (Face* band : divider.divide(pFace, 0)) pieces.appendAll(divider.divide(band, 1));
  for (Face* piece : pieces) {
    piece->updateEnvelope(/*updateLoops=*/false);
    // The normal is flipped only if the check finds all loops wrong; starting from false keeps it
    // when the check gives no answer.
    bool allWrong = false;
    (void)piece->loopsOrientOk(/*wrongLoops=*/nullptr, &allWrong);
    if (allWrong) piece->flipNormal();
    if (isBounded) (void)trimSurfaceToEnvelope(pGeom, piece, corners, params);  // the whole surface serves as well
  }
  return divider.getLastErr();
}
