#include "solids/revolve/CreateRevolvedSolidOrShell.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/DebugMode.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/CurvePredicates.h"
#include "curves/loops/CurveLoop.h"
#include "curves/loops/CurveLoopArrays.h"
#include "history/GeomGeneratorUtil.h"
#include "history/HistTypes.h"
#include "solids/blends/CappingShell.h"
#include "solids/revolve/CapEdges.h"
#include "solids/revolve/CreateFullTurnRevolvedFaces.h"
#include "solids/revolve/RevolvedFaceBuilder.h"
#include "surfaces/analytic/Plane.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "CreateRevolved";

static DebugModes::DebugMode const s_dontFlipLoops("CreateRevolvedSolidOrShell_DontFlipLoops", 5,
                                                   "Do not flip the curve loops in createRevolvedSolidOrShell");

namespace {

void flipLoops(OwnerArr<CurveLoop> const& loops) {
  for (int i = 0; i < loops.size(); ++i) loops[i]->flip();
}

// The loop that reaches farthest from the axis is no hole, and tells for all. -1 for shells, which may look either way.
int findOutline(OwnerArr<CurveLoop> const& loops, Frame const& frame, bool* isAhead = nullptr) {
  double farthest = -1;
  int outline = -1;
  for (int i = 0; i < loops.size(); ++i) {
    if (loops[i]->isOpen()) return -1;
    double behind = 0, ahead = 0;
    if (computeCurveLoopExtents(loops[i], frame.m_origin, frame.m_x, TessEpsCntrl(), &behind, &ahead) ||
        std::max(behind, ahead) <= farthest)
      continue;
    farthest = std::max(behind, ahead);
    outline = i;
    if (isAhead) *isAhead = ahead > behind;
  }
  return outline;
}

bool isInsideOut(OwnerArr<CurveLoop> const& loops, Frame const& frame) {
  bool isAhead = false;
  int const outline = findOutline(loops, frame, &isAhead);
  return outline >= 0 && loops[outline]->isCCW(frame.m_y, TessEpsCntrl()) == isAhead;
}

// It changes places with a hole that comes first. Other loops keep their order, and with it the tags of their faces.
void putOutlineFirst(OwnerArr<CurveLoop>& loops, Frame const& frame) {
  int const outline = loops.size() > 1 ? findOutline(loops, frame) : 0;
  auto const isCCW = [&](int i) { return loops[i]->isCCW(frame.m_y, TessEpsCntrl()); };
  if (outline > 0 && isCCW(outline) != isCCW(0)) std::swap(loops.slot(0), loops.slot(outline));
}

// --- Side faces

struct SideFaceKeys {
  FaceHist face;
  EdgeHist profileEdges[2];  // at the start and at the end of the turn
  EdgeHist arcs[2];          // of the first and of the second vertex
};

// Puts the arc that the neighbour made on the face too, on side 1.
void shareArc(Edge& arc, RevolvedFaceBuilder const& builder, int end) {
  Arr<EdgePnt> pnts;
  arc.getEdgePnts(&pnts);
  builder.placeArc(end, /*side=*/1, pnts);
  arc.setFace(1, builder.getFace());
  replaceEdgePnts(arc, pnts);
}

// Adds the arcs of both vertices, or those that are given already. Null: the vertex lies on the axis.
Err addArcs(RevolvedFaceBuilder const& builder, EdgeHist const (&hists)[2], bool swapEnds, Edge* (&arcs)[2]) {
  for (int end : {0, 1}) {
    double const radius = builder.getArcRadius(end);
    if (radius <= DOUBLE_EPS) continue;
    if (arcs[end]) {
      shareArc(*arcs[end], builder, end);
    } else {
      Arr<EdgePnt> pnts;
      if (builder.resizeForArc(radius, &pnts)) return ERR_TOPOLOGY;
      builder.placeArc(end, /*side=*/0, pnts);
      arcs[end] = builder.addArc(hists[end], /*isFlipped=*/(end == 0) != swapEnds, pnts);
    }
    Edge* const before = builder.getProfileEdge(swapEnds ? end : 1 - end);
    arcs[end]->insertAfter(before, builder.getFace(), /*updateEnvelopes=*/true);
  }
  return ERR_SUCCESS;
}

// The face looks to where its loop runs counter-clockwise. The arcs are taken from the neighbours or handed out for them.
// ERR_SINGULAR: the profile lies on the axis.
Err createRevolvedSideFace(Geometry* geom, Frame const& frame, GCurve const* profile, double angle,
                           SideFaceKeys const& keys, CreateRevolvedSolidOptions const* options, bool swapEnds,
                           Edge* (&arcs)[2]) {
  if (std::fabs(angle) >= FULL_TURN_BOUND)
    return A_FAIL(ERR_NOT_APPLICABLE, 5, "angle of revolution is more than 360 degrees");
  RevolvedFaceBuilder builder(geom, frame, profile, angle);
  if (Err const err = builder.addFace(&keys.face, options)) {
    arcs[0] = arcs[1] = nullptr;
    return err;
  }
  if (builder.addProfileEdges(keys.profileEdges[0], keys.profileEdges[1], swapEnds)) return ERR_TOPOLOGY;
  if (Err const err = addArcs(builder, keys.arcs, swapEnds, arcs)) {
    geom->removeFace(builder.getFace(), /*makeInactive=*/false);
    return err;
  }
  EdgeLoop const* const loop = builder.getLoop();
  if (loop->shouldBeCCW(/*face=*/nullptr) != loop->isCCW()) builder.getFace()->flipNormal();
  return ERR_SUCCESS;
}

// --- Caps

struct CapInfo {
  FaceHistType type;
  int key;
  int index;  // 0 at the start, 1 at the end
  int edgeKey;
};

// The edges that the side faces have along the curves bound the cap too.
Err createPlanarCapFace(OwnerArr<CurveLoop>& loops, Plane const& plane, CapInfo const& info, Geometry* geom,
                        Face** cap) {
  bool const isFlipped = !loops[0]->isCCW(plane.getNorm(), geom->getTessEpsCntrl());
  GeomGenerator& generator = *geom->getCurGeomGenerator();
  for (int i = 0; i < loops.size(); ++i) {
    for (Owner<GCurve> const& curve : loops[i]->getCurves()) {
      curve->setTag(reserveTag(generator, EdgeHist(CurveProjection, curve->getTag(), info.index, info.edgeKey)));
    }
  }
  FaceHist const hist(info.type, info.key, -1);
  *cap = geom->addFace(loops, plane, &hist, info.index, info.edgeKey, /*twoSided=*/false, /*edgeCurves=*/nullptr,
                       /*projectionDir=*/nullptr, /*edgesById=*/nullptr, isFlipped, /*useCurveIdsAsTags=*/true);
  return *cap ? ERR_SUCCESS : A_FAIL(ERR_FAILURE, 5, "Could not add face");
}

// Makes one edge of those that the caps have along a profile curve on the axis. They run against each other.
Err sewCapEdgesOnAxis(Geometry* geom, int startTag, int endTag) {
  GeomGenerator& generator = *geom->getCurGeomGenerator();
  auto* const startEdge = dynamic_cast<Edge*>(generator.getGeomFromIdForWrite(startTag));
  auto* const endEdge = dynamic_cast<Edge*>(generator.getGeomFromIdForWrite(endTag));
  if (!startEdge || !endEdge) return A_FAIL(ERR_FAILURE, 5, "Invalid edge tags");
  Face *const startCap = startEdge->getFace(0), *const endCap = endEdge->getFace(0);
  if (!startCap || !endCap) return A_FAIL(ERR_FAILURE, 5, "Invalid faces");
  int const count = startEdge->numPnts();
  if (endEdge->numPnts() != count) return A_FAIL(ERR_FAILURE, 5, "Unequal number of edge points");

  Arr<EdgePnt> pnts;
  startEdge->getEdgePnts(&pnts);
  for (int k = 0; k < count; ++k) pnts[k].set(1, endEdge->getPnt(count - 1 - k)[0]);
  XYZ onStartCap, onEndCap;
  startCap->evaluate(pnts[0][0], onStartCap);
  endCap->evaluate(pnts[0][1], onEndCap);
  if (vecDist(onStartCap, onEndCap) > TessEpsCntrl().getVertexEps())
    return A_FAIL(ERR_FAILURE, 5, "Error - Points are not equal");

  joinCapEdgesOnAxis(geom, startEdge, endCap, endEdge, pnts);
  return ERR_SUCCESS;
}

// --- The whole

class SolidOrShellBuilder {
 public:
  SolidOrShellBuilder(Geometry* geometry, Frame const& frame, double angle, int auxFaceKey, int edgeKey,
                      CreateRevolvedSolidOptions const* options)
      : m_geom(geometry),
        m_generator(*geometry->getCurGeomGenerator()),
        m_frame(frame),
        m_angle(angle),
        m_auxFaceKey(auxFaceKey),
        m_edgeKey(edgeKey),
        m_options(options),
        m_keepsLoops(s_dontFlipLoops.isSet()) {}

