#include "faceops/offsets/OffsetBoundaryBySideFaceHelper.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/loops/TrimCurvesOptions.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "FaceOffset";

OffsetBoundaryBySideFaceHelper::~OffsetBoundaryBySideFaceHelper() = default;

// The working copy

Err OffsetBoundaryBySideFaceHelper::init(crs::Map<Edge const*, Face*> const* sideFaces, bool computeNow) {
  if (m_initialized) return ERR_FAILURE;
  m_initialized = true;
  if (makeWorkFace(sideFaces)) return ERR_FAILURE;
  if (!computeNow) return ERR_SUCCESS;
  OwnerArr<CurveLoop> loops;
  return recomputeOffsetLoops(loops) || loops.empty() ? ERR_FAILURE : ERR_SUCCESS;
}

Err OffsetBoundaryBySideFaceHelper::makeWorkFace(crs::Map<Edge const*, Face*> const* sideFaces) {
  if (!m_pFace) return ERR_FAILURE;
  m_workGeom.reset(new Geometry(*m_pGeom));
  Face* const workFace = m_pFace->copy(/*hist=*/nullptr, m_workGeom.get(), /*copyEnvelope=*/true,
                                       /*geomTakesFace=*/true);
  if (!workFace) return ERR_FAILURE;
  for (EdgeLoop const* loop = m_pFace->getFirstLoop(); loop; loop = loop->nextLoop()) {
    EdgeLoop* const copy = workFace->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false);
    for (ConstEdgeLoopIter it(loop); !it.isDone(); it.increment()) {
      Face* const faceBeyond = it.data()->getOtherFace(m_pFace);
      Face* sideFace = faceBeyond;
      if (sideFaces) {
        if (auto const found = sideFaces->find(it.data()); found != sideFaces->end()) sideFace = found->second;
      }
      Edge const* const edge = addWorkEdge(it.data(), sideFace, copy);
      if (sideFace != faceBeyond) m_edgesWithOtherSideFace.insert(edge);
    }
    copy->updateEnvelope();
  }
  m_pWorkFace = workFace;
  return ERR_SUCCESS;
}

// Stored as it runs in the loop. No envelopes are updated along the way: the side face isn't ours.
Edge const* OffsetBoundaryBySideFaceHelper::addWorkEdge(Edge const* edge, Face* sideFace, EdgeLoop* loop) {
  int const side = edge->getSide(m_pFace);
  Arr<EdgePnt> pnts;
  edge->getEdgePnts(&pnts);
  if (!edgeRunsWithLoop(edge, side)) std::reverse(pnts.begin(), pnts.end());
  if (side == 1) {
    for (EdgePnt& pnt : pnts) pnt.swapSides();
  }
  auto* const copy =
      new Edge(m_workGeom.get(), /*hist=*/nullptr, loop->getFace(), sideFace, /*flip=*/false, /*is3DArc=*/false);
  copy->setEdgePnts(pnts, /*updateEnvelopes=*/false);
  copy->set3DArc(edge->is3DArc());
  loop->append(copy, /*updateEnvelopes=*/false);
  return copy;
}

// Distances

Err OffsetBoundaryBySideFaceHelper::setFaceOffset(Face const* sideFace, double distance) {
  if (!sideFace) return ERR_BAD_ARGUMENTS;
  auto const [entry, isNew] = m_faceOffsets.insert({sideFace, distance});
  if (!isNew && entry->second - DOUBLE_EPS > distance) return ERR_BAD_ARGUMENTS;
  m_hasMoved |= !almostEqual(distance, isNew ? 0 : entry->second);
  entry->second = distance;
  return ERR_SUCCESS;
}

Err OffsetBoundaryBySideFaceHelper::getFaceOffset(Edge const& edge, double* distance, Face const** sideFace) const {
  if (!m_pWorkFace) return ERR_FAILURE;
  Face const* const other = edge.getOtherFace(m_pWorkFace);
  if (!other) return ERR_NONE_FOUND;
  auto const entry = m_faceOffsets.find(other);
  if (distance) *distance = entry == m_faceOffsets.end() ? 0 : entry->second;
  if (sideFace) *sideFace = other;
  return ERR_SUCCESS;
}

// Loops with bridged gaps

static void endAtVertex(XYZ const& vertex, GCurve* prev, GCurve* next) {
  GCurve* const curves[] = {prev, next};
  XYZ feet[2], dirs[2];
  double params[2], dist;
  for (int i : {0, 1}) {
    double ends[2];
    curves[i]->getEndParams(ends);
    if (curves[i]->projectPoint(i == 0 ? vertex : feet[0], feet[i], &params[i], /*normalized=*/false, &dist) ||
        params[i] <= ends[0] || params[i] >= ends[1])
      return;
    curves[i]->evaluate(/*normalized=*/false, params[i], /*P=*/nullptr, /*D1=*/nullptr, /*D2=*/nullptr, dirs[i]);
  }
  if (dist > TessDefaults::VertexEps || vecsAreParallelApprox(dirs[0], dirs[1]) != 1) return;
  prev->setEndParam(1, params[0]);
  next->setEndParam(0, params[1]);
}

// Curves may run on past their edges. Where one goes on along the next, they overlap without a crossing.
static void removeOverlapsAtVertices(CurveLoop const& curves, OffsetCurveOrigins const& origins, Face const* face) {
  GCurve* prev = curves.getCurves().empty() ? nullptr : curves.getCurves().back().get();
  for (Owner<GCurve> const& curve : curves.getCurves()) {
    XYZ vertex;
    Edge const* const edge = origins.at(curve.get()).first;
    if (curve.get() != prev && !edge->evalxyz(0, face, vertex, nullptr, nullptr))
      endAtVertex(vertex, prev, curve.get());
    prev = curve.get();
  }
}

Err OffsetBoundaryBySideFaceHelper::createOffsetCurveLoops(OwnerArr<CurveLoop>& loops) {
  if (Err const err = init(/*sideFaces=*/nullptr, /*computeNow=*/false)) {
    return A_FAIL(err, 5, "Failed to init OffsetBoundaryBySideFaceHelper.");
  }
  TessEpsCntrl const tols;
  TrimCurvesOptions const options =
      TrimCurvesOptions(tols).connectNonInt().addJogsIfNotWithin().allowShortGaps().allowedJogsOverGaps(
          FARTHEST_MEETING_OVER_GAP);
  for (EdgeLoop const* loop = getFace()->getFirstLoop(); loop; loop = loop->nextLoop()) {
    if (loop->isOpen() || !loop->first()) continue;
    Owner<CurveLoop> curves;
    OffsetCurveOrigins origins;
    if (getOffsetCurves(loop, curves, &origins)) {
      return A_FAIL(ERR_FAILURE, 5, "Failed to offset curves in OffsetBoundaryBySideFaceHelper.");
    }
    removeOverlapsAtVertices(*curves, origins, getFace());
    Err const err = curves->trimCurvesToNbrs(options, /*removed=*/nullptr, /*cleanUp=*/true);
    if (err == ERR_SINGULAR || err == ERR_ALL_REMOVED) continue;  // the loop has vanished
    if (err) return A_FAIL(ERR_FAILURE, 5, "Failed to trim offset curves in OffsetBoundaryBySideFaceHelper.");
    if (curves->numCurves() == 0) continue;
    curves->updateOpenStatus(tols);
    loops.append(std::move(curves));
  }
  return ERR_SUCCESS;
}
