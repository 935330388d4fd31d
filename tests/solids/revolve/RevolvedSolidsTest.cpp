// Solids of revolution from all their makers.
#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "basalt/diagnostics/DebugMode.h"
#include "basalt/diagnostics/Reports.h"
#include "history/HistTypes.h"
#include "history/LocalGeomGenerator.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "solids/revolve/CreateRevolvedSolid.h"
#include "solids/revolve/CreateRevolvedSolidOrShell.h"
#include "solids/revolve/CreateRevolvedSolid_V0.h"
#include "topology/SampleRevolutions.h"
#include "topology/SampleSolids.h"
#include "topology/geometry/FaceIter.h"
#include "topology/validation/GeomValidationInfo.h"
#include "topology/validation/GeomValidationOptions.h"

namespace {

XYZ const X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1), O;
constexpr int FACE_KEY = 7, EDGE_KEY = 8;

enum Maker { SOLID, SOLID_OR_SHELL, FIRST_VERSION };

// One geometry with its history, and the caps of the last solid.
struct Revolution {
  LocalGeomGenerator generator;
  Geometry geom{TessEpsCntrl()};
  Face *startCap = nullptr, *endCap = nullptr;

  Revolution() { geom.setCurGeomGenerator(&generator); }

  Err make(Maker maker, OwnerArr<CurveLoop> const& loops, double start, double end, int faceKey = FACE_KEY,
           int edgeKey = EDGE_KEY) {
    switch (maker) {
      case SOLID:
        return createRevolvedSolid(O, X, Y, Z, loops, start, end, &geom, faceKey, edgeKey, false, false, ElementId(),
                                   ElementId(), &startCap, &endCap, nullptr, ExtrusionOfCurve);
      case SOLID_OR_SHELL:
        return createRevolvedSolidOrShell(O, X, Y, Z, loops, start, end, &geom, faceKey, edgeKey, false, false,
                                          ElementId(), ElementId(), &startCap, &endCap, nullptr);
      case FIRST_VERSION:
        break;
    }
    return createRevolvedSolid_V0(O, X, Y, Z, loops, start, end, &geom, faceKey, edgeKey, false, false, ElementId());
  }

  double getArea() const {
    double area = 0;
    for (ConstActiveFaceIter face(&geom); !face.isDone(); face.increment()) area += face.data()->computeArea(true);
    return area;
  }
};

OwnerArr<CurveLoop> asList(Owner<CurveLoop> loop) {
  OwnerArr<CurveLoop> loops;
  loops.append(std::move(loop));
  return loops;
}

void expectSolid(Geometry const& geom, double volume, double tol = 1e-4) {
  GeomValidationInfo info;
  AString message;
  EXPECT_TRUE(geom.validate(GeomValidationType(1), &info));
  (void)info.getErrorMessage(message);
  double found = 0;
  EXPECT_EQ(geom.computeVolume(&found, /*allowOpen=*/false), ERR_SUCCESS);
  EXPECT_NEAR(found, volume, tol * volume) << info.getGeomValidationInfoType();
}

TEST(RevolvedSolidsTest, Rectangles) {
  std::vector<UV> const beside = {{1, 0}, {2, 0}, {2, 1}, {1, 1}}, onAxis = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};
  struct {
    char const* name;
    Maker maker;
    std::vector<UV> corners;
    double start, end;
    int numFaces, numEdges;
    double volume, area;
  } const cases[] = {
      {"quarter", SOLID, beside, 0, HALF_PI, 6, 12, 0.75 * PI, 2 + 3 * PI},
      {"quarter back", SOLID, beside, 0, -HALF_PI, 6, 12, 0.75 * PI, 2 + 3 * PI},
      {"quarter further on", SOLID, beside, 3, 3 + HALF_PI, 6, 12, 0.75 * PI, 2 + 3 * PI},
      {"quarter, by curves", SOLID_OR_SHELL, beside, 0, HALF_PI, 6, 12, 0.75 * PI, 2 + 3 * PI},
      {"quarter back, by curves", SOLID_OR_SHELL, beside, 0, -HALF_PI, 6, 12, 0.75 * PI, 2 + 3 * PI},
      {"first version", FIRST_VERSION, beside, 0, HALF_PI, 6, 12, 0.75 * PI, 2 + 3 * PI},
      {"first version back", FIRST_VERSION, beside, 0, -HALF_PI, 6, 12, 0.75 * PI, 2 + 3 * PI},
      {"on the axis", SOLID, onAxis, 0, HALF_PI, 5, 9, 0.25 * PI, 2 + PI},
      {"on the axis back", SOLID, onAxis, 0, -HALF_PI, 5, 9, 0.25 * PI, 2 + PI},
      {"on the axis, by curves", SOLID_OR_SHELL, onAxis, 0, HALF_PI, 5, 9, 0.25 * PI, 2 + PI},
      {"on the axis back, by curves", SOLID_OR_SHELL, onAxis, 0, -HALF_PI, 5, 9, 0.25 * PI, 2 + PI},
      {"full turn", SOLID, beside, 0, TWO_PI, 8, 16, 3 * PI, 12 * PI},
      {"full turn, by curves", SOLID_OR_SHELL, beside, 1, 1 - TWO_PI, 8, 16, 3 * PI, 12 * PI},
      {"full turn on the axis", SOLID, onAxis, 0, TWO_PI, 6, 10, PI, 4 * PI},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    DbgReportCapture const reports;
    Revolution made;
    ASSERT_EQ(made.make(test.maker, asList(makeProfile(test.corners)), test.start, test.end), ERR_SUCCESS);
    EXPECT_EQ(made.geom.getNumActiveFaces(), test.numFaces);
    EXPECT_EQ(made.geom.allEdgeCount(), test.numEdges);
    expectSolid(made.geom, test.volume);
    EXPECT_NEAR(made.getArea(), test.area, 1e-4 * test.area);
    for (DbgReport const& report : reports.get()) ADD_FAILURE() << report.source << ": " << report.message;
  }
}

}
