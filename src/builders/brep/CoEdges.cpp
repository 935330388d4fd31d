// Puts edges into loops.
//
// The first co-edge of an edge gives it its points, with their parameters on its face; the second adds the parameters of the
// same points on the other face.
#include "basalt/Host.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/geometry/TrfUV.h"
#include "builders/brep/BRepBuilder.h"
#include "builders/brep/BRepBuilderEdgeGeometry.h"
#include "builders/brep/CoEdgesAtSingularities.h"
#include "builders/brep/SplineTolInfoForBRepBuilder.h"
#include "intersection/SurfaceQueries.h"
#include "intersection/edgeCrossings/EdgesMeet.h"
#include "pictor/curves/splines/GNurbSpline.h"
#include "surfaces/SimplifySurface.h"
#include "surfaces/Surface.h"
#include "surfaces/parameters/SurfParamSpaceCurve.h"
#include "surfaces/parameters/SurfParamTrf.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/validation/GeomValidationOptions.h"

static char const A_SOURCE[] = "BRepBuilder";

namespace {

// What a co-edge changes in its edge, to be put back when the co-edge is refused.
class EdgeBefore {
 public:
  explicit EdgeBefore(Edge const& edge)
      : m_flags(edge.m_edgeFlags), m_first(edge.m_first), m_last(edge.m_last), m_pnts(edge.m_pnts) {}
  void restore(Edge* edge, int faceIdx) const {
    edge->notifyWatcherBeforeChange();
    edge->setFace(faceIdx, nullptr);
    edge->m_edgeFlags = m_flags;
    edge->m_first = m_first;
    edge->m_last = m_last;
    edge->m_pnts = m_pnts;
  }

 private:
  uint8_t m_flags;
  EdgePnt m_first, m_last;
  Arr<EdgePnt> m_pnts;
};

}

[[noreturn]] static void throwForRefusedCoEdge(FunctionId const& caller, Err err, BRepBuilderGeometryId edgeId) {
  long const id = edgeId.dbgGetAsInteger();
  if (err == ERR_GAP)
    throw ArgumentException(caller, "edgeId",
                            "Gap between current and previous co-edges in BRepBuilder::addCoEdgeInternal_(): check "
                            "that edge-curve orientations and co-edge flipped-flags are correct.");
  if (err == ERR_OFF_CURVE)
    throw ArgumentException(
        caller, "edgeId",
        AString::format("BRepBuilder::addCoEdgeInternal_() cannot assign edge geometry for edge %ld due to "
                        "inaccuracies between the coedge and its defining curve.",
                        id));
  throw InvalidOperationException(
      caller, AString::format("BRepBuilder::addCoEdgeInternal_() cannot assign edge geometry for edge %ld.", id));
}

BRepBuilderGeometryId BRepBuilder::addCoEdgeInternal_(FunctionId const& caller, BRepBuilderGeometryId loopId,
                                                      BRepBuilderGeometryId edgeId, bool bEdgeFlipped,
                                                      SurfParamSpaceCurve const* coEdgeCurve) {
  EdgeLoop* const loop = findLoop(loopId);
  Face* const face = loop ? loop->getFace() : nullptr;
  if (!face) throw ArgumentException(caller, "loopId", "Null face for loop in BRepBuilder::addCoEdgeInternal_().");
  Edge* const edge = findEdge(edgeId);
  if (edge && edge->getFace(0) && edge->getFace(1))
    throw ArgumentException(caller, "edgeId",
                            "This edge is already referenced by two co-edges. A Tavro edge may not be referenced by "
                            "more than two co-edges.");

  bool isFirst = false, isFlipped = false;
  int faceIdx = 0;
  if (!edge || getCoEdgeFaceIdxAndFlippedFlag_(edge, bEdgeFlipped, &isFirst, &faceIdx, &isFlipped))
    throw InternalException(caller,
                            "BRepBuilder::addCoEdgeInternal_() cannot determine co-edge's face or the edge's flipped "
                            "flag.");
  if (!isFirst) {
    if (isFlipped != edge->isFlipped())
      throw ArgumentException(caller, "bEdgeFlipped",
                              "Inconsistency in BRepBuilder::addCoEdgeInternal_(): are two co-edges of an edge "
                              "inconsistently oriented?");
    if (edge->getFace(1 - faceIdx) == face)
      throw ArgumentException(caller, "edgeId", "The edge has already been added to this face.");
  }
  BRepBuilderEdgeGeometry const* const edgeGeom = getBRepBuilderEdgeGeom_(edgeId);
  if (!edgeGeom) throw InternalException(caller, "Null edge geometry in BRepBuilder::addCoEdgeInternal_().");

  EdgeBefore const before(*edge);
  if (isFlipped != edge->isFlipped()) {
    edge->notifyWatcherBeforeChange();
    edge->m_edgeFlags ^= EF_FLIPPED;
  }
  edge->setFace(faceIdx, face);
  if (Err const err = assignOrUpdateEdgeGeometry(edge, *edgeGeom, isFirst, faceIdx, coEdgeCurve, loop->last())) {
    // Unless the whole geometry has gone, a corrected co-edge may follow.
    if (findEdge(edgeId)) {
      before.restore(edge, faceIdx);
      if (isFirst)
        forgetEdgeGeometry(edge);
      else
        m_coEdgeUVCurveMap.erase({edge, faceIdx});
    }
    throwForRefusedCoEdge(caller, err, edgeId);
  }
  loop->append(edge, /*updateEnvelopes=*/false);
  return getNextId_();
}

