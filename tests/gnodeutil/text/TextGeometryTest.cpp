/*
 * Turns text outlines into geometry in three ways: one face per letter, one face for the whole
 * text, and a solid of a given depth. Each creator fills a geometry and a box around it. The tests
 * hold the three against each other, mainly by requiring the solid's volume to be its depth times
 * the area of the flat faces, and read face histories to see which letter a face came from.
 */
#include "gnodeutil/text/TextGeometry.h"

#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "gnodeutil/text/TextLayout.h"
#include "gnodeutil/text/TextOutline.h"
#include "history/LocalGeomGenerator.h"
#include "pictor/draw/TextFont.h"
#include "topology/SampleSolids.h"

namespace {

// The generator is declared first, so it outlives the geometry that points to it. Only geom gets
// one, so histories can be asked for its faces but not for those of the box.
struct Target {
  LocalGeomGenerator generator;
  Geometry geom{TessEpsCntrl()}, box{TessEpsCntrl()};

  Target() { geom.setCurGeomGenerator(&generator); }
  std::vector<int> getHistory(int face) const {
    FaceHist hist;
    EXPECT_EQ(generator.getFaceHistForId(getFace(geom, face)->getTag(), &hist), ERR_SUCCESS);
    return {hist.getKeys()[0], hist.getKeys()[1], hist.getKeys()[2]};
  }
};

// Checks how far the geometry reaches along a direction, measured from the origin. Equal bounds
// mean that it is flat in that direction.
void expectRange(Geometry const& geom, XYZ const& direction, double low, double high) {
  double range[2];
  ASSERT_EQ(geom.findExtremaInDirection(direction, range, XYZ()), ERR_SUCCESS);
  EXPECT_NEAR(range[0], low, 1e-9);
  EXPECT_NEAR(range[1], high, 1e-9);
}

TextOutline makeText(char const* text, double height, char const* font = "", bool isComplex = false) {
  return TextOutline(text, font, height, isComplex, XYZ(), Trf());
}

TEST(TextGeometryTest, RoundLettersHaveHoles) {
  // Upright, and looking to -y.
  TextOutline const text("oo", "", 1, false, XYZ(3, 4, 5), Trf(XYZ(1, 0, 0), XYZ(0, 0, 1), XYZ(0, -1, 0), XYZ()));
  Target flat, joined, solid;
  ASSERT_EQ(createFacesFromTextOutline(text, &flat.geom, &flat.box), ERR_SUCCESS);
  ASSERT_EQ(flat.geom.m_faces.size(), 2);
  for (int i : {0, 1}) {
    EXPECT_EQ(getFace(flat.geom, i)->numLoops(), 2);
    // The keys are 1001, 0, -1 for the first letter and 1003, 1, -1 for the second, so the second
    // key is the letter's index.
    EXPECT_EQ(flat.getHistory(i), (std::vector<int>{1001 + 2 * i, i, -1}));
  }
  double const area = flat.geom.computeTotalArea();
  EXPECT_EQ(flat.box.m_faces.size(), 8);
  // The text lies in the plane y = 4, and the box of flat text reaches 0.25 from there to -y, the
  // side the text looks to.
  expectRange(flat.box, XYZ(0, 1, 0), 3.75, 4);

  ASSERT_EQ(createFaceFromTextOutline_old(text, &joined.geom, &joined.box), ERR_SUCCESS);
  ASSERT_EQ(joined.geom.m_faces.size(), 1);
  // Two outlines and two holes, now all in one face.
  EXPECT_EQ(getFace(joined.geom, 0)->numLoops(), 4);
  EXPECT_NEAR(joined.geom.computeTotalArea(), area, 1e-9);

  // A negative depth goes against the direction the text looks to, so the solid reaches from y = 4
  // to 6. Its volume is still positive.
  ASSERT_EQ(create3DText(text, -2, &solid.geom, &solid.box), ERR_SUCCESS);
  expectSolid(solid.geom, 2 * area, 1e-9);
  expectRange(solid.geom, XYZ(0, 1, 0), 4, 6);
  expectRange(solid.box, XYZ(0, 1, 0), 4, 6);
}

// Out of the plane of the insertion point, and twice as large.
TEST(TextGeometryTest, LettersFollowTheirTransform) {
  Trf const trf(XYZ(2, 0, 0), XYZ(0, 2, 0), XYZ(0, 0, 2), XYZ(0, 0, 5));
  TextOutline const text("o", "", 1, false, XYZ(1, 2, 3), trf);
  Target flat, joined, solid;
  ASSERT_EQ(createFacesFromTextOutline(text, &flat.geom, &flat.box), ERR_SUCCESS);
  // The insertion point is moved but not scaled: z = 3 + 5 = 8, where scaling would give 2 * 3 + 5
  // = 11. The depth of 2 below is not scaled either and ends at 10.
  expectRange(flat.geom, XYZ(0, 0, 1), 8, 8);
  ASSERT_EQ(createFaceFromTextOutline_old(text, &joined.geom, &joined.box), ERR_SUCCESS);
  expectRange(joined.geom, XYZ(0, 0, 1), 8, 8);
  ASSERT_EQ(create3DText(text, 2, &solid.geom, &solid.box), ERR_SUCCESS);
  expectRange(solid.geom, XYZ(0, 0, 1), 8, 10);
  expectRange(solid.box, XYZ(0, 0, 1), 8, 10);
}

TEST(TextGeometryTest, EveryLetterBecomesASolid) {
  TextFont::addFontFile("/usr/share/fonts/truetype/inconsolata/Inconsolata.otf");  // has cubic curves
  // Stops the test if the font was not found and the default one took its place, since the loop
  // would then not test Inconsolata at all.
  ASSERT_NE(TextFont::open("Inconsolata", false, false)->getPath(), TextFont::open("", false, false)->getPath());
  auto const check = [](TextOutline const& text) {
    SCOPED_TRACE(text.getFontName().str() + ": " + text.getText().str());
    Target flat, solid;
    EXPECT_EQ(createFacesFromTextOutline(text, &flat.geom, &flat.box), ERR_SUCCESS);
    // An assertion that fails in a lambda leaves only the lambda, so the loops below still go on
    // to the next letter.
    ASSERT_EQ(create3DText(text, 2, &solid.geom, &solid.box), ERR_SUCCESS);
    expectSolid(solid.geom, 2 * flat.geom.computeTotalArea(), 1e-9);
  };
  for (char const* font : {"DejaVu Sans", "Inconsolata"})
    for (char c = '!'; c <= '~'; ++c) check(makeText(std::string(1, c).c_str(), 100, font));
  for (char const* line : {"שלום, 12 עולם", "السلام عليكم"}) check(makeText(line, 100, "", /*isComplex=*/true));
}

// Their first lines are those of the font, whatever the letters before them have become.
int getFirstTag(TextOutline const& text, int glyph) {
  // Counts 100000 plus the segments of the glyphs before this one, as laid out and before they are
  // united. Loops are closed, so one with 5 points adds 4.
  Arr<PlacedGlyphLoops> glyphs;
  XYZ extents[4];
  buildTextOutlineLoops(glyphs, text, extents);
  int tag = 100000;
  for (int i = 0; i < glyph; ++i)
    for (Arr<XYZ> const& loop : glyphs[i]) tag += loop.size() - 1;
  return tag;
}

TEST(TextGeometryTest, OverlappingLettersAreUnited) {
  // When letters are united, the first of them stays: in "RAo" the A becomes part of the R, which
  // leaves letters 0 and 2. The cases with one glyph or separate letters keep every index.
  struct {
    char const* text;
    std::set<int> letters;  // that are left
  } const cases[] = {{"çşęo", {0, 1, 2, 3}}, {"RAo", {0, 2}}, {"Į", {0}}};
  for (auto const& c : cases) {
    SCOPED_TRACE(c.text);
    TextOutline const text = makeText(c.text, 10, "DejaVu Serif", /*isComplex=*/true);
    Target flat, joined, solid;
    ASSERT_EQ(createFacesFromTextOutline(text, &flat.geom, &flat.box), ERR_SUCCESS);
    double const area = flat.geom.computeTotalArea();
    ASSERT_EQ(createFaceFromTextOutline_old(text, &joined.geom, &joined.box), ERR_SUCCESS);
    EXPECT_NEAR(joined.geom.computeTotalArea(), area, 1e-9);
    ASSERT_EQ(create3DText(text, 2, &solid.geom, &solid.box), ERR_SUCCESS);
    expectSolid(solid.geom, 2 * area, 1e-9);

    std::set<int> letters, tags;
    for (int i = 0; i < solid.geom.m_faces.size(); ++i) {
      std::vector<int> const keys = solid.getHistory(i);
      // Where the letter's index stands depends on the first key: below 1000 it is the third key,
      // and the second is the tag of a line; otherwise it is the second key.
      letters.insert(keys[0] < 1000 ? keys[2] : keys[1]);
      if (keys[0] < 1000 && keys[2] == *c.letters.rbegin()) tags.insert(keys[1]);
    }
    EXPECT_EQ(letters, c.letters);
    // The set is ordered, so its first entry is the lowest line tag of the last letter left. For
    // the "o" of "RAo" it must come after the original lines of both R and A. A single letter has
    // none before it, so nothing is compared.
    if (c.letters.size() > 1) EXPECT_EQ(*tags.begin(), getFirstTag(text, *c.letters.rbegin()));
  }
}

TEST(TextGeometryTest, LettersThatTouchThemselvesAreNotInsideOut) {
  for (char const* letter : {"ţ", "ţç"}) {
    Target joined, solid;
    ASSERT_EQ(createFaceFromTextOutline_old(makeText(letter, 10), &joined.geom, &joined.box), ERR_SUCCESS);
    ASSERT_EQ(create3DText(makeText(letter, 10), 2, &solid.geom, &solid.box), ERR_SUCCESS);
    double const area = joined.geom.computeTotalArea();
    double volume = 0;
    EXPECT_EQ(solid.geom.computeVolume(&volume, /*allowOpen=*/false), ERR_SUCCESS);
    // The area has to exceed 10 and the volume has to be twice the area, so a body with a negative
    // volume cannot pass.
    EXPECT_GT(area, 10);
    EXPECT_NEAR(volume, 2 * area, 1e-6);
  }
}

TEST(TextGeometryTest, BlanksAreRefused) {
  using Creator = Err (*)(TextOutline const&, Geometry*, Geometry*);
  // The lambda captures nothing and so converts to the same function pointer type as the others;
  // it fixes the depth at 1.
  Creator const creators[] = {
      createFacesFromTextOutline, createFaceFromTextOutline_old,
      [](TextOutline const& text, Geometry* geom, Geometry* box) { return create3DText(text, 1, geom, box); }};
  for (Creator const create : creators) {
    Target target;
    // Each creator gets its own capture, set up before the call, so that exactly one report is
    // counted for each.
    DbgReportCapture const reports;
    EXPECT_EQ(create(makeText("   ", 1), &target.geom, &target.box), ERR_FAILURE);
    EXPECT_EQ(reports.count(" Empty Text Outline "), 1);
    EXPECT_TRUE(target.geom.m_faces.empty() && target.box.m_faces.empty());
  }
}

}
