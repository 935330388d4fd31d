#include <vector>

#include "VHLR/clipping/GInterGraph.h"
#include "basalt/planar/Polygons.h"
#include "curves/loops/CheckAndFlipCurveLoops.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/Plane.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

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
  if (m_loops.empty()) return;
  Owner<Geometry> geom(new Geometry(TessEpsCntrl(/*type=*/0)));
  CheckAndFlipCurveLoopsOptions options;
  options.setUseOldIntersectors(geom->useOldIntersectors() && !options.getDoInHouseAccuracyCheck());
  if (checkAndFlipCurveLoops(m_loops, m_planeNormal, options)) {
    if (!m_areTouching) return;
    flipByNesting();  // the check refuses loops that share a corner
  }
  Face* const face = geom->addFace(m_loops, Plane(m_planeNormal, m_planePnt), /*pNewFaceHist=*/nullptr);
  if (!face) return;
  sectionFaces.append(face);
  sectionNodes.append(geom.release());
}

void MyInterGraph::flipByNesting() {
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