// The points of an edge

// Parameters that are periodic are found by going on from the last point, in the direction of the loop.
static bool mustProjectAgainstCurve(Edge const* edge, int faceIdx, Surface const& surface) {
  return !edge->runsWithLoop(faceIdx) && (surface.isParamCyclic(0) || surface.isParamCyclic(1));
}

Err BRepBuilder::assignOrUpdateEdgeGeometry_(Edge* edge, BRepBuilderEdgeGeometry const& edgeGeom,
                                             bool firstCoEdgeForEdge, int faceIdx,
                                             SurfParamSpaceCurve const* coEdgeCurve, Edge const* prevEdge) {
  if (!m_pGeom)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8,
                  "BRepBuilder::assignOrUpdateEdgeGeometry_() called for an invalid BRepBuilder (null geometry).");
  if (faceIdx < 0 || faceIdx > 1)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for BRepBuilder::assignOrUpdateEdgeGeometry_().");
  Face* const face = edge->getFace(faceIdx);
  if (!face)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8,
                  "Invalid input for BRepBuilder::assignOrUpdateEdgeGeometry_() - edge has no face for the given "
                  "index.");
  if (!face->getSurface())
    return A_FAIL(ERR_BAD_ARGUMENTS, 8,
                  "Invalid input for BRepBuilder::assignOrUpdateEdgeGeometry_() - face of the edge has no surface.");
  GCurve const* const edgeCurve = edgeGeom.getGCurve();
  if (!edgeCurve)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8,
                  "Invalid input for BRepBuilder::assignOrUpdateEdgeGeometry_() - no 3D edge-curve.");
  if (!edgeCurve->isBound())
    return A_FAIL(ERR_BAD_ARGUMENTS, 8,
                  "Invalid input for BRepBuilder::assignOrUpdateEdgeGeometry_() - unbounded 3D edge-curve.");

  SurfParamSpaceCurve const* const usableCurve =
      adoptCoEdgeCurve(edge, *edgeCurve, firstCoEdgeForEdge, faceIdx, coEdgeCurve, prevEdge);
  if (firstCoEdgeForEdge) {
    if (edgeGeom.getEdgeGeomType() != BRepBuilderEdgeGeomType::LinearEdgeEndPnts3D &&
        !m_edgesWithGeometry.insert(edge).second)
      A_WARN(8, "Duplicate edge tags in BRepBuilder?");
    if (Err const err = setEdgePntsForFirstFace(edge, *edgeCurve, faceIdx, usableCurve)) return err;
  } else if (setEdgePntsForSecondFace(edge, faceIdx, usableCurve)) {
    return A_FAIL(ERR_FAILURE, 8,
                  "BRepBuilder::assignOrUpdateEdgeGeometry_() cannot compute uv-coordinates for the second co-edge of "
                  "an edge.");
  }

  bool accurate = false;
  if (checkEdgeCurveAccuracy(edgeCurve, edge, faceIdx, &accurate))
    A_WARN(5,
           "BRepBuilder::assignOrUpdateEdgeGeometry_() cannot verify the accuracy of an edge-edgeCurve3D; proceeding "
           "withtout verification.");
  else if (!accurate)
    return ERR_OFF_CURVE;

  BRepBuilderGeometryId const faceId = m_idCorrespondence.find(face);
  if (faceId == BRepBuilderGeometryId()) {
    A_WARN(8, "BRepBuilder could not find a face's id in its internal map.");
    emptyGeometry();
    return ERR_FAILURE;
  }
  bool const hasPredefinedEnvelope = m_faceIdToPredefinedEnvelopeMap[faceId];
  if (prevEdge)
    if (Err const err = joinToPreviousCoEdge(prevEdge, edge, face, hasPredefinedEnvelope)) return err;
  if (!hasPredefinedEnvelope) edge->updateLoopAndFaceEnvelopes(/*wholeEdge=*/true);
  return ERR_SUCCESS;
}

