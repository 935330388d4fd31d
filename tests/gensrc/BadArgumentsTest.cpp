// Functions of the public layer refuse arguments that make no sense, or answer: none ends the process.
#include <gtest/gtest.h>

#include <climits>
#include <cmath>

#include "MakeArr.h"
#include "Triangulation/quads/FacetingUtils.h"
#include "Triangulation/quads/TriOrQuadFacet.h"
#include "Triangulation/quads/TriangulationInterface.h"
#include "basalt/diagnostics/Exceptions.h"
#include "builders/brep/BRepBuilder.h"
#include "builders/brep/BRepBuilderEdgeGeometry.h"
#include "builders/brep/BRepBuilderSurfaceGeometry.h"
#include "builders/tessellated/TessellatedShapeBuilder.h"
#include "builders/wireframe/ValidatedShape.h"
#include "builders/wireframe/WireframeBuilder.h"
#include "curves/distance/ClosestPointsPairBetweenTwoCurves.h"
#include "curves/loops/CurveLoop.h"
#include "curves/loops/CurveLoopUtilities.h"
#include "intersection/faceSurface/FaceAPIUtils.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/draw/BoundedSpace.h"
#include "pictor/nodes/GPoint.h"
#include "pictor/nodes/GPolyMesh.h"
#include "solids/SolidUtils.h"
#include "solids/analysis/ExtrusionAnalyzer.h"
#include "solids/analysis/PointCloudFilters.h"
#include "solids/analysis/PolymeshTopology.h"
#include "solids/analysis/SolidCurveIntersection.h"
#include "solids/tessellation/SolidOrShellTessellationControls.h"
#include "solids/tessellation/TriangulatedSolidOrShell.h"
#include "surfaces/analytic/ConeSurf.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/hermite/HermiteSurf.h"
#include "surfaces/nurbs/NurbsSurfaceData.h"
#include "surfaces/parameters/SurfParamSpaceCurve.h"
#include "surfaces/revolved/SurfRev.h"
#include "surfaces/ruled/RuledSurf.h"
#include "topology/SampleSolids.h"
#include "topology/validation/GeometryValidation.h"

