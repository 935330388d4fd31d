/*
 * Prints small scenes through the hidden-line context and compares what reaches the host with what
 * should be seen. Most tests fill a PrintedView, which numbers its elements from 1 in the order
 * they are added, call print() and read the log of the recording host. Points in that log are in
 * model coordinates, larger z is nearer in the default view, and face colors carry their
 * transparency in the top byte. Where a test has to act in the middle of a pass, printByHand()
 * takes the place of print(). The largest tests work out visibility on their own and compare it
 * sample by sample.
 */
#include "VHLR/printing/GContextVhlr.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <random>

#include "VHLR/bsp/FragmentCover.h"
#include "VHLR/clipping/GNodeClipper.h"
#include "VHLR/printing/PrintedView.h"
#include "VHLR/printing/PrintingModes.h"
#include "VHLR/quadtree/SampleBodies.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/planar/Polygons.h"
#include "pictor/curves/GPolyLine.h"
#include "pictor/draw/GGTag.h"
#include "pictor/draw/GImage.h"
#include "pictor/nodes/GPoint.h"
#include "pictor/nodes/brep/LoopEdges.h"
#include "topology/SampleSolids.h"

namespace {

TEST(GContextVhlrTest, AFaceHidesTheMiddleOfALine) {
  uint32_t const tinted = [] {
    uint32_t color = 0;
    for (int shift = 0; shift < 24; shift += 8)
      color |= ((FACE_COLOR >> shift & 0xFF) * 127 + (LINE_COLOR >> shift & 0xFF) * 128) / 255 << shift;
    return color;
  }();
  struct Piece {
    double from, to;
    uint32_t color;
  };
  // The face lies at z = 5 over x from 20 to 40. A line at z = 0 loses that stretch, one at z = 8
  // passes in front and stays whole. Under a half-clear face nothing is lost, but the covered
  // stretch is tinted and comes first.
  struct {
    double z;
    uint32_t transparency;
    std::vector<Piece> pieces;
  } const cases[] = {
      {0, 0, {{0, 20, LINE_COLOR}, {40, 60, LINE_COLOR}}},
      {8, 0, {{0, 60, LINE_COLOR}}},
      {0, 128, {{20, 40, tinted}, {0, 20, LINE_COLOR}, {40, 60, LINE_COLOR}}},
  };
  for (auto const& c : cases) {
    PrintedView view;
    view.addRectangle({20, -60}, {40, -40}, 5).style.faceColor |= c.transparency << 24;
    view.addLine({0, -50, c.z}, {60, -50, c.z});
    view.print();
    Arr<Rec::Entry> const lines = view.getLines(ElementId(2));
    ASSERT_EQ(lines.size(), int(c.pieces.size())) << c.z << " " << c.transparency;
    for (int i = 0; i < lines.size(); ++i) {
      Piece const& piece = c.pieces[i];
      EXPECT_EQ(lines[i].color, piece.color) << c.transparency;
      EXPECT_NEAR(lines[i].pnts.front()[0], piece.from, 1e-9);
      EXPECT_NEAR(lines[i].pnts.back()[0], piece.to, 1e-9);
      // Parameters are shares of the whole line, which is 60 long: the piece from 40 to 60 has 2/3
      // and 1. A cut must not start them afresh at 0.
      EXPECT_NEAR(lines[i].params[0], piece.from / 60, 1e-9);
      EXPECT_NEAR(lines[i].params[1], piece.to / 60, 1e-9);
    }
    // They come within one bracket, but for those under a clear face, which are drawn before all others.
    if (c.transparency) continue;
    Arr<Rec::Entry> const& log = view.m_host.log();
    auto const isLine = [&](Rec::Entry const& entry) {
      return entry.type == Rec::POLYLINE && entry.element == ElementId(2);
    };
    auto const isBegin = [](Rec::Entry const& entry) { return entry.type == Rec::ELEMENT_BEGIN; };
    EXPECT_TRUE(std::none_of(std::find_if(log.begin(), log.end(), isLine), log.end(), isBegin));
  }
}

// Calls back where an element has begun, in the first pass and then in the second.
void printByHand(PrintedView& view, std::function<void(bool isLinePass)> const& draw,
                 int passKind = PASS_KIND_HIDDEN_LINES) {
  GContextVhlr& context = view.m_context;
  GContextViewportInfo& info = view.m_viewports[0];
  info.siftFlags = SiftModelDefault;
  info.drawProvider = new GDrawProvider;
  // Entries of an earlier run are dropped, so a test may call this twice and look at the second
  // run alone.
  view.m_host.clear();
  // The polygon pass comes before the line pass, and both go through the same context, which
  // carries what it has gathered from one to the other. Pass, viewport and element are opened in
  // this order and closed in reverse.
  for (SiftLayer const pass : {SiftPolygonPass, SiftLinePass}) {
    GViewportPassRenderNode const passNode({info.viewportId, pass, passKind, {0, 0, 100, 100}, &info});
    // The element info is left at its defaults, so what is drawn here is found in the log under
    // ElementId() and not under a number.
    GElementRenderNode const element(RefPtr<GContextElementInfo>(new GContextElementInfo));
    context.drawViewportPassNodeBegin(passNode);
    context.drawViewportNodeBegin(GViewportRenderNode(info));
    context.drawElementNodeBegin(element);
    draw(pass == SiftLinePass);
    context.drawElementNodeEnd(element);
    context.drawViewportNodeEnd(GViewportRenderNode(info));
    context.drawViewportPassNodeEnd(passNode);
  }
}

// Returns the edge that two faces share, or null if the first loop of the face has none. Either
// side of an edge may be the neighbour, so both are compared.
GEdge const* findEdge(GFace const& face, GFace const& neighbour) {
  for (GEdge const* edge : LoopEdges(*face.getFirstGLoop()))
    if (edge->getFace(0) == &neighbour || edge->getFace(1) == &neighbour) return edge;
  return nullptr;
}

TEST(GContextVhlrTest, LinesTakeOverTheStateOfWhatIsDrawn) {
  Owner<Geometry> const box = makeBox();
  // Seen from -y, a little to the right.
  GEdge const* const edge = findEdge(*getFace(*box, 3), *getFace(*box, 4));
  GEdge const* const innerEdge = findEdge(*getFace(*box, 2), *getFace(*box, 3));
  GPoint const point;
  // What the attribute of a line should look like for each kind of node. isShared tells that a
  // second request within the same node gives the same object instead of a new one; hasFaceId,
  // that the line carries the id of the current face instead of 0.
  struct {
    uint32_t header;
    GNode const* object;
    GLineTypeVhlr type;
    bool isHorizon, isShared, hasFaceId;
  } const cases[] = {
      {GCurveRenderNode::HEADER, edge, VhlrLineCurve, false, false, false},
      {GPolymeshBoundaryRenderNode::HEADER, edge, VhlrLinePolymesh, false, true, true},
      {GFaceSilhouettesRenderNode::HEADER, edge, VhlrLineSilhouette, true, false, false},
      {GFaceFillingRenderNode::HEADER, edge, VhlrLineFaceFilling, false, true, false},
      {GFaceEdgeRenderNode::HEADER, edge, VhlrLineEdge, true, false, false},
      {GFaceEdgeRenderNode::HEADER, innerEdge, VhlrLineEdge, false, false, false},
      {GPointRenderNode::HEADER, &point, VhlrLinePoint, false, false, false},
  };
  PrintedView view;
  // Right and up make (0.6, -0.8, 0) the direction towards the viewer. Seen from there, the edge
  // between faces 3 and 4 lies on the outline of the box and the one between 2 and 3 doesn't,
  // which is all that sets the two edge cases apart.
  view.m_view = GView::makeParallel(XYZ(0.8, 0.6, 0), XYZ(0, 0, 1), XYZ(), 1, XYZ());
  printByHand(view, [&](bool isLinePass) {
    if (!isLinePass) return;
    for (auto const& c : cases) {
      view.m_context.incNumEnt();
      GGroupRenderNode const node(c.header, SiftModelDefault, c.object);
      view.m_context.drawGroupNodeBegin(node);
      // The reference is held during the checks. Without it the first attribute could be freed and
      // a new one be created at the same address, and the comparison of pointers below would take
      // them for one.
      RefPtr<GLineAttrVhlr> const attr = view.m_context.getOrCreateLineAttr();
      EXPECT_EQ(attr->getLineType(), c.type);
      EXPECT_EQ((attr->m_flags & GLineAttrVhlr::LF_HORIZON) != 0, c.isHorizon) << c.type;
      EXPECT_EQ(view.m_context.getOrCreateLineAttr().get() == attr.get(), c.isShared) << c.type;
      EXPECT_EQ(attr->m_faceId, c.hasFaceId ? view.m_context.findCrFaceId() : 0) << c.type;
      EXPECT_EQ(attr->m_object, c.object);
      view.m_context.drawGroupNodeEnd(node);
      // Once the node has ended, new lines are plain curves again. Type and horizon flag are kept
      // in the same word, so this also shows that no flag is left over.
      EXPECT_EQ(view.m_context.getOrCreateLineAttr()->m_flags, VhlrLineCurve);
    }
  });
}

TEST(GContextVhlrTest, PolylinesKeepTheirParametersAndAttributes) {
  Arr<double[3]> points;
  for (int i = 0; i < 5; ++i) points.append(XYZ(10 + 10 * i, -50 + i % 2, 0));
  // Parameters 0 to 4 cover the four segments. The first fraction skips half of the first segment
  // and the second keeps a quarter of the last, so the host should see 0 + 0.5 and 3 + 0.25 =
  // 3.25.
  double const params[2] = {0, 4}, fractions[2] = {0.5, 0.25};
  GLineWidthRenderNode width(50);
  // With this flag set, the width of 50 arrives at the host as 0.5.
  width.header |= RF_WIDTH_IS_MODEL_LENGTH;
  GLinePatternRenderNode pattern;
  pattern.id = 7;
  PrintedView view;
  auto const draw = [&](bool isLinePass) {
    if (!isLinePass) return;
    view.m_context.drawLineWidthNode(width);
    view.m_context.drawLinePatternNode(pattern);
    view.m_context.output()->drawPolyline(points, params, fractions, /*filled=*/false);
  };
  printByHand(view, draw);
  Arr<Rec::Entry> const lines = view.getLines(ElementId());
  ASSERT_EQ(lines.size(), 1);
  EXPECT_EQ(lines[0].pnts.size(), 5);
  EXPECT_EQ(lines[0].params[0], 0.5);
  EXPECT_EQ(lines[0].params[1], 3.25);
  EXPECT_EQ(lines[0].width, 0.5);
  EXPECT_EQ(lines[0].pattern, 7);

  // Without an engine there is nowhere to draw to.
  printByHand(view, draw, /*passKind=*/PASS_KIND_HIDDEN_LINES + 1);
  EXPECT_TRUE(view.getLines(ElementId()).empty());
}

// Plays the log back as a painter would: the last region that holds p gives the color, and bare
// paper is white. Colors are taken as they are, not blended, so mixing what shines through has to
// be done before a region reaches the host.
uint32_t getPaintedColor(Rec const& host, XYZ const& p) {
  uint32_t color = 0xFFFFFF;
  for (Rec::Entry const& entry : host.log()) {
    if (entry.type != Rec::REGION) continue;
    bool isInside = false;
    int first = 0;
    // An entry holds several rings in one list of points, with their sizes in counts. Each ring
    // that holds p switches the answer, so a point within a hole is inside twice and ends up
    // outside.
    for (int const count : entry.counts) {
      isInside ^= pntInsidePolygon3d(count, entry.pnts.data() + first, p);
      first += count;
    }
    if (isInside) color = entry.color;
  }
  return color;
}

// Whatever the order of their elements. The panes lie over one another, a wall and the paper, each in part.
TEST(GContextVhlrTest, PanesHaveTheColorOfTheLightThatComesThrough) {
  struct Sheet {
    UV low, high;
    double z;
    uint32_t color;
  };
  // Listed from the farthest to the nearest, which the blending below relies on. The first is
  // opaque, the others let light through.
  std::vector<Sheet> const sheets = {{{20, -80}, {60, -40}, 1, 0x2000C0},
                                     {{10, -70}, {50, -30}, 5, 0x8000FF00},
                                     {{40, -60}, {80, -20}, 7, 0x60FF8000},
                                     {{30, -50}, {90, -10}, 9, 0xC00080FF}};
  // next_permutation() starts from the sorted order and stops when it is back there, so all 24
  // orders are printed.
  std::vector<int> order = {0, 1, 2, 3};
  do {
    for (int const displayStyle : {0, 3}) {
      PrintedView view;
      // The viewport only gets a pointer, so the display settings have to live until print() is
      // done.
      ViewDisplayMgr const display(displayStyle);
      view.m_viewports[0].displayMgr = &display;
      for (int const i : order)
        view.addRectangle(sheets[i].low, sheets[i].high, sheets[i].z).style.faceColor = sheets[i].color;
      view.print();
      // Sheets begin and end at multiples of 10 and samples lie halfway between, so none falls on
      // an edge. At (45, -55), for example, the first three sheets lie over one another: the wall
      // replaces the white of the paper, then both panes are blended over it.
      for (double x = 5; x < 100; x += 10)
        for (double y = -95; y < 0; y += 10) {
          uint32_t expected = 0xFFFFFF;
          for (Sheet const& sheet : sheets)
            if (x > sheet.low.u && x < sheet.high.u && y > sheet.low.v && y < sheet.high.v)
              expected = blendColors(expected, sheet.color);
          EXPECT_EQ(getPaintedColor(view.m_host, XYZ(x, y, 0)), expected)
              << testing::PrintToString(order) << " " << displayStyle << " at " << x << ", " << y;
        }
    }
  } while (std::next_permutation(order.begin(), order.end()));
}

// The wall is older. Neither hides the other.
TEST(GContextVhlrTest, FilmsTintWhatTheyLieOn) {
  constexpr uint32_t WALL = 0x2000C0, FILM = 0x8000FF00;
  // In the first two cases wall and film are level and only their age tells them apart. In the
  // last the wall is nearer, at 9 against 5, but its layer puts it beneath the film all the same.
  struct {
    SiftLayer wallLayer;
    double z;
    int displayStyle;
  } const cases[] = {{SiftModelDefault, 5, 0}, {SiftModelDefault, 5, 3}, {SiftUnderlay, 9, 0}};
  for (auto const& [wallLayer, z, displayStyle] : cases) {
    SCOPED_TRACE(testing::Message() << "depth " << z << ", style " << displayStyle);
    PrintedView view;
    ViewDisplayMgr const display(displayStyle);
    view.m_viewports[0].displayMgr = &display;
    GDrawnElement& wall = view.addRectangle({10, -70}, {50, -30}, z);
    wall.style.faceColor = WALL;
    wall.layer = wallLayer;
    view.addRectangle({20, -80}, {60, -40}, 5).style.faceColor = FILM;
    view.print();
    // At y = -50 the wall covers x from 10 to 50 and the film 20 to 60: the three samples meet the
    // wall alone, both, and the film over bare paper.
    EXPECT_EQ(getPaintedColor(view.m_host, XYZ(15, -50, 0)), WALL);
    EXPECT_EQ(getPaintedColor(view.m_host, XYZ(30, -50, 0)), blendColors(WALL, FILM));
    EXPECT_EQ(getPaintedColor(view.m_host, XYZ(55, -50, 0)), blendColors(0xFFFFFF, FILM));
  }
}

// On the floor, which is the oldest, lie a film and a mat, and under the mat a tile. Rounding has moved their corners up and
// down.
TEST(GContextVhlrTest, WhatLiesOnAFloorIsSeenFromWithinTheRoom) {
  constexpr uint32_t FLOOR = 0x2000C0, FILM = 0x8000FF00, TILE = 0x80A0C0, MAT = 0x404040;
  // Each sheet spans y from start to end and x to halfWidth on either side. Its corners lie above
  // and below the floor in turn, by trace. Tile and mat have opposite signs, so the tile rises
  // above the mat in places, yet the mat is newer and has to hide it.
  struct {
    double start, end, halfWidth, trace;
    uint32_t color, shown;
  } const sheets[] = {{1, 20, 5, 0, FLOOR, FLOOR},
                      {3, 6, 2, 2e-5, FILM, blendColors(FLOOR, FILM)},
                      {7, 12, 2, 2e-5, TILE, MAT},
                      {7, 13, 3, -2e-5, MAT, MAT}};
  for (int const displayStyle : {0, 3}) {
    PrintedView view(1000);
    ViewDisplayMgr const display(displayStyle);
    view.m_viewports[0].displayMgr = &display;
    double const centre[] = {500, -500};
    // The eye is 2 above the floor and looks level along y, so the sheets are seen at a flat
    // angle, where small differences in height are hardest to judge.
    view.m_view = GView::makePerspective(XYZ(0, 0, 2), XYZ(1, 0, 0), XYZ(0, 0, 1), /*f=*/500, 0.1, 1000, centre);
    for (auto const& sheet : sheets) {
      Owner<GPolyMesh> node(new GPolyMesh);
      FacetedTopology& mesh = *node->getFacetedTopologyForWrite();
      mesh.addPoint(XYZ(-sheet.halfWidth, sheet.start, sheet.trace));
      mesh.addPoint(XYZ(sheet.halfWidth, sheet.start, -sheet.trace));
      mesh.addPoint(XYZ(sheet.halfWidth, sheet.end, sheet.trace));
      mesh.addPoint(XYZ(-sheet.halfWidth, sheet.end, -sheet.trace));
      for (auto const& facet : {std::array{0, 1, 2}, std::array{0, 2, 3}}) mesh.addFacet(facet.data());
      view.add(std::move(node)).style.faceColor = sheet.color;
    }
    view.print();
    // Samples lie 1 beyond the near edge of each sheet: y = 2 meets the bare floor, 4 the film,
    // and 8 both tile and mat, which show the mat.
    for (auto const& sheet : sheets)
      for (double const x : {-0.5, 0.5})
        EXPECT_EQ(getPaintedColor(view.m_host, XYZ(x, sheet.start + 1, 0)), sheet.shown) << displayStyle << " " << x;
  }
}

// Depths on the page are too close to tell them apart.
TEST(GContextVhlrTest, CoatsOnDistantFloorsHideNewerFloors) {
  constexpr uint32_t COAT = 0x2000C0;
  PrintedView view(1000);
  ViewDisplayMgr const display(3);
  view.m_viewports[0].displayMgr = &display;
  double const centre[] = {500, -500};
  view.m_view = GView::makePerspective(XYZ(0, 0, 100), XYZ(1, 0, 0), XYZ(0, 1, 0), /*f=*/5000, 0.1, 1000, centre);
  // The coat is older and only 0.004 nearer to an eye at a height of 100. Were the two taken to be
  // level, the newer floor would win.
  view.addRectangle({-5, -5}, {5, 5}, 0.004).style.faceColor = COAT;
  view.addRectangle({-5, -5}, {5, 5}, 0);
  view.print();
  EXPECT_EQ(getPaintedColor(view.m_host, XYZ(1, 2, 0)), COAT);
}

// The host draws the picture itself, where nothing else is painted. A newer mat covers the wall, but not the picture.
TEST(GContextVhlrTest, PicturesStayVisibleOnWalls) {
  // NOTHING is what getPaintedColor() returns where no region was painted. Finding it within the
  // picture means that wall and mat were both cut out around it.
  constexpr uint32_t WALL = 0x2000C0, MAT = 0x404040, NOTHING = 0xFFFFFF;
  for (int const displayStyle : {0, 3}) {
    PrintedView view;
    ViewDisplayMgr const display(displayStyle);
    view.m_viewports[0].displayMgr = &display;
    view.addRectangle({10, -90}, {90, -10}, 0).style.faceColor = WALL;
    Trf place;
    // The place is the middle of the picture, which is 20 wide and so covers x from 30 to 50. The
    // mat starts at 40 and overlaps its right half, where the sample at 45 still has to be free.
    std::ranges::copy(std::array{40., -50., 0.}, place.t);
    view.add(
        Owner<GNode>(new GImage(place, XYZ(1, 0, 0), XYZ(0, 1, 0), /*width=*/20, /*height=*/20, /*hasData=*/true)));
    view.addRectangle({40, -55}, {70, -45}, 0).style.faceColor = MAT;
    view.print();
    for (auto const& [x, color] : {std::pair(20, WALL), {35, NOTHING}, {45, NOTHING}, {60, MAT}})
      EXPECT_EQ(getPaintedColor(view.m_host, XYZ(x, -50, 0)), color) << displayStyle << " at " << x;
  }
}

TEST(GContextVhlrTest, TagsAreDrawnInFrontUnlessTheirAnchorIsHidden) {
  struct {
    double z;
    bool isDrawn;
  } const cases[] = {{0, false}, {5, true}, {9, true}};  // the second lies on the face
  for (auto const& c : cases) {
    PrintedView view;
    // The face is as white as the paper and leaves no region in the log, so a region found below
    // can only come from the tag.
    view.addRectangle({20, -60}, {60, -20}, 5).style.faceColor = 0xFFFFFF;
    GGTag* const tag = new GGTag(XYZ(40, -40, c.z));
    tag->attachSubNode(makeSheet({{{30, -50}, {50, -50}, {50, -30}, {30, -30}}}).release());
    view.add(Owner<GNode>(tag));
    view.print();
    EXPECT_EQ(view.m_host.count(Rec::REGION) > 0, c.isDrawn) << c.z;
  }
}

// The line starts where the plane of the wall vanishes, and runs in front of the wall and on through its plane.
TEST(GContextVhlrTest, AWallAlongTheViewHidesNothingInFrontOfIt) {
  PrintedView view;
  view.m_view = GView::makePerspective(XYZ(0, 0, 50), XYZ(1, 0, 0), XYZ(0, 1, 0), /*f=*/200, 10, 90, XYZ(50, -50, 0));
  // The wall stands in the plane x = 10 and reaches up to z = 0. The line runs at z = 5, so it is
  // nearer wherever the two overlap on the page, and its whole length of 11 has to come out in one
  // piece.
  view.addLine({0, 0, 5}, {11, 0, 5});
  Owner<GPolyMesh> wall(new GPolyMesh);
  FacetedTopology& mesh = *wall->getFacetedTopologyForWrite();
  for (XYZ const& corner : {XYZ(10, -10, -20), XYZ(10, -10, 0), XYZ(10, 10, 0), XYZ(10, 10, -20)})
    mesh.addPoint(corner);
  for (auto const& facet : {std::array{0, 1, 2}, std::array{0, 2, 3}}) mesh.addFacet(facet.data());
  view.add(std::move(wall));
  view.print();
  // Both triangles of the wall are painted as a single region.
  EXPECT_EQ(view.m_host.count(Rec::REGION), 1);
  Arr<Rec::Entry> const lines = view.getLines(ElementId(1));
  ASSERT_EQ(lines.size(), 1);
  EXPECT_NEAR(lines[0].pnts.back()[0] - lines[0].pnts.front()[0], 11, 1e-6);
}

TEST(GContextVhlrTest, RoomsOfTrianglesHideWhatIsOutside) {
  PrintedView view;
  view.m_view =
      GView::makePerspective(XYZ(50, -50, 100), XYZ(1, 0, 0), XYZ(0, 1, 0), /*f=*/100, 10, 190, XYZ(50, -50, 0));
  Owner<GPolyMesh> room = makeMeshBox({20, -80, 50}, {80, -20, 150});
  // The eye is at z = 100, inside the room, and sees its facets from behind. They have to count
  // nevertheless, or the floor at z = 50 would not hide the line at z = 0.
  room->getFacetedTopologyForWrite()->setAdmitsBackFacets(true);
  view.add(std::move(room));
  view.addLine({40, -50, 0}, {60, -50, 0});
  view.print();
  EXPECT_TRUE(view.getLines(ElementId(2)).empty());
}

// Its facets are too small to count on the page, all but those below.
TEST(GContextVhlrTest, FinelyMeasuredGroundHidesWhatIsBelow) {
  // The grid has 21 by 21 points at a distance of 1, numbered row by row, and TIP is the index of
  // the one point added after them, 9 below the middle.
  constexpr int N = 20, TIP = (N + 1) * (N + 1);
  Owner<GPolyMesh> ground(new GPolyMesh);
  FacetedTopology& mesh = *ground->getFacetedTopologyForWrite();
  auto const addFacet = [&](int a, int b, int c) { mesh.addFacet(std::array{a, b, c}.data()); };
  for (int i = 0; i < TIP; ++i) mesh.addPoint(XYZ(40 + i % (N + 1), -60 + i / (N + 1), 0));
  mesh.addPoint(XYZ(50, -50, -9));
  for (int i = 0; i < N; ++i) {
    for (int k = i * (N + 1); k < i * (N + 1) + N; ++k) {
      // Two triangles for each cell, split along the diagonal from k to k + N + 2 and facing up.
      addFacet(k, k + 1, k + N + 2);
      addFacet(k, k + N + 2, k + N + 1);
    }
    int const left = i * (N + 1), right = left + N, last = N * (N + 1) + i;
    // One triangle on each of the four borders joins it to the tip and closes the body from below.
    // These run the other way round, so that they face down, and are about ten times as large on
    // the page as those of the grid.
    addFacet(TIP, i + 1, i);
    addFacet(TIP, last, last + 1);
    addFacet(TIP, left, left + N + 1);
    addFacet(TIP, right + N + 1, right);
  }
  // From above, the facets below are seen from behind, and they are the ones that have to hide the
  // line.
  mesh.setAdmitsBackFacets(true);
  PrintedView view;
  view.add(std::move(ground));
  view.addLine({45, -50, -20}, {55, -50, -20});
  view.print();
  EXPECT_TRUE(view.getLines(ElementId(2)).empty());
}

TEST(GContextVhlrTest, TheClipperOfAViewCutsWhatIsPrinted) {
  Arr<double[3]> plane;
  // A point on the plane and a normal towards the kept side: what has x up to 30 remains. Of the
  // line that leaves 0 to 30, and the face hides it from 20 on.
  for (XYZ const& v : {XYZ(30, 0, 0), XYZ(-1, 0, 0)}) plane.append(v);
  GNodeClipper clipper(plane);
  PrintedView view;
  view.m_view.setClipper(&clipper);
  view.addLine({0, -50, 0}, {60, -50, 0});
  view.addRectangle({20, -60}, {60, -40}, 5);
  view.print();
  Arr<Rec::Entry> const lines = view.getLines(ElementId(1));
  ASSERT_EQ(lines.size(), 1);
  EXPECT_NEAR(lines[0].pnts.back()[0], 20, 1e-9);
}

TEST(GContextVhlrTest, SomeElementsGoToTheHostAsTheyAre) {
  PrintedView view;
  // With this flag set, the host receives the line as geometry instead of pieces.
  view.addLine({0, -50, 0}, {60, -50, 0}).passThrough = true;
  view.print();
  EXPECT_EQ(view.m_host.count(Rec::GEOMETRY), 1);
}

TEST(GContextVhlrTest, FilledPolylinesArePaintedWhereTheyAreSeen) {
  PrintedView view;
  view.addRectangle({20, -60}, {40, -40}, 5);
  Owner<GPolyLine> square(new GPolyLine);
  Arr<XYZ> corners;
  for (XYZ const& corner : {XYZ(20, -60, 0), XYZ(60, -60, 0), XYZ(60, -40, 0), XYZ(20, -40, 0)}) corners.append(corner);
  square->setCoord(corners);
  square->m_filled = true;
  view.add(std::move(square));
  view.print();
  double area = 0;
  for (Rec::Entry const& entry : view.m_host.log()) {
    if (entry.type != Rec::REGION || entry.element != ElementId(2)) continue;
    // The square measures 40 by 20 and the face hides its left half, which leaves 400. The sign of
    // an area depends on the direction of the ring, hence fabs().
    area += std::fabs(getRegionArea(entry));
    EXPECT_EQ(entry.color, LINE_COLOR);
  }
  EXPECT_NEAR(area, 400, 1e-6);
  EXPECT_TRUE(view.getLines(ElementId(2)).empty());
}

TEST(GContextVhlrTest, TheOutputForSolidLinesTakesNothingElse) {
  PrintedView view;
  DbgReportCapture const reports;
  double const params[2] = {0, 1};
  printByHand(view, [&](bool isLinePass) {
    if (!isLinePass) return;
    GOutput& output = *view.m_context.solidOutput();
    // A second request gives the same output again. It accepts lines; the point drawn below is
    // answered with a report and leaves nothing in the log.
    EXPECT_EQ(view.m_context.solidOutput(), &output);
    output.drawLine(XYZ(10, -10, 0), XYZ(20, -10, 0), params);
    output.drawPoint(XYZ());
  });
  EXPECT_EQ(view.getLines(ElementId()).size(), 1);
  EXPECT_EQ(reports.count("Not implemented in this context."), 1);
}

// Some hosts compare depths, which must not hide what was found visible.
class DepthHost : public Rec {
 public:
  static constexpr uint32_t OWN_DEPTHS = 0x2270078 | 1;
  std::map<int, uint32_t> m_depths;  // in force when something of a type is drawn

