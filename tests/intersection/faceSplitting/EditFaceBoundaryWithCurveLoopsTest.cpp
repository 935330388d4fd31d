/*
 * Checks how the boundary of a face is redrawn along open chains of curves. The curves divide the
 * face into regions or add regions outside it, and regions are kept or dropped by turns, starting
 * from the side of the curve whose tag is given. Edit::run passes the chains and options on and
 * collects the resulting face and the lists of edges. The tests then compare areas, edge counts
 * and validity, also for edits that are refused and have to leave the geometry as it was.
 */
#include "intersection/faceSplitting/EditFaceBoundaryWithCurveLoops.h"

#include <map>

#include "history/HistTypes.h"
#include "intersection/faceSplitting/BoundaryEditSteps.h"
#include "intersection/faceSplitting/CurvesOnSheet.h"
#include "topology/loops/EdgeLoopIter.h"
#include "topology/validation/GeomValidationOptions.h"

namespace {

struct EditOptions {
  bool alongOrientedCurve = true, editInPlace = true, copyIntoGeometry = true, strictChecks = false;
  // The tag of the first curve that makeLoops creates.
  int orientedCurveTag = 7;
};

// Serves one run. The tests make a new one for each, so the sets hold the edges of a single edit.
struct Edit {
  Face* face = nullptr;
  crs::Set<std::pair<Edge*, int>> newEdgeTags;
  crs::Set<Edge*> removedEdges, newBoundaryEdges;

