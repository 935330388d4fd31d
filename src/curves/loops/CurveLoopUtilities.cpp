// Areas, positions, equality and merging of loops.
#include "curves/loops/CurveLoopUtilities.h"

#include "basalt/diagnostics/Reports.h"
#include "basalt/objects/Archive.h"
#include "curves/loops/CheckAndFlipCurveLoops.h"
#include "curves/loops/CurveLoop.h"
#include "history/FaceHist.h"
#include "history/HistTypes.h"
#include "surfaces/analytic/Plane.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeIntersectionCheckOptions.h"

static char const A_SOURCE[] = "CurveLoopUtilities";

// Areas

Err CurveLoopUtilities::computeAreaOfCurveLoops_(OwnerArr<CurveLoop> const& loops, Plane const& plane, double* area) {
  if (loops.empty() || !area) return ERR_FAILURE;
  Geometry scratch{TessEpsCntrl()};
  FaceHist const hist(ImportElementFace, 0, -1);
  Face const* const face = scratch.addFace(loops, plane, &hist);
  if (!face) return ERR_FAILURE;
  *area = std::abs(face->computeArea(/*allowNegative=*/true));
  return ERR_SUCCESS;
}

Err CurveLoopUtilities::computeAreaOfCurveLoops_(OwnerArr<CurveLoop> const& loops, double* area) {
  if (loops.empty() || !loops[0] || !area) return ERR_FAILURE;
  Plane plane;
  bool isDegenerate = false;
  if (Err const err = loops[0]->getPlane(&plane, /*tols=*/nullptr, &isDegenerate, /*useStrata=*/false)) return err;
  return isDegenerate ? ERR_FAILURE : computeAreaOfCurveLoops(loops, plane, area);
}

// The position of a loop against a boundary

namespace {

Err checkContinuity(CurveLoop const& loop, CurveLoop const& boundary) {
  bool isLoopContinuous = false, isBoundaryContinuous = false, isBoundaryOpen = true;
  if (loop.computeContinuityAndClosure(&isLoopContinuous, /*isOpen=*/nullptr) ||
      boundary.computeContinuityAndClosure(&isBoundaryContinuous, &isBoundaryOpen)) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Error return from computeContinuityAndClosure.");
  }
  bool const isSound = isLoopContinuous && isBoundaryContinuous && !isBoundaryOpen;
  return isSound ? ERR_SUCCESS : A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input");
}

// Where curves lie against a face on which they are projected.
class CurveClassifier {
 public:
  CurveClassifier(Geometry& geom, Face& face, XYZ const& dir) : m_geom(geom), m_face(face), m_dir(dir) {}

  Err classify(GCurve const* curve, CompareWithBoundaryResult& result) const {
    result = CWB_NOT_DETERMINED;
    Arr<Edge*> edges;
    if (m_face.projectCurveOnto(curve, m_dir, &m_geom, &edges, /*trimToFace=*/false, /*reversed=*/false,
                                /*histComputer=*/nullptr) ||
        edges.size() != 1 || !edges[0]) {
      return A_FAIL(ERR_FAILURE, 8, "Unable to project the curve onto the face.");
    }
    if (meetsBoundary(*edges[0])) {
      result = CWB_CROSSES;
      return ERR_SUCCESS;
    }
    return classifyMiddle(*edges[0], result);
  }

 private:
  bool meetsBoundary(Edge& edge) const {
    EdgeLoop loop(&m_face, /*isOpen=*/true);
    loop.append(&edge, /*updateEnvelopes=*/true);
    bool const meets = loop.intersectsOtherLoops(m_geom.getTessEpsCntrl(), EdgeIntersectionCheckOptions(),
                                                 /*face=*/nullptr, /*tag1=*/nullptr, /*tag2=*/nullptr);
    edge.removeFromLoop(&m_face, /*updateFaceEnvelope=*/false);
    return meets;
  }

  Err classifyMiddle(Edge const& edge, CompareWithBoundaryResult& result) const {
    XYZ middle;
    if (edge.evalxyz(0.5, middle, nullptr, nullptr)) return A_FAIL(ERR_FAILURE, 8, "Unable evaluate xyz on edge.");
    PntWithinState state = PNT_OUTSIDE;
    if (m_face.pntxyzWithinFace(middle, m_geom.getTessEpsCntrl(), &state)) {
      return A_FAIL(ERR_FAILURE, 8, "Unable to get PntWithinState.");
    }
    if (state == PNT_ON_BOUNDARY) A_WARN(8, "Unexpected point state - it should be either outside or inside.");
    result = state == PNT_INSIDE ? CWB_INSIDE : state == PNT_OUTSIDE ? CWB_OUTSIDE : CWB_CROSSES;
    return ERR_SUCCESS;
  }

