#include "faceops/regions/FaceRegionsCreationHelper.h"

#include <algorithm>
#include <cmath>

#include "basalt/diagnostics/Reports.h"
#include "faceops/repair/PeriodicityGaps.h"
#include "history/GeomHistComputer.h"
#include "history/HistTypes.h"
#include "intersection/SurfaceRefinement.h"
#include "intersection/edgeCrossings/EdgeTracer2d.h"
#include "intersection/edgeCrossings/IntersectEdges.h"
#include "pictor/curves/GCurve.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"
#include "topology/loops/VirtualEdgeLoopIter.h"

static char const A_SOURCE[] = "FaceRegionUtil";

FaceRegionsCreationHelper::FaceRegionsCreationHelper(Arr<GCurve const*> const* curves, Geometry* geometry, Face* face,
                                                     Face const* boundingFace)
    : m_curves(curves), m_geometry(geometry), m_face(face), m_boundingFace(boundingFace) {}

FaceRegionsCreationHelper::FaceRegionsCreationHelper(Arr<GCurve const*> const& curves, Geometry* geometry, Face* face,
                                                     bool asFaceRegions, Arr<Face*>* newFaces, Arr<int> const* curveIds,
                                                     bool useCurveIndexAsId, AutoCreasingVersion const* version)
    : FaceRegionsCreationHelper(&curves, geometry, face, /*boundingFace=*/nullptr) {
  m_asFaceRegions = asFaceRegions;
  m_newFaces = newFaces;
  m_curveIds = curveIds;
  m_useCurveIndexAsId = useCurveIndexAsId;
  if (version) m_version = *version;
  bool const idsFit = !curveIds || (curveIds->size() == curves.size() && !useCurveIndexAsId);
  m_isValid = geometry && !curves.empty() && idsFit && face && face->getSurface();
  if (!m_isValid) A_WARN(5, "Invalid input");
}

// The edges

namespace {

// Each projected edge is known by the tag of its curve.
class GeomHistComputerProjEdgeTags : public GeomHistComputer {
 public:
  Err computeKeys(GeomHistType type, int sourceTag, Arr<int>* keys) const override {
    if (type != GHT_EDGE || !keys)
      return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for GeomHistComputerProjEdgeTags::computeKeys.");
    keys->clear();
    for (int const key : {int{CurveProjection}, sourceTag, -1}) keys->append(key);
    return ERR_SUCCESS;
  }
};

}

Err FaceRegionsCreationHelper::prepareEdges() {
  m_regionEdges.clear();
  m_regionEdgeIndices.clear();
  m_boundaryLoopSizes.clear();
  m_nodes.clear();
  Face const* const face = m_face ? m_face : m_boundingFace;
  if (!face) return A_FAIL(ERR_FAILURE, 5, "Invalid face.");

  m_faceCopy.reset();
  m_tempGeometry.reset(new Geometry(TessEpsCntrl()));
  m_tempGenerator.reset(new LocalGeomGenerator);
  m_tempGeometry->setCurGeomGenerator(m_tempGenerator.get());
  m_faceCopy.reset(face->standAloneCopy(m_tempGeometry.get(), /*hist=*/nullptr, /*oldToNew=*/nullptr,
                                        /*edgesWithoutHistory=*/false, /*markEdgesByNeighbor=*/false,
                                        /*hideEdges=*/false, /*clearHatch=*/false, /*edgeKeyValue=*/-1,
                                        /*edgeKeyLastValue=*/-1, /*faceKeyLastValue=*/-1));
  if (!m_faceCopy) return A_FAIL(ERR_FAILURE, 5, "Invalid temp face");
  if (Err const err = addBoundaryEdges()) return err;
  return m_curves ? addCurves() : ERR_SUCCESS;
}

Err FaceRegionsCreationHelper::addBoundaryEdges() {
  VirtualEdgeLoopIter it(PI / 9);
  for (EdgeLoop const* loop = m_faceCopy->getFirstLoop(); loop; loop = loop->nextLoop()) {
    int const start = m_regionEdges.size();
    for (it.init(loop); !it.isDone(); it.increment()) {
      bool const isArtificial = it.isArtificial();
      Edge* const edge = isArtificial ? it.data()->copy(m_tempGeometry.get(), /*hist=*/nullptr, /*copyLinks=*/false,
                                                        /*keepTag=*/false)
                                      : it.nonConstData();
      if (!edge) return A_FAIL(ERR_FAILURE, 5, "Invalid edge copy.");
      addRegionEdge(edge, /*curveId=*/-1, /*pieceIndex=*/-1);
      m_regionEdges.back().m_isBoundary = true;
      m_regionEdges.back().m_isArtificial = isArtificial;
    }
    m_boundaryLoopSizes.append(m_regionEdges.size() - start);
  }
  return ERR_SUCCESS;
}

