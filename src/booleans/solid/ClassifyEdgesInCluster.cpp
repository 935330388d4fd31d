// Which edges of a cluster belong to the result, by the faces that bound it around their curve.
#include "basalt/diagnostics/Reports.h"
#include "booleans/solid/BooleanController.h"
#include "booleans/solid/SortFaceXSecs.h"
#include "topology/edges/Edge.h"

static char const A_SOURCE[] = "BooleanController";

namespace {

Err discardEdges(BooleanController& controller, EdgeCluster const& cluster) {
  for (ClusterEdge const& clusterEdge : cluster.m_edges) {
    Edge* const edge = clusterEdge.m_pntOnEdge.m_pEdge;
    if (!edge) return A_FAIL(ERR_FAILURE, 5, "Null edge.");
    controller.setEdgeClass(edge, EdgeClassDiscarded);
  }
  return ERR_SUCCESS;
}

// Edges of one operand that leave the vertex through the inside or the outside of the other.
Err classifyIsolatedEdges(BooleanController& controller, VertexInfo* vertex, EdgeCluster& cluster, int operand) {
  for (ClusterEdge& clusterEdge : cluster.m_edges) {
    Edge* const edge = clusterEdge.m_pntOnEdge.m_pEdge;
    if (!edge) return A_FAIL(ERR_FAILURE, 5, "Null edge.");
    if (controller.getEdgeClass(edge) != EdgeClassUnset) continue;
    bool discard, isClassified;
    if (controller.classifyIsolatedEdge(vertex, operand, &clusterEdge.m_pntOnEdge, &discard, &isClassified))
      return ERR_FAILURE;
    if (!isClassified) continue;
    bool const isGeom1Edge = operand == 1;
    controller.setEdgeClass(edge, discard ? EdgeClassDiscarded : EdgeClassKept, &isGeom1Edge);
    if (controller.propagateEdgeClass(edge, discard, &controller.m_intersectionEdgeEnds)) return ERR_FAILURE;
  }
  return ERR_SUCCESS;
}

// A one-sided edge of an open first operand has its face on both sides.
Err getFacesOfEdge(ClusterEdge const& clusterEdge, bool const geomOpen[2], Face* faces[2]) {
  for (int side : {0, 1}) faces[side] = clusterEdge.m_pntOnEdge.m_pEdge->getFace(side);
  if (faces[0] && faces[1]) return ERR_SUCCESS;
  if (geomOpen[0] && clusterEdge.m_edgeType == PoeGeom0Edge) {
    faces[faces[0] ? 1 : 0] = faces[faces[0] ? 0 : 1];
    return ERR_SUCCESS;
  }
  if (geomOpen[1] && clusterEdge.m_edgeType == PoeGeom1Edge)
    return A_FAIL(ERR_FAILURE, 5,
                  "An open second input geometry for Booleans has a boundary that is not remote from the first input "
                  "geometry.");
  return A_FAIL(ERR_FAILURE, 5, "Invalid geometry for Booleans: a one-sided edge occurred in a disallowed context.");
}

// Two faces that bound the result and have a wedge between them that doesn't belong to it. An edge of the result joins them.
class FacePairs {
 public:
  explicit FacePairs(BooleanController& controller) : m_controller(controller) {}

  int size() const { return m_controller.m_keptTransitions.size() / 2; }
  // Which 0: the face at the start of the wedge, 1: at its end.
  FaceXSecForCyclicSort& get(int pair, int which) const {
    int const position = m_controller.m_keptTransitions[2 * pair + which];
    return m_controller.m_faceXSecs[m_controller.m_sortedIdx[position]];
  }
  // The pair whose faces these are, in any order; -1: none.
  int find(Face* const faces[2]) const {
    for (int i = 0; i < size(); ++i) {
      Face *const a = get(i, 0).m_pFace, *const b = get(i, 1).m_pFace;
      if ((faces[0] == a && faces[1] == b) || (faces[0] == b && faces[1] == a)) return i;
    }
    return -1;
  }

 private:
  BooleanController& m_controller;
};

void reverse(Edge* edge) {
  edge->notifyWatcherBeforeChange();
  edge->m_edgeFlags ^= EF_FLIPPED;
}

// Keeps the edge when it joins the faces of a pair.
Err classifyByPairs(BooleanController& controller, EdgeCluster const& cluster, ClusterEdge const& clusterEdge,
                    int* numMatches) {
  Edge* const edge = clusterEdge.m_pntOnEdge.m_pEdge;
  Face* faces[2];
  if (getFacesOfEdge(clusterEdge, controller.m_geomOpen, faces)) return ERR_FAILURE;
  FacePairs const pairs(controller);
  int const pair = pairs.find(faces);
  bool const isKept = pair >= 0;
  if (isKept) {
    controller.m_pairMatched[pair] = true;
    ++*numMatches;
  }
  bool const countsAsGeom1Edge = clusterEdge.m_edgeType != PoeGeom0Edge;
  controller.setEdgeClass(edge, isKept ? EdgeClassKept : EdgeClassDiscarded, &countsAsGeom1Edge);
  if (clusterEdge.m_edgeType != PoeIntersectionEdge)
    return controller.propagateEdgeClass(edge, !isKept, &controller.m_intersectionEdgeEnds) ? ERR_FAILURE : ERR_SUCCESS;

  if (isKept) {
    bool const runsAgainstFirst = clusterEdge.m_atStart != cluster.m_edges[0].m_atStart;
    bool const startsWithFace0 = faces[0] == pairs.get(pair, 0).m_pFace;
    if ((edge->isFlipped() != runsAgainstFirst) != startsWithFace0) reverse(edge);
  }
  return ERR_SUCCESS;
}

// A face that goes on across the curve is a pair by itself and needs no edge.
Err joinUnmatchedPairs(BooleanController& controller, VertexInfo* vertex, EdgeCluster* cluster) {
  FacePairs const pairs(controller);
  for (int i = 0; i < pairs.size(); ++i) {
    FaceXSecForCyclicSort &a = pairs.get(i, 0), &b = pairs.get(i, 1);
    if (controller.m_pairMatched[i] || a.m_pFace == b.m_pFace) continue;
    if (controller.addEdgeForNonManifoldCondition(vertex, cluster, {&a, &b})) return ERR_FAILURE;
  }
  return ERR_SUCCESS;
}

}

