// Faces that aren't parallel to the direction cast the shadow of their boundary. Walls, which are, cast a curve: that is
// found from the wall as a whole, since its edges would only give pieces of it, many times over.
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/projection/CurveProjection.h"
#include "faceops/queries/FaceComponents.h"
#include "history/FaceHist.h"
#include "history/HistTypes.h"
#include "intersection/projection/SurfaceEnvelopeProjection.h"
#include "pictor/curves/analytic/GLine.h"
#include "solids/analysis/ExtrusionAnalysis.h"
#include "surfaces/SurfaceCast.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "ExtrusionAnalyzer";

Err ExtrusionAnalysis::findFaceShadowEdges(Face const* face) {
  if (!face->getOwnSurface() || !face->getOwnSurface()->isEnvelopeSet())
    return A_FAIL(ERR_BAD_ARGUMENTS, 5,
                  "Invalid input for findFaceShadowEdges_(): face's surface is null or has an unset envelope.");
  return isWall(face) ? addShadowOfWall(face) : addShadowOfBoundary(face);
}

Err ExtrusionAnalysis::addShadowOfBoundary(Face const* face) {
  for (ConstEdgeLoopIter it(face); !it.isDone(); it.increment()) {
    Edge const* const edge = it.data();
    // A wall casts the shadow of its edges itself, and an edge between two other faces counts once.
    Face const* const otherFace = edge->getOtherFace(face);
    if (otherFace && (isWall(otherFace) || face != edge->getFace(0))) continue;

    Owner<GCurve> const curve =
        edge->convertToCrv(/*faceForDir=*/nullptr, /*simpleCurvesOnly=*/false, /*tightFitTol=*/true,
                           /*orientAlongEdge=*/true, /*noLineOrArcFit=*/false);
    if (!curve) return A_FAIL(ERR_FAILURE, 5, "Cannot convert edge to curve.");
    EdgeHist const hist(CurveProjection, face->getTag(), edge->getTag(), ++m_shadowEdgeCounter);
    Edge* shadowEdge;
    Err const err = appendShadowOfCurve(*curve, m_direction, m_pShadowFace, m_oShadowGeometry.get(), hist, &shadowEdge);
    if (err == ERR_NOT_APPLICABLE) continue;
    if (err) return ERR_FAILURE;
    m_generatingFaces[shadowEdge] = face;
  }
  return ERR_SUCCESS;
}

Err ExtrusionAnalysis::addShadowOfWall(Face const* face) {
  OwnerArr<GCurve> curves;
  if (Err err = findWallCurves(face, &curves)) return err;
  for (int i = 0; i < curves.size(); ++i) {
    if (!curves[i] || !curves[i]->isBound()) return A_FAIL(ERR_FAILURE, 5, "Null or unbounded projection curve.");
    EdgeHist const hist(ShadowEdgeOfFaceComponent, face->getTag(), i, ++m_shadowEdgeCounter);
    Edge* shadowEdge;
    if (appendShadowOfCurve(*curves[i], m_direction, m_pShadowFace, m_oShadowGeometry.get(), hist, &shadowEdge))
      return ERR_FAILURE;
    m_generatingFaces[shadowEdge] = face;
  }
  return ERR_SUCCESS;
}

namespace {

// What the edges of a planar wall cover of the line in which it meets a plane across the direction.
class WallSegment {
 public:
  explicit WallSegment(GLine const& line) : m_line(line) {}

  Err add(Edge const* edge) {
    Owner<GCurve> const curve =
        edge->convertToCrv(/*faceForDir=*/nullptr, /*simpleCurvesOnly=*/false, /*tightFitTol=*/true,
                           /*orientAlongEdge=*/true, /*noLineOrArcFit=*/false);
    if (!curve) return A_FAIL(ERR_FAILURE, 5, "Cannot convert edge to curve.");
    double low, high;
    if (projectCurveOnLine(curve.get(), &m_line, &low, &high)) return ERR_FAILURE;
    m_low = std::min(m_low, low);
    m_high = std::max(m_high, high);
    return ERR_SUCCESS;
  }

  Err appendTo(OwnerArr<GCurve>* curves) const {
    if (!(m_high > m_low - DOUBLE_EPS)) return A_FAIL(ERR_FAILURE, 5, "Invalid line bounds.");
    Owner<GLine> segment = m_line.copy();
    segment->boundCurve(m_low, m_high);
    curves->append(std::move(segment));
    return ERR_SUCCESS;
  }

 private:
  GLine const& m_line;
  double m_low = UNSET_DOUBLE, m_high = -UNSET_DOUBLE;
};

}

