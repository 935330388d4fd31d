#include "VHLR/quadtree/faces/LoopPolygons.h"

#include "VHLR/quadtree/faces/PointClassification.h"
#include "basalt/planar/Polygons.h"
#include "pictor/nodes/brep/GEdgeLoop.h"

static std::vector<Segment2d> getSides(GEdgeLoop const& loop) {
  std::vector<Segment2d> sides;
  for (GEdgeLoopPntIter it(loop); !it.isDone(); it.increment()) {
    UV const corner(it.getUV());
    if (!sides.empty()) sides.back().end = corner;
    sides.push_back({corner, corner});
  }
  if (!sides.empty()) sides.back().end = sides.front().start;
  return sides;
}

PntWithinState LoopPolygons::classifyPoint(GEdgeLoop const* loop, double const uv[2]) {
  Envelope const* const envelope = loop->getEnvelope();
  bool const isNear = !loop->m_isOpen && envelope && envelope->pntInside(uv, DOUBLE_EPS);
  if (!isNear) return classifyPointInLoop(loop, uv, DOUBLE_EPS);
  auto found = m_polygons.find(loop);
  if (found == m_polygons.end()) found = m_polygons.emplace(loop, getSides(*loop)).first;
  return found->second.classifyPoint(UV(uv));
}

LoopPolygons::Polygon::Polygon(std::vector<Segment2d> sides) : m_sides(std::move(sides)), m_tree(m_sides, DOUBLE_EPS) {
  for (Segment2d const& side : m_sides) m_minU = std::min(m_minU, side.start.u);
}

PntWithinState LoopPolygons::Polygon::classifyPoint(UV const& pnt) const {
  bool isOn = false, isInside = false;
  m_tree.search({pnt, pnt},
                [&](int i) { isOn = isOn || pntOnSegment2d(pnt, m_sides[i].start, m_sides[i].end, DOUBLE_EPS); });
  if (isOn) return PNT_ON_BOUNDARY;
  m_tree.search({UV(std::min(m_minU, pnt.u), pnt.v), pnt}, [&](int i) {
    UV const &p = m_sides[i].start, &q = m_sides[i].end;
    if ((p.v >= pnt.v) == (q.v < pnt.v) && (pnt.v - p.v) * (p.u - q.u) / (p.v - q.v) + p.u < pnt.u)
      isInside = !isInside;
  });
  return isInside ? PNT_INSIDE : PNT_OUTSIDE;
}