  // The loops stand at the start of the turn.
  void orientLoops(OwnerArr<CurveLoop> const& loops) const {
    if (m_keepsLoops) return;
    bool const isWrong = loops[0]->isOpen() || !loops[0]->isCCW(m_frame.m_y, TessEpsCntrl());
    if (isWrong != (m_angle < 0)) flipLoops(loops);
  }

  Err addSideFaces(CurveLoop const& loop) {
    int const count = loop.numCurves();
    bool const isClosed = !loop.isOpen(), swapEnds = m_keepsLoops && isClosed && m_angle >= 0;
    Arr<int> tags;  // of the edges at the start
    for (Owner<GCurve> const& curve : loop.getCurves()) tags.append(reserveTag(m_generator, getCapKey(*curve, 0)));

    Edge *firstArc = nullptr, *lastArc = nullptr;
    for (int k = 0; k < count; ++k) {
      GCurve const& curve = *loop.getCurves()[k];
      bool const isLast = k == count - 1;
      SideFaceKeys const keys = {FaceHist(ExtrusionOfCurve, tags[k], m_auxFaceKey),
                                 {getCapKey(curve, 0), getCapKey(curve, 1)},
                                 {EdgeHist(SweptEdge, tags[k], isClosed ? -1 : 0, -1),
                                  isClosed ? EdgeHist(SweptEdge, tags[isLast ? 0 : k + 1], -1, -1)
                                           : EdgeHist(SweptEdge, tags[isLast ? k : k + 1], isLast ? 1 : 0, -1)}};
      Edge* arcs[2] = {lastArc, isClosed && isLast ? firstArc : nullptr};
      Err const err = createRevolvedSideFace(m_geom, m_frame, &curve, m_angle, keys, m_options, swapEnds, arcs);
      if (err == ERR_SINGULAR) {
        m_onAxis.append({tags[k], reserveTag(m_generator, keys.profileEdges[1])});
      } else if (err) {
        return err;
      }
      if (k == 0) firstArc = arcs[0];
      lastArc = arcs[1];
    }
    return ERR_SUCCESS;
  }

