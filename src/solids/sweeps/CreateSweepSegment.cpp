#include "solids/sweeps/CreateSweepSegment.h"

#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "history/FaceHist.h"
#include "history/HistTypes.h"
#include "pictor/curves/analytic/GArc.h"
#include "solids/revolve/CapEdges.h"
#include "solids/revolve/CreateRevolvedSolid.h"
#include "solids/revolve/RevolveUtils.h"
#include "solids/revolve/RevolvedParameters.h"
#include "solids/revolve/SolidStyles.h"
#include "solids/sweptSurfaces/CreateSweptSurface.h"
#include "solids/transports/SweptBlendSurfUVData.h"
#include "solids/transports/Transport.h"
#include "surfaces/analytic/Plane.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "SweepUtils";

namespace {

// The path turns the profile about the axis of the arc, and nothing else.
Err createRevolvedSegment(OwnerArr<CurveLoop> const& loops, GArc const& path, Geometry* geometry, Face** startCap,
                          Face** endCap, SolidStyles const& styles, CreateSweptSolidOptions const* options) {
  double range[2];
  path.getEndParams(range);
  XYZ x, y, normal, centre;
  path.getVecs(x, y, normal, centre);
  XYZ const toStart = std::cos(range[0]) * x + std::sin(range[0]) * y;
  XYZ ahead;
  vecCross(normal, toStart, ahead);

  double const angle = std::fabs(range[1] - range[0]);
  CreateRevolvedSolidOptions const revolveOptions = makeCreateRevolvedSolidOptions(options);
  Face* caps[2] = {nullptr, nullptr};
  if (createRevolvedSolid(centre, toStart, ahead, normal, loops, 0, angle, geometry, path.getTag(), path.getTag(),
                          /*startCapWithoutKey=*/false, /*endCapWithoutKey=*/false, styles.m_gStyleId,
                          styles.m_renderStyleId, &caps[0], &caps[1], &revolveOptions, ExtrusionOfCurve))
    return ERR_TOPOLOGY;
  if (angle <= ALMOST_FULL_TURN && (!caps[0] || !caps[1])) return ERR_TOPOLOGY;
  if (startCap) *startCap = caps[0];
  if (endCap) *endCap = caps[1];
  return ERR_SUCCESS;
}

// What one curve of the profile sweeps.
struct SweptSide {
  CapEdges edges;  // with the caps on side 0 and the face on side 1
  Face* face = nullptr;
  SweptBlendSurfUVData images;
};

class SegmentBuilder {
 public:
  SegmentBuilder(OwnerArr<CurveLoop> const& loops, Transport const& transport, GCurve const& path,
                 double const* extendedPathParams, Geometry* geometry, int faceKey, int edgeKey,
                 SolidStyles const& styles, CreateSweptSolidOptions const* options)
      : m_loops(loops),
        m_transport(transport),
        m_path(path),
        m_extendedPathParams(extendedPathParams),
        m_geom(geometry),
        m_faceKey(faceKey),
        m_edgeKey(edgeKey),
        m_styles(styles),
        m_options(options) {}

  Err addCaps();
  Err addSides();
  Face* getCap(int end) const { return m_caps[end]; }

 private:
  Err moveEndCap();
  Err addFaces(Arr<SweptSide>& sides);
  Err addFace(SweptSide& side, Owner<GCurve>* sideCurves);
  Err addEdgeBetween(SweptSide const& before, SweptSide const& side);

