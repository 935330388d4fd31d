// Which lines are drawn in a view, and the visibility that their nodes keep.
#include "VHLR/quadtree/lines/EdgeVHLR.h"
#include "VHLR/quadtree/lines/FacetEdgeVHLR.h"
#include "VHLR/quadtree/lines/GCurveVHLR.h"
#include "VHLR/quadtree/lines/GPolyLineVHLR.h"
#include "VHLR/quadtree/lines/MeshEdgeSilhouettes.h"
#include "VHLR/shared/CurvePoints.h"
#include "VHLR/shared/FacingViewer.h"
#include "VHLR/shared/PerspectiveDivide.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GLine.h"
#include "topology/edges/Edge.h"

static char const A_SOURCE[] = "VHLR\\VHLRwrap";

bool EdgeVHLR::isDrawnInView(bool perspective, bool keepBetweenBackFaces) {
  if (hasFlag(OUTLINE)) return true;
  // The faces are judged only at the middle of the piece, and that answer stands for all of it. A
  // piece from 0.2 to 0.6 is judged at 0.4.
  int const numNotFacing = countFacesNotFacingViewerAtEdgeParam(m_edge, getViewTrf(), getInverseViewTrf(),
                                                                (m_start + m_end) * 0.5, perspective);
  switch (numNotFacing) {
    case 0:
      setFlag(OUTLINE, !isVisible());
      break;
    // The surface turns away from the viewer at this edge, so it is drawn even if its node is
    // hidden.
    case 1:
      setFlag(OUTLINE);
      break;
    // The caller alone decides here; the visibility of the node isn't asked.
    case 2:
      setFlag(OUTLINE, false);
      return keepBetweenBackFaces;
    default:
      break;
  }
  return isVisible() || hasFlag(OUTLINE);
}

// Seen end-on, a straight line is a point.
bool GCurveVHLR::isDrawnInView(bool perspective, bool) {
  if (!m_curve || m_curve->curveType() != GCT_LINE) return true;
  Arr<double[3]> ends;
  getGLineEndPoints(static_cast<GLine const&>(*m_curve), ends);
  transformPointsToView(ends);
  if (perspective) perspectiveDividePoints(ends);
  // Only the distance across the view counts. Ends at (1, 2, -3) and (1, 2, -8) become the same
  // point, and the line is dropped.
  ends[0][2] = ends[1][2] = 0;
  return !vecAlmostEqual(ends[0], ends[1]);
}

bool GPolyLineVHLR::isDrawnInView(bool perspective, bool) {
  if (hasFlag(OUTLINE)) return true;
  Arr<double[3]> pnts;
  // Just the piece from m_start to m_end is measured, not the whole polyline.
  getViewPoints(pnts, perspective);
  double length = 0;
  for (int i = 1; i < pnts.size(); ++i) length += vecDist(pnts[i - 1], pnts[i]);
  return length >= getDefaultVertexEps();
}

bool FacetEdgeVHLR::isDrawnInView(bool perspective, bool) {
  bool const isDrawn = isSilhouetteMeshEdge(*this, perspective);
  // The test reads the edge map of the shared mesh, so it must run before the mesh is let go.
  m_sharedMesh = nullptr;
  return isDrawn;
}

bool LineVHLR::isVisible() const {
  GNode const* const node = getGNode();
  if (!node) return A_FAIL(false, 8, "NULL pGNode");
  return node->getVisibleType() == VT_VISIBLE;
}

void LineVHLR::setVisible(bool visible) {
  if (visible) return;
  if (GNode* const node = getGNode())
    node->setVisibleType(VT_HIDDEN);
  else
    A_WARN(8, "NULL pGNode");
}

// Bit k of a facet's byte stands for the edge from corner k to the next.
static int getEdgeBit(FacetEdgeVHLR const& edge, int facet) {
  // The edge opposite corner k starts at the next corner. If the third corner is 2, the edge runs
  // from corner 0 to 1 and the result is 1; if it is 0, the result is 2.
  return 1 << (getThirdFacetVertex(edge, facet, /*vertex=*/nullptr) + 1) % 3;
}

bool FacetEdgeVHLR::isVisible() const {
  if (!getTopology().hasEdgeFlags() || !m_sharedMesh) return true;
  auto const [first, last] = getFacetsOfEdge(*this);
  A_REQUIRE(first != last, true);
  // One facet is enough to ask, since setVisible() writes the same state to all facets of the
  // edge.
  int const facet = first->second;
  return (getTopology().getEdgeFlags(facet) & getEdgeBit(*this, facet)) != 0;
}

void FacetEdgeVHLR::setVisible(bool visible) {
  // isDrawnInView() drops the shared mesh, but the facets of the edge can't be found without its
  // map.
  if (!m_sharedMesh) m_sharedMesh = new SharedMeshVHLR(m_mesh);
  FacetedTopology& topology = *m_mesh->getFacetedTopologyForWrite();
  if (!topology.hasEdgeFlags()) topology.createEdgeFlags();
  auto const [first, last] = getFacetsOfEdge(*this);
  A_REQUIRE(first != last);
  for (auto entry = first; entry != last; ++entry) {
    int const facet = entry->second, bit = getEdgeBit(*this, facet), flags = topology.getEdgeFlags(facet);
    // The bits of the facet's other edges are kept: flags 7 with bit 2 become 5 when the edge is
    // hidden.
    topology.setEdgeFlags(facet, visible ? flags | bit : flags & ~bit);
  }
}
