/*
 * Runs faceBoolean on pairs of flat sheet faces and checks the status, the returned face, the area
 * in the result geometry and the map from result edges to the edges they stem from. Most expected
 * numbers come from layouts small enough to work out by hand; for random outlines they come from
 * RegionBooleans, which computes the same overlap on plain polygons. Two tests drive
 * FaceBooleanTestHarness instead and read from the journal what it did. Journal and debug modes
 * outlive a single test, so a test that uses them has to clear or reset them itself.
 */
#include "booleans/faceBooleans/FaceBoolean.h"

#include <gtest/gtest.h>

#include <random>

#include "basalt/diagnostics/DebugMode.h"
#include "basalt/diagnostics/Journal.h"
#include "booleans/faceBooleans/FaceBooleanTestHarness.h"
#include "regions/polygons/RegionBooleans.h"
#include "regions/polygons/RegionSamples.h"
#include "surfaces/analytic/Plane.h"
#include "topology/SampleSolids.h"
#include "topology/loops/EdgeLoopIter.h"
#include "topology/validation/GeomValidationOptions.h"

namespace {

using Polygons = std::vector<std::vector<UV>>;

TEST(FaceBooleanTest, NullArgumentsChangeNothing) {
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {2, 2})}), result = makeBox();
  Face* face = getFace(*sheet, 0);
  EXPECT_EQ(faceBoolean(face, nullptr, FbtUnion, result.get(), &face), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(faceBoolean(face, face, FbtUnion, result.get(), nullptr), ERR_BAD_ARGUMENTS);
  // Six is the face count of the untouched box, so neither rejected call has emptied the result or
  // added to it.
  EXPECT_EQ(result->getNumActiveFaces(), 6);
  EXPECT_EQ(splitGeometriesFacesAtOverlap(result.get(), nullptr, -1, false), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(splitGeometriesFacesAtOverlap(result.get(), result.get(), -1, false), ERR_SUCCESS);
}

TEST(FaceBooleanTest, FacesFarApartHaveNothingInCommon) {
  Owner<Geometry> const first = makeSheet({makeRectangle({0, 0}, {2, 2})}),
                        second = makeSheet({makeRectangle({3, 0}, {4, 2})});
  struct {
    FaceBooleanType type;
    double area;
  } const cases[] = {{FbtDifference, 4}, {FbtIntersect, 0}};
  for (auto const& c : cases) {
    // The result starts out as a box, yet the area expected below is that of the new face alone,
    // so the call has to remove the old faces, even when nothing takes their place.
    Owner<Geometry> const result = makeBox();
    // One entry is put in beforehand so that both a cleared map and added edges would show in the
    // size. The difference returns a face here, but its edges are not entered.
    EdgeOriginMap origins{{nullptr, nullptr}};
    Face* face;
    ASSERT_EQ(faceBoolean(getFace(*first, 0), getFace(*second, 0), c.type, result.get(), &face, &origins), ERR_SUCCESS);
    // An empty intersection is a success with a null face, not an error.
    EXPECT_EQ(face != nullptr, c.area > 0);
    EXPECT_NEAR(result->computeTotalArea(), c.area, 1e-9);
    EXPECT_EQ(origins.size(), 1u);  // as it was
  }
}

TEST(FaceBooleanTest, HarnessWithoutCommonSurfacesJournalsItsFrame) {
  // Lines left by an earlier test would shift the indices compared below.
  Journal::clear();
  Owner<Geometry> const box = makeBox(), other = makeBoxBetween({2, 3, 4}, {5, 6, 7});
  FaceBooleanTestHarness(box.get(), other.get());
  FaceBooleanTestHarness(box.get(), nullptr);
  Arr<AString> const lines = Journal::getLines();
  // The first call opens and closes its frame with nothing in between. The second gets a null
  // geometry and ends with the error line in place of "<<FBTH".
  char const* const expected[] = {">>FBTH", "<<FBTH", ">>FBTH", "FBTH;0;NULL Geometry"};
  ASSERT_EQ(lines.size(), 4);
  for (int i = 0; i < 4; ++i) EXPECT_EQ(lines[i].str(), expected[i]);
}

TEST(FaceBooleanTest, HarnessRunsAllPairsOnOneSurface) {
  DebugModes::DebugMode const* const modes[] = {DebugModes::find("FaceBooleanTestHarness"),
                                                DebugModes::find("TraceFaceBoolean"),
                                                DebugModes::find("ReportSuspiciousPointsInFB")};
  Journal::clear();
  Owner<Geometry> const box = makeBox(), neighbor = makeBoxBetween({1, 0, 0}, {2, 1, 1});
  for (auto const* mode : modes) mode->set(true);
  FaceBooleanTestHarness(box.get(), neighbor.get());
  // The modes are looked up by name and stay set beyond this test, so they are switched off before
  // any check is made.
  for (auto const* mode : modes) mode->set(false);
  int numRuns = 0, numFailures = 0;
  for (AString const& line : Journal::getLines()) {
    // Only lines that begin with this text count as runs, while a failure below is counted
    // wherever it stands in the line.
    numRuns += line.str().find(";FBTH;+;call number;") == 0;
    numFailures += line.str().find("FBTH;-;") != std::string::npos;
  }
  // The boxes have five planes in common: x = 1, where they touch, and two each across y and z.
  // Each pair of faces is run with the three operations, which gives 15 calls.
  EXPECT_EQ(numRuns, 3 * 5);
  EXPECT_EQ(numFailures, 0);
}

// How many edges of the result stem from each of the two faces.
std::pair<int, int> countOrigins(Face const* result, EdgeOriginMap const& origins, Face const* first,
                                 Face const* second) {
  // The default constructor of std::pair sets both counts to zero.
  std::pair<int, int> counts;
  for (ConstEdgeLoopIter it(result); !it.isDone(); it.increment()) {
    // at() throws when an edge of the result is not in the map, so a missing origin fails the test
    // instead of being skipped.
    auto const* const origin = static_cast<Edge const*>(origins.at(it.data()));
    // The origin is an edge of the input, so it has a side on the face it came from; a negative
    // value means that it doesn't border that face. An edge between both faces would count for
    // both.
    counts.first += origin->getSide(first) >= 0;
    counts.second += origin->getSide(second) >= 0;
  }
  return counts;
}

TEST(FaceBooleanTest, SquaresThatOverlapAreCombined) {
  struct {
    char const* name;
    // Applied to the second face only. None of the changes moves its outline, so every variant has
    // to give the same areas and edge counts.
    void (*change)(Face*);
  } const variants[] = {
      {"alike", [](Face*) {}},
      {"looks down", [](Face* face) { Geometry::flipFaceAndEdgeLoops(face); }},
      {"without tags",
       [](Face* face) {
         for (EdgeLoopIter it(face); !it.isDone(); it.increment()) it.data()->setTag(-1);
       }},
      {"other parameters",
       [](Face* face) {
         // The axes are perpendicular unit vectors (0.36 + 0.64 = 1 and -0.48 + 0.48 = 0) without
         // a z part, so only the parameters are turned and shifted, while the plane remains the
         // same.
         Owner<Plane> plane(new Plane(XYZ(0.6, 0.8, 0), XYZ(-0.8, 0.6, 0), XYZ(5, -3, 0)));
         ASSERT_EQ(face->reparamPlaneUV(0.3, 0.3, &plane), ERR_SUCCESS);
       }},
  };
  struct {
    FaceBooleanType type;
    double area;
    // Edges from the first and from the second face. The squares share a unit square, so the union
    // has 4 + 4 - 1 = 7 and eight sides, four from each. The difference is an L with six sides:
    // all four of the first, two of them shortened, and two of the second along the notch.
    std::pair<int, int> numEdges;
  } const cases[] = {{FbtUnion, 7, {4, 4}}, {FbtDifference, 3, {4, 2}}, {FbtIntersect, 1, {2, 2}}};
  for (auto const& variant : variants) {
    Owner<Geometry> const first = makeSheet({makeRectangle({0, 0}, {2, 2})}),
                          second = makeSheet({makeRectangle({1, 1}, {3, 3})});
    Face *const face0 = getFace(*first, 0), *const face1 = getFace(*second, 0);
    variant.change(face1);
    for (auto const& c : cases) {
      SCOPED_TRACE(AString::format("%s %d", variant.name, c.type).c_str());
      // Braces are needed here: with parentheses the line would declare a function.
      Geometry result{TessEpsCntrl()};
      EdgeOriginMap origins;
      Face* face;
      ASSERT_EQ(faceBoolean(face0, face1, c.type, &result, &face, &origins), ERR_SUCCESS);
      ASSERT_TRUE(face);
      EXPECT_NEAR(face->computeArea(false), c.area, 1e-9);
      EXPECT_TRUE(face->loopsOrientOk());
      EXPECT_FALSE(face->getFirstLoop()->nextLoop());
      EXPECT_EQ(countOrigins(face, origins, face0, face1), c.numEdges);
      // Together with the counts above this shows that the map has no entries for edges that
      // didn't make it into the result.
      EXPECT_EQ(origins.size(), unsigned(c.numEdges.first + c.numEdges.second));
    }
    // The operands are used again for each operation, so they must come out of all three
    // unchanged.
    EXPECT_NEAR(face0->computeArea(false), 4, 1e-9);
    EXPECT_NEAR(face1->computeArea(false), 4, 1e-9);
  }
}

// Faces of one body keep the edge between them apart from its two copies.
TEST(FaceBooleanTest, NeighborsUniteAcrossTheirCommonEdge) {
  // Two squares side by side.
  std::vector<XYZ> const corners = {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {2, 1, 0}, {1, 1, 0}, {0, 1, 0}};
  // Both faces use the edge between corners 1 and 4, which is a single edge here, unlike in two
  // separate sheets.
  Owner<Geometry> const pair = makePolyhedron(corners, {{{0, 1, 4, 5}}, {{1, 2, 3, 4}}});
  struct {
    FaceBooleanType type;
    double area;
    // The union loses the common edge but keeps corners 1 and 4, so its outline has six edges
    // although it is a plain 2 by 1 rectangle. The intersection is only a line and yields nothing.
    int numEdges;
  } const cases[] = {{FbtUnion, 2, 6}, {FbtDifference, 1, 4}, {FbtIntersect, 0, 0}};
  for (auto const& c : cases) {
    Geometry result{TessEpsCntrl()};
    EdgeOriginMap origins;
    Face* face;
    ASSERT_EQ(faceBoolean(getFace(*pair, 0), getFace(*pair, 1), c.type, &result, &face, &origins), ERR_SUCCESS);
    EXPECT_NEAR(result.computeTotalArea(), c.area, 1e-9) << c.type;
    EXPECT_EQ(origins.size(), unsigned(c.numEdges)) << c.type;
    // Origins have to be edges of the input itself, as callers look them up there; edges of a
    // temporary copy would fail this.
    for (auto const& [edge, origin] : origins) EXPECT_TRUE(pair->ownsEdge(static_cast<Edge const*>(origin)));
  }
}

// The first face has a corner just above the edge that it crosses, at a flat angle, a little before.
TEST(FaceBooleanTest, LoopsCloseWhereCornerAlmostLiesOnEdge) {
  // The side from (-2, -1) to (0, 4e-5) crosses v = 0 at about u = -0.00008, just before the
  // corner. The other crossing is at u = -3, so the part below has 3 * 1 / 2 = 1.5, about as much
  // as the part above, and the union has 20 + 1.5.
  Owner<Geometry> const first = makeSheet({{{-2, -1}, {0, 4e-5}, {-4, 1}}}),
                        second = makeSheet({makeRectangle({-5, -2}, {5, 0})});
  GeomValidationOptions options;
  // A single flat face doesn't enclose a volume, so it is validated as an open shell.
  options.setGeomValidationType(GVT_OPEN_SHELL);
  struct {
    FaceBooleanType type;
    double area;
  } const cases[] = {{FbtUnion, 21.5}, {FbtDifference, 1.5}, {FbtIntersect, 1.5}};
  for (auto const& c : cases) {
    Geometry result{TessEpsCntrl()};
    Face* face;
    ASSERT_EQ(faceBoolean(getFace(*first, 0), getFace(*second, 0), c.type, &result, &face, nullptr), ERR_SUCCESS);
    ASSERT_TRUE(face);
    EXPECT_NEAR(face->computeArea(false), c.area, 1e-3) << c.type;
    EXPECT_TRUE(face->validate(TessEpsCntrl(), options, nullptr)) << c.type;
  }
}

// The corners of the faces differ by less than the vertex tolerance, but where their sides meet, at a small angle, by more.
TEST(FaceBooleanTest, InvalidLoopsAreNoResult) {
  struct {
    FaceBooleanType type;
    // In the first case, for example, (-5, 2) and (-5, 2.00001) are only 1e-5 apart, and the sides
    // that run from there to the common corner (-1, 0) almost coincide.
    std::vector<UV> first, second;
  } const cases[] = {
      {FbtUnion, {{-1, 0}, {0, 5}, {-5, 2}}, {{-1, 0}, {-5, 2.00001}, {-2, 0}}},
      {FbtDifference, {{4.75, 1.25}, {5, 4}, {-2, 2}}, {{4, 1}, {5.00001, 3.99999}, {2, -1}}},
      {FbtIntersect, {{-3, -1}, {0, -3}, {3, 0}}, {{1e-5, -2.999994}, {2.74, 0.09}, {-3, 1}}},
      {FbtDifference,
       {{4, 4}, {0, 2}, {5, 4}},
       {{5.00004355, 9.25661915e-06},
        {3.9999972, 0.999937612},
        {4.99994562, 1.00000687},
        {4.99998145, 4.00002434},
        {2.00015359, 2.23120422e-06}}},
  };
  for (auto const& c : cases) {
    Owner<Geometry> const first = makeSheet({c.first}), second = makeSheet({c.second});
    Geometry result{TessEpsCntrl()};
    Face* face;
    EXPECT_EQ(faceBoolean(getFace(*first, 0), getFace(*second, 0), c.type, &result, &face, nullptr), ERR_FAILURE);
    EXPECT_FALSE(face);
    // A failure must not leave a partly built face behind in the result.
    EXPECT_EQ(result.getNumActiveFaces(), 0);
  }
}

// Random outlines on a grid, so that many sides and corners coincide.
class RandomOutlines {
 public:
  // Returns an outline of one to four columns of width 1, followed by its holes. The outline runs
  // to the right along the lower ends and back along the upper ones. Each column reaches at least
  // from -1 to 1 before the shift, so a hole between -0.5 and 0.5 never touches the outline.
  Polygons next() {
    int const numColumns = pick(1, 4);
    UV const shift(pick(-4, 4) / 2., pick(-2, 2) / 2.);
    Polygons polygons(1);
    std::vector<UV>& outline = polygons[0];
    auto const add = [&](double u, double v) {
      // Neighboring columns with the same end would repeat a corner: with lower ends -2 and -2,
      // (1, -2) is added twice and kept once. Comparing exactly works since all coordinates are
      // multiples of 0.5.
      if (outline.empty() || outline.back() != UV(u, v) + shift) outline.push_back(UV(u, v) + shift);
    };
    for (int i = 0; i < numColumns; ++i) {
      int const low = pick(-3, -1);
      add(i, low);
      add(i + 1, low);
    }
    for (int i = numColumns; i-- > 0;) {
      int const high = pick(1, 3);
      add(i + 1, high);
      add(i, high);
    }
    for (int i = 0; i < numColumns; ++i) {
      // One column in three gets a hole on average.
      if (!pick(0, 2)) polygons.push_back(makeHole(UV(i + 0.25, -0.5) + shift, UV(i + 0.75, 0.5) + shift));
    }
    return polygons;
  }
  int pick(int low, int high) { return std::uniform_int_distribution<>(low, high)(m_random); }

 private:
  // The fixed seed makes a failure repeatable with the same standard library; the distribution may
  // give other numbers with another one.
  std::mt19937 m_random{1};
};

// Repeats the first point at the end of each polygon, which must not be empty. The polygons are
// taken by value, so the caller's lists, also used for the sheets, stay open.
Region makeClosedRegion(Polygons polygons) {
  for (std::vector<UV>& polygon : polygons) polygon.push_back(polygon.front());
  return makeRegion(polygons);
}

TEST(FaceBooleanTest, RandomFacesAgreeWithPolygons) {
  RandomOutlines random;
  for (int i = 0; i < 300; ++i) {
    Polygons const a = random.next(), b = random.next();
    Owner<Geometry> const first = makeSheet(a), second = makeSheet(b);
    Arr<Region> common;
    ASSERT_EQ(RegionBooleans::getRegionIntersection(makeClosedRegion(a), makeClosedRegion(b), common), ERR_SUCCESS);
    double areaOfBoth = 0;
    for (Region const& region : common) areaOfBoth += getArea(region);
    double const areaA = first->computeTotalArea(), areaB = second->computeTotalArea();
    // Indexed by the operation below, so the order has to follow the values of FaceBooleanType.
    // Areas 6 and 5 with 2 in common, for example, give 9, 4 and 2.
    double const expected[] = {areaA + areaB - areaOfBoth, areaA - areaOfBoth, areaOfBoth};
    for (FaceBooleanType const type : {FbtUnion, FbtDifference, FbtIntersect}) {
      Geometry result{TessEpsCntrl()};
      Face* face;
      EXPECT_EQ(faceBoolean(getFace(*first, 0), getFace(*second, 0), type, &result, &face), ERR_SUCCESS) << i << type;
      EXPECT_NEAR(result.computeTotalArea(), expected[type], 1e-9) << i << " " << type;
    }
  }
}

}
