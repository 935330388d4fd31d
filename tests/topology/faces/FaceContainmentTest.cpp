#include <gtest/gtest.h>

#include "topology/SampleSolids.h"

namespace {

std::vector<UV> makeSquare(double half) { return {{-half, -half}, {half, -half}, {half, half}, {-half, half}}; }
TEST(FaceContainmentTest, EnvelopeBoundsEnvelopeFaces) {
  Owner<Geometry> const geom = makeSheet({makeSquare(9)});
  Face* const face = getFace(*geom, 0);
  face->m_faceFlags |= FF_ENVELOPE_FACE;
  struct {
    double u;
    PntWithinState state;
    double boxHigh;
  } const cases[] = {
      {8.98, PNT_INSIDE, 9}, {8.995, PNT_ON_BOUNDARY, 9}, {9.005, PNT_ON_BOUNDARY, 9.005}, {9.02, PNT_OUTSIDE, 1e30}};
  for (auto const& test : cases) {
    SCOPED_TRACE(test.u);
    PntWithinState state = PNT_OUTSIDE;
    double box[2][2];
    EXPECT_EQ(face->isPntWithinFace(UV(test.u, 0), 0.01, &state, nullptr, nullptr, false, box), ERR_SUCCESS);
    EXPECT_EQ(state, test.state);
    EXPECT_EQ(box[1][0], test.boxHigh);
  }
}

}
