// Where a plane cuts a bicubic spline surface in closed curves that come to no boundary, as round a hilltop. Nobody who
// looks at the boundary finds these, so the surface names two points of each.
#include <algorithm>
#include <cmath>

#include "basalt/Solvers.h"
#include "basalt/Vectors.h"
#include "pictor/curves/Tolerances.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/hermite/HermiteSurf.h"

// A closed section surrounds a region that lies on the other side of the plane than what is around it. Regions are sought on a
// grid, within the surface's bounds and where the plane may come to the surface.
class HermiteSurf::ClosedSectionSearch : BracketedRoot {
 public:
  ClosedSectionSearch(HermiteSurf const& surface, Plane const& plane)
      : m_surface(surface), m_normal(plane.getNorm()), m_origin(plane.getOrigin()) {}

  // Two points of each section.
  Arr<UV> run() {
    if (!findBounds()) return {};
    findSides();
    Envelope const spans = findCutSpans();
    if (!spans.isSet()) return {};
    for (int dir : {0, 1}) makeLines(dir, static_cast<int>(spans[0][dir]), static_cast<int>(spans[1][dir]));
    computeHeights();
    findRegions();
    for (int k = 0; k < m_regions.size(); ++k)
      if (m_regions[k].parent == k) visitRegion(m_regions[k]);
    for (int j = 1; j < m_numLines[1] - 1; ++j)
      for (int i = 1; i < m_numLines[0] - 1; ++i)
        if (isNearestToPlane(j * m_numLines[0] + i)) visitHiddenTop(i, j);
    return m_pnts;
  }

 private:
  struct Line {
    double param;
    int span;
  };
  // Points on one side that hang together. The section around them passes before the first and behind the last one.
  struct Region {
    int parent;  // an earlier region that this one is part of, else itself
    int first, last;
    double depth;  // how far it leads away from the plane
    bool isClosed;
  };

  double getHeight(XYZ const& pnt) const { return vecDot(pnt - m_origin, m_normal); }
  double getHeight(UV const& uv) const {
    XYZ pnt;
    m_surface.evaluate(uv, pnt);
    return getHeight(pnt);
  }

  // --- Where to look

  // As far as both the envelope and the nodes reach. On a closed surface the envelope may lead into the next period.
  bool findBounds() {
    for (int dir : {0, 1}) {
      m_params[dir] = m_surface.getParamArr(dir);
      if (m_surface.isEnvelopeSet() && m_surface.isPeriodic(dir)) addNextPeriod(dir);
      m_bounds[0][dir] = m_params[dir].front();
      m_bounds[1][dir] = m_params[dir].back();
      if (m_surface.isEnvelopeSet()) {
        m_bounds[0][dir] = std::max(m_bounds[0][dir], m_surface.m_Envelope[0][dir]);
        m_bounds[1][dir] = std::min(m_bounds[1][dir], m_surface.m_Envelope[1][dir]);
      }
      if (!(m_bounds[1][dir] - m_bounds[0][dir] > DOUBLE_EPS)) return false;
    }
    return true;
  }

  // The first period is the one in which the envelope begins.
  void addNextPeriod(int dir) {
    Arr<double>& params = m_params[dir];
    double const start = params.front(), period = params.back() - start;
    double const shift = std::floor((m_surface.m_Envelope[0][dir] - start) / period) * period;
    for (double& param : params) param += shift;
    for (int i = 1, n = params.size(); i < n; ++i) params.append(params[i] + period);
  }

  // 1 or -1 for a node about which all control points lie above the plane, or below: they are up to a third of a span away.
  void findSides() {
    double reach[2] = {0, 0};
    for (int dir : {0, 1}) {
      Arr<double> const& params = m_params[dir];
      for (int i = 1; i < params.size(); ++i) reach[dir] = std::max(reach[dir], (params[i] - params[i - 1]) / 3);
    }
    m_sides.reserve(m_surface.m_NodeArray.size());
    for (SplineSrfNode const& node : m_surface.m_NodeArray) {
      double const height = getHeight(XYZ(node.m_iPoint));
      double const most = std::abs(vecDot(node.m_iTangent[0], m_normal)) * reach[0] +
                          std::abs(vecDot(node.m_iTangent[1], m_normal)) * reach[1] +
                          std::abs(vecDot(node.m_iMixedDer, m_normal)) * reach[0] * reach[1];
      m_sides.append(height > most ? 1 : height < -most ? -1 : 0);
    }
  }