// A curve that starts beyond the face may get there in another period.
static void moveIntoPeriodOfFace(Edge* edge) {
  EdgePnt middle;
  if (edge->evalUV(0.5, &middle)) return;
  UV moved;
  edge->getFace(0)->getSurface()->adjustUVForPeriodicities(middle[0], moved);
  for (int k : {0, 1})
    if (moved[k] != middle[0][k]) shiftEdgeOnFace(edge, /*side=*/0, k, moved[k] - middle[0][k]);
}

Err FaceRegionsCreationHelper::addCurves() {
  Arr<Edge*> edges;
  for (int i = 0; i < m_curves->size(); ++i) {
    GCurve const* const curve = (*m_curves)[i];
    if (!curve) return A_FAIL(ERR_FAILURE, 5, "Invalid curve");
    GeomHistComputerProjEdgeTags const histComputer;
    if (m_faceCopy->projectCurveOnto(curve, /*dir=*/nullptr, m_tempGeometry.get(), &edges, /*trimToFace=*/true,
                                     /*reversed=*/false, &histComputer)) {
      A_WARN(5, "Face::projectCurveOnto failed.");
      continue;
    }
    int const curveId = m_curveIds ? (*m_curveIds)[i] : m_useCurveIndexAsId ? i : curve->getTag();
    for (int j = 0; j < edges.size(); ++j) {
      moveIntoPeriodOfFace(edges[j]);
      addRegionEdge(edges[j], curveId, j);
    }
  }
  return ERR_SUCCESS;
}

void FaceRegionsCreationHelper::addRegionEdge(Edge* edge, int curveId, int pieceIndex) {
  m_regionEdgeIndices.emplace(edge, m_regionEdges.size());
  FaceRegionEdge& regionEdge = m_regionEdges.extend();
  regionEdge.m_edge = edge;
  regionEdge.m_curveId = curveId;
  regionEdge.m_pieceIndex = pieceIndex;
  int const numPnts = edge->numPnts();
  regionEdge.m_nodes.reserve(numPnts);
  for (int i = 0; i < numPnts; ++i) {
    FaceRegionNode& node = m_nodes.emplace_back();
    node.m_uv = edge->getPnt(i)[0];
    node.addEdgeParam(edge, numPnts > 1 ? double(i) / (numPnts - 1) : 0);
    node.m_isVertex = i == 0 || i == numPnts - 1;
    regionEdge.m_nodes.append(&node);
  }
}

FaceRegionEdge* FaceRegionsCreationHelper::findRegionEdge(Edge const* edge) {
  auto const found = m_regionEdgeIndices.find(edge);
  return found == m_regionEdgeIndices.end() ? nullptr : &m_regionEdges[found->second];
}

// Crossings

Err FaceRegionsCreationHelper::intersectRegionEdges() {
  Surface const* const surface = m_faceCopy->getSurface();
  if (!surface) return A_FAIL(ERR_FAILURE, 5, "Invalid surface - unexpected");
  Envelope envelope;
  if (m_faceCopy->getEnvelope(&envelope)) return A_FAIL(ERR_FAILURE, 5, "Invalid envelope");
  EdgeTracer2d tracer(surface, &envelope, m_tols);
  if (!tracer.isConstructedOK()) return A_FAIL(ERR_FAILURE, 5, "Invalid Tracer");

  Arr<Edge const*> nearEdges;
  for (FaceRegionEdge& later : m_regionEdges) {
    if (!later.m_edge->getFace(0)) return A_FAIL(ERR_FAILURE, 8, "Invalid Face Index - unexpected");
    tracer.getTracedEdgesNearEdge(later.m_edge, /*faceIdx=*/0, &nearEdges);
    tracer.traceOneFaceEdge(later.m_edge, /*faceIdx=*/0);
    for (Edge const* edge : nearEdges) {
      FaceRegionEdge& earlier = *findRegionEdge(edge);
      if (earlier.m_isArtificial && later.m_isArtificial)
        return A_FAIL(ERR_FAILURE, 5, "Both edges are artificial - unexpected.");
      Err const err = earlier.m_isArtificial ? joinAtPole(earlier, later)
                      : later.m_isArtificial ? joinAtPole(later, earlier)
                                             : intersectEdgePair(earlier, later);
      if (err) return err;
    }
  }
  for (FaceRegionEdge& regionEdge : m_regionEdges) excludeCutOverlaps(regionEdge);
  return ERR_SUCCESS;
}

static FaceRegionNode* getNodeInUse(FaceRegionNode* node) {
  while (node->m_mergedInto) node = node->m_mergedInto;
  return node;
}

