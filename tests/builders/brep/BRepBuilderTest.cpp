/*
 * Runs BRepBuilder from input to finished geometry. Many tests take a solid apart into a
 * BRepInput, a list of curves and of faces with loops of co-edges, alter it, pass it on with
 * addTo(), call finish() and measure what getGeometry() takes out. Others add faces, loops and
 * co-edges themselves, to check the order of calls, the refusals and boundaries given as curves in
 * a surface's parameters. The last test leaves the builder out and refines a single edge through
 * BRepBuilderInternals.
 */
#include "builders/brep/BRepBuilder.h"

#include <gtest/gtest.h>

#include <limits>
#include <random>
#include <tuple>

#include "basalt/Debug.h"
#include "basalt/diagnostics/Reports.h"
#include "builders/brep/BRepBuilderEdgeGeometry.h"
#include "builders/brep/BRepBuilderInternals.h"
#include "builders/brep/BRepBuilderSurfaceGeometry.h"
#include "builders/brep/SampleBRepInput.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "surfaces/SurfaceKinds.h"
#include "surfaces/analytic/ConeSurf.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/parameters/SurfParamTrf.h"
#include "surfaces/revolved/SurfRev.h"
#include "topology/SampleProfiles.h"
#include "topology/SampleRevolutions.h"
#include "topology/SampleSolids.h"
#include "topology/geometry/FaceIter.h"
#include "topology/validation/GeomValidationInfo.h"
#include "topology/validation/GeomValidationOptions.h"

