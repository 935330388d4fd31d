#include "VHLR/quadtree/faces/RelinkWire.h"

#include <algorithm>

#include "VHLR/quadtree/GQuadTreeLine.h"
#include "VHLR/quadtree/GQuadTreeRectangle.h"
#include "VHLR/quadtree/ViewTree.h"
#include "VHLR/quadtree/lines/NearPlane.h"
#include "VHLR/shared/PerspectiveDivide.h"
#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "VHLR\\VHLRwrap";

void RelinkVertex::removeLink(RelinkLink const* link) {
  for (int i = m_links.size() - 1; i >= 0; --i) {
    if (m_links[i] != link) continue;
    m_links[i] = m_links.back();
    m_links.resize(m_links.size() - 1);
    return;
  }
}

RelinkLink::RelinkLink(RelinkVertex* from, RelinkVertex* to, RelinkSequence* forward, RelinkSequence* backward)
    : m_forward(forward), m_backward(backward), m_from(from), m_to(to) {
  A_REQUIRE(forward || backward);
}

void RelinkLink::kill() {
  m_from->removeLink(this);
  m_to->removeLink(this);
  m_forward = m_backward = nullptr;
}

RelinkWire::RelinkWire(Geometry* geom, Face* face) : m_geom(geom), m_face(face) {}
RelinkWire::~RelinkWire() = default;
RelinkWireParametric::~RelinkWireParametric() = default;

// Building

RelinkVertex* RelinkWire::addWireVertex(XYZ const& pnt) {
  m_vertices.append(new RelinkVertex(pnt));
  return m_vertices[m_vertices.size() - 1];
}

RelinkLink* RelinkWire::addLink(RelinkVertex* from, RelinkVertex* to, RelinkSequence* forward,
                                RelinkSequence* backward) {
  RelinkLink* const link = new RelinkLink(from, to, forward, backward);
  m_links.append(link);
  from->m_links.append(link);
  to->m_links.append(link);
  return link;
}

void RelinkWire::addPointChainToWire(Arr<double[3]> const& pnts, RelinkSequence* forward, RelinkSequence* backward) {
  if (pnts.size() < 2) return A_WARN(8, "Empty edge.");
  RelinkVertex* before = addWireVertex(pnts[0]);
  for (int i = 1; i < pnts.size(); ++i) {
    RelinkVertex* const vertex = addWireVertex(pnts[i]);
    addLink(before, vertex, forward, backward);
    before = vertex;
  }
}

void RelinkWire::addClippedPointChainToWire(AuxDataVHLR const& view, Arr<double[3]> const& viewPnts,
                                            RelinkSequence* forward, RelinkSequence* backward) {
  if (viewPnts.size() < 2) return A_WARN(8, "Empty edge.");
  for (int i = 1; i < viewPnts.size(); ++i) {
    XYZ start(viewPnts[i - 1]), end(viewPnts[i]);
    if (!clipSegmentToNearPlane(view, start, end)) continue;
    perspectiveDivide(start);
    perspectiveDivide(end);
    RelinkVertex* const from = addWireVertex(start);  // neighbours are merged later
    addLink(from, addWireVertex(end), forward, backward);
  }
}

// Cleaning

