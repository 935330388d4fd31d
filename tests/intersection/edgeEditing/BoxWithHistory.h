// A box whose edges are edited, and what the edits leave.
#pragma once

#include <gtest/gtest.h>

#include <vector>

#include "history/HistTypes.h"
#include "history/LocalGeomGenerator.h"
#include "topology/SampleSolids.h"
#include "topology/loops/EdgeLoopIter.h"

inline std::vector<Edge*> getEdgesOf(Face* face) {
  std::vector<Edge*> edges;
  for (EdgeLoopIter it(face); !it.isDone(); it.increment()) edges.push_back(it.data());
  return edges;
}

inline EdgePnt getPntAt(Edge const* edge, double t) {
  EdgePnt pnt;
  EXPECT_EQ(edge->evalUV(t, &pnt), ERR_SUCCESS);
  return pnt;
}

// With sides of 10. The edge between the bottom, on side 0, and the front is the first in the loop of the front.
struct BoxWithHistory {
  LocalGeomGenerator generator;
  Owner<Geometry> geom = makeBox({10, 10, 10});
  Face *bottom = getFace(*geom, 0), *front = getFace(*geom, 2);
  Edge* edge = front->getFirstLoop()->first();

  BoxWithHistory() {
    EXPECT_EQ(generator.addFacesAndEdgesToGeomTable(geom.get(), /*inactiveFaces=*/false, /*allEdges=*/true,
                                                    /*skipUntagged=*/false),
              ERR_SUCCESS);
    geom->setCurGeomGenerator(&generator);
  }

  int countActiveEdges() const {
    Arr<Edge*> edges;
    geom->getEdges(edges, /*activeOnly=*/true);
    return edges.size();
  }
  EdgeHist getHist(Edge const* piece) const {
    EdgeHist hist;
    EXPECT_EQ(generator.getEdgeHistForId(piece->getTag(), &hist), ERR_SUCCESS);
    return hist;
  }
  // These edges follow each other in the loop of the bottom, and backwards in that of the front if they are there.
  void expectChain(std::vector<Edge*> const& chain) const {
    for (Face* face : {bottom, front}) EXPECT_TRUE(face->getFirstLoop()->validate(TessEpsCntrl(), nullptr));
    for (size_t i = 1; i < chain.size(); ++i) {
      EXPECT_EQ(chain[i - 1]->next(bottom), chain[i]);
      bool const areOnFront = chain[i - 1]->getSide(front) >= 0 && chain[i]->getSide(front) >= 0;
      EXPECT_TRUE(!areOnFront || chain[i]->next(front) == chain[i - 1]);
    }
  }
};
