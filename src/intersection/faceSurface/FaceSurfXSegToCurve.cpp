#include "intersection/faceSurface/FaceSurfXSegToCurve.h"

#include <algorithm>
#include <utility>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/SurfaceRefinement.h"
#include "intersection/faceSurface/FaceSurfXSeg.h"
#include "intersection/projection/UVContinuation.h"
#include "pictor/curves/Tolerances.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "FaceInt";

namespace {

Owner<Face> makeScratchFace(Surface const& surface) {
  return Owner<Face>(new Face(/*hist=*/nullptr, surface.copy(/*copyEnvelope=*/false).release(), /*geom=*/nullptr,
                              /*normalFlipped=*/false));
}

Owner<GCurve> convertToCurve(Edge& edge, FaceSurfXSeg const& xSeg, Face const* faceForDir) {
  edge.set3DArc(xSeg.is3DArc());  // new points have cleared it
  return edge.convertToCrv(faceForDir, /*simpleCurvesOnly=*/false, /*tightFitTol=*/true, /*orientAlongEdge=*/false,
                           /*noLineOrArcFit=*/false);
}

Err makeCurveOnOneSurface(FaceSurfXSeg const& xSeg, Surface const& surface, int side, Owner<GCurve>& curve) {
  Owner<Face> const face = makeScratchFace(surface);
  Edge edge(/*geom=*/nullptr, /*hist=*/nullptr, face.get(), /*face1=*/nullptr, /*flip=*/false, xSeg.is3DArc());
  for (EdgePnt const& pnt : xSeg.m_edgePnts)
    if (edge.addEdgePnt(0, pnt[side], /*updateEnvelopes=*/false, /*ignored=*/false, /*startFresh=*/false))
      return ERR_FAILURE;
  curve = convertToCurve(edge, xSeg, /*faceForDir=*/nullptr);
  return ERR_SUCCESS;
}

// The place of the intersection half-way along a step of the edge. False where the run between its ends is close enough, or
// none is found.
bool findPntBetween(Edge const& edge, double t, EdgePnt const& start, EdgePnt const& end, EdgePnt* found) {
  double const tol = TessEpsCntrl().getVertexEps() / 2;
  Surface const* const surfaces[2] = {edge.getFace(0)->getSurface(), edge.getFace(1)->getSurface()};
  EdgePnt between;
  XYZ places[2], ends[2], pnt;
  if (edge.evalUV(t, &between)) return false;
  for (int side : {0, 1}) surfaces[side]->evaluate(between[side], places[side]);
  if (vecDist(places[0], places[1]) <= tol ||
      refineSurfIntPoint(surfaces[0], surfaces[1], between[0], between[1], (*found)[0], (*found)[1])) {
    return false;
  }
  for (int side : {0, 1}) continueUVFrom(between[side], *surfaces[side], (*found)[side]);

  // The refinement may have led to another branch, beyond the step.
  surfaces[0]->evaluate(start[0], ends[0]);
  surfaces[0]->evaluate(end[0], ends[1]);
  surfaces[0]->evaluate((*found)[0], pnt);
  auto const getWayOver = [&](XYZ const& place) { return vecDist(ends[0], place) + vecDist(place, ends[1]); };
  return vecDist(ends[0], pnt) <= std::max(getWayOver(places[0]), getWayOver(places[1]));
}

// The evenly spread points of a trace are too far apart for tight bends, such as those beside an apex. There the run between
// them leaves the surfaces, until it gets more points.
void followBends(Edge* edge) {
  constexpr int MAX_ROUNDS = 12;  // each halves the steps
  Arr<EdgePnt> pnts, denser;
  edge->getEdgePnts(&pnts);
  for (int round = 0; round < MAX_ROUNDS; ++round) {
    int const last = pnts.size() - 1;
    denser.clear();
    for (int i = 0; i < last; ++i) {
      denser.append(pnts[i]);
      EdgePnt found;
      if (findPntBetween(*edge, (i + 0.5) / last, pnts[i], pnts[i + 1], &found)) denser.append(found);
    }
    denser.append(pnts[last]);
    if (denser.size() == pnts.size()) break;
    pnts.swap(denser);
    edge->setEdgePnts(pnts, /*updateEnvelopes=*/false);
  }
}

bool runsThroughPnts(GCurve const& curve, Edge const& edge) {
  double const tol = TessEpsCntrl().getVertexEps();
  for (int i = 0; i < edge.numPnts(); ++i) {
    XYZ pnt;
    double dist = 0;
    edge.getFace(0)->evaluate(edge.getPnt(i)[0], pnt);
    if (curve.projectPoint(pnt, nullptr, nullptr, /*normalized=*/false, &dist) || dist > tol) return false;
  }
  return true;
}

Err makeCurveBetweenSurfaces(FaceSurfXSeg const& xSeg, Surface const& surface0, Surface const& surface1,
                             Owner<GCurve>& curve) {
  Owner<Face> const face0 = makeScratchFace(surface0), face1 = makeScratchFace(surface1);
  Edge edge(/*geom=*/nullptr, /*hist=*/nullptr, face0.get(), face1.get(), /*flip=*/false, xSeg.is3DArc());
  edge.setEdgePnts(xSeg.m_edgePnts, /*updateEnvelopes=*/false);
  curve = convertToCurve(edge, xSeg, face0.get());
  if (!curve) return A_FAIL(ERR_FAILURE, 5, "faceSurfXSegToCurve failed.");
  if (xSeg.is3DArc()) return ERR_SUCCESS;

  // Only a curve that misses the intersection is replaced: callers have stored the others.
  followBends(&edge);
  if (edge.numPnts() == xSeg.m_edgePnts.size() || runsThroughPnts(*curve, edge)) return ERR_SUCCESS;
  if (Owner<GCurve> closer = convertToCurve(edge, xSeg, face0.get())) curve = std::move(closer);
  return ERR_SUCCESS;
}

}

Err faceSurfXSegToCurve(FaceSurfXSeg const& xSeg, Face const* face, Surface const* surface, Owner<GCurve>& curve,
                        int mode) {
  curve.reset();
  Surface const* const faceSurface = face ? face->getSurface() : nullptr;
  if (!faceSurface || !surface) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to faceSurfXSegToCurve");
  Arr<EdgePnt> const& pnts = xSeg.m_edgePnts;
  if (pnts.size() < 2) return A_FAIL(ERR_FAILURE, 5, "Less than two intersection points");

  if (pnts.size() == 2) {
    XYZ ends[2];
    for (int i = 0; i < 2; ++i) {
      if (mode == 0) {
        face->evaluate(pnts[i][0], ends[i]);
      } else {
        surface->evaluate(pnts[i][1], ends[i]);
      }
    }
    curve.reset(new GLine(ends));
    return ERR_SUCCESS;
  }
  if (mode == 0) return makeCurveOnOneSurface(xSeg, *faceSurface, 0, curve);
  if (mode == 1) return makeCurveOnOneSurface(xSeg, *surface, 1, curve);
  return makeCurveBetweenSurfaces(xSeg, *faceSurface, *surface, curve);
}
