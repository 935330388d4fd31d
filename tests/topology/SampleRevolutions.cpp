/*
 * Builds solids of revolution by drawing a closed profile in the plane y = 0, with u as x and v as
 * z, and turning it about the z axis. The ready-made shapes differ only in their profiles and
 * share one function for the turn. That function takes over the profile and lends the geometry a
 * generator for the length of the call.
 */
#include "topology/SampleRevolutions.h"

#include <gtest/gtest.h>

#include "history/HistTypes.h"
#include "history/LocalGeomGenerator.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "solids/revolve/CreateRevolvedSolid.h"
#include "topology/SampleProfiles.h"

static XYZ const X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1), O;

Owner<CurveLoop> makeProfile(std::vector<UV> const& corners, int firstId) {
  std::vector<XYZ> inSpace;
  for (UV const& corner : corners) inSpace.emplace_back(corner.u, 0, corner.v);
  return makePolygonLoop(inSpace, firstId);
}

GArc makeProfileArc(UV const& centre, double radius, double start, double end, int id) {
  double const range[2] = {start, end};
  return GArc(XYZ(centre.u, 0, centre.v), radius, X, Z, range, id);
}

Owner<CurveLoop> makeRoundProfile(UV const& centre, double radius, int firstId) {
  Owner<CurveLoop> loop(new CurveLoop(/*open=*/false));
  for (int half : {0, 1}) {
    GArc const arc = makeProfileArc(centre, radius, half * PI, (half + 1) * PI, firstId + half);
    loop->appendCopy(&arc);
  }
  return loop;
}

Owner<Geometry> makeRevolvedSolid(Owner<CurveLoop> profile, double startAngle, double endAngle) {
  OwnerArr<CurveLoop> loops;
  loops.append(std::move(profile));
  LocalGeomGenerator generator;
  Owner<Geometry> geom(new Geometry(TessEpsCntrl()));
  geom->setCurGeomGenerator(&generator);
  // A failure is only recorded and the geometry still returned, as a fatal assertion can't be used
  // in a function that returns a value.
  EXPECT_EQ(createRevolvedSolid(O, X, Y, Z, loops, startAngle, endAngle, geom.get(), /*auxFaceKey=*/1, /*edgeKey=*/1,
                                /*startCapWithoutKey=*/false, /*endCapWithoutKey=*/false, ElementId(), ElementId(),
                                /*startCap=*/nullptr, /*endCap=*/nullptr, /*options=*/nullptr, ExtrusionOfCurve),
            ERR_SUCCESS);
  // The generator dies with this function, so the geometry must let go of the pointer first.
  geom->setCurGeomGenerator(nullptr);
  return geom;
}

Owner<Geometry> makeSphere(double radius) {
  Owner<CurveLoop> profile(new CurveLoop(/*open=*/false));
  // From the lower pole through (radius, 0, 0) to the upper one. The line then closes the profile
  // along the axis.
  GArc const arc = makeProfileArc({0, 0}, radius, -HALF_PI, HALF_PI, 11);
  profile->appendCopy(&arc);
  profile->append(new GLine(XYZ(0, 0, radius), XYZ(0, 0, -radius), 12));
  return makeRevolvedSolid(std::move(profile), 0, TWO_PI);
}

Owner<Geometry> makeCone(double radius, double height) {
  return makeRevolvedSolid(makeProfile({{0, 0}, {radius, 0}, {0, height}}), 0, TWO_PI);
}

Owner<Geometry> makeTorus(double radius, double tubeRadius) {
  return makeRevolvedSolid(makeRoundProfile({radius, 0}, tubeRadius), 0, TWO_PI);
}
