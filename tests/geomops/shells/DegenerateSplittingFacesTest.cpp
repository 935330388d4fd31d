/*
 * Checks the splitting of a cube's top by vertical planes, where a degenerate face of no width is
 * put between the pieces of each cut. PlaneSplitter supplies the planes one after another, and
 * SplitCube runs the splitting and keeps the pieces and the degenerate faces. getNeighbours then
 * walks around a degenerate face to show what it is tied to. Cuts through corners of the cube fail
 * in the full splitting, so the last test adds their degenerate face by a direct call.
 */
#include "geomops/shells/DegenerateSplittingFaces.h"

#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "geomops/planeCut/SampleHalf.h"
#include "geomops/shells/GeomFaceSplitter.h"
#include "intersection/faceSplitting/HistForSplittingEdgeGenerator.h"
#include "surfaces/analytic/Plane.h"
#include "topology/SampleSolids.h"

namespace {

// Vertical planes, given by their normals, through the middle of the unit cube.
class PlaneSplitter : public GeomFaceSplitter {
 public:
  explicit PlaneSplitter(std::vector<XYZ> const& normals) : m_normals(normals) {}

  bool allSplitsDone() override { return m_current == m_normals.size(); }
  Err advanceToNextSplit() override {
    // Moves on even if m_err is a failure, so a failing splitter has still used up its plane.
    ++m_current;
    return m_err;
  }
  Err getSplittingSurface(Owner<Surface>* surface) override {
    // Valid only while allSplitsDone() is false, since m_current indexes m_normals unchecked. The
    // normals have no z, which makes the planes vertical.
    surface->reset(new Plane(m_normals[m_current], XYZ(0.5, 0.5, 0)));
    return ERR_SUCCESS;
  }
  Err getHistForSplittingEdgeGenerator(int, Owner<HistForSplittingEdgeGenerator>*) override { return ERR_SUCCESS; }
  Err shouldSkipSplit(Surface const*, bool* skip) const override {
    *skip = m_skips;
    return ERR_SUCCESS;
  }

  bool m_skips = false;
  Err m_err = ERR_SUCCESS;

 private:
  std::vector<XYZ> m_normals;
  size_t m_current = 0;
};

// These are normals, so the cut for ALONG_X lies at x = 0.5 and runs in the direction of y.
XYZ const ALONG_X(1, 0, 0), ALONG_Y(0, 1, 0), DIAGONAL(1, 1, 0);

// A cube whose top is split.
struct SplitCube {
  TaggedBody m_cube{*makeBox()};
  Arr<Face*> m_pieces, m_degenFaces;

  // Takes the splitter by value: m_skips and m_err must be set before the call, and the caller's
  // splitter doesn't advance. The top is appended on each call, so a cube is good for one split.
  // m_pieces is both the input and the output list.
  Err split(PlaneSplitter splitter) {
    m_pieces.append(getFace(*m_cube.m_geom, 1));
    return splitGeomAndAddDegenFaces(splitter, m_cube.m_geom.get(), m_pieces, &m_pieces, &m_degenFaces);
  }
};

// In the order of the loop of the degenerate face.
std::vector<Face*> getNeighbours(Face* face) {
  std::vector<Face*> neighbours;
  Edge* const first = face->getFirstLoop()->first();
  Edge* edge = first;
  do {
    neighbours.push_back(edge->getOtherFace(face));
    // An edge belongs to the loops of two faces, so next() has to be told which one to follow. The
    // walk ends only if the loop leads back to its first edge.
    edge = edge->next(face);
  } while (edge != first);
  return neighbours;
}

}

