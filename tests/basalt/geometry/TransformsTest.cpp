/*
 * Exercises the maps of space, of the plane and of one parameter, together with the frames that
 * maps are computed from. Expected images are worked out by hand or found by a second route, such
 * as a difference quotient. Singular or unusable input has to be reported by an error code or a
 * null result. The helpers image and expectNear carry many of the checks on points.
 */
#include <gtest/gtest.h>

#include "basalt/geometry/Directions.h"
#include "basalt/geometry/Frame.h"
#include "basalt/geometry/Trf4.h"
#include "basalt/geometry/TrfParam.h"
#include "basalt/geometry/TrfUV.h"

namespace {

XYZ image(Trf const& trf, XYZ p) {
  trf.transformPoint(p);
  return p;
}

void expectNear(XYZ const& a, XYZ const& b) {
  EXPECT_LT(vecDist(a, b), 1e-12) << a.x << ' ' << a.y << ' ' << a.z << " instead of " << b.x << ' ' << b.y << ' '
                                  << b.z;
}

Trf scaling(double x, double y, double z) { return Trf(XYZ(x, 0, 0), XYZ(0, y, 0), XYZ(0, 0, z), XYZ()); }

TEST(Transforms, concatAppliesTheSecondFirst) {
  Trf turn, move;
  EXPECT_EQ(turn.setToRotation(HALF_PI, vecGetBasis(2)), ERR_SUCCESS);
  move.setToTranslation(XYZ(1, 0, 0));

  Trf both;
  EXPECT_EQ(Trf::concatTrf(turn, move, &both), &both);
  // The move takes 1, 0, 5 to 2, 0, 5 and the quarter turn about z takes that to 0, 2, 5. The
  // other order turns first, to 0, 1, 5, and then moves to 1, 1, 5.
  expectNear(image(both, XYZ(1, 0, 5)), XYZ(0, 2, 5));
  Trf::concatTrf(move, turn, &both);
  expectNear(image(both, XYZ(1, 0, 5)), XYZ(1, 1, 5));

  // The result may be the same object as either operand, so concatTrf must not overwrite entries
  // it still has to read.
  Trf result = turn;
  Trf::concatTrf(result, move, &result);
  expectNear(image(result, XYZ(1, 0, 5)), XYZ(0, 2, 5));
  result = move;
  Trf::concatTrf(turn, result, &result);
  expectNear(image(result, XYZ(1, 0, 5)), XYZ(0, 2, 5));

  TrfUV turnUV, moveUV, bothUV;
  turnUV.setVectors(UV(0, 1), UV(-1, 0));
  moveUV.setVectors(UV(1, 0), UV(0, 1), UV(1, 0));
  TrfUV::concatTrfUV(turnUV, moveUV, &bothUV);
  UV uv(1, 0);
  EXPECT_EQ(bothUV.transformPoint(uv), ERR_SUCCESS);
  EXPECT_EQ(uv, UV(0, 2));

  TrfParam bothParam;
  TrfParam::concatTrfParam(TrfParam(3, 0), TrfParam(1, 2), &bothParam);
  EXPECT_EQ(bothParam.transformPoint(1), 9);
}

TEST(Transforms, conformalMeansOneScaleAndRightAngles) {
  Trf turned, mirror, zero;
  EXPECT_EQ(turned.setToRotationAtPoint(0.7, XYZ(1, 2, 3), XYZ(5, 5, 5)), ERR_SUCCESS);
  turned.scaleLeft(25);
  mirror.setMirrorTrf(XYZ(1, 0, 0), XYZ(1, 1, 0));
  zero.setToZero();
  struct Case {
    Trf trf;
    bool conformal, mirrors;
    double scale;
  };
  // The tolerance lies between the two slight stretches of z: 1e-8 is too much, 1e-10 passes. The
  // zero map counts as conformal with scale 0, but a map that flattens just one axis doesn't.
  for (auto const& [trf, conformal, mirrors, scale] : {
           Case{Trf(), true, false, 1},
           Case{turned, true, false, 25},
           Case{mirror, true, true, 1},
           Case{scaling(-2, -2, -2), true, true, 2},  // never a negative scale
           Case{scaling(1e-6, 1e-6, 1e-6), true, false, 1e-6},
           Case{zero, true, false, 0},
           Case{scaling(1, 1, 1 + 1e-8), false, false, 0},
           Case{scaling(1, 1, 1 + 1e-10), true, false, 1},
           Case{scaling(1, 1, 0), false, false, 0},
           Case{Trf(XYZ(1, 0, 0), XYZ(1e-8, 1, 0), XYZ(0, 0, 1), XYZ()), false, false, 0},
           Case{scaling(NAN, 1, 1), false, false, 0},
       }) {
    bool isMirror = !mirrors;
    double found = -1;
    EXPECT_EQ(trf.isConformal(&isMirror, &found), conformal);
    // Without conformity both outputs must keep what they held before, here the inverted flag and
    // -1.
    EXPECT_EQ(isMirror, conformal ? mirrors : !mirrors);
    EXPECT_NEAR(found, conformal ? scale : -1, 1e-9);
  }
}

TEST(Transforms, inverses) {
  Trf trf(XYZ(2, 0, 1), XYZ(0, 3, 0), XYZ(-1, 1, 1), XYZ(7, 8, 9)), inverse;
  EXPECT_EQ(trf.getInverse(&inverse), ERR_SUCCESS);
  expectNear(image(inverse, image(trf, XYZ(1, 2, 3))), XYZ(1, 2, 3));
  // A small scale is no singularity, a flat image is.
  EXPECT_EQ(scaling(1e-6, 1e-6, 1e-6).invert(), ERR_SUCCESS);
  Trf flat = scaling(1, 1, 0);
  EXPECT_EQ(flat.invert(), ERR_SINGULAR);
  EXPECT_EQ(flat.m[0][0], 1);

  TrfUV slanted;
  slanted.setVectors(UV(2, 1), UV(1, 3), UV(5, 6));
  TrfUV back = slanted, both;
  EXPECT_EQ(back.invert(), ERR_SUCCESS);
  EXPECT_TRUE(TrfUV::concatTrfUV(back, slanted, &both)->isIdentity());
  slanted.setVectors(UV(2, 1), UV(4, 2));
  EXPECT_EQ(slanted.invert(), ERR_SINGULAR);
}

TEST(Transforms, minimalTransformTurnsAboutTheGivenPoint) {
  XYZ const d1(0, 0, 2), p1(1, 2, 3), p2(4, 5, 6);
  for (XYZ const& d2 : {XYZ(1, 1, 1), XYZ(0, 0, 1), XYZ(1e-7, 0, -1), XYZ(0, -3, 0)}) {
    Trf trf;
    EXPECT_EQ(trf.setToMinimalTransform(d1, d2, p1, p2), ERR_SUCCESS);
    bool mirrors = true;
    EXPECT_TRUE(trf.isConformal(&mirrors) && !mirrors);
    expectNear(image(trf, p1), p2);
    XYZ turned = d1, unit = d2, axis;
    trf.transformVector(turned);
    EXPECT_EQ(unit.unit(), ERR_SUCCESS);
    expectNear(turned, unit * 2);
    vecCross(d1, d2, axis);
    if (axis.unit() == ERR_SUCCESS) {  // smallest: the axis stands across both directions
      XYZ kept = axis;
      trf.transformVector(kept);
      EXPECT_LT(vecDist(kept, axis), 1e-8);
    }
  }
  Trf half;
  // Exactly opposite directions leave the axis open, so the result is called singular, yet a half
  // turn is still set. Without p2 the point p1 stays in place, and the offset 1, 1, 1 becomes 1,
  // -1, -1.
  EXPECT_EQ(half.setToMinimalTransform(d1, XYZ(0, 0, -1), p1), ERR_SINGULAR);
  expectNear(image(half, p1 + XYZ(1, 1, 1)), p1 + XYZ(1, -1, -1));
  EXPECT_EQ(half.setToMinimalTransform(XYZ(), d1), ERR_BAD_ARGUMENTS);
}

TEST(Transforms, rigidBodyTakesSlantedSecondDirections) {
  Trf trf;
  XYZ const x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  // The second direction needs only to fix a plane with the first: its part along the first is
  // dropped, so x * 5 + y acts as y and x - z * 9 as x. Hence x goes to z and y to x. A parallel
  // or zero second direction fixes no plane and gives null.
  ASSERT_EQ(Trf::findRigidBodyTrf(XYZ(1, 1, 1), x * 2, x * 5 + y, XYZ(), z, x - z * 9, &trf), &trf);
  EXPECT_TRUE(trf.isConformal());
  expectNear(image(trf, XYZ(2, 1, 1)), z);
  expectNear(image(trf, XYZ(1, 2, 1)), x);
  EXPECT_EQ(Trf::findRigidBodyTrf(XYZ(), x, x * -3, XYZ(), x, y, &trf), nullptr);
  EXPECT_EQ(Trf::findRigidBodyTrf(XYZ(), x, y, XYZ(), x, XYZ(), &trf), nullptr);
}

TEST(Transforms, projectivePointsAndTheirVectors) {
  Trf4 view;
  view.m[3][2] = 0.5;
  view.m[0][3] = 1;
  XYZ const p(1, 2, 4), v(1, -1, 2);
  XYZ point = p, vector = v, ahead;
  // The weight is 0.5 * 4 + 1 = 3, so the point becomes (1 + 1, 2, 4) / 3. The vector can't be
  // mapped on its own, since the division makes its image depend on the point it's attached to.
  view.transformPointAndAttachedVector(point, vector);
  expectNear(point, XYZ(2. / 3, 2. / 3, 4. / 3));
  double const step = 1e-6;
  view.transformPoint(p + v * step, ahead);
  // The quotient carries an error of about the size of the step, hence a wider bound than in
  // expectNear.
  EXPECT_LT(vecDist((ahead - point) * (1 / step), vector), 1e-5);

  Trf4 inverse = view;
  EXPECT_EQ(inverse.invert(), ERR_SUCCESS);
  inverse.transformPoint(point, point);
  expectNear(point, p);

  view.m[3][3] = -2;  // weight 0: not divided
  view.transformPoint(p, ahead);
  expectNear(ahead, XYZ(2, 2, 4));
}

TEST(Transforms, mapsOfOneParameterMakeAMapOfThePlane) {
  TrfParam u, v;
  // These give 2 * u + 10 and 5 - v, so 0.5, 1 becomes 11, 4. The swap exchanges the results, not
  // the inputs. Two equal spanning points determine no scale.
  double const from[2] = {0, 1}, toU[2] = {10, 12}, toV[2] = {5, 4}, point[2] = {3, 3};
  EXPECT_EQ(u.setFromSpanningPoints(from, toU), ERR_SUCCESS);
  EXPECT_EQ(v.setFromSpanningPoints(from, toV), ERR_SUCCESS);
  EXPECT_EQ(u.setFromSpanningPoints(point, toV), ERR_SINGULAR);
  for (bool const swap : {false, true}) {
    TrfUV both;
    EXPECT_EQ(both.setFromTrfParams(u, v, swap), ERR_SUCCESS);
    UV uv(0.5, 1);
    EXPECT_EQ(both.transformPoint(uv), ERR_SUCCESS);
    EXPECT_EQ(uv, swap ? UV(4, 11) : UV(11, 4));
  }
  EXPECT_EQ(TrfUV().setFromTrfParams(TrfParam(0, 1), v), ERR_SINGULAR);
}

TEST(Frames, checksAndCoordinates) {
  XYZ const x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  Frame frame;
  EXPECT_EQ(frame.set_(XYZ(), x, x + y, z), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(frame.set_(XYZ(1, 2, 3), y, z, x), ERR_SUCCESS);
  EXPECT_TRUE(frame.isRightHanded() && frame.canDefineTavroGeometry());
  Trf toFrame;
  EXPECT_EQ(frame.getTransformToCanonical_(&toFrame), ERR_SUCCESS);
  // Relative to the origin the point is 0, 1, 2; along the axes y, z, x that reads 1, 2, 0.
  expectNear(image(toFrame, XYZ(1, 3, 5)), XYZ(1, 2, 0));
  EXPECT_EQ(Frame(XYZ(), x, y, x + y).getTransformToCanonical_(&toFrame), ERR_SINGULAR);

  EXPECT_TRUE(Frame(XYZ(0, MAX_LENGTH, 0), x, y, -z).canDefineTavroGeometry());
  EXPECT_FALSE(Frame(XYZ(0, MAX_LENGTH + 1, 0), x, y, z).canDefineTavroGeometry());
  EXPECT_FALSE(Frame(XYZ(), x * 2, y, z).canDefineTavroGeometry());
}

TEST(Frames, transformBetweenMovingFramesAndItsDerivative) {
  // A frame that climbs a helix; its derivative by the parameter is known.
  auto const at = [](double t) {
    double const c = std::cos(t), s = std::sin(t);
    return Frame(XYZ(3 * c, 3 * s, t), XYZ(c, s, 0), XYZ(-s, c, 0), XYZ(0, 0, 1));
  };
  double const t = 0.8, c = std::cos(t), s = std::sin(t), step = 1e-6;
  Frame const derivative(XYZ(-3 * s, 3 * c, 1), XYZ(-s, c, 0), XYZ(-c, -s, 0), XYZ());
  Trf trf, change, ahead;
  EXPECT_EQ(computeTrfFromFrames(at(0), at(t), &derivative, &trf, &change), ERR_SUCCESS);
  EXPECT_EQ(computeTrfFromFrames(at(0), at(t + step), nullptr, &ahead, nullptr), ERR_SUCCESS);
  XYZ const p(1, 2, 3);
  // The point 4, 0, 0 stands 1 out along the first axis of the frame at 0, whose origin is 3, 0,
  // 0. It has to keep that place in the moved frame: 3 * c + 1 * c = 4 * c.
  expectNear(image(trf, XYZ(4, 0, 0)), XYZ(4 * c, 4 * s, t));
  EXPECT_LT(vecDist((image(ahead, p) - image(trf, p)) * (1 / step), image(change, p)), 1e-5);
  EXPECT_EQ(computeTrfFromFrames(at(0), at(t), nullptr, &trf, &change), ERR_BAD_ARGUMENTS);
}

}
