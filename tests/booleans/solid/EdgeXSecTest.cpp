/*
 * Places a face that leaves an edge relative to the wedge of material that the other body has
 * there. Everything happens in a plane across the edge: a face becomes a direction with a
 * curvature, and the curvature decides where directions agree. The helper section is filled with
 * real planes and cylinders through the origin, and the cases are repeated with the operands and
 * the sides exchanged.
 */
#include "booleans/solid/EdgeXSec.h"

#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/Tolerances.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"
#include "topology/faces/Face.h"

namespace {

// How a face leaves the edge, which runs down the z axis through the origin.
struct Trace {
  // Counterclockwise from the x axis, in the plane z = 0.
  double degrees;
  double bend = 0;  // its curvature, positive when it turns to the left
};

Owner<Face> makeFace(Trace const& trace, int side) {
  double const angle = trace.degrees * PI / 180;
  XYZ const dir(std::cos(angle), std::sin(angle), 0), left(-dir.y, dir.x, 0), up(0, 0, 1);
  Owner<Surface> surface(new Plane(left, XYZ()));
  // The centre lies to the left for a positive bend and to the right for a negative one: a bend of
  // 2 puts it 0.5 to the left with radius 0.5, a bend of -1 puts it 1 to the right with radius 1.
  if (trace.bend != 0) surface.reset(new CylSurf(dir, left, up, left * (1 / trace.bend), 1 / std::abs(trace.bend)));
  auto face = Owner<Face>(new Face(/*hist=*/nullptr, surface.release(), /*geom=*/nullptr, /*normalFlipped=*/false));
  UV uv;
  EXPECT_EQ(face->projectPntToSurf(XYZ(), uv), ERR_SUCCESS);
  XYZ pnt, normal;
  face->evaluate(uv, pnt, nullptr, nullptr, normal);
  // The normal has to point away from the material, to the right on side 0 and to the left on side
  // 1, whichever way the surface has it by nature.
  if ((vecDot(normal, left) > 0) != (side == 1)) face->flipNormal();  // the material is on the left of side 0
  return face;
}

class XSec : public EdgeXSec {
 public:
  XSec() { EXPECT_EQ(setPlaneVecs({1, 0, 0}, {0, 1, 0}), ERR_SUCCESS); }

  // Face, parameters and direction describe the same trace and must be replaced together.
  void set(int operand, int side, Trace const& trace) {
    Owner<Face>& face = m_owned[operand][side];
    face = makeFace(trace, side);
    m_faces[operand][side] = face.get();
    EXPECT_EQ(face->projectPntToSurf(XYZ(), m_uvs[operand][side]), ERR_SUCCESS);
    m_dirs[operand][side] = UV(std::cos(trace.degrees * PI / 180), std::sin(trace.degrees * PI / 180));
  }

 private:
  // Keeps the faces alive, as the section itself is given only plain pointers.
  Owner<Face> m_owned[2][2];
};

TEST(EdgeXSecTest, FacesArePlacedAgainstTheWedgeOfTheOtherBody) {
  struct {
    // The material of the wedge lies counterclockwise from side 0 to side 1. From 0 to 90 degrees
    // it holds 45; from 90 to 0 it is the other three quarters and does not. A trace at 0 with
    // bend 1 starts along side 0 but turns left into the wedge, so it is inside.
    Trace wedge[2], tested;
    RelPosAroundEdge expected;
  } const cases[] = {
      {{{0}, {90}}, {45}, RelPosInside},
      {{{0}, {90}}, {180}, RelPosOutside},
      {{{90}, {0}}, {45}, RelPosOutside},
      {{{0}, {90}}, {0.05}, RelPosOnSide0},
      {{{0}, {90}}, {90}, RelPosOnSide1},
      {{{0}, {90}}, {0, 1}, RelPosInside},
      {{{0}, {90}}, {0, -1}, RelPosOutside},
      {{{0}, {90}}, {90, 1}, RelPosOutside},
      {{{0}, {90}}, {90, -1}, RelPosInside},
      {{{0, 2}, {90}}, {0, 2}, RelPosOnSide0},
      {{{0, 2}, {90}}, {0, 1}, RelPosOutside},
      // A cusp between two faces that are tangent.
      {{{0}, {0, 2}}, {180}, RelPosOutside},
      {{{0}, {0, 2}}, {0, 1}, RelPosInside},
      {{{0}, {0, 2}}, {0, 3}, RelPosOutside},
      {{{0}, {0, 2}}, {0, -1}, RelPosOutside},
      {{{0}, {0, 2}}, {0}, RelPosOnSide0},
      {{{0}, {0, 2}}, {0, 2}, RelPosOnSide1},
      // All but the cusp.
      {{{0, 2}, {0}}, {180}, RelPosInside},
      {{{0, 2}, {0}}, {0, 1}, RelPosOutside},
      {{{0, 2}, {0}}, {0, 3}, RelPosInside},
      {{{0, 2}, {0}}, {0, -1}, RelPosInside},
  };
  TessEpsCntrl const tols;
  for (auto const& c : cases)
    for (int operand : {0, 1})
      for (int side : {0, 1}) {
        SCOPED_TRACE(testing::Message() << "case " << &c - cases << " operand " << operand << " side " << side);
        XSec xsec;
        for (int i : {0, 1}) xsec.set(1 - operand, i, c.wedge[i]);
        xsec.set(operand, side, c.tested);
        RelPosAroundEdge relPos;
        EXPECT_EQ(getRelPosAroundEdge(&xsec, operand, side, &tols, &relPos), ERR_SUCCESS);
        EXPECT_EQ(relPos, c.expected);
      }
}

TEST(EdgeXSecTest, SheetsHoldNothing) {
  TessEpsCntrl const tols;
  XSec xsec;
  xsec.set(0, 1, {0});
  XYZ const vec;
  ASSERT_EQ(setEdgeXSecElmtByReflection(0, 0, &vec, &vec, &xsec), ERR_SUCCESS);
  EXPECT_TRUE(xsec.m_setByReflection[0][0] && xsec.m_faces[0][0] == xsec.m_faces[0][1]);
  RelPosAroundEdge relPos;
  // A sheet has no thickness to be inside of, and even a face that runs along it, at 0 degrees,
  // counts as outside and not as lying on a side.
  for (double degrees : {0, 90}) {
    xsec.set(1, 0, {degrees});
    EXPECT_EQ(getRelPosAroundEdge(&xsec, 1, 0, &tols, &relPos), ERR_SUCCESS);
    EXPECT_EQ(relPos, RelPosOutside);
  }

  DbgReportCapture const reports;
  // The same call succeeded while side 0 was still empty.
  EXPECT_EQ(setEdgeXSecElmtByReflection(0, 0, &vec, &vec, &xsec), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(reports.count("Invalid input for setEdgeXSecElmtByReflection."), 1);
  double difference;
  // The loop has left the second operand at 90 degrees, while the sheet is at 0; curvatures can be
  // compared only along a common direction.
  EXPECT_EQ(compareCurvatures(&xsec, 0, 0, 1, 0, false, &tols, nullptr, nullptr, &difference), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(reports.count("Non-tangent faces."), 1);
  // Not of unit length. The refused vectors must leave the old ones in place.
  EXPECT_EQ(xsec.setPlaneVecs({2, 0, 0}, {0, 1, 0}), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(xsec.m_planeVec1, XYZ(1, 0, 0));
}

}