  // 0: the plane may cut the patch.
  int getSide(int spanU, int spanV) const {
    int const numU = m_surface.getNumNodes(0), numV = m_surface.getNumNodes(1);
    auto const getSideOfNode = [&](int i, int j) { return m_sides[j % numV * numU + i % numU]; };
    return (getSideOfNode(spanU, spanV) + getSideOfNode(spanU + 1, spanV) + getSideOfNode(spanU, spanV + 1) +
            getSideOfNode(spanU + 1, spanV + 1)) /
           4;
  }

  // A box around the patches that the plane may cut, by the numbers of their spans.
  Envelope findCutSpans() const {
    int first[2], end[2];
    for (int dir : {0, 1}) {
      Arr<double> const& params = m_params[dir];
      first[dir] =
          static_cast<int>(std::upper_bound(params.begin(), params.end(), m_bounds[0][dir]) - params.begin()) - 1;
      end[dir] = static_cast<int>(std::lower_bound(params.begin(), params.end(), m_bounds[1][dir]) - params.begin());
    }
    Envelope cut;
    for (int j = first[1]; j < end[1]; ++j)
      for (int i = first[0]; i < end[0]; ++i)
        if (getSide(i, j) == 0) cut.updateEnvelopeForPnt(UV(i, j));
    return cut;
  }

  // --- The grid

  // Through the nodes, and between them.
  void makeLines(int dir, int firstSpan, int lastSpan) {
    constexpr int NUM_LINES = 32, MIN_STEPS = 2, MAX_STEPS = 8;  // steps in each span
    Arr<double> const& params = m_params[dir];
    int const numSteps = std::clamp(NUM_LINES / (lastSpan - firstSpan + 1), MIN_STEPS, MAX_STEPS);
    for (int span = firstSpan; span <= lastSpan; ++span) {
      double const start = std::max(m_bounds[0][dir], params[span]), end = std::min(m_bounds[1][dir], params[span + 1]);
      for (int k = span == firstSpan ? 0 : 1; k <= numSteps; ++k)
        m_lines[dir].append({std::lerp(start, end, static_cast<double>(k) / numSteps), span});
    }
    m_numLines[dir] = m_lines[dir].size();
  }

  // A patch that the plane doesn't cut counts as far away.
  void computeHeights() {
    m_heights.reserve(m_numLines[0] * m_numLines[1]);
    for (Line const& v : m_lines[1])
      for (Line const& u : m_lines[0]) {
        int const side = getSide(u.span, v.span);
        m_heights.append(side != 0 ? side * UNSET_DOUBLE : getHeight(UV(u.param, v.param)));
      }
  }

  UV getUV(int pnt) const { return {m_lines[0][pnt % m_numLines[0]].param, m_lines[1][pnt / m_numLines[0]].param}; }

  // --- Regions

  // Row by row: a point belongs to the region of its neighbours on the same side.
  void findRegions() {
    Arr<int> regions(m_heights.size());
    for (int pnt = 0; pnt < m_heights.size(); ++pnt) {
      int const i = pnt % m_numLines[0], j = pnt / m_numLines[0];
      auto const isJoined = [&](int other) { return (m_heights[other] > 0) == (m_heights[pnt] > 0); };
      bool const isJoinedU = i > 0 && isJoined(pnt - 1), isJoinedV = j > 0 && isJoined(pnt - m_numLines[0]);
      if (isJoinedU && isJoinedV) unite(regions[pnt - 1], regions[pnt - m_numLines[0]]);
      regions[pnt] = isJoinedU ? regions[pnt - 1] : isJoinedV ? regions[pnt - m_numLines[0]] : m_regions.size();
      if (!isJoinedU && !isJoinedV) m_regions.append({m_regions.size(), pnt, pnt, 0, true});
      Region& region = m_regions[regions[pnt]];
      region.last = pnt;
      region.depth = std::max(region.depth, std::abs(m_heights[pnt]));
      if (i == 0 || j == 0 || i == m_numLines[0] - 1 || j == m_numLines[1] - 1) region.isClosed = false;
    }
    for (int k = m_regions.size() - 1; k >= 0; --k) {
      Region const& part = m_regions[k];
      Region& region = m_regions[part.parent];
      region.last = std::max(region.last, part.last);
      region.depth = std::max(region.depth, part.depth);
      region.isClosed = region.isClosed && part.isClosed;
    }
  }

