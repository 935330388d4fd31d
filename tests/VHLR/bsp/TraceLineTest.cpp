/*
 * Traces lines through painted scenes and checks which pieces come out, with their colour and the
 * number of transparent faces over them. Each test fills a SampleScene, paints it and only then
 * calls trace, which records the tree's pieces and reduces them to intervals along the line's main
 * axis. Small tables fix the rules for short pieces, and two random scenes are compared with a
 * plain search over all faces.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "VHLR/bsp/SampleScene.h"

namespace {

struct Piece {
  double m_from, m_to;
  uint32_t m_color = 0;
  int m_numTransparent = 0;

  bool operator==(Piece const& o) const {
    return std::abs(m_from - o.m_from) < 1e-9 && std::abs(m_to - o.m_to) < 1e-9 && m_color == o.m_color &&
           m_numTransparent == o.m_numTransparent;
  }
};
// Called by gtest for failure messages. Hex stays switched on, so the count is in hex as well: 300
// prints as 12c.
void PrintTo(Piece const& piece, std::ostream* out) {
  *out << piece.m_from << ".." << piece.m_to << " " << std::hex << piece.m_color << " " << piece.m_numTransparent;
}

// From left to right, or upwards. The line is of no element.
std::vector<Piece> trace(SampleScene const& scene, XYZ const& p0, XYZ const& p1, int style = -1, int elementId = -1) {
  RefPtr<GLineAttrVhlr> const attr = makeLineAttr(makeElementAttr(scene.m_viewport.get(), elementId).get());
  attr->m_style = style;
  GLineVhlr const line(attr.get(), p0, p1, 0, 1);
  RecordingPump pump;
  scene.m_tree.traceLine(pump, line);

  std::vector<Piece> pieces;
  for (int i = 0; i < pump.m_lines.size(); ++i) {
    GLineVhlr const& piece = *pump.m_lines[i];
    // Pieces run upwards along the axis even if the line was given the other way, so their
    // parameters have to be swapped along with the ends to give the same places.
    for (auto const& [end, t] : {std::pair(piece.m_p0, piece.m_t0), {piece.m_p1, piece.m_t1}})
      EXPECT_LT(vecDist(end, p0 + t * (p1 - p0)), 1e-9);
    pieces.push_back({piece.m_p0[piece.m_axis], piece.m_p1[piece.m_axis], piece.m_color, piece.m_numTransparent});
  }
  std::sort(pieces.begin(), pieces.end(), [](Piece const& a, Piece const& b) { return a.m_from < b.m_from; });
  return pieces;
}

// The line runs along x at y = 50, z = 0, from 10 to 40.
TEST(TraceLineTest, FacesHideWhatLiesBehindThem) {
  // A visible rest of 0.4 is dropped and one of 0.6 kept. A hidden stretch that is as short isn't
  // cut out: the plane z = 10.3 - x is in front only from 10 to 10.3, and the line stays whole. In
  // "crossed at 25" the plane z = 25 - x is in front up to x = 25, so what comes before that is
  // hidden.
  struct {
    char const* what;
    std::vector<XYZ> corners;
    uint32_t color;
    std::vector<Piece> expected;
  } const cases[] = {
      {"middle", {{20, 40, 5}, {30, 40, 5}, {30, 60, 5}, {20, 60, 5}}, 0xFF, {{10, 20}, {30, 40}}},
      {"in front", {{20, 40, -5}, {30, 40, -5}, {30, 60, -5}, {20, 60, -5}}, 0xFF, {{10, 40}}},
      {"slivers", {{10.4, 40, 5}, {39.6, 40, 5}, {39.6, 60, 5}, {10.4, 60, 5}}, 0xFF, {}},
      {"long enough", {{10.6, 40, 5}, {39.4, 40, 5}, {39.4, 60, 5}, {10.6, 60, 5}}, 0xFF, {{10, 10.6}, {39.4, 40}}},
      {"transparent",
       {{20, 40, 5}, {30, 40, 5}, {30, 60, 5}, {20, 60, 5}},
       0x800000FF,
       {{10, 20}, {20, 30, 0x7F, 1}, {30, 40}}},
      {"crossed at 25", {{0, 40, 25}, {50, 40, -25}, {50, 60, -25}, {0, 60, 25}}, 0xFF, {{25, 40}}},
      {"crossed the other way", {{0, 40, -25}, {50, 40, 25}, {50, 60, 25}, {0, 60, -25}}, 0xFF, {{10, 25}}},
      {"crossed near the end", {{0, 40, 10.3}, {50, 40, -39.7}, {50, 60, -39.7}, {0, 60, 10.3}}, 0xFF, {{10, 40}}},
      {"met at the end", {{0, 40, 10}, {50, 40, -40}, {50, 60, -40}, {0, 60, 10}}, 0xFF, {{10, 40}}},
  };
  for (auto const& c : cases) {
    SampleScene scene;
    scene.add(makeConvex(scene.makeAttr(c.color).get(), c.corners));
    scene.paint();
    EXPECT_EQ(trace(scene, XYZ(10, 50, 0), XYZ(40, 50, 0)), c.expected) << c.what;
  }
}

// In style 1, an element doesn't hide its own lines, and what is both behind it and on it stays.
TEST(TraceLineTest, StyledLinesShowThroughTheirElement) {
  SampleScene scene;
  scene.addSquare(45, 5);  // element 0
  scene.paint();
  // Even where it shows, the line is divided at the square's borders, 45 and 55.
  std::vector<Piece> const hidden = {{40, 45}, {55, 60}}, shown = {{40, 45}, {45, 55}, {55, 60}};
  EXPECT_EQ(trace(scene, XYZ(40, 50, 0), XYZ(60, 50, 0), 1, 0), shown);
  EXPECT_EQ(trace(scene, XYZ(40, 50, 5), XYZ(60, 50, 5), 1, 0), shown);
  EXPECT_EQ(trace(scene, XYZ(40, 50, 0), XYZ(60, 50, 0), 1, 1), hidden);
}

TEST(TraceLineTest, ShortLinesAreDecidedAtTheirMiddle) {
  // The whole line takes the answer of its middle: from 9.9 to 10.2 that is 10.05, inside the
  // square, so nothing is left, and from 9.7 to 10.1 it is 9.9, so all of it stays. The third line
  // is over 3 long in space but 0.3 on the page, and its middle, at depth 5.5, is in front.
  struct {
    XYZ p0, p1;
    std::vector<Piece> expected;
  } const cases[] = {
      {{9.9, 15, 0}, {10.2, 15, 0}, {}},
      {{9.7, 15, 0}, {10.1, 15, 0}, {{9.7, 10.1}}},
      {{15, 15, 4}, {15.3, 15, 7}, {{15, 15.3}}},
      {{15, 15, 0}, {15, 15, 0}, {}},  // a point
      {{35, 35, 0}, {35, 35.3, 0}, {{35, 35.3, 0x7F, 1}}},
      {{35, 35, 9}, {35, 35.3, 9}, {{35, 35.3}}},
  };
  SampleScene scene;
  scene.addSquare(10, 5);
  scene.addSquare(30, 5, 0x800000FF);
  scene.paint();
  for (auto const& c : cases) EXPECT_EQ(trace(scene, c.p0, c.p1), c.expected) << &c - cases;
}

// More in one leaf than there may be nested calls.
TEST(TraceLineTest, HundredsOfTransparentFacesMayLieOverALine) {
  SampleScene scene(/*paintObjects=*/true, /*pageSize=*/1000);
  for (int i = 0; i < 300; ++i) scene.add(makeRectangle(scene.makeAttr(0x80000000).get(), {8.5, 8}, {9.1, 9}, 1 + i));
  scene.paint();
  // Black glass leaves the black line's colour at 0, so only the count tells that all 300 faces
  // were met. Each piece is 0.6 long, enough not to be dropped.
  std::vector<Piece> const expected = {{7.9, 8.5}, {8.5, 9.1, 0, 300}, {9.1, 9.7}};
  EXPECT_EQ(trace(scene, XYZ(7.9, 8.5, 0), XYZ(9.7, 8.5, 0)), expected);
}

