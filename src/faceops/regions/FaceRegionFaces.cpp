// The regions of the arrangement, and their faces.
#include <algorithm>

#include "Triangulation/creasing/ComputeAutoCreasing.h"
#include "basalt/Planar.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "faceops/regions/FaceRegionsCreationHelper.h"
#include "history/HistTypes.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "FaceRegionUtil";

static constexpr int MAX_SECTIONS = 1000;

// Regions

Err FaceRegionsCreationHelper::identifyFaceRegions(bool segmentRegionsOnly) {
  if (!m_faceCopy->getSurface()) return A_FAIL(ERR_FAILURE, 5, "Invalid surface.");
  Arr<FaceRegionNode*> nodes;
  Arr<double[2]> uvs;
  for (FaceRegionNode& node : m_nodes) {
    if (node.m_mergedInto || node.m_inOverlap) continue;
    node.m_index = nodes.size();
    nodes.append(&node);
    uvs.append(node.m_uv);
  }
  Arr<Arr<int>> loops;
  Arr<int[2]> segments;
  collectBoundaryLoops(&loops);
  collectSegments(&segments);

  Arr<Arr<Arr<int>>> regions;
  if (Err const err =
          computeAutoCreasingForFaceRegionCreation(uvs, loops, segments, regions, segmentRegionsOnly, &m_version)) {
    uvs.removeRange(0, std::min(nodes.size(), uvs.size()));  // leaves what was added where segments cross
    return divideCrossingChords(uvs) ? identifyFaceRegions(segmentRegionsOnly) : err;
  }
  m_regions.clear();
  for (Arr<Arr<int>> const& region : regions) {
    FaceRegionFace& face = m_regions.extend();
    for (Arr<int> const& loop : region) {
      Arr<FaceRegionNode*>& loopNodes = face.m_loops.extend();
      for (int const index : loop) loopNodes.append(nodes[index]);
    }
  }
  return ERR_SUCCESS;
}

// Beside a line that all but touches a circle, it may be the circle's chords alone that cross it. False: they are straight.
bool FaceRegionsCreationHelper::divideCrossingChords(Arr<double[2]> const& crossings) {
  bool isAnyDivided = false;
  for (FaceRegionEdge const& regionEdge : m_regionEdges) {
    for (int i = 1; i < regionEdge.m_nodes.size(); ++i) {
      FaceRegionNode *const a = regionEdge.m_nodes[i - 1], *const b = regionEdge.m_nodes[i];
      if (a->m_inOverlap || b->m_inOverlap) continue;
      auto const isOnChord = [&](double const* crossing) {
        double t, dist;
        projectPointToLine2d(crossing, a->m_uv, b->m_uv - a->m_uv, &t, &dist);
        return dist <= DOUBLE_EPS && t > 0 && t < 1;
      };
      if (!std::any_of(crossings.begin(), crossings.end(), isOnChord) || !divideChord(a, b)) continue;
      isAnyDivided = true;
      ++i;
    }
  }
  return isAnyDivided;
}

// Whether an edge leaves its chord by more than a trace. Measured at its own points: a shared node may lie a hair beside it.
static bool isBent(Edge const& edge, double from, double to, EdgePnt* middle) {
  EdgePnt start, end;
  if (edge.evalUV(from, &start) || edge.evalUV(to, &end) || edge.evalUV((from + to) / 2, middle)) return false;
  XYZ onEdge, onChord;
  edge.getFace(0)->evaluate((*middle)[0], onEdge);
  edge.getFace(0)->evaluate((UV(start[0]) + UV(end[0])) * 0.5, onChord);
  return vecDist(onEdge, onChord) > 0.01 * TessDefaults::VertexEps;
}