  // Sets the host's own depth state before any context exists, so the test can tell whether it is
  // in force again after drawing.
  DepthHost() {
    GZBufferAttrRenderNode node;
    node.data[2] = OWN_DEPTHS;
    (void)drawZBufferAttrNode(node);
  }
  int getAPIType() const override { return 3; }
  // Notes the depth state under which things were drawn. Whatever has been added to the log since
  // the last color node was drawn under the state read at that node, so m_lastDepths is credited
  // first and only then renewed. Things drawn after the very last color node would go unnoticed.
  GRenderResults drawColorNode(GColorRenderNode const& node) override {
    for (int const type : {LINE, POLYLINE, REGION}) {
      if (count(type) > m_counts[type]) m_depths[type] = m_lastDepths;
      m_counts[type] = count(type);
    }
    m_lastDepths = getZBufferAttrNode().data[2];
    return Rec::drawColorNode(node);
  }

 private:
  std::map<int, int> m_counts;
  uint32_t m_lastDepths = 0;
};

TEST(GContextVhlrTest, HostsWithDepthsGetThemBack) {
  PrintedView view;
  view.addRectangle({20, -60}, {40, -40}, 5);
  view.addLine({0, -50, 0}, {60, -50, 0});
  DepthHost host;
  GContextVhlr context(&host);
  view.drawInto(context);
  EXPECT_EQ(host.m_depths[Rec::REGION], 0x1D80001u);
  EXPECT_EQ(host.m_depths[Rec::POLYLINE], 0x1D80021u);
  // Regions and polylines were drawn under states of the context's choosing; in the end the host
  // has its own back.
  EXPECT_EQ(host.getZBufferAttrNode().data[2], DepthHost::OWN_DEPTHS);
}

// What needs no hidden-line work arrives at the host, whose answer counts for what it draws.
class ReceivingHost : public Rec {
 public:
  std::string m_received;

