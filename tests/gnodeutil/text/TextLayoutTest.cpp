/*
 * Lays text out into placed glyph loops and four corner points, and checks widths, line breaks,
 * alignment, kerning, right-to-left order and the fineness of curves. Expected values are mostly
 * multiples of measures taken from the same font, such as the width of an "o", so they do not
 * depend on its actual sizes. Text can be laid out in a simple or a complex mode, and the two
 * treat line breaks differently. A last test straightens a loop by itself.
 */
#include "gnodeutil/text/TextLayout.h"

#include <gtest/gtest.h>

#include "basalt/objects/Archive.h"
#include "gnodeutil/text/StraightenLoop.h"
#include "gnodeutil/text/TextOutline.h"
#include "pictor/draw/TextFont.h"

namespace {

constexpr double HEIGHT = 2;

// Corners 0 and 1 are at the left, 2 and 3 at the right; 1 is at the top, 0 and 3 at the bottom.
struct Layout {
  Arr<PlacedGlyphLoops> glyphs;
  XYZ corners[4];

  explicit Layout(TextOutline const& text) { buildTextOutlineLoops(glyphs, text, corners); }
  double getWidth() const { return corners[2].x - corners[0].x; }
  // Looks at the first loop only, so the glyph must have one.
  double getLeft(int glyph) const {
    double left = 1e30;
    for (XYZ const& pnt : glyphs[glyph][0]) left = std::min(left, pnt.x);
    return left;
  }
};

TextOutline makeText(char const* text, bool isComplex = false) {
  return TextOutline(text, "", HEIGHT, isComplex, XYZ(), Trf());
}

TEST(TextOutlineTest, SettersKeepTheMeasuresUpToDate) {
  TextOutline text = makeText("oo");
  text.setTextAlign(TA_AT_CENTER);
  EXPECT_TRUE(text.isBottomAligned());
  EXPECT_EQ(text.getHorzTextAlign(), TA_AT_CENTER);
  double const fontHeight = text.getFontHeight(), gap = text.getLineGap();
  text.setEps(0);
  EXPECT_EQ(text.getEps(), 0);
  text.setHeight(2 * HEIGHT);
  // Setting the height also sets the tolerance anew, so the 0 from above is lost. Code that wants
  // its own tolerance has to set it after the height.
  EXPECT_EQ(text.getEps(), 1e-9);
  EXPECT_NEAR(text.getFontHeight(), 2 * fontHeight, 1e-9);
  EXPECT_NEAR(text.getLineGap(), 2 * gap, 1e-9);

  double const width = Layout(text).getWidth();
  text.setTextStyle(/*bold=*/true, /*italic=*/false, /*underline=*/false);
  EXPECT_GT(Layout(text).getWidth(), width);

  Owner<AObject> const loaded(copyObject(&text));
  ASSERT_TRUE(loaded);
  EXPECT_TRUE(areObjectsSame(text, *loaded, TextOutline::s_GetARunTimeClass(), 0));
}

TEST(TextLayoutTest, ExtentsCoverAllThatThePenReached) {
  TextOutline const blank = makeText(" ");
  double const gap = blank.getLineGap(), space = Layout(blank).getWidth(), letter = Layout(makeText("o")).getWidth();
  // If a blank had no width, the cases made of blanks would prove nothing.
  ASSERT_GT(space, 0);
  // Three lines measure 3 * HEIGHT + 2 * gap. A lone "\r" in simple mode goes back to the start of
  // the same line, so "oo\ro " is as wide as its longer pass, two letters. In complex mode "\r"
  // starts a new line, and a lone "\n" does not.
  struct {
    char const* text;
    bool isComplex;
    int numGlyphs;
    double width, height;
  } const cases[] = {
      {"", false, 0, 0, HEIGHT},
      {"   ", false, 0, 3 * space, HEIGHT},
      {"   ", true, 0, 3 * space, HEIGHT},
      {"\t", false, 0, space, HEIGHT},
      {"\t", true, 0, space, HEIGHT},
      {"o\r\no", false, 2, letter, 2 * HEIGHT + gap},
      {"o\r\no", true, 2, letter, 2 * HEIGHT + gap},
      {"o\n\no", false, 2, letter, 3 * HEIGHT + 2 * gap},
      {"o\r\ro", true, 2, letter, 3 * HEIGHT + 2 * gap},
      {"oo\ro ", false, 3, 2 * letter, HEIGHT},                         // over the first line
      {"o\no", true, 2, 2 * letter, HEIGHT},                            // in one line
      {"𝔸", false, 1, Layout(makeText("𝔸", true)).getWidth(), HEIGHT},  // two units
      {"中", false, 1, Layout(makeText("一")).getWidth(), HEIGHT},      // the sign for what the font lacks
  };
  for (auto const& c : cases) {
    SCOPED_TRACE(c.text);
    TextOutline const text = makeText(c.text, c.isComplex);
    XYZ corners[4];
    // Without glyphs the result is false, but the corners are filled in all the same, as the
    // checks below require.
    EXPECT_EQ(text.getExtents(corners), c.numGlyphs > 0);
    EXPECT_EQ(Layout(text).glyphs.size(), c.numGlyphs);
    EXPECT_NEAR(corners[3].x - corners[1].x, c.width, 1e-9);
    EXPECT_NEAR(corners[1].y - corners[3].y, c.height, 1e-9);
    EXPECT_NEAR(corners[1].y, HEIGHT, 1e-9);  // the first baseline passes through the insertion point
  }
}

TEST(TextLayoutTest, LinesAreAlignedAtTheInsertionPoint) {
  // The bearing is the distance from where the pen starts to the leftmost point of the letter. It
  // is added to each expected position below.
  double const letter = Layout(makeText("o")).getWidth(), bearing = Layout(makeText("o")).getLeft(0);
  struct {
    int align;
    double lefts[2];  // of the lines, in letters
  } const cases[] = {{0, {0, 0}}, {TA_AT_RIGHT, {-1, -3}}, {TA_AT_CENTER, {-0.5, -1.5}}};
  // Centred, the line of three letters starts 1.5 letters left of x = 7 and the single letter 0.5
  // left of it.
  for (auto const& c : cases) {
    TextOutline text = makeText("o\nooo");
    text.setTextAlign(c.align);
    text.setCoord(XYZ(7, 0, 0));
    Layout const layout(text);
    // The first line has one glyph, so glyph 1 is the first of the second line and the line number
    // serves as the glyph index.
    for (int line : {0, 1}) EXPECT_NEAR(layout.getLeft(line), 7 + c.lefts[line] * letter + bearing, 1e-9);
  }

  // An outline made without makeText hangs from its insertion point: its top is at y = 0 rather
  // than at HEIGHT.
  TextOutline hanging;
  hanging.setText("o");
  hanging.setHeight(HEIGHT);
  EXPECT_NEAR(Layout(hanging).corners[1].y, 0, 1e-9);
  EXPECT_NEAR(Layout(hanging).corners[0].y, -HEIGHT, 1e-9);
}

TEST(TextLayoutTest, KerningMovesTheRestOfTheLine) {
  auto const getLeftOfLast = [](char const* line, int align) {
    TextOutline text = makeText(line, /*isComplex=*/true);
    text.setTextAlign(align);
    Layout const layout(text);
    return layout.getLeft(layout.glyphs.size() - 1);
  };
  double const eps = 0.01 * HEIGHT;                                     // shaped letters stand on a grid
  // The last letter changes script, which must not lose the shift that kerning gave to the letters
  // before it.
  char const *const latin = "VAVA H", *const cyrillic = "VAVA \u041D";  // of one shape
  EXPECT_NEAR(getLeftOfLast(latin, 0), getLeftOfLast(cyrillic, 0), eps);
  // Aligned at the right, the last letter must stand where a lone "H" does, whatever precedes it.
  // This fails if the line's width leaves out the kerning.
  for (char const* line : {latin, cyrillic, "VAVA H\rH"})
    EXPECT_NEAR(getLeftOfLast(line, TA_AT_RIGHT), getLeftOfLast("H", TA_AT_RIGHT), eps) << line;
}

TEST(TextLayoutTest, ScriptsFromTheRightEndAtTheLeft) {
  // Compares heights only, so a glyph matches the same glyph at another place along the line.
  auto const getShape = [](PlacedGlyphLoops const& glyph) {
    std::vector<double> shape;
    for (XYZ const& pnt : glyph[0]) shape.push_back(pnt.y);
    return shape;
  };
  // The tab parts two columns, which stay in order from the left. Within the first, the Hebrew
  // letters run from the right while the digits 12 keep their order. The tab itself yields no
  // glyph, hence 5.
  Layout const line(makeText("א12ב\tג", /*isComplex=*/true));
  ASSERT_EQ(line.glyphs.size(), 5);
  char const* const shown[] = {"ב", "1", "2", "א", "ג"};  // in columns from the left
  for (int i = 0; i < 5; ++i) {
    EXPECT_EQ(getShape(line.glyphs[i]), getShape(Layout(makeText(shown[i])).glyphs[0])) << i;
    if (i > 0) EXPECT_GT(line.getLeft(i), line.getLeft(i - 1));
  }
}

TEST(TextLayoutTest, CurvesAreCutAsFineAsTheTolerance) {
  TextOutline text = makeText("o");
  Layout const fine(text);
  text.setEps(0.01);
  Layout const coarse(text);
  // The coarse outline must have less than half the points, yet each of them must lie within 0.01
  // of a point of the fine one.
  EXPECT_LT(coarse.glyphs[0][0].size(), fine.glyphs[0][0].size() / 2);
  for (XYZ const& pnt : coarse.glyphs[0][0]) {
    double nearest = 1e30;
    for (XYZ const& other : fine.glyphs[0][0]) nearest = std::min(nearest, vecDist(pnt, other));
    EXPECT_LT(nearest, 0.01);
  }
}

TEST(StraightenLoopTest, AlmostParallelSegmentsBecomeParallel) {
  Arr<UV> loop;
  for (UV const& pnt : {UV(0, 0), UV(1, 0.001), UV(2, 0.005), UV(2.001, 1), UV(0, 0.002)}) loop.append(pnt);
  straightenAndCloseLoop(loop);
  // The first and last points, (0, 0) and (0, 0.002), become one point half-way between them,
  // which closes the loop. The right side becomes vertical as x = 2.001 turns into 2.
  UV const expected[] = {{0, 0.001}, {1, 0}, {2, 0.005}, {2, 1}, {0, 0.001}};
  for (int i = 0; i < 5; ++i) EXPECT_TRUE(vecAlmostEqual2d(loop[i], expected[i])) << i;
}

}