bool RelinkWire::mergeCloseVertices(Outline const& box, double tol) {
  bool anyIsFar = false;
  Owner<GQuadTree> const tree = makeViewTree(box, /*maxAbsTreeDepth=*/12, /*maxCellElements=*/32, tol);
  GFastArray found;
  for (int i = m_vertices.size() - 1; i >= 0; --i) {
    RelinkVertex* const vertex = m_vertices[i];
    if (vertex->m_links.empty()) continue;
    tree->find(GQuadTreePoint(vertex->m_pnt), found);
    RelinkVertex* nearest = nullptr;
    double nearestDist = 0;
    for (int k = found.size() - 1; k >= 0; --k) {
      RelinkVertex* const other = static_cast<RelinkTreeVertex*>(found[k])->m_vertex;
      double const dist = vecDist2d(vertex->m_pnt, other->m_pnt);
      if (nearest && !(dist < nearestDist)) continue;
      nearest = other;
      nearestDist = dist;
    }
    if (nearest && nearestDist <= tol) {
      vertex->m_mergeTarget = nearest->m_mergeTarget ? nearest->m_mergeTarget : nearest;
      bool const isFar = vecDist2d(vertex->m_pnt, vertex->m_mergeTarget->m_pnt) > tol;
      anyIsFar |= isFar;
      // Those that went far take no others along: fine curves would shrink to a point. One at a place is enough: where many
      // lines meet all but in a point, each would be held against countless others.
      if (isFar || nearestDist <= std::max(tol / 10, DOUBLE_EPS)) continue;
    }
    if (!tree->append(new RelinkTreeVertex(vertex))) A_WARN(8, "Could not append vertex to the quad-tree.");
  }

  for (int i = m_links.size() - 1; i >= 0; --i) {
    RelinkLink* const link = m_links[i];
    if (link->isDead()) continue;
    for (RelinkVertex** const end : {&link->m_from, &link->m_to}) {
      RelinkVertex* const target = (*end)->m_mergeTarget;
      if (!target) continue;
      (*end)->removeLink(link);
      *end = target;
      target->m_links.append(link);
    }
    if (link->m_from == link->m_to) link->kill();
  }
  for (int i = 0; i < m_vertices.size(); ++i) m_vertices[i]->m_mergeTarget = nullptr;
  return anyIsFar;
}

void RelinkWire::appendLinksToQuadTree(GQuadTree& tree) const {
  for (int i = m_links.size() - 1; i >= 0; --i) {
    RelinkLink* const link = m_links[i];
    if (link->isDead()) continue;
    auto* const line =
        new GQuadTreeLine(nullptr, link->m_from->m_pnt, link->m_to->m_pnt, link, /*pos=*/1, /*posMax=*/2);
    if (!tree.append(line)) A_WARN(8, "Could not append the edge to the quad-tree,");
  }
}

static bool isOfOldBoundary(RelinkLink const& link) {
  A_REQUIRE(!link.isDead(), true);
  return link.getSequence()->getKind() == RelinkSequence::KIND_EDGE;
}

void RelinkWire::splitLinksAtCrossings(Outline const& box, double tol) {
  Owner<GQuadTree> const tree = makeViewTree(box, /*maxAbsTreeDepth=*/12, /*maxCellElements=*/16, tol);
  appendLinksToQuadTree(*tree);

  struct SplitLink {
    RelinkLink* m_link;
    Arr<double> m_params;
  };
  std::vector<SplitLink> splitLinks;
  GFastArray found;
  for (int i = m_links.size() - 1; i >= 0; --i) {
    RelinkLink* const link = m_links[i];
    if (link->isDead()) continue;
    GQuadTreeLine const query(nullptr, link->m_from->m_pnt, link->m_to->m_pnt, link, /*pos=*/1, /*posMax=*/2);
    tree->find(query, found);
    bool const isBoundary = isOfOldBoundary(*link);
    Arr<double> params;
    for (int k = 0; k < found.size(); ++k) {
      auto const& line = *static_cast<GQuadTreeLine const*>(found[k]);
      auto const* const other = static_cast<RelinkLink const*>(line.getObject());
      if (other != link && !(isBoundary && isOfOldBoundary(*other))) (void)query.findIntersections(line, params, tol);
    }
    if (!params.empty()) splitLinks.push_back({link, std::move(params)});
  }

  for (SplitLink& split : splitLinks) {
    std::sort(split.m_params.begin(), split.m_params.end());
    split.m_params.append(1);
    splitLinkAtParams(*split.m_link, split.m_params);
    split.m_link->kill();
  }
}

// Of links in a quad-tree. False: none of the old boundary comes nearer than the reach.
static bool findNearestOnBoundary(GFastArray const& found, XYZ const& pnt, double reach, XYZ* nearest) {
  double nearestDist = reach;
  for (int i = 0; i < found.size(); ++i) {
    auto const& link = *static_cast<RelinkLink const*>(static_cast<GQuadTreeLine const*>(found[i])->getObject());
    if (!isOfOldBoundary(link)) continue;
    XYZ const start = link.m_from->m_pnt, span = link.m_to->m_pnt - start;
    double const t = vecDot2d(pnt - start, span) / vecDot2d(span, span);
    XYZ const place = start + span * std::clamp(t, 0.0, 1.0);
    double const dist = vecDist2d(place, pnt);
    if (!(dist < nearestDist)) continue;
    nearestDist = dist;
    *nearest = place;
  }
  return nearestDist < reach;
}

