/*
 * Presents a topological edge, or the range of it between m_start and m_end, as a line of the
 * view. Its points come from one of the adjacent faces, which getFaceForPoints chooses for the
 * exact and the tessellated points alike. evaluate gives exact points, while placeOnChord gives
 * points on the polyline that is drawn. View points are first placed in the coordinates of the
 * edge, then transformed, then divided. Splitting makes new edges in the geometry, whereas
 * makePieceNode builds a separate curve or polyline.
 */
#include "VHLR/quadtree/lines/EdgeVHLR.h"

#include "VHLR/quadtree/faces/FaceFaceVHLR.h"
#include "VHLR/quadtree/faces/FaceFillings.h"
#include "VHLR/quadtree/lines/LinePoints.h"
#include "VHLR/shared/CurvePoints.h"
#include "VHLR/shared/PerspectiveDivide.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/edgeCrossings/RefinedEdgePoints.h"
#include "pictor/curves/GPolyLine.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "VHLR\\VHLRwrap";

EdgeVHLR::EdgeVHLR(GInstanceVHLR* instance, GInstanceVHLR const* context, int index, FaceVHLR* ownerFace, Edge* edge,
                   Geometry* geom)
    : LineVHLR(instance, index, ownerFace), m_edge(edge), m_geom(geom) {
  A_REQUIRE(edge && geom && ownerFace);
  m_sequence = ownerFace->m_sequence;

  AuxDataVHLR const* const view = getViewRecord();
  if (!view) return;
  bool isSolid = false;
  for (int side : {0, 1}) {
    bool isSideSolid = false;
    // A visible filling on either side is enough for BOUNDS_FILLING. FLAGGED is cleared as soon as
    // one of the two sides is solid, even if the other is not.
    if (hasVisibleFilling(edge->getFace(side), *view, context, /*excluded=*/nullptr, &isSideSolid))
      setFlag(BOUNDS_FILLING);
    isSolid |= isSideSolid;
  }
  if (hasFlag(BOUNDS_FILLING) && isSolid) setFlag(FLAGGED, false);
}

EdgeVHLR::EdgeVHLR(EdgeVHLR const& o, Edge* edge)
    : LineVHLR(o), m_edge(edge), m_geom(o.m_geom), m_neighbourFace(o.m_neighbourFace) {
  A_REQUIRE(edge && m_geom);
}

EdgeVHLR::~EdgeVHLR() = default;

GNode* EdgeVHLR::getGNode() const { return m_edge; }
bool EdgeVHLR::isOwnNode(GNode const* node) const { return node == m_edge; }

void EdgeVHLR::findNeighbourFace(crs::Map<Face const*, FaceFaceVHLR*> const& faces) {
  A_REQUIRE(m_ownerFace && m_ownerFace->getTypeCode() == FaceVHLR::TYPE_FACE);
  // Side 1 is asked before side 0, and the first face in the map that isn't the owner wins. If
  // neither side has one, the neighbour stays as it was.
  for (int side : {1, 0}) {
    auto const found = faces.find(m_edge->getFace(side));
    if (found == faces.end() || found->second == m_ownerFace) continue;
    setNeighbourFace(found->second);
    return;
  }
}

bool EdgeVHLR::isVisibleAgainstFace(FaceVHLR& face, double const viewPnt[3], bool perspective, bool* askedToShow) {
  bool const isOwnFace = &face == m_ownerFace;
  // An edge can't be hidden by the plane in which it lies, so its own planar face is not asked,
  // and askedToShow stays untouched then.
  return (isOwnFace && face.isPlanar()) || face.isPointVisible(viewPnt, perspective, isOwnFace, askedToShow);
}

// A curved face follows the edge, a plane only its chords.
Face* EdgeVHLR::getFaceForPoints() const {
  Face *const first = m_edge->getFace(0), *const second = m_edge->getFace(1);
  // The second face is taken unless it is planar and there is a first one: two curved faces give
  // the second, two planar ones the first, and a single face is used whatever its shape.
  return second && !(second->isPlanar() && first) ? second : first;
}

void EdgeVHLR::evaluate(double t, double pnt[3]) const {
  Face const* const face = getFaceForPoints();
  EdgePnt edgePnt;
  (void)m_edge->evalUV(t, &edgePnt);  // fails only without points
  face->evaluate(edgePnt[m_edge->getSide(face)], pnt, nullptr, nullptr, nullptr);
}

int EdgeVHLR::getPointCount() const { return m_edge->numPnts(); }

void EdgeVHLR::getPoint(int i, double pnt[3], Arr<double> const&) const {
  (void)m_edge->getEdgePntXyz(i, m_edge->getSide(getFaceForPoints()), pnt);  // an edge object has a face
}

void EdgeVHLR::getOwnPoints(Arr<double[3]>& pnts) const { getEdgePointsXyz(*m_edge, pnts); }