  GRenderResults drawMatrixNode(GMatrixRenderNode const&) override { return receive("matrix "); }
  GRenderResults drawImposterNode(GImposterRenderNode const&) override { return receive("imposter "); }
  GRenderResults drawDirectContext3DNode(GDirectContext3DRenderNode const&) override { return receive("direct "); }
  void drawBackground(ARasterImage*, CRect const& from, CRect const& to, VectorizationType type) override {
    // The two rectangles and the type arrive with the values 1, 2 and 3 that the test passes in.
    EXPECT_EQ(from.right + to.right + type, 1 + 2 + 3);
    (void)receive("background ");
  }
  void clearBackground(CRect const&, uint32_t color) override {
    EXPECT_EQ(color, 0xFFu);
    (void)receive("clear ");
  }
  void flush() override { (void)receive("flush "); }

 private:
  // Answers with something other than GRenderOk, so a caller's result shows whether it comes from
  // the host or from the context itself.
  GRenderResults receive(char const* what) {
    m_received += what;
    return GRenderHidden;
  }
};

TEST(GContextVhlrTest, TheRestGoesToTheHost) {
  ReceivingHost host;
  GContextVhlr context(&host);
  // The matrix reaches the host as well, but here the context gives its own answer. For the next
  // two the host's answer is returned.
  EXPECT_EQ(context.drawRenderNode(GMatrixRenderNode()), GRenderOk);
  EXPECT_EQ(context.drawRenderNode(GImposterRenderNode()), GRenderHidden);
  EXPECT_EQ(context.drawRenderNode(GDirectContext3DRenderNode()), GRenderHidden);
  context.drawBackground(nullptr, {0, 0, 1, 0}, {0, 0, 2, 0}, 3);
  context.clearBackground({}, 0xFF);
  context.flush();
  EXPECT_EQ(host.m_received, "matrix imposter direct background clear flush ");

  GMaterialRenderNode material;
  material.material = new GDrawProvider;  // anything that is counted
  GCommAttrRenderNode attributes;
  attributes.data[2] = 7;
  (void)context.drawRenderNode(material);
  (void)context.drawRenderNode(attributes);
  // Attributes are kept by the context and passed on, so both must know them.
  for (GContext const* each : std::initializer_list<GContext const*>{&context, &host}) {
    EXPECT_EQ(each->getMaterialNode().material.get(), material.material.get());
    EXPECT_EQ(each->getCommAttrNode().data[2], 7u);
  }
  context.reset();
  EXPECT_FALSE(context.getMaterialNode().material);

  // No pass has begun, so the output hands regions and images straight to the host.
  GOutput& output = *context.output();
  Arr<int> counts;
  Arr<double[3]> corners;
  counts.append(3);
  for (XYZ const& corner : {XYZ(0, 0, 0), XYZ(1, 0, 0), XYZ(0, 1, 0)}) corners.append(corner);
  output.drawRegion(counts, corners);
  GBitmap const bitmap(XYZ(1, 2, 3));
  output.drawBitmap({&bitmap});
  EXPECT_EQ(host.count(Rec::REGION), 1);
  EXPECT_EQ(host.count(Rec::IMAGE), 1);
}

TEST(GContextVhlrTest, TheHostSharesItsSettings) {
  PrintedView view;
  GContextVhlr& context = view.m_context;
  context.setViewRect(800, 600);
  context.setDpi(300);
  context.setContextType(4);
  context.setCanvasAlgoType(5);
  for (GContext const* each : std::initializer_list<GContext const*>{&context, &view.m_host}) {
    EXPECT_EQ(each->getViewRect().right, 800);
    EXPECT_EQ(each->getViewRect().bottom, 600);
    EXPECT_EQ(each->getDpi(), 300);
    EXPECT_EQ(each->getContextType(), 4);
    EXPECT_EQ(each->getCanvasAlgoType(), 5);
  }
  EXPECT_EQ(context.getAuxOperations(), 25u);
}

TEST(GContextVhlrTest, PointsComeBackFromThePage) {
  double const centre[2] = {50, -50};
  GView const parallel = GView::makeParallel(XYZ(0.6, 0.8, 0), XYZ(0, 0, 1), XYZ(1, 2, 3), 10, centre);
  GView const perspective = GView::makePerspective(XYZ(0, 0, 50), XYZ(1, 0, 0), XYZ(0, 1, 0), 100, 10, 90, centre);
  // A view broken into two halves, of which the right one is moved by (20, 5). The point falls
  // into that half, both for the whole broken view and for the view of this part alone, so both
  // should show it at the same shifted place.
  ViewLayout layout;
  layout.m_parts.append({{0, -100}, {50, 0}, {0, 0}});
  layout.m_parts.append({{50, -100}, {100, 0}, {20, 5}});
  GView broken = parallel, piece = parallel;
  broken.setLayout(layout, -1);
  piece.setLayout(layout, 1);
  XYZ const point(1.5, 2.5, 4);
  XYZ whole;
  parallel.getLocalToPage().transformPoint(point, whole);
  for (GView const* const view : std::initializer_list<GView const*>{&parallel, &perspective, &broken, &piece}) {
    PrintedView print;
    print.m_view = *view;
    GContextViewportInfo info;
    info.view = &print.m_view;
    print.m_context.setViewportInfo(&info);
    XYZ onPage, back;
    print.m_context.localToPage(point, onPage);
    print.m_context.pageToLocal(onPage, back);
    EXPECT_TRUE(almostEqual(back, point));
    if (view == &broken || view == &piece) EXPECT_TRUE(almostEqual(onPage, whole + XYZ(20, 5, 0)));
    // What is divided on the way to the page is multiplied on the way back.
    EXPECT_NEAR(print.m_context.pageToLocal(print.m_context.localToPage(3, point), onPage), 3, 1e-9);
  }
}

// Whether one of the stretches holds x, and how far the nearest end is.
bool isCovered(std::vector<std::pair<double, double>> const& stretches, double x, double* distToEnd) {
  // All stretches are visited even after a hit, since a later one may have a nearer end. distToEnd
  // is only ever lowered, so the caller has to start it with a large value. The ends themselves
  // don't count as covered.
  bool result = false;
  for (auto const& [from, to] : stretches) {
    result = result || (x > from && x < to);
    *distToEnd = std::min({*distToEnd, std::fabs(x - from), std::fabs(x - to)});
  }
  return result;
}

TEST(GContextVhlrTest, ManyFacesHideWhatIsBehindThem) {
  constexpr int NUM_FACES = 600, NUM_LINES = 100;
  PrintedView view;
  struct Face {
    int x0, x1, y0, y1, z;
  };
  std::vector<Face> faces;
  // A fixed seed, so that each run gets the same scene.
  std::mt19937 random(7);
  auto const pick = [&](int low, int high) { return std::uniform_int_distribution<>(low, high)(random); };
  while (faces.size() < NUM_FACES) {
    int const x = 4 * pick(0, 23), y = -4 * pick(1, 24);
    Face const& face = faces.emplace_back(Face{x, x + 4 * pick(1, 3), y, y + 4, pick(1, 50)});
    view.addRectangle({double(face.x0), double(face.y0)}, {double(face.x1), double(face.y1)}, face.z);
  }
  for (int k = 1; k <= NUM_LINES; ++k) {
    // Faces have whole depths from 1 to 50 and edges at multiples of 4. The lines at 0.5 lie
    // behind all of them, those at 25.5 between two depths, and the 0.3 keeps lines off the edges,
    // so no case is left to rounding.
    double const y = -k + 0.3, z = k % 2 ? 0.5 : 25.5;
    view.addLine({0, y, z}, {100, y, z});
  }

  view.print();
  int numHidden = 0, numVisible = 0;
  for (int k = 1; k <= NUM_LINES; ++k) {
    std::vector<std::pair<double, double>> hidden, drawn;
    // The expected result, found by trying each face: it hides the line over its full width if it
    // spans the line's y and is nearer.
    for (Face const& face : faces)
      if (face.y0 < -k + 0.3 && face.y1 > -k + 0.3 && face.z > (k % 2 ? 0.5 : 25.5))
        hidden.emplace_back(face.x0, face.x1);
    for (Rec::Entry const& line : view.getLines(ElementId(NUM_FACES + k)))
      drawn.emplace_back(line.pnts.front()[0], line.pnts.back()[0]);
    for (double x = 0.05; x < 100; x += 0.1) {
      double distToEnd = 100, unused = 100;
      bool const isHidden = isCovered(hidden, x, &distToEnd);
      // Samples within 0.6 of the end of a face are not judged, which leaves the engine some play
      // in where it cuts.
      if (distToEnd <= 0.6) continue;
      ASSERT_NE(isCovered(drawn, x, &unused), isHidden) << "line " << k << " at " << x;
      ++(isHidden ? numHidden : numVisible);
    }
  }
  // Both kinds have to be plentiful, or a printer that draws all or nothing could pass.
  EXPECT_GT(numHidden, 10000);
  EXPECT_GT(numVisible, 10000);

  // A copy, because the next print() fills the log anew.
  Arr<Rec::Entry> const parallel = view.m_host.log();
  DebugModes::VhlrForceSerial.set(true);
  view.print();
  // The mode is global. It is switched off before the assertions, since one that fails leaves the
  // test at once and would keep it on for later tests.
  DebugModes::VhlrForceSerial.set(false);
  Arr<Rec::Entry> const& serial = view.m_host.log();
  ASSERT_EQ(serial.size(), parallel.size());
  for (int i = 0; i < serial.size(); ++i) {
    ASSERT_EQ(serial[i].type, parallel[i].type);
    ASSERT_EQ(serial[i].source, parallel[i].source);
    // Compared exactly: work spread over threads must give the same pieces in the same order as
    // serial work, not just similar ones.
    ASSERT_TRUE(std::equal(serial[i].params, serial[i].params + 2, parallel[i].params));
  }
}

// Keeps all facets and lines of a drawing, on the page.
class WholeDrawing : public Rec {
 public:
  struct Line {
    GNode const *source, *face;
    std::vector<XYZ> points;
  };
  std::vector<Line> m_lines;