// On all edges that have it.
bool FaceRegionsCreationHelper::divideChord(FaceRegionNode* a, FaceRegionNode* b) {
  FaceRegionNode* node = nullptr;
  for (Edge* edge : a->m_edges) {
    if (!nodesAreAdjacentOnEdge(a, b, edge)) continue;
    double const from = a->getParamOnEdge(edge), to = b->getParamOnEdge(edge);
    if (!node) {
      EdgePnt middle;
      if (!isBent(*edge, from, to, &middle)) return false;
      node = &m_nodes.emplace_back();
      node->m_uv = middle[0];
    }
    node->addEdgeParam(edge, (from + to) / 2);
    Arr<FaceRegionNode*>& nodes = findRegionEdge(edge)->m_nodes;
    nodes.insert(std::max(nodes.find(a), nodes.find(b)), node);
  }
  return node;
}

// Outer loops counter-clockwise in the parameters.
void FaceRegionsCreationHelper::collectBoundaryLoops(Arr<Arr<int>>* loops) const {
  int next = 0;
  for (int const size : m_boundaryLoopSizes) {
    Arr<int>& loop = loops->extend();
    for (int const end = next + size; next < end; ++next) {
      // Each edge leaves the node where the next one starts to that.
      Arr<FaceRegionNode*> const& nodes = m_regionEdges[next].m_nodes;
      bool const runsWithLoop = !m_regionEdges[next].m_edge->isFlipped();
      for (int i = 0; i < nodes.size() - 1; ++i) loop.append(nodes[runsWithLoop ? i : nodes.size() - 1 - i]->m_index);
    }
    if (isFaceAgainstParameters(m_faceCopy.get())) std::reverse(loop.begin(), loop.end());
  }
}

void FaceRegionsCreationHelper::collectSegments(Arr<int[2]>* segments) const {
  for (FaceRegionEdge const& regionEdge : m_regionEdges) {
    if (regionEdge.m_isBoundary) continue;
    for (int i = 1; i < regionEdge.m_nodes.size(); ++i) {
      int const ends[2] = {regionEdge.m_nodes[i - 1]->m_index, regionEdge.m_nodes[i]->m_index};
      if (ends[0] >= 0 && ends[1] >= 0) segments->append(ends);
    }
  }
}

// Faces

Err FaceRegionsCreationHelper::createRegionFace(FaceRegionFace const& region) {
  if (!m_face || !m_geometry) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input");
  Owner<Surface> surface = m_face->getSurface()->copy(/*copyEnvelope=*/false);
  if (!surface) return A_FAIL(ERR_FAILURE, 5, "Invalid copy surface");
  auto* const newFace = new Face(/*hist=*/nullptr, surface.release(), m_asFaceRegions ? nullptr : m_geometry,
                                 /*normalFlipped=*/false);
  if (m_asFaceRegions) m_face->acquireOneFaceRegion(newFace);
  for (Arr<FaceRegionNode*> const& loop : region.m_loops)
    if (createRegionLoop(loop, newFace)) return ERR_FAILURE;

  if (tagRegionFace(newFace)) return ERR_FAILURE;
  orientLikeFace(newFace);
  if (m_newFaces) m_newFaces->append(newFace);
  return ERR_SUCCESS;
}

void FaceRegionsCreationHelper::orientLikeFace(Face* newFace) const {
  newFace->setNormalFlipped(m_face->isNormalFlipped());
  if (!isFaceAgainstParameters(newFace)) return;
  for (EdgeLoop* loop = newFace->getFirstLoop(); loop; loop = loop->nextLoop()) loop->flipDir(/*pairwise=*/true);
}

Err FaceRegionsCreationHelper::createRegionLoop(Arr<FaceRegionNode*> const& loopNodes, Face* newFace) {
  Arr<FaceRegionSection> sections;
  if (Err const err = findSections(loopNodes, &sections)) return err;
  EdgeLoop* const loop = newFace->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false);
  for (FaceRegionSection const& section : sections) {
    Edge* edge = nullptr;
    if (createEdge(loopNodes, section.m_start, section.m_end, section.m_sourceEdge, newFace, &edge)) return ERR_FAILURE;
    loop->append(edge, /*updateEnvelopes=*/true);
  }
  return ERR_SUCCESS;
}