namespace {

using Id = BRepBuilderGeometryId;

// Moves the result out of the builder, which has none afterwards, so this may be called once for
// each builder and only after a successful finish().
Owner<Geometry> getGeometry(BRepBuilder& builder) {
  return Owner<Geometry>(static_cast<Geometry*>(builder.getResult().release()));
}

// The exception's argument and message; empty when there is none.
template <class F>
std::string getRefusal(F call) {
  // Only the two documented kinds of exception become text; any other escapes and fails the test.
  // An argument's name comes first, as in "loopId: ...", so that tests can tell which argument was
  // blamed.
  try {
    call();
  } catch (ArgumentException const& e) {
    return std::string(e.getArgumentName().c_str()) + ": " + e.what();
  } catch (InvalidOperationException const& e) {
    return e.what();
  }
  return "";
}

// A prism with a hole, bounded by a spline, an arc and lines.
Owner<Geometry> makeRoundedPrism() {
  // The outline runs counter-clockwise: along y = 0 to (4, 0), by the half circle to (4, 4), by
  // the spline to (0, 4) and back down. Every curve has to start where the one before ends.
  Arr<XYZ> pnts;
  for (XYZ const& pnt : {XYZ(4, 4, 0), XYZ(3, 4.5, 0), XYZ(1, 3.6, 0), XYZ(0, 4, 0)}) pnts.append(pnt);
  Owner<CurveLoop> outline(new CurveLoop(/*open=*/false));
  outline->append(new GLine(XYZ(0, 0, 0), XYZ(4, 0, 0), 11));
  outline->append(new GArc(XYZ(4, 2, 0), 2.0, XYZ(1, 0, 0), XYZ(0, 1, 0), UV(-HALF_PI, HALF_PI), 12));
  outline->append(new GHermiteSpline(pnts, nullptr, nullptr, /*periodic=*/false, nullptr, 13));
  // The bounds are the spline's own end parameters, so its shape stays as it is.
  outline->last()->boundCurve(outline->last()->getEndParam(0), outline->last()->getEndParam(1));
  outline->append(new GLine(XYZ(0, 4, 0), XYZ(0, 0, 0), 14));
  OwnerArr<CurveLoop> loops;
  loops.append(std::move(outline));
  // The corners of the hole run clockwise, against the outline.
  loops.append(makePolygonLoop({{1, 1, 0}, {1, 2, 0}, {2, 2, 0}}, 21));
  Owner<Geometry> geom(new Geometry(TessEpsCntrl()));
  // ASSERT cannot be used in a function that returns a value, hence EXPECT.
  EXPECT_EQ(geom->extrudeCurveLoops(loops, XYZ(0, 0, 1), 3, -1, -1, 1, 1, ElementId(), ElementId()), ERR_SUCCESS);
  return geom;
}

TEST(BRepBuilderTest, SolidsComeThroughUnchanged) {
  // The cylinder's wall comes in two halves, which gives 4 faces and 6 edges: four arcs and two
  // lines. The prism has 4 + 3 sides and two caps, so 9 faces, and three edges for each of the 7
  // sides, so 21. Zeros for area and volume mean that they are measured on the source.
  struct {
    char const* name;
    Owner<Geometry> source;
    int numFaces, numEdges;
    double area, volume;
  } const cases[] = {
      {"box", makeBox({2, 3, 4}), 6, 12, 52, 24},
      {"cylinder", makeCylinder(1, 2), 4, 6, 6 * PI, 2 * PI},
      {"prism", makeRoundedPrism(), 9, 21, 0, 0},
  };
  for (auto const& test : cases)
    for (int const reversed : {0, 1, 2, 3}) {  // curves: none, the odd ones, the even ones, all
      SCOPED_TRACE(testing::Message() << test.name << " " << reversed);
      double volume = test.volume, area = test.area;
      if (volume == 0) {
        ASSERT_EQ(test.source->computeVolume(&volume, /*allowOpen=*/false), ERR_SUCCESS);
        area = test.source->computeTotalArea();
      }
      // Taken afresh from the source in every pass, as reversing changes the input's curves.
      BRepInput input(*test.source);
      // Bit 1 reverses the odd curves and bit 2 the even ones. With reversed = 2, curves 0, 2, 4
      // and so on are turned round, and the solid must still come out the same.
      for (int i = 0; i < test.numEdges; ++i)
        if (reversed & (i % 2 ? 1 : 2)) input.reverseCurve(i);
      BRepBuilder builder(BRepType::Solid);
      input.addTo(builder);
      ASSERT_EQ(builder.finish(), BRepBuilderOutcome::Success);
      Owner<Geometry> const result = getGeometry(builder);
      EXPECT_TRUE(result->validate(GVT_SOLID));
      EXPECT_EQ(result->getNumActiveFaces(), test.numFaces);
      Arr<Edge*> edges;
      result->getEdges(edges, /*activeOnly=*/true);
      EXPECT_EQ(edges.size(), test.numEdges);
      double resultVolume = 0;
      EXPECT_EQ(result->computeVolume(&resultVolume, /*allowOpen=*/false), ERR_SUCCESS);
      // The tolerance is relative: for the box, 24 may be off by 0.048.
      EXPECT_NEAR(resultVolume, volume, 2e-3 * volume);
      EXPECT_NEAR(result->computeTotalArea(), area, 2e-3 * area);
    }
}

// Three lunes, each on a surface that starts at another angle.
BRepInput makeSphere() {
  // Edge i is a meridian from the lower pole to the upper one, and lune i lies between edges i and
  // i + 1. Its loop goes up edge i + 1 and down edge i, which is counter-clockwise from outside.
  // There is no edge at a pole; the two co-edges simply meet there.
  BRepInput input;
  XYZ const up(0, 0, 1);
  for (int i : {0, 1, 2}) {
    // The surfaces start at 0, 2.5 and 5, the lunes at about 0.4, 2.494 and 4.589. The second and
    // third lunes therefore begin just before their surface's start and run across it, where the
    // angle jumps by a full turn.
    double const angle = 0.4 + i * TWO_PI / 3, start = 2.5 * i;
    auto const getDir = [](double a) { return XYZ(std::cos(a), std::sin(a), 0); };
    input.edges.emplace_back(new GArc(XYZ(), 1.0, -up, getDir(angle), UV(0, PI)));
    GArc const profile(XYZ(), 1.0, -up, getDir(start), UV(0, PI));
    auto* const surface = new SurfRev(getDir(start), getDir(start + HALF_PI), up, XYZ(), &profile);
    input.faces.push_back({Owner<Surface>(surface), false, {{{(i + 1) % 3, false}, {i, true}}}});
  }
  return input;
}

TEST(BRepBuilderTest, SpheresCloseAtTheirPoles) {
  // The bits select the curves to reverse: 5 takes curves 0 and 2, 7 takes all three.
  for (int const reversed : {0, 5, 7}) {
    BRepInput input = makeSphere();
    for (int i : {0, 1, 2})
      if (reversed >> i & 1) input.reverseCurve(i);
    BRepBuilder builder(BRepType::Solid);
    input.addTo(builder);
    ASSERT_EQ(builder.finish(), BRepBuilderOutcome::Success);
    double volume = 0;
    EXPECT_EQ(getGeometry(builder)->computeVolume(&volume, /*allowOpen=*/false), ERR_SUCCESS);
    EXPECT_NEAR(volume, 4 * PI / 3, 0.05);
  }
}

// A rectangle on the unit cylinder, counter-clockwise from outside.
void addRoundLoop(BRepInput* input, UV const& low, UV const& high, bool isHole) {
  // The edges follow in a fixed order from here: the arcs at low.v and high.v, then the lines at
  // low.u and high.u. The loop below relies on these offsets.
  int const first = static_cast<int>(input->edges.size());
  auto const getPnt = [](double u, double v) { return XYZ(std::cos(u), std::sin(u), v); };
  for (double const v : {low.v, high.v})
    input->edges.emplace_back(new GArc(XYZ(0, 0, v), 1.0, XYZ(1, 0, 0), XYZ(0, 1, 0), UV(low.u, high.u)));
  for (double const u : {low.u, high.u}) input->edges.emplace_back(new GLine(getPnt(u, low.v), getPnt(u, high.v)));
  // Along the lower arc, up the line at high.u, back along the upper arc and down the line at
  // low.u.
  std::vector<BRepInput::CoEdge> loop = {{first, false}, {first + 3, false}, {first + 1, true}, {first + 2, true}};
  // A hole runs the other way round. Both the order and each direction have to be turned, or the
  // co-edges would no longer join end to end.
  if (isHole) {
    std::reverse(loop.begin(), loop.end());
    for (BRepInput::CoEdge& coEdge : loop) coEdge.isReversed = !coEdge.isReversed;
  }
  // The loop goes to the first face, which must already be in the input.
  input->faces[0].loops.push_back(loop);
}

TEST(BRepBuilderTest, WindowsOfWideRoundWallsMayComeFirst) {
  // The outer loop spans 5.5 of the 6.28 in a turn. The second window, from 4 to 5, could as well
  // be read as -2.28 to -1.28, and when it is added there is no outer loop yet to compare it with.
  for (double const window : {0.5, 4.0}) {
    BRepInput input;
    input.faces.push_back(
        {Owner<Surface>(new CylSurf(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(), 1.0)), false, {}});
    addRoundLoop(&input, {window, 1}, {window + 1, 2}, /*isHole=*/true);
    addRoundLoop(&input, {0, 0}, {5.5, 3}, /*isHole=*/false);
    BRepBuilder builder(BRepType::OpenShell);
    // Comparing the text with an empty one shows the message if the input is refused.
    ASSERT_EQ(getRefusal([&] { input.addTo(builder); }), "");
    ASSERT_EQ(builder.finish(), BRepBuilderOutcome::Success);
    Owner<Geometry> const result = getGeometry(builder);
    EXPECT_TRUE(result->validate(GVT_OPEN_SHELL));
    // The unrolled wall is 5.5 by 3 and the window 1 by 1, which leaves 15.5.
    EXPECT_NEAR(result->computeTotalArea(), 5.5 * 3 - 1, 1e-2);
  }
}

// With the axis up the body lies below the apex, where the cone's normal points inwards.
TEST(BRepBuilderTest, ConesMayLieBelowTheirApex) {
  Owner<Geometry> const source = makeCone(1, 1);
  for (bool const isBelow : {false, true}) {
    for (bool const isFlipped : {false, true}) {
      SCOPED_TRACE(testing::Message() << isBelow << isFlipped);
      BRepInput input(*source);
      for (BRepInput::Face& face : input.faces) {
        // The base keeps its plane; only the surface of the wall is exchanged, while loops and
        // edges stay.
        if (face.surface->surfaceType() == SURF_TYPE_PLANE) continue;
        double const up = isBelow ? 1 : -1;
        // y changes sign together with the axis, which keeps the three directions right-handed.
        // The apex at height 1 and the half angle of 45 degrees give radius 1 at the base, as in
        // the source.
        face.surface.reset(new ConeSurf(XYZ(1, 0, 0), XYZ(0, up, 0), XYZ(0, 0, up), XYZ(0, 0, 1), PI / 4));
        face.isFlipped = isFlipped;
      }
      BRepBuilder builder(BRepType::Solid);
      input.addTo(builder);
      // Just one of the two flips fits each axis: the wall must be flipped when the axis points up
      // and must not be when it points down. The other choice must not succeed.
      ASSERT_EQ(builder.finish() == BRepBuilderOutcome::Success, isFlipped == isBelow);
      if (isFlipped == isBelow) expectSolid(*getGeometry(builder), PI / 3, 2e-3);
    }
  }
}

TEST(BRepBuilderTest, ArcsAreMarkedAndTangentEdgesHidden) {
  BRepBuilder builder(BRepType::Solid);
  BRepInput(*makeCylinder(1, 2)).addTo(builder);
  ASSERT_EQ(builder.finish(), BRepBuilderOutcome::Success);
  Owner<Geometry> const result = getGeometry(builder);
  int numArcs = 0;
  Arr<Edge const*> edges;
  // as_const selects the overload that fills an array of const edges.
  std::as_const(*result).getEdges(edges, /*activeOnly=*/true);
  for (Edge const* edge : edges) {
    numArcs += edge->is3DArc();
    // The two lines where the halves of the wall meet are tangent edges and hidden; the arcs, two
    // around each cap, are visible.
    EXPECT_EQ(edge->getVisibleType(), edge->is3DArc() ? VT_VISIBLE : VT_HIDDEN);
  }
  EXPECT_EQ(numArcs, 4);
}

TEST(BRepBuilderTest, FacesOfOpenShellsAreDrawnFromBothSides) {
  for (BRepType::Enum const type : {BRepType::OpenShell, BRepType::Solid}) {
    BRepBuilder builder(type);
    BRepInput input(*makeBox());
    // Without its last face the box is open, which only a shell may be.
    if (type == BRepType::OpenShell) input.faces.pop_back();
    input.addTo(builder);
    ASSERT_EQ(builder.finish(), BRepBuilderOutcome::Success);
    Owner<Geometry> const result = getGeometry(builder);
    for (ActiveFaceIter it(result.get()); !it.isDone(); it.increment()) {
      // Only the flag for graphics depends on the kind of body; the faces themselves are one-sided
      // in both.
      EXPECT_FALSE(it.data()->isFlagSet(GF_TWO_SIDED));
      EXPECT_EQ(it.data()->isFlagSet(GF_TWO_SIDED_IN_GRAPHICS), type == BRepType::OpenShell);
    }
  }
}

// One triangle on z = 0 and its edges, of which the loop has none yet.
struct Triangle {
  // The constructor adds the face, its loop and then the edges, and leaves the loop unfinished.
  // Edge i runs from corner i to the next, so the edges taken in order and unreversed go round the
  // triangle counter-clockwise.
  BRepBuilder builder;
  Id face, loop, edges[3];