bool RelinkWire::moveLooseEndsToBoundary(Outline const& box, double reach) {
  Arr<RelinkVertex*> looseEnds;
  for (int i = 0; i < m_vertices.size(); ++i) {
    Arr<RelinkLink*> const& links = m_vertices[i]->m_links;
    if (links.size() == 1 && !isOfOldBoundary(*links[0])) looseEnds.append(m_vertices[i]);
  }
  if (looseEnds.empty()) return false;
  Owner<GQuadTree> const tree = makeViewTree(box, /*maxAbsTreeDepth=*/12, /*maxCellElements=*/16, /*eps=*/0);
  appendLinksToQuadTree(*tree);
  XYZ const margin(reach, reach, 0);
  GFastArray found;
  bool hasMoved = false;
  for (RelinkVertex* end : looseEnds) {
    XYZ const pnt = end->m_pnt;
    tree->find(GQuadTreeRectangle(pnt - margin, pnt + margin, /*object=*/nullptr), found);
    if (findNearestOnBoundary(found, pnt, reach, &end->m_pnt)) hasMoved = true;
  }
  return hasMoved;
}

void RelinkWire::splitLinkAtParams(RelinkLink const& link, Arr<double> const& params) {
  XYZ const start = link.m_from->m_pnt, span = link.m_to->m_pnt - start;
  RelinkVertex* from = addWireVertex(start);
  double before = 0;
  for (double const t : params) {
    if (!(t - before > DOUBLE_EPS)) continue;
    RelinkVertex* const to = addWireVertex(start + span * t);
    addLink(from, to, link.m_forward, link.m_backward);
    from = to;
    before = t;
  }
}

// Two sides of the boundary that run against each other, as where a narrow part of the face has shrunk to a line. A seam
// does so too, but is one edge.
static bool areFolded(RelinkLink const& a, RelinkLink const& b) {
  return a.isOneWay() && b.isOneWay() && (a.m_from == b.m_from) != (!a.m_forward == !b.m_forward) &&
         !a.getSequence()->hasSameSource(*b.getSequence());
}

// The sides that run one way less those that run the other.
static int countSurplus(Arr<RelinkLink*> const& parallel) {
  int surplus = 0;
  for (RelinkLink const* link : parallel)
    if (link->isOneWay()) surplus += (link->m_from == parallel[0]->m_from) == !link->m_backward ? 1 : -1;
  return surplus;
}

static void removeFolds(Arr<RelinkLink*> const& parallel) {
  for (RelinkLink* a : parallel) {
    for (RelinkLink* b : parallel) {
      if (!areFolded(*a, *b)) continue;
      a->kill();
      b->kill();
    }
  }
}

void RelinkWire::removeDuplicateLinks() {
  for (int i = m_links.size() - 1; i >= 0; --i) {
    RelinkLink const& link = *m_links[i];
    if (link.isDead()) continue;
    Arr<RelinkLink*> parallel;
    for (RelinkLink* other : link.m_from->m_links) {
      if (other->getOtherEnd(link.m_from) != link.m_to) continue;
      A_REQUIRE(!other->isDead());
      parallel.append(other);
    }
    // Where two sides run one way and one the other, one has to stay, whatever their order. Not where all cancel out: a cut line
    // that comes before them would stay, which can cost the face its filling.
    if (countSurplus(parallel) != 0) removeFolds(parallel);

    RelinkLink* kept = parallel[0];
    for (int k = 1; k < parallel.size(); ++k) {
      RelinkLink* other = parallel[k];
      if (kept->isDead() || other->isOneWay()) std::swap(kept, other);
      if (areFolded(*kept, *other)) kept->kill();
      other->kill();
    }
  }
}

bool RelinkWire::pruneDanglingChain(RelinkVertex* vertex) {
  bool hasPruned = false;
  while (vertex->m_links.size() == 1) {
    RelinkLink* const link = vertex->m_links[0];
    vertex = link->getOtherEnd(vertex);
    link->kill();
    hasPruned = true;
  }
  return hasPruned;
}

void RelinkWire::pruneAllDanglingChains() {
  for (int i = m_vertices.size() - 1; i >= 0; --i) pruneDanglingChain(m_vertices[i]);
}
