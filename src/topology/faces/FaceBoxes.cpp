#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "faceops/queries/FaceComputeBBoxOLD.h"
#include "pictor/curves/Tolerances.h"
#include "pictor/nodes/GOutliner.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"
#include "topology/edges/Edge.h"
#include "topology/faces/EdgeBox.h"
#include "topology/faces/Face.h"
#include "topology/faces/FaceSwitches.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "Face";

// Boxes from edges

// A curved edge may stick out by the chordal tolerance between its points, but not out of a coordinate plane in which all
// of them lie.
Outline computeEdgeBox(Edge const* edge, TessEpsCntrl const& tols) {
  Outline box;
  auto addPnt = [&](int i) {
    XYZ pnt;
    if (edge->getEdgePntXyz(i, pnt)) return;
    box.addPoint(pnt);
  };
  int const numPnts = edge->numPnts();
  addPnt(0);
  addPnt(numPnts - 1);
  if (numPnts <= 2) return box;

  for (int i = 1; i < numPnts - 1; ++i) addPnt(i);
  double margins[3];
  for (int i = 0; i < 3; ++i) margins[i] = box.m_max[i] - box.m_min[i] < tols.getVertexEps() ? 0 : tols.getTessTol();
  box.addMargins(margins);
  return box;
}

Err Face::computeBBox(TessEpsCntrl const& tols, Outline* faceBox, crs::Map<Edge const*, Outline>* edgeBoxes,
                      crs::Map<EdgeLoop const*, Outline>* loopBoxes, bool keepMaps) const {
  if (faceBox) faceBox->makeEmpty();
  if (edgeBoxes && !keepMaps) edgeBoxes->clear();
  if (loopBoxes && !keepMaps) loopBoxes->clear();
  if (!faceBox && !edgeBoxes && !loopBoxes) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for Face::computeBBox.");
  if (useLooseFaceBBoxes())
    return Face_computeBBoxOLD(this, tols.getTessTol(), faceBox, edgeBoxes, loopBoxes, keepMaps);

  for (EdgeLoop const* loop = getFirstLoop(); loop; loop = loop->nextLoop()) {
    for (ConstEdgeLoopIter it(loop); !it.isDone(); it.increment()) {
      Outline ownBox;
      Outline& edgeBox = edgeBoxes ? (*edgeBoxes)[it.data()] : ownBox;
      if (edgeBox.isEmpty()) edgeBox = computeEdgeBox(it.data(), tols);
      if (faceBox) faceBox->add(edgeBox);
      if (loopBoxes) (*loopBoxes)[loop].add(edgeBox);
    }
  }
  if (faceBox) {
    GOutliner outliner;
    outliner.addGFaceInterior(*this);
    faceBox->add(outliner.getOutline());
  }
  return ERR_SUCCESS;
}

// Boxes of whole surface patches

namespace {

// From this radius on the box around a whole cylinder is too loose.
constexpr double MAX_CYLINDER_RADIUS = 4 - DOUBLE_EPS;

// Around the part of the surface within its envelope; for a cylinder around all of its turn. False: only facets can tell.
bool computePatchBox(Surface const* surface, Envelope const& env, Outline* box) {
  UV middle, size;
  if (env.getCenter(middle) || env.getDimensions(size)) return false;
  XYZ centre, reach;
  if (auto const* const plane = surfaceCast<Plane>(surface)) {
    plane->evaluate(middle, centre);
    XYZ const x = plane->getXDir(), y = plane->getYDir();
    for (int i = 0; i < 3; ++i) reach[i] = (std::fabs(x[i]) * size.u + std::fabs(y[i]) * size.v) / 2;
  } else if (auto const* const cylinder = surfaceCast<CylSurf>(surface)) {
    double const radius = cylinder->getRadius();
    if (radius > MAX_CYLINDER_RADIUS) return false;
    XYZ const axis = cylinder->getAxis();
    centre = cylinder->getCenter() + axis * middle.v;
    for (int i = 0; i < 3; ++i)
      reach[i] = std::fabs(axis[i]) * size.v / 2 + radius * guardedSqrt(1 - axis[i] * axis[i]);
  } else {
    return false;
  }
  reach = reach + XYZ(DOUBLE_EPS, DOUBLE_EPS, DOUBLE_EPS);
  *box = Outline(centre - reach, centre + reach);
  return true;
}

}

bool Face::getBoundingBoxDirectly(Outline* box) const {
  if (!isActive() || !m_pSurf) return false;
  Envelope env;
  Outline sum;
  if (m_pSurf->getEnvelope(&env) || !computePatchBox(getSurface(), env, &sum)) return false;
  if (box) *box = sum;
  for (GFaceRegionIter it(this); !it.isDone(); it.increment()) {
    GFace const* const region = it.current();
    Outline regionBox;
    if (!region || !region->isKindOf(Face::s_GetARunTimeClass()) ||
        !static_cast<Face const*>(region)->getBoundingBoxDirectly(&regionBox))
      return false;
    if (box) box->add(regionBox);
  }
  return true;
}

Err Face::getEnvelopeCorners(double (*corners)[2]) const {
  if (!corners) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for Face::getEnvelopeCorners.");
  Envelope env;
  Err const err = getEnvelope(&env);
  (void)env.getCorners(corners);  // the unset corners, after a failure
  return err;
}