  explicit Triangle(BRepType::Enum type) : builder(type) {
    face = addFace();
    loop = builder.addLoop(face);
    XYZ const corners[] = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}};
    for (int i : {0, 1, 2})
      edges[i] = builder.addEdge(*BRepBuilderEdgeGeometry::create(corners[i], corners[(i + 1) % 3]));
  }
  // Every call uses the same plane, so a second face can be laid exactly over the first.
  Id addFace() {
    Plane const plane(XYZ(0, 0, 1), XYZ());
    return builder.addFace(*BRepBuilderSurfaceGeometry::create(plane), /*bFaceIsReversed=*/false);
  }
};

// One builder goes through the whole sequence. A refused call must leave it as it was, since the
// steps that follow go on with the same face and loop.
TEST(BRepBuilderTest, CallsOutOfTurnAreRefused) {
  Triangle t(BRepType::Solid);
  BRepBuilder& b = t.builder;
  // Faces and loops draw their ids from one count. A loop's id is therefore never a face's, and a
  // wrong kind of id can be recognised.
  EXPECT_EQ(t.face, Id(0));
  EXPECT_EQ(t.loop, Id(1));
  std::string const noLoop =
      "loopId: The supplied loop id doesn't correspond to a loop stored in this BRepBuilder object.";
  EXPECT_THROW(b.getResult(), InvalidOperationException);
  EXPECT_EQ(getRefusal([&] { b.finishLoop(t.face); }), noLoop);
  EXPECT_EQ(getRefusal([&] { b.addCoEdge(t.edges[0], t.edges[0], false); }), noLoop);
  EXPECT_EQ(getRefusal([&] { b.addCoEdge(t.loop, t.loop, false); }),
            "edgeId: The supplied edge id doesn't correspond to an edge stored in this BRepBuilder object.");
  EXPECT_EQ(getRefusal([&] { b.addLoop(t.face); }),
            "faceId: Please finish the previous loop by calling FinishLoop() before adding a new one.");
  EXPECT_EQ(getRefusal([&] { b.finishFace(t.face); }),
            "faceId: FinishLoop() must be called on all the edge loops of faceId.");
  b.addCoEdge(t.loop, t.edges[0], false);
  // The loop stays open after this refusal and takes the other two co-edges.
  EXPECT_EQ(getRefusal([&] { b.finishLoop(t.loop); }), "loopId: The edge loop has fewer than two co-edges.");
  b.addCoEdge(t.loop, t.edges[1], false);
  b.addCoEdge(t.loop, t.edges[2], false);
  b.finishLoop(t.loop);
  EXPECT_EQ(getRefusal([&] { b.finishLoop(t.loop); }), "loopId: FinishLoop() has already been called on loopId.");
  // The face is not finished yet either, so this also shows that the number of faces is checked
  // first. With a second face, below, the complaint is about the unfinished one.
  EXPECT_EQ(getRefusal([&] { b.finish(); }), "BRep doesn't have enough faces.");
  b.finishFace(t.face);
  EXPECT_EQ(getRefusal([&] { b.finishFace(t.face); }), "faceId: FinishFace() has already been called on faceId.");
  EXPECT_EQ(getRefusal([&] { b.addLoop(t.face); }), "faceId: FinishFace() has already been called on faceId.");
  Id const second = t.addFace();
  EXPECT_EQ(getRefusal([&] { b.finishFace(second); }), "faceId: The face has no edge loops.");
  EXPECT_EQ(getRefusal([&] { b.finish(); }), "FinishFace() must be called on all the faces of the BRepBuilder.");
  EXPECT_EQ(b.getState(), BRepBuilderState::AcceptingData);
}

