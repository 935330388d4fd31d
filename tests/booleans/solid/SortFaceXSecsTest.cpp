/*
 * Tests how the sections of faces around an intersection edge are sorted and classified. The first
 * test sorts hand-made sections by direction, curvature and sense; the second derives a section
 * from a real cylinder face; the third takes an order as given and looks for the places where the
 * result of a boolean begins or ends. makeXSecs fills the sections for the first and third tests,
 * which therefore need no intersected solids.
 */
#include "booleans/solid/SortFaceXSecs.h"

#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "booleans/solid/BooleanController.h"
#include "topology/SampleSolids.h"

namespace {

// One section in short form: its direction in the sorting plane, its curvature there, the operand
// it belongs to, and whether going round enters that operand.
struct XSec {
  double degrees, curvature;
  int operand;
  bool isEntrance;
};

Arr<FaceXSecForCyclicSort> makeXSecs(Geometry const& geom, BooleanType opType, std::vector<XSec> const& given) {
  Arr<FaceXSecForCyclicSort> xsecs;
  for (XSec const& xsec : given) {
    FaceXSecForCyclicSort& made = xsecs.extend();
    // Each section gets a face of its own, so a box serves for up to six of them.
    made.m_pFace = getFace(geom, xsecs.size() - 1);
    made.m_dir = UV(std::cos(xsec.degrees * PI / 180), std::sin(xsec.degrees * PI / 180));
    made.m_geomIdx = xsec.operand;
    made.m_isEntrance = xsec.isEntrance;
    made.m_opType = opType;
    made.m_angleTol = TENTH_DEGREE;
    made.m_curvature = xsec.curvature;
    made.m_curvatureSet = made.m_valid = true;
  }
  return xsecs;
}

// Directions within 0.1 degree count as equal, also across the half turn: -179.97 and 179.97 are
// 0.06 apart, so curvature 1 goes before 2. Curvatures 0 and 0.001 count as equal too, and then
// the sense decides: a union puts the entrance first, an intersection the exit. Equal sections of
// one operand with the same sense are ambiguous.
TEST(SortFaceXSecsTest, ByAngleThenCurvatureThenSense) {
  Owner<Geometry> const box = makeBox();
  struct {
    char const* what;
    BooleanType opType;
    std::vector<XSec> xsecs;
    std::vector<int> order;
    bool isAmbiguous, areCoincident;
  } const cases[] = {
      {"two stay", BtUnion, {{90, 0, 0, true}, {0, 0, 0, false}}, {0, 1}, false, false},
      {"run across the half turn",
       BtUnion,
       {{-179.97, 1, 0, true}, {179.97, 2, 1, true}, {90, 0, 0, false}, {0, 0, 1, false}},
       {3, 2, 0, 1},
       false,
       false},
      {"union closes", BtUnion, {{0, 0, 1, false}, {0, 0.001, 0, true}, {90, 0, 0, false}}, {1, 0, 2}, false, true},
      {"intersection leaves no sliver",
       BtIntersect,
       {{0, 0, 0, true}, {0, 0, 1, false}, {90, 0, 0, false}},
       {1, 0, 2},
       false,
       true},
      {"tags decide", BtUnion, {{90, 0, 0, true}, {0, 0, 0, true}, {0, 0, 0, true}}, {1, 2, 0}, true, true},
  };
  for (auto const& c : cases) {
    SCOPED_TRACE(c.what);
    DbgReportCapture const reports;
    Arr<FaceXSecForCyclicSort> xsecs = makeXSecs(*box, c.opType, c.xsecs);
    Arr<int> order;
    bool isAmbiguous, areCoincident;
    ASSERT_EQ(sortFaceXSecs(xsecs, Plane(), &order, &isAmbiguous, &areCoincident), ERR_SUCCESS);
    EXPECT_EQ(std::vector<int>(order.begin(), order.end()), c.order);
    EXPECT_EQ(isAmbiguous, c.isAmbiguous);
    EXPECT_EQ(areCoincident, c.areCoincident);
    // The bool serves as a count: one report if ambiguous, otherwise none.
    EXPECT_EQ(reports.count("One of the two solids has faces that coincide to 2nd order"), c.isAmbiguous);
  }
}

// Around a cylinder's side, seen from its axis and from outside.
TEST(SortFaceXSecsTest, FacesThatBendAwayGoLater) {
  Owner<Geometry> const cylinder = makeCylinder();
  Face* const face = getFace(*cylinder, 0);
  XYZ pnt, normal;
  UV const uv(1, 0.5);
  face->evaluate(uv, pnt, nullptr, nullptr, normal);
  XYZ tangent;
  // Runs round the cylinder, square to its axis, so the section is a circle and its curvature is 1
  // / radius. The sign is positive where the circle bends towards greater angles.
  vecCross(XYZ(0, 0, 1), normal, tangent);
  for (double side : {1.0, -1.0}) {  // the axis lies towards greater angles, or towards smaller ones
    FaceXSecForCyclicSort xsec;
    ASSERT_EQ(xsec.init(face, 0, /*isOtherSide=*/false, uv, normal, tangent, normal * -side, UV(1, 0), BtUnion),
              ERR_SUCCESS);
    EXPECT_EQ(xsec.m_isEntrance, side > 0);
    double curvature;
    ASSERT_EQ(xsec.evalGeodesicCurvature(&curvature), ERR_SUCCESS);
    EXPECT_NEAR(curvature, side, 1e-9);
  }
}

// In the order around the edge: E enters, X leaves the operand.
TEST(SortFaceXSecsTest, TheResultEndsAtTransitions) {
  // Transitions are indices into the order, an exit before its entrance. In "E0 E1 X0 X1" the
  // union lasts from 0 to 3 and the intersection from 1 to 2, giving {3, 0} and {2, 1}. Where the
  // operands don't overlap, as in "E0 X0 E1 X1", the intersection has none. A difference expects
  // the same as an intersection, as the faces of its second operand are flipped beforehand.
  Owner<Geometry> const first = makeBox(), second = makeBox();
  BooleanController controller(first.get(), second.get(), BtIntersect, false, false, BooleanOptionsAbsorb(),
                               /*shrinkBoxTest=*/true);
  struct {
    char const* order;
    std::vector<int> inUnion, inIntersection;
  } const cases[] = {
      {"E0 E1 X0 X1", {3, 0}, {2, 1}}, {"E0 X0 E1 X1", {1, 2, 3, 0}, {}},           {"X1 E0 X0 E1", {0, 1, 2, 3}, {}},
      {"E0 E1 X1 X0", {3, 0}, {2, 1}}, {"E0 E1 X0 X1 E1 X1", {3, 4, 5, 0}, {2, 1}},
  };
  for (auto const& c : cases)
    for (BooleanType opType : {BtUnion, BtDifference, BtIntersect}) {
      SCOPED_TRACE(c.order);
      std::vector<XSec> given;
      for (char const* at = c.order;; at += 3) {
        given.push_back({0, 0, at[1] - '0', at[0] == 'E'});
        // Tested before the step of three, which would otherwise jump past the terminator.
        if (!at[2]) break;
      }
      controller.m_opType = opType;
      Arr<FaceXSecForCyclicSort> xsecs = makeXSecs(*first, opType, given);
      Arr<int> order, transitions;
      // The sections are given in sorted order already, so the order is 0, 1, 2 and so on.
      for (int i = 0; i < xsecs.size(); ++i) order.append(i);
      ASSERT_EQ(controller.classifyCyclicallySortedFaceXSecs(xsecs, order, &transitions), ERR_SUCCESS);
      EXPECT_EQ(std::vector<int>(transitions.begin(), transitions.end()),
                opType == BtUnion ? c.inUnion : c.inIntersection);
    }
}

}
