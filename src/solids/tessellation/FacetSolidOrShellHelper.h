// Cuts one connected piece of a body into triangles, face by face, and joins these along the edges.
#pragma once

#include <array>
#include <map>
#include <utility>
#include <vector>

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "pictor/curves/FacetCntrl.h"
#include "pictor/curves/Tolerances.h"
#include "pictor/nodes/GNode.h"
#include "solids/tessellation/TriangulationStructure.h"
#include "topology/faceting/FacetingInfo.h"

class Edge;
class Face;
class FacetedTopology;
class TriangulatedShellComponent;

using FaceSet = crs::Set<Face const*, CompareGNodesByTags>;

class FacetSolidOrShellHelper {
 public:
  explicit FacetSolidOrShellHelper(FacetCntrl const& facetCntrl);

  // Tries again with smaller facets, twice at most, while triangles fall on each other. ERR_SINGULAR: see
  // facetSolidOrShell.
  Err triangulateShellComponent(FaceSet const& faces, TriangulatedShellComponent& out);

 private:
  // A vertex on a piece of an edge between two points that the triangulations of both faces were given.
  struct SegmentVertex {
    int m_outVertRefIdx;
    double m_param;  // 0 to 1 in the edge's own direction
  };
  // By side. The vertices are in order once both sides are measured.
  using SegmentVertices = std::array<std::vector<SegmentVertex>, 2>;
  // An edge and the number of its segment as the loop on side 0 runs.
  using TriInputEdgeSeg = std::pair<Edge const*, int>;
  using EdgeSegVertsMap = std::map<TriInputEdgeSeg, SegmentVertices>;

  void clear();
  bool refineControl();
  Err tryOnce(FaceSet const& faces, TriangulatedShellComponent& out);

  Err triangulateFaces(FaceSet const& faces);
  Err triangulateFace(Face const& face, FacetingInfo* info, TriangulationData* data);
  bool installTriangleTester(Face const& face);

  // See CollectBoundaryInfo.cpp.
  Err collectBoundaryInfo();
  Err collectBoundaryOfFace(int faceIdx);
  Err countSegmentsOfLoop(Face const* face, TriInputEdgeSegOnFace const* segs, int numSegs);

  // See ComputeJoiningInfo.cpp.
  Err computeJoiningInfo(TriangulationJoiningInfo* joiningInfo) const;
  Err placeBoundaryVertices(int faceIdx, EdgeSegVertsMap* segments) const;
  Err placeOnSegment(TriInputEdgeSegOnFace const& seg, SegmentVertex vert, EdgeSegVertsMap* segments) const;
  Err measureSegment(SegmentVertices& verts, double* length) const;
  Err joinSegment(SegmentVertices const& verts, double length, TriangulationJoiningInfo* joiningInfo) const;

  Err combineFaceTriangulations(TriangulationJoiningInfo const& joiningInfo);
  Err makeTriangulatedShellComponent(TriangulatedShellComponent& out) const;

  int getOutVertRefCountForFace(int faceIdx) const {
    return m_firstOutVertRefs[faceIdx + 1] - m_firstOutVertRefs[faceIdx];
  }

  FacetCntrl m_facetCntrl;
  double const m_vertexEps = TessEpsCntrl(0).getVertexEps();
  Arr<Face const*> m_faceArr;
  Arr<FacetingInfo> m_faceFacetingInfos;
  Arr<int> m_firstOutVertRefs;  // of each face, and behind the last one
  TriangulationStructure m_triStructure;
  std::map<Edge const*, std::array<int, 2>> m_edgeSegCounts;  // by side; -1: none
};

// With the check, a face with a side drawn together into a point is refused as ERR_SINGULAR.
Err setTriangulationDataFromFacetedTopology(FacetedTopology const* topology, TriangulationData* out,
                                            bool checkSingularEdges, FacetingInfo const* facetingInfo);
