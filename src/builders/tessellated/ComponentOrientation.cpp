// Faces that hang together are made to agree in their orientation.
#include <algorithm>

#include "basalt/diagnostics/Reports.h"
#include "builders/tessellated/ShellConstruction.h"
#include "builders/tessellated/TessLoopEdges.h"

static char const A_SOURCE[] = "TessShapeUtils";

using IssueType = TessellatedBuildIssueType;

namespace {

class ComponentWalker {
 public:
  ComponentWalker(Arr<TessFaceData>& faceData, TessEdgeMap const& edges, Arr<TessellatedBuildIssue>* counters,
                  ShellBuildLog* log)
      : m_faceData(faceData), m_edges(edges), m_counters(counters), m_log(log) {}

  // Goes on with the lowest face that is known but not visited, so that the outcome doesn't depend on the edges' order.
  // ERR_CANCELLED: the faces can't agree.
  Err walk(int firstFace, int componentIndex, TessComponent& component) {
    m_faceData[firstFace].m_flip = 0;
    crs::Set<int> queue = {firstFace};
    while (!queue.empty()) {
      int const face = *queue.begin();
      queue.erase(queue.begin());
      if (Err const err = findNeighbours(firstFace, face, component)) return err;
      if (Err const err = sortNeighbours(face)) return err;
      for (auto const& [neighbour, flip] : m_neighbours) {
        queue.insert(neighbour);
        m_faceData[neighbour].m_flip = flip;
      }
      m_faceData[face].m_component = componentIndex;
      ++component.m_faceCount;
    }
    return ERR_SUCCESS;
  }

 private:
  Err refuse(IssueType::Enum type, std::initializer_list<int> values) const {
    recordBuildIssue(BuildIssueDetail(type, values), m_log, m_counters);
    return ERR_CANCELLED;
  }

  // Those that are not visited yet, each with the flip that it has to have.
  Err findNeighbours(int firstFace, int face, TessComponent& component) {
    m_neighbours.clear();
    int const flip = m_faceData[face].m_flip;
    getLoopEdges(m_faceData[face], m_loopEdges);
    for (TessLoopEdge const& edge : m_loopEdges) {
      if (!edge.isShared()) {
        component.m_hasOpenEdge = true;
        continue;
      }
      auto const found = m_edges.find(edge.getKey());
      if (found == m_edges.end() || (found->second.m_firstFace != face && found->second.m_secondFace != face)) {
        recordBuildIssue(BuildIssueDetail(IssueType::InternalError, {firstFace}), m_log, m_counters);
        return ERR_FAILURE;
      }
      TessEdgeUse const& use = found->second;
      int const neighbour = use.m_firstFace == face ? use.m_secondFace : use.m_firstFace;
      if (neighbour < 0) {
        component.m_hasOpenEdge = true;
        continue;
      }
      int const neededFlip = use.m_runsDownInFirst == use.m_runsDownInSecond ? 1 - flip : flip;
      int const presentFlip = m_faceData[neighbour].m_flip;
      if (presentFlip == -1)
        m_neighbours.append({neighbour, neededFlip});
      else if (presentFlip != neededFlip)
        return refuse(IssueType::EdgeTraversalForFlip, {face, found->first.first, found->first.second, neighbour});
    }
    return ERR_SUCCESS;
  }

  Err sortNeighbours(int face) {
    std::sort(m_neighbours.begin(), m_neighbours.end());
    for (int i = 1; i < m_neighbours.size(); ++i)
      if (m_neighbours[i].first == m_neighbours[i - 1].first && m_neighbours[i].second != m_neighbours[i - 1].second)
        return refuse(IssueType::InconsitentMultiEdgeTraversalForFlip, {face, m_neighbours[i].first});
    return ERR_SUCCESS;
  }

  Arr<TessFaceData>& m_faceData;
  TessEdgeMap const& m_edges;
  Arr<TessellatedBuildIssue>* const m_counters;
  ShellBuildLog* const m_log;

  Arr<TessLoopEdge> m_loopEdges;
  Arr<std::pair<int, int>> m_neighbours;  // face and flip
};

}

Err orientFaceComponents(TessShapeFactory::Mode mode, Arr<TessFaceDesc>& faceSet, Arr<TessFaceData>& faceData,
                         TessEdgeMap const& edges, Arr<TessComponent>& components, FaceSetStatus& setStatus,
                         Arr<TessellatedBuildIssue>* counters, ShellBuildLog* log) {
  setStatus = FSS_NOTHING;
  components.clear();
  ComponentWalker walker(faceData, edges, counters, log);
  for (int f = 0; f < faceSet.size(); ++f) {
    if (faceSet[f].getStatus() == TessFaceDesc::Skipped) continue;
    if (faceSet[f].getStatus() != TessFaceDesc::GoodSoFar || !faceData[f].m_plane) {
      recordBuildIssue(BuildIssueDetail(IssueType::InternalError, {f}), log, counters);
      return A_FAIL(ERR_FAILURE, 8, "InternalError - data inconsistency");
    }
    if (faceData[f].m_flip != -1) continue;
    TessComponent& component = components.extend();
    Err const err = walker.walk(f, components.size() - 1, component);
    if (err == ERR_CANCELLED && mode != TessShapeFactory::SOLIDS_ONLY) {
      faceSet[f].setStatus(TessFaceDesc::GeomUnusable);
      setStatus = FSS_MESH_ONLY;
      return ERR_SUCCESS;
    }
    if (err) return err;
    if (setStatus == FSS_NOTHING) setStatus = FSS_GEOMETRY;
  }
  return ERR_SUCCESS;
}
