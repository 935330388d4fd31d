// Faces of bodies split where other bodies touch them.
#include "booleans/faceBooleans/FaceBoolean.h"
#include "history/FaceHist.h"
#include "history/HistTypes.h"
#include "history/LocalGeomGenerator.h"
#include "topology/BodyMeasures.h"
#include "topology/SampleSolids.h"
#include "topology/geometry/FaceIter.h"
#include "topology/validation/GeomValidationOptions.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <set>

namespace {

// Rounding to six decimals lets the areas be compared with == against literals such as 15, and
// sorting makes the result independent of the order in which the faces are stored.
std::vector<double> getFaceAreas(Geometry const& geom) {
  std::vector<double> areas;
  for (ConstActiveFaceIter it(&geom); !it.isDone(); it.increment())
    areas.push_back(std::round(1e6 * it.data()->computeArea(false)) / 1e6);
  std::sort(areas.begin(), areas.end());
  return areas;
}

// A body with all that has to live on from one split to the next: the generator holding its tags,
// the running number and the maps. Repeated calls of split therefore work on the already divided
// body.
struct SplitBody {
  explicit SplitBody(Owner<Geometry> source) : geom(std::move(source)) {
    EXPECT_EQ(generator.addFacesAndEdgesToGeomTable(geom.get(), /*inactiveFaces=*/true, /*allEdges=*/true,
                                                    /*skipUntagged=*/true),
              ERR_SUCCESS);
    geom->setCurGeomGenerator(&generator);
  }
  Err split(Geometry const& other, bool opposingOnly = false, FaceBooleanOptions const* options = nullptr) {
    // The number is raised before it is passed, so the first split gets 1 and the second 2. A test
    // that sets numSplits back to 0 makes the next split use 1 again.
    return splitGeometriesFacesAtOverlap(geom.get(), &other, /*copyHistAux=*/++numSplits, opposingOnly, &copies,
                                         &partners, &origins, options);
  }