// An edge may end on another one without crossing it, as a line where it touches a circle.
static void findTouchingEnds(Edge const& earlier, Edge const& later, double tol, Arr<ConstEdgeIntPnt>* pnts) {
  Edge const* const edges[2] = {&earlier, &later};
  for (int i : {0, 1}) {
    for (double const end : {0, 1}) {
      XYZ pnt;
      ConstEdgeIntPnt touching{{{edges[0], end, {}}, {edges[1], end, {}}}};
      PntOnConstEdge& foot = touching.m_pnts[1 - i];
      double dist;
      if (!edges[i]->evalUV(end, &touching.m_pnts[i].m_edgePnt) && !edges[i]->evalxyz(end, pnt, nullptr, nullptr) &&
          !edges[1 - i]->projectPnt(pnt, &foot.m_edgeParam, &foot.m_edgePnt, &dist) && dist <= tol)
        pnts->append(touching);
    }
  }
}

Err FaceRegionsCreationHelper::intersectEdgePair(FaceRegionEdge& earlier, FaceRegionEdge& later) {
  Arr<ConstEdgeIntPnt> pnts;
  Arr<EdgeOverlap> overlaps;
  if (intersectEdges(earlier.m_edge, later.m_edge, m_tols, &pnts, &overlaps, /*oldRules=*/false))
    return A_FAIL(ERR_FAILURE, 5, "Failure in intersect edges");
  if (pnts.empty() && overlaps.empty()) findTouchingEnds(*earlier.m_edge, *later.m_edge, m_tols.getVertexEps(), &pnts);
  int const numCrossings = pnts.size();
  for (EdgeOverlap const& overlap : overlaps) {
    for (int end : {0, 1}) {
      pnts.append({{{earlier.m_edge, overlap.m_edgeParams[0][end], overlap.m_edgePnts[0][end]},
                    {later.m_edge, overlap.m_edgeParams[1][end], overlap.m_edgePnts[1][end]}}});
    }
    earlier.m_coveredRanges.append({overlap.m_edgeParams[0][0], overlap.m_edgeParams[0][1]});
    auto const [first, last] = std::minmax(overlap.m_edgeParams[1][0], overlap.m_edgeParams[1][1]);
    later.m_excludedRanges.append({first, last});
  }

  Arr<FaceRegionNode*> overlapEnds;
  for (int k = 0; k < pnts.size(); ++k) {
    FaceRegionNode *onEarlier = nullptr, *onLater = nullptr;
    if (Err const err = findOrInsertNode(earlier, pnts[k].m_pnts[0], &onEarlier)) return err;
    if (Err const err = findOrInsertNode(later, pnts[k].m_pnts[1], &onLater)) return err;
    onEarlier->m_isVertex = onLater->m_isVertex = true;
    if (k >= numCrossings) overlapEnds.append(onEarlier);
    if (Err const err = mergeNodes(onEarlier, onLater)) return err;
  }
  for (int i = 0; i < overlapEnds.size(); i += 2) {
    if (Err const err = excludeOverlap(later, getNodeInUse(overlapEnds[i]), getNodeInUse(overlapEnds[i + 1])))
      return err;
  }
  return ERR_SUCCESS;
}

// Leaves the stretch between two nodes to the edge that it lies on. Nodes that other edges have as well still bound regions.
Err FaceRegionsCreationHelper::excludeOverlap(FaceRegionEdge& regionEdge, FaceRegionNode* a, FaceRegionNode* b) {
  Arr<FaceRegionNode*> const& nodes = regionEdge.m_nodes;
  auto const [first, last] = std::minmax({nodes.find(a), nodes.find(b)});
  if (first < 0) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Cannot find the input node in the edge's node array.");
  if (last == first + 1) insertOverlapNode(regionEdge, last);
  for (int i = first + 1; i < last; ++i)
    if (nodes[i]->m_edges.size() == 1) nodes[i]->m_inOverlap = true;
  return ERR_SUCCESS;
}

// Halfway to the node before.
void FaceRegionsCreationHelper::insertOverlapNode(FaceRegionEdge& regionEdge, int i) {
  FaceRegionNode const &a = *regionEdge.m_nodes[i - 1], &b = *regionEdge.m_nodes[i];
  FaceRegionNode& node = m_nodes.emplace_back();
  node.m_uv = (a.m_uv + b.m_uv) * 0.5;
  node.addEdgeParam(regionEdge.m_edge, (a.getParamOnEdge(regionEdge.m_edge) + b.getParamOnEdge(regionEdge.m_edge)) / 2);
  node.m_inOverlap = true;
  regionEdge.m_nodes.insert(i, &node);
}

