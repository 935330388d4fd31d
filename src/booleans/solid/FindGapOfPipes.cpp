// Two pipes of one radius whose axes were meant to meet, but miss by a trace. Their surfaces would touch in two points, and now
// all but do, so that some stages find one point there, and others two or none. The second operand follows the first by that
// trace.
#include <vector>

#include "basalt/Vectors.h"
#include "booleans/solid/BooleanController.h"
#include "booleans/solid/FindOutline.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/analytic/CylSurf.h"
#include "topology/faces/Face.h"

namespace {

struct Pipe {
  XYZ ends[2], axis;  // the ends lie on the axis
  double radius;
  Outline const* box;
};

std::vector<Pipe> findPipes(Arr<Face*> const& faces, crs::Map<Face const*, Outline> const& boxes) {
  std::vector<Pipe> pipes;
  for (Face const* face : faces) {
    CylSurf const* const surface = surfaceCast<CylSurf>(face->getSurface());
    Outline const* const box = surface ? findOutline(boxes, face) : nullptr;
    Envelope reach;
    if (!box || face->getEnvelope(&reach)) continue;
    XYZ const centre = surface->getCenter(), axis = surface->getAxis();
    pipes.push_back({{centre + axis * reach[0][1], centre + axis * reach[1][1]}, axis, surface->getRadius(), box});
  }
  return pipes;
}

XYZ findWayToAxis(XYZ const& pnt, Pipe const& pipe) {
  XYZ across;
  vecDecompose(pipe.ends[0] - pnt, pipe.axis, /*along=*/nullptr, across);
  return across;
}

// What takes the end of one pipe onto the axis of the other, or else the axes onto each other. Zero, if that is more than a trace.
XYZ findGap(Pipe const& first, Pipe const& second, double maxGap) {
  for (XYZ const& end : second.ends) {
    XYZ const way = findWayToAxis(end, first);
    if (way.length() <= maxGap) return way;
  }
  for (XYZ const& end : first.ends) {
    XYZ const way = findWayToAxis(end, second);
    if (way.length() <= maxGap) return -way;
  }
  XYZ across;
  vecCross(first.axis, second.axis, across);
  if (across.unit()) return XYZ();
  double const gap = vecDot(first.ends[0] - second.ends[0], across);
  return std::abs(gap) <= maxGap ? across * gap : XYZ();
}

}

bool BooleanController::findGapOfPipes(XYZ* way) const {
  constexpr double ROUNDING = 1e-12;  // a gap of 1e-10 spoils a Boolean no less than wider ones
  double const maxGap = getMaxTrace();
  std::vector<Pipe> const seconds = findPipes(m_geom1Faces, m_faceOutlines);
  if (seconds.empty()) return false;
  for (Pipe const& first : findPipes(m_geom0Faces, m_faceOutlines))
    for (Pipe const& second : seconds) {
      if (!almostEqual(first.radius, second.radius) || !first.box->intersects(*second.box, maxGap)) continue;
      *way = findGap(first, second, maxGap);
      if (way->length() > ROUNDING) return true;
    }
  return false;
}