  OwnerArr<CurveLoop> const& m_loops;
  Transport const& m_transport;
  GCurve const& m_path;
  double const* m_extendedPathParams;
  Geometry* m_geom;
  int m_faceKey, m_edgeKey;
  SolidStyles m_styles;
  CreateSweptSolidOptions const* m_options;
  Face* m_caps[2] = {nullptr, nullptr};
};

// Both stand at the start of the path and look back along it.
Err SegmentBuilder::addCaps() {
  if (m_loops.empty()) return A_FAIL(ERR_FAILURE, 5, "No profile loops.");
  XYZ start, tangent;
  m_path.evaluate(/*normalized=*/false, m_path.getEndParam(0), start, nullptr, nullptr, tangent);
  Plane plane;
  plane.setArbitraryPlane(tangent, start);
  for (int end : {0, 1}) {
    FaceHist const hist(end == 0 ? ExtrusionEnd0 : ExtrusionEnd1, m_faceKey, -1);
    Face* const cap = m_geom->addFace(m_loops, plane, &hist, /*edgeKey2=*/end, m_edgeKey);
    if (!cap) return ERR_FAILURE;
    cap->flipNormal();
    m_styles.apply(cap);
    m_caps[end] = cap;
  }
  return ERR_SUCCESS;
}

Err SegmentBuilder::addSides() {
  Arr<Arr<CapEdges>> pairs;
  if (!pairCapEdges(m_loops, m_caps[0], m_caps[1], &pairs))
    return A_FAIL(ERR_FAILURE, 5, "Inconsistency in createSweepSegment");
  if (Err const err = moveEndCap()) return err;

  Arr<Arr<SweptSide>> sides(pairs.size());
  for (int i = 0; i < pairs.size(); ++i) {
    for (CapEdges const& pair : pairs[i]) {
      m_styles.apply(pair.startEdge);
      m_styles.apply(pair.endEdge);
      sides[i].extend().edges = pair;
    }
    if (Err const err = addFaces(sides[i])) return err;
  }
  for (Arr<SweptSide> const& sidesOfLoop : sides) {
    for (int i = 0; i < sidesOfLoop.size(); ++i)
      if (Err const err = addEdgeBetween(i == 0 ? sidesOfLoop.back() : sidesOfLoop[i - 1], sidesOfLoop[i])) return err;
  }

  for (Face* cap : m_caps) cap->updateEnvelope(/*updateLoops=*/true);
  for (Arr<SweptSide> const& sidesOfLoop : sides)
    for (SweptSide const& side : sidesOfLoop) side.face->updateEnvelope(/*updateLoops=*/true);
  return ERR_SUCCESS;
}

Err SegmentBuilder::moveEndCap() {
  Trf trf;
  if (m_transport.getCurveTransportTrf(&m_path, m_path.getEndParam(0), m_path.getEndParam(1), &trf, nullptr))
    return ERR_FAILURE;
  if (m_caps[1]->transformIsolatedFace(trf)) return ERR_TOPOLOGY;
  Geometry::flipFaceAndEdgeLoops(m_caps[1]);
  return ERR_SUCCESS;
}

// Neighbours share the curve that their common vertex sweeps, so that they agree in the points along it.
Err SegmentBuilder::addFaces(Arr<SweptSide>& sides) {
  Owner<GCurve> sideCurves[2], firstSideCurve;
  for (int i = 0; i < sides.size(); ++i) {
    if (i > 0) sideCurves[0] = std::move(sideCurves[1]);
    if (i + 1 == sides.size()) sideCurves[1] = std::move(firstSideCurve);
    if (Err const err = addFace(sides[i], sideCurves)) return err;
    if (i == 0) firstSideCurve = sideCurves[0]->copy();
  }
  return ERR_SUCCESS;
}

Err SegmentBuilder::addFace(SweptSide& side, Owner<GCurve>* sideCurves) {
  Owner<Surface> surface;
  bool flipOrient = false;
  Err const err = createSweptSurface(&m_path, m_extendedPathParams, side.edges.curve, &m_transport,
                                     &m_geom->getTessEpsCntrl(), /*bSetSurfEnvelope=*/false, &surface, &flipOrient,
                                     &sideCurves[0], &sideCurves[1], &side.images, m_options);
  if (err) return err == ERR_SINGULAR ? err : ERR_FAILURE;

  // The flag is for the normal of the profile's direction by the path's, which points into the solid.
  FaceHist const hist(ExtrusionOfCurve, side.edges.startEdge->getTag(), m_faceKey);
  side.face = new Face(&hist, surface.release(), m_geom, /*normalFlipped=*/!flipOrient);
  m_styles.apply(side.face);
  EdgeLoop* const loop = side.face->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false);
  Edge* const edges[2] = {side.edges.startEdge, side.edges.endEdge};
  for (int end : {0, 1}) {
    if (!writeImage(edges[end], 1, side.images.m_profileUVs[end]))
      return A_FAIL(ERR_FAILURE, 5, "Inconsistent number of tessellation points in createSweepSegment");
    edges[end]->setFace(1, side.face);
    loop->append(edges[end], /*updateEnvelopes=*/false);
  }
  return ERR_SUCCESS;
}

