/*
 * Recognises a closed section that doubles back on itself, and joins the side faces that end on
 * it. stitchEdgesAtOpenEndOfClosedToOpenBlend drops the null edges, pairEdges uses the generator's
 * history to find which two lie on the same profile curve, and stitchPair merges each pair into
 * one two-sided edge. All pairs are known before the first is stitched, so edges that don't pair
 * up are found while the geometry is still unchanged.
 */
#include "solids/blends/StitchOpenEnd.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/compare/CurveComparison.h"
#include "history/GeomGenerator.h"
#include "history/HistTypes.h"
#include "solids/blends/BlendSection.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "CreateBlend";

Err isBlendSectionOpenEndOfClosedToOpenBlend(BlendSection const* section, bool* result) {
  if (result) *result = false;
  if (section && result && section->m_pPoint) return ERR_SUCCESS;
  bool const hasCurves = section && section->m_pLoop && (section->isOpen() || section->m_numCurves > 0);
  if (!result || !hasCurves)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for isBlendSectionOpenEndOfClosedToOpenBlend.");
  int const count = section->m_numCurves;
  if (section->isOpen() || count % 2 != 0) return ERR_SUCCESS;
  // The way back mirrors the way out: of 6 curves, 0 must match 5, 1 match 4 and 2 match 3. The
  // negative scale means that the two run in opposite directions.
  for (int k = 0; k < count / 2; ++k) {
    bool mapIsValid = false;
    TrfParam map;
    if (!curvesAreCoincident(section->m_curves[k], section->m_curves[count - 1 - k], /*transform=*/nullptr, &mapIsValid,
                             &map) ||
        !mapIsValid || map.m_scale >= -DOUBLE_EPS)
      return ERR_SUCCESS;
  }
  *result = true;
  return ERR_SUCCESS;
}

namespace {

// Both lie on the same curve of the open profile.
struct EdgePair {
  Edge *first, *second;
};

// Of the section's curve under the edge.
Err findCurveTag(GeomGenerator const& generator, Edge const& edge, int* curveTag) {
  // The edge's history gives the tag of the section's curve, and that curve's history in pairEdges
  // gives the curve of the open profile.
  if (edge.getTag() == -1)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for stitchEdgesAtOpenEndOfClosedToOpenBlend: unset edge tag.");
  EdgeHist hist;
  if (generator.getEdgeHistForIdAndType(edge.getTag(), MSSBCurveEdge, &hist))
    return A_FAIL(ERR_FAILURE, 5, "Edge history not found.");
  *curveTag = hist.getKeys()[1];
  return *curveTag == -1 ? A_FAIL(ERR_FAILURE, 5, "Unexpected edge history: unset curve tag key.") : ERR_SUCCESS;
}

Err pairEdges(GeomGenerator const& generator, Arr<Edge*> const& edges, Arr<EdgePair>* pairs) {
  Arr<int> curveTags;
  for (Edge const* edge : edges)
    if (Err const err = findCurveTag(generator, *edge, &curveTags.extend())) return err;

  crs::Map<int, int> pairOfProfileCurve;
  bool arePaired = true;
  for (int i = 0; i < edges.size(); ++i) {
    CurveHist hist;
    if (generator.getCurveHistForId(curveTags[i], &hist)) return A_FAIL(ERR_FAILURE, 5, "Curve history not found.");
    arePaired = arePaired && hist.getKeys()[0] == CurveOfDegenLoopForClosedToOpenLoopBlend;
    // The second key identifies the profile curve. Its first edge opens a pair, stored under the
    // index that append is about to fill; the next one completes it.
    auto const [found, isFirst] = pairOfProfileCurve.emplace(hist.getKeys()[1], pairs->size());
    if (isFirst) {
      pairs->append({edges[i], nullptr});
      continue;
    }
    EdgePair& pair = (*pairs)[found->second];
    // A third edge on one curve must be caught here: 4 edges split 3 and 1 also make 2 pairs and
    // would pass the count check below.
    arePaired = arePaired && !pair.second;
    pair.second = edges[i];
  }
  if (!arePaired || pairs->size() != edges.size() / 2)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5,
                  "Invalid input for stitchEdgesAtOpenEndOfClosedToOpenBlend: edges are not paired.");
  return ERR_SUCCESS;
}

