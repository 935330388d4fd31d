#include "VHLR/clipping/GInterGraph.h"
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

void MyInterGraph::makeSectionFace(Arr<GNode*>& sectionNodes, Arr<Face*>& sectionFaces) {
  if (m_loops.empty()) return;
  Owner<Geometry> geom(new Geometry(TessEpsCntrl(/*type=*/0)));
  CheckAndFlipCurveLoopsOptions options;
  options.setUseOldIntersectors(geom->useOldIntersectors() && !options.getDoInHouseAccuracyCheck());
  if (checkAndFlipCurveLoops(m_loops, m_planeNormal, options)) return;
  Face* const face = geom->addFace(m_loops, Plane(m_planeNormal, m_planePnt), /*pNewFaceHist=*/nullptr);
  if (!face) return;
  sectionFaces.append(face);
  sectionNodes.append(geom.release());
}
