// Which faces meet at which edge.
#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "builders/tessellated/ShellConstruction.h"
#include "builders/tessellated/TessLoopEdges.h"
#include "gnodeutil/PolygonDistances.h"
#include "intersection/surfaceSurface/IntersectSurfaces.h"
#include "pictor/curves/Tolerances.h"
#include "pictor/curves/analytic/GLine.h"

static char const A_SOURCE[] = "TessShapeUtils";

using IssueType = TessellatedBuildIssueType;

namespace {

// A face that touches both ends of an edge without having it.
struct TouchingFace {
  int m_face;
  TessEdgeKey m_edge;
  int m_firstFace, m_secondFace;  // those of the edge
};

// Each step gives ERR_CANCELLED when the face can't be part of a body, after recording why.
class EdgePairer {
 public:
  EdgePairer(Arr<TessFaceData> const& faceData, Arr<XYZ> const& partitionPoints, Arr<XYZ> const& unsharedPoints,
             TessEdgeMap& edges, int& openEdgeCount, Arr<TessellatedBuildIssue>* counters, ShellBuildLog* log)
      : m_faceData(faceData),
        m_partitionPoints(partitionPoints),
        m_unsharedPoints(unsharedPoints),
        m_edges(edges),
        m_openEdgeCount(openEdgeCount),
        m_counters(counters),
        m_log(log),
        m_facesOfPoint(partitionPoints.size()) {}

  Err addFace(int f) {
    getLoopEdges(m_faceData[f], m_loopEdges);
    for (TessLoopEdge const& edge : m_loopEdges)
      if (edge.isShared())
        if (Err const err = addEdge(f, edge)) return err;
    return ERR_SUCCESS;
  }

  // By face.
  Arr<TouchingFace> findTouchingFaces() const {
    Arr<TouchingFace> found;
    Arr<int> common;
    for (auto const& [key, use] : m_edges) {
      findCommonFaces(m_facesOfPoint[key.first], m_facesOfPoint[key.second], common);
      if (common.size() < 2 || (common.size() == 2 && use.m_secondFace >= 0)) continue;
      for (int const face : common)
        if (face != use.m_firstFace && face != use.m_secondFace)
          found.append({face, key, use.m_firstFace, use.m_secondFace});
    }
    std::stable_sort(found.begin(), found.end(),
                     [](TouchingFace const& a, TouchingFace const& b) { return a.m_face < b.m_face; });
    return found;
  }

  // The edge may lie outside the face, as a chord of its boundary.
  Err examineTouchingFace(TouchingFace const& touching, FaceSetStatus& setStatus) {
    TessFaceData const& data = m_faceData[touching.m_face];
    VertexPlace const low = findVertex(data, touching.m_edge.first), high = findVertex(data, touching.m_edge.second);
    if (low.m_loop == high.m_loop) {
      projectLoop(touching.m_face, low.m_loop, setStatus);
      int position;
      if (findChordPositionFor2dRegion(m_polygon, low.m_vertex, high.m_vertex, &position)) {
        record(IssueType::InternalError, {touching.m_face});
        return A_FAIL(ERR_FAILURE, 8, "InternalError - Data inconsistency");
      }
      constexpr int INSIDE = -1, OUTSIDE = 1;
      if (position == (low.m_loop == 0 ? OUTSIDE : INSIDE)) return ERR_SUCCESS;
    }
    return refuse(IssueType::UnarticulatedNonManifoldEdge,
                  {touching.m_face, touching.m_firstFace, touching.m_secondFace});
  }

 private:
  struct VertexPlace {
    int m_loop = -1, m_vertex = -1;
  };

  void record(IssueType::Enum type, std::initializer_list<int> values) const {
    recordBuildIssue(BuildIssueDetail(type, values), m_log, m_counters);
  }
  Err refuse(IssueType::Enum type, std::initializer_list<int> values) const {
    record(type, values);
    return ERR_CANCELLED;
  }