  // The loops must be closed, and are used up.
  Err addCaps(OwnerArr<CurveLoop>& startLoops, int startCapKey, int endCapKey, Face** startCap, Face** endCap) const {
    Plane const startPlane(m_frame.m_x, m_frame.m_z, m_frame.m_origin);
    bool const arePlanar = lieParallelTo(startLoops, startPlane);
    Frame endFrame;
    Trf turn;
    if (turnFrame(m_frame, m_angle, &endFrame, &turn)) return ERR_TOPOLOGY;
    OwnerArr<CurveLoop> endLoops;
    for (int i = 0; i < startLoops.size(); ++i) {
      endLoops.append(startLoops[i]->transformLoop(turn));
      if (!endLoops[i]) return ERR_TOPOLOGY;
    }

    bool const keepsOwnSense = m_keepsLoops && m_angle >= 0;
    flipLoops(keepsOwnSense ? endLoops : startLoops);
    CapInfo const startInfo = {ExtrusionEnd0, startCapKey, 0, m_edgeKey};
    CapInfo const endInfo = {ExtrusionEnd1, endCapKey, 1, m_edgeKey};
    XYZ const startNormal = m_angle < 0 ? m_frame.m_y : -m_frame.m_y;
    XYZ const endNormal = m_angle < 0 ? -endFrame.m_y : endFrame.m_y;
    if (Err const err = addCap(startLoops, arePlanar ? &startPlane : nullptr, startNormal, startInfo, startCap))
      return err;
    Plane const endPlane(endFrame.m_x, endFrame.m_z, endFrame.m_origin);
    return addCap(endLoops, arePlanar ? &endPlane : nullptr, endNormal, endInfo, endCap);
  }

  Err sewOnAxis() const {
    for (auto const& tags : m_onAxis) {
      if (sewCapEdgesOnAxis(m_geom, tags.first, tags.second)) {
        return A_FAIL(ERR_FAILURE, 5, "Failure in sewing start and end faces at profile curves lying on axis");
      }
    }
    return ERR_SUCCESS;
  }

 private:
  EdgeHist getCapKey(GCurve const& curve, int capIndex) const {
    return EdgeHist(CurveProjection, curve.getTag(), capIndex, m_edgeKey);
  }

