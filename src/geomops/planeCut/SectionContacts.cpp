#include "geomops/planeCut/SectionContacts.h"

#include "basalt/Vectors.h"
#include "intersection/edgeCrossings/EdgeEnds.h"
#include "intersection/edgeCrossings/IntersectEdges.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"
#include "topology/validation/GeomValidationOptions.h"

namespace {

class ContactFinder {
 public:
  ContactFinder(Face* face, Geometry* geom) : m_geom(geom) {
    for (EdgeLoop* loop = face->getFirstLoop(); loop; loop = loop->nextLoop())
      for (EdgeLoopIter it(loop); !it.isDone(); it.increment())
        (it.data()->isFlagSet(GF_CUT_MARK) ? m_sections : m_borders).append(it.data());
  }

  void addVertices() {
    for (Edge* border : m_borders) {
      int const numSections = m_sections.size();  // not the pieces that this border makes
      for (int i = 0; i < numSections; ++i) addVertex(border, m_sections[i]);
    }
  }

 private:
  // Where the two are nearest to each other.
  void addVertex(Edge* border, Edge* section) {
    Arr<ConstEdgeIntPnt> contacts;
    Arr<EdgeOverlap> overlaps;
    if (intersectEdges(border, section, m_geom->getTessEpsCntrl(), &contacts, &overlaps, /*oldRules=*/false)) return;
    ConstEdgeIntPnt const* nearest = nullptr;
    double best = 0;
    for (ConstEdgeIntPnt const& contact : contacts) {
      XYZ onBorder, onSection;
      (void)border->evalxyz(contact.m_pnts[0].m_edgeParam, onBorder, nullptr, nullptr);
      (void)section->evalxyz(contact.m_pnts[1].m_edgeParam, onSection, nullptr, nullptr);
      double const gap = vecDist(onBorder, onSection);
      if (nearest && gap >= best) continue;
      nearest = &contact;
      best = gap;
    }
    if (!nearest) return;
    split(border, nearest->m_pnts[0]);
    if (Edge* const piece = split(section, nearest->m_pnts[1])) m_sections.append(piece);
  }

  // The second piece; null: the point is an end.
  Edge* split(Edge* edge, PntOnConstEdge const& pnt) const {
    if (isEndpointOfEdge(pnt.m_edgeParam, edge, m_geom->getVertexTol()) != NOT_AN_ENDPOINT) return nullptr;
    Edge* second = nullptr;
    (void)edge->split(pnt.m_edgeParam, pnt.m_edgePnt, m_geom, /*edge1=*/nullptr, &second,
                      /*copyTag=*/!m_geom->getCurGeomGenerator(), /*reuseThisAsEdge1=*/true, /*hist1=*/nullptr,
                      /*hist2=*/nullptr);
    return second;
  }

  Geometry* m_geom;
  Arr<Edge*> m_sections, m_borders;
};

bool isValid(Face const* face, Geometry const* geom) {
  GeomValidationOptions options;
  options.setGeomValidateWarnType(GVW_SILENT).setAllowBorderlineIntersections(true);
  return face->validate(geom->getTessEpsCntrl(), options, /*info=*/nullptr);
}

}

bool settleSectionContacts(Face const* oldFace, Face* newFace, PlaneCutContext const& ctx) {
  if (isValid(newFace, ctx.m_newGeom)) return true;
  ContactFinder(newFace, ctx.m_newGeom).addVertices();
  return isValid(newFace, ctx.m_newGeom) || !isValid(oldFace, ctx.m_newGeom);
}