  // --- Edges

  Err addEdge(int f, TessLoopEdge const& edge) {
    if (edge.m_endId >= m_partitionPoints.size() || edge.m_startId >= m_partitionPoints.size()) {
      record(IssueType::InternalError, {});
      return A_FAIL(ERR_FAILURE, 8, "InternalError - completely unexpected");
    }
    Arr<int>& facesOfEnd = m_facesOfPoint[edge.m_endId];
    if (facesOfEnd.empty() || facesOfEnd.back() != f) facesOfEnd.append(f);

    auto const [place, isNew] = m_edges.try_emplace(edge.getKey());
    TessEdgeUse& use = place->second;
    if (isNew) {
      use.m_firstFace = f;
      use.m_runsDownInFirst = edge.runsDown();
      ++m_openEdgeCount;
      return ERR_SUCCESS;
    }
    if (use.m_firstFace == f || use.m_secondFace == f) return refuse(IssueType::EdgeTwiceUsedByFace, {f, edge.m_loop});
    if (use.m_secondFace >= 0) return refuse(IssueType::NonManifoldEdge, {f, edge.m_loop});
    if (Err const err = compareWithFirstFace(f, edge, use)) return err;
    use.m_secondFace = f;
    use.m_runsDownInSecond = edge.runsDown();
    --m_openEdgeCount;
    return ERR_SUCCESS;
  }

  Err compareWithFirstFace(int f, TessLoopEdge const& edge, TessEdgeUse const& use) const {
    constexpr double COS_OF_FLAT_ANGLE = 0.99904822158185780;  // 2.5 degrees
    XYZ const firstNormal = m_faceData[use.m_firstFace].m_plane->getNorm(), normal = m_faceData[f].m_plane->getNorm();
    if (int const parallel = vecsAreParallel(firstNormal, normal)) {
      int const agreement = edge.runsDown() != use.m_runsDownInFirst ? 1 : -1;
      if (agreement == parallel) return ERR_SUCCESS;
      return refuse(IssueType::OverlappingAdjacentFaces, {f, edge.m_loop, use.m_firstFace});
    }
    if (std::abs(vecDot(firstNormal, normal)) <= COS_OF_FLAT_ANGLE) return ERR_SUCCESS;
    return checkEdgeOfFlatAngle(f, edge, use.m_firstFace);
  }

  // Planes that are almost parallel may meet far away from the points that the faces share.
  Err checkEdgeOfFlatAngle(int f, TessLoopEdge const& edge, int firstFace) const {
    OwnerArr<GCurve> curves;
    Err const err = intersectSurfaces(m_faceData[firstFace].m_plane.get(), m_faceData[f].m_plane.get(), &curves,
                                      /*analyticOnly=*/true);
    auto const* const line = !err && curves.size() == 1 ? dynamic_cast<GLine const*>(curves[0]) : nullptr;
    if (!line) {
      record(IssueType::InternalError, {});
      return A_FAIL(ERR_FAILURE, 8, "InternalError - completely unexpected");
    }
    double const vertexEps = TessEpsCntrl().getVertexEps();
    if (line->pntLineDist(m_partitionPoints[edge.m_startId]) <= vertexEps &&
        line->pntLineDist(m_partitionPoints[edge.m_endId]) <= vertexEps)
      return ERR_SUCCESS;
    return refuse(IssueType::PartitionPointsTooFarFromTrueEdge, {f, edge.m_loop, edge.m_loop, edge.m_end, firstFace});
  }

  // --- Faces that touch edges of others

  // Both lists ascend. Looking the shorter one up in the longer keeps points with many faces cheap.
  static void findCommonFaces(Arr<int> const& a, Arr<int> const& b, Arr<int>& common) {
    common.clear();
    Arr<int> const &shorter = a.size() < b.size() ? a : b, &longer = a.size() < b.size() ? b : a;
    for (int const face : shorter)
      if (std::binary_search(longer.begin(), longer.end(), face)) common.append(face);
  }

