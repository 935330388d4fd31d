#include <vector>

#include "VHLR/clipping/BodySections.h"
#include "VHLR/clipping/GInterGraph.h"
#include "basalt/Vectors.h"
#include "basalt/planar/Polygons.h"
#include "curves/loops/CheckAndFlipCurveLoops.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/Plane.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static constexpr double AREA_TOL = 1e-6;  // far below the section of any body

void MyInterGraph::addSegment(SectionSegment const& segment) {
  m_segments.append(segment);
  addLink(segment.m_start, segment.m_end);
}

bool MyInterGraph::addLoop(Arr<GInterGraphLink*> const& links) {
  if (links.size() < 3) return false;
  GInterGraphPoint const* const first = links[0]->m_ends[0];
  bool const firstIsShared = first == links[1]->m_ends[0] || first == links[1]->m_ends[1];
  GInterGraphPoint const* pnt = links[0]->m_ends[firstIsShared ? 1 : 0];
  Owner<CurveLoop> loop(new CurveLoop(/*open=*/false));
  for (GInterGraphLink const* link : links) {
    GInterGraphPoint const* const next = link->getFarEnd(pnt);
    loop->append(new GLine(/*bounded=*/true, pnt->m_pnt, next->m_pnt, /*tag=*/-1));
    m_areTouching |= next->m_links.size() > 2;
    pnt = next;
  }
  m_loops.append(std::move(loop));
  return true;
}

void MyInterGraph::makeSectionFace(Arr<GNode*>& sectionNodes, Arr<Face*>& sectionFaces) {
  Owner<Geometry> geom;
  Face* const face = m_loops.empty() ? nullptr : addFace(geom);
  if ((m_haveCommonSides || !coversSection(face)) && makeFaceOfEachBody(sectionNodes, sectionFaces)) return;
  if (!face) return;
  sectionFaces.append(face);
  sectionNodes.append(geom.release());
}

Face* MyInterGraph::addFace(Owner<Geometry>& geom) const {
  geom.reset(new Geometry(TessEpsCntrl(/*type=*/0)));
  CheckAndFlipCurveLoopsOptions options;
  options.setUseOldIntersectors(geom->useOldIntersectors() && !options.getDoInHouseAccuracyCheck());
  if (checkAndFlipCurveLoops(m_loops, m_planeNormal, options)) {
    if (!m_areTouching) return nullptr;
    flipByNesting();  // the check refuses loops that share a corner
  }
  return geom->addFace(m_loops, Plane(m_planeNormal, m_planePnt), /*pNewFaceHist=*/nullptr);
}

void MyInterGraph::flipByNesting() const {
  Plane const plane(m_planeNormal, m_planePnt);
  auto const toPlane = [&](XYZ const& pnt) {
    UV uv;
    (void)plane.projectPntToSurf(pnt, uv);  // a plane has a place for every point
    return uv;
  };
  int const count = m_loops.size();
  std::vector<Arr<double[2]>> polygons(count);
  for (int i = 0; i < count; ++i)
    for (CurveLoopCIter it(*m_loops[i]); !it.isDone(); it.increment()) {
      XYZ start;
      it.data()->getEnd(0, start);
      polygons[i].append(toPlane(start));
    }
  // They share corners at most, so the middle of a side tells where a loop lies.
  for (int i = 0; i < count; ++i) {
    UV const middle = (UV(polygons[i][0]) + UV(polygons[i][1])) * 0.5;
    bool isOuter = true;
    for (int k = 0; k < count; ++k)
      if (k != i && pntInsidePolygon(middle, polygons[k])) isOuter = !isOuter;
    if (m_loops[i]->isCCW(m_planeNormal, TessEpsCntrl()) != isOuter) m_loops[i]->flip();
  }
}

// Whether the face is as large as the segments tell. Where two bodies had a segment in common both have lost it, and a body
// that stands in another one has left a hole there.
bool MyInterGraph::coversSection(Face const* face) const {
  if (m_segments.empty()) return true;
  XYZ const origin = m_segments[0].m_start->m_pnt;
  auto const getSweptArea = [&](XYZ const& start, XYZ const& end) {
    return vecVolume(start - origin, end - origin, m_planeNormal) / 2;
  };
  double ofSegments = 0, ofFace = 0;
  for (auto const& [start, end] : m_segments) ofSegments += getSweptArea(start->m_pnt, end->m_pnt);
  for (int i = 0; face && i < m_loops.size(); ++i)
    for (CurveLoopCIter it(*m_loops[i]); !it.isDone(); it.increment()) {
      XYZ start, end;
      it.data()->getEnds(start, end);
      ofFace += getSweptArea(start, end);
    }
  return std::abs(std::abs(ofSegments) - ofFace) <= AREA_TOL * (1 + ofFace);
}

// Each as if it were alone in the mesh. False: there is one at most, or they can't be told apart.
bool MyInterGraph::makeFaceOfEachBody(Arr<GNode*>& sectionNodes, Arr<Face*>& sectionFaces) const {
  Arr<Arr<SectionSegment>> bodies;
  // All facets may run the other way.
  if (!findBodySections(m_segments, Plane(m_planeNormal, m_planePnt), bodies) &&
      !findBodySections(m_segments, Plane(-m_planeNormal, m_planePnt), bodies))
    return false;
  if (bodies.size() < 2) return false;
  int const numOld = sectionFaces.size();
  for (Arr<SectionSegment> const& body : bodies) {
    Outline box;
    for (auto const& [start, end] : body) box.addPoint(start->m_pnt);
    double const corners[2][3] = {{box.m_min[0], box.m_min[1], box.m_min[2]},
                                  {box.m_max[0], box.m_max[1], box.m_max[2]}};
    MyInterGraph graph(corners, m_planePnt, m_planeNormal);
    for (auto const& [start, end] : body)
      graph.addLink(graph.findOrAddPoint(start->m_pnt), graph.findOrAddPoint(end->m_pnt));
    graph.findLoops();
    graph.makeSectionFace(sectionNodes, sectionFaces);
  }
  return sectionFaces.size() > numOld;
}