  LocalGeomGenerator generator;
  Owner<Geometry> geom;
  int numSplits = 0;
  // The copies lead from faces of the other geometry to faces of this body, whereas both sides of
  // a partner entry belong to this body.
  FaceToFaceMap copies, partners;
  EdgeOriginMap origins;
};

// Each footprint is cut out of a face without changing the total area. A 1 x 1 footprint turns the
// top of 16 into 1 and 15. The strip of the box laid across takes 4 and leaves 12, which remains a
// single face although it lies on both sides of the strip.
TEST(SplitFacesAtOverlapTest, BoxesLeaveTheirFootprints) {
  struct {
    char const* name;
    XYZ low, high;
    std::vector<double> areas;  // of the large box, 4 x 4 x 1
    // The box starts with 12 edges. A footprint in the middle of a face adds its 4 sides: 16. At a
    // corner, 2 sides are new and 2 old edges fall into two pieces: 16 again. The strip across
    // adds 2 sides and cuts 2 edges into three pieces each: 12 + 2 + 4 = 18. Mere contact along
    // part of an edge still splits that edge: 13.
    int numEdges;
  } const cases[] = {
      {"on top", {1, 1, 1}, {2, 2, 2}, {1, 4, 4, 4, 4, 15, 16}, 16},
      {"below", {1, 1, -1}, {2, 2, 0}, {1, 4, 4, 4, 4, 15, 16}, 16},
      {"at a corner", {0, 0, 1}, {1, 1, 2}, {1, 4, 4, 4, 4, 15, 16}, 16},
      {"at the other corner", {3, 3, 1}, {4, 4, 2}, {1, 4, 4, 4, 4, 15, 16}, 16},
      {"at a corner below", {0, 0, -1}, {1, 1, 0}, {1, 4, 4, 4, 4, 15, 16}, 16},
      {"beside, with one height", {4, 0, 0}, {5, 2, 1}, {2, 2, 4, 4, 4, 16, 16}, 15},
      {"beside, on the other side", {-1, 0, 0}, {0, 2, 1}, {2, 2, 4, 4, 4, 16, 16}, 15},
      {"the same footprint", {0, 0, 1}, {4, 4, 2}, {4, 4, 4, 4, 16, 16}, 12},
      {"reaches beyond", {3, 3, 1}, {6, 6, 2}, {1, 4, 4, 4, 4, 15, 16}, 16},
      {"ends a trace beyond", {1, -0.00007, 1}, {2, 2, 2}, {2, 4, 4, 4, 4, 14, 16}, 17},
      {"larger", {-1, -1, 1}, {6, 6, 2}, {4, 4, 4, 4, 16, 16}, 12},
      {"across", {-1, 1, 1}, {5, 2, 2}, {4, 4, 4, 4, 4, 12, 16}, 18},
      {"inside, in a corner", {0, 0, 0}, {1, 1, 1}, {1, 1, 1, 1, 3, 3, 4, 4, 15, 15}, 22},
      {"touches an edge", {4, 0, 1}, {5, 1, 2}, {4, 4, 4, 4, 16, 16}, 13},
      {"apart", {8, 8, 8}, {9, 9, 9}, {4, 4, 4, 4, 16, 16}, 12},
  };
  for (auto const& c : cases) {
    SCOPED_TRACE(c.name);
    SplitBody body(makeBox({4, 4, 1}));
    Owner<Geometry> const other = makeBoxBetween(c.low, c.high);
    EXPECT_EQ(body.split(*other), ERR_SUCCESS);
    EXPECT_EQ(getFaceAreas(*body.geom), c.areas);
    EXPECT_EQ(countActiveEdges(*body.geom), c.numEdges);
    expectSolid(*body.geom, 16);
    // The other box is passed as const and must come out with its own volume, for instance 3 x 3 x
    // 1 = 9 for the one that reaches beyond.
    XYZ const size = c.high - c.low;
    expectSolid(*other, size.x * size.y * size.z);
    for (auto const& [face, copy] : body.copies) EXPECT_TRUE(other->ownsFace(face) && body.geom->ownsFace(copy));
    for (auto const& [copy, partner] : body.partners)
      EXPECT_TRUE(body.geom->ownsFace(copy) && body.geom->ownsFace(partner));
    // Entries for edges that a split has replaced would show up here, as the body no longer owns
    // them.
    for (auto const& [edge, origin] : body.origins) EXPECT_TRUE(body.geom->ownsEdge(static_cast<Edge const*>(edge)));
  }
}

TEST(SplitFacesAtOverlapTest, OnlyOpposingFacesCountIfWanted) {
  // The box inside is flush with the large one, so its faces look the same way as those they lie
  // on. The one on top looks down onto a face that looks up.
  Owner<Geometry> const inside = makeBox({1, 1, 1}), onTop = makeBoxBetween({1, 1, 1}, {2, 2, 2});
  for (Geometry const* other : {inside.get(), onTop.get()}) {
    SplitBody body(makeBox({4, 4, 1}));
    EXPECT_EQ(body.split(*other, /*opposingOnly=*/true), ERR_SUCCESS);
    // Only the box on top counts as opposing and adds a seventh face. The flush one leaves the six
    // as they are.
    EXPECT_EQ(body.geom->getNumActiveFaces(), other == onTop.get() ? 7 : 6);
    expectSolid(*body.geom, 16);
  }
}

TEST(SplitFacesAtOverlapTest, FirstPieceMayStayTheOldEdge) {
  Owner<Geometry> const across = makeBoxBetween({-1, 1, 1}, {5, 2, 2});
  for (bool const keeps : {false, true}) {
    SplitBody body(makeBox({4, 4, 1}));
    FaceBooleanOptions options;
    options.setUseOldEdgeWhenSplittingEdges(keeps);
    EXPECT_EQ(body.split(*across, /*opposingOnly=*/false, &options), ERR_SUCCESS);
    Arr<Edge const*> edges;
    // The const view of the geometry is needed to fill an array of pointers to const edges.
    std::as_const(*body.geom).getEdges(edges, /*activeOnly=*/true);
    int numOld = 0;
    for (Edge const* edge : edges) numOld += edge->getTag() <= 112;
    EXPECT_EQ(edges.size(), 18);
    // The strip cuts two of the 12 edges into three pieces each. Ten stay whole and keep their
    // tags. With the option on, one piece of each cut edge keeps the old tag as well, which makes
    // 12. The total is 18 either way.
    EXPECT_EQ(numOld, keeps ? 12 : 10);

    // The old edges are cut again.
    EXPECT_EQ(body.split(*makeBoxBetween({-1, 0.25, 1}, {5, 0.5, 2}), /*opposingOnly=*/false, &options), ERR_SUCCESS);
    // The second strip lies beside the first, so it takes a further piece out of the remaining
    // top: 6 + 1 + 1 faces.
    EXPECT_EQ(body.geom->getNumActiveFaces(), 8);
    EXPECT_EQ(body.geom->checkGeneratedStatus(body.generator.getGeomTable()), GeneratedConsistent);
    expectSolid(*body.geom, 16);
  }
}

TEST(SplitFacesAtOverlapTest, OneNumberMayServeSeveralTimes) {
  SplitBody body(makeBox({4, 4, 1}));
  for (int i = 0; i < 4; ++i) {
    // Every round passes the number 1, so tags can't be told apart by the number of the split.
    body.numSplits = 0;
    // The footprints run along the diagonal, from 0.25 to 0.75 up to 3.25 to 3.75. They neither
    // touch each other nor reach the rim, so each adds exactly one face and four edges.
    double const corner = 0.25 + i;
    EXPECT_EQ(body.split(*makeBoxBetween({corner, corner, 1}, {corner + 0.5, corner + 0.5, 2})), ERR_SUCCESS);
    EXPECT_EQ(body.geom->getNumActiveFaces(), 7 + i);
    EXPECT_EQ(body.geom->checkGeneratedStatus(body.generator.getGeomTable()), GeneratedConsistent);
    expectSolid(*body.geom, 16);
  }
  // A set drops repeated tags, so two faces or edges that shared one would make the count too
  // small. The sign is removed because an edge occurs in the loops of both its faces and should
  // count once.
  std::set<int> tags;
  for (std::vector<int> const& loop : getLoopTags(*body.geom))
    for (int tag : loop) tags.insert(std::abs(tag));
  // There are 6 + 4 faces, the 12 edges of the box and four new edges for each of the four
  // footprints: 38 tags.
  EXPECT_EQ(tags.size(), 10u + 12 + 4 * 4);
}

// A cylinder has four faces here, two caps and a wall in two halves. In a wider one both caps are
// divided, giving 6. In a higher one each half of the wall is divided, also giving 6. An equal one
// has nothing to divide.
TEST(SplitFacesAtOverlapTest, RoundBodiesLeaveTheirFootprints) {
  struct {
    char const* name;
    Owner<Geometry> body;
    int numFaces;
  } const cases[] = {
      {"on a box", makeBoxBetween({-2, -2, -1}, {2, 2, 0}), 7},
      {"on the edge of a box", makeBoxBetween({0, -2, -1}, {2, 2, 0}), 7},
      {"inside a box", makeBoxBetween({-2, -2, 0}, {2, 2, 1}), 8},
      {"in a wider cylinder", makeCylinder(2), 6},
      {"in a higher cylinder", makeCylinder(1, 2), 6},
      {"equal", makeCylinder(), 4},
  };
  Owner<Geometry> const cylinder = makeCylinder();
  for (auto const& c : cases) {
    SCOPED_TRACE(c.name);
    double volume, volumeAfter;
    ASSERT_EQ(c.body->computeVolume(&volume, /*allowOpen=*/false), ERR_SUCCESS);
    // The table of cases is const, so the split works on a copy that has the same tags.
    SplitBody body(Owner<Geometry>(c.body->copy(nullptr, /*duplicateTags=*/true, /*onlyActive=*/true, -1)));
    EXPECT_EQ(body.split(*cylinder), ERR_SUCCESS);
    EXPECT_EQ(body.geom->getNumActiveFaces(), c.numFaces);
    ASSERT_EQ(body.geom->computeVolume(&volumeAfter, /*allowOpen=*/false), ERR_SUCCESS);
    expectSolid(*body.geom, volume, 1e-2);
    // The tolerance is relative to the volume, which differs from case to case.
    EXPECT_NEAR(volumeAfter, volume, 1e-2 * volume);
  }
}

// An upright body over a polygon, then with its axes exchanged.
Owner<Geometry> makePrism(std::vector<UV> const& outline, double low, double high, int axis) {
  // The outline has to run counterclockwise, or the faces below would look inwards. The corners
  // are stored as n low ones followed by n high ones, so corner i has its upper counterpart at n +
  // i.
  int const n = static_cast<int>(outline.size());
  std::vector<XYZ> corners;
  for (double const z : {low, high}) {
    for (UV const& uv : outline) {
      double const pnt[] = {uv.u, uv.v, z};
      // The coordinates are exchanged in a cycle, which keeps the body from being mirrored. Axis 0
      // leaves (u, v, z) as it is, axis 1 gives (z, u, v) and axis 2 gives (v, z, u), so the body
      // extends along z, x or y.
      corners.emplace_back(pnt[(3 - axis) % 3], pnt[(4 - axis) % 3], pnt[(5 - axis) % 3]);
    }
  }
  // Both end faces start with one empty loop, which the code below fills corner by corner.
  std::vector<CornerLoops> faces(2, {{}});
  for (int i = 0; i < n; ++i) {
    // The lower face takes the corners backwards so that it looks down, the upper one forwards so
    // that it looks up. The sides close the ring through the modulus: with n = 4 the last one is
    // 3, 0, 4, 7.
    faces[0][0].push_back(n - 1 - i);
    faces[1][0].push_back(n + i);
    faces.push_back({{i, (i + 1) % n, n + (i + 1) % n, n + i}});
  }
  return makePolyhedron(corners, faces);
}

TEST(SplitFacesAtOverlapTest, RefusedBodiesStayAsTheyWere) {
  // The prism's first corner is 0.00004 away from each of two sides of the box, but about 0.000057
  // from the corner where they meet.
  struct {
    char const* name;
    Owner<Geometry> body, other;
  } const cases[] = {
      {"an open shell", makeSheet({makeRectangle({0, 0}, {4, 4})}), makeBox({1, 1, 1})},
      {"a corner near two sides but not their corner", makeBox({4, 4, 1}),
       makePrism({{0.00004, 0.00004}, {2, 0}, {2, 2}, {0, 2}}, 1, 2, /*axis=*/0)},
  };
  for (auto const& c : cases) {
    SCOPED_TRACE(c.name);
    SplitBody body(Owner<Geometry>(c.body->copy(nullptr, /*duplicateTags=*/true, /*onlyActive=*/true, -1)));
    EXPECT_EQ(body.split(*c.other), ERR_FAILURE);
    // A refusal must leave no half-finished work: the loops, their tags and the number of edges,
    // inactive ones included, equal those of the source.
    EXPECT_EQ(getLoopTags(*body.geom), getLoopTags(*c.body));
    EXPECT_EQ(body.geom->allEdgeCount(), c.body->allEdgeCount());
    EXPECT_TRUE(body.copies.empty() && body.partners.empty());
    // Unlike the two face maps, the origins aren't empty after a refusal. They have one entry for
    // each edge of the body.
    EXPECT_EQ(body.origins.size(), static_cast<size_t>(c.body->allEdgeCount()));
  }
}

// The corners are one, the side runs to either side of the box's.
TEST(SplitFacesAtOverlapTest, SidesTwoTolerancesApartAreOne) {
  SplitBody body(makeBox({4, 4, 1}));
  EXPECT_EQ(body.split(*makePrism({{0, 0.00004}, {2, -0.00007}, {2, 2}, {0, 2}}, 1, 2, /*axis=*/0)), ERR_SUCCESS);
  // The side starts 0.00004 inside the box and ends 0.00007 outside. It is still taken for the
  // box's own edge, so there is one footprint and no sliver beside it.
  EXPECT_EQ(body.geom->getNumActiveFaces(), 7);
  expectSolid(*body.geom, 16);
}

// One side runs so close to the box's that the two enclose nothing.
TEST(SplitFacesAtOverlapTest, NeverLeavesBodiesOpenWithSuccess) {
  SplitBody body(makeBox({4, 4, 1}));
  Err const err = body.split(*makePrism({{-0.0001, 1}, {3, 1}, {3, 2}, {0.00001, 2}}, 1, 2, /*axis=*/0));
  // Either outcome will do, an error or a valid solid. What fails the test is success together
  // with a body that isn't closed.
  EXPECT_TRUE(err || body.geom->validate(GVT_SOLID));
}

// The body has faces in one plane that look to opposite sides, and the other one touches one of them.
TEST(SplitFacesAtOverlapTest, CallersFindTheCopyThatStays) {
  struct {
    char const* name;
    XYZ low, high;
    int copyType;
  } const cases[] = {
      {"on the step", {0.25, 0.25, 1}, {0.75, 0.75, 1.5}, CopiedFace},
      {"below the overhang", {0.25, 2.25, 0.5}, {0.75, 2.75, 1}, StandAloneCopiedFace},
  };
  for (auto const& c : cases) {
    SCOPED_TRACE(c.name);
    // The outline is two bars of 2 x 1, the upper one shifted by 1. Axis 1 turns it upright, so at
    // z = 1 the step looks up for y from 0 to 1 and the overhang looks down for y from 2 to 3. The
    // volume is 2 + 2 = 4.
    SplitBody body(makePrism({{0, 0}, {2, 0}, {2, 1}, {3, 1}, {3, 2}, {1, 2}, {1, 1}, {0, 1}}, 0, 1, /*axis=*/1));
    EXPECT_EQ(body.split(*makeBoxBetween(c.low, c.high)), ERR_SUCCESS);
    expectSolid(*body.geom, 4);
    ASSERT_EQ(body.copies.size(), 1u);
    // The map must name a face that the body still owns, since callers go on to use its tag. The
    // assertions stop the test before a wrong pointer is followed.
    Face const* const copy = body.copies.begin()->second;
    FaceHist hist;
    ASSERT_TRUE(body.geom->ownsFace(copy));
    ASSERT_EQ(body.generator.getFaceHistForId(copy->getTag(), &hist), ERR_SUCCESS);
    // The first key of the history tells how the copy was made, which differs between the two
    // sides of the plane.
    EXPECT_EQ(hist.getKeys()[0], c.copyType);
  }
}

// Makes prisms with whole-numbered corners from one to three columns of unit width. Small ranges
// make it likely that two bodies share planes, edges and corners, and areFacesSplit depends on the
// whole numbers.
class RandomPrisms {
 public:
  explicit RandomPrisms(unsigned seed = 1) : m_random(seed) {}

