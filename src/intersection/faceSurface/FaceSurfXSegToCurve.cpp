#include "intersection/faceSurface/FaceSurfXSegToCurve.h"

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

// The evenly spread points of a trace are too far apart for tight bends, such as those beside an apex. There the run between
// them leaves the surfaces, until it gets more points.
Err followBends(Edge* edge) {
  constexpr int MAX_ROUNDS = 12;  // each halves the steps
  double const tol = TessEpsCntrl().getVertexEps() / 2;
  Surface const* const surfaces[2] = {edge->getFace(0)->getSurface(), edge->getFace(1)->getSurface()};
  Arr<EdgePnt> pnts, denser;
  edge->getEdgePnts(&pnts);
  for (int round = 0; round < MAX_ROUNDS; ++round) {
    int const last = pnts.size() - 1;
    denser.clear();
    for (int i = 0; i < last; ++i) {
      denser.append(pnts[i]);
      EdgePnt between, refined;
      XYZ places[2];
      if (edge->evalUV((i + 0.5) / last, &between)) return ERR_FAILURE;
      for (int side : {0, 1}) surfaces[side]->evaluate(between[side], places[side]);
      if (vecDist(places[0], places[1]) <= tol ||
          refineSurfIntPoint(surfaces[0], surfaces[1], between[0], between[1], refined[0], refined[1]))
        continue;
      for (int side : {0, 1}) continueUVFrom(between[side], *surfaces[side], refined[side]);
      denser.append(refined);
    }
    denser.append(pnts[last]);
    if (denser.size() == pnts.size()) break;
    pnts.swap(denser);
    edge->setEdgePnts(pnts, /*updateEnvelopes=*/false);
  }
  return ERR_SUCCESS;
}

Err makeCurveBetweenSurfaces(FaceSurfXSeg const& xSeg, Surface const& surface0, Surface const& surface1,
                             Owner<GCurve>& curve) {
  Owner<Face> const face0 = makeScratchFace(surface0), face1 = makeScratchFace(surface1);
  Edge edge(/*geom=*/nullptr, /*hist=*/nullptr, face0.get(), face1.get(), /*flip=*/false, xSeg.is3DArc());
  edge.setEdgePnts(xSeg.m_edgePnts, /*updateEnvelopes=*/false);
  if (!xSeg.is3DArc() && followBends(&edge)) return ERR_FAILURE;
  curve = convertToCurve(edge, xSeg, face0.get());
  return curve ? ERR_SUCCESS : A_FAIL(ERR_FAILURE, 5, "faceSurfXSegToCurve failed.");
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