// For walls whose parameters don't run along the direction, so that the corners of their envelope tell nothing.
static Err projectUnalignedPlanarFace(Face const* face, Plane const& wall, Plane const& orthoPlane,
                                      OwnerArr<GCurve>* curves) {
  XYZ along;
  vecCross(orthoPlane.getNorm(), wall.getNorm(), along);
  if (along.unit()) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Face is parallel to orthoPlane.");
  GLine const line(/*bounded=*/false, orthoPlane.projectPntToPlane(wall.getOrigin()), along);

  if (face->numLoops() == 1) {
    WallSegment segment(line);
    for (ConstEdgeLoopIter it(face); !it.isDone(); it.increment())
      if (segment.add(it.data())) return ERR_FAILURE;
    return segment.appendTo(curves);
  }
  Err err = ERR_SUCCESS;
  FaceComponents const components(face, &err);
  if (err) return A_FAIL(ERR_FAILURE, 5, "Cannot construct a FaceComponents object.");
  for (int i = 0; i < components.numComponents(); ++i) {
    WallSegment segment(line);
    ConstFaceCompEdgeIter it;
    if (it.init(&components, i)) return ERR_FAILURE;
    for (; !it.isDone(); it.increment())
      if (segment.add(it.m_pCurEdge)) return ERR_FAILURE;
    if (segment.appendTo(curves)) return ERR_FAILURE;
  }
  return ERR_SUCCESS;
}

// An envelope holds only the stored points of edges. Curved ones reach beyond these, and silhouettes end just there.
static void widenToEdge(Edge const& edge, int side, Envelope* envelope) {
  constexpr int NUM_STEPS = 60;
  int const last = edge.numPnts() - 1;
  if (last < 2) return;
  for (int const coord : {0, 1})
    for (int const sign : {1, -1}) {
      int farthest = 0;
      for (int i = 1; i <= last; ++i)
        if (sign * (edge.getPnt(i)[side][coord] - edge.getPnt(farthest)[side][coord]) > 0) farthest = i;
      double low = std::max(farthest - 1.0, 0.0) / last, high = std::min(farthest + 1.0, double(last)) / last;
      for (int step = 0; step < NUM_STEPS; ++step) {
        double const third = (high - low) / 3;
        EdgePnt pnts[2];
        (void)edge.evalUV(low + third, &pnts[0]);
        (void)edge.evalUV(high - third, &pnts[1]);
        bool const isFirstFarther = sign * (pnts[0][side][coord] - pnts[1][side][coord]) > 0;
        (isFirstFarther ? high : low) = isFirstFarther ? high - third : low + third;
        envelope->updateEnvelopeForPnt(pnts[isFirstFarther ? 0 : 1][side]);
      }
    }
}

// One curve, in a plane across the direction, for each piece of the wall.
Err ExtrusionAnalysis::findWallCurves(Face const* face, OwnerArr<GCurve>* curves) const {
  int const numLoops = face->numLoops();
  if (numLoops == 0) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Empty face.");
  Plane const orthoPlane(m_direction, m_plane.getOrigin());
  Plane const* const wall = surfaceCast<Plane>(face->getSurface());
  if (wall && !vecsAreParallel(wall->getXDir(), m_direction) && !vecsAreParallel(wall->getYDir(), m_direction)) {
    if (!projectUnalignedPlanarFace(face, *wall, orthoPlane, curves)) return ERR_SUCCESS;
    curves->clear();
  }

  // Faces that share a surface have envelopes of their own.
  Arr<Envelope> envelopes;
  if (numLoops == 1) {
    if (face->getOwnSurface()->getEnvelope(&envelopes.append({}))) return ERR_FAILURE;
    for (ConstEdgeLoopIter it(face); !it.isDone(); it.increment())
      widenToEdge(*it.data(), it.data()->getSide(face), &envelopes[0]);
  } else {
    FaceComponents const components(face);
    if (components.numComponents() == 0) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Face has no connected components.");
    for (int i = 0; i < components.numComponents(); ++i) {
      ConstFaceCompEdgeIter it;
      if (components.getEnvelopeForComponent(i, &envelopes.append({})) || it.init(&components, i)) return ERR_FAILURE;
      for (; !it.isDone(); it.increment()) widenToEdge(*it.m_pCurEdge, it.m_pCurEdge->getSide(face), &envelopes[i]);
    }
  }
  for (Envelope const& envelope : envelopes) {
    Owner<GCurve> curve;
    if (projectSurfEnvToCurve(face->getSurface(), &orthoPlane, &curve, &envelope)) return ERR_FAILURE;
    curves->append(std::move(curve));
  }
  return ERR_SUCCESS;
}
