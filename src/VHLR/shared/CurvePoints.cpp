#include "VHLR/shared/CurvePoints.h"

#include "pictor/curves/CurveFunctions.h"
#include "pictor/curves/GPolyLine.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/nodes/brep/GFace.h"

double getDefaultTessTol() { return TessEpsCntrl().getTessTol(); }
double getDefaultVertexEps() { return TessEpsCntrl().getVertexEps(); }

void tessellateCurveToPoints(GCurve const& curve, Arr<double[3]>& pnts) {
  pnts.clear();
  (void)tessellateCurve(&curve, TessellationTols(getDefaultTessTol()), /*params=*/nullptr, &pnts);  // open end: none
}

void getEdgePointsXyz(GEdge const& edge, Arr<double[3]>& pnts) {
  // A curved face follows the edge, a plane only its chords.
  GFace const *first = edge.getFace(0), *second = edge.getFace(1);
  GFace const* preferred = second && !(first && second->isPlanar()) ? second : first;
  int const side = edge.getSide(preferred);
  pnts.clear();
  pnts.resize(edge.numPnts());
  for (int i = 0; i < pnts.size(); ++i) (void)edge.getEdgePntXyz(i, side, pnts[i]);  // a point without a face is zero
}

void getGLineEndPoints(GLine const& line, Arr<double[3]>& pnts) {
  pnts.clear();
  pnts.resize(2);
  line.getEnds(pnts[0], pnts[1]);
}

void getGPolyLinePoints(GPolyLine const& polyline, Arr<double[3]>& pnts) { pnts = polyline.getCoords(); }

GNode* makeTransformedCurveFromEdgePoints(GEdge const& edge, Trf const& trf) {
  Arr<double[3]> pnts;
  getEdgePointsXyz(edge, pnts);
  for (auto& pnt : pnts) trf.transformPoint(pnt);
  if (pnts.empty()) pnts.resize(1);
  Owner<GNode> curve;
  if (pnts.size() > 2) {
    Owner<GPolyLine> polyline(new GPolyLine);
    polyline->setCoord(pnts);
    curve = std::move(polyline);
  } else {
    curve.reset(new GLine(pnts.front(), pnts.back()));
  }
  curve->setGStyleId(edge.getGStyleId());
  return curve.release();
}