bool facesMeet(Edge const& edge, double tol) {
  for (int i = 0; i < edge.numPnts(); ++i) {
    XYZ onFaces[2];
    for (int side : {0, 1}) edge.getFace(side)->evaluate(edge.getPnt(i)[side], onFaces[side]);
    if (vecDist(onFaces[0], onFaces[1]) > tol) return false;
  }
  return true;
}

// The edge of the face with the smaller tag takes the place of the other one, which stays with the geometry.
Err stitchPair(EdgePair pair, double tol) {
  Face *keptFace = nullptr, *otherFace = nullptr;
  if (!pair.first->isSingleSided(&keptFace) || !pair.second->isSingleSided(&otherFace))
    return A_FAIL(ERR_FAILURE, 5, "Expected input edges to be one-sided.");
  if (keptFace->getTag() == -1 || otherFace->getTag() == -1 || keptFace->getTag() == otherFace->getTag())
    return A_FAIL(ERR_FAILURE, 5, "Unset or equal face tags.");
  // Going by face tags makes the choice independent of the order of the edges.
  if (otherFace->getTag() < keptFace->getTag()) {
    std::swap(pair.first, pair.second);
    std::swap(keptFace, otherFace);
  }
  Edge &kept = *pair.first, &other = *pair.second;
  int const count = kept.numPnts();
  if (other.numPnts() != count) return A_FAIL(ERR_FAILURE, 5, "Expected edges to have the same number of EdgePnts.");
  // Read before the removal below, since it marks the place in otherFace's loop that kept takes
  // over.
  Edge* const before = other.prev(otherFace);
  if (!before) return A_FAIL(ERR_FAILURE, 5, "Expected previous edge to exist.");

  int const keptSide = kept.getSide(keptFace), freeSide = 1 - keptSide, otherSide = other.getSide(otherFace);
  // Both faces run through the curve in opposite directions.
  bool const isReversed = kept.runsWithLoop(keptSide) == other.runsWithLoop(otherSide);
  other.removeFromLoop(otherFace, /*updateFaceEnvelope=*/false);
  kept.setFace(freeSide, otherFace);
  kept.insertAfter(before, otherFace, /*updateEnvelopes=*/false);
  kept.notifyWatcherBeforeChange();
  // Each point holds its parameters on both faces; the free side takes those of the other edge. If
  // the edges run opposite ways and have 4 points, point 0 of kept takes from point 3 of other,
  // and 1 from 2.
  for (int i = 0; i < count; ++i) kept.getPnt(i).set(freeSide, other.getPnt(isReversed ? count - 1 - i : i)[otherSide]);
  return facesMeet(kept, tol) ? ERR_SUCCESS : A_FAIL(ERR_TOPOLOGY, 5, "Invalid EdgePnts.");
}

}

Err stitchEdgesAtOpenEndOfClosedToOpenBlend(BlendSection const* section, Arr<Edge*>* edges, Geometry* geometry) {
  if (!section || !geometry)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for stitchEdgesAtOpenEndOfClosedToOpenBlend.");
  GeomGenerator const* const generator = geometry->getCurGeomGenerator();
  if (!generator)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5,
                  "Invalid input for stitchEdgesAtOpenEndOfClosedToOpenBlend: geometry must have an active "
                  "GeomGenerator.");
  Arr<Edge*> present;
  for (Edge* edge : *edges)
    if (edge) present.append(edge);
  // Two or more edges that are all null pass, and nothing is stitched.
  if (edges->size() < 2 || present.size() % 2 != 0)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for stitchEdgesAtOpenEndOfClosedToOpenBlend.");

  Arr<EdgePair> pairs;
  if (Err const err = pairEdges(*generator, present, &pairs)) return err;
  // Once a pair is stitched the geometry has changed, so a later failure is always ERR_TOPOLOGY;
  // the first pair returns its own error.
  for (int i = 0; i < pairs.size(); ++i)
    if (Err const err = stitchPair(pairs[i], geometry->getVertexTol())) return i == 0 ? err : ERR_TOPOLOGY;
  return ERR_SUCCESS;
}
