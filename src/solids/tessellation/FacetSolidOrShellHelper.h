// Cuts one connected piece of a body into triangles, face by face, and joins these along the edges.
#pragma once

#include <array>
#include <map>
#include <span>
#include <vector>

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "pictor/curves/FacetCntrl.h"
#include "pictor/curves/Tolerances.h"
#include "solids/tessellation/TriangulationStructure.h"
#include "topology/faceting/FacetingInfo.h"

class Edge;
class Face;
class FacetedTopology;
class TriangulatedShellComponent;

class FacetSolidOrShellHelper {
 public:
  explicit FacetSolidOrShellHelper(FacetCntrl const& facetCntrl);

  // Tries again with smaller facets, twice at most, while triangles fall on each other. ERR_SINGULAR: see
  // facetSolidOrShell.
  Err triangulateShellComponent(Arr<Face const*> const& faces, TriangulatedShellComponent& out);

 private:
  // An edge is cut into segments by the points that the triangulations of both faces were given.
  struct EdgeSegments {
    std::array<int, 2> m_counts{-1, -1};  // by side; -1: none
    int m_first = -1;                     // their first number, counted as the loop on side 0 runs
  };
  struct SegmentVertex {
    int m_segment, m_side;
    int m_outVertRefIdx;
    double m_param;  // 0 to 1 in the edge's own direction
  };
  // Those on one segment, by side and in their order along the edge.
  using SegmentVertices = std::array<std::span<SegmentVertex const>, 2>;

  void clear();
  bool refineControl();
  Err tryOnce(Arr<Face const*> const& faces, TriangulatedShellComponent& out);

  Err triangulateFaces(Arr<Face const*> const& faces);
  Err triangulateFace(Face const& face, FacetingInfo* info, TriangulationData* data);
  bool installTriangleTester(Face const& face);

  // See CollectBoundaryInfo.cpp.
  Err collectBoundaryInfo();
  Err collectBoundaryOfFace(int faceIdx);
  Err countSegmentsOfLoop(Face const* face, TriInputEdgeSegOnFace const* segs, int numSegs);

  // See ComputeJoiningInfo.cpp.
  Err computeJoiningInfo(TriangulationJoiningInfo* joiningInfo);
  Err placeBoundaryVertices(int faceIdx, std::vector<SegmentVertex>* verts);
  Err findSharedVertices(Face const& face, Arr<TriInputEdgeSegOnFace> const& segs, std::vector<int>* vertAtPnt);
  Err placeOnSegment(TriInputEdgeSegOnFace const& seg, int outVertRefIdx, double param,
                     std::vector<SegmentVertex>* verts) const;
  std::vector<SegmentVertex> sortAlongSegments(std::vector<SegmentVertex> const& verts) const;
  Err measureSegment(SegmentVertices const& verts, double* length) const;
  Err joinSegment(SegmentVertices const& verts, double length, TriangulationJoiningInfo* joiningInfo) const;

  Err combineFaceTriangulations(TriangulationJoiningInfo const& joiningInfo);
  bool hasBorder() const;  // some edge has one face only
  Err makeTriangulatedShellComponent(TriangulatedShellComponent& out) const;

  int getOutVertRefCountForFace(int faceIdx) const {
    return m_firstOutVertRefs[faceIdx + 1] - m_firstOutVertRefs[faceIdx];
  }

  FacetCntrl m_facetCntrl;
  bool m_sharesVertices = false;  // see findSharedVertices
  double const m_vertexEps = TessEpsCntrl(0).getVertexEps();
  Arr<Face const*> m_faceArr;
  Arr<FacetingInfo> m_faceFacetingInfos;
  Arr<int> m_firstOutVertRefs;  // of each face, and behind the last one
  TriangulationStructure m_triStructure;
  std::map<Edge const*, EdgeSegments> m_edgeSegments;
  int m_numSegments = 0;
};

// With the check, a face with a side drawn together into a point is refused as ERR_SINGULAR.
Err setTriangulationDataFromFacetedTopology(FacetedTopology const* topology, TriangulationData* out,
                                            bool checkSingularEdges, FacetingInfo const* facetingInfo);