// Ids outlive the geometry, which may be deleted.
TEST(BRepBuilderTest, SpentBuildersAnswer) {
  // Both ways of being spent are tried: the result has been taken out, or finish() has failed and
  // there is none.
  for (bool const succeeds : {true, false}) {
    Triangle t(BRepType::OpenShell);
    for (int i : {0, 1, 2}) t.builder.addCoEdge(t.loop, t.edges[i], false);
    t.builder.finishLoop(t.loop);
    t.builder.finishFace(t.face);
    if (!succeeds) {  // a face that covers the first
      Id const face = t.addFace();
      Id const loop = t.builder.addLoop(face);
      // The same edges backwards make the reverse side of the triangle. Every edge then has two
      // co-edges in opposite directions, which is in order for each single call, so only finish()
      // can notice that the body is flat.
      for (int i : {2, 1, 0}) t.builder.addCoEdge(loop, t.edges[i], true);
      t.builder.finishLoop(loop);
      t.builder.finishFace(face);
    }
    DbgReportCapture const reports;
    ASSERT_EQ(t.builder.finish(), succeeds ? BRepBuilderOutcome::Success : BRepBuilderOutcome::Failure);
    EXPECT_EQ(reports.count("Invalid output geometry for BRepBuilder. "), succeeds ? 0 : 1);
    // The result is dropped at once, so the checks below run without any geometry.
    if (succeeds) t.builder.getResult();
    EXPECT_EQ(t.builder.getState(), BRepBuilderState::InvalidState);
    EXPECT_THROW(t.builder.getResult(), InvalidOperationException);
    EXPECT_THROW(t.addFace(), InvalidOperationException);
    // Adding is refused because of the builder's state, but finishing is refused as a bad
    // argument.
    EXPECT_THROW(t.builder.finishLoop(t.loop), ArgumentException);
    EXPECT_THROW(t.builder.finishFace(t.face), ArgumentException);
    EXPECT_TRUE(t.builder.isValidFaceId(t.face));
    EXPECT_FALSE(t.builder.isValidFaceId(t.loop));
  }
}

// A box whose co-edges are first given wrongly.
TEST(BRepBuilderTest, RefusedCoEdgesCanBeGivenAgain) {
  BRepInput const input(*makeBox({2, 3, 4}));
  BRepBuilder b(BRepType::Solid);
  std::vector<Id> edges;
  for (Owner<GCurve> const& curve : input.edges) edges.push_back(b.addEdge(*BRepBuilderEdgeGeometry::create(*curve)));
  // Counts the co-edges given so far for each edge, which decides what refusal to expect.
  std::vector<int> numUses(edges.size());
  int numGaps = 0;
  for (BRepInput::Face const& face : input.faces) {
    Id const faceId = b.addFace(*BRepBuilderSurfaceGeometry::create(*face.surface), face.isFlipped);
    Id const loopId = b.addLoop(faceId);
    for (BRepInput::CoEdge const& coEdge : face.loops[0]) {
      Id const edgeId = edges[coEdge.edge];
      // Each co-edge is first tried the wrong way round. The first one of a loop on an unused edge
      // is left out: there is nothing yet to contradict it, so it would be accepted and stay.
      std::string const refusal = numUses[coEdge.edge] == 0 && &coEdge == face.loops[0].data()
                                      ? ""
                                      : getRefusal([&] { b.addCoEdge(loopId, edgeId, !coEdge.isReversed); });
      // The count before this co-edge is compared. On an edge's second use the clash with its
      // other co-edge is reported; on the first use the wrong end gives a gap to the co-edge
      // before.
      if (numUses[coEdge.edge]++ == 1) {
        EXPECT_EQ(refusal,
                  "bEdgeFlipped: Inconsistency in BRepBuilder::addCoEdgeInternal_(): are two co-edges of an edge "
                  "inconsistently oriented?");
      } else if (!refusal.empty()) {
        EXPECT_EQ(refusal.rfind("edgeId: Gap between current and previous co-edges", 0), 0u);
        ++numGaps;
      }
      // The right way round must be accepted now, so the refused attempt has left nothing behind.
      b.addCoEdge(loopId, edgeId, coEdge.isReversed);
    }
    // With the loop complete its first edge is offered once more. The message depends on whether
    // only this face uses the edge or a neighbour does too.
    EXPECT_EQ(
        getRefusal([&] { b.addCoEdge(loopId, edges[face.loops[0][0].edge], !face.loops[0][0].isReversed); }),
        numUses[face.loops[0][0].edge] == 1
            ? "edgeId: The edge has already been added to this face."
            : "edgeId: This edge is already referenced by two co-edges. A Tavro edge may not be referenced by more "
              "than two co-edges.");
    b.finishLoop(loopId);
    b.finishFace(faceId);
  }
  // Guards the test itself: without a gap the branch above would never have been tried.
  EXPECT_GT(numGaps, 0);
  ASSERT_EQ(b.finish(), BRepBuilderOutcome::Success);
  double volume = 0;
  EXPECT_EQ(getGeometry(b)->computeVolume(&volume, /*allowOpen=*/false), ERR_SUCCESS);
  EXPECT_NEAR(volume, 24, 1e-9);
}

