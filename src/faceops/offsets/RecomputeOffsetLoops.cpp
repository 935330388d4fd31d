// What is new in an offset boundary since the last time.
#include <set>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/CurvePredicates.h"
#include "curves/loops/CurveLoopsFromCurves.h"
#include "faceops/offsets/OffsetBoundaryBySideFaceHelper.h"

static char const A_SOURCE[] = "FaceOffset";

// The lines that connect offset curves have no edge.
static std::set<GCurve const*> findConnectingLines(OffsetBoundaryResult const& result) {
  std::set<GCurve const*> lines;
  for (int i = 0; i < result.first.size(); ++i)
    for (Owner<GCurve> const& curve : result.first[i]->getCurves()) lines.insert(curve.get());
  for (auto const& [edge, records] : result.second)
    for (auto const& [distance, curve] : records) lines.erase(curve);
  return lines;
}

// For each new curve, those that its edge had before at the same distance. A connecting line may lie on any.
using FormerCurves = crs::Map<GCurve const*, Arr<GCurve const*>>;

static FormerCurves findFormerCurves(OffsetBoundaryResult const& current, OffsetBoundaryResult const& last,
                                     std::set<GCurve const*> const& connectingLines) {
  FormerCurves former;
  for (auto const& [edge, records] : current.second) {
    auto const before = last.second.find(edge);
    if (before == last.second.end()) continue;
    for (auto const& [distance, curve] : records) {
      for (int i = before->second.size() - 1; i >= 0; --i) {
        auto const& [formerDistance, formerCurve] = before->second[i];
        if (almostEqual(formerDistance, distance)) former[curve].append(formerCurve);
      }
    }
  }
  for (GCurve const* line : connectingLines)
    for (int i = 0; i < last.first.size(); ++i)
      for (Owner<GCurve> const& curve : last.first[i]->getCurves()) former[line].append(curve.get());
  return former;
}

// Without them the new cuts wouldn't reach the old ones.
static void keepShortPieces(GCurve const* curve, GCurve const* previous, Arr<GCurve*>* pieces) {
  Arr<GCurve*> allPieces;
  if (removeCurveOverlaps(curve, previous, TessEpsCntrl().getVertexEps(), &allPieces) &&
      allPieces.size() > pieces->size()) {
    std::swap(*pieces, allPieces);
  }
  for (GCurve* piece : allPieces) delete piece;
}

// True: pieces has received what the first former curve that overlaps leaves of the curve.
static bool removeOverlapsWithPreviousCurves(GCurve const* curve, FormerCurves const& former, double tol,
                                             Arr<GCurve*>* pieces) {
  auto const found = former.find(curve);
  if (found == former.end()) return false;
  for (GCurve const* previous : found->second) {
    if (!removeCurveOverlaps(curve, previous, tol, pieces)) continue;
    keepShortPieces(curve, previous, pieces);
    return true;
  }
  return false;
}

Err OffsetBoundaryBySideFaceHelper::recomputeOffsetLoops(OwnerArr<CurveLoop>& newCuts) {
  OffsetBoundaryResult result;
  if (Err const err = offsetFaceBoundary(result, /*forSplit=*/true)) return err;
  if (Err const err = removeCoincidentCurves(result, &newCuts)) return err;
  m_lastResult = std::move(result);
  m_hasMoved = false;
  return ERR_SUCCESS;
}

Err OffsetBoundaryBySideFaceHelper::removeCoincidentCurves(OffsetBoundaryResult const& result,
                                                           OwnerArr<CurveLoop>* newCuts) const {
  std::set<GCurve const*> const connectingLines = findConnectingLines(result);
  FormerCurves const former = findFormerCurves(result, m_lastResult, connectingLines);
  TessEpsCntrl const& tols = m_pGeom->getTessEpsCntrl();
  Arr<GCurve const*> cuts;
  OwnerArr<GCurve> ownedPieces;
  for (int i = result.first.size() - 1; i >= 0; --i) {
    for (Owner<GCurve> const& curve : result.first[i]->getCurves()) {
      // Without short ones the cuts beside them would end inside the face.
      if (result.first[i]->isOpen() && curve->isTooShort()) continue;
      // Connecting lines may come to lie close beside former ones.
      bool const mustBeExact = curve->isTooShort() || connectingLines.count(curve.get());
      double const tol = mustBeExact ? tols.getVertexEps() : tols.getShortCurveTol();
      Arr<GCurve*> pieces;
      if (!removeOverlapsWithPreviousCurves(curve.get(), former, tol, &pieces)) cuts.append(curve.get());
      for (GCurve* piece : pieces) {
        ownedPieces.append(piece);
        // Shorter ones can't be chained. Along the boundary nothing is missing without them.
        if (!piece->isDegenerate(2 * tols.getVertexEps())) cuts.append(piece);
      }
    }
  }
  ShortCurveRequest const request{/*m_allowShortCurves=*/true};
  Err const err = getCurveLoopsFromCurvesOLD(cuts, newCuts, /*tooShort=*/nullptr, &request);
  return err ? A_FAIL(err, 8, "Problem in OffsetBoundaryBySideFaceHelper::removeCoincidentCurves.") : ERR_SUCCESS;
}