// Lines across hundreds of rectangles, of which the nearer ones hide them.
TEST(TraceLineTest, ManyFacesHideWhatTheirUnionCovers) {
  // A fixed seed repeats the run, but the standard leaves the results of distributions to the
  // library, so what is expected is worked out from the rectangles and not written down.
  std::mt19937 random(3);
  auto const pick = [&random](int from, int to) { return std::uniform_int_distribution<int>(from, to)(random); };
  struct Rectangle {
    UV low, high;
    double z;
  };
  std::vector<Rectangle> rectangles;
  SampleScene scene;
  for (int i = 0; i < 600; ++i) {
    int const x = pick(0, 23), y = pick(0, 23);
    rectangles.push_back({UV(4 * x, 4 * y),
                          UV(4 * pick(x + 1, std::min(x + 3, 25)), 4 * pick(y + 1, std::min(y + 3, 25))),
                          double(pick(1, 50))});
    Rectangle const& r = rectangles.back();
    scene.add(makeRectangle(scene.makeAttr().get(), r.low, r.high, r.z));
  }
  scene.paint();

  double visibleLength = 0;
  for (int k = 0; k < 100; ++k) {
    // Odd lines lie behind all rectangles, even ones only behind those from depth 26 on. The
    // fractions keep lines off borders and depths.
    double const y = k + 0.3, z = k % 2 ? 0.5 : 25.5;
    bool isHidden[25] = {};  // by stretches of 4
    for (Rectangle const& r : rectangles)
      if (r.z > z && r.low.v < y && y < r.high.v)
        std::fill(isHidden + int(r.low.u) / 4, isHidden + int(r.high.u) / 4, true);
    std::vector<Piece> const pieces = trace(scene, XYZ(0, y, z), XYZ(100, y, z));
    for (Piece const& piece : pieces) visibleLength += piece.m_to - piece.m_from;
    for (double x = 0.05; x < 100; x += 0.1) {
      if (std::abs(x - 4 * std::round(x / 4)) < 0.6) continue;  // what is left beside a hidden stretch may go
      auto const numPieces = std::count_if(pieces.begin(), pieces.end(),
                                           [x](Piece const& piece) { return piece.m_from < x && x < piece.m_to; });
      EXPECT_EQ(numPieces, !isHidden[int(x / 4)]) << x << " " << y;
    }
  }
  EXPECT_GT(visibleLength, 1000);
}

