#include "faceops/offsets/OffsetInterior.h"

#include <algorithm>

#include "basalt/Planar.h"
#include "basalt/Vectors.h"
#include "basalt/geometry/Periods.h"
#include "curves/crossings/IntersectCurves.h"
#include "faceops/offsets/DistributeOffsetLoops.h"
#include "faceops/offsets/OffsetBoundaryBySideFaceHelper.h"
#include "faceops/queries/PointInsideFace.h"
#include "intersection/projection/CurveLoopOnSurface.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"

OffsetInterior::OffsetInterior(OffsetBoundaryBySideFaceHelper const& offsetter, bool withHoles)
    : m_face(*offsetter.getFace()), m_withHoles(withHoles), m_isKnown(findBounds(offsetter) && findStretches()) {}

bool OffsetInterior::findBounds(OffsetBoundaryBySideFaceHelper const& offsetter) {
  int i = 0;
  for (EdgeLoop const* loop = m_face.getFirstLoop(); loop; loop = loop->nextLoop()) {
    if (loop->isOpen() || !loop->first()) continue;
    CurveLoop const* const offsetLoop = offsetter.getLastLoops()[i++];
    if (offsetLoop->numCurves() == 0) {
      // Nothing is left within the loop, unless it has no side faces.
      if (offsetter.getFaceOffset(*loop->first(), /*distance=*/nullptr, /*sideFace=*/nullptr)) return false;
      continue;
    }
    if (m_face.numLoops() == 1) return false;  // all on its inner side is left
    Arr<double[2]> polygon;
    bool isClosed = false;
    if (offsetLoop->isOpen() ||
        projectCurveLoopOntoSurface(m_face.getSurface(), offsetLoop, /*dir=*/nullptr, TessEpsCntrl(),
                                    /*projectedLoop=*/nullptr, PTT_KEEP_PROJECTED, &polygon, &isClosed) ||
        !isClosed)
      return false;
    Outline2d box;
    for (auto const& pnt : polygon) box.addPoint(pnt);
    bool const isHole = !loop->isCCW();
    if (!isHole || m_withHoles) m_bounds.push_back({offsetLoop, isHole, polygon, box});
  }
  return true;
}

bool OffsetInterior::contains(UV const& pnt, Bound const* inside) const {
  bool isInOutline = inside && !inside->m_isHole;
  for (Bound const& bound : m_bounds) {
    if (&bound == inside) continue;
    UV place = pnt;
    for (int d : {0, 1}) {
      double period;
      if (m_face.isParamCyclic(d, &period))
        place[d] = putInRange(pnt[d], (bound.m_box.m_min[d] + bound.m_box.m_max[d]) / 2, period);
    }
    if (!bound.m_box.contains(place) || !pntInsidePolygon(place, bound.m_polygon)) continue;
    if (bound.m_isHole) return false;
    isInOutline = true;
  }
  return isInOutline;
}

// Stretches beside the interior

using BoxedCurves = std::vector<std::pair<GCurve const*, Outline>>;

// Where the curve meets the others, with its ends.
static std::vector<double> findCrossings(GCurve const& curve, Outline const& box, BoxedCurves const& others) {
  std::vector<double> crossings = {0, 1};
  for (auto const& [other, otherBox] : others) {
    if (other == &curve || !box.intersects(otherBox, TessDefaults::VertexEps)) continue;
    Arr<double> params;
    (void)intersectCurves(&curve, other, /*withinBounds1=*/true, /*withinBounds2=*/true, /*normalized1=*/true,
                          /*normalized2=*/true, &params, /*params2=*/nullptr, /*points=*/nullptr);
    crossings.insert(crossings.end(), params.begin(), params.end());
  }
  std::sort(crossings.begin(), crossings.end());
  return crossings;
}