Err BooleanController::classifyEdgesInCluster(VertexInfo* vertex, EdgeCluster* cluster, bool* isAmbiguous) {
  if (isAmbiguous) *isAmbiguous = false;
  if (!vertex || !cluster)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for BooleanController::classifyEdgesInCluster.");
  if (cluster->m_edges.empty())
    return A_FAIL(ERR_BAD_ARGUMENTS, 5,
                  "Invalid input for BooleanController::classifyEdgesInCluster: edgeCluster is empty.");
  int clusterType;
  if (cluster->getClusterType(&clusterType)) return ERR_FAILURE;
  if (m_geomOpen[0] && clusterType == PoeGeom1Edge) return discardEdges(*this, *cluster);

  bool isInsideFace = false;
  PntOnFace containingFace;
  if (clusterType != MIXED_CLUSTER) {
    XYZ const origin = cluster->m_xsecPlane.getOrigin();
    if (edgeLieInsideFaceOfOtherGeom(vertex, cluster->m_edges[cluster->m_repEdgeIdx].m_pntOnEdge.m_pEdge, &origin,
                                     /*project=*/cluster->m_useInteriorPnt, 1 - clusterType, &isInsideFace,
                                     &containingFace))
      return ERR_FAILURE;
    if (!isInsideFace) return classifyIsolatedEdges(*this, vertex, *cluster, clusterType);
  }

  bool isOrderAmbiguous, areCoincident;
  if (collectFacesForCyclicSort(vertex, cluster, isInsideFace ? &containingFace : nullptr, &m_faceXSecs) ||
      sortFaceXSecs(m_faceXSecs, cluster->m_xsecPlane, &m_sortedIdx, &isOrderAmbiguous, &areCoincident))
    return ERR_FAILURE;
  if (areCoincident) m_coincidentFacesMet = true;
  if (isOrderAmbiguous) {
    A_WARN(5, "Ambiguous sort of FaceXSecForCyclicSort's.");
    if (isAmbiguous) *isAmbiguous = true;
  }
  if (classifyCyclicallySortedFaceXSecs(m_faceXSecs, m_sortedIdx, &m_keptTransitions)) return ERR_FAILURE;

  int const numPairs = m_keptTransitions.size() / 2;
  m_pairMatched.clear();
  m_pairMatched.resize(numPairs);
  int numMatches = 0;
  for (ClusterEdge const& clusterEdge : cluster->m_edges) {
    Edge* const edge = clusterEdge.m_pntOnEdge.m_pEdge;
    if (!edge) return A_FAIL(ERR_FAILURE, 5, "Null edge.");
    if (getEdgeClass(edge) == EdgeClassUnset && classifyByPairs(*this, *cluster, clusterEdge, &numMatches))
      return ERR_FAILURE;
  }
  return numMatches < numPairs ? joinUnmatchedPairs(*this, vertex, cluster) : ERR_SUCCESS;
}

// Sector k lies between the faces at positions k and k + 1 of the order.
Err BooleanController::classifyCyclicallySortedFaceXSecs(Arr<FaceXSecForCyclicSort>& xsecs, Arr<int> const& sortedIdx,
                                                         Arr<int>* keptTransitions) {
  if (keptTransitions) keptTransitions->clear();
  if (!keptTransitions)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for BooleanController::classifyCyclicallySortedFaceXSecs.");
  int const numSectors = xsecs.size();
  if (numSectors == 0 || numSectors % 2 == 1)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5,
                  "Invalid input for BooleanController::classifyCyclicallySortedFaceXSecs: zero or odd number of face "
                  "cross-sections.");

  for (Arr<bool>& isInside : m_insideFlags) isInside.resize(numSectors);
  bool isKnown[2] = {false, false};
  for (int k = 0; k < numSectors; ++k) {
    FaceXSecForCyclicSort const& xsec = xsecs[sortedIdx[k]];
    int const own = xsec.m_geomIdx, other = 1 - own;
    m_insideFlags[own][k] = xsec.m_isEntrance;
    if (!isKnown[own]) std::fill_n(m_insideFlags[own].begin(), k, !xsec.m_isEntrance);
    isKnown[own] = true;
    if (isKnown[other]) m_insideFlags[other][k] = m_insideFlags[other][k - 1];
  }
  if (!isKnown[0] || !isKnown[1]) return A_FAIL(ERR_FAILURE, 5, "bSetInitialFlags was not set.");

  m_keptFlags.clear();
  for (int k = 0; k < numSectors; ++k) {
    bool const in0 = m_insideFlags[0][k], in1 = m_insideFlags[1][k];
    m_keptFlags.append(m_opType == BtUnion ? in0 || in1 : in0 && in1);
  }
  for (int k = 0, previous = numSectors - 1; k < numSectors; previous = k++) {
    if (m_keptFlags[k] != m_keptFlags[previous]) keptTransitions->append(k);
  }
  // The pairs begin where the result ends. A ring of flags changes an even number of times.
  if (!keptTransitions->empty() && m_keptFlags[keptTransitions->front()])
    std::rotate(keptTransitions->begin(), keptTransitions->begin() + 1, keptTransitions->end());
  return ERR_SUCCESS;
}