  Owner<Geometry> next() {
    int const numColumns = pick(1, 3), low = pick(0, 2);
    UV const shift(pick(0, 2), pick(0, 2));
    std::vector<UV> outline;
    auto const add = [&](double u, double v) {
      UV const pnt = UV(u, v) + shift;
      // Neighbouring columns of equal height meet in the same corner, which would give an edge of
      // length zero. Only the repetition is dropped: the corner itself stays, so two walls may lie
      // in one plane.
      if (outline.empty() || outline.back() != pnt) outline.push_back(pnt);
    };
    for (int i = 0; i < numColumns; ++i) {
      // Bottoms end at 0 or below and tops at 1 or above. Every column thus contains the span from
      // 0 to 1, neighbours share at least that much, and the outline can't cross itself.
      int const bottom = pick(-2, 0);
      add(i, bottom);
      add(i + 1, bottom);
    }
    // The tops are added from right to left, which closes the outline counterclockwise as
    // makePrism needs it.
    for (int i = numColumns; i-- > 0;) {
      int const top = pick(1, 3);
      add(i + 1, top);
      add(i, top);
    }
    return makePrism(outline, low, low + pick(1, 3), pick(0, 2));
  }

 private:
  int pick(int low, int high) { return std::uniform_int_distribution<>(low, high)(m_random); }