TEST(DegenerateSplittingFaces, PiecesAreSeparated) {
  SplitCube top;
  ASSERT_EQ(top.split(PlaneSplitter({ALONG_X})), ERR_SUCCESS);
  ASSERT_EQ(top.m_pieces.size(), 2);
  ASSERT_EQ(top.m_degenFaces.size(), 1);
  Arr<Edge*> common;
  top.m_pieces[0]->findCommonEdges(top.m_pieces[1], &common);
  // The pieces no longer touch directly, as the degenerate face lies between them.
  EXPECT_TRUE(common.empty());
  for (Face* piece : top.m_pieces) EXPECT_NEAR(piece->computeArea(/*allowNegative=*/false), 0.5, 1e-9);

  Face* const thin = top.m_degenFaces[0];
  std::vector<Face*> const neighbours = getNeighbours(thin);
  ASSERT_EQ(neighbours.size(), 4u);
  EXPECT_NE(neighbours[0], neighbours[2]);
  // The loop alternates: entries 0 and 2 are the pieces along the cut, 1 and 3 the sides of the
  // cube at its ends.
  for (int i : {0, 2}) EXPECT_GE(top.m_pieces.find(neighbours[i]), 0);
  // The ends lie on the sides that look to -y and +y.
  XYZ normals[2];
  for (int i : {0, 1}) neighbours[2 * i + 1]->evaluate(UV(0, 0), nullptr, nullptr, nullptr, normals[i]);
  EXPECT_NEAR(vecDot(normals[0], normals[1]), -1, 1e-9);
  EXPECT_NEAR(std::fabs(normals[0].y), 1, 1e-9);
  Edge const* const end = thin->getFirstLoop()->first()->next(thin);
  EXPECT_EQ(end->numPnts(), 2);
  // The second edge of the loop is an end of the degenerate face. It keeps its two points although
  // they coincide, which is what gives the face four edges and no width.
  EXPECT_LT(end->approxLength(), 1e-9);
}

TEST(DegenerateSplittingFaces, PiecesAreSplitAgain) {
  struct Case {
    char const* name;
    std::vector<XYZ> normals;
    bool skips;
    Err advanceErr, err;
    int numPieces, numDegenFaces;
  };
  // With two splits, the first cut adds one degenerate face and the second crosses both halves and
  // adds two, hence 4 pieces and 3 faces. In "no way on" the first cut is made before the advance
  // fails: its degenerate face stays in the list, but the pieces are emptied.
  Case const cases[] = {
      {"no split", {}, false, ERR_SUCCESS, ERR_SUCCESS, 1, 0},
      {"two splits", {ALONG_X, ALONG_Y}, false, ERR_SUCCESS, ERR_SUCCESS, 4, 3},
      {"all skipped", {ALONG_X, ALONG_Y}, true, ERR_SUCCESS, ERR_SUCCESS, 1, 0},
      {"no way on", {ALONG_X, ALONG_Y}, false, ERR_FAILURE, ERR_FAILURE, 0, 1},
      {"from corner to corner", {DIAGONAL}, false, ERR_SUCCESS, ERR_FAILURE, 0, 0},
  };
  for (Case const& c : cases) {
    SCOPED_TRACE(c.name);
    PlaneSplitter splitter(c.normals);
    splitter.m_skips = c.skips;
    splitter.m_err = c.advanceErr;
    SplitCube top;
    EXPECT_EQ(top.split(splitter), c.err);
    EXPECT_EQ(top.m_pieces.size(), c.numPieces);
    EXPECT_EQ(top.m_degenFaces.size(), c.numDegenFaces);
  }
  DbgReportCapture const reports;
  PlaneSplitter splitter({});
  Geometry empty{TessEpsCntrl()};
  EXPECT_EQ(splitGeomAndAddDegenFaces(splitter, &empty, {}, nullptr, nullptr), ERR_FAILURE);
  EXPECT_EQ(reports.count("No faces left in splitGeomAndAddDegenFaces."), 1);
}

TEST(DegenerateSplittingFaces, AtCornersOnePieceIsDesignated) {
  for (int designated : {0, 1}) {
    SplitCube top;
    EXPECT_EQ(top.split(PlaneSplitter({DIAGONAL})), ERR_FAILURE);  // leaves the two pieces
    Geometry& geom = *top.m_cube.m_geom;
    // Relies on the new pieces being the last two faces of the geometry.
    Face* pieces[2] = {getFace(geom, geom.m_faces.size() - 2), getFace(geom, geom.m_faces.size() - 1)};
    Plane const plane(DIAGONAL, XYZ(0.5, 0.5, 0));
    ASSERT_EQ(addDegenerateSplittingFaces(&geom, pieces, &plane, &top.m_degenFaces, designated), ERR_SUCCESS);
    ASSERT_EQ(top.m_degenFaces.size(), 1);
    std::vector<Face*> const neighbours = getNeighbours(top.m_degenFaces[0]);
    ASSERT_EQ(neighbours.size(), 4u);
    for (int i : {1, 3}) {
      Arr<Edge*> common;
      // The cut x + y = 1 ends at corners, where two sides of the cube meet, one bordering each
      // piece. At both ends the degenerate face must be tied to the side that shares an edge with
      // the designated piece.
      pieces[designated]->findCommonEdges(neighbours[i], &common);
      EXPECT_EQ(common.size(), 1);
    }
  }
}
