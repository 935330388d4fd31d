// What round bodies hide in prints, of others and of themselves.
#include <gtest/gtest.h>

#include <cmath>

#include "VHLR/printing/PrintedView.h"
#include "booleans/solid/SampleTextSolids.h"
#include "geomops/shells/GeometryServices.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "pictor/curves/splines/GNurbSpline.h"
#include "solids/blends/MultiSectionSweptBlendCreator.h"
#include "solids/helix/CreateHelixSolid.h"
#include "surfaces/ruled/RuledSurf.h"
#include "topology/SampleProfiles.h"
#include "topology/SampleRevolutions.h"
#include "topology/SampleSolids.h"
#include "topology/geometry/FaceIter.h"

namespace {

// From -y, with the origin in the middle of the page.
GView makeSideView(int pageSize, double dotsPerUnit) {
  double const centre[] = {pageSize / 2., -pageSize / 2.};
  return GView::makeParallel(XYZ(1, 0, 0), XYZ(0, 0, 1), XYZ(), dotsPerUnit, centre);
}

// The last of these scales shows it in the width of a dot and a half.
TEST(RoundBodiesTest, ColumnsHideWhatIsBehindThemAtEveryScale) {
  constexpr double RADIUS = 1, HEIGHT = 4;
  constexpr int NUM_LINES = 10;
  for (double const dotsPerUnit : {36., 7.2, 3.6, 1.8, 0.72}) {
    PrintedView print(800);
    print.m_view = makeSideView(800, dotsPerUnit);
    print.add(makeCylinder(RADIUS, HEIGHT));
    for (int i = 0; i < NUM_LINES; ++i) {
      double const share = (i + 0.5) / NUM_LINES, x = RADIUS * (2 * share - 1), z = HEIGHT * share;
      print.addLine({x, 5, -HEIGHT}, {x, 5, 2 * HEIGHT});
      print.addLine({-5 * RADIUS, 5, z}, {5 * RADIUS, 5, z});
    }
    print.print();
    double hidden = 0;
    for (int i = 0; i < 2 * NUM_LINES; ++i) {
      hidden += i % 2 ? 10 * RADIUS : 3 * HEIGHT;
      for (Rec::Entry const& line : print.getLines(ElementId(i + 2))) hidden -= vecDist(line.pnts[0], line.pnts[1]);
    }
    EXPECT_NEAR(hidden, NUM_LINES * (HEIGHT + 2 * RADIUS), 0.05 * NUM_LINES * HEIGHT) << dotsPerUnit;
  }
}

TEST(RoundBodiesTest, LargeOnesHaveNoMoreFacetsThanThePageCanShow) {
  PrintedView print(400);
  print.m_view = makeSideView(400, /*dotsPerUnit=*/1);
  print.add(makeSphere(150));
  long const numBefore = GContext::m_numDrawnTraingles;  // of all prints
  print.print();
  EXPECT_LT(GContext::m_numDrawnTraingles - numBefore, 20000);
}

// Upright lines, half a unit apart.
void setPattern(Face* face, XYZ const& place) {
  FillPattern pattern;
  pattern.m_grids.append(FillGrid{0, {0, 0.25}, 0.5, 0, {}});
  GFilling& filling = *face->getFillingForWrite();
  filling.setFlags(GFilling::ModelPattern);
  EXPECT_EQ(filling.placeFaceHatching(place, XYZ(0, 0, 1), 1, false, &pattern, ElementId(3), 0, false), ERR_SUCCESS);
}

// Where the first element shows them, but for its outlines at the radius.
std::vector<XYZ> findPatternLines(PrintedView const& print, double radius) {
  std::vector<XYZ> places;
  for (Rec::Entry const& line : print.getLines(ElementId(1))) {
    bool const isUpright = line.pnts.size() == 2 && std::fabs(line.pnts[0][0] - line.pnts[1][0]) < 1e-6;
    if (isUpright && std::fabs(line.pnts[0][0]) <= radius - 1e-3) places.push_back(line.pnts[0]);
  }
  return places;
}

// Upright pattern lines on the far side would stand between those on the near one.
TEST(RoundBodiesTest, WallsHideTheirOwnPatternBehindThem) {
  constexpr double RADIUS = 3, HEIGHT = 4;
  for (double const turn : {0.5, 1., HALF_PI}) {
    Owner<Geometry> wall = makeCylinder(RADIUS, HEIGHT);
    hideEdgesBetweenTangentFaces(wall.get(), /*edgeTags=*/nullptr, TENTH_DEGREE);
    for (int i : {0, 1}) setPattern(getFace(*wall, i), XYZ(i ? -RADIUS : RADIUS, 0, 0));
    Trf trf;
    ASSERT_EQ(trf.setToRotation(turn, XYZ(0, 0, 1)), ERR_SUCCESS);
    ASSERT_EQ(wall->transform(trf), ERR_SUCCESS);
    PrintedView print(600);
    print.m_view = makeSideView(600, /*dotsPerUnit=*/60);
    print.add(std::move(wall));
    print.print();
    std::vector<XYZ> const places = findPatternLines(print, RADIUS);
    for (XYZ const& place : places) EXPECT_LT(place.y, 0.01) << turn;
    EXPECT_NEAR(places.size(), PI * RADIUS / 0.5, 2);
  }
}

// The facets of a wall that bends inwards stand in front of its pattern.
TEST(RoundBodiesTest, NichesShowTheirWholePatternAtEveryScale) {
  for (double const dotsPerUnit : {36., 360., 720.}) {
    TaggedSolid niche = makeSolid("difference box -2 0 0 2 2 1 cylinder 0 0 -1 0 0 1 1 0 0 1 3");
    for (ActiveFaceIter it(niche.m_geom.get()); !it.isDone(); it.increment())
      if (!it.data()->isPlanar()) setPattern(it.data(), XYZ(0, 1, 0));
    PrintedView print(3000);
    print.m_view = makeSideView(3000, dotsPerUnit);
    print.add(std::move(niche.m_geom));
    print.print();
    EXPECT_EQ(findPatternLines(print, /*radius=*/1).size(), 6) << dotsPerUnit;
  }
}

// The seams of the side faces are the outlines. Where the page is fine, the facets beside them stand in front.
TEST(RoundBodiesTest, VasesHaveWholeOutlinesAtEveryScale) {
  constexpr double HEIGHT = 4;
  LocalGeomGenerator generator;
  Owner<Geometry> vase(new Geometry(TessEpsCntrl()));
  vase->setCurGeomGenerator(&generator);
  OwnerArr<CurveLoop> profiles;
  for (int const i : {0, 1, 2}) {
    profiles.append(makeCircleLoop(/*radius=*/i == 1 ? 1.5 : 1, /*firstId=*/11 + 10 * i));
    profiles[i]->move(XYZ(0, 0, i * HEIGHT / 2));
  }
  ASSERT_EQ(computeLoftGeometry(profiles, vase.get(), /*options=*/nullptr), ERR_SUCCESS);
  for (double const dotsPerUnit : {50., 300., 1000.}) {
    PrintedView print(10000);
    print.m_view = makeSideView(10000, dotsPerUnit);
    print.add(Owner<GNode>(vase->copyAllWithoutGeomGenerator()));
    print.print();
    double height = 0;  // of both sides; the rims are level
    for (Rec::Entry const& line : print.getLines(ElementId(1)))
      for (int i = 1; i < line.pnts.size(); ++i) height += std::abs(line.pnts[i][2] - line.pnts[i - 1][2]);
    EXPECT_NEAR(height, 2 * HEIGHT, 0.02) << dotsPerUnit;
  }
}

// Barrels along the line of sight, whose two parts meet where they are widest. Both parts are nearly straight, or only the far
// one, behind a rounded rim that touches a thin board.
TEST(RoundBodiesTest, WallsHideTheSeamsOfNearlyFlatFaces) {
  char const* const cases[][2] = {
      {"revolution 0 0 0 0 1 0 360 5 line 0 -1 0 arc 0.4999 -1 0 0.499975 -0.5 0 arc 0.5 0 0 0.499975 0.5 0 "
       "line 0.4999 1 0 line 0 1 0",
       "box -1 -1.5 -1 1 -1.2 1"},
      {"revolution 0 0 0 0 1 0 360 5 line 0 -0.05 0 arc 0.45 -0.05 0 0.485355 -0.035355 0 "
       "arc 0.5 0 0 0.499975 0.5 0 line 0.4999 1 0 line 0 1 0",
       "box -1 -0.08 -1 1 -0.05 1"}};
  for (auto const& [barrel, wall] : cases) {
    PrintedView print(1200);
    print.m_view = makeSideView(1200, /*dotsPerUnit=*/1000);
    for (char const* const text : {barrel, wall})
      print.add(Owner<GNode>(makeSolid(text).m_geom->copyAllWithoutGeomGenerator()));
    print.print();
    EXPECT_TRUE(print.getLines(ElementId(1)).empty()) << barrel;
  }
}

// Below it hardly bends, but for the rim where it is widest.
Owner<GNode> makeSplineBarrel(double radius) {
  Arr<WPoint> poles;
  for (UV const& pole : {UV(0.9, -0.9), UV(0.98, -0.5), UV(1, -0.02), UV(1, 0)})
    poles.append({radius * pole.u, 0, radius * pole.v, 1});
  Arr<double> knots(8);
  std::fill(knots.begin() + 4, knots.end(), 1.);
  auto* const spline = new GNurbSpline(/*degree=*/3, /*rational=*/false, /*periodic=*/false, poles, knots, /*tag=*/1);
  spline->boundCurve(0, 1);
  GArc const arc = makeProfileArc({-2 * radius, 0}, 3 * radius, 0, 0.15, /*id=*/2);
  XYZ bottom, top;
  spline->getEnd(0, bottom);
  arc.getEnd(1, top);
  Owner<CurveLoop> profile(new CurveLoop(/*open=*/false));
  profile->append(spline);
  profile->appendCopy(&arc);
  XYZ const corners[] = {top, {0, 0, top.z}, {0, 0, bottom.z}, bottom};
  for (int i = 0; i < 3; ++i) profile->append(new GLine(corners[i], corners[i + 1], /*tag=*/3 + i));
  return makeRevolvedSolid(std::move(profile), 0, TWO_PI);
}

// From below. The part in front bends less than the one behind, or less further on than at the seam: its facets reach further
// beyond the seam than its bend there tells.
TEST(RoundBodiesTest, BarrelsHaveTheirWholeOutlineWhereTheyAreWidest) {
  constexpr double RADIUS = 0.5;
  Owner<GNode> barrels[] = {
      Owner<GNode>(makeSolid("revolution 0 0 0 0 0 1 360 5 line 0 0 -1 arc 0.39898 0 -1 0.474937 0 -0.5 "
                             "arc 0.5 0 0 0.485355 0 0.035355 line 0.45 0 0.05 line 0 0 0.05")
                       .m_geom->copyAllWithoutGeomGenerator()),
      makeSplineBarrel(RADIUS)};
  for (Owner<GNode>& barrel : barrels) {
    SCOPED_TRACE(&barrel - barrels);
    PrintedView print(1200);
    double const centre[] = {600, -600};
    print.m_view = GView::makeParallel(XYZ(1, 0, 0), XYZ(0, -1, 0), XYZ(), /*dotsPerUnit=*/1000, centre);
    print.add(std::move(barrel));
    print.print();
    double length = 0;  // of what lies on the outline, as seen
    for (Rec::Entry const& line : print.getLines(ElementId(1)))
      for (int i = 1; i < line.pnts.size(); ++i) {
        XYZ const from(line.pnts[i - 1][0], line.pnts[i - 1][1], 0), to(line.pnts[i][0], line.pnts[i][1], 0);
        if (std::min(from.length(), to.length()) > 0.99 * RADIUS) length += (to - from).length();
      }
    EXPECT_NEAR(length, TWO_PI * RADIUS, 0.02);
  }
}

// Its leaves lie above each other, and the one below bends back behind the near one.
TEST(RoundBodiesTest, StraightOutlinesBehindTheirOwnFaceAreHidden) {
  Arr<XYZ> pnts, tangents;
  Arr<double> params;
  for (XYZ const& pnt : {XYZ(1, 0, 1), XYZ(8, 0, 0.7), XYZ(2, 0, 0.3), XYZ(6, 0, 0), XYZ(1.5, 0, -0.4)}) {
    params.append(pnts.size());
    pnts.append(pnt);
  }
  for (XYZ const& tangent : {XYZ(7, 0, 0), XYZ(0, 0, -0.8), XYZ(0, 0, -0.8), XYZ(0, 0, -0.8), XYZ(-4.5, 0, 0)})
    tangents.append(tangent);
  GHermiteSpline const profile(pnts, tangents, params, /*periodic=*/false);
  Owner<GCurve> const moved = profile.copy();
  Trf aside;
  aside.t[1] = 4;
  ASSERT_EQ(moved->transform(aside), ERR_SUCCESS);
  PrintedView print(1000);
  double const centre[] = {100, -500};
  print.m_view = GView::makeParallel(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(), /*s=*/60, centre);
  print.add(makePatch(Owner<Surface>(new RuledSurf(&profile, moved.get())), UV(0, 0), UV(1, 1)));
  print.print();
  std::vector<double> outlines;
  for (Rec::Entry const& line : print.getLines(ElementId(1)))
    if (line.pnts.size() == 2) outlines.push_back(std::round(line.pnts[0][0]));
  EXPECT_EQ(outlines, std::vector<double>{8});
}

// Seen from above, its inner outline passes beside a seam, and the facets beyond that stand in front of it.
TEST(RoundBodiesTest, SpiralHandrailsShowBothOutlines) {
  constexpr double RADIUS = 4, THICKNESS = 0.1, TURN = 2.5, SEAM = -0.03;
  Owner<CurveLoop> circle(new CurveLoop(/*open=*/false));
  for (int const i : {0, 1}) {
    GArc const half = makeProfileArc({RADIUS, 0}, THICKNESS, SEAM + i * PI, SEAM + (i + 1) * PI, /*tag=*/1 + i);
    circle->appendCopy(&half);
  }
  OwnerArr<CurveLoop> profile;
  profile.append(std::move(circle));
  LocalGeomGenerator generator;
  Owner<Geometry> rail(new Geometry(TessEpsCntrl()));
  rail->setCurGeomGenerator(&generator);
  ASSERT_EQ(createHelixSolid(XYZ(), XYZ(1, 0, 0), XYZ(0, 0, 1), profile, 0, TURN, /*height=*/3, rail.get(), 1, 1,
                             ElementId(), ElementId(), /*bUseExactHelix=*/true),
            ERR_SUCCESS);
  hideEdgesBetweenTangentFaces(rail.get(), /*edgeTags=*/nullptr, TENTH_DEGREE);
  PrintedView print(2000);
  double const centre[] = {1000, -1000};
  print.m_view = GView::makeParallel(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(), /*s=*/200, centre);
  print.add(Owner<GNode>(rail->copyAllWithoutGeomGenerator()));
  print.print();
  double lengths[2] = {0, 0};  // inside and outside, each with half of the rims at the ends
  for (Rec::Entry const& line : print.getLines(ElementId(1)))
    for (int i = 1; i < line.pnts.size(); ++i) {
      XYZ const from(line.pnts[i - 1]), to(line.pnts[i]), middle = (from + to) * 0.5;
      lengths[std::hypot(middle.x, middle.y) > RADIUS] += std::hypot(to.x - from.x, to.y - from.y);
    }
  for (int const i : {0, 1})
    EXPECT_NEAR(lengths[i], TURN * (RADIUS + (i ? THICKNESS : -THICKNESS)) + 4 * THICKNESS, 0.02);
}

}