  void unite(int a, int b) {
    while (m_regions[a].parent != a) a = m_regions[a].parent;
    while (m_regions[b].parent != b) b = m_regions[b].parent;
    m_regions[std::max(a, b)].parent = std::min(a, b);
  }

  void visitRegion(Region const& region) {
    // Where the surface lies in the plane, rounding makes regions.
    if (region.isClosed && region.depth > TessEpsCntrl().getVertexEps())
      addPnts(getUV(region.first), getUV(region.first - m_numLines[0]).v, getUV(region.last),
              getUV(region.last + m_numLines[0]).v);
  }

  // Along v, from two points inside to places outside.
  void addPnts(UV first, double before, UV last, double behind) {
    m_u = first.u;
    if (solve(first.v, before, &first.v)) return;
    m_u = last.u;
    if (solve(last.v, behind, &last.v)) return;
    m_pnts.append(first);
    m_pnts.append(last);
  }

  Err f(double v, double* height) override {
    *height = getHeight(UV(m_u, v));
    return ERR_SUCCESS;
  }

  // --- Tops between the lines

  // Nearer than all neighbours, which lie on the same side.
  bool isNearestToPlane(int pnt) const {
    double const side = m_heights[pnt] > 0 ? 1 : -1;
    for (int const way : {1, m_numLines[0] - 1, m_numLines[0], m_numLines[0] + 1})
      if (side * m_heights[pnt - way] <= side * m_heights[pnt] || side * m_heights[pnt + way] < side * m_heights[pnt])
        return false;
    return true;
  }

  // By Newton's method, which stays between the neighbouring lines.
  void visitHiddenTop(int i, int j) {
    constexpr int NUM_STEPS = 3;
    Envelope const around(getUV((j - 1) * m_numLines[0] + i - 1), getUV((j + 1) * m_numLines[0] + i + 1));
    UV top = getUV(j * m_numLines[0] + i);
    for (int k = 0; k < NUM_STEPS; ++k) {
      double D1[2][3], D2[2][2][3];
      m_surface.evaluate(top, nullptr, D1, D2);
      double const slopeU = vecDot(D1[0], m_normal), slopeV = vecDot(D1[1], m_normal);
      double const bendU = vecDot(D2[0][0], m_normal), twist = vecDot(D2[0][1], m_normal);
      double const bendV = vecDot(D2[1][1], m_normal), det = bendU * bendV - twist * twist;
      if (!(det > 0)) return;  // no top, or a ridge
      top = top - UV(slopeU * bendV - slopeV * twist, slopeV * bendU - slopeU * twist) * (1 / det);
      if (!around.pntInside(top, 0)) return;
    }
    double const height = getHeight(top);
    if ((height > 0) != (m_heights[j * m_numLines[0] + i] > 0) && std::abs(height) > TessEpsCntrl().getVertexEps())
      addPnts(top, around[0][1], top, around[1][1]);
  }

  HermiteSurf const& m_surface;
  XYZ m_normal, m_origin;
  Arr<double> m_params[2];  // of the nodes' lines, and of those in the next period
  double m_bounds[2][2];
  Arr<int> m_sides;  // of the nodes
  Arr<Line> m_lines[2];
  int m_numLines[2] = {0, 0};
  Arr<double> m_heights;  // over the plane, u fastest
  Arr<Region> m_regions;
  Arr<UV> m_pnts;
  double m_u = 0;  // of the line on which a section is sought
};

bool HermiteSurf::addInnerVerticesForCutting(Plane const* plane, Arr<double[2]>& uvs, Arr<double[2]>& dirs) const {
  if (!plane || !m_constructedOK || checkNodeGrid()) return false;
  XYZ const normal = plane->getNorm();
  for (UV const& pnt : ClosedSectionSearch(*this, *plane).run()) {
    double surfaceNormal[3], dir[3], uvDir[2];
    evaluate(pnt, nullptr, nullptr, nullptr, surfaceNormal);
    if (vecCrossUnit(normal, surfaceNormal, dir) || projectVec(pnt, dir, uvDir)) return false;
    uvs.append(pnt);
    dirs.append(uvDir);
  }
  return !uvs.empty();
}
