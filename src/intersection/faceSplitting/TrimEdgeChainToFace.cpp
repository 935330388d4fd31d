#include "intersection/faceSplitting/TrimEdgeChainToFace.h"

#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "intersection/edgeCrossings/EdgeDataCache.h"
#include "intersection/edgeEditing/SplitEdges.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "FaceInt";

namespace {

enum PieceCategory { INSIDE, OUTSIDE, ON_BOUNDARY, NOT_ASSIGNED };

// Consecutive edges of one category.
struct TrimmedChainPiece {
  Arr<Edge*> m_edges;
  PieceCategory m_category = NOT_ASSIGNED;
  bool m_hasStart = false;  // on the boundary
  PntOnEdge m_start;
  bool m_hasEnd = false;
  PntOnEdge m_end;

  void setStart(PntOnEdge const& pnt) {
    m_hasStart = true;
    m_start = pnt;
  }
  void setEnd(PntOnEdge const& pnt) {
    m_hasEnd = true;
    m_end = pnt;
  }
};

PieceCategory getCategory(ChainEdgeSegment const& segment) {
  return segment.m_startsOverlap ? ON_BOUNDARY : segment.m_inside ? INSIDE : OUTSIDE;
}

// Divides an edge outside of all loops where its segments start. Each piece is a ring of its own afterwards.
Err splitAtSegments(Edge* edge, Arr<ChainEdgeSegment> const& segments, Geometry* geom, Arr<Edge*>* pieces) {
  pieces->clear();
  pieces->append(edge);
  if (segments.size() == 1) return ERR_SUCCESS;
  Arr<PntOnConstEdge> pnts;
  for (int i = 1; i < segments.size(); ++i) pnts.append(segments[i].m_start);
  setAllLinks(edge, nullptr);  // else the pieces would be linked to each other
  if (splitEdgeManyTimes(edge, pnts, geom, pieces)) return ERR_FAILURE;
  for (Edge* piece : *pieces) setAllLinks(piece, piece);
  return ERR_SUCCESS;
}

// A piece runs on from one edge of the chain to the next until the boundary is met.
void addToPieces(Arr<ChainEdgeSegment> const& segments, Arr<Edge*> const& edges, Arr<TrimmedChainPiece>* pieces) {
  for (int i = 0; i < segments.size(); ++i) {
    ChainEdgeSegment const& segment = segments[i];
    if (pieces->empty() || segment.m_startsAtBoundary) {
      if (!pieces->empty()) pieces->back().setEnd(segment.m_bndyPnt);
      TrimmedChainPiece& piece = pieces->extend();
      piece.m_category = getCategory(segment);
      if (segment.m_startsAtBoundary) piece.setStart(segment.m_bndyPnt);
    }
    pieces->back().m_edges.append(edges[i]);
  }
}

void removeEdge(Edge* edge, Geometry* geom) {
  setAllLinks(edge, nullptr);
  geom->removeEdge(edge);
}

// Makes the edges of the chain on the face and cuts them.
class ChainTrimmer {
 public:
  ChainTrimmer(PreEdgeChain const& chain, Face* face, TessEpsCntrl const& tols, Geometry* geom, bool intersectFlag,
               crs::Map<Edge const*, EdgeDataCache>* edgeCache)
      : m_chain(chain),
        m_face(face),
        m_tols(tols),
        m_geom(geom),
        m_intersectFlag(intersectFlag),
        m_edgeCache(edgeCache) {}

  // keepTags: the pieces have the tags of the pre-edges instead of their own.
  Err run(int histType, int histThird, bool keepTags, Arr<TrimmedChainPiece>* pieces) {
    Arr<Edge*> edges;
    if (makeEdgesFromPreEdgeChain(&m_chain, histType, histThird, m_face, m_geom, &edges, /*oneSided=*/false)) {
      return ERR_FAILURE;
    }
    for (int i = 0; i < edges.size(); ++i) {
      Arr<ChainEdgeSegment> segments;
      Arr<Edge*> edgePieces;
      if (trimEdgeToFace(m_face, edges[i], m_tols, &segments, /*startOnBoundary=*/nullptr, &m_endsOnBoundary,
                         /*startPnt=*/nullptr, &m_endPnt, m_intersectFlag, m_edgeCache) ||
          splitAtSegments(edges[i], segments, m_geom, &edgePieces)) {
        return ERR_FAILURE;
      }
      if (keepTags)
        for (Edge* piece : edgePieces) piece->setTag(m_chain.m_preEdges[i].m_tag);
      addToPieces(segments, edgePieces, pieces);
    }
    completeEnds(pieces);
    return ERR_SUCCESS;
  }

