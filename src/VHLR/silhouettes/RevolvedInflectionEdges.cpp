#include "VHLR/silhouettes/RevolvedInflectionEdges.h"

#include "VHLR/shared/FacingViewer.h"
#include "basalt/Vectors.h"
#include "basalt/geometry/LinesAndPlanes.h"
#include "intersection/faceSurface/IntersectFaceWithSurface.h"
#include "pictor/curves/GCurve.h"
#include "pictor/curves/Tolerances.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/revolved/SurfRev.h"
#include "topology/faces/Face.h"

namespace {

constexpr double SAMPLING_TOL = 1;
constexpr double MAX_OFFSET = 5;  // in vertex tolerances, of a section from its circle

// The normalised parameters where the second derivative of the profile turns back or vanishes.
void findInflections(GCurve const* profile, Arr<double>* params) {
  int numSamples = 0;
  if (profile->getNumTessPnts(TessellationTols(SAMPLING_TOL), &numSamples) || numSamples < 2) return;
  XYZ last;
  double lastParam = 0;
  for (int i = 0; i < numSamples; ++i) {
    double const t = double(i) / (numSamples - 1);
    XYZ pnt, D1, D2;
    profile->evaluate(/*normalized=*/true, t, pnt, D1, D2);
    double const turn = i > 0 ? vecDot(D2, last) : 0, length = D2.length();
    if (turn < -DOUBLE_EPS) {
      double const lastLength = last.length();
      params->append((lastLength * t + length * lastParam) / (lastLength + length));
    } else if (turn <= DOUBLE_EPS && length <= DOUBLE_EPS) {
      params->append(t);
    }
    last = D2;
    lastParam = t;
  }
}

// The plane may cut the surface at other places, too.
bool isOnCircle(Surface const* surface, FaceSurfXSeg const& section, double v, double vertexEps) {
  int const numPnts = section.m_edgePnts.size();
  if (numPnts < 2) return false;
  int const stride = std::max(1, numPnts / 5);
  for (int i = 0;; i = std::min(i + stride, numPnts - 1)) {
    double const* const uv = section.m_edgePnts[i][0];
    XYZ pnt;
    double D1[2][3];
    surface->evaluate(uv, pnt, D1);
    if (std::abs(uv[1] - v) * vecLength(D1[1]) > MAX_OFFSET * vertexEps) return false;
    if (i == numPnts - 1) return true;
  }
}

void addCircle(Arr<Edge*>& out, Face const* face, SurfRev const* surfRev, double middleU, double v) {
  TessEpsCntrl const tols;
  XYZ pnt, onAxis;
  surfRev->evaluate(UV(middleU, v), pnt);
  projectOnLine(pnt, surfRev->getCenter(), surfRev->getAxis(), onAxis);
  Plane const plane(surfRev->getAxis(), onAxis);
  Arr<FaceSurfXSeg> sections;
  (void)intersectFaceWithSurface(*face, plane, tols, &sections);
  for (int i = sections.size() - 1; i >= 0; --i) {
    if (!isOnCircle(surfRev, sections[i], v, tols.getVertexEps())) continue;
    // The edge only refers to the face, and no ring of it changes.
    Edge* const edge = new Edge(/*geom=*/nullptr, /*hist=*/nullptr, const_cast<Face*>(face), /*face1=*/nullptr,
                                /*flip=*/false, /*is3DArc=*/false);
    edge->setEdgePnts(sections[i].m_edgePnts, /*updateEnvelopes=*/false);
    edge->set3DArc(sections[i].is3DArc());
    out.append(edge);
  }
}

}

void collectRevolvedInflectionEdges(Arr<Edge*>& out, Face const* face, SurfRev const* surfRev, GCurve const* profile) {
  Envelope env;
  UV middle;
  if (face->getEnvelope(&env) || env.getCenter(middle)) return;
  Arr<double> params;
  findInflections(profile, &params);
  for (double t : params) addCircle(out, face, surfRev, middle.u, profile->rawParam(t));
}

void collectRevolvedEdgeNextToEye(Arr<Edge*>& out, Face const* face, SurfRev const* surfRev, XYZ const& eye) {
  UV nearest;
  bool isInside = false;
  if (face->projectPntToSurf(eye, nearest)) return;
  putUvIntoSurfacePeriod(face, nearest);
  if (!face->isPntWithinEnvelope(nearest, DOUBLE_EPS, &isInside) && isInside)
    addCircle(out, face, surfRev, nearest.u, nearest.v);
}