// Each segment has an equal share of the range from 0 to 1. With five points, t = 0.6 falls into
// segment int(2.4) = 2, from 0.5 to 0.75, at a share of 0.4. The clamp keeps t = 1 in the last
// segment. The edge needs at least two points.
void EdgeVHLR::placeOnChord(double t, double pnt[3]) const {
  int const numSegments = getPointCount() - 1, segment = std::min(int(t * numSegments), numSegments - 1);
  double start = double(segment) / numSegments, end = double(segment + 1) / numSegments;
  XYZ pnts[2];
  for (int i : {0, 1}) getPoint(segment + i, pnts[i], /*cache=*/{});
  // An exact end within the segment replaces the tessellated point, and the chord then starts or
  // stops there. With m_exactStart = 0.55 the chord above runs from 0.55 to 0.75, and t = 0.6 has
  // a share of 0.25.
  if (m_exactStart > start) evaluate(start = m_exactStart, pnts[0]);
  if (m_exactEnd < end) evaluate(end = m_exactEnd, pnts[1]);
  double const share = end - start > DOUBLE_EPS ? (t - start) / (end - start) : 0;
  vecLinCom(1 - share, pnts[0], share, pnts[1], pnt);
}

// A flagged end gets the exact point. Any other end is put on the chord if an exact end lies
// within the edge; otherwise the point keeps the value that the caller passed in.
void EdgeVHLR::placeEnd(double t, uint32_t exactFlag, double pnt[3]) const {
  if (hasFlag(exactFlag)) return evaluate(t, pnt);
  if (m_exactStart > 0 || m_exactEnd < 1) placeOnChord(t, pnt);
}

bool EdgeVHLR::getDrawnTestPoint(double pnt[3]) const {
  // With a single segment there is no special drawn point, and the caller has to take its test
  // point elsewhere, as isTestPointBehindPlane does.
  if (getPointCount() <= 2) return false;
  placeOnChord(getTestParam(m_start, m_end), pnt);
  getViewTrf().transformPoint(pnt);
  return true;
}

void EdgeVHLR::getViewPoints(Arr<double[3]>& pnts, bool perspective) const {
  (void)getPointsInRange(*this, pnts, m_start, m_end);
  if (!pnts.empty()) {
    // Both ends must be placed before the transformation, since placeEnd writes coordinates of the
    // edge and not of the view.
    placeEnd(m_start, STARTS_LINE, pnts.front());
    placeEnd(m_end, ENDS_LINE, pnts.back());
  }
  transformPointsToView(pnts);
  if (perspective) perspectiveDividePoints(pnts);
}

Owner<LineVHLR> EdgeVHLR::clone() const { return Owner<LineVHLR>(new EdgeVHLR(*this, m_edge)); }

Err EdgeVHLR::splitAt(double t, Owner<LineVHLR>& first, Owner<LineVHLR>& second, bool& reversed) {
  reversed = false;
  EdgePnt pnt;
  // If the refinement fails, the plain point of the edge at t is used for the split.
  if (evalRefinedEdgePoint(m_edge, t, &pnt, /*refinementCurve=*/nullptr, /*refineParam=*/true))
    (void)m_edge->evalUV(t, &pnt);
  Edge* parts[2];
  if (Err const err = m_edge->split(t, pnt, m_geom, &parts[0], &parts[1], /*copyTag=*/false, /*reuseThisAsEdge1=*/false,
                                    /*hist1=*/nullptr, /*hist2=*/nullptr))
    return A_FAIL(err, 8, "Could not split the edge.");
  // Each part takes over the graphics information of the old edge, and the lines made from them
  // copy the remaining state of this one.
  for (Edge* part : parts) part->assignGInfo(*m_edge);
  first = Owner<LineVHLR>(new EdgeVHLR(*this, parts[0]));
  second = Owner<LineVHLR>(new EdgeVHLR(*this, parts[1]));
  return ERR_SUCCESS;
}

Owner<GNode> EdgeVHLR::makePieceNode(double t0, double t1) const {
  Face const* const face = getFaceForPoints();
  Owner<GNode> node;
  if (Owner<GCurve> curve = m_edge->convertToCrv(face, /*simpleCurvesOnly=*/true, /*tightFitTol=*/true,
                                                 /*orientAlongEdge=*/false, /*noLineOrArcFit=*/false)) {
    // The curve runs along the loop of the face.
    bool const sameWay = m_edge->runsWithLoop(m_edge->getSide(face));
    // If the edge runs against the loop, the range is mirrored and its ends are swapped, so that
    // start stays before end: 0.2 to 0.5 becomes 0.5 to 0.8.
    double const start = curve->rawParam(sameWay ? t0 : 1 - t1), end = curve->rawParam(sameWay ? t1 : 1 - t0);
    curve->boundCurve(start, end);
    node = std::move(curve);
  } else {
    Arr<double[3]> pnts;
    // When no curve could be made and this fails too, the result is empty, so callers have to
    // check it.
    if (m_edge->evaluatePnts(t0, t1, &pnts)) return {};
    Owner<GPolyLine> polyline(new GPolyLine);
    polyline->setCoord(pnts);
    node = std::move(polyline);
  }
  node->setTag(-1);
  node->setGStyleId(m_edge->getGStyleId());
  return node;
}
