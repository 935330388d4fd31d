/*
 * Checks how the base class turns a quilt and an optional envelope into a working box in
 * parameters and in patch indices. A minimal subclass passes init straight to setQuilt and exposes
 * the index ranges, so no real intersection is involved. One object goes through all cases, which
 * also shows what a failed init leaves behind.
 */
#include "quilts/intersectors/SurfaceQuiltIntersector.h"

#include <gtest/gtest.h>

#include "quilts/SampleQuilt.h"

namespace {

class BoxOnly : public SurfaceQuiltIntersector {
 public:
  Err init(SurfaceQuilt const* quilt, TessEpsCntrl const&, Envelope const* env, OwnerArr<GNode>*) override {
    return setQuilt(quilt, env);
  }
  Err computeIntersection(bool, Surface const*, Arr<GCurve const*> const*, Plane const*, OwnerArr<SurfaceQuiltLoop>&,
                          double, bool, bool, OwnerArr<GNode>*) const override {
    return ERR_FAILURE;
  }
  int const (&getRanges() const)[2][2] { return m_patchRanges; }
};

TEST(SurfaceQuiltIntersectorTest, TheWorkingBoxHoldsPatchesWithASurface) {
  Owner<SurfaceQuilt> const quilt = SampleQuilt::makeFlat();
  SampleQuilt::getPatch(*quilt, 0, 1).setAsNonPointSingularity();
  Envelope const narrow(UV(1.2, 0.2), UV(1.4, 1.5)), beside(UV(-0.8, 0), UV(-0.2, 1)), far(UV(-9, -9), UV(9, 9));
  // Corners are indexed by end and then direction, ranges by direction and then end. For the
  // narrow envelope, u from 1.2 to 1.4 stays in column 2, while v from 0.2 to 1.5 covers rows 1
  // and 2. The singular patch keeps column 0 out of the box, so an envelope over it alone fails
  // with zero corners and empty ranges, first 1 and last 0.
  struct {
    Envelope const* env;
    Err err;
    double corners[2][2];
    int ranges[2][2];
  } const cases[] = {{nullptr, ERR_SUCCESS, {{0, -1}, {3, 2}}, {{1, 3}, {0, 2}}},
                     {&far, ERR_SUCCESS, {{0, -1}, {3, 2}}, {{1, 3}, {0, 2}}},
                     {&narrow, ERR_SUCCESS, {{1.2, 0.2}, {1.4, 1.5}}, {{2, 2}, {1, 2}}},
                     {&beside, ERR_FAILURE, {{0, 0}, {0, 0}}, {{1, 0}, {1, 0}}}};
  BoxOnly intersector;
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    EXPECT_EQ(intersector.init(quilt.get(), TessEpsCntrl(), test.env, nullptr), test.err);
    EXPECT_EQ(intersector.isSet(), test.err == ERR_SUCCESS);
    double corners[2][2];
    intersector.getCorners(corners);
    for (int i = 0; i < 2; ++i) {
      for (int j = 0; j < 2; ++j) {
        EXPECT_EQ(corners[i][j], test.corners[i][j]);
        EXPECT_EQ(intersector.getRanges()[i][j], test.ranges[i][j]);
      }
    }
  }
  SampleQuilt::unset(*quilt);
  EXPECT_EQ(intersector.init(quilt.get(), TessEpsCntrl(), nullptr, nullptr), ERR_BAD_ARGUMENTS);
}

}