// Where other edges have cut an overlap later on, pieces may have lost the nodes that exclude them. Beside an earlier edge
// with points of its own there they would bound a region without an area.
void FaceRegionsCreationHelper::excludeCutOverlaps(FaceRegionEdge& regionEdge) {
  Edge* const edge = regionEdge.m_edge;
  Arr<FaceRegionNode*> const& nodes = regionEdge.m_nodes;
  for (Interval const& range : regionEdge.m_excludedRanges) {
    for (int i = 1; i < nodes.size(); ++i) {
      FaceRegionNode const *a = nodes[i - 1], *b = nodes[i];
      double const middle = (a->getParamOnEdge(edge) + b->getParamOnEdge(edge)) / 2;
      if (a->m_inOverlap || b->m_inOverlap || middle < range.m_lo || middle > range.m_hi) continue;
      if (std::any_of(a->m_edges.begin(), a->m_edges.end(), [&](Edge const* other) {
            return findRegionEdge(other) < &regionEdge && nodesAreAdjacentOnEdge(a, b, other);
          }))
        continue;
      insertOverlapNode(regionEdge, i);
    }
  }
}

// An edge that ends at the pole has its end on the artificial edge there.
Err FaceRegionsCreationHelper::joinAtPole(FaceRegionEdge& artificial, FaceRegionEdge const& regular) {
  if (artificial.m_nodes.size() < 2 || regular.m_nodes.size() < 2)
    return A_FAIL(ERR_FAILURE, 5, "Invalid edge nodes - unexpected");
  UV const from = artificial.m_nodes.front()->m_uv, to = artificial.m_nodes.back()->m_uv;
  for (FaceRegionNode* end : {regular.m_nodes.front(), regular.m_nodes.back()}) {
    if (!sameSingularPoint(m_faceCopy->getSurface(), from, end->m_uv, DOUBLE_EPS)) continue;
    double const length = vecDist2d(from, to);
    if (length <= DOUBLE_EPS)
      return A_FAIL(ERR_FAILURE, 5, "Invalid length of the artificial edge in the parametric domain.");
    double const param = vecDist2d(from, end->m_uv) / length;
    if (!(param > -DOUBLE_EPS && param < 1.000000001)) return A_FAIL(ERR_FAILURE, 5, "Invalid edge parameter.");
    FaceRegionNode* node = nullptr;
    if (Err const err = findOrInsertNode(artificial, {artificial.m_edge, param, EdgePnt(end->m_uv, nullptr)}, &node))
      return err;
    return mergeNodes(end, node);
  }
  return ERR_SUCCESS;
}

Err FaceRegionsCreationHelper::findOrInsertNode(FaceRegionEdge& regionEdge, PntOnConstEdge const& pnt,
                                                FaceRegionNode** node) {
  double const t = pnt.m_edgeParam;
  XYZ derivative;
  if (Err const err = regionEdge.m_edge->evalxyz(t, nullptr, derivative, nullptr)) return err;
  double const speed = derivative.length();
  double const tol = speed <= DOUBLE_EPS ? DOUBLE_EPS : m_tols.getVertexEps() / speed + DOUBLE_EPS;

  Arr<FaceRegionNode*>& nodes = regionEdge.m_nodes;
  if (nodes.size() < 2) return A_FAIL(ERR_FAILURE, 5, "Invalid array of edge nodes");
  double const start = nodes.front()->getParamOnEdge(regionEdge.m_edge);
  double const end = nodes.back()->getParamOnEdge(regionEdge.m_edge);
  if (!(start > tol - 1 && end > tol - 1)) return A_FAIL(ERR_FAILURE, 5, "Invalid edge parameters");

  if (t < start + tol || t > end - tol) {
    *node = t < start + tol ? nodes.front() : nodes.back();
    return ERR_SUCCESS;
  }
  for (int i = 1; i < nodes.size(); ++i) {
    double const param = nodes[i]->getParamOnEdge(regionEdge.m_edge);
    if (std::abs(t - param) < tol) {
      *node = nodes[i];
      return ERR_SUCCESS;
    }
    if (t < param) {
      *node = &m_nodes.emplace_back();
      (*node)->m_uv = pnt.m_edgePnt[0];
      (*node)->addEdgeParam(regionEdge.m_edge, t);
      nodes.insert(i, *node);
      return ERR_SUCCESS;
    }
  }
  return A_FAIL(ERR_FAILURE, 5, "Unexpected");
}

Err FaceRegionsCreationHelper::mergeNodes(FaceRegionNode* keep, FaceRegionNode* drop) {
  if (keep == drop) return ERR_SUCCESS;
  keep->absorb(*drop);
  // What bounds a region at one of the two does so at both.
  keep->m_inOverlap &= drop->m_inOverlap;
  for (Edge const* edge : drop->m_edges) {
    Arr<FaceRegionNode*>& nodes = findRegionEdge(edge)->m_nodes;
    int const i = nodes.find(drop);
    if (i < 0) return ERR_FAILURE;
    if (nodes.find(keep) < 0) {
      nodes[i] = keep;
    } else {
      nodes.remove(i);
    }
  }
  drop->m_mergedInto = keep;
  return ERR_SUCCESS;
}
