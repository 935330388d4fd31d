#include "solids/revolve/CreateRevolvedSolid_V0.h"

#include <cmath>

#include "basalt/diagnostics/Reports.h"
#include "history/FaceHist.h"
#include "history/HistTypes.h"
#include "solids/revolve/RevolvedCaps.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "CreateRevolvedSolid_OLD";

namespace {

// Makes the side faces between the caps. The profiles are never asked for a surface: all parameters are those of a SurfRev.
class SideFacesBuilder {
 public:
  SideFacesBuilder(Geometry* geometry, RevolvedCaps const& caps, int auxFaceKey, ElementId gStyleId)
      : m_geom(geometry), m_caps(caps), m_auxFaceKey(auxFaceKey), m_gStyleId(gStyleId) {}

  Err build() const {
    for (int end : {0, 1}) applyStyle(*m_caps.getCap(end));
    for (Arr<RevolvedSide> const& sides : m_caps.getSides()) {
      for (RevolvedSide const& side : sides) {
        if (Err const err = addFace(side)) return err;
      }
    }
    for (Arr<RevolvedSide> const& sides : m_caps.getSides()) {
      for (int i = 0; i < sides.size(); ++i) {
        if (Err const err = closeFace(sides[i], sides[i == 0 ? sides.size() - 1 : i - 1])) return err;
      }
    }
    return ERR_SUCCESS;
  }

 private:
  Err addFace(RevolvedSide const& side) const {
    Edge& edge = *side.startEdge;
    Frame const& frame = m_caps.getFrame();
    double const *const x = frame.m_x, *const y = frame.m_y, *const z = frame.m_z, *const origin = frame.m_origin;
    auto* const surface = new SurfRev(x, y, z, origin, side.profile.getCurve());
    FaceHist const hist(ExtrusionOfCurve, edge.getTag(), m_auxFaceKey);
    auto* const face = new Face(&hist, surface, m_geom, /*normalFlipped=*/false);
    applyStyle(*face);
    EdgeLoop* const loop = face->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false);

    Arr<double> params;
    if (side.profile.findParams(m_geom->getTessEpsCntrl(), &params) || params.size() != edge.numPnts())
      return ERR_TOPOLOGY;
    Arr<EdgePnt> pnts;
    edge.getEdgePnts(&pnts);
    for (int k = 0; k < pnts.size(); ++k) pnts[k].set(1, UV(0, params[k]));
    edge.setEdgePnts(pnts, /*updateEnvelopes=*/false);  // and it is no arc any more
    edge.setFace(1, face);
    loop->append(&edge, /*updateEnvelopes=*/true);
    return ERR_SUCCESS;
  }

  // Adds the arc of the vertex where the side before ends, also on the axis, and the edge of the end cap.
  Err closeFace(RevolvedSide const& side, RevolvedSide const& before) const {
    double const angle = m_caps.getAngle();
    int const end = angle > 0 ? 0 : 1;
    Face *const face = side.startEdge->getFace(1), *const otherFace = before.startEdge->getFace(1);
    double const radius = side.profile.getRadius(end);
    bool const isArc = radius > DOUBLE_EPS;
    EdgeHist const hist(SweptEdge, side.startEdge->getTag(), 0, -1);
    auto* const arc = new Edge(m_geom, &hist, face, otherFace, /*flip=*/false, isArc);
    applyStyle(*arc);
    Arr<EdgePnt> pnts;
    if (resizeForArc(*m_geom, radius, angle, &pnts)) return ERR_TOPOLOGY;
    side.profile.sweepEnd(end, 0, angle, /*side=*/0, pnts);
    before.profile.sweepEnd(1 - end, 0, angle, /*side=*/1, pnts);
    replaceEdgePnts(*arc, pnts);
    arc->insertAfter(side.startEdge, face, /*updateEnvelopes=*/true);
    arc->insertBefore(before.startEdge, otherFace, /*updateEnvelopes=*/true);

    side.startEdge->getEdgePnts(&pnts);
    for (EdgePnt& pnt : pnts) pnt[1][0] = angle;
    replaceEdgePnts(*side.endEdge, pnts);
    side.endEdge->setFace(1, face);
    side.endEdge->insertAfter(arc, face, /*updateEnvelopes=*/true);
    return ERR_SUCCESS;
  }

  void applyStyle(GNode& node) const {
    if (m_gStyleId != -1) node.setGStyleId(m_gStyleId);
  }

  Geometry* m_geom;
  RevolvedCaps const& m_caps;
  int m_auxFaceKey;
  ElementId m_gStyleId;
};

}

Err createRevolvedSolid_V0(double const* origin, double const* xAxis, double const* yAxis, double const* zAxis,
                           OwnerArr<CurveLoop> const& loops, double startAngle, double endAngle, Geometry* geometry,
                           int auxFaceKey, int edgeKey, bool startCapWithoutKey, bool endCapWithoutKey,
                           ElementId gStyleId) {
  double const angle = std::fabs(endAngle - startAngle);
  if (angle > FULL_TURN_BOUND) {
    if (auxFaceKey != -1 || edgeKey != -1) return ERR_BAD_ARGUMENTS;
    double const middle = (startAngle + endAngle) * 0.5;
    if (Err const err = createRevolvedSolid_V0(origin, xAxis, yAxis, zAxis, loops, startAngle, middle, geometry,
                                               /*auxFaceKey=*/0, /*edgeKey=*/0, /*startCapWithoutKey=*/true,
                                               /*endCapWithoutKey=*/false, gStyleId)) {
      return err;
    }
    return createRevolvedSolid_V0(origin, xAxis, yAxis, zAxis, loops, middle, endAngle, geometry, /*auxFaceKey=*/1,
                                  /*edgeKey=*/1, /*startCapWithoutKey=*/false, /*endCapWithoutKey=*/true, gStyleId);
  }
  if (!geometry || loops.empty() || !(angle > DOUBLE_EPS) || !geometry->getCurGeomGenerator()) return ERR_BAD_ARGUMENTS;

  RevolvedCaps caps(geometry, Frame(origin, xAxis, yAxis, zAxis), startAngle, endAngle);
  if (Err const err =
          caps.add(loops, startCapWithoutKey ? -1 : auxFaceKey, endCapWithoutKey ? -1 : auxFaceKey, edgeKey)) {
    return err;
  }
  if (!caps.pairEdges()) return A_FAIL(ERR_FAILURE, 5, "Inconsistency in createRevolvedSolid_V0");
  if (Err const err = caps.moveApart()) return err;
  return SideFacesBuilder(geometry, caps, auxFaceKey, gStyleId).build();
}