  Geometry& m_geom;
  Face& m_face;
  XYZ const& m_dir;
};

// All curves must lie on the same side.
Err classifyLoop(CurveLoop const& loop, CurveClassifier const& classifier, CompareWithBoundaryResult& result) {
  for (Owner<GCurve> const& curve : loop.getCurves()) {
    if (!curve) return A_FAIL(ERR_FAILURE, 8, "Invalid curve");
    CompareWithBoundaryResult position;
    if (classifier.classify(curve.get(), position)) {
      return A_FAIL(ERR_FAILURE, 8, "Unable to check curve position.");
    }
    if (position != CWB_CROSSES && result != CWB_NOT_DETERMINED && position != result) {
      A_WARN(
          8,
          "Unexpected result - the loop is inside as well as outside without intersecting the boundary of the face.");
      position = CWB_CROSSES;
    }
    result = position;
    if (result == CWB_CROSSES) break;
  }
  return ERR_SUCCESS;
}

}

Err CurveLoopUtilities::computeCurveLoopPositionWithBoundaryCurveLoop_(CurveLoop const& loop, CurveLoop const& boundary,
                                                                       XYZ direction,
                                                                       CompareWithBoundaryResult* loopPosition) {
  if (loopPosition) *loopPosition = CWB_NOT_DETERMINED;
  if (Err const err = checkContinuity(loop, boundary)) return err;
  if (direction.unit()) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Error - direction vector is zero.");
  OwnerArr<CurveLoop> boundaries;
  boundaries.append(CurveLoop::createViaCopy(boundary));
  if (checkAndFlipCurveLoops(boundaries, direction, CheckAndFlipCurveLoopsOptions())) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "The other loop is not valid with respect to the direction.");
  }
  XYZ centroid;
  if (boundary.getCentroid(centroid)) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Unable to compute centroid.");

  Geometry scratch{TessEpsCntrl()};
  Face* const face = scratch.addFace(boundaries, Plane(direction, centroid), /*pNewFaceHist=*/nullptr);
  if (!face) return A_FAIL(ERR_FAILURE, 8, "Unable to create a temporary face");
  CompareWithBoundaryResult result = CWB_NOT_DETERMINED;
  if (Err const err = classifyLoop(loop, CurveClassifier(scratch, *face, direction), result)) return err;
  if (loopPosition) *loopPosition = result;
  return ERR_SUCCESS;
}

// Equality

bool CurveLoopUtilities::curveLoopsAreEqual_(CurveLoop const* curveLoop1, CurveLoop const* curveLoop2) {
  return areObjectsSame(*curveLoop1, *curveLoop2, CurveLoop::s_GetARunTimeClass(), DOUBLE_EPS);
}

bool CurveLoopUtilities::curveLoopArrsAreEqual_(OwnerArr<CurveLoop> const& loops1, OwnerArr<CurveLoop> const& loops2) {
  if (loops1.size() != loops2.size()) return false;
  for (int i = loops1.size() - 1; i >= 0; --i) {
    if (!loops1[i] || !loops2[i] ? loops1[i] != loops2[i] : !curveLoopsAreEqual_(loops1[i], loops2[i])) return false;
  }
  return true;
}

// Merging

Err CurveLoopUtilities::mergeCurveLoopsInPlace_(CurveLoop* from, CurveLoop* to, bool fromFirst) {
  if (!from || !to) return ERR_BAD_ARGUMENTS;
  if (from->numCurves() == 0) return ERR_SUCCESS;
  OwnerArr<GCurve> groups[2];
  from->relinquishCurves(groups[0]);
  if (fromFirst) to->relinquishCurves(groups[1]);
  for (OwnerArr<GCurve>& group : groups) {
    for (int i = 0; i < group.size(); ++i) {
      if (group[i]) {
        to->append(group.release(i));
      } else {
        A_WARN(5, "Invalid curve found in loop.");
      }
    }
  }
  to->updateOpenStatus(TessEpsCntrl());
  return ERR_SUCCESS;
}
