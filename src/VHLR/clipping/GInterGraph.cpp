/*
 * Joins loose segments into a graph of points and links and takes closed loops out of it. Callers
 * get points from findOrAddPoint, connect them with addLink, and call findLoops last. That drops
 * chains with a free end, sorts points and links, and has trace walk from link to link until it is
 * back at its start. A loop goes to addLoop before its links are removed, so the graph shrinks
 * until it has no links or addLoop answers false.
 */
#include "VHLR/clipping/GInterGraph.h"

#include <algorithm>

#include "basalt/Vectors.h"
#include "basalt/containers/Sort.h"
#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "GInterGraph";

namespace {

class GInterGraphQuadTreePoint : public GQuadTreePoint3D {
 public:
  explicit GInterGraphQuadTreePoint(GInterGraphPoint* pnt) : GQuadTreePoint3D(pnt->m_pnt), m_graphPnt(pnt) {}
  GInterGraphPoint* getGraphPoint() const { return m_graphPnt; }

 private:
  GInterGraphPoint* m_graphPnt;
};

// z, unless the points reach farther along another axis.
int findLongestAxis(OwnerArr<GInterGraphPoint> const& pnts) {
  Outline box;
  for (int i = 0; i < pnts.size(); ++i) box.addPoint(pnts[i]->m_pnt);
  int longest = 2;
  for (int const axis : {1, 0})
    if (box.m_max[axis] - box.m_min[axis] > box.m_max[longest] - box.m_min[longest]) longest = axis;
  return longest;
}

struct LinkAngle {
  double angle;
  GInterGraphLink* link;
};

}

GInterGraph::GInterGraph(double const (*box)[3], double const planePnt[3], double const planeNormal[3])
    : m_planePnt(planePnt),
      m_planeNormal(planeNormal),
      m_index(box, /*maxTreeDepth=*/10, /*maxAbsTreeDepth=*/12, /*maxCellElements=*/16, /*dim=*/3, DOUBLE_EPS,
              /*square=*/true, /*extensionSize=*/-1) {}

GInterGraphPoint* GInterGraph::findOrAddPoint(double const pnt[3]) {
  m_index.find(GQuadTreePoint3D(pnt), m_found);
  for (int i = m_found.size() - 1; i >= 0; --i) {
    auto const* const candidate = static_cast<GInterGraphQuadTreePoint const*>(m_found[i]);
    if (vecDist(candidate->getXYZ(), pnt) < DOUBLE_EPS) return candidate->getGraphPoint();
  }
  auto* const added = new GInterGraphPoint{pnt, {}};
  m_pnts.append(added);
  if (!m_index.append(new GInterGraphQuadTreePoint(added))) A_WARN(5, "Could not append point to quad-tree.");
  return added;
}

GInterGraphLink* GInterGraph::addLink(GInterGraphPoint* a, GInterGraphPoint* b) {
  A_REQUIRE(a && b, nullptr);
  // A link from b to a counts as the same segment. A third copy finds nothing to cancel and is
  // added again.
  for (int i = a->m_links.size() - 1; i >= 0; --i) {
    if (a->m_links[i]->getFarEnd(a) != b) continue;
    removeLink(a->m_links[i]);
    return nullptr;
  }
  auto* const link = new GInterGraphLink(a, b);
  m_links.append(link);
  a->m_links.append(link);
  b->m_links.append(link);
  return link;
}

void GInterGraph::removeLink(GInterGraphLink* link) {
  // m_links still owns the link, so pointers to it stay valid. Null ends make a second removal do
  // nothing.
  for (GInterGraphPoint*& end : link->m_ends) {
    if (!end) continue;
    int const place = end->m_links.find(link);
    if (place >= 0) end->m_links.remove(place);
    end = nullptr;
  }
}

void GInterGraph::removeChain(GInterGraphPoint* end) {
  // With links A-B and B-C and a triangle at C, a start at A removes both and stops at C, which
  // still has two.
  while (end->m_links.size() == 1) {
    GInterGraphLink* const link = end->m_links[0];
    end = link->getFarEnd(end);
    removeLink(link);
  }
}