// A polygon in the (u, v) of a surface, with curves that say in which period it lies.
void addPolygon(BRepBuilder& b, Id faceId, Surface const& surface, std::vector<UV> const& corners) {
  // Each side becomes a line in the plane of the parameters. Its image in space makes the edge and
  // the line itself goes along as the co-edge's curve. Every side gets an edge of its own, so
  // loops made here share none.
  Id const loopId = b.addLoop(faceId);
  for (size_t i = 0; i < corners.size(); ++i) {
    UV const &from = corners[i], &to = corners[(i + 1) % corners.size()];
    GLine const line(XYZ(from.u, from.v, 0), XYZ(to.u, to.v, 0));
    Owner<GCurve> curve;
    // A failure leaves this helper with the loop unfinished, and the caller goes on.
    ASSERT_EQ(surface.convertParametricCurveTo3DCurve(&line, &curve), ERR_SUCCESS);
    b.addCoEdge(loopId, b.addEdge(*BRepBuilderEdgeGeometry::create(*curve)), false,
                *SurfParamSpaceCurve::createFrom3DCurve(line));
  }
  b.finishLoop(loopId);
}

TEST(BRepBuilderTest, LoopsComeIntoOnePeriod) {
  CylSurf const surface(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(), 1.0);
  // It changes no parameters, but a description has a transform on record only if it is given one.
  Owner<SurfParamTrf> const same = SurfParamTrf::createIdentity();
  // The second hole lies one period below its outline and the third two periods below; both must
  // be moved in. The last one reaches from 5.5 to 6.5 while the outline ends at 6, so together
  // they cover 6.5, more than the 6.28 of a turn.
  struct {
    double outerStart, outerEnd, holeStart;
    bool isRefused;
  } const cases[] = {
      {0, 3, 1, false}, {TWO_PI, TWO_PI + 3, 1, false}, {0, 3, 1 - 2 * TWO_PI, false}, {0, 6, 5.5, true}};
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    BRepBuilder b(BRepType::OpenShell);
    Id const faceId = b.addFace(*BRepBuilderSurfaceGeometry::create(surface, *same), /*bFaceIsReversed=*/false);
    addPolygon(b, faceId, surface, makeRectangle({test.outerStart, 0}, {test.outerEnd, 3}));
    double const u = test.holeStart;
    // The corners go clockwise, as a hole's must. Both diagonals are 1 long, so the hole takes 0.5
    // from the 3 by 3 outline and leaves 8.5.
    addPolygon(b, faceId, surface, {{u, 1.5}, {u + 0.5, 2}, {u + 1, 1.5}, {u + 0.5, 1}});
    std::string const refusal = getRefusal([&] { b.finishFace(faceId); });
    EXPECT_EQ(refusal, test.isRefused ? "faceId: Face covers a full period of a periodic coordinate." : "");
    // The face was refused when it was finished, so there is no body to complete.
    if (test.isRefused) continue;
    ASSERT_EQ(b.finish(), BRepBuilderOutcome::Success);
    EXPECT_NEAR(getGeometry(b)->computeTotalArea(), 8.5, 1e-2);
  }
}

