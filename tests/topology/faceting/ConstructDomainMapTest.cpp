/*
 * Checks which type of DomainMap constructDomainMap picks for a surface, its envelope and a
 * faceting algorithm. A table names the surfaces, makeKind builds them, and three calls for each
 * row ask for the trapezoid, the refined and the convex map. Failing calls must leave the caller's
 * map empty.
 */
#include "topology/faceting/ConstructDomainMap.h"

#include <gtest/gtest.h>

#include "Triangulation/faces/DomainMap.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/FacetCntrl.h"
#include "surfaces/SurfaceKinds.h"
#include "topology/faceting/FacetingAlgorithm.h"

namespace {

// The radius falls from 2 to 1 over a height of 1, so the rulings meet at height 2. A range of v
// up to 2.5 thus runs past the apex, while one up to 1 stays clear of it.
Owner<Surface> makeRuledCone() {
  double const range[2] = {0, 1};
  GArc const large(XYZ(0, 0, 0), 2, XYZ(1, 0, 0), XYZ(0, 1, 0), range);
  GArc const small(XYZ(0, 0, 1), 1, XYZ(1, 0, 0), XYZ(0, 1, 0), range);
  return Owner<Surface>(new RuledSurf(&large, nullptr, &small, nullptr));
}

// Three times as wide at its end as at its start.
Owner<Surface> makeHermiteFan() {
  // Row j is 2 * (1 + j) wide: 2, 4 and 6.
  Arr<XYZ> pnts;
  for (int j = 0; j < 3; ++j)
    for (int i = 0; i < 3; ++i) pnts.append(XYZ(i * (1 + j), j, 0));
  return Owner<Surface>(HermiteSurf::create(3, 3, pnts).release());
}

// The two shapes made here are tried before the shared list. An unknown name gives null, which
// ends the test that asked for it.
Owner<Surface> makeKind(std::string const& name) {
  if (name == "RuledCone") return makeRuledCone();
  if (name == "HermiteFan") return makeHermiteFan();
  for (SurfaceKind const& kind : getSurfaceKinds())
    if (kind.name == name) return kind.make();
  return nullptr;
}

// Lines of constant v that shrink, be it to a point, call for a quadratic map, unless it must be convex.
TEST(ConstructDomainMapTest, SurfacesGetTheMapThatSuitsThem) {
  DomainMapType const identity = DOMAIN_MAP_IDENTITY, scale = DOMAIN_MAP_SCALE, quadratic = DOMAIN_MAP_QUADRATIC;
  // A cone from v = 0.5 gets a scale map; from v = 0 it includes the apex and gets a quadratic
  // one, until convexity is asked for and it falls back to scale.
  struct {
    char const* kind;
    double lowV, highV;
    DomainMapType type, convexType;
  } const cases[] = {
      {"Plane", 0, 1, identity, identity},
      {"Cylinder", 0, 1, scale, scale},
      {"Cone", 0.5, 3, scale, scale},
      {"Cone", 0, 3, quadratic, scale},
      {"Sphere", -1, 1, scale, scale},
      {"Sphere", 0, HALF_PI, quadratic, scale},
      {"RevolvedLine", 0, 1, scale, scale},
      {"Torus", -1, 1, quadratic, quadratic},
      {"RuledCone", 0, 1, scale, scale},
      {"RuledCone", 0, 2.5, quadratic, scale},
      {"RuledCurvePoint", 0, 0.8, scale, scale},
      {"RuledCurvePoint", 0, 1, quadratic, scale},
      {"RuledSkewLines", 0, 1, scale, scale},
      {"ExtrudedSpline", 0, 1, scale, quadratic},
      {"Hermite", 0.5, 3.5, scale, scale},
      {"HermiteFan", 0, 2, quadratic, quadratic},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(testing::Message() << test.kind << " to " << test.highV);
    Owner<Surface> const surface = makeKind(test.kind);
    ASSERT_TRUE(surface);
    surface->setEnvelope(Envelope(UV(0, test.lowV), UV(1, test.highV)));
    // Made anew for each row, so that the convex flag set further down doesn't reach the next one.
    FacetCntrl cntrl;
    Owner<DomainMap> map;
    ASSERT_EQ(constructDomainMap(cntrl, FA_TRAPEZOIDS, surface.get(), &map), ERR_SUCCESS);
    // Trapezoids work with the identity map whatever the surface.
    EXPECT_EQ(map->getDomainMapType(), identity);
    ASSERT_EQ(constructDomainMap(cntrl, FA_REFINED_DELAUNAY, surface.get(), &map), ERR_SUCCESS);
    EXPECT_EQ(map->getDomainMapType(), test.type);
    cntrl.m_convexMap = true;
    ASSERT_EQ(constructDomainMap(cntrl, FA_DELAUNAY, surface.get(), &map), ERR_SUCCESS);
    EXPECT_TRUE(map->isConvex());
    EXPECT_EQ(map->getDomainMapType(), test.convexType);
  }
}

TEST(ConstructDomainMapTest, FailuresLeaveNoMap) {
  DbgReportCapture const reports;
  // Starts with a map in place, to show that a failing call removes it.
  Owner<DomainMap> map(new ScaleMap);
  EXPECT_EQ(constructDomainMap(FacetCntrl(), FA_DELAUNAY, nullptr, &map), ERR_BAD_ARGUMENTS);
  EXPECT_FALSE(map);
  Plane const plane;
  EXPECT_EQ(constructDomainMap(FacetCntrl(), 3, &plane, &map), ERR_FAILURE);
  EXPECT_FALSE(map);
  EXPECT_EQ(reports.count("Cannot create new DomainMap"), 1);
}

}