void GInterGraph::removeOpenChains() {
  // One pass is enough, as removeChain goes on at a point it leaves with a single link.
  for (int i = m_pnts.size() - 1; i >= 0; --i) removeChain(m_pnts[i]);
}

void GInterGraph::findLoops() {
  if (m_pnts.empty()) return;
  removeOpenChains();
  sortPointsAndLinks();
  Arr<GInterGraphLink*> loop;
  for (int i = 0; i < m_pnts.size(); ++i) {
    // A point can lie on several loops. Each round removes at least the link it starts with, so
    // this ends.
    while (!m_pnts[i]->m_links.empty()) {
      loop.clear();
      bool const isClosed = trace(m_pnts[i], m_pnts[i]->m_links[0], loop);
      for (GInterGraphLink* link : loop) link->m_visited = false;
      bool const isLoop = isClosed && loop.size() >= 3;
      // MyInterGraph::addLoop reads the ends of the links and counts those at each point, so they
      // must still be attached.
      if (isLoop && !addLoop(loop)) return;
      for (GInterGraphLink* link : loop) removeLink(link);
      // A failed walk, once removed, can leave new free ends.
      if (!isLoop) removeOpenChains();
    }
  }
}

void GInterGraph::sortPointsAndLinks() {
  int const axis = findLongestAxis(m_pnts);
  stableInsertionSort(&m_pnts.slot(0), &m_pnts.slot(0) + m_pnts.size(),
                      [axis](auto const& a, auto const& b) { return a->m_pnt[axis] < b->m_pnt[axis]; });

  Arr<LinkAngle> angles;
  for (int i = 0; i < m_pnts.size(); ++i) {
    GInterGraphPoint& pnt = *m_pnts[i];
    angles.clear();
    for (GInterGraphLink* link : pnt.m_links) {
      double const angle = vecAngle(vecGetBasis(axis), link->getFarEnd(&pnt)->m_pnt - pnt.m_pnt, m_planeNormal);
      angles.append({angle > PI ? angle - TWO_PI : angle, link});
    }
    stableInsertionSort(angles.begin(), angles.end(),
                        [](LinkAngle const& a, LinkAngle const& b) { return a.angle > b.angle; });
    for (int k = 0; k < angles.size(); ++k) pnt.m_links[k] = angles[k].link;
    auto const isSame = [](LinkAngle const& a, LinkAngle const& b) { return a.angle - b.angle <= DOUBLE_EPS; };
    m_haveCommonSides |= std::adjacent_find(angles.begin(), angles.end(), isSame) != angles.end();
  }
}

// Where several loops touch, the one that turns most.
GInterGraphLink* GInterGraph::chooseNextLink(GInterGraphPoint const* pnt, GInterGraphLink const* link) const {
  Arr<GInterGraphLink*> const& links = pnt->m_links;
  if (links.size() == 2) return links[links[0] == link ? 1 : 0];
  XYZ const back = link->getFarEnd(pnt)->m_pnt - pnt->m_pnt;
  GInterGraphLink* next = nullptr;
  double greatest = 0;
  for (int i = links.size() - 1; i >= 0; --i) {
    if (links[i] == link) continue;
    double turning = vecAngle(back, links[i]->getFarEnd(pnt)->m_pnt - pnt->m_pnt, m_planeNormal);
    // A link on top of the one just walked may measure almost a full turn. As 0 it is the last
    // choice instead of the first.
    if (std::abs(turning - TWO_PI) <= DOUBLE_EPS) turning = 0;
    if (next && turning <= greatest) continue;
    next = links[i];
    greatest = turning;
  }
  return next;
}

bool GInterGraph::trace(GInterGraphPoint* pnt, GInterGraphLink* start, Arr<GInterGraphLink*>& loop) const {
  // The start counts as the link that arrives at pnt, so the walk leaves by another one. In a
  // triangle ABC with pnt A and start AB the loop becomes AB, AC, CB, and at B the choice is AB
  // again, which closes it.
  GInterGraphLink* link = start;
  do {
    if (link->m_visited) return false;
    loop.append(link);
    link->m_visited = true;
    link = chooseNextLink(pnt, link);
    if (!link) return false;
    pnt = link->getFarEnd(pnt);
  } while (link != start);
  return true;
}
