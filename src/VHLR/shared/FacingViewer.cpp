#include "VHLR/shared/FacingViewer.h"

#include "basalt/geometry/Periods.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"

int classifyFaceFacingViewer(Face const* face, double const toViewer[3], double const uv[2], double const uvDir[2]) {
  Surface const& surface = *face->getSurface();
  if (surface.isParallelToVec(toViewer)) return FACES_EDGE_ON;
  if (face->isPlanar()) {
    bool const isBack = face->isBackFacingPlane(toViewer, /*allowFlagged=*/false, /*wideFlags=*/true);
    return isBack ? FACES_AWAY : FACES_VIEWER;
  }
  double d1[2][3], d2[2][2][3];
  XYZ normal;
  surface.evaluate(uv, nullptr, d1, d2, normal);
  if (face->isNormalFlipped()) normal = -normal;
  double const towards = vecDot(normal, toViewer);
  if (towards < -DOUBLE_EPS) return FACES_AWAY;
  if (towards > DOUBLE_EPS) return FACES_VIEWER;

  // Edge-on here: how the surface bends away from its tangent plane decides for the points next to it.
  double const du = uvDir[0], dv = uvDir[1];
  double const bend = -(vecDot(normal, d2[0][0]) * du * du + 2 * vecDot(normal, d2[0][1]) * du * dv +
                        vecDot(normal, d2[1][1]) * dv * dv);
  double const along = vecDot(toViewer, d1[0]) * du + vecDot(toViewer, d1[1]) * dv;
  if (almostEqual(along * bend, 0)) return FACES_EDGE_ON;
  return along * bend > 0 ? FACES_VIEWER : FACES_AWAY;
}

static bool isPlaneSeenFromBehind(Face const& face, double const toViewer[3]) {
  if (!face.isPlanar()) return false;
  XYZ normal;
  face.evaluate(UV(0, 0), nullptr, nullptr, nullptr, normal);
  return vecDot(normal, toViewer) < -DOUBLE_EPS;
}

int countFacesNotFacingViewerAtEdgeParam(GEdge const* edge, Trf const& eyeTrf, Trf const& viewRotation, double t,
                                         bool isPerspective) {
  auto const* first = static_cast<Face const*>(edge->getFace(0));
  auto const* second = static_cast<Face const*>(edge->getFace(1));
  EdgePnt pnt, dir;
  if (!first || !second || edge->evalUV(t, &pnt, &dir)) return 1;

  XYZ toViewer(0, 0, 1);
  if (isPerspective) {
    first->evaluate(pnt[0], toViewer, nullptr, nullptr, nullptr);
    eyeTrf.transformPoint(toViewer);
    toViewer = -toViewer;
  }
  viewRotation.transformVector(toViewer);

  int count = 0;
  bool const isReversed = (edge->m_edgeFlags & EF_FLIPPED) != 0;
  for (Face const* face : {first, second}) {
    int const side = edge->getSide(face);  // a seam counts twice as side 0, and so is never a silhouette
    double const sign = (face->isNormalFlipped() != isReversed) == (side != 0) ? 1 : -1;
    double const inwards[2] = {-dir[side][1] * sign, dir[side][0] * sign};
    count += classifyFaceFacingViewer(face, toViewer, pnt[side], inwards) != FACES_VIEWER;
  }
  // Two-sided planes, as those of open shells, never turn away. They end where the shell folds back, though.
  bool const foldsBack =
      count == 0 && isPlaneSeenFromBehind(*first, toViewer) != isPlaneSeenFromBehind(*second, toViewer);
  return foldsBack ? 1 : count;
}

void putUvIntoSurfacePeriod(Face const* face, double uv[2]) {
  Envelope envelope;
  double middle[2];
  if (face->getEnvelope(&envelope) || envelope.getCenter(middle)) return;
  for (int c : {0, 1}) {
    double period = 0;
    if (face->isParamCyclic(c, &period)) uv[c] = putInRange(uv[c], middle[c], period);
  }
}
