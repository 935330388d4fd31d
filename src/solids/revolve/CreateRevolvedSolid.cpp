#include "solids/revolve/CreateRevolvedSolid.h"

#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/DebugMode.h"
#include "basalt/diagnostics/Reports.h"
#include "history/FaceHist.h"
#include "history/HistTypes.h"
#include "solids/revolve/CapEdges.h"
#include "solids/revolve/CreateFullTurnRevolvedFaces.h"
#include "solids/revolve/CreateRevolvedSolidOrShell.h"
#include "solids/revolve/ProfilePosition.h"
#include "solids/revolve/RevolvedCaps.h"
#include "solids/revolve/SolidStyles.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "CreateRevolved";

static DebugModes::DebugMode const s_useSolidOrShell(
    "CodeCleanUp_UseCreateRevolvedSolidOrShell", 5,
    "Test the use of the new createRevolvedSolidOrShell instead of the old createRevolvedSolid");

namespace {

// Makes the side faces between the caps.
class SideFacesBuilder {
 public:
  SideFacesBuilder(Geometry* geometry, RevolvedCaps& caps, int sideFaceKey0, int auxFaceKey, SolidStyles const& styles,
                   CreateRevolvedSolidOptions const* options)
      : m_geom(geometry),
        m_caps(caps),
        m_sideFaceKey0(sideFaceKey0),
        m_auxFaceKey(auxFaceKey),
        m_styles(styles),
        m_options(options) {}

  Err build() {
    for (int end : {0, 1}) m_styles.apply(m_caps.getCap(end));
    for (Arr<RevolvedSide>& sides : m_caps.getSides()) {
      for (RevolvedSide& side : sides) {
        m_styles.apply(side.startEdge);
        m_styles.apply(side.endEdge);
        if (Err const err = addFace(side)) return err;
      }
    }
    for (Arr<RevolvedSide> const& sides : m_caps.getSides()) {
      for (int i = 0; i < sides.size(); ++i) {
        if (isOnAxis(sides[i])) continue;
        if (Err const err = closeFace(sides[i], sides[i == 0 ? sides.size() - 1 : i - 1])) return err;
      }
    }
    return ERR_SUCCESS;
  }

 private:
  // Its edge then lies between the caps.
  bool isOnAxis(RevolvedSide const& side) const { return side.startEdge->getFace(1) == m_caps.getCap(1); }

  Err addFace(RevolvedSide& side) {
    Edge& edge = *side.startEdge;
    Owner<Surface> surface = side.profile.createSurface(m_geom->getTessEpsCntrl(), m_options);
    if (!surface) return joinCaps(side);

    FaceHist const hist(m_sideFaceKey0, edge.getTag(), m_auxFaceKey);
    auto* const face = new Face(&hist, surface.release(), m_geom, side.profile.flipsNormal());
    m_styles.apply(face);
    EdgeLoop* const loop = face->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false);
    Arr<double> params;
    if (side.profile.findParams(m_geom->getTessEpsCntrl(), &params) || params.size() != edge.numPnts())
      return ERR_TOPOLOGY;
    Arr<EdgePnt> pnts;
    edge.getEdgePnts(&pnts);
    for (int k = 0; k < pnts.size(); ++k) pnts[k].set(1, side.profile.getUV(0, params[k]));
    replaceEdgePnts(edge, pnts);
    edge.setFace(1, face);
    loop->append(&edge, /*updateEnvelopes=*/true);
    return ERR_SUCCESS;
  }

  // A curve that is too short for a surface, but stands off the axis, would leave the caps joined across the gap.
  Err joinCaps(RevolvedSide const& side) {
    for (int end : {0, 1}) {
      if (side.profile.getRadius(end) > 2 * m_geom->getVertexTol()) return ERR_TOPOLOGY;
    }
    joinCapEdgesOnAxis(m_geom, side.startEdge, m_caps.getCap(1), side.endEdge);
    return ERR_SUCCESS;
  }

  // Adds the arc of the vertex where the side before ends, and the edge of the end cap.
  Err closeFace(RevolvedSide const& side, RevolvedSide const& before) {
    Edge* last = side.startEdge;
    Face* const face = last->getFace(1);
    int const end = m_caps.getAngle() > 0 ? 0 : 1;
    double const radius = side.profile.getRadius(end);
    if (radius > m_geom->getVertexTol() && !isOnAxis(before)) {
      if (Err const err = addArc(side, before, end, radius, &last)) return err;
    }

    Arr<EdgePnt> pnts;
    side.startEdge->getEdgePnts(&pnts);
    for (EdgePnt& pnt : pnts) rotateRevolvedUV(side.profile.getKind(), m_caps.getAngle(), pnt[1], pnt[1]);
    replaceEdgePnts(*side.endEdge, pnts);
    side.endEdge->setFace(1, face);
    side.endEdge->insertAfter(last, face, /*updateEnvelopes=*/true);
    return ERR_SUCCESS;
  }

