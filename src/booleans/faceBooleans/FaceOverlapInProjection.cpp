#include "booleans/faceBooleans/FaceOverlapInProjection.h"

#include <algorithm>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/Tolerances.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeIntersectionCheckOptions.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "FaceOverlap";

Err addRectangleLoopToPlanarFace(Outline const& box, Geometry* geometry, Face* face) {
  if (box.isEmpty() || !geometry || !face || face->surfaceType() != SURF_TYPE_PLANE) return ERR_BAD_ARGUMENTS;
  XYZ pnt, normal;
  face->evaluate(UV(), pnt, nullptr, nullptr, normal);
  if (!almostEqual(std::fabs(normal.z), 1)) return ERR_BAD_ARGUMENTS;

  constexpr int UPWARDS[] = {0, 1, 2, 3}, DOWNWARDS[] = {4, 3, 2, 1};
  UV corners[4];
  for (int i = 0; i < 4; ++i) {
    if (face->projectPntToSurf(box.getCorner(normal.z < 0 ? DOWNWARDS[i] : UPWARDS[i]), corners[i]))
      return A_FAIL(ERR_FAILURE, 8, "Failed to project pnt to surf");
  }
  EdgeLoop* const loop = face->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false);
  for (int i = 0; i < 4; ++i) {
    auto* const edge = new Edge(geometry, /*hist=*/nullptr, face, nullptr, /*flip=*/false, /*is3DArc=*/false);
    loop->append(edge, /*updateEnvelopes=*/true);
    for (int const corner : {i, (i + 1) % 4}) {
      if (edge->addEdgePnt(/*side=*/0, corners[corner], /*updateEnvelopes=*/true, /*ignored=*/false,
                           /*startFresh=*/false))
        return ERR_FAILURE;
    }
  }
  face->updateEnvelope(/*updateLoops=*/true);
  return ERR_SUCCESS;
}

// The rectangle as a loop

static bool crossesLoopsOf(Face const* face, EdgeLoop const* rectangle) {
  EdgeIntersectionCheckOptions options;
  options.checkType = ICT_ALLOW_EDGE_TOUCHING;
  return !rectangle->isLoopOk(TessEpsCntrl(), options, /*checkOrientation=*/false, face);
}

// Whether the outline of the face passes within the box, as seen from above.
static bool hasOutlineWithin(Outline const& box, Face const* face, double tol) {
  auto const isWithin = [&](XYZ const& pnt) {
    return std::min({pnt.x - box.m_min[0], pnt.y - box.m_min[1], box.m_max[0] - pnt.x, box.m_max[1] - pnt.y}) > tol;
  };
  Arr<EdgeLoop const*> outer, inner;
  face->getOuterLoops(&outer, &inner);
  for (EdgeLoop const* loop : outer) {
    for (ConstEdgeLoopIter it(loop); !it.isDone(); it.increment()) {
      int const numSteps = 2 * it.data()->numPnts();
      for (int i = 1; i <= numSteps; ++i) {
        XYZ pnt;
        if (!it.data()->evalxyz(double(i) / numSteps, pnt, nullptr, nullptr) && isWithin(pnt)) return true;
      }
    }
  }
  return false;
}

static Err compareLoops(double const (*rectangle)[3], Face const* face, double tol, CompareSetResult* result) {
  Geometry scratch{TessEpsCntrl()};
  Face* const copy = face->copy(/*hist=*/nullptr, &scratch, /*copyEnvelope=*/false, /*geomTakesFace=*/true);
  if (!copy) return ERR_FAILURE;
  Outline box;
  for (int i : {0, 1}) box.addPoint(rectangle[i]);
  double const minExtent = 2 * scratch.getVertexTol();
  for (int i : {0, 1}) {
    if (box.m_max[i] - box.m_min[i] < minExtent) box.m_max[i] += minExtent;
  }
  if (addRectangleLoopToPlanarFace(box, &scratch, copy)) return ERR_FAILURE;

  *result = CSR_POINTS;
  if (crossesLoopsOf(face, copy->getFirstLoop())) {
    // Maybe it only touches them.
    for (int i : {0, 1}) {
      if (box.m_max[i] - box.m_min[i] <= 2 * tol + minExtent) return ERR_SUCCESS;
    }
    double const margins[] = {-tol, -tol, 0};
    box.addMargins(margins);
    copy->removeAllLoops();
    if (addRectangleLoopToPlanarFace(box, &scratch, copy)) return ERR_FAILURE;
    if (crossesLoopsOf(face, copy->getFirstLoop())) return ERR_SUCCESS;
  }
  if (!copy->getFirstLoop()->shouldBeCCW(face)) {
    // Around a round or notched face, all that was compared lies on the boundary.
    if (!hasOutlineWithin(box, face, std::max(tol, scratch.getVertexTol()))) *result = CSR_WHOLE_A;
    return ERR_SUCCESS;
  }
  for (EdgeLoop const* loop = face->getFirstLoop(); loop; loop = loop->nextLoop()) {
    // Within the rectangle an outline would become a hole, and a hole an outline.
    if (loop->shouldBeCCW(copy) != loop->shouldBeCCW(nullptr)) return ERR_SUCCESS;
  }
  *result = CSR_DISJOINT;
  return ERR_SUCCESS;
}

Err overlapsFaceInProjection(double const (*rectangle)[3], Face const* face, bool quick, double tol,
                             CompareSetResult* result, Envelope* rectangleEnvelope) {
  CompareSetResult unusedResult;
  Envelope unusedEnvelope;
  if (!result) result = &unusedResult;
  if (!rectangleEnvelope) rectangleEnvelope = &unusedEnvelope;
  *result = CSR_DISJOINT;
  rectangleEnvelope->unset();
  if (!rectangle || !face) return ERR_BAD_ARGUMENTS;

  Envelope faceEnvelope;
  if (face->getEnvelope(&faceEnvelope)) return A_FAIL(ERR_FAILURE, 8, "failed to get envelope.");
  for (int i : {0, 1, 2, 3}) {
    XYZ const corner(rectangle[i == 1 || i == 2][0], rectangle[i >= 2][1], 0);
    UV uv;
    if (face->projectPntToSurf(corner, uv)) return A_FAIL(ERR_FAILURE, 8, "Failed to project point to cut plane.");
    rectangleEnvelope->updateEnvelopeForPnt(uv);
  }
  if (!faceEnvelope.intersect(*rectangleEnvelope, tol)) return ERR_SUCCESS;
  if (!quick) {
    CompareSetResult found;
    if (Err const err = compareLoops(rectangle, face, tol, &found)) return err;
    *result = found;
    return ERR_SUCCESS;
  }
  bool const isInside =
      faceEnvelope.pntInside((*rectangleEnvelope)[0], tol) && faceEnvelope.pntInside((*rectangleEnvelope)[1], tol);
  *result = isInside ? CSR_WHOLE_A : CSR_POINTS;
  return ERR_SUCCESS;
}
