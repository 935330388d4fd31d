#include "intersection/surfaceSurface/QuickMatchSegmentEndsOld.h"

#include <cmath>
#include <numeric>

#include "basalt/Vectors.h"
#include "basalt/containers/Sort.h"
#include "intersection/faceSurface/FaceSurfXSeg.h"
#include "intersection/surfaceSurface/IntersectSurfacesBetweenPoints.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"

Surface const* getQuickMatchSurfaceOLD(Surface const& faceSurface, Surface const& surface) {
  bool const isFacePlanar = faceSurface.surfaceType() == SURF_TYPE_PLANE;
  bool const isOtherPlanar = surface.surfaceType() == SURF_TYPE_PLANE;
  if (isFacePlanar && isOtherPlanar) return &faceSurface;
  if (!isFacePlanar && !isOtherPlanar) return nullptr;

  auto const* const plane = surfaceCast<Plane>(isFacePlanar ? &faceSurface : &surface);
  auto const* const cylinder = surfaceCast<CylSurf>(isFacePlanar ? &surface : &faceSurface);
  if (!plane || !cylinder) return nullptr;
  XYZ const norm = plane->getNorm(), axis = cylinder->getAxis();
  if (std::abs(vecDot(axis, norm)) <= DOUBLE_EPS) return plane;
  return vecsAreParallel(axis, norm) ? cylinder : nullptr;
}

namespace {

// Crossings in rows across the lines, each row ordered along them.
class CrossingRows {
 public:
  CrossingRows(Arr<BoundaryCrossing> const& crossings, int side, double tol)
      : m_crossings(crossings), m_tol(tol), m_keys(crossings.size()), m_order(crossings.size()) {
    UV along;
    (void)vecUnit2d(crossings[0].m_along.m_dir[side], along);
    UV const across(-along.v, along.u);
    for (int i = 0; i < crossings.size(); ++i) {
      double const* const uv = crossings[i].m_along.m_pnt[side];
      m_keys[i] = {vecDot2d(uv, along), vecDot2d(uv, across)};
    }
    std::iota(m_order.begin(), m_order.end(), 0);
    stableInsertionSort(m_order.begin(), m_order.end(), [&](int a, int b) {
      Key const &x = m_keys[a], &y = m_keys[b];
      return std::abs(x.across - y.across) > m_tol ? x.across < y.across : x.along < y.along;
    });
  }

  // Of two crossings at one place one is enough; where the curve only touches the boundary, both go.
  void removeRepeatedCrossings(Surface const& faceSurface) {
    XYZ previous = evaluate(faceSurface, 0);
    for (int k = 1; k < m_order.size();) {
      XYZ const pnt = evaluate(faceSurface, k);
      if (vecDist(pnt, previous) > m_tol) {
        previous = pnt;
        ++k;
      } else if (isEntering(m_order[k]) == isEntering(m_order[k - 1])) {
        m_order.remove(k);
      } else {
        m_order.removeRange(k - 1, 2);
        if (k - 1 < m_order.size()) previous = evaluate(faceSurface, k - 1);
      }
    }
  }

  // Forward rows start where the curve enters the face, backward ones where it leaves. The sense may change from row to row.
  void match(Arr<int>* matches) const {
    int const n = m_order.size();
    bool forward = true;
    double row = m_keys[0].across;
    for (int previous = n - 1, current = 0; current < n;) {
      int const p = m_order[previous], q = m_order[current];
      bool isMatch = false;
      if (isEntering(p) != isEntering(q)) {
        isMatch = isEntering(p) == forward;
        if (!isMatch && almostEqual(m_keys[p].across, m_keys[q].across) && !almostEqual(m_keys[p].across, row)) {
          row = m_keys[p].across;
          forward = !forward;
          isMatch = true;
        }
      }
      if (isMatch) {
        matches->append(isEntering(p) ? p : q);
        matches->append(isEntering(p) ? q : p);
      }
      previous = isMatch ? current + 1 : current;
      current = previous + 1;
    }
  }

 private:
  struct Key {
    double along, across;
  };

  bool isEntering(int i) const { return m_crossings[i].m_isEntering; }
  XYZ evaluate(Surface const& faceSurface, int k) const {
    XYZ pnt;
    faceSurface.evaluate(m_crossings[m_order[k]].m_along.m_pnt[0], pnt);
    return pnt;
  }

  Arr<BoundaryCrossing> const& m_crossings;
  double const m_tol;
  Arr<Key> m_keys;   // of every crossing
  Arr<int> m_order;  // of those that are left
};

}

Err quickMatchSegmentEndsOLD(Face const& face, Surface const& surface, Arr<BoundaryCrossing> const& crossings,
                             double tol, Arr<int>* matches) {
  matches->clear();
  Surface const& faceSurface = *face.getSurface();
  Surface const* const sortSurface = getQuickMatchSurfaceOLD(faceSurface, surface);
  if (!sortSurface) return ERR_NOT_APPLICABLE;
  CrossingRows rows(crossings, sortSurface == &faceSurface ? 0 : 1, tol);
  rows.removeRepeatedCrossings(faceSurface);
  rows.match(matches);
  return ERR_SUCCESS;
}

void buildMatchedSegmentsOLD(Face const& face, Surface const& surface, TessEpsCntrl const& tols,
                             Arr<int> const& matches, Arr<BoundaryCrossing> const& crossings, bool bothPlanes,
                             Arr<FaceSurfXSeg>* xSegs) {
  xSegs->clear();
  for (int i = 0; i + 1 < matches.size(); i += 2) {
    FaceSurfXSeg xSeg;
    EdgePnt ends[2];
    for (int end = 0; end < 2; ++end) {
      BoundaryCrossing const& crossing = crossings[matches[i + end]];
      PntOnEdge const& pnt = crossing.m_pntOnEdge;
      xSeg.m_pntsOnEdge[end] = pnt;
      ends[end] = EdgePnt(pnt.m_edgePnt[getSideOfFace(pnt.m_pEdge, &face)], crossing.m_along.m_pnt[1]);
    }
    if (bothPlanes) {
      xSeg.m_edgePnts.append(ends[0]);
      xSeg.m_edgePnts.append(ends[1]);
    } else if (intersectSurfacesBetweenPoints(face.getSurface(), &surface, ends[0],
                                              crossings[matches[i]].m_along.m_dir.m_uv, ends[1], tols, &xSeg.m_edgePnts,
                                              &xSeg.m_is3DArc) ||
               xSeg.m_edgePnts.empty()) {
      continue;
    }
    xSegs->append(std::move(xSeg));
  }
}