 private:
  void completeEnds(Arr<TrimmedChainPiece>* pieces) const {
    if (pieces->empty()) return;
    TrimmedChainPiece &first = pieces->front(), &last = pieces->back();
    if (m_endsOnBoundary) last.setEnd(m_endPnt);
    if (!m_chain.m_endsSet || (first.m_hasStart && last.m_hasEnd)) return;
    first.setStart(m_chain.m_pntsOnEdge[0]);
    last.setEnd(m_chain.m_pntsOnEdge[1]);
  }

  PreEdgeChain const& m_chain;
  Face* m_face;
  TessEpsCntrl const& m_tols;
  Geometry* m_geom;
  bool m_intersectFlag;
  crs::Map<Edge const*, EdgeDataCache>* m_edgeCache;
  bool m_endsOnBoundary = false;  // the last edge
  PntOnEdge m_endPnt;
};

}

Err trimEdgeChainToFaceBndy(PreEdgeChain const* chain, Face* face, TessEpsCntrl const& tols,
                            OwnerArr<PreEdgeChain>* insideChains, OwnerArr<PreEdgeChain>* outsideChains,
                            OwnerArr<PreEdgeChain>* boundaryChains, bool append, Arr<Arr<Edge*>>* insideEdges,
                            Arr<Arr<Edge*>>* outsideEdges, Arr<Arr<Edge*>>* boundaryEdges, Geometry* geom, int histType,
                            int histThird, bool intersectFlag, crs::Map<Edge const*, EdgeDataCache>* edgeCache) {
  if (!chain || !face) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to trimEdgeChainToFaceBndy.");
  OwnerArr<PreEdgeChain>* const chainOutputs[] = {insideChains, outsideChains, boundaryChains};
  Arr<Arr<Edge*>>* const edgeOutputs[] = {insideEdges, outsideEdges, boundaryEdges};
  bool const keepsEdges = insideEdges || outsideEdges || boundaryEdges;
  if (keepsEdges && (!geom || histType == -1)) return ERR_BAD_ARGUMENTS;
  if (!append) {
    for (OwnerArr<PreEdgeChain>* chains : chainOutputs)
      if (chains) chains->clear();
    for (Arr<Arr<Edge*>>* edges : edgeOutputs)
      if (edges) edges->clear();
  }

  Geometry scratch(tols);
  if (!keepsEdges) geom = &scratch;
  int const numEdgesBefore = geom->allEdgeCount();
  Arr<TrimmedChainPiece> pieces;
  // The scratch geometry gives out no tags, but the chains made from its edges must still name their sources.
  if (ChainTrimmer(*chain, face, tols, geom, intersectFlag, edgeCache)
          .run(histType, histThird, /*keepTags=*/!keepsEdges, &pieces)) {
    // Nobody else knows the edges made so far.
    for (int i = geom->allEdgeCount() - 1; i >= numEdgesBefore; --i) removeEdge(geom->getEdgeList()[i], geom);
    return ERR_FAILURE;
  }

  for (TrimmedChainPiece const& piece : pieces) {
    if (OwnerArr<PreEdgeChain>* const chains = chainOutputs[piece.m_category]) {
      chains->append(new PreEdgeChain);
      preEdgeChainFromEdgeArr(piece.m_edges, /*endsSet=*/true, &piece.m_start, &piece.m_end,
                              (*chains)[chains->size() - 1]);
    }
    if (edgeOutputs[piece.m_category]) {
      edgeOutputs[piece.m_category]->append(piece.m_edges);
    } else if (keepsEdges) {
      for (Edge* edge : piece.m_edges) removeEdge(edge, geom);
    }
  }
  return ERR_SUCCESS;
}

Err checkForTransverseIntersections(CurveLoop const* loop, Face const* face, TessEpsCntrl const& tols,
                                    bool* crossesBoundary, bool* runsAlongBoundary) {
  if (crossesBoundary) *crossesBoundary = false;
  if (runsAlongBoundary) *runsAlongBoundary = false;
  if (!loop || !face) return ERR_BAD_ARGUMENTS;
  Owner<PreEdgeChain> chain;
  if (makePreEdgeChainFromCurveLoop(loop, face, tols, &chain, /*freeEndEdges=*/nullptr)) return ERR_FAILURE;
  OwnerArr<PreEdgeChain> inside, outside, along;
  // The face is only read: the edges on it are scratch ones outside of its loops.
  if (trimEdgeChainToFaceBndy(chain.get(), const_cast<Face*>(face), tols, &inside, &outside, &along, /*append=*/false,
                              /*insideEdges=*/nullptr, /*outsideEdges=*/nullptr, /*boundaryEdges=*/nullptr,
                              /*geom=*/nullptr, /*histType=*/-1, /*histThird=*/-1, /*intersectFlag=*/false,
                              /*edgeCache=*/nullptr)) {
    return ERR_FAILURE;
  }
  if (crossesBoundary) *crossesBoundary = !inside.empty() && !outside.empty();
  if (runsAlongBoundary) *runsAlongBoundary = !along.empty();
  return ERR_SUCCESS;
}
