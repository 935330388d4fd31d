// Whether two instances of a symbol look the same.
#pragma once

#include "VHLR/quadtree/faces/FaceVHLR.h"
#include "VHLR/quadtree/lines/LineVHLR.h"

class GEdge;

// What the host adds to a symbol, with the ids of its nodes.
struct SymbolStageData {
  Arr<GEdge*> m_extraCurves;  // not owned
  crs::MultiSet<int> m_suppressedEdges;
  Arr<int> m_curveIds;
  Arr<ElementId> m_nodeIds;
};

struct LineSignature {
  uint32_t m_flags;
  int32_t m_index;
  float m_start, m_end;
};

// By index, then by flags: these say which fillings, texts and tags are seen.
using FaceSignature = std::pair<int, uint32_t>;

// One result of a symbol: what led to it, and the representation that holds it.
struct SymbolOutputVHLR {
  Arr<FaceSignature> m_faces;
  Arr<LineSignature> m_lines;
  Arr<Arr<double[3]>> m_polylineEdges;
  Arr<int> m_ids;         // where the outputs of the nested instances stand
  GRep* m_rep = nullptr;  // the view's
  int m_index = -1;       // in the view's array of symbol representations
};

void collectLineSignatures(OwnerArr<LineVHLR> const& lines, Arr<LineSignature>& signatures);  // sorted
void collectFaceSignatures(OwnerArr<FaceVHLR> const& faces, Arr<FaceSignature>& signatures);  // sorted
// The edges of the regions, each from its lower end, sorted by that.
void collectPolylineEdges(OwnerArr<FaceVHLR> const& faces, Arr<Arr<double[3]>>& edges);

int compareLineSignatures(LineSignature const& a, LineSignature const& b);  // -1, 0, 1: by index, then by start
bool arePointListsEqual(Arr<double[3]> const& a, Arr<double[3]> const& b);
bool matchesSymbolRecord(SymbolOutputVHLR const& record, Arr<LineSignature> const& signatures,
                         Arr<Arr<double[3]>> const& polylineEdges, Arr<int> const& ids);

bool areTranslatedCopies(GEdge const& a, double const offsetA[3], GEdge const& b, double const offsetB[3]);
// The curves may be moved as a whole; all else must be equal.
bool matchesEdgeRecord(SymbolStageData const& record, crs::MultiSet<int> const& suppressedEdges,
                       Arr<GEdge*> const& extraCurves, Arr<int> const& curveIds, Arr<ElementId> const& nodeIds);
