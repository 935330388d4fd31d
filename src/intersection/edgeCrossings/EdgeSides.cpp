#include "intersection/edgeCrossings/EdgeSides.h"

#include <cmath>

#include "basalt/Vectors.h"
#include "intersection/DifferentialGeometry.h"
#include "intersection/edgeCrossings/IntersectEdgeWithSurface.h"
#include "intersection/edgeCrossings/RefinedEdgePoints.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"

namespace {

class SideFinder {
 public:
  SideFinder(Edge const& edge, Surface const& surface, double tol, bool const (&usesVertex)[2])
      : m_edge(edge), m_surface(surface), m_tol(tol), m_usesVertex(usesVertex) {}

  EdgeSides find(TessEpsCntrl const& tols) {
    Arr<double> params;
    Arr<EdgePnt> pnts;
    m_sides.liesInSurface = intersectEdgeWithSurface(&m_edge, &m_surface, &tols, &params, &pnts, /*surfUVs=*/nullptr,
                                                     /*append=*/false, /*dropTouching=*/false) == CSR_WHOLE_A;
    if (m_sides.liesInSurface) return m_sides;
    m_sides.atStart = getSideOfVertex(0);
    m_sides.atEnd = getSideOfVertex(1);
    if (m_sides.atStart == 0) addContact(0, m_edge.m_first);
    for (int i = 0; i < params.size(); ++i)
      if (params[i] > 0 && params[i] < 1) addContact(params[i], pnts[i]);
    if (m_sides.atEnd == 0)
      addContact(1, m_edge.m_last);
    else if (!m_sides.contacts.empty())
      m_sides.contacts.back().after = m_sides.atEnd;
    if (m_sides.liesInSurface) m_sides.contacts.clear();
    return m_sides;
  }

 private:
  double getHeight(double param) const {
    XYZ pnt, foot, normal;
    UV uv;
    if (m_edge.evalxyz(param, pnt, nullptr, nullptr) || m_surface.projectPntToSurf(pnt, uv)) return UNSET_DOUBLE;
    m_surface.evaluate(uv, foot, nullptr, nullptr, normal);
    return vecDot(pnt - foot, normal);
  }

  Side getSideOfVertex(int end) const {
    double const height = getHeight(end);
    return std::abs(height) < m_tol ? 0 : height < 0 ? -1 : 1;
  }

  Side getSideBetween(double start, double end) const { return getHeight((start + end) / 2) < 0 ? -1 : 1; }

  void addContact(double param, EdgePnt const& pnt) {
    Arr<SurfaceContact>& contacts = m_sides.contacts;
    if (!contacts.empty() && isOnePlace(contacts.back().param, param)) return moveLastContact(param, pnt);
    Side const before = contacts.empty() ? m_sides.atStart : getSideBetween(contacts.back().param, param);
    if (!contacts.empty()) contacts.back().after = before;
    contacts.append({param, pnt, before, 0});
  }

  // To a vertex, or else between the two places.
  void moveLastContact(double param, EdgePnt const& pnt) {
    SurfaceContact& last = m_sides.contacts.back();
    if (last.param == 0) {
      m_sides.liesInSurface = param == 1;
    } else if (param == 1) {
      last.param = 1;
      last.pnt = pnt;
    } else {
      last.param = findTop(last.param, param);
      (void)evalRefinedEdgePoint(&m_edge, last.param, &last.pnt, /*refinementCurve=*/nullptr, /*refineParam=*/false);
    }
  }

  bool isOnePlace(double start, double end) const {
    XYZ startPnt, endPnt;
    (void)m_edge.evalxyz(start, startPnt, nullptr, nullptr);
    (void)m_edge.evalxyz(end, endPnt, nullptr, nullptr);
    double const dist = vecDist(startPnt, endPnt);
    if (start > 0 && end < 1)
      return dist < 2 * m_tol || (touchesFace(findTop(start, end)) && staysAtSurface(start, end));
    // Measured along the surface, as a section is that leads from there to another edge.
    double const height = getHeight(start > 0 ? 1 : 0);
    bool const isVertexEnough = (start == 0 && (end == 1 || standsForNext(0))) || (end == 1 && standsForNext(1));
    return dist * dist - height * height < m_tol * m_tol || (isVertexEnough && staysAtSurface(start, end));
  }

  // Where the edge turns back between two places.
  double findTop(double start, double end) const {
    double top = (start + end) / 2;
    XYZ pnt, normal;
    UV uv;
    if (m_edge.evalxyz(top, pnt, nullptr, nullptr) || m_surface.projectPntToSurf(pnt, uv)) return top;
    m_surface.evaluate(uv, nullptr, nullptr, nullptr, normal);
    (void)refineEdgeTanDirPoint(&m_edge, start, end, normal, &top);
    return top;
  }

  // Whether a face beside the edge touches the surface there. It would be cut into slivers.
  bool touchesFace(double param) const {
    XYZ pnt, normal;
    UV uv;
    EdgePnt edgePnt;
    if (m_edge.evalxyz(param, pnt, nullptr, nullptr) || m_surface.projectPntToSurf(pnt, uv) ||
        m_edge.evalUV(param, &edgePnt))
      return false;
    m_surface.evaluate(uv, nullptr, nullptr, nullptr, normal);
    for (int const side : {0, 1}) {
      Face const* const face = m_edge.getFace(side);
      XYZ faceNormal;
      if (face) face->evaluate(edgePnt[side], nullptr, nullptr, nullptr, faceNormal);
      if (face && vecsAreParallel(faceNormal, normal) && !isSaddlePoint(*face->getSurface(), edgePnt[side]))
        return true;
    }
    return false;
  }

  // Not a vertex that lies exactly on the surface: from there the edge leaves it, and comes back.
  bool standsForNext(int end) const {
    double const height = getHeight(end);
    return height < -DOUBLE_EPS || (height > DOUBLE_EPS && m_usesVertex[end]);
  }

  bool staysAtSurface(double start, double end) const {
    int const last = m_edge.numPnts() - 1;
    for (int i = static_cast<int>(start * last) + 1; i < end * last; ++i)
      if (std::abs(getHeight(static_cast<double>(i) / last)) >= m_tol) return false;
    return std::abs(getHeight((start + end) / 2)) < m_tol;
  }

  Edge const& m_edge;
  Surface const& m_surface;
  double m_tol;
  bool const (&m_usesVertex)[2];
  EdgeSides m_sides;
};

}

EdgeSides findEdgeSides(Edge const& edge, Surface const& surface, TessEpsCntrl const& tols, double tol,
                        bool const (&usesVertex)[2]) {
  return SideFinder(edge, surface, tol, usesVertex).find(tols);
}