  Err addArc(RevolvedSide const& side, RevolvedSide const& before, int end, double radius, Edge** out) {
    Arr<EdgePnt> pnts;
    if (resizeForArc(*m_geom, radius, m_caps.getAngle(), &pnts)) return ERR_TOPOLOGY;
    side.profile.sweepEnd(end, 0, m_caps.getAngle(), /*side=*/0, pnts);
    before.profile.sweepEnd(1 - end, 0, m_caps.getAngle(), /*side=*/1, pnts);

    EdgeHist const hist(SweptEdge, side.startEdge->getTag(), -1, -1);
    Face *const face = side.startEdge->getFace(1), *const otherFace = before.startEdge->getFace(1);
    auto* const arc = new Edge(m_geom, &hist, face, otherFace, /*flip=*/false, /*is3DArc=*/true);
    m_styles.apply(arc);
    replaceEdgePnts(*arc, pnts);
    arc->insertAfter(side.startEdge, face, /*updateEnvelopes=*/true);
    arc->insertBefore(before.startEdge, otherFace, /*updateEnvelopes=*/true);
    *out = arc;
    return ERR_SUCCESS;
  }

  Geometry* m_geom;
  RevolvedCaps& m_caps;
  int m_sideFaceKey0, m_auxFaceKey;
  SolidStyles m_styles;
  CreateRevolvedSolidOptions const* m_options;
};

}

Err createRevolvedSolid(double const* origin, double const* xAxis, double const* yAxis, double const* zAxis,
                        OwnerArr<CurveLoop> const& loops, double startAngle, double endAngle, Geometry* geometry,
                        int auxFaceKey, int edgeKey, bool startCapWithoutKey, bool endCapWithoutKey, ElementId gStyleId,
                        ElementId renderStyleId, Face** startCap, Face** endCap,
                        CreateRevolvedSolidOptions const* options, int sideFaceKey0) {
  if (s_useSolidOrShell.isSet()) {
    return createRevolvedSolidOrShell(origin, xAxis, yAxis, zAxis, loops, startAngle, endAngle, geometry, auxFaceKey,
                                      edgeKey, startCapWithoutKey, endCapWithoutKey, gStyleId, renderStyleId, startCap,
                                      endCap, options);
  }
  if (startCap) *startCap = nullptr;
  if (endCap) *endCap = nullptr;
  Frame const frame(origin, xAxis, yAxis, zAxis);
  if (!frame.isOrthonormal() || !frame.isRightHanded())
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "createRevolvedSolid: frame for revolution is not valid.");
  if (!geometry || loops.empty()) return ERR_BAD_ARGUMENTS;
  if (!geometry->getCurGeomGenerator())
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "createRevolvedSolid: the geometry has no generator.");
  OwnerArr<CurveLoop> const profile = putLineEndsOnAxis(loops, frame, geometry->getVertexTol());
  double const angle = std::fabs(endAngle - startAngle);
  if (angle > ALMOST_FULL_TURN) {
    if (angle <= FULL_TURN_BOUND) endAngle = startAngle + std::copysign(TWO_PI, endAngle - startAngle);
    return createFullTurnRevolvedFaces(origin, xAxis, yAxis, zAxis, profile, startAngle, endAngle, geometry, auxFaceKey,
                                       edgeKey, gStyleId, renderStyleId, options, sideFaceKey0);
  }
  if (!(angle > DOUBLE_EPS)) return ERR_BAD_ARGUMENTS;

  RevolvedCaps caps(geometry, frame, startAngle, endAngle);
  Err const err = caps.add(profile, startCapWithoutKey ? -1 : auxFaceKey, endCapWithoutKey ? -1 : auxFaceKey, edgeKey);
  if (startCap) *startCap = caps.getCap(0);
  if (endCap) *endCap = caps.getCap(1);
  if (err) return err;
  if (!caps.pairEdges()) return A_FAIL(ERR_FAILURE, 5, "Inconsistency in createRevolvedSolid");
  if (Err const moved = caps.moveApart()) return moved;
  return SideFacesBuilder(geometry, caps, sideFaceKey0, auxFaceKey, {gStyleId, renderStyleId}, options).build();
}