// Faces keep the module's surface for it, with the boundary in that surface's parameters.
TEST(BRepBuilderTest, ImportedSurfacesCarryFaces) {
  struct {
    Owner<TempImportNurbsSurf> surface;
    UV low, high;
    SurfaceType type;
  } const cases[] = {
      {makeWavyNurbsSurf(), {0.1, 0.1}, {0.9, 0.8}, SURF_TYPE_HERMITESURF},
      {makeRevolvedNurbsSurf(getNurbsLine({2, 0, 0}, {2, 0, 3}), 4), {0.5, 0.25}, {2.5, 0.75}, SURF_TYPE_CYLSURF},
  };
  for (auto const& test : cases)
    for (bool const keepsOriginal : {false, true}) {
      SCOPED_TRACE(testing::Message() << &test - cases << keepsOriginal);
      DebugModes::DebugMode const& mode = *DebugModes::find("BRBMapFacesToNurbsSurfaces");
      // The mode is on only while the surface is described and the face added. It is reset before
      // the boundary is given, and the face must have the module's surface whichever way it was
      // set.
      mode.set(keepsOriginal);
      Owner<NurbsSurfaceData> const data = test.surface->obtainNurbsSurfaceData();
      Envelope const envelope(test.low, test.high);
      BRepBuilder b(BRepType::OpenShell);
      Id const faceId =
          b.addFace(*BRepBuilderSurfaceGeometry::createNURBSSurface(
                        data->getDegreeU(), data->getDegreeV(), data->getKnotsU(), data->getKnotsV(),
                        data->getControlPoints(), data->getWeights(), data->getReverseOrientation(), &envelope),
                    /*bFaceIsReversed=*/false);
      mode.set(false);
      // The corners are in the parameters of the imported surface, although the face ends up on
      // another one.
      addPolygon(b, faceId, *test.surface, makeRectangle(test.low, test.high));
      b.finishFace(faceId);
      ASSERT_EQ(b.finish(), BRepBuilderOutcome::Success);
      Owner<Geometry> const result = getGeometry(b);
      Face const* const face = getFace(*result, 0);
      EXPECT_EQ(face->getSurface()->surfaceType(), test.type);
      // The expected area is summed independently from the imported surface: 40 by 40 cells, each
      // with the length of the cross product of the derivatives at its middle, times the cell's
      // size.
      double area = 0;
      constexpr int STEPS = 40;
      for (int i = 0; i < STEPS * STEPS; ++i) {
        // i / STEPS is an integer division and gives the row, the remainder the column. For i = 41
        // both are 1, so part is (0.0375, 0.0375).
        UV const part((i / STEPS + 0.5) / STEPS, (i % STEPS + 0.5) / STEPS), size = test.high - test.low;
        double derivs[2][3];
        test.surface->evaluate(UV(test.low.u + part.u * size.u, test.low.v + part.v * size.v), nullptr, derivs);
        XYZ normal;
        vecCross(derivs[0], derivs[1], normal);
        area += normal.length() * size.u * size.v / (STEPS * STEPS);
      }
      EXPECT_NEAR(result->computeTotalArea(), area, 3e-3 * area);
    }
}

// Half a disc and what lies around its arc, on parallel planes. The other half of the disc is sound.
BRepInput makeFacesThatDontMeet(double gap) {
  // Edge 0, the upper arc at z = 0, is shared by the upper half of the disc and the outer face,
  // which lies at the height of the gap. Edge 1, the diameter, joins the two halves. Edges 3 to 5
  // lie wholly in the outer face's plane.
  BRepInput input;
  XYZ const x(1, 0, 0), y(0, 1, 0);
  auto const addEdge = [&](GCurve* curve) { input.edges.emplace_back(curve); };
  addEdge(new GArc(XYZ(), 1.0, x, y, UV(0, PI)));
  addEdge(new GLine(XYZ(-1, 0, 0), XYZ(1, 0, 0)));
  addEdge(new GArc(XYZ(), 1.0, x, y, UV(PI, TWO_PI)));
  addEdge(new GLine(XYZ(1, 0, gap), XYZ(1, 2, gap)));
  addEdge(new GArc(XYZ(0, 2, gap), 1.0, x, y, UV(0, PI)));  // goes with its face before its turn to be refined
  addEdge(new GLine(XYZ(-1, 2, gap), XYZ(-1, 0, gap)));
  auto const addFace = [&](double z, std::vector<BRepInput::CoEdge> const& loop) {
    input.faces.push_back({Owner<Surface>(new Plane(XYZ(0, 0, 1), XYZ(0, 0, z))), false, {loop}});
  };
  addFace(0, {{0, false}, {1, false}});
  addFace(0, {{1, true}, {2, false}});
  addFace(gap, {{0, true}, {3, false}, {4, false}, {5, false}});
  return input;
}

TEST(BRepBuilderTest, FacesAtEdgesBeyondRepairMayBeRemoved) {
  // At 50 tolerances the input still gets through addTo(); it is finish() that has to deal with
  // the gap.
  BRepInput const input = makeFacesThatDontMeet(50 * TessEpsCntrl().getVertexEps());
  for (bool const mayRemove : {false, true}) {
    BRepBuilder builder(BRepType::OpenShell);
    // Has to be said before finish(), which otherwise fails.
    if (mayRemove) builder.allowRemovalOfProblematicFaces();
    input.addTo(builder);
    EXPECT_EQ(builder.finish(), mayRemove ? BRepBuilderOutcome::Success : BRepBuilderOutcome::Failure);
    EXPECT_EQ(builder.removedSomeFaces(), mayRemove);
    if (!mayRemove) continue;
    Owner<Geometry> const result = getGeometry(builder);
    // Both faces at the bad arc go. The lower half of the disc stays, with its diameter now an
    // open edge, and has an area of half pi.
    EXPECT_EQ(result->getNumActiveFaces(), 1);
    EXPECT_NEAR(result->computeTotalArea(), HALF_PI, 1e-2);
  }
}

