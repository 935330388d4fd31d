// A face cut along open chains of lines, up to the loops that bound its pieces.
#pragma once

#include <algorithm>

#include "history/HistTypes.h"
#include "intersection/edgeEditing/VertexInfo2d.h"
#include "intersection/faceSplitting/CurvesOnSheet.h"
#include "intersection/faceSplitting/EdgeChainEnds.h"
#include "intersection/faceSplitting/TraceNewLoops.h"
#include "intersection/faceSplitting/TracedLoop.h"

// The chains are owned here because their addresses are the keys of chainVertices, whose two maps
// give the index in vertices of the start and the end of a chain. Call trace() once, then
// makeFaces() on its loops.
struct TracedSheet : SheetWithHistory {
  std::vector<Owner<PreEdgeChain>> chains;
  Arr<Arr<Edge*>> edges;
  Arr<VertexInfo2d> vertices;
  crs::Map<PreEdgeChain const*, int> chainVertices[2];
  ChainEdgeMaps maps;
  OwnerArr<TracedLoop> ccwLoops, cwLoops;

  using SheetWithHistory::SheetWithHistory;

  Err trace(std::vector<std::vector<UV>> const& cuts) {
    double const tol = geom->getVertexTol();
    // One slot for each cut: edges[i] belongs to chains[i].
    edges.resize(static_cast<int>(cuts.size()));
    for (size_t i = 0; i < cuts.size(); ++i) {
      chains.push_back(makeChain(cuts[i]));
      EXPECT_EQ(makeEdgesFromPreEdgeChain(chains[i].get(), SplitFaceProjEdge, -1, face, geom.get(), &edges[i],
                                          /*oneSided=*/false),
                ERR_SUCCESS);
      EXPECT_EQ(
          createVerticesFromEdgeChainEnds(chains[i].get(), tol, face, &vertices, &chainVertices[0], &chainVertices[1]),
          ERR_SUCCESS);
    }
    // Comes between the two loops because it needs the vertices of all cuts at once.
    EXPECT_EQ(splitEdgesAtVertices(vertices, getTols(), geom.get(), /*histGen=*/nullptr, /*copyTag=*/false,
                                   /*newEdges=*/nullptr, /*progress=*/nullptr),
              ERR_SUCCESS);
    for (size_t i = 0; i < cuts.size(); ++i) {
      PreEdgeChain const* const chain = chains[i].get();
      EXPECT_EQ(associateChainWithEdges(&maps, chain, &edges[i]), ERR_SUCCESS);
      EXPECT_EQ(addPntOnEdgeForEdgeChainEnds(edges[i], tol, &vertices[chainVertices[0][chain]],
                                             &vertices[chainVertices[1][chain]]),
                ERR_SUCCESS);
    }
    // The steps before are checked on the spot, so the caller gets the result of the tracing alone
    // and can expect it to fail.
    return traceNewLoops(face, vertices, chainVertices, &maps, tol, &ccwLoops, &cwLoops);
  }

  // Turns the loops into faces and gives their areas.
  std::vector<double> makeFaces(OwnerArr<TracedLoop> const& loops) {
    std::vector<double> areas;
    for (int i = 0; i < loops.size(); ++i) {
      Face* const piece = face->copy(/*hist=*/nullptr, geom.get(), /*copyEnvelope=*/false, /*geomTakesFace=*/true);
      EdgeLoop* loop = nullptr;
      EXPECT_EQ(tracedLoopToLoopOnFace(loops[i], face, piece, &loop, /*detachEmptyLoops=*/false), ERR_SUCCESS);
      EXPECT_TRUE(loop->validate(getTols(), nullptr));
      // Rounding lets the tests compare with ==. The sign stays, so a hole counts as negative: one
      // of area 4 that grows by a piece of 0.5 gives -4.5.
      areas.push_back(std::round(piece->computeArea(/*allowNegative=*/true) * 1e6) / 1e6);
    }
    // The order in which loops are traced is not part of what is tested.
    std::sort(areas.begin(), areas.end());
    return areas;
  }
};
