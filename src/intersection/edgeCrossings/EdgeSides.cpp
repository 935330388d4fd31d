#include "intersection/edgeCrossings/EdgeSides.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "intersection/DifferentialGeometry.h"
#include "intersection/edgeCrossings/IntersectEdgeWithSurface.h"
#include "intersection/edgeCrossings/RefinedEdgePoints.h"
#include "intersection/surfaceSurface/SurfaceGap.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"

namespace {

class SideFinder {
 public:
  SideFinder(Edge const& edge, Surface const& surface, double tol, bool const (&usesVertex)[2], bool keepsBelow)
      : m_edge(edge),
        m_surface(surface),
        m_gauge(surface),
        m_tol(tol),
        m_usesVertex(usesVertex),
        m_keepsBelow(keepsBelow) {}

  EdgeSides find(TessEpsCntrl const& tols) {
    Arr<double> params;
    Arr<EdgePnt> pnts;
    CompareSetResult const result = intersectEdgeWithSurface(
        &m_edge, &m_surface, &tols, &params, &pnts, /*surfUVs=*/nullptr, /*append=*/false, /*dropTouching=*/false);
    m_sides.hasFailed = result == CSR_FAILURE;
    m_sides.liesInSurface = result == CSR_WHOLE_A;
    if (m_sides.liesInSurface) return m_sides;
    m_sides.atStart = getSideAt(0);
    m_sides.atEnd = getSideAt(1);
    // Not where only one side is kept: the sections may still have to pass through such an edge.
    if (!m_keepsBelow && m_sides.atStart == 0 && m_sides.atEnd == 0 && staysAtSurface(0, 1)) {
      m_sides.liesInSurface = true;
      return m_sides;
    }
    Arr<SurfaceContact>& contacts = m_sides.contacts;
    int hitsAtEnds[2] = {-1, params.size()};
    for (int i = 0; i < params.size(); ++i) {
      if (params[i] > 0 && params[i] < 1) contacts.append({params[i], pnts[i], 0, 0, i});
      if (params[i] <= DOUBLE_EPS) hitsAtEnds[0] = i;
      if (params[i] >= 1 - DOUBLE_EPS) hitsAtEnds[1] = i;
    }
    if (m_sides.atStart == 0) contacts.append({0, m_edge.m_first, 0, 0, hitsAtEnds[0]});
    if (m_sides.atEnd == 0) contacts.append({1, m_edge.m_last, 0, 0, hitsAtEnds[1]});
    if (contacts.empty()) return m_sides;
    std::sort(contacts.begin(), contacts.end(), [](auto const& a, auto const& b) { return a.param < b.param; });
    contacts.front().before = m_sides.atStart;
    for (int i = 1; i < contacts.size(); ++i)
      contacts[i].before = contacts[i - 1].after = getSideBetween(contacts[i - 1].param, contacts[i].param);
    contacts.back().after = m_sides.atEnd;
    joinContacts();
    return m_sides;
  }

 private:
  double getHeight(double param) const {
    XYZ pnt;
    SurfaceGap::Gap gap;
    return m_edge.evalxyz(param, pnt, nullptr, nullptr) || m_gauge.measure(pnt, &gap) ? UNSET_DOUBLE : gap.size;
  }

  SurfaceSide getSideAt(double param) const {
    double const height = getHeight(param);
    return std::abs(height) < m_tol ? 0 : height < 0 ? -1 : 1;
  }

  // Halfway the edge may touch the surface, where rounding would choose the side.
  SurfaceSide getSideBetween(double start, double end) const {
    double const middle = (start + end) / 2;
    for (double const param : {middle, (start + middle) / 2})
      if (SurfaceSide const side = getSideAt(param)) return side;
    return getHeight(middle) < 0 ? -1 : 1;
  }

  // A vertex takes in one place at most: with a second one it would swallow all that lies between the two.
  void joinContacts() {
    Arr<SurfaceContact>& contacts = m_sides.contacts;
    for (int i = 0; i + 1 < contacts.size();) {
      double const param = contacts[i].param, next = contacts[i + 1].param;
      if (param > 0 && next < 1 && areOnePlace(param, next))
        joinWithNext(i);
      else
        ++i;
    }
    if (contacts.size() > 1 && contacts[0].param == 0 && contacts[1].param < 1 && standsFor(0, contacts[1].param))
      joinWithNext(0);
    int const last = contacts.size() - 1;
    if (last > 0 && contacts[last].param == 1 && contacts[last - 1].param > 0 &&
        standsFor(1, contacts[last - 1].param)) {
      joinWithNext(last - 1);
    }
  }