// A quarter of a disc as a prism. Its top arc leaves the wall on the way; it may also start off the wall.
TEST(BRepBuilderTest, EdgesOffTheirFacesAreBroughtBack) {
  Owner<CurveLoop> outline(new CurveLoop(/*open=*/false));
  XYZ const x(1, 0, 0), y(0, 1, 0), up(0, 0, 1);
  outline->append(new GLine(XYZ(), x, 11));
  outline->append(new GArc(XYZ(), 1.0, x, y, UV(0, HALF_PI), 12));
  outline->append(new GLine(y, XYZ(), 13));
  Geometry source{TessEpsCntrl()};
  ASSERT_EQ(source.extrudeCurveLoop(outline.get(), up, 2, -1, -1, 1, 1, ElementId(), ElementId()), ERR_SUCCESS);
  // The second curve of the input, which is replaced below by an arc at the top of the wall.
  int const topArc = 1;
  double const gap = 5 * TessEpsCntrl().getVertexEps();
  // The first arc passes through both corners about a shifted centre, so only its middle strays,
  // by about 2e-4 inwards. The second starts outside the wall by the gap; its centre c on the x
  // axis solves 1 + gap - c = sqrt(1 + c * c), so that it still ends at y.
  struct {
    XYZ start, centre;
  } const cases[] = {{x, XYZ(-5e-4, -5e-4, 0)}, {(1 + gap) * x, XYZ(gap * (1 + gap / 2) / (1 + gap), 0, 0)}};
  for (auto const& test : cases)
    for (bool const reversed : {false, true}) {
      SCOPED_TRACE(testing::Message() << &test - cases << reversed);
      BRepInput input(source);
      XYZ const from = test.start - test.centre, to = y - test.centre;
      UV const angles(std::atan2(from.y, from.x), std::atan2(to.y, to.x));
      input.edges[topArc] = Owner<GCurve>(new GArc(test.centre + 2 * up, from.length(), x, y, angles));
      std::vector<BRepInput::CoEdge>& lid = input.faces[0].loops[0];  // begins with the arc: no gap is seen there
      // Turning the list round keeps the loop the same, as only its starting point changes.
      std::rotate(lid.begin(), lid.begin() + topArc, lid.end());
      if (reversed) input.reverseCurve(topArc);
      BRepBuilder builder(BRepType::Solid);
      input.addTo(builder);
      ASSERT_EQ(builder.finish(), BRepBuilderOutcome::Success);
      Owner<Geometry> const result = getGeometry(builder);
      Arr<Edge const*> edges;
      std::as_const(*result).getEdges(edges, /*activeOnly=*/true);
      for (Edge const* edge : edges)
        for (int i = 0; i < edge->numPnts(); ++i) {
          XYZ pnts[2];
          // An edge point holds parameters for either face. Evaluated on the two surfaces they
          // must give one and the same point, so no edge may be left off its faces.
          for (int const side : {0, 1}) edge->getFace(side)->getSurface()->evaluate(edge->getPnt(i)[side], pnts[side]);
          EXPECT_LT(vecDist(pnts[0], pnts[1]), 1e-9);
        }
    }
}

// Two planes that meet in the chord of their common arc: the arc must not become the chord.
TEST(BRepBuilderTest, EdgesStayWhereTheirCurvesAre) {
  XYZ const x(1, 0, 0), y(0, 1, 0);
  for (bool const isFlat : {true, false}) {
    // Both planes contain the x axis. When the second is tilted it passes 3 tolerances above the
    // top of the arc, and the planes meet only along the line from -x to x, the chord.
    double const slope = isFlat ? 0 : 3 * TessEpsCntrl().getVertexEps();
    XYZ const right(1, 2, 2 * slope), left(-1, 2, 2 * slope);
    BRepInput input;
    input.edges.emplace_back(new GArc(XYZ(), 1.0, x, y, UV(0, PI)));
    XYZ const below[] = {{-1, 0, 0}, {-1, -2, 0}, {1, -2, 0}, {1, 0, 0}}, above[] = {x, right, left, -x};
    // Edges 1 to 3 go round below the arc and 4 to 6 above it, each from one corner to the next;
    // the loops further down count on these numbers.
    for (auto const& corners : {below, above})
      for (int i : {0, 1, 2}) input.edges.emplace_back(new GLine(corners[i], corners[i + 1]));
    auto const addFace = [&](XYZ const& up, std::vector<BRepInput::CoEdge> const& loop) {
      input.faces.push_back({Owner<Surface>(new Plane(x, up, XYZ())), false, {loop}});
    };
    addFace(y, {{0, false}, {1, false}, {2, false}, {3, false}});
    // Divided by its length, as the tilted direction has to be a unit vector.
    addFace(XYZ(0, 1, slope) * (1 / std::hypot(1, slope)), {{0, true}, {4, false}, {5, false}, {6, false}});
    BRepBuilder builder(BRepType::OpenShell);
    input.addTo(builder);
    // Moving the arc onto both tilted planes would flatten it, so failure is the right outcome
    // there.
    ASSERT_EQ(builder.finish(), isFlat ? BRepBuilderOutcome::Success : BRepBuilderOutcome::Failure);
    // The first face is a rectangle of 2 by 2 with half a unit disc on top. An arc replaced by its
    // chord would leave only 4.
    if (isFlat) EXPECT_NEAR(getFace(*getGeometry(builder), 0)->computeArea(false), 4 + HALF_PI, 1e-2);
  }
}

