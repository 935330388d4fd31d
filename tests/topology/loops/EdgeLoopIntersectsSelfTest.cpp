/*
 * Looks for places where the outline of a face meets itself, and checks which of these count under
 * four check types. The main test builds a sheet per case, asks under each type and compares both
 * the verdict and the tags of the two edges involved. The other tests cover how an old version
 * number is handed down to the test of single edges, and what is done with too few edge ends at a
 * vertex.
 */
#include "topology/loops/EdgeLoopIntersectsSelf.h"

#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "intersection/EdgesIntersectVersion.h"
#include "intersection/PntOnEdge.h"
#include "topology/SampleSolids.h"
#include "topology/loops/EdgeIntersectionCheckOptions.h"

namespace {

TEST(EdgeLoopIntersectsSelfTest, LoopsAreJudgedByCheckType) {
  // In these cases types 1 and 3 agree and count just crossings inside two edges. Type 2 adds
  // crossings at vertices and overlaps, and type 0 adds mere touching as well.
  struct {
    char const* what;
    std::vector<UV> corners;
    char const* types;  // as digits, those under which the loop crosses itself
    int tag1, tag2;
    bool isOpen = false, ignoreDegenerateEdges = false;
  } const cases[] = {
      {"a triangle", {{0, 0}, {1, 0}, {0, 1}}, "", -1, -1},
      {"crosses inside two edges", {{0, 0}, {2, 2}, {2, 0}, {0, 2}}, "0123", 101, 103},
      {"touches itself at a vertex", {{0, 0}, {1, 1}, {2, 0}, {2, 2}, {1, 1}, {0, 2}}, "0", 101, 104},
      {"crosses itself at a vertex", {{0, 0}, {1, 1}, {2, 2}, {2, 0}, {1, 1}, {0, 2}}, "02", 101, 104},
      {"a vertex inside an edge", {{0, 0}, {4, 0}, {4, 4}, {2, 0}, {0, 4}}, "02", 101, 103},
      {"back on itself", {{0, 0}, {4, 0}, {2, 0}}, "02", 101, 102},
      {"starts at a vertex", {{1, 1}, {2, 0}, {2, 2}, {1, 1}, {0, 2}}, "02", 101, 103, /*isOpen=*/true},
      {"an edge without length", {{0, 0}, {1, 0}, {1, 0}, {0, 1}}, "", -1, -1, false, /*ignoreDegenerateEdges=*/true},
  };
  // Counted from 0, edge n starts at corner n and has the tag 101 + n. In the second case 101 runs
  // from (0, 0) to (2, 2) and 103 from (2, 0) to (0, 2), and they cross at (1, 1).
  for (auto const& test : cases) {
    SCOPED_TRACE(test.what);
    Owner<Geometry> const sheet = makeSheet({test.corners});
    EdgeLoop* const loop = getFace(*sheet, 0)->getFirstLoop();
    // Takes out the edge from the last corner back to the first. The start of the loop at (1, 1)
    // is then met again by the end of its third edge, 103.
    if (test.isOpen) loop->last()->removeFromLoop(loop->getFace(), /*updateFaceEnvelope=*/false);
    loop->m_isOpen = test.isOpen;
    EdgeIntersectionCheckOptions options;
    options.ignoreDegenerateEdges = test.ignoreDegenerateEdges;
    std::string types;
    for (int checkType = 0; checkType < 4; ++checkType) {
      options.checkType = checkType;
      // Both start at 0, so the -1 for no crossing has to be written by the call.
      int tag1 = 0, tag2 = 0;
      bool const crosses = loop->intersectsSelf(options, TessEpsCntrl(), &tag1, &tag2, /*version=*/nullptr);
      if (crosses) types += std::to_string(checkType);
      EXPECT_EQ(tag1, crosses ? test.tag1 : -1) << checkType;
      EXPECT_EQ(tag2, crosses ? test.tag2 : -1) << checkType;
    }
    EXPECT_EQ(types, test.types);
  }
}

TEST(EdgeLoopIntersectsSelfTest, FormerRulesAreHandedOn) {
  struct {
    int version, toSelfTest, toEdges;  // -1: the present rules
  } const cases[] = {{0, 0, 0}, {1, 0, 0}, {2, 1, -1}, {3, -1, -1}};
  auto const getVersion = [](Owner<EdgesIntersectVersion> const& version) {
    return version ? version->getVersion() : -1;
  };
  Owner<EdgesIntersectVersion> version;
  for (auto const& test : cases) {
    getEdgeLoopIntersectsSelfOLDVersionForIntersectsSelf(test.version, &version);
    EXPECT_EQ(getVersion(version), test.toSelfTest) << test.version;
    // For version 2 the holder goes in with 1 and must come out empty, so the call has to clear
    // it. If it is empty already, there is no number to hand on.
    if (version) getEdgesIntersectVersionForEdgeLoopIntersectsSelfOLD(version->getVersion(), &version);
    EXPECT_EQ(getVersion(version), test.toEdges) << test.version;
  }
}

TEST(EdgeLoopIntersectsSelfTest, EndsAtAVertexComeInPairs) {
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {1, 1})});
  Face* const face = getFace(*sheet, 0);
  struct {
    int numEnds;
    Err err;
  } const cases[] = {{1, ERR_BAD_ARGUMENTS}, {3, ERR_SUCCESS}};
  for (auto const& [numEnds, err] : cases) {
    Arr<PntOnEdge> ends(numEnds);
    // Starts as true, so the check shows that the call resets it, in the case that ends with an
    // error too.
    bool isBorderline = true;
    EXPECT_EQ(borderlineIntOfEdgesAtVertexOnFace(face, &ends, &isBorderline), err);
    EXPECT_FALSE(isBorderline);
  }
}

}