  std::mt19937 m_random;
};

// Whether each face lies wholly on the other body's boundary or wholly off it, judged by the middles of unit squares.
bool areFacesSplit(Geometry const& geom, Geometry const& other) {
  for (ConstActiveFaceIter it(&geom); !it.isDone(); it.increment()) {
    Outline box;
    EXPECT_EQ(it.data()->computeBBox(geom.getTessEpsCntrl(), &box), ERR_SUCCESS);
    // Half steps from a whole-numbered start reach both the grid planes and the middles between
    // them. The tolerance keeps rounding from losing the last step.
    double const step = 0.5, tol = 1e-6;
    bool found[2] = {};
    for (double x = box.m_min[0]; x < box.m_max[0] + tol; x += step) {
      for (double y = box.m_min[1]; y < box.m_max[1] + tol; y += step) {
        for (double z = box.m_min[2]; z < box.m_max[2] + tol; z += step) {
          XYZ const pnt(x, y, z);
          int numMiddles = 0;
          // A middle of a unit square has two coordinates halfway between whole numbers. (0.5,
          // 1.5, 2) counts two and is tested, while (0.5, 1, 2) lies on a grid line, counts one
          // and is skipped, as it may be on the border of a face.
          for (double const c : {x, y, z}) numMiddles += std::fabs(std::remainder(c, 1)) > 0.25;
          PntWithinState onFace, inOther;
          if (numMiddles < 2) continue;
          EXPECT_EQ(it.data()->pntxyzWithinFace(pnt, TessEpsCntrl(), &onFace), ERR_SUCCESS);
          if (onFace != PNT_INSIDE) continue;
          EXPECT_EQ(other.isPntWithin(pnt, &inOther), ERR_SUCCESS);
          // Index 1 stands for points on the other body's boundary and index 0 for those off it. A
          // face that has both should have been divided.
          found[inOther == PNT_ON_BOUNDARY] = true;
        }
      }
    }
    if (found[0] && found[1]) return false;
  }
  return true;
}

// The bodies touch, cross and cover each other; many faces of one lie in one plane.
TEST(SplitFacesAtOverlapTest, RandomBodiesStaySolid) {
  RandomPrisms random;
  GeomValidationOptions options;
  options.setGeomValidationType(GVT_SOLID).setAllowBorderlineIntersections(true);
  for (int i = 0; i < 300; ++i) {
    SCOPED_TRACE(i);
    SplitBody body(random.next());
    Owner<Geometry> const other = random.next();
    double volume, volumeAfter;
    // Splitting only divides faces, so area and volume before and after must agree.
    double const area = body.geom->computeTotalArea();
    ASSERT_EQ(body.geom->computeVolume(&volume, /*allowOpen=*/false), ERR_SUCCESS);
    ASSERT_EQ(body.split(*other), ERR_SUCCESS);
    ASSERT_TRUE(body.geom->validate(options));
    ASSERT_EQ(body.geom->computeVolume(&volumeAfter, /*allowOpen=*/false), ERR_SUCCESS);
    ASSERT_NEAR(volumeAfter, volume, 1e-6);
    ASSERT_NEAR(body.geom->computeTotalArea(), area, 1e-6);
    ASSERT_TRUE(areFacesSplit(*body.geom, *other));
  }
}

TEST(SplitFacesAtOverlapTest, RandomSeriesKeepOneTagForEachNode) {
  for (bool const sameNumber : {false, true}) {
    for (unsigned seed = 0; seed < 200; ++seed) {
      SCOPED_TRACE(testing::Message() << seed << sameNumber);
      RandomPrisms random(seed);
      // The body and everything that cuts it come from the same generator, so one seed stands for
      // the whole series.
      SplitBody body(random.next());
      for (int i = 0; i < 5; ++i) {
        // With the reset each of the five splits gets the number 1, without it they get 1 to 5.
        // The tags must stay consistent in both cases.
        if (sameNumber) body.numSplits = 0;
        ASSERT_EQ(body.split(*random.next()), ERR_SUCCESS);
        ASSERT_EQ(body.geom->checkGeneratedStatus(body.generator.getGeomTable()), GeneratedConsistent);
      }
    }
  }
}

}
