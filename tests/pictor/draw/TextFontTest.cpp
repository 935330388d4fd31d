/*
 * Checks text from the choice of a font file to the boxes of finished text and images. Fonts are
 * opened by name and style and give glyph outlines; strings are cut into runs of one direction,
 * put in visual order and shaped into placed glyphs. Some tests register altered copies of the
 * standard font, which stay known to later tests in the same process.
 */
#include "pictor/draw/TextFont.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <sstream>
#include <thread>

#include "pictor/draw/GImage.h"
#include "pictor/draw/GText.h"

namespace {

// Sums the cross products along each contour's points, control points included, so curves count as
// polygons. A contour that runs the other way round takes its area off, as a hole should.
double getArea(GlyphOutline const& outline) {
  double area = 0;
  for (GlyphContour const& contour : outline.contours) {
    double const* before = contour.start;
    auto const add = [&](double const* pnt) { area += (before[0] * pnt[1] - before[1] * pnt[0]) / 2, before = pnt; };
    for (GlyphCurve const& curve : contour.curves)
      for (auto const& pnt : curve.pnts) add(pnt);
    // Back to the start, or the last side of the polygon would be lacking.
    add(contour.start);
  }
  return std::fabs(area);
}

TEST(TextFontTest, FacesAreFoundByNameAndStyle) {
  // An unknown name falls back to the standard face instead of failing, and case does not matter
  // in names.
  auto const sans = TextFont::open("no such face", false, false);
  ASSERT_TRUE(sans);
  EXPECT_EQ(sans->getPath(), TextFont::open("DEJAVU Sans", false, false)->getPath());
  EXPECT_NE(sans->getPath(), TextFont::open("dejavu serif", false, false)->getPath());
  EXPECT_NEAR(sans->getAscent() + sans->getDescent(), 100, 1e-9);

  GlyphOutline plain, bold, italic;
  uint32_t const glyph = sans->getGlyphIndex(U'H');
  ASSERT_TRUE(sans->getGlyphOutline(glyph, plain));
  // The index found in the plain face is used for the bold and the italic one too, which works
  // only while all three number this glyph alike.
  ASSERT_TRUE(TextFont::open("", true, false)->getGlyphOutline(glyph, bold));
  ASSERT_TRUE(TextFont::open("", false, true)->getGlyphOutline(glyph, italic));
  EXPECT_EQ(plain.contours.size(), 1);
  EXPECT_GT(getArea(bold), 1.2 * getArea(plain));
  // A shear keeps areas, so equal areas show that the italic is the plain outline slanted and not
  // a drawing of its own.
  EXPECT_NEAR(getArea(italic), getArea(plain), 1e-6 * getArea(plain));  // sheared
  // Index 0 is the glyph for missing characters.
  EXPECT_NE(sans->getGlyphIndex(U'\u05D0'), 0u);                        // alef
}

// A copy of the standard font under other names.
std::string addFont(std::string const& menuName, std::string const& family) {
  constexpr int FAMILY_IN_MENUS = 1, WHOLE_FAMILY = 16, MICROSOFT = 3, UTF_16 = 1, ENGLISH = 0x409;
  std::string names, texts;
  // Font files store numbers with the high byte first. Only the low 16 bits are written, so longer
  // values need two calls.
  auto const put = [](std::string& out, size_t value) { out += {char(value >> 8), char(value)}; };
  // Format 0, two entries, and the texts after a header of 6 bytes and two entries of 12, that is
  // at 30.
  for (int const value : {0, 2, 6 + 2 * 12}) put(names, value);  // where the texts of the two entries begin
  for (auto const& [id, name] : {std::pair(FAMILY_IN_MENUS, menuName), std::pair(WHOLE_FAMILY, family)}) {
    // The length counts bytes, two for each UTF-16 unit. The offset is that of the text about to
    // be added, so it must be taken before the loop below lengthens texts.
    for (size_t const value : {MICROSOFT, UTF_16, ENGLISH, id, int(2 * name.size()), int(texts.size())})
      put(names, value);
    for (char const c : name) put(texts, c);
  }

  std::stringstream font;
  font << std::ifstream(TextFont::open("", false, false)->getPath(), std::ios::binary).rdbuf();
  std::string bytes = font.str(), place;
  // The new table goes to the end of the file, so its offset is the old file size. Both numbers
  // take 32 bits, written as two halves.
  for (size_t const value : {bytes.size(), names.size() + texts.size()}) {
    put(place, value >> 16);
    put(place, value);
  }
  // The first "name" is the tag in the table directory at the front of the file. A checksum of 4
  // bytes follows it, then the offset and length replaced here, which leaves the old table in
  // place but unused.
  bytes.replace(bytes.find("name") + 8, place.size(), place);
  std::string const path = testing::TempDir() + menuName + ".ttf";
  // The temporary stream is closed at the end of this statement, so the whole file is on disk
  // before it is read.
  std::ofstream(path, std::ios::binary) << bytes << names << texts;
  TextFont::addFontFile(path);
  // The font is opened by the tests only after this, so adding it must keep all that opening
  // needs.
  std::filesystem::remove(path);
  return path;
}

TEST(TextFontTest, EachWeightHasItsName) {
  // The black one is added first, so that "signs" cannot find the regular one merely by taking the
  // first of the family.
  std::string const black = addFont("Signs Black", "Signs"), regular = addFont("Signs", "Signs");
  std::string const thin = addFont("Poster Thin", "Poster");
  EXPECT_EQ(TextFont::open("signs", false, false)->getPath(), regular);
  EXPECT_EQ(TextFont::open("Signs Black", false, false)->getPath(), black);
  EXPECT_EQ(TextFont::open("Poster", false, false)->getPath(), thin);  // there is no other
}

TEST(TextFontTest, CurvesEndWhereTheyBegan) {
  auto const font = TextFont::open("", false, false);
  for (char32_t const ring : {U'O', U'\u0652'}) {  // the hole of the second has control points alone
    GlyphOutline outline;
    ASSERT_TRUE(font->getGlyphOutline(font->getGlyphIndex(ring), outline));
    ASSERT_EQ(outline.contours.size(), 2);
    for (GlyphContour const& contour : outline.contours)
      for (int c : {0, 1}) EXPECT_NEAR(contour.curves.back().pnts.back()[c], contour.start[c], 1e-9);
    if (ring == U'O') continue;
    GlyphContour const& hole = outline.contours[1];
    ASSERT_EQ(hole.curves.size(), 1);
    Arr<double[2]> const& pnts = hole.curves[0].pnts;
    ASSERT_EQ(pnts.size(), 9);
    // Where a contour has no point on the curve, it starts midway between its last and first
    // control points. Here 8 control points are followed by the end point, which makes 9.
    for (int c : {0, 1}) EXPECT_NEAR(hole.start[c], (pnts[0][c] + pnts[7][c]) / 2, 1e-9);
  }
}

TEST(TextFontTest, LinesOfTextStackAsTheFontWants) {
  double width, two, ascent, fontHeight, descent, gapA, gapB, total;
  computeSizes("HH", "", 2, 0, 0, 0, &width, &fontHeight, &descent, &gapA, &ascent, nullptr, &gapB, nullptr, false,
               false, false, false, 0, false);
  computeSizes("HH\nHHHH", "", 2, 0, 0, 0, &two, nullptr, nullptr, nullptr, nullptr, &total, nullptr, nullptr, false,
               false, false, false, 0, false);
  // The width is that of the widest line, here four letters against two.
  EXPECT_NEAR(two, 2 * width, 1e-9);
  EXPECT_EQ(ascent, 2);
  EXPECT_NEAR(fontHeight, ascent + descent, 1e-9);
  EXPECT_NEAR(total, 2 + 2 + gapA + gapB, 1e-9);

  GText text(2, 1, 3, XYZ(1, 0, 0), XYZ(0, 1, 0), 0, false, false, false, 0, 1);
  text.setText("HH");
  text.setCoord(XYZ(10, 5, 0));
  text.setTextAlign(TA_AT_CENTER | TA_AT_BOTTOM);
  XYZ centre;
  text.getCenterPoint(centre);
  // With its bottom at 5 and a height of 2, the text has its middle at 6.
  EXPECT_TRUE(almostEqual(centre, {10, 6, 0}));
}

TEST(TextShapingTest, MixedDirectionsAreReadFromTheLeft) {
  std::u16string const text = u"(ab) \u05D0\u05D1 12 \u05D2, c";
  Arr<TextRun> runs;
  ASSERT_TRUE(itemizeText(text.data(), int(text.size()), runs));
  int covered = 0;
  for (TextRun const& run : runs) {
    EXPECT_EQ(run.start, covered);
    covered += run.length;
  }
  EXPECT_EQ(covered, int(text.size()));
  Arr<int> order;
  getVisualOrder(runs, order);
  std::u16string shown;
  for (int const i : order) {
    std::u16string part = text.substr(runs[i].start, runs[i].length);
    // Odd levels run from right to left. Reversing single units is enough, as no character here
    // takes two.
    if (runs[i].level & 1) std::reverse(part.begin(), part.end());
    shown += part;
  }
  // The Hebrew stretch is mirrored as a whole, but the number within it keeps its digits in order.
  EXPECT_EQ(shown, u"(ab) \u05D2 12 \u05D1\u05D0, c");
}

TEST(TextShapingTest, GlyphsStandAgainstAPenThatMovesByCells) {
  auto const font = TextFont::open("", false, false);
  std::u16string const kerned = u"AVA", arabic = u"\u0628\u0628";
  auto const shape = [&](std::u16string const& text) {
    Arr<TextRun> runs;
    Arr<PlacedGlyph> glyphs;
    // EXPECT and not ASSERT, because ASSERT returns without a value and this lambda has one to
    // return.
    EXPECT_TRUE(itemizeText(text.data(), int(text.size()), runs) && runs.size() == 1);
    EXPECT_TRUE(shapeTextRun(*font, text.data(), runs[0], glyphs));
    return glyphs;
  };
  auto const check = [&] {
    Arr<PlacedGlyph> const glyphs = shape(kerned);
    ASSERT_EQ(glyphs.size(), 3);
    EXPECT_EQ(glyphs[0].glyph, font->getGlyphIndex(U'A'));
    EXPECT_EQ(glyphs[0].du, 0);
    EXPECT_LT(glyphs[1].du, 0);  // closer than the cells
    // Shifts add up along the run, and AV and VA are drawn together by the same amount.
    EXPECT_NEAR(glyphs[2].du, 2 * glyphs[1].du, 1e-9);
    Arr<PlacedGlyph> const joined = shape(arabic);
    ASSERT_EQ(joined.size(), 2);
    EXPECT_NE(joined[0].glyph, joined[1].glyph);  // a last and a first form
  };
  check();
  // Once more on a new thread with the same font, so shaping must not depend on anything set up
  // only in the thread that opened it.
  std::thread(check).join();
}

TEST(RichTextTest, ItsBoxHoldsAllRuns) {
  XYZ const along(0, 1, 0), up(0, 0, 1);
  GRichText text;
  Outline box, boxOfRuns;
  // A text without runs has no box.
  EXPECT_FALSE(text.getBoundingBoxDirectly(&box));
  for (int const i : {0, 1}) {
    Owner<GText> run(new GText(1 + i, 1, 0, along, up, 0, false, false, false, 0, 0));
    run->setText("wide");
    run->setCoord(XYZ(2, 3 * i, 0));
    Outline ofRun;
    ASSERT_TRUE(run->getBoundingBoxDirectly(&ofRun));
    boxOfRuns.addPoint(ofRun.m_min);
    boxOfRuns.addPoint(ofRun.m_max);
    // Moving gives the run away, so its box had to be taken before.
    text.addRun(std::move(run));
  }
  ASSERT_TRUE(text.getBoundingBoxDirectly(&box));
  EXPECT_TRUE(almostEqual(box.getMinimumPoint(), boxOfRuns.getMinimumPoint()));
  EXPECT_TRUE(almostEqual(box.getMaximumPoint(), boxOfRuns.getMaximumPoint()));
  XYZ centre;
  text.getCenter(centre);
  EXPECT_TRUE(almostEqual(centre, 0.5 * (box.getMinimumPoint() + box.getMaximumPoint())));
}

TEST(ImageTest, ItsBoxStandsAboutItsOrigin) {
  Trf place;
  place.setToTranslation(XYZ(10, 0, 0));
  Outline box;
  ASSERT_TRUE(GImage(place, XYZ(0, 1, 0), XYZ(0, 0, 1), 4, 2, /*hasData=*/true).getBoundingBoxDirectly(&box));
  // The origin is the middle of the image: half of 4 along y and half of 2 along z to either side.
  EXPECT_TRUE(almostEqual(box.getMinimumPoint(), {10, -2, -1}));
  EXPECT_TRUE(almostEqual(box.getMaximumPoint(), {10, 2, 1}));
}

}