// False when they are all of the boundary, and no hole has been left out.
bool OffsetInterior::findStretches() {
  BoxedCurves curves;
  std::vector<Bound const*> boundsOfCurves;
  for (Bound const& bound : m_bounds) {
    for (Owner<GCurve> const& curve : bound.m_loop->getCurves()) {
      Outline box;
      if (!curve->getBoundingBoxDirectly(&box)) return false;
      curves.emplace_back(curve.get(), box);
      boundsOfCurves.push_back(&bound);
    }
  }
  bool isAnyOutside = false;
  for (size_t i = 0; i < curves.size(); ++i) {
    auto const& [curve, box] = curves[i];
    if (curve->isTooShort()) continue;
    std::vector<double> const ends = findCrossings(*curve, box, curves);
    for (size_t k = 1; k < ends.size(); ++k) {
      if (ends[k] - ends[k - 1] <= DOUBLE_EPS) continue;
      if (hasInteriorBeside(*boundsOfCurves[i], *curve, (ends[k - 1] + ends[k]) / 2))
        m_stretches.push_back({curve, box, ends[k - 1], ends[k]});
      else
        isAnyOutside = true;
    }
  }
  return isAnyOutside || m_stretches.empty() || !m_withHoles;
}

// Offset loops run about the surface's normal as the boundary of what lies inside them does.
bool OffsetInterior::hasInteriorBeside(Bound const& bound, GCurve const& curve, double t) const {
  Surface const& surface = *m_face.getSurface();
  UV uv;
  XYZ pnt, dir, normal, inwards;
  curve.evaluate(/*normalized=*/true, t, pnt, dir);
  if (surface.projectPntToSurf(pnt, uv)) return true;
  surface.evaluate(uv, nullptr, nullptr, nullptr, normal);
  vecCross(normal, dir, inwards);
  (void)vecUnit(inwards);
  return surface.projectPntToSurf(pnt + inwards * (4 * TessDefaults::VertexEps), uv) || contains(uv, &bound);
}

// Where a part lies

// Touching its boundary doesn't count.
bool OffsetInterior::runsThrough(Face const& part) const {
  OwnerArr<GCurve> curves;
  if (getFaceBoundaryCurves(&part, &curves)) return true;
  BoxedCurves boundary;
  Outline partBox;
  for (int i = 0; i < curves.size(); ++i) {
    Outline box;
    if (!curves[i]->getBoundingBoxDirectly(&box)) return true;
    partBox.add(box);
    boundary.emplace_back(curves[i], box);
  }
  for (Stretch const& stretch : m_stretches) {
    if (!stretch.m_box.intersects(partBox, TessDefaults::VertexEps)) continue;
    std::vector<double> ends = findCrossings(*stretch.m_curve, stretch.m_box, boundary);
    for (double& end : ends) end = std::clamp(end, stretch.m_start, stretch.m_end);
    for (size_t i = 1; i < ends.size(); ++i) {
      if (ends[i] - ends[i - 1] <= DOUBLE_EPS) continue;
      XYZ pnt;
      PntWithinState state;
      stretch.m_curve->evaluate(/*normalized=*/true, (ends[i - 1] + ends[i]) / 2, pnt);
      if (part.pntxyzWithinFace(pnt, TessEpsCntrl(), &state) || state == PNT_INSIDE) return true;
    }
  }
  return false;
}

OffsetInterior::Place OffsetInterior::findPlace(Face const& part) const {
  if (!m_isKnown) return UNKNOWN;
  if (isEmpty()) return BEYOND;
  if (!m_face.isPlanar()) return UNKNOWN;
  if (runsThrough(part)) return m_withHoles ? ACROSS : UNKNOWN;
  UV pnt;
  if (findAPointInsideFace(&part, pnt, TessEpsCntrl())) return UNKNOWN;
  if (!contains(pnt, /*inside=*/nullptr)) return BEYOND;
  return m_withHoles ? WITHIN : UNKNOWN;
}

bool OffsetInterior::isExceededBy(Face const& part) const {
  return m_face.isPlanar() && (runsThrough(part) || findPlace(part) == BEYOND);
}