  Err run(SheetWithHistory& sheet, std::vector<Owner<CurveLoop>> curves, EditOptions const& options = {}) {
    OwnerArr<CurveLoop> loops;
    for (Owner<CurveLoop>& loop : curves) loops.append(std::move(loop));
    return editFaceBoundaryWithCurveLoops(sheet.face, loops, options.orientedCurveTag, options.alongOrientedCurve,
                                          sheet.geom.get(), &face, options.editInPlace, options.copyIntoGeometry,
                                          /*copyTagOnEdgeSplit=*/false, &newEdgeTags, &removedEdges, ElementId(5),
                                          /*useGStyleForAll=*/false, &newBoundaryEdges, options.strictChecks);
  }
};

std::vector<Owner<CurveLoop>> makeLoops(std::vector<std::vector<UV>> const& chains) {
  std::vector<Owner<CurveLoop>> loops;
  // Chains start at the tags 7, 17, 27 and so on, which keeps tags distinct for chains of up to
  // ten curves.
  for (size_t i = 0; i < chains.size(); ++i) loops.push_back(makeOpenChain(chains[i], 7 + 10 * static_cast<int>(i)));
  return loops;
}

// The area keeps its sign, so loops that run the wrong way can't pass with the right amount.
double getArea(Face const* piece) { return piece->computeArea(/*allowNegative=*/true); }

int countEdges(Face const* face) {
  int count = 0;
  for (ConstEdgeLoopIter it(face); !it.isDone(); it.increment()) ++count;
  return count;
}

struct EditCase {
  char const* name;
  std::vector<std::vector<UV>> polygons, chains;
  double areaAlong, areaAgainst;  // along the curve, and against it
};

std::vector<UV> const SQUARE = makeRectangle({0, 0}, {2, 2});
std::vector<std::vector<UV>> const FRAME = {makeRectangle({0, 0}, {4, 4}), makeHole({1, 1}, {3, 3})};

// Marks a side on which no face can be left. The edit is expected to fail there, and no successful
// case has the area 0.
constexpr double NO_REGION = 0;

// Along a curve, the region on its left stays. The line at 0.5 runs to the right, so 2 * 1.5 = 3
// is left above it and 1 below. Lines at 0.5 and 1 make regions of 1, 1 and 2: along the curve the
// middle one stays, against it the outer two with 1 + 2 = 3. The curve outside the square adds a
// unit square, 4 + 1 = 5. A curve across the hole of the frame fills half of it, 12 + 2 = 14, from
// either side.
EditCase const EDIT_CASES[] = {
    {"across", {SQUARE}, {{{0, 0.5}, {2, 0.5}}}, 3, 1},
    {"out of the face and back", {SQUARE}, {{{2, 0.5}, {3, 0.5}, {3, 1.5}, {2, 1.5}}}, 5, NO_REGION},
    {"out from a trace beside the boundary", {SQUARE}, {{{2 - 2e-9, 0.5}, {3, 0.5}, {3, 1.5}, {2, 1.5}}}, 5, NO_REGION},
    {"every second region", {SQUARE}, {{{0, 0.5}, {2, 0.5}}, {{0, 1}, {2, 1}}}, 1, 3},
    {"across a hole", FRAME, {{{1, 2}, {3, 2}}}, 14, 14},
    {"two holes, each with a curve",
     {makeRectangle({0, 0}, {8, 4}), makeHole({1, 1}, {3, 3}), makeHole({5, 1}, {7, 3})},
     {{{1, 2}, {3, 2}}, {{5, 2}, {7, 2}}},
     30,
     30},
    {"beside a hole", FRAME, {{{0, 0.5}, {4, 0.5}}}, 10, 2},
    {"a hole between two curves", FRAME, {{{1, 1.5}, {3, 1.5}}, {{1, 2.5}, {3, 2.5}}}, 15, 14},
    {"one of two components", {SQUARE, makeRectangle({5, 0}, {7, 2})}, {{{0, 0.5}, {2, 0.5}}}, 7, 5},
};

TEST(EditFaceBoundaryWithCurveLoopsTest, OneSideOfTheCurveStays) {
  for (EditCase const& c : EDIT_CASES) {
    for (bool along : {true, false}) {
      for (bool strict : {false, true}) {
        double const area = along ? c.areaAlong : c.areaAgainst;
        SCOPED_TRACE(testing::Message() << c.name << (along ? ", along" : ", against") << strict);
        SheetWithHistory sheet(c.polygons);
        Edit edit;
        EXPECT_EQ(edit.run(sheet, makeLoops(c.chains), {.alongOrientedCurve = along, .strictChecks = strict}),
                  area == NO_REGION ? ERR_FAILURE : ERR_SUCCESS);
        if (area == NO_REGION) continue;
        EXPECT_EQ(edit.face, sheet.face);
        EXPECT_NEAR(getArea(sheet.face), area, 1e-9);
        EXPECT_TRUE(sheet.face->validate(sheet.getTols(), nullptr));
        // The regions that were dropped may not stay behind as active faces.
        EXPECT_EQ(sheet.geom->getNumActiveFaces(), 1);
        Arr<Edge*> edges;
        sheet.geom->getEdges(edges, /*activeOnly=*/true);
        // The sheet has a single face, so an active edge that isn't on its boundary would be a
        // remnant.
        EXPECT_EQ(edges.size(), countEdges(sheet.face));
        // Edges that are gone again aren't listed.
        for (auto const& [edge, tag] : edit.newEdgeTags) EXPECT_GE(edges.find(edge), 0) << tag;
      }
    }
  }
}

// Three curves between four regions. Bottom and top have another style than the sides.
TEST(EditFaceBoundaryWithCurveLoopsTest, NewEdgesAreListedAndTakeTheStyleOfWhatTheyReplace) {
  std::vector<std::vector<UV>> const chains = {
      {{0, 0.5}, {1, 0.7}, {2, 0.5}}, {{0, 1.2}, {2, 1.2}}, {{0, 1.5}, {2, 1.5}}};
  // From curve tag to style. Along the curves, the region below the first one goes. It was bounded
  // by the bottom with style 4 and by sides with style 3, so there is no common style and the new
  // edges get the 5 handed to the edit. The region between the second and third curve had only
  // sides, so its edges take 3. Against the curves, the region at the top is the mixed one, and
  // curve 27 gets the 5.
  std::map<int, int> const stylesAlong = {{7, 5}, {8, 5}, {17, 3}, {27, 3}};
  std::map<int, int> const stylesAgainst = {{7, 3}, {8, 3}, {17, 3}, {27, 5}};
  for (bool along : {true, false}) {
    SheetWithHistory sheet;
    // Edges 1 and 3 are the sides, 0 and 2 the bottom and the top.
    for (int i = 0; i < 4; ++i) sheet.geom->getEdgeList()[i]->setGStyleId(ElementId(i % 2 ? 3 : 4));
    Edit edit;
    ASSERT_EQ(edit.run(sheet, makeLoops(chains), {.alongOrientedCurve = along}), ERR_SUCCESS);
    std::map<int, int> styles;
    for (auto const& [edge, tag] : edit.newEdgeTags) {
      styles[tag] = edge->getGStyleId();
      EXPECT_TRUE(edit.newBoundaryEdges.count(edge));
      EXPECT_TRUE(edge->getLoop(sheet.face));
      // The history gives the same tag for the same curve tag, so the edge can be found again by
      // its curve.
      EXPECT_EQ(edge->getTag(), sheet.generator.getEdgeId(EdgeHist(EditFaceBndyNewEdge, tag, -1, -1)));
    }
    EXPECT_EQ(styles, along ? stylesAlong : stylesAgainst);
    EXPECT_EQ(edit.newBoundaryEdges.size(), 4u);
    // No other face borders the sheet, so no replaced edge has to be kept for a neighbour.
    EXPECT_TRUE(edit.removedEdges.empty());
  }
}

TEST(EditFaceBoundaryWithCurveLoopsTest, NeighboursKeepTheirEdges) {
  SheetWithHistory sheet;
  sheet.geom = makeBox({2, 2, 2});
  // Has to be set again, since the old face went with the sheet that the box replaced.
  sheet.face = getFace(*sheet.geom, 0);  // looks down
  Edit edit;
  ASSERT_EQ(edit.run(sheet, makeLoops({{{0, 0.5}, {2, 0.5}}})), ERR_SUCCESS);
  // Seen from below, left and right are exchanged. The strip of 2 * 0.5 = 1 stays, where the sheet
  // kept 3.
  EXPECT_NEAR(getArea(sheet.face), 1, 1e-9);
  // The far edge and the remaining parts of the two edges beside it still bound the side faces.
  // They stay as hidden edges with the neighbour as their only face.
  EXPECT_EQ(edit.removedEdges.size(), 3u);
  for (Edge const* edge : edit.removedEdges) {
    EXPECT_EQ(edge->getVisibleType(), VT_HIDDEN);
    EXPECT_TRUE(edge->getFace(0)->isActive());
    EXPECT_FALSE(edge->getFace(1));
  }
  for (int i = 0; i < 6; ++i) EXPECT_TRUE(getFace(*sheet.geom, i)->validate(sheet.getTols(), nullptr));
}

TEST(EditFaceBoundaryWithCurveLoopsTest, ACopyLeavesTheFaceAsItWas) {
  for (bool copyIntoGeometry : {true, false}) {
    SheetWithHistory sheet;
    Edit edit;
    ASSERT_EQ(edit.run(sheet, makeLoops({{{0, 0.5}, {2, 0.5}}}),
                       {.editInPlace = false, .copyIntoGeometry = copyIntoGeometry}),
              ERR_SUCCESS);
    ASSERT_NE(edit.face, sheet.face);
    Geometry apart(sheet.getTols());
    if (copyIntoGeometry) {
      // The edges are in the geometry already, but the new face still has to be handed over to it.
      sheet.geom->acquireFace(edit.face);
    } else {
      // Without copying into the geometry, it keeps just its own 4 edges. The new face and its
      // edges then go to a geometry of their own, which must be valid by itself.
      EXPECT_EQ(sheet.geom->allEdgeCount(), 4);
      apart.acquireFace(edit.face);
      for (EdgeLoopIter it(edit.face); !it.isDone(); it.increment()) apart.acquireEdge(it.data());
      EXPECT_TRUE(apart.validate(GVT_OPEN_SHELL));
      for (auto const& [edge, tag] : edit.newEdgeTags) EXPECT_TRUE(apart.ownsEdge(edge)) << tag;
    }
    // The old face keeps its 2 * 2 = 4, and only the copy has lost the strip of area 1.
    EXPECT_NEAR(getArea(sheet.face), 4, 1e-9);
    EXPECT_NEAR(getArea(edit.face), 3, 1e-9);
    EXPECT_EQ(countEdges(sheet.face), 4);
    EXPECT_TRUE(sheet.geom->validate(GVT_OPEN_SHELL));
  }
}

TEST(EditFaceBoundaryWithCurveLoopsTest, RefusedCurvesChangeNothing) {
  std::vector<UV> const across = {{0, 0.5}, {2, 0.5}};
  struct Case {
    char const* name;
    std::vector<std::vector<UV>> chains;
    int orientedCurveTag;
    Err err;
  };
  // An empty list and a curve that runs along the boundary leave nothing to change and count as
  // success. The others are refused, each with its own kind of error. Two squares of area 4 with 4
  // edges each give the 8 that is checked in all cases.
  Case const cases[] = {
      {"no curves", {}, 7, ERR_SUCCESS},
      {"no tag", {across}, -1, ERR_BAD_ARGUMENTS},
      {"no such tag", {across}, 6, ERR_FAILURE},
      {"a closed loop", {across, {{0.5, 1}, {1, 1}, {1, 1.5}, {0.5, 1}}}, 7, ERR_NOT_APPLICABLE},
      {"curves that cross", {across, {{1, 0}, {1, 2}}}, 7, ERR_BAD_ARGUMENTS},
      {"an end inside", {{{0, 0.5}, {1, 0.5}}}, 7, ERR_BAD_ARGUMENTS},
      {"along the boundary", {{{0, 0.5}, {0, 1.5}}}, 7, ERR_SUCCESS},
      {"from one component to another", {{{2, 1}, {5, 1}}}, 7, ERR_NOT_APPLICABLE},
  };
  for (Case const& c : cases) {
    SCOPED_TRACE(c.name);
    SheetWithHistory sheet({SQUARE, makeRectangle({5, 0}, {7, 2})});
    std::vector<Owner<CurveLoop>> loops = makeLoops(c.chains);
    // makeOpenChain marks its loops as open whatever their corners are. Only this call lets the
    // chain that returns to its start count as closed.
    for (Owner<CurveLoop>& loop : loops) loop->updateOpenStatus(sheet.getTols());
    Edit edit;
    EXPECT_EQ(edit.run(sheet, std::move(loops), {.orientedCurveTag = c.orientedCurveTag}), c.err);
    EXPECT_NEAR(getArea(sheet.face), 8, 1e-9);
    EXPECT_EQ(sheet.geom->allEdgeCount(), 8);
    EXPECT_EQ(sheet.geom->getNumActiveFaces(), 1);
  }
}

TEST(EditFaceBoundaryWithCurveLoopsTest, CurvesThatCannotBoundFacesChangeNothing) {
  // A cut from the outline to the hole leaves the face in one piece, so it separates no regions.
  // The second case adds a proper cut at 0.5, and still the whole edit has to fail instead of
  // being done in part.
  struct {
    char const* name;
    std::vector<std::vector<UV>> polygons, chains;
    bool along;
  } const cases[] = {
      {"up to the hole", FRAME, {{{0, 2}, {1, 2}}}, true},
      {"and beside a real cut", FRAME, {{{0, 0.5}, {4, 0.5}}, {{0, 2}, {1, 2}}}, true},
      {"through the hole", FRAME, {{{0, 2}, {4, 2}}}, true},
      {"out through one side and back", {SQUARE}, {{{0, 0.5}, {1, -0.5}, {1.5, 0}}}, true},
      {"the side without a region", {SQUARE}, {{{0.5, 0}, {1, -0.5}, {1.5, 0}}}, false},
      {"beside another component", {SQUARE, makeRectangle({5, 0}, {7, 2})}, {{{0, 0.5}, {1, -0.5}, {1.5, 0}}}, true},
  };
  for (auto const& c : cases) {
    SCOPED_TRACE(c.name);
    SheetWithHistory sheet(c.polygons);
    double const area = getArea(sheet.face);
    // Counts inactive edges too, so edges made on the way and then only switched off would show.
    int const numEdges = sheet.geom->allEdgeCount();
    Edit edit;
    EXPECT_EQ(edit.run(sheet, makeLoops(c.chains), {.alongOrientedCurve = c.along}), ERR_FAILURE);
    EXPECT_NEAR(getArea(sheet.face), area, 1e-9);
    EXPECT_EQ(sheet.geom->allEdgeCount(), numEdges);
    EXPECT_EQ(sheet.geom->getNumActiveFaces(), 1);
    EXPECT_TRUE(sheet.geom->validate(GVT_OPEN_SHELL));
    // Edges made before the failure may not be listed, since they are gone.
    EXPECT_TRUE(edit.newEdgeTags.empty());
  }
}

TEST(EditFaceBoundaryWithCurveLoopsTest, FacesAreRetainedAlternately) {
  Owner<Geometry> const box = makeBox();
  // Gives the mark of each face in the row, or an empty list when the marks can't be settled.
  auto const decide = [&](std::vector<int> const& faces) {
    Arr<Face*> row;
    for (int i : faces) row.append(getFace(*box, i));
    crs::Map<Face*, int> marks;
    std::vector<int> result;
    if (decideWhichFacesToRetain(0, row, &marks)) return result;
    for (Face* face : row) result.push_back(marks[face]);
    return result;
  };
  // Faces that share an edge get different marks. Bottom and top don't touch each other, so both
  // may have 1 while the side between them has 2. Two sides that meet each other and also the
  // bottom can't all differ with two marks.
  EXPECT_EQ(decide({0, 2}), (std::vector<int>{1, 2}));
  EXPECT_EQ(decide({0, 1, 2}), (std::vector<int>{1, 1, 2}));  // the bottom, the top and a side between them
  EXPECT_EQ(decide({0, 2, 3, 1}), (std::vector<int>{}));      // two sides that meet between them
}

TEST(EditFaceBoundaryWithCurveLoopsTest, TellsWhichEndsLieOnTheBoundary) {
  SheetWithHistory const sheet;
  bool ends[2];
  EXPECT_TRUE(endOfCurveLoopLieOnFace(sheet.face, makeOpenChain({{0, 1}, {2, 1}}).get(), sheet.getTols(), ends));
  EXPECT_TRUE(ends[0] && ends[1]);
  // The point (1, 1) is on the sheet but not on its boundary, so it doesn't count. The result is
  // true only when both ends lie there, yet the array is filled for each end even when it is
  // false.
  EXPECT_FALSE(endOfCurveLoopLieOnFace(sheet.face, makeOpenChain({{0, 1}, {1, 1}}).get(), sheet.getTols(), ends));
  EXPECT_TRUE(ends[0] && !ends[1]);
}

}
