/*
 * Splits a face with curves that float above it, by way of their projections. A helper sheet
 * describes its boundary edges by lines, hands them to the splitter together with the curves and
 * reads the new faces back in the order of their numbers. Short lines are expected to reach on to
 * the boundary unless they are listed as lines to keep. The tests also cover failing input,
 * stopping half way, the keys of new edges and a refiner that is asked about crossings.
 */
#include "intersection/faceSplitting/SplitFaceWithProjectedCurves.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "basalt/diagnostics/Reports.h"
#include "basalt/system/AProgressCtrl.h"
#include "history/HistTypes.h"
#include "intersection/faceSplitting/CurvesOnSheet.h"
#include "intersection/faceSplitting/ProjectedCurveIntersectionRefiner.h"
#include "intersection/faceSplitting/SplitFaceWithCurvesEdgeHistGenerator.h"
#include "pictor/curves/analytic/GArc.h"
#include "topology/geometry/FaceIter.h"
#include "topology/loops/EdgeLoopIter.h"

namespace {

// Owns the lines that describe the boundary, since the map from edges to curves refers to them
// during the split.
struct SheetToSplit : SheetWithHistory {
  OwnerArr<GCurve> boundaryCurves;
  CurvesOfEdges curvesOfEdges;

  using SheetWithHistory::SheetWithHistory;
  // Without polygons the sheet is a square of area 4 with 4 edges.
  SheetToSplit() : SheetToSplit(std::vector<std::vector<UV>>{makeRectangle({0, 0}, {2, 2})}) {}

  // Covers the holes as well as the outer loop. A straight line between the ends is enough because
  // the edges of these sheets are straight.
  void describeEdges() {
    for (EdgeLoopIter it(face); !it.isDone(); it.increment()) {
      XYZ start, end;
      EXPECT_EQ(it.data()->getEndsXyz(start, end), ERR_SUCCESS);
      boundaryCurves.append(new GLine(start, end));
      curvesOfEdges[it.data()] = boundaryCurves[boundaryCurves.size() - 1];
    }
  }

  Err split(Arr<GCurve const*> const& curves, crs::Set<GCurve const*> const* linesToKeep = nullptr,
            SplitFaceWithCurvesEdgeHistGenerator const* histGenerator = nullptr,
            ProjectedCurveIntersectionRefiner const* refiner = nullptr, AProgressCtrl* progress = nullptr) {
    // The edges are described at the first split and the description is reused later, which holds
    // as long as the earlier calls left the face as it was.
    if (curvesOfEdges.empty()) describeEdges();
    return splitFaceWithProjectedCurves(geom.get(), face, curves, curvesOfEdges, histGenerator, linesToKeep, refiner,
                                        progress);
  }