  explicit WholeDrawing(GView const& view) : m_view(view), m_collector(*this) {
    getGeomContext()->lod.word = LODManager::findLod(&view, getDpi()) << 20 | GLod::LOD_PAPER_SPACE;
  }
  GOutput* output() override { return &m_collector; }
  // Remembers the face whose group has begun. Facets and lines that follow are credited to it
  // until the next face group begins.
  GRenderResults drawGroupNodeBegin(GGroupRenderNode const& node) override {
    if (node.getKind() == RK_FACE_GROUP) m_face = node.object;
    return GRenderOk;
  }

  XYZ toPage(double const* p) const {
    XYZ onPage;
    m_view.getLocalToPage().transformPoint(p, onPage);
    return onPage;
  }

  // Seen from above the page. A face never hides its own outlines.
  bool isHidden(XYZ const& p, GNode const* face) const {
    return std::any_of(m_facets.begin(), m_facets.end(),
                       [&](Facet const& facet) { return facet.face != face && facet.isAbove(p); });
  }

 private:
  // A triangle on the page, with a box that lets isAbove() dismiss most points cheaply.
  struct Facet {
    GNode const* face;
    XYZ corners[3];
    Outline box;

    static double getArea(XYZ const& a, XYZ const& b, XYZ const& c) {  // doubled
      return (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
    }
    bool isAbove(XYZ const& p) const {
      if (p.x < box.m_min[0] || p.x > box.m_max[0] || p.y < box.m_min[1] || p.y > box.m_max[1]) return false;
      double const area = getArea(corners[0], corners[1], corners[2]);
      if (area < 1) return false;  // looks away, or is too small to hide anything
      double z = 0;
      // The share of a corner is the area spanned by p and the other two corners, divided by the
      // whole. With corners (0, 0), (10, 0) and (0, 10), the point (2, 3) has shares 0.5, 0.2 and
      // 0.3. A negative share means outside, one near zero on the border, which hides nothing. The
      // same shares weigh the depths of the corners.
      for (int i = 0; i < 3; ++i) {
        double const share = getArea(p, corners[(i + 1) % 3], corners[(i + 2) % 3]) / area;
        if (share < 1e-6) return false;
        z += share * corners[i].z;
      }
      // The margin keeps a facet from hiding lines that lie on it, such as the edges of its own
      // face.
      return z > p.z + 0.01;
    }
  };

