/*
 * Checks how frames are carried along a path of several curves, where each curve has its own
 * transport and a rotation at the corner joins neighbours. getTransportersListDefault picks the
 * transports from the curves, and getTransportTrf combines them from a place on one curve to a
 * place on another, in either direction. The other tests take single parts: the turn at one
 * corner, the twist between two normals, the factory and the frame at a point of a curve.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GCylindricalHelix.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "solids/transports/AdaptedFrame.h"
#include "solids/transports/CornerCorrection.h"
#include "solids/transports/FrenetTransport.h"
#include "solids/transports/TransportFactory.h"

namespace {

XYZ const X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1), O;

void expectMoves(Trf const& trf, XYZ const& from, XYZ const& to) {
  XYZ moved;
  trf.transformPoint(from, moved);
  EXPECT_LT((moved - to).length(), 1e-9) << moved.x << ' ' << moved.y << ' ' << moved.z;
}

// Holds bare pointers, so the curves must outlive the path.
Arr<GCurve const*> makePath(std::initializer_list<GCurve const*> curves) {
  Arr<GCurve const*> path;
  for (GCurve const* curve : curves) path.append(curve);
  return path;
}

// Along x, round a right-angled corner along y, then up.
TEST(TransportAlongPathTest, FramesTurnAtCorners) {
  GLine const first(O, XYZ(2, 0, 0)), second(XYZ(2, 0, 0), XYZ(2, 3, 0)), third(XYZ(2, 3, 0), XYZ(2, 3, 5));
  Arr<GCurve const*> const path = makePath({&first, &second, &third});
  OwnerArr<Transport> const transports = getTransportersListDefault(TessEpsCntrl(), path);
  double const start = first.getEndParam(0), end = third.getEndParam(1);
  Trf there, back;
  ASSERT_EQ(Transport::getTransportTrf(path, transports, 0, start, 2, end, &there), ERR_SUCCESS);
  ASSERT_EQ(Transport::getTransportTrf(path, transports, 2, end, 0, start, &back), ERR_SUCCESS);
  // The first corner turns x to y and y to -x, the second y to z and z to -y. So the offset Y ends
  // up along -x, one unit from the path's end (2, 3, 5), at (1, 3, 5).
  struct {
    XYZ atStart, atEnd;
  } const cases[] = {{O, XYZ(2, 3, 5)}, {X, XYZ(2, 3, 6)}, {Y, XYZ(1, 3, 5)}, {Z, XYZ(2, 2, 5)}};
  for (auto const& c : cases) {
    expectMoves(there, c.atStart, c.atEnd);
    expectMoves(back, c.atEnd, c.atStart);
  }

  DbgReportCapture reports;
  EXPECT_EQ(Transport::getTransportTrf(path, transports, 0, start, 3, end, &there), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(Transport::getTransportTrf(path, transports, -1, start, 2, end, &there), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(Transport::getTransportTrf(path, OwnerArr<Transport>(), 0, start, 2, end, &there), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(reports.count("Invalid input for Transport::getTransportTrf."), 3);
  // The first line ends at (2, 0, 0) and the third starts at (2, 3, 0), so they share no corner;
  // this refusal adds no report.
  EXPECT_EQ(Transport::getCornerTurningTrf(&first, &third, transports[0], transports[2], &there), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(reports.get().size(), 3);
}

TEST(TransportAlongPathTest, PathsThatTurnBack) {
  // Both tangents run along x at the corner; the arc alone tells the plane.
  double const range[2] = {0, HALF_PI};
  // Starts at (2, 0, 0) towards -x and bends in the plane of x and z, so the half turn goes about
  // y: the offset (1, 1, 1) from the corner becomes (-1, 1, -1).
  GArc const bent(XYZ(2, 0, 1), 1, -Z, -X, range);
  GLine const ahead(O, XYZ(2, 0, 0)), behind(XYZ(2, 0, 0), O);
  FrenetTransport const transport{TessEpsCntrl()};
  Trf trf;
  ASSERT_EQ(Transport::getCornerTurningTrf(&ahead, &bent, &transport, &transport, &trf), ERR_SUCCESS);
  expectMoves(trf, XYZ(3, 1, 1), XYZ(1, 1, -1));
  ASSERT_EQ(Transport::getCornerTurningTrf(&ahead, &behind, &transport, &transport, &trf), ERR_SUCCESS);
  // Two lines leave the plane of the half turn open, so only a point on the line has a known
  // image.
  expectMoves(trf, XYZ(3, 0, 0), XYZ(1, 0, 0));
}

TEST(TransportAlongPathTest, TwistAtCorners) {
  double const half = std::sqrt(0.5);
  // Turning x to y about z leaves the normal z as it was, so N1 = Z needs no correction, while N1
  // = X is a quarter turn off. The slanted normal has a part of 0.6 along its tangent.
  struct {
    char const* name;
    XYZ T1, N1;
    Err err;
    XYZ vec;
    double scalar;
  } const cases[] = {{"no twist", Y, Z, ERR_NOT_APPLICABLE, O, 0},
                     {"quarter turn", Y, X, ERR_SUCCESS, XYZ(half, half, half), -half},
                     {"no corner", X, Z, ERR_BAD_ARGUMENTS, O, 0},
                     {"slanted normal", Y, XYZ(0, 0.6, 0.8), ERR_BAD_ARGUMENTS, O, 0}};
  for (auto const& c : cases) {
    // Start values other than zero show that the outputs are cleared when the call does not
    // succeed.
    XYZ vec = X;
    double scalar = 1;
    EXPECT_EQ(getCornerTranportCorrectionCondition(X, c.T1, Z, c.N1, vec, &scalar), c.err) << c.name;
    EXPECT_LT((vec - c.vec).length(), 1e-9) << c.name;
    EXPECT_NEAR(scalar, c.scalar, 1e-9) << c.name;
  }
}

TEST(TransportFactoryTest, KindsFollowTheCurves) {
  GLine const line(O, X);
  GArc const arc;
  Owner<GCylindricalHelix> const helix = GCylindricalHelix::create(O, X, Z, 1, 1, 0, 1);
  OwnerArr<Transport> const all = getTransportersListDefault(TessEpsCntrl(), makePath({&line, helix.get(), &arc}));
  ASSERT_EQ(all.size(), 3);
  EXPECT_EQ(all[0]->transportType(), TRANSPORT_CLOSEST_FRAME);
  EXPECT_EQ(all[1]->transportType(), TRANSPORT_FRENET);
  EXPECT_EQ(all[2]->transportType(), TRANSPORT_CLOSEST_FRAME);

  // The list keeps one place for each curve, but from the null curve on the places stay empty,
  // even that of the valid arc.
  OwnerArr<Transport> const some = getTransportersListDefault(TessEpsCntrl(), makePath({&line, nullptr, &arc}));
  ASSERT_EQ(some.size(), 3);
  EXPECT_TRUE(some[0] && !some[1] && !some[2]);

  // Filled beforehand to show that a refused kind empties it.
  Owner<Transport> out(new FrenetTransport(TessEpsCntrl()));
  EXPECT_EQ(getTransport(static_cast<TransportType>(3), TessEpsCntrl(), out), ERR_BAD_ARGUMENTS);
  EXPECT_FALSE(out);
}

TEST(AdaptedFrameTest, TangentIsTheSecondAxis) {
  GLine const line(O, XYZ(0, 0, 2));
  Frame frame;
  ASSERT_EQ(getAdaptedFrame(&line, 1, &frame), ERR_SUCCESS);
  // Parameter 1 on this line is the point (0, 0, 1), so Z serves as both origin and tangent.
  EXPECT_TRUE(frame.m_origin == Z && frame.m_y == Z && frame.m_x == getOrientedOrthoVecFrom(Z));
  GHermiteSpline const nowhere;  // has no tangent
  EXPECT_EQ(getAdaptedFrame(&nowhere, 0, &frame), ERR_FAILURE);
}

}