  static VertexPlace findVertex(TessFaceData const& data, int id) {
    for (int l = 0; l < data.m_loops.size(); ++l) {
      if (data.m_loops[l].m_flag == TessLoopData::LOOP_DROPPED) continue;
      if (int const v = data.m_loops[l].m_vertexIds.find(id); v >= 0) return {l, v};
    }
    return {};
  }

  // Keeps the last loop: neighbouring edges often touch the same one.
  void projectLoop(int f, int l, FaceSetStatus& setStatus) {
    if (f == m_polygonFace && l == m_polygonLoop) return;
    m_polygonFace = f;
    m_polygonLoop = l;
    m_polygon.clear();
    TessFaceData const& data = m_faceData[f];
    for (int const id : data.m_loops[l].m_vertexIds) {
      if (id < 0) setStatus = FSS_MESH_ONLY;
      UV uv;
      (void)data.m_plane->projectPntToSurf(id < 0 ? m_unsharedPoints[-id - 1] : m_partitionPoints[id], uv);
      m_polygon.append(uv);
    }
  }

  Arr<TessFaceData> const& m_faceData;
  Arr<XYZ> const& m_partitionPoints;
  Arr<XYZ> const& m_unsharedPoints;
  TessEdgeMap& m_edges;
  int& m_openEdgeCount;
  Arr<TessellatedBuildIssue>* const m_counters;
  ShellBuildLog* const m_log;

  Arr<Arr<int>> m_facesOfPoint;  // ascending
  Arr<TessLoopEdge> m_loopEdges;
  Arr<double[2]> m_polygon;
  int m_polygonFace = -1, m_polygonLoop = -1;
};

}

Err pairFaceEdges(TessShapeFactory::Mode mode, Arr<TessFaceDesc>& faceSet, Arr<TessFaceData> const& faceData,
                  Arr<XYZ> const& partitionPoints, Arr<XYZ> const& unsharedPoints, TessEdgeMap& edges,
                  FaceSetStatus& setStatus, int& openEdgeCount, Arr<TessellatedBuildIssue>* counters,
                  ShellBuildLog* log) {
  setStatus = FSS_NOTHING;
  edges.clear();
  openEdgeCount = 0;
  EdgePairer pairer(faceData, partitionPoints, unsharedPoints, edges, openEdgeCount, counters, log);
  auto const leaveToMesh = [&](int f) {
    faceSet[f].setStatus(TessFaceDesc::GeomUnusable);
    setStatus = FSS_MESH_ONLY;
  };

  for (int f = 0; f < faceSet.size(); ++f) {
    if (faceSet[f].getStatus() == TessFaceDesc::Skipped) continue;
    if (faceSet[f].getStatus() != TessFaceDesc::GoodSoFar || !faceData[f].m_plane) {
      recordBuildIssue(BuildIssueDetail(IssueType::InternalError, {f}), log, counters);
      return A_FAIL(ERR_FAILURE, 8, "InternalError - Data inconsistency");
    }
    Err const err = pairer.addFace(f);
    if (err == ERR_CANCELLED && mode != TessShapeFactory::SOLIDS_ONLY) {
      leaveToMesh(f);
      return ERR_SUCCESS;
    }
    if (err) return err;
    if (setStatus == FSS_NOTHING) setStatus = FSS_GEOMETRY;
  }

  Arr<int> refused;
  for (TouchingFace const& touching : pairer.findTouchingFaces()) {
    Err const err = pairer.examineTouchingFace(touching, setStatus);
    if (err && (err != ERR_CANCELLED || mode == TessShapeFactory::SOLIDS_ONLY)) return err;
    if (err) refused.append(touching.m_face);
  }
  for (int const f : refused) leaveToMesh(f);
  return ERR_SUCCESS;
}
