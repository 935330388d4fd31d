// What holds for Booleans of any solids.
#include <gtest/gtest.h>

#include <array>
#include <random>
#include <sstream>

#include "basalt/Vectors.h"
#include "booleans/solid/BooleanSolids.h"
#include "booleans/solid/SampleTextSolids.h"
#include "geomops/shells/GeometryServices.h"
#include "topology/geometry/FaceIter.h"
#include "topology/loops/EdgeLoopIter.h"
#include "topology/validation/GeomValidationOptions.h"

namespace {

using Random = std::mt19937;

// Both ends are included, and low must not exceed high. The standard leaves the distribution's
// algorithm to the library, so a seed can lead to other numbers with another standard library.
int pick(Random& random, int low, int high) { return std::uniform_int_distribution<int>(low, high)(random); }

// Cells per axis. Cell indices run from 0 to 5, corners of boxes from 0 to 6.
constexpr int GRID = 6;

// A solid of unit cells.
class Cells {
 public:
  // Places outside the grid count as empty. countArea and touchesItself rely on it when they step
  // over the border.
  bool get(std::array<int, 3> const& at) const {
    for (int i : at)
      if (i < 0 || i >= GRID) return false;
    return m_cells[at[0]][at[1]][at[2]];
  }
  // The box takes in low but not high, so {0, 0, 0} and {3, 4, 2} cover 3 * 4 * 2 = 24 cells. Each
  // cell's new state depends on its own old one alone, which lets the change happen in place.
  void apply(BooleanType type, std::array<int, 3> const& low, std::array<int, 3> const& high) {
    visit([&](std::array<int, 3> const& at) {
      bool isInBox = true;
      for (int i = 0; i < 3; ++i) isInBox = isInBox && at[i] >= low[i] && at[i] < high[i];
      bool& cell = m_cells[at[0]][at[1]][at[2]];
      cell = type == BtUnion ? cell || isInBox : type == BtDifference ? cell && !isInBox : cell && isInBox;
    });
  }
  int countVolume() const {
    int volume = 0;
    visit([&](std::array<int, 3> const& at) { volume += get(at); });
    return volume;
  }
  // A side counts where a filled cell borders an empty one. It is seen from the filled cell only,
  // hence once; a lone cell yields 6.
  int countArea() const {
    int area = 0;
    visit([&](std::array<int, 3> const& at) {
      for (int i = 0; i < 3; ++i)
        for (int step : {-1, 1}) {
          std::array<int, 3> next = at;
          next[i] += step;
          area += get(at) && !get(next);
        }
    });
    return area;
  }

  // Along an edge where two cells meet that have no face in common.
  bool touchesItself() const {
    // Looks at the four cells around an edge along the third axis: at, a, b, and across, which
    // lies diagonally from at. The edge is bad if one diagonal is filled and the other is empty,
    // as with (0, 0, 0) and (1, 1, 0) filled but (1, 0, 0) and (0, 1, 0) empty. Stepping only
    // forwards along i is enough, since the lower cell of each pair is visited too.
    bool touches = false;
    visit([&](std::array<int, 3> const& at) {
      for (int i = 0; i < 3; ++i)
        for (int step : {-1, 1}) {
          std::array<int, 3> a = at, b = at, across = at;
          a[i] += 1;
          b[(i + 1) % 3] += step;
          across[i] += 1;
          across[(i + 1) % 3] += step;
          touches = touches || (get(at) == get(across) && get(a) == get(b) && get(at) != get(a));
        }
    });
    return touches;
  }

 private:
  template <class Visit>
  static void visit(Visit visitCell) {
    for (int x = 0; x < GRID; ++x)
      for (int y = 0; y < GRID; ++y)
        for (int z = 0; z < GRID; ++z) visitCell(std::array<int, 3>{x, y, z});
  }