  static bool lieParallelTo(OwnerArr<CurveLoop> const& loops, Plane const& plane) {
    for (int i = 0; i < loops.size(); ++i) {
      Plane own;
      if (loops[i]->getPlane(&own, /*tols=*/nullptr, /*isDegenerate=*/nullptr, /*useStrata=*/false) ||
          !vecsAreParallel(own.getNorm(), plane.getNorm())) {
        return false;
      }
    }
    return true;
  }

  // Without a plane the cap may consist of several faces.
  Err addCap(OwnerArr<CurveLoop>& loops, Plane const* plane, XYZ const& normal, CapInfo const& info, Face** cap) const {
    Face* made = nullptr;
    if (plane) {
      if (createPlanarCapFace(loops, *plane, info, m_geom, &made))
        return A_FAIL(ERR_FAILURE, 5, "Failure in creating top/bottom planar face");
    } else {
      Arr<CurveLoop const*> bounds;
      for (int i = 0; i < loops.size(); ++i) bounds.append(loops[i]);
      double dir[3] = {normal.x, normal.y, normal.z};
      CappingHistInfo const hist = {info.type, info.key, CurveProjection, info.edgeKey, info.index};
      if (computeCappingShell(bounds, &dir, m_geom, hist, /*reversedLoops=*/false, /*trySingleFaceFirst=*/true, &made,
                              /*version=*/nullptr)) {
        return A_FAIL(ERR_FAILURE, 5, "Failure in creating cap faces");
      }
    }
    if (cap) *cap = made;
    return ERR_SUCCESS;
  }

  Geometry* m_geom;
  GeomGenerator& m_generator;
  Frame m_frame;
  double m_angle;
  int m_auxFaceKey, m_edgeKey;
  CreateRevolvedSolidOptions const* m_options;
  bool m_keepsLoops;
  Arr<std::pair<int, int>> m_onAxis;  // the tags of the edges that the caps have along curves on the axis
};

}

Err createRevolvedSolidOrShell(double const* origin, double const* xAxis, double const* yAxis, double const* zAxis,
                               OwnerArr<CurveLoop> const& loops, double startAngle, double endAngle, Geometry* geometry,
                               int auxFaceKey, int edgeKey, bool startCapWithoutKey, bool endCapWithoutKey,
                               ElementId gStyleId, ElementId renderStyleId, Face** startCap, Face** endCap,
                               CreateRevolvedSolidOptions const* options) {
  if (startCap) *startCap = nullptr;
  if (endCap) *endCap = nullptr;
  Frame const frame(origin, xAxis, yAxis, zAxis);
  if (!frame.isOrthonormal() || !frame.isRightHanded())
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "createRevolvedSolid: frame for revolution is not valid.");
  if (!geometry) return ERR_BAD_ARGUMENTS;
  double const angle = endAngle - startAngle;
  if (std::fabs(angle) > FULL_TURN_BOUND) {
    OwnerArr<CurveLoop> const outwards = copyCurveLoops(loops, /*keepTags=*/true);
    if (!s_dontFlipLoops.isSet() && isInsideOut(loops, frame)) flipLoops(outwards);
    return createFullTurnRevolvedFaces(origin, xAxis, yAxis, zAxis, outwards, startAngle, endAngle, geometry,
                                       auxFaceKey, edgeKey, gStyleId, renderStyleId, options,
                                       /*sideFaceKey0=*/ExtrusionOfCurve);
  }
  if (loops.empty() || !(std::fabs(angle) > DOUBLE_EPS) || !geometry->getCurGeomGenerator()) return ERR_BAD_ARGUMENTS;

  Frame startFrame;
  Trf turn;
  if (turnFrame(frame, startAngle, &startFrame, &turn)) return ERR_FAILURE;
  OwnerArr<CurveLoop> turned;
  bool isOpen = false;
  for (int i = 0; i < loops.size(); ++i) {
    turned.append(loops[i]->transformLoop(turn));
    if (!turned[i]) return ERR_FAILURE;
    isOpen = isOpen || turned[i]->isOpen();
  }

  putOutlineFirst(turned, startFrame);
  SolidOrShellBuilder builder(geometry, startFrame, angle, auxFaceKey, edgeKey, options);
  builder.orientLoops(turned);
  for (int i = 0; i < turned.size(); ++i) {
    if (Err const err = builder.addSideFaces(*turned[i])) return err;
  }
  if (isOpen) return ERR_SUCCESS;
  if (Err const err = builder.addCaps(turned, startCapWithoutKey ? -1 : auxFaceKey, endCapWithoutKey ? -1 : auxFaceKey,
                                      startCap, endCap)) {
    return err;
  }
  return builder.sewOnAxis();
}