SurfParamSpaceCurve const* BRepBuilder::adoptCoEdgeCurve(Edge const* edge, GCurve const& edgeCurve,
                                                         bool firstCoEdgeForEdge, int faceIdx,
                                                         SurfParamSpaceCurve const* coEdgeCurve, Edge const* prevEdge) {
  // Kept even if it can't serve now: edges that turn out too coarse are refined with it.
  Owner<SurfParamSpaceCurve>& kept = m_coEdgeUVCurveMap[{edge, faceIdx}];
  if (!coEdgeCurve || areCoEdgeCurvesDisabled()) return nullptr;
  BRepBuilderGeometryId const faceId = m_idCorrespondence.find(edge->getFace(faceIdx));
  if (faceId == BRepBuilderGeometryId()) A_WARN(8, "BRepBuilder could not find a face's id in its internal map.");
  auto const trf = m_faceIdToSurfParamTrfMap.find(faceId);
  if (trf == m_faceIdToSurfParamTrfMap.end()) return nullptr;
  if (!trf->second)
    return A_FAIL(nullptr, 8,
                  "Inconsistency: BRepBuilder::m_faceIdToSurfParamTrfMap maps a face to a null Owner<SurfParamTrf>.");
  kept = trf->second->transformSurfParamSpaceCurve(coEdgeCurve);
  bool const isUsable =
      kept && shouldUseCoEdgeUVCurve(edge, faceIdx, &edgeCurve, firstCoEdgeForEdge, kept.get(), prevEdge);
  return isUsable ? kept.get() : nullptr;
}

static void dbgCheckC2ContinuityOfCurve(GCurve const& curve, TessEpsCntrl const& tols) {
  if (curve.curveType() != GCT_NURBS) return A_WARN(5, "Not a Nurbs curve - hence C2 continuous.");
  auto const& spline = static_cast<GNurbSpline const&>(curve);
  SplineTolInfoForBRepBuilder const tolInfo(SPLINE_TOL_FIXED, tols);
  auto const findBreaks = [&](bool checkG2) {
    Arr<ContinuityInfo> breaks;
    if (!spline.findC2Discontinuities(&breaks, /*minContinuity=*/nullptr, /*range=*/nullptr, &tolInfo, checkG2))
      return breaks;
    A_WARN(8, "pNurbSpline->findC2Discontinuities failed in dbgCheckC2ContinuityOfCurve");
    return Arr<ContinuityInfo>();
  };
  if (findBreaks(/*checkG2=*/false).empty()) return A_WARN(5, "C2 continuous Nurbs curve");
  if (findBreaks(/*checkG2=*/true).empty())
    return A_WARN(5, "Nurbs curve is G2-continuous but with C2-discontinuities.");
  A_WARN(5, "Nurbs curve is not G2-continuous (and hence not C2-continuous).");
}

// The points come in the direction of the curve.
static Err projectOntoSurface(GCurve const& curve, Surface const& surface, bool againstCurve, TessEpsCntrl const& tols,
                              Arr<UV>* uvs) {
  Owner<GCurve> reversed;
  if (againstCurve) {
    reversed = curve.copy();
    if (!reversed) return A_FAIL(ERR_FAILURE, 8, "GCurve::copy() failed in BRepBuilder::assignOrUpdateEdgeGeometry_.");
    reversed->flip();
  }
  GCurve const& projected = reversed ? *reversed : curve;
  Arr<double[2]> pnts;
  if (surface.projectCurve(&projected, /*range=*/nullptr, /*dir=*/nullptr, tols, &pnts)) {
    if (DebugModes::ZQPBRepBuilderValidateAll.isSet()) dbgCheckC2ContinuityOfCurve(projected, tols);
    return A_FAIL(
        ERR_FAILURE, 8,
        "BRepBuilder::assignOrUpdateEdgeGeometry_() cannot compute uv-coordinates for the first co-edge of an "
        "edge.");
  }
  int const n = pnts.size();
  uvs->resize(n);
  for (int i = 0; i < n; ++i) {
    double const* const pnt = pnts[againstCurve ? n - 1 - i : i];
    (*uvs)[i] = UV(pnt[0], pnt[1]);
  }
  return ERR_SUCCESS;
}