  // In a vertex, or else between the two places.
  void joinWithNext(int i) {
    Arr<SurfaceContact>& contacts = m_sides.contacts;
    SurfaceContact const next = contacts[i + 1];
    SurfaceContact& joined = contacts[i];
    if (next.param == 1) {
      joined.param = 1;
      joined.pnt = next.pnt;
    } else if (joined.param > 0) {
      joined.param = (joined.param + next.param) / 2;
      (void)evalRefinedEdgePoint(&m_edge, joined.param, &joined.pnt, /*refinementCurve=*/nullptr,
                                 /*refineParam=*/false);
    }
    joined.after = next.after;
    contacts.remove(i + 1);
  }

  bool areOnePlace(double param, double next) const {
    return measureDistance(param, next) < 2 * m_tol || (staysAtSurface(param, next) && isTooThinToCut(param, next));
  }

  // Whether the vertex stands for the place next to it as well.
  bool standsFor(int end, double param) const {
    // Measured along the surface, as a section is that leads from there to another edge.
    double const dist = measureDistance(end, param), height = getHeight(end);
    if (dist * dist - height * height < m_tol * m_tol) return true;
    if (!staysAtSurface(std::min<double>(end, param), std::max<double>(end, param))) return false;
    if (!m_keepsBelow || height > DOUBLE_EPS) return m_usesVertex[end];
    // An edge that leaves the surface only by rounding would get a piece too short to keep.
    return height < -DOUBLE_EPS || std::abs(getHeight((end + param) / 2)) < DOUBLE_EPS;
  }

  double measureDistance(double start, double end) const {
    XYZ startPnt, endPnt;
    (void)m_edge.evalxyz(start, startPnt, nullptr, nullptr);
    (void)m_edge.evalxyz(end, endPnt, nullptr, nullptr);
    return vecDist(startPnt, endPnt);
  }

  // Whether the section would be a sliver, as it is of a face that touches the surface. The face on the other side may need the
  // crossings nevertheless, unless the edge is so flat between them that the sliver can't be followed.
  bool isTooThinToCut(double start, double end) const {
    constexpr double LEAST_RISE = 2.5e-4;  // of the distance between them
    double const middle = (start + end) / 2;
    XYZ pnt, surfNormal;
    UV uv;
    EdgePnt edgePnt;
    if (m_edge.evalxyz(middle, pnt, nullptr, nullptr) || m_surface.projectPntToSurf(pnt, uv) ||
        m_edge.evalUV(middle, &edgePnt)) {
      return false;
    }
    m_surface.evaluate(uv, nullptr, nullptr, nullptr, surfNormal);
    int numTouching = 0;
    for (int const side : {0, 1}) {
      Face const* const face = m_edge.getFace(side);
      XYZ normal;
      if (face) face->evaluate(edgePnt[side], nullptr, nullptr, nullptr, normal);
      numTouching += face && vecsAreParallel(normal, surfNormal) && !isSaddlePoint(*face->getSurface(), edgePnt[side]);
    }
    return numTouching == 2 ||
           (numTouching == 1 && std::abs(getHeight(middle)) < LEAST_RISE * measureDistance(start, end));
  }

  bool staysAtSurface(double start, double end) const {
    int const last = m_edge.numPnts() - 1;
    for (int i = static_cast<int>(start * last) + 1; i < end * last; ++i)
      if (std::abs(getHeight(static_cast<double>(i) / last)) >= m_tol) return false;
    return std::abs(getHeight((start + end) / 2)) < m_tol;
  }

  Edge const& m_edge;
  Surface const& m_surface;
  SurfaceGap m_gauge;
  double m_tol;
  bool const (&m_usesVertex)[2];
  bool m_keepsBelow;
  EdgeSides m_sides;
};

}

EdgeSides findEdgeSides(Edge const& edge, Surface const& surface, TessEpsCntrl const& tols, double tol,
                        bool const (&usesVertex)[2], bool keepsBelow) {
  return SideFinder(edge, surface, tol, usesVertex, keepsBelow).find(tols);
}