  // Of the new faces, in the order of their making. Each has the key of its number. One that fills a hole runs the wrong way
  // round, which gives a negative area.
  std::vector<double> getAreas() const {
    std::vector<double> areas;
    for (ConstActiveFaceIter it(geom.get()); !it.isDone(); it.increment()) {
      EXPECT_EQ(it.data()->numLoops(), 1);
      FaceHist hist;
      EXPECT_EQ(generator.getFaceHistForId(it.data()->getTag(), &hist), ERR_SUCCESS);
      // The number of areas gathered so far is the number of the face, so a gap or a different
      // order in the keys fails here.
      EXPECT_EQ(hist, FaceHist(SplitWithCurvesFace, static_cast<int>(areas.size()), -1));
      areas.push_back(it.data()->computeArea(/*allowNegative=*/true));
      // A face that fills a hole has a negative area and must be invalid; the others must be
      // valid.
      EXPECT_EQ(it.data()->validate(getTols(), nullptr), areas.back() > 0);
    }
    return areas;
  }
};

// High above the face: only their projections cross it.
Owner<GCurve> makeLine(UV const& start, UV const& end) {
  return Owner<GCurve>(new GLine(XYZ(start.u, start.v, 5), XYZ(end.u, end.v, 6)));
}

// The angles are in radians from the direction of u towards v, so 0 to PI is the upper half of a
// circle.
Owner<GCurve> makeArc(UV const& centre, double radius, double start, double end) {
  double const range[2] = {start, end};
  return Owner<GCurve>(new GArc(XYZ(centre.u, centre.v, 5), radius, XYZ(1, 0, 0), XYZ(0, 1, 0), range));
}

// The pointers don't own the curves, so the vector has to outlive their use.
Arr<GCurve const*> getPointers(std::vector<Owner<GCurve>> const& curves) {
  Arr<GCurve const*> pointers;
  for (Owner<GCurve> const& curve : curves) pointers.append(curve.get());
  return pointers;
}

// Two lines of length 0.1 that cross at (1, 1), far from the boundary of the square.
std::vector<Owner<GCurve>> makeCross() {
  std::vector<Owner<GCurve>> cross;
  cross.push_back(makeLine({0.95, 1}, {1.05, 1}));
  cross.push_back(makeLine({1, 0.95}, {1, 1.05}));
  return cross;
}

// The lines have to be lengthened to the sides to give four squares of area 1. A flipped face must
// give the same, with positive areas.
TEST(SplitFaceWithProjectedCurvesTest, ShortLinesCutTheWholeFace) {
  for (bool const isFlipped : {false, true}) {
    SCOPED_TRACE(isFlipped);
    SheetToSplit sheet;
    if (isFlipped) Geometry::flipFaceAndEdgeLoops(sheet.face);
    std::vector<Owner<GCurve>> const cross = makeCross();
    ASSERT_EQ(sheet.split(getPointers(cross)), ERR_SUCCESS);
    EXPECT_FALSE(sheet.face->isActive());
    std::vector<double> const areas = sheet.getAreas();
    ASSERT_EQ(areas.size(), 4u);
    for (double area : areas) EXPECT_NEAR(area, 1, 1e-9);

    Arr<Edge*> edges;
    sheet.geom->getEdges(edges, /*activeOnly=*/true);
    // The four sides are halved, which makes 8, and the cross adds 4 arms. Those arms are the
    // edges with a face at both sides.
    EXPECT_EQ(edges.size(), 12);
    EXPECT_EQ(std::count_if(edges.begin(), edges.end(), [](Edge* edge) { return edge->m_face[0] && edge->m_face[1]; }),
              4);
  }
}

TEST(SplitFaceWithProjectedCurvesTest, NeighboursStayAttachedToThePieces) {
  for (int const side : {0, 1}) {  // the lower face looks down
    LocalGeomGenerator generator;
    Owner<Geometry> const box = makeBox({2, 2, 1});
    box->setCurGeomGenerator(&generator);
    Face* const face = getFace(*box, side);
    OwnerArr<GCurve> boundaryCurves;
    CurvesOfEdges curvesOfEdges;
    // The box is no helper sheet, so its edges are described here in the same way.
    for (EdgeLoopIter it(face); !it.isDone(); it.increment()) {
      XYZ start, end;
      EXPECT_EQ(it.data()->getEndsXyz(start, end), ERR_SUCCESS);
      boundaryCurves.append(new GLine(start, end));
      curvesOfEdges[it.data()] = boundaryCurves[boundaryCurves.size() - 1];
    }
    std::vector<Owner<GCurve>> const cross = makeCross();
    ASSERT_EQ(splitFaceWithProjectedCurves(box.get(), face, getPointers(cross), curvesOfEdges, nullptr, nullptr,
                                           nullptr, nullptr),
              ERR_SUCCESS);
    // One face out of 6 is replaced by 4: 6 - 1 + 4 = 9.
    EXPECT_EQ(box->getNumActiveFaces(), 9);
    expectSolid(*box, 4);
  }
}

TEST(SplitFaceWithProjectedCurvesTest, CurvesDivideTheFace) {
  constexpr double HALF_DISC = PI / 2 * 0.25;
  constexpr int NUM_SIDES = 2004;
  // Half the area of a regular polygon with radius 100, which is n * r * r * sin(TWO_PI / n) / 2
  // as a whole. Half a disc would be larger by about 0.026, more than the tolerance of 1e-3. As
  // the number of sides is even, a line through the centre halves the polygon at any angle.
  double const halfSite = NUM_SIDES * 100 * 100 * std::sin(TWO_PI / NUM_SIDES) / 4;
  std::vector<UV> const square = makeRectangle({0, 0}, {2, 2});
  struct Case {
    char const* name;
    std::vector<std::vector<UV>> polygons;
    std::vector<Owner<GCurve>> curves;
    std::vector<double> areas;  // ascending
  };
  std::vector<Case> cases;
  // Takes raw pointers because the elements of an initializer list can't be moved out of it. The
  // case owns them from here on.
  auto const add = [&](char const* name, std::vector<std::vector<UV>> polygons, std::vector<double> areas,
                       std::initializer_list<GCurve*> curves) {
    cases.push_back({name, std::move(polygons), {}, std::move(areas)});
    for (GCurve* curve : curves) cases.back().curves.emplace_back(curve);
  };
  auto const line = [](UV const& a, UV const& b) { return makeLine(a, b).release(); };
  add("line through corners", {square}, {2, 2}, {line({0, 0}, {2, 2})});
  // Even a face that no curve reaches is replaced by a new one with the number 0, so getAreas
  // works here too.
  add("line beside the face", {square}, {4}, {line({3, 0}, {3, 1})});
  add("line on the boundary", {square}, {4}, {line({0, 0}, {1, 0})});
  add("half circle on the boundary", {square}, {HALF_DISC, 4 - HALF_DISC}, {makeArc({1, 0}, 0.5, 0, PI).release()});
  add("arc that a line crosses", {square}, {HALF_DISC / 2, HALF_DISC / 2, 2 - HALF_DISC / 2, 2 - HALF_DISC / 2},
      {makeArc({1, 0}, 0.5, 0, PI).release(), line({1, 0}, {1, 1})});
  // The lines cut off two triangles of 2 * 1 / 2 = 1, which leaves 2 between them.
  add("lines that meet on the boundary", {square}, {1, 1, 2}, {line({0, 1}, {2, 0}), line({0, 1}, {2, 2})});
  add("line through a site with many sides", {makeCircle(NUM_SIDES, 100)}, {halfSite, halfSite},
      {line({-1, -0.1}, {1, 0.1})});
  // Holes become faces too.
  add("line across a hole", {square, makeHole({0.5, 0.5}, {1.5, 1.5})}, {1.5, 1.5}, {line({0, 1}, {1, 1})});
  // The hole isn't taken off the piece around it: that has 1.5 * 2 = 3, and the hole becomes a
  // face of -0.25.
  add("line past a hole", {square, makeHole({0.5, 0.5}, {1, 1})}, {-0.25, 1, 3}, {line({1.5, 0}, {1.5, 1})});

  for (Case const& test : cases) {
    SCOPED_TRACE(test.name);
    SheetToSplit sheet(test.polygons);
    ASSERT_EQ(sheet.split(getPointers(test.curves)), ERR_SUCCESS);
    std::vector<double> areas = sheet.getAreas();
    // The faces come in the order of their making, so they are sorted to match the ascending list.
    std::sort(areas.begin(), areas.end());
    ASSERT_EQ(areas.size(), test.areas.size());
    for (size_t i = 0; i < areas.size(); ++i) EXPECT_NEAR(areas[i], test.areas[i], 1e-3);
  }
}

TEST(SplitFaceWithProjectedCurvesTest, UnusableInputFails) {
  std::vector<Owner<GCurve>> const cross = makeCross();
  SheetToSplit untouched;
  // No curves at all is a success that leaves the face active with its 4 edges, as checked below.
  EXPECT_EQ(untouched.split({}), ERR_SUCCESS);
  EXPECT_EQ(splitFaceWithProjectedCurves(untouched.geom.get(), untouched.face, getPointers(cross), CurvesOfEdges(),
                                         nullptr, nullptr, nullptr, nullptr),
            ERR_BAD_ARGUMENTS);
  std::vector<Owner<GCurve>> unbounded;
  // An arc made without a range has no ends.
  unbounded.emplace_back(new GArc);
  EXPECT_EQ(untouched.split(getPointers(unbounded)), ERR_FAILURE);
  EXPECT_TRUE(untouched.face->isActive());
  EXPECT_EQ(untouched.geom->allEdgeCount(), 4);

  // Lines that keep their ends reach no boundary.
  crs::Set<GCurve const*> const linesToKeep = {cross[0].get(), cross[1].get()};
  SheetToSplit sheet;
  // Must exist before the split so that it catches the report.
  DbgReportCapture const reports;
  EXPECT_EQ(sheet.split(getPointers(cross), &linesToKeep), ERR_FAILURE);
  EXPECT_EQ(reports.count("Corrupt topology in splitFaceWithProjectedCurves."), 1);
}

TEST(SplitFaceWithProjectedCurvesTest, ProgressControlsStopTheSplit) {
  struct StopAfter : AProgressCtrl {
    explicit StopAfter(int numQuestions) : numLeft(numQuestions) {}
    // Says stop exactly once, at the question after numQuestions others: with 2 the answers are
    // no, no, yes. Later answers are no again, so the splitter has to act on the first yes.
    bool shouldStop() override { return numLeft-- == 0; }
    int numLeft;
  };
  std::vector<Owner<GCurve>> const cross = makeCross();
  for (int const numQuestions : {0, 1, 2, 4}) {
    SheetToSplit sheet;
    StopAfter progress(numQuestions);
    EXPECT_EQ(sheet.split(getPointers(cross), nullptr, nullptr, nullptr, &progress), ERR_STOPPED);
    // The input face has to stay in use until the last of these questions has been asked.
    EXPECT_TRUE(sheet.face->isActive());
  }
}

// The curve that misses the face counts, and so does only what gets an edge.
TEST(SplitFaceWithProjectedCurvesTest, NewEdgesHaveTheKeysOfTheirCurves) {
  // Gives a key to the first edge of a curve and fails for the others, which then get the default
  // key. So the second edge is looked up under the same key with and without the generator.
  struct Keys : SplitFaceWithCurvesEdgeHistGenerator {
    Err generateEdgeHist(int curveIdx, int edgeIdx, EdgeHist* hist) const override {
      *hist = EdgeHist(SplitGridEdge, curveIdx, edgeIdx, 8);
      return edgeIdx == 0 ? ERR_SUCCESS : ERR_FAILURE;
    }
  } const keys;
  for (bool const withGenerator : {false, true}) {
    std::vector<Owner<GCurve>> curves;
    curves.push_back(makeLine({9, 0}, {9, 1}));
    // Lengthened to both sides, the line gets an edge from u = 0 to 0.5 and one from 1.5 to 2. The
    // stretch across the hole gets none and takes no number, so the edges are 0 and 1.
    curves.push_back(makeLine({0, 1}, {1, 1}));
    SheetToSplit sheet({makeRectangle({0, 0}, {2, 2}), makeHole({0.5, 0.5}, {1.5, 1.5})});
    ASSERT_EQ(sheet.split(getPointers(curves), nullptr, withGenerator ? &keys : nullptr), ERR_SUCCESS);
    Edge const* const first = sheet.generator.getEdgeForHist(withGenerator ? EdgeHist(SplitGridEdge, 1, 0, 8)
                                                                           : EdgeHist(SplitWithCurvesEdge, 1, 0, -1));
    Edge const* const second = sheet.generator.getEdgeForHist(EdgeHist(SplitWithCurvesEdge, 1, 1, -1));
    ASSERT_TRUE(first && second);
    EXPECT_EQ(first->m_first[0][0], 0);
    EXPECT_EQ(second->m_last[0][0], 2);
  }
}

TEST(SplitFaceWithProjectedCurvesTest, RefinersSeeAllButCrossingsOfLines) {
  // The methods are const, so what they record has to be mutable.
  struct Refiner : ProjectedCurveIntersectionRefiner {
    Err registerProjectedCurve(GCurve const*, GCurve const* image) const override {
      // The image carries the index of its curve as tag, which is why 0 and 1 are expected below.
      tags.push_back(image->getTag());
      return result;
    }
    Err refineIntersections(GCurve const* curve1, GCurve const* curve2, bool, bool, bool, bool, Arr<double>*,
                            Arr<double>*, Arr<double[3]>*) const override {
      EXPECT_FALSE(curve1->curveType() == GCT_LINE && curve2->curveType() == GCT_LINE);
      ++numCalls;
      return ERR_FAILURE;  // which leaves the crossings as they are
    }
    Err result = ERR_SUCCESS;
    mutable std::vector<int> tags;
    mutable int numCalls = 0;
  } refiner;
  std::vector<Owner<GCurve>> curves;
  curves.push_back(makeLine({0, 0.25}, {1, 0.25}));
  curves.push_back(makeArc({1, 0}, 0.5, 0, PI));
  SheetToSplit sheet;
  ASSERT_EQ(sheet.split(getPointers(curves), nullptr, nullptr, &refiner), ERR_SUCCESS);
  // The line at v = 0.25 passes through the half disc. Below it are a middle part and one on
  // either side, above it the cap and the rest.
  EXPECT_EQ(sheet.getAreas().size(), 5u);
  EXPECT_EQ(refiner.tags, (std::vector<int>{0, 1}));
  EXPECT_EQ(refiner.numCalls, 2);  // with the lower side and with the line

  // A failure to register a curve, unlike one to refine, ends the split, and before any edge is
  // added.
  refiner.result = ERR_FAILURE;
  SheetToSplit untouched;
  EXPECT_EQ(untouched.split(getPointers(curves), nullptr, nullptr, &refiner), ERR_FAILURE);
  EXPECT_EQ(untouched.geom->allEdgeCount(), 4);
}

}
