// Vertices of different faces that coincide become one point.
#include "basalt/Planar.h"
#include "basalt/diagnostics/Reports.h"
#include "builders/tessellated/FacePreparation.h"
#include "pictor/curves/Tolerances.h"

static char const A_SOURCE[] = "TessShapeUtils";

namespace {

struct VertexPlace {
  int m_face, m_loop, m_vertex;
};

struct GatheredVertices {
  Arr<XYZ> m_points;
  Arr<VertexPlace> m_places;
};

}

static void gatherVertices(bool areAllLoopsKept, Arr<TessFaceDesc> const& faceSet, Arr<TessFaceData>& faceData,
                           bool& isSomeFaceMeshUnusable, GatheredVertices& vertices) {
  int count = 0;
  for (TessFaceDesc const& face : faceSet)
    for (Arr<XYZ> const& loop : face.getBoundary()) count += loop.size();
  vertices.m_points.reserve(count);
  vertices.m_places.reserve(count);
  for (int f = faceSet.size(); f-- > 0;) {
    TessFaceDesc::TestFaceStatus const status = faceSet[f].getStatus();
    if (status == TessFaceDesc::MeshUnusable) isSomeFaceMeshUnusable = true;
    if (status == TessFaceDesc::MeshUnusable || status == TessFaceDesc::Skipped) continue;
    TessFaceData& data = faceData[f];
    if (!areAllLoopsKept && !data.m_plane) continue;
    Arr<Arr<XYZ>> const& loops = faceSet[f].getBoundary();
    if (areAllLoopsKept) data.m_loops = Arr<TessLoopData>(loops.size());
    for (int l = loops.size(); l-- > 0;) {
      if (!areAllLoopsKept && data.m_loops[l].m_flag == TessLoopData::LOOP_DROPPED) continue;
      data.m_loops[l].m_vertexIds.resize(loops[l].size());
      for (int v = loops[l].size(); v-- > 0;) {
        vertices.m_points.append(loops[l][v]);
        vertices.m_places.append({f, l, v});
      }
    }
  }
}

XYZ getAverageOfGroup(Arr<XYZ> const& points, Arr<int> const& group, double tol) {
  if (group.empty()) return A_FAIL(XYZ(), 8, "Utility failure - persevering");
  XYZ sum;
  Outline box;
  for (int const i : group) {
    sum = sum + points[i];
    box.addPoint(points[i]);
  }
  if (box.getDiagonalLength() > tol) A_WARN(8, "Something is wrong with my point partitioning algorithm");
  return sum * (1.0 / group.size());
}

Err partitionFacePoints(TessShapeFactory::Mode mode, Arr<TessFaceDesc> const& faceSet, Arr<TessFaceData>& faceData,
                        Arr<XYZ>& partitionPoints, bool& isSomeFaceMeshUnusable, Arr<XYZ>& unsharedPoints,
                        Arr<TessellatedBuildIssue>* counters, ShellBuildLog* log) {
  isSomeFaceMeshUnusable = false;
  unsharedPoints.clear();
  GatheredVertices vertices;
  gatherVertices(mode == NUMBER_POINTS_ONLY, faceSet, faceData, isSomeFaceMeshUnusable, vertices);
  Arr<XYZ> const& points = vertices.m_points;

  double const vertexEps = TessEpsCntrl().getVertexEps();
  Arr<Arr<int>> groups;
  if (findDuplicate3DPoints(points, &groups, vertexEps)) {
    recordBuildIssue(BuildIssueDetail(TessellatedBuildIssueType::InternalUtilityError, {}), log, counters);
    return ERR_TOPOLOGY;
  }

  constexpr int UNSHARED = -1;
  Arr<int> groupOfPoint(points.size());
  std::fill(groupOfPoint.begin(), groupOfPoint.end(), UNSHARED);
  for (int g = groups.size(); g-- > 0;)
    for (int const i : groups[g]) groupOfPoint[i] = g;
  if (mode == TessShapeFactory::SOLIDS_ONLY && groupOfPoint.find(UNSHARED) >= 0) return ERR_CANCELLED;

  for (int i = 0; i < points.size(); ++i) {
    VertexPlace const& place = vertices.m_places[i];
    int& id = faceData[place.m_face].m_loops[place.m_loop].m_vertexIds[place.m_vertex];
    id = groupOfPoint[i];
    if (id != UNSHARED) continue;
    id = -unsharedPoints.size() - 1;
    unsharedPoints.append(points[i]);
  }

  partitionPoints.resize(groups.size());
  for (int g = 0; g < groups.size(); ++g) partitionPoints[g] = getAverageOfGroup(points, groups[g], vertexEps);
  return ERR_SUCCESS;
}