// Whatever comes in: a valid body, a reported failure or a documented exception.
TEST(BRepBuilderTest, BadInputIsRefusedOrMended) {
  // The seed is fixed, so that a failing round can be run again.
  std::mt19937 random(7);
  double const tol = TessEpsCntrl().getVertexEps();
  auto const pick = [&](int n) { return static_cast<int>(random() % n); };
  auto const moveEdge = [&](BRepInput& input, double size) {
    // The last component is never zero, so the edge does move. Its neighbours stay where they are,
    // which opens gaps at both ends.
    XYZ const by(size * (pick(3) - 1), size * (pick(3) - 1), size);
    (void)input.edges[pick(static_cast<int>(input.edges.size()))]->move(by);
  };
  Owner<Geometry> const sources[] = {makeBox({2, 3, 4}), makeCylinder(1, 2), makeRoundedPrism()};
  int numFinished = 0, numFailed = 0, numRefused = 0;
  for (int round = 0; round < 120; ++round) {
    // Three rounds in a row put the same damage on each of the sources, and after 24 rounds the
    // pairs repeat. Round 25 has the cylinder with case 0.
    SCOPED_TRACE(round);
    BRepInput input(*sources[round % 3]);
    int const numFaces = static_cast<int>(input.faces.size());
    BRepInput::Face& face = input.faces[pick(numFaces)];
    switch (round / 3 % 8) {
      case 0:
        // Well below the tolerance, though an edge picked more than once may drift further.
        for (int i = 0; i < 5; ++i) moveEdge(input, 0.2 * tol);
        break;
      case 1:
        for (int i = 0; i < 5; ++i) moveEdge(input, 3 * tol);
        break;
      case 2:
        input.faces.erase(input.faces.begin() + pick(numFaces));
        break;
      case 3:
        face.isFlipped = !face.isFlipped;
        break;
      case 4:
        // The face is there twice, so its edges get more co-edges than they may have. Appending
        // may move the elements of the vector, so the reference must not be used afterwards.
        input.faces.push_back({face.surface->copy(/*copyEnvelope=*/false), face.isFlipped, face.loops});
        break;
      case 5:
        // Not a number makes every comparison false except inequality, so a check written the
        // wrong way round would let it pass.
        moveEdge(input, std::numeric_limits<double>::quiet_NaN());
        break;
      case 6:
        moveEdge(input, 1e18);
        break;
      case 7:
        // Breaks the order of the loop while every co-edge keeps its direction.
        std::swap(face.loops[0].front(), face.loops[0].back());
        break;
    }
    // 24 is even, so a pair of source and damage meets the same kind of body each time it returns.
    // Removal of faces is allowed in one of its five turns.
    BRepBuilder builder(round % 2 ? BRepType::Solid : BRepType::OpenShell);
    if (round % 5 == 0) builder.allowRemovalOfProblematicFaces();
    try {
      input.addTo(builder);
      // After a failure there is no result to take, so the round ends here.
      if (builder.finish() == BRepBuilderOutcome::Failure) {
        ++numFailed;
        continue;
      }
    } catch (ApplicationException const&) {
      // Any exception that is not an ApplicationException escapes and fails the test.
      ++numRefused;
      continue;
    }
    ++numFinished;
    // The kind is asked of the builder, so the result is validated as what the builder says it is.
    GeomValidationType const type = builder.getGeomType() == BRepType::Solid ? GVT_SOLID : GVT_OPEN_SHELL;
    EXPECT_TRUE(getGeometry(builder)->validate(type));
  }
  // The 120 rounds have to reach all three outcomes often enough; otherwise the checks above would
  // prove little.
  EXPECT_GT(numFinished, 20);
  EXPECT_GT(numFailed, 10);
  EXPECT_GT(numRefused, 10);
}

// The number of points grows with the root of the deviation. Co-edges may come without curves.
TEST(BRepBuilderTest, CoarseEdgesGetPointsFromTheirCurves) {
  Face face(nullptr, new Plane(XYZ(0, 0, 1), XYZ()), nullptr, /*normalFlipped=*/false);
  Face coplanar(nullptr, new Plane(XYZ(0, 0, 1), XYZ()), nullptr, /*normalFlipped=*/false);
  GArc const arc(XYZ(), 1.0, XYZ(1, 0, 0), XYZ(0, 1, 0), UV(0, 1));
  // The face on the other side runs along the edge backwards, so its co-edge gets the flipped arc.
  Owner<GCurve> const reversed = arc.copy();
  reversed->flip();
  for (Face* const other : {static_cast<Face*>(nullptr), &coplanar})
    for (auto const& [deviation, numPnts, hasCoEdgeCurves] :
         {std::tuple(4e-3, 24, true), std::tuple(4e-3, 24, false), std::tuple(1e-3, 10, true)}) {
      SCOPED_TRACE(testing::Message() << !!other << numPnts << hasCoEdgeCurves);
      Edge edge(nullptr, nullptr, &face, other, /*flip=*/false, /*is3DArc=*/false);
      // Ten points at equal steps along the arc. Both planes are z = 0 through the origin, so x
      // and y serve as the parameters on either side.
      for (int i = 0; i < 10; ++i) {
        XYZ pnt;
        arc.evaluate(/*normalized=*/true, i / 9.0, pnt);
        EdgePnt edgePnt;
        for (int const side : {0, 1}) edgePnt.set(side, UV(pnt.x, pnt.y));
        ASSERT_EQ(edge.addEdgePnt(edgePnt, false, true), ERR_SUCCESS);
      }
      edge.set3DArc(true);
      BRepBuilderInternals internals;
      auto const makeCoEdgeCurve = [&](GCurve const& curve) {
        // Without these curves the new points have to come from the edge's own curve, and the
        // numbers must be the same.
        return hasCoEdgeCurves ? SurfParamSpaceCurve::createFrom3DCurve(curve) : nullptr;
      };
      // The curves must be registered for the edge before it is refined.
      internals.addEdge(&edge, *BRepBuilderEdgeGeometry::create(arc), makeCoEdgeCurve(arc), makeCoEdgeCurve(*reversed));
      GeomValidationInfo info;
      // Stands in for what validation reports. A deviation of 4e-3 takes the edge from 10 points
      // to 24; one of 1e-3, equal to the second value, leaves the 10 alone.
      info.set(GVI_EDGE_TESSELLATION_TOO_COARSE, {}, {}, {deviation, 1e-3});
      (void)internals.retessellateEdge(&edge, info);
      EXPECT_EQ(edge.numPnts(), numPnts);
      EXPECT_TRUE(edge.is3DArc());
      for (int i = 0; i < edge.numPnts(); ++i) {
        // New points must lie on the circle itself. The middle of a chord between two of the first
        // points would be only cos(1/18), about 0.9985, from the centre.
        EXPECT_NEAR(vecLength2d(edge.getPnt(i)[0]), 1, 1e-9);
        if (other) EXPECT_LT(vecDist2d(edge.getPnt(i)[0], edge.getPnt(i)[1]), 1e-9);
      }
    }
}

}