// Triangles in any position, through one another. In perspective, depths are compared in another way; nothing else changes.
TEST(TraceLineTest, LinesAreDrawnWhereNoFaceIsNearer) {
  for (bool const isPerspective : {false, true}) {
    std::mt19937 random(11);
    std::uniform_real_distribution<double> place(0, 100), depth(-40, -1), size(-20, 20);
    SampleScene scene;
    if (isPerspective) {  // apparent depths are -1000 / (z + 50)
      // Greater still means nearer: z = -40 becomes -100 and z = -1 about -20.4. That lets
      // isHidden below compare plain z in both views. Corners stay above -42, so the divisor is at
      // least 8.
      double(&m)[4][4] = scene.m_viewport->m_projection.m;
      m[2][2] = 0;
      m[2][3] = -1000;
      m[3][2] = 1;
      m[3][3] = 50;
      scene.m_viewport->m_isPerspective = true;
      scene.m_viewport->m_depthUnit = 1e-6;
    }
    while (scene.m_faces.size() < 300) {
      XYZ const a(place(random), place(random), depth(random));
      std::vector<XYZ> const corners = {a, a + XYZ(size(random), size(random), size(random) / 10),
                                        a + XYZ(size(random), size(random), size(random) / 10)};
      XYZ normal;
      vecCross(corners[1] - corners[0], corners[2] - corners[0], normal);
      // Leaves out triangles that turn clockwise or cover less than 10 on the page, as normal.z is
      // twice the area.
      if (normal.z > 20) scene.add(makeConvex(scene.makeAttr().get(), corners));
    }
    scene.paint();

    int numVisible = 0, numHidden = 0;
    for (int i = 0; i < 40; ++i) {
      XYZ const p0(place(random), place(random), depth(random)), p1(place(random), place(random), depth(random));
      int const axis = std::abs(p1.y - p0.y) >= std::abs(p1.x - p0.x) ? 1 : 0;
      std::vector<Piece> const pieces = trace(scene, p0, p1);
      auto const isHidden = [&](double m) {
        XYZ const p = p0 + (m - p0[axis]) / (p1[axis] - p0[axis]) * (p1 - p0);
        return std::any_of(&scene.m_faces.slot(0), &scene.m_faces.slot(0) + scene.m_faces.size(),
                           [&p](auto const& face) { return face->isPointInside(p) && face->getDepthAt(p) > p.z; });
      };
      // Keeps 1 away from the ends of the line, since the scan below looks up to 1 to either side.
      for (double m = std::min(p0[axis], p1[axis]) + 1; m < std::max(p0[axis], p1[axis]) - 1; m += 0.37) {
        bool const expected = isHidden(m);
        bool isNearChange = false;
        // Short pieces may be dropped or left uncut, so places within 1 of a change are passed
        // over.
        for (double d = -1; d <= 1; d += 0.1) isNearChange |= isHidden(m + d) != expected;
        if (isNearChange) continue;
        auto const numPieces = std::count_if(pieces.begin(), pieces.end(),
                                             [m](Piece const& piece) { return piece.m_from < m && m < piece.m_to; });
        EXPECT_EQ(numPieces, !expected) << i << " " << m;
        ++(expected ? numHidden : numVisible);
      }
    }
    EXPECT_GT(std::min(numHidden, numVisible), 400);
  }
}

}