Err FaceRegionsCreationHelper::findSections(Arr<FaceRegionNode*> const& loopNodes,
                                            Arr<FaceRegionSection>* sections) const {
  int const numNodes = loopNodes.size();
  if (numNodes < 3) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input");
  auto const findVertexFrom = [&](int i) {
    while (i < numNodes && !loopNodes[i]->m_isVertex) ++i;
    return i;
  };
  int const first = findVertexFrom(0);
  if (first == numNodes) return A_FAIL(ERR_FAILURE, 8, "All nodes lie on the same common edge");
  for (int start = first; start < numNodes;) {
    int const end = findVertexFrom(start + 1);
    Edge const* const edge = findCommonEdge(loopNodes[start], loopNodes[(start + 1) % numNodes]);
    if (!edge) return A_FAIL(ERR_FAILURE, 5, "No common edge");
    if (!findRegionEdge(edge)->m_isArtificial) sections->append({start, end < numNodes ? end : first, edge});
    start = end;
  }
  return ERR_SUCCESS;
}

// Of several edges that join the nodes, the one that came first to node a: the tags of existing regions rest on that.
Edge const* FaceRegionsCreationHelper::findCommonEdge(FaceRegionNode const* a, FaceRegionNode const* b) const {
  for (Edge const* edge : a->m_edges)
    if (nodesAreAdjacentOnEdge(a, b, edge)) return edge;
  return nullptr;
}

bool FaceRegionsCreationHelper::nodesAreAdjacentOnEdge(FaceRegionNode const* a, FaceRegionNode const* b,
                                                       Edge const* edge) const {
  Arr<FaceRegionNode*> const& nodes = findRegionEdge(edge)->m_nodes;
  int const i = nodes.find(const_cast<FaceRegionNode*>(a));
  return (i > 0 && nodes[i - 1] == b) || (i >= 0 && i + 1 < nodes.size() && nodes[i + 1] == b);
}

// Edges

static bool isAtEdgePoint(int numPoints, double t) {
  if (numPoints < 2) return false;
  int const k = static_cast<int>((numPoints - 1) * t + 0.5);
  return almostEqual(t, double(k) / (numPoints - 1));
}

Err FaceRegionsCreationHelper::computeSectionPoints(Arr<FaceRegionNode*> const& loopNodes, int startIdx, int endIdx,
                                                    Edge const* sourceEdge, double (&params)[2], Arr<UV>* uvs) const {
  int const numNodes = loopNodes.size();
  auto const isIndex = [&](int i) { return i >= 0 && i < numNodes; };
  if (numNodes < 3 || !isIndex(startIdx) || !isIndex(endIdx) || startIdx == endIdx)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid Input");
  params[0] = loopNodes[startIdx]->getParamOnEdge(sourceEdge);
  params[1] = loopNodes[endIdx]->getParamOnEdge(sourceEdge);
  if (almostEqual(params[0], params[1]))
    return A_FAIL(ERR_FAILURE, 8, "Unexpected error - start and end parameters are equal");

  auto const evaluate = [&](double t, UV* uv) {
    EdgePnt pnt;
    Err const err = sourceEdge->evalUV(t, &pnt);
    *uv = pnt[0];
    return err;
  };
  int const numEdgePnts = sourceEdge->numPnts();
  int const numPnts = (endIdx - startIdx + numNodes) % numNodes + 1;
  uvs->resize(numPnts);
  if (isAtEdgePoint(numEdgePnts, params[0]) && isAtEdgePoint(numEdgePnts, params[1])) {
    for (int k = 0; k < numPnts; ++k) (*uvs)[k] = loopNodes[(startIdx + k) % numNodes]->m_uv;
  } else {
    // The ends are where the sections beside it end as well.
    uvs->front() = loopNodes[startIdx]->m_uv;
    uvs->back() = loopNodes[endIdx]->m_uv;
    for (int k = 1; k < numPnts - 1; ++k)
      if (Err const err = evaluate(params[0] + k * (params[1] - params[0]) / (numPnts - 1), &(*uvs)[k])) return err;
  }
  if (numPnts == 2 && numEdgePnts >= 3) {
    UV middle;
    if (evaluate((params[0] + params[1]) / 2, &middle)) return ERR_FAILURE;
    uvs->insert(1, middle);
  }
  return ERR_SUCCESS;
}

