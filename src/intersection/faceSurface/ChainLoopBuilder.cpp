#include "intersection/faceSurface/ChainLoopBuilder.h"

#include <utility>

#include "basalt/diagnostics/Reports.h"
#include "curves/compare/CurveComparison.h"
#include "curves/loops/CurveLoop.h"
#include "pictor/curves/PolycurveFunctions.h"
#include "pictor/curves/Tolerances.h"

static char const A_SOURCE[] = "FaceInt";

Err ChainLoopBuilder::addStripPieces(int i, OwnerArr<GCurve>& pieces) {
  if (i < 0 || i >= m_pCurves->size()) return A_FAIL(ERR_FAILURE, 5, "Invalid input");
  while (!pieces.empty())
    if (addPiece(i, Owner<GCurve>(pieces.take(0)))) return ERR_FAILURE;
  return ERR_SUCCESS;
}

Err ChainLoopBuilder::addPiece(int i, Owner<GCurve> piece) {
  if (!piece) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input");
  ChainLoopEnd connections[2];
  findPieceConnections(i, *piece, connections);
  bool const isConnected = connections[0].m_loop >= 0 || connections[1].m_loop >= 0;
  return isConnected ? connectPiece(i, connections, std::move(piece)) : startNewLoop(i, std::move(piece));
}

// Only ends on the strip before count, so that pieces of one strip never join. Of several matches the last one stays.
void ChainLoopBuilder::findPieceConnections(int i, GCurve const& piece, ChainLoopEnd (&connections)[2]) const {
  XYZ pieceEnds[2];
  piece.getEnds(pieceEnds[0], pieceEnds[1]);
  double const tol = m_pTessEpsCntrl->getVertexEps();
  for (int m = 0; m < m_pLoops->size(); ++m) {
    CurveLoop const& loop = *(*m_pLoops)[m];
    for (int loopEnd = 0; loopEnd < 2; ++loopEnd) {
      if ((*m_pParams)[m][loopEnd].curve != i - 1) continue;
      XYZ pnt;
      (loopEnd == 0 ? loop.first() : loop.last())->getEnd(loopEnd, pnt);
      for (int pieceEnd = 0; pieceEnd < 2; ++pieceEnd)
        if (vecDistSqr(pnt, pieceEnds[pieceEnd]) < tol * tol) connections[pieceEnd] = {m, loopEnd};
      if (connections[0].m_loop >= 0 && connections[1].m_loop >= 0) return;
    }
  }
}

// The loop runs along the chain.
Err ChainLoopBuilder::startNewLoop(int i, Owner<GCurve> piece) {
  double ends[2];
  for (int end = 0; end < 2; ++end)
    if (projectOntoChain(i, *piece, end, /*severity=*/5, &ends[end])) return ERR_FAILURE;
  if (ends[1] < ends[0]) {
    piece->flip();
    std::swap(ends[0], ends[1]);
  }
  Owner<CurveLoop> loop(new CurveLoop(/*open=*/true));
  loop->appendOwned(std::move(piece));
  m_pLoops->append(std::move(loop));
  PolycurveParam const params[2] = {{i, ends[0]}, {i, ends[1]}};
  m_pParams->append(params);
  return ERR_SUCCESS;
}

Err ChainLoopBuilder::connectPiece(int i, ChainLoopEnd const (&connections)[2], Owner<GCurve> piece) {
  ChainLoopEnd const &start = connections[0], &end = connections[1];
  if (start.m_loop >= 0 && end.m_loop >= 0 && start.m_loop != end.m_loop) {
    attachPiece(start, /*pieceEnd=*/0, std::move(piece));
    mergeLoops(start, end);
    return ERR_SUCCESS;
  }
  // A piece that closes a loop is attached by its start: the loop then ends where it began.
  if (start.m_loop == end.m_loop && repeatsLoop(*piece, *(*m_pLoops)[start.m_loop])) return ERR_SUCCESS;
  int const pieceEnd = start.m_loop >= 0 ? 0 : 1;
  ChainLoopEnd const& to = connections[pieceEnd];
  double param;
  if (projectOntoChain(i, *piece, 1 - pieceEnd, /*severity=*/8, &param)) return ERR_FAILURE;
  attachPiece(to, pieceEnd, std::move(piece));
  (*m_pParams)[to.m_loop][to.m_end] = {i, param};
  return ERR_SUCCESS;
}

void ChainLoopBuilder::attachPiece(ChainLoopEnd const& to, int pieceEnd, Owner<GCurve> piece) {
  CurveLoop& loop = *(*m_pLoops)[to.m_loop];
  if (pieceEnd == to.m_end) piece->flip();
  if (to.m_end == 1) {
    loop.appendOwned(std::move(piece));
  } else {
    loop.insertOwnedBefore(std::move(piece), loop.first());
  }
}

// Moves the curves of one loop to that end of another where its own end lies.
void ChainLoopBuilder::mergeLoops(ChainLoopEnd const& to, ChainLoopEnd const& from) {
  CurveLoop &loop = *(*m_pLoops)[to.m_loop], &other = *(*m_pLoops)[from.m_loop];
  if (to.m_end == from.m_end) other.flip();
  OwnerArr<GCurve> curves;
  other.relinquishCurves(curves);
  if (to.m_end == 1) {
    for (int i = 0; i < curves.size(); ++i) loop.append(curves.release(i));
  } else {
    for (int i = curves.size() - 1; i >= 0; --i) loop.insertBefore(curves.release(i), loop.first());
  }
  (*m_pParams)[to.m_loop][to.m_end] = (*m_pParams)[from.m_loop][1 - from.m_end];
  m_pLoops->remove(from.m_loop);
  m_pParams->remove(from.m_loop);
}

// Coincident arcs may still be two parts of one circle.
bool ChainLoopBuilder::repeatsLoop(GCurve const& piece, CurveLoop const& loop) const {
  if (loop.numCurves() != 1 || !curvesAreCoincident(&piece, loop.first())) return false;
  XYZ middle;
  piece.evaluate(/*normalized=*/true, 0.5, middle);
  double param, dist;
  return !loop.first()->invertPoint(middle, &param, &dist) && dist <= m_pTessEpsCntrl->getVertexEps();
}

// The raw parameter on the chain's curve at an end of the piece.
Err ChainLoopBuilder::projectOntoChain(int i, GCurve const& piece, int end, int severity, double* param) const {
  GCurve const& curve = *(*m_pCurves)[i];
  XYZ pnt, foot;
  piece.getEnd(end, pnt);
  bool inside;
  if (curve.projectPoint(pnt, foot, param, /*normalized=*/false, /*dist=*/nullptr, &inside, /*extended=*/true))
    return ERR_FAILURE;
  if (inside) return ERR_SUCCESS;
  // Pieces may reach beyond their strip by the vertex tolerance.
  for (int curveEnd = 0; curveEnd < 2; ++curveEnd) {
    XYZ endPnt;
    curve.getEnd(curveEnd, endPnt);
    if (vecDist(foot, endPnt) > m_pTessEpsCntrl->getVertexEps()) continue;
    *param = curve.getEndParam(curveEnd);
    return ERR_SUCCESS;
  }
  return A_FAIL(ERR_FAILURE, severity, "Unexpected");
}