// Along the path, from the vertex where the curve before ends and this one starts.
Err SegmentBuilder::addEdgeBetween(SweptSide const& before, SweptSide const& side) {
  Arr<UV> const& image = side.images.m_sideUVs[0];
  Arr<UV> const& imageBefore = before.images.m_sideUVs[1];
  if (image.size() != imageBefore.size()) return A_FAIL(ERR_FAILURE, 5, "Inconsistent number of EdgePnts.");
  Arr<EdgePnt> pnts;
  for (int i = 0; i < image.size(); ++i) pnts.append(EdgePnt(image[i], imageBefore[i]));

  EdgeHist const hist(SweptEdge, before.edges.startEdge->getTag(), 1, -1);
  bool const isArc = side.images.m_sideIsArc[0];
  auto* const edge = new Edge(m_geom, &hist, side.face, before.face, /*flip=*/false, isArc);
  edge->setEdgePnts(pnts, /*updateEnvelopes=*/false);
  edge->set3DArc(isArc);
  edge->insertAfter(side.edges.startEdge, side.face, /*updateEnvelopes=*/false);
  edge->insertAfter(before.edges.endEdge, before.face, /*updateEnvelopes=*/false);
  return ERR_SUCCESS;
}

}

Err createSweepSegment(OwnerArr<CurveLoop> const& loops, Transport const* transport, GCurve const* pathCurve,
                       double const* extendedPathParams, Geometry* geometry, Face** startCap, Face** endCap,
                       int faceKey, int edgeKey, ElementId gStyleId, ElementId renderStyleId,
                       CreateSweptSolidOptions const* options) {
  if (startCap) *startCap = nullptr;
  if (endCap) *endCap = nullptr;
  if (!pathCurve || !geometry || !transport)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for createSweepSegment.");
  if (extendedPathParams && !(extendedPathParams[0] < extendedPathParams[1] - DOUBLE_EPS))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid extendedPathParams input for createSweepSegment.");
  if (pathCurve->curveType() == GCT_LINE)
    return A_FAIL(ERR_FAILURE, 5, "createSweepSegment called for a line. Call createSweepAlongLine instead.");
  bool isParallel = false;
  if (transport->isParallel(pathCurve, &isParallel)) return ERR_FAILURE;

  SolidStyles const styles{gStyleId, renderStyleId};
  if (isParallel && pathCurve->curveType() == GCT_ARC) {
    auto const* const arc = dynamic_cast<GArc const*>(pathCurve);
    if (!arc) return A_FAIL(ERR_FAILURE, 5, "Inconsistency between curveType and downcast.");
    return createRevolvedSegment(loops, *arc, geometry, startCap, endCap, styles, options);
  }

  SegmentBuilder builder(loops, *transport, *pathCurve, extendedPathParams, geometry, faceKey, edgeKey, styles,
                         options);
  if (Err const err = builder.addCaps()) return err;
  if (startCap) *startCap = builder.getCap(0);
  if (endCap) *endCap = builder.getCap(1);
  return builder.addSides();
}