Err BRepBuilder::setEdgePntsForFirstFace(Edge* edge, GCurve const& edgeCurve, int faceIdx,
                                         SurfParamSpaceCurve const* coEdgeCurve) {
  Surface const& surface = *edge->getFace(faceIdx)->getSurface();
  Arr<UV> uvs;
  if (!coEdgeCurve || computeCoEdgeUVsFromUVCurve(edge, faceIdx, &edgeCurve, coEdgeCurve, /*numPnts=*/0, &uvs))
    if (Err const err = projectOntoSurface(edgeCurve, surface, mustProjectAgainstCurve(edge, faceIdx, surface),
                                           m_tessEpsCntrl, &uvs))
      return err;
  if (uvs.size() < 2)
    return A_FAIL(ERR_FAILURE, 8, "Invalid number of points in BRepBuilder::assignOrUpdateEdgeGeometry_.");
  for (UV const& uv : uvs)
    if (edge->addEdgePnt(faceIdx, uv, /*updateEnvelopes=*/false, /*ignored=*/false, /*startFresh=*/false))
      return A_FAIL(ERR_FAILURE, 8, "addEdgePnt() failed in BRepBuilder::assignOrUpdateEdgeGeometry_.");
  return ERR_SUCCESS;
}

Err BRepBuilder::setEdgePntsForSecondFace_(Edge* edge, int faceIdx, SurfParamSpaceCurve const* coEdgeCurve) const {
  if (faceIdx < 0 || faceIdx > 1)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for BRepBuilder::setEdgePntsForSecondFace_().");
  if (coEdgeCurve && !edge->recomputePntsForFace(faceIdx, /*reverseParam=*/false, coEdgeCurve)) return ERR_SUCCESS;

  Face const* const face = edge->getFace(faceIdx);
  Surface const* const surface = face ? face->getSurface() : nullptr;
  if (!surface) return A_FAIL(ERR_FAILURE, 8, "Null surface in BRepBuilder::setEdgePntsForSecondFace_().");
  Err const err =
      edge->recomputePntsForFace(faceIdx, mustProjectAgainstCurve(edge, faceIdx, *surface), /*curve=*/nullptr);
  return err && err != ERR_SINGULAR ? ERR_FAILURE : err;
}

// The projection puts an edge near the middle of what the face has so far, which may be a period away from the previous edge.
static Err moveBesidePreviousCoEdge(Edge const* prevEdge, Edge* edge, Face const* face) {
  int const side = edge->getSide(face);
  UV end, start;
  prevEdge->getEndUV(prevEdge->getSide(face), 1, end);
  edge->getEndUV(side, 0, start);
  UV moved = start;
  moveUVBeside(*face->getSurface(), end, moved);
  TrfUV shift;
  shift.m_t = moved - start;
  return edge->recomputePntsForTrf(side, shift);
}

Err BRepBuilder::joinToPreviousCoEdge(Edge const* prevEdge, Edge* edge, Face const* face,
                                      bool hasPredefinedEnvelope) const {
  if (!hasPredefinedEnvelope) {
    Err const err = adjustEdgeForPeriodicityAtASingularity(prevEdge, edge, face, &m_tessEpsCntrl);
    if (err && err != ERR_UNSUPPORTED)
      A_WARN(5,
             "adjustEdgeForPeriodicityAtASingularity failed in BRepBuilder::assignOrUpdateEdgeGeometry_(); the "
             "EdgeLoop may be invalid.");
  }
  auto const theyMeet = [&] {
    bool atSingularPnt = false;
    return twoEdgesMeetOnFace(prevEdge, edge, face, m_tessEpsCntrl, GVW_SILENT, &atSingularPnt) || atSingularPnt;
  };
  if (theyMeet()) return ERR_SUCCESS;
  if (!hasPredefinedEnvelope && !moveBesidePreviousCoEdge(prevEdge, edge, face) && theyMeet()) return ERR_SUCCESS;
  if (DebugModes::ZQPBRepBuilderValidateAll.isSet()) dbgCheckEdgeGap(prevEdge, edge, face);
  return A_FAIL(ERR_GAP, 5,
                "There is a gap between the previous co-edge and the current co-edge; conversion of this BRep will be "
                "aborted.");
}

// The descriptions of edges

Err BRepBuilder::setBRepBuilderEdgeGeom_(BRepBuilderGeometryId edgeId, BRepBuilderEdgeGeometry const& edgeGeom) {
  if (!isValidEdgeId(edgeId))
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for BRepBuilder::setBRepBuilderEdgeGeom_().");
  if (m_edgeIdToEdgeGeomMap.contains(edgeId))
    return A_FAIL(ERR_BAD_ARGUMENTS, 8,
                  "Invalid input for BRepBuilder::getBRepBuilderEdgeGeom_(); edge id is already in "
                  "EdgeIdToEdgeGeomMap.");
  Owner<BRepBuilderEdgeGeometry> copy = edgeGeom.copy();
  if (!copy)
    return A_FAIL(ERR_FAILURE, 8,
                  "BRepBuilder::setBRepBuilderEdgeGeom_() cannot copy the input BRepBuilderEdgeGeometry.");
  m_edgeIdToEdgeGeomMap[edgeId] = std::move(copy);
  return ERR_SUCCESS;
}