Err FaceRegionsCreationHelper::createEdge(Arr<FaceRegionNode*> const& loopNodes, int startIdx, int endIdx,
                                          Edge const* sourceEdge, Face* newFace, Edge** out) {
  *out = nullptr;
  double params[2];
  Arr<UV> uvs;
  if (Err const err = computeSectionPoints(loopNodes, startIdx, endIdx, sourceEdge, params, &uvs)) return err;
  bool const isBackwards = params[1] < params[0];
  if (isBackwards) std::reverse(uvs.begin(), uvs.end());

  bool isBoundary = false;
  int id1 = -1, id2 = -1;
  bool const hasHist = !computeEdgeHistIds(sourceEdge, loopNodes[startIdx], loopNodes[endIdx], &isBoundary, &id1, &id2);
  EdgeHist const hist(isBoundary ? FRC_BoundaryEdge : FRC_SplitEdge, m_face->getTag(), id1, id2);
  if (Edge* const edge = hasHist ? findReusableEdge(hist, uvs, isBackwards, sourceEdge) : nullptr) {
    if (attachToEdge(edge, newFace, uvs, sourceEdge->is3DArc())) {
      *out = edge;
      return ERR_SUCCESS;
    }
    A_WARN(8, "Edge points are inconsistent. Make sure that the underlying face has uniques edge tags.");
  }
  *out = createNewEdge(hasHist ? &hist : nullptr, newFace, uvs, isBackwards, sourceEdge->is3DArc());
  return ERR_SUCCESS;
}

// The edge that an earlier region made of the same section.
Edge* FaceRegionsCreationHelper::findReusableEdge(EdgeHist const& hist, Arr<UV> const& uvs, bool isBackwards,
                                                  Edge const* sourceEdge) const {
  GeomGenerator* const generator = m_geometry->getCurGeomGenerator();
  Edge* const edge = generator ? generator->getEdgeForHistForWrite(hist) : nullptr;
  if (!edge) return nullptr;
  Face* face = nullptr;
  if (edge->is3DArc() == sourceEdge->is3DArc() && edge->numPnts() == uvs.size() && edge->isSingleSided(&face)) {
    // An edge of a region on this side, as an earlier division leaves them on the boundary, runs the other way.
    int const freeSide = 1 - edge->getSide(face);
    if (edgeRunsWithLoop(edge, freeSide) == (isBackwards == isFaceAgainstParameters(m_face))) return edge;
  }
  return A_FAIL(nullptr, 8, "Existing edge is invalid. Make sure that the underlying face has uniques edge tags.");
}

bool FaceRegionsCreationHelper::attachToEdge(Edge* edge, Face* newFace, Arr<UV> const& uvs, bool is3DArc) const {
  Face* face = nullptr;
  if (!edge->isSingleSided(&face)) return false;
  int const side = edge->getSide(face), freeSide = 1 - side;
  Arr<EdgePnt> pnts;
  edge->getEdgePnts(&pnts);
  for (int i = 0; i < pnts.size(); ++i) {
    XYZ known, added;
    face->evaluate(pnts[i][side], known);
    newFace->evaluate(uvs[i], added);
    if (vecDist(known, added) >= m_geometry->getVertexTol()) return false;
    pnts[i].set(freeSide, uvs[i]);
  }
  edge->setFace(freeSide, newFace);
  edge->setEdgePnts(pnts, /*updateEnvelopes=*/false);
  edge->set3DArc(is3DArc);
  return true;
}

