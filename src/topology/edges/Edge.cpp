#include "topology/edges/Edge.h"

#include "basalt/diagnostics/Reports.h"
#include "history/GeomGenerator.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "Edge";

A_CLASS(Edge, ADDTable{8, 3, {}})
A_CLASS(EdgeChainWithEnvelope,
        ADDTable{8, 1, {A_FIELD(EdgeChainWithEnvelope, m_pStartEdge), A_FIELD(EdgeChainWithEnvelope, m_envelope)}})
A_CLASS(EdgeLoop, ADDTable{8, 2, {}})
A_CLASS(EdgeLoopWithChainEnvelopes, ADDTable{8, 1, {A_FIELD(EdgeLoopWithChainEnvelopes, m_chainsWithEnvelopes)}})

Edge::Edge(Geometry* geom, EdgeHist const* hist, Face* face0, Face* face1, bool flip, bool is3DArc) {
  m_face[0] = face0;
  m_face[1] = face1;
  m_edgeFlags = (flip ? EF_FLIPPED : 0) | (is3DArc ? EF_ARC : 0);
  if (geom) geom->acquireEdge(this);
  if (!hist) return;
  A_REQUIRE(geom);
  if (GeomGenerator* const generator = geom->getCurGeomGenerator()) setTag(generator->updateForEdge(this, *hist));
}

Edge::~Edge() { notifyWatcherBeforeChange(); }

Edge* Edge::copy(Geometry* geom, EdgeHist const* hist, bool copyLinks, bool keepTag) const {
  if (keepTag && hist) return A_FAIL(nullptr, 5, "Invalid input for Edge::copy");
  auto* const copy = new Edge(geom, hist, getFace(0), getFace(1), isFlipped(), is3DArc());
  copy->m_edgeFlags |= m_edgeFlags & (EF_FIRST | EF_LAST);
  copy->m_first = m_first;
  copy->m_last = m_last;
  copy->m_pnts = m_pnts;
  if (copyLinks) {
    for (int side : {0, 1}) {
      copy->m_next[side] = m_next[side];
      copy->m_prev[side] = m_prev[side];
    }
  }
  int const newTag = copy->getTag();
  copy->assignGInfo(*this);
  if (!keepTag) copy->setTag(newTag);
  return copy;
}