  class Collector : public GOutput {
   public:
    explicit Collector(WholeDrawing& drawing) : m_drawing(drawing) {}
    void drawPolymesh(FacetedTopology const* mesh) override {
      for (int i = 0; i < mesh->numFacets(); ++i) {
        Facet& facet = m_drawing.m_facets.emplace_back(Facet{m_drawing.m_face, {}, {}});
        double corners[3][3];
        mesh->getFacetPnts(i, corners);
        for (int k = 0; k < 3; ++k) facet.box.addPoint(facet.corners[k] = m_drawing.toPage(corners[k]));
      }
    }
    void drawPolyline(Arr<double[3]> const& pnts, double const*, double const*, bool) override {
      Line& line = m_drawing.m_lines.emplace_back(Line{m_drawing.topRenderObject(), m_drawing.m_face, {}});
      for (double const(&pnt)[3] : pnts) line.points.push_back(m_drawing.toPage(pnt));
    }

   private:
    WholeDrawing& m_drawing;
  };

  GView const& m_view;
  std::vector<Facet> m_facets;
  GNode const* m_face = nullptr;
  Collector m_collector;
};

// Distance on the page, without depth, from p to the nearest point of a segment. A segment without
// length has share 0 thanks to the lower bound on the divisor, and gives the distance to its
// start.
double getDist(XYZ const& p, XYZ const& from, XYZ const& to) {
  XYZ const along(to.x - from.x, to.y - from.y, 0), toP(p.x - from.x, p.y - from.y, 0);
  double const share = std::clamp(vecDot(toP, along) / std::max(vecDot(along, along), 1e-12), 0., 1.);
  return (toP - along * share).length();
}

TEST(GContextVhlrTest, SolidsShowTheLinesThatNoFacetHides) {
  for (int seed = 0; seed < 4; ++seed) {
    std::mt19937 random(seed);
    auto const pick = [&](double low, double high) { return std::uniform_real_distribution<>(low, high)(random); };
    auto const pickDir = [&] {
      // With z at least 0.2 the vector is never null, and the viewer is always above.
      XYZ dir(pick(-1, 1), pick(-1, 1), pick(0.2, 1));
      (void)dir.unit();
      return dir;
    };
    PrintedView view(600);
    XYZ const viewDir = pickDir();
    XYZ right, up;
    // A view direction with some z is never parallel to y, so this product can't vanish.
    vecCross(XYZ(0, 1, 0), viewDir, right);
    (void)right.unit();
    vecCross(viewDir, right, up);
    double const centre[2] = {300, -300};
    bool const isPerspective = seed % 2 != 0;
    // At the origin the perspective has a scale of 900 / 60 = 15, the same as the parallel view,
    // so both kinds fill the page alike and the margins below fit both.
    view.m_view = isPerspective ? GView::makePerspective(viewDir * 60, right, up, 900, 20, 100, centre)
                                : GView::makeParallel(right, up, XYZ(), 15, centre);
    for (int i = 0; i < 12; ++i) {
      Owner<Geometry> solid =
          i % 6 == 0 ? makeCylinder(pick(1, 3), pick(2, 8)) : makeBox({pick(1, 6), pick(1, 6), pick(1, 6)});
      GDrawnElement& element = view.add(Owner<GNode>(solid.release()));
      ASSERT_EQ(element.trf.setToRotation(pick(0, 3), pickDir()), ERR_SUCCESS);
      for (double& shift : element.trf.t) shift = pick(-10, 8);
    }
    WholeDrawing whole(view.m_view);
    view.drawInto(whole);
    view.print();
    // Pieces from the host, moved to the page and sorted by the node they come from. A node of
    // which nothing was drawn gets an empty list below, and its visible samples then count as
    // wrong.
    std::map<GNode const*, std::vector<std::pair<XYZ, XYZ>>> drawn;
    for (Rec::Entry const& entry : view.m_host.log())
      for (int i = 1; entry.type == Rec::POLYLINE && i < entry.pnts.size(); ++i)
        drawn[entry.source].emplace_back(whole.toPage(entry.pnts[i - 1]), whole.toPage(entry.pnts[i]));

    // On the page: between samples along the lines, and how far the engine may be off to their sides.
    constexpr double STEP = 0.5, SIDE_MARGIN = 0.15;
    constexpr int MARGIN = 3;  // steps
    int numVisible = 0, numHidden = 0, numWrong = 0;
    for (WholeDrawing::Line const& line : whole.m_lines) {
      // A line drawn for the face itself must not be hidden by that face. For other lines, such as
      // edges, all facets are tried.
      GNode const* const hider = line.source == line.face ? line.face : nullptr;
      std::vector<XYZ> samples;
      std::vector<int> hidden;  // 0, 3 or something between them
      for (size_t i = 1; i < line.points.size(); ++i) {
        XYZ const along = line.points[i] - line.points[i - 1];
        double const length = std::hypot(along.x, along.y);
        XYZ const aside = XYZ(-along.y, along.x, 0) * (SIDE_MARGIN / length);
        // Samples sit in the middle of equal parts no longer than STEP: a length of 3.2 gives 7
        // parts of about 0.46.
        int const count = int(length / STEP) + 1;
        for (int k = 0; k < count; ++k) {
          XYZ const& sample = samples.emplace_back(line.points[i - 1] + along * ((k + 0.5) / count));
          // Adds up three answers: on the line and a little to either side. Only 0 and 3 are
          // clear; 1 and 2 mean that an outline passes close by.
          hidden.push_back(whole.isHidden(sample, hider) + whole.isHidden(sample + aside, hider) +
                           whole.isHidden(sample - aside, hider));
        }
      }
      auto const& pieces = drawn[line.source];
      for (int i = MARGIN; i + MARGIN < int(samples.size()); ++i) {
        auto const around = hidden.begin() + i;
        bool const isHidden = hidden[i] == 3;
        // A sample is judged only if it and its three neighbours on both sides, seven in all,
        // agree. One with 1 or 2 is looked up among the zeros, can't reach seven, and is skipped.
        if (std::count(around - MARGIN, around + MARGIN + 1, isHidden ? 3 : 0) != 2 * MARGIN + 1) continue;
        bool const isDrawn = std::any_of(pieces.begin(), pieces.end(), [&](auto const& piece) {
          return getDist(samples[i], piece.first, piece.second) < 0.01;
        });
        ++(isHidden ? numHidden : numVisible);
        // Drawn though hidden and missing though visible are both errors.
        numWrong += isDrawn == isHidden;
      }
    }
    // But for lines that run along a narrow facet, within the tolerance of the view.
    EXPECT_LE(numWrong, (numVisible + numHidden) / 1000) << "scene " << seed;
    EXPECT_GT(numVisible, 1000);
    EXPECT_GT(numHidden, 1000);
  }
}

}
