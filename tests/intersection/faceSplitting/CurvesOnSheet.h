// A face on z = 0 with a history, and open chains of lines that run over it.
#pragma once

#include <gtest/gtest.h>

#include <vector>

#include "curves/loops/CurveLoop.h"
#include "history/LocalGeomGenerator.h"
#include "intersection/faceSplitting/PreEdgeChain.h"
#include "pictor/curves/analytic/GLine.h"
#include "topology/SampleSolids.h"

// The curves have the tags firstTag, firstTag + 1, ...
inline Owner<CurveLoop> makeOpenChain(std::vector<UV> const& corners, int firstTag = 7) {
  Owner<CurveLoop> loop(new CurveLoop(/*open=*/true));
  for (size_t i = 1; i < corners.size(); ++i) {
    UV const &a = corners[i - 1], &b = corners[i];
    loop->append(new GLine(XYZ(a.u, a.v, 0), XYZ(b.u, b.v, 0), firstTag + static_cast<int>(i) - 1));
  }
  return loop;
}

struct SheetWithHistory {
  LocalGeomGenerator generator;
  Owner<Geometry> geom;
  Face* face;

  explicit SheetWithHistory(std::vector<std::vector<UV>> const& polygons = {makeRectangle({0, 0}, {2, 2})})
      : geom(makeSheet(polygons)), face(getFace(*geom, 0)) {
    EXPECT_EQ(generator.addFacesAndEdgesToGeomTable(geom.get(), /*inactiveFaces=*/false, /*allEdges=*/true,
                                                    /*skipUntagged=*/false),
              ERR_SUCCESS);
    geom->setCurGeomGenerator(&generator);
  }

  TessEpsCntrl const& getTols() const { return geom->getTessEpsCntrl(); }
  // Null when the chain can't be used.
  Owner<PreEdgeChain> makeChain(std::vector<UV> const& corners) const {
    Owner<PreEdgeChain> chain;
    Owner<CurveLoop> const loop = makeOpenChain(corners);
    if (makePreEdgeChainFromCurveLoop(loop.get(), face, getTols(), &chain, /*freeEndEdges=*/nullptr)) chain.reset();
    return chain;
  }
};