namespace {

// Runs calls of the public layer once with good arguments and then again with one argument spoiled
// at a time, to show that a call either throws ApplicationException or returns. An Arguments
// object stands between the call and its values: each value passes through it, is counted, and is
// replaced when its number comes up. CALLS lists named functions that fetch their values this way.
// The test first runs an entry unspoiled to learn how many values it takes, then repeats it for
// each of these and each row of BAD. Values written without the Arguments object are fixed and
// never spoiled.
constexpr double AXES[3][3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
constexpr double ORIGIN[3] = {0, 0, 0};

// One row serves arguments of several kinds: number replaces a double, integer replaces an int or
// a geometry id. Pointers use neither and become null whatever the row.
struct Bad {
  double number;
  int integer;
};
// A row can coincide with the good value, as 0 does for a(0.); that run then just repeats the good
// call. The rows add zero, NaN, both infinities, the ends of the int range and finite values far
// out of scale.
constexpr Bad BAD[] = {{0, 0}, {NAN, -1}, {INFINITY, INT_MAX}, {-INFINITY, INT_MIN}, {1e300, INT_MAX - 1}, {1e9, 1000}};

// Hands a call its good arguments, but for one that is bad.
class Arguments {
 public:
  // badOne counts from 0 in the order in which the values are fetched. With -1 no value is
  // spoiled, and the object only counts.
  Arguments(int badOne, Bad bad) : m_badOne(badOne), m_bad(bad) {}

  // The argument's static type picks the overload, so a(1) takes the integer of the row and a(1.)
  // the number. Writing one for the other in an entry changes which bad values are tried.
  double operator()(double good) { return isBad() ? m_bad.number : good; }
  int operator()(int good) { return isBad() ? m_bad.integer : good; }
  // Builder ids need their own overload, so that a spoiled id is made from the integer of the row
  // and names something the builder did not hand out for this purpose.
  BRepBuilderGeometryId operator()(BRepBuilderGeometryId good) {
    return isBad() ? BRepBuilderGeometryId(m_bad.integer) : good;
  }
  template <class T>
  T* operator()(T* good) {
    // Arrays such as AXES[0] decay to pointers and land here too. Since the row plays no part, a
    // pointer is null in six runs, one for each row.
    return isBad() ? nullptr : good;
  }
  // Counts as three arguments, so one run spoils a single coordinate. The braces guarantee
  // evaluation from left to right: x, then y, then z.
  XYZ operator()(double x, double y, double z) { return {(*this)(x), (*this)(y), (*this)(z)}; }
  Frame frame() {
    // Takes twelve numbers in all, three for the origin and three for each axis. One spoiled
    // number can leave an axis without unit length or no longer perpendicular to the others; for
    // instance 0 in place of the 1 of x makes x the zero vector.
    XYZ const origin = (*this)(0., 0., 0.), x = (*this)(1., 0., 0.), y = (*this)(0., 1., 0.);
    return Frame(origin, x, y, (*this)(0., 0., 1.));
  }
  Trf transform() {
    Trf trf;
    // Only the diagonal and the first translation component pass through the count, which makes
    // four arguments. A 0 on the diagonal flattens the transform in that direction.
    for (int i = 0; i < 3; ++i) trf.m[i][i] = (*this)(1.);
    trf.t[0] = (*this)(0.);
    return trf;
  }
  int getCount() const { return m_count; }

 private:
  // Every fetch must come through here exactly once, because the comparison uses the count before
  // it is raised. Skipping the increment for some type would shift all later numbers.
  bool isBad() { return m_count++ == m_badOne; }

  int m_badOne;
  Bad m_bad;
  int m_count = 0;
};

Owner<CurveLoop> makeSquare(Arguments& a) {
  // Only the first corner can be spoiled. Because the corners are stored first and the edges read
  // them from the array, the first and the last edge get the same spoiled corner and the loop
  // still closes.
  XYZ const corners[] = {a(0., 0., 0.), {1, 0, 0}, {1, 1, 0}, {0, 1, 0}};
  Owner<CurveLoop> loop(new CurveLoop(false));
  // The remainder leads the last edge back to the start: for i = 3 it runs from corner 3 to corner
  // 0.
  for (int i = 0; i < 4; ++i) loop->append(new GLine(corners[i], corners[(i + 1) % 4]));
  return loop;
}

Owner<Plane> makeGround() { return Plane::createByNormalAndOrigin({0, 0, 1}, {}); }

// Some functions refuse by a null result.
template <class T>
T& require(Owner<T> const& result) {
  // Turns a null result into an exception, so that the test has one kind of refusal to handle. In
  // the good run the same throw trips ASSERT_NO_THROW, so null passes only when an argument was
  // spoiled. The reference returned is valid only as long as the owner passed in, which for a
  // temporary is the end of the calling expression.
  if (!result) throw InvalidOperationException(FunctionId("", 0, ""), "no result");
  return *result;
}

// Creating the surface is only half of the check: a surface that was accepted in spite of a
// spoiled argument must also stand being projected onto. When creation refuses, the arguments
// below are not fetched in that run, but the good run has counted them.
void projectOnto(Owner<Surface> const& result, Arguments& a) {
  Surface const& surface = require(result);
  UV uv;
  double dist, uvOfPnt[2];
  surface.projectForAPI(a(1., 0.5, 0.5), a(&uv), a(&dist));
  // The guess is spoiled apart from the point, so a projection may start from a NaN or far-off
  // parameter.
  surface.projectGuessedForAPI(a(1., 0.5, 0.5), {a(0.1), a(0.1)}, a(&uv), a(&dist));
  (void)surface.projectPntToSurf(a(AXES[2]), uvOfPnt, a(&dist));
}

// Walks the builder through its whole order of calls: face, loop, edges with their co-edges, then
// finishing the loop, the face and the whole. The good run fetches 23 values, so the six rows give
// 138 spoiled runs. A step that does not throw on a bad id leaves the builder to the steps after
// it, which must cope with what it holds by then.
void buildSheet(Arguments& a) {
  using Id = BRepBuilderGeometryId;
  BRepBuilder builder(static_cast<BRepType::Enum>(a(static_cast<int>(BRepType::OpenShell))));
  Id const face = builder.addFace(*BRepBuilderSurfaceGeometry::create(*Plane::create(Frame())), false);
  Id const loop = builder.addLoop(a(face));
  XYZ const corners[] = {a(0., 0., 0.), {1, 0, 0}, {1, 1, 0}, {0, 1, 0}};
  for (int i = 0; i < 4; ++i) {
    Id const edge = builder.addEdge(*BRepBuilderEdgeGeometry::create(corners[i], corners[(i + 1) % 4]));
    // Edges 0 and 2 are added without a parameter curve, edges 1 and 3 with one, so one sheet
    // exercises both forms of addCoEdge.
    if (i % 2 == 0) {
      builder.addCoEdge(a(loop), a(edge), false);
      continue;
    }
    // The x and y of the corners double as the parameters on the plane, with 0 as third
    // coordinate. For i = 1 the line runs from (1, 0) to (1, 1).
    GLine const inParameters(a(corners[i].x, corners[i].y, 0.), corners[(i + 1) % 4]);
    // The curve made here is a temporary that require only refers to; it lives until addCoEdge
    // returns, so the call has to stay one expression.
    builder.addCoEdge(a(loop), a(edge), false, require(SurfParamSpaceCurve::createFrom3DCurve(inParameters)));
  }
  builder.finishLoop(a(loop));
  builder.setFaceMaterialId(a(face), ElementId(a(7)));
  builder.finishFace(a(face));
  builder.finish();
  builder.getResult();
}

void buildTetrahedron(Arguments& a) {
  // The spoiled corner is shared by three of the four faces. They all read it from this array, so
  // the faces still meet there even when it is moved.
  XYZ const corners[] = {a(0., 0., 0.), {1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
  TessellatedShapeBuilder builder;
  builder.setTarget(static_cast<TessellatedShapeBuilderTarget::Enum>(a(1)));
  builder.setFallback(static_cast<TessellatedShapeBuilderFallback::Enum>(a(2)));
  builder.openConnectedFaceSet(true);
  // The corner orders make each edge run once in either direction, such as 0 to 2 in the first
  // face and 2 to 0 in the last, so the set is closed and its faces point outwards.
  for (auto const& [i, j, k] : {std::array{0, 2, 1}, {0, 1, 3}, {1, 2, 3}, {2, 0, 3}}) {
    Arr<XYZ> loop;
    for (int corner : {i, j, k}) loop.append(corners[corner]);
    TessellatedFace face(loop, ElementId(-1));
    builder.addFace(face);
  }
  builder.closeConnectedFaceSet();
  builder.build();
  Owner<TessellatedShapeBuilderResult> const result = builder.getBuildResult();
  // The set index is spoiled only after a build that got this far, so it tests the result object
  // and not the builder.
  result->getIssuesForFaceSet(a(0));
  result->getGeometricalObjects();
}

struct Call {
  // Also becomes the last part of the test's name, so it must be unique in the table and hold only
  // letters, digits and underscores, as GoogleTest demands.
  char const* name;
  // A plain function pointer, so the lambdas in the table cannot capture anything: all they use
  // comes from the Arguments object or is made inside.
  void (*run)(Arguments& a);
};
// GoogleTest finds this by the type of its argument and uses it when it prints the parameter.
void PrintTo(Call const& call, std::ostream* out) { *out << call.name; }

Call const CALLS[] = {
    {"Plane", [](Arguments& a) { projectOnto(Plane::create(a.frame()), a); }},
    {"PlaneByNormal", [](Arguments& a) { Plane::createByNormalAndOrigin(a(0., 0., 1.), a(0., 0., 0.)); }},
    {"PlaneByBasis", [](Arguments& a) { Plane::createByOriginAndBasis(a(0., 0., 0.), a(1., 0., 0.), a(0., 1., 0.)); }},
    {"PlaneByPoints", [](Arguments& a) { Plane::createByThreePoints(a(0., 0., 0.), a(1., 0., 0.), a(0., 1., 0.)); }},
    {"CylSurf", [](Arguments& a) { projectOnto(CylSurf::create(a.frame(), a(1.)), a); }},
    {"CylSurfByAxes", [](Arguments& a) { CylSurf(a(1., 0., 0.), a(0., 1., 0.), a(0., 0., 1.), a(0., 0., 0.), a(1.)); }},
    {"ConeSurf", [](Arguments& a) { projectOnto(ConeSurf::create(a.frame(), a(0.5)), a); }},
    {"ConeSurfByAxes",
     [](Arguments& a) { ConeSurf(a(1., 0., 0.), a(0., 1., 0.), a(0., 0., 1.), a(0., 0., 0.), a(0.5)); }},
    {"SurfRev",
     [](Arguments& a) {
       // The good profile lies in the plane y = 0 with x from 1 to 2, clear of the z axis. A
       // spoiled y takes an end out of that plane, and an x of 0 puts the start on the axis.
       GLine const profile(a(1., 0., 0.), a(2., 0., 1.));
       projectOnto(SurfRev::create(a.frame(), a(&profile), a(0.), a(1.)), a);
     }},
    {"SurfRevAboutAxis",
     [](Arguments& a) {
       double const range[] = {a(0.), a(1.)};
       // With its centre 3 away from the axis and a radius of 1, the good arc stays at least 2
       // away from it.
       GArc const profile(a(3., 0., 0.), a(1.), a(1., 0., 0.), a(0., 0., 1.), range);
       projectOnto(SurfRev::create(a(0., 0., 0.), a(0., 0., 1.), a(&profile)), a);
     }},
    {"SurfRevProfile",
     [](Arguments& a) {
       GLine const profile(a(1., 0., 0.), a(2., 0., 1.));
       SurfRev::isValidProfileCurve(a.frame(), a(&profile));
       SurfRev::isValidProfileCurve(a(0., 0., 0.), a(0., 0., 1.), a(&profile));
     }},
    {"SurfRevOfFullTurn",
     [](Arguments& a) {
       GLine const profile(a(1., 0., 0.), a(2., 0., 1.));
       // The results are dropped without require, so for these overloads a null counts as an
       // answer, even in the good run.
       SurfRev::create(a.frame(), a(&profile));
       SurfRev::create(a(0., 0., 0.), a(0., 0., 1.), a(&profile), a(0.), a(1.));
     }},
    {"RuledSurf",
     [](Arguments& a) {
       GLine const first(a(0., 0., 0.), a(1., 0., 0.)), second(a(0., 1., 0.), a(1., 1., 1.));
       projectOnto(RuledSurf::create(a(&first), a(&second)), a);
     }},
    {"RuledSurfToPoint",
     [](Arguments& a) {
       // Fixed on purpose of the count: in this entry only the pointer to the curve, the point and
       // the projection arguments can be spoiled.
       GLine const first(XYZ(0, 0, 0), XYZ(1, 0, 0));
       projectOnto(RuledSurf::create(a(&first), a(0., 1., 0.)), a);
     }},
    {"PlaneOfPointers", [](Arguments& a) { Plane(a(AXES[0]), a(AXES[1]), a(AXES[2]), a(ORIGIN)); }},
    {"PlaneOfTwoPointers", [](Arguments& a) { Plane(a(AXES[2]), a(ORIGIN)); }},
    {"PlaneOfThreePointers", [](Arguments& a) { Plane(a(AXES[0]), a(AXES[1]), a(ORIGIN)); }},
    {"CylSurfOfPointers", [](Arguments& a) { CylSurf(a(AXES[0]), a(AXES[1]), a(AXES[2]), a(ORIGIN), a(1.)); }},
    {"CylSurfOnCircle",
     [](Arguments& a) {
       GArc const circle(a(0., 0., 0.), a(0., 0., 1.), a(1., 0., 0.), a(1.));
       CylSurf const surface(a(&circle));
     }},
    {"ConeSurfOfPointers", [](Arguments& a) { ConeSurf(a(AXES[0]), a(AXES[1]), a(AXES[2]), a(ORIGIN), a(0.5)); }},
    {"ConeSurfOnRuling",
     [](Arguments& a) {
       GLine const ruling(a(0., 0., 0.), a(1., 0., 1.));
       ConeSurf const surface(a(&ruling), a(AXES[2]));
     }},
    {"SurfRevOfPointers",
     [](Arguments& a) {
       GLine const profile(a(1., 0., 0.), a(2., 0., 1.));
       // If the constructor lets a null through, the object has to survive the query at the end of
       // this entry as well as its destruction.
       SurfRev const surface(a(AXES[0]), a(AXES[1]), a(AXES[2]), a(ORIGIN), a(&profile));
       SurfRev const checked(a(1., 0., 0.), a(0., 1., 0.), a(0., 0., 1.), a(0., 0., 0.), a(&profile));
       surface.getProfileCurveInWorldCoordinatesForAPI();
     }},
    {"RuledSurfOfPointers",
     [](Arguments& a) {
       GLine const first(a(0., 0., 0.), a(1., 0., 0.)), second(a(0., 1., 0.), a(1., 1., 1.));
       RuledSurf(a(&first), a(&second)).getSecondProfileCurve();
       RuledSurf(a(&first), a(0., 1., 0.)).getSecondProfilePoint();
       RuledSurf(a(0., 1., 0.), a(&second)).getFirstProfilePoint();
       // The literal nulls belong to the good call and are not counted. When the first curve is
       // spoiled, the first two arguments are both null.
       RuledSurf(a(&first), nullptr, a(&second), nullptr).getFirstProfileCurve();
     }},
    {"HermiteSurf",
     [](Arguments& a) {
       Arr<XYZ> pnts;
       // Builds a 3 by 3 grid in which only the middle point, i = 4, fetches its height; the
       // others are flat. So the grid adds one argument to the count and not nine.
       for (int i = 0; i < 9; ++i) pnts.append(XYZ(i / 3, i % 3, i == 4 ? a(1.) : 0));
       // No integer in BAD equals 3, so each spoiled count disagrees with the nine points given.
       projectOnto(HermiteSurf::create(a(3), a(3), pnts), a);
     }},
    {"HermiteSurfWithTangents",
     [](Arguments& a) {
       Arr<XYZ> pnts;
       for (int i = 0; i < 9; ++i) pnts.append(XYZ(i % 3, i / 3, 0));
       auto const params = makeArr({a(0.), a(1.), a(2.)});
       auto const tangents =
           makeArr({a(1., 0., 0.), XYZ(1, 0, 0), XYZ(1, 0, 0), XYZ(1, 0, 0), XYZ(1, 0, 0), XYZ(1, 0, 0)});
       // The same params go to both directions, so one spoiled parameter upsets both at once: 0 in
       // place of 1 gives 0, 0, 2, which no longer increases.
       projectOnto(HermiteSurf::create(a(3), a(3), pnts, false, false, params, params, tangents, {}, {}, {}), a);
       HermiteSurf::create(a(4), a(3), pnts, true, false);
     }},
    {"NurbsSurface",
     [](Arguments& a) {
       // Degree 1 with two points in each direction needs 2 + 1 + 1 = 4 knots. The inner two can
       // be spoiled, which breaks their order: 1e9 for the second gives 0, 1e9, 1, 1. Both
       // directions share these knots.
       auto const knots = makeArr({0., a(0.), a(1.), 1.}), weights = makeArr({1., a(1.), 1., 1.});
       auto const pnts = makeArr({a(0., 0., 0.), XYZ(0, 1, 0), XYZ(1, 0, 0), XYZ(1, 1, 1)});
       BRepBuilderSurfaceGeometry::createNURBSSurface(a(1), a(1), knots, knots, pnts, weights, false, nullptr);
       BRepBuilderSurfaceGeometry::createNURBSSurface(a(1), a(1), knots, knots, pnts, false, nullptr);
       // The result is used at once, without require. A null here would not be taken as a refusal,
       // so create has to throw or return an object that can be asked.
       NurbsSurfaceData::create(a(1), a(1), knots, knots, pnts, weights, false)->isValid();
     }},
    {"SolidUtils",
     [](Arguments& a) {
       Owner<Geometry> const box = makeBox();
       SolidUtils::clone(a(box.get()));
       // C++ does not fix which of the two arguments is evaluated first, so the box may be number
       // 1 or number 5 of this entry. The coverage is the same either way, since the total does
       // not change.
       Owner<Geometry> const moved = SolidUtils::createTransformed(a(box.get()), a.transform());
       SolidUtils::getBoundingBox(*moved);
       SolidUtils::splitVolumes(*moved);
     }},
    {"IntersectSolidWithCurve",
     [](Arguments& a) {
       Owner<Geometry> const box = makeBox();
       // The good line has to pass through the box, because the first piece is asked for below in
       // the good run too.
       GLine const line(a(-1., 0.5, 0.5), a(2., 0.5, 0.5));
       SolidCurveIntersectionOptions options;
       options.setResultType(static_cast<SolidCurveIntersectionMode::Enum>(a(0)));
       auto const pieces = SolidUtils::intersectSolidWithCurve(a(box.get()), a(&line), a(&options));
       // Reached also when the options or the line were spoiled but accepted; the index is good in
       // those runs, yet there may be no piece to return.
       pieces->getCurveSegment(a(0));
       pieces->getCurveSegmentExtents(a(0));
     }},
    {"TessellateSolid",
     [](Arguments& a) {
       SolidOrShellTessellationControls controls;
       controls.setAccuracy(a(0.1));
       controls.setMinExternalAngleBetweenTriangles(a(0.3));
       controls.setMinAngleInTriangle(a(0.1));
       controls.setLevelOfDetail(a(0.5));
       // The cylinder is a temporary that is gone after this statement, while the mesh is still
       // read below, so the mesh must not depend on it.
       auto const mesh = SolidUtils::tessellateSolidOrShell(*makeCylinder(), controls);
       mesh->getShellComponent(a(0))->getVertex(a(0));
       mesh->getShellComponent(0)->getTriangleForAPI(a(0));
     }},
    {"ExtrusionAnalyzer",
     [](Arguments& a) {
       Owner<Geometry> const box = makeBox();
       Owner<Plane> const ground = makeGround();
       auto const analyzer = ExtrusionAnalyzer::createForAPI(a(box.get()), a(ground.get()), a(0., 0., 1.));
       analyzer->calculateFaceAlignment();
       analyzer->getExtrusionBase();
       ExtrusionAnalyzer::ExtrusionAnalyzerCreateOutcome outcome;
       // Unlike createForAPI above, this form also takes a place for the outcome, and its result
       // is not looked at.
       ExtrusionAnalyzer::create(a(box.get()), a(ground.get()), a(0., 0., 1.), a(&outcome));
     }},
    {"BRepBuilder", buildSheet},
    {"BRepBuilderSurface",
     [](Arguments& a) {
       Owner<Surface> const cylinder = CylSurf::create(Frame(), 1);
       // Spoiling one bound can turn the envelope inside out, as 1e9 for a low value does against
       // a high value of 1.
       double const low[] = {a(0.), a(0.)}, high[] = {a(1.), a(1.)};
       Envelope const envelope(low, high);
       double period;
       auto const surface = BRepBuilderSurfaceGeometry::create(*cylinder, a(&envelope));
       surface->isCoordPeriodic(a(0), a(&period));
       // The envelope is passed by reference and cannot be null here; its spoiled bounds still
       // reach this call if nothing refused them before.
       BRepBuilder::envelopeCoversAFullPeriod(a(cylinder.get()), envelope);
       BRepBuilder(BRepType::OpenShell).addFace(*surface, false);
     }},
    {"BRepBuilderCurve",
     [](Arguments& a) {
       BRepBuilderEdgeGeometry::create(GLine(a(0., 0., 0.), a(1., 0., 0.)));
       double const range[] = {a(0.), a(1.)};
       BRepBuilderEdgeGeometry::create(GArc(a(0., 0., 0.), a(1.), a(1., 0., 0.), a(0., 1., 0.), range));
     }},
    {"TessellatedShapeBuilder", buildTetrahedron},
    {"MeshByExtrusion",
     [](Arguments& a) {
       OwnerArr<CurveLoop> loops;
       loops.append(makeSquare(a));
       // The good id, -1, is also the integer of the NaN row, so that run repeats the good call.
       TessellatedShapeBuilder::createMeshByExtrusion(loops, a(0., 0., 1.), a(1.), ElementId(a(-1)))->getMesh();
     }},
    {"CurveLoop",
     [](Arguments& a) {
       // The square is a temporary, so the transformed loop must stand on its own for the calls
       // that follow.
       Owner<CurveLoop> const loop = CurveLoop::createViaTransform(*makeSquare(a), a.transform());
       loop->isCounterclockwise(a(0., 0., 1.));
       loop->getRectangularWidth(*loop->getCurveLoopPlane());
       loop->exactLengthSlowlyComputed();
       CurveLoop::createViaOffset(*loop, a(0.1), a(0., 0., 1.));
     }},
    {"CurveLoopOfCurves",
     [](Arguments& a) {
       // The two lines join at (1, 0, 0). A spoiled end of the first one leaves a gap between
       // them, which create has to refuse or live with.
       GLine const first(a(0., 0., 0.), a(1., 0., 0.)), second(XYZ(1, 0, 0), XYZ(1, 1, 0));
       auto const curves = makeArr<GCurve const*>({a(&first), a(&second)});
       Owner<CurveLoop> const loop = CurveLoop::create(curves);
       CurveLoop::createViaThicken(a(loop.get()), a(0.1), a(0., 0., 1.));
     }},
    {"AreaOfCurveLoops",
     [](Arguments& a) {
       OwnerArr<CurveLoop> loops;
       loops.append(makeSquare(a));
       double area;
       (void)CurveLoopUtilities::computeAreaOfCurveLoops(loops, a(&area));
       (void)CurveLoopUtilities::computeAreaOfCurveLoops(loops, *makeGround(), a(&area));
     }},
    {"LoopOnPlane",
     [](Arguments& a) {
       OwnerArr<CurveLoop> loops;
       loops.append(makeSquare(a));
       Plane const plane(a(0., 0., 1.), a(0., 0., 0.));  // nothing is checked here
       // Passed below by plain address, since this entry is about the plane; a null area is tried
       // in the entry before.
       double area;
       (void)CurveLoopUtilities::computeAreaOfCurveLoops(loops, plane, &area);
       CurveLoopUtilities::curveLoopArrsAreEqual(loops, loops);
       loops[0]->hasPlane();
       loops[0]->getRectangularHeight(plane);
     }},
    {"SolidsOnPlane",
     [](Arguments& a) {
       Owner<Geometry> const box = makeBox();
       Plane const plane(a(0., 0., 1.), a(0., 0., 0.));
       // A plane with a zero, NaN or infinite normal gets this far, so here the functions that
       // receive it are tested, not its creation.
       BRepBuilder(BRepType::Solid).addFace(*BRepBuilderSurfaceGeometry::create(plane), false);
       auto const analyzer = ExtrusionAnalyzer::createForAPI(box.get(), &plane, a(0., 0., 1.));
       analyzer->getExtrusionDirection();
       analyzer->getStartParameter();
       analyzer->getEndParameter();
     }},
    {"FaceAPIUtils",
     [](Arguments& a) {
       Owner<Geometry> const box = makeBox();
       Owner<GCurve> curve;
       FaceAPIUtils::FaceXFaceIntersectWithResult(a(getFace(*box, 0)), a(getFace(*box, 2)), a(&curve));
       FaceAPIUtils::FaceXFaceIntersect(a(getFace(*box, 0)), a(getFace(*box, 1)));
       FaceAPIUtils::GetFaceEdgesAsCurveLoops(a(getFace(*box, 0)));
       GeometryValidation::isClosedVolume(a(box.get()));
     }},
    {"PositionOfCurveLoop",
     [](Arguments& a) {
       // Each square fetches its own corner, so a run distorts one loop and leaves the other
       // regular.
       Owner<CurveLoop> const loop = makeSquare(a), other = makeSquare(a);
       CompareWithBoundaryResult position;
       (void)CurveLoopUtilities::computeCurveLoopPositionWithBoundaryCurveLoop(*loop, *other, a(0., 0., 1.),
                                                                               a(&position));
       // Comes before the merge, which works on the loops in place.
       CurveLoopUtilities::curveLoopsAreEqual(a(loop.get()), a(other.get()));
       (void)CurveLoopUtilities::mergeCurveLoopsInPlace(a(loop.get()), a(other.get()), true);
     }},
    {"CurvesOfCurveLoop",
     [](Arguments& a) {
       GLine const line(a(0., 0., 0.), a(1., 0., 0.));
       CurveLoop loop;
       loop.appendCopyWithValidation(a(&line));
       // Adds the same line a second time, so even in the good run the second curve starts at (0,
       // 0, 0) and not where the first one ends. The calls below therefore work on a loop that is
       // not continuous.
       loop.appendCopy(a(&line));
       loop.transform(a.transform());
       loop.flip();
       // Fetched after the last change to the loop, so it walks the curves as they finally are.
       CurveLoopCIter it = loop.getCurveLoopIterator();
       it.moveNext();
       it.setIndex(a(0));
       it.getCurrent();
       GLine thickened(line);
       CurveLoop::createViaThicken(a(&thickened), a(0.1), a(0., 0., 1.));
     }},
    {"FacetingUtils",
     [](Arguments& a) {
       auto const mesh = SolidUtils::tessellateSolidOrShell(*makeBox(), SolidOrShellTessellationControls());
       // Declared after the mesh it is built from, so it is destroyed first.
       TriangulationInterfaceForTriangulatedSolidOrShell const triangulation(*mesh);
       Arr<TriOrQuadFacet> facets;
       (void)FacetingUtils::convertTrianglesToQuads(triangulation, a(&facets));
       triangulation.getVertex(a(0));
     }},
    {"PolymeshTopology",
     [](Arguments& a) {
       FacetedTopology mesh;
       for (UV const& uv : {UV(0, 0), UV(1, 0), UV(1, 1)}) mesh.addPoint(XYZ(uv.u, uv.v, 0), XYZ(0, 0, 1), uv);
       // The facet uses all three points, so for the queries below only the indices 0 to 2 exist,
       // and of the bad integers only 0 is among them.
       int const corners[] = {0, 1, 2};
       mesh.addFacet(corners);
       PolymeshTopology const view(&mesh);
       view.getPoint(a(0));
       view.getNormal(a(0));
       view.getUV(a(0));
       view.getFacet(a(0));
       PolymeshFacet(a(&mesh), a(0));
     }},
    {"PointCloudFilter",
     [](Arguments& a) {
       OwnerArr<Plane> planes;
       // The good plane cuts the good box at half its height. It is made by the constructor and
       // not by a create function, so spoiled vectors travel on to the filter.
       planes.append(Owner<Plane>(new Plane(a(0., 0., 1.), a(0., 0., 0.5))));
       // A spoiled corner can put the minimum above the maximum, for example 1e9 against 1.
       Outline const box(a(0., 0., 0.), a(1., 1., 1.));
       PointCloudFilterUtils::getFilteredOutline(*PointCloudFilterFactory::createMultiPlaneFilter(planes, a(1)), box);
     }},
    {"TriOrQuadFacet",
     [](Arguments& a) {
       // The row with 0 yields repeated corners, such as 0, 0, 2 when the second is spoiled; the
       // others yield negative or huge indices.
       int const corners[] = {a(0), a(1), a(2)};
       TriOrQuadFacet facet;
       (void)facet.setToTriangle(a(corners));
       facet.getVertexIndexForAPI(a(0));
     }},
    {"ClosestPointsPair",
     [](Arguments& a) {
       ClosestPointsPairBetweenTwoCurves pair;
       pair.setXYZPointOnFirstCurve(a(0., 0., 0.));
       pair.setXYZPointOnSeconCurve(a(0., 0., 0.));
       pair.setParameterOnFirstCurve(a(0.));
       pair.setParameterOnSecondCurve(a(0.));
       pair.setDistance(a(0.));
     }},
    {"Names",
     [](Arguments& a) {
       TessellatedShapeBuilderOutcome::getName(static_cast<TessellatedShapeBuilderOutcome::Enum>(a(1)));
       MeshFromGeometryOperationIssue::getIssueDescription(static_cast<MeshFromGeometryOperationIssue::Enum>(a(1)));
       TessellatedBuildIssue issue;
       issue.setType(static_cast<TessellatedBuildIssueType::Enum>(a(1)));
       issue.getIssueDescription();
     }},
    {"WireframeBuilder",
     [](Arguments& a) {
       WireframeBuilder builder;
       GLine const line(a(0., 0., 0.), a(1., 0., 0.));
       GPoint const pnt(a(0., 0., 0.));
       builder.addCurve(a(&line));
       builder.addPoint(a(&pnt));
       ValidatedShape const shape;
       shape.validateGNode(a(&line));
       shape.validateCurve(a(&line));
       shape.validatePoint(a(&pnt));
       Owner<Geometry> const box = makeBox();
       shape.isValidGeometry(a(box.get()));
     }},
};

class BadArgumentsTest : public testing::TestWithParam<Call> {};

TEST_P(BadArgumentsTest, AreRefusedOrAnswered) {
  // The number -1 matches no argument, so this object hands out only good values and afterwards
  // knows how many there were.
  Arguments good(-1, {});
  // The count is complete only if the call runs to its end, so a throw here must stop the test:
  // the loops below would miss the arguments after it.
  ASSERT_NO_THROW(GetParam().run(good));
  for (Bad const& bad : BAD) {
    // Up to argument i a spoiled run does just what the good run did, so that argument is reached
    // even if the call stops right after it. An entry with two vectors, such as PlaneByNormal,
    // makes 6 arguments times 6 rows, 36 runs.
    for (int i = 0; i < good.getCount(); ++i) {
      SCOPED_TRACE(testing::Message() << "argument " << i << " is " << bad.number << " or " << bad.integer);
      // A fresh object for each run, as the count has to start from 0 again.
      Arguments arguments(i, bad);
      try {
        // Returning and throwing ApplicationException both pass. An exception of another type
        // leaves the test body and fails it, and a crash ends the whole test program.
        GetParam().run(arguments);
      } catch (ApplicationException const&) {
      }
    }
  }
}

INSTANTIATE_TEST_SUITE_P(PublicLayer, BadArgumentsTest, testing::ValuesIn(CALLS),
                         [](auto const& info) { return std::string(info.param.name); });

}