Edge* FaceRegionsCreationHelper::createNewEdge(EdgeHist const* hist, Face* newFace, Arr<UV> const& uvs, bool isFlipped,
                                               bool is3DArc) const {
  auto* const edge = new Edge(m_geometry, hist, newFace, /*face1=*/nullptr, isFlipped, is3DArc);
  Arr<EdgePnt> pnts;
  for (UV const& uv : uvs) pnts.append(EdgePnt(uv, nullptr));
  edge->setEdgePnts(pnts, /*updateEnvelopes=*/false);
  edge->set3DArc(is3DArc);  // new points clear it
  return edge;
}

// Histories

Err FaceRegionsCreationHelper::computeEdgeHistIds(Edge const* sourceEdge, FaceRegionNode const* a,
                                                  FaceRegionNode const* b, bool* isBoundary, int* id1, int* id2) const {
  FaceRegionEdge const* const regionEdge = findRegionEdge(sourceEdge);
  if (!regionEdge) return ERR_FAILURE;
  EdgeHist hist;
  *isBoundary = regionEdge->m_isBoundary && !m_tempGenerator->getEdgeHistForId(sourceEdge->getTag(), &hist) &&
                hist.getKeys()[0] == StandAloneCopiedEdge;
  *id1 = *isBoundary ? hist.getKeys()[1] : regionEdge->m_curveId;

  int section = 0;
  Arr<FaceRegionNode*> const& nodes = regionEdge->m_nodes;
  bool const isWholeEdge = (a == nodes.front() && b == nodes.back()) || (b == nodes.front() && a == nodes.back());
  if (!isWholeEdge) {
    section = -1;
    for (FaceRegionNode const* node : nodes) {
      if (node->m_isVertex) ++section;
      if (node->m_isVertex && (node == a || node == b)) break;
    }
  }
  if (*isBoundary) {
    *id2 = section;
    return ERR_SUCCESS;
  }
  if (section >= MAX_SECTIONS) A_WARN(8, "Number of sections exceed the set maximum - Increase the maximum value");
  *id2 = section + MAX_SECTIONS * regionEdge->m_pieceIndex;
  return ERR_SUCCESS;
}

static Edge const* findLowestEdge(Face const& face) {
  Edge const* lowest = nullptr;
  for (ConstEdgeLoopIter it(&face); !it.isDone(); it.increment())
    if (!lowest || it.data()->getTag() < lowest->getTag()) lowest = it.data();
  return lowest;
}

static bool surrounds(Face const& outer, Face const& inner) {
  Envelope outerEnvelope, innerEnvelope;
  return !outer.getEnvelope(&outerEnvelope) && !inner.getEnvelope(&innerEnvelope) &&
         !outerEnvelope.updateEnvelopeForEnv(innerEnvelope);
}

Err FaceRegionsCreationHelper::tagRegionFace(Face* face) const {
  GeomGenerator* const generator = m_geometry->getCurGeomGenerator();
  if (!generator) return ERR_SUCCESS;
  Edge const* const lowest = findLowestEdge(*face);
  Edge const* const next = lowest ? lowest->next(face) : nullptr;
  if (!next) return ERR_FAILURE;
  int const keys[2] = {lowest->getTag(), next->getTag()};
  if (keys[0] < 0 || keys[1] < 0) return ERR_SUCCESS;

  // Two edges with the same ends may follow each other in what they enclose and in what surrounds them as well. The latter
  // then has them the other way round.
  FaceHist const hist(FRC_FaceRegion, keys[0], keys[1]), surroundingHist(FRC_FaceRegion, keys[1], keys[0]);
  Face* const neighbor = lowest->getOtherFace(face);
  bool const isShared = neighbor && neighbor->getTag() >= 0 && neighbor->getTag() == generator->getFaceId(hist);
  bool const isAround = isShared && surrounds(*face, *neighbor);
  if (isShared && !isAround) neighbor->setTag(generator->updateForFace(neighbor, surroundingHist));
  face->setTag(generator->updateForFace(face, isAround ? surroundingHist : hist));
  return ERR_SUCCESS;
}