  bool m_cells[GRID][GRID][GRID] = {};
};

// Nothing has the volume 0 and isn't measured. A failed measurement is recorded, but the caller
// goes on.
double getVolume(Geometry const& geom) {
  double volume = 0;
  if (!geomIsEmpty(&geom)) EXPECT_EQ(geom.computeVolume(&volume, /*allowOpen=*/false), ERR_SUCCESS);
  return volume;
}

// An empty result passes, since an intersection or difference may leave nothing to validate.
bool isSolid(Geometry const& geom) {
  GeomValidationOptions options;
  options.setGeomValidationType(GVT_SOLID).setAllowBorderlineIntersections(true).setCheckSolidOrVoidOrientation(true);
  return geomIsEmpty(&geom) || geom.validate(options);
}

TaggedSolid makeBoxSolid(std::array<int, 3> const& low, std::array<int, 3> const& high) {
  std::ostringstream text;
  text << "box";
  for (auto const* corner : {&low, &high})
    for (int i : *corner) text << ' ' << i;
  return makeSolid(text.str());
}

// The result replaces the first operand's geometry; the second is only read.
Err run(TaggedSolid& first, TaggedSolid const& second, BooleanType type) {
  return booleanSolidsCopySecondOperand(first.m_geom.get(), second.m_geom.get(), type, BooleanOptionsCopy(),
                                        /*bGeom0Inverted=*/false, /*bGeom1Inverted=*/false);
}

// What touches itself along an edge may be refused, as a result and as an operand.
TEST(BooleanPropertiesTest, ChainsOfBoxesFillTheirCells) {
  for (int seed = 45; seed < 57; ++seed) {
    Random random(seed);
    TaggedSolid solid = makeBoxSolid({0, 0, 0}, {3, 4, 2});
    Cells cells;
    cells.apply(BtUnion, {0, 0, 0}, {3, 4, 2});
    // A chain also ends once nothing is left to cut or join.
    for (int step = 0; step < 20 && cells.countVolume(); ++step) {
      std::array<int, 3> low, high;
      for (int i = 0; i < 3; ++i) {
        // The high corner is drawn after the low one and lies beyond it, so that no box is flat:
        // with low at 5, high can only be 6.
        low[i] = pick(random, 0, GRID - 1);
        high[i] = pick(random, low[i] + 1, GRID);
      }
      // Six draws in ten give a union. Of the other four, nine in ten give a difference, so the
      // shares are 60, 36 and 4 percent. Intersections are rare because they soon leave little of
      // the solid.
      BooleanType const type = pick(random, 0, 9) < 6 ? BtUnion : pick(random, 0, 9) < 9 ? BtDifference : BtIntersect;
      SCOPED_TRACE(testing::Message() << "seed " << seed << ", step " << step);
      // Tried on a copy, so that the model stays at the last accepted step if the solid refuses
      // this one.
      Cells result = cells;
      result.apply(type, low, high);
      if (Err const err = run(solid, makeBoxSolid(low, high), type)) {
        EXPECT_TRUE(cells.touchesItself() || result.touchesItself());
        // After ERR_TOPOLOGY the solid isn't used again. After other errors the chain goes on,
        // which requires that the solid still matches the cells.
        if (err == ERR_TOPOLOGY) break;
        continue;
      }
      cells = result;
      EXPECT_TRUE(isSolid(*solid.m_geom));
      EXPECT_NEAR(getVolume(*solid.m_geom), cells.countVolume(), 1e-6);
      // Fatal, unlike the checks before it: once solid and model differ, later steps would only
      // repeat the failure.
      ASSERT_NEAR(solid.m_geom->computeTotalArea(), cells.countArea(), 1e-6);
    }
  }
}

// Somewhere between the other solids, with every intersection curve met by an edge.
std::string describeSolid(Random& random, int kind) {
  auto const number = [&random](double low, double high) {
    return std::uniform_real_distribution<double>(low, high)(random);
  };
  XYZ const centre(number(-0.4, 0.4), number(-0.4, 0.4), number(-0.4, 0.4));
  // The third component is at least 0.2, so the vector can't be zero and has a direction.
  XYZ axis(number(-1, 1), number(-1, 1), number(0.2, 1)), ref;
  (void)axis.unit();
  ref = getOrientedOrthoVecFrom(axis);
  std::ostringstream text;
  auto const write = [&text](XYZ const& v) { text << ' ' << v.x << ' ' << v.y << ' ' << v.z; };
  // 17 significant digits bring a double back unchanged from its text.
  text.precision(17);
  if (kind == 0) {
    XYZ y;
    vecCross(axis, ref, y);
    text << "prism";
    // The sweep starts at centre - axis and is two axes long, so centre is the middle of the
    // prism.
    write(axis * 2);
    text << " 4";
    for (XYZ const& corner : {ref + y, y - ref, -ref - y, ref - y}) {
      text << " line";
      write(centre - axis + corner);
    }
  } else {
    text << (kind == 1 ? "cylinder" : "cone");
    write(centre - axis * 1.5);
    write(axis);
    write(ref);
    text << (kind == 1 ? " 0.8 3" : " 1.2 0.5 3");
  }
  return text.str();
}

TEST(BooleanPropertiesTest, VolumesAddUp) {
  for (int seed = 0; seed < 9; ++seed) {
    Random random(seed);
    std::string const texts[2] = {describeSolid(random, seed % 3), describeSolid(random, pick(random, 0, 2))};
    SCOPED_TRACE(texts[0] + ", " + texts[1]);
    double volumes[3], operands[2];
    for (int i : {0, 1}) operands[i] = getVolume(*makeSolid(texts[i]).m_geom);
    for (BooleanType type : {BtUnion, BtDifference, BtIntersect}) {
      TaggedSolid solid = makeSolid(texts[0]);
      ASSERT_EQ(run(solid, makeSolid(texts[1]), type), ERR_SUCCESS);
      EXPECT_TRUE(isSolid(*solid.m_geom));
      // The type serves as the index, so the three enumerators must lie between 0 and 2.
      volumes[type] = getVolume(*solid.m_geom);
    }
    // What both have in common is counted twice in the sum of the operands, and the union holds it
    // once. So the equation needs no known volume for the random shapes.
    EXPECT_NEAR(volumes[BtUnion] + volumes[BtIntersect], operands[0] + operands[1], 2e-3);
    EXPECT_NEAR(volumes[BtDifference], operands[0] - volumes[BtIntersect], 2e-3);
  }
}

// Faces come first, then edges, each in the order of the geometry. Comparing two lists therefore
// compares the order as well.
std::vector<int> getTags(Geometry const& geom) {
  std::vector<int> tags;
  for (ConstActiveFaceIter it(&geom); !it.isDone(); it.increment()) tags.push_back(it.data()->getTag());
  Arr<Edge const*> edges;
  geom.getEdges(edges, /*activeOnly=*/true);
  for (Edge const* edge : edges) tags.push_back(edge->getTag());
  return tags;
}

// Regeneration finds the faces and edges that a document refers to.
TEST(BooleanPropertiesTest, TagsComeBack) {
  TaggedSolid const block = makeSolid("union box 0 0 0 4 4 2 box 1 1 1 3 3 3");
  TaggedSolid const tool = makeSolid("difference cylinder 2 2 -1 0 0 1 1 0 0 1.5 5 box 2 0 0 5 5 1");
  for (BooleanType type : {BtUnion, BtDifference, BtIntersect}) {
    // Shared by both rounds, so the second one has to find the tags of the first again instead of
    // drawing new ones.
    LocalGeomGenerator generator;
    std::vector<int> tags[2];
    for (std::vector<int>& found : tags) {
      GeometryOwner const geom(
          block.m_geom->copy(&generator, /*duplicateTags=*/false, /*onlyActive=*/true, /*extraKey=*/-1), &generator);
      ASSERT_EQ(booleanSolidsCopySecondOperand(geom.ptr(), tool.m_geom.get(), type, BooleanOptionsCopy(),
                                               /*bGeom0Inverted=*/false, /*bGeom1Inverted=*/false),
                ERR_SUCCESS);
      found = getTags(*geom.ptr());
    }
    EXPECT_EQ(tags[0], tags[1]);
  }
}

// Documents hold them.
TEST(BooleanPropertiesTest, EdgeTagsStay) {
  struct {
    char const* solid;
    // In the order in which getEdges returns the edges. A tag may occur twice, like 25 and 33 in
    // the last case.
    std::vector<int> tags;
  } const cases[] = {
      // A plane touches the rim of a cylinder between its stored points.
      {"difference prism 0 3 0 3 line 1 0.5 1 line 1 0.5 2.5 line 3 0.5 2 cylinder 1.5 1 1 0 1 0 0 0 1 0.5 0.5",
       {3, 4, 6, 7, 8, 10, 11, 12, 21, 24, 27, 28, 31, 33, 34, 36, 37, 38, 39}},
      {"difference box 0 1 0 1.5 4 2.5 cylinder 1 1.5 0.5 0 1 0 0 0 1 0.5 0.5",
       {3, 4, 6, 7, 8, 10, 11, 12, 14, 15, 16, 17, 19, 20, 22, 23, 25, 26}},
      // The result touches itself in the middle of an edge, but no face does.
      {"union difference prism 0 3 0 3 line 1 0 1 line 1 0 3 line 3.5 0 3 cylinder 2.5 1.5 2.5 1 0 0 0 1 0 0.5 1.5 "
       "cylinder 2.5 3 3 0 0 1 1 0 0 1.5 2.5",
       {3,  4,  7,  8,  10, 11, 13, 24, 25, 28, 30, 32, 33, 34, 35,
        36, 37, 18, 22, 16, 19, 20, 40, 25, 41, 42, 43, 44, 33}},
  };
  for (auto const& [text, expected] : cases) {
    SCOPED_TRACE(text);
    TaggedSolid const solid = makeSolid(text);
    ASSERT_TRUE(solid.m_geom);
    Arr<Edge const*> edges;
    solid.m_geom->getEdges(edges, /*activeOnly=*/true);
    std::vector<int> tags;
    for (Edge const* edge : edges) tags.push_back(edge->getTag());
    EXPECT_EQ(tags, expected);
  }
}

// Also where the second operand doesn't reach.
TEST(BooleanPropertiesTest, LoopsComeInTheOrderOfTheirEdges) {
  for (char const* text : {"difference box 0 0 0 2 2 2 box 0.5 0.5 1 1 1 3",
                           "difference union union union box 0 0 0 4 4 4 box 3 0 1 5 1 5 box 3 0 3 6 2 4 "
                           "box 3 1 4 5 2 5 box 0.1 0.1 -1 0.2 0.2 0.5"}) {
    SCOPED_TRACE(text);
    TaggedSolid const solid = makeSolid(text);
    ASSERT_TRUE(solid.m_geom);
    Arr<Edge const*> edges;
    solid.m_geom->getEdges(edges, /*activeOnly=*/true);
    for (ConstActiveFaceIter it(solid.m_geom.get()); !it.isDone(); it.increment()) {
      // Below every index, so that the first loop may start with edge 0.
      int lastFirst = -1;
      for (EdgeLoop const* loop = it.data()->getFirstLoop(); loop; loop = loop->nextLoop()) {
        int const first = edges.find(loop->first());
        EXPECT_GT(first, lastFirst) << it.data()->getTag();
        lastFirst = first;
        for (ConstEdgeLoopIter inLoop(loop); !inLoop.isDone(); inLoop.increment())
          EXPECT_LE(first, edges.find(inLoop.data())) << it.data()->getTag();
      }
    }
  }
}

}
