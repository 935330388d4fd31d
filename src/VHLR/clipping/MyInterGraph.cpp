#include <algorithm>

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
    pnt = next;
  }
  m_loops.append(std::move(loop));
  return true;
}

bool MyInterGraph::addFace(OwnerArr<CurveLoop> const& loops, Arr<GNode*>& sectionNodes,
                           Arr<Face*>& sectionFaces) const {
  Owner<Geometry> geom(new Geometry(TessEpsCntrl(/*type=*/0)));
  CheckAndFlipCurveLoopsOptions options;
  options.setUseOldIntersectors(geom->useOldIntersectors() && !options.getDoInHouseAccuracyCheck());
  if (checkAndFlipCurveLoops(loops, m_planeNormal, options)) return false;
  Face* const face = geom->addFace(loops, Plane(m_planeNormal, m_planePnt), /*pNewFaceHist=*/nullptr);
  if (!face) return false;
  sectionFaces.append(face);
  sectionNodes.append(geom.release());
  return true;
}

void MyInterGraph::makeSectionFace(Arr<GNode*>& sectionNodes, Arr<Face*>& sectionFaces) {
  if (m_loops.empty() || addFace(m_loops, sectionNodes, sectionFaces) || m_loops.size() == 1) return;
  // Loops that touch can't bound one face. Each outer one gets its own, with the holes in it.
  std::vector<OwnerArr<CurveLoop>> const groups = groupLoops();
  for (OwnerArr<CurveLoop> const& loops : groups) (void)addFace(loops, sectionNodes, sectionFaces);
}

std::vector<OwnerArr<CurveLoop>> MyInterGraph::groupLoops() {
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

  // Loops share corners at most, so the middle of a side tells where one lies.
  std::vector<std::vector<int>> around(count);
  for (int i = 0; i < count; ++i) {
    UV const middle = (UV(polygons[i][0]) + UV(polygons[i][1])) * 0.5;
    for (int k = 0; k < count; ++k)
      if (k != i && pntInsidePolygon(middle, polygons[k])) around[i].push_back(k);
  }
  std::vector<OwnerArr<CurveLoop>> groups(count);
  for (int i = 0; i < count; ++i) {
    bool const isHole = around[i].size() % 2 != 0;
    auto const isNext = [&](int k) { return around[k].size() + 1 == around[i].size(); };
    auto const outer = std::find_if(around[i].begin(), around[i].end(), isNext);
    groups[isHole && outer != around[i].end() ? *outer : i].append(std::move(m_loops.slot(i)));
  }
  std::erase_if(groups, [](OwnerArr<CurveLoop> const& group) { return group.empty(); });
  return groups;
}
