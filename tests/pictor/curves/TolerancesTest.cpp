/*
 * Checks the tolerance sets that steer tessellation, the point counts that curves derive from
 * them, and who owns the triangle tester of a FacetCntrl. A set is chosen by a type and a version,
 * which also have to survive storing and loading. The sets then go to getNumTessPnts together with
 * a curve and an optional range, and the counts are compared exactly.
 */
#include "pictor/curves/Tolerances.h"

#include <gtest/gtest.h>

#include "basalt/objects/Archive.h"
#include "pictor/curves/AngleTol.h"
#include "pictor/curves/CurveFunctions.h"
#include "pictor/curves/FacetCntrl.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GCylindricalHelix.h"
#include "pictor/curves/analytic/GLine.h"

namespace {

// The values are pinned exactly, and the inequalities after them say what has to remain true if
// one is changed. The vertex tolerance must stay below the tessellation tolerance of 1 / 1536, and
// twice the vertex tolerance below the short curve tolerance.
TEST(Tolerances, defaultSetKeepsItsConstraints) {
  TessEpsCntrl const set;
  double const v = set.getVertexEps(), t = set.getTessTol(), s = set.getShortCurveTol();
  EXPECT_EQ(v, 5e-5);
  EXPECT_EQ(t, 0.0006510416666666666);
  EXPECT_EQ(set.getTessAngleTol(), 0.2617993877991492);
  EXPECT_EQ(s, 0.0026041666640625);

  EXPECT_GT(v * v, 1e-9);
  EXPECT_GT(v, 3e-5);
  EXPECT_LE(2 * v, 1e-4);
  EXPECT_LT(v, t);
  EXPECT_LT(t, 0.1);
  EXPECT_DOUBLE_EQ(0.25 * t, 1.0 / 6144);
  EXPECT_LT(2 * v, s);
  EXPECT_GT(s, 3.2e-5);
  EXPECT_LE(s, (1 - 1e-9) / 384 + 1e-18);
  EXPECT_LT(s, 4.0 / 192);
}

TEST(Tolerances, typeAndVersionChooseTheSet) {
  int const old = 0;
  EXPECT_EQ(TessEpsCntrl().getVersion(), 1);
  // The literal 0 passes as a null pointer and gives version 1, whereas version 0 has to be handed
  // over by address.
  EXPECT_EQ(TessEpsCntrl(0, 0).getVersion(), 1);
  EXPECT_EQ(TessEpsCntrl(0, &old).getVersion(), 0);
  EXPECT_EQ(TessEpsCntrl(1).getTessTol(), 2.5e-5);
  EXPECT_EQ(TessEpsCntrl(1 | FINE_ANGLES).getTessTol(), 2.5e-5);
  EXPECT_EQ(TessEpsCntrl(1).getVertexEps(), 5e-5);
  // A type without a set of its own falls back to the default tessellation tolerance.
  EXPECT_EQ(TessEpsCntrl(7).getTessTol(), TessEpsCntrl().getTessTol());
  EXPECT_FALSE(TessEpsCntrl(1) == TessEpsCntrl());
}

struct OldTessEpsCntrl {
  int32_t m_type = 1;
};

TEST(Tolerances, setsStoredWithoutAVersionFollowTheOldRules) {
  // Registered under the name of the present class, so the stored object can be loaded as a
  // TessEpsCntrl. The version, which the file doesn't hold, must then come out as 0 and not as the
  // 1 of a new set.
  ARuntimeClass const oldClass("TessEpsCntrl", sizeof(OldTessEpsCntrl), AClassFactory<OldTessEpsCntrl>::create,
                               AClassFactory<OldTessEpsCntrl>::destroy, nullptr,
                               ADDTable{4, 0, {A_FIELD(OldTessEpsCntrl, m_type)}}, false);
  OldTessEpsCntrl const old;
  std::vector<uint8_t> file;
  void* loaded = nullptr;
  ASSERT_EQ(storeObject(&old, &oldClass, &file), ERR_SUCCESS);
  ASSERT_EQ(loadObject(file, TessEpsCntrl::s_GetARunTimeClass(), &loaded), ERR_SUCCESS);
  Owner<TessEpsCntrl> const set(static_cast<TessEpsCntrl*>(loaded));
  EXPECT_EQ(set->getType(), 1);
  EXPECT_EQ(set->getVersion(), 0);
}

TEST(Tolerances, pointCountsFollowTheRule) {
  TessEpsCntrl const set;
  GArc const circle(XYZ(), 1, XYZ(1, 0, 0), XYZ(0, 1, 0));
  GLine const line(XYZ(), XYZ(1, 0, 0)), unbound;
  GCylindricalHelix const helix;
  // The quarter runs backwards and must count like a forward range.
  double const quarter[2] = {HALF_PI, 0}, tiny[2] = {1, 1 + 1e-7}, far[2] = {0, 1e17}, endless[2] = {0, INFINITY};
  // With the default set a chord may stray 1 / 1536 from a circle of radius 1, which allows steps
  // of about 0.0722. A full turn of 6.283 takes 87.06 of them, rounded up to 88 steps and 89
  // points. At 1e17 neighbouring doubles are 16 apart, so a quarter turn added there is lost.
  struct {
    GCurve const& curve;
    TessellationTols tols;
    double const* range;
    Err err;
    int count;
  } const cases[] = {
      {circle, set, nullptr, ERR_SUCCESS, 89},
      {circle, {1, 0, 0.0}, nullptr, ERR_SUCCESS, 5},          // no angle limit: quarter turns
      {circle, {1, 0, HALF_PI / 3}, quarter, ERR_SUCCESS, 4},  // rounding adds no step
      {circle, {1e-8, 0, 0.0}, nullptr, ERR_SUCCESS, 10001},   // the most there may be
      {circle, set, tiny, ERR_SUCCESS, 3},
      {helix, set, far, ERR_SUCCESS, 10001},  // adding a quarter turn changes nothing there
      {line, set, nullptr, ERR_SUCCESS, 2},
      {unbound, set, nullptr, ERR_SUCCESS, 2},
      {circle, {1e-9, 0, 1.0}, nullptr, ERR_FAILURE, -7},
      {circle, set, endless, ERR_BAD_ARGUMENTS, -7},
  };
  for (auto const& c : cases) {
    // A refused request must leave the count alone, which the start value of -7 shows.
    int count = -7;
    EXPECT_EQ(c.curve.getNumTessPnts(c.tols, &count, c.range), c.err);
    EXPECT_EQ(count, c.count);
  }
}

struct Refuser : FaceFacetingTriangleTester {
  // Counts the living instances in a variable of the test, which has to outlive them.
  int* m_alive;
  explicit Refuser(int* alive) : m_alive(alive) { ++*alive; }
  ~Refuser() override { --*m_alive; }
  Owner<FaceFacetingTriangleTester> copy() const override {
    return Owner<FaceFacetingTriangleTester>(new Refuser(m_alive));
  }
  bool triangleIsAcceptable(UV const*) const override { return false; }
};

TEST(FacetCntrl, copiesOwnTheirTester) {
  int alive = 0;
  {
    FacetCntrl first;
    Owner<FaceFacetingTriangleTester> tester(new Refuser(&alive));
    EXPECT_EQ(first.setTriangleTester(tester), ERR_SUCCESS);
    // The first call has taken the tester out of the Owner, so this one offers nothing and is
    // refused.
    EXPECT_EQ(first.setTriangleTester(tester), ERR_BAD_ARGUMENTS);
    FacetCntrl second(first), third;
    third = second;
    // Copying and assigning both clone, so the three controls hold one tester each. Unsetting the
    // third and assigning it to the second frees two, which leaves the one in first.
    EXPECT_EQ(alive, 3);
    EXPECT_NE(third.getTriangleTester(), second.getTriangleTester());
    third.unsetTriangleTester();
    second = third;
    EXPECT_EQ(alive, 1);
    EXPECT_EQ(second.getTriangleTester(), nullptr);
  }
  EXPECT_EQ(alive, 0);
}

}
