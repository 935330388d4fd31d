#include "VHLR/quadtree/run/SymbolMatching.h"

#include <tuple>

#include "VHLR/quadtree/faces/FaceFillings.h"
#include "basalt/diagnostics/Reports.h"
#include "faceops/queries/FaceEdges.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "VHLR\\VHLRwrap";

// Of parameters, and of lengths in the model.
static constexpr double SAME_EPS = 1e-6;

// Signatures

void collectLineSignatures(OwnerArr<LineVHLR> const& lines, Arr<LineSignature>& signatures) {
  signatures.clear();
  for (int i = lines.size() - 1; i >= 0; --i)
    signatures.append({lines[i]->m_flags, lines[i]->m_index, float(lines[i]->m_start), float(lines[i]->m_end)});
  std::stable_sort(signatures.begin(), signatures.end(),
                   [](LineSignature const& a, LineSignature const& b) { return compareLineSignatures(a, b) < 0; });
}

void collectFaceSignatures(OwnerArr<FaceVHLR> const& faces, Arr<FaceSignature>& signatures) {
  signatures.clear();
  for (int i = 0; i < faces.size(); ++i) signatures.append({faces[i]->m_index, faces[i]->m_flags});
  std::sort(signatures.begin(), signatures.end());
}

int compareLineSignatures(LineSignature const& a, LineSignature const& b) {
  A_REQUIRE(a.m_index >= 0 && b.m_index >= 0, 0);
  if (a.m_index != b.m_index) return a.m_index < b.m_index ? -1 : 1;
  return a.m_start < b.m_start ? -1 : a.m_start > b.m_start;
}

static bool isLower(double const a[3], double const b[3]) {
  return std::tie(a[2], a[1], a[0]) < std::tie(b[2], b[1], b[0]);
}

void collectPolylineEdges(OwnerArr<FaceVHLR> const& faces, Arr<Arr<double[3]>>& edges) {
  edges.clear();
  Arr<Face*> regions;
  collectHatchedFaces(faces, regions);
  for (int i = regions.size() - 1; i >= 0; --i) {
    Arr<Edge*> faceEdges;
    getFaceEdges(regions[i], &faceEdges);
    for (Edge const* edge : faceEdges) {
      if (edge->numPnts() < 2) continue;
      Arr<double[3]>& pnts = edges.extend();
      pnts.resize(edge->numPnts());
      for (int k = 0; k < pnts.size(); ++k)
        (void)edge->getEdgePntXyz(k, edge->getSide(regions[i]), pnts[k]);  // the side has a face
      if (isLower(pnts.back(), pnts.front())) std::reverse(pnts.begin(), pnts.end());
    }
  }
  std::stable_sort(edges.begin(), edges.end(),
                   [](Arr<double[3]> const& a, Arr<double[3]> const& b) { return isLower(a.front(), b.front()); });
}

// Results

bool arePointListsEqual(Arr<double[3]> const& a, Arr<double[3]> const& b) {
  return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                    [](double const* p, double const* q) { return vecDist(p, q) <= SAME_EPS; });
}

static bool areSignaturesEqual(LineSignature const& a, LineSignature const& b) {
  return a.m_index == b.m_index && a.m_flags == b.m_flags && std::abs(double(a.m_start - b.m_start)) <= SAME_EPS &&
         std::abs(double(a.m_end - b.m_end)) <= SAME_EPS;
}

template <class T, class... Same>
static bool areEqual(Arr<T> const& a, Arr<T> const& b, Same... same) {
  return std::equal(a.begin(), a.end(), b.begin(), b.end(), same...);
}

bool matchesSymbolRecord(SymbolOutputVHLR const& record, Arr<LineSignature> const& signatures,
                         Arr<Arr<double[3]>> const& polylineEdges, Arr<int> const& ids) {
  return areEqual(record.m_ids, ids) && areEqual(record.m_lines, signatures, areSignaturesEqual) &&
         areEqual(record.m_polylineEdges, polylineEdges, arePointListsEqual);
}

// Placements

bool areTranslatedCopies(GEdge const& a, double const offsetA[3], GEdge const& b, double const offsetB[3]) {
  if (a.numPnts() != b.numPnts()) return false;
  for (int i = a.numPnts() - 1; i >= 0; --i) {
    XYZ pntA, pntB;
    if (a.getEdgePntXyz(i, /*side=*/0, pntA) || b.getEdgePntXyz(i, /*side=*/0, pntB)) return false;
    if (vecDist(pntA - XYZ(offsetA), pntB - XYZ(offsetB)) > DOUBLE_EPS) return false;
  }
  return true;
}

static XYZ getLowestCorner(Arr<GEdge*> const& edges) {
  Outline box;
  for (GEdge const* edge : edges) {
    for (int i = 0; i < edge->numPnts(); ++i) {
      XYZ pnt;
      if (!edge->getEdgePntXyz(i, /*side=*/0, pnt)) box.addPoint(pnt);
    }
  }
  return XYZ(box.m_min);
}

bool matchesEdgeRecord(SymbolStageData const& record, crs::MultiSet<int> const& suppressedEdges,
                       Arr<GEdge*> const& extraCurves, Arr<int> const& curveIds, Arr<ElementId> const& nodeIds) {
  if (record.m_extraCurves.size() != extraCurves.size() || record.m_suppressedEdges != suppressedEdges ||
      !areEqual(record.m_curveIds, curveIds) || !areEqual(record.m_nodeIds, nodeIds))
    return false;
  if (extraCurves.empty()) return true;
  XYZ const corner = getLowestCorner(record.m_extraCurves), otherCorner = getLowestCorner(extraCurves);
  return areEqual(record.m_extraCurves, extraCurves,
                  [&](GEdge const* a, GEdge const* b) { return areTranslatedCopies(*a, corner, *b, otherCorner); });
}
